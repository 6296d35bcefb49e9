// Dates: functions on whole day numbers, the same in every time zone.

import { isDateFormat } from 'numfmt'
import { addMonths, calendarDate, serialOf, weekday } from '../../model/dates'
import type { CellValue } from '../../model/records'
import { type FunctionTable, fail, sound } from '../define'
import { needSteps } from '../effort'
import { ERR, type Rows, readText, toNumber } from '../values'
import { near } from './numbers'

/** 31 December 9999. */
const LAST_DAY = 2_958_465

/**
 * The limit is the end of the last day, so that day may still carry a time. NaN meets neither
 * comparison and fails as well.
 */
const valid = (serial: number) => (serial >= 0 && serial < LAST_DAY + 1 ? serial : fail(ERR.num))

/**
 * The first days count as files and number formats have them: 1 is 1 January 1900, 60 a 29 February that never was,
 * and 0 the day before the first.
 */
const FIRST_SOUND = 61
/**
 * Months count from 0 here. Serials from 1 to below 60 move up by one for `calendarDate`, the
 * counterpart of the step down in `date`.
 */
const dateOf = (serial: number) => {
  if (valid(serial) >= FIRST_SOUND - 1) return calendarDate(serial)
  return serial < 1 ? { year: 1900, month: 0, day: 0 } : calendarDate(serial + 1)
}

/** Years below 1900 count from 1900. */
function date(year: number, month: number, day: number): number {
  // 24 becomes 1924, but 1899 becomes 3799. Negative years fail even where adding 1900 would give
  // a usable one.
  const full = year < 1900 ? year + 1900 : year
  if (year < 0 || full > 9999) return fail(ERR.num)
  const serial = serialOf(full, month - 1, day)
  return valid(serial < FIRST_SOUND ? serial - 1 : serial)
}

const SECONDS = 86_400

/** Seconds since midnight, to the nearest whole one. */
const secondsOf = (serial: number) => Math.round(near(valid(serial) % 1) * SECONDS) % SECONDS

function time(hours: number, minutes: number, seconds: number): number {
  const total = hours * 3600 + minutes * 60 + seconds
  // Only the total must not be negative: 1 hour and -30 minutes make 1800 seconds. Whole days drop
  // out, so 25 hours give 3600 / 86400, one o'clock.
  return total < 0 ? fail(ERR.num) : (total % SECONDS) / SECONDS
}

/** What the clock shows, as a day number. */
function now(): number {
  // The clock is read once, so that day and time belong together even around midnight. Its local
  // fields are used, which makes this the user's own date and time.
  const clock = new Date()
  const day = serialOf(clock.getFullYear(), clock.getMonth(), clock.getDate())
  const seconds = clock.getHours() * 3600 + clock.getMinutes() * 60 + clock.getSeconds()
  return day + (seconds + clock.getMilliseconds() / 1000) / SECONDS
}

/** A date, a time or both, written as text. */
function read(text: string): number {
  const typed = readText(text)
  // A text that reads as a number is not enough: its format must be that of a date or time.
  return typeof typed?.value === 'number' && isDateFormat(typed.fmt ?? '') ? typed.value : fail()
}

// Weeks

/** Which day a week begins with (0 is Sunday), by the number that names the system. */
const WEEK_STARTS: Readonly<Record<number, number>> = {
  1: 0,
  2: 1,
  11: 1,
  12: 2,
  13: 3,
  14: 4,
  15: 5,
  16: 6,
  17: 0,
}

function weekdayNumber(serial: number, type: number): number {
  const day = weekday(valid(serial))
  // Type 3 counts from 0 for Monday to 6 for Sunday; the other types count from 1. With type 2 a
  // Sunday gives (0 - 1 + 7) % 7 + 1 = 7.
  if (type === 3) return (day + 6) % 7
  const start = WEEK_STARTS[type] ?? fail(ERR.num)
  return ((day - start + 7) % 7) + 1
}

