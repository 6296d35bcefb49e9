// Parts: whether what reads some records means these alone, as the sum of a quarter does, or all that the list will ever have.

import { overlaps } from '../address'
import type { CellRange } from '../records'
import { filledIn, storedIn } from '../regions'
import type { Sheet, Workbook } from '../workbook'
import { recordTest, rowsFrom } from './recordTest'
import { MOST_TOTALS, rangesOf } from './sums'

/** Rows at the top of a list that look like its records and may be none of them, as an opening balance and highest marks. */
const MOST_OPENINGS = 2

/** The new rows under some records, which may have been inserted, and the row that follows them. */
export interface NewRows {
  first: number
  last: number
  next?: number
  isInserted?: boolean
}

/**
 * Tells of a range over these records whether it leaves out others. Then it means a part of them, and stays as it is when new ones
 * come. `firstOver` tells where the records begin that a row belongs to. `r` is the row of a sum on their sheet. One right under the new
 * ones is that of the group that ends there, wherever it begins; for any other, no more records than an opening may stand right above the
 * range, and none below it. Only a total under the list may not know yet what others have added: of that one, another total tells which
 * reads on. A row that was inserted right under what a total reads is meant to be in it.
 */
export function partTest(
  book: Workbook,
  sheet: Sheet,
  records: CellRange,
  firstOver: (r: number) => number,
  written: NewRows,
) {
  const { first, last, next, isInserted } = written
  const tests = new Map<number, ReturnType<typeof recordTest>>()
  /** Whatever is like the records from the row `r` on. Above these there may be a letterhead. */
  const testFrom = (r: number) => {
    const top = Math.min(records.bottom, Math.max(records.top, r))
    const test = tests.get(top) ?? recordTest(book, sheet, { ...records, top })
    tests.set(top, test)
    return test
  }
  return (range: CellRange, r?: number): boolean => {
    const { isRecord, beginsAlike, isSum } = testFrom(range.top)
    const isOther = (row: number) => isRecord(row) && !isSum(row)
    const isFilled = (row: number) => filledIn(sheet, { ...range, top: row, bottom: row }).length > 0
    const isLeftOut = (row: number) => isOther(row) && isFilled(row)
    const top = range.top - 1 - MOST_OPENINGS
    const isAmongRecords = () => {
      // Right above what a sum reads, a number and a name without an amount may be the title of its group.
      const isTitled = r !== undefined && !isFilled(range.top - 1)
      return !isTitled && rowsFrom(top, range.top - 1).every(isOther) && top >= firstOver(range.top)
    }
    if (r !== last + 1 && top >= 0 && isAmongRecords()) return true
    const below = rowsFrom(range.bottom + 1, records.bottom)
    // What lacks its first cell has joined nothing yet but the totals under it.
    const isKnown = (row: number) => isLeftOut(row) && beginsAlike(row)
    if (r === undefined) return below.some(isKnown)
    if (r < range.top) return below.concat(next ?? []).some(isKnown)
    return below
      .concat(isInserted ? [] : first)
      .some(row => isSummed(book, sheet, { ...range, top: row, bottom: row }, r))
  }
}

/** Whether a total under the list reads some cells of its column, and not the sum in row `own` with them. */
const isSummed = (book: Workbook, sheet: Sheet, cells: CellRange, own: number): boolean =>
  storedIn(sheet, { ...cells, top: cells.bottom + 1, bottom: own + MOST_TOTALS }).some(
    ([r, c, { f }]) =>
      !!f &&
      r !== own &&
      rangesOf(book, sheet, r, c, f).some(
        ({ top, bottom, left, right }) =>
          top < bottom && bottom < Math.min(r, own) && overlaps({ top, bottom, left, right }, cells),
      ),
  )
