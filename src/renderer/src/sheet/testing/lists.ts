// Lists as tests sort and read them: at once, and not in slices.

import type { Evaluator } from '../model/evaluator'
import { columnValueSteps } from '../model/lists/filtering'
import { placeRows, planSort, type SortKey } from '../model/lists/sorting'
import type { CellRange } from '../model/records'
import { finish } from '../model/slices'
import type { Sheet, Workbook } from '../model/workbook'

/** False when the sheet's protection refuses a cell: then nothing is sorted. */
export const sortRange = (
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  range: CellRange,
  keys: readonly SortKey[],
  header: boolean,
): boolean => placeRows(book, finish(planSort(sheet, calc, range, keys, header)))

export const columnValues = (sheet: Sheet, calc: Evaluator, range: CellRange, col: number): string[] =>
  finish(columnValueSteps(sheet, calc, range, col)).texts

/** All rows that are in use, from column A to that one. */
export const usedRows = (sheet: Sheet, right: number): CellRange => ({
  top: 0,
  left: 0,
  bottom: sheet.usedEnd().row,
  right,
})
