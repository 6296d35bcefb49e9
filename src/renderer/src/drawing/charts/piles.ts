// Piles: series on each other, as bars, as areas, or as shares of their wholes.

import { type ChartData, sum } from './data'
import type { Scale } from './scale'

type Piled = Pick<ChartData, 'categories' | 'series'>

const SHARE_STEP = 0.25

/** What each category's shares are shares of; what lies below zero counts with its size, and what is missing adds nothing. */
export const wholesOf = ({ categories, series }: Piled): number[] =>
  categories.map((_, i) => sum(series.map(({ values }) => Math.abs(values[i] ?? 0))))

/** Up to the whole, and down to the largest share below zero. */
export function shareScale({ series }: Piled, wholes: readonly number[]): Scale {
  const lowest = wholes.reduce((least, whole, i) => {
    const below = sum(series.map(({ values }) => Math.min(0, values[i] ?? 0)))
    return whole ? Math.min(least, below / whole) : least
  }, 0)
  return { lo: Math.floor(lowest / SHARE_STEP) * SHARE_STEP, hi: 1, step: SHARE_STEP }
}
