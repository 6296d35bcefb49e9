// Begun records: devices that did not hear of each other began a record in the same free row. Cell by cell, one would stand over
// the other, so whoever's entry gave way gives its own record a row of its own, above the other's: it has both, and what it
// types until the other hears of it goes there already. Who joins with unsent records does it in any case. So it goes on until
// each has its row, however many there are: a cell's entries tell who wrote in it at once (`writtenAtOnce`).
// Each goes on typing in its record: for the other device it is a row inserted above. A total of the records above goes under
// the other's instead.

import * as Y from 'yjs'
import { deliveryOf, unsentTest } from '../../../../../common/sync/delivery'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import { key, unkey } from '../address'
import { isTotal } from '../lists/sums'
import { isOutput } from '../outputs'
import { sameValue } from '../plain'
import { type CellKey, type CellPosition, type CellRecord, MAX_COLS } from '../records'
import { isFilled, storedIn } from '../regions'
import type { Sheet, Workbook } from '../workbook'
import type { Arrival } from './arrival'
import { type Birth, Births, beforeCuts, nameOf } from './births'
import { carried } from './carried'
import { type Contested, isBegunTwice } from './contested'
import type { Cell } from './copies'
import type { Columns } from './lines'
import { isListed, listFinder, newRows } from './listRows'
import { forward, inverse, MERGE, type Move, movesOf, movingOthers } from './moves'
import { hasBegun, isOwnContent } from './replaced'
import { Returned } from './returned'
import { type Placed, rehome, type Writes, writeCells } from './settling'

interface Begun {
  mine: Map<CellKey, Placed>
  theirs: Map<CellKey, CellRecord | null>
  /** The columns of its list; null where there is none. */
  list: Columns | null
}

/**
 * Tells whether the same word, written on two devices, is one cell: both have brought it back or moved it there, or each device
 * has worked it out by itself. Otherwise it stands in two records.
 */
export function oneCellTest(book: Workbook, sheet: Sheet): (k: CellKey, one: Birth, other: Birth) => boolean {
  const returned = new Returned(book.ydoc, sheet.id)
  const former = beforeCuts(book.ydoc, sheet.id)
  const first = (birth: Birth) => nameOf(returned.known(former(birth), () => false))
  return (k, one, other) => first(one) === first(other) || isOutput(book, sheet, k)
}

/** The rows that both began, each without knowing of the other, out of the cells that both changed. */
export function begunRecords(
  book: Workbook,
  sheet: Sheet,
  arrival: Arrival,
  contested: ReadonlyMap<CellKey, Contested>,
): Map<number, Begun> {
  const rows = new Map<number, Begun & { others: Map<number, number> }>()
  const births = new Births(book.ydoc, sheet.id)
  const returned = new Returned(book.ydoc, sheet.id)
  const unconfirmed = unconfirmedOf(book.ydoc)
  const isOne = oneCellTest(book, sheet)
  /** A device's writes reach the server in their order. */
  const first = new Map<number, number>()
  const listAt = listFinder(sheet)
  for (const [k, each] of contested) {
    // Where something stood before, both changed that.
    if (!each.isToSettle || !isBegunTwice(each)) continue
    const { client, clock } = births.find(each.own)
    if (!unconfirmed.has({ client, clock }) && !hasBegun(book.ydoc, { client, clock })) continue
    if (!isOwnContent(each.mine, each.theirs!) && isOne(k, { client, clock }, each.born)) continue
    const [r] = unkey(k)
    if (!rows.has(r)) rows.set(r, { mine: new Map(), theirs: new Map(), list: listAt(k), others: new Map() })
    const isOwn = ({ id, lastId }: Y.Item) => id.client === client && lastId.clock >= clock
    addFirst(rows.get(r)!.others, writtenAtOnce(sheet.cells._map.get(k)!, isOwn, births))
    first.set(client, Math.min(clock, first.get(client) ?? clock))
  }
  if (!rows.size) return rows
  const isUnsent = unsentTest(deliveryOf(arrival.change))
  const isMine = (birth: Y.ID) =>
    isUnsent(birth) || birth.clock >= (first.get(birth.client) ?? Number.POSITIVE_INFINITY)
  for (const [k, item] of sheet.cells._map) {
    const [r, c] = unkey(k)
    const row = rows.get(r)
    const here = row && isListed(row.list, c) && arrival.before(item)
    const record = here && arrival.content(here)
    if (!row || !here || !record) continue
    const there = arrival.content(arrival.newest(item))
    const { client, clock } = births.find(here.lastId)
    const born = { client, clock }
    // What he has only moved was there before, and so was what he had taken away and brought back while the other saw it there.
    const isSame = !!there && !isOwnContent(record, there)
    if (isMine(isSame ? returned.known(born, () => false) : born)) {
      // What did not give way is born anew: who writes over it meanwhile means the other's record.
      row.mine.set(k, { record, birth: contested.has(k) ? born : null })
      row.theirs.set(k, there)
    } else if (isFilled(record) && !isSince(row.others, born)) rows.delete(r)
  }
  return rows
}

