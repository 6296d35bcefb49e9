// How lists show where a file is and when it changed.

import { tr, uiLocale } from '../i18n'

export const DAY_MS = 86_400_000
const MINUTE_MS = 60_000

const format = (options: Intl.DateTimeFormatOptions) => new Intl.DateTimeFormat(uiLocale, options)
const CLOCK = { hour: 'numeric', minute: '2-digit' } as const
const FORMATS = {
  exact: format({ dateStyle: 'short', timeStyle: 'short' }),
  clock: format(CLOCK),
  weekday: format({ weekday: 'long', ...CLOCK }),
  dayAndMonth: format({ day: 'numeric', month: 'long' }),
  fullDate: format({ day: 'numeric', month: 'long', year: 'numeric' }),
}

export const midnightOf = (time: number) => new Date(time).setHours(0, 0, 0, 0)

export const exactDate = (time: number): string => FORMATS.exact.format(time)

export function friendlyDate(time: number, now = Date.now()): string {
  if (now - time < MINUTE_MS) return tr('الآن')
  const midnight = midnightOf(now)
  if (time >= midnight) return FORMATS.clock.format(time)
  if (time >= midnight - 6 * DAY_MS) return FORMATS.weekday.format(time)
  const sameYear = new Date(time).getFullYear() === new Date(now).getFullYear()
  return (sameYear ? FORMATS.dayAndMonth : FORMATS.fullDate).format(time)
}

const partsOf = (path: string) => path.split(/[\\/]/).filter(Boolean)

/** The folder without the user's own part of its path: Documents » Reports. */
export function shortFolder(folder: string): string {
  const own = folder.replace(/^(?:[a-z]:[\\/]users|\/home)[\\/][^\\/]+(?:[\\/]|$)/i, '')
  return partsOf(own || folder).join(' » ') || folder
}

export const lastPart = (path: string): string => partsOf(path).at(-1) ?? path
