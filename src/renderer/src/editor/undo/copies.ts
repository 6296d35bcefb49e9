// Which letters are copies of which. No letter of a shared document can move: whoever splits, joins or remakes a line
// deletes its letters and writes copies elsewhere, and undo brings letters back as copies. Where two do so at once, each
// letter stands there twice, and one of them gives way: the same on every device. A table has one fate with its letters: of
// two copies, one stays as a whole. So the parts of tables are known here as well as letters and lines.
import * as Y from 'yjs'
import { append } from '../../../../common/longLists'
import { type Step, writtenBy } from '../../lib/undo'
import { type Around, Index, narrower, Stretches } from './stretches'

/** A list of entries, the latest last: the client that wrote the copies, then what `SPAN` numbers tell of each span. */
export const LOG = 'copies'
const SPAN = 5
/**
 * An entry goes once so much was written behind it: who was away for longer may leave a line twice. A text of a thousand lines
 * takes some 15,000 each time when it is remade as a whole.
 */
const MOST_NUMBERS = 60_000

/**
 * Of two copies the higher one stays: a new line that someone began counts more than another look of the old one. Of a line that was
 * carried elsewhere it is what others have made of it: that is carried there again. So it is with a point on another level, which counts
 * less than where others have put it, and with one that was put right by what several people did.
 */
export const RANKS = {
  settled: -3,
  levelled: -2,
  kept: -1,
  carried: -1,
  restored: 0,
  remade: 1,
  moved: 2,
  followed: 3,
  returned: 4,
  standing: 5,
}

/** Letters that follow each other, and their copies. */
export interface Span {
  from: Y.ID
  length: number
  to: Y.ID
  rank: number
  /** How many letters the same edit has moved to other lines. */
  moved?: number
  /** Its place in the log: whoever had heard of another copy comes behind that. */
  at?: number
  /** The entry that tells of it: one for each edit. */
  told?: Y.ID
  /** Of what was moved elsewhere: how much its writer had written when he cut it, or `AT_ONCE`. */
  cutAt?: number
}

/** Letters that follow each other. */
type Letters = [client: number, clock: number, length: number]

/** Moved without being gone for a while. */
export const AT_ONCE = -1

export const holderOf = ({ parent }: Y.Item) => (parent as Y.AbstractType<unknown>)._item
const isTablePart = ({ content }: Y.Item) =>
  content instanceof Y.ContentType &&
  content.type instanceof Y.XmlElement &&
  content.type.nodeName.startsWith('table')
const shifted = ({ client, clock }: Y.ID, by: number) => Y.createID(client, clock + by)
export const keyOf = ({ client, clock }: Y.ID): string => `${client}.${clock}`

/** To be asked before anything arrives: of a list that nobody has asked for, Yjs makes another object when somebody does. */
export const logOf = (ydoc: Y.Doc): Y.Array<number[]> => ydoc.getArray(LOG)

function spansOf(entry: unknown): Span[] {
  if (!Array.isArray(entry) || !entry.every(Number.isSafeInteger)) return []
  const [by, ...numbers] = entry as number[]
  const spans: Span[] = []
  for (let i = 0; i + SPAN <= numbers.length; i += SPAN) {
    const [client, clock, length, to, rank] = numbers.slice(i, i + SPAN)
    spans.push({ from: Y.createID(client, clock), length, to: Y.createID(by, to), rank })
  }
  // Earlier versions read only whole spans.
  if (numbers.length % SPAN === 1) for (const span of spans) span.cutAt = numbers.at(-1)
  const moved = spans.reduce((sum, { rank, length }) => sum + (rank === RANKS.moved ? length : 0), 0)
  for (const span of spans) span.moved = moved
  return spans
}

/** Whether letters stand again that were gone for a while. */
const isReturn = ({ rank, cutAt = AT_ONCE }: Span): boolean => rank >= RANKS.returned || cutAt !== AT_ONCE

/** Whether a device has only put letters right, as where others had deleted or remade their line. */
export const isMend = ({ rank, cutAt }: Span): boolean =>
  rank === RANKS.followed || (rank === RANKS.kept && cutAt === undefined)

const byFrom = (spans: readonly Span[]) => new Index(spans, ({ from }) => from)

const follows = (a: Y.ID, length: number, b: Y.ID) => a.client === b.client && a.clock + length === b.clock

/** Letters that follow those of the last span belong to it: a large step has hundreds of thousands. */
export function addLetter(spans: Span[], from: Y.ID, to: Y.ID, rank: number): void {
  const last = spans.at(-1)
  if (last?.rank === rank && follows(last.from, last.length, from) && follows(last.to, last.length, to))
    last.length++
  else spans.push({ from, length: 1, to, rank })
}

