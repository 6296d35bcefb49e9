// Numbers: what several groups of functions count with.

import type { CellValue } from '../../model/records'
import { fail } from '../define'
import { spend } from '../effort'
import { ERR, isOpen, type Rows } from '../values'

export { near, roundTo } from '../../../../../common/rounding'

/** Halves go away from zero. */
export function roundHalf(value: number): number {
  return Math.sign(value) * Math.round(Math.abs(value))
}

/** Adds up with what the additions lose kept beside the sum. */
export function sum(numbers: readonly number[]): number {
  let total = 0
  let lost = 0
  // By index: lists of 100,000 numbers come here, some of them typed arrays.
  for (let i = 0; i < numbers.length; i++) {
    const number = numbers[i]
    const next = total + number
    lost += Math.abs(total) >= Math.abs(number) ? total - next + number : number - next + total
    total = next
  }
  return Number.isFinite(lost) ? total + lost : total
}

/** The sums of the first one, two, three and so on of a growing list of numbers. */
export class RunningSum {
  private readonly totals: number[] = []
  private total = 0
  private lost = 0

  get length(): number {
    return this.totals.length
  }

  add(number: number): void {
    const next = this.total + number
    this.lost +=
      Math.abs(this.total) >= Math.abs(number) ? this.total - next + number : number - next + this.total
    this.total = next
    this.totals.push(Number.isFinite(this.lost) ? next + this.lost : next)
  }

  /** Zeros until there are so many. */
  fillTo(length: number): void {
    while (this.totals.length < length) this.totals.push(this.totals.at(-1) ?? 0)
  }

  at(i: number): number {
    return this.totals[i]
  }
}

export function mean(numbers: readonly number[]): number {
  return numbers.length ? sum(numbers) / numbers.length : fail(ERR.div0)
}

/** The sum of squared distances from the mean. */
export function deviations(numbers: readonly number[]): number {
  const middle = mean(numbers)
  return sum(numbers.map(number => (number - middle) ** 2))
}

/** Whole columns are read only as far as their sheets are used, which may differ: gives what all of them have. */
export function evened(ranges: readonly Rows[]): readonly Rows[] {
  const height = Math.min(...ranges.map(rows => rows.length))
  return ranges.every(isOpen) ? ranges.map(rows => rows.slice(0, height)) : ranges
}

/** The pairs of two ranges of one size in which both are numbers. */
export function pairs(a: Rows, b: Rows): { x: number[]; y: number[] } {
  const [left, right] = evened([a, b]).map(rows => rows.flat())
  if (left.length !== right.length) fail(ERR.na)
  const x: number[] = []
  const y: number[] = []
  for (let i = 0; i < left.length; i++) {
    const p = left[i]
    const q = right[i]
    if (typeof p === 'number' && typeof q === 'number') {
      x.push(p)
      y.push(q)
    } else {
      failOn(p)
      failOn(q)
    }
  }
  return { x, y }
}

export function failOn(value: CellValue): void {
  if (typeof value === 'object' && value !== null) fail(value)
}

/** The numbers of rows; an error among them ends the function. */
export function numbersIn(rows: Rows): number[] {
  const numbers: number[] = []
  for (const row of rows) {
    for (const value of row) {
      if (typeof value === 'number') numbers.push(value)
      else failOn(value)
    }
  }
  return numbers
}

/** For each number. */
const SORT_STEPS = 20

export function ascending(numbers: readonly number[]): number[] {
  spend(numbers.length * SORT_STEPS)
  return Float64Array.from(numbers).sort() as unknown as number[]
}

/** Every third step halves, and 2,100 halvings lead from the largest number to the smallest. */
const MOST_STEPS = 6300

/** A root of a function that changes its sign between two places, to the last digit; null when none is found. */
export function rootBetween(f: (x: number) => number, low: number, high: number): number | null {
  let [a, b, fa, fb] = [low, high, f(low), f(high)]
  if (fa === 0) return a
  if (fb === 0) return b
  if (!(fa < 0 !== fb < 0) || Number.isNaN(fa) || Number.isNaN(fb)) return null
  for (let step = 0; step < MOST_STEPS; step++) {
    // A secant where it helps, a halving where it does not.
    const secant = b - (fb * (b - a)) / (fb - fa)
    const middle = (a + b) / 2
    const x = step % 3 && secant > Math.min(a, b) && secant < Math.max(a, b) ? secant : middle
    if (x === a || x === b || Math.abs(b - a) <= Number.EPSILON * Math.abs(middle)) return x
    const fx = f(x)
    if (fx === 0) return x
    if (Number.isNaN(fx)) return null
    if (fx < 0 === fa < 0) [a, fa] = [x, fx]
    else [b, fb] = [x, fx]
  }
  return null
}
