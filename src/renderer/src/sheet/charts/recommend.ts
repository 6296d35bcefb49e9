// The kinds of chart that suit some data.

import { areTimes, CHART_KINDS, type ChartData, type DataTraits, loadedWorld } from '../../drawing/charts'

const MOST = 6
const FEWEST_PAIRS = 4
const MOST_PARTS = 8

/** Two columns of numbers without names, or one over numbers with fractions: the first is measured too. */
function arePairs({ series, levels, xValues }: ChartData): boolean {
  if (!levels) return series.length === 2 && series[0].values.length >= FEWEST_PAIRS
  return !!xValues?.every(x => x !== null) && !xValues.every(Number.isInteger)
}

function traitsOf(data: ChartData): DataTraits {
  const { categories, series, xValues } = data
  const isSingle = series.length === 1
  const isPositive = series.every(({ values }) => values.every(v => (v ?? 0) >= 0))
  const countries = categories.filter(name => loadedWorld()?.countryCode(name)).length
  const isTimed = areTimes(categories)
  return {
    areCountries: countries >= Math.max(2, 0.6 * categories.length),
    areTimes: isTimed,
    arePairs: !isTimed && arePairs(data),
    areNumbers: !!xValues?.every(x => x !== null),
    isSingle,
    areParts: isSingle && isPositive && categories.length <= MOST_PARTS,
  }
}

/** The best first. Countries are known once `loadWorld` has finished. */
export function recommendCharts(data: ChartData | null): string[] {
  if (!data) return ['column']
  const traits = traitsOf(data)
  const ranked = CHART_KINDS.flatMap(({ id, offered }) => {
    const rank = offered.rank?.(traits)
    return rank ? [{ id, rank }] : []
  })
  return ranked
    .sort((a, b) => a.rank - b.rank)
    .slice(0, MOST)
    .map(({ id }) => id)
}