/** All copies are by one client. */
const entryOf = (spans: readonly Span[], cutAt?: number): number[] => [
  spans[0].to.client,
  ...spans.flatMap(({ from, length, to, rank }) => [from.client, from.clock, length, to.clock, rank]),
  ...(cutAt === undefined ? [] : [cutAt]),
]

/** Adds an entry to a list, and takes away those behind which so many numbers stand. */
export function addEntry(log: Y.Array<number[]>, entry: number[], most: number): void {
  log.push([entry])
  let size = 0
  const old = log.toArray().findLastIndex(entry => {
    const isOld = size > most
    size += entry.length
    return isOld
  })
  if (old >= 0) log.delete(0, old + 1)
}

/** `cutAt` of what was moved elsewhere. */
export function logSpans(ydoc: Y.Doc, spans: readonly Span[], cutAt?: number): void {
  if (spans.length) addEntry(logOf(ydoc), entryOf(spans, cutAt), MOST_NUMBERS)
}

/** Earlier versions note here where they have pasted what they had cut. By this, words are found again; it makes none give way. */
const PASTED = 'pasted'

/** To be asked before anything arrives, like the log. */
export const pastedEarlier = (ydoc: Y.Doc): Span[] => [...ydoc.getMap(PASTED).values()].flatMap(spansOf)

/** Whether a change tells where letters stand again that were deleted. */
const tellsOfReturn = (change: Y.Transaction): boolean =>
  bringsCopies(change) || change.changed.has(change.doc.getMap(PASTED) as Y.AbstractType<any>)

/** Calls each time when letters may stand again that were deleted, once the editor shows it. Answers the function that ends it. */
export function onReturn(ydoc: Y.Doc, look: () => void): () => void {
  let isOver = false
  const note = (change: Y.Transaction) => {
    if (!change.local && tellsOfReturn(change)) setTimeout(() => isOver || look())
  }
  ydoc.on('afterTransaction', note)
  return () => {
    isOver = true
    ydoc.off('afterTransaction', note)
  }
}

/**
 * The letters, inline objects and lines that an undo or redo has brought back, read in `afterTransaction`. What it has taken
 * away for them lives on in them, and so does what it had to leave, as `left` tells.
 */
export function restoredIn(
  change: Y.Transaction,
  isLetter: (item: Y.Item) => boolean,
  left: ReadonlySet<Y.Item> = new Set(),
): Span[] {
  const step = change.origin instanceof Y.UndoManager ? change.origin.currStackItem : null
  if (!step) return []
  const own = change.doc.clientID
  const start = change.beforeState.get(own) ?? 0
  const copies = byFrom(logOf(change.doc).toArray().flatMap(spansOf))
  const { store } = change.doc
  const isLeft = (id: Y.ID): boolean => {
    if (!left.size || id.clock >= Y.getState(store, id.client)) return false
    let item = Y.getItem(store, id) as Y.Item | null
    if (item?.deleted) return false
    while (item && !left.has(item)) item = holderOf(item)
    return !!item
  }
  const replaced = (id: Y.ID): Y.ID | undefined => {
    for (const { span, offset } of copies.at(id)) {
      const copy = shifted(span.to, offset)
      const isReplaced = copy.client === own || Y.isDeleted(change.deleteSet, copy) || isLeft(copy)
      const last = replaced(copy) ?? (isReplaced ? copy : undefined)
      if (last) return last
    }
  }
  const spans: Span[] = []
  Y.iterateDeletedStructs(change, step.deletions, item => {
    if (!(item instanceof Y.Item) || !item.redone || item.redone.clock < start || !isLetter(item)) return
    for (let i = 0; i < item.length; i++) {
      const from = replaced(shifted(item.id, i)) ?? shifted(item.id, i)
      addLetter(spans, from, shifted(item.redone, i), RANKS.restored)
    }
  })
  return spans
}

/** Takes pairs of a letter and what this device has written for it. */
const logPairs = (rank: number) => (ydoc: Y.Doc, pairs: readonly [Y.ID, Y.ID][]) => {
  const spans: Span[] = []
  for (const [from, to] of pairs) addLetter(spans, from, to, rank)
  ydoc.transact(() => logSpans(ydoc, spans), LOG)
}

/** Letters that followed their line. */
export const logMoves = logPairs(RANKS.followed)

/** Letters that are still in their line, and have other names. */
export const logRemade = logPairs(RANKS.remade)

/** Letters of others that this device keeps. Whoever brings them back himself knows better where they belong. */
export const logKept = logPairs(RANKS.kept)

/** Letters of a deleted line that its user has put back. Whoever deleted it lets them stay. */
export const logReturned = logPairs(RANKS.returned)

