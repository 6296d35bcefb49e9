// The rows and columns of a sheet that nobody sees: hidden by hand, by a group or by a filter.

import { filteredRows } from '../model/filteredRows'
import { type Layout, layoutOf } from '../model/layout'
import type { Evaluator, Sheet } from '../model/records'

export interface Hidden {
  row(r: number): boolean
  col(c: number): boolean
}

/** The same until a row or column is hidden, shown or resized. */
export const linesOf = (sheet: Sheet, calc: Evaluator): Layout => layoutOf(sheet, filteredRows(sheet, calc))

export function hiddenLines(sheet: Sheet, calc: Evaluator): Hidden {
  const layout = linesOf(sheet, calc)
  return { row: r => layout.rowH(r) === 0, col: c => layout.colW(c) === 0 }
}
