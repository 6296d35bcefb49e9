// Delimited text files: CSV, tab-separated and Unicode text, read into one sheet and written from one.

import { isDateFormat } from 'numfmt'
import { parseDelimited, parted } from '../../../../common/delimited'
import type { DecimalSign } from '../../../../common/writtenNumbers'
import { readText } from '../../office'
import type { Calc } from '../calc'
import { key } from '../model/address'
import {
  type BookData,
  type CellRecord,
  type ColProps,
  DEFAULT_COL_WIDTH,
  MAX_COLS,
  MAX_ROWS,
  type TextFileManner,
} from '../model/records'
import type { Steps } from '../model/slices'
import { formattedText } from '../model/text/formats'
import { fieldReader, mannersOf } from '../model/text/typedFields'
import { WrittenDates } from '../model/text/writtenDates'
import { MOST_CELLS } from '../model/undo/memory'
import type { Workbook } from '../model/workbook'
import { delimited } from './plainText'
import { FileError } from './records'

// Writing

export const utf8 = (text: string): Uint8Array => new TextEncoder().encode(text)

/** The mark lets other spreadsheet programs read Arabic text. */
export const bomUtf8 = (text: string): Uint8Array => utf8(`\ufeff${text}`)

/** A workbook that came from a text file is parted as that was: whoever gets it reads no other. */
export function* writeCsv(book: Workbook, calc: Calc, sheetId: string): Steps<Uint8Array> {
  const { separator = ',', isSeparatorNamed = false } = book.prop('textFile') ?? {}
  const text = yield* delimited(book, calc, sheetId, separator)
  // Behind such a line other programs pass over the mark, and read Arabic text in an old code page.
  const isNamed = isSeparatorNamed && !/\P{ASCII}/u.test(text)
  return bomUtf8(isNamed ? `sep=${separator}\r\n${text}` : text)
}

export function* writeTsv(book: Workbook, calc: Calc, sheetId: string): Steps<Uint8Array> {
  return bomUtf8(yield* delimited(book, calc, sheetId, '\t'))
}

/** UTF-16, low bytes first. */
export function* writeUnicodeText(book: Workbook, calc: Calc, sheetId: string): Steps<Uint8Array> {
  const text = `\ufeff${yield* delimited(book, calc, sheetId, '\t')}`
  const bytes = new Uint8Array(text.length * 2)
  for (let i = 0; i < text.length; i++) {
    const unit = text.charCodeAt(i)
    bytes[2 * i] = unit & 0xff
    bytes[2 * i + 1] = unit >> 8
  }
  return bytes
}

// Reading

/** Separators in the order in which they win where they make equally many fields. */
const CSV = [',', ';', '\t', '|']
const TEXT = ['\t', ';', ',', '|']

export const readCsv = (bytes: Uint8Array): BookData => readRows(bytes, CSV)
export const readDelimitedText = (bytes: Uint8Array): BookData => readRows(bytes, TEXT)

/** Such a file says nothing of its direction: its first letter does. */
const ARABIC_FIRST = /^\P{L}*(?=\p{L})\p{Script=Arabic}/u

function readRows(bytes: Uint8Array, separators: readonly string[]): BookData {
  const { text, separator, isNamed } = parted(readText(bytes).replace(/\r?\n$/, ''), separators)
  if (hasTooWideLine(text, separator)) throw new FileError('too_large')
  const rows = parseDelimited(text, separator)
  // Leaving out what lies past the sheet's end would lose it without a word.
  if (rows.some(row => row.length > MAX_COLS)) throw new FileError('too_large')
  const fitting = fittingRows(rows)
  if (fitting < rows.length) throw new FileError('too_large', fitting)
  const cells: Record<string, CellRecord> = {}
  const cols: Record<string, ColProps> = {}
  const manners = mannersOf(rows, separator)
  const cellOf = fieldReader(manners, true)
  const dates = new WrittenDates(rows, manners)
  rows.forEach((row, r) => {
    row.forEach((field, c) => {
      if (!field) return
      const cell = dates.shown(cellOf(field, c), field, c)
      cells[key(r, c)] = cell
      const width = Math.max(field.length, dateLength(cell)) * DIGIT_WIDTH + 8
      if (width > (cols[c]?.w ?? DEFAULT_COL_WIDTH) && isShownWhole(cell)) cols[c] = { w: width, auto: true }
    })
  })
  const hasSign = (sign: DecimalSign) => manners.some(({ decimal }) => decimal === sign)
  const decimal = hasSign(',') && !hasSign('.') ? ',' : '.'
  const textFile: TextFileManner = {
    separator: separator as TextFileManner['separator'],
    decimal,
    ...(isNamed && { isSeparatorNamed: true }),
    ...(dates.order && { order: dates.order }),
    ...(manners.some(({ hasDottedDays }) => hasDottedDays) && { hasDottedDates: true }),
    ...(dates.decimal && dates.decimal !== decimal && { secondsDecimal: dates.decimal }),
  }
  const rtl = ARABIC_FIRST.test(text)
  return { sheets: [{ name: 'Sheet1', cells, cols, ...(rtl && { rtl }) }], props: { textFile } }
}

function fittingRows(rows: readonly (readonly string[])[]): number {
  let count = 0
  const end = rows.findIndex((row, r) => {
    for (const field of row) if (field) count++
    return r >= MAX_ROWS || count > MOST_CELLS
  })
  return end < 0 ? rows.length : end
}

const dateLengths = new Map<string, number>()

/** A date may be shown longer than it was written: with a whole year, or a month's name. 0 for other cells. */
function dateLength({ s }: CellRecord): number {
  const { fmt } = s ?? {}
  if (!fmt) return 0
  let length = dateLengths.get(fmt)
  if (length === undefined) {
    const lengths = LONG_DAYS.map(day => formattedText(day, fmt).length)
    length = isDateFormat(fmt) ? Math.max(...lengths) : 0
    dateLengths.set(fmt, length)
  }
  return length
}
/** Wednesdays, 30 September and 30 December 2026. */
const LONG_DAYS = [46_295, 46_386]

/** In px, and rather too much. */
const DIGIT_WIDTH = 8

/** A narrow column would show a date as "###", and cut a telephone number to one that looks like another. */
const isShownWhole = ({ v, s }: CellRecord): boolean =>
  typeof v === 'string' ? /^\+?[\d٠-٩۰-۹]{2,40}$/.test(v) : !!s?.fmt

/** Found before millions of fields are made. Lines with quotes are left to the parser. */
function hasTooWideLine(text: string, separator: string): boolean {
  for (let from = 0; from < text.length; ) {
    const next = text.indexOf('\n', from)
    const end = next < 0 ? text.length : next
    if (end - from > MAX_COLS) {
      let count = 0
      let at = from
      for (; at < end && count < MAX_COLS && text[at] !== '"'; at++) if (text[at] === separator) count++
      if (count >= MAX_COLS) return true
    }
    from = end + 1
  }
  return false
}