/** The week whose Thursday lies in the year. */
function isoWeek(serial: number): number {
  // Goes back to Monday, then on to Thursday, whose year owns the week. Friday 1 January 2021
  // leads to 31 December 2020, 365 days after that year began, hence week 53.
  const thursday = Math.floor(valid(serial)) - ((weekday(serial) + 6) % 7) + 3
  return Math.floor((thursday - serialOf(calendarDate(thursday).year, 0, 1)) / 7) + 1
}

function weekNumber(serial: number, type: number): number {
  if (type === 21) return isoWeek(serial)
  const start = WEEK_STARTS[type] ?? fail(ERR.num)
  const first = serialOf(dateOf(serial).year, 0, 1)
  // The days of the first week that lie before 1 January. In 2021, a Friday start with weeks from
  // Sunday gives 5, so Sunday 3 January is (2 + 5) / 7 + 1 = week 2.
  const before = (weekday(first) - start + 7) % 7
  return Math.floor((Math.floor(serial) - first + before) / 7) + 1
}

// Working days

/** The days off, 0 being Sunday: a number that names them, or seven digits from Monday on. */
function weekend(value: CellValue | undefined): ReadonlySet<number> {
  if (value === undefined || value === null) return new Set([6, 0])
  if (typeof value === 'string') {
    // Seven days off are refused, since no working day would be left to count or to find.
    if (!/^[01]{7}$/.test(value) || value === '1111111') return fail()
    // The first digit is Monday, day 1, and the seventh wraps to Sunday, day 0: "0000011" gives 6
    // and 0.
    return new Set([...value].flatMap((digit, i) => (digit === '1' ? [(i + 1) % 7] : [])))
  }
  const type = Math.trunc(sound(toNumber(value)))
  // Pairs of neighbouring days: 1 is Saturday and Sunday, 2 Sunday and Monday, 7 Friday and
  // Saturday. From 11 (Sunday) to 17 (Saturday) a single day is off.
  if (type >= 1 && type <= 7) return new Set([(type + 5) % 7, (type + 6) % 7])
  return type >= 11 && type <= 17 ? new Set([type - 11]) : fail(ERR.num)
}

/**
 * A set of whole days, so that a holiday listed twice, or with a time, is taken off only once in
 * `workdays`.
 */
function holidaysIn(rows: Rows | undefined): ReadonlySet<number> {
  const days = new Set<number>()
  for (const value of rows?.flat() ?? []) {
    if (value !== null && value !== '') days.add(Math.floor(sound(toNumber(value))))
  }
  return days
}

/**
 * Both ends count. Any seven days in a row hold the same number of working days, so only the
 * remaining six at most are walked through. Monday to Wednesday of the next week is one week, 5,
 * plus 3, which makes 8. Holidays on days off are not subtracted again, and dates in reverse order
 * give a negative count.
 */
function workdays(from: number, to: number, off: ReadonlySet<number>, holidays: ReadonlySet<number>): number {
  const [first, last] = [Math.floor(valid(Math.min(from, to))), Math.floor(valid(Math.max(from, to)))]
  const weeks = Math.floor((last - first + 1) / 7)
  let count = weeks * (7 - off.size)
  for (let day = first + weeks * 7; day <= last; day++) if (!off.has(weekday(day))) count++
  for (const day of holidays) if (day >= first && day <= last && !off.has(weekday(day))) count--
  return from > to ? -count : count
}

/**
 * The weight of one day in the effort that `workdayAfter` announces before it starts its loop.
 */
const DAY_STEPS = 10

function workdayAfter(
  from: number,
  days: number,
  off: ReadonlySet<number>,
  holidays: ReadonlySet<number>,
): number {
  // Where six days of the week are free, it takes seven for each.
  needSteps(Math.min(Math.abs(days) * 7, LAST_DAY) * DAY_STEPS)
  // With 0 days the loop does not run, and the start comes back even if it is a day off.
  const step = Math.sign(days)
  let day = Math.floor(valid(from))
  const isFree = (serial: number) => off.has(weekday(serial)) || holidays.has(serial)
  for (let left = Math.abs(days); left > 0; ) {
    day += step
    // Also ends the search where holidays leave too few working days.
    if (day < 0 || day > LAST_DAY) return fail(ERR.num)
    if (!isFree(day)) left--
  }
  return day
}

