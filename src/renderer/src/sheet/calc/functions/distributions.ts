// Distributions: probabilities, their inverses, and the tests that compare samples.

import { type FunctionTable, fail } from '../define'
import { ERR, type Rows } from '../values'
import { combinations } from './math'
import { deviations, mean, numbersIn, pairs, sum } from './numbers'
import {
  betaBelow,
  erf,
  erfc,
  gamma,
  gammaAbove,
  gammaBelow,
  lnGamma,
  normalBelow,
  normalDensity,
  normalInverse,
  quantile,
} from './special'

/** Ends the function unless its arguments make sense. */
function need(...conditions: boolean[]): true {
  // A NaN argument fails as well, because every comparison with NaN is false. The true that comes
  // back lets a table entry chain the check in front of its result, as in need(df >= 1) &&
  // gammaAt(p, df / 2, 2).
  return conditions.includes(false) ? fail(ERR.num) : true
}

/**
 * Leaves out both ends, where the inverse of a curve without bounds would be infinite.
 */
const inside = (p: number) => p > 0 && p < 1
const probability = (p: number) => p >= 0 && p <= 1

// Distributions of measures

function normal(x: number, middle: number, spread: number, isSum: boolean): number {
  need(spread > 0)
  const z = (x - middle) / spread
  // The density is divided by the spread because z is measured in spreads: a curve twice as wide
  // must be half as high to keep an area of one.
  return isSum ? normalBelow(z) : normalDensity(z) / spread
}

function normalAt(p: number, middle = 0, spread = 1): number {
  need(inside(p), spread > 0)
  return middle + spread * normalInverse(p)
}

function lognormal(x: number, middle: number, spread: number, isSum: boolean): number {
  need(x > 0, spread > 0)
  // The logarithm of x is what follows the normal curve. The sum carries over as it is, but the
  // density has to be divided by x, the slope of the logarithm being 1 / x.
  return normal(Math.log(x), middle, spread, isSum) / (isSum ? 1 : x)
}

function gammaDist(x: number, a: number, b: number, isSum: boolean): number {
  need(x >= 0, a > 0, b > 0)
  if (isSum) return gammaBelow(a, x / b)
  // At zero the formula below would take the logarithm of 0, and for a = 1 multiply it by 0 into
  // NaN. The limits are given instead: no finite height for a below 1, 1 / b for a = 1, and 0
  // above that.
  if (x === 0) return a < 1 ? fail(ERR.num) : a === 1 ? 1 / b : 0
  // Summed as logarithms, since the gamma function itself leaves the range of numbers for a above
  // about 171 while the density is still ordinary.
  return Math.exp((a - 1) * Math.log(x / b) - x / b - lnGamma(a)) / b
}

function gammaAt(p: number, a: number, b: number): number {
  need(p >= 0, p < 1, a > 0, b > 0)
  if (p === 0) return 0
  // Solved for a scale of one and then stretched by b. Both tails are handed over, so that a
  // probability close to 1 need not be judged by a lower sum that has lost its digits.
  return (
    b *
    quantile(
      p,
      1 - p,
      x => gammaBelow(a, x),
      x => gammaAbove(a, x),
      0,
      Math.max(1, a),
    )
  )
}

function betaDist(x: number, a: number, b: number, isSum: boolean, from = 0, to = 1): number {
  need(a > 0, b > 0, x >= from, x <= to, from < to)
  // Moves x from the range from..to into 0..1, where the beta function lives.
  const part = (x - from) / (to - from)
  if (isSum) return betaBelow(part, a, b)
  // With a shape below 1 the curve rises without limit at that end, so there is no height to
  // return.
  if ((part === 0 && a < 1) || (part === 1 && b < 1)) return fail(ERR.num)
  const weight = lnGamma(a + b) - lnGamma(a) - lnGamma(b)
  // Dividing by the width keeps the area at one. For a = b = 1 between 0 and 10 the weight and
  // both powers are 1, which gives an even height of 0.1.
  return (Math.exp(weight) * part ** (a - 1) * (1 - part) ** (b - 1)) / (to - from)
}

