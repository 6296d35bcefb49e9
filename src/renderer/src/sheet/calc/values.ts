// Formula values: what cells hold and formulas give, how one kind becomes another, and what the operators do.

import type { CellError, CellRange, CellValue } from '../model/records'
import { readTyped } from '../model/text/entry'
import type { DateOrder } from '../model/text/typedDates'
import { compareNear, FormulaError, nearlyEqual, toText } from '../model/values'
import type { Sheet } from '../model/workbook'
import type { Expr } from './formula'

export { compare, compareNear, FormulaError, isError, nearlyEqual, toText } from '../model/values'

export const ERR = {
  nil: new FormulaError('#NULL!'),
  div0: new FormulaError('#DIV/0!'),
  value: new FormulaError('#VALUE!'),
  ref: new FormulaError('#REF!'),
  name: new FormulaError('#NAME?'),
  num: new FormulaError('#NUM!'),
  na: new FormulaError('#N/A'),
  error: new FormulaError('#ERROR!'),
  data: new FormulaError('#GETTING_DATA'),
  calc: new FormulaError('#CALC!'),
  spill: new FormulaError('#SPILL!'),
} as const

export const ERROR_CODES: ReadonlyMap<string, FormulaError> = new Map(
  Object.values(ERR).map(error => [error.message, error]),
)

export function errorOf(text: string): FormulaError {
  return ERROR_CODES.get(text.toUpperCase()) ?? ERR.value
}

/** Rows of single values; the first row's length is the width. */
export type Rows = CellValue[][]

/** What a formula works with, references and functions included. */
export type Value = CellValue | Rows | Ref | Lambda

/** A block of cells before its values are read. */
export class Ref {
  readonly sheet: Sheet
  readonly range: CellRange
  /** Further blocks of a union, or of a run of sheets. */
  readonly more: readonly Ref[]

  constructor(sheet: Sheet, range: CellRange, more: readonly Ref[] = []) {
    this.sheet = sheet
    this.range = range
    this.more = more
  }
}

/** The names that LET and LAMBDA bring in, each scope seeing the one around it. */
export class Scope {
  readonly around: Scope | null
  private readonly names = new Map<string, Value | typeof OMITTED>()

  constructor(around: Scope | null) {
    this.around = around
  }

  bind(name: string, value: Value | typeof OMITTED): void {
    this.names.set(name.toLowerCase(), value)
  }

  /** Undefined for a name that nothing binds. */
  find(name: string): Value | typeof OMITTED | undefined {
    const wanted = name.toLowerCase()
    for (let scope: Scope | null = this; scope; scope = scope.around) {
      const value = scope.names.get(wanted)
      if (value !== undefined) return value
    }
    return undefined
  }
}

/** Stands for a LAMBDA's parameter to which the call gave no argument. */
export const OMITTED = Symbol('omitted')

export class Lambda {
  readonly params: readonly string[]
  readonly body: Expr | null
  readonly scope: Scope | null
  /** The name of a built-in function that was passed by name. */
  readonly native: string | null

  constructor(
    params: readonly string[],
    body: Expr | null,
    scope: Scope | null,
    native: string | null = null,
  ) {
    this.params = params
    this.body = body
    this.scope = scope
    this.native = native
  }
}

/** The top-left element of an array: a block used where one value goes. */
export function scalar(value: CellValue | Rows | undefined): CellValue {
  return (Array.isArray(value) ? value[0]?.[0] : value) ?? null
}

export function isSeveral(value: Value | undefined): value is Rows {
  return Array.isArray(value) && (value.length > 1 || (value[0]?.length ?? 0) > 1)
}

export function flat(value: CellValue | Rows): CellValue[] {
  return Array.isArray(value) ? value.flat() : [value]
}

export function gridOf(value: CellValue | Rows): Rows {
  return Array.isArray(value) ? value : [[value]]
}

/** An array of one value is that value. */
export function compact(rows: Rows): CellValue | Rows {
  return rows.length === 1 && rows[0].length === 1 ? rows[0][0] : rows
}

/** Arrays read from whole columns or rows: past their end stand blanks, not #N/A. */
const open = new WeakSet<Rows>()
export function markOpen(rows: Rows): Rows {
  open.add(rows)
  return rows
}
export const isOpen = (rows: Rows): boolean => open.has(rows)

export function map1(value: CellValue | Rows, f: (value: CellValue) => CellValue): CellValue | Rows {
  if (!Array.isArray(value)) return f(value)
  const result = value.map(row => row.map(element => f(element ?? null)))
  return open.has(value) ? markOpen(result) : result
}

/** The element at a place after broadcasting: single rows and columns repeat. */
export function elementAt(rows: Rows, r: number, c: number): CellValue {
  const row = rows.length === 1 ? rows[0] : rows[r]
  const value = row?.length === 1 ? row[0] : row?.[c]
  return value === undefined ? (open.has(rows) ? null : ERR.na) : value
}

