// What other programs draw otherwise from the same numbers: said when a file is written for them.

import type { ChartSettings } from './context'
import { type ChartData, firstWithNumbers } from './data'
import { chartKind, isRound } from './kindOf'

/** In Arabic, for lists of what a file does not keep. */
export const OTHERWISE = {
  shares: 'الأجزاء السالبة في المخططات الدائرية ومخططات 100% (تعدّها برامج أخرى موجبة)',
  gaps: 'الفجوات في المخططات المساحية (ترسمها برامج أخرى صفرًا)',
  texts: 'النصوص بين قيم المخططات الخطية والمبعثرة والرادارية (ترسمها برامج أخرى صفرًا)',
  deviations: 'أشرطة الخطأ بالانحراف المعياري (ترسمها برامج أخرى حول متوسط القيم)',
  times: 'أوقات اليوم في المخططات المبعثرة (تضع برامج أخرى نقاط اليوم كله في موضع واحد)',
} as const

/**
 * Kinds of plot that draw a point for each value, so that a text among their values matters; the
 * test for `texts` below looks only at these.
 */
const POINTS = new Set(['lineChart', 'scatterChart', 'radarChart'])

/**
 * The notes come in a fixed order, each at most once however many series call for it, and the list
 * is empty where nothing differs.
 */
export function drawnOtherwise(
  { type, errorBars }: Pick<ChartSettings, 'type' | 'errorBars'>,
  data: ChartData,
): string[] {
  // A round chart is judged by one series alone, so a negative number in another adds no note.
  const series = isRound(type) ? [data.series[firstWithNumbers(data)]] : data.series
  const has = (is: (v: number | null) => boolean) => series.some(({ values }) => values.some(is))
  // A kind without a file form has no plots here, which leaves only the tests on round types and
  // error bars to add a note.
  const plots = chartKind(type).file?.plots ?? []
  // Negative parts matter only where values are drawn as parts of a whole.
  const areShares = isRound(type) || plots.some(({ grouping }) => grouping === 'percentStacked')
  return [
    ...(areShares && has(v => v !== null && v < 0) ? [OTHERWISE.shares] : []),
    ...(plots.some(({ element }) => element === 'areaChart') && has(v => v === null) ? [OTHERWISE.gaps] : []),
    ...(plots.some(({ element }) => POINTS.has(element)) && series.some(({ hasTexts }) => hasTexts)
      ? [OTHERWISE.texts]
      : []),
    ...(data.hasTimesApart && plots.some(({ element }) => element === 'scatterChart')
      ? [OTHERWISE.times]
      : []),
    ...(errorBars === 'stdev' && chartKind(type).drawn.takesFits ? [OTHERWISE.deviations] : []),
  ]
}
