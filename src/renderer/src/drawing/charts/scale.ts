// Scales of numbers: their bounds, their steps and how a number is written beside them.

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

export function compact(n: number): string {
  const magnitude = Math.abs(n)
  const unit = UNITS.find(({ from }) => magnitude >= from)
  if (unit) return Number((n / unit.size).toFixed(1)) + unit.sign
  return String(Number(n.toFixed(magnitude < 1 ? 3 : 2)))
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

export function ticks({ lo, hi, step }: Scale): number[] {
  const length = Math.min(MOST_TICKS, Math.floor((hi - lo) / step + SLACK) + 1)
  return Array.from({ length }, (_, i) => lo + i * step)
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
