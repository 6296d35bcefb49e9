// Lineages: what stood in a cell before, as those who wrote there had seen it. That tells what was written over on purpose, and what
// gave way by chance, as its writer and the other one had not heard of each other.

import * as Y from 'yjs'
import { deletedThere, deliveryOf, unsentTest } from '../../../../../common/sync/delivery'
import type { Sheet } from '../workbook'
import { type Birth, BirthSet, Births, nameOf } from './births'
import { Returned } from './returned'

/** Which writes of one device a logged move has made. */
interface Range {
  by: number
  to: number
}

/** It may have let go entries of others on purpose. */
interface Judging extends Range {
  drops?: readonly Birth[]
}

/**
 * Whether an entry that had moved a cell gave way by no chance: both it and the other came with moves, or before them. Of two
 * who move cells, the later one has put all in order.
 */
const isOrdered = (moves: readonly Range[], moved: Birth, { id }: Y.Item): boolean =>
  [moved, id].every(({ client, clock }) => moves.some(({ by, to }) => by === client && clock < to))

export const entryOf = ({ store }: Y.Doc, { client, clock }: Birth): Y.Item | null => {
  const found = clock < Y.getState(store, client) ? Y.getItem(store, Y.createID(client, clock)) : null
  return found instanceof Y.Item && found.parentSub !== null ? found : null
}

/** One item may carry several writes of its key, each in place of the one before. */
export const writeBefore = (item: Y.Item | null, { client, clock }: Birth): Y.ID | null =>
  item && clock > item.id.clock ? Y.createID(client, clock - 1) : (item?.origin ?? null)

/** What a move has taken elsewhere since is no former contents of a cell: another record stood there. A merge may have left it there. */
export function* historyOf(
  doc: Y.Doc,
  births: Births,
  write: Y.ID,
  lastWrite: (birth: Birth) => Birth | null,
): Generator<Birth> {
  const placeOf = (each: Birth) => entryOf(doc, each)?.parentSub
  for (let id: Y.ID | null = write; id; ) {
    const { client, clock } = births.find(id)
    const last = id === write ? null : lastWrite({ client, clock })
    if (last && (last.client !== id.client || last.clock !== id.clock) && placeOf(last) !== placeOf(id))
      return
    yield { client, clock }
    id = writeBefore(entryOf(doc, { client, clock }), { client, clock })
  }
}

/** The births of what a write stands for, and of all that its writer had ever seen in its cell. */
export const lineageOf = (doc: Y.Doc, births: Births, write: Y.ID): Iterable<Birth> =>
  historyOf(doc, births, write, () => null)

/**
 * The same, where several had put together what they wrote: each of them had seen a part of it. Of many writes of one cell each
 * tells only what it had seen beside the others, if they share a set of what is `known`.
 */
export function* seenBefore(
  doc: Y.Doc,
  births: Births,
  returned: Returned,
  write: Y.ID,
  known = new BirthSet(),
): Generator<Birth> {
  const writes: Birth[] = [write]
  for (let at = writes.pop(); at; at = writes.pop()) {
    const { client, clock } = births.find(at)
    const birth = { client, clock }
    if (known.has(birth)) continue
    known.add(birth)
    yield birth
    for (const earlier of [writeBefore(entryOf(doc, birth), birth), returned.before(birth)])
      if (earlier) writes.push(earlier)
  }
}

/** Whether the word of a write was put in place of that of another one. What undo has brought back is the word that it was. */
export function hasReplacedWord(
  doc: Y.Doc,
  births: Births,
  returned: Returned,
  write: Y.ID,
  other: Y.ID,
): boolean {
  const wordOf = (write: Birth): Birth => {
    const { client, clock } = births.find(write)
    return returned.known({ client, clock }, () => false)
  }
  const word = nameOf(wordOf(write))
  for (const seen of seenBefore(doc, births, returned, other)) if (nameOf(wordOf(seen)) === word) return false
  const sought = nameOf(wordOf(other))
  const passed = new BirthSet()
  for (let word = wordOf(write); !passed.has(word); ) {
    passed.add(word)
    const earlier = writeBefore(entryOf(doc, word), word)
    if (!earlier) return false
    word = wordOf(earlier)
    if (nameOf(word) === sought) return true
  }
  return false
}

