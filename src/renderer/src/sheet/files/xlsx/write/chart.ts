// Chart parts: a chart as other programs draw it themselves, from its cells. Without a palette, in the theme's colours.

import {
  areTimes,
  chartColors,
  chartKind,
  firstWithNumbers,
  isRound,
  legendPlace,
  nums,
  stretches,
  zeroBound,
} from '../../../../drawing/charts'
import { escapeXml, type FilePlot, isStacked, RELATIONSHIP_TYPES } from '../../../../office'
import { RTL_TEXT } from '../../../cellLook'
import type { ChartData, ChartSeries, NamedCells } from '../../../charts'
import { cellRef, quoted } from '../../../model/address'
import type { ChartDef } from '../../../model/records'
import { tag } from '../../markup'
import { isNative } from '../chartKinds'

export const CHART = 'http://schemas.openxmlformats.org/drawingml/2006/chart'
export const DRAWING = 'http://schemas.openxmlformats.org/drawingml/2006/main'

/**
 * The values themselves are free, but must differ: plots name both, and each axis names the other
 * as the one it crosses.
 */
const [CATEGORY_AXIS, VALUE_AXIS] = [111, 222]

/**
 * Handed through all functions below, so that each can reach the definition, the values and the
 * sheet names together.
 */
interface Chart extends ChartData {
  def: ChartDef
  /** A sheet's name in the file. */
  fileName: (sheet: string) => string
}

/** An element that says all by its `val`; nothing when that is not set. */
const val = (name: string, value: string | number | undefined) =>
  value === undefined ? '' : tag(`c:${name}`, { val: value })

/** The format fixes the order of the children. */
const group = (name: string, ...children: (string | false | undefined)[]) =>
  tag(`c:${name}`, {}, children.filter(Boolean).join(''))

/**
 * For plots with axes, the category axis comes first. A scatter chart has its horizontal value
 * axis under the same id.
 */
const AXIS_IDS = val('axId', CATEGORY_AXIS) + val('axId', VALUE_AXIS)
const LEGEND_PLACES = { bottom: 'b', right: 'r', top: 't' }

/** Without its XML declaration. `fileName` gives a sheet's name in the file. Null for what stays a picture. */
export function chartXml(def: ChartDef, data: ChartData, fileName: (sheet: string) => string): string | null {
  if (!isNative(def, data)) return null
  const chart = { ...data, def, fileName }
  const { type, title } = def
  // With `starts` the first series is only an invisible base, so it does not count for the legend:
  // two series then count as one. Its legend entry is deleted below.
  const legend = legendPlace(def, isRound(type), data.series.length - (data.starts ? 1 : 0))
  const content = group(
    'chart',
    titleXml(title),
    val('autoTitleDeleted', title ? 0 : 1),
    group('plotArea', group('layout'), plotsXml(chart), !isRound(type) && axesXml(chart)),
    legend !== 'none' &&
      group(
        'legend',
        val('legendPos', LEGEND_PLACES[legend]),
        !!data.starts && group('legendEntry', val('idx', 0), val('delete', 1)),
        val('overlay', 0),
      ),
    val('plotVisOnly', def.visibleOnly ? 1 : 0),
    val('dispBlanksAs', 'gap'),
  )
  const namespaces = { 'xmlns:c': CHART, 'xmlns:a': DRAWING, 'xmlns:r': RELATIONSHIP_TYPES }
  return tag('c:chartSpace', namespaces, val('roundedCorners', 0) + content)
}

/**
 * A title with text from right to left needs the direction on its paragraph. Without a text
 * nothing is written, and `chartXml` then also turns off the automatic title.
 */
function titleXml(text: string | undefined): string {
  if (!text) return ''
  const direction = RTL_TEXT.test(text) ? '<a:pPr rtl="1"/>' : ''
  const rich = group('rich', `<a:bodyPr/><a:p>${direction}<a:r><a:t>${escapeXml(text)}</a:t></a:r></a:p>`)
  return group('title', group('tx', rich), val('overlay', 0))
}

// Plots

