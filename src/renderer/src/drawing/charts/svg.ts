// A chart as an SVG document: its background, title and legend around what the renderer of its kind draws.

import { tr } from '../../i18n'
import { toSvg } from '../svg'
import { fitText } from '../text'
import type { ChartSettings } from './context'
import { type ChartData, firstWithNumbers, nums } from './data'
import { groupNames } from './hierarchy'
import { chartKind, hasLabels } from './kindOf'
import { drawLegend, legendPlace } from './legend'
import { INK, rect, text, WHITE } from './marks'
import { chartColors, colorAt } from './palettes'
import { fullNames } from './plot'

const MOST_SERIES = 255
/** More labels would cover each other. */
const MOST_LABELLED = 200
const NOTHING: ChartData = { categories: [], series: [] }

/** What a legend names. */
const ENTRIES = {
  series: ({ series }: ChartData) => series.map(({ name }) => name),
  categories: fullNames,
  groups: groupNames,
}

const fromFirstNumbers = (data: ChartData): ChartData => ({
  ...data,
  series: data.series.slice(firstWithNumbers(data)),
})

/** The places of the series that hold a number: an empty column is none. All, where nothing is filled yet. */
function filledSeries({ series }: ChartData): number[] {
  const all = [...series.keys()]
  const filled = all.filter(i => nums(series[i].values).length)
  return filled.length ? filled : all
}

function chartBody(
  def: ChartSettings,
  read: ChartData,
  colors: readonly string[],
  W: number,
  H: number,
  top: number,
): string {
  const { drawn, needs, isMap } = chartKind(def.type)
  const { draw, legend } = drawn
  const data = needs.series === 'first' ? fromFirstNumbers(read) : read
  if (!isMap && !(data.series.length && data.categories.length))
    return text(tr('لا توجد بيانات'), W / 2, H / 2, 'middle', 13)
  const places = legend === 'series' ? filledSeries(data) : [...data.series.keys()]
  const series = places.slice(0, MOST_SERIES).map(place => data.series[place])
  const bySlice = legend === 'categories'
  const color = (i: number) => colorAt(colors, bySlice ? i : (places[i] ?? i))
  const columns = places.filter(place => place < (def.columns ?? 1)).length
  const unnamed = data.starts ? 1 : 0
  const names = legend ? ENTRIES[legend]({ ...data, series }).slice(unnamed) : []
  const place = legendPlace(def, bySlice, names.length)
  const legendColor = (i: number) => color(i + unnamed)
  const { body, free } = drawLegend(
    { place: names.length ? place : 'none', names, color: legendColor },
    W,
    H,
    top,
  )
  return (
    body +
    draw(
      { ...data, series },
      {
        ...free,
        def: { ...def, columns },
        color,
        labels: hasLabels(def) && data.categories.length <= MOST_LABELLED,
      },
    )
  )
}

/** `accents` are the colours of its theme. A map is blank until `loadWorld` has finished. */
export function chartSvg(
  def: ChartSettings,
  data: ChartData | null,
  W: number,
  H: number,
  accents: readonly string[],
): string {
  const title = def.title && text(fitText(def.title, 15, W - 16, 600), W / 2, 16, 'middle', 15, INK, 600)
  const body = chartBody(def, data ?? NOTHING, chartColors(def, accents), W, H, title ? 30 : 8)
  return toSvg(W, H, rect(0, 0, W, H, WHITE) + title + body)
}
