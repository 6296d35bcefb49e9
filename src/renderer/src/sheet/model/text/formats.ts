// Formats: how a value looks in its cell, and the number formats that people choose from.

import {
  addLocale,
  format,
  formatColor,
  getFormatFromId,
  getLocale,
  isDateFormat,
  isValidFormat,
} from 'numfmt'
import { isEnglish, PARSE_LOCALE, SHORT_DATE, SYSTEM_LOCALE, SYSTEM_ORDER } from '../../../i18n/dateOrder'
import { LEVANTINE_MONTHS } from '../dates'
import type { CellStyle, CellValue, Color } from '../records'
import { toText } from '../values'
import {
  digitsOf,
  hasSmallExponent,
  hideOwnDigits,
  hijriCodes,
  rendererCode,
  showOwnDigits,
} from './formatCodes'
import { type QuickWriter, quickWriter } from './plainNumbers'

export interface ShownValue {
  text: string
  /** The alignment of the value's kind, where the cell sets none. */
  align: 'left' | 'center' | 'right'
  number: boolean
  /** Given by the section of the number format that applied. */
  color?: Color
  /** A star in the format fills the room between two parts of the text with a character. */
  filled?: FilledText
}

export interface FilledText {
  parts: readonly [string, string]
  by: string
}

export { isEnglish, PARSE_LOCALE, SHORT_DATE, SYSTEM_LOCALE, SYSTEM_ORDER }

export const DATE_TIME = `${SHORT_DATE} h:mm`
export const SYSTEM_REGION = /-([A-Z]{2})\b/.exec(SYSTEM_LOCALE)?.[1] ?? ''

// The Levant's months belong to its languages, such as that of Jordan. All else is as in Arabic: what is not named here
// would be English.
for (const tag of ['ar-JO', 'ar-SY', 'ar-LB', 'ar-IQ'])
  addLocale({ ...getLocale('ar'), mmmm: [...LEVANTINE_MONTHS], mmm: [...LEVANTINE_MONTHS] }, tag)
const isLevantine = ['JO', 'SY', 'LB', 'IQ', 'PS'].includes(SYSTEM_REGION)

/** The date format with Arabic names: those of the computer's region, or of the Levant. */
export const arabicDates = (code: string, levantine = isLevantine): string =>
  `[$-${levantine ? '2C01' : 'C01'}]${code}`

/** The same for any format: one that names no months, days or halves of the day stays as it is. */
export const arabicNames = (code: string): string =>
  !hasNames(code) || /\[\$[^\]]*-/.test(code) ? code : arabicDates(code)

/** A date format that people choose here: its names are in the interface's language. */
export const ownDates = (code: string): string => (isEnglish ? code : arabicNames(code))

const hasNames = (code: string): boolean =>
  /mmm|ddd|a\/p|am\/pm/i.test(code.replace(/"[^"]*"|\\./g, '')) && isDateFormat(code)

/** A format as people know it, whatever the language of its names. */
export const withoutLanguage = (code: string): string => code.replace(/^\[\$-[^\]]*\]/, '')

// Arabic data: what currencies are written with.
const CURRENCIES: Readonly<Record<string, string>> = {
  JO: 'د.أ',
  SA: 'ر.س',
  AE: 'د.إ',
  KW: 'د.ك',
  QA: 'ر.ق',
  BH: 'د.ب',
  OM: 'ر.ع',
  YE: 'ر.ي',
  IQ: 'د.ع',
  SY: 'ل.س',
  LB: 'ل.ل',
  EG: 'ج.م',
  SD: 'ج.س',
  LY: 'د.ل',
  TN: 'د.ت',
  DZ: 'د.ج',
  MA: 'د.م',
  PS: '₪',
  IL: '₪',
  GB: '£',
  JP: '¥',
  TR: '₺',
  IN: '₹',
  ...Object.fromEntries('AT BE CY DE ES FI FR GR IE IT MT NL PT'.split(' ').map(region => [region, '€'])),
}

/** A currency's sign as it stands before the digits: letters with a space. */
export const signBefore = (symbol: string): string => (/\p{L}$/u.test(symbol) ? `${symbol} ` : symbol)

