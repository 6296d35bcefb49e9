// Precedents: the cells that a formula names in its text, told without working it out.

import type { CellRange } from '../model/records'
import type { Bound, Expr, SheetNames } from './formula'

export interface NamedCells {
  sheet: SheetNames
  /** In a formula that stands at that place. */
  at: (r: number, c: number) => CellRange
}

const known = new WeakMap<Expr, readonly NamedCells[]>()

export function namedCells(expr: Expr): readonly NamedCells[] {
  let list = known.get(expr)
  if (!list) {
    list = collect(expr)
    known.set(expr, list)
  }
  return list
}

const place = (bound: Bound, own: number) => (bound.fixed ? bound.at : bound.at + own)

function collect(root: Expr): NamedCells[] {
  const found: NamedCells[] = []
  // A list of what is left in place of recursion: formulas nest thousands deep.
  const left: (Expr | null)[] = [root]
  while (left.length) {
    const expr = left.pop()
    switch (expr?.type) {
      case 'cell': {
        const { row, col, sheet } = expr
        found.push({
          sheet,
          at: (r, c) => ({
            top: place(row, r),
            bottom: place(row, r),
            left: place(col, c),
            right: place(col, c),
          }),
        })
        break
      }
      case 'range': {
        const { top, left: first, bottom, right, sheet } = expr
        found.push({
          sheet,
          at: (r, c) => ({
            top: Math.min(place(top, r), place(bottom, r)),
            bottom: Math.max(place(top, r), place(bottom, r)),
            left: Math.min(place(first, c), place(right, c)),
            right: Math.max(place(first, c), place(right, c)),
          }),
        })
        break
      }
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
