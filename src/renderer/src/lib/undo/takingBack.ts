// Taking one step back: what it added goes, and what it deleted comes back where it stood.
//
// Nothing in a shared document moves or lives twice. What comes back is a copy, and `redone` of the old item names it. So
// a letter is followed from copy to copy, and a value of a key is known by what it replaced: its `origin`.
import * as Y from 'yjs'
import type { Neighbours } from './lines'
import { keep, rangesOf, type Step } from './steps'

type Holder = Y.AbstractType<unknown>

/** What this user has taken back before. */
export interface Past {
  /** Whether a step of his, taken back or not, has deleted the value. */
  hasDeleted(id: Y.ID): boolean
  /** The values and elements that copies were made of, by the copies' names. */
  readonly sources: Map<string, Y.ID>
  /** What others have written in place of an element that held what he had deleted, or stood beside it. */
  remadeAs(item: Y.Item): Y.Item | undefined
  /** Elements that hold nothing but others, as rows do. */
  isPart(item: Y.Item): boolean
  /** Whether an element can be in another. */
  fits(holder: Y.Item, item: Y.Item): boolean
  /** What an item comes back before, where the app knows that; null at the end. */
  placeIn(holder: Y.Item, item: Y.Item): Y.ID | null | undefined
  /** Tells the letters at which the parts of a text end that have places of their own. */
  partsOf(text: Holder): RegExp | undefined
  /** Where a letter stands whose line others have written anew. */
  heirOf(id: Y.ID): Y.ID | undefined
  /** The letter that another one is a copy of. */
  sourceOf(id: Y.ID): Y.ID | undefined
  /** Whether somebody else has brought a letter back. */
  isReturned(id: Y.ID): boolean
  /** Whether an undo has written a letter. */
  isBroughtBack(id: Y.ID): boolean
  /** Whether a line was put elsewhere as it was. */
  isElsewhere(id: Y.ID): boolean
  /** Whether an item is younger than the step. */
  isSince(id: Y.ID): boolean
  /** The copy that others had made of what he had deleted, where it went for that. */
  gaveWayOf(id: Y.ID): Y.ID | undefined
  /** What an item stood beside when the step deleted it. */
  neighboursOf: Neighbours
}

/** Where nobody has written anything anew. */
export const AS_IT_WAS = {
  remadeAs: () => undefined,
  isPart: () => false,
  placeIn: () => undefined,
  partsOf: () => undefined,
  heirOf: () => undefined,
  sourceOf: () => undefined,
  isReturned: () => false,
  isBroughtBack: () => false,
  isElsewhere: () => false,
  gaveWayOf: () => undefined,
  neighboursOf: () => null,
} satisfies Partial<Past>

/** Where an item comes back: between these two. */
interface Place {
  holder: Holder
  left: Y.Item | null
  right: Y.Item | null
}

type Places = Map<Y.Item, { standing: number; returning: number }>

const nameOf = ({ client, clock }: Y.ID) => `${client}.${clock}`
const shifted = ({ client, clock }: Y.ID, by: number) => Y.createID(client, clock + by)
const holderOf = ({ parent }: Y.Item) => parent as Holder

export class TakingBack {
  /** What the step has deleted and not added itself. */
  readonly #returning = new Set<Y.Item>()
  /** Those whose place is being looked for: elements may have been written in place of each other. */
  readonly #placing = new Set<Y.Item>()
  /** By the outermost of them: whether somebody else has brought it back, with all that is in it. */
  readonly #back = new Map<Y.Item, boolean>()
  readonly #amongLater = new Map<Holder, Places | null>()
  /** Of a line: where the letters that the step has deleted stand by now. */
  readonly #heirsIn = new Map<Holder, Set<string>>()
  #isMove: boolean | undefined
  /** What the step has added, as it stands now. */
  #leaving: Step['insertions'] | undefined