/**
 * Whoever wrote in a cell at once with this device, neither having seen the other's word: by their first writes there. All of them
 * have begun a record in that row. It does not matter whose word stands.
 */
function writtenAtOnce(
  last: Y.Item,
  isOwn: (item: Y.Item) => boolean,
  births: Births,
  isHere = (_: Birth) => true,
): Map<number, number> {
  const items: Y.Item[] = []
  for (let item: Y.Item | null = last; item; item = item.left) if (isHere(item.id)) items.push(item)
  items.reverse()
  const start = items.findIndex(isOwn)
  const others = new Map<number, number>()
  if (start < 0) return others
  const { origin } = items[start]
  const seen = items.findIndex(({ lastId }) => Y.compareIDs(lastId, origin))
  /** This device's words, and what others who had seen them made of them. */
  const following: Y.Item[] = []
  const follows = ({ origin }: Y.Item) =>
    !!origin &&
    !!following.findLast(
      ({ id, length }) =>
        id.client === origin.client && origin.clock >= id.clock && origin.clock < id.clock + length,
    )
  for (const item of items.slice(seen + 1)) {
    if (isOwn(item) || follows(item)) {
      following.push(item)
      continue
    }
    const { client, clock } = births.find(item.lastId)
    others.set(client, Math.min(clock, others.get(client) ?? clock))
  }
  return others
}

/** Takes the earlier of two first writes of each device. */
function addFirst(all: Map<number, number>, more: ReadonlyMap<number, number>): void {
  for (const [client, clock] of more) all.set(client, Math.min(clock, all.get(client) ?? clock))
}

/** Whether a word belongs to one of the records that began with these writes: a device's writes come in their order. */
const isSince = (first: ReadonlyMap<number, number>, { client, clock }: Birth): boolean =>
  clock >= (first.get(client) ?? Number.POSITIVE_INFINITY)

/**
 * The writers who have begun a record in one row of a copy at once, by their first words there; null where there is one record.
 * Until each of them has heard of it, some words of all may stand in that row.
 */
export function writersAtOnce(
  cells: Iterable<Cell>,
  births: Births,
  isHere: (write: Birth) => boolean,
): ReadonlyMap<number, number> | null {
  const row = [...cells].filter(({ record }) => record && isFilled(record))
  const writers = new Map<number, number>()
  for (const { item, client, clock } of row) {
    const others = item.left ? writtenAtOnce(item, each => each === item, births, isHere) : null
    if (!others?.size) continue
    addFirst(writers, others)
    addFirst(writers, new Map([[client, clock]]))
  }
  // Where something stood before, all write in that record.
  return writers.size > 1 && row.every(cell => isSince(writers, cell)) ? writers : null
}

/**
 * Whether a word of another device stands in a record that this one has begun, since that one has begun its own in the same free
 * row and has yet to hear of this one. Then it gives its record another row, with that word.
 */
