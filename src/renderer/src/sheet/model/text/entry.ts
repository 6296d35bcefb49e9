// Entries: what typed text becomes in a cell, and what the edit box shows of a cell.

import { format, isDateFormat, isPercentFormat } from 'numfmt'
import { latinNumerals } from '../../../../../common/digits'
import type { DecimalSigns } from '../../../../../common/writtenNumbers'
import { inRange, overlaps } from '../address'
import type { CellRange, CellRecord, CellStyle, ValidationRule } from '../records'
import { isSignedFormula } from '../references'
import { isFilled } from '../regions'
import type { Sheet, Workbook } from '../workbook'
import { showsDate, showsTime, tellsDays } from './formatCodes'
import { PARSE_LOCALE, placesOfMoney } from './formats'
import {
  DAY_AND_MONTH,
  type DateOrder,
  type DateOrders,
  MOST_HOURS,
  orderOf,
  ordersUnder,
  readDate,
  secondsCode,
  shortDateIn,
} from './typedDates'
import { readNumber, TYPED_DECIMAL } from './typedNumbers'

/** Arabic data: "5 م" is five metres, and only with its minutes the afternoon. */
const METRES = /^\d+\s*[مص]$/

/** What the texts and cells around it tell of how a text is meant. */
export interface Manner extends DateOrders {
  /** Of the numbers of its column. */
  decimal?: DecimalSigns
  /** The format of the dates above it. */
  above?: string
  /**
   * There where its column has codes: the lengths of those that begin with a zero or are too long for a number. Beside
   * 02134, 90210 is one too.
   */
  codes?: ReadonlySet<number>
  /** Its column has the codes of articles or batches, such as K55012: among them, 24E15 is one too. */
  hasWordCodes?: boolean
  /** Its column has texts such as 12-27 that are no days: order numbers, scores or sizes. */
  hasPairs?: boolean
  /** Whether its column has days: among them 3-12 is one, and elsewhere the hours of a shift, a score or a size. */
  hasDays?: boolean
  /** The cell takes numbers alone. */
  isNumber?: boolean
  /** The format of its column's amounts: all have equally many decimals, and some have thousands. */
  amounts?: string
}

