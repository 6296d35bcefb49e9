// Undo of one user in a shared document, for all apps that edit Yjs as it is. (Cells move, so workbooks have notes of their
// own; a PDF keeps what it was before.)
//
// Yjs notes the steps. This takes them back: one step, wherever its letters and values are by now (`takingBack.ts`), and
// nothing that others have written since. Each app says what else holds for it in `UndoRules`.
import * as Y from 'yjs'
import { isCommon } from '../yjs'
import { neighboursIn, noteLines } from './lines'
import { type Mark, Marks } from './marks'
import {
  type Changes,
  claim,
  holdersLeft,
  isOthersStep,
  joined,
  joinInto,
  keep,
  othersStepOf,
  rangesOf,
  type Step,
  turn,
  without,
} from './steps'
import { AS_IT_WAS, type Past, TakingBack } from './takingBack'
import { Untouched } from './untouched'

export type { Mark } from './marks'
export {
  type Changes,
  claim,
  disclaim,
  isOthersStep,
  joined,
  joinInto,
  keep,
  keepDeleted,
  keptChange,
  noteReturned,
  rangesOf,
  type Step,
  without,
  writtenBy,
} from './steps'

/** What all apps say where others have left nothing of a step. */
export const CHANGED_SINCE = 'غيّر جهاز آخر ما غيّرته هذه الخطوة، فبقي كما هو.'

type Way = 'undo' | 'redo'
type Scope = ConstructorParameters<typeof Y.UndoManager>[0]
type Recording = Pick<
  NonNullable<ConstructorParameters<typeof Y.UndoManager>[1]>,
  'captureTimeout' | 'captureTransaction' | 'trackedOrigins'
>

interface Lineage extends Pick<Past, 'heirOf' | 'sourceOf' | 'isReturned' | 'isBroughtBack' | 'isElsewhere'> {
  /** The last copies of a letter, standing or not. */
  endsOf(id: Y.ID): Y.ID[]
  /** `heirOf` for many letters, as long as nothing is written. */
  heirs(): (id: Y.ID) => Y.ID | undefined
}
const NONE: Lineage = {
  heirOf: () => undefined,
  sourceOf: () => undefined,
  isReturned: () => false,
  isBroughtBack: () => false,
  isElsewhere: () => false,
  endsOf: () => [],
  heirs: () => () => undefined,
}

export interface Dependent {
  /** What has no place yet, as a cell has none without its row: see `bringWaiting`. */
  waiting: Step['deletions']
  /** What others have brought back already. */
  back: Step['deletions']
}

export interface UndoRules extends Recording {
  /** Before each undo and redo: what is still to be written belongs to the last step. */
  before?(): void
  /** What the app tells others of an undo or redo: that belongs to the same change. */
  tell?(step: Step): void
  /** The same at the end of that change, once it is known what goes with it. */
  tellGone?(change: Y.Transaction): void
  /** Whether the text follows from that, and not from the letters of the step, as soon as others have changed anything around them. */
  isTold?(step: Step): boolean
  /** What such a step has changed besides: that is taken back as ever. */
  isBeside?(item: Y.Item, step: Step): boolean
  /** A step that is to be passed over: nothing would come of it. */
  isIdle?(step: Step): boolean
  /** One of the steps whose turn comes later, with which it is taken back at once: until then it stays as it is. */
  goesWith?(step: Step, later: readonly Step[]): Step | undefined
  /** Several steps are taken back one by one: a later one may have deleted the cell whose words an earlier one has changed. */
  isInTurn?: boolean
  /** Told when others have left nothing of a step. Without it, the one before is taken back in its place. */
  onSkipped?(): void
  /** Tells what others have taken out of sight: a step that has changed nothing else stays as it is. */
  away?(step?: Step): (item: Y.Item) => boolean
  /** What stays deleted of all that the step has deleted. */
  gone?(step: Step): Step['deletions']
  /** What of that waits until others let it come back. */
  unwanted?(step: Step): Step['deletions']
  /**
   * How what a step has deleted depends on what others have deleted or brought back. `isRest`: all else of it is back. `goes` tells
   * copies that give way to what comes back.
   */
  dependent?(deletions: Step['deletions'], isRest?: boolean, goes?: (copy: Y.ID) => boolean): Dependent
  /** Tells what has become of letters whose lines others have written anew. */
  lineage?(): Lineage
  /** Elements that hold nothing but others, as rows do: the lineage tells of them, too. */
  isPart?(item: Y.Item): boolean
  /** Whether anything is to be taken back of a step of which nothing stands where it was written. */
  livesOn?(step: Step): boolean
  /** What an item comes back before; null at the end of its holder. Without an answer, it stands where it did. */
  placeIn?(holder: Y.Item, item: Y.Item): Y.ID | null | undefined
  /** Tells the letters at which the parts of a text end that have places of their own, as cells do. */
  partsOf?(text: Y.AbstractType<unknown>): RegExp | undefined
  /** Whether one element can be in another. */
  fits?(holder: Y.Item, item: Y.Item): boolean
  /** What stays of all that the step added. Asked when all has come back that does. */
  staying?(step: Step): (item: Y.Item) => boolean
}