const IN_THOUSANDTHS = ['JO', 'KW', 'BH', 'OM', 'LY', 'TN'].map(region => CURRENCIES[region])

/** The usual decimals of a currency: a dinar of Jordan has 1,000 fils, a dollar 100 cents. */
export const placesOfMoney = (symbol: string): number => (IN_THOUSANDTHS.includes(symbol.trim()) ? 3 : 2)

/** The sign of the computer's region. */
export const OWN_CURRENCY = signBefore(CURRENCIES[SYSTEM_REGION] ?? '$')
/** An amount in the currency of the region, without its sign. */
export const AMOUNT = `#,##0.${'0'.repeat(placesOfMoney(OWN_CURRENCY))}`
export const MONEY = `"${OWN_CURRENCY}"${AMOUNT}`
export const LONG_DATE = ownDates('dddd, d mmmm yyyy')
export const TIME = ownDates('h:mm:ss AM/PM')

/** `sign` in its quotes, or nothing; `places` begins with the point. */
export function accounting(sign: string, places: string): string {
  return `_(${sign}* #,##0${places}_);_(${sign}* (#,##0${places});_(${sign}* "-"??_);_(@_)`
}

export const NUMBER_FORMATS = [
  { id: 'general', label: 'عام', code: 'General' },
  { id: 'number', label: 'رقم', code: '#,##0.00' },
  { id: 'currency', label: 'عملة', code: MONEY },
  { id: 'accounting', label: 'محاسبة', code: accounting(`"${OWN_CURRENCY}"`, AMOUNT.slice('#,##0'.length)) },
  { id: 'short-date', label: 'تاريخ قصير', code: SHORT_DATE },
  { id: 'long-date', label: 'تاريخ طويل', code: LONG_DATE },
  { id: 'time', label: 'وقت', code: TIME },
  { id: 'percent', label: 'نسبة مئوية', code: '0.00%' },
  { id: 'fraction', label: 'كسر', code: '# ?/?' },
  { id: 'scientific', label: 'علمي', code: '0.00E+00' },
  { id: 'text', label: 'نص', code: '@' },
] as const

/** What the colour words of number formats look like here. */
export const COLORS: Readonly<Record<string, Color>> = {
  red: '#c00000',
  blue: '#0000ff',
  green: '#008000',
  black: '#000000',
  white: '#ffffff',
  magenta: '#ff00ff',
  yellow: '#ffff00',
  cyan: '#00ffff',
}

/** A format code, read once for all the values that it shows. */
interface Writer {
  /** As the renderer takes it. */
  code: string
  isValid: boolean
  hasSmallExponent: boolean
  hijri: ((serial: number) => string) | null
  digits: ((text: string) => string) | null
  quick: QuickWriter | null
  /** Every drawing asks for every visible cell, so the renderer writes a number once for each code. */
  texts: Map<number, string>
  /** The same for formats with a star, with a mark where its character fills the cell. */
  filled: Map<number, string>
}

const writers = new Map<string, Writer>()
const FORMATTED_LIMIT = 20_000
let formatted = 0

function writerOf(own: string): Writer {
  const known = writers.get(own)
  if (known) return known
  const digits = digitsOf(own)
  const code = digits ? hideOwnDigits(rendererCode(own)) : rendererCode(own)
  const isValid = isValidFormat(code)
  const writer: Writer = {
    code,
    isValid,
    hasSmallExponent: hasSmallExponent(own),
    hijri: isValid ? hijriCodes(code) : null,
    digits,
    quick: null,
    texts: new Map(),
    filled: new Map(),
  }
  countCached()
  writers.set(own, writer)
  return writer
}

function countCached(): void {
  if (++formatted <= FORMATTED_LIMIT) return
  formatted = 0
  writers.clear()
}

export const isValidCode = (code: string): boolean => writerOf(code).isValid

