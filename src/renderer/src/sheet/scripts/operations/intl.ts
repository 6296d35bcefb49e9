// The page's side of the small Intl that scripts have.

import { isRecord } from '../../../../../common/cleaning'
import { memberOf, type Operations, textOf } from './arguments'

/**
 * Lets a script format numbers and dates and compare texts through the page's own Intl. Locales
 * and options arrive as unknown values, so the operations first bring them into the shape that the
 * built-in methods take.
 */
type Locales = string[] | undefined
type Options = Record<string, unknown> | undefined

const MOST_LOCALES = 10

/**
 * One locale or a list both become a flat list of at most ten texts; a falsy value gives
 * undefined, which means the page's default locale.
 */
const localesOf = (value: unknown): Locales =>
  value
    ? [value]
        .flat()
        .slice(0, MOST_LOCALES)
        .map(locale => textOf(locale, 100))
    : undefined

const optionsOf = (value: unknown): Options => (isRecord(value) ? value : undefined)

const DATE_TEXTS: Record<string, (date: Date, locales: Locales, options: Options) => string> = {
  format: (date, ...how) => new Intl.DateTimeFormat(...how).format(date),
  toLocaleString: (date: Date, locales: Locales, options: Options) => date.toLocaleString(locales, options),
  toLocaleDateString: (date, ...how) => date.toLocaleDateString(...how),
  toLocaleTimeString: (date, ...how) => date.toLocaleTimeString(...how),
}

export const INTL_OPERATIONS: Operations = {
  formatNumber: (_, value, locales, options) =>
    Number(textOf(value)).toLocaleString(localesOf(locales), optionsOf(options)),
  // A null time must become NaN, since Number(null) is 0 and would show as a day in 1970. With
  // NaN, format throws a RangeError, while the toLocale methods return "Invalid Date".
  formatDate: (_, part, time, locales, options) =>
    memberOf(DATE_TEXTS, part)(new Date(Number(time ?? Number.NaN)), localesOf(locales), optionsOf(options)),
  compareTexts: (_, a, b, locales, options) =>
    textOf(a).localeCompare(textOf(b), localesOf(locales), optionsOf(options)),
}