function betaAt(p: number, a: number, b: number, from = 0, to = 1): number {
  need(inside(p), a > 0, b > 0, from < to)
  // The upper tail is the same function seen from the other end: 1 - x with a and b swapped. The
  // fourth argument passes x itself, the complement of the first, without another subtraction.
  const part = quantile(
    p,
    1 - p,
    x => betaBelow(x, a, b),
    x => betaBelow(1 - x, b, a, x),
    0,
    1,
  )
  return from + part * (to - from)
}

const chiAbove = (x: number, df: number) => {
  need(df >= 1, x >= 0)
  // Chi-squared with df degrees is a gamma distribution of shape df / 2 and scale 2, hence both
  // halves.
  return gammaAbove(df / 2, x / 2)
}

/** The two sides of F: the part of the beta function on each. */
function fSides(x: number, d1: number, d2: number): { below: number; above: number } {
  need(d1 >= 1, d2 >= 1, x >= 0)
  // For x = 1, d1 = 2 and d2 = 6 the part is 2 / 8 = 0.25 and the rest 6 / 8 = 0.75. The rest has
  // its own division because 1 - part would lose its digits where it is tiny. For the same reason
  // each side is worked out by itself, not as one minus the other.
  const part = (d1 * x) / (d1 * x + d2)
  const rest = d2 / (d1 * x + d2)
  return { below: betaBelow(part, d1 / 2, d2 / 2, rest), above: betaBelow(rest, d2 / 2, d1 / 2, part) }
}

function fDensity(x: number, d1: number, d2: number): number {
  need(d1 >= 1, d2 >= 1, x >= 0)
  // The logarithm of 0 is avoided by giving the limits: a height of 1 for two degrees, no finite
  // one for fewer, and 0 for more.
  if (x === 0) return d1 === 2 ? 1 : d1 < 2 ? fail(ERR.num) : 0
  const weight = lnGamma((d1 + d2) / 2) - lnGamma(d1 / 2) - lnGamma(d2 / 2)
  return Math.exp(
    weight +
      (d1 / 2) * Math.log(d1 / d2) +
      (d1 / 2 - 1) * Math.log(x) -
      ((d1 + d2) / 2) * Math.log1p((d1 * x) / d2),
  )
}

function fAt(p: number, d1: number, d2: number): number {
  // A p of 1 is refused, since its quantile would be infinite.
  need(p >= 0, p < 1, d1 >= 1, d2 >= 1)
  return p === 0
    ? 0
    : quantile(
        p,
        1 - p,
        x => fSides(x, d1, d2).below,
        x => fSides(x, d1, d2).above,
        0,
        1,
      )
}

/** What lies beyond x and -x together. */
const tBeyond = (x: number, df: number) => {
  need(df >= 1)
  // Only the square of x counts, so the sign doesn't matter. At x = 0 the first argument is 1 and
  // both tails together hold everything; the fourth argument is its complement.
  return betaBelow(df / (df + x * x), df / 2, 0.5, (x * x) / (df + x * x))
}
/**
 * Half of both tails is the area below a negative x, and for a positive x it is what is missing
 * from 1. T.DIST.RT calls this with -x, so a small right tail comes out directly and not as a
 * difference from 1.
 */
const tBelow = (x: number, df: number) => (x > 0 ? 1 - tBeyond(x, df) / 2 : tBeyond(x, df) / 2)

function tDensity(x: number, df: number): number {
  need(df >= 1)
  const weight = lnGamma((df + 1) / 2) - lnGamma(df / 2)
  // Goes through logarithms because the two gamma values overflow for many degrees although their
  // ratio is moderate.
  return Math.exp(weight - ((df + 1) / 2) * Math.log1p((x * x) / df)) / Math.sqrt(df * Math.PI)
}

/** The size beyond which both tails together hold p. */
function tBothAt(p: number, df: number): number {
  need(p > 0, p <= 1, df >= 1)
  if (p === 1) return 0
  // Here p is what lies outside, so it goes in as the upper probability and 1 - p as the lower
  // one. The size found is never signed; tAt adds the sign.
  return quantile(
    1 - p,
    p,
    x => 1 - tBeyond(x, df),
    x => tBeyond(x, df),
    0,
    1,
  )
}
const tAt = (p: number, df: number) => {
  need(inside(p))
  // One tail of p is half of two tails of 2p. A p of 0.025 gives minus tBothAt(0.05), 0.975 gives
  // plus the same size, and 0.5 asks for tBothAt(1), which is 0.
  return p < 0.5 ? -tBothAt(2 * p, df) : tBothAt(2 * (1 - p), df)
}

