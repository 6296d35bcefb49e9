// File charts: a chart part as a chart's definition.

import { withoutGaps } from '../../../../../common/cleaning'
import { isRound, kindOfPlots, nums, zeroEnds } from '../../../drawing/charts'
import {
  type FileChart,
  type FilePlot,
  type FileSeries,
  isSmoothed,
  numbersOf,
  readChartPart,
  type XmlElement,
} from '../../../office'
import type { ChartDef } from '../../model/records'
import { showsDate } from '../../model/text/formatCodes'
import { colorsOf } from './chartColors'
import { chartPlace, type KnownNames } from './chartRange'
import type { ChartFault } from './warnings'

export interface ReadChart {
  title: string
  /** Missing where it cannot be shown here with the file's own series. */
  def?: ChartDef
  /** Why it is left out, or which of its looks are. */
  faults: readonly ChartFault[]
  /** The formats that its axes have for themselves, and the cells whose format they show here. */
  axes?: { formats: readonly string[]; cells: string }
}

/** What a chart's part is read with. */
export interface ChartReading {
  known: KnownNames
  /** Of the workbook's theme. */
  accents: readonly string[]
  /** Whether lines are smoothed that do not say it. */
  isSmooth: boolean
}

/** Where the values end at zero by themselves, as the file has them. */
export function ownEnds({ plots }: FileChart): ReturnType<typeof zeroEnds> {
  const kind = kindOfPlots(plots)
  const series = plots.flatMap(plot => plot.series)
  return kind
    ? zeroEnds(
        kind,
        series.map(({ values }) => ({ values: numbersOf(values) })),
      )
    : {}
}

/** Null where the part holds no chart. */
export function readChart(part: XmlElement | undefined, reading: ChartReading): ReadChart | null {
  const { known, accents, isSmooth } = reading
  const chart = readChartPart(part)
  if (!chart) return null
  const { plots, title, titleCell, legend, labels, hasNames, visibleOnly, gridlines } = chart
  const { xTitle, yTitle, axisFormats, trendline, errorBars } = chart
  const kind = kindOfPlots(plots)
  if (!kind?.file) return { faults: ['kind'], title }
  const type = kind.id
  // Of two kinds of plot those of the first come first, wherever the file has them.
  const leading = kind.file.plots[0].element
  const isFirst = (plot: FilePlot) => kindOfPlots([plot])?.file?.plots[0].element === leading
  const [first, others] = [plots.filter(isFirst), plots.filter(plot => !isFirst(plot))].map(some =>
    some.flatMap(plot => plot.series),
  )
  const series = [...first, ...others]
  const place = chartPlace(series, type, known)
  if (!place) return { faults: [series.some(isElsewhere) ? 'otherBook' : 'cells'], title }
  const columns = kind.file.plots.length > 1 ? first.length : 1
  // A plan's axis begins with it, also when it will begin earlier. Some programs tell its dates by the axis alone.
  const { format = '', cells = '' } = series[0].values
  const isPlan =
    !!kind.needs.starts &&
    [format, ...axisFormats].some(showsDate) &&
    chart.axisMin === Math.min(...nums(numbersOf(series[0].values)))
  // What an axis does here by itself is not fixed: it goes along with the values.
  const own = ownEnds(chart)
  const axisMin = isPlan || chart.axisMin === own.axisMin ? undefined : chart.axisMin
  const axisMax = chart.axisMax === own.axisMax ? undefined : chart.axisMax
  const fitted = series.flatMap((each, i) => (each.hasTrendline ? [i] : []))
  const def = withoutGaps({
    type,
    ...place,
    title,
    titleCell: titleCell ? { cells: titleCell, text: title } : undefined,
    ...colorsOf(series, isRound(type), accents),
    // Names that stand on the parts of a pie there are in its legend here.
    legend: isRound(type) && legend === 'none' && hasNames ? 'bottom' : legend,
    // Percentages are what a pie shows when its labels are not set.
    labels: isRound(type) && labels === 'percent' ? undefined : labels === 'values',
    labelValues: (isRound(type) && labels === 'values') || undefined,
    ...{ xTitle, yTitle, axisMin, axisMax, trendline, errorBars },
    fitted: trendline && fitted.length < series.length ? fitted : undefined,
    smooth: isSmoothed(chart, isSmooth) || undefined,
    isJoined: (type === 'scatter' && series.some(each => each.isJoined)) || undefined,
    gridlines: gridlines ? undefined : false,
    visibleOnly: visibleOnly || undefined,
    columns: columns > 1 ? columns : undefined,
  })
  return { def, title, faults: chart.lost, axes: { formats: axisFormats, cells } }
}

const isElsewhere = ({ values }: FileSeries) => /^'?\[[^\]0]/.test(values.cells ?? '')
