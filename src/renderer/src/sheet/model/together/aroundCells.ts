// Around the cells: what names rows and columns that one side moved, when two copies become one. Tables, merged areas, row
// heights and the like, and formulas on other sheets.

import * as Y from 'yjs'
import { deliveryOf, unsentTest } from '../../../../../common/sync/delivery'
import { sameValue } from '../plain'
import type { CellRecord } from '../records'
import type { Sheet, Workbook } from '../workbook'
import type { Arrival } from './arrival'
import { carried } from './carried'
import { type LoggedMove, MERGE, type Move } from './moves'
import { belongsTo, type Writes, writeCells } from './settling'

const otherSheets = (book: Workbook, sheet: Sheet) => book.sheets().filter(on => on !== sheet)

/** Formulas on other sheets stand again as before the other side's moves. */
export function takeBackFormulas(
  book: Workbook,
  moved: Sheet,
  theirs: readonly LoggedMove[],
  arrival: Arrival,
): void {
  for (const on of otherSheets(book, moved)) {
    const writes: Writes = new Map()
    for (const [k, item] of on.cells._map) {
      const there = arrival.newest(item)
      if (!there || !belongsTo(theirs, there)) continue
      const record = arrival.content(arrival.before(item))
      if (!sameValue(on.cells.get(k) ?? null, record)) writes.set(k, record && { record, birth: null })
    }
    writeCells(book, on, writes)
  }
}

/** What one side wrote on other sheets, without knowing of the moves, follows them. `find` tells of each entry. */
export function carryFormulas(
  book: Workbook,
  moved: Sheet,
  moves: readonly Move[],
  find: (last: Y.Item) => CellRecord | null,
): void {
  for (const on of otherSheets(book, moved)) {
    const writes: Writes = new Map()
    for (const [k, item] of on.cells._map) {
      const record = carried(find(item), moves, moved, on, k)
      if (record && !sameValue(on.cells.get(k), record)) writes.set(k, { record, birth: null })
    }
    writeCells(book, on, writes)
  }
}

const formulaIn = (record: CellRecord | null) => (record?.f ? record : null)

/** Written here, and not sent yet. */
export function unsentFormula(
  last: Y.Item,
  theirs: readonly LoggedMove[],
  arrival: Arrival,
): CellRecord | null {
  const here = arrival.before(last)
  const there = arrival.newest(last)
  if (!here || (there && !belongsTo(theirs, there))) return null
  return unsentTest(deliveryOf(arrival.change))(here.lastId) ? formulaIn(arrival.content(here)) : null
}

/** Written there, and new here. */
export function newFormula(last: Y.Item, theirs: readonly LoggedMove[], arrival: Arrival): CellRecord | null {
  const isTyped = !last.deleted && arrival.isNew(last) && !belongsTo(theirs, last)
  return isTyped ? formulaIn(arrival.content(last)) : null
}

/** Tables, merged areas, row heights and the like stand again as before the other side's moves. */
export function takeBackRecords(book: Workbook, theirs: readonly LoggedMove[], arrival: Arrival): void {
  book.ydoc.transact(() => {
    for (const map of book.sheets().flatMap(recordMaps).concat(book.props)) {
      const entries = [...map._map].map(([k, item]) => ({
        k,
        here: arrival.before(item),
        there: arrival.newest(item),
      }))
      if (!entries.some(({ there }) => there && belongsTo(theirs, there))) continue
      for (const { k, here, there } of entries) {
        const was = arrival.content<unknown>(here)
        if (there ? !belongsTo(theirs, there) : !here?.deleted) continue
        if (map.get(k) instanceof Y.AbstractType) continue
        if (was === null) map.delete(k)
        else if (!sameValue(map.get(k), was)) map.set(k, was)
      }
    }
  }, MERGE)
}

/** The sheet's fields, and its maps but for the cells. */
const recordMaps = (sheet: Sheet): Y.Map<unknown>[] =>
  [sheet.map, ...sheet.map.values()].filter(
    (map): map is Y.Map<unknown> => map instanceof Y.Map && map !== sheet.cells,
  )
