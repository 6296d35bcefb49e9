// Values on trial: they stand in their cells while the user is asked whether to keep them.

import { followCell, type SheetController } from '../../commands'
import { key } from '../../model/address'
import type { CellPosition, CellRecord } from '../../model/records'
import { onMove } from '../../model/together/moves'
import type { Sheet } from '../../model/workbook'

/**
 * Writes all the values, or none and gives null. What it gives otherwise is told whether they are kept; if not, it puts the whole
 * cells back, formulas too.
 */
export function tryValues(
  ctl: SheetController,
  sheet: Sheet,
  cells: readonly CellPosition[],
  values: readonly number[],
): ((isKept: boolean) => void) | null {
  const { book } = ctl
  const keys = cells.map(({ r, c }) => key(r, c))
  const before = keys.map(at => sheet.cells.get(at) ?? null)
  const records = before.map((record, i): CellRecord => {
    const { f: _, ...rest } = record ?? {}
    return { ...rest, v: values[i] }
  })
  if (!ctl.apply('cells', () => book.setCells({ sheet, keys, records }))) return null
  const places: (CellPosition | null)[] = [...cells]
  const stop = onMove(book.ydoc, (sheetId, move) => {
    if (sheetId === sheet.id) places.forEach((at, i) => void (places[i] = at && followCell(move, at)))
  })
  const takeBack = () => {
    places.forEach((at, i) => {
      // What another device has written there meanwhile stays.
      if (at && sheet.cell(at.r, at.c)?.v === values[i]) book.setCell(sheet, at.r, at.c, before[i])
    })
  }
  return isKept => {
    stop()
    if (!isKept && book.sheet(sheet.id)) ctl.apply('cells', () => book.transact(takeBack))
  }
}