// Spans

/** Days between two dates in a year of twelve months of 30 days. */
export function days360(from: number, to: number, isEuropean = false): number {
  const a = dateOf(from)
  const b = dateOf(to)
  let [first, last] = [a.day, b.day]
  if (isEuropean) {
    first = Math.min(first, 30)
    last = Math.min(last, 30)
  } else {
    const isEnd = (serial: number) => calendarDate(Math.floor(serial) + 1).day === 1
    // `first` must be settled before `last` is looked at: a 31st at the end becomes 30 only if the
    // span begins on the 30th or at a month's end. 31 January to 31 March gives 60, but 15 to 31
    // January gives 16.
    if (isEnd(from)) first = 30
    if (isEnd(to) && last === 31) last = first < 30 ? 31 : 30
  }
  return (b.year - a.year) * 360 + (b.month - a.month) * 30 + last - first
}

/**
 * 1900 is not a leap year here, although serial 60 stands for a 29 February in it.
 */
export const isLeap = (year: number) => (year % 4 === 0 && year % 100 !== 0) || year % 400 === 0

/**
 * The order of the dates does not matter and times are dropped, so the result is never negative.
 * The basis chooses both how days are counted and how long a year is.
 */
export function yearPart(one: number, other: number, basis = 0): number {
  const from = Math.floor(valid(Math.min(one, other)))
  const to = Math.floor(valid(Math.max(one, other)))
  switch (basis) {
    case 0:
      return us360(from, to) / 360
    case 1:
      return (to - from) / averageYear(from, to)
    case 2:
      return (to - from) / 360
    case 3:
      return (to - from) / 365
    case 4:
      return days360(from, to, true) / 360
    default:
      return fail(ERR.num)
  }
}

/** As securities count: also the last day of February stands for the 30th. */
function us360(from: number, to: number): number {
  const a = calendarDate(from)
  const b = calendarDate(to)
  const isFebruaryEnd = (serial: number) => {
    const next = calendarDate(serial + 1)
    return next.month === 2 && next.day === 1
  }
  let [first, last] = [a.day, b.day]
  // Both February tests look at the serials, not at the days already changed. 29 February 2020 to
  // 28 February 2021 becomes 30 to 30, exactly 360 days. A start raised to 30 also lets the next
  // line lower a 31st at the end.
  if (isFebruaryEnd(from) && isFebruaryEnd(to)) last = 30
  if (isFebruaryEnd(from)) first = 30
  if (last === 31 && first >= 30) last = 30
  if (first === 31) first = 30
  return (b.year - a.year) * 360 + (b.month - a.month) * 30 + last - first
}

/** The mean length of the years between two dates; within one year the length that fits. */
function averageYear(from: number, to: number): number {
  const a = calendarDate(from)
  const b = calendarDate(to)
  // The anniversary itself still counts as within one year.
  const isWithinYear =
    a.year === b.year ||
    (a.year + 1 === b.year && (a.month > b.month || (a.month === b.month && a.day >= b.day)))
  // Every calendar year touched counts in full: from 2019 to 2021 it is 1096 / 3 days.
  if (!isWithinYear) return (serialOf(b.year + 1, 0, 1) - serialOf(a.year, 0, 1)) / (b.year - a.year + 1)
  if (a.year === b.year) return isLeap(a.year) ? 366 : 365
  // Of two neighbouring years at most one is a leap year. Without one, -1 lies before any valid
  // start, so the test below gives 365.
  const leapDay = isLeap(a.year) ? serialOf(a.year, 1, 29) : isLeap(b.year) ? serialOf(b.year, 1, 29) : -1
  return leapDay >= from && leapDay <= to ? 366 : 365
}

