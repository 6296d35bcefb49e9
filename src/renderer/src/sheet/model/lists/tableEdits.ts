// Table edits: a table is made of a range, and gets or loses its totals row.

import { tr } from '../../../i18n/words'
import { key } from '../address'
import type { Evaluator } from '../evaluator'
import { newId } from '../ids'
import { shiftCells } from '../positions'
import type { CellRange, TableDef } from '../records'
import { filledIn } from '../regions'
import { formatOf } from '../text/cellText'
import { copied } from '../together/carried'
import type { CellWrites, Sheet, Workbook } from '../workbook'
import { moveAttached } from './movedLists'
import { columnData, dataRows, nextTableName, ownsFilter } from './tables'

/** `header` says whether the range already has titles. Null when the sheet's protection refuses the titles. */
export function createTable(
  book: Workbook,
  sheet: Sheet,
  range: CellRange,
  header: boolean,
  style = 'green',
): string | null {
  return book.transact(() => {
    if (!header && !addTitles(book, sheet, range)) return null
    const whole = header ? { ...range } : { ...range, bottom: range.bottom + 1 }
    // Rows that are merged can't change places, and files hold no such table.
    book.unmerge(sheet, whole)
    const id = newId()
    const name = nextTableName(book)
    sheet.tables.set(id, { name, range: whole, style, header: true, totals: false, banded: true })
    book.setSheet(sheet.id, { filter: { range: whole, criteria: {} } })
    return id
  })
}

/** Moves the range one row down and writes titles above it. */
function addTitles(book: Workbook, sheet: Sheet, range: CellRange): boolean {
  const { top, left, bottom, right } = range
  const titles: CellWrites = { sheet, keys: [], records: [] }
  for (let c = left; c <= right; c++) {
    titles.keys.push(key(top, c))
    titles.records.push({ v: `${tr('العمود')}${c - left + 1}` })
  }
  // What already stands below must not be written over: then the sheet itself gets a row.
  if (holdsAny(sheet, bottom + 1, range)) {
    return insertRow(book, sheet, top) && book.setCells(titles)
  }
  const writes: CellWrites = { sheet, keys: [], records: [] }
  for (let r = bottom; r >= top; r--) {
    for (let c = left; c <= right; c++) {
      const cell = sheet.cell(r, c)
      const record = cell ? copied(cell, sheet, 1, 0) : null
      writes.keys.push(key(r + 1, c))
      writes.records.push(record)
    }
  }
  if (!book.setCells(writes, titles)) return false
  moveAttached(sheet, sheet, { block: range, rows: 1, cols: 0 })
  return true
}

/** Not on a protected sheet: the row would come past the guard, and its cells would be locked. */
const insertRow = (book: Workbook, sheet: Sheet, at: number): boolean =>
  !sheet.field('protect') && shiftCells(book, sheet, 'rows', at, 1)

const holdsAny = (sheet: Sheet, r: number, { left, right }: CellRange): boolean =>
  filledIn(sheet, { top: r, bottom: r, left, right }).length > 0

/** Turns the totals row on or off. */
export function setTotals(book: Workbook, sheet: Sheet, calc: Evaluator, id: string, on: boolean): void {
  const def = sheet.peek('tables')?.get(id)
  if (!def || def.totals === on) return
  book.transact(() => (on ? addTotals(book, sheet, calc, id, def) : dropTotals(book, sheet, id, def)))
}

function addTotals(book: Workbook, sheet: Sheet, calc: Evaluator, id: string, def: TableDef): void {
  const { range } = def
  const r = range.bottom + 1
  if (holdsAny(sheet, r, range) && !insertRow(book, sheet, r)) return
  const label = { v: tr('الإجمالي') }
  if (!book.setCells({ sheet, keys: [key(r, range.left)], records: [label] })) return
  for (let c = range.left + 1; c <= range.right; c++) {
    if (!isSummed(sheet, calc, def, c)) continue
    book.setCell(sheet, r, c, { ...sheet.cell(r, c), f: `=SUBTOTAL(109,${columnData(def, c)})` })
  }
  resize(book, sheet, id, def, { ...def, totals: true, range: { ...range, bottom: r } })
}

/** Numbers that are not dates, and formulas but for those that show texts. */
function isSummed(sheet: Sheet, calc: Evaluator, def: TableDef, c: number): boolean {
  const { top, bottom } = dataRows(def)
  let numbers = false
  for (let r = top; r <= bottom; r++) {
    const cell = sheet.cells.get(key(r, c))
    if (!cell) continue
    const code = formatOf(sheet, cell)?.replace(/"[^"]*"|\[\$[^\]]*\]/g, '') ?? ''
    if (/[dmyhs]/i.test(code) && !code.includes('0')) return false
    const showsText = () => typeof (calc.value(sheet, r, c) || null) === 'string'
    numbers ||= cell.f ? !showsText() : typeof cell.v === 'number'
  }
  return numbers
}

function dropTotals(book: Workbook, sheet: Sheet, id: string, def: TableDef): void {
  const { range } = def
  const writes: CellWrites = { sheet, keys: [], records: [] }
  for (let c = range.left; c <= range.right; c++) {
    writes.keys.push(key(range.bottom, c))
    writes.records.push(null)
  }
  if (!book.setCells(writes)) return
  resize(book, sheet, id, def, { ...def, totals: false, range: { ...range, bottom: range.bottom - 1 } })
}

function resize(book: Workbook, sheet: Sheet, id: string, from: TableDef, to: TableDef): void {
  const filter = sheet.field('filter')
  const filtered = { ...to.range, bottom: to.totals ? to.range.bottom - 1 : to.range.bottom }
  if (filter && ownsFilter(sheet, from.range))
    book.setSheet(sheet.id, { filter: { ...filter, range: filtered } })
  sheet.tables.set(id, to)
}
