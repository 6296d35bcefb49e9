// Charts: their values are the deck's own, and the part that came stays beside them until somebody changes these.

import { type ChartLook, type ChartSpec, renderDrawing } from '../../../../drawing'
import { chartKind, isRound, onPageAs, readChartLook } from '../../../../drawing/charts'
import {
  type ChartSource,
  type FileChart,
  isSmoothed,
  numbersOf,
  readChartPart,
  smoothsLines,
  type XmlElement,
} from '../../../../office'
import { PX_PER_POINT, type SlideElement } from '../../../model'
import { opacityOf, opaque, schemeColor } from './colors'
import { fillIn, type Look } from './fills'
import type { Frame } from './frames'
import { all, attr, child, children, first, flag, type Node, num, prefixed } from './nodes'
import { effectsIn, outlineOf, ownOf } from './objectProps'
import type { SlideScope } from './scope'
import { type Part, relatedPart } from './source'

const USUAL_SIZE = 18 // points, of words that say nothing else
const DRAWN_SIZE = 12 // px, of the words of a drawn chart
const LEAST_WIDTH = 420 // px; in less, its names are cut short
const DAY = 86_400_000
const FIRST_DAY = Date.UTC(1899, 11, 30)

const hasX = (type: string) => chartKind(type).needs.leading === 'x'

