// Piles: series on each other, as bars, as areas, or as shares of their wholes.

import { type ChartData, sum } from './data'
import type { Scale } from './scale'
import { areSequence } from './sequence'

type Piled = Pick<ChartData, 'categories' | 'series'>

const SHARE_STEP = 0.25

/**
 * Of each series whether a value is missing: one between others in a row of times. Elsewhere an empty cell may as well
 * mean that there was nothing.
 */
function gapsIn({ categories, series }: Piled): boolean[][] {
  if (!areSequence(categories)) return []
  return series.map(({ values }) => {
    const [first, last] = [values.findIndex(v => v !== null), values.findLastIndex(v => v !== null)]
    return values.map((v, i) => v === null && i > first && i < last)
  })
}

/**
 * What each category's shares are shares of; what lies below zero counts with its size. 0 where a part is missing:
 * nobody knows the shares of such a whole.
 */
export function wholesOf(data: Piled): number[] {
  const gaps = gapsIn(data)
  return data.categories.map((_, i) =>
    gaps.some(gap => gap[i]) ? 0 : sum(data.series.map(({ values }) => Math.abs(values[i] ?? 0))),
  )
}

/** Up to the whole, and down to the largest share below zero. */
export function shareScale({ series }: Piled, wholes: readonly number[]): Scale {
  const lowest = wholes.reduce((least, whole, i) => {
    const below = sum(series.map(({ values }) => Math.min(0, values[i] ?? 0)))
    return whole ? Math.min(least, below / whole) : least
  }, 0)
  return { lo: Math.floor(lowest / SHARE_STEP) * SHARE_STEP, hi: 1, step: SHARE_STEP }
}
