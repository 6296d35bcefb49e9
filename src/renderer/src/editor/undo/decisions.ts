// Decisions on tracked changes. Who accepts or rejects a change says so in the document, and names the letters of both its halves: those
// that go by it, and those that stay. Who takes that back names the decisions that he knows of. So a change is what the others say that
// are left: rejected if one of them rejects it, else accepted, and open without any. The text follows that on every device, whole.
import type { Attrs } from '@tiptap/pm/model'
import * as Y from 'yjs'
import { sameValue } from '../../../../common/bothChanges'
import { isRecord } from '../../../../common/cleaning'
import { append } from '../../../../common/longLists'
import type { Step } from '../../lib/undo'
import { readBlockRevision } from '../schema'
import { KEPT_IN, storedFormat } from '../schema/inlineFormat'
import { addEntry, copiedWith, holderOf, keyOf, type Lineage, lineageOf } from './copies'
import { isMarked, lettersGone } from './goneLooks'
import type { IdRange, Look, LookNote } from './looks'
import {
  asRanges,
  asStretches,
  lettersBut,
  lettersIn,
  namedIn,
  type Ranges,
  rootsOf,
  stretchesOf,
  type Entry as ToldEntry,
  tellEntry,
  entriesIn as toldIn,
} from './told'
import type { Piece } from './wholes'

export type Verdict = 'accepted' | 'rejected'

interface Decision {
  verdict: Verdict
  going: readonly IdRange[]
  staying: readonly IdRange[]
  /** False where these are not all, since there were too many. */
  isWhole: boolean
  /** Where the document says so, unless others had decided before. */
  entry?: Y.ID
}

/**
 * The latest entries last, each with its kind, a length and so many numbers, and then stretches of letters: client, clock and length. Of a
 * decision, the numbers are the letters that go by it; of what takes decisions back, these: client and clock of each.
 *
 * Before a decision stands how its letters looked while it was open: the name of each mark, its attributes, and the letters that had it.
 * So everybody can open it again. Words that are struck out anew had no mark of the earlier change any more (`PLAIN`).
 */
const LOG = 'decisions'
const KINDS = ['reopened', 'accepted', 'rejected', 'followed', 'withdrawn'] as const
const MOST_NUMBERS = 20_000
const PLAIN = ''
/** Of lines and rows that were struck out or put in as a whole. */
const BLOCK = 'trackBlock'

/** The mark of what goes by a decision. */
export const GOING = { accepted: 'deletion', rejected: 'insertion' } as const
export const STAYING = { accepted: 'insertion', rejected: 'deletion' } as const
const GOING_BLOCKS = { accepted: 'del', rejected: 'ins' } as const
export type Half = (typeof GOING)[Verdict]
export const isHalf = (mark?: string): mark is Half => mark === 'deletion' || mark === 'insertion'

/** To be asked before anything arrives, like the log of copies. */
export const decisionsOf = (ydoc: Y.Doc): Y.Array<number[]> => ydoc.getArray(LOG)

type Entry = ToldEntry<(typeof KINDS)[number]>

const entriesIn = (ydoc: Y.Doc, since?: Y.Transaction['beforeState']) =>
  toldIn(decisionsOf(ydoc), KINDS, since)

interface OpenLook {
  mark: string
  attrs: Attrs | null
  letters: IdRange[]
}

/** How letters looked before each decision. */
function* openLooksIn(ydoc: Y.Doc): Generator<OpenLook[]> {
  for (const entry of decisionsOf(ydoc).toArray() as unknown[]) {
    if (!Array.isArray(entry) || typeof entry[0] !== 'string') continue
    const looks: { mark: string; attrs: Attrs | null; numbers: number[] }[] = []
    for (const [i, each] of entry.entries())
      if (typeof each === 'string')
        looks.push({ mark: each, attrs: isRecord(entry[i + 1]) ? entry[i + 1] : null, numbers: [] })
      else if (Number.isSafeInteger(each)) looks.at(-1)!.numbers.push(each)
    yield looks.map(({ mark, attrs, numbers }) => ({ mark, attrs, letters: stretchesOf(numbers) }))
  }
}

function tellOpenLooks(ydoc: Y.Doc, looks: readonly OpenLook[]): void {
  const alike = new Map<string, OpenLook>()
  for (const { mark, attrs, letters } of looks) {
    const key = JSON.stringify([mark, attrs])
    const known = alike.get(key)
    if (known) append(known.letters, letters)
    else alike.set(key, { mark, attrs, letters: [...letters] })
  }
  const entry = [...alike.values()].flatMap(({ mark, attrs, letters }) => [mark, attrs, ...letters.flat()])
  if (entry.length) addEntry(decisionsOf(ydoc), entry as number[], MOST_NUMBERS)
}

