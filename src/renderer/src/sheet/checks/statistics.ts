// How much a sheet, or a workbook, holds.

import { cellName, unkey } from '../model/address'
import type { CellRecord } from '../model/records'
import type { Sheet, Workbook } from '../model/workbook'
import { stackOf } from '../objects'

/**
 * Both the fields of SheetStats and the sums of bookStats come from this list, so a name added
 * here must also be returned by sheetStats.
 */
const COUNTS = ['cells', 'formulas', 'tables', 'pivots', 'charts', 'objects', 'comments', 'notes'] as const

export interface SheetStats extends Record<(typeof COUNTS)[number], number> {
  /** The cell at the last row and the last column that hold data. */
  end: string
}

export interface BookStats extends SheetStats {
  sheets: number
}

export const holdsData = ({ v, f, pic }: CellRecord): boolean => v !== undefined || !!f || !!pic

export function sheetStats(sheet: Sheet): SheetStats {
  const counts = { cells: 0, formulas: 0, notes: 0 }
  let [row, col] = [-1, -1]
  sheet.cells.forEach((cell, k) => {
    if (cell.note) counts.notes++
    if (cell.f) counts.formulas++
    // Notes are counted before this, since a cell may have a note and no data; such a cell does
    // not move the end.
    if (!holdsData(cell)) return
    const [r, c] = unkey(k)
    counts.cells++
    // Row and column grow apart from each other: data in C1 and A2 gives C2, which may itself be
    // empty.
    row = Math.max(row, r)
    col = Math.max(col, c)
  })
  const objects = stackOf(sheet)
  const charts = objects.filter(([, { kind }]) => kind === 'chart' || kind === 'map').length
  return {
    ...counts,
    end: counts.cells ? cellName(row, col) : '—',
    tables: sheet.peek('tables')?.size ?? 0,
    pivots: sheet.peek('pivots')?.size ?? 0,
    comments: sheet.peek('comments')?.size ?? 0,
    charts,
    objects: objects.length - charts,
  }
}

export function bookStats(book: Workbook): BookStats {
  const all = book.sheets().map(sheetStats)
  const sums = COUNTS.map(name => [name, all.reduce((sum, stats) => sum + stats[name], 0)])
  // Corners of several sheets cannot be added up, so end is left blank here.
  return { ...Object.fromEntries(sums), end: '', sheets: all.length }
}
