// Pages: what of a sheet prints, and where one printed page ends and the next begins.
// Paper, Page Break Preview and the Page Layout view all go by this one division; paper leaves out empty pages at its end.

import { unkey } from './address'
import { cellIndex } from './cellIndex'
import { cellLooks } from './cellLook'
import type { Evaluator } from './evaluator'
import { type Axis, type Layout, layoutOf } from './layout'
import { filteredRows } from './lists/filteredRows'
import { styleOf } from './lists/tables'
import { printableSize } from './paper'
import {
  type CellRange,
  type CellRecord,
  MAX_COLS,
  MAX_ROWS,
  type SheetObject,
  type SheetPageSetup,
} from './records'
import { usedEndWithSpills } from './spilled'
import type { Sheet } from './workbook'

/** The first and the last of some rows, or columns. */
export type Span = readonly [number, number]

export interface PageSplit {
  area: CellRange
  /** The first row, or column, of each page. */
  rows: number[]
  cols: number[]
  /** Breaks set by hand that count. */
  manualRows: number[]
  manualCols: number[]
  /** The print titles, unless they leave no room. */
  titleRows?: Span
  titleCols?: Span
  scale: number
  layout: Layout
}

/** The width of the row numbers and the height of the column letters, where they print. */
export const HEADINGS = { w: 40, h: 22 }

/** Pixels by which a page may be too full: a sheet scaled to fit one page must not spill a row over a rounding. */
const SLACK = 0.01
/** Titles that take more of a page than this are not repeated. */
const TITLES_SHARE = 0.9
const FIT_ROUNDS = 24

/** From back to front. Slicers and timelines are controls of the screen. */
export function printedObjects(sheet: Sheet): SheetObject[] {
  return [...(sheet.peek('objects')?.values() ?? [])]
    .filter(({ hidden, kind }) => !hidden && kind !== 'slicer' && kind !== 'timeline')
    .sort((a, b) => (a.z ?? 0) - (b.z ?? 0))
}

/** What an object covers as it is turned, in pixels from the sheet's first corner. */
export function objectReach({ anchor, w, h, rot = 0 }: SheetObject, layout: Layout) {
  const [cos, sin] = [Math.cos, Math.sin].map(of => Math.abs(of((rot * Math.PI) / 180)))
  const [across, down] = [(w * cos + h * sin) / 2, (w * sin + h * cos) / 2]
  const x = layout.colX(anchor.c) + anchor.dx + w / 2
  const y = layout.rowY(anchor.r) + anchor.dy + h / 2
  return { start: x - across, end: x + across, top: y - down, bottom: y + down }
}

/** What of a look is seen in an empty cell. */
const SEEN_LOOKS = ['fill', 'pat', 'grad', 'bt', 'bb', 'bl', 'br', 'bd', 'bu'] as const

/** Whether a stored cell has anything on paper: one that was emptied may keep its number format and its font. */
function seenCells(
  sheet: Sheet,
  calc: Evaluator,
): (cell: CellRecord | undefined, r: number, c: number) => boolean {
  const lookAt = cellLooks(sheet, calc)
  return (cell, r, c) => {
    if (!cell) return false
    if (cell.pic || (cell.f ? calc.value(sheet, r, c) !== '' : cell.v !== undefined)) return true
    const look = lookAt(r, c)
    return SEEN_LOOKS.some(name => look[name])
  }
}

function farEnd(sheet: Sheet, calc: Evaluator, layout: Layout): { row: number; col: number } {
  const isSeen = seenCells(sheet, calc)
  const seen = { row: -1, col: -1 }
  cellIndex(sheet.cells).forEach((cell, r, c) => {
    if ((r <= seen.row && c <= seen.col) || !isSeen(cell, r, c)) return
    seen.row = Math.max(seen.row, r)
    seen.col = Math.max(seen.col, c)
  })
  let { row, col } = usedEndWithSpills(sheet, calc, seen)
  for (const { top, left, bottom, right } of sheet.mergeList()) {
    if (!isSeen(sheet.cell(top, left), top, left)) continue
    if (bottom < MAX_ROWS - 1) row = Math.max(row, bottom)
    if (right < MAX_COLS - 1) col = Math.max(col, right)
  }
  // Its lines and bands are seen in empty rows too.
  for (const table of sheet.peek('tables')?.values() ?? []) {
    if (styleOf(table) === undefined) continue
    row = Math.max(row, table.range.bottom)
    col = Math.max(col, table.range.right)
  }
  for (const k of sheet.peek('sparks')?.keys() ?? []) {
    const [r, c] = unkey(k)
    row = Math.max(row, r)
    col = Math.max(col, c)
  }
  for (const object of printedObjects(sheet)) {
    const { end, bottom } = objectReach(object, layout)
    row = Math.max(row, layout.rowAt(bottom - SLACK))
    col = Math.max(col, layout.colAt(end - SLACK))
  }
  return { row, col }
}

const shownLayout = (sheet: Sheet, calc: Evaluator) => layoutOf(sheet, filteredRows(sheet, calc))

/** The print area, else everything that is seen from A1 on; null when nothing would print. */
export function printArea(sheet: Sheet, calc: Evaluator): CellRange | null {
  const area = sheet.field('page')?.area
  if (area && area.bottom < MAX_ROWS - 1 && area.right < MAX_COLS - 1) return area
  const { row, col } = farEnd(sheet, calc, shownLayout(sheet, calc))
  if (!area) return row < 0 || col < 0 ? null : { top: 0, left: 0, bottom: row, right: col }
  // Whole columns or rows.
  return {
    ...area,
    bottom: area.bottom < MAX_ROWS - 1 ? area.bottom : Math.max(area.top, row),
    right: area.right < MAX_COLS - 1 ? area.right : Math.max(area.left, col),
  }
}

