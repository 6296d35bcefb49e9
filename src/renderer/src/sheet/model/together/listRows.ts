// Rows of a list: where two people began a record in the same one, the second gets a row of its own. What stands beside the list,
// behind an empty column, is not of its records, and stays where it is.

import { inRange, unkey } from '../address'
import { type CellKey, type CellRange, MAX_COLS, MAX_ROWS } from '../records'
import { blocksOf, currentRegion, storedIn } from '../regions'
import type { Sheet } from '../workbook'
import { type Columns, withBeside } from './lines'
import type { ShiftMove } from './moves'

/**
 * Tells the columns of the list around a cell, as long as nothing is written; null where there is none: then all that stands in a
 * row is one record.
 */
export function listFinder(sheet: Sheet): (k: CellKey) => Columns | null {
  const found: CellRange[] = []
  return k => {
    const [r, c] = unkey(k)
    let list = found.find(range => inRange(range, r, c))
    if (!list) found.push((list = currentRegion(sheet, r, c)))
    const { top, bottom, left, right } = list
    return top < bottom ? { left, right } : null
  }
}

/** Rows on each side of a record that mostly tell the columns of its list. */
export const NEAR = 50

/**
 * The same for records that a step has emptied, as if its cells still stood there. To be asked from above to below. Where only the
 * rows near a record are looked at, a column that is empty in all of them seems to end its list.
 */
export function formerLists(
  sheet: Sheet,
  emptied: readonly CellKey[],
  near = MAX_ROWS,
): (k: CellKey) => Columns | null {
  const blocks = blocksOf(emptied.map(unkey))
  let found: CellRange[] = []
  let spills: CellRange[] = []
  let [from, to] = [0, -1]
  return k => {
    const [r, c] = unkey(k)
    if (r < from || r > to) {
      ;[from, to, found] = [r, r + near, []]
      spills = blocks.filter(({ top, bottom }) => top <= to + near && bottom >= from - near)
    }
    let list = found.find(range => inRange(range, r, c))
    if (!list) {
      const rows = { first: Math.max(0, from - near), last: Math.min(MAX_ROWS - 1, to + near) }
      found.push((list = currentRegion(sheet, r, c, { spills, ...rows })))
    }
    const { top, bottom, left, right } = list
    return top < bottom ? { left, right } : null
  }
}

/** Whether a column is one of the list; where there is none, all are. */
export const isListed = (list: Columns | null, c: number): boolean =>
  !list || (c >= list.left && c <= list.right)

/**
 * New rows of a list. Beside that they come in below everything else, or right under the list where something stands there that
 * may go on to the side.
 */
export function newRows(sheet: Sheet, at: number, count: number, list: Columns | null): ShiftMove {
  const rows: ShiftMove = { kind: 'shift', axis: 'rows', at, count }
  if (!list) return rows
  const { bottom } = currentRegion(sheet, at, list.left)
  let [isBeside, isUnder] = [false, false]
  let end = bottom
  for (const [r, c] of storedIn(sheet, { top: at, bottom: MAX_ROWS - 1, left: 0, right: MAX_COLS - 1 })) {
    if (!isListed(list, c)) isBeside = true
    else if (r > bottom) isUnder = true
    end = Math.max(end, r)
  }
  return isBeside ? withBeside(rows, { ...rows, at: (isUnder ? bottom : end) + 1 }, list) : rows
}
