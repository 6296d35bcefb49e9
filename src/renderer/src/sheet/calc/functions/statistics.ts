// Statistics: counts, averages, spreads, ranks and percentiles of numbers, and how two rows of them go together.

import type { CellValue } from '../../model/records'
import { nearlyEqual } from '../../model/values'
import type { Call } from '../call'
import { type FunctionTable, fail } from '../define'
import { mayGiveReferences } from '../references'
import { ERR, FormulaError, Ref, type Rows, toNumber } from '../values'
import { ascending, deviations, mean, near, pairs, sum } from './numbers'

/**
 * Reduced instead of spread into Math.min, since a long range could exceed the number of arguments
 * a call can take.
 */
const least = (numbers: readonly number[]) =>
  numbers.reduce((a, b) => Math.min(a, b), Number.POSITIVE_INFINITY)
const most = (numbers: readonly number[]) =>
  numbers.reduce((a, b) => Math.max(a, b), Number.NEGATIVE_INFINITY)
/**
 * An empty list gives 0 here, not the infinity that the reduction starts from.
 */
export const minimum = (numbers: readonly number[]) => (numbers.length ? least(numbers) : 0)
export const maximum = (numbers: readonly number[]) => (numbers.length ? most(numbers) : 0)

/** Without `isAll` the numbers are a sample. */
export function variance(numbers: readonly number[], isAll: boolean): number {
  // A sample divides by one less than its length, so a single number fails with div0 as a sample
  // but not as the whole.
  const n = numbers.length - (isAll ? 0 : 1)
  return n > 0 ? deviations(numbers) / n : fail(ERR.div0)
}

const spread = (isAll: boolean) => (numbers: readonly number[]) => Math.sqrt(variance(numbers, isAll))
const varianceOf = (isAll: boolean) => (numbers: readonly number[]) => variance(numbers, isAll)

// Counts

/** In ranges only numbers count; what is typed in the formula counts when it reads as one. */
function count(call: Call): number {
  let total = 0
  for (let i = 0; i < call.args.length; i++) {
    const value = call.evaluated(i)
    const take = (element: CellValue) => {
      if (typeof element === 'number') total++
    }
    // Elements of ranges and arrays are tested by type alone, while a lone value goes through
    // toNumber first. An error is left out of the count and does not become the result.
    if (value instanceof Ref) call.engine.forValues(value, take)
    else if (Array.isArray(value)) value.flat().forEach(take)
    else if (!(value instanceof FormulaError) && typeof toNumber(value as CellValue) === 'number') total++
  }
  return total
}

function countFilled(call: Call): number {
  let total = 0
  for (let i = 0; i < call.args.length; i++) {
    const value = call.evaluated(i)
    const take = (element: CellValue) => {
      // Only null is left out: empty texts and errors count as filled. A lone argument that is
      // neither a range nor an array counts whatever it holds.
      if (element !== null) total++
    }
    if (value instanceof Ref) call.engine.forValues(value, take)
    else if (Array.isArray(value)) value.flat().forEach(take)
    else total++
  }
  return total
}

function countBlank(call: Call): number {
  const { range, more } = call.reference(0)
  // The size below is worked out from one rectangle, so a reference with further areas is refused.
  if (more.length) fail()
  let filled = 0
  // Filled cells are counted and taken from the area, so cells that are not visited still count as
  // blank, as do empty texts. In a range of 10 by 2 with 3 filled cells the result is 17.
  call.engine.forValues(call.reference(0), value => {
    if (value !== null && value !== '') filled++
  })
  return (range.bottom - range.top + 1) * (range.right - range.left + 1) - filled
}

// Ranks

/** The value at a place between the sorted numbers, counted from 0. */
function between(sorted: readonly number[], at: number): number {
  const low = Math.floor(near(at))
  const part = near(at) - low
  // Place 1.5 in 10, 20, 40 gives 20 + 0.5 * 20 = 30. A whole place returns early, because at the
  // last number there is no next one to read.
  return part ? sorted[low] + part * (sorted[low + 1] - sorted[low]) : sorted[low]
}

function percentile(numbers: readonly number[], k: number): number {
  if (!numbers.length || k < 0 || k > 1) return fail(ERR.num)
  // The smallest number stands at 0 and the largest at 1. For 1, 2, 3, 4 and k = 0.25 the place is
  // 3 * 0.25 = 0.75, which gives 1.75.
  return between(ascending(numbers), (numbers.length - 1) * k)
}

