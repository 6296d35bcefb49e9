// Numbers as people and banks write them: with the minus in front, behind or as brackets, with a currency, and with
// thousands and decimals parted by any of the usual signs.

import { latinNumerals } from '../../../../../common/digits'
import {
  type DecimalSign,
  type DecimalSigns,
  readDigits,
  readPlain,
  type WrittenDigits,
} from '../../../../../common/writtenNumbers'
import { SYSTEM_LOCALE } from '../../../i18n/dateOrder'
import { placesOfMoney, signBefore } from './formats'

/** In numbers that other programs write on this computer. */
export const SYSTEM_DECIMAL: DecimalSign =
  new Intl.NumberFormat(SYSTEM_LOCALE).format(1.5)[1] === ',' ? ',' : '.'

/**
 * How the numbers that people type here are meant: where commas are decimal, a price of 13,266 is one of 13 dinars. Their points
 * are decimal as well, as in all that this program shows.
 */
export const TYPED_DECIMAL: DecimalSigns | undefined = SYSTEM_DECIMAL === ',' ? '.,' : undefined

export interface TypedNumber {
  value: number
  /** What shows it as it was written; none for plain digits. */
  fmt?: string
}

const SIGNS = '[$€£¥₪₺₹﷼]'
// Arabic data: recognised in what is typed.
const ARAB_CURRENCIES =
  'ر\\.س|ر\\.ق|ر\\.ع|ر\\.ي|د\\.إ|د\\.ك|د\\.أ|د\\.ب|د\\.ع|د\\.ت|د\\.ج|د\\.م|د\\.ل|ج\\.م|ج\\.س|ل\\.ل|ل\\.س'
/** Sign, currency, sign, digits, per cent, sign, currency, sign. */
const AMOUNT = new RegExp(
  `^([+-]?) ?(${SIGNS}|${ARAB_CURRENCIES}|) ?([+-]?) ?(\\d[\\d., '’]*|\\.\\d+)(%?) ?([+-]?) ?(${SIGNS}|(?:${ARAB_CURRENCIES})\\.?|) ?([+-]?)$`,
)
const BRACKETS = /^\((.+)\)$/
const LONGEST = 40

/** Null for text that is no number. Digits and signs are Latin by then; `decimal` decides what could be read in two ways. */
export function readNumber(text: string, decimal?: DecimalSigns): TypedNumber | null {
  const plain = readPlain(text, decimal)
  if (plain !== undefined) return Number.isFinite(plain) ? { value: plain } : null
  if (text.length > LONGEST || !/\d/.test(text)) return null
  const inside = BRACKETS.exec(text)?.[1]
  const found = AMOUNT.exec((inside ?? text).replace(/\s+/g, ' ').trim())
  if (!found) return null
  const [, first, before, second, written, percent, third, after, fourth] = found
  const signs = first + second + third + fourth
  const money = before || after
  if (signs.length > (inside === undefined ? 1 : 0) || (before && after) || (money && percent)) return null
  const digits = readDigits(written.trim(), decimal, !!money)
  // "3+" is a mark at school; of amounts, some banks write the plus as others the minus.
  if (!digits || (third + fourth === '+' && !digits.places)) return null
  const size = Number(digits.plain) / (percent ? 100 : 1)
  const isNegative = size > 0 && (inside !== undefined || signs === '-')
  const value = Number((isNegative ? -size : size).toPrecision(15))
  return { value, ...formatOf(digits, percent, before, after) }
}

/** Nothing that was written is hidden, such as the third decimal of a dinar. */
const MOST_SHOWN = 10

function formatOf({ places, isGrouped }: WrittenDigits, percent: string, before: string, after: string) {
  const usual = placesOfMoney((before || after).replace(/\.$/, ''))
  const decimals = places ? `.${'0'.repeat(Math.min(Math.max(places, usual), MOST_SHOWN))}` : ''
  if (percent) return { fmt: `0${decimals}%` }
  const code = `#,##0${decimals}`
  if (before) return { fmt: `"${signBefore(before)}"${code}` }
  if (after) return { fmt: `${code} "${after}"` }
  return isGrouped ? { fmt: code } : {}
}

