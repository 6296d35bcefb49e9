// Scales of numbers: their bounds, their steps and how a number is written beside them.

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

const unitOf = (n: number) => UNITS.find(({ from }) => Math.abs(n) >= from)

/** With two decimals, or of a fraction three digits. */
export const briefly = (n: number): string =>
  String(Math.abs(n) < 1 ? Number(n.toPrecision(3)) : roundTo(n, 2))

/** A value beside its mark, in three digits at least: 1.25M and 1.31M are not the same. */
export function compact(n: number): string {
  const unit = unitOf(n)
  if (unit) return roundTo(n / unit.size, Math.abs(n) < 10 * unit.size ? 2 : 1) + unit.sign
  return briefly(n)
}

/** A value on an axis, with all its digits: a rounded one would stand where another belongs. */
export function tickText(n: number, { step }: Pick<Scale, 'step'>): string {
  if (Math.abs(n) < step * SLACK) return '0'
  const { size, sign } = unitOf(n) ?? { size: 1, sign: '' }
  return Number((n / size).toPrecision(7)) + sign
}

/** The smallest round number that is no less. */
export function roundStep(least: number): number {
  const power = 10 ** Math.floor(Math.log10(least))
  return power * (STEPS.find(factor => factor * power >= least * (1 - SLACK)) ?? 10)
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
