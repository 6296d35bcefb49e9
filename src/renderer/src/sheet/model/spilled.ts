// What a sheet shows when the cells that formulas spill into count too: how far it is used, and the block around a cell.

import { overlaps } from './address'
import type { Evaluator } from './evaluator'
import type { CellRange } from './records'
import { currentRegion } from './regions'
import type { Sheet } from './workbook'

type Spills = Pick<Evaluator, 'spillsOf'>

const rangesOf = (sheet: Sheet, calc: Spills): CellRange[] =>
  (calc.spillsOf?.(sheet) ?? []).map(({ range }) => range)

/** The last row and the last column that hold or show anything; -1 when there is none. */
export function usedEndWithSpills(
  sheet: Sheet,
  calc: Spills,
  end = sheet.usedEnd(),
): { row: number; col: number } {
  let { row, col } = end
  for (const { bottom, right } of rangesOf(sheet, calc)) {
    row = Math.max(row, bottom)
    col = Math.max(col, right)
  }
  return { row, col }
}

/** The block around a cell of all that is to be seen there. */
export const seenRegion = (sheet: Sheet, calc: Spills, r: number, c: number): CellRange =>
  currentRegion(sheet, r, c, { spills: rangesOf(sheet, calc) })

/** The same where formulas spill into it; null for a block of cells of its own, which may be a list with totals. */
export function spilledRegion(sheet: Sheet, calc: Spills, r: number, c: number): CellRange | null {
  const region = seenRegion(sheet, calc, r, c)
  return rangesOf(sheet, calc).some(range => overlaps(range, region)) ? region : null
}
