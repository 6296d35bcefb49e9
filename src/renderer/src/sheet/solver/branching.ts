// Branch and bound: the best answer of a linear model, in whole numbers where the conditions ask for them.

import type { Steps } from '../model/slices'
import type { LinearModel } from './linearModel'
import type { Problem, Relation } from './problem'
import { type SimplexRow, simplex } from './simplex'

const MOST_NODES = 3000

export interface Branched {
  best: number[] | 'infeasible' | 'unbounded'
  /** It stopped at its limit, with branches left that may hold something better. */
  isCut: boolean
}

export function* branchAndBound(
  { goal, nonNegative, cells, comparisons, whole, binary }: Problem,
  [objective, ...sides]: LinearModel,
): Steps<Branched> {
  // Simplex knows no negative values: a cell that may hold one is the difference of two columns.
  const columnsOf = (values: number[]) => (nonNegative ? values : values.flatMap(value => [value, -value]))
  const valuesOf = (columns: number[]) =>
    nonNegative ? columns : cells.map((_, i) => columns[2 * i] - columns[2 * i + 1])
  const limit = (index: number, op: Relation, rhs: number): SimplexRow => ({
    coefficients: columnsOf(cells.map((_, i) => (i === index ? 1 : 0))),
    op,
    rhs,
  })

  const costs = columnsOf(objective.coefficients.map(value => (goal === 'max' ? -value : value)))
  const rows = comparisons.map(
    ({ op, bound }, i): SimplexRow => ({
      coefficients: columnsOf(sides[i].coefficients),
      op,
      rhs: bound - sides[i].base,
    }),
  )
  for (const index of binary) {
    rows.push(limit(index, '<=', 1))
    if (!nonNegative) rows.push(limit(index, '>=', 0))
  }

  let best: Branched['best'] = 'infeasible'
  let least = Number.POSITIVE_INFINITY
  // A node is its further limits. A later limit on the same side of a cell is tighter, and takes the other's place.
  const open = [new Map<string, SimplexRow>()]
  for (let opened = 0; open.length && opened <= MOST_NODES; opened++) {
    const limits = open.pop()!
    const columns = yield* simplex(costs, [...rows, ...limits.values()])
    if (columns === 'unbounded' && best === 'infeasible') best = columns
    if (typeof columns === 'string') continue
    const cost = columns.reduce((total, value, j) => total + value * costs[j], 0)
    if (cost >= least - 1e-9) continue
    const values = valuesOf(columns)
    const index = [...whole].find(i => Math.abs(values[i] - Math.round(values[i])) > 1e-6)
    if (index === undefined) {
      best = values.map((value, i) => (whole.has(i) ? Math.round(value) : value))
      least = cost
      continue
    }
    const child = (op: Relation, rhs: number) => new Map(limits).set(`${index}${op}`, limit(index, op, rhs))
    open.push(child('>=', Math.ceil(values[index])), child('<=', Math.floor(values[index])))
  }
  return { best, isCut: open.length > 0 }
}