/** The largest array that a formula may build. */
export const MAX_VALUES = 10_000_000

export function map2(
  a: CellValue | Rows,
  b: CellValue | Rows,
  f: (a: CellValue, b: CellValue) => CellValue,
): CellValue | Rows {
  if (!Array.isArray(a) && !Array.isArray(b)) return f(a, b)
  const left = gridOf(a)
  const right = gridOf(b)
  const height = Math.max(left.length, right.length)
  const width = Math.max(left[0]?.length ?? 0, right[0]?.length ?? 0)
  // A column and a row make a whole table.
  const isGrown =
    height > Math.min(left.length, right.length) && width > Math.min(left[0].length, right[0].length)
  if (isGrown && height * width > MAX_VALUES) return ERR.num
  const result: Rows = new Array(height)
  for (let r = 0; r < height; r++) {
    const row: CellValue[] = new Array(width)
    for (let c = 0; c < width; c++) row[c] = f(elementAt(left, r, c), elementAt(right, r, c))
    result[r] = row
  }
  return open.has(left) || open.has(right) ? markOpen(result) : result
}

const PLAIN_NUMBER = /^[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?$/i

export function toNumber(value: CellValue | undefined): number | CellError {
  if (typeof value === 'number') return value
  if (value === null || value === undefined) return 0
  if (typeof value === 'boolean') return value ? 1 : 0
  return typeof value === 'string' ? textToNumber(value) : value
}

/** Of the workbook whose formulas are being worked out. */
let dateOrder: DateOrder | undefined
export function readDatesIn(order: DateOrder): void {
  dateOrder = order
}

/** A text that formulas take for what it would be in a cell. */
export const readText = (text: string) => readTyped(text, { order: dateOrder })

function textToNumber(value: string): number | CellError {
  const text = value.trim()
  if (!text) return ERR.value
  if (PLAIN_NUMBER.test(text)) {
    const number = Number(text)
    return Number.isFinite(number) ? number : ERR.value
  }
  const typed = readText(text)
  return typeof typed?.value === 'number' ? typed.value : ERR.value
}

export function toNumberOrSelf(value: CellValue): CellValue {
  const number = toNumber(value)
  return typeof number === 'number' ? number : value
}

export function toBool(value: CellValue | undefined): boolean | CellError {
  if (typeof value === 'boolean') return value
  if (typeof value === 'number') return value !== 0
  if (value === null || value === undefined) return false
  if (typeof value !== 'string') return value
  const word = value.trim().toUpperCase()
  return word === 'TRUE' || (word === 'FALSE' ? false : ERR.value)
}

/** A sum that is only the rounding of its terms is 0. */
export function add(a: number, b: number): number {
  return a < 0 !== b < 0 && nearlyEqual(a, -b) ? 0 : a + b
}

type Compared = (order: number) => boolean
const COMPARISONS: Readonly<Record<string, Compared>> = {
  '=': order => order === 0,
  '<>': order => order !== 0,
  '<': order => order < 0,
  '>': order => order > 0,
  '<=': order => order <= 0,
  '>=': order => order >= 0,
}

export function operate(op: string, x: CellValue, y: CellValue): CellValue {
  if (typeof x === 'object' && x !== null) return x
  if (typeof y === 'object' && y !== null) return y
  if (op === '&') return toText(x) + toText(y)
  const test = COMPARISONS[op]
  if (test) return test(compareNear(x, y))
  const a = toNumber(x)
  if (typeof a !== 'number') return a
  const b = toNumber(y)
  if (typeof b !== 'number') return b
  return finite(calculate(op, a, b))
}

function calculate(op: string, a: number, b: number): CellValue {
  switch (op) {
    case '+':
      return add(a, b)
    case '-':
      return add(a, -b)
    case '*':
      return a * b
    case '/':
      return b === 0 ? ERR.div0 : a / b
    case '^':
      return a === 0 && b === 0 ? ERR.num : a ** b
    default:
      return ERR.value
  }
}

/** What is no finite number is #NUM!; there is no negative zero. */
export function finite(value: CellValue): CellValue {
  if (typeof value !== 'number') return value
  return Number.isFinite(value) ? value + 0 : ERR.num
}

export function intersect(a: CellRange, b: CellRange): CellRange | null {
  const range = {
    top: Math.max(a.top, b.top),
    left: Math.max(a.left, b.left),
    bottom: Math.min(a.bottom, b.bottom),
    right: Math.min(a.right, b.right),
  }
  return range.top <= range.bottom && range.left <= range.right ? range : null
}

/** Thrown by a pattern that needs more steps than it is given; the formula's result is #VALUE!. */
export class TooManySteps extends Error {}

export const hasWildcard = (text: string): boolean => /[*?~]/.test(text)
