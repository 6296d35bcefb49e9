// Tests of hypotheses about the means and variances of samples.

import { tr, trAs } from '../../i18n'
import { sum } from '../calc'
import { type ColumnData, completeCases, numbersOf, type Values } from './columns'
import { distribution, figure } from './distributions'
import { correlation, mean, squares, variance } from './moments'
import { rounded, type ToolTable } from './table'

export type TTestKind = 'paired' | 'equal' | 'unequal'
type Names = readonly [string, string]

interface Sample {
  numbers: readonly number[]
  n: number
  mean: number
  variance: number
}

/**
 * Other kinds of values are dropped from each sample separately, so two samples may differ in
 * size. A single number has a variance of NaN.
 */
function sampleOf(values: Values): Sample {
  const numbers = numbersOf(values)
  return { numbers, n: numbers.length, mean: mean(numbers), variance: variance(numbers) }
}

/**
 * A caller that works with given variances passes its own row, which then replaces the one
 * computed from the samples.
 */
function headOf(a: Sample, b: Sample, names: Names, variances?: ToolTable[number]): ToolTable {
  return [
    [null, ...names],
    [tr('المتوسط'), rounded(a.mean), rounded(b.mean)],
    variances ?? [tr('التباين'), rounded(a.variance), rounded(b.variance)],
    [tr('المشاهدات'), a.n, b.n],
  ]
}

/** The difference of two means, its standard error, and the rows that only this kind of test has. */
interface Difference {
  difference: number
  error: number
  df: number
  rows: ToolTable
}

const DIFFERENCES: Record<TTestKind, (a: Sample, b: Sample) => Difference> = {
  // Needs lists of equal length in matching order, which tTest ensures by keeping complete pairs
  // only. The test then works on the gaps as a single sample, so n pairs leave n - 1 degrees of
  // freedom.
  paired(a, b) {
    const [first, second] = [a.numbers, b.numbers]
    const gaps = first.map((number, i) => number - second[i])
    return {
      difference: mean(gaps),
      error: Math.sqrt(variance(gaps) / gaps.length),
      df: gaps.length - 1,
      rows: [[tr('ارتباط بيرسون'), rounded(correlation(first, second))]],
    }
  },
  equal(a, b) {
    const df = a.n + b.n - 2
    // For 1, 2, 3 and 2, 4, 6 the squared distances are 2 and 8, which over 4 degrees of freedom
    // pool to 2.5.
    const pooled = (squares(a.numbers) + squares(b.numbers)) / df
    return {
      difference: a.mean - b.mean,
      error: Math.sqrt(pooled * (1 / a.n + 1 / b.n)),
      df,
      rows: [[tr('التباين المجمّع'), rounded(pooled)]],
    }
  },
  // Welch's form, for samples whose variances may differ. The same two samples give about 2.94
  // degrees of freedom, rounded to 3 before any distribution is asked.
  unequal(a, b) {
    const [qa, qb] = [a.variance / a.n, b.variance / b.n]
    return {
      difference: a.mean - b.mean,
      error: Math.sqrt(qa + qb),
      df: Math.round((qa + qb) ** 2 / (qa ** 2 / (a.n - 1) + qb ** 2 / (b.n - 1))),
      rows: [],
    }
  },
}

export function tTest(
  first: Values,
  second: Values,
  kind: TTestKind,
  hypothesized: number,
  alpha: number,
  names: Names,
): ToolTable {
  // Only whole pairs are tested, so all that is said of the samples is said of those.
  const tested = kind === 'paired' ? completeCases([first, second]) : [first, second]
  const [a, b] = tested.map(sampleOf)
  const { difference, error, df, rows } = DIFFERENCES[kind](a, b)
  // A standard error of 0 makes t infinite or NaN. The probabilities then show the number error,
  // while the critical values, which rest on alpha and df alone, can still appear.
  const t = (difference - hypothesized) / error
  // T.INV.2T splits its probability between both tails, so the critical value for one tail is
  // asked with twice alpha: 0.10 for an alpha of 0.05.
  return [
    ...headOf(a, b, names),
    ...rows,
    [tr('فرق المتوسطات المفترض'), hypothesized],
    [tr('درجات الحرية'), rounded(df)],
    [tr('إحصائية t'), rounded(t)],
    [tr('P(T<=t) طرف واحد'), figure(distribution('T.DIST.RT', Math.abs(t), df))],
    [tr('t الحرجة طرف واحد'), figure(distribution('T.INV.2T', 2 * alpha, df))],
    [tr('P(T<=t) طرفان'), figure(distribution('T.DIST.2T', Math.abs(t), df))],
    [tr('t الحرجة طرفان'), figure(distribution('T.INV.2T', alpha, df))],
  ]
}

