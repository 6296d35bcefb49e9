// Column widths: whatever a step writes or changes the look of, the columns that nobody has given a width are wide enough
// for it. Words may be cut when they are written, but not by larger letters alone. Columns that came with a file and had the usual width there grow only for numbers that would show as "###".

import { dateFromSerial } from 'numfmt'
import type * as Y from 'yjs'
import { fontPixels, ICON_ROOM, measure, numberRoom, type ShownCell, textPad } from '../cellLook'
import { FILTER_BUTTON_ROOM, fontOf } from '../grid'
import { key, unkey } from '../model/address'
import { layoutOf } from '../model/layout'
import type { CellKey, CellPosition, CellRange, CellRecord, CellValue } from '../model/records'
import { isFilled } from '../model/regions'
import { followsContents, moveResultWidths, setResultWidths } from '../model/resultWidths'
import { ownFormat, shownText } from '../model/text/cellText'
import { round15 } from '../model/text/entry'
import { formattedText } from '../model/text/formats'
import { moveLog, movesOf, onMove } from '../model/together/moves'
import type { Sheet, Workbook } from '../model/workbook'
import type { SheetController } from './controller'
import type { OpenListener } from './entries'
import { type EarlierCells, followHeights } from './rowHeights'
import { span } from './selection'

/** Letters are narrower than this, in font sizes. */
const WIDEST_LETTER = 0.65
const MARGIN = 12
/** What the grid leaves free beside a text. */
const LEAST_MARGIN = 6

const mayGrow = (sheet: Sheet, c: number): boolean => followsContents(sheet.cols.get(String(c)))

/** Telephone numbers and codes: cut, they would look like others. */
const DIGITS = /^\+?[\d٠-٩۰-۹]{2,40}$/

/** The text that the cell must show whole: a number would show as "###". Empty where any width will do. */
function wholeText({ calc }: SheetController, sheet: Sheet, { r, c }: CellPosition): string {
  const value = calc.value(sheet, r, c)
  if (typeof value === 'string') return DIGITS.test(value) ? value : ''
  if (typeof value !== 'number') return ''
  const format = ownFormat(sheet, calc, r, c)
  if (format && format !== 'General') return formattedText(value, format)
  // General writes what is larger in powers of ten, and leaves decimals out: of an amount, the cents must be seen.
  if (Math.abs(value) >= 1e11) return ''
  const cents = Math.round(value * 100) / 100
  return formattedText(round15(value) === cents ? cents : Math.round(value))
}

/** Words that had room in their column, and that a step has only given another look, have room in it still. */
function keepWords(
  { book, calc }: SheetController,
  sheet: Sheet,
  { r, c }: CellPosition,
  before: CellRecord,
) {
  const { s: style = {}, v, f } = sheet.cell(r, c) ?? {}
  const text = calc.value(sheet, r, c)
  if (typeof text !== 'string' || before.v !== v || before.f !== f) return
  if (style.wrap || style.shrink || style.rot || sheet.mergeAt(r, c) || sheet.field('fromFile')) return
  const [had, need] = [before.s, style].map(look => measure(text, fontOf(look ?? {}, 1)) + LEAST_MARGIN)
  const width = sheet.storedWidth(c)
  if (had <= width && need > width) book.growCol(sheet, c, Math.ceil(need - LEAST_MARGIN) + MARGIN)
}

/** The width that its column lacks for the cell; 0 where it has room in what is there. */
function widthFor(
  ctl: SheetController,
  sheet: Sheet,
  cell: ShownCell,
  there = sheet.storedWidth(cell.c),
): number {
  const { r, c, hasIcon, look = sheet.cell(r, c)?.s ?? {} } = cell
  const { wrap, shrink, rot, ...style } = look
  if (shrink || rot || sheet.mergeAt(r, c)) return 0
  const isAsInFile = !!sheet.field('fromFile') && sheet.cols.get(String(c))?.w === undefined
  if (isAsInFile && typeof ctl.calc.value(sheet, r, c) !== 'number') return 0
  const text = wholeText(ctl, sheet, cell)
  const beside = 2 * textPad(style) + (hasIcon ? ICON_ROOM : 0)
  const room = numberRoom(there - beside, 1)
  if (text.length * fontPixels(style, 1) * WIDEST_LETTER <= room) return 0
  const need = measure(text, fontOf(style, 1))
  return need > room ? Math.ceil(need) + beside + MARGIN - LEAST_MARGIN : 0
}

