// Missed kinds: why a lookup finds nothing though the value stands there, as a text where a number is looked for or the reverse.

import type { CellValue } from '../model/records'
import { formattedText } from '../model/text/formats'
import type { Engine } from './engine'
import type { Expr } from './formula'
import { dereference, evaluate, type Place } from './interpreter'
import { partsWithin } from './precedents'
import { ERR, isError, Ref, scalar, toText, type Value } from './values'

/** A code is a text with zeros in front, which the number looked for has only by its format. */
export type MissedKind = 'text' | 'number' | 'code'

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

/** What a cell with a number shows by a format such as 000000; null for all others. */
function asCode(wanted: Value): string | null {
  if (!(wanted instanceof Ref)) return null
  const { v, s } = wanted.sheet.cell(wanted.range.top, wanted.range.left) ?? {}
  return typeof v === 'number' && /^00+$/.test(s?.fmt ?? '') ? formattedText(v, s!.fmt!) : null
}

/** As what the value stands there that a lookup in the expression misses; null when it misses none for its kind. */
export function missedKind(engine: Engine, root: Expr, place: Place): MissedKind | null {
  const resultOf = (expr: Expr) => scalar(dereference(engine, evaluate(engine, expr, place)))
  for (const { expr } of partsWithin(root)) {
    const search = expr.type === 'call' && !expr.callee && SEARCHES[expr.name]
    // To look for thousands of values once more would take too long.
    if (!search || !expr.args[0] || !expr.args[1] || expr.args[0].type === 'range') continue
    const finds = (wanted: Expr) => {
      const [name, ...args] = search(wanted, expr.args)
      return !isError(resultOf({ type: 'call', name, callee: null, args }))
    }
    const isThere = (value: string | number | null) => value !== null && finds({ type: 'value', value })
    // XLOOKUP may have another answer for what it does not find.
    const isMissed =
      expr.name === 'XLOOKUP' && expr.args[3] ? !finds(expr.args[0]) : resultOf(expr) === ERR.na
    if (!isMissed) continue
    const other = inOtherKind(resultOf(expr.args[0]))
    if (isThere(other)) return typeof other === 'string' ? 'text' : 'number'
    if (isThere(asCode(evaluate(engine, expr.args[0], place)))) return 'code'
  }
  return null
}
