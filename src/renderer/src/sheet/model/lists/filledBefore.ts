// What stood in cells before they were written over: only what comes into empty ones is new to a list.

import type { CellPosition, CellRange } from '../records'
import { isFilled } from '../regions'
import type { Sheet } from '../workbook'

/** Whether something stood in the row, between the range's columns, before it was written over. */
export type WasFilled = (r: number, range: CellRange) => boolean

/**
 * Asked before `count` rows from a cell on are written over. A row takes one number, with a bit for each column from the
 * first written one, and the last for all that follow.
 */
export function filledBefore(sheet: Sheet, { r: top, c: left }: CellPosition, count: number): WasFilled {
  const { row, col } = sheet.usedEnd()
  const bitOf = (c: number) => Math.min(31, Math.max(0, c - left))
  const rows = new Uint32Array(Math.max(0, Math.min(count, row - top + 1)))
  for (let i = 0; i < rows.length; i++) {
    for (let c = left; c <= col; c++) if (isFilled(sheet.cell(top + i, c))) rows[i] |= 1 << bitOf(c)
  }
  return (r, range) => {
    if (range.right < left || !rows[r - top]) return false
    const [first, last] = [bitOf(range.left), bitOf(range.right)]
    return ((rows[r - top] >>> first) & (2 ** (last - first + 1) - 1)) !== 0
  }
}
