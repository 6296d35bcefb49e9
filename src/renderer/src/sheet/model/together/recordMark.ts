// Record marks: by the births of its cells, a record is found again wherever others have moved it meanwhile.

import { key, unkey } from '../address'
import { type CellPosition, type CellRecord, MAX_COLS } from '../records'
import { storedIn } from '../regions'
import type { Sheet, Workbook } from '../workbook'
import { type Birth, Births, beforeCuts, nameOf } from './births'
import type { Columns } from './lines'

export interface MarkedCell extends Birth {
  c: number
  record: CellRecord
}

export function markRecord(
  { ydoc }: Workbook,
  sheet: Sheet,
  r: number,
  list: Columns | null = null,
): MarkedCell[] {
  const births = new Births(ydoc, sheet.id)
  const { left, right } = list ?? { left: 0, right: MAX_COLS - 1 }
  return storedIn(sheet, { top: r, bottom: r, left, right }).map(([, c, record]) => {
    const { client, clock } = births.find(sheet.cells._map.get(key(r, c))!.lastId)
    return { c, record, client, clock }
  })
}

/** Where its cell of column `c` stands now; null when the record is gone. */
export function findRecord(
  { ydoc }: Workbook,
  sheet: Sheet,
  marked: readonly MarkedCell[],
  c: number,
): CellPosition | null {
  if (!marked.length) return null // in a free row: every cell of the sheet would be asked for nothing
  const births = new Births(ydoc, sheet.id)
  const known = new Map(marked.map(cell => [nameOf(cell), cell.c]))
  const former = beforeCuts(ydoc, sheet.id, write => known.has(nameOf(write)))
  let found: { at: CellPosition; distance: number } | null = null
  for (const [k, item] of sheet.cells._map) {
    const was = item.deleted ? undefined : known.get(nameOf(former(births.find(item.lastId))))
    if (was === undefined) continue
    const distance = Math.abs(c - was)
    const [row, col] = unkey(k)
    // Columns may have come or gone as well: the nearest cell knows best.
    if (!found || distance < found.distance)
      found = { at: { r: row, c: Math.max(0, col + c - was) }, distance }
  }
  return found?.at ?? null
}
