// Find: cells that hold a text, and the text replaced as if the cell were typed again.

import { unkey } from './address'
import { cellToEntry, entryToCell } from './entry'
import { display } from './formats'
import type { Evaluator } from './records'
import type { Sheet, Workbook } from './workbook'

export interface FindOptions {
  matchCase: boolean
  /** The whole text must be equal. */
  whole: boolean
  /** Searches the text of formulas in place of what they show. */
  inFormulas: boolean
  allSheets: boolean
  /** The sheet searched without `allSheets`. */
  sheet: Sheet
}

export interface FindHit {
  sheetId: string
  r: number
  c: number
}

/** Sheet by sheet in workbook order, each by row and then by column. */
export function findAll(book: Workbook, calc: Evaluator, text: string, opts: FindOptions): FindHit[] {
  if (!text) return []
  const plain = (s: string) => (opts.matchCase ? s : s.toLowerCase())
  const wanted = plain(text)
  return (opts.allSheets ? book.sheets() : [opts.sheet]).flatMap(sheet => {
    const hits: FindHit[] = []
    sheet.cells.forEach((cell, k) => {
      const [r, c] = unkey(k)
      const own = plain(opts.inFormulas && cell.f ? cell.f : display(calc.value(sheet, r, c), cell.s).text)
      if (opts.whole ? own === wanted : own.includes(wanted)) hits.push({ sheetId: sheet.id, r, c })
    })
    return hits.sort((a, b) => a.r - b.r || a.c - b.c)
  })
}

/** True when the cell changed. */
export function replaceIn(
  book: Workbook,
  sheet: Sheet,
  r: number,
  c: number,
  find: string,
  replace: string,
  matchCase: boolean,
): boolean {
  const cell = sheet.cell(r, c)
  if (!cell || !find) return false
  const entry = cellToEntry(cell)
  const literal = new RegExp(find.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&'), matchCase ? 'gu' : 'giu')
  const next = entry.replace(literal, () => replace)
  if (next === entry) return false
  const before = sheet.cell(r, c)
  book.setCell(sheet, r, c, entryToCell(next, cell))
  return sheet.cell(r, c) !== before
}
