// Dates in a column of texts, as a sheet shows them or people type them, compared by their days.

import { latinNumerals } from '../../../../../common/digits'
import { PARSE_LOCALE } from '../../../i18n/dateOrder'
import { hijriDay } from './hijri'

/** Where months have names of their own, and English ones in short: September is Sept in Britain alone. */
const NAMING = ['ar-EG', 'ar-JO', 'ar-DZ', 'ar-MA', 'ar-TN', 'en-GB', 'en-US']

const plainLetters = (text: string) => text.toLowerCase().replace(/[أإآ]/g, 'ا').replace(/\p{M}/gu, '')

function monthNames(): Map<string, number> {
  const names = new Map<string, number>()
  for (const locale of NAMING)
    for (const month of ['long', 'short'] as const) {
      const format = new Intl.DateTimeFormat(locale, { month, timeZone: 'UTC' })
      for (let at = 0; at < 12; at++) names.set(plainLetters(format.format(Date.UTC(2000, at))), at + 1)
    }
  return names
}

let months: Map<string, number> | undefined

const SIGNS = '[/.-]'
const YEAR_FIRST = new RegExp(`^(\\d{4})${SIGNS}(\\d{1,2})${SIGNS}(\\d{1,2})$`)
/** "1.3." and "1/3" are days of this year. */
const IN_NUMBERS = new RegExp(`^(\\d{1,2})(${SIGNS})(\\d{1,2})(?:\\2(\\d{4}|\\d\\d)?)?$`)
/** Perhaps with the day of the week in front. */
const WITH_NAME =
  /^(?:\p{L}+[,،]?\s+)?(?:(\d{1,2})[\s-]+(\p{L}[\p{L}\s]*?)|(\p{L}+)\s+(\d{1,2})),?(?:[\s-]+(\d{4}|\d\d))?$/u
const TIME = /(?:^|[\sT]+)(\d{1,2}):(\d\d)(?::(\d\d))?(?:\s*([ap]m|ص|م))?$/i

const plain = (text: string) => latinNumerals(text).trim().replace(TIME, '')

const LATEST_SHORT_YEAR = 29 // '29 is in this century, '30 in the last

function yearOf(written: string | undefined): number {
  if (!written) return new Date().getFullYear()
  const year = Number(written)
  if (written.length > 2) return year
  return year + (year > LATEST_SHORT_YEAR ? 1900 : 2000)
}

/** In ms; not a number for what is no date. */
export function dateIn(text: string, isMonthFirst: boolean): number {
  const written = plain(text)
  const iso = YEAR_FIRST.exec(written)
  if (iso) return dayOf(Number(iso[1]), Number(iso[2]), Number(iso[3]))
  const [, first, , second, year] = IN_NUMBERS.exec(written) ?? []
  if (first) {
    const [day, month] = isMonthFirst ? [second, first] : [first, second]
    const date = dayOf(yearOf(year), Number(month), Number(day))
    return Number.isNaN(date) ? dayOf(yearOf(year), Number(day), Number(month)) : date // 30/6 has one meaning
  }
  const named = WITH_NAME.exec(written)
  if (!named) return Number.NaN
  months ??= monthNames()
  const month = months.get(plainLetters(named[2] ?? named[3]))
  return month ? dayOf(yearOf(named[5]), month, Number(named[1] ?? named[4])) : Number.NaN
}

/** What dates of both calendars are compared by, in ms. */
export function comparedDay(text: string, isMonthFirst: boolean): number {
  const day = dateIn(text, isMonthFirst)
  return Number.isNaN(day) ? hijriDay(text) : day
}

function dayOf(year: number, month: number, day: number): number {
  const date = new Date(Date.UTC(year, month - 1, day))
  return date.getUTCMonth() === month - 1 && date.getUTCDate() === day ? date.getTime() : Number.NaN
}

/** In ms since midnight; 0 for a date alone. */
export function timeIn(text: string): number {
  const [, hours, minutes, seconds = 0, half] = TIME.exec(latinNumerals(text).trim()) ?? []
  if (!hours) return 0
  const hour = half ? (Number(hours) % 12) + (/^[pم]/i.test(half) ? 12 : 0) : Number(hours)
  return ((hour * 60 + Number(minutes)) * 60 + Number(seconds)) * 1000
}

/** Whether dates such as 3/4/2026 in a column begin with the month: what one leaves open, the others tell. */
export function isMonthFirst(column: readonly string[]): boolean {
  const isDay = (at: 1 | 3) => column.some(text => Number(IN_NUMBERS.exec(plain(text))?.[at]) > 12)
  return isDay(3) || (PARSE_LOCALE === 'en-US' && !isDay(1))
}