/** Whether any number in that format may show the text: all but dates show only the letters of their code. */
export function mayShowInNumber(text: string, code = 'General'): boolean {
  const writer = writerOf(code)
  if (!writer.isValid || isDateFormat(writer.code)) return true
  const known = `${code.replace(/general/gi, '').toLowerCase()}e`
  return (text.toLowerCase().match(/\p{L}/gu) ?? []).every(letter => known.includes(letter))
}

function numberText(value: number, code: string): string {
  // A code or an account that stands in a cell for texts reads as it was typed, not as 4.03983E+12.
  if (code === '@' && Number.isInteger(value)) return toText(value)
  const writer = writerOf(code)
  writer.quick ??= quickWriter(writer.code, sample => render(code, sample, ''))
  let text = writer.quick(value) ?? writer.texts.get(value)
  if (text === undefined) {
    text = render(code, value, String(value))
    writer.texts.set(value, text)
    countCached()
  }
  return text
}

function render(code: string, value: number | string, otherwise: string): string {
  try {
    return isValidCode(code) ? writeValue(value, code) : otherwise
  } catch {
    return otherwise // a code that the renderer cannot use: the plain value says more than an error
  }
}

const FILL_MARK = '\u0001'

/** Null where no star fills the cell. */
function filledText(value: number, code: string): FilledText | null {
  if (!code.includes('*')) return null
  const writer = writerOf(code)
  let text = writer.filled.get(value)
  if (text === undefined) {
    text = writer.isValid ? writeValue(value, code, false, FILL_MARK) : ''
    writer.filled.set(value, text)
    countCached()
  }
  const at = text.indexOf(FILL_MARK)
  return at < 0 ? null : { parts: [text.slice(0, at), text.slice(at + 2)], by: text[at + 1] }
}

const ELAPSED = /\[(?:h+|m+|s+)\]/i
/** Between sections: no semicolon in quotes or after a backslash. */
const SECTIONS = /(?:"[^"]*"|\\.|[^;"\\])*/y

const FRACTION = /^#+ (\?{1,3})\/\?{1,3}$/

/** The nearest fraction whose denominator has so many digits: the renderer gives up on small ones, such as 1/9. */
function fractionText(value: number, digits: number): string {
  const size = Math.abs(value)
  const whole = Math.floor(size)
  const rest = size - whole
  let best = { n: 0, d: 1, error: rest }
  for (let d = 1; d < 10 ** digits; d++) {
    const n = Math.round(rest * d)
    const error = Math.abs(rest - n / d)
    if (error < best.error - 1e-12) best = { n, d, error }
  }
  const { n, d } = best
  const sign = value < 0 && (whole || n) ? '-' : ''
  if (!n || n === d) return sign + String(whole + n / d)
  return `${sign}${whole || ''} ${n}/${d}`
}

/** The text of a value in a valid format; `throws` where it has none in that format, such as a date before all dates. */
export function writeValue(value: number | string, code: string, throws = false, fillChar = ''): string {
  const writer = writerOf(code)
  if (typeof value !== 'number') {
    const text = writeSections(value, writer.code, throws)
    return writer.digits ? showOwnDigits(text) : text
  }
  const digits = FRACTION.exec(code)?.[1].length
  if (digits) return fractionText(value, digits)
  let text = writeSections(value, writer.hijri?.(value) ?? writer.code, throws, fillChar)
  if (writer.hasSmallExponent) text = text.replace(/(?<=[\d. ])E(?=[+-]?\d)/, 'e')
  return writer.digits ? showOwnDigits(writer.digits(text)) : text
}

