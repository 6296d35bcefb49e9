// Typed fields: the texts of files and queries made into cells as typing makes them, without reading alike ones again.

import { entryToCell } from './entry'
import type { CellRecord } from './records'
import type { DateOrder } from './typedDates'

/** Digits, a sign in front, or a word for true or false: only such texts may be more than a text. */
export const MAY_BE_MORE = /[\d\u0660-\u0669\u06f0-\u06f9]|^[='+-]|^\s*(?:true|false)\s*$/i

const PLAIN_NUMBER = /^-?(?:0|[1-9]\d{0,14})(?:\.\d{1,10})?$/
/**
 * Article codes and telephone numbers. As numbers they would lose their zeros, the plus of the country, or all: 12E34.
 * What programs write as a number has a sign or a point there: 1.2E+35.
 */
const CODE = /^\s*(?:(?:[0٠۰][\d٠-٩۰-۹]|\+[\d٠-٩۰-۹]{9})[\d٠-٩۰-۹]+|\d+e\d+)\s*$/i
/** Hours, months, small quantities and none at all: numbers that keep their zeros in sight. */
const PADDED = /^0(?:\d|0{2,14})$/
/** General would show it as 6.22103E+12. */
const BARCODE = /^[1-9]\d{11,14}$/
const MOST_KEPT = 20_000

/** Numbers with a sign between them, which may be a day and a month in either order. */
const NUMERIC_DATE = /^(\d{1,2})([/.-])(\d{1,2})\2\d{2,4}(?: |$)/

/** The order of day and month in each column: a date that fits only one of them tells it of all. */
export function dateOrders(rows: readonly (readonly string[])[]): DateOrder[] {
  const orders: DateOrder[] = []
  for (const row of rows) {
    for (let c = 0; c < row.length; c++) {
      const field = row[c]
      if (orders[c] || field.length < 6 || field.charCodeAt(0) > NINE) continue
      const [, first, , second] = NUMERIC_DATE.exec(field) ?? []
      if (Number(first) > 12) orders[c] = 'en-GB'
      else if (Number(second) > 12) orders[c] = 'en-US'
    }
  }
  return orders
}
const NINE = 57

const COMMA_NUMBER = /^([^\d.,]*)(\d[\d.]*,\d+|\d{1,3}(?:\.\d{3})+)([^\d.,]*)$/
/** In 1,234 a comma may part thousands too. */
const THOUSANDS = /^\D*\d{1,3}(?:,\d{3})+\D*$/
const POINT_NUMBER = /^[^\d.,]*(?:\d{1,3}(?:,\d{3})+|\d+)\.(?:\d{1,2}|\d{4,})[^\d.,]*$/
const LIST = /^\d+(?:, ?\d+){2,}$/
const LONGEST_NUMBER = 40

/** The field with a decimal point, where that makes it a number: "Room 1,2" stays as it is. */
function withPoint(field: string): string {
  if (field.length > LONGEST_NUMBER) return field
  const pointed = field.replace(COMMA_NUMBER, (_all, before: string, number: string, after: string) => {
    return before + number.replaceAll('.', '').replace(',', '.') + after
  })
  const isNumber =
    pointed !== field && (PLAIN_NUMBER.test(pointed) || typeof entryToCell(pointed).v === 'number')
  return isNumber ? pointed : field
}

/** Whether the numbers have decimal commas, as in much of Europe and the Maghreb: some have, and none has a point. */
function hasDecimalCommas(rows: readonly (readonly string[])[]): boolean {
  let isFound = false
  for (const row of rows) {
    for (const field of row) {
      if (field.length > LONGEST_NUMBER) continue
      if (!isFound && field.includes(',')) isFound = !THOUSANDS.test(field) && withPoint(field) !== field
      if (field.includes('.') && POINT_NUMBER.test(field)) return false
    }
  }
  return isFound
}

/**
 * Decimal commas made into points. Only for texts whose fields are parted by another sign: between commas, "1,2" is
 * rather a list of two, and as a number it would be lost.
 */
export function withDecimalPoints(rows: string[][]): string[][] {
  if (!hasDecimalCommas(rows)) return rows
  const lists = new Set<number>() // columns in which a comma parts one number from the next
  for (const row of rows) {
    for (const [c, field] of row.entries()) if (LIST.test(field) && !THOUSANDS.test(field)) lists.add(c)
  }
  return rows.map(row => row.map((field, c) => (lists.has(c) ? field : withPoint(field))))
}

/** By column, the lengths of codes that begin with a zero. */
function codeLengths(rows: readonly (readonly string[])[]): Set<number>[] {
  const lengths: Set<number>[] = []
  for (const row of rows) {
    for (let c = 0; c < row.length; c++) {
      if (row[c].charCodeAt(0) !== ZERO || row[c].length < 3 || !/^0*[1-9]\d*$/.test(row[c])) continue
      lengths[c] ??= new Set()
      lengths[c].add(row[c].length)
    }
  }
  return lengths
}
const ZERO = 48

/**
 * Fields as if typed, but for codes, which stay texts. Columns repeat themselves, so what was found out of a text serves
 * all that are like it. With `rows`, 90210 is a text in a column where 02134 is one: else the column would be sorted and
 * looked up in two parts.
 */
export function fieldReader(
  rows: readonly (readonly string[])[] = [],
): (field: string, c?: number) => CellRecord {
  const codes = codeLengths(rows)
  const orders = dateOrders(rows)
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
  return (field, c = -1) => {
    if (codes[c]?.has(field.length) && /^\d+$/.test(field)) return { v: field }
    if (PADDED.test(field)) return { v: Number(field), s: { fmt: '0'.repeat(field.length) } }
    if (BARCODE.test(field)) return { v: Number(field), s: { fmt: '0' } }
    if (PLAIN_NUMBER.test(field)) return { v: Number(field) }
    if (!MAY_BE_MORE.test(field) || CODE.test(field) || isOnlyText(field)) return { v: field }
    const order = orders[c]
    const name = order ? order + field : field
    let cell = known.get(name)
    if (!cell) {
      cell = entryToCell(field, undefined, order)
      if (known.size < MOST_KEPT) known.set(name, cell)
    }
    return { ...cell }
  }
}
