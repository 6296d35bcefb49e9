// Sums: formulas that make one figure of several cells, as totals and averages do.

import { rangesOf } from '../model/lists/sums'
import type { CellRange } from '../model/records'
import type { Sheet, Workbook } from '../model/workbook'

const CELL = /\$?[A-Z]{1,3}\$?\d+/.source
const ADDED = `\\+?${CELL}(\\s*\\+\\s*${CELL})+`
const SUM = 'SUM\\([^()]*\\)'
/** One figure of several cells, divided at most. What is worked out of it further, as a tax, is an amount of its own. */
export const SUMMING = new RegExp(
  `^=\\s*((SUM|SUBTOTAL|AGGREGATE|AVERAGE|MEDIAN|STDEV(\\.[SP])?|COUNT|MIN|MAX)\\([^()]*\\)|${ADDED}\\s*$|\\(${ADDED}\\))\\s*(/|$)`,
  'i',
)
export const ADDING = new RegExp(`^=\\s*(${SUM}|${ADDED})\\s*$`, 'i')
/** What is left of a number: "Other" =B9-B2-B3. */
export const LEFT_OVER = new RegExp(`^=\\s*${CELL}(\\s*-\\s*(${CELL}|${SUM}|\\(${ADDED}\\)))+\\s*$`, 'i')
const ROUNDED = /^=\s*ROUND\((.*)[,;]\s*\d\s*\)\s*$/i

/** What a formula of that shape reads, whether or not it rounds what it gives. */
export function readAs(book: Workbook, sheet: Sheet, r: number, c: number, shape: RegExp): CellRange[] {
  const f = sheet.cell(r, c)?.f?.replace(ROUNDED, '=$1') ?? ''
  return shape.test(f) ? rangesOf(book, sheet, r, c, f) : []
}
