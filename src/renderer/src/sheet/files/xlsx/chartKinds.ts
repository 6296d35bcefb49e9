// Chart kinds in files: the plot that each native kind is written as.

import type { FilePlot } from '../../../office'
import type { ChartData } from '../../charts'
import type { ChartDef } from '../../model/records'

export const KINDS: Readonly<Record<string, FilePlot>> = {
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

/** The points of series that lie apart stand in no range that could become a series. */
export const canWriteNative = ({ type, series, byRow }: ChartDef): boolean =>
  (type === 'combo' || Object.hasOwn(KINDS, type)) && !(series && byRow)

/** Every other chart is a picture in the file. */
export const isNative = (def: ChartDef, data: ChartData): boolean =>
  canWriteNative(def) && data.series.some(({ source }) => source)

/** Parts of one whole: a single series, and no axes. */
export const isRound = (type: string): boolean => type === 'pie' || type === 'doughnut'

/** Its categories run down the side, so the axis under the plot is that of the values. */
export const isLying = (type: string): boolean => KINDS[type]?.barDir === 'bar'