const lettersOf = ({ kind, first, letters }: Entry): IdRange[] =>
  stretchesOf(kind === 'reopened' ? letters : [...first, ...letters])

/** Tells of a letter whether it is one of these, or both are copies of one. */
export function sameChangeTest(letters: readonly IdRange[], lineage: Lineage): (letter: Y.ID) => boolean {
  const roots = asRanges(rootsOf(letters, lineage))
  return letter => Y.isDeleted(roots, lineage.rootOf(letter))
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
  #taken: Ranges | undefined
  #openLooks: (OpenLook & { roots: Ranges })[][] | undefined

  constructor(
    private readonly ydoc: Y.Doc,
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

  get isEmpty(): boolean {
    return !this.#entries.length
  }

  /** The letters of which some entries tell. */
  toldBy(isAsked: (entry: Y.ID) => boolean): IdRange[] {
    return this.#entries.flatMap(({ entry }) => (isAsked(entry.id) ? lettersOf(entry) : []))
  }

  /** Those that nobody has taken back, on the change that a letter belongs to. */
  on(letter: Y.ID): Entry[] {
    const root = this.lineage.rootOf(letter)
    const all = this.#entries.filter(({ roots }) => Y.isDeleted(roots, root)).map(({ entry }) => entry)
    const isBack = (entry: Entry) =>
      all.some(other => other.kind === 'reopened' && namedIn(other).some(id => isSame(entry, id)))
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

  #openLooksOf(letter: Y.ID, isAsked: (look: OpenLook) => boolean = () => true): OpenLook[] {
    this.#openLooks ??= [...openLooksIn(this.ydoc)].map(looks =>
      looks.map(look => ({ ...look, roots: asRanges(rootsOf(look.letters, this.lineage)) })),
    )
    const root = this.lineage.rootOf(letter)
    const ofLetter = (look: OpenLook & { roots: Ranges }) => Y.isDeleted(look.roots, root) && isAsked(look)
    return this.#openLooks.findLast(looks => looks.some(ofLetter))?.filter(ofLetter) ?? []
  }

  /** The marks that a letter has while its change is open. */
  openMarksOf = (letter: Y.ID): { mark: string; attrs: Attrs | null }[] =>
    this.#openLooksOf(letter).filter(({ mark }) => isHalf(mark))

  /** The others that it had when it went, such as bold. */
  lostMarksOf = (letter: Y.ID): { mark: string; attrs: Attrs | null }[] =>
    this.#openLooksOf(letter, ({ mark }) => !isHalf(mark) && mark !== PLAIN && mark !== BLOCK)

  /** Whether a letter belongs to a change on which somebody has ever decided, or was struck out anew with one. */
  names(letter: Y.ID): boolean {
    const root = this.lineage.rootOf(letter)
    return this.#entries.some(({ roots }) => Y.isDeleted(roots, root)) || !!this.#openLooksOf(letter).length
  }

  /** Whether a letter was struck out anew since anybody has decided on it. */
  isStruckAgain = (letter: Y.ID): boolean => this.#openLooksOf(letter).some(({ mark }) => mark === PLAIN)

  /** What a tracked line or row has as `trackBlock` while its change is open. */
  openBlock = (block: Y.ID): unknown =>
    this.#openLooksOf(block).find(({ mark }) => mark === BLOCK)?.attrs?.[BLOCK]

  /** Whether a letter is gone by what holds of its change. */
  goes(letter: Y.ID): boolean {
    const verdict = this.verdictOn(letter)
    const root = this.lineage.rootOf(letter)
    return this.#entries.some(({ entry, going }) => entry.kind === verdict && Y.isDeleted(going, root))
  }

  /** Whether a letter was to go by any decision, be that taken back by now. */
  hasGone(letter: Y.ID): boolean {
    const root = this.lineage.rootOf(letter)
    return this.#entries.some(({ going }) => Y.isDeleted(going, root))
  }

  /** Whether a decision has taken away this very letter, and none of its copies. */
  hasTaken = (letter: Y.ID): boolean => {
    this.#taken ??= asRanges(
      this.#entries.flatMap(({ entry }) => (entry.kind === 'reopened' ? [] : stretchesOf(entry.first))),
    )
    return Y.isDeleted(this.#taken, letter)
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

/** Of the lines in which a change has taken something away or given looks: the letters on which somebody has ever decided. */
export function touchedIn(change: Y.Transaction): IdRange[] {
  const { doc, changed, deleteSet } = change
  const isNew = ({ id }: Y.Item) => id.clock >= (change.beforeState.get(id.client) ?? 0)
  if (!decisionsOf(doc).length) return []
  const pieces: IdRange[] = []
  for (const type of changed.keys()) {
    if (!(type instanceof Y.XmlText)) continue
    const items: Y.Item[] = []
    let isTouched = false
    for (let item = type._start; item; item = item.right) {
      isTouched ||= item.deleted
        ? Y.isDeleted(deleteSet, item.id)
        : item.content instanceof Y.ContentFormat && isNew(item)
      if (!item.deleted && item.content instanceof Y.ContentString) items.push(item)
    }
    if (isTouched)
      append(
        pieces,
        items.map(({ id, length }): IdRange => [id.client, id.clock, length]),
      )
  }
  if (!pieces.length) return []
  const lineage = lineageOf(doc)
  const known = asRanges(rootsOf([...entriesIn(doc)].flatMap(lettersOf), lineage))
  return pieces.filter(piece => touch(asRanges(rootsOf([piece], lineage)), known))
}

/** Says that letters go since somebody has accepted that they are struck out, or has rejected them: this is no decision of its own. */
export function tellGoing(ydoc: Y.Doc, verdict: Verdict, going: readonly IdRange[]): void {
  if (going.length) tell(ydoc, verdict === 'accepted' ? 'followed' : 'withdrawn', going.flat(), [])
}

function tell(ydoc: Y.Doc, kind: Entry['kind'], first: readonly number[], letters: readonly IdRange[]): Y.ID {
  return tellEntry(decisionsOf(ydoc), KINDS.indexOf(kind), first, letters, MOST_NUMBERS)
}

const latest = new WeakMap<Y.Doc, Decision>()

/** How something is tracked that is no letter: a line, row or break, or an object in a line, which keeps its marks as an attribute. */
function trackedLooks({ content }: Y.Item): { mark: string; attrs: Attrs }[] {
  const type = content instanceof Y.ContentType ? content.type : null
  if (!(type instanceof Y.XmlElement)) return []
  const value = type.getAttribute(BLOCK)
  const kept = KEPT_IN[type.nodeName]
  const marks = kept ? storedFormat(type.getAttribute(kept)).filter(({ type }) => isHalf(type)) : []
  return [
    ...(typeof value === 'string' ? [{ mark: BLOCK, attrs: { [BLOCK]: value } }] : []),
    ...marks.map(({ type, attrs = {} }) => ({ mark: type, attrs })),
  ]
}

/** What is tracked as a whole: lines, rows, breaks, and objects in lines. Ask before an edit that decides. */
export function trackedWholesIn(type: Y.AbstractType<any>): TrackedWhole[] {
  const found: TrackedWhole[] = []
  for (let item = type._start; item; item = item.right) {
    if (item.deleted || !(item.content instanceof Y.ContentType)) continue
    const looks = trackedLooks(item)
    if (looks.length) found.push({ item, looks })
    if (item.content.type instanceof Y.XmlElement) append(found, trackedWholesIn(item.content.type))
  }
  return found
}

interface TrackedWhole {
  item: Y.Item
  looks: ReturnType<typeof trackedLooks>
}

const nameOf = ({ item: { id } }: TrackedWhole): IdRange => [id.client, id.clock, 1]

/**
 * To be called at the end of the edit that decides, with what it has changed so far. `looks` are those of letters that stay, and `wholes` what
 * was tracked before it. Lines that it has written anew elsewhere, as where the point above them goes, were not decided on.
 */
export function noteDecision(
  change: Y.Transaction,
  verdict: Verdict,
  looks: readonly LookNote[],
  tracked: readonly TrackedWhole[],
  isWhole: boolean,
): void {
  const ydoc = change.doc
  const moved = asRanges(copiedWith(change).map(({ from, length }) => [from.client, from.clock, length]))
  const going = lettersGone(change).flatMap(({ letters, marks }) =>
    isMarked({ letters, marks }, GOING[verdict])
      ? lettersBut(asRanges([letters]), moved).map(letters => ({ letters, marks }))
      : [],
  )
  const wholes = tracked.filter(({ item }) => !Y.isDeleted(moved, item.id))
  const staying = looks.filter(({ mark, is }) => mark === STAYING[verdict] && !is)
  const decidedWholes = wholes.filter(
    ({ item, looks }) => item.deleted || !sameValue(trackedLooks(item), looks),
  )
  if (!going.length && !staying.length && !decidedWholes.length) return
  const open = going.flatMap(({ letters, marks }) =>
    Object.entries(marks).map(([key, attrs]) => ({ mark: key.split('--')[0], attrs, letters: [letters] })),
  )
  tellOpenLooks(ydoc, [
    ...open,
    ...staying.map(({ mark, was, letters }) => ({ mark: mark!, attrs: was, letters })),
    ...decidedWholes.flatMap(whole => whole.looks.map(look => ({ ...look, letters: [nameOf(whole)] }))),
  ])
  const goes = ({ looks }: TrackedWhole) =>
    looks.some(({ mark, attrs }) =>
      mark === BLOCK
        ? readBlockRevision(attrs[BLOCK])?.kind === GOING_BLOCKS[verdict]
        : mark === GOING[verdict],
    )
  const decided = {
    going: [...going.map(({ letters }) => letters), ...decidedWholes.filter(goes).map(nameOf)],
    staying: [
      ...staying.flatMap(({ letters }) => letters),
      ...decidedWholes.filter(whole => !goes(whole)).map(nameOf),
    ],
  }
  const entry = tell(ydoc, verdict, decided.going.flat(), decided.staying)
  latest.set(ydoc, { verdict, ...decided, isWhole, entry })
}

/** What stood before this edit, and has got another look by it that is tracked as a whole. */
const wholesTrackedIn = ({ changed }: Y.Transaction): IdRange[] =>
  [...changed].flatMap(([type, keys]): IdRange[] => {
    if (!(type instanceof Y.XmlElement) || !type._item) return []
    const { id } = type._item
    const isGiven = keys.has(BLOCK) || keys.has(KEPT_IN[type.nodeName])
    return isGiven && trackedLooks(type._item).length ? [[id.client, id.clock, 1]] : []
  })

/**
 * Something on which somebody had decided is struck out or put in anew: that is another change. `looks` are what the edit has given to
 * letters.
 */
export function noteStruckAgain(change: Y.Transaction, looks: readonly LookNote[]): void {
  const ydoc = change.doc
  if (!decisionsOf(ydoc).length) return
  const letters = looks.flatMap(({ mark, is, letters }) => (isHalf(mark) && is ? letters : []))
  append(letters, wholesTrackedIn(change))
  if (!letters.length) return
  const known = new Decisions(ydoc, lineageOf(ydoc), letters)
  if (known.isEmpty) return
  tellOpenLooks(ydoc, [{ mark: PLAIN, attrs: null, letters }])
  tellReopened(
    ydoc,
    [...lettersIn(letters)].flatMap(letter => known.on(letter)),
    letters,
  )
}

/** Words on which somebody had decided are struck out or put in no more, or again, by an undo or redo: so their change looks while it is open. */
export function noteUndone(ydoc: Y.Doc, looks: readonly (Look & { letters: readonly IdRange[] })[]): void {
  const halves = looks.filter(({ mark }) => isHalf(mark))
  if (!halves.length || !decisionsOf(ydoc).length) return
  const known = new Decisions(
    ydoc,
    lineageOf(ydoc),
    halves.flatMap(({ letters }) => letters),
  )
  if (known.isEmpty) return
  const open = new Map<string, OpenLook>()
  for (const { mark, is, letters } of halves)
    for (const letter of lettersIn(letters)) {
      if (!known.names(letter)) continue
      const others = known.openMarksOf(letter).filter(other => other.mark !== mark)
      const marks = is ? [...others, { mark: mark!, attrs: is }] : others
      for (const look of marks.length ? marks : [{ mark: PLAIN, attrs: null }]) {
        const key = JSON.stringify([look.mark, look.attrs])
        if (!open.has(key)) open.set(key, { mark: look.mark, attrs: look.attrs, letters: [] })
        const ranges = open.get(key)!.letters
        const last = ranges.at(-1)
        if (last?.[0] === letter.client && last[1] + last[2] === letter.clock) last[2]++
        else ranges.push([letter.client, letter.clock, 1])
      }
    }
  ydoc.transact(() => tellOpenLooks(ydoc, [...open.values()]), LOG)
}

/** Letters that go by a decision are there again since their user wants them to be: their change is open again, and so are rows around them. */
export function noteWanted(ydoc: Y.Doc, letters: readonly Y.ID[]): void {
  if (!decisionsOf(ydoc).length) return
  const wanted = new Map(letters.map(letter => [keyOf(letter), letter]))
  for (const letter of letters) {
    const item = Y.getItem(ydoc.store, letter)
    for (let at = item instanceof Y.Item ? holderOf(item) : null; at; at = holderOf(at))
      wanted.set(keyOf(at.id), at.id)
  }
  const rangeOf = ({ client, clock }: Y.ID): IdRange => [client, clock, 1]
  const known = new Decisions(ydoc, lineageOf(ydoc), [...wanted.values()].map(rangeOf))
  const going = [...wanted.values()].filter(letter => known.goes(letter))
  tellReopened(
    ydoc,
    going.flatMap(letter => known.on(letter)),
    going.map(rangeOf),
  )
}

/** The same where a change is no longer meant at all: these are struck out no more, be they letters or what holds them. */
export function noteUnstruck(ydoc: Y.Doc, pieces: readonly Piece[]): void {
  const letters = pieces.flatMap(({ id, length, countable, parentSub }): IdRange[] =>
    countable && parentSub === null ? [[id.client, id.clock, length]] : [],
  )
  noteWanted(ydoc, [...lettersIn(letters)])
  tellOpenLooks(ydoc, [{ mark: PLAIN, attrs: null, letters }])
}

/** The same where a version is back: with these letters, and those `isPlain` ones that were no part of a change in it. */
export function noteRestored(
  ydoc: Y.Doc,
  letters: readonly Y.ID[],
  isPlain: (letter: Y.ID) => boolean,
): void {
  const told = [...entriesIn(ydoc)].flatMap(lettersOf)
  if (!told.length) return
  const lineage = lineageOf(ydoc)
  const decided = asRanges(rootsOf(told, lineage))
  const isDecided = (range: IdRange) => touch(asRanges(rootsOf([range], lineage)), decided)
  const isInDecided = ([client, clock]: IdRange): boolean => {
    const item =
      clock < Y.getState(ydoc.store, client) ? Y.getItem(ydoc.store, Y.createID(client, clock)) : null
    const holder = item instanceof Y.Item ? holderOf(item) : null
    if (!holder) return false
    const range: IdRange = [holder.id.client, holder.id.clock, 1]
    return isDecided(range) || isInDecided(range)
  }
  // A version has many letters, and few on which anybody has decided.
  const ranges = asStretches(letters).filter(range => isDecided(range) || isInDecided(range))
  const back = [...lettersIn(ranges)]
  noteWanted(ydoc, back)
  const known = new Decisions(ydoc, lineage, ranges)
  const plain = asStretches(back.filter(letter => isPlain(letter) && known.names(letter)))
  if (plain.length) tellOpenLooks(ydoc, [{ mark: PLAIN, attrs: null, letters: plain }])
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

/** Whether the document still says all that a step has decided, and how the letters looked before: then the text can follow that. */
export function areDecisionsKept(step: Step, ydoc: Y.Doc): boolean {
  const made = decisionsBy(step)
  if (!made.length || !made.every(({ isWhole }) => isWhole)) return false
  const told = asRanges([...entriesIn(ydoc)].filter(isDecision).flatMap(lettersOf))
  const looks = asRanges([...openLooksIn(ydoc)].flat().flatMap(({ letters }) => letters))
  return [...lettersIn(made.flatMap(lettersDecided))].every(
    letter => Y.isDeleted(told, letter) && Y.isDeleted(looks, letter),
  )
}

/** Takes a decision back, with all others that led to the same. Answers what is left of it for a redo. */
function reopen(ydoc: Y.Doc, decision: Decision, lineage: Lineage): Decision {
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
function decideAgain(ydoc: Y.Doc, decision: Decision, lineage: Lineage): Decision {
  const known = new Decisions(ydoc, lineage, lettersDecided(decision))
  const open = (letters: readonly IdRange[]): IdRange[] =>
    letters.flatMap(range => {
      const free = [...lettersIn([range])].filter(letter => !known.on(letter).length)
      return free.length === range[2] ? [range] : free.map(({ client, clock }): IdRange => [client, clock, 1])
    })
  const [going, staying] = [open(decision.going), open(decision.staying)]
  if (!going.length && !staying.length) return { ...decision, entry: undefined }
  // Those that an undo had brought back are the ones that go now.
  const present = going.flatMap((range): IdRange[] => {
    if (!lineage.isCopied(Y.createID(range[0], range[1]), range[2])) return [range]
    return [...lettersIn([range])].map(letter => {
      const { client, clock } = lineage.endsOf(letter).at(-1) ?? letter
      return [client, clock, 1]
    })
  })
  return { ...decision, entry: tell(ydoc, decision.verdict, present.flat(), staying) }
}

/** To be called while a step is taken back, or done again. It keeps what is left of its decisions. */
export function replayDecisions(step: Step, ydoc: Y.Doc, isUndo: boolean): void {
  const made = decisionsBy(step)
  if (!made.length) return
  const lineage = lineageOf(ydoc)
  keepDecisions(
    step,
    made.map(decision => (isUndo ? reopen : decideAgain)(ydoc, decision, lineage)),
  )
}
