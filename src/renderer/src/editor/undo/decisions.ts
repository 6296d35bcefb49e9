// Decisions on tracked changes. Who accepts or rejects a change says so in the document, and names the letters of both its halves: those
// that go by it, and those that stay. Who takes that back names the decisions that he knows of. So a change is what the others say that
// are left: rejected if one of them rejects it, else accepted, and open without any. The text follows that on every device, whole.
import * as Y from 'yjs'
import { rangesOf, type Step } from '../../lib/undo'
import { addEntry, keyOf, type Lineage, lineageOf } from './copies'
import type { IdRange, LookNote } from './looks'

type Ranges = Step['deletions']
export type Verdict = 'accepted' | 'rejected'

export interface Decision {
  verdict: Verdict
  going: readonly IdRange[]
  staying: readonly IdRange[]
  /** Where the document says so, unless others had decided before. */
  entry?: Y.ID
}

/**
 * The latest entries last, each with its kind, a length and so many numbers, and then stretches of letters: client, clock and length. Of a
 * decision, the numbers are the letters that go by it; of what takes decisions back, these: client and clock of each.
 */
const LOG = 'decisions'
const KINDS = ['reopened', 'accepted', 'rejected', 'followed'] as const
const MOST_NUMBERS = 20_000

/** The mark of what goes by a decision. */
export const GOING = { accepted: 'deletion', rejected: 'insertion' } as const
const STAYING = { accepted: 'insertion', rejected: 'deletion' } as const
export type Half = (typeof GOING)[Verdict]
export const isHalf = (mark?: string): mark is Half => mark === 'deletion' || mark === 'insertion'

interface Entry {
  id: Y.ID
  kind: (typeof KINDS)[number]
  first: readonly number[]
  letters: readonly number[]
}

/** To be asked before anything arrives, like the log of copies. */
export const decisionsOf = (ydoc: Y.Doc): Y.Array<number[]> => ydoc.getArray(LOG)

const stretchesOf = (numbers: readonly number[]): IdRange[] =>
  Array.from({ length: Math.floor(numbers.length / 3) }, (_, i) => numbers.slice(3 * i, 3 * i + 3) as IdRange)

/** Those that a change has brought, or all. */
function* entriesIn(ydoc: Y.Doc, since: Y.Transaction['beforeState'] = new Map()): Generator<Entry> {
  for (let item = decisionsOf(ydoc)._start; item; item = item.right) {
    const { client, clock } = item.id
    if (item.deleted || clock < (since.get(client) ?? 0)) continue
    for (const [i, entry] of item.content.getContent().entries()) {
      if (!Array.isArray(entry) || !entry.every(Number.isSafeInteger)) continue
      const [kind, length, ...numbers] = entry
      const [first, letters] = [numbers.slice(0, length), numbers.slice(length)]
      if (KINDS[kind]) yield { id: Y.createID(client, clock + i), kind: KINDS[kind], first, letters }
    }
  }
}

const lettersOf = ({ kind, first, letters }: Entry): IdRange[] =>
  stretchesOf(kind === 'reopened' ? letters : [...first, ...letters])

const asRanges = (letters: readonly IdRange[]): Ranges =>
  rangesOf(letters.map(([client, clock, length]) => ({ id: Y.createID(client, clock), length })))

/** The letters that somebody wrote, of which these may be copies. */
function rootsOf(letters: readonly IdRange[], lineage: Lineage): IdRange[] {
  return letters.flatMap(([client, clock, length]): IdRange[] => {
    if (!lineage.hasKin(Y.createID(client, clock), length)) return [[client, clock, length]]
    return Array.from({ length }, (_, i) => {
      const root = lineage.rootOf(Y.createID(client, clock + i))
      return [root.client, root.clock, 1]
    })
  })
}

/** Tells of a letter whether it is one of these, or both are copies of one. */
export function sameChangeTest(letters: readonly IdRange[], lineage: Lineage): (letter: Y.ID) => boolean {
  const roots = asRanges(rootsOf(letters, lineage))
  return letter => Y.isDeleted(roots, lineage.rootOf(letter))
}

export function* lettersIn(ranges: readonly IdRange[]): Generator<Y.ID> {
  for (const [client, clock, length] of ranges)
    for (let i = 0; i < length; i++) yield Y.createID(client, clock + i)
}

const isDecision = ({ kind }: Entry): boolean => kind === 'accepted' || kind === 'rejected'

const isSame = (entry: Entry, { client, clock }: Y.ID) =>
  entry.id.client === client && entry.id.clock === clock

/** Both in order. */
function touch(some: Ranges, others: Ranges): boolean {
  for (const [client, ranges] of some.clients) {
    const against = others.clients.get(client) ?? []
    for (let i = 0, j = 0; i < ranges.length && j < against.length; ) {
      const [one, other] = [ranges[i], against[j]]
      if (one.clock < other.clock + other.len && other.clock < one.clock + one.len) return true
      if (one.clock < other.clock) i++
      else j++
    }
  }
  return false
}