/** Letters that stand again since nobody is known to want them gone. Whoever does has them gone: no one has asked for them. */
export const logStanding = logPairs(RANKS.standing)

/** A copy that does not count, and the one that does; none where the letter was deleted. */
export interface GivingWay {
  id: Y.ID
  heir?: Y.ID
  /** Others have deleted it, and not this user. */
  isTheirs?: boolean
}

export const bringsCopies = ({ changed, doc }: Y.Transaction): boolean =>
  changed.has(logOf(doc) as Y.AbstractType<any>)

/** The copies of which a change tells, also while it is being made. */
export function copiedWith(change: Y.Transaction): Span[] {
  const spans: Span[] = []
  if (!bringsCopies(change)) return spans
  for (let item = logOf(change.doc)._start; item; item = item.right)
    if (!item.deleted && item.id.clock >= (change.beforeState.get(item.id.client) ?? 0))
      append(spans, item.content.getContent().flatMap(spansOf))
  return spans
}

/** A letter with what was made of it: as told, and with what counts more first. */
interface Made {
  id: Y.ID
  copies: readonly { span: Span; made: Made }[]
  ranked: readonly { span: Span; made: Made }[]
}

/** Of two who part a line at once, a letter stands behind the later break. */
const byRank = ({ span: a }: { span: Span }, { span: b }: { span: Span }) =>
  b.rank - a.rank || (a.moved ?? 0) - (b.moved ?? 0) || b.at! - a.at!

/** All that is told of copies. It says nothing of what stands. */
class Log {
  readonly copies: Index<Span>
  readonly sources: Index<Span>
  readonly #roots = new Stretches(id => this.#readRoot(id))
  readonly #made = new Stretches(id => this.#readMade(id))

  constructor(readonly spans: readonly Span[]) {
    for (const [at, span] of spans.entries()) span.at = at
    const sound = withoutRings(spans)
    this.copies = byFrom(sound)
    this.sources = new Index(sound, ({ to }) => to)
  }

  #readRoot(id: Y.ID): Around & { answer: Y.ID } {
    let around = this.sources.around(id)
    let root = id
    for (let [source] = this.sources.at(root); source; [source] = this.sources.at(root)) {
      root = shifted(source.span.from, source.offset)
      around = narrower(around, this.sources.around(root))
    }
    return { ...around, answer: root }
  }

  #readMade(id: Y.ID): Around & { answer: Made } {
    let around = this.copies.around(id)
    const copies = this.copies.at(id).map(({ span, offset }) => {
      const { answer: made, ...next } = this.#readMade(shifted(span.to, offset))
      around = narrower(around, next)
      return { span, made }
    })
    return { ...around, answer: { id, copies, ranked: copies.toSorted(byRank) } }
  }

  /** The letter that somebody wrote, of which this may be a copy of a copy. */
  rootOf = (id: Y.ID): Around & { answer: Y.ID } => {
    const { answer, by, before, rest } = this.#roots.of(id)
    return { answer: shifted(answer, by), before, rest }
  }

  /** With how far the letter stands behind the one that the answer is for. */
  madeOf = (id: Y.ID): Around & { answer: Made; by: number } => this.#made.of(id)
}

/** A damaged entry may say of a letter that it was made of its own copy: it tells nothing. */
function withoutRings(spans: readonly Span[]): readonly Span[] {
  const copies = byFrom(spans)
  const leadsBack = (span: Span): boolean => {
    const next = new Set([span])
    for (const { to, length } of next)
      for (const each of copies.in(to, length)) {
        if (each === span) return true
        next.add(each)
      }
    return false
  }
  // Whoever copies a copy tells of it later, but for those who do so at once.
  const isEarly = (span: Span) => {
    for (const next of copies.in(span.to, span.length)) if (next.at! <= span.at!) return true
    return false
  }
  const rings = new Set(spans.filter(span => isEarly(span) && leadsBack(span)))
  return rings.size ? spans.filter(span => !rings.has(span)) : spans
}

const logs = new WeakMap<Y.Doc, { entries: readonly number[]; log: Log }>()

/** Read anew only when other entries are there: each key and each letter of others asks. */
function readLog(doc: Y.Doc): Log {
  const entries: number[] = []
  for (let item = logOf(doc)._start; item; item = item.right)
    if (!item.deleted) entries.push(item.id.client, item.id.clock, item.length)
  const known = logs.get(doc)
  if (known?.entries.length === entries.length && known.entries.every((each, i) => each === entries[i]))
    return known.log
  const spans: Span[] = []
  for (let item = logOf(doc)._start; item; item = item.right) {
    const { id, deleted, content } = item
    if (deleted) continue
    for (const [i, entry] of content.getContent().entries())
      append(
        spans,
        spansOf(entry).map(span => Object.assign(span, { told: shifted(id, i) })),
      )
  }
  const log = new Log(spans)
  logs.set(doc, { entries, log })
  return log
}

