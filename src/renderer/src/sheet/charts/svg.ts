// A chart as an SVG document: its background, title and legend around what the renderer of its kind draws.

import { toSvg } from '../../drawing/svg'
import { tr } from '../../i18n'
import type { ChartDef } from '../model/records'
import { onAxes, scatter, waterfall } from './axisKinds'
import { bubble } from './bubble'
import type { Renderer } from './context'
import { type ChartData, firstWithNumbers, nums } from './data'
import { box, histogram, pareto } from './distributions'
import { funnel } from './funnel'
import { sunburst, treemap } from './hierarchy'
import { drawLegend, legendPlace } from './legend'
import { mapBody } from './map'
import { INK, rect, text, WHITE } from './marks'
import { chartColors, colorAt } from './palettes'
import { pie } from './pie'
import { fullNames } from './plot'
import { radar } from './radar'
import { stock } from './stock'
import { loadedWorld } from './worldLoading'

/**
 * Puts a chart together as one string, in painting order: white background, title, legend, then
 * the marks. `chartSvg` leaves room for the title and calls `chartBody`, which trims the data to
 * what the kind can show, lets the legend take its place and gives the remaining area to the
 * renderer from the table. Series that are left out do not shift the others: colours and the split
 * between columns and lines go by the place in the data as read. A map goes its own way past the
 * table.
 */
const MOST_SERIES = 255
/** More labels would cover each other. */
const MOST_LABELLED = 200

/** `legend` says what the colours stand for; a kind without it has no legend. */
const RENDERERS: Record<string, { draw: Renderer; legend?: 'series' | 'categories' }> = {
  column: { draw: onAxes({}), legend: 'series' },
  stacked: { draw: onAxes({ stack: 'values' }), legend: 'series' },
  stacked100: { draw: onAxes({ stack: 'percent' }), legend: 'series' },
  bar: { draw: onAxes({ horizontal: true }), legend: 'series' },
  stackedBar: { draw: onAxes({ horizontal: true, stack: 'values' }), legend: 'series' },
  line: { draw: onAxes({ bars: 0, marker: 2.5 }), legend: 'series' },
  lineMarkers: { draw: onAxes({ bars: 0, marker: 4 }), legend: 'series' },
  area: { draw: onAxes({ bars: 0, area: 'plain' }), legend: 'series' },
  stackedArea: { draw: onAxes({ bars: 0, area: 'stacked', stack: 'values' }), legend: 'series' },
  combo: { draw: onAxes({ bars: 'columns', marker: 4 }), legend: 'series' },
  waterfall: { draw: waterfall },
  scatter: { draw: scatter, legend: 'series' },
  pie: { draw: pie(0), legend: 'categories' },
  doughnut: { draw: pie(0.55), legend: 'categories' },
  histogram: { draw: histogram },
  pareto: { draw: pareto },
  box: { draw: box, legend: 'series' },
  funnel: { draw: funnel },
  radar: { draw: radar('outline'), legend: 'series' },
  radarFilled: { draw: radar('filled'), legend: 'series' },
  bubble: { draw: bubble },
  stock: { draw: stock },
  treemap: { draw: treemap },
  sunburst: { draw: sunburst },
}

const OF_ONE_SERIES = ['pie', 'doughnut', 'funnel', 'histogram', 'pareto', 'waterfall', 'map']

/**
 * Drops the series before the first one with numbers, so a second column of names, such as cities
 * between names and sums, is not taken for the values. The data itself stays as it was, since this
 * returns a copy.
 */
const fromFirstNumbers = (data: ChartData): ChartData => ({
  ...data,
  series: data.series.slice(firstWithNumbers(data)),
})

/** The places of the series that hold a number: an empty column is none. All, where nothing is filled yet. */
function filledSeries({ series }: ChartData): number[] {
  const all = [...series.keys()]
  // With Sales, an empty Costs and Result this gives [0, 2].
  const filled = all.filter(i => nums(series[i].values).length)
  return filled.length ? filled : all
}

function chartBody(def: ChartDef, read: ChartData | null, W: number, H: number, top: number): string {
  const data = read && OF_ONE_SERIES.includes(def.type) ? fromFirstNumbers(read) : read
  const colors = chartColors(def)
  if (def.type === 'map') {
    const world = loadedWorld()
    return world ? mapBody(world, data, W, H, top, colors[0]) : ''
  }
  if (!data?.series.length || !data.categories.length)
    return text(tr('لا توجد بيانات'), W / 2, H / 2, 'middle', 13)
  // `hasOwn` keeps a type such as "constructor" from finding what every object inherits; an
  // unknown type is drawn as columns.
  const { draw, legend } = Object.hasOwn(RENDERERS, def.type) ? RENDERERS[def.type] : RENDERERS.column
  const places = legend === 'series' ? filledSeries(data) : [...data.series.keys()]
  const series = places.slice(0, MOST_SERIES).map(place => data.series[place])
  const bySlice = legend === 'categories'
  // Slices count by category. Series go back to their place: with places [0, 2] the second one
  // drawn takes colour 2, as it would with the middle one filled.
  const color = (i: number) => colorAt(colors, bySlice ? i : (places[i] ?? i))
  // Counts how many of the first `def.columns` series are left: places [0, 2] and 2 columns give
  // 1, so the series at place 2 remains a line.
  const columns = places.filter(place => place < (def.columns ?? 1)).length
  const names = bySlice ? fullNames(data) : series.map(({ name }) => name)
  const place = legendPlace(def, bySlice, series.length)
  // Must come before the renderer, which draws into `free`, the area that the legend leaves.
  const { body, free } = drawLegend({ place: legend ? place : 'none', names, color }, W, H, top)
  return (
    body +
    draw(
      { ...data, series },
      {
        ...free,
        def: { ...def, columns },
        color,
        labels: def.labels === true && data.categories.length <= MOST_LABELLED,
      },
    )
  )
}

/** A map is blank until `loadWorld` has finished. */
export function chartSvg(def: ChartDef, data: ChartData | null, W: number, H: number): string {
  // An empty title stays an empty string, and the chart then starts at 8 instead of 30.
  const title = def.title && text(def.title, W / 2, 16, 'middle', 15, INK, 600)
  return toSvg(W, H, rect(0, 0, W, H, WHITE) + title + chartBody(def, data, W, H, title ? 30 : 8))
}