function plotsXml(chart: Chart): string {
  const { type, columns = 1 } = chart.def
  const all = chart.series.map((_, i) => i)
  // Kinds with two plots give the first `columns` series to the first plot and the rest to the
  // second: of three series with `columns` 1, series 0 goes to one and 1 and 2 to the other. The
  // indices stay those of the whole chart, so colours and `idx` do not repeat.
  const [plot, second] = chartKind(type).file!.plots
  // A round chart shows a single series, the one that `firstWithNumbers` picks.
  if (!second) return plotXml(plot, isRound(type) ? [firstWithNumbers(chart)] : all, chart)
  return plotXml(plot, all.slice(0, columns), chart) + plotXml(second, all.slice(columns), chart)
}

/** What follows the series and their labels. */
const PLOT_ENDS: Readonly<Record<string, (plot: FilePlot) => string>> = {
  // Stacked bars need the full overlap, or the parts of one stack would stand side by side.
  barChart: ({ grouping }) =>
    val('gapWidth', 150) + (isStacked(grouping) ? val('overlap', 100) : '') + AXIS_IDS,
  lineChart: () => val('marker', 1) + AXIS_IDS,
  pieChart: () => val('firstSliceAng', 0),
  doughnutChart: () => val('firstSliceAng', 0) + val('holeSize', 55),
}

/**
 * Settings that a plot does not have are undefined and leave no element, so one order serves all
 * plots. Those not listed in `PLOT_ENDS` end with the axis ids alone.
 */
function plotXml(plot: FilePlot, series: readonly number[], chart: Chart): string {
  return group(
    plot.element,
    val('barDir', plot.barDir),
    val('grouping', plot.grouping),
    val('radarStyle', plot.radarStyle),
    plot.element === 'scatterChart' && val('scatterStyle', 'lineMarker'),
    val('varyColors', isRound(chart.def.type) ? 1 : 0),
    ...series.map(i => seriesXml(plot, i, chart)),
    labelsXml(chart.def),
    PLOT_ENDS[plot.element]?.(plot) ?? AXIS_IDS,
  )
}

/** A pie that says nothing of its labels shows percentages. */
function labelsXml({ type, labels, labelValues }: ChartDef): string {
  // Only a missing `labels` falls back to the kind of chart; an explicit false hides them on a pie
  // too.
  if (!(labels ?? isRound(type))) return ''
  const shown = isRound(type) && !labelValues ? 'Percent' : 'Val'
  const parts = ['LegendKey', 'Val', 'CatName', 'SerName', 'Percent', 'BubbleSize']
  // All the flags are written, and just one of them is 1.
  return group('dLbls', ...parts.map(part => val(`show${part}`, part === shown ? 1 : 0)))
}

// Series

/** Several areas stand in brackets. */
function cellsXml({ sheet, ranges, name: defined }: NamedCells, { fileName }: Chart): string {
  // A defined name without a sheet needs the workbook before it, which `[0]!` stands for. One that
  // already has a "!" stays as it is.
  if (defined) return group('f', escapeXml(defined.includes('!') ? defined : `[0]!${defined}`))
  const name = quoted(fileName(sheet))
  // The sheet's name is repeated before each area, and an area of one cell is written without a
  // colon.
  const areas = ranges.map(({ top, left, bottom, right }) => {
    const end = top === bottom && left === right ? '' : `:${cellRef(bottom, right)}`
    return name + cellRef(top, left) + end
  })
  return group('f', escapeXml(areas.length > 1 ? `(${areas.join(',')})` : areas.join('')))
}

/**
 * Gaps get no point but keep their place: 5, null, 7 gives points 0 and 2 with a count of 3.
 */
function pointsXml(values: readonly (string | number | null)[]): string {
  const points = values.map((value, idx) =>
    value === null ? '' : tag('c:pt', { idx }, group('v', escapeXml(String(value)))),
  )
  return val('ptCount', values.length) + points.join('')
}

const textsXml = (cells: string, texts: readonly string[]) =>
  group('strRef', cells, group('strCache', pointsXml(texts)))