function weibull(x: number, a: number, b: number, isSum: boolean): number {
  need(x >= 0, a > 0, b > 0)
  // The sum uses expm1 because 1 - exp(-t) would round to 0 for a tiny t.
  return isSum ? -Math.expm1(-((x / b) ** a)) : (a / b ** a) * x ** (a - 1) * Math.exp(-((x / b) ** a))
}

function exponential(x: number, rate: number, isSum: boolean): number {
  need(x >= 0, rate > 0)
  return isSum ? -Math.expm1(-rate * x) : rate * Math.exp(-rate * x)
}

// Distributions of counts

/** The number of choices times the probability of one, also where either leaves the range of numbers. */
function binomialPart(k: number, n: number, p: number): number {
  // With a certain outcome only the count n * p can occur. The logarithms further down would
  // multiply 0 by minus infinity and give NaN.
  if (p === 0 || p === 1) return k === n * p ? 1 : 0
  // The zero for a large n is no result: it fails the next test and so leads to the logarithms.
  const direct = n < 1000 ? combinations(n, k) * p ** k * (1 - p) ** (n - k) : 0
  // Products close to the bottom of the number range have lost digits or become 0, so anything
  // this small is worked out again below.
  if (direct > 1e-290 && Number.isFinite(direct)) return direct
  const choices = lnGamma(n + 1) - lnGamma(k + 1) - lnGamma(n - k + 1)
  return Math.exp(choices + k * Math.log(p) + (n - k) * Math.log1p(-p))
}

function binomial(k: number, n: number, p: number, isSum: boolean): number {
  need(k >= 0, k <= n, probability(p))
  if (!isSum) return binomialPart(k, n, p)
  // The sum of all parts up to k equals one value of the beta function, so no loop is needed. For
  // k = 0 and n = 1 it is 1 - p. At k = n the first shape would be 0, so the full sum is given
  // directly.
  return k === n ? 1 : betaBelow(1 - p, n - k, k + 1, p)
}

function binomialAt(n: number, p: number, alpha: number): number {
  need(n >= 0, probability(p), probability(alpha))
  // Halves the range to find the smallest count whose sum reaches alpha. The answer stays within
  // low..high, as the sum at n is 1. For n = 2, p = 0.5, alpha = 0.5: the sum at 1 is 0.75, so
  // high = 1; at 0 it is 0.25, so low = 1.
  let [low, high] = [0, n]
  while (low < high) {
    const middle = Math.floor((low + high) / 2)
    if (binomial(middle, n, p, true) >= alpha) high = middle
    else low = middle + 1
  }
  return low
}

function negativeBinomial(failures: number, successes: number, p: number, isSum: boolean): number {
  need(failures >= 0, successes >= 1, probability(p))
  if (isSum) return betaBelow(p, successes, failures + 1)
  // The last trial has to be the final success, hence the factor p. The failures may fall anywhere
  // among the trials before it.
  return binomialPart(failures, failures + successes - 1, 1 - p) * p
}

function poisson(k: number, rate: number, isSum: boolean): number {
  need(k >= 0, rate >= 0)
  if (isSum) return gammaAbove(k + 1, rate)
  // A rate of 0 puts everything on the count 0; its logarithm would not be finite.
  return rate === 0 ? Number(k === 0) : Math.exp(k * Math.log(rate) - rate - lnGamma(k + 1))
}

