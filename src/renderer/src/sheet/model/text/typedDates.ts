// Dates as people type them: in either order of day and month, and with the names of months and days in Arabic.

import { parseValue } from 'numfmt'
import type { DateOrder } from '../../../i18n/dateOrder'
import { arabicDates, arabicNames, builtIn, isEnglish, ownDates, PARSE_LOCALE, SHORT_DATE } from './formats'

export type { DateOrder }

const otherOrder = (order: DateOrder): DateOrder => (order === 'en-US' ? 'en-GB' : 'en-US')

export const shortDateIn = (order: DateOrder): string => (order === 'en-US' ? 'm/d/yyyy' : 'd/m/yyyy')

/** The order of a date format in numbers, such as dd/mm/yyyy; undefined for all others. */
export function orderOf(code = ''): DateOrder | undefined {
  const letters = code.replace(/"[^"]*"|\[[^\]]*\]/g, '')
  if (/^[^a-z]*d{1,2}[^a-z]+m{1,2}(?![a-z])/i.test(letters)) return 'en-GB'
  return /^[^a-z]*m{1,2}[^a-z]+d{1,2}(?![a-z])/i.test(letters) ? 'en-US' : undefined
}

/** The orders of day and month that are known of the dates around a text, or of its workbook. */
export interface DateOrders {
  order?: DateOrder
  /** Of those with dots: they have the day in front unless they show otherwise, whatever the order of the others is. */
  dottedOrder?: DateOrder
  /** Whether dots part days there, as in 1.12.26, or the numbers of headings, as in 10.11.12. */
  hasDottedDays?: boolean
}

/** What dates in this format tell of one that is typed among them. */
export function ordersUnder(code = ''): DateOrders {
  const order = orderOf(code)
  return order && /[dm]\.[dm]/i.test(code) ? { order, dottedOrder: order, hasDottedDays: true } : { order }
}

const ENGLISH = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec']
// Arabic data: the months as they are typed, without hamzas, in the Mashreq, the Maghreb and elsewhere.
const MONTHS =
  'يناير فبراير مارس ابريل مايو يونيو يوليو اغسطس سبتمبر اكتوبر نوفمبر ديسمبر|جانفي فيفري مارس افريل ماي جوان جويليه اوت سبتمبر اكتوبر نوفمبر ديسمبر|يناير فبراير مارس ابريل ماي يونيه يوليه غشت شتنبر اكتوبر نونبر دجنبر'
// Arabic data: the months of the Levant.
const LEVANTINE =
  'كانون_الثاني شباط اذار نيسان ايار حزيران تموز اب ايلول تشرين_الاول تشرين_الثاني كانون_الاول'

const listed = (lists: string): [string, string][] =>
  lists
    .split('|')
    .flatMap(list => list.split(' ').map((name, i): [string, string] => [name.replace('_', ' '), ENGLISH[i]]))
const USUAL = new Map(listed(MONTHS))
const EASTERN = new Map(listed(LEVANTINE))
// The longer ones first, and whole words alone.
const NAMES = [...USUAL.keys(), ...EASTERN.keys()].sort((a, b) => b.length - a.length).join('|')
const MONTH = new RegExp(`(?<!\\p{L})(?:${NAMES})(?!\\p{L})`, 'u')
const WEEKDAY = /^\s*(?:الاحد|الاثنين|الثلاثاء|الاربعاء|الخميس|الجمعه|السبت)\s*[،,]?\s*(?=\d)/

const plainLetters = (text: string) =>
  text.replace(/[أإآ]/g, 'ا').replace(/ة/g, 'ه').replace(/ـ/g, '').replace(/\s+/g, ' ')

/** Arabic data: before and after noon, as a word or its first letter. */
const HALF_OF_DAY = /(\d)\s*([صم])(?:باحا|ساء)?$/
const TANWEEN = /\u064b/g

/** What a month's name makes of a built-in format. */
const NAMED: Readonly<Record<string, string>> = {
  'd-mmm-yy': 'd mmmm yyyy',
  'd-mmm': 'd mmmm',
  'mmm-yy': 'mmmm yyyy',
}

/** The built-in format of a date that was typed in numbers alone: the interface's language names its month. */
const inOwnNames = (fmt: string): string => ownDates(isEnglish ? fmt : (NAMED[fmt] ?? fmt))

/** What "3/12" is shown in where no date stands above. */
export const DAY_AND_MONTH = inOwnNames('d-mmm')

/** Longer texts are no numbers and no dates. */
const LONGEST = 100

interface TypedDate {
  value: number
  fmt?: string
}

/** Parts of a second behind hours, or minutes alone, as instruments write them. */
const FRACTION = /(\d:\d\d:\d\d|^\d{1,2}:\d\d)[.,](\d{1,3})$/
/** No format shows more of them. */
const LONGER_FRACTION = /\d:\d\d[.,]\d{4}/

/** The seconds of a time that stands in a cell with this format, in full. */
export const secondsCode = (fmt = ''): string => (/s\.0/i.test(fmt) ? 'ss.000' : 'ss')

/** The parser would take a list such as 1001,1002 for one number. */
const NO_DATE = /^[\d.,]+$/