function percentileInside(numbers: readonly number[], k: number): number {
  // The ends lie outside the numbers here: for 1, 2, 3, 4 and k = 0.25 the place is 5 * 0.25 - 1 =
  // 0.25, which gives 1.25, while k = 0.1 falls at -0.5 and fails. An empty list fails for every
  // k.
  const at = near((numbers.length + 1) * k) - 1
  return at < 0 || at > numbers.length - 1 ? fail(ERR.num) : between(ascending(numbers), at)
}

const quarter = (q: number) => (q < 0 || q > 4 ? fail(ERR.num) : q / 4)

/** `ends` is 1 where the smallest and largest number do not count as 0 and 1. */
function percentRank(numbers: readonly number[], x: number, digits: number, ends: 0 | 1): number {
  const sorted = ascending(numbers)
  if (!sorted.length || x < sorted[0] || x > sorted[sorted.length - 1]) return fail(ERR.na)
  if (digits < 1) return fail(ERR.num)
  // The range check above guarantees a match. If it is the first number it equals x, so `below` is
  // never used while undefined.
  const at = sorted.findIndex(number => number >= x)
  const below = sorted[at - 1]
  // For 3 in 1, 2, 4 the place is 1 + (3 - 2) / (4 - 2) = 1.5. The rank is then 1.5 / 2 = 0.75, or
  // 2.5 / 4 = 0.625 when `ends` is 1.
  const place = sorted[at] === x ? at : at - 1 + (x - below) / (sorted[at] - below)
  // A single number without `ends` would be 0 / 0, so it is set to 1.
  const rank = sorted.length === 1 && !ends ? 1 : (place + ends) / (sorted.length - 1 + 2 * ends)
  // Digits are cut off, not rounded: two thirds to 3 digits is 0.666.
  return Math.floor(near(rank * 10 ** digits)) / 10 ** digits
}

function nth(numbers: readonly number[], k: number, isLarge: boolean): number {
  // A fractional k moves up to the next whole one, so 1.5 asks for the second number.
  const at = Math.ceil(near(k))
  if (at < 1 || at > numbers.length) return fail(ERR.num)
  const sorted = ascending(numbers)
  return isLarge ? sorted[sorted.length - at] : sorted[at - 1]
}

function rank(x: number, numbers: readonly number[], order: number, isAverage: boolean): number {
  let before = 0
  let same = 0
  for (const number of numbers) {
    // Equality is tested first, so a number that differs from x only by a rounding error ties with
    // it and is not counted as before it.
    if (nearlyEqual(number, x)) same++
    else if (order ? number < x : number > x) before++
  }
  if (!same) return fail(ERR.na)
  // For 3 in 5, 3, 3, 1 with order 0, one number is before and two are the same: the rank is 2, or
  // 2.5 as the average of places 2 and 3. An x that is not in the list has failed above.
  return before + 1 + (isAverage ? (same - 1) / 2 : 0)
}

/** The numbers met most often, more than once, in the order of the range. */
function modes(numbers: readonly number[]): number[] {
  const counts = new Map<number, number>()
  for (const number of numbers) counts.set(number, (counts.get(number) ?? 0) + 1)
  // The set leaves only distinct counts, which are few even for a very long list, so they can be
  // spread. The 0 covers an empty list, which then fails like one without repeats.
  const top = Math.max(0, ...new Set(counts.values()))
  return top < 2 ? fail(ERR.na) : [...counts.keys()].filter(number => counts.get(number) === top)
}

function trimmed(numbers: readonly number[], part: number): number {
  if (part < 0 || part >= 1) return fail(ERR.num)
  // As many are cut from each end: 10 numbers with a part of 0.25 give 1.25, so one goes from
  // either side and 8 remain.
  const cut = Math.floor(near((numbers.length * part) / 2))
  return mean(ascending(numbers).slice(cut, numbers.length - cut))
}

