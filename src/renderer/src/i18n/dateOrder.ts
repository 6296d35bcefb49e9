// The order of day and month in dates written as numbers alone.

import { english } from './words'

export type DateOrder = 'en-US' | 'en-GB' // 'en-US' has the month first

function systemLocale(): string {
  try {
    return new Intl.DateTimeFormat().resolvedOptions().locale || 'en-US'
  } catch {
    return 'en-US' // the platform does not know its locale
  }
}

// Fixed when the page starts: a change of the computer's settings counts from the next start.
export const SYSTEM_LOCALE = systemLocale()
/** A worker has no storage to read the interface language from: whoever starts it gives it as its name. */
export const isEnglish =
  typeof document === 'undefined' ? (globalThis as { name?: string }).name !== 'ar' : english
/** How other programs on this computer read dates in numbers. */
export const SYSTEM_ORDER: DateOrder = /^en-US|^en$/i.test(SYSTEM_LOCALE) ? 'en-US' : 'en-GB'
/** How typed dates are read: month before day only in the English interface of a US English computer. */
export const PARSE_LOCALE: DateOrder = isEnglish ? SYSTEM_ORDER : 'en-GB'
export const SHORT_DATE = PARSE_LOCALE === 'en-US' ? 'm/d/yyyy' : 'd/m/yyyy'
