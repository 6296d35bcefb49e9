// Precedents: the cells that a formula names in its text, told without working it out.

import type { Expr } from './formula'

export type NamedCells = Expr & { type: 'cell' | 'range' }

const known = new WeakMap<Expr, readonly NamedCells[]>()

export function namedCells(expr: Expr): readonly NamedCells[] {
  let list = known.get(expr)
  if (!list) {
    list = writtenReferences(expr)
      .filter(each => each.type !== 'name')
      .reverse() // the engine takes them off a stack
    known.set(expr, list)
  }
  return list
}

export type WrittenReference = Expr & { type: 'cell' | 'range' | 'name' }

const written = new WeakMap<Expr, readonly WrittenReference[]>()
const withContents = new WeakMap<Expr, readonly WrittenReference[]>()

const isReference = ({ type }: Expr) => type === 'cell' || type === 'range' || type === 'name'

/** They tell where a reference lies, and never what its cells hold: one may name its own cell. */
const PLACES_ONLY = new Set(['ROW', 'ROWS', 'COLUMN', 'COLUMNS', 'AREAS'])

/**
 * Addresses, defined names and table references in the order of the text, but not what LET and LAMBDA bring in. `isRead`: only
 * those whose cells the formula reads.
 */
export function writtenReferences(root: Expr, isRead = false): readonly WrittenReference[] {
  const lists = isRead ? withContents : written
  const list = lists.get(root)
  if (list) return list
  const found: WrittenReference[] = []
  const read = (expr: Expr) => {
    const isPlace = expr.type === 'call' && !expr.callee && PLACES_ONLY.has(expr.name.toUpperCase())
    return isRead && isPlace ? expr.args.filter(arg => arg && !isReference(arg)) : partsOf(expr)
  }
  for (const { expr, isBound } of partsWithin(root, read)) {
    if (expr.type === 'cell' || expr.type === 'range') found.push(expr)
    else if (expr.type === 'name' && !isBound(expr.text)) found.push(expr)
  }
  lists.set(root, found)
  return found
}

interface Part {
  expr: Expr
  /** Whether LET or LAMBDA brings in that name there. */
  isBound: (name: string) => boolean
}

/** An expression with all that is in it, in the order of the text. */
export function* partsWithin(root: Expr, inner = partsOf): Generator<Part> {
  // A list of what is left in place of recursion: formulas nest thousands deep.
  const left: [Expr | null, bound: readonly string[]][] = [[root, []]]
  while (left.length) {
    const [expr, bound] = left.pop()!
    if (!expr) continue
    yield { expr, isBound: name => bound.includes(name.toLowerCase()) }
    const names = expr.type === 'let' ? expr.names : expr.type === 'lambda' ? expr.params : []
    const parts = inner(expr)
    for (let i = parts.length - 1; i >= 0; i--) {
      // A value of LET sees only the names before it.
      const seen = expr.type === 'let' ? names.slice(0, i) : names
      left.push([parts[i], seen.length ? [...bound, ...seen.map(name => name.toLowerCase())] : bound])
    }
  }
}

/** In the order of the text. */
function partsOf(expr: Expr): readonly (Expr | null)[] {
  switch (expr.type) {
    case 'unary':
      return [expr.arg]
    case 'binary':
      return [expr.a, expr.b]
    case 'array':
      return expr.rows.flat()
    case 'call':
      return [expr.callee, ...expr.args]
    case 'let':
      return [...expr.values, expr.body]
    case 'lambda':
      return [expr.body]
    default:
      return []
  }
}
