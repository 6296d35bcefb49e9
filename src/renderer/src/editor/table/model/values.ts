// The number that a formula counts in a cell.
import { latinNumerals } from '../../../../../common/digits'
import { withoutGroups } from '../../text/model/order'

const DATE = /^(\d{4}[-/]\d\d?([-/]\d\d?)?|\d\d?[-/]\d\d?[-/](\d\d){1,2})([T ]\d.*)?$/
const DOTTED_DATE = /^\d\d?\.\d\d?\.(\d\d){1,2}$/
const BEFORE_DIGITS = /^([+-]?)\s*\p{Sc}?\s*/u

/**
 * The number that a text begins with, as in "١٢٫٥ ريال" or "$12", in its first line that has one. A date is none: it
 * heads the amounts of its row or column.
 */
export function leadingNumber(text: string): number | null {
  for (const line of latinNumerals(text).split('\n')) {
    const typed = line.trim()
    if (DATE.test(typed) || DOTTED_DATE.test(typed)) continue
    const number = Number.parseFloat(withoutGroups(typed.replace(BEFORE_DIGITS, '$1')))
    if (Number.isFinite(number)) return number
  }
  return null
}
