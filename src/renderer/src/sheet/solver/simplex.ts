// The simplex method in two phases, with Bland's rule against going round in circles.

import type { Steps } from '../model/slices'
import type { Relation } from './problem'

export interface SimplexRow {
  coefficients: readonly number[]
  op: Relation
  rhs: number
}

const EPSILON = 1e-9
const MOST_PIVOTS = 20_000
const TURNED: Record<Relation, Relation> = { '<=': '>=', '>=': '<=', '=': '=' }

/** Its columns: the program's variables, the slacks, the artificial ones, and last the right-hand side. */
class Tableau {
  readonly rows: Float64Array[] = []
  /** The basic column of each row. */
  readonly basis: number[] = []
  readonly firstArtificial: number
  readonly last: number

  constructor(variables: number, program: readonly SimplexRow[]) {
    const ops = program.map(({ op, rhs }) => (rhs < 0 ? TURNED[op] : op))
    this.firstArtificial = variables + ops.filter(op => op !== '=').length
    this.last = this.firstArtificial + ops.filter(op => op !== '<=').length
    let [slack, artificial] = [variables, this.firstArtificial]
    program.forEach(({ coefficients, rhs }, i) => {
      const row = new Float64Array(this.last + 1)
      row.set(rhs < 0 ? coefficients.map(value => -value) : coefficients)
      row[this.last] = Math.abs(rhs)
      if (ops[i] === '>=') row[slack++] = -1
      const basic = ops[i] === '<=' ? slack++ : artificial++
      row[basic] = 1
      this.rows.push(row)
      this.basis.push(basic)
    })
  }

  /** The objective row of these costs, with the basic columns priced out. */
  objectiveOf(costs: readonly number[], from: number): Float64Array {
    const objective = new Float64Array(this.last + 1)
    objective.set(costs, from)
    this.rows.forEach((row, i) => {
      eliminate(objective, row, this.basis[i])
    })
    return objective
  }

  pivot(at: number, column: number): void {
    const row = this.rows[at]
    const factor = row[column]
    for (let j = 0; j < row.length; j++) row[j] /= factor
    for (const other of this.rows) if (other !== row) eliminate(other, row, column)
    this.basis[at] = column
  }

  /** Only columns below `limit` may enter. False when no optimum is reached. */
  *minimise(objective: Float64Array, limit: number): Steps<boolean> {
    for (let pivots = 0; pivots < MOST_PIVOTS; pivots++) {
      const column = objective.findIndex(value => value < -EPSILON)
      if (column < 0 || column >= limit) return true
      const at = this.leavingRow(column)
      if (at < 0) return false
      this.pivot(at, column)
      eliminate(objective, this.rows[at], column)
      yield
    }
    return false
  }

  private leavingRow(column: number): number {
    let [leaving, least] = [-1, Number.POSITIVE_INFINITY]
    this.rows.forEach((row, i) => {
      if (row[column] <= EPSILON) return
      const ratio = row[this.last] / row[column]
      const isTie = Math.abs(ratio - least) <= 1e-12
      if (isTie ? this.basis[i] < this.basis[leaving] : ratio < least) [leaving, least] = [i, ratio]
    })
    return leaving
  }

  /** Phase one: brings the artificial columns to 0 and out of the basis. */
  *findFeasible(): Steps<boolean> {
    const { firstArtificial, last } = this
    if (last === firstArtificial) return true
    const objective = this.objectiveOf(new Array(last - firstArtificial).fill(1), firstArtificial)
    // What rounding leaves of the right-hand sides grows with them.
    const tolerance = Math.max(1e-7, -objective[last] * 1e-13)
    if (!(yield* this.minimise(objective, last)) || objective[last] < -tolerance) return false
    this.rows.forEach((row, i) => {
      if (this.basis[i] < firstArtificial) return
      const column = row.findIndex(value => Math.abs(value) > EPSILON)
      if (column >= 0 && column < firstArtificial) this.pivot(i, column)
    })
    return true
  }
}

/** Subtracts the multiple of `row` that leaves 0 in the column, in which `row` holds 1. */
function eliminate(from: Float64Array, row: Float64Array, column: number): void {
  const factor = from[column]
  if (factor) for (let j = 0; j < from.length; j++) from[j] -= factor * row[j]
}

/** The values, all at or above 0, that make the costs least. */
export function* simplex(
  costs: readonly number[],
  rows: readonly SimplexRow[],
): Steps<number[] | 'infeasible' | 'unbounded'> {
  const tableau = new Tableau(costs.length, rows)
  if (!(yield* tableau.findFeasible())) return 'infeasible'
  if (!(yield* tableau.minimise(tableau.objectiveOf(costs, 0), tableau.firstArtificial))) return 'unbounded'
  const values = costs.map(() => 0)
  tableau.basis.forEach((column, i) => {
    if (column < costs.length) values[column] = tableau.rows[i][tableau.last]
  })
  return values
}
