// Dates as slides write them.

import { uiLocale } from '../../i18n'
import type { DateFormat } from '../model'

const STYLES: Record<DateFormat, Intl.DateTimeFormatOptions> = {
  short: { dateStyle: 'short' },
  medium: { dateStyle: 'medium' },
  long: { dateStyle: 'long' },
  full: { dateStyle: 'full' },
  time: { dateStyle: 'medium', timeStyle: 'short' },
}

// Making one takes milliseconds, and every thumbnail may show a date.
const formats = new Map<DateFormat, Intl.DateTimeFormat>()

export function formatDate(format: DateFormat = 'medium', moment = new Date()): string {
  if (!formats.has(format))
    formats.set(format, new Intl.DateTimeFormat(uiLocale, STYLES[format] ?? STYLES.medium))
  return formats.get(format)!.format(moment)
}
