// A chart as SVG text: its title and legend around what its kind draws.

import { highest } from '../../../../common/longLists'
import { tr } from '../../i18n'
import { toSvg } from '../svg'
import { fitText, wrap } from '../text'
import { withDrawingTheme } from '../theme'
import type { ChartSettings, DrawnSettings } from './context'
import { type ChartData, type ChartSeries, firstWithNumbers, inUnits, nums } from './data'
import { groupNames } from './hierarchy'
import { chartKind, hasLabels } from './kindOf'
import { drawLegend, legendPlace } from './legend'
import { ON_PAGE, rect, text, WHITE } from './marks'
import { chartColors, colorAt } from './palettes'
import { fullNames } from './plot'
import { decimalsOf } from './scale'
import { type ChartStyle, SHEET_STYLE } from './styles'

const MOST_SERIES = 255
/** More labels would cover each other. */
const MOST_LABELLED = 200
/** What a title of several lines may take of the height. */
const MOST_TITLE = 0.3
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

/** The series that hold a number: an empty column is none. All, where nothing is filled yet. */
function filledSeries<Each extends ChartSeries>(series: readonly Each[]): readonly Each[] {
  const filled = series.filter(({ values }) => nums(values).length)
  return filled.length ? filled : series
}

/** The title cut to its lines. */
function titleLines(title: string, { title: { size, line, isWrapped } }: ChartStyle, W: number, H: number) {
  const lines = title ? wrap(title, size, W - 16, 600) : []
  const most = isWrapped ? Math.max(1, Math.floor((MOST_TITLE * H) / line)) : 1
  const shown = lines.length > most ? [...lines.slice(0, most - 1), lines.slice(most - 1).join(' ')] : lines
  return shown.map(each => fitText(each, size, W - 16, 600))
}

export interface ChartPicture {
  def: DrawnSettings
  data: ChartData
  /** In turn, and in shades of them where there are more series or slices. */
  colors: readonly string[]
  style: ChartStyle
}

/** In the font and the inks of the drawing theme. */
export function chartBody({ def, data: read, colors, style }: ChartPicture, W: number, H: number): string {
  const { size, line } = style.title
  const lines = titleLines(def.title, style, W, H)
  const title = lines.map((each, i) => text(each, W / 2, 16 + line * i, 'middle', size, ON_PAGE.ink, 600))
  const { drawn, needs, isMap } = chartKind(def.type)
  const { draw, legend } = drawn
  const isOfOne = needs.series === 'first'
  const data = inUnits(isOfOne ? fromFirstNumbers(read) : read)
  if (!isMap && !(data.series.length && data.categories.length))
    return title.join('') + text(tr('لا توجد بيانات'), W / 2, H / 2, 'middle', 13)
  const all = data.series.map((each, i) => ({ ...each, place: isOfOne ? i : (each.place ?? i) }))
  const series = (legend === 'series' ? filledSeries(all) : all).slice(0, MOST_SERIES)
  const places = series.map(({ place }) => place)
  const bySlice = legend === 'categories'
  const color = (i: number) => colorAt(colors, bySlice ? i : (places[i] ?? i))
  const columns = places.filter(place => place < (def.columns ?? 1)).length
  const fitted = def.fitted && [...places.keys()].filter(i => def.fitted!.includes(places[i]))
  const unnamed = data.starts ? 1 : 0
  const names = legend ? ENTRIES[legend]({ ...data, series }).slice(unnamed) : []
  const place = legendPlace(def, bySlice, names.length)
  const legendColor = (i: number) => color(i + unnamed)
  const { body, free } = drawLegend(
    { place: names.length ? place : 'none', names, color: legendColor },
    style,
    W,
    H,
    lines.length ? 16 + line * lines.length : 8,
  )
  /** A histogram writes on its bins, which are few however many values they hold. */
  const labelled = needs.leading === 'nothing' ? 0 : data.categories.length
  const context = {
    ...free,
    leastLeft: style.leastLeft,
    def: { ...def, columns, fitted },
    unit: data.unit,
    decimals: highest(series.map(({ values }) => decimalsOf(nums(values)))),
    style,
    color,
    labels: hasLabels(def) && labelled <= MOST_LABELLED,
  }
  return title.join('') + body + draw({ ...data, series }, context)
}

const ON_PAPER = { accent: '', font: '', effect: 'none', isDefault: true }

/** Of a workbook. `accents` are the colours of its theme. A map is blank until `loadWorld` has finished. */
export function chartSvg(
  def: ChartSettings,
  data: ChartData | null,
  W: number,
  H: number,
  accents: readonly string[],
): string {
  const colors = chartColors(def, accents)
  const chart = { def, data: data ?? NOTHING, colors, style: SHEET_STYLE }
  const body = withDrawingTheme(ON_PAPER, () => chartBody(chart, W, H))
  return toSvg(W, H, rect(0, 0, W, H, WHITE) + body)
}
