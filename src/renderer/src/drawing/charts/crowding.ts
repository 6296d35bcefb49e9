// More points than a picture has pixels: which of them are drawn. All of them would look the same, and be slow.

import type { ChartData } from './data'
import type { Point } from './marks'

/** Runs of neighbours that lie within `reach` pixels of the run's first. */
export function crowds<T>(items: readonly T[], at: (item: T) => number, reach: number): T[][] {
  const runs: T[][] = []
  for (const item of items) {
    const run = runs.at(-1)
    if (run && at(item) - at(run[0]) < reach) run.push(item)
    else runs.push([item])
  }
  return runs
}

/** Of the points of a line within one pixel, the highest and the lowest: no peak is lost. */
export function peaks(points: readonly Point[]): Point[] {
  const kept: Point[] = []
  for (let first = 0, end = 0; first < points.length; first = end) {
    let [low, high] = [first, first]
    for (end = first + 1; end < points.length && points[end][0] - points[first][0] < 1; end++) {
      if (points[end][1] < points[low][1]) low = end
      if (points[end][1] >= points[high][1]) high = end
    }
    kept.push(points[Math.min(low, high)])
    if (low !== high) kept.push(points[Math.max(low, high)])
  }
  return kept
}

/** At most so many categories, evenly picked: for a picture that only stands for its kind. */
export function sampled(data: ChartData, most: number): ChartData {
  const stride = Math.ceil(data.categories.length / most)
  if (stride <= 1) return data
  const some = <T>(all: readonly T[]) => all.filter((_, i) => i % stride === 0)
  return {
    ...data,
    categories: some(data.categories),
    series: data.series.map(({ name, values }) => ({ name, values: some(values) })),
    xValues: data.xValues && some(data.xValues),
    levels: data.levels?.map(some),
  }
}
