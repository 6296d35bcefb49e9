// Delimited text files: CSV, tab-separated and Unicode text, read into one sheet and written from one.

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

/** The code page of older Arabic files. */
const ARABIC = 'windows-1256'

function decode(bytes: Uint8Array): string {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder('utf-16le').decode(bytes)
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return new TextDecoder('utf-16be').decode(bytes)
  const text = new TextDecoder().decode(bytes)
  const lost = text.match(/\ufffd/g)?.length ?? 0
  // One damaged letter does not make another encoding; in an older Arabic file nearly all of them are lost.
  if (!lost || lost < (text.match(/[^\0-\x7f\ufffd]/g)?.length ?? 0)) return text
  return new TextDecoder(ARABIC).decode(bytes)
}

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
  const text = decode(bytes).replace(/\r?\n$/, '')
  const rows = parseDelimited(text, separatorOf(text, separators))
  // Leaving out what lies past the sheet's end would lose it without a word.
  if (rows.length > MAX_ROWS || rows.some(row => row.length > MAX_COLS)) throw new FileError('too_large')
  const cells: Record<string, CellRecord> = {}
  rows.forEach((row, r) => {
    row.forEach((field, c) => {
      if (field) cells[key(r, c)] = cellOf(field)
    })
  })
  return { sheets: [{ name: 'Sheet1', cells }] }
}

/** Digits, a sign in front, or a word for true or false: only such texts may be more than a text. */
const MAY_BE_MORE = /[\d\u0660-\u0669\u06f0-\u06f9]|^[='+-]|^\s*(?:true|false)\s*$/i

const cellOf = (field: string): CellRecord => (MAY_BE_MORE.test(field) ? entryToCell(field) : { v: field })
