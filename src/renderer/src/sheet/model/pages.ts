// Pages: what of a sheet prints, and where one printed page ends and the next begins.

import { printableSize } from './paper'
import type { CellRange } from './records'
import type { Sheet } from './workbook'

export interface SheetPages {
  area: CellRange
  /** The first row, or column, of each page. */
  rows: number[]
  cols: number[]
  /** Breaks set by hand that count. */
  manualRows: number[]
  manualCols: number[]
  scale: number
}

/** Pixels by which a page may be too full: a sheet scaled to fit one page must not spill a row over a rounding. */
const SLACK = 0.01

/** Rows looked at below the top of the area: a page division past them helps nobody. */
const ROW_LIMIT = 20_000

/** The print area, else everything in use from A1; null when nothing would print. */
export function printArea(sheet: Sheet): CellRange | null {
  const area = sheet.field('page')?.area
  if (area) return area
  let { row, col } = sheet.usedEnd()
  sheet.peek('objects')?.forEach(({ anchor }) => {
    row = Math.max(row, anchor.r)
    col = Math.max(col, anchor.c)
  })
  return row < 0 || col < 0 ? null : { top: 0, left: 0, bottom: row, right: col }
}

export function pagesOf(sheet: Sheet): SheetPages | null {
  const area = printArea(sheet)
  if (!area) return null
  const page = sheet.field('page') ?? {}
  const room = printableSize(page)
  const bottom = Math.min(area.bottom, area.top + ROW_LIMIT)
  const heights = sizes(area.top, bottom, r => sheet.rowHeight(r))
  const widths = sizes(area.left, area.right, c => sheet.colWidth(c))
  const fitW = page.fitW ?? (page.fitWidth ? 1 : 0)
  const fitH = page.fitH ?? 0
  let scale = (page.scale ?? 100) / 100
  if (fitW || fitH) {
    scale = 1
    if (fitW) scale = Math.min(scale, (room.w * fitW) / Math.max(1, sum(widths)))
    if (fitH) scale = Math.min(scale, (room.h * fitH) / Math.max(1, sum(heights)))
  }
  const inside = (breaks: number[] | undefined, first: number, last: number) =>
    (breaks ?? []).filter(i => i > first && i <= last)
  const manualRows = inside(page.rowBreaks, area.top, area.bottom)
  const manualCols = inside(page.colBreaks, area.left, area.right)
  return {
    area,
    rows: cut(area.top, heights, room.h, scale, manualRows),
    cols: cut(area.left, widths, room.w, scale, manualCols),
    manualRows,
    manualCols,
    scale,
  }
}

function sizes(first: number, last: number, sizeOf: (i: number) => number): number[] {
  return Array.from({ length: Math.max(0, last - first + 1) }, (_, i) => sizeOf(first + i))
}

const sum = (list: readonly number[]) => list.reduce((total, size) => total + size, 0)

function cut(first: number, list: readonly number[], room: number, scale: number, manual: readonly number[]) {
  const breaks = new Set(manual)
  const starts = [first]
  let used = 0
  list.forEach((size, i) => {
    const s = size * scale
    if (first + i > starts.at(-1)! && (breaks.has(first + i) || (used > 0 && used + s > room + SLACK))) {
      starts.push(first + i)
      used = 0
    }
    used += s
  })
  return starts
}
