// The chart of a drawing record, for documents and slides: its title and legend around what its kind draws.

import { tr } from '../../../i18n'
import {
  type ChartLook,
  type ChartSeries,
  type ChartSpec,
  listOf,
  numberOf,
  type RenderedDrawing,
  sideOf,
  textOf,
} from '../../spec'
import { rendered } from '../../svg'
import { fitText, label, textWidth, wrap } from '../../text'
import { ON_PAGE, SERIES_COLORS, withGround } from '../../theme'
import { plainKind } from '../kindOf'
import { colorAt } from '../palettes'
import type { PlainChart, PlainRenderer } from './plot'

/**
 * Used for charts without a look, and as the fallback for sides a look does not give.
 */
const SIZE = { w: 600, h: 340 }
/** As many as a file's table of them has columns with one letter. */
const MOST_SERIES = 25

/**
 * These strings are put into SVG attributes as they are, so only # and six hex digits pass; '#fff'
 * does not.
 */
const isColor = (value: unknown) => typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value)

/**
 * Builds a look out of data of any shape, field by field. Anything that is not an object gives
 * undefined, and the chart is then drawn in our own manner.
 */
export function readChartLook(value: unknown): ChartLook | undefined {
  if (typeof value !== 'object' || value === null) return undefined
  const given = value as Partial<ChartLook>
  const { colors, labels, format, xTitle, yTitle, hasLegend, isRing, isSmooth, isJoined, lines, w, h } = given
  const { legendAt, ground, plotGround, isUpward } = given
  // A colour that cannot be read becomes '' and is not dropped, so the later ones keep their
  // index; `colorOf` then takes the palette's colour for it.
  return {
    colors: listOf(colors).map(color => (isColor(color) ? String(color) : '')),
    labels: labels === 'values' || labels === 'percent' ? labels : undefined,
    format: textOf(format) || undefined,
    ...(textOf(xTitle) && { xTitle: textOf(xTitle) }),
    ...(textOf(yTitle) && { yTitle: textOf(yTitle) }),
    hasLegend: hasLegend === true,
    ...((legendAt === 'right' || legendAt === 'top') && { legendAt }),
    ...(isColor(ground) && { ground }),
    ...(isColor(plotGround) && { plotGround }),
    isRing: isRing === true,
    ...(isUpward === true && { isUpward }),
    ...(isSmooth === true && { isSmooth }),
    ...(isJoined === true && { isJoined }),
    ...(lines && { lines: listOf(lines).map(place => numberOf(place)) }),
    w: Math.min(2000, sideOf(w, SIZE.w, 160)),
    h: Math.min(2000, sideOf(h, SIZE.h, 120)),
  }
}

export function drawChart(spec: ChartSpec): RenderedDrawing {
  const look = readChartLook(spec.look)
  return look?.ground ? withGround(look.ground, () => drawOn(spec, look)) : drawOn(spec, look)
}

/**
 * Settles the room from the outside in: title first, then legend, then axis titles, and the plot
 * gets what remains. Input is read into plain strings and numbers before anything is measured.
 */
function drawOn(spec: ChartSpec, look?: ChartLook): RenderedDrawing {
  const { w, h } = look ?? SIZE
  const chart: PlainChart = {
    ...{ w, h, look, colorOf: i => look?.colors[i] || colorAt(SERIES_COLORS, i) },
    title: textOf(spec.title),
    categories: listOf(spec.categories).map(textOf),
    series: listOf(spec.series).slice(0, MOST_SERIES).map(readSeries),
  }
  const { title, categories, series } = chart
  const { drawn, plain } = plainKind(textOf(spec.type))
  // Charts whose legend names categories are round: they have no axes, and so no axis titles.
  const isRound = drawn.legend === 'categories'
  const lines = titleLines(title, w, h)
  // One line of title ends at 14 + 20 = 34 px, two at 54.
  const under = title ? 14 + TITLE.line * lines.length : 6
  // A file's chart says itself whether it has one. Ours get one only for several series, as round
  // charts write their names beside the slices.
  const hasLegend = look ? look.hasLegend : series.length > 1 && !isRound
  const entries = isRound ? categories : series.map(({ name }) => name)
  const { top, right, bottom, body } = hasLegend
    ? legendOf(entries, chart, under)
    : { ...NO_LEGEND, top: under }
  const parts = lines.map((line, i) =>
    label(line, w / 2, 16 + TITLE.line * i, 'middle', TITLE.size, ON_PAGE.ink, TITLE.weight),
  )
  parts.push(body)

  // The renderers divide by the number of categories or read the first series, so they may not be
  // called without either. Title and legend still appear.
  if (!series.length || !categories.length) {
    parts.push(label(tr('لا توجد بيانات'), w / 2, h / 2, 'middle', 14, ON_PAGE.muted))
  } else {
    // A legend at the side is taken off the width, so renderers need not know of it.
    const room = { ...chart, w: w - right }
    const end = h - bottom
    parts.push(isRound ? plain.draw(room, top, end) : withAxisTitles(room, plain.draw, top, end))
  }
  // Put before all other parts, as it would otherwise cover them.
  const ground = look?.ground ? `<rect width="${w}" height="${h}" fill="${look.ground}"/>` : ''
  return rendered(w, h, ground + parts.join(''))
}