function frequency(data: readonly number[], bounds: readonly number[]): Rows {
  // Places are sorted and not the bounds themselves, so the counts can be returned in the order in
  // which the bounds were given.
  const order = bounds.map((_, i) => i).sort((a, b) => bounds[a] - bounds[b])
  const counts = new Array<number>(bounds.length + 1).fill(0)
  for (const number of data) {
    let low = 0
    let high = order.length
    while (low < high) {
      const middle = (low + high) >> 1
      // Finds the first bound that is not below the number, so a number equal to a bound belongs
      // to it. Of equal bounds the first gets all the counts, because the sort is stable.
      if (bounds[order[middle]] < number) low = middle + 1
      else high = middle
    }
    // With bounds 20, 10 the number 15 lands on 20 and raises counts[0]. Past the largest bound
    // order[low] is undefined, and the extra last count is used.
    counts[order[low] ?? bounds.length]++
  }
  return counts.map(n => [n])
}

/** Sums of a power of the distances from the mean, measured in spreads. */
function moment(numbers: readonly number[], power: number, unit: number): number {
  const middle = mean(numbers)
  // A unit of 0 means that there is no spread to measure by.
  return unit ? sum(numbers.map(x => ((x - middle) / unit) ** power)) : fail(ERR.div0)
}

function skew(numbers: readonly number[]): number {
  const n = numbers.length
  // The divisors n - 1 and n - 2 need at least 3 numbers; kurtosis also divides by n - 3 and needs
  // 4.
  if (n < 3) return fail(ERR.div0)
  return (moment(numbers, 3, Math.sqrt(variance(numbers, false))) * n) / (n - 1) / (n - 2)
}

function kurtosis(numbers: readonly number[]): number {
  const n = numbers.length
  if (n < 4) return fail(ERR.div0)
  const fourth = moment(numbers, 4, Math.sqrt(variance(numbers, false)))
  // The part subtracted brings the result for normally distributed numbers to about 0.
  return (fourth * n * (n + 1)) / (n - 1) / (n - 2) / (n - 3) - (3 * (n - 1) ** 2) / (n - 2) / (n - 3)
}

function positive(numbers: readonly number[]): readonly number[] {
  // Logarithms and reciprocals are taken of these numbers, so a single 0 or negative one fails the
  // whole list, as does an empty list.
  return numbers.length && numbers.every(x => x > 0) ? numbers : fail(ERR.num)
}

// Pairs: the first range holds y, the second x

interface Fit {
  n: number
  /**
   * Sums of squared distances from the means, and in `xy` of their products. They are not divided
   * by n, so each function can choose its own divisor.
   */
  xx: number
  yy: number
  xy: number
  /**
   * The means of both rows.
   */
  x: number
  y: number
}

function fitOf(ys: Rows, xs: Rows): Fit {
  // pairs calls its first argument x, but here the first range holds y, so the names are swapped
  // while unpacking.
  const { x: y, y: x } = pairs(ys, xs)
  if (!x.length) fail(ERR.div0)
  const mx = mean(x)
  const my = mean(y)
  return {
    n: x.length,
    xx: deviations(x),
    yy: deviations(y),
    xy: sum(x.map((value, i) => (value - mx) * (y[i] - my))),
    x: mx,
    y: my,
  }
}

/**
 * Without any spread in x the line would be vertical and has no slope.
 */
const slope = ({ xx, xy }: Fit) => (xx ? xy / xx : fail(ERR.div0))
const correlation = ({ xx, yy, xy }: Fit) => (xx && yy ? xy / Math.sqrt(xx * yy) : fail(ERR.div0))
const ofFit = (f: (fit: Fit) => number) => (ys: Rows, xs: Rows) => f(fitOf(ys, xs))

function forecast(x: number, ys: Rows, xs: Rows): number {
  const fit = fitOf(ys, xs)
  // The fitted line passes through the point of both means, so no separate intercept is needed.
  return fit.y + slope(fit) * (x - fit.x)
}

/**
 * The counting functions take the whole call, because they treat ranges and typed values
 * differently; the others receive their arguments ready. Older and newer names, such as VARP and
 * VAR.P, share one function so that they cannot drift apart.
 */