const allOf = ({ waiting, back }: Dependent) => Y.mergeDeleteSets([waiting, back])

const lengthOf = ({ clients }: Step['deletions']) =>
  [...clients.values()].flat().reduce((sum, { len }) => sum + len, 0)

const holderOf = ({ parent }: Y.Item) => (parent as Y.AbstractType<unknown>)._item

function isAround(holder: Y.Item, item: Y.Item): boolean {
  let at = holderOf(item)
  while (at && at !== holder) at = holderOf(at)
  return !!at
}

/** Whether a letter is one of these, or a copy of one, as where others have brought it back. */
function isMadeOf(letter: Y.ID, letters: Step['insertions'], lineage: Pick<Lineage, 'sourceOf'>): boolean {
  for (let id: Y.ID | undefined = letter; id; id = lineage.sourceOf(id))
    if (Y.isDeleted(letters, id)) return true
  return false
}

/** Yjs remembers where letters stood that were asked for last. */
function forgetPlaces({ changed }: Y.Transaction): void {
  for (const [type, keys] of changed) if (keys.has(null) && type._searchMarker) type._searchMarker.length = 0
}

/** The origin of what comes back by no step. */
const BRINGING = 'bringing'

const OTHER: Record<Way, Way> = { undo: 'redo', redo: 'undo' }

export class UndoManager extends Y.UndoManager {
  /** What the last undo or redo has taken off its stack: a step, and those before it of which nothing was left. */
  taken: readonly Step[] = []
  readonly #rules: UndoRules
  /** What this user's steps have deleted, of those that were taken back once. */
  #deleted = Y.createDeleteSet()
  /** Copies that others had made of what he had deleted, and that went for that. */
  #gaveWay = Y.createDeleteSet()
  /** Elements that hold what he had deleted, and those that others have written in their place. */
  readonly #remade = new Map<Y.Item, Y.Item>()
  readonly #sources: Past['sources'] = new Map()
  /** How much has come from others, and how much had when a step was made. */
  #heard = 0
  readonly #heardBy = new WeakMap<Step, number>()
  readonly #untouched: Untouched
  /** What had been written by then. */
  readonly #madeAt = new WeakMap<Step, Map<number, number>>()
  /** Steps that an undo or redo has passed over. They wait on the other stack, and go back from there as they are. */
  readonly #passed = new WeakSet<Step>()
  /** Those that an undo or redo has made: each takes back one press, also where nothing has come of that. */
  readonly #pressed = new WeakSet<Step>()
  /** What steps have not brought back yet, by those that take them back in turn. */
  readonly #waiting = new Map<Step, Step['deletions']>()
  /** What had been written by the steps that were taken back: copies of it stand there until then, so that no word is in this window alone. */
  readonly #standIns = new WeakMap<Step, Step['insertions']>()
  #isBringing = false
  /** Steps that were taken back and cannot be done again, since something else was written. */
  #over: Step[] = []
  /** How many steps stay, whatever an undo finds nothing left of. */
  #first = 0
  /** The step that the present change belongs to. */
  #current: Step | undefined
  readonly #marks = new Marks()
  /** How many steps the other stack had before the last undo or redo. */
  #depth = 0
  /** Whether the last undo or redo has led back to just what was there before its step. */
  isExact = false
  /** Whether the text is to follow from what was noted of the step, as `isTold` of the rules says. */
  isFollowing = false
  /** Before the first step. */
  readonly beginning = this.#marks.add(0)