/** Brackets, a currency or a sign may stand around the digits, but no words: "Room 1,2". */
const AROUND = String.raw`[^\p{L}\d.,]*`
const BEHIND = String.raw`(?:[eE][+-]?\d+)?[^\p{L}\d.,]*(?:\p{L}[\p{L}.]{0,4})?[^\p{L}\d.,]*`
const DECIMAL_COMMA = new RegExp(
  String.raw`^${AROUND}(?:(?:[1-9]\d{0,2}(?:[. '’]\d{3})+|\d{4,}|0),(\d+)|\d{1,3},(\d{1,2}|\d{4,}))${BEHIND}$`,
  'u',
)
const DECIMAL_POINT = new RegExp(
  String.raw`^${AROUND}(?:(?:[1-9]\d{0,2}(?:[, '’]\d{3})+|\d{4,}|0)\.\d+|\d{1,3}\.(?:\d{1,2}|\d{4,}))${BEHIND}$`,
  'u',
)
const LIST = /^\d+(?:, ?\d+){2,}$/
const THOUSANDS = /^\d{1,3}(?:,\d{3})+$/
/** Article codes or telephone numbers, rather than one number with so many digits on both sides. */
const TWO_CODES = /^\d{4,},\d{4,}$/
/** Nothing but a decimal comma follows a single zero. */
const BELOW_ONE = /^[<>+-]?0,\d{3,}$/

/**
 * What a text tells of the decimal sign of its column. Several may come together. 0,950 tells it of its whole file; as a
 * number, 3,10 would lose its zero; the comma of 1250,00 has no other meaning.
 */
export const EVIDENCE = {
  point: 1,
  comma: 2,
  commaOrList: 4,
  list: 8,
  commaEverywhere: 16,
  commaAndZero: 32,
  thousandsComma: 64,
  thousandsPoint: 128,
  commaAlone: 256,
} as const

/**
 * 0 where the text tells nothing new, `seen` being what is known already. In 1,2 the comma may also stand between two
 * numbers.
 */
export function decimalEvidence(text: string, seen = 0): number {
  const [comma, point] = [text.lastIndexOf(','), text.lastIndexOf('.')]
  if ((comma < 0 && point < 0) || text.length > LONGEST) return 0
  if (point > comma) {
    const told = comma < 0 ? EVIDENCE.point : EVIDENCE.point | EVIDENCE.thousandsComma
    return (seen & told) !== told && DECIMAL_POINT.test(text) ? told : 0
  }
  const found = DECIMAL_COMMA.exec(text)
  if (BELOW_ONE.test(text)) return EVIDENCE.comma | EVIDENCE.commaAlone | EVIDENCE.commaEverywhere
  if (TWO_CODES.test(text)) return EVIDENCE.commaOrList
  if (found?.[1]) return EVIDENCE.comma | EVIDENCE.commaAlone | (point < 0 ? 0 : EVIDENCE.thousandsPoint)
  if (found?.[2].length === 2) return EVIDENCE.comma | (found[2].endsWith('0') ? EVIDENCE.commaAndZero : 0)
  if (found) return EVIDENCE.commaOrList
  if (!LIST.test(text)) return 0
  return THOUSANDS.test(text) ? EVIDENCE.thousandsComma : EVIDENCE.list
}

/** Whether a number is another one where points alone are decimal; `decimal` is what is known of its column. */
export function hasDecimalComma(text: string, decimal?: DecimalSigns): boolean {
  if (!(decimal === ',' ? /\d[.,]\d/ : /\d,\d/).test(text)) return false
  const number = latinNumerals(text).trim()
  const read = readNumber(number, decimal)
  return !!read && read.value !== readNumber(number, '.')?.value
}

/** The same number with a decimal point, where commas are decimal; other texts stay as they are. */
export function inPlainDecimals(text: string): string {
  if (!/\d[.,]\d/.test(text) || !readNumber(latinNumerals(text).trim(), ',')) return text
  return text.replace(/\d[\d.,\s'’]*/, digits =>
    digits.replace(/[.,\s'’](?=\d)/g, sign => (sign === ',' ? '.' : ',')),
  )
}
