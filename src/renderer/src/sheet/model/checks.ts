// Checks: the small tests from which the cleaners of a workbook's records are made.

import { isRecord } from '../../../../common/cleaning'
import { type CellRange, type CellStyle, MAX_COLS, MAX_ROWS } from './records'

export type Plain = Record<string, unknown>
export type Test = (value: unknown) => boolean

export const isText: Test = value => typeof value === 'string'
export const isNumber: Test = value => Number.isFinite(value)
export const isBoolean: Test = value => typeof value === 'boolean'
export const isColor: Test = value => typeof value === 'string' && /^#[\da-f]{6}$/i.test(value)
export const isWithin = (value: unknown, end: number): value is number =>
  Number.isInteger(value) && (value as number) >= 0 && (value as number) < end
export const oneOf = (words: string): Test => {
  const known = new Set(words.split(' '))
  return value => known.has(value as string)
}
export const listOf =
  (test: Test): Test =>
  value =>
    Array.isArray(value) && value.every(test)

export function isRange(value: unknown): value is CellRange {
  if (!isRecord(value)) return false
  const { top, left, bottom, right } = value as Plain & CellRange
  const fits = isWithin(top, MAX_ROWS) && isWithin(bottom, MAX_ROWS) && isWithin(left, MAX_COLS)
  return fits && isWithin(right, MAX_COLS) && top <= bottom && left <= right
}
export const hasRange: Test = value => isRecord(value) && isRange(value.range)

/** Keeps the fields of a record that pass their test. */
export function cleanFields(value: Plain, tests: Readonly<Record<string, Test>>): Plain {
  const kept: Plain = {}
  for (const name in value) {
    if (Object.hasOwn(tests, name) && tests[name](value[name])) kept[name] = value[name]
  }
  return kept
}

const isBorder: Test = value =>
  isRecord(value) && isText(value.style) && (value.color === undefined || isColor(value.color))

export const STYLE: Readonly<Record<keyof CellStyle, Test>> = {
  fmt: isText,
  font: isText,
  size: value => isNumber(value) && (value as number) > 0,
  b: isBoolean,
  i: isBoolean,
  u: isBoolean,
  ul: oneOf('double singleAccounting doubleAccounting'),
  strike: isBoolean,
  script: oneOf('super sub'),
  color: isColor,
  fill: isColor,
  pat: value => isRecord(value) && isText(value.type) && (value.color === undefined || isColor(value.color)),
  grad: value => isRecord(value) && isColor(value.from) && isColor(value.to) && isNumber(value.angle),
  ha: oneOf('left center right fill justify centerContinuous distributed'),
  va: oneOf('top middle bottom justify distributed'),
  indent: isNumber,
  jd: isBoolean,
  wrap: isBoolean,
  shrink: isBoolean,
  dir: oneOf('ltr rtl'),
  rot: isNumber,
  unlocked: isBoolean,
  hiddenF: isBoolean,
  check: isBoolean,
  bt: isBorder,
  bb: isBorder,
  bl: isBorder,
  br: isBorder,
  bd: isBorder,
  bu: isBorder,
}

/** The schemes that a click on a link may open. */
export const SAFE_LINK = /^(?:https?|mailto):/i
/** A link to cells of the same workbook, such as "#Journal!A6". */
export const PLACE_LINK = /^#[^#\n]{1,300}$/
export const isCellLink = (text: string): boolean => SAFE_LINK.test(text) || PLACE_LINK.test(text)

/** Whether a name can be a key of a stored record: Yjs refuses the one, and loses the other. */
export const isStorableName = (name: string): boolean => name !== 'constructor' && name !== '__proto__'
