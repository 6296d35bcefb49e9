// Spilling: whether a formula may give several values, told from its text alone.

import { isSingle, paramAt, signatureOf } from './define'
import type { Expr } from './formula'
import { lookupFunction } from './functions'

/**
 * Cells beside such a formula may show its values, so it is worked out before they are read.
 * Where the text leaves it open the answer is true: that costs time, never a value.
 */
export function mayGiveMany(expr: Expr | null | undefined): boolean {
  if (!expr) return false
  switch (expr.type) {
    case 'value':
      return Array.isArray(expr.value)
    case 'cell':
      return false
    case 'unary':
      return expr.op === '#' || (expr.op !== '@' && mayGiveMany(expr.arg))
    case 'binary':
      return mayAnyTerm(expr)
    case 'array':
      return expr.rows.length > 1 || expr.rows[0]?.length > 1
    case 'call':
      return mayCall(expr.name, expr.args)
    default:
      return true // ranges, and whatever a name stands for
  }
}

function mayAnyTerm(expr: Expr): boolean {
  let at = expr
  while (at.type === 'binary') {
    if (at.op === ':' || at.op === ' ' || at.op === ',' || mayGiveMany(at.b)) return true
    at = at.a
  }
  return mayGiveMany(at)
}

function mayCall(name: string, args: readonly (Expr | null)[]): boolean {
  const definition = lookupFunction(name)
  if (!definition) return true
  const options = 'call' in definition ? definition.options : definition[2]
  if (options?.many) return options.many === true || options.many(args, mayGiveMany)
  return !!repeatedArguments(name, args)?.some(mayGiveMany)
}

/** The arguments that a function goes through value by value, with a result for each; null where its result is another. */
export function repeatedArguments(name: string, args: readonly (Expr | null)[]): (Expr | null)[] | null {
  const definition = lookupFunction(name)
  if (!definition || 'call' in definition || definition[2]?.many) return null
  const signature = signatureOf(definition[0])
  return args.filter((_, i) => isSingle(paramAt(signature, i)?.kind ?? ''))
}
