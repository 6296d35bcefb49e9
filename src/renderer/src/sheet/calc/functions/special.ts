// Special functions: gamma, beta and error functions, which the distributions are made of.

import { fail } from '../define'
import { ERR } from '../values'
import { rootBetween } from './numbers'

/**
 * Coefficients of the Lanczos series in lnGamma. Entry i is divided by x + i + 1, so their order
 * matters.
 */
const LANCZOS = [
  57.15623566586292, -59.59796035547549, 14.136097974741746, -0.4919138160976202, 3.399464998481189e-5,
  4.652362892704858e-5, -9.837447530487956e-5, 1.580887032249125e-4, -2.1026444172410488e-4,
  2.1743961811521265e-4, -1.643181065367639e-4, 8.441822398385275e-5, -2.6190838401581408e-5,
  3.6899182659531625e-6,
]

/** The logarithm of the gamma function, for numbers above 0. */
export function lnGamma(x: number): number {
  const base = x + 5.2421875
  let series = 0.9999999999999971
  for (let i = 0; i < LANCZOS.length; i++) series += LANCZOS[i] / (x + i + 1)
  // The series gives gamma at x + 1, and dividing by x brings it back to x. Staying in logarithms
  // keeps large x from overflowing, as gamma itself leaves the range of a double above about
  // 171.6.
  return (x + 0.5) * Math.log(base) - base + Math.log((2.5066282746310007 * series) / x)
}

/**
 * Whole numbers are multiplied out: gamma(5) is 2 * 3 * 4 = 24. Zero and negative whole numbers
 * are poles and give NaN. Other numbers below 0.5 recurse just once, because 1 - x is then above
 * 0.5.
 */
export function gamma(x: number): number {
  if (Number.isInteger(x)) {
    if (x <= 0) return Number.NaN
    let product = 1
    for (let i = 2; i < Math.min(x, 172); i++) product *= i
    return product
  }
  // Negative numbers by the reflection of positive ones.
  if (x < 0.5) return Math.PI / (Math.sin(Math.PI * x) * gamma(1 - x))
  return Math.exp(lnGamma(x))
}

const STEPS = 100_000
const TINY = 1e-300

/** The regularised incomplete gamma functions: the part below x, and the part above it. */
export function gammaBelow(a: number, x: number): number {
  if (x <= 0) return 0
  // The series converges fast below a + 1, the fraction above it. gammaAbove splits at the same
  // place but returns the fraction unsubtracted, so a tiny upper part is not lost in 1 minus
  // nearly 1.
  return x < a + 1 ? gammaSeries(a, x) : 1 - gammaFraction(a, x)
}
export function gammaAbove(a: number, x: number): number {
  if (x <= 0) return 1
  return x < a + 1 ? 1 - gammaSeries(a, x) : gammaFraction(a, x)
}

/**
 * x^a * e^-x / gamma(a), put together as logarithms because the single factors can overflow where
 * their product does not.
 */
const gammaWeight = (a: number, x: number) => Math.exp(a * Math.log(x) - x - lnGamma(a))

function gammaSeries(a: number, x: number): number {
  let term = 1 / a
  let total = term
  for (let n = a + 1, i = 0; i < STEPS; i++, n++) {
    term *= x / n
    total += term
    // A term this small no longer changes a double, so the sum is finished.
    if (Math.abs(term) < Math.abs(total) * 1e-17) return total * gammaWeight(a, x)
  }
  return fail(ERR.num)
}

function gammaFraction(a: number, x: number): number {
  // With infinity d * c would be NaN, and the loop would run through all its steps and fail.
  if (x === Number.POSITIVE_INFINITY) return 0
  let b = x + 1 - a
  let c = 1 / TINY
  let d = 1 / b
  let result = d
  for (let i = 1; i < STEPS; i++) {
    const factor = -i * (i - a)
    b += 2
    // Lentz's method: d and c carry the ratios of successive denominators and numerators, and the
    // fraction has settled once their product is 1. nonZero keeps either from becoming a division
    // by 0.
    d = 1 / nonZero(factor * d + b)
    c = nonZero(b + factor / c)
    result *= d * c
    if (Math.abs(d * c - 1) <= Number.EPSILON) return result * gammaWeight(a, x)
  }
  return fail(ERR.num)
}

const nonZero = (x: number) => (Math.abs(x) < TINY ? TINY : x)