  constructor(scope: Scope, rules: UndoRules = {}) {
    super(scope, rules)
    this.#rules = rules
    const { captureTransaction } = this
    this.captureTransaction = change => !this.#isBringing && captureTransaction(change)
    // Common items are no one's, and no undo takes them away.
    const letGo = ({ stackItem }: { stackItem: Step }) => {
      const { clients } = stackItem.insertions
      for (const client of clients.keys()) if (isCommon(client)) clients.delete(client)
    }
    this.on('stack-item-added', letGo)
    this.on('stack-item-updated', letGo)
    this.on('stack-item-added', ({ stackItem }) => {
      this.#heardBy.set(stackItem, this.#heard)
      this.#madeAt.set(stackItem, Y.decodeStateVector(Y.encodeStateVector(this.doc)))
    })
    const note = ({ stackItem }: { stackItem: Step }) => {
      this.#current = stackItem
    }
    this.on('stack-item-added', note)
    this.on('stack-item-updated', note)
    this.doc.on('afterTransaction', this.#hear)
    this.#untouched = new Untouched(this)
  }

  override destroy(): void {
    this.doc.off('afterTransaction', this.#hear)
    this.#untouched.stop()
    super.destroy()
  }

  #hear = (change: Y.Transaction): void => {
    // Each time that a connection comes back, a delivery ends, also where nothing has arrived.
    if (!change.local && (change.changed.size || change.deleteSet.clients.size)) this.#heard++
    if (this.#current) noteLines(this.#current, change)
    this.#current = undefined
  }

  override undo(): Step | null {
    return this.#replay('undo')
  }

  override redo(): Step | null {
    return this.#replay('redo')
  }

  override clear(isUndo = true, isRedo = true): void {
    this.#marks.clearing(this, isUndo, isRedo)
    if (isUndo) this.#over = []
    else if (isRedo) this.#over.push(...this.redoStack)
    // Yjs lets go of what holds them as well, and so of all that other steps have deleted in it.
    const left = isUndo ? [] : this.redoStack.flatMap(step => holdersLeft(this.doc, step))
    super.clear(isUndo, isRedo)
    for (const holder of left) keep(holder)
    if (isUndo && isRedo) this.#waiting.clear()
    if (this.undoStack.length + this.redoStack.length) return
    this.#deleted = Y.createDeleteSet()
    this.#gaveWay = Y.createDeleteSet()
    this.#remade.clear()
    this.#sources.clear()
  }

  /** So many of the oldest steps take up too much room, and are gone. */
  noteForgotten(count: number): void {
    this.#marks.forgotten(count)
  }

  /** The present state. What is changed from now on is another step. */
  mark(): Mark {
    this.lastChange = 0
    return this.#marks.add(this.undoStack.length)
  }

  /** The steps that were made or taken back since; null where that is not known any more. */
  since({ depth, isLost }: Mark): readonly Step[] | null {
    if (isLost) return null
    const { undoStack, redoStack } = this
    const steps =
      undoStack.length < depth
        ? redoStack.slice(Math.max(0, redoStack.length + undoStack.length - depth))
        : undoStack.slice(depth)
    return steps.filter(step => !this.#passed.has(step))
  }

  /** Takes back all that was done since, at once. False where others have left nothing of it. */
  goBackTo(mark: Mark): boolean {
    const steps = this.undoStack.splice(mark.depth).filter(step => !this.#passed.has(step))
    const [first, ...later] = steps
    const { isInTurn, isTold } = this.#rules
    if (first && (isInTurn || steps.some(step => isTold?.(step)))) return this.#undoEach(steps)
    if (first) {
      joinInto(first, later)
      this.undoStack.push(first)
      return !!this.undo()
    }
    let isDone = true
    while (this.undoStack.length < mark.depth && this.redoStack.length)
      isDone = (this.#passBack('redo') || !!this.redo()) && isDone
    return isDone
  }

  /** What follows from what the app tells of one step does not take back the others, either. */
  #undoEach(steps: readonly Step[]): boolean {
    let isDone = false
    this.#first = this.undoStack.length
    this.undoStack.push(...steps)
    for (let i = 0; i < steps.length && this.undoStack.length > this.#first; i++)
      isDone = !!this.undo() || isDone
    this.#first = 0
    return isDone
  }

  /** What others have done at once, as a step that this user may take back; null where it has changed nothing here. */
  othersStep(changes: Changes): Step | null {
    const isInScope = (item: Y.Item) =>
      this.scope.some(part => Y.isParentOf(part as Y.AbstractType<unknown>, item))
    let isSeen = false
    this.doc.transact(change => {
      for (const ranges of [changes.insertions, changes.deletions])
        Y.iterateDeletedStructs(change, ranges, item => {
          if (item instanceof Y.Item && item.countable && isInScope(item)) isSeen = true
        })
    }, this)
    if (!isSeen) return null
    const step = othersStepOf(changes)
    this.#heardBy.set(step, this.#heard)
    this.#madeAt.set(step, Y.decodeStateVector(Y.encodeStateVector(this.doc)))
    return step
  }

  /** A redo does it again. */
  takeBackOthers(step: Step): void {
    this.lastChange = 0
    this.undoStack.push(step)
    this.undo()
  }

  /** What an undo or redo has brought back as a value or an element. */
  originalOf({ client, clock }: Y.ID): Y.ID | undefined {
    return this.#sources.get(`${client}.${clock}`)
  }

  /** Whether anything has come from others since a step was made. */
  hasHeardSince(step: Step): boolean {
    return this.#heardBy.get(step) !== this.#heard
  }

  /** Others have copied what this user had deleted, and had not heard of that: the copies go too. */
  noteGivingWay(copies: Step['deletions']): void {
    if (copies.clients.size) this.#gaveWay = Y.mergeDeleteSets([this.#gaveWay, copies])
  }

  /** Others have written an element and what holds it anew: what was deleted beside it belongs there now. */
  noteRemade(old: Y.Item, made: Y.Item): void {
    const remade = this.#remade
    const isNeeded = (item: Y.Item) => item.keep || remade.has(item)
    const note = (from: Y.Item, to: Y.Item) => {
      // Lines may have gone from one list to another and back.
      for (let at: Y.Item | undefined = to; at; at = remade.get(at)) if (at === from) return
      remade.set(from, to)
    }
    for (let [from, to] = [old, made]; from !== to; ) {
      const holder = holderOf(from)
      // What held it may be gone, as a list in a quote is: then it stands in what is around that.
      const next = isAround(to, from) ? to : holderOf(to)
      if (!holder?.deleted || !next) return
      if (isNeeded(holder)) {
        note(from, to)
        note(holder, next)
        // Should they be written anew once more, it is to be known what they held.
        next.keep = true
      }
      ;[from, to] = [holder, next]
    }
  }

  /** Keeps what has gone with something that others have deleted, until they bring that back. */
  wait(deletions: Step['deletions']): void {
    const isOf = ({ insertions }: Step) =>
      [...deletions.clients].some(([client, ranges]) =>
        ranges.some(({ clock }) => Y.isDeleted(insertions, Y.createID(client, clock))),
      )
    const step = [...this.undoStack, ...this.redoStack].find(isOf) ?? { ...joined([]), meta: new Map() }
    const waiting = this.#waiting.get(step)
    this.#waiting.set(step, waiting ? Y.mergeDeleteSets([waiting, deletions]) : deletions)
  }

  /** To be called when the document goes back to a version: that has all that it should have. */
  forgetWaiting(): void {
    this.#waiting.clear()
  }

  /** To be called when others may have brought back what something has waited for. It belongs to the undo that wanted it back. */
  bringWaiting(): void {
    if (this.#isBringing) return // what one step brings back belongs to no other
    for (const [step, waiting] of this.#waiting) {
      // What others have brought back may still go with something that they have not heard of.
      const copies = this.#standIns.get(step)
      const past = this.#past()
      const { isReturned } = past
      const goes = (copy: Y.ID) => !!copies && isMadeOf(copy, copies, past)
      past.isReturned = id => isReturned(id) && !goes(id)
      const still = allOf(this.#rules.dependent!(waiting, true, goes))
      if (lengthOf(still) === lengthOf(waiting)) continue
      const { doc } = this
      const from = Y.getState(doc.store, doc.clientID)
      const bring = (change: Y.Transaction) => {
        const all = { insertions: Y.createDeleteSet(), deletions: waiting }
        const ready = without(all, change, still)
        const insertions = copies ? this.#copiesOf(ready.deletions, goes) : all.insertions
        if (ready.deletions.clients.size)
          new TakingBack(change, { ...ready, insertions }, past, () => true).run(() => true)
        if (still.clients.size) this.#waiting.set(step, still)
        else this.#waiting.delete(step)
      }
      const { currStackItem, isExact, taken } = this
      this.#isBringing = true
      this.isExact = false
      this.taken = []
      // What comes back may stand elsewhere by now: the app tells by this which letters are the same.
      this.currStackItem = { ...joined([]), deletions: waiting, meta: new Map() }
      try {
        Y.transact(doc, bring, this)
      } finally {
        Object.assign(this, { currStackItem, isExact, taken })
        this.#isBringing = false
      }
      const length = Y.getState(doc.store, doc.clientID) - from
      if (!length) continue
      this.tookEffect(step)
      claim(step, [{ id: Y.createID(doc.clientID, from), length }])
    }
  }

  /** Copies of what comes back. */
  #copiesOf({ clients }: Step['deletions'], goes: (copy: Y.ID) => boolean): Step['insertions'] {
    const heirOf = this.#rules.lineage?.().heirs() ?? (() => undefined)
    const copies: { id: Y.ID; length: number }[] = []
    for (const [client, ranges] of clients)
      for (const { clock, len } of ranges)
        for (let i = 0; i < len; i++) {
          const id = heirOf(Y.createID(client, clock + i))
          if (id && goes(id)) copies.push({ id, length: 1 })
        }
    return rangesOf(copies)
  }

  /** What was taken back and not done again: it stays so, also where others bring it back. */
  get undone(): Step[] {
    return [...this.#over, ...this.redoStack]
  }

  /** What an undo has found nothing of, as others had taken that away. */
  get undoneInVain(): readonly Step[] {
    return this.undone.filter(step => this.#passed.has(step))
  }

  /** To be called when such a step was taken back after all, since others have brought that back. A redo does it again. */
  tookEffect(step: Step): void {
    if (this.#passed.delete(step)) Object.assign(step, joined([]))
  }

  /** Brings back what belongs to no step. Answers the letters and elements, each with what it has come back as. */
  bringBack(deletions: Step['deletions']): [Y.ID, Y.ID][] {
    const pairs: [Y.ID, Y.ID][] = []
    const bring = (change: Y.Transaction) => {
      const all = { insertions: Y.createDeleteSet(), deletions }
      new TakingBack(change, all, this.#past(), () => true).run(() => true)
      Y.iterateDeletedStructs(change, deletions, item => {
        if (!(item instanceof Y.Item) || !item.redone) return
        const { id, redone } = item
        // Others may do so too, and their copy stay: the app tells where it is.
        item.redone = null
        if (!item.countable || item.parentSub !== null) return
        for (let i = 0; i < item.length; i++)
          pairs.push([Y.createID(id.client, id.clock + i), Y.createID(redone.client, redone.clock + i)])
      })
      forgetPlaces(change)
    }
    Y.transact(this.doc, bring, BRINGING)
    return pairs
  }

  /** To be called when the app has written again what a redo brings back: letters and elements, with what they are by now. */
  noteBack(written: readonly { from: Y.ID; length: number; to: Y.ID }[]): void {
    const note = (change: Y.Transaction) => {
      for (const { from, length, to } of written)
        Y.iterateDeletedStructs(change, rangesOf([{ id: from, length }]), item => {
          if (!(item instanceof Y.Item) || !item.deleted) return
          item.redone = Y.createID(to.client, to.clock + item.id.clock - from.clock)
          if (item.content instanceof Y.ContentType)
            this.#sources.set(`${item.redone.client}.${item.redone.clock}`, item.id)
        })
    }
    this.doc.transact(note, BRINGING)
  }

  /** The step that takes back the present undo or redo in turn, once that has changed something. */
  get turned(): Step | undefined {
    if (!this.undoing && !this.redoing) return undefined
    return this.#stepsOf(this.undoing ? 'redo' : 'undo')[this.#depth]
  }

  #stepsOf(way: Way): Step[] {
    return way === 'undo' ? this.undoStack : this.redoStack
  }

  #hasDeleted = (id: Y.ID): boolean =>
    Y.isDeleted(this.#deleted, id) ||
    Y.isDeleted(this.#gaveWay, id) ||
    [...this.undoStack, ...this.redoStack].some(({ deletions }) => Y.isDeleted(deletions, id))

  /** Each press moves one step, also one of which nothing is left: so as many the other way lead back to where it began. */
  #pass(way: Way, step: Step): void {
    this.#passed.add(step)
    this.#stepsOf(OTHER[way]).push(step)
  }

  /** False for a step that has changed something. */
  #passBack(way: Way): boolean {
    const last = this.#stepsOf(way).at(-1)
    if (!last || !this.#passed.delete(last)) return false
    this.#stepsOf(way).pop()
    this.#stepsOf(OTHER[way]).push(last)
    return true
  }

  /** False for a step that is taken back by itself. */
  #joinNext(way: Way, last: Step): boolean {
    const steps = this.#stepsOf(way)
    const next = this.#rules.goesWith?.(last, steps.slice(way === 'undo' ? this.#first : 0, -1))
    if (!next) return false
    joinInto(next, [last])
    steps.pop()
    const nothing = { ...joined([]), meta: new Map() }
    this.#pressed.add(nothing)
    this.#pass(way, nothing)
    return true
  }

  /**
   * Whether others had copied what a step has deleted, and had not heard of that: it belongs where their copies were. Or it stands in what
   * they have written, and not in what the step has made of it.
   */
  #wasCopied({ insertions, deletions }: Step): boolean {
    const lineage = this.#rules.lineage?.()
    if (!lineage) return false
    const heirOf = lineage.heirs()
    const isOwn = (heir: Y.ID) => isMadeOf(heir, insertions, lineage)
    const hasGivenWay = (id: Y.ID) =>
      this.#gaveWay.clients.size > 0 && lineage.endsOf(id).some(copy => Y.isDeleted(this.#gaveWay, copy))
    for (const [client, ranges] of deletions.clients)
      for (const { clock, len } of ranges)
        for (let i = 0; i < len; i++) {
          const id = Y.createID(client, clock + i)
          const heir = heirOf(id)
          if ((heir && !isOwn(heir)) || hasGivenWay(id)) return true
        }
    return false
  }

  /** The step that was taken back, if any. */
  #replay(way: Way): Step | null {
    this.#rules.before?.()
    this.lastChange = 0
    const before = this.undoStack.length
    const size = before + this.redoStack.length
    const last = this.#stepsOf(way).at(-1)
    // Others may have taken out of sight what they have not touched.
    this.isFollowing = false
    this.isExact = !!last && !this.#rules.away && !this.#passed.has(last) && this.#untouched.has(last)
    const dependent = last && this.#rules.dependent?.(last.deletions)
    if (dependent?.waiting.clients.size || dependent?.back.clients.size) this.isExact = false
    if (this.isExact && this.#wasCopied(last!)) this.isExact = false
    let isTold = !!last && !this.isExact && !!this.#rules.isTold?.(last)
    if (last && !this.isExact && !isTold && !this.#passed.has(last) && this.#joinNext(way, last)) return null
    const isIdle = !!last && !this.isExact && !isTold && !!this.#rules.isIdle?.(last)
    if (this.#passBack(way)) {
      if (!isIdle) this.#rules.onSkipped?.()
      return null
    }
    // After a step that had changed nothing any more, those before it are as they were.
    if (!this.isExact) this.#untouched.forget(this.#stepsOf(way))
    if (isIdle) {
      this.#stepsOf(way).pop()
      this.#pass(way, last)
      return null
    }
    const depth = this.#stepsOf(OTHER[way]).length
    this.#depth = depth
    this.undoing = way === 'undo'
    this.redoing = way === 'redo'
    // Yjs and the editor tidy up what came back: that belongs to it.
    const isTracked = this.trackedOrigins.has(null)
    this.trackedOrigins.add(null)
    let step: Step | undefined
    let unwanted: Step['deletions'] | undefined
    try {
      const taken = Y.transact(this.doc, change => this.#takeLast(way, change), this)
      const { changedParentTypes } = taken.change
      step = taken.step
      isTold = taken.isTold
      unwanted = taken.unwanted
      const stackItem = this.currStackItem
      if (taken.isSkipped) this.#rules.onSkipped?.()
      if (stackItem)
        this.emit('stack-item-popped', [{ stackItem, type: way, changedParentTypes, origin: this }, this])
      return stackItem
    } catch (error) {
      // Such as history that was already thrown away. The step is passed over; the next one still works.
      console.error('[undo]', error)
      return null
    } finally {
      this.undoing = this.redoing = false
      if (!isTracked) this.trackedOrigins.delete(null)
      this.currStackItem = null
      // What it has led to, such as words of others that went along, is taken back with it.
      const made = this.#stepsOf(OTHER[way])
      const more = made.splice(depth + 1)
      if (more.length) joinInto(made[depth], more)
      const waited = step && this.#waiting.get(step)
      if (step) this.#waiting.delete(step)
      if (step && made.length === depth) {
        this.#pass(way, step)
        // Others have taken away what it waits for, and may bring that back.
        if (waited) this.#waiting.set({ ...joined([]), meta: new Map() }, waited)
      } else if (waited) made[depth].deletions = Y.mergeDeleteSets([made[depth].deletions, waited])
      const next = made[depth]
      if (next) this.#pressed.add(next)
      if (next && step && next !== step) turn(next, step)
      const waiting = [
        ...(unwanted ? [unwanted] : []),
        ...(dependent && !isTold && step === last ? [allOf(dependent)] : []),
      ].filter(({ clients }) => clients.size)
      if (next && step && waiting.length) {
        this.#waiting.set(next, Y.mergeDeleteSets(waiting))
        this.#standIns.set(next, step.insertions)
      }
      const lost = size - this.undoStack.length - this.redoStack.length
      this.#marks.dropped(way === 'undo' ? before - lost : before, lost)
    }
  }

  #past(isSince: Past['isSince'] = () => false): Past {
    let known: Lineage | undefined
    const lineage = () => (known ??= this.#rules.lineage?.() ?? NONE)
    return {
      hasDeleted: this.#hasDeleted,
      sources: this.#sources,
      remadeAs: item => {
        // What was in it may have gone elsewhere before it came back.
        const heir = this.#rules.isPart?.(item) ? lineage().heirOf(item.id) : undefined
        const isOther = !!heir && !Y.compareIDs(heir, item.id)
        return isOther ? (Y.getItem(this.doc.store, heir) as Y.Item) : this.#remade.get(item)
      },
      isPart: item => this.#rules.isPart?.(item) ?? false,
      placeIn: (holder, item) => this.#rules.placeIn?.(holder, item),
      partsOf: text => this.#rules.partsOf?.(text),
      fits: (holder, item) => this.#rules.fits?.(holder, item) ?? true,
      heirOf: id => lineage().heirOf(id),
      sourceOf: id => lineage().sourceOf(id),
      isReturned: id => lineage().isReturned(id),
      isBroughtBack: id => lineage().isBroughtBack(id),
      isElsewhere: id => lineage().isElsewhere(id),
      isSince,
      neighboursOf: () => null,
      gaveWayOf: id =>
        this.#gaveWay.clients.size
          ? lineage()
              .endsOf(id)
              .find(copy => Y.isDeleted(this.#gaveWay, copy))
          : undefined,
    }
  }

  /** Answers the step at which it has ended; none where nothing was left. */
  #takeLast(way: Way, change: Y.Transaction) {
    let step: Step | undefined
    // An undo has put what it brought back beside what a redo brings back.
    const past = this.#past(
      ({ client, clock }) => way === 'undo' && clock >= ((step && this.#madeAt.get(step)?.get(client)) ?? 0),
    )
    const { isReturned } = past
    // What others have brought back with a step of theirs goes with it, and so does what their undo has made of what this one wrote.
    past.isReturned = id => {
      const goes = step && Y.isDeleted(step.insertions, id)
      return isReturned(id) && !(goes && (isOthersStep(step!) || past.isBroughtBack(id)))
    }
    const isInScope = (item: Y.Item) =>
      this.scope.some(part => part === this.doc || Y.isParentOf(part as Y.AbstractType<unknown>, item))
    const isAway = this.#rules.away?.(this.#stepsOf(way).at(-1))
    const isOpen = (item: Y.Item) => isInScope(item) && !isAway?.(item)
    const taken: Step[] = []
    this.taken = taken
    let isSkipped = false
    let isTold = false
    let unwanted: Step['deletions'] | undefined
    const steps = this.#stepsOf(way)
    const next = () => (way === 'undo' && steps.length <= this.#first ? undefined : steps.pop())
    for (step = next(); step; step = next()) {
      taken.push(step)
      this.#rules.tell?.(step)
      if (this.isExact) {
        // Others may be changing what is around it.
        const { placeIn, partsOf } = past
        const asItWas = { ...past, ...AS_IT_WAS, placeIn, partsOf }
        if (new TakingBack(change, step, asItWas, isInScope).run(() => true)) {
          this.#deleted = Y.mergeDeleteSets([this.#deleted, step.deletions, change.deleteSet])
          this.currStackItem = step
          break
        }
        this.isExact = false
      }
      // What was told may have taken the place of what it is about.
      isTold = !!this.#rules.isTold?.(step)
      this.isFollowing = isTold
      if (isTold) {
        const { isBeside = () => false } = this.#rules
        const told = step
        new TakingBack(change, told, past, item => isOpen(item) && isBeside(item, told)).run(() => true)
        this.currStackItem = step
        const back = { ...joined([]), meta: new Map() }
        this.#stepsOf(OTHER[way]).push(back)
        // Lists that others have changed are written anew, as they would: steps beside this one do not find their letters either.
        if (this.hasHeardSince(step)) this.#heard++
        else this.#heardBy.set(back, this.#heard)
        break
      }
      let stays: ((item: Y.Item) => boolean) | undefined
      const mayGo = (item: Y.Item) => {
        stays ??= this.#rules.staying?.(step!) ?? (() => false)
        return !stays(item)
      }
      const { waiting, back } = this.#rules.dependent?.(step.deletions) ?? {}
      const gone = this.#rules.gone?.(step)
      unwanted = gone?.clients.size ? this.#rules.unwanted?.(step) : undefined
      const kept = [gone, waiting, back].filter(each => !!each)
      const rest = kept.length ? without(step, change, Y.mergeDeleteSets(kept)) : step
      past.neighboursOf = neighboursIn(step)
      const taking = new TakingBack(change, rest, past, isOpen)
      const isDone = taking.run(mayGo)
      // What is out of sight goes with what is seen of the step.
      if (isDone && isAway) new TakingBack(change, rest, past, isInScope).run(mayGo)
      this.#deleted = Y.mergeDeleteSets([this.#deleted, step.deletions, change.deleteSet])
      const isTaken = isDone || this.#rules.livesOn?.(step)
      if (isTaken || taking.isBack) this.currStackItem = step
      if (!isTaken && (taking.isBack || this.#isEmptied(step, change, isInScope))) isSkipped = true
      else if (!isTaken) continue
      break
    }
    forgetPlaces(change)
    const deleteSet = { value: Y.mergeDeleteSets([change.deleteSet]) }
    if (this.currStackItem) this.#rules.tellGone?.(Object.create(change, { deleteSet }))
    return { change, step, isSkipped, isTold, unwanted }
  }

  /** Whether others have left nothing of a step: some have changed nothing in the end, as with a letter that went at once. */
  #isEmptied(step: Step, change: Y.Transaction, isInScope: (item: Y.Item) => boolean): boolean {
    if (!this.#rules.onSkipped) return false
    if (this.#pressed.has(step)) return true
    if (this.#heardBy.get(step) === this.#heard) return false
    const { insertions, deletions } = step
    let isFound = false
    for (const [some, others] of [
      [insertions, deletions],
      [deletions, insertions],
    ])
      Y.iterateDeletedStructs(change, some, item => {
        const isCounted = !(item instanceof Y.Item) || isInScope(item) // nothing is kept of what others deleted long ago
        if (isCounted && !Y.isDeleted(others, item.id)) isFound = true
      })
    return isFound
  }
}

/** Takes back in a document what a step did in it. `mayGo` tells what may go of all that it added. */
export function takeBack(
  ydoc: Y.Doc,
  step: Pick<Step, 'insertions' | 'deletions'>,
  mayGo: (item: Y.Item) => boolean = () => true,
): void {
  const past: Past = {
    ...AS_IT_WAS,
    hasDeleted: () => false,
    sources: new Map(),
    fits: () => true,
    isSince: () => false,
  }
  ydoc.transact(change => {
    new TakingBack(change, step, past, () => true).run(mayGo)
    forgetPlaces(change)
  })
}
