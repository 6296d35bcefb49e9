// Chart parts of Office files: what they draw and from where, for workbooks and presentations alike.

import type { XmlElement } from './xml'
import { attribute, childAt, childrenNamed, descendants, elementsIn, textIn } from './xmlReading'

/** Texts or numbers of a chart: the cells that they come from, if any, and what they were when the file was written. */
export interface ChartSource {
  /** A reference or a defined name, as the file has it. */
  cells?: string
  /** By position; holes where the file has none. Of categories in several levels, the innermost. */
  points: string[]
  /** The number format of `points`. */
  format?: string
}

export interface FileSeries {
  name?: ChartSource
  /** Or x. */
  categories?: ChartSource
  values: ChartSource
  /** Of bubbles. */
  sizes?: ChartSource
  /** "#rrggbb", or a colour of the theme such as "accent1". */
  color?: string
  hasTrendline?: boolean
  /** Whether a line joins its points. */
  isJoined: boolean
  /** Of that line, where the file says it. */
  isSmooth?: boolean
  /** Points with a colour of their own. */
  points: { index: number; color?: string }[]
}

export interface FilePlot {
  /** Such as "barChart". */
  element: string
  barDir?: 'col' | 'bar'
  grouping?: string
  radarStyle?: string
  /** Of the points of a line. */
  symbol?: string
}

export interface FileChart {
  plots: (FilePlot & { series: FileSeries[] })[]
  title: string
  /** The cell that says it. */
  titleCell?: string
  legend: 'bottom' | 'top' | 'right' | 'none'
  /** What the data labels show. */
  labels?: 'values' | 'percent'
  /** The data labels name the categories, or parts of a pie. */
  hasNames: boolean
  xTitle?: string
  yTitle?: string
  /** Of the value axis, where they are fixed. */
  axisMin?: number
  axisMax?: number
  /** Those of value axes that do not follow the cells. */
  axisFormats: string[]
  gridlines: boolean
  /** The first category stands where the axis ends. */
  isBackward: boolean
  /** As a workbook's charts know it. */
  trendline?: 'linear' | 'exp' | 'log' | 'power' | 'poly2' | 'movavg'
  errorBars?: 'stderr' | 'percent' | 'stdev'
  /** Whether rows and columns that are hidden are left out. */
  visibleOnly: boolean
  /** Looks that charts here don't have. */
  lost: LostLook[]
}

type LostLook =
  'secondAxis' | 'dashes' | 'axisFormat' | 'logAxis' | 'reversedAxis' | 'trendline' | 'equation' | 'errorBars'

const LEGENDS: Readonly<Record<string, FileChart['legend']>> = { r: 'right', l: 'right', t: 'top' }

const setting = (parent: XmlElement | undefined, local: string) => attribute(childAt(parent, local), 'val')
const isSet = (element: XmlElement | undefined, otherwise = true, name = 'val') => {
  const text = attribute(element, name)
  return text ? text === '1' || text === 'true' : otherwise
}

/** Null where the part holds no chart. */
export function readChartPart(part: XmlElement | undefined): FileChart | null {
  const chart = childAt(part, 'chart')
  const area = childAt(chart, 'plotArea')
  if (!chart || !area) return null
  const plots = elementsIn(area)
    .filter(({ local }) => local.endsWith('Chart'))
    .map(plot => ({ ...plotOf(plot), series: childrenNamed(plot, 'ser').map(seriesOf) }))
  const all = plots.flatMap(({ series }) => series)
  const names = childAt(area, 'catAx') ?? childAt(area, 'dateAx')
  const legend = childAt(chart, 'legend')
  const shows = (local: string) => descendants(area, local).some(element => isSet(element))
  const hidden = childAt(chart, 'plotVisOnly')
  return {
    plots,
    titleCell: descendants(childAt(chart, 'title', 'tx'), 'f').map(textIn)[0],
    title: titleOf(chart) || (isTitledBySeries(chart) && all.length === 1 && all[0].name?.points[0]) || '',
    legend: legend ? (LEGENDS[setting(legend, 'legendPos')] ?? 'bottom') : 'none',
    ...(shows('showVal') ? { labels: 'values' } : shows('showPercent') && { labels: 'percent' }),
    hasNames: shows('showCatName'),
    ...axisTitles(area, plots),
    ...valueAxis(area, plots),
    axisFormats: axisFormats(area),
    ...trendOf(area),
    ...errorsOf(descendants(area, 'errBars')),
    isBackward: setting(childAt(names, 'scaling'), 'orientation') === 'maxMin',
    visibleOnly: !hidden || isSet(hidden),
    lost: lostLooks(area, plots),
  }
}

