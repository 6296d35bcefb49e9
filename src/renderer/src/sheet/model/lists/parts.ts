// Parts: whether what reads some records means these alone, as the sum of a quarter does, or all that the list will ever have.

import { overlaps } from '../address'
import type { CellRange } from '../records'
import { filledIn, storedIn } from '../regions'
import type { Sheet, Workbook } from '../workbook'
import { recordTest, rowsFrom } from './recordTest'
import { MOST_TOTALS, rangesOf } from './sums'

/** Rows at the top of a list that look like its records and may be none of them, as an opening balance and highest marks. */
const MOST_OPENINGS = 2

/**
 * Tells of a range over these records whether it leaves out others. Then it means a part of them, and stays as it is when new ones
 * come. More than an opening may not stand right above it. Below it, a record tells of a sum above the list, which stands in row `r`.
 * A total under the list may not know yet what others have added: of that one, another total tells which reads on. `first` is the
 * new row and `next` the one below the new ones, unless these were inserted: then they are meant to be in what ends right above.
 */
export function partTest(book: Workbook, sheet: Sheet, records: CellRange, first?: number, next?: number) {
  const { isRecord, isSum } = recordTest(book, sheet, records)
  return (range: CellRange, r?: number): boolean => {
    const isLeftOut = (row: number) =>
      isRecord(row) && !isSum(row) && filledIn(sheet, { ...range, top: row, bottom: row }).length > 0
    const top = range.top - 1 - MOST_OPENINGS
    if (top >= 0 && rowsFrom(top, range.top - 1).every(isLeftOut)) return true
    if (r === undefined) return false
    const below = rowsFrom(range.bottom + 1, records.bottom)
    if (r < range.top) return below.concat(next ?? []).some(isLeftOut)
    return below
      .concat(first ?? [])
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
