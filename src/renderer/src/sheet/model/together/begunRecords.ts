// Begun records: two devices that did not hear of each other began a record in the same free row. Cell by cell, one would
// stand over the other, so whoever's entry gave way gives its own record a row of its own, above the other's: it has both, and
// what it types until the other hears of it goes there already. Who joins with unsent records does it in any case.
// Each goes on typing in its record: for the other device it is a row inserted above. A total of the records above goes under
// the other's instead.

import type * as Y from 'yjs'
import { deliveryOf, unsentTest } from '../../../../../common/sync/delivery'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import { unkey } from '../address'
import { isTotal } from '../lists/sums'
import { sameValue } from '../plain'
import { type CellKey, type CellRecord, MAX_COLS } from '../records'
import { isFilled } from '../regions'
import type { Sheet, Workbook } from '../workbook'
import type { Arrival } from './arrival'
import { Births } from './births'
import { carried } from './carried'
import { type Contested, isBegunTwice } from './contested'
import { forward, MERGE, type Move, movingOthers } from './moves'
import { isOwnContent } from './replaced'
import { Returned } from './returned'
import { type Placed, rehome, type Writes, writeCells } from './settling'

interface Begun {
  mine: Map<CellKey, Placed>
  theirs: Map<CellKey, CellRecord | null>
}

/** The rows that both began, each without knowing of the other, out of the cells that both changed. */
export function begunRecords(
  book: Workbook,
  sheet: Sheet,
  arrival: Arrival,
  contested: ReadonlyMap<CellKey, Contested>,
): Map<number, Begun> {
  const rows = new Map<number, Begun>()
  const births = new Births(book.ydoc, sheet.id)
  const unconfirmed = unconfirmedOf(book.ydoc)
  /** A device's writes reach the server in their order. */
  const first = new Map<number, number>()
  for (const [k, each] of contested) {
    // Where something stood before, both changed that.
    if (!each.isToSettle || !isBegunTwice(each)) continue
    const { client, clock } = births.find(each.own)
    if (!unconfirmed.has({ client, clock })) continue
    rows.set(unkey(k)[0], { mine: new Map(), theirs: new Map() })
    first.set(client, Math.min(clock, first.get(client) ?? clock))
  }
  if (!rows.size) return rows
  const isUnsent = unsentTest(deliveryOf(arrival.change))
  const isMine = (birth: Y.ID) =>
    isUnsent(birth) || birth.clock >= (first.get(birth.client) ?? Number.POSITIVE_INFINITY)
  const returned = new Returned(book.ydoc, sheet.id)
  for (const [k, item] of sheet.cells._map) {
    const [r] = unkey(k)
    const row = rows.get(r)
    const here = row && arrival.before(item)
    const record = here && arrival.content(here)
    if (!record) continue
    const there = arrival.content(arrival.newest(item))
    const { client, clock } = births.find(here.lastId)
    const born = { client, clock }
    // What he has only moved was there before, and so was what he had taken away and brought back while the other saw it there.
    const isOne = !!there && !isOwnContent(record, there)
    if (isMine(isOne ? returned.known(born, () => false) : born)) {
      // What did not give way is born anew: who writes over it meanwhile means the other's record.
      row.mine.set(k, { record, birth: contested.has(k) ? born : null })
      row.theirs.set(k, there)
    } else if (isFilled(record)) rows.delete(r)
  }
  return rows
}

export function partRecords(book: Workbook, sheet: Sheet, rows: ReadonlyMap<number, Begun>): void {
  const order = [...rows.keys()].sort((a, b) => b - a)
  // From the last row up, so that the rows above keep their numbers.
  while (order.length) {
    let count = 1
    while (order[count] === order[0] - count) count++
    const run = order.splice(0, count)
    const at = run[count - 1]
    const records = run.map(r => rows.get(r)!)
    const isUnder = records.some(({ mine }) =>
      [...mine].some(([k, { record }]) => isTotalAbove(book, sheet, at, k, record)),
    )
    const seen: Move = { kind: 'shift', axis: 'rows', at: isUnder ? at : at + count, count }
    const writes: Writes = new Map()
    for (const [k, record] of records.flatMap(({ theirs }) => [...theirs]))
      if (!sameValue(sheet.cells.get(k) ?? null, record)) writes.set(k, record && { record, birth: null })
    writeCells(book, sheet, writes)
    const given: Move = { kind: 'shift', axis: 'rows', at: isUnder ? at + count : at, count: -count }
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
