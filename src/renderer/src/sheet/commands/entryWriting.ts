// What a committed entry writes: its cell or all selected cells, and what follows from that.

import { dateFormatOf } from '../calc'
import { fontPixels } from '../cellLook'
import { FILTER_BUTTON_ROOM, fontOf } from '../grid'
import { cellCount, union } from '../model/address'
import { commitEntry, typedAt } from '../model/entry'
import { formattedText } from '../model/formats'
import { filledBefore, joinLists, leaveList, newRecordStyle } from '../model/newRecords'
import { shiftCells } from '../model/positions'
import type { CellPosition, CellRange } from '../model/records'
import { moveFormula } from '../model/references'
import { isFilled, writtenPart } from '../model/regions'
import { formatOf, shownText } from '../model/shown'
import type { Sheet } from '../model/workbook'
import type { SheetController } from './controller'
import { tellDateOrder } from './dateNotice'
import type { CellEdit } from './editing'
import { rememberFunctions } from './recentFunctions'
import { cellRange, span } from './selection'

/** Rows that are looked at for the width that a column of dates or amounts needs. */
const SAMPLE = 200
const WIDEST_FITTED = 320 // px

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

/** Letters are narrower than this, in font sizes. */
const WIDEST_LETTER = 0.65

/** A column that nobody has given a width grows for a number that would show as "###", or a date. */
export function widenFor({ book, calc }: SheetController, sheet: Sheet, r: number, c: number): void {
  const { w, auto } = sheet.cols.get(String(c)) ?? {}
  if ((w !== undefined && !auto) || sheet.mergeAt(r, c)) return
  const value = calc.value(sheet, r, c)
  if (typeof value !== 'number') return
  const cell = sheet.cell(r, c)
  const format = formatOf(cell)
  // General leaves decimals out, and writes what is larger in powers of ten.
  const isGeneral = !format || format === 'General'
  if (isGeneral && Math.abs(value) >= 1e11) return
  const text = formattedText(isGeneral ? Math.round(value) : value, format)
  const room = sheet.colWidth(c) - MARGIN
  if (text.length * fontPixels(cell?.s, 1) * WIDEST_LETTER <= room) return
  const need = measure(text, fontOf(cell?.s ?? {}, 1))
  if (need > room) book.growCol(sheet, c, Math.ceil(need) + MARGIN)
}
const MARGIN = 12

/** The same for a block written at once. The longest of each column's first texts decides. */
export function widenColumns(ctl: SheetController, sheet: Sheet, range: CellRange): void {
  const { top, left, bottom, right } = range
  const rows = span(top, Math.min(bottom, top + SAMPLE))
  for (const c of span(left, right)) {
    const lengths = rows.map(r =>
      typeof ctl.calc.value(sheet, r, c) === 'number' ? shownText(sheet, ctl.calc, r, c).length : 0,
    )
    widenFor(ctl, sheet, rows[lengths.indexOf(Math.max(...lengths))], c)
  }
}

/** Columns of the default width that hold a new table fit their titles and first rows, within reason. */
export function fitTable(ctl: SheetController, sheet: Sheet, range: CellRange): void {
  const { top, left, bottom, right } = range
  for (const c of span(left, right)) {
    if (sheet.cols.get(String(c))?.w !== undefined) continue
    const widths = span(top, Math.min(bottom, top + SAMPLE)).map(r => {
      const text = shownText(sheet, ctl.calc, r, c)
      return (
        text &&
        measure(text, fontOf(sheet.cell(r, c)?.s ?? {}, 1)) + 12 + (r === top ? FILTER_BUTTON_ROOM : 0)
      )
    })
    const need = Math.min(WIDEST_FITTED, Math.ceil(Math.max(...widths.map(Number))))
    if (need > sheet.colWidth(c)) ctl.book.setColWidth(sheet, [c], need)
  }
}

/** Fills a range without an entry of its own for each cell: what comes into empty cells under a list joins it. */
export function writingRecords(
  { book }: SheetController,
  sheet: Sheet,
  range: CellRange,
  write: () => void,
): void {
  const wasFilled = filledBefore(sheet, { r: range.top, c: range.left }, range.bottom - range.top + 1)
  book.transact(() => {
    write()
    joinLists(book, sheet, range, wasFilled)
  })
}

