// Entries: what typed text becomes in a cell, and what the edit box shows of a cell.

import { format, isDateFormat, isPercentFormat, parseValue } from 'numfmt'
import { latinNumerals } from '../../../../common/digits'
import { PARSE_LOCALE } from './formats'
import type { CellRecord, CellStyle } from './records'
import { isFilled } from './regions'
import { type DateOrder, orderOf, readDate, shortDateIn } from './typedDates'
import type { Sheet, Workbook } from './workbook'

const PLAIN_NUMBER = /^[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?$/i

const SIGNS = '[$€£¥₪₺₹﷼]'
// Arabic data: recognised in what is typed.
const ARAB_CURRENCIES =
  'ر\\.س|ر\\.ق|ر\\.ع|ر\\.ي|د\\.إ|د\\.ك|د\\.أ|د\\.ب|د\\.ع|د\\.ت|د\\.ج|د\\.م|د\\.ل|ج\\.م|ج\\.س|ل\\.ل|ل\\.س'
/** A sign in front, or a sign or a currency's letters behind; the number format writes it where it was typed. */
const CURRENCY = new RegExp(
  `^([+-]?)\\s*(${SIGNS})\\s*([\\d.,]+)$|^([+-]?[\\d.,]+)\\s*(${SIGNS}|(?:${ARAB_CURRENCIES})\\.?)$`,
)

/** Arabic data: "5 م" is five metres, and only with its minutes the afternoon. */
const METRES = /^\d+\s*[مص]$/

/**
 * A cell made from typed text: the value is new, the style, the link and the note stay. Dates are typed as the cell shows
 * them.
 */
export function entryToCell(
  text: string,
  current?: CellRecord,
  order: DateOrder | undefined = orderOf(current?.s?.fmt),
): CellRecord {
  const { v: _v, f: _f, pic: _pic, dt: _dt, ...cell }: CellRecord = current ?? {}
  if (!text) return cell
  if (text.startsWith('=') && text.length > 1) return { ...cell, f: text }
  if (text.startsWith("'")) return { ...cell, v: text.slice(1) }
  if (cell.s?.fmt === '@' || isLongNumber(latinNumber(text.trim()))) return { ...cell, v: text }
  const typed = readTyped(text, order)
  if (!typed) return { ...cell, v: text }
  // 15 typed over 12% means 15%, as 0.15 does.
  const isPercent = !typed.fmt && Math.abs(Number(typed.value)) >= 1 && isPercentFormat(cell.s?.fmt ?? '')
  if (isPercent && typeof typed.value === 'number') typed.value = round15(typed.value / 100)
  if (typed.fmt && !cell.s?.fmt) cell.s = { ...cell.s, fmt: typed.fmt }
  return { ...cell, v: typed.value }
}

/** Whether it has more significant digits than a number keeps, as those of cards and accounts do. */
const isLongNumber = (text: string): boolean =>
  /^\d{16,309}$/.test(text) && text.replace(/^0+|0+$/g, '').length > 15

/** Null for text that is neither a number, a date nor a truth value. */
export function readTyped(text: string, order?: DateOrder): { value: number | boolean; fmt?: string } | null {
  const plain = latinNumber(text.trim())
  const word = plain.toUpperCase()
  if (word === 'TRUE' || word === 'FALSE') return { value: word === 'TRUE' }
  if (PLAIN_NUMBER.test(plain)) {
    const value = Number(plain)
    return Number.isFinite(value) ? { value } : null
  }
  const money = CURRENCY.exec(plain)
  if (money) return readMoney(money)
  if (METRES.test(plain)) return null
  return readDate(plain, order)
}

function readMoney([, sign, before, amount, whole, after]: RegExpExecArray) {
  const parsed = parseValue((sign ?? '') + (amount ?? whole), { locale: PARSE_LOCALE })
  if (typeof parsed?.value !== 'number') return null
  const code = (amount ?? whole).includes('.') ? '#,##0.00' : '#,##0'
  return { value: parsed.value, fmt: before ? `"${before}"${code}` : `${code} "${after}"` }
}

/** Arabic and Persian digits, separators and percent signs as their Latin forms. */
export function latinNumber(text: string): string {
  return /[٠-٩۰-۹٪]/.test(text) ? latinNumerals(text) : text
}

/** A decimal number as a dialog's field holds it, in any digits; null for a blank and for any other text. */
export function plainNumber(text: string): number | null {
  const plain = latinNumber(text.trim())
  return /^[\d.e+-]+$/i.test(plain) && Number.isFinite(Number(plain)) ? Number(plain) : null
}

/** The text that the edit box shows. Typed again, it gives the same value wherever it can. */
export function cellToEntry(cell: CellRecord | undefined): string {
  if (!cell) return ''
  if (cell.f) return cell.f
  const { v } = cell
  if (v === undefined || v === null) return ''
  if (typeof v === 'boolean') return v ? 'TRUE' : 'FALSE'
  const fmt = cell.s?.fmt ?? 'General'
  if (typeof v === 'string') return isReadOtherwise(v, fmt) ? `'${v}` : v
  if (isDateFormat(fmt) && v >= 0) {
    const day = shortDateIn(orderOf(fmt) ?? PARSE_LOCALE)
    const code = v < 1 ? timeCode(v) : Number.isInteger(v) ? day : `${day} ${timeCode(v)}`
    const date = format(code, v, { nbsp: false, throws: false })
    if (!date.startsWith('#')) return date
  }
  return isPercentFormat(fmt) ? `${round15(v * 100)}%` : String(round15(v))
}

/** Whether a text would become something else if it were typed. */
function isReadOtherwise(text: string, fmt: string): boolean {
  if (text.startsWith("'") || (text.startsWith('=') && text.length > 1)) return true
  return (
    fmt !== '@' && (/^[+-]?[\d.]/.test(text) || (text.length < LONGEST_VALUE && readTyped(text) !== null))
  )
}

/** Longer texts are no numbers and no dates. */
const LONGEST_VALUE = 100

/** A time of day has no date that could be typed. */
const timeCode = (time: number) => (Math.round(time * 86_400) % 60 ? 'h:mm:ss' : 'h:mm')

/** To 15 significant digits: what sums of decimals are meant to be. */
export function round15(value: number): number {
  return Number(value.toPrecision(15))
}

/** Under a text of digits, such as 00180, others are texts too: as a number 00181 would lose its zeros. */
function isCode(above: CellRecord['v'], text: string): boolean {
  if (typeof above !== 'string' || !/^\d{2,}$/.test(above) || !/^\d{2,}$/.test(text)) return false
  return text.startsWith('0') || (above.startsWith('0') && above.length === text.length)
}

/** Empty rows between a date and the one above it. */
const MOST_EMPTY = 10

/** The date format in numbers that a cell has, or without any format the last date above it. */
export function dateFormatAt(sheet: Sheet, r: number, c: number): string | undefined {
  const own = sheet.typedCell(r, c)?.s?.fmt
  let row = r - 1
  while (row > 0 && row >= r - MOST_EMPTY && !isFilled(sheet.cell(row, c))) row--
  const fmt = own ?? sheet.cell(row, c)?.s?.fmt
  return orderOf(fmt) && fmt
}

/** A date goes on in the order of those above it, so that no column has two. */
function continuedDate(cell: CellRecord, above: string | undefined): CellRecord {
  const order = orderOf(cell.s?.fmt)
  return orderOf(above) && order && order !== orderOf(above)
    ? { ...cell, s: { ...cell.s, fmt: above } }
    : cell
}

/** A cell made from text that is typed in a column whose dates have the format `above`. */
export function typedUnder(
  above: string | undefined,
  text: string,
  current: CellRecord | undefined,
  order?: DateOrder,
): CellRecord {
  const shown = current?.s?.fmt ?? above
  return continuedDate(entryToCell(text, current, order ?? orderOf(shown)), shown)
}

/** A cell made from text that is typed there. */
export const typedAt = (
  sheet: Sheet,
  r: number,
  c: number,
  text: string,
  current: CellRecord | undefined = sheet.typedCell(r, c),
): CellRecord => typedUnder(dateFormatAt(sheet, r, c), text, current)

/**
 * Commits an edit. Text that is still what the edit box showed writes nothing: a date keeps its seconds,
 * and a cell its picture or linked data, unless it was emptied. Says whether the cell was written. `style` is for a cell
 * that has none.
 */
export function commitEntry(
  book: Workbook,
  sheet: Sheet,
  r: number,
  c: number,
  text: string,
  { emptied = false, style }: { emptied?: boolean; style?: CellStyle } = {},
): boolean {
  const current = sheet.typedCell(r, c)
  const code = latinNumber(text)
  if (!current?.f && text !== cellToEntry(current) && isCode(sheet.cell(r - 1, c)?.v, code)) {
    book.setCell(sheet, r, c, { ...entryToCell('', current), s: current?.s ?? style, v: code })
    return true
  }
  // Typed anew, a number in a cell that was formatted as text since becomes one.
  const isNumberAsText = current?.s?.fmt === '@' && !current.f && typeof current.v === 'number'
  if (text === cellToEntry(current) && !isNumberAsText && !(emptied && !text)) return false
  const cell = style && !current?.s ? { ...current, s: style } : current
  book.setCell(sheet, r, c, typedAt(sheet, r, c, text, cell))
  return true
}