function plotOf(plot: XmlElement): FilePlot {
  const markers = childrenNamed(plot, 'ser').flatMap(series => childrenNamed(series, 'marker'))
  return {
    element: plot.local,
    barDir: setting(plot, 'barDir') === 'bar' ? 'bar' : 'col',
    grouping: setting(plot, 'grouping'),
    radarStyle: setting(plot, 'radarStyle'),
    symbol: markers.map(marker => setting(marker, 'symbol')).find(symbol => symbol !== 'none') ?? 'none',
  }
}

// Series

/** Null also for a cell that holds none, or an error. */
function numberIn(point = ''): number | null {
  const number = point.trim() ? Number(point) : Number.NaN
  return Number.isFinite(number) ? number : null
}

export const numbersOf = ({ points }: ChartSource, length = points.length): (number | null)[] =>
  Array.from({ length }, (_, i) => numberIn(points[i]))

function seriesOf(series: XmlElement): FileSeries {
  const source = (...locals: string[]) =>
    locals.map(local => sourceOf(childAt(series, local))).find(found => found !== undefined)
  return {
    name: source('tx'),
    categories: source('cat', 'xVal'),
    values: source('val', 'yVal') ?? { points: [] },
    sizes: source('bubbleSize'),
    color: colorOf(series),
    hasTrendline: !!childAt(series, 'trendline'),
    isJoined: !childAt(series, 'spPr', 'ln', 'noFill'),
    isSmooth: childAt(series, 'smooth') && isSet(childAt(series, 'smooth')),
    points: childrenNamed(series, 'dPt').map(point => ({
      index: Number(setting(point, 'idx')) || 0,
      color: colorOf(point),
    })),
  }
}

function sourceOf(owner: XmlElement | undefined): ChartSource | undefined {
  if (!owner) return undefined
  const [reference] = descendants(owner, 'f').map(textIn)
  const [level = owner] = descendants(owner, 'lvl')
  const points: string[] = []
  for (const point of descendants(level, 'pt')) {
    const [value] = childrenNamed(point, 'v')
    const index = Number(attribute(point, 'idx'))
    if (value && index >= 0 && index < MOST_POINTS) points[index] = textIn(value)
  }
  // A name that was typed stands there alone.
  const [typed] = childrenNamed(owner, 'v')
  if (typed) points.push(textIn(typed))
  const [format] = descendants(owner, 'formatCode').map(textIn)
  return { ...(reference?.trim() && { cells: reference.trim() }), points, ...(format && { format }) }
}

/** As many as a sheet has rows: a larger index is none. */
const MOST_POINTS = 2 ** 20

/** "#rrggbb", or a name such as "accent1". */
export function namedColorIn(holder: XmlElement | undefined): string | undefined {
  const [color] = holder ? elementsIn(holder) : []
  if (!color) return undefined
  const value = attribute(color, 'val')
  return color.local === 'srgbClr' ? `#${value.toLowerCase()}` : value
}