  constructor(
    private readonly transaction: Y.Transaction,
    private readonly step: Pick<Step, 'insertions' | 'deletions'>,
    private readonly past: Past,
    private readonly isInScope: (item: Y.Item) => boolean,
  ) {}

  /** `mayGo` is asked when all has come back that does. False when nothing was left to take back. */
  run(mayGo: (item: Y.Item) => boolean): boolean {
    const { transaction, step } = this
    // Yjs joins items that follow each other: this parts what the step added from what was there.
    Y.iterateDeletedStructs(transaction, step.insertions, () => undefined)
    Y.iterateDeletedStructs(transaction, step.deletions, item => {
      if (item instanceof Y.Item && this.isInScope(item) && !Y.isDeleted(step.insertions, item.id))
        this.#returning.add(item)
    })
    for (const item of this.#returning) this.#cut(item)
    const items = this.#inOrder()
    let isChanged = false
    // What stands in other elements by now finds its place by what is back.
    for (const isAtHome of [true, false])
      for (const item of items)
        if (!holderOf(item)._item?.deleted === isAtHome && this.#restored(item)) isChanged = true
    // Children before what holds them: whoever is asked still finds all of it.
    for (const item of this.#added().reverse()) {
      if (item.deleted || !this.isInScope(item) || !mayGo(item)) continue
      item.delete(transaction)
      isChanged = true
    }
    return isChanged
  }

  /** What comes back part by part does so in the order of the text. */
  #inOrder(): Y.Item[] {
    const items = [...this.#returning]
    const texts = new Set(items.map(holderOf).filter(holder => this.past.partsOf(holder)))
    const parts: Y.Item[] = []
    for (const { _start } of texts)
      for (let item = _start; item; item = item.right) if (this.#returning.has(item)) parts.push(item)
    return [...items.filter(item => !texts.has(holderOf(item))), ...parts]
  }

  /** Whether somebody else has brought back already what the step had deleted. */
  get isBack(): boolean {
    return [...this.#back.values()].some(Boolean)
  }

  #added(): Y.Item[] {
    const added: Y.Item[] = []
    Y.iterateDeletedStructs(this.transaction, this.step.insertions, item => {
      if (item instanceof Y.Item) for (const part of this.#present(item)) added.push(part)
    })
    return added
  }

  /** Parts letters where their copies stood apart, as on both sides of a new line, or where others have brought only some back. */
  #cut(item: Y.Item): void {
    if (!(item.content instanceof Y.ContentString)) return
    const { gaveWayOf, heirOf, isReturned, partsOf } = this.past
    const ends = partsOf(holderOf(item))
    const { str } = item.content
    const read = (i: number) => {
      const id = shifted(item.id, i)
      const heir = heirOf(id)
      return { copy: gaveWayOf(id), isBack: !!heir && isReturned(heir) }
    }
    for (let i = 1, last = read(0); i < item.length; i++) {
      const next = read(i)
      const isApart =
        next.copy?.client !== last.copy?.client || next.copy?.clock !== (last.copy && last.copy.clock + 1)
      if (isApart || next.isBack !== last.isBack || ends?.test(str.slice(i - 1, i + 1))) {
        this.#returning.add(Y.getItemCleanStart(this.transaction, shifted(item.id, i)))
        return
      }
      last = next
    }
  }

  /** What has become of an item, in as many parts as it has by now. */
  *#present(item: Y.Item): Generator<Y.Item> {
    if (!item.redone) yield item
    for (let done = 0; item.redone && done < item.length; ) {
      const id = shifted(item.redone, done)
      const part = Y.getItemCleanStart(this.transaction, id)
      const rest = item.length - done
      if (part.length > rest) Y.getItemCleanEnd(this.transaction, this.#store, shifted(id, rest - 1))
      done += part.length
      yield* this.#present(part)
    }
  }

  get #store() {
    return this.transaction.doc.store
  }

  /** Nothing where it cannot come back: others have deleted what held it, or written another value since. */
  #restored(item: Y.Item): Y.Item | null {
    if (item.redone) return Y.getItemCleanStart(this.transaction, item.redone)
    if (this.#placing.has(item) || this.#isBack(item)) return null
    this.#placing.add(item)
    const place = this.#placeOf(item)
    this.#placing.delete(item)
    if (!place) return null
    const { holder, left, right } = place
    const { clientID } = this.transaction.doc
    const id = Y.createID(clientID, Y.getState(this.#store, clientID))
    const copy = new Y.Item(
      id,
      left,
      left?.lastId ?? null,
      right,
      right?.id ?? null,
      holder,
      item.parentSub,
      item.content.copy(),
    )
    if (item.parentSub !== null || item.content instanceof Y.ContentType)
      this.past.sources.set(nameOf(id), item.id)
    item.redone = id
    keep(copy)
    copy.integrate(this.transaction, 0)
    return copy
  }

  #placeOf(item: Y.Item): Place | null {
    const beside = this.#isInOwn(item) && !this.#heirOf(item.id) && this.#placeBeside(item)
    if (beside) return beside
    // With its line it comes back there, wherever a copy of it may have been.
    const text = holderOf(item)._item
    const isWithLine = !!text?.redone && this.#returning.has(text)
    const gone = item.content instanceof Y.ContentString && !isWithLine && this.past.gaveWayOf(item.id)
    const copy = gone && Y.getItemCleanStart(this.transaction, gone)
    if (copy instanceof Y.Item && !holderOf(copy)._item?.deleted)
      return { holder: holderOf(copy), left: copy.left, right: copy }
    // Others have the line no more either, and yet nobody else wanted the words gone.
    const holder = copy ? this.#bringHolderBack(item) : this.#livingHolder(item)
    if (!holder)
      return item.content instanceof Y.ContentString
        ? (this.#placeInCopy(item) ?? this.#placeInEmptied(item))
        : null
    if (this.#isKeptByCopy(item, holder)) return null
    if (item.parentSub === null) {
      const moved = holder === holderOf(item) && this.#placeBeside(item)
      if (moved) return moved
      const [left, right] = this.#place(item, holder)
      return { holder, left, right }
    }
    if (!this.#stoodBefore(item, holder)) return null
    return { holder, left: holder._map.get(item.parentSub) ?? null, right: null }
  }

  /** This user had taken all words out of a line, and others have deleted no more than the empty one: it comes back for them. */
  #placeInEmptied(item: Y.Item): Place | null {
    const text = holderOf(item)
    const line = text instanceof Y.XmlText && text._item && holderOf(text._item)._item
    if (!line || this.#returning.has(line) || this.#heirOf(item.id)) return null
    for (let each = text._start; each; each = each.right)
      if (each.content instanceof Y.ContentString && !this.#hasDeleted(each.id)) return null
    const holder = this.#bringHolderBack(item)
    if (!holder) return null
    const [left, right] = this.#place(item, holder)
    return { holder, left, right: left || right ? right : holder._start }
  }

  /** Answers where the content of an item's holder stands by then. */
  #bringHolderBack(item: Y.Item): Holder | null {
    const holder = holderOf(item)._item
    const living = this.#livingHolder(item)
    if (!holder?.deleted || living) return living
    const around = this.#bringHolderBack(holder)
    // A line has one text: of two, each device would write one anew.
    const text = holderOf(item) instanceof Y.XmlText && around && textIn(around)
    if (text) return text
    const made = this.#restored(holder)?.content
    const [old, type] = [holder.content, made].map(each => each instanceof Y.ContentType && each.type)
    if (old instanceof Y.XmlElement && type instanceof Y.XmlElement)
      for (const [name, { content }] of old._map) {
        const [value] = content.getContent()
        if (value !== undefined) type.setAttribute(name, value)
      }
    return this.#livingHolder(item)
  }

  /** Somebody else has brought it back with all that the step has deleted around it. */
  #isBack(item: Y.Item): boolean {
    let top = item
    if (this.#isPartBack(top)) return true
    for (let next = holderOf(top)._item; next && this.#returning.has(next); next = holderOf(next)._item) {
      if (this.#isPartBack(next)) break
      top = next
    }
    const isBack = this.#back.get(top) ?? (top.countable && this.#isAllBack(top))
    this.#back.set(top, isBack)
    // Letters that go with the step come back in their line, which stands.
    return isBack && !(item.content instanceof Y.ContentString && !this.#heirOf(item.id))
  }

  /** Somebody else has brought a row back without all that the step has deleted in it: that goes there. */
  #isPartBack(item: Y.Item): boolean {
    const holder = holderOf(item)._item
    const heir =
      this.past.isPart(item) && !(holder && this.#returning.has(holder)) && this.past.heirOf(item.id)
    return !!heir && this.past.isReturned(heir)
  }

  #isAllBack(item: Y.Item): boolean {
    const { id, length, content, countable } = item
    if (!countable) return true // looks of the letters around it
    const inner: Y.Item[] = []
    for (let child = content instanceof Y.ContentType && content.type._start; child; child = child.right)
      if (this.#returning.has(child)) inner.push(child)
    if (inner.length) return inner.every(child => this.#isAllBack(child))
    for (let i = 0; i < length; i++) {
      const heir = this.past.heirOf(shifted(id, i))
      if (!heir || !this.past.isReturned(heir)) return this.#isLineBack(item)
    }
    return true
  }

  /** Whoever has brought a deleted line back may not have heard of all letters in it: these go beside the others. */
  #isLineBack(item: Y.Item): boolean {
    const text = item.content instanceof Y.ContentString && holderOf(item)._item
    const line = text && holderOf(text)._item
    const heir = line && this.#returning.has(line) && this.past.heirOf(line.id)
    return !!heir && this.past.isReturned(heir)
  }

  /** Its line goes with the step as well, and copies of its letters stand: those stay for it. */
  #isKeptByCopy({ content, id, length }: Y.Item, { _item }: Holder): boolean {
    if (!(content instanceof Y.ContentString) || !_item || !this.#leaves(_item.id)) return false
    for (let i = 0; i < length; i++) if (!this.past.heirOf(shifted(id, i))) return false
    return true
  }

  /** Where the content of an item's holder stands now. */
  #livingHolder(item: Y.Item): Holder | null {
    let holder = holderOf(item)._item
    if (!holder?.deleted) return holderOf(item)
    const passed = new Set<Y.Item>()
    for (let next: Y.Item | undefined = holder; next && !passed.has(next); next = this.#successorOf(holder)) {
      passed.add(next)
      holder = next
    }
    if (passed.size < 2 || (item.parentSub === null && !this.past.fits(holder, item))) return null
    // Others may have deleted it long ago: then nothing is kept of it.
    return holder.content instanceof Y.ContentType ? holder.content.type : null
  }

  /** Letters come back between those that they stood between; null where these are still around their old place. */
  #placeBeside(item: Y.Item): Place | null {
    if (!(item.content instanceof Y.ContentString)) return null
    const [before, behind] = (['left', 'right'] as const).map(side => this.#standingBeside(item, side))
    if (!before && !behind) return null
    const isHere = (id: Y.ID) => holderOf(Y.getItem(this.#store, id) as Y.Item) === holderOf(item)
    const isApart =
      (before && isHere(before) && !standsAfter(Y.getItem(this.#store, before) as Y.Item, item)) ||
      (behind && isHere(behind) && !standsAfter(item, Y.getItem(this.#store, behind) as Y.Item))
    if (!isApart && [before, behind].some(id => id && isHere(id))) return null
    const left = before && this.#cutOff(before, 'left')
    if (left) return { holder: holderOf(left), left, right: left.right }
    const right = this.#cutOff(behind!, 'right')
    return { holder: holderOf(right), left: right.left, right }
  }

  /** Where the nearest of the letters is now that stood on one side of an item. */
  #standingBeside(item: Y.Item, side: 'left' | 'right'): Y.ID | undefined {
    for (const [client, clock, length] of this.#neighbours(item, side))
      for (let i = 0; i < length; i++) {
        const id = Y.createID(client, side === 'left' ? clock + length - 1 - i : clock + i)
        const standing = this.#whereabouts(id)
        if (standing) return standing
      }
    return undefined
  }

  #neighbours(item: Y.Item, side: 'left' | 'right'): NonNullable<ReturnType<Neighbours>> {
    const noted = this.past.neighboursOf(item, side)
    // In a line that the step has written and deleted, all are its own.
    return noted ?? (this.#isInOwn(item) ? lettersBeside(item, side) : [])
  }

  /** Whether its line was written by the step. Of one that others have made of it, only the line and its letters belong to that. */
  #isInOwn(item: Y.Item): boolean {
    const text = holderOf(item)
    const line = text instanceof Y.XmlText && text._item ? holderOf(text._item)._item : null
    return [text._item, line].some(each => !!each && Y.isDeleted(this.step.insertions, each.id))
  }

  /** Where a letter stands once the step is taken back. `passed` were asked about already: an undo may have made it of one of them. */
  #whereabouts(id: Y.ID, passed: readonly Y.ID[] = []): Y.ID | undefined {
    const item = id.clock < Y.getState(this.#store, id.client) && Y.getItem(this.#store, id)
    if (!(item instanceof Y.Item)) return undefined // nothing is kept of it
    const text = holderOf(item)._item
    if (!item.deleted && !this.#leaves(id) && !(text && this.#leaves(text.id))) return id
    const copy = item.redone && this.#whereabouts(shifted(item.redone, id.clock - item.id.clock), passed)
    return copy || this.#heirOf(id) || this.#whereaboutsOfSource(id, passed)
  }

  /** The step may have copied it with its line: then that comes back. */
  #whereaboutsOfSource(id: Y.ID, passed: readonly Y.ID[]): Y.ID | undefined {
    const source = Y.isDeleted(this.step.insertions, id) && this.past.sourceOf(id)
    const item = source && Y.getItem(this.#store, source)
    if (!source || !(item instanceof Y.Item)) return undefined
    if (passed.some(each => Y.compareIDs(each, source))) return undefined
    if (this.#returning.has(item)) this.#restored(item)
    return this.#whereabouts(source, [...passed, source])
  }

  #successorOf(item: Y.Item): Y.Item | undefined {
    if (this.#returning.has(item)) this.#restored(item)
    if (item.redone) return Y.getItemCleanStart(this.transaction, item.redone)
    return item.deleted ? this.past.remadeAs(item) : undefined
  }

  // Letters, lines and other items of a list

  #place(item: Y.Item, holder: Holder): [left: Y.Item | null, right: Y.Item | null] {
    const next = holder._item ? this.past.placeIn(holder._item, item) : undefined
    if (next === null) return [lastOf(holder), null]
    if (next) {
      const right = Y.getItemCleanStart(this.transaction, next)
      return [right.left, right]
    }
    if (holderOf(item) === holder) return this.#aboveLater(item, holder) ?? [item.left, item]
    const right = this.#neighbour(item, holder, 'right') // first: it may cut the one on the left
    const left = this.#neighbour(item, holder, 'left')
    // Where they were deleted and came back at other times, they may stand the wrong way round by now.
    return [left, left && right && !standsAfter(left, right) ? left.right : right]
  }

  /**
   * What the step has made of a line stands before the place of that, and others may have begun lines since between the two, or in what
   * goes. It comes back above those which are below its words.
   */
  #aboveLater(item: Y.Item, holder: Holder): [left: Y.Item | null, right: Y.Item | null] | null {
    if (!(item.content instanceof Y.ContentType)) return null
    const places = this.#placesAmongLater(holder)
    const heir = places && this.#firstHeirIn(item)
    if (!heir || !this.#leaves(heir) || this.#hasMoved()) return null
    let made: Y.Item | null = Y.getItem(this.#store, heir) as Y.Item
    while (made && holderOf(made) !== holder) made = holderOf(made)._item
    const from = made && places.get(made)
    const to = places.get(item)
    // Only what is younger than the step stands between them.
    if (!made || !from || !to || from.standing !== to.standing) return null
    if (this.#leaves(made.id)) return [made.left, made]
    // Its words were joined to a line that stays. Of several lines, each comes back behind the one before.
    return to.returning - from.returning === 1 ? [made, made.right] : null
  }

  /** Whether the step has put lines elsewhere as they were: all that went with them, such as a table, comes back to its own place. */
  #hasMoved(): boolean {
    this.#isMove ??= [...this.#returning].some(({ id, content }) => {
      const heir = content instanceof Y.ContentType && this.past.heirOf(id)
      return !!heir && this.#leaves(heir) && this.#versionsOf(heir).some(each => this.past.isElsewhere(each))
    })
    return this.#isMove
  }

  /**
   * Up to each item, how many stand there that did so before the step, and how many come back; null where others have begun nothing
   * since.
   */
  #placesAmongLater(holder: Holder): Places | null {
    const known = this.#amongLater.get(holder)
    if (known !== undefined) return known
    const places: Places = new Map()
    let hasLater = false
    let [standing, returning] = [0, 0]
    for (let item = holder._start; item; item = item.right) {
      if (!item.deleted && !this.#leaves(item.id) && !this.#isSince(item.id)) standing++
      else hasLater ||= this.#hasLater(item)
      if (this.#returning.has(item)) returning++
      places.set(item, { standing, returning })
    }
    this.#amongLater.set(holder, hasLater ? places : null)
    return hasLater ? places : null
  }

  /** What was deleted since and has come back is as old as it was. */
  #isSince(id: Y.ID): boolean {
    return this.#versionsOf(id).every(version => this.past.isSince(version))
  }

  #hasLater(item: Y.Item): boolean {
    if (item.deleted || !(item.content instanceof Y.ContentType)) return false
    if (!this.#leaves(item.id)) return this.#isSince(item.id)
    for (let child = item.content.type._start; child; child = child.right)
      if (this.#hasLater(child)) return true
    return false
  }

  /** Where the line stands by now, or the first of its letters that does so anywhere. */
  #firstHeirIn(item: Y.Item): Y.ID | undefined {
    for (let i = 0; item.countable && i < item.length; i++) {
      const heir = this.past.heirOf(shifted(item.id, i))
      if (heir) return heir
    }
    for (
      let child = item.content instanceof Y.ContentType && item.content.type._start;
      child;
      child = child.right
    ) {
      const heir = this.#firstHeirIn(child)
      if (heir) return heir
    }
    return undefined
  }

  /** Others have written the line anew: the letters go beside those that they stood beside. */
  #placeInCopy(item: Y.Item): Place | null {
    const { transaction } = this
    const stands = !!this.#heirOf(item.id)
    for (let i = 1; i < item.length; i++)
      if (!!this.#heirOf(shifted(item.id, i)) !== stands)
        // They may have been copied while only some of them were written: the others come back by themselves.
        this.#returning.add(Y.getItemCleanStart(transaction, shifted(item.id, i)))
    if (stands) return null
    // What came back before them has no heir yet.
    const heirOf = (old: Y.Item, i: number) => {
      if (old.redone) return shifted(old.redone, i)
      const heir = this.#heirOf(shifted(old.id, i))
      return heir && this.#isFormer(old, heir) ? undefined : heir
    }
    for (let old = item.left; old; old = old.left)
      for (let i = old.length - 1; i >= 0; i--) {
        const heir = heirOf(old, i)
        if (!heir || Y.getItem(this.#store, heir).deleted) continue
        const left = Y.getItemCleanEnd(transaction, this.#store, heir)
        return { holder: holderOf(left), left, right: left.right }
      }
    for (let old = item.right; old; old = old.right)
      for (let i = 0; i < old.length; i++) {
        const heir = heirOf(old, i)
        if (!heir || Y.getItem(this.#store, heir).deleted) continue
        const right = Y.getItemCleanStart(transaction, heir)
        return { holder: holderOf(right), left: right.left, right }
      }
    return this.#placeInLine(item)
  }

  /** A copy that had gone before the step: the one that went with it stood elsewhere in the line. */
  #isFormer(old: Y.Item, heir: Y.ID): boolean {
    const { deletions } = this.step
    if (!old.deleted || Y.isDeleted(deletions, old.id)) return false
    const holder = holderOf(old)
    let standing = this.#heirsIn.get(holder)
    if (!standing) {
      standing = new Set()
      for (let item = holder._start; item; item = item.right)
        for (let i = 0; item.countable && i < item.length && Y.isDeleted(deletions, item.id); i++) {
          const each = this.#heirOf(shifted(item.id, i))
          if (each) standing.add(nameOf(each))
        }
      this.#heirsIn.set(holder, standing)
    }
    return standing.has(nameOf(heir))
  }

  /** Where a letter stands when the step is taken back: what goes with it does not count. */
  #heirOf(id: Y.ID): Y.ID | undefined {
    const heir = this.past.heirOf(id)
    return heir && !this.#leaves(heir) ? heir : undefined
  }

  #leaves(id: Y.ID): boolean {
    this.#leaving ??= rangesOf(this.#added())
    return Y.isDeleted(this.#leaving, id)
  }

  /** All that stood in the line was deleted, before it was written anew. */
  #placeInLine(item: Y.Item): Place | null {
    const text = holderOf(item)._item
    const line = text && holderOf(text)._item
    const heir = line && this.#heirOf(line.id)
    const made = heir && Y.getItem(this.#store, heir).content
    if (!(made instanceof Y.ContentType)) return null
    const standing = textIn(made.type)
    return standing && { holder: standing, left: null, right: standing._start }
  }

  /** The nearest of the items beside it that came along to the new holder. */
  #neighbour(item: Y.Item, holder: Holder, side: 'left' | 'right'): Y.Item | null {
    for (let old = item[side]; old; old = old[side]) {
      for (let made = this.past.remadeAs(old); made; made = this.past.remadeAs(made))
        if (holderOf(made) === holder && !this.#leaves(made.id)) return made
      const heir = this.#heirOf(side === 'left' ? old.lastId : old.id)
      if (heir && holderOf(Y.getItem(this.#store, heir)) === holder) return this.#cutOff(heir, side)
      // Of what came back before all of this was deleted, these are only the remains.
      if (!old.redone || holderOf(Y.getItem(this.#store, old.redone)) === holderOf(old)) continue
      const copy = this.#copyIn(holder, old, side)
      if (copy) return copy
    }
    return null
  }

  /** What the nearest letter of an item has become, cut off from those further away. */
  #copyIn(holder: Holder, old: Y.Item, side: 'left' | 'right'): Y.Item | null {
    let id = side === 'left' ? old.lastId : old.id
    let copy = old
    while (copy.redone) {
      id = shifted(copy.redone, id.clock - copy.id.clock)
      copy = Y.getItem(this.#store, id)
    }
    return holderOf(copy) === holder ? this.#cutOff(id, side) : null
  }

  /** The item that ends or begins with a letter. */
  #cutOff(id: Y.ID, side: 'left' | 'right'): Y.Item {
    return side === 'left'
      ? Y.getItemCleanEnd(this.transaction, this.#store, id)
      : Y.getItemCleanStart(this.transaction, id)
  }

  // Values of keys

  /**
   * Whether the value is what the step has replaced. Looks back from the one that counts, past what this user took back,
   * each time to what that had replaced: never past a value or a deletion of others.
   */
  #stoodBefore(item: Y.Item, holder: Holder): boolean {
    // A holder that came back began with what counted in the old one.
    const first = holderOf(item) === holder ? null : this.#lastOfStep(item)
    const last = holder._map.get(item.parentSub!)
    const latest = last?.lastId ?? first
    if (latest && Y.compareIDs(latest, item.id)) return true
    if (last?.deleted && !this.#hasDeleted(last.lastId)) return false // others have deleted it
    if (last && this.#isBehind(item, last)) return true
    const known = new Set<string>()
    const open = [latest]
    while (open.length) {
      const id = open.pop()
      if (!id || known.has(nameOf(id))) continue
      if (Y.compareIDs(id, item.id)) return true
      known.add(nameOf(id))
      const versions = this.#versionsOf(id)
      const own = versions.find(version => Y.isDeleted(this.step.insertions, version))
      if (own) open.push(this.#replacedBy(own) ?? first)
      else if (Y.getItem(this.#store, id).deleted && this.past.hasDeleted(id))
        open.push(...versions.map(version => this.#replacedBy(version) ?? first))
    }
    return false
  }

  /**
   * What others have made of it meanwhile, and the step has taken over, may have replaced an earlier value. Behind one that has come back
   * is what was taken back before that.
   */
  #isBehind(item: Y.Item, last: Y.Item): boolean {
    const passed = new Set<Y.Item>()
    const open: (Y.Item | null)[] = [last]
    while (open.length) {
      const next = open.pop()
      if (next === item) return true
      if (!next || passed.has(next)) continue
      passed.add(next)
      const { id, lastId, left, deleted } = next
      const isOwn = this.#leaves(lastId) || Y.isDeleted(this.step.insertions, lastId)
      if (!isOwn && !(deleted && this.#hasDeleted(lastId))) continue
      const source = this.past.sources.get(nameOf(id))
      const original = source && Y.getItem(this.#store, source)
      open.push(left, original instanceof Y.Item ? original : null)
    }
    return false
  }

  #hasDeleted(id: Y.ID): boolean {
    return Y.isDeleted(this.step.deletions, id) || this.past.hasDeleted(id)
  }

  /** The last of the values of a key that the step wrote or deleted: what others wrote after that never counted. */
  #lastOfStep(item: Y.Item): Y.ID | null {
    const { insertions, deletions } = this.step
    let last = holderOf(item)._map.get(item.parentSub!)
    while (last && !Y.isDeleted(insertions, last.lastId) && !Y.isDeleted(deletions, last.lastId))
      last = last.left ?? undefined
    return last?.lastId ?? null
  }

  /** The value, and what it is a copy of. */
  #versionsOf(id: Y.ID): Y.ID[] {
    const versions: Y.ID[] = []
    for (let version: Y.ID | undefined = id; version; version = this.past.sources.get(nameOf(version)))
      versions.push(version)
    return versions
  }

  #replacedBy(id: Y.ID): Y.ID | null {
    const item = Y.getItem(this.#store, id)
    return id.clock > item.id.clock ? shifted(id, -1) : item.origin
  }
}

function* lettersBeside(item: Y.Item, side: 'left' | 'right'): Generator<[number, number, number]> {
  for (let each = item[side]; each; each = each[side]) yield [each.id.client, each.id.clock, each.length]
}

function lastOf({ _start }: Holder): Y.Item | null {
  let last = _start
  while (last?.right) last = last.right
  return last
}

/** The text of a line. */
function textIn(line: Holder): Holder | null {
  for (let child = line._start; child; child = child.right)
    if (!child.deleted && child.content instanceof Y.ContentType && child.content.type instanceof Y.XmlText)
      return child.content.type as Holder
  return null
}

function standsAfter(left: Y.Item, right: Y.Item): boolean {
  let next = left.right
  while (next && next !== right) next = next.right
  return next === right
}
