// Notes beside a table: columns that stand right beside it and tell of its records, as other programs leave them when
// somebody writes next to one.

import { overlaps } from '../address'
import { type CellRange, MAX_COLS, type TableDef } from '../records'
import { rewriteRefs } from '../references'
import { filledIn, isFilled, type StoredCell } from '../regions'
import type { Sheet, Workbook } from '../workbook'
import { withoutSums } from './sumsBeside'
import { dataRows } from './tables'

/** The records of a table in all columns that tell of them. */
export function recordsWithNotes(book: Workbook, sheet: Sheet, table: TableDef): CellRange {
  const records = dataRows(table)
  const { left, right } = records
  const rows = { ...records, top: table.range.top }
  const after = withoutSums(book, sheet, { ...rows, right: endOf(sheet, rows, right, 1) }, right).right
  const before = endOf(sheet, rows, left, -1)
  const isNoted = (first: number, last: number) =>
    first <= last && areNotes(sheet, table, { ...records, left: first, right: last })
  return {
    ...records,
    left: isNoted(before, left - 1) ? before : left,
    right: isNoted(right + 1, after) ? after : right,
  }
}

/** The last column that is reached from an edge of the table without crossing an empty one, or another table. */
function endOf(sheet: Sheet, rows: CellRange, edge: number, step: 1 | -1): number {
  const tables = [...sheet.tables.values()].filter(
    ({ range }) => range.top !== rows.top || range.left !== rows.left,
  )
  let c = edge
  for (let next = c + step; next >= 0 && next < MAX_COLS; next += step) {
    const column = { ...rows, left: next, right: next }
    if (!filledIn(sheet, column).length || tables.some(({ range }) => overlaps(range, column))) break
    c = next
  }
  return c
}

/**
 * Whether columns right beside the records are about these: they have headings in the table's row, or are a single column.
 * What begins above the table or goes on below it is a list of its own.
 */
function areNotes(sheet: Sheet, { range, header }: TableDef, columns: CellRange): boolean {
  const { top, bottom, left, right } = columns
  const near = left > range.right ? left : right
  const isTitled = header && isFilled(sheet.cell(range.top, near))
  const goesOn = (from: number, to: number) =>
    filledIn(sheet, { ...columns, top: from, bottom: from }).some(([, c]) => {
      const beyond = to < 0 ? undefined : sheet.cell(to, c)
      return isFilled(beyond) && !beyond!.f
    })
  if ((!isTitled && left < right) || goesOn(range.top, range.top - 1) || goesOn(bottom, bottom + 1))
    return false
  return filledIn(sheet, { ...columns, top }).some(cell => !countsInRow(cell))
}

/** Whether a formula reads its own row alone, but for fixed cells: whatever record comes there, it is right. */
function countsInRow([r, , { f }]: StoredCell): boolean {
  if (!f) return false
  let isOwn = true
  rewriteRefs(f, reference => {
    const { top, bottom, $top, $bottom } = reference.range
    const isFixed = $top && $bottom
    const isHere = !reference.context?.length && top === r && bottom === r
    isOwn &&= !!isFixed || isHere
    return reference
  })
  return isOwn
}
