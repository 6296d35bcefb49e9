// How far a sheet is used when the cells that formulas spill into count too.

import type { CellRange } from './records'
import type { Sheet } from './workbook'

interface Spills {
  spillsOf(sheet: Sheet): readonly { range: CellRange }[]
}

/** The last row and the last column that hold or show anything; -1 when there is none. */
export function usedEndWithSpills(sheet: Sheet, calc: Spills): { row: number; col: number } {
  let { row, col } = sheet.usedEnd()
  for (const { range } of calc.spillsOf(sheet)) {
    row = Math.max(row, range.bottom)
    col = Math.max(col, range.right)
  }
  return { row, col }
}
