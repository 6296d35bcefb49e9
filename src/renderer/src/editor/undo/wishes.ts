// Wishes: whoever deletes letters says in the document that they shall be gone, with all copies that others make of them, and whoever
// brings them back names the wishes that he takes back. So every device knows whether anybody still wants a letter gone.
//
// A cut is a weaker wish: its letters are in a clipboard, so whoever brings them back, having heard of it, contradicts nobody. Splitting,
// joining, moving or restyling lines is none, nor is what a device puts right.
import * as Y from 'yjs'
import { append } from '../../../../common/longLists'
import { rangesOf, type Step, type UndoManager } from '../../lib/undo'
import { copiedWith, holderOf, keyOf, type Lineage, lineageOf } from './copies'
import type { IdRange } from './looks'
import { type Around, Index, narrower, Stretches } from './stretches'
import {
  asRanges,
  asStretches,
  entriesIn,
  lettersIn,
  namedIn,
  rangesIn,
  rootsOf,
  stretchesOf,
  tellEntry,
} from './told'

/**
 * The latest last. Of what takes wishes back, the first numbers name these, and the letters are those for which it does so. Of those who
 * want one thing (`sameWords.ts` of the lines), they are the clients.
 */
const LOG = 'wishes'
const KINDS = ['back', 'gone', 'cut', 'one'] as const
const MOST_NUMBERS = 60_000

/** That these letters shall be gone. */
export interface Wanted {
  kind: 'gone' | 'cut'
  letters: readonly IdRange[]
}

interface Wish {
  id: Y.ID
  name: string
  kind: Wanted['kind']
}

/** The names of the wishes that somebody has taken back, and his own. */
interface Return {
  by: number
  names: ReadonlySet<string>
}

/** What is said of letters that follow each other. */
interface Said<What> {
  from: Y.ID
  length: number
  what: What
}

/** To be asked before anything arrives, like the log of copies. */
export const wishesOf = (ydoc: Y.Doc): Y.Array<number[]> => ydoc.getArray(LOG)

/** What somebody says of a letter, or of a copy of it. */
const saidOf = <What>(index: Index<Said<What>>, copies: readonly Y.ID[]) =>
  copies.flatMap(id => index.at(id).map(({ span: { what } }) => ({ id, what })))

