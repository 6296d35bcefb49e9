// Delimited text files: CSV, tab-separated and Unicode text, read into one sheet and written from one.

import { decodeText } from '../../office'
import type { Calc } from '../calc'
import { key } from '../model/address'
import { parseDelimited } from '../model/delimited'
import { entryToCell } from '../model/entry'
import { type BookData, type CellRecord, MAX_COLS, MAX_ROWS } from '../model/records'
import type { Workbook } from '../model/workbook'
import { FileError } from './records'
import { delimited } from './shown'

// Writing

export const utf8 = (text: string): Uint8Array => new TextEncoder().encode(text)

/** The mark lets other spreadsheet programs read Arabic text. */
export const bomUtf8 = (text: string): Uint8Array => utf8(`\ufeff${text}`)

export function writeCsv(book: Workbook, calc: Calc, sheetId: string): Uint8Array {
  return bomUtf8(delimited(book, calc, sheetId, ','))
}

export function writeTsv(book: Workbook, calc: Calc, sheetId: string): Uint8Array {
  return bomUtf8(delimited(book, calc, sheetId, '\t'))
}

/** UTF-16, low bytes first. */
export function writeUnicodeText(book: Workbook, calc: Calc, sheetId: string): Uint8Array {
  const text = `\ufeff${delimited(book, calc, sheetId, '\t')}`
  const bytes = new Uint8Array(text.length * 2)
  for (let i = 0; i < text.length; i++) {
    const unit = text.charCodeAt(i)
    bytes[2 * i] = unit & 0xff
    bytes[2 * i + 1] = unit >> 8
  }
  return bytes
}

// Reading

/** Separators in the order in which they win where they cut the first line into equally many fields. */
const CSV = [',', ';', '\t']
const TEXT = ['\t', ';', ',']

export const readCsv = (bytes: Uint8Array): BookData => readRows(bytes, CSV)
export const readDelimitedText = (bytes: Uint8Array): BookData => readRows(bytes, TEXT)

/** Characters of the first line that tell the separator: a file may be one line of many megabytes. */
const SAMPLE = 100_000

function separatorOf(text: string, separators: readonly string[]): string {
  const sample = text.slice(0, SAMPLE)
  const end = sample.indexOf('\n')
  const line = (end < 0 ? sample : sample.slice(0, end)).replace(/\r$/, '')
  const fields = separators.map(separator => parseDelimited(line, separator)[0].length)
  return separators[fields.indexOf(Math.max(...fields))]
}

function readRows(bytes: Uint8Array, separators: readonly string[]): BookData {
  const text = decodeText(bytes).replace(/\r?\n$/, '')
  const separator = separatorOf(text, separators)
  if (hasTooWideLine(text, separator)) throw new FileError('too_large')
  const rows = parseDelimited(text, separator)
  // Leaving out what lies past the sheet's end would lose it without a word.
  if (rows.length > MAX_ROWS || rows.some(row => row.length > MAX_COLS)) throw new FileError('too_large')
  const cells: Record<string, CellRecord> = {}
  const cellOf = fieldReader()
  rows.forEach((row, r) => {
    row.forEach((field, c) => {
      if (field) cells[key(r, c)] = cellOf(field)
    })
  })
  return { sheets: [{ name: 'Sheet1', cells }] }
}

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

/** Digits, a sign in front, or a word for true or false: only such texts may be more than a text. */
const MAY_BE_MORE = /[\d\u0660-\u0669\u06f0-\u06f9]|^[='+-]|^\s*(?:true|false)\s*$/i

const PLAIN_NUMBER = /^-?(?:0|[1-9]\d{0,14})(?:\.\d{1,10})?$/
const MOST_KEPT = 20_000

/** Fields as if typed. Columns repeat themselves, so what was found out of a text serves all that are like it. */
function fieldReader(): (field: string) => CellRecord {
  const known = new Map<string, CellRecord>()
  const words = new Map<string, boolean>()
  /** Whether a text with letters, such as "3 May" or "Room 3", is more than a text whatever its digits are. */
  const isOnlyText = (field: string): boolean => {
    if (!/[a-z\u0621-\u064a]/i.test(field) || /^[=']/.test(field)) return false
    const like = field.replace(/\d+/g, digits => (digits.length === 4 ? '2011' : '1'.repeat(digits.length)))
    let isText = words.get(like)
    if (isText === undefined) {
      isText = entryToCell(like).v === like
      if (words.size < MOST_KEPT) words.set(like, isText)
    }
    return isText
  }
  return field => {
    if (PLAIN_NUMBER.test(field)) return { v: Number(field) }
    if (!MAY_BE_MORE.test(field) || isOnlyText(field)) return { v: field }
    let cell = known.get(field)
    if (!cell) {
      cell = entryToCell(field)
      if (known.size < MOST_KEPT) known.set(field, cell)
    }
    return { ...cell }
  }
}
