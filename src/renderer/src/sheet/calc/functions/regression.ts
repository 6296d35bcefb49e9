// Regression: the line, or the curve of equal growth, that comes closest to numbers with any number of causes.

import { type FunctionTable, fail } from '../define'
import { needSteps } from '../effort'
import { ERR, type Rows } from '../values'
import { failOn, mean, sum } from './numbers'

/**
 * Cells are turned into observations, a model is fitted to them by least squares, and the
 * worksheet functions give back either the model or the values it foretells. `estimate` and
 * `predict` both go through `observations` and `regress`. For a curve they fit the logarithms of y
 * and raise the results again at the end, so `regress` knows straight lines alone. Inside a model
 * the factors stand in the order of the causes, with the constant last.
 */
interface Model {
  /** One factor for each cause, then the constant. */
  factors: number[]
  /**
   * In the order of `factors`; a cause that was dropped has 0.
   */
  errors: number[]
  r2: number
  /** The spread that the model leaves. */
  rest: number
  f: number
  /**
   * The observations less the factors that were really fitted, and less one for the constant.
   */
  df: number
  explained: number
  unexplained: number
}

function numbersOf(rows: Rows): number[][] {
  return rows.map(row =>
    row.map(value => {
      // Cells are not skipped, since ys and xs are matched by their place.
      failOn(value)
      return typeof value === 'number' ? value : fail()
    }),
  )
}

/** The observations: y, and for each of them its causes. Without causes these are 1, 2, 3 and so on. */
function observations(ys: Rows, xs: Rows | undefined): { y: number[]; causes: number[][] } {
  const y = numbersOf(ys).flat()
  if (!xs) return { y, causes: y.map((_, i) => [i + 1]) }
  const x = numbersOf(xs)
  const isLine = ys.length === 1 || ys[0].length === 1
  // With equal shapes there is one cause, paired cell by cell, even when the range is a block.
  if (x.length === ys.length && x[0].length === ys[0].length)
    return { y, causes: x.flat().map(value => [value]) }
  // For a column of y, each row of x is one observation: 5 by 1 with 5 by 2 makes two causes. For
  // a row of y the columns of x are the observations.
  if (isLine && ys[0].length === 1 && x.length === y.length) return { y, causes: x }
  if (isLine && ys.length === 1 && x[0].length === y.length)
    return { y, causes: y.map((_, i) => x.map(row => row[i])) }
  return fail(ERR.ref)
}

/** Least squares by turning the columns to right angles, one after the other. */
export function regress(
  y: readonly number[],
  causes: readonly (readonly number[])[],
  hasConstant: boolean,
): Model {
  const n = y.length
  const k = causes[0].length
  // Taking the means away first keeps the constant out of the fit; it is worked out from them
  // afterwards. Without a constant the middles are 0, and so it comes out as 0.
  const middles = causes[0].map((_, j) => (hasConstant ? mean(causes.map(row => row[j])) : 0))
  const middle = hasConstant ? mean(y) : 0
  const columns = middles.map((m, j) => causes.map(row => row[j] - m))
  const target = y.map(value => value - middle)
  const bases: (number[] | null)[] = []
  // `upper[i][j]` is how much of base i is in column j, summed over both turns.
  const upper = columns.map(() => new Array<number>(k).fill(0))
  columns.forEach((column, j) => {
    let rest = column
    // Twice, since the first turn leaves small errors.
    for (let turn = 0; turn < 2; turn++) {
      bases.forEach((base, i) => {
        if (!base) return
        const part = dot(base, rest)
        upper[i][j] += part
        rest = rest.map((value, at) => value - part * base[at])
      })
    }
    const length = Math.sqrt(dot(rest, rest))
    // A cause that the others explain gets no factor.
    const isNew = length > 1e-10 * Math.sqrt(dot(column, column))
    upper[j][j] = isNew ? length : 0
    bases.push(isNew ? rest.map(value => value / length) : null)
  })
  const factors = new Array<number>(k).fill(0)
  // From the last to the first, since each factor needs those after it. A dropped cause keeps the
  // factor 0.
  for (let j = k - 1; j >= 0; j--) {
    const base = bases[j]
    if (!base) continue
    let value = dot(base, target)
    for (let i = j + 1; i < k; i++) value -= upper[j][i] * factors[i]
    factors[j] = value / upper[j][j]
  }
  // For y = 3, 5, 7 and causes 1, 2, 3 the factor is 2 and the means are 5 and 2, so the constant
  // is 5 - 2 * 2 = 1.
  const constant = middle - sum(factors.map((factor, j) => factor * middles[j]))
  const gaps = target.map((value, i) => value - sum(factors.map((factor, j) => factor * columns[j][i])))
  const unexplained = dot(gaps, gaps)
  // Measured from the mean when there is a constant, otherwise from 0.
  const total = dot(target, target)
  const used = bases.filter(Boolean).length
  const df = n - used - (hasConstant ? 1 : 0)
  const variance = df > 0 ? unexplained / df : 0
  const errors = factorErrors(upper, bases, variance)
  const constantError = Math.sqrt(
    variance * ((hasConstant ? 1 / n : 0) + sum(spreadAt(upper, bases, middles).map(value => value ** 2))),
  )
  return {
    factors: [...factors, constant],
    errors: [...errors, constantError],
    r2: total ? 1 - unexplained / total : 1,
    rest: Math.sqrt(variance),
    f: (total - unexplained) / used / variance,
    df,
    explained: total - unexplained,
    unexplained,
  }
}