export class Wishes {
  #read:
    | { wishes: Index<Said<Wish>>; returns: Index<Said<Return>>; atOne: Index<Said<ReadonlySet<number>>> }
    | undefined
  readonly #open = new Stretches(letter => ({
    ...this.aroundOf(letter),
    answer: this.#against(this.#copiesOf(letter)),
  }))

  constructor(
    private readonly ydoc: Y.Doc,
    private readonly lineage: Lineage,
  ) {}

  /** Most deliveries bring nothing of which anybody asks. */
  get #said() {
    if (this.#read) return this.#read
    const wishes: Said<Wish>[] = []
    const returns: Said<Return>[] = []
    const atOne: Said<ReadonlySet<number>>[] = []
    for (const entry of entriesIn(wishesOf(this.ydoc), KINDS)) {
      const { id, kind } = entry
      const say = <What>(said: Said<What>[], what: What) => {
        for (const [client, clock, length] of stretchesOf(entry.letters))
          said.push({ from: Y.createID(client, clock), length, what })
      }
      if (kind === 'one') say(atOne, new Set(entry.first))
      else if (kind === 'back') say(returns, { by: id.client, names: new Set(namedIn(entry).map(keyOf)) })
      else say(wishes, { id, name: keyOf(id), kind })
    }
    const fromOf = ({ from }: Said<unknown>) => from
    this.#read = {
      wishes: new Index(wishes, fromOf),
      returns: new Index(returns, fromOf),
      atOne: new Index(atOne, fromOf),
    }
    return this.#read
  }

  #holderOf(id: Y.ID): Y.ID | undefined {
    const item = Y.getItem(this.ydoc.store, id)
    return item instanceof Y.Item ? holderOf(item)?.id : undefined
  }

  #copiesOf(letter: Y.ID): Y.ID[] {
    return this.lineage.familyOf(this.lineage.rootOf(letter))
  }

  /**
   * Whether somebody has put back at a press what went with a letter by the same wish, such as its row, without that being known to whoever
   * had the wish.
   */
  #isPutBackAround(letter: Y.ID, { id: wish }: Wish): boolean {
    if (!this.lineage.hasPutBack) return false
    // Its item may begin with letters of which another wish was told.
    for (let at: Y.ID | undefined = letter; at; at = this.#holderOf(at)) {
      if (!saidOf(this.#said.wishes, [at]).some(({ what }) => Y.compareIDs(what.id, wish))) return false
      const known = this.lineage.timesPutBack(at)
      if (this.#copiesOf(at).some(id => this.lineage.timesPutBack(id) > known)) return true
    }
    return false
  }

  /** Those that hold, whichever copy of the letter is asked about, each with the one that it was meant for. */
  #against(copies: readonly Y.ID[]): { id: Y.ID; what: Wish }[] {
    const wishes = saidOf(this.#said.wishes, copies)
    if (!wishes.length) return wishes
    const returns = saidOf(this.#said.returns, copies)
    return wishes.filter(
      ({ id, what }) =>
        !returns.some(({ what: { names } }) => names.has(what.name)) && !this.#isPutBackAround(id, what),
    )
  }

  #isOwn({ id }: Wish): boolean {
    return id.client === this.ydoc.clientID
  }

  /** Tells whose wishes about a letter are this user's as well: his own, and those of whoever has made the same correction. */
  #ownOf(copies: readonly Y.ID[]): (wish: Wish) => boolean {
    const own = this.ydoc.clientID
    const partners = saidOf(this.#said.atOne, copies).filter(({ what }) => what.has(own))
    return wish => this.#isOwn(wish) || partners.some(({ what }) => what.has(wish.id.client))
  }

  against(letter: Y.ID): Wish[] {
    return this.#open.of(letter).answer.map(({ what }) => what)
  }

  /** Whether somebody has wanted a letter gone, and nobody does any more. Whoever did may be forgotten by now. */
  areTakenBack(letter: Y.ID): boolean {
    const copies = this.#copiesOf(letter)
    return saidOf(this.#said.wishes, copies).length > 0 && !this.#against(copies).length
  }

  /** How far the same is said of the letters around one, and the same has become of them. */
  aroundOf(letter: Y.ID): Around {
    const { wishes, returns, atOne } = this.#said
    return this.#copiesOf(letter)
      .flatMap(id => [wishes.around(id), returns.around(id), atOne.around(id)])
      .reduce(narrower, this.lineage.aroundOf(letter))
  }

  /** Cuts letters into stretches of which the same is said, and that are in the same of some spans with all their copies. */
  *stretchesIn([client, clock, length]: IdRange, spans: Index<{ length: number }>): Generator<IdRange> {
    for (let i = 0, run = 0; i < length; i += run) {
      const letter = Y.createID(client, clock + i)
      const { rest } = this.#copiesOf(letter)
        .map(id => spans.around(id))
        .reduce(narrower, this.aroundOf(letter))
      run = Math.min(length - i, rest)
      yield [client, letter.clock, run]
    }
  }

  /** The letters of which some entries tell. */
  toldBy(isAsked: (entry: Y.ID) => boolean): IdRange[] {
    return [...entriesIn(wishesOf(this.ydoc), KINDS)].flatMap(({ id, letters }) =>
      isAsked(id) ? stretchesOf(letters) : [],
    )
  }

  /** Whether this user wants a letter gone. */
  isUnwanted = (letter: Y.ID): boolean => this.against(letter).some(wish => this.#isOwn(wish))

  /** Whether somebody else does. */
  isTheirs = (letter: Y.ID): boolean => {
    const open = this.against(letter)
    const isOwn = open.length ? this.#ownOf(this.#copiesOf(letter)) : () => true
    return open.some(wish => !isOwn(wish))
  }

  /**
   * Those that this user takes back where he wants a letter again: his own, and each cut where it stands again by him. Who had pasted what
   * this user has cut, and then deleted that, knew that it was in a clipboard still: his wish is about his copy alone. Where he wants the
   * rest of its line to stand, he has corrected it.
   */
  takenBackWith(letter: Y.ID, isBrought: (id: Y.ID) => boolean): Wish[] {
    const copies = this.#copiesOf(letter)
    const open = this.#against(copies)
    if (!open.length) return []
    const isOwn = this.#ownOf(copies)
    const own = open.flatMap(({ what }) => (isOwn(what) ? [what] : []))
    if (own.length === open.length || !copies.some(isBrought)) return own
    // What he had cut before that is in no clipboard any more.
    const cut = saidOf(this.#said.wishes, copies)
      .filter(({ what }) => what.kind === 'cut' && this.#isOwn(what))
      .reduce<{ id: Y.ID; what: Wish } | null>(
        (last, each) => (last && last.what.id.clock > each.what.id.clock ? last : each),
        null,
      )
    const isPastedBy = (by: number, letter: Y.ID | undefined): boolean =>
      !!cut &&
      !!letter &&
      (saidOf(this.#said.returns, [letter]).some(
        ({ what }) => what.by === by && what.names.has(cut.what.name),
      ) ||
        isPastedBy(by, this.lineage.sourceOf(letter)))
    const isWhole = (by: number) =>
      !!cut &&
      this.#lettersBeside(cut.id).every(
        each =>
          !this.#copiesOf(each).some(copy => isPastedBy(by, copy)) ||
          this.against(each).some(({ id }) => id.client === by),
      )
    return open.flatMap(({ id, what }) => {
      const by = what.id.client
      const isOfCopy = () => isPastedBy(by, id) && isWhole(by)
      return isOwn(what) || what.kind === 'cut' || isOfCopy() ? [what] : []
    })
  }

  /** All that are known of the line in which a letter was written. */
  #lettersBeside(letter: Y.ID): Y.ID[] {
    const item: Y.Item | Y.GC = Y.getItem(this.ydoc.store, letter)
    const letters: IdRange[] = []
    let at = item instanceof Y.Item ? (item.parent as Y.AbstractType<unknown>)._start : null
    for (; at; at = at.right) if (at.countable) letters.push([at.id.client, at.id.clock, at.length])
    return [...lettersIn(letters)]
  }
}

const tell = (
  ydoc: Y.Doc,
  kind: (typeof KINDS)[number],
  first: readonly number[],
  letters: readonly IdRange[],
) => tellEntry(wishesOf(ydoc), KINDS.indexOf(kind), first, letters, MOST_NUMBERS)

/** The letters that a change tells to be unwanted. */
export const unwantedBy = ({ doc, beforeState, changed }: Y.Transaction): IdRange[] =>
  changed.has(wishesOf(doc) as Y.AbstractType<any>)
    ? [...entriesIn(wishesOf(doc), KINDS, beforeState)].flatMap(({ kind, letters }) =>
        kind === 'gone' || kind === 'cut' ? stretchesOf(letters) : [],
      )
    : []

/** Those that have told of letters that they shall be gone mean one thing: who takes his wish back takes back all of these. */
export function tellAtOne(ydoc: Y.Doc, clients: ReadonlySet<number>, letters: readonly IdRange[]): void {
  tell(ydoc, 'one', [...clients], letters)
}

export function tellWanted(ydoc: Y.Doc, wanted: readonly Wanted[]): void {
  for (const { kind, letters } of wanted) if (letters.length) tell(ydoc, kind, [], letters)
}

/**
 * This user wants letters again. Of these, or their copies, he has `brought` some back himself. `isAsked`: he was asked for those that
 * others had taken away.
 */
export function tellBack(
  ydoc: Y.Doc,
  lineage: Lineage,
  letters: readonly IdRange[],
  brought: readonly IdRange[] = letters,
  isAsked = false,
): void {
  if (!letters.length || !wishesOf(ydoc).length) return
  const wishes = new Wishes(ydoc, lineage)
  const standing = new Index(
    brought.map(([client, clock, length]) => ({ from: Y.createID(client, clock), length })),
    ({ from }) => from,
  )
  const isBrought = (id: Y.ID) => standing.touches(id, 1)
  const taken = new Map<string, Y.ID>()
  const back: IdRange[] = []
  for (const range of letters)
    for (const [client, clock, length] of wishes.stretchesIn(range, standing)) {
      const letter = Y.createID(client, clock)
      const own = isAsked ? wishes.against(letter) : wishes.takenBackWith(letter, isBrought)
      for (const { id, name } of own) taken.set(name, id)
      if (own.length) back.push([client, clock, length])
    }
  if (!back.length) return
  const names = [...taken.values()].flatMap(({ client, clock }) => [client, clock])
  tell(ydoc, 'back', names, rangesIn(asRanges(back)))
}

/** The letters, objects and lines that a change has taken away, and that stand nowhere else. */
function goneIn(change: Y.Transaction, lineage = lineageOf(change.doc)): IdRange[] {
  const { beforeState, deleteSet } = change
  const isText = (item: Y.Item): boolean => {
    const holder = holderOf(item)
    return holder ? isText(holder) : item.parent instanceof Y.XmlFragment
  }
  // Most of what goes is written elsewhere by the same edit: then nothing else need be read.
  const copied = rangesOf(copiedWith(change).map(({ from, length }) => ({ id: from, length })))
  const gone: IdRange[] = []
  Y.iterateDeletedStructs(change, deleteSet, item => {
    const { id, length } = item
    if (!(item instanceof Y.Item) || !item.countable || item.parentSub !== null) return
    if (id.clock >= (beforeState.get(id.client) ?? 0) || !isText(item)) return
    const range: IdRange = [id.client, id.clock, length]
    const left = copied.clients.has(id.client)
      ? asStretches([...lettersIn([range])].filter(letter => !Y.isDeleted(copied, letter)))
      : [range]
    for (const each of left)
      append(
        gone,
        lineage.among(each, letter => !lineage.heirOf(letter)),
      )
  })
  return gone
}

const WISHES = Symbol('wishes')
const latest = new WeakMap<Y.Doc, Wanted>()

const wantedBy = (step: Step | null | undefined): readonly Wanted[] => step?.meta.get(WISHES) ?? []

/** To be called at the end of an edit by which this user takes something away. */
export function noteGone(change: Y.Transaction, kind: Wanted['kind']): void {
  const letters = change.deleteSet.clients.size ? goneIn(change) : []
  if (!letters.length) return
  tellWanted(change.doc, [{ kind, letters }])
  latest.set(change.doc, { kind, letters })
}

/** To be called when the edit has its step. */
export function keepWanted(ydoc: Y.Doc, step: Step | undefined): void {
  const wanted = latest.get(ydoc)
  latest.delete(ydoc)
  if (wanted && step) step.meta.set(WISHES, [...wantedBy(step), wanted])
}

/** Those of a step that was taken back belong to the one that does it again. */
export function turnWanted({ currStackItem, turned }: UndoManager): void {
  const wanted = wantedBy(currStackItem)
  if (wanted.length) turned?.meta.set(WISHES, wanted)
}

/**
 * What this user wants gone by an undo or redo: what the step itself had written, and not what it had only put elsewhere, or what it had
 * deleted before. Ask in `afterTransaction`.
 */
export function wantedWith(change: Y.Transaction, lineage: Lineage): Wanted[] {
  const { currStackItem: step, undoing } = change.origin as Y.UndoManager
  const gone = step ? goneIn(change, lineage) : []
  if (!gone.length) return []
  const among = (isMeant: (letter: Y.ID) => boolean) => asStretches([...lettersIn(gone)].filter(isMeant))
  if (undoing) return [{ kind: 'gone', letters: among(lineage.writtenBy(step!)) }]
  return wantedBy(step).map(({ kind, letters }) => {
    const roots = asRanges(rootsOf(letters, lineage))
    return { kind, letters: among(letter => Y.isDeleted(roots, lineage.rootOf(letter))) }
  })
}
