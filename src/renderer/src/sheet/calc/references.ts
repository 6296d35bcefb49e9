// Arrays of references: what OFFSET and INDIRECT give for arrays of arguments.
//
// To most functions such an array is the values of its cells, with #VALUE! in the place of a larger block.
// Those that take one range go through the references behind it.

import type { CellError } from '../model/records'
import type { Expr } from './formula'
import type { Ref, Rows, Value } from './values'

type References = (Ref | CellError)[][]

const behind = new WeakMap<Rows, References>()

export function withReferences(rows: Rows, references: References): Rows {
  behind.set(rows, references)
  return rows
}

export const referencesIn = (value: Value): References | undefined =>
  Array.isArray(value) ? behind.get(value) : undefined

/** Whether an argument may be such an array, told from its text. */
export function mayGiveReferences(
  expr: Expr | null | undefined,
  isMany: (expr: Expr | null | undefined) => boolean,
): boolean {
  if (expr?.type !== 'call') return false
  if (expr.name === 'INDIRECT') return expr.args.some(isMany)
  return (
    expr.name === 'OFFSET' && (mayGiveReferences(expr.args[0], isMany) || expr.args.slice(1).some(isMany))
  )
}