/**
 * The cache holds the values as they are now, beside the reference to their cells. The format
 * comes before the points, as the file format demands.
 */
const numbersXml = (cells: string, values: readonly (number | null)[], format = 'General') =>
  group('numRef', cells, group('numCache', group('formatCode', escapeXml(format)), pointsXml(values)))

const AREA_OPACITY = 0.3

/**
 * When this is false, most series get no fill of their own and take the theme's colours in the
 * program that opens the file.
 */
const hasColors = ({ palette, colors }: ChartDef) => !!palette || !!colors

/** The colour of a series or a slice. */
function fillXml({ palette, colors = [] }: ChartDef, i: number, opacity = 1): string {
  // A series' own colour comes first, then the palette in turn, then the theme. Without a palette
  // the list is empty, the index becomes NaN and finds nothing, so the theme's six accents go
  // round: series 6 has accent1 again.
  const chosen = palette ? chartColors({ palette }, []) : []
  const color = colors[i] || chosen[i % chosen.length]
  // Opacity is counted in thousandths of a percent: 0.3 becomes 30000.
  const alpha = opacity < 1 ? tag('a:alpha', { val: 100_000 * opacity }) : ''
  const xml = color
    ? tag('a:srgbClr', { val: color.slice(1).toUpperCase() }, alpha)
    : tag('a:schemeClr', { val: `accent${(i % 6) + 1}` }, alpha)
  return tag('a:solidFill', {}, xml)
}

/** Points, which a line may join. LibreOffice gives those no colour of the theme unless they name it. */
const dotsXml = (fill: string, isJoined: boolean | undefined) =>
  group('spPr', tag('a:ln', { w: 19_050 }, isJoined ? fill : '<a:noFill/>')) +
  group('marker', val('symbol', 'circle'), group('spPr', fill))

/** A line without marks does not show a value between two gaps: that one has a mark of its own. */
const lonePointsXml = ({ values }: ChartSeries, fill: string) =>
  stretches(values.map(v => v !== null))
    .filter(run => run.length === 1)
    .map(([i]) =>
      group(
        'dPt',
        val('idx', i),
        group('marker', val('symbol', 'circle'), val('size', 5), group('spPr', fill)),
        val('bubble3D', 0),
      ),
    )
    .join('')

/**
 * The colours of a round chart go by category, not by series, so `fillXml` gets the index of the
 * slice.
 */
const slicesXml = ({ def, categories }: Chart) =>
  categories.map((_, i) => group('dPt', val('idx', i), group('spPr', fillXml(def, i)))).join('')

/** Categories in several levels, the innermost first. */
function levelsXml(cells: string, levels: ChartData['levels'] = []): string {
  // Levels are held from the outermost in, so they are turned round. `pointsXml` begins with a
  // count, which is cut off each level because the cache has one count for all.
  const points = levels.toReversed().map(texts => group('lvl', pointsXml(texts).replace(/^<[^>]*>/, '')))
  return group(
    'multiLvlStrRef',
    cells,
    group('multiLvlStrCache', val('ptCount', levels[0].length), ...points),
  )
}

/** LibreOffice writes every name of several levels, however many there are. */
const MOST_NESTED = 60

function leadingXml(isScatter: boolean, cells: NamedCells, chart: Chart): string {
  const { categories, levels = [] } = chart
  const text = cellsXml(cells, chart)
  // The horizontal values of a scatter chart are given by reference alone, without a cache.
  if (isScatter) return group('xVal', group('numRef', text))
  const [{ top, left, bottom, right }] = cells.ranges
  // Several levels need a block of at least two rows and two columns; everything else is written
  // as one list of names.
  const isNested = levels.length > 1 && top < bottom && left < right
  if (!isNested) return group('cat', textsXml(text, categories))
  // With more names, one level is chosen. That works only where each level is one column of the
  // range, so otherwise all levels are written after all.
  if (categories.length <= MOST_NESTED || right - left !== levels.length - 1)
    return group('cat', levelsXml(text, levels))
  // Their days say the most of so many, or else the innermost.
  const days = levels.findIndex(names => names.every(Boolean) && areTimes(names))
  // Without a level of days the last one is taken. Of three levels from column 0 on, that is level
  // 2 in column 2, and the reference is narrowed to this column so that it agrees with the cache.
  const level = days < 0 ? levels.length - 1 : days
  const column = { top, bottom, left: left + level, right: left + level }
  return group('cat', textsXml(cellsXml({ ...cells, ranges: [column] }, chart), levels[level]))
}

