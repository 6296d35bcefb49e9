// The rows and columns of a sheet that nobody sees: hidden by hand, by a group or by a filter.

import type { Evaluator } from '../model/evaluator'
import { type Axis, type Layout, layoutOf } from '../model/layout'
import { filteredRows } from '../model/lists/filteredRows'
import type { CellRange } from '../model/records'
import type { Sheet } from '../model/workbook'

/** The same until a row or column is hidden, shown or resized. */
export const linesOf = (sheet: Sheet, calc: Evaluator): Layout => layoutOf(sheet, filteredRows(sheet, calc))

function hidesAny(axis: Axis, first: number, last: number): boolean {
  const { idx, size } = axis
  for (let k = axis.rank(first); k < idx.length && idx[k] <= last; k++) if (!size[k]) return true
  return false
}

/** Few charts have hidden lines, and those that have none are soon done. */
export const hasHidden = ({ rows, cols }: Layout, { top, left, bottom, right }: CellRange): boolean =>
  hidesAny(rows, top, bottom) || hidesAny(cols, left, right)
