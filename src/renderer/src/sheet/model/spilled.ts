// What a sheet shows when the cells that formulas spill into count too: how far it is used, and the block around a cell.

import { overlaps } from './address'
import type { CellRange } from './records'
import { currentRegion } from './regions'
import type { Sheet } from './workbook'

interface Spills {
  spillsOf(sheet: Sheet): readonly { range: CellRange }[]
}

/** The last row and the last column that hold or show anything; -1 when there is none. */
export function usedEndWithSpills(
  sheet: Sheet,
  calc: Spills,
  end = sheet.usedEnd(),
): { row: number; col: number } {
  let { row, col } = end
  for (const { range } of calc.spillsOf(sheet)) {
    row = Math.max(row, range.bottom)
    col = Math.max(col, range.right)
  }
  return { row, col }
}

/** The block around a cell of all that is to be seen there. */
export const seenRegion = (sheet: Sheet, calc: Spills, r: number, c: number): CellRange =>
  currentRegion(sheet, r, c, { spills: calc.spillsOf(sheet).map(({ range }) => range) })

/** The same where formulas spill into it; null for a block of cells of its own, which may be a list with totals. */
export function spilledRegion(sheet: Sheet, calc: Spills, r: number, c: number): CellRange | null {
  const region = seenRegion(sheet, calc, r, c)
  return calc.spillsOf(sheet).some(({ range }) => overlaps(range, region)) ? region : null
}