function hypergeometric(k: number, drawn: number, good: number, all: number, isSum: boolean): number {
  need(k >= 0, drawn >= 0, good >= 0, drawn <= all, good <= all, k <= drawn, k <= good)
  // When more are drawn than there are bad ones, some must be good: 8 drawn from 10 with 5 good
  // give at least 3.
  const least = Math.max(0, drawn - all + good)
  need(k >= least)
  // The logarithm of the number of ways to choose i from n, for sizes where the number itself
  // overflows.
  const ln = (n: number, i: number) => lnGamma(n + 1) - lnGamma(i + 1) - lnGamma(n - i + 1)
  const part = (i: number) => {
    const direct =
      all < 500 ? (combinations(good, i) * combinations(all - good, drawn - i)) / combinations(all, drawn) : 0
    return direct > 1e-290 && Number.isFinite(direct)
      ? direct
      : Math.exp(ln(good, i) + ln(all - good, drawn - i) - ln(all, drawn))
  }
  if (!isSum) return part(k)
  // From the most likely count both ways, until nothing is added any more: of millions only some thousands matter.
  const likely = Math.floor(((drawn + 1) * (good + 1)) / (all + 2))
  // The most likely count may lie beyond k, which must not be added, or below the least possible
  // one. The walk therefore starts from the nearest count inside least..k.
  const top = Math.max(least, Math.min(k, likely))
  const parts: number[] = []
  const most = part(top)
  // In the first round the list is empty, and a comparison with undefined is false, so the loop
  // starts. It ends after the first part that is too small to change the total.
  for (let i = top; i >= least && !(parts.at(-1)! < most * 1e-20); i--) parts.push(part(i))
  // Puts the part at top last again, because the loop upwards judges by the last part. Left in
  // order, it would compare with the smallest one and could stop at once.
  parts.reverse()
  for (let i = top + 1; i <= k && !(parts.at(-1)! < most * 1e-20); i++) parts.push(part(i))
  // Rounding can carry the total slightly above 1.
  return Math.min(1, sum(parts))
}

// Tests

function tTest(a: Rows, b: Rows, tails: number, type: number): number {
  need(tails === 1 || tails === 2, type >= 1, type <= 3)
  // tBeyond holds both tails, so one tail is half of it.
  const beyond = (t: number, df: number) => (tBeyond(t, df) * tails) / 2
  if (type === 1) {
    const { x, y } = pairs(a, b)
    const gaps = x.map((value, i) => value - y[i])
    // fail ends the function even without a return, so the divisions below have at least one
    // degree of freedom.
    if (gaps.length < 2) fail(ERR.div0)
    const spread = Math.sqrt(deviations(gaps) / (gaps.length - 1) / gaps.length)
    return beyond(mean(gaps) / spread, gaps.length - 1)
  }
  const x = numbersIn(a)
  const y = numbersIn(b)
  if (x.length < 2 || y.length < 2) fail(ERR.div0)
  const difference = mean(x) - mean(y)
  if (type === 2) {
    const df = x.length + y.length - 2
    // Both samples are taken to share one variance, so their squared deviations are pooled.
    const spread = ((deviations(x) + deviations(y)) / df) * (1 / x.length + 1 / y.length)
    return beyond(difference / Math.sqrt(spread), df)
  }
  const v = deviations(x) / (x.length - 1) / x.length
  const w = deviations(y) / (y.length - 1) / y.length
  // Without a shared variance the degrees of freedom are estimated and are rarely whole. Two
  // samples of 5 with equal variance give 2 * 4 = 8, the pooled number; unequal ones give fewer.
  const df = (v + w) ** 2 / (v ** 2 / (x.length - 1) + w ** 2 / (y.length - 1))
  return beyond(difference / Math.sqrt(v + w), df)
}

function fTest(a: number[], b: number[]): number {
  if (a.length < 2 || b.length < 2) fail(ERR.div0)
  const ratio = deviations(a) / (a.length - 1) / (deviations(b) / (b.length - 1))
  // A sample without any variation makes the ratio 0, infinite or NaN, and none of these can be
  // compared.
  if (!Number.isFinite(ratio) || ratio === 0) fail(ERR.div0)
  const { below, above } = fSides(ratio, a.length - 1, b.length - 1)
  // Doubling the smaller side makes the test two-sided and gives the same result when the samples
  // are swapped.
  return 2 * Math.min(below, above)
}

function chiTest(actual: Rows, expected: Rows): number {
  const height = actual.length
  const width = actual[0].length
  // A single cell is refused because it would leave no degrees of freedom.
  if (height !== expected.length || width !== expected[0].length || height * width === 1) fail(ERR.na)
  const { x, y } = pairs(actual, expected)
  if (!y.length || y.includes(0)) fail(ERR.div0)
  const chi = sum(x.map((value, i) => (value - y[i]) ** 2 / y[i]))
  // One row or column of 6 has 5 degrees; a table of 3 by 4 has 2 * 3 = 6.
  const df = height === 1 || width === 1 ? height * width - 1 : (height - 1) * (width - 1)
  return chiAbove(chi, df)
}

