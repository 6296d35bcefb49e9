// What a committed entry writes: its cell or all selected cells, and what follows from that.

import { fontOf } from '../grid'
import { cellCount } from '../model/address'
import { commitEntry, entryToCell } from '../model/entry'
import { display } from '../model/formats'
import { growTables, newRecordStyle } from '../model/newRecords'
import { shiftCells } from '../model/positions'
import type { CellPosition, CellRange } from '../model/records'
import { moveFormula } from '../model/references'
import { shownText } from '../model/shown'
import type { Sheet } from '../model/workbook'
import type { SheetController } from './controller'
import type { CellEdit } from './editing'
import { rememberFunctions } from './recentFunctions'
import { cellRange, span } from './selection'

/** How far past the active cell Ctrl+Enter writes. */
const MOST_ROWS = 10_000
const MOST_COLS = 500

/** Rows that are looked at for the width that a column of dates or amounts needs. */
const SAMPLE = 200

let ruler: OffscreenCanvasRenderingContext2D | undefined

/** The width in px of the text's widest line. */
export function measure(text: string, font: string): number {
  ruler ??= new OffscreenCanvas(1, 1).getContext('2d')!
  if (ruler.font !== font) ruler.font = font
  return text.split('\n').reduce((most, line) => Math.max(most, ruler!.measureText(line).width), 0)
}

/** A formula with the ")" that it lacks. Brackets in texts and in sheet names do not count. */
export function closeBrackets(text: string): string {
  if (!text.startsWith('=')) return text
  const bare = text.replace(/"[^"]*"|'[^']*'/g, '')
  if (bare.includes('"')) return text
  return text + ')'.repeat(Math.max(0, bare.split('(').length - bare.split(')').length))
}

/** A column of the default width grows for a typed date or formatted number, which would show as "###". */
export function widenFor({ book }: SheetController, sheet: Sheet, r: number, c: number): void {
  const cell = sheet.cell(r, c)
  if (typeof cell?.v !== 'number' || !cell.s?.fmt || sheet.cols.get(String(c))?.w !== undefined) return
  if (sheet.mergeAt(r, c)) return
  const need = measure(display(cell.v, cell.s).text, fontOf(cell.s, 1)) + 12
  if (need > sheet.colWidth(c)) book.setColWidth(sheet, [c], Math.ceil(need))
}

/** The same for a block written at once. The longest of each column's first texts decides. */
export function widenColumns(ctl: SheetController, sheet: Sheet, range: CellRange): void {
  const { top, left, bottom, right } = range
  const rows = span(top, Math.min(bottom, top + SAMPLE))
  for (const c of span(left, right)) {
    const lengths = rows.map(r => (sheet.cell(r, c)?.s?.fmt ? shownText(sheet, ctl.calc, r, c).length : 0))
    widenFor(ctl, sheet, rows[lengths.indexOf(Math.max(...lengths))], c)
  }
}

/** Writes a text as if it were typed, but unchecked and unrecorded. */
export function typeInto(ctl: SheetController, sheet: Sheet, r: number, c: number, text: string): void {
  const { book } = ctl
  ctl.apply('cells', () =>
    book.transact(() => {
      book.setCell(sheet, r, c, entryToCell(text, sheet.typedCell(r, c)))
      widenFor(ctl, sheet, r, c)
    }),
  )
}

export function writeEntry(ctl: SheetController, sheet: Sheet, edit: CellEdit, text: string): void {
  const { book, protection } = ctl
  const { r, c } = edit.sel.active
  const { refusals } = protection
  ctl.apply('cells', () =>
    book.transact(() => {
      if (edit.lost && !(text && shiftCells(book, sheet, edit.lost, edit.lost === 'rows' ? r : c, 1))) return
      const style = text ? newRecordStyle(book, sheet, r, c, text) : undefined
      const isWritten = commitEntry(book, sheet, r, c, text, { emptied: edit.emptied, style })
      if (!isWritten || protection.refusals !== refusals) return
      if (text) growTables(book, sheet, r, c)
      if (text.startsWith('=')) rememberFunctions(text)
      widenFor(ctl, sheet, r, c)
    }),
  )
}

/**
 * Writes what was typed in the cell `from` into a range, unchecked and unrecorded. Formulas move with their cell. Rows
 * that a filter hides, and cells that a merged area covers, are left alone.
 */
export function typeOver(
  ctl: SheetController,
  sheet: Sheet,
  range: CellRange,
  from: CellPosition,
  text: string,
): void {
  const { book } = ctl
  const hidden = ctl.filteredOf(sheet)
  const write = (r: number, c: number) => {
    const area = sheet.mergeAt(r, c)
    if (area && (area.top !== r || area.left !== c)) return
    const entry = text.startsWith('=') ? moveFormula(text, r - from.r, c - from.c) : text
    book.setCell(sheet, r, c, entryToCell(entry, sheet.typedCell(r, c)))
  }
  book.needRoom(cellCount(range))
  book.transact(() => {
    for (let r = range.top; r <= range.bottom; r++) {
      if (!hidden.has(r)) for (let c = range.left; c <= range.right; c++) write(r, c)
    }
  })
}

export function writeEverywhere(ctl: SheetController, sheet: Sheet, edit: CellEdit, text: string): void {
  const { active, range } = edit.sel
  const bottom = Math.min(range.bottom, active.r + MOST_ROWS)
  const right = Math.min(range.right, active.c + MOST_COLS)
  const reached = { ...range, bottom, right }
  void ctl.applyLarge('cells', cellCount(reached), () => typeOver(ctl, sheet, reached, active, text))
}

/** A single entry is recorded with its own cell, one for all cells as it stands in the first of them. */
export function recordEntry(ctl: SheetController, { sel }: CellEdit, text: string, all: boolean): void {
  const { active, range } = sel
  const first =
    all && text.startsWith('=') ? moveFormula(text, range.top - active.r, range.left - active.c) : text
  if (all) ctl.recordStep({ kind: 'enter', text: first, all }, range)
  else ctl.recordStep({ kind: 'enter', text }, cellRange(active))
}
