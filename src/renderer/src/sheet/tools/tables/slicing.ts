// Slicing: what a slicer or a timeline reads of a table's column, and what a pick writes into the sheet's filter.

import { dateFromSerial } from 'numfmt'
import { cellOrder } from '../../../../../common/textOrder'
import type { Evaluator } from '../../model/evaluator'
import type { ColumnValues } from '../../model/lists/filtering'
import { Forms } from '../../model/lists/otherForms'
import { dataRows, ownsFilter } from '../../model/lists/tables'
import type { CellRange, SheetObject, TableDef } from '../../model/records'
import { FORMULA_STEP, type Steps, sortSteps } from '../../model/slices'
import { shownFormat, shownText } from '../../model/text/cellText'
import { toText } from '../../model/values'
import type { Sheet, Workbook } from '../../model/workbook'
import { withCondition } from '../filter'

export const tableOf = (sheet: Sheet, { filter }: SheetObject): TableDef | null =>
  (filter && sheet.peek('tables')?.get(filter.table)) ?? null

export const columnTitle = (sheet: Sheet, calc: Evaluator, { range }: TableDef, col: number): string =>
  toText(calc.value(sheet, range.top, col))

/** The cells that a pick decides by: a filter never hides its first row. */
export const slicedCells = (table: TableDef, col: number): CellRange => ({
  top: table.range.top + 1,
  bottom: dataRows(table).bottom,
  left: col,
  right: col,
})

const NONE: readonly string[] = []

/** The ticks of a filter on another range say nothing of this table. */
export const chosenTexts = (sheet: Sheet, table: TableDef, col: number): readonly string[] =>
  (ownsFilter(sheet, table.range) && sheet.field('filter')?.criteria?.[col]) || NONE

/** No texts show every row. */
export function setCriteria(
  book: Workbook,
  sheet: Sheet,
  table: TableDef,
  col: number,
  texts: string[],
): void {
  const own = ownsFilter(sheet, table.range) ? sheet.field('filter') : undefined
  const base = own ?? { range: table.range, criteria: {} }
  // A filter put on by hand may hold the totals row, or lack rows and columns that the table has gained.
  const { bottom, right } = dataRows(table)
  const range = {
    ...base.range,
    bottom: table.totals ? bottom : Math.max(bottom, base.range.bottom),
    right: Math.max(right, base.range.right),
  }
  book.setSheet(sheet.id, { filter: withCondition({ ...base, range }, col, texts.length ? texts : null) })
}

/** The list after a slicer's button was clicked; `adds` with Ctrl. */
export function afterClick(chosen: readonly string[], text: string, adds: boolean): string[] {
  if (!adds) return chosen.length === 1 && chosen[0] === text ? [] : [text]
  return chosen.includes(text) ? chosen.filter(other => other !== text) : [...chosen, text]
}

export type ColumnReader<T> = (sheet: Sheet, calc: Evaluator, cells: CellRange) => Steps<T>

export const distinctTexts: ColumnReader<ColumnValues> = function* (sheet, calc, { top, bottom, left }) {
  const texts = new Set<string>()
  const forms = new Forms()
  for (let r = top; r <= bottom; r++) {
    texts.add(shownText(sheet, calc, r, left))
    forms.see(calc.value(sheet, r, left), shownFormat(sheet, calc, r, left))
    if (r % FORMULA_STEP === 0) yield
  }
  const others = forms.others()
  for (const text of others.keys()) texts.delete(text)
  return { texts: yield* sortSteps([...texts], cellOrder({ numeric: true })), others }
}

/** The shown texts of a column's dates by month, counted as year × 12 + month from 0. */
export type MonthTexts = Map<number, Set<string>>

export const textsByMonth: ColumnReader<MonthTexts> = function* (sheet, calc, { top, bottom, left }) {
  const months: MonthTexts = new Map()
  for (let r = top; r <= bottom; r++) {
    if (r % FORMULA_STEP === 0) yield
    const value = calc.value(sheet, r, left)
    if (typeof value !== 'number') continue
    const [year, month] = dateFromSerial(value)
    const number = year * 12 + month - 1
    if (!Number.isSafeInteger(number)) continue
    months.set(number, (months.get(number) ?? new Set<string>()).add(shownText(sheet, calc, r, left)))
  }
  return months
}

const MOST_MONTHS = 120

/** The months that get a button. */
export function monthStrip(months: MonthTexts): number[] {
  const numbers = [...months.keys()].sort((a, b) => a - b)
  const length = numbers.length ? Math.min(MOST_MONTHS, numbers.at(-1)! - numbers[0] + 1) : 0
  return Array.from({ length }, (_, i) => numbers[0] + i)
}

/** Of the months from one to the other, in either order. */
export function textsBetween(months: MonthTexts, one: number, other: number): string[] {
  const [from, to] = [Math.min(one, other), Math.max(one, other)]
  return [
    ...new Set([...months].flatMap(([month, texts]) => (month >= from && month <= to ? [...texts] : []))),
  ]
}