/** A date is shown in the order in which it is read: whoever types its digits again has the same day. */
function parseIn(text: string, locale: string): TypedDate | null {
  if (NO_DATE.test(text) || LONGER_FRACTION.test(text)) return null
  const parsed = parseValue(text.replace(FRACTION, '$1.$2'), { locale })
  // A time that no format shows, such as 12:70, is no time.
  if (typeof parsed?.value !== 'number' || (parsed.formatId === undefined && text.includes(':'))) return null
  const { value } = parsed
  const fraction = FRACTION.exec(text)?.[2].replace(/\d/g, '0')
  // The built-in format would show no more than minutes and seconds.
  const day = shortDateIn(locale === 'en-US' ? locale : 'en-GB')
  const hours = value < 1 ? 'h' : /^\d+:/.test(text) ? '[h]' : `${day} h`
  const minutes = /:.*:/.test(text) ? `${hours}:mm` : 'mm'
  if (fraction) return { value, fmt: `${minutes}:ss.${fraction}` }
  return { value, fmt: builtIn(parsed.formatId)?.replace(SHORT_DATE, day) }
}

/** A date that makes sense in the other order alone. */
const readInOther = (text: string, order: DateOrder): TypedDate | null =>
  /\d\D+\d/.test(text) ? parseIn(text, otherOrder(order)) : null

export function isInOtherOrder(text: string, order: DateOrder): boolean {
  const date = withSlashes(text) ?? text
  return /^\d{1,2}\D\d{1,2}(?:\D|$)/.test(date) && !parseIn(date, order) && !!readInOther(date, order)
}

/** The first group is a date with two digits for its year, or the number of a heading. */
const DOTTED = /^(?:(\d{1,2}\.\d{1,2}\.\d\d)|\d{1,2}\.\d{1,2}\.\d{4}|\d{4}\.\d{1,2}\.\d{1,2})(?=$| )/

/**
 * A date whose parts stand between dots, as the parser reads it; null for any other text. By itself, 10.11.12 is one, and
 * 1.2.10 rather a heading's number.
 */
function withSlashes(text: string, hasDottedDays?: boolean): string | null {
  const [date, short] = DOTTED.exec(text) ?? []
  if (!date || (short && !(hasDottedDays ?? short.length === 8))) return null
  return date.replaceAll('.', '/') + text.slice(date.length)
}

/** Whoever writes dots puts the day first, wherever the computer stands. */
function readDotted(text: string, order: DateOrder = 'en-GB'): TypedDate | null {
  const date = parseIn(text, order) ?? parseIn(text, otherOrder(order))
  return date && { ...date, fmt: date.fmt?.replace(/([dm])\/([dm])\/(?=yyyy)/, '$1$1.$2$2.') }
}

/** SEP7, DEC1: genes and articles. Whoever means a day or a year puts something between, or writes all four digits. */
const NAMED_CODE = /^[a-z]+\d{1,2}$/i

/** Hours that were worked in months: the parser knows them with two digits. */
const MANY_HOURS = /^(\d{3,4}):([0-5]\d)(?::([0-5]\d))?$/
export const MOST_HOURS = 9999

function readHours(text: string): TypedDate | null {
  const [, hours, minutes, seconds = 0] = MANY_HOURS.exec(text) ?? []
  if (!hours) return null
  return { value: (Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds)) / 86_400, fmt: '[h]:mm:ss' }
}

/** Times and fractions too. A date that fits only one order is read in that order. */
export function readDate(
  text: string,
  { order, dottedOrder, hasDottedDays }: DateOrders = {},
): TypedDate | null {
  if (text.length > LONGEST || NAMED_CODE.test(text)) return null
  const dotted = withSlashes(text, hasDottedDays)
  return readHours(text) ?? (dotted ? readDotted(dotted, dottedOrder) : readWritten(text, order))
}

function readWritten(text: string, order: DateOrder = PARSE_LOCALE): TypedDate | null {
  if (!/[\u0621-\u064a]/.test(text)) {
    // "June 6" is a day, and only "June 2006" a month.
    const locale = /^[a-z]+\.? \d{1,2}$/i.test(text) ? 'en-US' : order
    const date = parseIn(text, locale) ?? readInOther(text, locale)
    return date?.fmt && !/[a-z]/i.test(text) ? { ...date, fmt: inOwnNames(date.fmt) } : date
  }
  const plain = plainLetters(text).replace(WEEKDAY, '')
  const month = MONTH.exec(plain)?.[0]
  if (!month) {
    // The letters for before and after noon are read by the Arabic locale alone.
    const time =
      parseIn(text, order) ?? parseIn(text.replace(TANWEEN, '').replace(HALF_OF_DAY, '$1 $2'), 'ar')
    return time?.fmt ? { ...time, fmt: arabicNames(time.fmt) } : time
  }
  const date = readDate(plain.replace(month, USUAL.get(month) ?? EASTERN.get(month)!), { order })
  const named = date?.fmt && NAMED[date.fmt]
  return named ? { ...date, fmt: arabicDates(named, EASTERN.has(month)) } : date
}