/** The regularised incomplete beta function: the part below x, with 1 - x where it is known better. */
export function betaBelow(x: number, a: number, b: number, rest = 1 - x): number {
  if (x <= 0) return 0
  if (rest <= 0) return 1
  // x^a * (1 - x)^b over the beta function, in logarithms. For small x, log1p keeps digits that 1
  // - x would round away; for larger x the caller's `rest` may be the finer value.
  const weight = Math.exp(
    lnGamma(a + b) -
      lnGamma(a) -
      lnGamma(b) +
      a * Math.log(x) +
      b * (x < 0.5 ? Math.log1p(-x) : Math.log(rest)),
  )
  // The fraction converges fast only on this side of the split, so beyond it the ends are swapped:
  // the part below x for (a, b) is 1 minus the part below 1 - x for (b, a). With a = 2 and b = 3
  // the split is at 3/7.
  return x < (a + 1) / (a + b + 2)
    ? (weight * betaFraction(x, a, b)) / a
    : 1 - (weight * betaFraction(rest, b, a)) / b
}

function betaFraction(x: number, a: number, b: number): number {
  let c = 1
  let d = 1 / nonZero(1 - ((a + b) * x) / (a + 1))
  let result = d
  for (let m = 1; m < STEPS; m++) {
    const even = (m * (b - m) * x) / ((a + 2 * m - 1) * (a + 2 * m))
    d = 1 / nonZero(1 + even * d)
    c = nonZero(1 + even / c)
    result *= d * c
    const odd = (-(a + m) * (a + b + m) * x) / ((a + 2 * m) * (a + 2 * m + 1))
    d = 1 / nonZero(1 + odd * d)
    c = nonZero(1 + odd / c)
    result *= d * c
    if (Math.abs(d * c - 1) <= Number.EPSILON) return result
  }
  return fail(ERR.num)
}

export function erf(x: number): number {
  return Math.sign(x) * gammaBelow(0.5, x * x)
}

export function erfc(x: number): number {
  return x < 0 ? 2 - erfc(-x) : gammaAbove(0.5, x * x)
}

export function normalBelow(z: number): number {
  // Going through erfc rather than 1 + erf keeps the digits of very small probabilities far below
  // 0.
  return erfc(-z / Math.SQRT2) / 2
}

export function normalDensity(z: number): number {
  return Math.exp((-z * z) / 2) / Math.sqrt(2 * Math.PI)
}

/** Where a rising probability reaches p, and what is left above it `rest`: small ones are known best by themselves. */
export function quantile(
  p: number,
  rest: number,
  below: (x: number) => number,
  above: (x: number) => number,
  low: number,
  high: number,
): number {
  // Both forms rise with x and cross 0 at the same place; the one that compares the smaller
  // probability loses fewer digits.
  const gap = p < rest ? (x: number) => below(x) - p : (x: number) => rest - above(x)
  let [from, to] = [low, high]
  // While the root lies above `to`, the bracket moves up and doubles, which needs `high` to be
  // above 0.
  while (gap(to) < 0 && to < 1e300) [from, to] = [to, to * 2]
  const x = rootBetween(gap, from, to)
  if (x === null) return Number.NaN
  // Where the probability cannot be worked out finely enough it jumps over p, and the search ends at the jump.
  const isAtEdge = Math.abs(x) < 1e-300 || Math.abs(x - high) <= 1e-9 * Math.abs(high)
  return isAtEdge || Math.abs(gap(x)) <= 1e-6 * Math.min(p, rest) ? x : Number.NaN
}

export function normalInverse(p: number): number {
  if (p === 0.5) return 0
  // Only the upper half is searched, and symmetry gives the sign: 0.975 and 0.025 both have a tail
  // of 0.025 and give about 1.96 and -1.96.
  const tail = Math.min(p, 1 - p)
  const size = quantile(1 - tail, tail, normalBelow, x => erfc(x / Math.SQRT2) / 2, 0, 8)
  return p < 0.5 ? -size : size
}

// Bessel functions

const isFar = (x: number, n: number) => x > 25 + (n * n) / 2

