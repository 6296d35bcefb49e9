// Cell values: errors, the text of a value, and the order of values.

import { cellOrder } from '../../../../common/textOrder'
import type { CellError, CellRecord, CellValue } from './records'
import { textKey } from './text/sameText'

/** Exactly one value of each kind exists: `===` tells errors apart. */
export class FormulaError implements CellError {
  readonly message: string

  constructor(message: string) {
    this.message = message
  }
}

export function isError(value: unknown): value is CellError {
  return value instanceof FormulaError
}

/** How a cell keeps a result. An error is a formula that gives it: as a text, it would be missing from sums of the cell. */
export const contentOf = (value: CellValue): Pick<CellRecord, 'v' | 'f'> =>
  isError(value) ? { f: `=${value.message}` } : { v: value ?? undefined }

/** Numbers with up to 15 digits, so that a number joined to a text is the same number. */
export function toText(value: CellValue | undefined): string {
  if (value === null || value === undefined) return ''
  if (typeof value === 'boolean') return value ? 'TRUE' : 'FALSE'
  if (typeof value === 'number') return numberText(value)
  return typeof value === 'string' ? value : value.message
}

function numberText(value: number): string {
  if (Number.isInteger(value) && Math.abs(value) < 1e15) return String(value)
  const [digits, exponent] = String(Number(value.toPrecision(15))).split('e')
  return exponent ? `${digits}E${exponent[0]}${exponent.slice(1).padStart(2, '0')}` : digits
}

/** Letters and accents count, their case does not. */
const inOrder = cellOrder({ sensitivity: 'accent' })

function compareTexts(a: string, b: string): number {
  const order = a === b ? 0 : inOrder(a, b)
  if (order || a === b) return order
  // Collation also takes m² for m2, and 10² for 102.
  const [left, right] = [textKey(a), textKey(b)]
  return left < right ? -1 : Number(left > right)
}

const RANKS: Readonly<Record<string, number>> = { number: 0, string: 1, boolean: 2 }
const BLANKS: Readonly<Record<string, CellValue>> = { string: '', boolean: false }

/** Numbers before texts before truth values before errors; two errors have no order, and give NaN. */
export function compare(a: CellValue, b: CellValue): number {
  if (typeof a === 'number' && typeof b === 'number') return a - b
  const left = a ?? BLANKS[typeof b] ?? 0
  const right = b ?? BLANKS[typeof a] ?? 0
  const ranks = (RANKS[typeof left] ?? 3) - (RANKS[typeof right] ?? 3)
  if (ranks) return ranks
  if (typeof left === 'string') return compareTexts(left, right as string)
  return typeof left === 'object' ? Number.NaN : Number(left) - Number(right)
}

const TINY = 2 ** -48

/** Whether two numbers differ only by what binary fractions cannot hold: 0.1 + 0.2 is 0.3. */
export function nearlyEqual(a: number, b: number): boolean {
  if (a === b) return true
  const gap = Math.abs(a - b)
  if (!(gap < Math.abs(a) * TINY && gap < Math.abs(b) * TINY)) return false
  return !(Number.isInteger(a) && Number.isInteger(b))
}

/** The order that the comparison operators see: numbers that are nearly equal are equal. */
export function compareNear(a: CellValue, b: CellValue): number {
  return typeof a === 'number' && typeof b === 'number' && nearlyEqual(a, b) ? 0 : compare(a, b)
}
