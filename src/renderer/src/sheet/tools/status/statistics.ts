// Count and sum of the selected cells.

import { isOneCell } from '../../commands'
import { cellCount } from '../../model/address'
import type { Evaluator } from '../../model/evaluator'
import type { CellError, CellRange } from '../../model/records'
import { FORMULA_STEP, type Steps } from '../../model/slices'
import { display } from '../../model/text/formats'
import { isError } from '../../model/values'
import type { Sheet } from '../../model/workbook'

const MOST_CELLS = 200_000

export interface SelectionStats {
  /** Cells that are not empty. */
  count: number
  nums: number
  sum: number
  /** The first one among the cells: there is no sum then, as none is in a formula. */
  error?: CellError
}

export const worthCounting = (sheet: Sheet, range: CellRange): boolean =>
  cellCount(range) <= MOST_CELLS && !isOneCell(sheet, range)

export function* selectionStats(
  sheet: Sheet,
  calc: Evaluator,
  range: CellRange,
  hidden: ReadonlySet<number>,
): Steps<SelectionStats> {
  const stats: SelectionStats = { count: 0, nums: 0, sum: 0 }
  let read = 0
  for (let r = range.top; r <= range.bottom; r++) {
    if (hidden.has(r)) continue
    for (let c = range.left; c <= range.right; c++) {
      if (++read % FORMULA_STEP === 0) yield
      const value = calc.value(sheet, r, c)
      if (value === null || value === '') continue
      stats.count++
      if (isError(value)) stats.error ??= value
      if (typeof value !== 'number') continue
      stats.nums++
      stats.sum += value
    }
  }
  return stats
}

/** In the active cell's number format, unless that is one of dates or times. */
export function fmtStat(value: number, fmt: string | undefined): string {
  const code = fmt?.replace(/"[^"]*"|\[[^\]hms]*\]|\[\$[^\]]*\]|\\./gi, '')
  return display(Number(value.toPrecision(12)), code && !/[dmyhs]/i.test(code) ? { fmt } : undefined).text
}
