// The kinds that stand on axes: columns, bars, lines, areas, their mixture, waterfall and scatter.

import { mix } from '../../themes/colors'
import { barRoom, clusteredBars, runningSums, stackedBars, totals, waterfallBars } from './bars'
import type { ChartSettings, Renderer } from './context'
import { type ChartData, type ChartSeries, nums, type Values } from './data'
import { errorBars, joinedPoints, type LineStyle, seriesLines, trendLine } from './lines'
import { markers, ON_PAGE, type Point, ringOf, stroked, WHITE } from './marks'
import { shareScale, wholesOf } from './piles'
import { categoryAxis, inPlot, numberAxis, type Plot, plotOf, valueAxis, withEndLabels } from './plot'
import { CLOUD, isOnScale, mapping, pointScale, type Scale, scaleOver } from './scale'
import { errorAmount } from './statistics'
import { labelAt, tickOf } from './valueLabels'

interface AxisKind extends LineStyle {
  horizontal?: true
  stack?: 'values' | 'percent'
  /** How many of the first series are bars; the others are lines. "columns": as the definition says. All when absent. */
  bars?: 0 | 'columns'
}

const allValues = (series: readonly Pick<ChartSeries, 'values'>[]) =>
  series.flatMap(({ values }) => nums(values))

/** The values with the ends of their error bars. */
function reach(
  series: readonly Pick<ChartSeries, 'values'>[],
  errorBars: ChartSettings['errorBars'],
): number[] {
  if (!errorBars) return allValues(series)
  return series.flatMap(({ values }) => {
    const amount = errorAmount(errorBars, values)
    return nums(values).flatMap(v => [v - amount(v), v + amount(v)])
  })
}

/** From the first beginning to the last end. */
function planScale({ series }: ChartData): Scale {
  const ends = totals(
    series.map(({ values }) => values),
    Math.max,
  )
  const days = series[0].values.flatMap((start, i) =>
    start === null ? [] : [start, Math.max(start + 1, ends[i])],
  )
  return pointScale(days, Number.POSITIVE_INFINITY)
}

function naturalScale(
  data: ChartData,
  { stack, horizontal, bars, area }: AxisKind,
  { errorBars }: ChartSettings,
): Scale {
  const { series } = data
  if (stack === 'percent') return shareScale(data, wholesOf(data))
  if (data.starts) return planScale(data)
  if (stack) {
    const values = series.map(each => each.values)
    return scaleOver([Math.max, Math.min].flatMap(side => totals(values, side)))
  }
  const hasBars = bars !== 0 || !!area
  return (hasBars ? scaleOver : pointScale)(horizontal ? allValues(series) : reach(series, errorBars))
}

function analysis(plot: Plot, series: readonly ChartSeries[], barCount: number): string {
  if (!plot.def.trendline && !plot.def.errorBars) return ''
  const positions = series[0].values.map((_, i) => i + 1)
  const room = barRoom(plot, barCount)
  const marks = series.map(({ values }, k) => {
    const shift = k < barCount ? ((k + 0.5) / barCount - 0.5) * room : 0
    const x = (i: number) => plot.middle(i) + shift
    return (
      trendLine(plot, k, positions, values, position => x(position - 1), stroked(ON_PAGE.ink, 1.4)) +
      errorBars(plot, values, x)
    )
  })
  return marks.join('')
}

export const onAxes =
  (kind: AxisKind): Renderer =>
  (data, context) => {
    const { series } = data
    const plot = plotOf(data, context, naturalScale(data, kind, context.def), {
      horizontal: kind.horizontal,
      percent: kind.stack === 'percent',
      write: data.starts?.write,
    })
    const barSeries = series.slice(0, kind.bars === 'columns' ? (context.def.columns ?? 1) : kind.bars)
    const bars = barSeries.length
      ? kind.stack
        ? stackedBars(plot, barSeries, {
            wholes: kind.stack === 'percent' ? wholesOf(data) : undefined,
            fromFirst: !!data.starts,
          })
        : clusteredBars(plot, barSeries)
      : ''
    const { inside, over } = seriesLines(plot, series.slice(barSeries.length), kind, barSeries.length)
    const fitted = kind.horizontal || kind.stack ? '' : analysis(plot, series, barSeries.length)
    return valueAxis(plot, context) + categoryAxis(data, plot) + bars + inPlot(plot, inside + fitted) + over
  }

