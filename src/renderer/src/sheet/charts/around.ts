// The cells that a new chart draws where a single one is chosen.

import type { Evaluator } from '../model/evaluator'
import { blockAt, listAt, wholeList } from '../model/lists/lists'
import { isTotal, MOST_TOTALS } from '../model/lists/sums'
import type { CellRange } from '../model/records'
import { filledIn } from '../model/regions'
import type { Sheet, Workbook } from '../model/workbook'
import { ADDING, readAs } from './sums'

/** The list with all its headings, and with what a last total adds to the first, as a tax. */
export function rangeAround(book: Workbook, sheet: Sheet, calc: Evaluator, r: number, c: number): CellRange {
  const list = listAt(book, sheet, calc, r, c)
  const whole = wholeList(list)
  if (list.table) return whole
  const block = blockAt(book, sheet, calc, r, c)
  let { bottom } = whole
  const isAmount = (row: number, col: number) => {
    const { f, v } = sheet.cell(row, col) ?? {}
    return f ? !isTotal(book, sheet, list.records, row, col, f) : typeof v === 'number'
  }
  const addsAmount = (row: number) =>
    filledIn(sheet, { ...whole, top: row, bottom: row }).some(([, col]) =>
      readAs(book, sheet, row, col, ADDING).some(
        read => read.top === read.bottom && read.top > whole.bottom && isAmount(read.top, col),
      ),
    )
  for (let row = whole.bottom + 1; row <= Math.min(block.bottom, whole.bottom + MOST_TOTALS); row++)
    if (addsAmount(row)) bottom = row
  return { ...whole, top: list.records.top - list.headings, bottom }
}
