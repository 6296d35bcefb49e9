// Scales of numbers: their bounds, their steps and how a number is written beside them.

import { highest, lowest } from '../../../../common/longLists'
import { roundTo } from '../../../../common/rounding'

export interface Scale {
  lo: number
  hi: number
  step: number
}

const UNITS = [
  { from: 1e9, size: 1e9, sign: 'B' },
  { from: 1e6, size: 1e6, sign: 'M' },
  { from: 1e4, size: 1e3, sign: 'K' },
]
const STEPS = [1, 2, 2.5, 5, 10]
const MOST_TICKS = 50
/** Of a step: what sums of fractions are off by. */
const SLACK = 1e-9

/** From here on a number is written with its power of ten. */
const POWERS = 1e13

const unitOf = (n: number) =>
  Math.abs(n) < POWERS ? UNITS.find(({ from }) => Math.abs(n) >= from) : undefined

const plain = (n: number): string => (Math.abs(n) < POWERS ? String(n) : n.toExponential().replace('e+', 'e'))

/** By how many decimals a list's numbers can be told apart: those of the second digit of their spread. */
export function decimalsOf(values: readonly number[]): number {
  const spread = highest(values) - lowest(values)
  return spread > 0 ? Math.min(12, Math.ceil(-Math.log10(spread)) + 1) : Number.NEGATIVE_INFINITY
}

/** With two decimals, or of a fraction three digits; with more where others beside it would look the same. */
export function briefly(n: number, decimals = Number.NEGATIVE_INFINITY): string {
  const isLarge = Math.abs(n) >= POWERS
  const short = Math.abs(n) < 1 || isLarge ? Number(n.toPrecision(3)) : roundTo(n, 2)
  const exact = decimals > 2 ? roundTo(n, decimals) : short
  return plain(Math.abs(exact - n) < Math.abs(short - n) ? exact : short)
}

/** A value beside its mark, in three digits at least: 1.25M and 1.31M are not the same. */
export function compact(n: number, decimals = Number.NEGATIVE_INFINITY): string {
  const unit = unitOf(n)
  if (!unit) return briefly(n, decimals)
  const places = Math.max(Math.abs(n) < 10 * unit.size ? 2 : 1, decimals + Math.log10(unit.size))
  const short = roundTo(n / unit.size, places) + unit.sign
  const whole = String(roundTo(n, Math.max(0, decimals)))
  return short.length > whole.length ? whole : short
}

/** A value on an axis, with all its digits: a rounded one would stand where another belongs. */
export function tickText(n: number, { step }: Pick<Scale, 'step'>): string {
  if (Math.abs(n) < step * SLACK) return '0'
  const unit = unitOf(n)
  // Finer than a thousandth of the unit, the steps are easier to read without it.
  const { size, sign } = unit && step >= unit.size / 1000 ? unit : { size: 1, sign: '' }
  return plain(Number((n / size).toPrecision(12))) + sign
}

/** The smallest round number that is no less. */
export function roundStep(least: number): number {
  const power = 10 ** Math.floor(Math.log10(least))
  return power * (STEPS.find(factor => factor * power >= least * (1 - SLACK)) ?? 10)
}

/** A round step over that length, with which a number stands at its start too, where one does with ten steps at most. */
export function stepFrom(lo: number, length: number): number {
  const widest = roundStep(length / 5)
  const power = 10 ** Math.floor(Math.log10(widest) + SLACK)
  const steps = [power, power / 10]
    .flatMap(size => STEPS.slice(0, -1).map(factor => factor * size))
    .toSorted((a, b) => b - a)
  const meets = (step: number) =>
    Math.abs(lo / step - Math.round(lo / step)) < SLACK * Math.max(1, Math.abs(lo / step))
  return (
    steps.find(step => step <= widest * (1 + SLACK) && length / step <= 10 + SLACK && meets(step)) ?? widest
  )
}

/** Takes in zero, and is never shorter than one step, which is whole between whole numbers. */
export function niceScale(max: number, min: number, isWhole = false): Scale {
  const [top, bottom] = [Math.max(max, 0), Math.min(min, 0)]
  const round = roundStep(top / 5 - bottom / 5 || 1 / 5)
  const step = isWhole && !Number.isInteger(round) ? (round < 1 ? 1 : 2) : round
  const lo = Math.floor(bottom / step + SLACK) * step
  const hi = Math.ceil(top / step - SLACK) * step + 0 // never -0
  return { lo, hi: hi > lo ? hi : lo + step, step }
}

export function scaleOver(values: readonly number[]): Scale {
  if (!values.length) return niceScale(1, 0)
  return niceScale(
    values.reduce((a, b) => Math.max(a, b)),
    values.reduce((a, b) => Math.min(a, b)),
    values.every(Number.isInteger) && values.some(v => v),
  )
}

/** What `pointScale` takes for far where points have no line to zero at all. */
export const CLOUD = 1 / 2

/** Points stand for themselves, and bars for the whole way from zero: far from it, only points may begin near the least. */
export function pointScale(values: readonly number[], farthest = 1 / 6): Scale {
  const scale = scaleOver(values)
  if (!values.length) return scale
  const [max, min] = [Math.max, Math.min].map(pick => values.reduce((a, b) => pick(a, b)))
  const isFar = min * max > 0 && max > min && max - min < farthest * Math.max(Math.abs(max), Math.abs(min))
  if (!isFar) return scale
  const { step } = niceScale(max - min, 0, values.every(Number.isInteger))
  return {
    lo: Math.floor(min / step + SLACK) * step,
    hi: Math.ceil(max / step - SLACK) * step,
    step,
  }
}

/** The multiples of its step: bounds that somebody has set need not be such. */
export function ticks({ lo, hi, step }: Scale): number[] {
  const first = Math.ceil(lo / step - SLACK)
  const length = Math.min(MOST_TICKS, Math.floor(hi / step + SLACK) - first + 1)
  return Array.from({ length: Math.max(0, length) }, (_, i) => (first + i) * step)
}

export const isOnScale = ({ lo, hi, step }: Scale, v: number): boolean =>
  v >= lo - step * SLACK && v <= hi + step * SLACK

/** Where a value lies when the scale runs from one pixel to another. */
export const mapping =
  ({ lo, hi }: Scale, from: number, to: number) =>
  (v: number): number =>
    from + ((v - lo) / (hi - lo || 1)) * (to - from)

/** Only every so many of `count` labels are written, when each needs `room` pixels of `length`. */
export const labelStride = (count: number, length: number, room: number): number =>
  Math.max(1, Math.ceil(count / Math.max(1, Math.floor(length / room))))
