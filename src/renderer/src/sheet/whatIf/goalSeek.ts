// Goal seek: the value of one input cell that brings a formula to a target. Nothing is written.

import { type Calc, overrideKey, toNumber } from '../calc'
import type { CellPosition, CellValue } from '../model/records'
import type { Sheet } from '../model/workbook'

export interface SheetCell extends CellPosition {
  sheet: Sheet
}

/** How far the formula is from the target at an input; NaN where it has no number. */
type Miss = (x: number) => number
type IsNear = (miss: number) => boolean

/** Of the target. */
const NEARNESS = 1e-7

function numberOf(value: CellValue): number {
  const number = toNumber(value)
  return typeof number === 'number' ? number : Number.NaN
}

function bySecants(missAt: Miss, isNear: IsNear, start: number): number | null {
  let [x0, x1] = [start, start ? start * 1.01 : 1]
  let [f0, f1] = [missAt(x0), missAt(x1)]
  for (let step = 0; step < 100 && Number.isFinite(f0) && Number.isFinite(f1); step++) {
    if (isNear(f1)) return x1
    if (f1 === f0) break
    const next = x1 - (f1 * (x1 - x0)) / (f1 - f0)
    ;[x0, f0, x1, f1] = [x1, f1, next, missAt(next)]
  }
  return null
}

/** Two inputs around the start between which the miss changes its sign. */
function bracket(missAt: Miss, start: number): [number, number] | null {
  if (!Number.isFinite(missAt(start))) return null
  for (let span = 1; span < 1e12; span *= 2) {
    const [low, high] = [missAt(start - span), missAt(start + span)]
    if (!Number.isFinite(low) || !Number.isFinite(high)) return null
    if (Math.sign(low) !== Math.sign(high)) return [start - span, start + span]
  }
  return null
}

function byHalving(missAt: Miss, isNear: IsNear, start: number): number | null {
  const ends = bracket(missAt, start)
  if (!ends) return null
  const lowSign = Math.sign(missAt(ends[0]))
  for (let step = 0; step < 200; step++) {
    const middle = (ends[0] + ends[1]) / 2
    const miss = missAt(middle)
    if (isNear(miss)) return middle
    ends[Math.sign(miss) === lowSign ? 0 : 1] = middle
  }
  // A formula whose own numbers are far larger than a small target comes no nearer.
  return Math.abs(missAt(ends[0])) <= NEARNESS ? ends[0] : null
}

/** The input with as few digits as will do, and the formula's value there; null when none is found. */
export function goalSeek(
  calc: Calc,
  formula: SheetCell,
  target: number,
  input: SheetCell,
): { x: number; value: number } | null {
  const key = overrideKey(input.sheet, input.r, input.c)
  const valueAt = (x: number) =>
    numberOf(calc.withValues(new Map([[key, x]])).value(formula.sheet, formula.r, formula.c))
  const missAt: Miss = x => (Number.isFinite(x) ? valueAt(x) - target : Number.NaN)
  const start = numberOf(calc.value(input.sheet, input.r, input.c)) || 0
  // Nothing is near zero but by what it was before.
  const size = Math.abs(target) || Math.min(1, Math.abs(missAt(start)) || 1)
  const isNear: IsNear = miss => Math.abs(miss) <= NEARNESS * size
  const found = bySecants(missAt, isNear, start) ?? byHalving(missAt, isNear, start)
  if (found === null) return null
  const roundings = Array.from({ length: 15 }, (_, i) => Number(found.toPrecision(i + 1)))
  const reached = Math.max(NEARNESS * size, Math.abs(missAt(found)))
  const x = roundings.find(rounding => Math.abs(missAt(rounding)) <= reached) ?? found
  return { x, value: valueAt(x) }
}
