// Formula values: what cells hold and formulas give, written as text and put in order.

import type { CellError, CellValue } from '../model/records'

export function isError(value: unknown): value is CellError {
  return value instanceof Error
}

/** Numbers with up to 15 digits, so that a number joined to a text is the same number. */
export function toText(value: CellValue): string {
  if (value === null || value === undefined) return ''
  if (typeof value === 'boolean') return value ? 'TRUE' : 'FALSE'
  if (typeof value === 'number') return String(Number(value.toPrecision(15))).replace('e', 'E')
  return typeof value === 'string' ? value : value.message
}

/** Letters and accents count, their case does not. */
const texts = new Intl.Collator(undefined, { sensitivity: 'accent' })

const RANKS: Readonly<Record<string, number>> = { number: 0, string: 1, boolean: 2 }
const BLANKS: Readonly<Record<string, CellValue>> = { string: '', boolean: false }

/** Numbers before texts before truth values before errors; two errors have no order, and give NaN. */
export function compare(a: CellValue, b: CellValue): number {
  const left = a ?? BLANKS[typeof b] ?? 0
  const right = b ?? BLANKS[typeof a] ?? 0
  const ranks = (RANKS[typeof left] ?? 3) - (RANKS[typeof right] ?? 3)
  if (ranks) return ranks
  if (typeof left === 'string') return texts.compare(left, right as string)
  return typeof left === 'object' ? Number.NaN : Number(left) - Number(right)
}
