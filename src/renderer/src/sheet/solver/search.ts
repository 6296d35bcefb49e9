// The penalty search, for problems that are not linear: steps along each cell and down the slope, ever smaller.

import type { Steps } from '../model/slices'
import { type Corner, nelderMead } from './nelderMead'
import { type Problem, type Relation, type Trial, unitOf } from './problem'

/** What a broken condition weighs. The first ones let the search pass over the edges, the last one decides. */
const WEIGHTS = [1, 1000, 1_000_000]
const WEIGHT = WEIGHTS.at(-1)!
const MOST_ITERATIONS = 4000
/** Each pass begins with a step of the largest value divided by one of these. */
const PASSES = [2, 4, 4]
/** With more cells than these that take any value, Nelder and Mead's search is slow and finds little. */
const MOST_FREE = 30
const RESTARTS = 20

const EXCESS: Record<Relation, (gap: number) => number> = {
  '<=': gap => Math.max(0, gap),
  '>=': gap => Math.min(0, gap),
  '=': gap => gap,
}

/** The squares of the amounts by which comparisons are broken; without end where a cell shows an error. */
export function penaltyOf({ comparisons }: Problem, { sides }: Trial): number {
  const total = comparisons.reduce(
    (sum, { op, bound, unit }, i) => sum + (EXCESS[op](sides[i] - bound) / unit) ** 2,
    0,
  )
  return Number.isNaN(total) ? Number.POSITIVE_INFINITY : total
}

function clamped({ nonNegative, whole, binary }: Problem, point: readonly number[]): number[] {
  return point.map((value, i) => {
    if (value < 0 && (nonNegative || binary.has(i))) return 0
    if (value > 1 && binary.has(i)) return 1
    return whole.has(i) ? Math.round(value) : value
  })
}

function scoreOf(problem: Problem, point: readonly number[], weight = WEIGHT): number {
  if (!point.every(Number.isFinite)) return Number.POSITIVE_INFINITY
  const trial = problem.evaluate(point)
  const { objective } = trial
  if (Number.isNaN(objective)) return Number.POSITIVE_INFINITY
  const distance = {
    max: -objective,
    min: objective,
    value: ((objective - problem.target) / unitOf(problem.target)) ** 2,
  }[problem.goal]
  return distance + weight * penaltyOf(problem, trial)
}

/** By more than the search's own error, whatever the size of the objective. */
const isBetter = (score: number, than: number) => than - score > 1e-9 * Math.abs(score) + 1e-24

function* descend(problem: Problem, start: readonly number[], weight: number): Steps<Corner> {
  let point = clamped(problem, start)
  let score = scoreOf(problem, point, weight)

  const moveTo = (next: readonly number[]) => {
    const within = clamped(problem, next)
    const nextScore = scoreOf(problem, within, weight)
    if (!(score - nextScore > 1e-12)) return false
    point = within
    score = nextScore
    return true
  }

  function* alongCells(step: number): Steps<boolean> {
    let hasMoved = false
    for (let i = 0; i < point.length; i++) {
      const size = problem.whole.has(i) ? Math.max(1, Math.round(step)) : step
      if (moveTo(point.with(i, point[i] + size)) || moveTo(point.with(i, point[i] - size))) hasMoved = true
      yield
    }
    return hasMoved
  }

  function* downSlope(step: number): Steps<boolean> {
    const slope: number[] = []
    for (const [i, value] of point.entries()) {
      const h = Math.max(1e-6, Math.abs(value) * 1e-6)
      slope.push((scoreOf(problem, clamped(problem, point.with(i, value + h)), weight) - score) / h)
      yield
    }
    const length = Math.hypot(...slope) || 1
    return moveTo(point.map((value, i) => value - (step * slope[i]) / length))
  }

  for (const divisor of PASSES) {
    let step = Math.max(1, ...point.map(Math.abs)) / divisor
    for (let turn = 0; turn < MOST_ITERATIONS && step > 1e-7; turn++) {
      if (!(yield* alongCells(step)) && !(yield* downSlope(step))) step /= 2
    }
  }
  return { point, score }
}

/** Steps along single cells come to rest anywhere on a condition's edge, though the objective gains along it. */
function* followEdges(problem: Problem, from: Corner, weight: number): Steps<Corner> {
  const free = [...problem.cells.keys()].filter(i => !problem.whole.has(i))
  if (!free.length || free.length > MOST_FREE) return from
  const scoreAt = (point: number[]) => scoreOf(problem, clamped(problem, point), weight)
  let best = from
  for (let restart = 0; restart < RESTARTS; restart++) {
    const { point, score } = yield* nelderMead(scoreAt, best.point, free, MOST_ITERATIONS)
    if (!isBetter(score, best.score)) break
    best = { point: clamped(problem, point), score }
  }
  return best
}