export function isToPart(sheet: Sheet, { r, c }: CellPosition): boolean {
  const ydoc = sheet.map.doc!
  const { clientID } = ydoc
  const word = sheet.cells._map.get(key(r, c))
  if (!word || word.deleted) return false
  const births = new Births(ydoc, sheet.id)
  if (births.find(word.lastId).client === clientID) return false
  const unconfirmed = unconfirmedOf(ydoc)
  /** Others' words that were put together with what stood here have been written anew. */
  const isOwn = ({ id, lastId }: Y.Item) =>
    id.client === clientID &&
    (unconfirmed.has(lastId) || hasBegun(ydoc, lastId)) &&
    births.find(lastId).client === clientID
  const row = storedIn(sheet, { top: r, bottom: r, left: 0, right: MAX_COLS - 1 }).flatMap(
    ([, col, record]) => (isFilled(record) ? [{ col, item: sheet.cells._map.get(key(r, col))! }] : []),
  )
  const moves = movesOf(ydoc, sheet.id)
  const others = row.flatMap(({ col, item }) => {
    if (!item.left || !isOwn(item)) return []
    const first = writtenAtOnce(item, isOwn, births)
    const hasMoved = moves.some(({ by, to }) => by === clientID && to > item.id.clock)
    return first.size && !hasMoved ? [{ col, first }] : []
  })
  // Only then is the list looked for, which may be long.
  if (!others.length) return false
  const list = listFinder(sheet)(key(r, c))
  const begun = new Map<number, number>()
  for (const { col, first } of others) if (isListed(list, col)) addFirst(begun, first)
  const returned = new Returned(ydoc, sheet.id)
  const isOfOthers = (item: Y.Item) => {
    const { client, clock } = births.find(item.lastId)
    return isSince(
      begun,
      returned.known({ client, clock }, () => false),
    )
  }
  // Where something stood before, all write in that record.
  return (
    isOfOthers(word) && row.every(({ col, item }) => isOwn(item) || !isListed(list, col) || isOfOthers(item))
  )
}

/**
 * Called before the user writes in a cell. A word that is about to leave his record with that of its writer makes way: it is
 * neither what he writes over, nor what his undo brings back.
 */
export function makeWay(book: Workbook, sheet: Sheet, at: CellPosition): void {
  if (isToPart(sheet, at)) writeCells(book, sheet, new Map([[key(at.r, at.c), null]]))
}

export function partRecords(book: Workbook, sheet: Sheet, rows: ReadonlyMap<number, Begun>): void {
  const order = [...rows.keys()].sort((a, b) => b - a)
  // From the last row up, so that the rows above keep their numbers.
  while (order.length) {
    const { list } = rows.get(order[0])!
    let count = 1
    while (order[count] === order[0] - count && sameValue(rows.get(order[count])!.list, list)) count++
    const run = order.splice(0, count)
    const at = run[count - 1]
    const records = run.map(r => rows.get(r)!)
    const isUnder = records.some(({ mine }) =>
      [...mine].some(([k, { record }]) => isTotalAbove(book, sheet, at, k, record)),
    )
    const added = newRows(sheet, at, count, list)
    const seen: Move = { ...added, at: isUnder ? at : at + count }
    const writes: Writes = new Map()
    for (const [k, record] of records.flatMap(({ theirs }) => [...theirs]))
      if (!sameValue(sheet.cells.get(k) ?? null, record)) writes.set(k, record && { record, birth: null })
    writeCells(book, sheet, writes)
    const given: Move = { ...inverse(added), at: isUnder ? at + count : at }
    const own = records.flatMap(record => [...record.mine])
    const mine = new Map(isUnder ? own.map(entry => lowered(sheet, seen, entry)) : own)
    movingOthers(book.ydoc, seen, MERGE, () => rehome(book, sheet, [given], mine))
  }
}

/** Whether a formula sums up rows above the row `top`, from which on both have begun records. */
function isTotalAbove(book: Workbook, sheet: Sheet, top: number, k: CellKey, { f }: CellRecord): boolean {
  const above = { top: 0, left: 0, bottom: top - 1, right: MAX_COLS - 1 }
  return !!f && isTotal(book, sheet, above, ...unkey(k), f)
}

const lowered = (sheet: Sheet, move: Move, [k, { record, birth }]: [CellKey, Placed]): [CellKey, Placed] => [
  forward(move, k)!,
  { record: carried(record, [move], sheet, sheet, k)!, birth },
]