export const waterfall: Renderer = (data, context) => {
  const { values } = data.series[0]
  const plot = plotOf(data, context, scaleOver(runningSums(values)))
  return valueAxis(plot, context) + categoryAxis(data, plot) + waterfallBars(plot, values)
}

/** One of the points that lie on the same pixel. */
const apart = (points: readonly Point[]): Point[] => [
  ...new Map(points.map(point => [`${Math.round(point[0])},${Math.round(point[1])}`, point])).values(),
]

interface Pair {
  x: number
  y: number
}

/** Null where x or y is missing. Places stand for x only where no x holds a number. */
function pairsOf({ values, xValues }: ChartSeries, shared: Values = []): (Pair | null)[] {
  const given = xValues ?? shared
  const xs = nums(given).length ? given : values.map((_, i) => i + 1)
  return values.map((y, i) => {
    const x = xs[i] ?? null
    return x === null || y === null ? null : { x, y }
  })
}

const RADIUS = 4.5

export const scatter: Renderer = (data, context) => {
  const pairs = data.series.map(series => pairsOf(series, data.xValues))
  const all = pairs.map(each => {
    const whole = each.filter(pair => pair !== null)
    return { xs: whole.map(({ x }) => x), values: whole.map(({ y }) => y) }
  })
  const drawnXs = all.flatMap(({ xs }) => xs)
  // Also without a single point, the days under the plot are those of the list.
  const xScale = pointScale(drawnXs.length ? drawnXs : nums(data.xValues ?? []), CLOUD)
  const yScale = pointScale(reach(all, context.def.errorBars), context.style.farthest)
  const writeX = (v: number) => tickOf({ unit: data.xUnit }, v, xScale)
  const plot = plotOf({ ...data, categories: [], levels: [] }, withEndLabels(context, xScale, writeX), yScale)
  const x = mapping(xScale, plot.left, plot.right)
  let [labels, fitted] = ['', '']
  const dots = all.map(({ xs, values }, k) => {
    const shown: Point[] = []
    values.forEach((y, i) => {
      if (!isOnScale(plot.scale, y)) return
      const point: Point = [x(xs[i]), plot.level(y)]
      shown.push(point)
      if (plot.labels) labels += labelAt(plot, y, point[0], point[1] - 10)
    })
    // Darker than its points, it is seen on them. Only from as many as would fill the plot a white ground parts it: under
    // that, others would vanish.
    const stroke = stroked(mix(plot.color(k), '#000000', 0.6), 2.5)
    const isCloud = values.length * (2 * RADIUS) ** 2 > (plot.right - plot.left) * (plot.bottom - plot.top)
    const ground = isCloud ? stroked(WHITE, 6) : undefined
    fitted += errorBars(plot, values, i => x(xs[i])) + trendLine(plot, k, xs, values, x, stroke, ground)
    return apart(shown)
  })
  const joined = (each: (Pair | null)[], k: number) =>
    joinedPoints(
      each.map(pair => pair && [x(pair.x), plot.level(pair.y)]),
      plot,
      plot.color(k),
    )
  const ring = ringOf(dots.flat(), RADIUS)
  return (
    valueAxis(plot, context) +
    numberAxis(xScale, x, plot.bottom, writeX) +
    (plot.def.isJoined ? pairs.map(joined).join('') : '') +
    dots.map((points, k) => markers(points, RADIUS, plot.color(k), ring)).join('') +
    labels +
    inPlot(plot, fitted)
  )
}