/**
 * A fixed text goes before a name from cells. Failing both, the name is written only if the
 * chart's definition gives it; otherwise the series has no name in the file.
 */
function nameXml({ name, source }: ChartSeries, chart: Chart): string {
  if (source?.text) return group('tx', group('v', escapeXml(source.text)))
  if (source?.name) return group('tx', textsXml(cellsXml(source.name, chart), [name]))
  return chart.def.series?.some(({ text }) => text === name) ? group('tx', group('v', escapeXml(name))) : ''
}

function seriesXml(plot: FilePlot, i: number, chart: Chart): string {
  const { element, symbol } = plot
  const { def } = chart
  const { values, source } = chart.series[i]
  // A series without cells cannot be written as a reference, so it is left out.
  if (!source) return ''
  const isScatter = element === 'scatterChart'
  const fill = fillXml(def, i)
  // Scatter and round charts are excluded because `dotsXml` and `slicesXml` bring their colours.
  const isPainted = hasColors(def) && !isScatter && !isRound(def.type)
  // For these the colour belongs on the line; as a fill it would not colour the line.
  const isLine = element === 'lineChart' || plot.radarStyle === 'standard'
  // One area would hide another behind it.
  const isOver = (element === 'areaChart' && !isStacked(plot.grouping)) || plot.radarStyle === 'filled'
  // The first series only lifts the others to where they start. It gets no fill and no labels, so
  // that it stays unseen.
  const isStart = !!chart.starts && !i
  // The order of the children is that of the format. Moving one, such as `dPt` behind `trendline`,
  // can make a strict reader refuse the chart.
  return group(
    'ser',
    val('idx', i),
    val('order', i),
    nameXml(chart.series[i], chart),
    isScatter && dotsXml(fill, def.isJoined),
    isStart && group('spPr', '<a:noFill/>'),
    isOver && group('spPr', fillXml(def, i, AREA_OPACITY), tag('a:ln', { w: 28_575 }, fill)),
    isPainted && !isOver && !isStart && group('spPr', isLine ? tag('a:ln', { w: 28_575 }, fill) : fill),
    // Without it, bars below zero come out white.
    element === 'barChart' && val('invertIfNegative', 0),
    isStart && group('dLbls', val('delete', 1)),
    symbol && group('marker', val('symbol', symbol), isPainted && group('spPr', fill)),
    symbol === 'none' && lonePointsXml(chart.series[i], fill),
    hasColors(def) && isRound(def.type) && slicesXml(chart),
    trendXml(def, element, i),
    errorsXml(def, element),
    source.categories && leadingXml(isScatter, source.categories, chart),
    group(
      isScatter ? 'yVal' : 'val',
      numbersXml(cellsXml(source.values, chart), values, isStart ? chart.starts?.format : chart.unit?.format),
    ),
    (isScatter || element === 'lineChart') && val('smooth', def.smooth ? 1 : 0),
  )
}

/**
 * A polynomial is of the second order, and a moving average spans two points.
 */
const TRENDS = {
  linear: val('trendlineType', 'linear'),
  exp: val('trendlineType', 'exp'),
  log: val('trendlineType', 'log'),
  power: val('trendlineType', 'power'),
  poly2: val('trendlineType', 'poly') + val('order', 2),
  movavg: val('trendlineType', 'movingAvg') + val('period', 2),
}
/** The format has none for the others. */
const WITH_TREND = /^(bar|line|area|scatter)Chart$/

