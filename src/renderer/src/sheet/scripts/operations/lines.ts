// What a script does to rows, columns and merged areas. Each needs what its command needs, on the sheet that it changes.

import { followInserted } from '../../model/continuing'
import { shiftCells } from '../../model/positions'
import type { CellRange } from '../../model/records'
import { storedIn } from '../../model/regions'
import { type Axis, NO_ROOM } from '../../model/shift'
import { shownText } from '../../model/text/cellText'
import type { Run } from '../run'
import { axisOf, numberOf, type Operations, placeOf, refuse } from './arguments'

/**
 * Carries out a script's calls on rows, columns and merged areas. Each call first resolves its
 * place to a sheet and a range, and where it can work on either axis, the axis picks the
 * permission from this table. Calls that change something ask for that permission before they
 * touch the workbook, and most also announce their cost to the run. Inserting and deleting share
 * one path, told apart by the sign of the count.
 */
const NEEDS = {
  rows: { format: 'formatRows', insert: 'insertRows', delete: 'deleteRows' },
  cols: { format: 'formatColumns', insert: 'insertColumns', delete: 'deleteColumns' },
} as const

/** How far past its first row or column a call reaches. */
const MOST_LINES = 50_000
const MOST_FITTED = { rows: 2000, cols: 200 }
const WIDEST_FIT = 600
const PADDING = 12
const LARGEST_SIZE = 10_000

/**
 * Both ends are inclusive, which the callers rely on when they count lines.
 */
const boundsOf = ({ top, left, bottom, right }: CellRange, axis: Axis): [number, number] =>
  axis === 'rows' ? [top, bottom] : [left, right]

/**
 * The limit is a distance and not a count: [2, 5] gives 2, 3, 4, 5, and a longer range stops at
 * first + most, with the lines after that left out.
 */
const indexes = ([first, last]: [number, number], most = MOST_LINES): number[] =>
  Array.from({ length: Math.min(last - first, most) + 1 }, (_, i) => first + i)

function shift(run: Run, at: unknown, axis: Axis, how: 'insert' | 'delete'): void {
  const { sheet, range } = placeOf(run, at)
  const [first, last] = boundsOf(range, axis)
  // A negative count means deletion: rows 3 to 5 give 3 for an insert and -3 for a delete.
  const count = (last - first + 1) * (how === 'insert' ? 1 : -1)
  run.need(NEEDS[axis][how], sheet)
  // Charged by the stored cells of the whole sheet, not of the range, because a shift also moves
  // cells that lie beyond it.
  run.spend(sheet.cells._map.size)
  if (!shiftCells(run.book, sheet, axis, first, count)) refuse(NO_ROOM)
  // Comes after the shift, as it works on the rows that now exist at the old position.
  if (axis === 'rows' && count > 0) followInserted(run.book, sheet, { at: first, count })
}

export const LINE_OPERATIONS: Operations = {
  isHidden(run, at, what) {
    const { sheet, range } = placeOf(run, at)
    const axis = axisOf(what)
    // The first line answers for the whole range. The map has text keys, so the index is turned
    // into a string.
    return !!sheet[axis].get(String(boundsOf(range, axis)[0]))?.hidden
  },

  setHidden(run, at, what, hidden) {
    const { sheet, range } = placeOf(run, at)
    const axis = axisOf(what)
    run.need(NEEDS[axis].format, sheet)
    const [first, last] = boundsOf(range, axis)
    const afterUsed = sheet.usedEnd()[axis === 'rows' ? 'row' : 'col'] + 1
    // Lines beyond the first unused one are left alone, but the first line asked for is always
    // included. With content down to index 9, rows 2 to 5000 become 2 to 10, and a call that
    // starts at 20 touches just 20.
    const lines = indexes([first, Math.max(first, Math.min(last, afterUsed))])
    run.spend(lines.length)
    run.book.setHidden(sheet, axis, lines, hidden === true)
  },

  setSize(run, at, what, given) {
    const { sheet, range } = placeOf(run, at)
    const axis = axisOf(what)
    const size = numberOf(given, 0, LARGEST_SIZE)
    run.need(NEEDS[axis].format, sheet)
    const lines = indexes(boundsOf(range, axis))
    run.spend(lines.length)
    run.book[axis === 'rows' ? 'setRowHeight' : 'setColWidth'](sheet, lines, size)
  },

  autofitColumns(run, at) {
    const { sheet, range } = placeOf(run, at)
    run.need('formatColumns', sheet)
    const widths = new Map<number, number>()
    const right = Math.min(range.right, range.left + MOST_FITTED.cols)
    for (const [r, c, { s }] of storedIn(sheet, { ...range, right })) {
      run.checkTime()
      const width = run.context.measure(shownText(sheet, run.calc, r, c), s) + PADDING
      // Keeps the widest text of each column. A column without stored cells gets no entry here, so
      // its width stays as it was.
      widths.set(c, Math.max(width, widths.get(c) ?? 0))
    }
    run.spend(widths.size)
    // A text of 80.2 with the padding is 92.2 and becomes 93; anything above 600 is cut to 600.
    for (const [c, width] of widths) run.book.setColWidth(sheet, [c], Math.min(WIDEST_FIT, Math.ceil(width)))
  },

  autofitRows(run, at) {
    const { sheet, range } = placeOf(run, at)
    run.need('formatRows', sheet)
    const lines = indexes(boundsOf(range, 'rows'), MOST_FITTED.rows)
    run.spend(lines.length)
    // No height is measured here: null is handed over in place of a fixed size.
    run.book.setRowHeight(sheet, lines, null)
  },

  insertLines: (run, at, axis) => shift(run, at, axisOf(axis), 'insert'),
  deleteLines: (run, at, axis) => shift(run, at, axisOf(axis), 'delete'),

  merge(run, at) {
    const { sheet, range } = placeOf(run, at)
    run.need('formatCells', sheet)
    // The extra one makes an area without stored cells count too.
    run.spend(storedIn(sheet, range).length + 1)
    run.book.merge(sheet, range)
  },

  unmerge(run, at) {
    const { sheet, range } = placeOf(run, at)
    run.need('formatCells', sheet)
    run.book.unmerge(sheet, range)
  },
}
