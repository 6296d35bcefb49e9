// Typed fields: texts that arrive in columns, from files, queries, the clipboard or split cells, made into cells as typing
// makes them. What is ambiguous in one field, the others of its column tell.

import { isPercentFormat } from 'numfmt'
import type { DecimalSigns } from '../../../../../common/writtenNumbers'
import { key } from '../address'
import { type CellRecord, type CellStyle, MAX_COLS } from '../records'
import { finish, STEP, type Steps } from '../slices'
import { type CellWrites, clean, type Sheet, type Workbook } from '../workbook'
import {
  codesAround,
  EXPONENT_CODE,
  entryToCell,
  isLongNumber,
  latinNumber,
  type Manner,
  mannerAt,
} from './entry'
import type { DateOrder } from './typedDates'
import {
  decimalEvidence,
  EVIDENCE,
  hasDecimalComma,
  inPlainDecimals,
  readNumber,
  SYSTEM_DECIMAL,
} from './typedNumbers'

/** Digits, a sign in front, or a word for true or false: only such texts may be more than a text. */
export const MAY_BE_MORE = /[\d\u0660-\u0669\u06f0-\u06f9]|^[='+-]|^\s*(?:true|false)\s*$/i

const WHOLE_NUMBER = /^-?(?:0|[1-9]\d{0,10})$/
const PLAIN_NUMBER = /^-?(?:0|[1-9]\d{0,10})(?:\.\d{1,10})?$/
/** Of these hardly two are alike, so they are read at once. */
const AMOUNT = /^[-(]?[1-9][\d.,]{0,20}[.,]\d\d[-)]?$/
const MOST_KEPT = 20_000

/** Numbers with a sign between them, which may be a day and a month in either order. */
const NUMERIC_DATE = /^(\d{1,2})([/.-])(\d{1,2})\2\d{2,4}(?: |$)/
const WITH_YEAR = /^(?:\d{1,2}([/.-])\d{1,2}\1\d{4}|\d{4}([/.-])\d{1,2}\2\d{1,2})(?:[ T]|$)/
const DOTTED = /^(\d{1,2})\.\d{1,2}\.(\d+)(?=$|[ .])/
/** Perhaps a day without its year. */
const SHORT_PAIR = /^(\d{1,2})[/-](\d{1,2})$/
const ZERO_CODE = /^0+[1-9]\d*$/
const [ZERO, NINE, FIRST_LETTER, FIRST_PAST_LETTERS, APOSTROPHE] = [48, 57, 65, 0xa0, 39]
/** Of a number in other digits, or between direction marks. */
const OTHER_DIGITS = /^[^\p{L}]*[٠-٩۰-۹]|^[\u200e\u200f\u061c\u202a-\u202e\u2066-\u2069]/u

/**
 * The decimal signs of each column. Between commas, "1,2" is rather a list of two than a number, which would lose it, unless
 * its column has 1250,00 as well, or 5,61 and no 3,10; elsewhere the comma is a decimal one unless the column has lists. In a
 * column with both signs, 1,250 tells nothing by itself: the file does, whose fields are parted by semicolons where commas are
 * decimal. What a column leaves open, the others tell; and where all do, as with nothing but 1.000 and 2.500 between
 * semicolons, the computer's region.
 */
function decimalsOf(evidence: readonly number[], separator: string): (DecimalSigns | undefined)[] {
  const { point, comma, commaOrList, list, commaEverywhere, commaAndZero, commaAlone } = EVIDENCE
  const hasPoints = evidence.some(seen => seen & point)
  const betweenCommas = separator === ',' && (hasPoints || !evidence.some(seen => seen & commaEverywhere))
  const own = evidence.map((seen): DecimalSigns | undefined => {
    const areNumbers = seen & commaAlone || (seen & comma && (seen & point || !(seen & commaAndZero)))
    if (seen & list || (betweenCommas && seen & commaOrList && !areNumbers)) return '.'
    if (!(seen & (comma | commaOrList))) return seen & point ? '.' : undefined
    if (seen & EVIDENCE.thousandsComma) return undefined
    if (!(seen & point) || seen & EVIDENCE.thousandsPoint) return ','
    return separator === ';' || seen & commaEverywhere ? '.,' : undefined
  })
  const isOpen = separator === ';' && evidence.every(seen => !seen)
  const hasCommas = isOpen ? SYSTEM_DECIMAL === ',' : own.includes(',') && !hasPoints && !betweenCommas
  const usual = hasCommas ? ',' : undefined
  return own.map((decimal, c) => decimal ?? (evidence[c] ? undefined : usual))
}

/** How the numbers of a column are written so far. */
interface Decimals {
  /** Of each number; 0 where they differ. */
  places: number
  isGrouped: boolean
  count: number
}

const isDigit = (code: number) => code >= ZERO && code <= NINE

/** A number alone: the digits of titles, days and codes tell nothing of a column's amounts. */
const NUMBER_ALONE = /^[^\p{L}\d]*\d[\d.,' \u00a0\u202f]*[^\p{L}\d]*$/u

function noteDecimals(seen: Decimals, field: string): void {
  const at = Math.max(field.lastIndexOf('.'), field.lastIndexOf(','))
  let end = at + 1
  while (isDigit(field.charCodeAt(end))) end++
  const places = at < 0 ? 0 : end - at - 1
  const isOther = !seen.count || seen.places !== places
  if (isOther && (!NUMBER_ALONE.test(field) || NUMERIC_DATE.test(field))) return
  if (!seen.count++) seen.places = places
  else if (isOther) seen.places = 0
  seen.isGrouped ||= at > 4 && isDigit(field.charCodeAt(at - 5)) && !isDigit(field.charCodeAt(at - 4))
}

/** What a number with thousands and up to two decimals is shown in by itself. */
const USUAL_AMOUNT = '#,##0.00'

/** Without thousands General does, which costs no cell a format. */
const amountsIn = ({ places, isGrouped }: Decimals) =>
  places && places <= 10 && isGrouped ? `#,##0.${'0'.repeat(places)}` : undefined

/** The orders in which all that begins with a digit in a column is a day of the year. */
function ordersOfDays(rows: readonly (readonly string[])[], c: number): DateOrder[] {
  const isDay = (day: number, month: number) => day >= 1 && day <= 31 && month >= 1 && month <= 12
  let orders: DateOrder[] = ['en-GB', 'en-US']
  for (const row of rows) {
    const field = latinNumber(row[c] ?? '').trim()
    if (!/^-?\d/.test(field)) continue
    const [, first, second] = (SHORT_PAIR.exec(field) ?? []).map(Number)
    orders = orders.filter(order => (order === 'en-GB' ? isDay(first, second) : isDay(second, first)))
    if (!orders.length) break
  }
  return orders
}

/** What a column has between dots: dates, or the numbers of headings and versions. */
interface Dotted {
  /** As 01.12.26 and 1.1.2026. */
  dates: number
  /** Those that are none, as 1.2.3 and 1.2.3.4. */
  headings: number
  /** The first and last numbers of all others. */
  firsts: Set<string>
  lasts: Set<string>
}

function noteDotted(seen: Dotted | undefined, field: string): Dotted | undefined {
  const [dotted, first, last] = DOTTED.exec(field) ?? []
  if (!dotted) return seen
  const noted = seen ?? { dates: 0, headings: 0, firsts: new Set(), lasts: new Set() }
  if (last!.length % 2 || field[dotted.length] === '.') noted.headings++
  else if (dotted.length >= 8) noted.dates++
  else {
    noted.firsts.add(first!)
    noted.lasts.add(last!)
  }
  return noted
}

/**
 * Where all are as short as 1.12.26 and 2.12.26, days change faster than years, while the last number of headings changes
 * fastest. Undefined where that does not tell.
 */
function areDays({ dates, headings, firsts, lasts }: Dotted): boolean | undefined {
  return dates || headings ? dates > headings : firsts.size > lasts.size || undefined
}

/**
 * Looks at whole columns: the order of day and month, the decimal sign, codes, and pairs of numbers that are no days.
 * `separator` is what parted the fields, `known` the order of dates that leave it open.
 */
export function mannersOf(
  rows: readonly (readonly string[])[],
  separator = '\t',
  known?: DateOrder,
): Manner[] {
  const manners: Manner[] = []
  const evidence: number[] = []
  const decimals: Decimals[] = []
  const withPairs = new Set<number>()
  /** Columns with dates that fit both orders. */
  const open = new Set<number>()
  const dotted: (Dotted | undefined)[] = []
  let hasYears = false
  for (const row of rows) {
    for (let c = 0; c < row.length; c++) {
      let field = row[c]
      let first = field.charCodeAt(0)
      if (field.length < 3) {
        if (isDigit(first)) decimals[c] = { places: 0, isGrouped: false, count: 1 }
        continue
      }
      // What is marked as a text tells nothing of the numbers around it.
      if (first === APOSTROPHE || (first >= FIRST_LETTER && first < FIRST_PAST_LETTERS)) continue
      if (first > FIRST_PAST_LETTERS && OTHER_DIGITS.test(field)) {
        field = latinNumber(field)
        first = field.charCodeAt(0)
      }
      while (manners.length <= c) {
        manners.push({ hasDays: false })
        evidence.push(0)
      }
      // "<0,05" is no number, but written as those of its column are.
      if (first > NINE && first < FIRST_LETTER) {
        evidence[c] |= decimalEvidence(field, evidence[c])
        continue
      }
      const manner = manners[c]
      if ((first === ZERO && ZERO_CODE.test(field)) || (field.length > 15 && isLongNumber(field))) {
        if (!manner.codes?.has(field.length)) manner.codes = new Set(manner.codes).add(field.length)
        continue
      }
      if (field.length <= 5 && !withPairs.has(c) && SHORT_PAIR.test(field)) withPairs.add(c)
      hasYears ||= field.length >= 8 && WITH_YEAR.test(field)
      if (field.length >= 6 && !(manner.order && manner.dottedOrder)) {
        const [, day, sign, month] = NUMERIC_DATE.exec(field) ?? []
        const which = sign === '.' ? 'dottedOrder' : 'order'
        if (Number(day) > 12) manner[which] ??= 'en-GB'
        else if (Number(month) > 12) manner[which] ??= 'en-US'
        else if (day && sign !== '.') open.add(c)
      }
      if (isDigit(first)) dotted[c] = noteDotted(dotted[c], field)
      evidence[c] |= decimalEvidence(field, evidence[c])
      decimals[c] ??= { places: 0, isGrouped: false, count: 0 }
      if (decimals[c].places || !decimals[c].count) noteDecimals(decimals[c], field)
    }
  }
  dotted.forEach((seen, c) => {
    const hasDottedDays = seen && areDays(seen)
    if (hasDottedDays !== undefined) manners[c].hasDottedDays = hasDottedDays
  })
  for (const c of withPairs) {
    // Who writes the year of some dates writes it of all.
    const orders = hasYears ? [] : ordersOfDays(rows, c)
    if (!orders.length) manners[c].hasPairs = true
    else if (orders.length === 1) manners[c].order = orders[0]
  }
  const orders = new Set(manners.flatMap(({ order }) => order ?? []))
  const signs = decimalsOf(evidence, separator)
  // Whoever writes decimal commas has the day in front.
  const byDecimals = signs.includes(',') && !signs.includes('.') ? 'en-GB' : undefined
  const usual = orders.size ? (orders.size === 1 ? [...orders][0] : undefined) : (known ?? byDecimals)
  return manners.map((manner, c) => {
    const amounts = decimals[c] && amountsIn(decimals[c])
    // What its own dates leave open, those beside them tell.
    const order = manner.order ?? (open.has(c) ? usual : undefined)
    return { ...manner, ...(order && { order }), decimal: signs[c], ...(amounts && { amounts }) }
  })
}

/** Decimal commas made into points, for those who compare the texts. */
export function withDecimalPoints(rows: string[][], separator?: string): string[][] {
  const manners = mannersOf(rows, separator)
  const isPlain = (field: string, c: number) => !hasDecimalComma(field, manners[c]?.decimal)
  if (rows.every(row => row.every(isPlain))) return rows
  return rows.map(row => row.map((field, c) => (isPlain(field, c) ? field : inPlainDecimals(field))))
}

const MARKED_NUMBER = /^'[-+]?[\d\u0660-\u0669\u06f0-\u06f9.,/: -]+$/

/**
 * What to type for a text that was written elsewhere. An apostrophe is a mark there only before a number, as in '007: that
 * of 'Abbas is a letter, and '=A1 is no formula for whoever reads the file next.
 */
export const asTyped = (text: string): string =>
  text.startsWith("'") && !MARKED_NUMBER.test(text) ? `'${text}` : text

/**
 * Columns repeat themselves, so what was found out of a text serves all that are like it. A cell that is there already
 * keeps its format, as when it is typed into. `isWritten` is said of fields that nobody typed here.
 */
export function fieldReader(
  manners: readonly Manner[] = [],
  isWritten = false,
): (field: string, c?: number, current?: CellRecord) => CellRecord {
  const known: Map<string, CellRecord>[] = []
  let kept = 0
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
  const readNew = (field: string, c: number, manner: Manner | undefined): CellRecord => {
    if (field.includes('\n')) return entryToCell(field, undefined, manner)
    if (manner?.codes?.has(field.length) && /^\d+$/.test(field)) return { v: field }
    if ((manner?.decimal === ',' ? WHOLE_NUMBER : PLAIN_NUMBER).test(field)) return { v: Number(field) }
    const amount = AMOUNT.test(field) && readNumber(field, manner?.decimal)
    if (amount) return amount.fmt ? { v: amount.value, s: { fmt: amount.fmt } } : { v: amount.value }
    if (!MAY_BE_MORE.test(field) || EXPONENT_CODE.test(field) || isOnlyText(field)) return { v: field }
    known[c + 1] ??= new Map()
    let cell = known[c + 1].get(field)
    if (!cell) {
      cell = entryToCell(field, undefined, manner)
      if (++kept < MOST_KEPT) known[c + 1].set(field, cell)
    }
    return { ...cell }
  }
  return (text, c = -1, current) => {
    const field = isWritten ? asTyped(text) : text
    const fmt = current?.s?.fmt
    if (fmt && fmt !== 'General') return entryToCell(field, current, manners[c])
    const cell = field ? readNew(field, c, manners[c]) : {}
    // Beside 1,519.68 nobody wants to read -684 and 849.9.
    const amounts = manners[c]?.amounts
    if (amounts && typeof cell.v === 'number' && (!cell.s || cell.s.fmt === USUAL_AMOUNT))
      cell.s = { fmt: amounts }
    if (!current) return cell
    return {
      ...entryToCell('', current),
      ...cell,
      ...((current.s || cell.s) && { s: { ...current.s, ...cell.s } }),
    }
  }
}

/**
 * Types fields into the sheet, each row of them from the column `left` on. `separator` is what parted them; `numbers` when
 * those that are numbers stand there with all their signs, so that 5 is never 5%: they come with their looks, or are shown in
 * those of their new cells.
 */
export const typeFields = (book: Workbook, ...what: Parameters<typeof typedSteps>): void =>
  book.setAllowedCells(finish(typedSteps(...what)))

/** The reading half of that. */
export function* typedSteps(
  sheet: Sheet,
  rows: readonly { r: number; fields: readonly string[] }[],
  left: number,
  separator?: string,
  numbers?: { hasLooks: boolean },
): Steps<CellWrites> {
  const writes: CellWrites = { sheet, keys: [], records: [] }
  if (!rows.length) return writes
  const own = mannersOf(
    rows.map(({ fields }) => fields),
    separator,
  )
  const width = rows.reduce((most, { fields }) => Math.max(most, fields.length), 0)
  const manners = Array.from({ length: width }, (_, j): Manner => {
    const above = mannerAt(sheet, rows[0].r, left + j)
    const around = codesAround(sheet, rows[0].r, left + j, rows.at(-1)!.r)
    const codes = new Set([...(own[j]?.codes ?? []), ...around])
    return { ...above, ...own[j], hasDays: above.hasDays, ...(codes.size && { codes }) }
  })
  const cellOf = fieldReader(manners)
  const areSizes: boolean[] = []
  for (const [i, { r, fields }] of rows.entries()) {
    if (i % STEP === STEP - 1) yield i / rows.length
    fields.slice(0, MAX_COLS - left).forEach((field, j) => {
      let there = sheet.typedCell(r, left + j)
      let shown: CellStyle | undefined
      if (there?.s?.fmt && isPercentFormat(there.s.fmt)) {
        areSizes[j] ??= rows.some(row => isBeyondShares(row.fields[j], manners[j]))
        const isNumber = !!numbers && amountIn(field, manners[j]) !== undefined
        if (isNumber && !numbers.hasLooks && !areSizes[j]) shown = there.s
        const { fmt: _, ...s } = there.s
        if (areSizes[j] || isNumber) there = { ...there, s }
      }
      const cell = cellOf(field, j, there)
      writes.keys.push(key(r, left + j))
      writes.records.push(clean(shown ? { ...cell, s: shown } : cell))
    })
  }
  return writes
}

/** Over 12%, 15 means 15%; but a column with 1,519.68 has amounts, whatever stood there before. */
const isBeyondShares = (field: string | undefined, manner: Manner): boolean =>
  Math.abs(amountIn(field, manner) ?? 0) > 1000

/** The number of a field that has no percent sign. */
function amountIn(field = '', { decimal }: Manner): number | undefined {
  const number = readNumber(latinNumber(field).trim(), decimal)
  return number && !isPercentFormat(number.fmt ?? '') ? number.value : undefined
}