/** Where a product or a power stands still, such as at 0, no step shows the way on: other starts do. */
const OTHER_STARTS = [1, 10, 100, 10_000]
/** Beyond this a search over soft edges has run away, and the next begins where it began. */
const FAR = 1e9

function startsOf({ start, nonNegative }: Problem): number[][] {
  const around = OTHER_STARTS.flatMap(size => (nonNegative ? [size] : [size, -size]))
  return [[...start], ...around.map(size => start.map((_, i) => size * (1 + i / 8)))]
}

/** The best point that it reaches, whether or not that meets the conditions. */
export function* penaltySearch(problem: Problem): Steps<number[]> {
  const isFree = problem.cells.length <= MOST_FREE
  let best: Corner = { point: clamped(problem, problem.start), score: Number.POSITIVE_INFINITY }
  let idle = 0
  for (const start of isFree ? startsOf(problem) : [problem.start]) {
    // Straight to the edges, and then over soft ones.
    for (const weights of isFree && problem.comparisons.length ? [[WEIGHT], WEIGHTS] : [[WEIGHT]]) {
      let from = start
      for (const weight of weights) {
        const found = yield* followEdges(problem, yield* descend(problem, from, weight), weight)
        if (weight === WEIGHT || found.point.every(value => Math.abs(value) < FAR)) from = found.point
      }
      const score = scoreOf(problem, from)
      if (isBetter(score, best.score)) {
        best = { point: from, score }
        idle = 0
      } else idle++
    }
    if (problem.goal === 'value' ? best.score < 1e-8 : idle > 1) break
  }
  return (
    (problem.goal === 'value' && best.score < 1e-6 && onTarget(problem, best.point)) || tidied(problem, best)
  )
}

/** Near the point, with few digits in all cells but one, which brings the objective to the value itself. */
function onTarget(problem: Problem, point: readonly number[]): number[] | null {
  const { target, whole } = problem
  const missAt = (at: readonly number[]) => problem.evaluate(at).objective - target
  const isMet = (at: readonly number[]) =>
    Math.abs(missAt(at)) <= 1e-14 * Math.max(unitOf(target), Math.abs(target)) &&
    penaltyOf(problem, problem.evaluate(at)) < 1e-18
  for (let digits = 2; digits <= 6; digits++) {
    const near = clamped(
      problem,
      point.map(value => Number(value.toPrecision(digits))),
    )
    if (isMet(near)) return near
    for (const i of near.keys()) {
      if (whole.has(i)) continue
      let [a, b] = [near[i], near[i] * (1 + 1e-4) + 1e-6]
      let [missA, missB] = [missAt(near), missAt(near.with(i, b))]
      for (let turn = 0; turn < 20 && missA !== missB; turn++) {
        const next = b - (missB * (b - a)) / (missB - missA)
        const found = clamped(problem, near.with(i, Number(next.toPrecision(15))))
        if (isMet(found)) return found
        ;[a, missA, b, missB] = [b, missB, next, missAt(near.with(i, next))]
      }
    }
  }
  return null
}

/**
 * The same with as few digits as lose nothing. The search ends a little beyond the conditions' edges, and what it
 * gains there is given back: failing such digits, those that lose least while they meet the conditions whole.
 */
function tidied(problem: Problem, { point, score }: Corner): number[] {
  const beyond = WEIGHT * penaltyOf(problem, problem.evaluate(point))
  // The score of a value asked for is the square of the distance from it.
  const loss = problem.goal === 'value' ? 1e-14 * (1 + problem.target ** 2) : 1e-9 * Math.abs(score)
  let nearest: Corner = {
    point: point.map(value => Number(value.toPrecision(12))),
    score: score + 1e-5 * Math.abs(score),
  }
  for (let digits = 1; digits <= 12; digits++) {
    const rounding = clamped(
      problem,
      point.map(value => Number(value.toPrecision(digits))),
    )
    if (penaltyOf(problem, problem.evaluate(rounding)) >= 1e-18) continue
    const roundedScore = scoreOf(problem, rounding)
    if (roundedScore <= score + 2 * beyond + loss) return rounding
    if (roundedScore < nearest.score) nearest = { point: rounding, score: roundedScore }
  }
  return nearest.point
}
