// Missing names: what a formula names though the workbook has no such sheet, name, table, column or function.

import type { Engine } from './engine'
import { type Expr, expressionOf, parseFormula } from './formula'
import { lookupFunction } from './functions'
import { evaluate, FIELD, nameMeant, type Place, reference } from './interpreter'
import { partsWithin } from './precedents'
import { ERR, FormulaError, isError } from './values'

/** How many they are; without end for a text that is no formula. */
export function missingNames(engine: Engine, formula: string, place: Place): number {
  if (isError(parseFormula(formula))) return Number.POSITIVE_INFINITY
  let count = 0
  for (const { expr, isBound } of partsWithin(expressionOf(formula, place.row, place.col)))
    if (isMissing(engine, expr, place, isBound)) count++
  return count
}

function isMissing(engine: Engine, expr: Expr, place: Place, isBound: (name: string) => boolean): boolean {
  const { sheet } = place.cells
  switch (expr.type) {
    case 'cell':
    case 'range':
      return reference(engine, expr, place) instanceof FormulaError
    case 'name': {
      const { text } = expr
      if (isBound(text) || lookupFunction(text) || nameMeant(engine, text, sheet) || FIELD.test(text))
        return false
      const own = text.slice(text.lastIndexOf('!') + 1)
      return !engine.names.structured(own, sheet, place.row, place.col)
    }
    case 'call': {
      const { name, callee } = expr
      if (callee || isBound(name)) return false
      // It names cells by a text.
      if (name === 'INDIRECT') return evaluate(engine, expr, place) === ERR.ref
      return !lookupFunction(name) && !nameMeant(engine, name, sheet)
    }
    default:
      return false
  }
}