function difference(from: number, to: number, unit: string): number {
  const [first, last] = [Math.floor(from), Math.floor(to)]
  if (first > last) return fail(ERR.num)
  const a = dateOf(first)
  const b = dateOf(last)
  // A month counts only once its day is reached: 31 January to 28 February is 0 months.
  const months = (b.year - a.year) * 12 + b.month - a.month - (b.day < a.day ? 1 : 0)
  switch (unit.toLowerCase()) {
    case 'd':
      return last - first
    case 'm':
      return months
    case 'y':
      return Math.floor(months / 12)
    case 'ym':
      return months % 12
    case 'md':
      // The month before may lack the first date's day, which then runs on past the last date.
      return b.day >= a.day ? b.day - a.day : Math.max(0, last - serialOf(b.year, b.month - 1, a.day))
    case 'yd': {
      // Counts from the latest anniversary: for 15 November 2020 to 10 January 2021 that is still
      // in 2020, which gives 56 days.
      const isLater = b.month > a.month || (b.month === a.month && b.day >= a.day)
      return last - serialOf(isLater ? b.year : b.year - 1, a.month, a.day)
    }
    default:
      return fail(ERR.num)
  }
}

/**
 * Checked twice, because the months added can lead out of the range from a valid start.
 */
const monthsOn = (serial: number, months: number) => valid(addMonths(Math.floor(valid(serial)), months))

function monthEnd(serial: number, months: number): number {
  const { year, month } = dateOf(serial)
  // Day 0 of the month after the wanted one is the wanted month's last day: one month on from
  // January asks for day 0 of March.
  return valid(serialOf(year, month + months + 1, 0))
}

/**
 * `TODAY` and `NOW` depend on the clock rather than on arguments, hence their topic. `NETWORKDAYS`
 * and `WORKDAY` pass null to `weekend` to get Saturday and Sunday, and so share their code with
 * the `.INTL` forms.
 */
export const DATES: FunctionTable = {
  DATE: ['i i i', date],
  TIME: ['i i i', time],
  TODAY: ['', () => Math.floor(now()), { topic: 'always' }],
  NOW: ['', now, { topic: 'always' }],
  DATEVALUE: ['t', text => Math.floor(read(text))],
  TIMEVALUE: ['t', text => near(read(text) % 1)],
  YEAR: ['n', serial => dateOf(serial).year],
  MONTH: ['n', serial => dateOf(serial).month + 1],
  DAY: ['n', serial => dateOf(serial).day],
  HOUR: ['n', serial => Math.floor(secondsOf(serial) / 3600)],
  MINUTE: ['n', serial => Math.floor(secondsOf(serial) / 60) % 60],
  SECOND: ['n', serial => secondsOf(serial) % 60],
  WEEKDAY: ['n i?', (serial, type = 1) => weekdayNumber(serial, type)],
  WEEKNUM: ['n i?', (serial, type = 1) => weekNumber(serial, type)],
  ISOWEEKNUM: ['n', isoWeek],
  EDATE: ['n i', monthsOn],
  EOMONTH: ['n i', monthEnd],
  DAYS: ['n n', (to, from) => Math.floor(valid(to)) - Math.floor(valid(from))],
  DAYS360: ['n n b?', days360],
  DATEDIF: ['n n t', difference],
  YEARFRAC: ['n n i?', yearPart],
  NETWORKDAYS: ['n n r?', (from, to, holidays) => workdays(from, to, weekend(null), holidaysIn(holidays))],
  'NETWORKDAYS.INTL': [
    'n n v? r?',
    (from, to, off, holidays) => workdays(from, to, weekend(off), holidaysIn(holidays)),
  ],
  WORKDAY: [
    'n i r?',
    (from, days, holidays) => workdayAfter(from, days, weekend(null), holidaysIn(holidays)),
  ],
  'WORKDAY.INTL': [
    'n i v? r?',
    (from, days, off, holidays) => workdayAfter(from, days, weekend(off), holidaysIn(holidays)),
  ],
}