function zTest(numbers: number[], x: number, spread?: number): number {
  need(spread === undefined || spread > 0)
  const own = spread ?? Math.sqrt(deviations(numbers) / (numbers.length - 1))
  // Catches a spread of 0 and also NaN, which a single number gives through 0 / 0.
  if (!own) fail(ERR.div0)
  // The area above z is taken as the area below -z, which keeps small tails exact.
  return normalBelow(-((mean(numbers) - x) / (own / Math.sqrt(numbers.length))))
}

function within(values: Rows, chances: Rows, low: number, high = low): number {
  const { x, y } = pairs(values, chances)
  // The chances must add up to 1, with a little room for the rounding of decimal fractions.
  need(
    y.every(p => p > 0 && p <= 1),
    Math.abs(sum(y) - 1) < 1e-7,
  )
  return sum(y.filter((_, i) => x[i] >= low && x[i] <= high))
}

const confidence = (alpha: number, spread: number, size: number, z: (p: number, df: number) => number) => {
  need(inside(alpha), spread > 0, size >= 1)
  // The function z decides the curve: the entry for the normal one ignores the degrees, the other
  // passes tBothAt. With alpha 0.05, spread 2.5 and size 50 the normal one gives 1.96 * 2.5 /
  // 7.07, about 0.693.
  return (z(alpha, size - 1) * spread) / Math.sqrt(size)
}

/**
 * Each entry pairs the codes of its arguments with the function that takes them in that order. The
 * chi-squared entries check df themselves, because the gamma functions accept any shape above 0.
 * The right-tail inverses of F swap the degrees and take the reciprocal, since 1 / F follows F
 * with its degrees exchanged.
 */
