// Titles of groups: the rows of a list that name the records below them, as the chapters of a bill do.

import type { Evaluator } from '../evaluator'
import type { CellRange } from '../records'
import { filledIn } from '../regions'
import type { Sheet, Workbook } from '../workbook'
import { recordTest } from './recordTest'
import { groupSums } from './sums'

/** Rows of a group above its sum. */
const MOST_SUMMED = 500

/**
 * Whether a row is the title of the group of records that begins in the row `first`. Where the title has a number, it looks
 * like a record that lacks something yet: then the sum of the group tells, which leaves it out.
 */
export function isGroupTitle(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  records: CellRange,
  r: number,
  first = r + 1,
): boolean {
  if (r < 0) return false
  const { isLoneTitle, isSum } = recordTest(book, sheet, records)
  if (isLoneTitle(r)) return true
  const cells = filledIn(sheet, { ...records, top: r, bottom: r })
  const name = cells.at(-1)?.[2]
  if (cells.length !== 2 || name?.f || typeof name?.v !== 'string' || isSum(first)) return false
  const group = { ...records, top: r, bottom: first + MOST_SUMMED }
  return [...groupSums(book, sheet, calc, group).values()].includes(first)
}