export function zTest(
  first: Values,
  second: Values,
  varA: number,
  varB: number,
  hypothesized: number,
  alpha: number,
  names: Names,
): ToolTable {
  const [a, b] = [sampleOf(first), sampleOf(second)]
  // The given variances set the standard error. Those of the samples are never used, so even a
  // sample of one number can be tested.
  const z = (a.mean - b.mean - hypothesized) / Math.sqrt(varA / a.n + varB / b.n)
  // The lower tail: one less the upper would lose the digits of a small probability.
  const tail = distribution('NORM.S.DIST', -Math.abs(z), true)
  // The distribution is symmetric, so doubling the one tail gives the probability for both. With
  // an alpha of 0.05 the critical values are about 1.645 and 1.96.
  return [
    ...headOf(a, b, names, [tr('التباين المعروف'), varA, varB]),
    [tr('فرق المتوسطات المفترض'), hypothesized],
    ['z', rounded(z)],
    [tr('P(Z<=z) طرف واحد'), figure(tail)],
    [tr('z الحرجة طرف واحد'), figure(distribution('NORM.S.INV', 1 - alpha))],
    [tr('P(Z<=z) طرفان'), figure(2 * tail)],
    [tr('z الحرجة طرفان'), figure(distribution('NORM.S.INV', 1 - alpha / 2))],
  ]
}

export function fTest(first: Values, second: Values, alpha: number, names: Names): ToolTable {
  const [a, b] = [sampleOf(first), sampleOf(second)]
  // The tail examined depends on which variance is larger. A ratio of 0 yields a probability of 0
  // directly, which avoids dividing by it, and a NaN ratio passes through to become the number
  // error.
  const f = a.variance / b.variance
  const [dfA, dfB] = [a.n - 1, b.n - 1]
  // The lower tail of F is the upper tail of its reciprocal, with the degrees exchanged.
  const tail =
    f > 1 ? distribution('F.DIST.RT', f, dfA, dfB) : f && distribution('F.DIST.RT', 1 / f, dfB, dfA)
  // The critical value lies on the same side as F: the upper one for a ratio above 1, otherwise
  // the lower one, found with 1 - alpha.
  return [
    ...headOf(a, b, names),
    [tr('درجات الحرية'), dfA, dfB],
    ['F', rounded(f)],
    [tr('P(F<=f) طرف واحد'), figure(tail)],
    [tr('F الحرجة طرف واحد'), figure(distribution('F.INV.RT', f > 1 ? alpha : 1 - alpha, dfA, dfB))],
  ]
}

export function anovaSingle({ names, lines }: ColumnData, alpha: number): ToolTable {
  // Names are attached before empty groups are dropped, so each stays with its own numbers. An
  // empty group left in would have a mean of NaN and add a degree of freedom.
  const groups = lines
    .map((numbers, i) => ({ name: names[i], numbers }))
    .filter(group => group.numbers.length)
  const all = lines.flat()
  const middle = mean(all)
  // Each group's distance from the overall mean is weighted by its size. For 1, 2, 3 and 2, 4, 6
  // the overall mean is 3, and this gives 3 × 1 + 3 × 1 = 6.
  const between = sum(groups.map(({ numbers }) => numbers.length * (mean(numbers) - middle) ** 2))
  const within = sum(groups.map(({ numbers }) => squares(numbers)))
  const [dfBetween, dfWithin] = [groups.length - 1, all.length - groups.length]
  // Continuing those groups, 6 / 1 over 10 / 4 gives 2.4. With a single group both the spread
  // between groups and its degrees of freedom are 0, so F is NaN and its probability shows the
  // number error.
  const f = between / dfBetween / (within / dfWithin)
  return [
    [tr('ملخص')],
    [tr('المجموعات'), trAs('العدد', 'Count'), tr('المجموع'), tr('المتوسط'), tr('التباين')],
    ...groups.map(({ name, numbers }) => [
      name,
      numbers.length,
      ...[sum(numbers), mean(numbers), numbers.length > 1 ? variance(numbers) : 0].map(rounded),
    ]),
    [],
    ['ANOVA'],
    [
      tr('مصدر التباين'),
      tr('مجموع المربعات'),
      tr('درجات الحرية'),
      tr('متوسط المربعات'),
      'F',
      'P-value',
      tr('F الحرجة'),
    ],
    [
      tr('بين المجموعات'),
      ...[between, dfBetween, between / dfBetween, f].map(rounded),
      figure(distribution('F.DIST.RT', f, dfBetween, dfWithin)),
      figure(distribution('F.INV.RT', alpha, dfBetween, dfWithin)),
    ],
    [tr('داخل المجموعات'), rounded(within), dfWithin, rounded(within / dfWithin)],
    [tr('الإجمالي'), rounded(between + within), dfBetween + dfWithin],
  ]
}
