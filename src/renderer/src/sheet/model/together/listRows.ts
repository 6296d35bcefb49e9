// Rows of a list: where two people began a record in the same one, the second gets a row of its own. What stands beside the list,
// behind an empty column, is not of its records, and stays where it is. A row that has only the formulas of its columns is free.

import { inRange, unkey } from '../address'
import { rangesOf } from '../lists/sums'
import {
  type CellKey,
  type CellPosition,
  type CellRange,
  type CellRecord,
  MAX_COLS,
  MAX_ROWS,
} from '../records'
import { moveFormula, readsRowsElsewhere } from '../references'
import { blocksOf, currentRegion, filledIn, type RegionOptions, type StoredCell, storedIn } from '../regions'
import type { Sheet, Workbook } from '../workbook'
import { type Columns, withBeside } from './lines'
import type { ShiftMove } from './moves'

/** Rows on each side of a record that mostly tell the columns of its list. */
export const NEAR = 50

const rowOf = (r: number): CellRange => ({ top: r, bottom: r, left: 0, right: MAX_COLS - 1 })

/** The block around a cell. A narrow record may touch nothing of those above and below it, and is of their list yet. */
function blockAround(sheet: Sheet, r: number, c: number, options: RegionOptions): CellRange {
  const block = currentRegion(sheet, r, c, options)
  const { first = 0, last = MAX_ROWS - 1, spills = [] } = options
  for (const row of [block.top - 1, block.bottom + 1]) {
    if (row < first || row > last) continue
    const filled = filledIn(sheet, rowOf(row)).map(([, col]) => col)
    const also = spills.filter(({ top, bottom }) => row >= top && row <= bottom).map(({ left }) => left)
    for (const col of [...filled, ...also]) {
      if (isListed(block, col) && row >= block.top && row <= block.bottom) continue
      const list = currentRegion(sheet, row, col, options)
      if (!isListed(list, c)) continue
      block.top = Math.min(block.top, list.top)
      block.bottom = Math.max(block.bottom, list.bottom)
      block.left = Math.min(block.left, list.left)
      block.right = Math.max(block.right, list.right)
    }
  }
  return block
}

/**
 * Tells the list around a cell, as long as nothing is written; null where there is none: then all that stands in a row is one
 * record. `also` are cells that count as filled: those that a step has emptied, or is to write. To be asked from above to below.
 * Where only the rows near a record are looked at, a column that is empty in all of them seems to end its list.
 */
export function listFinder(
  sheet: Sheet,
  also: readonly CellKey[] = [],
  near = MAX_ROWS,
): (k: CellKey) => Readonly<CellRange> | null {
  const blocks = blocksOf(also.map(unkey))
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
      found.push((list = blockAround(sheet, r, c, { spills, ...rows })))
    }
    return list.top < list.bottom ? list : null
  }
}

/**
 * Whether a cell has the formula of its column, as the row above or below has, and works it out from its record, or as all rows
 * do: it stands there without one, too. What goes on from the row above alone, or comes from a row of another sheet, names the
 * record, as a date does.
 */
export function isOfColumn(
  book: Workbook,
  sheet: Sheet,
  [r, c, { f }]: StoredCell,
  cellAt: (r: number, c: number) => CellRecord | null | undefined = (row, col) => sheet.cell(row, col),
): boolean {
  if (!f || ![-1, 1].some(by => cellAt(r + by, c)?.f === moveFormula(f, by, 0))) return false
  const isSame = moveFormula(f, 1, 0) === f
  const isWorkedOut =
    isSame || rangesOf(book, sheet, r, c, f).some(({ top, bottom }) => top <= r && bottom >= r)
  return isWorkedOut && !readsRowsElsewhere(f, sheet.name)
}

/** What a row has of its record. */
export const recordIn = (book: Workbook, sheet: Sheet, r: number, list: Columns | null): StoredCell[] =>
  filledIn(sheet, rowOf(r)).filter(cell => isListed(list, cell[1]) && !isOfColumn(book, sheet, cell))

/** Whether a row has something of a record. Reading formulas takes long: a typed word mostly tells enough. */
export function isRowTaken(book: Workbook, sheet: Sheet, r: number, list: Columns | null = null): boolean {
  const filled = filledIn(sheet, { ...rowOf(r), ...list, top: r, bottom: r })
  return filled.some(([, , { f }]) => !f) || filled.some(cell => !isOfColumn(book, sheet, cell))
}

/** Tells whether the row of a free cell has something of the list by now in which that stands; without one, the cell itself. */
export function claimTest(book: Workbook, sheet: Sheet, k: CellKey): (at: CellPosition) => boolean {
  const list = listFinder(sheet, [], NEAR)(k)
  return ({ r, c }) => {
    const { left, right } = list ?? { left: c, right: c }
    return isRowTaken(book, sheet, r, { left, right })
  }
}

/** Whether a column is one of the list; where there is none, all are. */
export const isListed = (list: Columns | null, c: number): boolean =>
  !list || (c >= list.left && c <= list.right)

/**
 * The column behind an empty one where somebody may write remarks on the records of a list: it has nothing but single words in their
 * rows. Two columns side by side, or one that goes on above or below the list, are something else. Null where it is.
 */
export function remarkColumn(sheet: Sheet, list: CellRange, side: -1 | 1): number | null {
  const { top, left, bottom, right } = list
  const c = side > 0 ? right + 2 : left - 2
  if (left === right || c < 0 || c >= MAX_COLS) return null
  const isUsed = (first: number, last: number, col: number) =>
    filledIn(sheet, { top: Math.max(0, first), left: col, bottom: last, right: col }).length > 0
  const goesOn = (top > 0 && isUsed(top - 1, top - 1, c)) || isUsed(bottom + 1, bottom + 1, c)
  const isWide = c + side >= 0 && c + side < MAX_COLS && isUsed(top, bottom, c + side)
  return goesOn || isWide ? null : c
}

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