const areDates = ({ format = '' }: ChartSource) => /[dmy]/i.test(format.replace(/"[^"]*"|\[[^\]]*\]/g, ''))

/** Dates are stored as days. */
function namesOf(source: ChartSource): string[] {
  const { points, format = '' } = source
  const isDate = areDates(source)
  return Array.from(points, (point = '') => {
    if (!isDate || !Number(point)) return point
    const date = new Date(FIRST_DAY + Number(point) * DAY)
    const parts = [date.getUTCDate(), date.getUTCMonth() + 1, date.getUTCFullYear()]
    return parts.filter((_part, i) => new RegExp('dmy'[i], 'i').test(format)).join('/')
  })
}

function specOf({ plots, title }: FileChart, type: string): ChartSpec | undefined {
  const series = plots.flatMap(plot => plot.series)
  const longest = series.reduce((most, { values }) => Math.max(most, values.points.length), 0)
  if (!longest) return undefined
  const named = series.find(({ categories }) => categories?.points.length)?.categories
  const names = named ? namesOf(named) : []
  return {
    kind: 'chart',
    type,
    title,
    categories: Array.from({ length: longest }, (_, i) => names[i] ?? String(i + 1)),
    series: series.map(({ name, categories, values }) => ({
      name: name?.points[0] ?? '',
      values: numbersOf(values, longest),
      // The first one's are the categories.
      ...(hasX(type) && categories && categories !== named && { x: numbersOf(categories, longest) }),
    })),
  }
}

/** Its series take the theme's colours in turn where they have none of their own; so do the sectors of a pie. */
function colorsOf(root: Node, type: string, count: number, { look }: SlideScope): string[] {
  const own = (owner: Node) => {
    const properties = child(owner, 'spPr')
    const places = [properties, child(properties, 'ln')]
    const color = [...(type === 'line' ? places.reverse() : places), child(owner, 'marker', 'spPr')]
      .map(each => fillIn(each, look)?.color)
      .find(each => each && each !== 'none')
    return color?.slice(0, 7)
  }
  const series = all(root, 'ser')
  const points = new Map(children(series[0], 'dPt').map(point => [num(child(point, 'idx'), 'val'), point]))
  const varies = flag(first(root, 'varyColors'), 'val') !== false
  return Array.from({ length: count }, (_, i) => {
    const automatic = () => (i < 6 ? schemeColor(`accent${i + 1}`, look)?.slice(0, 7) : undefined) ?? ''
    if (!isRound(type)) return own(series[i]) ?? automatic()
    return own(points.get(i)) ?? (varies ? automatic() : (own(series[0]) ?? automatic()))
  })
}

/** Of a chart or its plot; none where what lies behind it shows through. */
function groundOf(owner: Node, { look, source }: SlideScope): string | undefined {
  const { color, picture } = fillIn(child(owner, 'spPr'), look) ?? {}
  if (picture) source.losses.add('chartPicture')
  return color && color !== 'none' && opacityOf(color) > 0.5 ? opaque(color) : undefined
}

/** Places of series. */
const linesIn = ({ plots }: FileChart): number[] =>
  plots
    .flatMap(({ element, series }) => series.map(() => element.startsWith('line')))
    .flatMap((isLine, place) => (isLine ? place : []))

/** Places of line series without a line. */
function pointsIn(chart: FileChart): number[] | undefined {
  const series = chart.plots.flatMap(plot => plot.series)
  const places = linesIn(chart).filter(place => !series[place].isJoined)
  return places.length ? places : undefined
}

function lookOf(root: Node, chart: FileChart, spec: ChartSpec, frame: Frame, scope: SlideScope): ChartLook {
  const words = [root, first(root, 'legend'), first(root, 'catAx')].map(each =>
    first(child(each, 'txPr'), 'defRPr'),
  )
  const size = words.map(each => num(each, 'sz')).find(Boolean) ?? 100 * USUAL_SIZE
  const usual = DRAWN_SIZE / ((size / 100) * PX_PER_POINT * scope.fit.scale)
  const scale = Math.max(usual, LEAST_WIDTH / frame.w)
  const format = all(root, 'dLbls')
    .map(each => attr(child(each, 'numFmt'), 'formatCode'))
    .find(Boolean)
  return {
    colors: colorsOf(root, spec.type, (isRound(spec.type) ? spec.categories : spec.series).length, scope),
    labels: chart.labels,
    format: format ?? chart.plots[0].series[0]?.values.format,
    ...(chart.xTitle && { xTitle: chart.xTitle }),
    ...(chart.yTitle && { yTitle: chart.yTitle }),
    axisMin: chart.axisMin,
    axisMax: chart.axisMax,
    gridlines: chart.gridlines ? undefined : false,
    hasLegend: chart.legend !== 'none',
    legendAt: chart.legend === 'right' || chart.legend === 'top' ? chart.legend : undefined,
    ground: groundOf(root, scope),
    plotGround: groundOf(first(root, 'plotArea'), scope),
    isUpward: (chart.plots[0].barDir === 'bar' && !chart.isBackward) || undefined,
    isRing: chart.plots[0].element === 'doughnutChart' || undefined,
    isJoined: (hasX(spec.type) && chart.plots[0].series.some(each => each.isJoined)) || undefined,
    isSmooth: isSmoothed(chart, smoothsLines(scope.source.archive)) || undefined,
    lines: chart.plots.length > 1 ? linesIn(chart) : undefined,
    pointsOnly: pointsIn(chart),
    w: Math.round(frame.w * scale),
    h: Math.round(frame.h * scale),
  }
}

/** Points over dates are shown as lines, whose names say them. */
function kindFor(plots: FileChart['plots']) {
  const found = onPageAs(plots)
  const isDated = plots.some(({ series }) =>
    series.some(({ categories }) => categories && areDates(categories)),
  )
  return hasX(found.as) && isDated ? { as: 'line', isAlike: false } : found
}

/** A chart that came from another presentation may have kept its colours. */
function paletteOf(root: Node, related: Part['related'], { look, source }: SlideScope): Look {
  const own = child(source.part(relatedPart({ related }, 'themeOverride')).root, 'clrScheme')
  return own ? { ...look, scheme: own, map: child(root, 'clrMapOvr') ?? look.map } : look
}

export function readChart(link: XmlElement, frame: Frame, scope: SlideScope) {
  const { part, source, carrying } = scope
  const name = part.related.get(prefixed(link, 'id') ?? '')?.target
  const { root, related } = source.part(name)
  const chart = readChartPart(root)
  const { as: type, isAlike } = kindFor(chart?.plots ?? [])
  const spec = chart && specOf(chart, type)
  if (!name || !chart || !spec) return undefined
  if (!carrying.isMade(name))
    spec.look = lookOf(root, chart, spec, frame, { ...scope, look: paletteOf(root, related, scope) })
  if (!isAlike) source.losses.add('chartKinds')
  const drawing = JSON.stringify(spec)
  const carried = carrying.keep({ kind: 'chart', part: name, was: drawing })
  return {
    ...{ kind: 'image', src: renderDrawing(spec).src, drawing, carried },
    ...outlineOf([root], scope),
    ...effectsIn(child(root, 'spPr'), scope),
  } satisfies Partial<SlideElement>
}

/** A chart that came with another file before this program wrote it anew, as it was drawn then. */
export function notedLook(object: XmlElement, drawing: string): Pick<SlideElement, 'drawing' | 'src'> {
  const noted = attr(ownOf(object), 'look')
  if (!noted) return {}
  try {
    const spec: ChartSpec = { ...JSON.parse(drawing), look: readChartLook(JSON.parse(noted)) }
    return { drawing: JSON.stringify(spec), src: renderDrawing(spec).src }
  } catch {
    return {}
  }
}