/** J and Y far from zero, where a series in 1/x reaches every digit. */
function farWaves(x: number, n: number): { j: number; y: number } {
  let inPhase = 1
  let crossed = 0
  let term = 1
  for (let k = 1; Math.abs(term) > 1e-17; k++) {
    // Odd terms go to `crossed` and even ones to `inPhase`, with signs running +, -, -, + from k =
    // 1. The terms would grow again in the end, so this relies on isFar having made x large
    // enough.
    term *= (4 * n * n - (2 * k - 1) ** 2) / (8 * k * x)
    const signed = k % 4 < 2 ? term : -term
    if (k % 2) crossed += signed
    else inPhase += signed
  }
  const angle = x - (n / 2 + 1 / 4) * Math.PI
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const size = Math.sqrt(2 / (Math.PI * x))
  return { j: size * (inPhase * cos - crossed * sin), y: size * (inPhase * sin + crossed * cos) }
}

/** From an order where the function is as good as zero down to `n`; then all orders are scaled at once. */
export function besselJ(x: number, n: number): number {
  if (x < 0) return n % 2 ? -besselJ(-x, n) : besselJ(-x, n)
  if (x === 0) return n ? 0 : 1
  if (isFar(x, n)) return farWaves(x, n).j
  let [above, value, found, total] = [0, 1e-300, 0, 0]
  for (let k = 2 * Math.ceil(Math.max(x, n)) + 40; k >= 0; k--) {
    if (k === n) found = value
    // J0 plus twice every later even order is 1, so `total` is the factor by which the arbitrary
    // start of 1e-300 has scaled all orders.
    if (k % 2 === 0) total += k ? 2 * value : value
    ;[above, value] = [value, (2 * k * value) / x - above]
    // All four shrink together, which leaves found / total unchanged.
    if (Math.abs(value) > 1e200) {
      ;[above, value, found, total] = [above, value, found, total].map(number => number * 1e-200)
    }
  }
  return found / total
}

export function besselI(x: number, n: number): number {
  let term = 1
  // Builds the first term, (x / 2)^n / n!, and stops early if it underflows to 0.
  for (let k = 1; k <= n && term; k++) term *= x / 2 / k
  let total = term
  for (let k = 1; Math.abs(term) > Math.abs(total) * 1e-17; k++) {
    term *= (x * x) / 4 / k / (n + k)
    total += term
  }
  return total
}

export function besselK(x: number, n: number): number {
  const step = 1 / 64
  let total = Math.exp(-x) / 2
  for (let t = step; ; t += step) {
    const decay = x * Math.cosh(t)
    const term = (Math.exp(n * t - decay) + Math.exp(-n * t - decay)) / 2
    total += term
    // The trapezoidal rule over exp(-x * cosh(t)) * cosh(n * t), with the first point halved. The
    // negated test also ends the loop when the terms are NaN or have all underflowed to 0.
    if (!(term > total * 1e-18) && t > 1) return total * step
  }
}

export function besselY(x: number, n: number): number {
  if (isFar(x, n)) return farWaves(x, n).y
  let [below, value] = [firstY(x, 0), firstY(x, 1)]
  if (!n) return below
  // Going upward is stable for Y, unlike for J, because Y grows with the order. Stopping at
  // infinity avoids infinity minus infinity, which is NaN.
  for (let k = 1; k < n && Number.isFinite(value); k++) [below, value] = [value, (2 * k * value) / x - below]
  return value
}

/** Of order 0 or 1. */
function firstY(x: number, n: 0 | 1): number {
  if (isFar(x, n)) return farWaves(x, n).y
  const waves = integral(t => Math.sin(x * Math.sin(t) - n * t), 0, Math.PI)
  const sign = n ? -1 : 1
  // Here x * sinh(t) is 810, and exp(-810) is 0 as a double, so nothing is cut off.
  const end = Math.asinh(810 / x)
  const decay = (t: number) => (Math.exp(n * t) + sign * Math.exp(-n * t)) * Math.exp(-x * Math.sinh(t))
  return (waves - integral(decay, 0, end)) / Math.PI
}

/** Steps grow ever finer toward both ends, where a function may bend hard. */
function integral(f: (x: number) => number, from: number, to: number): number {
  // Tanh-sinh rule: t runs from -4 to 4, and tanh rounds to -1 and 1 near those limits, so f must
  // be finite at both ends.
  const half = (to - from) / 2
  const middle = (to + from) / 2
  const step = 1 / 128
  let total = 0
  for (let i = -512; i <= 512; i++) {
    const t = i * step
    const s = (Math.PI / 2) * Math.sinh(t)
    const weight = ((Math.PI / 2) * Math.cosh(t)) / Math.cosh(s) ** 2
    if (weight > 1e-300) total += weight * f(middle + half * Math.tanh(s))
  }
  return total * half * step
}