function trendXml({ trendline, fitted }: ChartDef, element: string, i: number): string {
  // Without `fitted` every series has a trendline. With `[1]` only the second one does.
  if (!trendline || !WITH_TREND.test(element) || !(fitted?.includes(i) ?? true)) return ''
  return group('trendline', TRENDS[trendline], val('dispRSqr', 0), val('dispEq', 0))
}

/**
 * The amounts are fixed: 5 percent, or one standard deviation. The standard error takes no amount.
 */
const ERRORS = {
  stderr: val('errValType', 'stdErr') + val('noEndCap', 0),
  percent: val('errValType', 'percentage') + val('noEndCap', 0) + val('val', 5),
  stdev: val('errValType', 'stdDev') + val('noEndCap', 0) + val('val', 1),
}

function errorsXml({ type, errorBars }: ChartDef, element: string): string {
  if (!errorBars || !chartKind(type).drawn.takesFits) return ''
  // Bars have only one direction for their errors, so none is named. For the others the errors run
  // along the values.
  const direction = element === 'barChart' ? '' : val('errDir', 'y')
  return group('errBars', direction, val('errBarType', 'both'), ERRORS[errorBars])
}

// Axes

/** Numbers and names stand at the edge, also where the axis itself lies at zero within the plot. */
const ticks = (place: 'low' | 'nextTo') =>
  val('majorTickMark', 'out') + val('minorTickMark', 'none') + val('tickLblPos', place)

/**
 * Each axis must name the id of the other one, so the two calls in `axesXml` pass them crosswise.
 */
const crossing = (other: number, at: 'autoZero' | 'max' = 'autoZero') =>
  val('crossAx', other) + val('crosses', at)

/** More names beside bars would lie on each other. Of fewer, other programs would leave some out. */
const MOST_BESIDE = 16

function axesXml({ def, categories, series, starts, unit }: Chart): string {
  const { type, xTitle, yTitle, axisMin, axisMax, gridlines } = def
  const under = { place: val('axPos', 'b'), title: titleXml(xTitle) }
  const beside = { place: val('axPos', 'l'), title: titleXml(yTitle) }
  const [plot] = chartKind(type).file!.plots
  const isLying = plot.barDir === 'bar' // and its first category is at the top
  // Titles belong to a place, not to an axis: for lying bars the categories are at the side and so
  // take `yTitle`, while the values take `xTitle`.
  const [category, value] = isLying ? [beside, under] : [under, beside]
  const isPercent = plot.grouping === 'percentStacked'
  // Those that it has here by itself, and elsewhere only where the file says them.
  const own = starts ? { axisMin: Math.min(...nums(series[0].values)) } : zeroBound(chartKind(type), series)
  // Limits set in the definition go before those found here, even when they are 0. A percentage
  // axis gets none. The maximum comes before the minimum, as the format orders them.
  const bounds = isPercent ? '' : val('max', axisMax ?? own.axisMax) + val('min', axisMin ?? own.axisMin)
  const opening = (id: number, orientation: 'minMax' | 'maxMin', scale = '') =>
    val('axId', id) + group('scaling', val('orientation', orientation), scale) + val('delete', 0)
  // Lying bars run their categories from top to bottom, which would carry the value axis to the
  // top. Crossing at `max` brings it back to the lower edge.
  return (
    group(
      plot.element === 'scatterChart' ? 'valAx' : 'catAx',
      opening(CATEGORY_AXIS, isLying ? 'maxMin' : 'minMax'),
      category.place,
      category.title,
      ticks('low'),
      crossing(VALUE_AXIS),
      isLying && categories.length <= MOST_BESIDE && val('tickLblSkip', 1),
    ) +
    group(
      'valAx',
      opening(VALUE_AXIS, 'minMax', bounds),
      value.place,
      gridlines !== false && group('majorGridlines'),
      value.title,
      tag(
        'c:numFmt',
        isPercent
          ? { formatCode: '0%', sourceLinked: 0 }
          : { formatCode: (starts ?? unit)?.format ?? 'General', sourceLinked: 1 },
      ),
      ticks(isLying ? 'nextTo' : 'low'),
      crossing(CATEGORY_AXIS, isLying ? 'max' : 'autoZero'),
    )
  )
}