export const DISTRIBUTIONS: FunctionTable = {
  'NORM.DIST': ['n n n b', normal],
  NORMDIST: ['n n n b', normal],
  'NORM.INV': ['n n n', normalAt],
  NORMINV: ['n n n', normalAt],
  'NORM.S.DIST': ['n b', (z, isSum) => normal(z, 0, 1, isSum)],
  NORMSDIST: ['n', normalBelow],
  'NORM.S.INV': ['n', p => normalAt(p)],
  NORMSINV: ['n', p => normalAt(p)],
  PHI: ['n', normalDensity],
  GAUSS: ['n', z => erf(z / Math.SQRT2) / 2],
  'LOGNORM.DIST': ['n n n b', lognormal],
  LOGNORMDIST: ['n n n', (x, middle, spread) => lognormal(x, middle, spread, true)],
  'LOGNORM.INV': ['n n n', (p, middle, spread) => Math.exp(normalAt(p, middle, spread))],
  LOGINV: ['n n n', (p, middle, spread) => Math.exp(normalAt(p, middle, spread))],

  GAMMA: ['n', x => (x <= 0 && Number.isInteger(x) ? fail(ERR.num) : gamma(x))],
  GAMMALN: ['n', x => (x > 0 ? lnGamma(x) : fail(ERR.num))],
  'GAMMALN.PRECISE': ['n', x => (x > 0 ? lnGamma(x) : fail(ERR.num))],
  'GAMMA.DIST': ['n n n b', gammaDist],
  GAMMADIST: ['n n n b', gammaDist],
  'GAMMA.INV': ['n n n', gammaAt],
  GAMMAINV: ['n n n', gammaAt],
  'BETA.DIST': ['n n n b n? n?', betaDist],
  BETADIST: ['n n n n? n?', (x, a, b, from, to) => betaDist(x, a, b, true, from, to)],
  'BETA.INV': ['n n n n? n?', betaAt],
  BETAINV: ['n n n n? n?', betaAt],
  'CHISQ.DIST': ['n i b', (x, df, isSum) => need(df >= 1, x >= 0) && gammaDist(x, df / 2, 2, isSum)],
  'CHISQ.DIST.RT': ['n i', chiAbove],
  CHIDIST: ['n i', chiAbove],
  'CHISQ.INV': ['n i', (p, df) => need(df >= 1) && gammaAt(p, df / 2, 2)],
  'CHISQ.INV.RT': ['n i', (p, df) => need(df >= 1, p > 0, p <= 1) && chiInverse(p, df)],
  CHIINV: ['n i', (p, df) => need(df >= 1, p > 0, p <= 1) && chiInverse(p, df)],
  'EXPON.DIST': ['n n b', exponential],
  EXPONDIST: ['n n b', exponential],
  'WEIBULL.DIST': ['n n n b', weibull],
  'F.DIST': ['n i i b', (x, d1, d2, isSum) => (isSum ? fSides(x, d1, d2).below : fDensity(x, d1, d2))],
  'F.DIST.RT': ['n i i', (x, d1, d2) => fSides(x, d1, d2).above],
  FDIST: ['n i i', (x, d1, d2) => fSides(x, d1, d2).above],
  'F.INV': ['n i i', fAt],
  'F.INV.RT': ['n i i', (p, d1, d2) => need(p > 0, p <= 1) && 1 / fAt(p, d2, d1)],
  FINV: ['n i i', (p, d1, d2) => need(p > 0, p <= 1) && 1 / fAt(p, d2, d1)],
  'T.DIST': ['n i b', (x, df, isSum) => (isSum ? tBelow(x, df) : tDensity(x, df))],
  'T.DIST.2T': ['n i', (x, df) => need(x >= 0) && tBeyond(x, df)],
  'T.DIST.RT': ['n i', (x, df) => tBelow(-x, df)],
  TDIST: [
    'n i i',
    (x, df, tails) => need(x >= 0, tails === 1 || tails === 2) && (tBeyond(x, df) * tails) / 2,
  ],
  'T.INV': ['n i', tAt],
  'T.INV.2T': ['n i', tBothAt],
  TINV: ['n i', tBothAt],

  'BINOM.DIST': ['i i n b', binomial],
  BINOMDIST: ['i i n b', binomial],
  'BINOM.DIST.RANGE': [
    'i n i i?',
    (n, p, low, high = low) => {
      need(probability(p), low >= 0, low <= high, high <= n)
      // From 2 to 4 is the sum up to 4 less the sum up to 1. From 0 there is nothing to take away,
      // and a count of -1 would fail.
      return binomial(high, n, p, true) - (low ? binomial(low - 1, n, p, true) : 0)
    },
  ],
  'BINOM.INV': ['i n n', binomialAt],
  CRITBINOM: ['i n n', binomialAt],
  'NEGBINOM.DIST': ['i i n b', negativeBinomial],
  NEGBINOMDIST: ['i i n', (failures, successes, p) => negativeBinomial(failures, successes, p, false)],
  'POISSON.DIST': ['i n b', poisson],
  'HYPGEOM.DIST': ['i i i i b', hypergeometric],
  HYPGEOMDIST: ['i i i i', (k, drawn, good, all) => hypergeometric(k, drawn, good, all, false)],

  'CONFIDENCE.NORM': [
    'n n i',
    (alpha, spread, size) => confidence(alpha, spread, size, a => -normalInverse(a / 2)),
  ],
  'CONFIDENCE.T': [
    'n n i',
    (alpha, spread, size) => (size === 1 ? fail(ERR.div0) : confidence(alpha, spread, size, tBothAt)),
  ],
  'T.TEST': ['r r i i', tTest],
  TTEST: ['r r i i', tTest],
  'F.TEST': ['l l', fTest],
  FTEST: ['l l', fTest],
  'CHISQ.TEST': ['r r', chiTest],
  CHITEST: ['r r', chiTest],
  'Z.TEST': ['l n n?', zTest],
  ZTEST: ['l n n?', zTest],
  PROB: ['r r n n?', within],
  ERF: ['n n?', (from, to) => (to === undefined ? erf(from) : erf(to) - erf(from))],
  ERFC: ['n', erfc],
}

/**
 * Here p is the right tail, so it is the upper probability and 1 - p the lower. The factor 2 is
 * the scale of the gamma distribution behind chi-squared.
 */
function chiInverse(p: number, df: number): number {
  if (p === 1) return 0
  return (
    2 *
    quantile(
      1 - p,
      p,
      x => gammaBelow(df / 2, x),
      x => gammaAbove(df / 2, x),
      0,
      Math.max(1, df / 2),
    )
  )
}