/** Of a series or a point: its fill, or else its line, or else its markers. Nothing for an automatic one. */
const colorOf = (owner: XmlElement) =>
  namedColorIn(childAt(owner, 'spPr', 'solidFill')) ??
  namedColorIn(childAt(owner, 'spPr', 'gradFill', 'gsLst', 'gs')) ??
  namedColorIn(childAt(owner, 'spPr', 'ln', 'solidFill')) ??
  namedColorIn(childAt(owner, 'marker', 'spPr', 'solidFill'))

/** Since 2010 a line is smoothed unless its file says otherwise; before, it was the other way round. */
export const smoothsLines = (file: { text(name: string): string | undefined }): boolean =>
  !/<AppVersion>\s*12\./.test(file.text('docProps/app.xml') ?? '')

/** Whether all lines of a chart are smoothed. `otherwise` stands for those that do not say it. */
export function isSmoothed({ plots }: Pick<FileChart, 'plots'>, otherwise: boolean): boolean {
  const lines = plots.flatMap(({ element, series }) => (/^(line|scatter)Chart$/.test(element) ? series : []))
  return lines.length > 0 && lines.every(({ isSmooth = otherwise }) => isSmooth)
}

// Titles

/** As it was typed, or as its cell read when the file was written. */
function titleOf(owner: XmlElement | undefined): string {
  const title = childAt(owner, 'title', 'tx')
  const typed = descendants(title, 'p')
    .map(paragraph => descendants(paragraph, 't').map(textIn).join(''))
    .filter(Boolean)
  return typed.length ? typed.join(' ') : descendants(title, 'v').map(textIn).join(' ')
}

/** A title without words of its own: it names the only series. */
const isTitledBySeries = (chart: XmlElement) =>
  !!childAt(chart, 'title') &&
  !childAt(chart, 'title', 'tx') &&
  !isSet(childAt(chart, 'autoTitleDeleted'), false)

function axisTitles(area: XmlElement, [plot]: readonly FilePlot[]): Pick<FileChart, 'xTitle' | 'yTitle'> {
  const category = childAt(area, 'catAx') ?? childAt(area, 'dateAx')
  const values = childrenNamed(area, 'valAx')
  // Where both are value axes, x is the one that lies.
  const x = category ?? values.find(axis => /^[bt]$/.test(setting(axis, 'axPos'))) ?? values[0]
  const titles = [x, values.find(axis => axis !== x)].map(titleOf)
  const [xTitle, yTitle] = plot?.barDir === 'bar' ? titles.reverse() : titles
  return { ...(xTitle && { xTitle }), ...(yTitle && { yTitle }) }
}

/** By its type, and the order or period that charts here know of it. */
const TRENDS: Readonly<Record<string, FileChart['trendline']>> = {
  linear: 'linear',
  exp: 'exp',
  log: 'log',
  power: 'power',
  'poly 2': 'poly2',
  'movingAvg 2': 'movavg',
}

const trendLines = (area: XmlElement) => descendants(area, 'trendline')

/** Nothing for one that would run otherwise here, as through a fixed point of the axis. */
function trendlineOf(line: XmlElement | undefined): FileChart['trendline'] {
  if (childAt(line, 'intercept')) return undefined
  const type = setting(line, 'trendlineType')
  const size = { poly: 'order', movingAvg: 'period' }[type]
  return TRENDS[size ? `${type} ${setting(line, size) || 2}` : type]
}

function trendOf(area: XmlElement): Pick<FileChart, 'trendline'> {
  const trendline = trendlineOf(trendLines(area)[0])
  return trendline ? { trendline } : {}
}

/** By its type and size: charts here know one size of each. */
const ERRORS: Readonly<Record<string, FileChart['errorBars']>> = {
  stdErr: 'stderr',
  'percentage 5': 'percent',
  'stdDev 1': 'stdev',
}

