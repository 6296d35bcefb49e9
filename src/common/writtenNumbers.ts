// Numbers as people write them: which of their signs parts thousands, and which the decimals. Files, pastes, cells, number fields
// and the data of charts are all read by it.

import { latinNumerals } from './digits'

/** The sign before decimals. Where it is a point, commas part thousands or the items of a list, never decimals. */
export type DecimalSign = '.' | ','
/** Some write now one, now the other: 3,500 beside 8.58. */
export type DecimalSigns = DecimalSign | '.,'

const PLAIN = /^[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?$/i
/** Nobody parts thousands in front of an exponent. */
const COMMA_AND_EXPONENT = /^([+-]?\d+),(\d+e[+-]?\d+)$/i

/** A number without thousands, as programs write it. Undefined for all other texts. */
export function readPlain(text: string, decimal?: DecimalSigns): number | undefined {
  const scientific = decimal !== '.' && COMMA_AND_EXPONENT.exec(text)
  if (scientific) return Number(`${scientific[1]}.${scientific[2]}`)
  return PLAIN.test(text) && !(decimal === ',' && GROUPS.test(text)) ? Number(text) : undefined
}

export interface WrittenDigits {
  /** As JavaScript reads it. */
  plain: string
  /** Behind the decimal sign. */
  places: number
  isGrouped: boolean
}

/** Parts of three digits. In India those before the last have two. */
const GROUPS = /^[1-9]\d{0,2}(?:([., '’])\d{3})(?:\1\d{3})*$|^[1-9]\d?(?:,\d\d)+,\d{3}$/
/** The addresses of computers look like numbers of nine digits and more. */
const ADDRESS = /^(?:(?:1?\d?\d|2[0-4]\d|25[0-5])\.){3}(?:1?\d?\d|2[0-4]\d|25[0-5])$/

export function readDigits(written: string, decimal?: DecimalSigns, isMoney = false): WrittenDigits | null {
  const at = decimalAt(written, decimal)
  const whole = at < 0 ? written : written.slice(0, at)
  const rest = at < 0 ? '' : written.slice(at + 1)
  const isGrouped = /\D/.test(whole)
  if (!/^\d*$/.test(rest) || (isGrouped && !GROUPS.test(whole))) return null
  // 555 123 is rather a telephone number. Only in amounts, or where commas are decimal, does a space part thousands.
  if (/\s/.test(whole) && !rest && !isMoney && decimal !== ',') return null
  if (ADDRESS.test(written)) return null
  if (at >= 0 && (!rest || (written[at] === ',' && decimal === '.'))) return null
  return { plain: `${whole.replace(/\D/g, '')}.${rest}`, places: rest.length, isGrouped }
}

/** Where the decimal sign stands; -1 when there is none. */
function decimalAt(written: string, decimal: DecimalSigns = '.'): number {
  const point = written.lastIndexOf('.')
  const comma = written.lastIndexOf(',')
  const at = Math.max(point, comma)
  if (at < 0 || (point >= 0 && comma >= 0)) return at
  const sign = written[at]
  if (written.indexOf(sign) !== at) return -1
  // 1.234 and 1,234 may be either; with other digits around the sign there is only one way.
  return GROUPS.test(written) && !decimal.includes(sign) ? -1 : at
}

const NUMBER = /\p{Nd}+(?:(?:[.,٫٬]|\s(?=\p{Nd}{3}(?!\p{Nd})))\p{Nd}+)*/u

/** Where the whole part of the first number in a text ends: in front of its decimal sign, if it has one. */
export function endOfWhole(text: string): number | undefined {
  const number = NUMBER.exec(text)
  if (!number) return undefined
  const at = decimalAt(latinNumerals(number[0]).replace(/\s/g, ' '))
  return number.index + (at < 0 ? number[0].length : at)
}

const SIGN_AND_REST = /^([+-]?)\s*(.*)$/

/** A number in any digits, with nothing else around it; null for all other texts. */
export function writtenNumber(text: string, isAmount = false): number | null {
  const latin = latinNumerals(text).replace(/\s+/g, ' ').trim()
  const decimal = /[٫٬]/.test(text) ? '.' : undefined // the Arabic signs have one meaning each
  const plain = readPlain(latin, decimal)
  if (plain !== undefined) return Number.isFinite(plain) ? plain : null
  const [, sign, written] = SIGN_AND_REST.exec(latin)!
  const digits = /^[\d., '’]*\d$/.test(written) ? readDigits(written, decimal, isAmount) : null
  return digits && Number(sign + digits.plain)
}