export const STATISTICS: FunctionTable = {
  COUNT: { call: count },
  COUNTA: { call: countFilled },
  COUNTBLANK: { call: countBlank, options: { many: ([range], isMany) => mayGiveReferences(range, isMany) } },
  AVERAGE: ['L', mean],
  AVERAGEA: ['A', mean],
  MAX: ['L', maximum],
  MAXA: ['A', maximum],
  MIN: ['L', minimum],
  MINA: ['A', minimum],
  MEDIAN: ['L', numbers => percentile(numbers, 0.5)],
  'MODE.SNGL': ['L', numbers => modes(numbers)[0]],
  'MODE.MULT': ['L', numbers => modes(numbers).map(x => [x]), { many: true }],
  GEOMEAN: ['L', numbers => Math.exp(mean(positive(numbers).map(Math.log)))],
  HARMEAN: ['L', numbers => 1 / mean(positive(numbers).map(x => 1 / x))],
  TRIMMEAN: ['l n', trimmed],
  AVEDEV: [
    'L',
    numbers => {
      if (!numbers.length) fail(ERR.num)
      const middle = mean(numbers)
      // The plain average of the distances: 1, 2, 6 have the mean 3 and the distances 2, 1, 3,
      // which gives 2.
      return mean(numbers.map((x: number) => Math.abs(x - middle)))
    },
  ],
  DEVSQ: ['L', numbers => (numbers.length ? deviations(numbers) : fail(ERR.num))],
  'VAR.S': ['L', varianceOf(false)],
  'VAR.P': ['L', varianceOf(true)],
  VARP: ['L', varianceOf(true)],
  VARA: ['A', varianceOf(false)],
  VARPA: ['A', varianceOf(true)],
  'STDEV.S': ['L', spread(false)],
  'STDEV.P': ['L', spread(true)],
  STDEVP: ['L', spread(true)],
  STDEVA: ['A', spread(false)],
  STDEVPA: ['A', spread(true)],
  SKEW: ['L', skew],
  'SKEW.P': [
    'L',
    numbers =>
      numbers.length < 3
        ? fail(ERR.div0)
        : moment(numbers, 3, Math.sqrt(variance(numbers, true))) / numbers.length,
  ],
  KURT: ['L', kurtosis],
  STANDARDIZE: ['n n n', (x, middle, unit) => (unit > 0 ? (x - middle) / unit : fail(ERR.num))],
  FISHER: ['n', x => (Math.abs(x) < 1 ? Math.atanh(x) : fail(ERR.num))],
  FISHERINV: ['n', Math.tanh],

  LARGE: ['l n', (numbers, k) => nth(numbers, k, true)],
  SMALL: ['l n', (numbers, k) => nth(numbers, k, false)],
  'RANK.EQ': ['n l n?', (x, numbers, order = 0) => rank(x, numbers, order, false)],
  'RANK.AVG': ['n l n?', (x, numbers, order = 0) => rank(x, numbers, order, true)],
  'PERCENTILE.INC': ['l n', percentile],
  'PERCENTILE.EXC': ['l n', percentileInside],
  'QUARTILE.INC': ['l i', (numbers, q) => percentile(numbers, quarter(q))],
  'QUARTILE.EXC': ['l i', (numbers, q) => percentileInside(numbers, quarter(q))],
  'PERCENTRANK.INC': ['l n i?', (numbers, x, digits = 3) => percentRank(numbers, x, digits, 0)],
  'PERCENTRANK.EXC': ['l n i?', (numbers, x, digits = 3) => percentRank(numbers, x, digits, 1)],
  FREQUENCY: ['l l', frequency, { many: true }],

  CORREL: ['r r', ofFit(correlation)],
  PEARSON: ['r r', ofFit(correlation)],
  RSQ: ['r r', ofFit(fit => correlation(fit) ** 2)],
  'COVARIANCE.P': ['r r', ofFit(({ xy, n }) => xy / n)],
  COVAR: ['r r', ofFit(({ xy, n }) => xy / n)],
  'COVARIANCE.S': ['r r', ofFit(({ xy, n }) => (n > 1 ? xy / (n - 1) : fail(ERR.div0)))],
  SLOPE: ['r r', ofFit(slope)],
  INTERCEPT: ['r r', ofFit(fit => fit.y - slope(fit) * fit.x)],
  STEYX: [
    'r r',
    ofFit(fit => (fit.n > 2 ? Math.sqrt((fit.yy - fit.xy * slope(fit)) / (fit.n - 2)) : fail(ERR.div0))),
  ],
  'FORECAST.LINEAR': ['n r r', forecast],
  FORECAST: ['n r r', forecast],
}