/** What the document says of changes, or of those that some letters belong to. */
export class Decisions {
  readonly #entries: { entry: Entry; roots: Ranges; going: Ranges }[]

  constructor(
    ydoc: Y.Doc,
    private readonly lineage: Lineage,
    letters?: readonly IdRange[],
  ) {
    const asked = letters && asRanges(rootsOf(letters, lineage))
    this.#entries = [...entriesIn(ydoc)].flatMap(entry => {
      const roots = asRanges(rootsOf(lettersOf(entry), lineage))
      if (asked && !touch(roots, asked)) return []
      const going = asRanges(rootsOf(entry.kind === 'reopened' ? [] : stretchesOf(entry.first), lineage))
      return { entry, roots, going }
    })
  }

  /** Those that nobody has taken back, on the change that a letter belongs to. */
  on(letter: Y.ID): Entry[] {
    const root = this.lineage.rootOf(letter)
    const all = this.#entries.filter(({ roots }) => Y.isDeleted(roots, root)).map(({ entry }) => entry)
    const isBack = (entry: Entry) =>
      all.some(({ kind, first }) => {
        for (let i = 0; kind === 'reopened' && i < first.length; i += 2)
          if (isSame(entry, Y.createID(first[i], first[i + 1]))) return true
        return false
      })
    return all.filter(entry => isDecision(entry) && !isBack(entry))
  }

  /** Those that go when one of them is taken back: who takes back that he has accepted does not take back what others reject. */
  backWith({ entry: own, verdict }: Decision, letter: Y.ID): Entry[] {
    const all = this.on(letter)
    if (!own || !all.some(entry => isSame(entry, own))) return [] // somebody else has taken it back
    return all.filter(({ kind }) => kind === verdict || verdict === 'rejected')
  }

  /** The mark that a letter has while its change is open. */
  halfOf(letter: Y.ID): Half | null {
    const root = this.lineage.rootOf(letter)
    for (const { entry, roots, going } of this.#entries)
      if ((entry.kind === 'accepted' || entry.kind === 'rejected') && Y.isDeleted(roots, root))
        return (Y.isDeleted(going, root) ? GOING : STAYING)[entry.kind]
    return null
  }

  verdictOn(letter: Y.ID): Verdict | null {
    const kinds = this.on(letter).map(({ kind }) => kind)
    if (kinds.includes('rejected')) return 'rejected'
    return kinds.length ? 'accepted' : null
  }
}

/** The letters on whose changes something was decided, or taken back. Ask in `afterTransaction`. */
export const decidedIn = ({ doc, beforeState, changed }: Y.Transaction): IdRange[] =>
  changed.has(decisionsOf(doc) as Y.AbstractType<any>)
    ? [...entriesIn(doc, beforeState)].flatMap(lettersOf)
    : []

/** Tells of a letter whether a change accepts that it is struck out; null where it accepts nothing. */
export function acceptedIn(
  { doc, beforeState, changed }: Y.Transaction,
  lineage: Lineage,
): ((letter: Y.ID) => boolean) | null {
  if (!changed.has(decisionsOf(doc) as Y.AbstractType<any>)) return null
  const accepted = [...entriesIn(doc, beforeState)].filter(
    ({ kind }) => kind === 'accepted' || kind === 'followed',
  )
  const roots = asRanges(
    rootsOf(
      accepted.flatMap(({ first }) => stretchesOf(first)),
      lineage,
    ),
  )
  return accepted.length ? letter => Y.isDeleted(roots, lineage.rootOf(letter)) : null
}

/** Says that struck out letters go since somebody has accepted that: this is no decision of its own. */
export const tellFollowed = (ydoc: Y.Doc, going: readonly IdRange[]): void =>
  void (going.length && tell(ydoc, 'followed', going.flat(), []))

function tell(ydoc: Y.Doc, kind: Entry['kind'], first: readonly number[], letters: readonly IdRange[]): Y.ID {
  const id = Y.createID(ydoc.clientID, Y.getState(ydoc.store, ydoc.clientID))
  addEntry(decisionsOf(ydoc), [KINDS.indexOf(kind), first.length, ...first, ...letters.flat()], MOST_NUMBERS)
  return id
}

const latest = new WeakMap<Y.Doc, Decision>()

/** To be called at the end of the edit that decides. `gone` are the letters that it has deleted, by their marks. */
export function noteDecision(
  ydoc: Y.Doc,
  verdict: Verdict,
  gone: (mark: string) => readonly IdRange[],
  looks: readonly LookNote[],
): void {
  const going = gone(GOING[verdict])
  const staying = looks.flatMap(({ mark, is, letters }) => (mark === STAYING[verdict] && !is ? letters : []))
  if (!going.length && !staying.length) return
  latest.set(ydoc, { verdict, going, staying, entry: tell(ydoc, verdict, going.flat(), staying) })
}

