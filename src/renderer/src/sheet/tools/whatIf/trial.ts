// Values on trial: they stand in their cells while the user is asked whether to keep them.

import type { SheetController } from '../../commands'
import { key } from '../../model/address'
import type { CellPosition, CellRecord } from '../../model/records'
import type { Sheet } from '../../model/workbook'

/** Writes all the values, or none and gives null. What it gives otherwise puts the whole cells back, formulas too. */
export function tryValues(
  ctl: SheetController,
  sheet: Sheet,
  cells: readonly CellPosition[],
  values: readonly number[],
): (() => void) | null {
  const { book } = ctl
  const keys = cells.map(({ r, c }) => key(r, c))
  const before = keys.map(at => sheet.cells.get(at) ?? null)
  const records = before.map((record, i): CellRecord => {
    const { f: _, ...rest } = record ?? {}
    return { ...rest, v: values[i] }
  })
  if (!ctl.apply('cells', () => book.setCells({ sheet, keys, records }))) return null
  const takeBack = () => {
    cells.forEach(({ r, c }, i) => {
      // What another device has written there meanwhile stays.
      if (sheet.cell(r, c)?.v === values[i]) book.setCell(sheet, r, c, before[i])
    })
  }
  return () => {
    if (book.sheet(sheet.id)) ctl.apply('cells', () => book.transact(takeBack))
  }
}