/** Telephone numbers and article codes: as numbers they would lose their zeros, or the plus of the country. */
const CODE = /^(?:0\d+|\+\d{10,})$/
/** Two numbers that would be a day and a month, or a month and a year. */
const PAIR = /^\d{1,4}[/-]\d{1,4}$/
/** From one number to another: 7-15. */
const SPAN = /^\d{1,2} ?- ?\d{1,2}$/
/** Hours, months, small quantities and none at all: numbers that keep their zeros in sight. */
const PADDED = /^0(?:\d|0{2,14})$/
/** An article code. What programs write as a number has a sign or a point there: 1.2E+35. */
export const EXPONENT_CODE = /^\s*\d+e\d+\s*$/i
/** A word with a digit. */
const WORD_CODE = /^(?=.*\d)[\p{L}\d][\p{L}\d./-]*$/u
/** Whoever sees 1,250 there types 1,300; beside 1,045.900, 13,266 is a price of 13 dinars. */
const THOUSANDS = /[#0],[#0,]*[#0](\.000)?/
/** General would show it as 6.22103E+12. */
const BARCODE = /^[1-9]\d{11,14}$/

/**
 * A cell made from typed text: the value is new, the style, the link and the note stay. Dates are typed as the cell shows
 * them, or those above it.
 */
export function entryToCell(text: string, current?: CellRecord, manner: Manner = {}): CellRecord {
  const { v: _v, f: _f, whole: _whole, pic: _pic, dt: _dt, ...cell }: CellRecord = current ?? {}
  if (!text) return cell
  if (text.startsWith('=') && text.length > 1) return { ...cell, f: text }
  // Otherwise the cell would show its lines in one.
  if (text.trim().includes('\n')) cell.s = { ...cell.s, wrap: true }
  if (text.startsWith("'")) return { ...cell, v: text.slice(1) }
  const fmt = cell.s?.fmt
  const plain = latinNumber(text).trim()
  if (fmt === '@' || isLongNumber(plain)) return { ...cell, v: text }
  const isFree = (!fmt || fmt === 'General') && !manner.isNumber
  const isForDays = !!fmt && isDateFormat(fmt)
  const isSpan = manner.hasDays === false && SPAN.test(plain)
  const isPair = isSpan || (manner.hasPairs && PAIR.test(plain))
  if ((isFree || isForDays) && isCode(plain, manner.codes)) return { ...cell, v: text }
  if (isFree && (isPair || (manner.hasWordCodes && EXPONENT_CODE.test(plain)))) return { ...cell, v: text }
  if (isFree && (PADDED.test(plain) || BARCODE.test(plain))) {
    const fmt = plain.startsWith('0') ? plain.replace(/\d/g, '0') : '0'
    return { ...cell, v: Number(plain), s: { ...cell.s, fmt } }
  }
  const typed = readTyped(text, { ...ordersUnder(fmt ?? manner.above), ...manner })
  if (!typed) return { ...cell, v: text }
  // 15 typed over 12% means 15%, as 0.15 does.
  const isPercent = !typed.fmt && Math.abs(Number(typed.value)) >= 1 && isPercentFormat(fmt ?? '')
  if (isPercent && typeof typed.value === 'number') typed.value = round15(typed.value / 100)
  // A cell for days shows an amount as one of 1903, and a cell for amounts a day as 46,000.00.
  const isOther = !!typed.fmt && !!fmt && isDateFormat(typed.fmt) !== isForDays
  // A cell for times of day would show 26:15 as 2:15.
  const isTooLong = !!typed.fmt && Number(typed.value) >= 1 && showsTime(typed.fmt) && isTimeOfDay(fmt)
  if (typed.fmt && (!fmt || isOther || isTooLong))
    cell.s = { ...cell.s, fmt: likeAbove(typed.fmt, manner.above) }
  if (!typed.fmt && cell.s && !isDayNumber(plain, typed.value, fmt)) cell.s = lookForNumber(cell.s)
  return { ...cell, v: typed.value }
}

const isTimeOfDay = (fmt = '') => showsTime(fmt) && !/\[[hms]+\]/i.test(fmt)

/** Barcodes differ in length, and nobody counts with them. */
function isCode(text: string, codes: Manner['codes']): boolean {
  if (codes && ((codes.has(text.length) && /^\d+$/.test(text)) || BARCODE.test(text))) return true
  return CODE.test(text) && (!!codes || !PADDED.test(text))
}

/**
 * Whether a number may stand for a day or a time of day. Of days, people know those from 1927 on; as a date, 9 would be one
 * of 1900, and as a time 0:00. Nobody means one by 4E4.
 */
const isDayNumber = (plain: string, value: number | boolean, fmt = 'General') =>
  typeof value !== 'number' ||
  (Math.abs(value) < 1 && !showsDate(fmt)) ||
  /^[1-9]\d{4}(?:\.\d+)?$/.test(plain)

/** The look of dates and times for a cell that holds a plain number: among them, 9 stays 9. */
export function lookForNumber(s: CellStyle): CellStyle {
  if (!isDateFormat(s.fmt ?? 'General')) return s
  const { fmt: _, ...look } = s
  return look
}

/** The same for a number that stands there already: under 50%, a written 8 would read 800%. */
export function lookOfWritten(s: CellStyle, value: number): CellStyle {
  if (Math.abs(value) < 1 || !isPercentFormat(s.fmt ?? '')) return lookForNumber(s)
  const { fmt: _, ...look } = s
  return look
}

/** Formats that whole numbers and full minutes bring along when they are typed. */
const WHOLE = /^(?:0%|h:mm|(?:"([^"]*)")?#,##0(?: "([^"]*)")?)$/

function inFullSight(s: CellStyle, value: number): CellStyle {
  const { fmt = '' } = s
  const found = WHOLE.exec(fmt)
  if (!found) return s
  if (fmt === 'h:mm') return Math.round(value * 86_400) % 60 ? { ...s, fmt: 'h:mm:ss' } : s
  const places = /\.(\d+)$/.exec(String(round15(fmt === '0%' ? value * 100 : value)))?.[1].length
  if (!places) return s
  const zeros = '0'.repeat(Math.max(places, placesOfMoney(found[1] ?? found[2] ?? '')))
  return { ...s, fmt: fmt.replace(/0(?=%| "|$)/, `0.${zeros}`) }
}

/** A date goes on in the look of those above it, so that no column has two; a time of its own stays in sight. */
function likeAbove(fmt: string, above: string | undefined): string {
  const isInYear = fmt === DAY_AND_MONTH
  if (!above || !tellsDays(above, isInYear) || (!orderOf(fmt) && !isInYear)) return fmt
  const [day] = above.split(/\s*\[?h/i)
  const time = /\s*\[?h.*$/i.exec(fmt)?.[0] ?? ''
  return !time === (day === above) ? above : day + time
}

/**
 * Whether it has more digits than a number keeps, as those of cards and accounts do, whatever they end in. A figure of
 * which half are zeros at its end, such as 1000000000000000000, is an amount.
 */
export function isLongNumber(text: string): boolean {
  if (!/^\d{16,309}$/.test(text)) return false
  const digits = text.replace(/^0+/, '')
  return digits.length > 15 && digits.replace(/0+$/, '').length > digits.length / 2
}

/** Null for text that is neither a number, a date nor a truth value. */
export function readTyped(
  text: string,
  { decimal, ...orders }: Manner = {},
): { value: number | boolean; fmt?: string } | null {
  if (text.length > LONGEST_VALUE) return null
  const plain = latinNumber(text).trim()
  const word = plain.toUpperCase()
  if (word === 'TRUE' || word === 'FALSE') return { value: word === 'TRUE' }
  // The Arabic signs have one meaning each.
  const number = readNumber(plain, /[٫٬]/.test(text) ? '.' : decimal)
  if (number) return number
  return METRES.test(plain) ? null : readDate(plain, orders)
}

/** Arabic and Persian digits, separators and percent signs as their Latin forms, without direction marks. */
export function latinNumber(text: string): string {
  return /[٠-٩۰-۹٪−\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/.test(text) ? latinNumerals(text) : text
}

/** A decimal number as a dialog's field holds it, in any digits; null for a blank and for any other text. */
export function plainNumber(text: string): number | null {
  const plain = latinNumber(text.trim())
  return /^[\d.e+-]+$/i.test(plain) && Number.isFinite(Number(plain)) ? Number(plain) : null
}

/** What gives the same value wherever it is typed: texts that may be read otherwise somewhere have an apostrophe. */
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
    const isLength = /\[h+\]/i.test(fmt) && v * 24 < MOST_HOURS
    const time = timeCode(v, fmt)
    const code = isLength
      ? `[h]${time.slice(1)}`
      : v < 1
        ? time
        : Number.isInteger(v)
          ? day
          : `${day} ${time}`
    const date = format(code, v, { nbsp: false, throws: false })
    if (!date.startsWith('#')) return date
  }
  return isPercentFormat(fmt) ? `${round15(v * 100)}%` : String(round15(v))
}

/** The same for somebody who only reads it: an apostrophe is no part of a word. */
export const wordOf = (cell: CellRecord | undefined): string =>
  typeof cell?.v === 'string' && !cell.f ? cell.v : cellToEntry(cell)

/** Whether a text would become something else if it were typed. */
function isReadOtherwise(text: string, fmt: string): boolean {
  if (text.startsWith("'") || (text.startsWith('=') && text.length > 1)) return true
  return fmt !== '@' && (/^[+-]?[\d.]/.test(text) || readTyped(text) !== null)
}

/** Longer texts are no numbers and no dates. */
const LONGEST_VALUE = 400

/** A time of day has no date that could be typed. */
function timeCode(time: number, fmt: string): string {
  const seconds = secondsCode(fmt)
  return seconds !== 'ss' || Math.round(time * 86_400) % 60 ? `h:mm:${seconds}` : 'h:mm'
}

/** To 15 significant digits: what sums of decimals are meant to be. */
export function round15(value: number): number {
  return Number(value.toPrecision(15))
}

/** Empty rows between a date and the one above it. */
const MOST_EMPTY = 10

function filledAbove(sheet: Sheet, r: number, c: number): number {
  let row = r - 1
  while (row > 0 && row >= r - MOST_EMPTY && !isFilled(sheet.cell(row, c))) row--
  return row
}

/** The date format that a cell has, or without any format the last date above it. */
export function dateFormatAt(sheet: Sheet, r: number, c: number): string | undefined {
  const own = sheet.typedCell(r, c)?.s?.fmt
  const fmt = own ?? sheet.cell(filledAbove(sheet, r, c), c)?.s?.fmt
  return fmt && tellsDays(fmt, true) ? fmt : undefined
}

/** So many cells on each side are asked for the dates of a record. */
const MOST_BESIDE = 20

/**
 * Who has the day in front in one date of a record has it in all. The month in front may come from a program that wrote the
 * list, and tells nothing of how people type here.
 */
function orderBeside(sheet: Sheet, r: number, c: number): DateOrder | undefined {
  // The edit box shows the day of a cell such as "June 2026" in the usual order.
  if (isDateFormat(sheet.typedCell(r, c)?.s?.fmt ?? 'General')) return undefined
  for (let col = Math.max(0, c - MOST_BESIDE); col <= c + MOST_BESIDE; col++) {
    const cell = col === c ? undefined : sheet.cell(r, col)
    if (isFilled(cell) && typeof cell!.v !== 'string' && orderOf(cell!.s?.fmt) === 'en-GB') return 'en-GB'
  }
  return undefined
}

/** How a date is typed that is meant for these cells: in the order of those that stand there, above or beside them. */
export function dateOrderIn(sheet: Sheet, { top, left, bottom }: CellRange): DateOrder | undefined {
  let order: DateOrder | undefined
  for (let r = top; !order && r <= Math.min(bottom, top + MOST_EMPTY); r++)
    order = orderOf(dateFormatAt(sheet, r, left))
  return order ?? (dateFormatAt(sheet, top, left) ? undefined : orderBeside(sheet, top, left))
}

/** So many days beside each other are headings, as those of a rota, and tell nothing of what stands under them. */
const HEADINGS = 3

function isUnderDay(sheet: Sheet, r: number, c: number): boolean {
  const row = filledAbove(sheet, r, c)
  const isDay = (col: number) => {
    const cell = sheet.cell(row, col)
    return isFilled(cell) && typeof cell!.v !== 'string' && showsDate(cell!.s?.fmt ?? 'General')
  }
  if (!isDay(c)) return false
  let [left, right] = [c, c]
  while (left > 0 && isDay(left - 1) && right - left < HEADINGS) left--
  while (isDay(right + 1) && right - left < HEADINGS) right++
  return right - left + 1 < HEADINGS
}

/** So many cells above and below are asked for the codes of a column. */
const MOST_ASKED = 100

/** A number that stands there as a text, and would lose its zeros or digits otherwise. */
const isCodeText = (v: CellRecord['v']): v is string =>
  typeof v === 'string' && (/^0\d+$/.test(v) || BARCODE.test(v) || isLongNumber(v))

/**
 * The lengths of the codes that stand in a cell, and above and below it up to the first number on each side; of several
 * cells that are written at once, `bottom` is the last. Short ones tell only of those right beside them: beyond a gap or
 * another text, 12500 under 00123 is an amount. Nobody counts with barcodes.
 */
export function codesAround(sheet: Sheet, r: number, c: number, bottom = r): ReadonlySet<number> {
  const own = sheet.cell(r, c)?.v
  const lengths = new Set(isCodeText(own) ? [own.length] : [])
  for (const [from, step] of [
    [r, -1],
    [bottom, 1],
  ]) {
    let isBeside = true
    for (let i = 1; i <= MOST_ASKED && from + i * step >= 0; i++) {
      const v = sheet.cell(from + i * step, c)?.v
      if (typeof v === 'number') break
      isBeside &&= typeof v === 'string' && /^\d+$/.test(v)
      if (isCodeText(v) && (isBeside || BARCODE.test(v))) lengths.add(v.length)
    }
  }
  return lengths
}

/** How a number is meant that is typed over others of that format. */
export function decimalUnder(fmt = 'General'): DecimalSigns | undefined {
  const shown = THOUSANDS.exec(fmt)
  return shown && !shown[1] ? undefined : TYPED_DECIMAL
}

/** What the cells around tell of a text that is typed or pasted there. */
export function mannerAt(sheet: Sheet, r: number, c: number): Manner {
  const value = sheet.cell(r - 1, c)?.v
  // Under a date it is rather one that does not exist.
  const isUnderPair =
    typeof value === 'string' && PAIR.test(value) && typeof sheet.cell(r - 2, c)?.v !== 'number'
  const hasPairs = (isUnderPair || isCodeText(value)) && { hasPairs: true }
  const rule = sheet.field('validations')?.findLast(({ range }) => inRange(range, r, c))
  const isNumber = (rule?.type === 'whole' || rule?.type === 'decimal') && { isNumber: true }
  const hasDays = rule?.type === 'date' || isUnderDay(sheet, r, c)
  const above = dateFormatAt(sheet, r, c)
  const order = above ? undefined : orderBeside(sheet, r, c)
  return {
    above,
    hasDays,
    ...(order && { order }),
    ...(isAmongCodes(sheet, r, c) && { hasWordCodes: true }),
    ...hasPairs,
    ...isNumber,
  }
}

/** Two beside each other: one alone may be a heading, such as CO2. */
function isAmongCodes(sheet: Sheet, r: number, c: number): boolean {
  const isCode = (row: number) => {
    const v = sheet.cell(row, c)?.v
    return typeof v === 'string' && WORD_CODE.test(v)
  }
  return (isCode(r - 1) && isCode(r - 2)) || (isCode(r + 1) && isCode(r + 2))
}

/**
 * The decimal signs of a number that is typed for these cells: where the computer's region has a comma, that is one unless
 * the cells, or those above them up to their title, show 1,250 for thousands, or `rule` takes whole numbers alone.
 */
function decimalIn(
  sheet: Sheet,
  { top, left, bottom }: CellRange,
  rule?: RuleType,
): DecimalSigns | undefined {
  if (!TYPED_DECIMAL) return undefined
  const cells = { top, left, bottom, right: left }
  const { type } = rule ?? sheet.field('validations')?.findLast(({ range }) => overlaps(range, cells)) ?? {}
  if (type === 'whole') return undefined
  for (let r = Math.min(bottom, top + MOST_ASKED); r >= Math.max(0, top - MOST_EMPTY); r--) {
    const cell = sheet.typedCell(r, left)
    if (r < top && typeof cell?.v === 'string') break
    const fmt = cell?.s?.fmt
    if (fmt && THOUSANDS.test(fmt)) return decimalUnder(fmt)
  }
  return TYPED_DECIMAL
}

type RuleType = Pick<ValidationRule, 'type'>

/**
 * How dates and numbers are typed that are meant for these cells, so that a filter, a rule or a limit has the same as a cell
 * would. `rule` is the validation rule that they will have.
 */
export const typingIn = (sheet: Sheet, range: CellRange, rule?: RuleType): Manner => ({
  order: dateOrderIn(sheet, range),
  decimal: decimalIn(sheet, range, rule),
})

/** A text that was typed with some decimal signs, for those who read it with others: its plain number where they would err. */
export function numberText(text: string, typed?: DecimalSigns, read?: DecimalSigns): string {
  const value = readTyped(text, { decimal: typed })?.value
  return value === undefined || value === readTyped(text, { decimal: read })?.value ? text : String(value)
}

/**
 * A cell made from text that is typed there. Among codes, another has the same digits, whichever the keyboard writes.
 * `isWritten` is said of texts that nobody typed here: they are the same on all computers.
 */
export function typedAt(
  sheet: Sheet,
  r: number,
  c: number,
  text: string,
  current: CellRecord | undefined = sheet.typedCell(r, c),
  isWritten = false,
): CellRecord {
  const plain = latinNumber(text).trim()
  const isOpen = !isWritten && /\d,\d/.test(plain)
  const decimal = isOpen ? decimalIn(sheet, { top: r, left: c, bottom: r, right: c }) : undefined
  const manner = { ...mannerAt(sheet, r, c), ...(decimal && { decimal }) }
  const codes = /^\d+$/.test(plain) ? codesAround(sheet, r, c) : undefined
  if (codes?.size) return entryToCell(plain, current, { ...manner, codes })
  const cell = entryToCell(text, current, manner)
  const { v, s } = cell
  return typeof v === 'number' && s && !isFilled(current)
    ? { ...cell, s: lookOfNext(sheet, r, c, s, v) }
    : cell
}

/** So many records tell what the next one looks like. */
const RECORDS = 5

/**
 * The look of a number in the next record of a list, which has that of those above it. Where their format hides nothing of them,
 * it hides nothing of this one: under 1%, 2% and 3%, a typed 4.5% would read 5%. One that was chosen for a column is below
 * the record, too, or hides something.
 */
export function lookOfNext(sheet: Sheet, r: number, c: number, s: CellStyle, value: number): CellStyle {
  const full = inFullSight(s, value)
  if (full === s) return s
  const alike = (row: number) => {
    const cell = sheet.typedCell(row, c)
    return cell?.s?.fmt === s.fmt ? [cell!] : []
  }
  const above = Array.from({ length: RECORDS }, (_, i) => r - 1 - i).flatMap(alike)
  const isWhole = ({ v, s }: CellRecord) => typeof v !== 'number' || !s || inFullSight(s, v) === s
  return above.length && !alike(r + 1).length && above.every(isWhole) ? full : s
}

/** The text that the edit box shows of a cell. It has an apostrophe only where the text, typed there, would not stay one. */
export function entryAt(sheet: Sheet, r: number, c: number, cell = sheet.cell(r, c)): string {
  const v = cell?.v
  if (typeof v !== 'string' || !v || cell?.f) return cellToEntry(cell)
  const isKept = !isSignedFormula(v, () => false) && typedAt(sheet, r, c, v, cell).v === v
  return isKept ? v : `'${v}`
}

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
  // Typed anew, a number in a cell that was formatted as text since becomes one.
  const isNumberAsText = current?.s?.fmt === '@' && !current.f && typeof current.v === 'number'
  if (text === entryAt(sheet, r, c, current) && !isNumberAsText && !(emptied && !text)) return false
  const cell = style && !current?.s ? { ...current, s: style } : current
  book.setCell(sheet, r, c, typedAt(sheet, r, c, text, cell))
  return true
}
