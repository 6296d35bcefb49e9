// Missed kinds: why a lookup gives #N/A though the value stands there, as a text where a number is looked for or the reverse.

import type { CellValue } from '../model/records'
import type { Engine } from './engine'
import type { Expr } from './formula'
import { dereference, evaluate, type Place } from './interpreter'
import { partsWithin } from './precedents'
import { ERR, isError, scalar, toText } from './values'

type Args = readonly (Expr | null)[]

const [NONE, ONE]: Expr[] = [0, 1].map(value => ({ type: 'value', value }))

/** For each lookup the function and the arguments that look for another value in the same place, and only for that value. */
const SEARCHES: Readonly<Record<string, (wanted: Expr, args: Args) => [string, ...Args]>> = {
  VLOOKUP: (wanted, [, table]) => ['VLOOKUP', wanted, table, ONE, NONE],
  HLOOKUP: (wanted, [, table]) => ['HLOOKUP', wanted, table, ONE, NONE],
  MATCH: (wanted, [, list]) => ['MATCH', wanted, list, NONE],
  XMATCH: (wanted, [, list]) => ['XMATCH', wanted, list],
  XLOOKUP: (wanted, [, list]) => ['XMATCH', wanted, list],
}

/** The same digits as a value of the other kind; null where there is none, as for 0050. */
function inOtherKind(value: CellValue): string | number | null {
  if (typeof value === 'number') return toText(value)
  const text = typeof value === 'string' ? value.trim() : ''
  return toText(Number(text)) === text ? Number(text) : null
}

/** As what the value stands there that a lookup in the expression misses; null when it misses none for its kind. */
export function missedKind(engine: Engine, root: Expr, place: Place): 'text' | 'number' | null {
  const resultOf = (expr: Expr) => scalar(dereference(engine, evaluate(engine, expr, place)))
  for (const { expr } of partsWithin(root)) {
    const search = expr.type === 'call' && !expr.callee && SEARCHES[expr.name]
    if (!search || !expr.args[0] || !expr.args[1] || resultOf(expr) !== ERR.na) continue
    const other = inOtherKind(resultOf(expr.args[0]))
    if (other === null) continue
    const [name, ...args] = search({ type: 'value', value: other }, expr.args)
    if (!isError(resultOf({ type: 'call', name, callee: null, args })))
      return typeof other === 'string' ? 'text' : 'number'
  }
  return null
}
