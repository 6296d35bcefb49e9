// Definitions: how a function of formulas says what it takes and what it gives.

import type { CellError, CellValue } from '../model/records'
import type { Call } from './call'
import type { Topic } from './cells'
import type { Expr } from './formula'
import { ERR, FormulaError, isSeveral, MAX_VALUES, type Rows, scalar, type Value } from './values'

/**
 * A plain function: the kinds of its arguments, separated by blanks, and its code.
 *
 * One value, and for a range the function goes through it element by element:
 * - `n` a number, `i` a whole number (cut toward zero), `t` a text, `b` a truth value
 * - `v` any value but an error, `e` any value
 *
 * Several values at once:
 * - `r` rows of values, `l` the numbers of one argument, `c` a kept `List`, `x` the argument itself, a reference too
 * - `L` the numbers of all further arguments, `A` the same with texts as 0 and truth values as numbers,
 *   `V` all their values
 *
 * `?` the argument may be missing; `~` it may also be left empty and then counts as missing; what stands after
 * `...` repeats. An error in an argument is the result, but for `e`, `r`, `c`, `x` and `V`.
 */
export type Plain = readonly [kinds: string, run: (...args: any[]) => Result, options?: Options]

/**
 * A function that works its arguments out itself: it may need references, or only some of them. Where it asks for
 * one value or one range and is given an array of them, it is called again for each.
 */
export interface Special {
  call: (call: Call) => Value
  /** For arrays of arguments it gives an array of references. */
  givesReferences?: true
  options?: Options
}

export type Result = CellValue | Rows | undefined

export interface Options {
  /** Whether the result may be several values; for plain functions only if it may whatever they are given. */
  many?:
    | true
    | ((args: readonly (Expr | null)[], isMany: (expr: Expr | null | undefined) => boolean) => boolean)
  /** What the result depends on beside the arguments. */
  topic?: Topic
}

/** Several values where an argument at one of these places is several. */
export const manyAt = (...places: number[]): Options => ({
  many: (args, isMany) => places.some(i => isMany(args[i])),
})

export const ANY_MANY: Options = { many: (args, isMany) => args.some(isMany) }

export type FunctionTable = Readonly<Record<string, Plain | Special>>

export interface Param {
  kind: string
  isOptional: boolean
  skipsBlank: boolean
}

export interface Signature {
  params: readonly Param[]
  /** Where the repeating part starts; -1 for none. */
  repeat: number
  required: number
}

const signatures = new Map<string, Signature>()

export function signatureOf(kinds: string): Signature {
  const known = signatures.get(kinds)
  if (known) return known
  const words = kinds.split(' ').filter(Boolean)
  const repeat = words.indexOf('...')
  const params = words
    .filter(word => word !== '...')
    .map(word => ({ kind: word[0], isOptional: word.length > 1, skipsBlank: word[1] === '~' }))
  const signature = { params, repeat, required: params.filter(param => !param.isOptional).length }
  signatures.set(kinds, signature)
  return signature
}

/** The parameter that the argument at that place fills; undefined when the function takes fewer. */
export function paramAt({ params, repeat }: Signature, i: number): Param | undefined {
  if (i < params.length || repeat < 0) return params[i]
  return params[repeat + ((i - repeat) % (params.length - repeat))]
}

/** The kinds that take one value. */
export const isSingle = (kind: string): boolean => kind !== '' && 'nitbve'.includes(kind)

/** Ends a function with an error value as its result. */
export function fail(error: CellError = ERR.value): never {
  throw error
}

/** The value, or the end of the function when it is an error. */
export function sound<T>(value: T | CellError): T {
  if (typeof value === 'object' && value !== null && 'message' in value) throw value
  return value as T
}

/** One of several results: its error stands in its own place. */
export function attempt(answer: () => CellValue): CellValue {
  try {
    return answer()
  } catch (error) {
    if (error instanceof FormulaError) return error
    throw error
  }
}

/** The value in a place that holds only one: cutting an array to its first would hide the others. */
export function only(value: CellValue | Rows | undefined): CellValue {
  return isSeveral(value) ? ERR.calc : scalar(value)
}

export function makeRows(height: number, width: number, value: (r: number, c: number) => CellValue): Rows {
  if (!(height * width <= MAX_VALUES)) fail(ERR.num)
  // At their full length from the beginning: rows that grow take several times as long.
  const rows: Rows = new Array(height)
  for (let r = 0; r < height; r++) {
    const row: CellValue[] = new Array(width)
    for (let c = 0; c < width; c++) row[c] = value(r, c)
    rows[r] = row
  }
  return rows
}