function widenFor(ctl: SheetController, sheet: Sheet, cell: CellPosition): void {
  const width = widthFor(ctl, sheet, cell)
  if (width) ctl.book.growCol(sheet, cell.c, width)
}

/** Cells of a column that are looked at one by one; of all others those that are the widest by their size. */
const SAMPLE = 200
/** Further formulas, from all over the column: their results tell nothing of their size before they are asked. */
const SPREAD = 50

/** The cell with the largest of all sizes that it was shown. */
class Largest {
  cell: CellPosition | undefined
  #size = Number.NEGATIVE_INFINITY

  see(size: number, r: number, c: number): void {
    if (size <= this.#size) return
    this.#size = size
    this.cell = { r, c }
  }
}

/** Whether a number, taken as a date, has a day and a month of two digits: no later day is wider. */
function isWideDay(number: number): boolean {
  const [, month, day] = dateFromSerial(number)
  return month > 9 && day > 9
}

/** The largest and the smallest number, the longest text and row of digits, and a day that is as wide as days are. */
class Column {
  readonly first: CellPosition[] = []
  readonly most = new Largest()
  readonly least = new Largest()
  readonly longest = new Largest()
  readonly words = new Largest()
  private day: CellPosition | undefined
  private formulas: CellPosition[] = []
  private every = 1
  private count = 0

  private seeFormula(r: number, c: number): void {
    if (this.count++ % this.every) return
    this.formulas.push({ r, c })
    if (this.formulas.length < 2 * SPREAD) return
    this.formulas = this.formulas.filter((_, i) => i % 2 === 0)
    this.every *= 2
  }

  see({ v, f }: { v?: CellValue; f?: string }, r: number, c: number): void {
    if (this.first.length < SAMPLE) this.first.push({ r, c })
    else if (f) this.seeFormula(r, c)
    else if (typeof v === 'string') this[DIGITS.test(v) ? 'longest' : 'words'].see(v.length, r, c)
    else if (typeof v === 'number') {
      this.most.see(v, r, c)
      this.least.see(-v, r, c)
      if (!this.day && isWideDay(v)) this.day = { r, c }
    }
  }

