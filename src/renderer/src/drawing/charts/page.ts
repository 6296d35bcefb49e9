// The charts of documents and slides: what their records say, as the engine takes it.

import { tr } from '../../i18n'
import { isStacked } from '../../office'
import {
  type ChartLook,
  type ChartSpec,
  type Frame,
  listOf,
  numberOf,
  type RenderedDrawing,
  textOf,
} from '../spec'
import { rendered } from '../svg'
import { seriesColorsNow, withGround } from '../theme'
import { totals } from './bars'
import type { DrawnSettings } from './context'
import { type ChartData, type ChartSeries, nums, sum } from './data'
import { asKind, isRound, pageKind } from './kindOf'
import { readChartLook, USUAL_SIZE } from './look'
import { rect } from './marks'
import { chartColors, colorAt } from './palettes'
import { PAGE_STYLE } from './styles'
import { type ChartPicture, chartBody } from './svg'

/** As many as a file's table of them has columns with one letter. */
const MOST_SERIES = 25
/** Of a pie that was made here. */
const MOST_SLICES = 6

/** As large as it has to be to fill the frame with words of their usual size. */
function filling({ w, h }: Frame, frame: Frame): Frame {
  const scale = Math.min(frame.w / w, frame.h / h)
  return scale > 0 ? { w: Math.round(frame.w / scale), h: Math.round(frame.h / scale) } : { w, h }
}

export function drawChart(spec: ChartSpec, frame?: Frame): RenderedDrawing {
  const look = readChartLook(spec.look)
  const own = look ?? USUAL_SIZE
  const { w, h } = frame ? filling(own, frame) : own
  const draw = () => {
    const chart = look ? receivedChart(spec, look) : ownChart(spec)
    return chartBody({ ...chart, style: PAGE_STYLE }, w, h)
  }
  const ground = look?.ground
  return rendered(w, h, ground ? rect(0, 0, w, h, ground) + withGround(ground, draw) : draw())
}

type Chart = Omit<ChartPicture, 'style'>

/** Made here. */
function ownChart(spec: ChartSpec): Chart {
  const { id } = pageKind(textOf(spec.type))
  const data = dataOf(spec)
  const legend = data.series.length > 1 && !isRound(id) ? 'bottom' : 'none'
  return {
    def: { type: id, title: textOf(spec.title), legend, labels: false, columns: data.series.length },
    data: isRound(id) ? largestFirst(data) : data,
    colors: seriesColorsNow(),
  }
}

/**
 * The bounds that a file gives the axis hold as long as all values lie within them: nothing here could move them for one
 * that is typed later.
 */
export function heldBounds(
  type: string,
  series: readonly Pick<ChartSeries, 'values'>[],
  { axisMin, axisMax }: ChartLook,
): Pick<ChartLook, 'axisMin' | 'axisMax'> {
  const values = series.map(each => each.values)
  const isPiled = !!pageKind(type).file?.plots.some(({ grouping }) => isStacked(grouping))
  const ends =
    isPiled && values.length
      ? [Math.max, Math.min].flatMap(side => totals(values, side))
      : values.flatMap(nums)
  return {
    axisMin: ends.some(v => v < (axisMin ?? v)) ? undefined : axisMin,
    axisMax: ends.some(v => v > (axisMax ?? v)) ? undefined : axisMax,
  }
}

/** What a file says of a chart that is shown as another kind now: all but what only the old one had. */
export function lookAsKind(look: ChartLook, { type, series }: ChartSpec, next: string): ChartLook {
  const { format, gridlines, legendAt, ground, plotGround, w, h } = look
  const isAlike = isRound(type) === isRound(next)
  const { xTitle, yTitle } = asKind({ type, title: '', xTitle: look.xTitle, yTitle: look.yTitle }, next)
  return {
    colors: isAlike ? look.colors : [], // of series, or of sectors
    labels: look.labels === 'values' ? 'values' : undefined,
    hasLegend: isAlike ? look.hasLegend : !isRound(next) && series.length > 1,
    ...{ xTitle, yTitle, format, gridlines, legendAt, ground, plotGround, w, h },
  }
}

/** Come with a file. */
function receivedChart(spec: ChartSpec, look: ChartLook): Chart {
  const { id, file } = pageKind(textOf(spec.type))
  const shown = dataOf(spec)
  const isPointsOnly = (place: number) => look.pointsOnly?.includes(place)
  const series = shown.series.map((each, i) => ({ ...each, isPointsOnly: isPointsOnly(i) }))
  const data = { ...shown, series }
  const { labels, hasLegend, legendAt, format, plotGround, isUpward, isJoined } = look
  const { xTitle, yTitle, gridlines } = look
  const def: DrawnSettings = {
    type: isRound(id) && look.isRing ? 'doughnut' : id,
    title: textOf(spec.title),
    legend: hasLegend ? (legendAt ?? 'bottom') : 'none',
    labels: !!labels,
    labelValues: labels === 'values',
    format: format ?? 'General',
    smooth: look.isSmooth,
    ...heldBounds(id, data.series, look),
    ...{ xTitle, yTitle, gridlines, plotGround, isUpward, isJoined },
  }
  const colors = chartColors(look, seriesColorsNow())
  const isMixture = (file?.plots.length ?? 0) > 1
  if (!isMixture) return { def, data, colors }
  // Its lines come after its columns.
  const [lines, columns] = [true, false].map(isLine =>
    [...data.series.keys()].filter(place => !!look.lines?.includes(place) === isLine),
  )
  const places = [...columns, ...lines]
  return {
    def: { ...def, columns: columns.length },
    data: { ...data, series: places.map(place => data.series[place]) },
    colors: places.map(place => colorAt(colors, place)),
  }
}

function dataOf(spec: ChartSpec): ChartData {
  const categories = listOf(spec.categories).map(textOf)
  const numbers = (values: unknown) => {
    const all = listOf(values)
    return categories.map((_, i) => readValue(all[i]))
  }
  const series = listOf(spec.series)
    .slice(0, MOST_SERIES)
    .map((value): ChartSeries => {
      const { name, values, x } = (value ?? {}) as Partial<ChartSpec['series'][number]>
      return { name: textOf(name), values: numbers(values), ...(x && { xValues: numbers(x) }) }
    })
  return {
    categories,
    series,
    xValues: categories.map(name => (name.trim() ? readValue(Number(name)) : null)),
  }
}

// Beyond these bounds sums and steps of the scale overflow or vanish.
function readValue(value: unknown): number | null {
  const number = numberOf(value, Number.NaN)
  if (Math.abs(number) < 1e-100) return 0
  return Math.abs(number) <= 1e100 ? number : null
}

/** The small slices of a pie are taken together. */
function largestFirst(data: ChartData): ChartData {
  const slices = data.categories
    .map((name, i) => ({ name, value: data.series[0]?.values[i] ?? 0 }))
    .filter(({ value }) => value > 0)
    .sort((a, b) => b.value - a.value)
  if (!slices.length) return data
  // One that is left over stands for itself.
  if (slices.length > MOST_SLICES) {
    const others = slices.splice(MOST_SLICES - 1)
    slices.push({ name: tr('أخرى'), value: sum(others.map(({ value }) => value)) })
  }
  return {
    categories: slices.map(({ name }) => name),
    series: [{ ...data.series[0], values: slices.map(({ value }) => value) }],
  }
}
