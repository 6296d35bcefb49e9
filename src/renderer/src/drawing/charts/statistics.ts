// What charts work out from a series: quartiles, trend lines, error bars and bins.

import { nums, sum, type Values } from './data'
import { roundStep } from './scale'

export interface TrendPoint {
  x: number
  y: number
}

type Curve = (x: number) => number

const SAMPLES = 40
const mean = (values: readonly number[]) => sum(values) / (values.length || 1)
const same = (v: number) => v

/** Between the closest ranks, both ends included. */
export function quantile(sorted: readonly number[], p: number): number {
  const at = (sorted.length - 1) * p
  const below = sorted[Math.floor(at)]
  return below + (at - Math.floor(at)) * (sorted[Math.ceil(at)] - below)
}

/** How much of `basis` is in `values`, by least squares. */
function share(values: readonly number[], basis: readonly number[]): number {
  return sum(basis.map((b, i) => b * values[i])) / (sum(basis.map(b => b * b)) || 1)
}

// Fits go around the mean of x: the plain sums of squares lose all their digits when x is a date.
const straight =
  (tx: Curve, ty: Curve, back: Curve) =>
  (points: readonly TrendPoint[]): Curve => {
    const used = points.filter(({ x, y }) => Number.isFinite(tx(x)) && Number.isFinite(ty(y)))
    if (!used.length) return () => Number.NaN
    const [xs, ys] = [used.map(({ x }) => tx(x)), used.map(({ y }) => ty(y))]
    const [midX, midY] = [mean(xs), mean(ys)]
    const slope = share(
      ys.map(y => y - midY),
      xs.map(x => x - midX),
    )
    return x => (Number.isFinite(tx(x)) ? back(midY + slope * (tx(x) - midX)) : Number.NaN)
  }

const linear = straight(same, same, same)

/** The straight line, and as much as fits of what x² has beyond its own straight line. */
function parabola(points: readonly TrendPoint[]): Curve {
  const base = linear(points)
  const xs = points.map(({ x }) => x)
  if (new Set(xs).size < 3) return base
  const midX = mean(xs)
  const square = (x: number) => (x - midX) ** 2
  const squareBase = linear(xs.map(x => ({ x, y: square(x) })))
  const bend = (x: number) => square(x) - squareBase(x)
  const weight = share(
    points.map(({ x, y }) => y - base(x)),
    xs.map(bend),
  )
  return x => base(x) + weight * bend(x)
}

const FITS: Record<string, (points: readonly TrendPoint[]) => Curve> = {
  linear,
  exp: straight(same, Math.log, Math.exp),
  log: straight(Math.log, same, same),
  power: straight(Math.log, Math.log, Math.exp),
}

/** A fitted line runs from the smallest x to the largest. Empty when nothing can be fitted. */
export function trendPoints(kind: string, xs: readonly number[], ys: Values): TrendPoint[] {
  const points = ys.flatMap((y, i) => (y === null ? [] : [{ x: xs[i], y }]))
  if (points.length < 2) return []
  if (kind === 'movavg') return points.slice(1).map(({ x, y }, i) => ({ x, y: (y + points[i].y) / 2 }))
  const curve = (Object.hasOwn(FITS, kind) ? FITS[kind] : parabola)(points)
  const [first, last] = [Math.min, Math.max].map(pick =>
    points.map(({ x }) => x).reduce((a, b) => pick(a, b)),
  )
  const parts = kind === 'linear' ? 1 : SAMPLES
  return Array.from({ length: parts + 1 }, (_, i) => first + ((last - first) * i) / parts)
    .map(x => ({ x, y: curve(x) }))
    .filter(({ y }) => Number.isFinite(y))
}

/** Half the height of the error bar at each value of a series. */
export function errorAmount(kind: string, values: Values): (v: number) => number {
  if (kind === 'percent') return v => Math.abs(v) * 0.05
  const present = nums(values)
  const middle = mean(present)
  const deviation = Math.sqrt(sum(present.map(v => (v - middle) ** 2)) / Math.max(1, present.length - 1))
  return () => (kind === 'stdev' ? deviation : deviation / Math.sqrt(present.length || 1))
}

export interface Bins {
  from: number
  width: number
  /** A bin holds its lower edge; the last one its upper edge too. */
  counts: number[]
}

/** About as many equal bins as Sturges' rule asks for, with round edges. Needs a value. */
export function binsOf(values: readonly number[]): Bins {
  const [least, most] = [Math.min, Math.max].map(pick => values.reduce((a, b) => pick(a, b)))
  const wanted = Math.ceil(Math.log2(values.length)) + 1
  const width = most > least ? roundStep(most / wanted - least / wanted) : 1
  const from = Math.floor(least / width) * width
  const counts = new Array<number>(Math.min(2 * wanted, Math.ceil((most - from) / width - 1e-9)) || 1).fill(0)
  for (const v of values) counts[Math.min(counts.length - 1, Math.floor((v - from) / width + 1e-9))]++
  return { from, width, counts }
}
