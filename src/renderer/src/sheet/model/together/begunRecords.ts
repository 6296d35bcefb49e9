// Begun records: two devices that did not hear of each other began a record in the same free row. Cell by cell, one would
// stand over the other, so whoever reached the server second gives its own record a row of its own, above the other's.
// Each goes on typing in its record: for the other device it is a row inserted above.

import type * as Y from 'yjs'
import { deliveryOf, serverHad, unsentTest } from '../../../../../common/sync/delivery'
import { unkey } from '../address'
import { sameValue } from '../plain'
import type { CellKey, CellRecord } from '../records'
import { isFilled } from '../regions'
import type { Sheet, Workbook } from '../workbook'
import type { Arrival } from './arrival'
import { Births } from './births'
import { isOwnContent, replacedBy } from './contested'
import { MERGE, type Move, movesOf, movingOthers } from './moves'
import { belongsTo, type Placed, rehome, type Writes, writeCells } from './settling'

interface Begun {
  mine: Map<CellKey, Placed>
  theirs: Map<CellKey, CellRecord | null>
}

export function partRecords(book: Workbook, sheet: Sheet, arrival: Arrival): void {
  const rows = begunTwice(book, sheet, arrival)
  const order = [...rows.keys()].sort((a, b) => b - a)
  // From the last row up, so that the rows above keep their numbers.
  while (order.length) {
    let count = 1
    while (order[count] === order[0] - count) count++
    const run = order.splice(0, count)
    const at = run[count - 1]
    const records = run.map(r => rows.get(r)!)
    const seen: Move = { kind: 'shift', axis: 'rows', at: at + count, count }
    const writes: Writes = new Map()
    for (const [k, record] of records.flatMap(({ theirs }) => [...theirs]))
      if (!sameValue(sheet.cells.get(k) ?? null, record)) writes.set(k, record && { record, birth: null })
    writeCells(book, sheet, writes)
    const given: Move = { kind: 'shift', axis: 'rows', at, count: -count }
    const mine = new Map(records.flatMap(record => [...record.mine]))
    movingOthers(book.ydoc, seen, MERGE, () => rehome(book, sheet, [given], mine))
  }
}

/** The rows in which all that stood here was unknown to the server, and the other device wrote something else. */
function begunTwice(book: Workbook, sheet: Sheet, arrival: Arrival): Map<number, Begun> {
  const { ydoc } = book
  const rows = new Map<number, Begun>()
  const contested = contestedCells(book, sheet, arrival)
  if (!contested.size) return rows
  const delivery = deliveryOf(arrival.change)
  // A device's writes reach the server in their order.
  const first = Math.min(...[...contested.values()].map(({ lastId }) => lastId.clock))
  const isUnsent = delivery?.stateVector
    ? unsentTest(delivery)
    : ({ client, clock }: Y.ID) => client === ydoc.clientID && clock >= first
  for (const k of contested.keys()) rows.set(unkey(k)[0], { mine: new Map(), theirs: new Map() })
  const births = new Births(ydoc, sheet.id)
  for (const [k, item] of sheet.cells._map) {
    const [r] = unkey(k)
    const row = rows.get(r)
    const here = row && arrival.before(item)
    const record = here && arrival.content(here)
    if (!record) continue
    if (isUnsent(here.lastId)) {
      const { client, clock } = births.find(here.lastId)
      row.mine.set(k, { record, birth: { client, clock } })
      row.theirs.set(k, arrival.content(arrival.newest(item)))
    } else if (isFilled(record)) rows.delete(r)
  }
  return rows
}

/** Cells that both filled, each without knowing of the other, where the server had the other's first. */
function contestedCells(book: Workbook, sheet: Sheet, arrival: Arrival): Map<CellKey, Y.Item> {
  const cells = new Map<CellKey, Y.Item>()
  const delivery = deliveryOf(arrival.change)
  if (!delivery) return cells
  const moves = movesOf(arrival.change.doc, sheet.id)
  for (const k of arrival.change.changed.get(sheet.cells as Y.AbstractType<any>) ?? []) {
    const item = k === null ? undefined : sheet.cells._map.get(k)
    const [here, theirs] = [arrival.before(item), arrival.newest(item)]
    if (!here || !theirs || arrival.knew(here, theirs) || belongsTo(moves, here)) continue
    const [mine, other] = [arrival.content(here), arrival.content(theirs)]
    if (!mine || !other || !isFilled(mine) || !isFilled(other) || !isOwnContent(mine, other)) continue
    // Where something stood before, both changed that.
    if (isFilled(replacedBy(book, sheet, k!, here) ?? undefined)) continue
    // Had it known both, it would have dropped one of them.
    if (!serverHad(delivery, here) && !serverHad(delivery, theirs)) cells.set(k!, here)
  }
  return cells
}