export const fitOf = ({ fitW, fitWidth, fitH }: SheetPageSetup) => ({
  fitW: fitW ?? (fitWidth ? 1 : 0),
  fitH: fitH ?? 0,
})

/** The rows, or the columns, that are to be divided. */
interface Run {
  axis: Axis
  span: Span
  /** Pixels of paper. */
  room: number
  heading: number
  titles?: Span
  manual: number[]
  /** At most so many pages; 0 for no limit. */
  fit: number
}

export const lengthOf = (axis: Axis, [first, last]: Span): number => axis.start(last + 1) - axis.start(first)

/** A page repeats the titles that lie before its own first row or column. */
export function titlesBefore(titles: Span | undefined, first: number): Span | undefined {
  return titles && titles[0] < first ? [titles[0], Math.min(titles[1], first - 1)] : undefined
}

function titlesAt({ axis, titles, heading, room }: Run, scale: number): Span | undefined {
  return titles && (lengthOf(axis, titles) + heading) * scale <= room * TITLES_SHARE ? titles : undefined
}

/** Those that have something before them on their page, and something after them. */
function breaksIn(axis: Axis, [first, last]: Span, breaks: readonly number[] = [], titles?: Span): number[] {
  const body = titles && titles[0] <= first && titles[1] >= first && titles[1] < last ? titles[1] + 1 : first
  const kept: number[] = []
  for (const at of breaks.toSorted((a, b) => a - b)) {
    const start = axis.start(at)
    if (start > axis.start(kept.at(-1) ?? body) && start < axis.start(last + 1)) kept.push(at)
  }
  return kept
}

/** The first index of each page; it gives up once there are more than `most`. */
function cut(run: Run, scale: number, most = Number.POSITIVE_INFINITY): number[] {
  const { axis, span, manual } = run
  const titles = titlesAt(run, scale)
  const end = axis.start(span[1] + 1)
  const starts = [span[0]]
  for (let first = span[0], next = 0; starts.length <= most; starts.push(first)) {
    const repeated = titlesBefore(titles, first)
    const room = (run.room + SLACK) / scale - run.heading - (repeated ? lengthOf(axis, repeated) : 0)
    const from = axis.start(first)
    // One that is larger than the room has a page to itself.
    const full = from + room >= end ? span[1] + 1 : Math.max(axis.at(from + room), axis.at(from) + 1)
    first = Math.min(full, manual[next] ?? full)
    if (axis.start(first) >= end) break
    while (next < manual.length && axis.start(manual[next]) <= axis.start(first))
      first = Math.max(first, manual[next++])
  }
  return starts
}

/** The largest scale, up to 100 %, at which no run has more pages than its limit and its manual breaks allow. */
function fittingScale(runs: readonly Run[]): number {
  const most = ({ fit, manual }: Run) => Math.max(fit, manual.length + 1)
  const fits = (scale: number) => runs.every(run => cut(run, scale, most(run)).length <= most(run))
  const filling = (run: Run) =>
    (run.room * most(run)) / Math.max(1, lengthOf(run.axis, run.span) + run.heading)
  let high = Math.min(1, ...runs.map(filling))
  if (fits(high)) return high
  let low = 0
  for (let round = 0; round < FIT_ROUNDS; round++) {
    const middle = (low + high) / 2
    if (fits(middle)) low = middle
    else high = middle
  }
  return low || high
}

export function pagesOf(sheet: Sheet, calc: Evaluator): PageSplit | null {
  const area = printArea(sheet, calc)
  if (!area) return null
  const page = sheet.field('page') ?? {}
  const layout = shownLayout(sheet, calc)
  const room = printableSize(page)
  const { fitW, fitH } = fitOf(page)
  const runOf = (
    axis: Axis,
    span: Span,
    way: 'w' | 'h',
    fit: number,
    breaks?: number[],
    titles?: Span,
  ): Run => ({
    axis,
    span,
    fit,
    titles,
    room: room[way],
    heading: page.headings ? HEADINGS[way] : 0,
    manual: breaksIn(axis, span, breaks, titles),
  })
  const down = runOf(layout.rows, [area.top, area.bottom], 'h', fitH, page.rowBreaks, page.titleRows)
  const across = runOf(layout.cols, [area.left, area.right], 'w', fitW, page.colBreaks, page.titleCols)
  const limited = [down, across].filter(({ fit }) => fit > 0)
  const scale = limited.length ? fittingScale(limited) : Math.min(400, Math.max(10, page.scale || 100)) / 100
  return {
    area,
    rows: cut(down, scale),
    cols: cut(across, scale),
    manualRows: down.manual,
    manualCols: across.manual,
    titleRows: titlesAt(down, scale),
    titleCols: titlesAt(across, scale),
    scale,
    layout,
  }
}

export const pageCount = ({ rows, cols }: PageSplit): number => rows.length * cols.length

/** The cells of a page, without its titles. Pages count from 0: down the sheet, then across. */
export function pageRange({ area, rows, cols }: PageSplit, index: number): CellRange {
  const [down, across] = [index % rows.length, Math.floor(index / rows.length)]
  return {
    top: rows[down],
    left: cols[across],
    bottom: (rows[down + 1] ?? area.bottom + 1) - 1,
    right: (cols[across + 1] ?? area.right + 1) - 1,
  }
}

/** The page that a cell lies on; -1 outside the area. */
export function pageOfCell({ area, rows, cols }: PageSplit, r: number, c: number): number {
  if (r < area.top || r > area.bottom || c < area.left || c > area.right) return -1
  return cols.findLastIndex(first => first <= c) * rows.length + rows.findLastIndex(first => first <= r)
}
