// The kinds of chart that suit some data.

import type { ChartData } from './data'
import { loadedWorld } from './worldLoading'

const DATE_LIKE = /\d{1,4}[/.-]\d{1,2}|^(19|20)\d\d$|يناير|فبراير|Jan|Feb|Q[1-4]/i
const MOST = 6

export const areTimes = (names: readonly string[]): boolean => names.every(name => DATE_LIKE.test(name))

/** The best first. Countries are known once `loadWorld` has finished. */
export function recommendCharts(data: ChartData | null): string[] {
  if (!data) return ['column']
  const { categories, series, xValues } = data
  const isSingle = series.length === 1
  const isPositive = series.every(({ values }) => values.every(v => (v ?? 0) >= 0))
  const countries = categories.filter(name => loadedWorld()?.countryCode(name)).length
  const candidates: [suits: boolean, ...kinds: string[]][] = [
    [countries >= Math.max(2, 0.6 * categories.length), 'map'],
    areTimes(categories) ? [true, 'line', 'column'] : [true, 'column', 'bar'],
    [isSingle && isPositive && categories.length <= 8, 'pie', 'doughnut'],
    [series.length > 1, 'stacked', 'combo', 'lineMarkers'],
    [!!xValues?.every(x => x !== null), 'scatter'],
    [isSingle, 'waterfall', 'area'],
  ]
  return candidates.flatMap(([suits, ...kinds]) => (suits ? kinds : [])).slice(0, MOST)
}