/** Words on which somebody had decided are struck out anew: that is another change. `looks` are what the edit has given to letters. */
export function noteStruckAgain(ydoc: Y.Doc, looks: readonly LookNote[]): void {
  if (!decisionsOf(ydoc).length) return
  const letters = looks.flatMap(({ mark, is, letters }) => (isHalf(mark) && is ? letters : []))
  if (!letters.length) return
  const known = new Decisions(ydoc, lineageOf(ydoc), letters)
  tellReopened(
    ydoc,
    [...lettersIn(letters)].flatMap(letter => known.on(letter)),
    letters,
  )
}

function tellReopened(ydoc: Y.Doc, entries: readonly Entry[], letters: readonly IdRange[]): void {
  const ids = new Map(entries.map(({ id }) => [keyOf(id), [id.client, id.clock]]))
  if (ids.size) tell(ydoc, 'reopened', [...ids.values()].flat(), letters)
}

const DECISIONS = Symbol('decisions')

export const decisionsBy = (step: Step | null | undefined): readonly Decision[] =>
  step?.meta.get(DECISIONS) ?? []

export const keepDecisions = (step: Step, decisions: readonly Decision[]): void =>
  void step.meta.set(DECISIONS, decisions)

/** To be called when the edit has its step. */
export function keepDecision(ydoc: Y.Doc, step: Step | undefined): void {
  const decision = latest.get(ydoc)
  latest.delete(ydoc)
  if (decision && step) keepDecisions(step, [...decisionsBy(step), decision])
}

export const lettersDecided = ({ going, staying }: Pick<Decision, 'going' | 'staying'>): IdRange[] => [
  ...going,
  ...staying,
]

/**
 * The letters of a step's decisions on which others have decided otherwise, or again: these stay as they are when the step is taken back,
 * or done again.
 */
export function overruledIn(step: Step, ydoc: Y.Doc, isUndo: boolean): (letter: Y.ID) => boolean {
  const made = decisionsBy(step)
  if (!made.length) return () => false
  const lineage = lineageOf(ydoc)
  const known = new Decisions(ydoc, lineage, made.flatMap(lettersDecided))
  const own = made.map(decision => ({
    decision,
    roots: asRanges(rootsOf(lettersDecided(decision), lineage)),
  }))
  return letter => {
    const root = lineage.rootOf(letter)
    const decision = own.find(({ roots }) => Y.isDeleted(roots, root))?.decision
    return !!decision && known.on(letter).length > (isUndo ? known.backWith(decision, letter).length : 0)
  }
}

const isRevision = (format: Y.ContentFormat) =>
  isHalf((format as unknown as { key: string }).key.split('--')[0])

/** What stays deleted of what a step has deleted: the letters of such changes, and the marks beside them. */
export function decidedSince(step: Step, ydoc: Y.Doc, isUndo: boolean): Ranges {
  const isOverruled = overruledIn(step, ydoc, isUndo)
  const letters = [...lettersIn(decisionsBy(step).flatMap(lettersDecided))].filter(isOverruled)
  const stay = letters.map(id => ({ id, length: 1 }))
  const texts = new Set(
    letters.map(id => (Y.getItem(ydoc.store, id) as Y.Item).parent as Y.AbstractType<any> | undefined),
  )
  for (const text of texts)
    for (let item = text?._start; item; item = item.right ?? undefined)
      if (item.content instanceof Y.ContentFormat && isRevision(item.content))
        stay.push({ id: item.id, length: 1 })
  return rangesOf(stay)
}

/** Takes a decision back, with all others that led to the same. Answers what is left of it for a redo. */
export function reopen(ydoc: Y.Doc, decision: Decision, lineage: Lineage): Decision {
  const letters = lettersDecided(decision)
  const known = new Decisions(ydoc, lineage, letters)
  tellReopened(
    ydoc,
    [...lettersIn(letters)].flatMap(letter => known.backWith(decision, letter)),
    letters,
  )
  return { ...decision, entry: undefined }
}

/** Decides again what is open. */
export function decideAgain(ydoc: Y.Doc, decision: Decision, lineage: Lineage): Decision {
  const known = new Decisions(ydoc, lineage, lettersDecided(decision))
  const open = (letters: readonly IdRange[]): IdRange[] =>
    letters.flatMap(range => {
      const free = [...lettersIn([range])].filter(letter => !known.on(letter).length)
      return free.length === range[2] ? [range] : free.map(({ client, clock }): IdRange => [client, clock, 1])
    })
  const [going, staying] = [open(decision.going), open(decision.staying)]
  if (!going.length && !staying.length) return { ...decision, entry: undefined }
  return { ...decision, entry: tell(ydoc, decision.verdict, going.flat(), staying) }
}