/** Writes a text as if it were typed, but unchecked and unrecorded. */
export function typeInto(ctl: SheetController, sheet: Sheet, r: number, c: number, text: string): void {
  const { book } = ctl
  ctl.apply('cells', () => {
    const write = () => book.setCell(sheet, r, c, typedAt(sheet, r, c, text))
    if (text) writingRecords(ctl, sheet, cellRange({ r, c }), write)
    else write()
    widenFor(ctl, sheet, r, c)
  })
}

/** Whether the cell has only the date format that its formula brought: another entry brings its own. */
function hasFormulasFormat({ calc }: SheetController, sheet: Sheet, r: number, c: number): boolean {
  const { f, s } = sheet.cell(r, c) ?? {}
  return !!f && !!s?.fmt && dateFormatOf(calc, sheet, r, c, f) === s.fmt
}

/** A formula over dates shows one, unless it has a format. */
function takeDateFormat({ book, calc }: SheetController, sheet: Sheet, r: number, c: number): void {
  const cell = sheet.cell(r, c)
  if (!cell?.f || formatOf(cell)) return
  const fmt = dateFormatOf(calc, sheet, r, c, cell.f)
  if (fmt) book.setCell(sheet, r, c, { ...cell, s: { ...cell.s, fmt } })
}

export function writeEntry(ctl: SheetController, sheet: Sheet, edit: CellEdit, text: string): void {
  const { book, protection } = ctl
  const { r, c } = edit.sel.active
  const { refusals } = protection
  ctl.keepInSight(sheet, r)
  ctl.apply('cells', () => {
    book.transact(() => {
      if (edit.lost && !(text && shiftCells(book, sheet, edit.lost, edit.lost === 'rows' ? r : c, 1))) return
      const style = text ? newRecordStyle(book, sheet, r, c, text) : undefined
      const old = sheet.cell(r, c)
      if (old && text !== old.f && hasFormulasFormat(ctl, sheet, r, c)) {
        const { fmt: _, ...s } = old.s!
        book.setCell(sheet, r, c, { ...old, s })
      }
      const isWritten = commitEntry(book, sheet, r, c, text, { emptied: edit.emptied, style })
      if (!isWritten || protection.refusals !== refusals) return
      takeDateFormat(ctl, sheet, r, c)
      if (text && !isFilled(old)) joinLists(book, sheet, cellRange(edit.sel.active))
      leaveList(book, sheet, r, c)
      if (text.startsWith('=')) rememberFunctions(text)
    })
    // By now the formula has its result.
    if (text) widenFor(ctl, sheet, r, c)
  })
  tellDateOrder(ctl, sheet, r, c, text)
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
    book.setCell(sheet, r, c, typedAt(sheet, r, c, entry))
  }
  book.needRoom(cellCount(range))
  book.transact(() => {
    for (let r = range.top; r <= range.bottom; r++) {
      if (!hidden.has(r)) for (let c = range.left; c <= range.right; c++) write(r, c)
    }
  })
}

export function writeEverywhere(ctl: SheetController, sheet: Sheet, edit: CellEdit, text: string): void {
  const { active } = edit.sel
  const range = union(writtenPart(sheet, edit.sel.range), cellRange(active))
  void ctl.applyLarge('cells', cellCount(range), () =>
    writingRecords(ctl, sheet, range, () => typeOver(ctl, sheet, range, active, text)),
  )
}

/** A single entry is recorded with its own cell, one for all cells as it stands in the first of them. */
export function recordEntry(ctl: SheetController, { sel }: CellEdit, text: string, all: boolean): void {
  const { active, range } = sel
  const first =
    all && text.startsWith('=') ? moveFormula(text, range.top - active.r, range.left - active.c) : text
  if (all) ctl.recordStep({ kind: 'enter', text: first, all }, range)
  else ctl.recordStep({ kind: 'enter', text }, cellRange(active))
}
