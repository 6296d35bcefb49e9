// Rates: the search for the rate at which payments come to nothing. What it finds is checked before it is given.

import { fail } from '../define'
import { spend } from '../effort'
import { ERR } from '../values'
import { rootBetween, sum } from './numbers'

/** What each payment is worth at a rate. */
type Worth = (rate: number) => number[]

/** What the payments may leave over, as a share of them all. */
const LEFT_OVER = 1e-9

/** Each payment is worked out and summed up for every rate that is tried. */
const TERM_STEPS = 20

/** The rate that the guess leads to, or else the one nearest to it; #NUM! when there is none above -100 %. */
export function rateWhere(worth: Worth, guess: number): number {
  if (!(guess > -1)) return fail(ERR.num)
  // As a share, since a sum is small by itself where every payment is worth next to nothing.
  const share = (rate: number) => {
    const terms = worth(rate)
    spend(terms.length * TERM_STEPS)
    return sum(terms) / sum(terms.map(Math.abs))
  }
  const isRoot = (rate: number | null): rate is number => rate !== null && Math.abs(share(rate)) <= LEFT_OVER
  const near = fromGuess(rate => {
    const terms = worth(rate)
    spend(terms.length * TERM_STEPS)
    return sum(terms)
  }, guess)
  if (isRoot(near)) return withoutNoise(near, share)
  for (const [from, to] of spansAround(guess)) {
    const rate = rootBetween(share, from, to)
    if (isRoot(rate)) return withoutNoise(rate, share)
  }
  return fail(ERR.num)
}

/** Payments that come to nothing as they stand have the rate 0, not 1E-17. */
const withoutNoise = (rate: number, share: (rate: number) => number) =>
  Math.abs(rate) < 1e-12 && Math.abs(share(0)) < 1e-15 ? 0 : rate

/** By secants. Null when they do not settle. */
function fromGuess(f: (rate: number) => number, guess: number): number | null {
  let [a, b] = [guess, guess + 1e-6]
  let [fa, fb] = [f(a), f(b)]
  for (let step = 0; step < 100 && Number.isFinite(fb); step++) {
    if (fb === 0 || Math.abs(b - a) < 1e-14 * Math.max(1, Math.abs(b))) return b
    const next = b - (fb * (b - a)) / (fb - fa)
    if (!(next > -1)) return null
    ;[a, fa, b] = [b, fb, next]
    fb = f(b)
  }
  return null
}

/** Ever further from the guess on both sides, in ever longer steps of the logarithm of the growth. */
function* spansAround(guess: number): Generator<[number, number]> {
  const at = (distance: number) => Math.expm1(Math.log1p(guess) + distance)
  for (let near = 0; near < 30; ) {
    const far = near + Math.max(0.01, near / 20)
    yield [at(near), at(far)]
    yield [at(-far), at(-near)]
    near = far
  }
}
