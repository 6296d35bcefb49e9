// Suggestions: summaries that suit the columns of a range.

import type { Evaluator } from '../model/evaluator'
import type { CellValue, PivotDef } from '../model/records'
import { formatOf } from '../model/text/cellText'
import { showsDate } from '../model/text/formatCodes'
import type { Sheet, Workbook } from '../model/workbook'
import { type PivotSource, pivotSource } from './source'

/** What the dialogs choose of a definition. */
export type PivotChoice = Pick<PivotDef, 'source' | 'rows' | 'cols' | 'values'>

/**
 * Caps the text columns tried as rows as well as the final list.
 */
const MOST_SUGGESTIONS = 8

/**
 * Starts below the header row, with `col` counted from the left edge of the range. A range with
 * only headers gives an empty array.
 */
function firstValues({ sheet, range }: PivotSource, calc: Evaluator, col: number, most: number): CellValue[] {
  const length = Math.min(most, range.bottom - range.top)
  return Array.from({ length }, (_, i) => calc.value(sheet, range.top + 1 + i, range.left + col))
}

const isNumber = (value: CellValue) => typeof value === 'number'

/**
 * Record 0 is the row right under the headers, so an index into firstValues fits here unchanged.
 */
const isDate = ({ sheet, range }: PivotSource, record: number, col: number) =>
  showsDate(formatOf(sheet, sheet.cell(range.top + 1 + record, range.left + col)) ?? 'General')

/** The summary function that a field starts with. A sum of dates means nothing. */
export function usualSummary(source: PivotSource, calc: Evaluator, col: number): string {
  // A column with no number among its first 50 records is counted, even if numbers follow further
  // down.
  const first = firstValues(source, calc, col, 50).findIndex(isNumber)
  return first < 0 || isDate(source, first, col) ? 'count' : 'sum'
}

export function recommendPivots(book: Workbook, calc: Evaluator, here: Sheet, text: string): PivotChoice[] {
  const source = pivotSource(book, here, text)
  if (!source) return []
  const texts: number[] = []
  const numbers: number[] = []
  for (const col of source.headers.keys()) {
    const values = firstValues(source, calc, col, 500)
    const lead =
      values.filter(isNumber).length - values.filter(value => value && typeof value === 'string').length
    // Blanks and errors don't affect the lead: 300 numbers and 200 texts give 100, a number
    // column. A positive lead also guarantees that findIndex finds a number. Date columns and ties
    // join neither list, nor do texts that are all the same.
    if (lead > 0 && !isDate(source, values.findIndex(isNumber), col)) numbers.push(col)
    else if (lead < 0 && new Set(values).size > 1) texts.push(col)
  }
  const choice = (row: number, col: number, fn: string, cols: number[] = []): PivotChoice => ({
    source: text,
    rows: [row],
    cols,
    values: [{ col, fn }],
  })
  // Each text column gives one sum per number column, then a count of itself: 2 texts and 2
  // numbers make 6 choices, and the cross table below a seventh.
  const all = texts
    .slice(0, MOST_SUGGESTIONS)
    .flatMap(row => [...numbers.map(col => choice(row, col, 'sum')), choice(row, row, 'count')])
  if (texts.length > 1 && numbers.length) all.push(choice(texts[0], numbers[0], 'sum', [texts[1]]))
  return all.slice(0, MOST_SUGGESTIONS)
}
