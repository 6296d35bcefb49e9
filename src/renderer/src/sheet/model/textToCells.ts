// Texts that are spread over cells as if they were typed: pasted from outside, or split into columns.

import { parseDelimited } from '../../../../common/delimited'
import { cellCount, key } from './address'
import { rowsInView } from './clipboard'
import { keepLocks } from './protection'
import { type CellPosition, type CellRange, MAX_COLS } from './records'
import { finish, STEP, type Steps } from './slices'
import type { Manner } from './text/entry'
import { asTyped, fieldReader, typedSteps } from './text/typedFields'
import { type CellWrites, clean, type Sheet, type Workbook } from './workbook'

/**
 * Pastes outside text as if it were typed, from `at` on, into the rows that are not hidden. `entryAt` says what a text
 * means in its cell.
 */
export function pasteText(book: Workbook, ...what: Texts): CellRange {
  const { writes, range } = finish(textSteps(book, ...what))
  book.setAllowedCells(writes)
  return range
}

type Texts = [
  sheet: Sheet,
  text: string,
  at: CellPosition,
  hidden?: ReadonlySet<number>,
  entryAt?: (r: number, c: number, text: string) => string,
  brought?: Brought,
]

/**
 * What comes from cells of another workbook: all of them, or what they hold without their looks. Of other programs, which of
 * them are numbers.
 */
export interface Brought {
  isOwn: boolean
  hasLooks: boolean
}

/** The reading half of that. */
export function* textSteps(
  book: Workbook,
  ...[sheet, text, at, hidden = new Set(), entryAt = (_r, _c, text) => text, brought]: Texts
): Steps<{ writes: CellWrites; range: CellRange }> {
  const rows = parseDelimited(text.replace(/\r?\n$/, ''), '\t')
  const count = rows.reduce((sum, fields) => sum + fields.length, 0)
  book.needCells(count, rows.length)
  book.needRoom(count)
  const typed = rowsInView(at.r, rows.length, hidden).map((r, i) => ({
    r,
    fields: rows[i].map((field, j) => entryAt(r, at.c + j, field)),
  }))
  const width = rows.reduce((most, fields) => Math.max(most, fields.length), 1)
  const range = {
    top: at.r,
    left: at.c,
    bottom: typed.at(-1)?.r ?? at.r,
    right: Math.min(at.c + width, MAX_COLS) - 1,
  }
  const read = brought?.isOwn
    ? broughtSteps(sheet, typed, at.c, brought.hasLooks)
    : typedSteps(sheet, typed, at.c, undefined, brought)
  return { writes: yield* read, range }
}

/** How this program writes what it copies. */
const PLAIN: Manner = { decimal: '.', hasDays: false }
const NUMBER = /^-?\d+(?:\.\d+)?(?:e[-+]?\d+)?$/i

/** Cells of another workbook tell in full what they hold: 5 stays 5 also over 12%, and 4100 beside 1,519.68. */
function* broughtSteps(
  sheet: Sheet,
  rows: readonly { r: number; fields: readonly string[] }[],
  left: number,
  hasLooks: boolean,
): Steps<CellWrites> {
  const writes: CellWrites = { sheet, keys: [], records: [] }
  const cellOf = fieldReader([PLAIN])
  for (const [i, { r, fields }] of rows.entries()) {
    if (i % STEP === STEP - 1) yield i / rows.length
    fields.slice(0, MAX_COLS - left).forEach((field, j) => {
      const there = sheet.typedCell(r, left + j)
      const free = there && { ...there, s: undefined }
      const isNumber = NUMBER.test(field)
      const { s, ...cell } = cellOf(isNumber ? '' : field, 0, free)
      if (isNumber) cell.v = Number(field)
      const look = hasLooks ? keepLocks(there?.s, s) : { ...there?.s, ...s }
      writes.keys.push(key(r, left + j))
      writes.records.push(clean({ ...cell, s: look }))
    })
  }
  return writes
}

/** Splits the texts of the range's first column into the columns beside it. */
export const textToColumns = (book: Workbook, ...what: Splitting): void =>
  book.setAllowedCells(finish(splitSteps(book, ...what)))

type Splitting = [sheet: Sheet, range: CellRange, sep: string, hidden?: ReadonlySet<number>]

/** The reading half of that. */
export function* splitSteps(book: Workbook, ...[sheet, range, sep, hidden]: Splitting): Steps<CellWrites> {
  book.needRoom(cellCount(book.clip(sheet, range)))
  const rows: { r: number; fields: string[] }[] = []
  for (let r = range.top; r <= range.bottom; r++) {
    if (r % STEP === 0) yield
    const cell = sheet.cell(r, range.left)
    if (!cell || cell.f || typeof cell.v !== 'string' || hidden?.has(r)) continue
    const fields = sep === ' ' ? cell.v.split(/\s+/) : parseDelimited(cell.v, sep)[0]
    rows.push({ r, fields: fields.map(field => asTyped(field.trim())) })
  }
  return yield* typedSteps(sheet, rows, range.left, sep)
}
