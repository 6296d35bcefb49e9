// File charts: a chart part as a chart's definition. Bounds, gridlines and trend lines are not read.

import { readChartPart, type XmlElement } from '../../../office'
import type { ChartDef } from '../../model/records'
import { paletteOf } from './chartColors'
import { isRound } from './chartKinds'
import { chartPlace, type KnownNames } from './chartRange'
import { WARNINGS, type Warn } from './warnings'

/** Null for a chart that cannot be shown here with the file's own series. */
export function readChart(
  part: XmlElement | undefined,
  known: KnownNames,
  accents: readonly string[],
  warn: Warn,
): ChartDef | null {
  const chart = readChartPart(part)
  if (!chart?.kind) return null
  const { kind: type, plots, title, legend, labels, xTitle, yTitle, visibleOnly } = chart
  const series = plots.flatMap(plot => plot.series)
  const place = chartPlace(series, type, known)
  if (!place) return null
  const palette = paletteOf(series, isRound(type), accents)
  if (palette === null) warn(WARNINGS.chartColors)
  const columns =
    type === 'combo' ? plots.filter(({ element }) => element === 'barChart')[0].series.length : 1
  return {
    type,
    ...place,
    title,
    ...(palette && { palette }),
    legend,
    // Percentages are what a pie shows when its labels are not set.
    ...(!(isRound(type) && labels === 'percent') && { labels: labels === 'values' }),
    ...(isRound(type) && labels === 'values' && { labelValues: true }),
    ...(xTitle && { xTitle }),
    ...(yTitle && { yTitle }),
    ...(visibleOnly && { visibleOnly }),
    ...(columns > 1 && { columns }),
  }
}