const dot = (a: readonly number[], b: readonly number[]) => sum(a.map((value, i) => value * b[i]))

/** Solves the triangle's transpose for one vector. */
function spreadAt(upper: number[][], bases: readonly unknown[], vector: readonly number[]): number[] {
  const result: number[] = []
  vector.forEach((value, j) => {
    let rest = value
    // Each result needs those before it, so this runs forwards, unlike the search for the factors.
    for (let i = 0; i < j; i++) rest -= upper[i][j] * result[i]
    result.push(bases[j] ? rest / upper[j][j] : 0)
  })
  return result
}

function factorErrors(upper: number[][], bases: readonly unknown[], variance: number): number[] {
  return upper.map((_, j) => {
    if (!bases[j]) return 0
    // The squared length of the solution for this unit vector is the factor's place on the
    // diagonal of the inverse of the columns' cross products.
    const unit = upper.map((__, i) => (i === j ? 1 : 0))
    return Math.sqrt(variance * sum(spreadAt(upper, bases, unit).map(value => value ** 2)))
  })
}

function estimate(
  ys: Rows,
  xs: Rows | undefined,
  hasConstant: boolean,
  hasMore: boolean,
  isCurve: boolean,
): Rows {
  const { y, causes } = observations(ys, xs)
  // Asked for before the fit starts: the work grows with the observations and with the square of
  // the causes.
  needSteps(y.length * causes[0].length ** 2)
  const model = regress(isCurve ? y.map(logarithm) : y, causes, hasConstant)
  // The sheet gets the factors with the last cause first and the constant still at the end: [m1,
  // m2, b] becomes [m2, m1, b].
  const back = (values: readonly number[]) => [...values.slice(0, -1).reverse(), values[values.length - 1]]
  const factors = back(model.factors).map(value => (isCurve ? Math.exp(value) : value))
  if (!hasMore) return [factors]
  const errors: (number | typeof ERR.na)[] = back(model.errors)
  if (!hasConstant) errors[errors.length - 1] = ERR.na
  // Fills a row to the width of the factors: two figures, then #N/A. There are always at least two
  // columns, a factor and the constant.
  const wide = (a: number, b: number) => factors.map((_, i) => (i === 0 ? a : i === 1 ? b : ERR.na))
  return [
    factors,
    errors,
    wide(model.r2, model.rest),
    wide(model.f, model.df),
    wide(model.explained, model.unexplained),
  ]
}

const logarithm = (value: number) => (value > 0 ? Math.log(value) : fail(ERR.num))

function predict(
  ys: Rows,
  xs: Rows | undefined,
  news: Rows | undefined,
  hasConstant: boolean,
  isCurve: boolean,
): Rows {
  const { y, causes } = observations(ys, xs)
  needSteps(y.length * causes[0].length ** 2)
  const { factors } = regress(isCurve ? y.map(logarithm) : y, causes, hasConstant)
  const at = (row: readonly number[]) => {
    const value = factors[factors.length - 1] + sum(row.map((x, j) => x * factors[j]))
    return isCurve ? Math.exp(value) : value
  }
  if (!news) {
    const values = causes.map(at)
    // `y` was flattened row by row, so this index gives the values the shape of ys again.
    return ys.map((row, r) => row.map((_, c) => values[r * row.length + c]))
  }
  const x = numbersOf(news)
  const k = causes[0].length
  // With a single cause each cell is a case of its own, and the answer keeps the shape of the
  // range. With more, a case is a row or a column, and the answer is one column or one row.
  if (k === 1) return x.map(row => row.map(value => at([value])))
  if (x[0].length === k) return x.map(row => [at(row)])
  return x.length === k ? [x[0].map((_, c) => at(x.map(row => row[c])))] : fail(ERR.ref)
}

/** A range left out arrives as one blank. */
const given = (rows: Rows | undefined) =>
  rows?.length === 1 && rows[0].length === 1 && rows[0][0] === null ? undefined : rows

/**
 * In each pair the last flag alone chooses between line and curve. The causes go through `given`,
 * so that a range left out reaches `observations` as undefined and becomes 1, 2, 3.
 */
export const REGRESSION: FunctionTable = {
  LINEST: [
    'r r? b~ b?',
    (ys, xs, hasConstant = true, hasMore = false) => estimate(ys, given(xs), hasConstant, hasMore, false),
    { many: true },
  ],
  LOGEST: [
    'r r? b~ b?',
    (ys, xs, hasConstant = true, hasMore = false) => estimate(ys, given(xs), hasConstant, hasMore, true),
    { many: true },
  ],
  TREND: [
    'r r? r? b~',
    (ys, xs, news, hasConstant = true) => predict(ys, given(xs), given(news), hasConstant, false),
    { many: true },
  ],
  GROWTH: [
    'r r? r? b~',
    (ys, xs, news, hasConstant = true) => predict(ys, given(xs), given(news), hasConstant, true),
    { many: true },
  ],
}