const AXIS_TITLE = 16 // px

/** The plot, in what the titles of its axes leave. */
function withAxisTitles(chart: PlainChart, draw: PlainRenderer, top: number, bottom: number): string {
  // With a title on the y axis, a chart of 600 px is drawn 584 wide and moved 16 to the right. The
  // title on the x axis is centred on that part, at (600 + 16) / 2 = 308.
  const { xTitle, yTitle } = chart.look ?? {}
  const left = yTitle ? AXIS_TITLE : 0
  const end = bottom - (xTitle ? AXIS_TITLE : 0)
  const titled = (title: string, x: number, y: number, room: number) =>
    label(fitText(title, 11, room, 600), x, y, 'middle', 11, ON_PAGE.ink, 600)
  const middle = (top + end) / 2
  return [
    left
      ? `<g transform="translate(${left} 0)">${draw({ ...chart, w: chart.w - left }, top, end)}</g>`
      : draw(chart, top, end),
    xTitle ? titled(xTitle, (chart.w + left) / 2, bottom - 5, chart.w - left) : '',
    yTitle ? `<g transform="rotate(-90 12 ${middle})">${titled(yTitle, 12, middle, end - top)}</g>` : '',
  ].join('')
}

function readSeries(value: unknown): ChartSeries {
  const { name, values, x } = (value ?? {}) as Partial<ChartSeries>
  return {
    name: textOf(name),
    values: listOf(values).map(readValue),
    ...(x && { x: listOf(x).map(readValue) }),
  }
}

// Beyond these bounds sums and steps of the scale overflow or vanish.
function readValue(value: unknown): number | null {
  // What is not a number becomes NaN, fails both comparisons and ends as null, a gap in the chart.
  const number = numberOf(value, Number.NaN)
  if (Math.abs(number) < 1e-100) return 0
  return Math.abs(number) <= 1e100 ? number : null
}

const TITLE = { size: 16, weight: 600, line: 20 } // px

/** What title and legend may each take of the chart; beyond it their words are cut. */
const MOST = 0.3

function titleLines(title: string, w: number, h: number): string[] {
  const { size, weight, line } = TITLE
  const lines = title ? wrap(title, size, w - 16, weight) : []
  // A height of 340 allows 0.3 * 340 / 20 = 5 lines; even the lowest chart keeps one.
  const most = Math.max(1, Math.floor((MOST * h) / line))
  // Lines over the limit are joined to the last one shown, so that the cut comes at the end of
  // that line.
  const shown = lines.length > most ? [...lines.slice(0, most - 1), lines.slice(most - 1).join(' ')] : lines
  return shown.map(each => fitText(each, size, w - 16, weight))
}

const LEGEND = { mark: 18, gap: 16, leastGap: 6, row: 18 } // px; a mark is a square and the space up to its name

const sum = (widths: readonly number[]) => widths.reduce((total, width) => total + width, 0)

/** As few rows, equally long, as hold every name. */
function legendRows(widths: readonly number[], { w, h }: PlainChart): number[][] {
  const places = [...widths.keys()]
  const most = Math.max(1, Math.floor((MOST * h) / LEGEND.row))
  for (let count = 1; ; count++) {
    // Seven names in three rows: three in each, with one left for the last. No names at all give
    // length 1, which ends the loop with no rows.
    const length = Math.ceil(places.length / count) || 1
    const rows = Array.from({ length: Math.ceil(places.length / length) }, (_, row) =>
      places.slice(row * length, (row + 1) * length),
    )
    // Measured with the smallest gap, the closest a row can get; the 0.1 px forgives rounding in
    // the sums.
    const isOver = (row: number[]) =>
      sum(row.map(i => widths[i] + LEGEND.mark)) + LEGEND.leastGap * (row.length - 1) > w - 16 + 0.1
    if (length === 1 || count >= most || !rows.some(isOver)) return rows
  }
}