/** Nothing for bars of other sizes, on one side or along x. */
function errorBarOf(bars: XmlElement): FileChart['errorBars'] {
  if (setting(bars, 'errDir') === 'x' || setting(bars, 'errBarType') !== 'both') return undefined
  const type = setting(bars, 'errValType')
  return ERRORS[type === 'stdErr' ? type : `${type} ${Number(setting(bars, 'val'))}`]
}

function errorsOf(bars: readonly XmlElement[]): Pick<FileChart, 'errorBars'> {
  const errorBars = bars.map(errorBarOf).find(Boolean)
  return errorBars ? { errorBars } : {}
}

const hasTwoValueAxes = ([plot]: readonly FilePlot[]) => /^(scatter|bubble)Chart$/.test(plot?.element)

const hasSecondAxis = (area: XmlElement, plots: readonly FilePlot[]) =>
  childrenNamed(area, 'valAx').length > (hasTwoValueAxes(plots) ? 2 : 1)

/**
 * Of two value axes, as points have them, the one that stands. Its bounds hold for all that is drawn: not where they are
 * shares of a whole, or where some series stand on another axis and would be cut off.
 */
function valueAxis(
  area: XmlElement,
  plots: readonly FilePlot[],
): Pick<FileChart, 'axisMin' | 'axisMax' | 'gridlines'> {
  const axes = childrenNamed(area, 'valAx')
  // Where a file lets both of them stand, x is the first.
  const [standing, other] = axes.filter(isStanding)
  const axis = hasTwoValueAxes(plots) ? (other ? axes[1] : (standing ?? axes[1])) : axes[0]
  const bound = (local: string) => {
    const text = setting(childAt(axis, 'scaling'), local)
    return text && Number.isFinite(Number(text)) ? Number(text) : undefined
  }
  const areForAll = !hasSecondAxis(area, plots) && plots[0]?.grouping !== 'percentStacked'
  const [axisMin, axisMax] = areForAll ? [bound('min'), bound('max')] : []
  return {
    ...(axisMin !== undefined && { axisMin }),
    ...(axisMax !== undefined && { axisMax }),
    gridlines: !axis || !!childAt(axis, 'majorGridlines'),
  }
}

const axisFormats = (area: XmlElement): string[] =>
  childrenNamed(area, 'valAx')
    .map(axis => childAt(axis, 'numFmt'))
    .flatMap(format => (isSet(format, true, 'sourceLinked') ? [] : attribute(format, 'formatCode')))

function lostLooks(area: XmlElement, plots: readonly FilePlot[]): FileChart['lost'] {
  const axes = childrenNamed(area, 'valAx')
  const lines = descendants(area, 'ser').map(series => childAt(series, 'spPr', 'ln', 'prstDash'))
  const isPercent = plots.length === 1 && plots[0].grouping === 'percentStacked' && plots[0].barDir === 'col'
  const usual = isPercent ? '0%' : 'General'
  const scalings = axes.map(axis => childAt(axis, 'scaling'))
  const says = (local: string) => descendants(area, local).some(element => isSet(element))
  const looks: Record<LostLook, boolean> = {
    secondAxis: hasSecondAxis(area, plots),
    dashes: lines.some(dash => dash && attribute(dash, 'val') !== 'solid'),
    axisFormat: axisFormats(area).some(format => format !== usual),
    logAxis: scalings.some(scaling => childAt(scaling, 'logBase')),
    reversedAxis: scalings.some(scaling => setting(scaling, 'orientation') === 'maxMin'),
    trendline: trendLines(area).some(line => !trendlineOf(line)),
    equation: says('dispEq') || says('dispRSqr'),
    errorBars: descendants(area, 'errBars').some(bars => !errorBarOf(bars)),
  }
  return (Object.keys(looks) as LostLook[]).filter(look => looks[look])
}

const isStanding = (axis: XmlElement) => /^[lr]$/.test(setting(axis, 'axPos'))

export const isStacked = (grouping?: string): boolean =>
  grouping === 'stacked' || grouping === 'percentStacked'
