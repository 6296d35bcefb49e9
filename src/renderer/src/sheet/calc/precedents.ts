// Precedents: the cells that a formula names in its text, told without working it out.

import type { Expr } from './formula'

export type NamedCells = Expr & { type: 'cell' | 'range' }

const known = new WeakMap<Expr, readonly NamedCells[]>()

export function namedCells(expr: Expr): readonly NamedCells[] {
  let list = known.get(expr)
  if (!list) {
    list = collect(expr)
    known.set(expr, list)
  }
  return list
}

function collect(root: Expr): NamedCells[] {
  const found: NamedCells[] = []
  // A list of what is left in place of recursion: formulas nest thousands deep.
  const left: (Expr | null)[] = [root]
  while (left.length) {
    const expr = left.pop()
    switch (expr?.type) {
      case 'cell':
      case 'range':
        found.push(expr)
        break
      case 'unary':
        left.push(expr.arg)
        break
      case 'binary':
        left.push(expr.a, expr.b)
        break
      case 'array':
        left.push(...expr.rows.flat())
        break
      case 'call':
        left.push(expr.callee, ...expr.args)
        break
      case 'let':
        left.push(expr.body, ...expr.values)
        break
      case 'lambda':
        left.push(expr.body)
        break
    }
  }
  return found
}