/** With what it takes of the room for the plot; `top` is where that begins. */
interface Legend {
  body: string
  top: number
  right: number
  bottom: number
}
const NO_LEGEND = { body: '', right: 0, bottom: 0 }

function legendOf(entries: readonly string[], chart: PlainChart, top: number): Legend {
  const { h, look } = chart
  // A column of names that is higher than the room under the title goes below the plot instead.
  const isBeside = look?.legendAt === 'right' && entries.length * LEGEND.row < h - top
  if (isBeside) return { ...drawSideLegend(entries, chart, top), top, bottom: 0 }
  const { body, height } = drawLegend(entries, chart)
  if (look?.legendAt !== 'top') return { body, top, right: 0, bottom: height }
  // `drawLegend` places its rows at the foot of the chart; the shift lifts them to just under the
  // title.
  return {
    body: `<g transform="translate(0 ${top + height - h})">${body}</g>`,
    top: top + height,
    right: 0,
    bottom: 0,
  }
}

function drawSideLegend(entries: readonly string[], chart: PlainChart, top: number) {
  const { w, h, colorOf } = chart
  const names = entries.map(name => fitText(name, 12, MOST * w))
  const right = Math.max(0, ...names.map(name => textWidth(name, 12))) + LEGEND.mark + LEGEND.gap
  // Centred between title and foot: three names from 34 to 340 stand at 169, 187 and 205.
  const first = (top + h - LEGEND.row * (names.length - 1)) / 2
  const body = names.map((name, i) => legendEntry(name, w - right + 8, first + LEGEND.row * i, colorOf(i)))
  return { body: body.join(''), right }
}

const legendEntry = (name: string, x: number, y: number, color: string): string =>
  `<rect x="${x}" y="${y - 6}" width="12" height="12" rx="3" fill="${color}"/>` +
  label(name, x + LEGEND.mark, y, 'start', 12, ON_PAGE.ink)

function drawLegend(entries: readonly string[], chart: PlainChart): { body: string; height: number } {
  const rows = legendRows(
    entries.map(name => textWidth(name, 12)),
    chart,
  )
  // 26 px for the first row and 18 for each further one, so three rows take 62.
  const height = 26 + LEGEND.row * (rows.length - 1)
  const body = rows.map((row, i) =>
    drawLegendRow(row, entries, chart.h - height + 14 + LEGEND.row * i, chart),
  )
  return { body: body.join(''), height }
}

function drawLegendRow(
  row: readonly number[],
  entries: readonly string[],
  y: number,
  { w, colorOf }: PlainChart,
): string {
  const count = row.length
  const room = w - 16 - count * LEGEND.mark
  const measure = (names: string[]) => names.map(name => textWidth(name, 12))

  // A full row first moves closer together, then shortens its names.
  let names = row.map(i => entries[i])
  let widths = measure(names)
  // Four names of 270 px together in a room of 300 leave (300 - 270) / 3 = 10 px between them.
  const gap = Math.min(LEGEND.gap, Math.max(LEGEND.leastGap, (room - sum(widths)) / (count - 1)))
  if (sum(widths) + gap * (count - 1) > room + 0.1) {
    // Four names of 320 px in a room of 300 do not fit even 6 px apart, so each may have (300 -
    // 18) / 4 = 70.5 px.
    const share = (room - gap * (count - 1)) / count
    names = names.map(name => fitText(name, 12, share))
    // Measured again, as the places of the entries follow from the shortened names.
    widths = measure(names)
  }

  // Centres the row, but never starts it less than 8 px from the edge.
  let x = Math.max(8, (w - sum(widths) - count * (LEGEND.mark + gap)) / 2)
  return names
    .map((name, i) => {
      const entry = legendEntry(name, x, y, colorOf(row[i]))
      // Each entry begins where the one before it ended, so the map must run in order.
      x += LEGEND.mark + widths[i] + gap
      return entry
    })
    .join('')
}