/** The log as it stands in `afterTransaction`. */
export class Lineage {
  readonly #store: Y.Doc['store']
  readonly #own: number
  readonly #since: Y.Transaction['beforeState']
  readonly #log: Log
  #arrived: readonly Span[] | undefined
  readonly #givingWay = new Map<Y.Item, Y.ID | undefined>()
  #hasPutBack: boolean | undefined

  /** `restored` is not in the log yet. */
  constructor(
    { doc, beforeState }: Pick<Y.Transaction, 'doc' | 'beforeState'>,
    restored: readonly Span[] = [],
  ) {
    this.#store = doc.store
    this.#own = doc.clientID
    this.#since = beforeState
    const log = readLog(doc)
    this.#log = restored.length ? new Log([...log.spans, ...restored]) : log
  }

  isLive(id: Y.ID): boolean {
    return id.clock < Y.getState(this.#store, id.client) && !Y.getItem(this.#store, id).deleted
  }

  /** The letter that this is a copy of. */
  sourceOf(id: Y.ID): Y.ID | undefined {
    const [source] = this.#log.sources.at(id)
    return source && shifted(source.span.from, source.offset)
  }

  /** The letter that somebody wrote, of which this may be a copy of a copy. */
  rootOf(id: Y.ID): Y.ID {
    return this.#log.rootOf(id).answer
  }

  /**
   * What stands there now of a letter and its copies, in the order of their ranks. One that still stands itself counts less than what an
   * undo has brought back for it.
   */
  #copiesOf(id: Y.ID): Y.ID[] {
    const { answer, by } = this.#log.madeOf(id)
    const standing: Y.ID[] = []
    const read = ({ id, ranked }: Made) => {
      const letter = shifted(id, by)
      const isLive = this.isLive(letter)
      for (const { span, made } of ranked) if (!isLive || span.rank === RANKS.restored) read(made)
      if (isLive) standing.push(letter)
    }
    read(answer)
    return standing
  }

