// Chart kinds in files: the plot that each native kind is written as, and the kind that a plot is read as.

import type { ChartData, ChartLayout } from '../../charts'
import type { ChartDef } from '../../model/records'

export interface Plot {
  element: string
  barDir?: 'col' | 'bar'
  grouping?: string
  radarStyle?: string
  /** Of the points of a line. */
  symbol?: string
}

export const KINDS: Readonly<Record<string, Plot>> = {
  column: { element: 'barChart', barDir: 'col', grouping: 'clustered' },
  stacked: { element: 'barChart', barDir: 'col', grouping: 'stacked' },
  stacked100: { element: 'barChart', barDir: 'col', grouping: 'percentStacked' },
  bar: { element: 'barChart', barDir: 'bar', grouping: 'clustered' },
  stackedBar: { element: 'barChart', barDir: 'bar', grouping: 'stacked' },
  line: { element: 'lineChart', grouping: 'standard', symbol: 'none' },
  lineMarkers: { element: 'lineChart', grouping: 'standard', symbol: 'circle' },
  area: { element: 'areaChart', grouping: 'standard' },
  stackedArea: { element: 'areaChart', grouping: 'stacked' },
  pie: { element: 'pieChart' },
  doughnut: { element: 'doughnutChart' },
  radar: { element: 'radarChart', radarStyle: 'standard' },
  radarFilled: { element: 'radarChart', radarStyle: 'filled' },
  scatter: { element: 'scatterChart' },
}

const canWriteNative = ({ type }: ChartDef) => type === 'combo' || Object.hasOwn(KINDS, type)

/** Every other chart is a picture in the file. */
export const isNative = (def: ChartDef, data: ChartData): data is ChartData & { layout: ChartLayout } =>
  canWriteNative(def) && !!data.layout && data.series.length > 0

/** Parts of one whole: a single series, and no axes. */
export const isRound = (type: string): boolean => type === 'pie' || type === 'doughnut'

/** Its categories run down the side, so the axis under the plot is that of the values. */
export const isLying = (type: string): boolean => KINDS[type]?.barDir === 'bar'

function barKind({ barDir, grouping }: Plot): string {
  if (barDir === 'bar') return isStacked(grouping) ? 'stackedBar' : 'bar'
  if (grouping === 'percentStacked') return 'stacked100'
  return grouping === 'stacked' ? 'stacked' : 'column'
}

export const isStacked = (grouping?: string): boolean =>
  grouping === 'stacked' || grouping === 'percentStacked'

const BACK: Readonly<Record<string, (plot: Plot) => string>> = {
  barChart: barKind,
  bar3DChart: barKind,
  areaChart: ({ grouping }) => (isStacked(grouping) ? 'stackedArea' : 'area'),
  area3DChart: () => 'area',
  lineChart: ({ symbol }) => (symbol === 'none' ? 'line' : 'lineMarkers'),
  line3DChart: () => 'line',
  pieChart: () => 'pie',
  pie3DChart: () => 'pie',
  doughnutChart: () => 'doughnut',
  radarChart: ({ radarStyle }) => (radarStyle === 'filled' ? 'radarFilled' : 'radar'),
  scatterChart: () => 'scatter',
  bubbleChart: () => 'bubble',
  stockChart: () => 'stock',
}

/** Null for plots that no kind here is like. */
export function kindOf(plots: readonly Plot[]): string | null {
  const has = (name: string) => plots.some(({ element }) => element === name)
  if (has('barChart') && has('lineChart')) return 'combo'
  const [plot] = plots
  return plot && Object.hasOwn(BACK, plot.element) ? BACK[plot.element](plot) : null
}