  widest(): CellPosition[] {
    const { first, formulas, most, least, longest, words, day } = this
    const others = [most.cell, least.cell, longest.cell, words.cell, day]
    return [...first, ...formulas, ...others.flatMap(cell => cell ?? [])]
  }
}

function widestOf({ calc }: SheetController, sheet: Sheet, keys: Iterable<CellKey>): CellPosition[] {
  const columns = new Map<number, Column | null>()
  for (const k of keys) {
    const [r, c] = unkey(k)
    if (!columns.has(c)) columns.set(c, mayGrow(sheet, c) ? new Column() : null)
    const column = columns.get(c)
    const cell = column && sheet.cells.get(k)
    if (cell && isFilled(cell)) column.see(cell, r, c)
    else if (cell && calc.isSpilled(sheet, r, c)) column.see({ v: calc.value(sheet, r, c) }, r, c)
  }
  return [...columns.values()].flatMap(column => column?.widest() ?? [])
}

/** Rows that a formula fills and that are looked at. */
const MOST_SPILLED = 1000

/** The widest of the other cells that a formula fills. */
function widestSpilled({ calc }: SheetController, sheet: Sheet, { r, c }: CellPosition): CellPosition[] {
  const spill = sheet.cell(r, c)?.f && calc.isSpilled(sheet, r, c) ? calc.spillAt(sheet, r, c) : null
  if (!spill) return []
  const { top, left, bottom, right } = spill.range
  return span(left, right).flatMap(col => {
    if (!mayGrow(sheet, col)) return []
    const column = new Column()
    for (const row of span(top, Math.min(bottom, top + MOST_SPILLED)))
      column.see({ v: calc.value(sheet, row, col) }, row, col)
    return column.widest()
  })
}

/** A wide screen, in px. */
const SCREEN = 2500

/** The formulas on screen. */
function formulasInView({ sheet, grid, filtered, state: { zoom } }: SheetController): CellPosition[] {
  if (!grid) return []
  const { rows, cols } = layoutOf(sheet, filtered)
  const { freezeRows = 0, freezeCols = 0 } = sheet.info()
  const { x, y } = grid.scrollPos()
  const top = rows.at(rows.start(freezeRows) + y / zoom)
  const left = cols.start(freezeCols) + x / zoom
  const last = Math.min(cols.at(left + SCREEN / zoom), sheet.usedEnd().col)
  const columns = [...span(0, freezeCols - 1), ...span(cols.at(left), last)]
  return [...span(0, freezeRows - 1), ...span(top, top + grid.pageRows() + 1)].flatMap(r =>
    columns.flatMap(c => (sheet.cell(r, c)?.f ? { r, c } : [])),
  )
}

/**
 * Columns have room for results that had none where they were shown: they may be others by what happened on another sheet.
 * True where one became wider.
 */
export function fitResults(ctl: SheetController, sheet: Sheet, cells: readonly ShownCell[]): boolean {
  const widths = new Map<number, number>()
  for (const cell of cells) {
    const { r, c, hasIcon } = cell
    // Typed numbers had room until they got an icon.
    if (!mayGrow(sheet, c) || !(hasIcon || sheet.cell(r, c)?.f || ctl.calc.isSpilled(sheet, r, c))) continue
    const isAsInFile = !!sheet.field('fromFile') && !hasFormat(ctl, sheet, cell)
    const width = isAsInFile ? 0 : widthFor(ctl, sheet, cell, sheet.colWidth(c))
    if (width > (widths.get(c) ?? 0)) widths.set(c, width)
  }
  if (!widths.size) return false
  setResultWidths(sheet, widths)
  ctl.refresh()
  return true
}

/** A number without one is written shorter where it has no room. */
function hasFormat({ calc }: SheetController, sheet: Sheet, { r, c }: CellPosition): boolean {
  const format = ownFormat(sheet, calc, r, c)
  return !!format && format !== 'General'
}

/** The same for files, which show whole sheets and have all results. */
export function fitSheets(ctl: SheetController): void {
  const { book, calc } = ctl
  for (const sheet of book.sheets()) {
    const columns = new Map<number, Column>()
    const see = (v: CellValue, r: number, c: number) => {
      const column = columns.get(c) ?? new Column()
      column.see({ v }, r, c)
      columns.set(c, column)
    }
    for (const { r, c } of calc.formulas(sheet)) see(calc.value(sheet, r, c), r, c)
    for (const { rows, range } of calc.spillsOf(sheet))
      for (const [i, row] of rows.entries())
        for (const [j, value] of row.entries()) see(value, range.top + i, range.left + j)
    fitResults(
      ctl,
      sheet,
      [...columns.values()].flatMap(column => column.widest()),
    )
  }
}

/** As a cell moves to another column, so does what this window gave that. */
export const keepResultWidths: OpenListener = ({ book }) =>
  onMove(book.ydoc, (id, move) => {
    const sheet = book.sheet(id)
    if (sheet) moveResultWidths(sheet, move)
  })

/** Notes the cells that are written until it is asked; then their columns grow, and their rows with them. */
export function followWidths(ctl: SheetController): { grow(): void; stop(): void } {
  const { book } = ctl
  const written = new Map<Sheet, Set<CellKey>>()
  const earlier = new Map<Sheet, EarlierCells>()
  const resized = new Map<Sheet, Set<number>>()
  const { sheet: shown } = ctl
  const results = new Map(formulasInView(ctl).map(({ r, c }) => [key(r, c), ctl.calc.value(shown, r, c)]))
  const isNew = ({ r, c }: CellPosition) =>
    ctl.sheet !== shown || results.get(key(r, c)) !== ctl.calc.value(shown, r, c)
  const note = (transaction: Y.Transaction) => {
    const isMove = transaction.changed.has(moveLog(book.ydoc) as Y.AbstractType<any>)
    noteCells(book, transaction, isMove, written, earlier)
    if (!isMove) noteColumns(book, transaction, resized)
  }
  book.ydoc.on('afterTransaction', note)
  const stop = () => book.ydoc.off('afterTransaction', note)
  return {
    stop,
    grow() {
      stop()
      if (!written.size && !resized.size) return
      const widenWith = (sheet: Sheet, cell: CellPosition) => {
        for (const each of [cell, ...widestSpilled(ctl, sheet, cell)]) widenFor(ctl, sheet, each)
      }
      const widen = () => {
        for (const [sheet, keys] of written) {
          for (const cell of widestOf(ctl, sheet, keys)) {
            widenWith(sheet, cell)
            const before = earlier.get(sheet)?.get(key(cell.r, cell.c))?.oldValue
            if (before) keepWords(ctl, sheet, cell, before)
          }
        }
        const formulas = formulasInView(ctl).filter(({ c }) => mayGrow(ctl.sheet, c))
        const columns = new Set(formulas.filter(isNew).map(({ c }) => c))
        for (const cell of formulas) if (columns.has(cell.c)) widenWith(ctl.sheet, cell)
      }
      book.undo.completing(() => {
        book.transact(widen)
        followHeights(ctl, { written, earlier, resized, results: formulasInView(ctl).filter(isNew) })
      })
    },
  }
}

/** A step that moves more cells than this, as a new row does, writes few of its own. A sort brings each row other texts. */
const MOST_MOVED = 1000

function noteCells(
  book: Workbook,
  { changed, changedParentTypes }: Y.Transaction,
  isMove: boolean,
  written: Map<Sheet, Set<CellKey>>,
  earlier: Map<Sheet, EarlierCells>,
): void {
  for (const sheet of book.sheets()) {
    const keys = changed.get(sheet.cells as Y.AbstractType<any>) as Set<CellKey> | undefined
    const isSort = isMove && movesOf(book.ydoc, sheet.id).at(-1)?.kind === 'order'
    if (!keys || (isMove && !isSort && keys.size > MOST_MOVED)) continue
    const events = changedParentTypes.get(sheet.cells as Y.AbstractType<any>)
    if (events && !earlier.has(sheet)) earlier.set(sheet, events[0].changes.keys as EarlierCells)
    const known = written.get(sheet)
    if (known) for (const k of keys) known.add(k)
    else written.set(sheet, new Set(keys))
  }
}

function noteColumns(book: Workbook, { changed }: Y.Transaction, resized: Map<Sheet, Set<number>>): void {
  for (const sheet of book.sheets()) {
    const columns = changed.get(sheet.cols as Y.AbstractType<any>) as Set<string> | undefined
    if (columns) resized.set(sheet, new Set([...(resized.get(sheet) ?? []), ...[...columns].map(Number)]))
  }
}

const WIDEST_FITTED = 320 // px

/** Columns that nobody has given a width fit a new table's titles and first rows, within reason. */
export function fitTable(ctl: SheetController, sheet: Sheet, range: CellRange): void {
  const { top, left, bottom, right } = range
  for (const c of span(left, right)) {
    if (!mayGrow(sheet, c)) continue
    const widths = span(top, Math.min(bottom, top + SAMPLE)).map(r => {
      const text = shownText(sheet, ctl.calc, r, c)
      const button = r === top ? FILTER_BUTTON_ROOM : 0
      return text && measure(text, fontOf(sheet.cell(r, c)?.s ?? {}, 1)) + MARGIN + button
    })
    const need = Math.min(WIDEST_FITTED, Math.ceil(Math.max(...widths.map(Number))))
    if (need > sheet.storedWidth(c)) ctl.book.growCol(sheet, c, need)
  }
}
