// Formats: how a value looks in its cell, and the number formats that people choose from.

import { format, formatColor, getFormatFromId, isDateFormat, isValidFormat } from 'numfmt'
import {
  digitsOf,
  hasSmallExponent,
  hideOwnDigits,
  hijriCodes,
  rendererCode,
  showOwnDigits,
} from './formatCodes'
import { type QuickWriter, quickWriter } from './plainNumbers'
import type { CellStyle, CellValue, Color } from './records'
import { toText } from './values'

export interface ShownValue {
  text: string
  /** The alignment of the value's kind, where the cell sets none. */
  align: 'left' | 'center' | 'right'
  number: boolean
  /** Given by the section of the number format that applied. */
  color?: Color
}

function systemLocale(): string {
  try {
    return new Intl.DateTimeFormat().resolvedOptions().locale || 'en-US'
  } catch {
    return 'en-US' // the platform does not know its locale
  }
}

// Fixed when the page starts: a change of the computer's settings counts from the next start.
export const SYSTEM_LOCALE = systemLocale()
/** How typed dates are read: month before day only on a US English computer. */
export const PARSE_LOCALE = /^en-US|^en$/i.test(SYSTEM_LOCALE) ? 'en-US' : 'en-GB'
export const SHORT_DATE = PARSE_LOCALE === 'en-US' ? 'm/d/yyyy' : 'd/m/yyyy'
export const DATE_TIME = `${SHORT_DATE} h:mm`
export const LONG_DATE = 'dddd, d mmmm yyyy'
export const TIME = 'h:mm:ss AM/PM'

export const NUMBER_FORMATS = [
  { id: 'general', label: 'عام', code: 'General' },
  { id: 'number', label: 'رقم', code: '#,##0.00' },
  { id: 'currency', label: 'عملة', code: '"$"#,##0.00' },
  { id: 'accounting', label: 'محاسبة', code: '_("$"* #,##0.00_);_("$"* (#,##0.00);_("$"* "-"??_);_(@_)' },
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

const ELAPSED = /\[(?:h+|m+|s+)\]/i
/** Between sections: no semicolon in quotes or after a backslash. */
const SECTIONS = /(?:"[^"]*"|\\.|[^;"\\])*/y

/** The text of a value in a valid format; `throws` where it has none in that format, such as a date before all dates. */
export function writeValue(value: number | string, code: string, throws = false): string {
  const writer = writerOf(code)
  if (typeof value !== 'number') {
    const text = writeSections(value, writer.code, throws)
    return writer.digits ? showOwnDigits(text) : text
  }
  let text = writeSections(value, writer.hijri?.(value) ?? writer.code, throws)
  if (writer.hasSmallExponent) text = text.replace(/(?<=[\d. ])E(?=[+-]?\d)/, 'e')
  return writer.digits ? showOwnDigits(writer.digits(text)) : text
}

function writeSections(value: number | string, code: string, throws: boolean): string {
  const write = (section: string, what: number | string) => format(section, what, { nbsp: false, throws })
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
  return { text, align: 'right', number: true, ...(color && { color }) }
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
  const exponent = size >= 1e11 || (size < 1e-4 && size > 0)
  for (let digits = 9; digits >= 0; digits--) {
    const text = exponent
      ? value.toExponential(Math.max(0, digits - 4)).replace(/\.?0*e/, 'E')
      : String(Number(value.toFixed(digits)))
    if (measure(text) <= width) return text
  }
  return null
}

/** The code that shows a number with fixed decimals as General showed it. */
export function generalAsFixed(value: CellValue): string {
  if (typeof value !== 'number') return '0'
  const decimals = /\.(\d+)/.exec(String(value))?.[1].length ?? 0
  return decimals ? `0.${'0'.repeat(Math.min(10, decimals))}` : '0'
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