function writeSections(value: number | string, code: string, throws: boolean, fillChar = ''): string {
  const write = (section: string, what: number | string) =>
    format(section, what, { nbsp: false, throws, fillChar })
  // The renderer takes negative hours, minutes and seconds apart as if they were the time of a day before.
  if (typeof value !== 'number' || value >= 0 || !ELAPSED.test(code) || /\[[<>=]/.test(code))
    return write(code, value)
  SECTIONS.lastIndex = 0
  const first = SECTIONS.exec(code)?.[0] ?? ''
  SECTIONS.lastIndex = first.length + 1
  const second = first.length < code.length ? (SECTIONS.exec(code)?.[0] ?? '') : null
  if (second === null || second.includes('@')) return `-${write(first, -value)}`
  return second && write(second, -value)
}

function sectionColor(code: string, value: number): Color | undefined {
  if (!code.includes('[')) return undefined
  try {
    const color = formatColor(writerOf(code).code, value)
    return color === null || color === undefined
      ? undefined
      : (COLORS[String(color).toLowerCase()] ?? String(color))
  } catch {
    return undefined // colour words in a language that the renderer does not know
  }
}

/** The text alone of what `display` gives, for those who go through whole sheets. */
export function formattedText(value: CellValue, code = 'General'): string {
  if (typeof value === 'number') return numberText(value, code || 'General')
  if (typeof value !== 'string') return toText(value)
  return code !== '@' && code.includes('@') ? render(code, value, value) : value
}

/** `autoFormat` serves a cell without a format of its own, such as one whose formula gives a date. */
export function display(value: CellValue, style?: CellStyle, autoFormat?: string): ShownValue {
  const code = style?.fmt || autoFormat || 'General'
  const text = formattedText(value, code)
  if (typeof value !== 'number') {
    const isText = value === null || value === undefined || typeof value === 'string'
    return { text, align: isText ? 'left' : 'center', number: false }
  }
  const color = sectionColor(code, value)
  const filled = filledText(value, code)
  return { text, align: 'right', number: true, ...(color && { color }), ...(filled && { filled }) }
}

/** A shorter text of a General number that fits the width, or null. `measure` gives a text's width. */
export function fitNumber(
  value: number,
  fmt: string | undefined,
  width: number,
  measure: (text: string) => number,
): string | null {
  if (fmt && fmt !== 'General') return null
  const general = numberText(value, 'General')
  if (measure(general) <= width) return general
  const size = Math.abs(value)
  const shorter = [9, 8, 7, 6, 5, 4, 3, 2, 1, 0]
  const fixed = (digits: number) => String(Number(value.toFixed(digits)))
  const exponent = (digits: number) => value.toExponential(Math.max(0, digits - 4)).replace(/\.?0*e/, 'E')
  const isPlain = size < 1e11 && (size >= 1e-4 || size === 0)
  const texts = [
    ...(isPlain ? shorter.map(fixed) : []),
    ...(size >= 1e5 || !isPlain ? shorter.map(exponent) : []),
  ]
  return texts.find(text => measure(text) <= width) ?? null
}

/** The code that shows a number with fixed decimals as General showed it. */
export function generalAsFixed(value: CellValue): string {
  if (typeof value !== 'number') return '0'
  const [, decimals = '', power] = /(?:\.(\d+))?(E.*)?$/.exec(numberText(value, 'General')) ?? []
  const fixed = decimals ? `0.${'0'.repeat(Math.min(10, decimals.length))}` : '0'
  return power ? `${fixed}E+00` : fixed
}

/** The format code with one decimal place more or fewer in every section that has decimals. */
export function stepDecimals(fmt: string | undefined, value: CellValue, delta: 1 | -1): string {
  const code = !fmt || fmt === 'General' ? generalAsFixed(value) : fmt
  let done = false // in the section under way
  return code.replace(DECIMALS, (part, whole: string | undefined, zeros = '') => {
    if (part === ';') done = false
    if (done || !whole) return part
    done = true
    const count = Math.max(0, zeros.length + delta)
    return count ? `${whole}.${'0'.repeat(count)}` : whole
  })
}
/** Text, brackets and single characters that are no digits, the end of a section, and whole digits with decimals. */
const DECIMALS = /"[^"]*"?|\[[^\]]*\]|[\\_*].|;|(?<![.0])(0+)(?:\.(0*))?/g

/** The code of a built-in format number; dates in the computer's own order. */
export function builtIn(id: number | undefined): string | undefined {
  if (id === undefined || id === null) return undefined
  if (id === 14) return SHORT_DATE
  if (id === 22) return DATE_TIME
  try {
    return getFormatFromId(id) ?? undefined
  } catch {
    return undefined // no such built-in format
  }
}
