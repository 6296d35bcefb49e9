// Forecast: exponential smoothing of a series by its level, its trend and a season that repeats.

import { calendarDate, serialOf } from '../model/dates'

export interface ForecastFit {
  alpha: number
  beta: number
  /** 0 when there is no season. */
  gamma: number
  /** The season's length; 1 means no season. */
  m: number
  level: number
  /** The change at each step. */
  trend: number
  /** What each place of the season adds; empty without a season. */
  season: number[]
  /** The spread of the errors one step ahead. */
  sigma: number
  n: number
}

export interface Series {
  /** Times, ascending, each once, and the values in that order: the mean of those that share a time. */
  t: number[]
  y: number[]
  /** The usual gap between times. */
  step: number
}

const ALPHAS = [0.05, 0.1, 0.2, 0.3, 0.4, 0.5, 0.6, 0.7, 0.8, 0.9, 0.99]
const BETAS = [0.001, 0.05, 0.1, 0.2, 0.3, 0.5]
const GAMMAS = [0.05, 0.1, 0.3, 0.5]

const LONGEST_SEASON = 366
const LEAST_LIKENESS = 0.35

const total = (values: readonly number[]) => values.reduce((a, b) => a + b, 0)

export function series(timeline: readonly unknown[], values: readonly unknown[]): Series {
  const pairs: [number, number][] = []
  for (let i = 0; i < Math.min(timeline.length, values.length); i++) {
    const [t, y] = [timeline[i], values[i]]
    if (Number.isFinite(t) && Number.isFinite(y)) pairs.push([t as number, y as number])
  }
  const byTime = new Map<number, number[]>()
  for (const [time, value] of pairs.sort((a, b) => a[0] - b[0])) {
    const together = byTime.get(time)
    if (together) together.push(value)
    else byTime.set(time, [value])
  }
  const t = [...byTime.keys()]
  const gaps = t
    .slice(1)
    .map((time, i) => time - t[i])
    .sort((a, b) => a - b)
  const y = [...byTime.values()].map(together => total(together) / together.length)
  return { t, y, step: gaps[Math.floor(gaps.length / 2)] ?? 1 }
}

/** How a timeline goes on after its last time. */
export interface Pace {
  timeAfter: (steps: number) => number
  stepsTo: (time: number) => number
}

const SHORTEST_MONTH = 28
/** Smaller numbers count days or hours, and are no dates: this one lies in 1927. */
const FIRST_DATE = 10_000

const monthOf = (serial: number) => {
  const { year, month } = calendarDate(serial)
  return 12 * year + month
}

/** In a month that is too short, its last day. */
const dayIn = (month: number, day: number) => Math.min(serialOf(0, month, day), serialOf(0, month + 1, 0))

/** Dates that step by whole months or years go on so; all else by the usual gap. */
export function paceOf({ t, step }: Pick<Series, 't' | 'step'>): Pace {
  const last = t.at(-1) ?? 0
  const even: Pace = { timeAfter: steps => last + step * steps, stepsTo: time => (time - last) / step }
  if (t.length < 3 || step < SHORTEST_MONTH || t[0] < FIRST_DATE) return even
  const isAtEnd = t.every(time => calendarDate(time + 1).day === 1)
  const day = isAtEnd ? 31 : t.reduce((most, time) => Math.max(most, calendarDate(time).day), 1)
  const months = t.map(monthOf)
  if (t.some((time, i) => dayIn(months[i], day) !== time)) return even
  const lastMonth = months.at(-1)!
  const gap = Math.round(step / 30.44)
  return {
    timeAfter: steps => dayIn(lastMonth + gap * steps, day),
    stepsTo: time => {
      const month = dayIn(monthOf(time), day) > time ? monthOf(time) - 1 : monthOf(time)
      const [from, to] = [dayIn(month, day), dayIn(month + 1, day)]
      return (month - lastMonth + (time - from) / (to - from)) / gap
    },
  }
}

/** What may be missing of a timeline; more of it could not be told from its neighbours. */
const MOST_MISSING = 0.3

/**
 * The values at each step of the timeline. One that is missing lies between its neighbours, so that those after it keep
 * their places in the season.
 */
export function atEachStep({ t, y, step }: Series): number[] {
  const { stepsTo } = paceOf({ t, step })
  const first = t.length ? stepsTo(t[0]) : 0
  const places = t.map(time => Math.round(stepsTo(time) - first))
  const isEven = places.every((place, i) => !i || place > places[i - 1])
  const length = (places.at(-1) ?? -1) + 1
  if (!isEven || length - t.length > MOST_MISSING * length) return y
  return places.flatMap((place, i) => {
    const gap = i ? place - places[i - 1] : 1
    return Array.from({ length: gap }, (_, k) => y[i] - ((gap - 1 - k) / gap) * (y[i] - (y[i - 1] ?? 0)))
  })
}

function linearSlope(history: readonly number[]): number {
  const middle = (history.length - 1) / 2
  const mean = total(history) / history.length
  const spread = total(history.map((_, i) => (i - middle) ** 2))
  return spread ? total(history.map((value, i) => (i - middle) * (value - mean))) / spread : 0
}

