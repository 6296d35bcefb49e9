// How the times of comments and changes read.

import { uiLocale } from './words'

const FORMAT = new Intl.DateTimeFormat(uiLocale, { dateStyle: 'medium', timeStyle: 'short' })

/** Empty for what is no time. */
export function whenOf(time: string | number): string {
  const date = new Date(time)
  return date.getTime() ? FORMAT.format(date) : ''
}