  /** The same with the one that stays first, which is in what stays around them. */
  #standing(id: Y.ID): Y.ID[] {
    const copies = this.#copiesOf(id)
    if (copies.length < 2) return copies
    const gives = (copy: Y.ID) => Number(!!this.wholeGivingWay(copy))
    return copies.sort((a, b) => gives(a) - gives(b))
  }

  /** The outermost part of a table around a letter that gives way to a copy. */
  wholeGivingWay(id: Y.ID): Y.ID | undefined {
    const holder = holderOf(Y.getItem(this.#store, id) as Y.Item)
    if (!holder) return undefined
    if (!this.#givingWay.has(holder)) {
      const heir = isTablePart(holder) && this.#log.sources.touches(holder.id, 1) && this.heirOf(holder.id)
      const isGone = !!heir && !Y.compareIDs(heir, holder.id)
      this.#givingWay.set(holder, this.wholeGivingWay(holder.id) ?? (isGone ? holder.id : undefined))
    }
    return this.#givingWay.get(holder)
  }

  /** What a change has copied, moved or brought back. */
  get arrived(): readonly Span[] {
    const isNew = ({ told }: Span) => !told || told.clock >= (this.#since.get(told.client) ?? 0)
    this.#arrived ??= this.#log.spans.filter(isNew)
    return this.#arrived
  }

  /** What the undo of others has brought back with a change. */
  broughtBack(): Span[] {
    return this.arrived.filter(({ rank }) => rank === RANKS.restored)
  }

  /** The lines that a change has brought as copies, each with the one that it was made of. */
  *remadeLines(isLine: (item: Y.Item) => boolean): Generator<[Y.Item, Y.Item]> {
    for (const { from, length, to } of this.arrived) {
      const structs = this.#store.clients.get(to.client) ?? []
      const end = Math.min(to.clock + length, Y.getState(this.#store, to.client))
      if (to.clock >= end) continue
      for (let i = Y.findIndexSS(structs, to.clock); structs[i]?.id.clock < end; i++) {
        const made = structs[i]
        if (!(made instanceof Y.Item) || made.id.clock < to.clock || !isLine(made)) continue
        const id = shifted(from, made.id.clock - to.clock)
        const old = id.clock < Y.getState(this.#store, id.client) && Y.getItem(this.#store, id)
        if (old instanceof Y.Item) yield [old, made]
      }
    }
  }

  /** Parts of tables that give way, of which a change tells that letters stand elsewhere now. */
  leftBehind(): Y.ID[] {
    const wholes = new Map<string, Y.ID>()
    for (const { from, length } of this.arrived)
      for (let id = from; id.clock < Math.min(from.clock + length, Y.getState(this.#store, from.client)); ) {
        const item = Y.getItem(this.#store, id)
        const whole = item instanceof Y.Item ? this.wholeGivingWay(id) : undefined
        if (whole && this.isLive(whole)) wholes.set(keyOf(whole), whole)
        id = Y.createID(item.id.client, item.id.clock + item.length)
      }
    return [...wholes.values()]
  }

  /** What held a letter, such as a row and its table, each with what it has become around a copy. */
  holdersOf(id: Y.ID, copy: Y.ID): [Y.ID, Y.ID][] {
    const present = new Map(this.#holders(copy).map(holder => [keyOf(this.rootOf(holder)), holder]))
    return this.#holders(id).flatMap((holder): [Y.ID, Y.ID][] => {
      const now = present.get(keyOf(this.rootOf(holder)))
      return now && !Y.compareIDs(now, holder) ? [[holder, now]] : []
    })
  }

  #holders(id: Y.ID): Y.ID[] {
    const holders: Y.ID[] = []
    let holder = holderOf(Y.getItem(this.#store, id) as Y.Item)
    for (; holder; holder = holderOf(holder)) holders.push(holder.id)
    return holders
  }

  /** Whether anybody has copied one of these letters. */
  isCopied(id: Y.ID, length: number): boolean {
    return this.#log.copies.touches(id, length)
  }

  /** Whether one of these letters is a copy, or has any: it may live on elsewhere. */
  hasKin(id: Y.ID, length: number): boolean {
    return this.#log.copies.touches(id, length) || this.#log.sources.touches(id, length)
  }

  /** The last copies of a letter, standing or not; none where nobody has copied it. */
  endsOf(id: Y.ID): Y.ID[] {
    const { answer, by } = this.#log.madeOf(id)
    const endsIn = ({ copies }: Made): Y.ID[] =>
      copies.flatMap(({ made }) => (made.copies.length ? endsIn(made) : [shifted(made.id, by)]))
    return endsIn(answer)
  }

  /**
   * What was made of a letter one after the other, as far as each copy is such as is asked for; null where somebody has put it elsewhere,
   * or a device has put it right.
   */
  lastCopyOf(id: Y.ID, isAsked: (copy: Y.ID) => boolean): Y.ID | null | undefined {
    const copies = this.#log.copies.at(id).filter(({ span, offset }) => isAsked(shifted(span.to, offset)))
    const isMeant = ({ rank, cutAt = AT_ONCE }: Span) =>
      cutAt === AT_ONCE && rank !== RANKS.settled && rank < RANKS.followed
    const last = copies.sort(({ span: a }, { span: b }) => b.at! - a.at!).find(({ span }) => isMeant(span))
    if (!last) return copies.length ? null : undefined
    const copy = shifted(last.span.to, last.offset)
    return this.lastCopyOf(copy, isAsked) ?? copy
  }

  /** Whether somebody has cut a letter and pasted it elsewhere. */
  wasPasted(id: Y.ID): boolean {
    const heir = this.heirOf(id)
    for (let at = heir; at; at = this.sourceOf(at))
      if (this.#log.sources.at(at).some(({ span: { cutAt = AT_ONCE } }) => cutAt !== AT_ONCE)) return true
    return false
  }

  /** Whether a copy was cut and pasted since a letter and it were one. */
  wasCarriedOff(id: Y.ID, copy: Y.ID): boolean {
    const former = new Set<string>()
    for (let at: Y.ID | undefined = id; at; at = this.sourceOf(at)) former.add(keyOf(at))
    for (let at: Y.ID | undefined = copy; at && !former.has(keyOf(at)); at = this.sourceOf(at))
      if (this.isCarried(at)) return true
    return false
  }

  /** The first letter that the edit has copied which has written this one. */
  firstCopiedWith(id: Y.ID): Y.ID | undefined {
    const told = this.#log.sources.at(id)[0]?.span.told
    return told && this.#log.spans.find(span => span.told && Y.compareIDs(span.told, told))?.from
  }

  /** Whether a letter has followed its line, from where it had strayed. */
  hasFollowed(id: Y.ID): boolean {
    return this.#log.copies.at(id).some(({ span }) => span.rank === RANKS.followed)
  }

  /** Whether a letter was written for one that had strayed. */
  isFollower(id: Y.ID): boolean {
    return this.#log.sources.at(id).some(({ span }) => span.rank === RANKS.followed)
  }

  /** Whether a letter came into its line from another one. */
  hasMoved(id: Y.ID): boolean {
    return this.#log.sources.at(id).some(({ span }) => span.rank === RANKS.moved)
  }

  /**
   * Whether anything stands that this user has made of a letter, wherever others have moved it since. What his device has put right is
   * nothing that he has made.
   */
  isPlaced(id: Y.ID): boolean {
    return this.#log.copies.at(id).some(({ span, offset }) => {
      const copy = shifted(span.to, offset)
      const isOwn = copy.client === this.#own && !isMend(span)
      return (isOwn && this.#copiesOf(copy).length > 0) || this.isPlaced(copy)
    })
  }

  /** Whether an undo has written a letter. */
  isBroughtBack(id: Y.ID): boolean {
    return this.#log.sources.at(id).some(({ span }) => span.rank === RANKS.restored)
  }

  /** Whether somebody else has brought a letter back, by his undo or since he was writing in its line, or has carried it elsewhere. */
  isReturned(id: Y.ID): boolean {
    const isBack = (span: Span) => span.rank === RANKS.restored || span.cutAt !== undefined || isReturn(span)
    return id.client !== this.#own && this.#log.sources.at(id).some(({ span }) => isBack(span))
  }

  /** Whether this user's undo has brought a letter back. */
  isRestored(id: Y.ID): boolean {
    return (
      id.client === this.#own && this.#log.sources.at(id).some(({ span }) => span.rank === RANKS.restored)
    )
  }

  /** Whether several copies of a letter stand: it is known then which of them stays. */
  hasRivals(id: Y.ID): boolean {
    return this.#copiesOf(this.rootOf(id)).length > 1
  }

  /**
   * Tells of letters whether a step has written them, and not only put them elsewhere. What it has brought back is written by it too:
   * whoever leaves without saving brings back what he had deleted.
   */
  writtenBy(step: Step): (id: Y.ID) => boolean {
    const written = writtenBy(step)
    return id => {
      let isWritten = Y.isDeleted(written, id)
      for (let [source] = this.#log.sources.at(id); source; [source] = this.#log.sources.at(id)) {
        id = shifted(source.span.from, source.offset)
        isWritten = Y.isDeleted(written, id) || (isWritten && source.span.rank === RANKS.restored)
      }
      return isWritten
    }
  }

  /** Whether a letter was carried out of its place, and not only to another level of its list. */
  isElsewhere(id: Y.ID): boolean {
    return this.#log.sources
      .at(id)
      .some(({ span: { rank, cutAt } }) => rank === RANKS.carried && cutAt !== undefined)
  }

  /** Whether a letter was carried to where it stands. */
  isCarried(id: Y.ID): boolean {
    return this.#log.sources.at(id).some(({ span }) => span.cutAt !== undefined)
  }

  /** Whether somebody else has carried a letter elsewhere as well, and had not heard of where it stands. */
  isCarriedByTwo(id: Y.ID): boolean {
    const isOthers = (copy: Y.ID) => copy.client !== id.client && this.isCarried(copy)
    const line = this.familyOf(id).map(keyOf)
    for (let source = this.sourceOf(id); source; source = this.sourceOf(source)) line.push(keyOf(source))
    return this.familyOf(this.rootOf(id)).some(copy => isOthers(copy) && !line.includes(keyOf(copy)))
  }

  /** Of a letter that was carried to where it stands: the one that was taken away for it. */
  carriedFrom(id: Y.ID): Y.ID | undefined {
    const [source] = this.#log.sources.at(id).filter(({ span }) => span.cutAt !== undefined)
    return source && shifted(source.span.from, source.offset)
  }

  /** Whether one edit has copied both letters. */
  cameWith(id: Y.ID, other: Y.ID): boolean {
    const isTogether = ({ told }: Span) =>
      !!told && this.#log.sources.at(other).some(({ span }) => Y.compareIDs(span.told ?? null, told))
    return this.#log.sources.at(id).some(({ span }) => isTogether(span))
  }

  /**
   * Whether this user has pasted a letter that he had cut, or has brought it back at a press, whatever others have made of its line since.
   */
  isOwnReturn(id: Y.ID): boolean {
    const [source] = this.#log.sources.at(id)
    if (!source) return false
    if (id.client === this.#own) return this.#log.sources.at(id).some(({ span }) => isReturn(span))
    return source.span.rank === RANKS.remade && this.isOwnReturn(shifted(source.span.from, source.offset))
  }

  /**
   * Whether a letter is the only one left of those that go back to the same one. That one must be older than the step whose
   * letters `isOwn` knows. Ask while the step is taken back: what comes back with it is not in the log yet.
   */
  isOnlyLeft(id: Y.ID, isOwn: (id: Y.ID) => boolean): boolean {
    let root = id
    let back: Y.ID | undefined = id
    for (let [source] = this.#log.sources.at(root); source; [source] = this.#log.sources.at(root)) {
      root = shifted(source.span.from, source.offset)
      back = this.#broughtBack(root)
      // Others may have copied it before he deleted it.
      if (this.#wasOnlyDeleted(root, isOwn)) return false
      // Of this user's own copies, each comes back by its own step. And nothing else was ever made of a letter that he had
      // only deleted.
      if (back && (root.client === this.#own || !Y.compareIDs(back, id) || this.#isOnlyCopy(id, root)))
        return false
    }
    return !back && !isOwn(root) && this.#copiesOf(root).length < 2
  }

  /** The same, but for what was gone before its user brought it back: that goes with the step. */
  isLast(id: Y.ID, isOwn: (id: Y.ID) => boolean): boolean {
    return !this.isOwnReturn(id) && this.isOnlyLeft(id, isOwn)
  }

  /**
   * Whether a letter that a step has written is the only one left, and what the step had taken away for it has not come back: others have
   * deleted what that stood in. Ask while the step is taken back.
   */
  isLeftAlone(id: Y.ID, { insertions, deletions }: Pick<Step, 'insertions' | 'deletions'>): boolean {
    if (!deletions.clients.size || !this.hasKin(id, 1)) return false
    const root = this.rootOf(id)
    const taken = this.familyOf(root).filter(
      copy => Y.isDeleted(deletions, copy) && !Y.isDeleted(insertions, copy),
    )
    return (
      taken.length > 0 &&
      !taken.some(copy => this.#broughtBack(copy)) &&
      this.#copiesOf(root).every(copy => Y.compareIDs(copy, id))
    )
  }

  /** Whether a redo deletes again what this user had deleted, and had written nowhere else. */
  #wasOnlyDeleted(id: Y.ID, isOwn: (id: Y.ID) => boolean): boolean {
    if (id.clock >= Y.getState(this.#store, id.client)) return false
    const item = Y.getItem(this.#store, id)
    if (!(item instanceof Y.Item) || !item.redone || !isOwn(shifted(item.redone, id.clock - item.id.clock)))
      return false
    return this.#log.copies
      .at(id)
      .every(({ span }) => span.rank === RANKS.restored || span.to.client !== this.#own)
  }

  #isOnlyCopy(id: Y.ID, of: Y.ID): boolean {
    return this.#log.copies.at(of).every(({ span, offset }) => Y.compareIDs(shifted(span.to, offset), id))
  }

  /** What this user's undo has made of a letter, if that stands. */
  #broughtBack(id: Y.ID): Y.ID | undefined {
    if (id.clock >= Y.getState(this.#store, id.client)) return undefined
    const item = Y.getItem(this.#store, id)
    if (!(item instanceof Y.Item) || !item.redone) return item.deleted ? undefined : id
    return this.#broughtBack(shifted(item.redone, id.clock - item.id.clock))
  }

  /** Whether what became of a letter has just come into a line that is no longer there: whoever wrote it had not heard. */
  isCutOff = (id: Y.ID): boolean =>
    this.#log.copies.at(id).some(({ span, offset }) => {
      const copy = shifted(span.to, offset)
      if (
        copy.clock < (this.#since.get(copy.client) ?? 0) ||
        copy.clock >= Y.getState(this.#store, copy.client)
      )
        return false
      const item = Y.getItem(this.#store, copy)
      if (!(item instanceof Y.Item)) return true // nothing is kept of what comes into a line long gone
      return item.deleted && !!holderOf(item)?.deleted
    })

  /** Where a letter lives on that was copied. */
  heirOf(id: Y.ID): Y.ID | undefined {
    return this.#standing(this.rootOf(id))[0]
  }

  /** The same for many letters, as long as nothing is written: most have gone the same way as those beside them. */
  heirs(): (id: Y.ID) => Y.ID | undefined {
    const heirs = new Stretches(id => ({ ...this.aroundOf(id), answer: this.heirOf(id) }))
    return id => {
      const { answer, by } = heirs.of(id)
      return answer && shifted(answer, by)
    }
  }

  /** What stands of the letters that some edits have copied, as far as `isMeant` is true of them. `isBack`: they were gone by then. */
  *copiedBy(
    isAsked: (told: Y.ID) => boolean,
    isMeant: (letter: Y.ID, isBack: boolean) => boolean,
  ): Generator<Y.ID> {
    for (const span of this.#log.spans) {
      const { told, from, to, length, rank } = span
      const isBack = rank === RANKS.restored || rank > RANKS.moved || isReturn(span)
      for (let i = 0; told && isAsked(told) && i < length; i++)
        if (isMeant(shifted(from, i), isBack)) yield* this.#copiesOf(shifted(to, i))
    }
  }

  /** A letter with all that was ever made of it. */
  familyOf(id: Y.ID): Y.ID[] {
    const { answer, by } = this.#log.madeOf(id)
    const family: Y.ID[] = []
    const add = ({ id, copies }: Made) => {
      family.push(shifted(id, by))
      for (const { made } of copies) add(made)
    }
    add(answer)
    return family
  }

  /** How far letters around one have gone the same ways, and are in the same pieces with all their copies. */
  aroundOf(id: Y.ID): Around {
    const { answer: root, ...near } = this.#log.rootOf(id)
    let around = narrower(near, this.#log.madeOf(root))
    for (const copy of this.familyOf(root)) {
      around = narrower(around, this.#log.sources.around(copy))
      if (copy.clock >= Y.getState(this.#store, copy.client)) continue
      const { id, length } = Y.getItem(this.#store, copy)
      around = narrower(around, { before: copy.clock - id.clock, rest: id.clock + length - copy.clock })
    }
    return around
  }

  /** Of letters that follow each other, those of which something is true that depends on what has become of them alone. */
  among([client, clock, length]: Letters, isMeant: (id: Y.ID) => boolean): Letters[] {
    const found: Letters[] = []
    for (let i = 0, run = 0; i < length; i += run) {
      const id = Y.createID(client, clock + i)
      run = Math.min(length - i, this.aroundOf(id).rest)
      if (!isMeant(id)) continue
      const last = found.at(-1)
      if (last && last[1] + last[2] === id.clock) last[2] += run
      else found.push([client, id.clock, run])
    }
    return found
  }

  /** Whether anybody has put something back at a press. */
  get hasPutBack(): boolean {
    this.#hasPutBack ??= this.#log.spans.some(({ rank }) => rank === RANKS.returned)
    return this.#hasPutBack
  }

  /** How often somebody has put a letter back like this, or one that it was made of. */
  timesPutBack(id: Y.ID): number {
    const times = this.#log.sources
      .at(id)
      .map(
        ({ span, offset }) =>
          Number(span.rank === RANKS.returned) + this.timesPutBack(shifted(span.from, offset)),
      )
    return Math.max(0, ...times)
  }

  /** Copies of what this user has deleted that have gone for that where they were written: his undo finds its place there. */
  goneAlready(isUnwanted: (id: Y.ID) => boolean): Y.ID[] {
    return this.arrived.flatMap(({ length, to }) =>
      to.client === this.#own
        ? []
        : Array.from({ length }, (_, i) => shifted(to, i)).filter(
            id =>
              id.clock < Y.getState(this.#store, id.client) &&
              !this.isLive(id) &&
              !this.heirOf(id) &&
              isUnwanted(id),
          ),
    )
  }

  /**
   * What gives way of the copies that a change has brought, and of those that stood here: also copies of what this user has
   * deleted himself.
   */
  givingWay(wishes: { aroundOf(id: Y.ID): Around; isUnwanted(id: Y.ID): boolean }): GivingWay[] {
    const found: GivingWay[] = []
    /** By the letters that somebody wrote, with what stands of them; nothing once it is known what gives way. */
    const standing = new Stretches(root => ({
      ...wishes.aroundOf(root),
      answer: { copies: this.#standing(root) },
    }))
    for (const { length, to } of this.arrived) {
      // What this user has just brought back himself is not told yet.
      const mayStay = to.client === this.#own
      for (let i = 0, run = 0; i < length; i += run) {
        const copy = shifted(to, i)
        const { answer: known, by, rest } = standing.of(this.rootOf(copy))
        run = Math.min(length - i, rest)
        const [heir, ...others] = known.copies
        const goes = () => !mayStay && this.#copiesOf(copy).length > 0 && wishes.isUnwanted(copy)
        const isSettled = others.length > 0 || (!!heir && goes())
        if (!isSettled) continue
        known.copies = []
        for (let at = by; at < by + run; at++)
          if (others.length)
            found.push(...others.map(id => ({ id: shifted(id, at), heir: shifted(heir, at) })))
          else found.push({ id: shifted(heir, at) })
      }
    }
    return found
  }
}

/** Outside of a change. `more` is not in the log. */
export const lineageOf = (doc: Y.Doc, more?: readonly Span[]): Lineage =>
  new Lineage({ doc, beforeState: new Map() }, more)

/** The same, to find words that were deleted where they stand by now. */
export const whereabouts = (doc: Y.Doc): Lineage => lineageOf(doc, pastedEarlier(doc))