/** The length after which what the trend leaves looks most like itself; 1 when it never does. */
export function detectSeason(history: readonly number[]): number {
  const n = history.length
  if (n < 8) return 1
  const slope = linearSlope(history)
  const mean = total(history) / n
  const rest = history.map((value, i) => value - (mean + slope * (i - (n - 1) / 2)))
  const size = total(rest.map(value => value * value))
  // What only rounding left of a straight line is no season.
  if (size <= total(history.map(value => value * value)) * 1e-24) return 1
  let season = 1
  let best = LEAST_LIKENESS
  for (let lag = 2; lag <= Math.min(Math.floor(n / 2), LONGEST_SEASON); lag++) {
    let likeness = 0
    for (let i = lag; i < n; i++) likeness += rest[i] * rest[i - lag]
    if (likeness / size > best) {
      best = likeness / size
      season = lag
    }
  }
  return season
}

interface Pass {
  level: number
  trend: number
  season: number[]
  /** The sum of squared errors one step ahead, and their number. */
  sse: number
  count: number
}

export function run(history: readonly number[], alpha: number, beta: number, gamma: number, m: number): Pass {
  const n = history.length
  const first = history.slice(0, m)
  let level = m > 1 ? total(first) / m : history[0]
  let trend = n > 1 ? history[1] - history[0] : 0
  if (m > 1 && n >= 2 * m) trend = (total(history.slice(m, 2 * m)) - total(first)) / (m * m)
  const season = m > 1 ? first.map(value => value - level) : []
  let sse = 0
  let count = 0
  for (let t = m; t < n; t++) {
    const offset = m > 1 ? season[t % m] : 0
    const error = history[t] - (level + trend + offset)
    sse += error * error
    count++
    const before = level
    level = alpha * (history[t] - offset) + (1 - alpha) * (level + trend)
    trend = beta * (level - before) + (1 - beta) * trend
    if (m > 1) season[t % m] = gamma * (history[t] - level) + (1 - gamma) * offset
  }
  return { level, trend, season, sse, count }
}

/** Tries a fixed set of constants; a season longer than the history gives a fit without numbers. */
export function fit(history: readonly number[], seasonality?: number): ForecastFit {
  const m = seasonality === undefined ? detectSeason(history) : Math.max(1, Math.round(seasonality))
  const n = history.length
  let best: (Pass & { alpha: number; beta: number; gamma: number }) | null = null
  for (const alpha of m > n ? [] : ALPHAS) {
    for (const beta of BETAS) {
      for (const gamma of m > 1 ? GAMMAS : [0]) {
        const pass = run(history, alpha, beta, gamma, m)
        if (!best || pass.sse < best.sse) best = { ...pass, alpha, beta, gamma }
      }
    }
  }
  const { sse, count, ...found } = best ?? {
    alpha: 0,
    beta: 0,
    gamma: 0,
    level: Number.NaN,
    trend: Number.NaN,
    season: [],
    sse: Number.NaN,
    count: 0,
  }
  return { ...found, m, n, sigma: Math.sqrt(sse / Math.max(1, count - 1)) }
}

const fits = new Map<string, ForecastFit>()
const FITS_LIMIT = 200

/** The same as `fit`; a sheet's forecasts of one history share one search. */
export function fitFor(history: readonly number[], seasonality?: number): ForecastFit {
  const key = `${seasonality ?? 'auto'}|${history.join(',')}`
  const known = fits.get(key)
  if (known) return known
  // biome-ignore lint/suspicious/noFocusedTests: it fits a curve
  const made = fit(history, seasonality)
  if (fits.size > FITS_LIMIT) fits.clear()
  fits.set(key, made)
  return made
}

/** The value h steps after the last one. */
export function predict({ level, trend, season, m, n }: ForecastFit, h: number): number {
  return level + trend * h + (m > 1 ? season[(n - 1 + Math.ceil(h)) % m] : 0)
}

/** Half the width of the span that holds the value h steps ahead with that confidence. */
export function interval({ alpha, beta, sigma }: ForecastFit, h: number, confidence = 0.95): number {
  // The sum over whole steps j below h of (alpha (1 + j beta))², without walking them.
  const steps = Math.max(0, Math.ceil(h) - 1)
  const linear = (steps * (steps + 1)) / 2
  const squares = (steps * (steps + 1) * (2 * steps + 1)) / 6
  const factor = 1 + alpha ** 2 * (steps + 2 * beta * linear + beta ** 2 * squares)
  return normInv(0.5 + confidence / 2) * sigma * Math.sqrt(factor)
}

// Acklam's approximation of the inverse normal distribution
const A = [
  -3.969683028665376e1, 2.209460984245205e2, -2.759285104469687e2, 1.38357751867269e2, -3.066479806614716e1,
  2.506628277459239,
]
const B = [
  -5.447609879822406e1, 1.615858368580409e2, -1.556989798598866e2, 6.680131188771972e1, -1.328068155288572e1,
  1,
]
const C = [
  -7.784894002430293e-3, -3.223964580411365e-1, -2.400758277161838, -2.549732539343734, 4.374664141464968,
  2.938163982698783,
]
const D = [7.784695709041462e-3, 3.224671290700398e-1, 2.445134137142996, 3.754408661907416, 1]
const TAIL = 0.02425

const polynomial = (factors: readonly number[], x: number) =>
  factors.reduce((value, factor) => value * x + factor, 0)

export function normInv(p: number): number {
  if (p <= 0) return Number.NEGATIVE_INFINITY
  if (p >= 1) return Number.POSITIVE_INFINITY
  if (p > 1 - TAIL) return -normInv(1 - p)
  if (p < TAIL) {
    const q = Math.sqrt(-2 * Math.log(p))
    return polynomial(C, q) / polynomial(D, q)
  }
  const q = p - 0.5
  return (polynomial(A, q * q) * q) / polynomial(B, q * q)
}
