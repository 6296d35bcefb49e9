// A cell's text as a value: the number that a formula counts, and what sorting compares.

import { latinNumerals } from '../../../../../common/digits'
import { textOrder } from '../../../../../common/textOrder'

const bare = (text: string) => latinNumerals(text).replace(/[,\s]/g, '')

// The browser's own reading takes almost anything with a digit for a date, "Item-1" too.
const DATE = /^(\d{4}[-/]\d\d?([-/]\d\d?)?|\d\d?[-/]\d\d?[-/](\d\d){1,2})([T ]\d.*)?$/
const DOTTED_DATE = /^\d\d?\.\d\d?\.(\d\d){1,2}$/

/** The number that a text begins with, as in "١٢٫٥ ريال". A date is none: it heads the amounts of its row or column. */
export function leadingNumber(text: string): number | null {
  const typed = latinNumerals(text).trim()
  if (DATE.test(typed) || DOTTED_DATE.test(typed)) return null
  const number = Number.parseFloat(bare(text))
  return Number.isFinite(number) ? number : null
}

/** A number, the time of a date, or else the text. */
export function sortValue(text: string): number | string {
  const number = text ? Number(bare(text)) : Number.NaN
  if (Number.isFinite(number)) return number
  const time = DATE.test(text) ? Date.parse(text) : Number.NaN
  return Number.isNaN(time) ? text : time
}

const compareTexts = textOrder({ numeric: true, sensitivity: 'base' })

export function compareValues(a: number | string, b: number | string): number {
  return typeof a === 'number' && typeof b === 'number' ? a - b : compareTexts(String(a), String(b))
}
