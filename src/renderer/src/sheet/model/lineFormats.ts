// Formats of whole rows and columns: they hold for what is typed there later, and take no cells.

import type * as Y from 'yjs'
import { key, unkey } from './address'
import { sameValue } from './plain'
import { actionAllowed, keepLocks } from './protection'
import { type CellRange, type CellRecord, type CellStyle, MAX_COLS, MAX_ROWS } from './records'
import { isFilled } from './regions'
import type { Sheet, Workbook } from './workbook'

/** Writes fields of a row's or column's record; nothing removes one. */
export function setEntry(map: Y.Map<any>, index: number, fields: Readonly<Record<string, unknown>>): void {
  const k = String(index)
  const set = Object.entries({ ...map.get(k), ...fields }).filter(([, value]) => value !== undefined)
  if (set.length) map.set(k, Object.fromEntries(set))
  else if (map.has(k)) map.delete(k)
}

/** Gives the new format of a cell, also of one that stands for a whole row or column. */
export type RestyleCell = (style: CellStyle | undefined, r: number, c: number) => CellStyle | undefined

/** Rows and columns with formats of their own that one step makes. */
const MOST_LINES = 10_000

const isEmpty = (style: CellStyle | undefined) => !style || !Object.keys(style).length

/** The last row and column with more than formats that their rows or columns have too, as when whole ones were coloured. */
export function endOfOwnCells(sheet: Sheet): { row: number; col: number } {
  const used = sheet.usedEnd()
  const isOwn = (cell: CellRecord, r: number, c: number) =>
    isFilled(cell) || !sameValue(cell, { s: sheet.lineStyle(r, c) })
  // In most sheets, of which some have a million cells.
  const hasNone = (['rows', 'cols'] as const).every(axis => ![...sheet[axis].values()].some(({ s }) => s))
  if (hasNone && !sheet.field('style')) return used
  const end = { row: -1, col: -1 }
  sheet.cells.forEach((cell, k) => {
    const [r, c] = unkey(k)
    if ((r <= end.row && c <= end.col) || !isOwn(cell, r, c)) return
    end.row = Math.max(end.row, r)
    end.col = Math.max(end.col, c)
  })
  return end
}

/** The part of a format change that concerns rows and columns: a range that ends before the sheet does has none. */
export function formatLines(book: Workbook, sheet: Sheet, range: CellRange, restyled: RestyleCell): void {
  if (!actionAllowed(sheet, 'formatCells')) return
  const change: RestyleCell = (s, r, c) =>
    sheet.field('protect') ? keepLocks(s, restyled(s, r, c)) : restyled(s, r, c)
  const { top, left, bottom, right } = range
  const [toBottom, toEnd] = [bottom === MAX_ROWS - 1, right === MAX_COLS - 1]
  const base = sheet.field('style')
  // Lines within the range stand for their cells: those at its edges may have borders of their own.
  const [row, col] = [Math.min(top + 1, bottom), Math.min(left + 1, right)]
  const restyle = (axis: 'rows' | 'cols', i: number, s: CellStyle | undefined) => {
    const next = axis === 'rows' ? change(s, i, col) : change(s, row, i)
    // An empty format keeps that of the sheet away.
    setEntry(sheet[axis], i, { s: isEmpty(next) ? base && {} : next })
  }
  const formatted = (axis: 'rows' | 'cols') =>
    [...sheet[axis].entries()].flatMap(([i, { s }]): [number, CellStyle][] => (s ? [[Number(i), s]] : []))
  const cross = (r: number, c: number, s: CellStyle) => {
    if (!sheet.cells.has(key(r, c))) book.setCell(sheet, r, c, { s: change(s, r, c) })
  }
  if (toBottom && toEnd) {
    const next = change(base, row, col)
    for (const axis of ['rows', 'cols'] as const) for (const [i, s] of formatted(axis)) restyle(axis, i, s)
    book.setSheet(sheet.id, { style: isEmpty(next) ? null : next })
  } else if (toBottom) {
    for (const [r, s] of formatted('rows')) for (let c = left; c <= right; c++) cross(r, c, s)
    for (let c = left; c <= right; c++) restyle('cols', c, sheet.cols.get(String(c))?.s ?? base)
  } else if (toEnd) {
    const last = Math.min(bottom, top + MOST_LINES)
    const columns = formatted('cols')
    for (let r = top; r <= last; r++) {
      const s = sheet.rows.get(String(r))?.s
      if (!s) for (const [c, style] of columns) cross(r, c, style)
      restyle('rows', r, s ?? base)
    }
  }
}
