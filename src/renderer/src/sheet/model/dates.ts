// Date serials: whole days counted from 30 December 1899 as day 0, on a calendar without time zones.

export { ARABIC_MONTHS, ENGLISH_MONTHS, LEVANTINE_MONTHS } from '../../../../common/months'

const DAY = 86_400_000
const DAY_0 = Date.UTC(1899, 11, 30)

export interface CalendarDate {
  year: number
  /** Counted from 0. */
  month: number
  day: number
}

export function calendarDate(serial: number): CalendarDate {
  const date = new Date(DAY_0 + Math.floor(serial) * DAY)
  return { year: date.getUTCFullYear(), month: date.getUTCMonth(), day: date.getUTCDate() }
}

/** Months and days past their end run on into the next. */
export function serialOf(year: number, month: number, day: number): number {
  const date = new Date(0)
  date.setUTCFullYear(year, month, day)
  return Math.round((date.getTime() - DAY_0) / DAY)
}

/** 0 is Sunday. */
export function weekday(serial: number): number {
  return (((Math.floor(serial) + 6) % 7) + 7) % 7
}

/** The part of a serial that 15 digits leave open. */
const BEYOND_15 = 6e-15

/**
 * The whole millisecond that a serial stands for, where only its last digits differ, as of programs that save 15 digits: spans
 * of the same length would not be equal.
 */
export function exactMoment(serial: number): number {
  const exact = Math.round(serial * DAY) / DAY
  return Math.abs(exact - serial) <= BEYOND_15 * Math.abs(serial) ? exact : serial
}

/** A text such as 2026-01-15 as a serial; undefined for any other text, and for days that no month has. */
export function dateSerial(text: string): number | undefined {
  const [, year, month, day] = /^\s*(\d{4})-(\d{1,2})-(\d{1,2})\s*$/.exec(text)?.map(Number) ?? []
  if (!year) return undefined
  const serial = serialOf(year, month - 1, day)
  const date = calendarDate(serial)
  return date.month === month - 1 && date.day === day ? serial : undefined
}

export type DateUnit = 'day' | 'weekday' | 'month' | 'year'

/** A date moved by a step; a day that the new month lacks runs on into the next. */
export function stepDate(serial: number, unit: DateUnit, step: number): number {
  if (unit === 'day') return serial + step
  if (unit === 'weekday') return stepWeekdays(serial, step)
  const { year, month, day } = calendarDate(serial)
  return unit === 'month' ? serialOf(year, month + step, day) : serialOf(year + step, month, day)
}

function stepWeekdays(serial: number, step: number): number {
  let left = Math.abs(Math.trunc(step))
  let at = serial
  while (left > 0) {
    at += Math.sign(step)
    const day = weekday(at)
    if (day !== 0 && day !== 6) left--
  }
  return at
}

/** The same day some months on, or the month's last day: 31 January, 28 February, 31 March. */
export function addMonths(serial: number, months: number): number {
  const { year, month, day } = calendarDate(serial)
  const lastDay = calendarDate(serialOf(year, month + months + 1, 0)).day
  return serialOf(year, month + months, Math.min(day, lastDay))
}
