// The formulas whose value is an error.

import { type Calc, isError } from '../calc'
import type { Sheet } from '../model/workbook'
import type { SheetCell } from './readers'

/** From `start` to the last sheet, then from the first; on each row by row. */
export function errorCells(calc: Calc, start: Sheet): SheetCell[] {
  const sheets = calc.book.sheets()
  const first = Math.max(0, sheets.indexOf(start))
  return [...sheets.slice(first), ...sheets.slice(0, first)].flatMap(sheet =>
    calc.formulas(sheet).flatMap(({ r, c }) => (isError(calc.value(sheet, r, c)) ? { sheet, r, c } : [])),
  )
}
