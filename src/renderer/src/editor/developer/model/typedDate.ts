// Dates as people type them into a date control: in the order in which it shows them.

import { latinDigits } from '../../../../../common/digits'
import { isDate, smallDatePattern } from '../../schema/plainText'

const USUAL_ORDER = 'dMy'

function orderOf(format: string): string {
  const order = [...new Set(smallDatePattern(format).replace(/ddd+|[^dMy]/g, ''))].join('')
  return order.length === 3 ? order : USUAL_ORDER
}

/** What the field holds while someone types in it. */
export function dateToType(value: string, format: string): string {
  if (!isDate(value)) return value
  const [y, M, d] = value.split('-')
  const parts: Record<string, string> = { y, M: M.padStart(2, '0'), d: d.padStart(2, '0') }
  return [...orderOf(format)].map(part => parts[part]).join('/')
}

/**
 * The date that was typed, as the control keeps it; null for what is none. A short year counts only once the field is
 * left: it may be the start of a long one.
 */
export function typedDate(typed: string, format: string, isDone = false): string | null {
  const order = orderOf(format)
  const text = latinDigits(typed).trim()
  const lengths = [...order].map(part => (part === 'y' ? (text.length === 8 ? 4 : 2) : 2))
  const together = new RegExp(`^${lengths.map(length => `(\\d{${length}})`).join('')}$`)
  const found = together.exec(text) ?? /^(\d+)\s*[-/.،, ]\s*(\d+)\s*[-/.،, ]\s*(\d+)$/.exec(text)
  if (!found) return null
  const part = (name: string) => found[order.indexOf(name) + 1]
  const year = part('y').length === 2 && isDone ? `20${part('y')}` : part('y')
  if (year.length !== 4) return null
  const [month, day] = [part('M').padStart(2, '0'), part('d').padStart(2, '0')]
  const date = new Date(`${year}-${month}-${day}T00:00:00Z`)
  // The 31st of a short month would become the 1st of the next.
  return date.getUTCDate() === Number(day) && date.getUTCMonth() === Number(month) - 1
    ? `${year}-${month}-${day}`
    : null
}
