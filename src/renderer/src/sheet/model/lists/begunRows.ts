// Begun rows: empty rows that somebody has just inserted into a list, to fill them. They end it no more than records do, and so it
// is with columns.

import { key, union, unkey } from '../address'
import type { Evaluator } from '../evaluator'
import { type CellRange, MAX_COLS, MAX_ROWS } from '../records'
import { currentRegion, filledIn, type RegionOptions } from '../regions'
import type { Axis } from '../shift'
import { backward, type LoggedMove, movesOf } from '../together/moves'
import type { Sheet, Workbook } from '../workbook'
import { headingsIn, headingsOf } from './headings'
import { recordTest } from './recordTest'
import { isSumRow } from './sums'

/** So long after it came in, in milliseconds, an empty row is about to be filled. Later it stands there to part two lists. */
const BEGUN_FOR = 60 * 60_000

/** Whether the row of a cell, or its column, was inserted a short while ago. */
export function isJustInserted(sheet: Sheet, r: number, c: number, axis: Axis = 'rows'): boolean {
  let at = key(r, c)
  for (const move of movesOf(sheet.map.doc!, sheet.id).toReversed()) {
    // A column that came in later tells nothing of its rows: the one beside it does. So it is with rows.
    if (move.kind === 'shift' && move.axis !== axis && backward(move, at) === null) {
      const [row, col] = unkey(at)
      const beside = move.at + Math.max(0, move.count)
      at = axis === 'rows' ? key(row, beside) : key(beside, col)
    }
    const from = backward(move, at)
    // What undo brings back has its deletion's name.
    if (from === null)
      return (
        move.kind === 'shift' &&
        move.axis === axis &&
        !move.deletion &&
        Date.now() - (move.time ?? 0) < BEGUN_FOR
      )
    at = from
  }
  return false
}

/** What was moved a short while ago. */
export function latestMoves(moves: readonly LoggedMove[]): readonly LoggedMove[] {
  const first = moves.findIndex(({ time = 0 }) => Date.now() - time < BEGUN_FOR)
  return first < 0 ? [] : moves.slice(first)
}

const rowOf = (range: CellRange, r: number): CellRange => ({ ...range, top: r, bottom: r })

/**
 * The row `r`, or the next one up (-1) or down (1), that is no begun one between these columns, nor an empty one amidst those that
 * are `selected`.
 */
export function pastBegun(
  sheet: Sheet,
  r: number,
  step: -1 | 1,
  columns: Pick<CellRange, 'left' | 'right'>,
  selected?: CellRange,
): number {
  const isBegun = (row: number) =>
    !filledIn(sheet, { ...columns, top: row, bottom: row }).length &&
    ((!!selected && row > selected.top && row < selected.bottom) || isJustInserted(sheet, row, columns.left))
  let next = r
  while (next >= 0 && next < MAX_ROWS && isBegun(next)) next += step
  return next
}

const span = (first: number, last: number): number[] =>
  Array.from({ length: Math.max(0, last - first + 1) }, (_, i) => first + i)

/** Rows that tell what stands above and below. */
const SAMPLE = 20

/** Whether the cells below some empty rows are more of the list above them, or the records under its headings. */
export function goesOn(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  above: CellRange,
  below: CellRange,
): boolean {
  // In a single column any text looks like the heading of those below it.
  const own = below.left < below.right ? headingsIn(sheet, calc, below) : null
  if (own && !own.isUnsure) return false
  const rows = [
    ...span(Math.max(above.top, above.bottom - SAMPLE), above.bottom),
    ...span(below.top, Math.min(below.bottom, below.top + SAMPLE)),
  ]
  const { left, right } = union(above, below)
  if (headingsOf(sheet, calc, rows, span(left, right))?.last === above.bottom) return true
  return (
    recordTest(book, sheet, { ...above, top: rows[0] }).isRecord(below.top) &&
    !isSumRow(book, sheet, calc, above, above.bottom) &&
    !isSumRow(book, sheet, calc, union(above, below), below.top)
  )
}

/** The same cells with those beyond columns that were just inserted among them: these stood side by side. */
function withBegunColumns(sheet: Sheet, filled: CellRange, limits: RegionOptions): CellRange {
  let region = filled
  const filledOf = (c: number) => filledIn(sheet, { ...region, left: c, right: c })
  const isBegun = (c: number) => !filledOf(c).length && isJustInserted(sheet, region.top, c, 'cols')
  for (const step of [-1, 1]) {
    for (;;) {
      const edge = (step < 0 ? region.left : region.right) + step
      let next = edge
      while (next >= 0 && next < MAX_COLS && isBegun(next)) next += step
      const [cell] = next === edge ? [] : filledOf(next)
      if (!cell || sheet.tableAt(cell[0], next)) break
      region = union(region, currentRegion(sheet, cell[0], next, limits))
    }
  }
  return region
}

/** The filled cells around a cell, also beyond empty rows and columns that were just inserted or are `selected` among them. */
export function regionWithBegun(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  r: number,
  c: number,
  limits: Pick<RegionOptions, 'first' | 'last'> = {},
  selected?: CellRange,
): CellRange {
  const { first = 0, last = MAX_ROWS - 1 } = limits
  let region = withBegunColumns(sheet, currentRegion(sheet, r, c, limits), limits)
  for (const step of [-1, 1] as const) {
    for (;;) {
      const edge = step < 0 ? region.top : region.bottom
      const next = pastBegun(sheet, edge + step, step, region, selected)
      if (next === edge + step || next < first || next > last) break
      const [filled] = filledIn(sheet, rowOf(region, next))
      if (!filled || sheet.tableAt(next, filled[1])) break
      const other = currentRegion(sheet, next, filled[1], limits)
      if (!(step < 0 ? goesOn(book, sheet, calc, other, region) : goesOn(book, sheet, calc, region, other)))
        break
      region = union(region, other)
    }
  }
  return region
}