/** What a word was, if it had been deleted where it stood and undo has brought it back there. */
export function deletedBefore(doc: Y.Doc, births: Births, returned: Returned, write: Y.ID): Birth | null {
  const { client, clock } = births.find(write)
  const birth = { client, clock }
  const was = returned.isUndone(birth) ? returned.before(birth) : null
  const below = was && writeBefore(entryOf(doc, birth), birth)
  if (!below) return null
  const [word, there] = [was, births.find(below)].map(each => nameOf(returned.known(each, () => false)))
  return word === there ? was : null
}

/**
 * Two typed in one cell at once, and the last write of this one gave way to one whose writer had not seen the cell. `isHere`
 * tells what this side had heard of.
 */
export function gaveWay(
  doc: Y.Doc,
  births: Births,
  cell: Birth,
  last: Birth,
  isHere: (id: Birth) => boolean,
  logged: readonly Range[],
  returned: Returned,
): boolean {
  const own = entryOf(doc, last)
  if (!own) return false
  const { client, clock } = last
  const { lastId } = own
  const moves = births.isPut(last) ? logged : []
  // Whoever has put it together with a look, or brought it back, has written the same cell anew.
  const same = new BirthSet()
  same.add(cell)
  const word = nameOf(returned.word(cell))
  // One item may carry several writes of its key, each in place of the one before.
  if (clock < lastId.clock && isHere({ client, clock: clock + 1 })) return false
  const later: Y.Item[] = []
  for (
    let at = (own.parent as Y.Map<unknown>)._map.get(own.parentSub!);
    at && at !== own;
    at = at.left ?? undefined
  )
    if (isHere(at.id)) later.unshift(at)
  let isCovered = false
  let known = new BirthSet()
  for (const at of later) {
    const { client: by, clock: since } = births.find(at.lastId)
    const birth = { client: by, clock: since }
    if (nameOf(returned.word(birth)) === word) {
      same.add(birth)
      if (known.has(birth)) known = new BirthSet()
      isCovered = false
      continue
    }
    if ((at.origin && same.has(births.find(at.origin))) || isOrdered(moves, lastId, at)) return false
    // Its writer may have seen the cell elsewhere.
    for (const seen of seenBefore(doc, births, returned, at.lastId, known)) if (same.has(seen)) return false
    isCovered = true
  }
  return isCovered
}

/**
 * Entries that gave way to others whose writers had not seen them: two typed in one cell at once. Each comes with its birth, by
 * which it is known where nothing tells any more that it was moved.
 */
export function fallenOf(cells: Y.Map<any>, births: Births, moves: readonly Judging[]): Birth[] {
  const found: Birth[] = []
  const dropped = new BirthSet()
  for (const { drops = [] } of moves) for (const entry of drops) dropped.add(entry)
  const covered: Y.Item[] = []
  for (const last of cells._map.values())
    for (let item = last; item.left; item = item.left)
      if (!Y.compareIDs(item.origin, item.left.lastId)) covered.push(item.left)
  if (!covered.length) return []
  const doc = cells.doc!
  const sheet = cells.parent as Y.Map<unknown>
  const returned = new Returned(doc, sheet._item!.parentSub!)
  // Some have been given another place since.
  const lastWrite = births.lastWrites(() => true)
  for (const { lastId } of covered) {
    const { client, clock } = births.find(lastId)
    const last = lastWrite({ client, clock })
    const isLast = last?.client === lastId.client && last.clock === lastId.clock && !dropped.has(last)
    if (isLast && gaveWay(doc, births, { client, clock }, lastId, () => true, moves, returned))
      found.push({ client, clock }, lastId)
  }
  return found
}

/**
 * What others had deleted in cells in which this device wrote before it joined, and heard of neither: from then on it seems to have
 * given way to that.
 */
export function emptiedUnder({ id, cells }: Sheet, change: Y.Transaction): Birth[] {
  const delivery = deliveryOf(change)
  if (!delivery?.stateVector) return []
  const [isUnsent, isDropped] = [unsentTest(delivery), deletedThere(delivery)]
  const emptied: Birth[] = []
  let births: Births | null = null
  let lastWrite: ReturnType<Births['lastWrites']> | null = null
  for (const { id: own, left } of cells._map.values()) {
    if (!isUnsent(own)) continue
    let there = left
    while (there && isUnsent(there.id)) there = there.left
    if (!there || !isDropped(there.lastId)) continue
    births ??= new Births(change.doc, id, change)
    lastWrite ??= births.lastWrites(() => true)
    const { client, clock } = births.find(there.lastId)
    const last = lastWrite({ client, clock })
    // Others may only have moved it away from there.
    if (last && Y.compareIDs(Y.createID(last.client, last.clock), there.lastId))
      emptied.push({ client, clock })
  }
  return emptied
}
