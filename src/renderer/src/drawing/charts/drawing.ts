// The chart of a drawing record, for documents and slides: its title and legend around what its kind draws.

import { tr } from '../../i18n'
import {
  type ChartLook,
  type ChartSeries,
  type ChartSpec,
  listOf,
  numberOf,
  type RenderedDrawing,
  sideOf,
  textOf,
} from '../spec'
import { rendered } from '../svg'
import { fitText, label, textWidth } from '../text'
import { ON_PAGE, SERIES_COLORS } from '../theme'
import { plainKind } from './kindOf'
import { colorAt } from './palettes'
import type { PlainChart } from './plain'

const SIZE = { w: 600, h: 340 }
/** As many as a file's table of them has columns with one letter. */
export const MOST_SERIES = 25

const isColor = (value: unknown) => typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value)

export function readChartLook(value: unknown): ChartLook | undefined {
  if (typeof value !== 'object' || value === null) return undefined
  const { colors, labels, format, hasLegend, isRing, isSmooth, isJoined, lines, w, h } =
    value as Partial<ChartLook>
  return {
    colors: listOf(colors).map(color => (isColor(color) ? String(color) : '')),
    labels: labels === 'values' || labels === 'percent' ? labels : undefined,
    format: textOf(format) || undefined,
    hasLegend: hasLegend === true,
    isRing: isRing === true,
    ...(isSmooth === true && { isSmooth }),
    ...(isJoined === true && { isJoined }),
    ...(lines && { lines: listOf(lines).map(place => numberOf(place)) }),
    w: Math.min(2000, sideOf(w, SIZE.w, 160)),
    h: Math.min(2000, sideOf(h, SIZE.h, 120)),
  }
}

export function drawChart(spec: ChartSpec): RenderedDrawing {
  const look = readChartLook(spec.look)
  const { w, h } = look ?? SIZE
  const chart: PlainChart = {
    ...{ w, h, look, colorOf: i => look?.colors[i] || colorAt(SERIES_COLORS, i) },
    title: textOf(spec.title),
    categories: listOf(spec.categories).map(textOf),
    series: listOf(spec.series).slice(0, MOST_SERIES).map(readSeries),
  }
  const { title, categories, series } = chart
  const { drawn, plain } = plainKind(textOf(spec.type))
  const isRound = drawn.legend === 'categories'
  const top = title ? 34 : 6
  const hasLegend = look ? look.hasLegend : series.length > 1 && !isRound
  const parts: string[] = []
  if (title) {
    parts.push(label(fitText(title, 16, w - 16, 600), w / 2, 16, 'middle', 16, ON_PAGE.ink, 600))
  }
  if (hasLegend) parts.push(drawLegend(isRound ? categories : series.map(({ name }) => name), chart))

  if (!series.length || !categories.length) {
    parts.push(label(tr('لا توجد بيانات'), w / 2, h / 2, 'middle', 14, ON_PAGE.muted))
  } else {
    parts.push(plain.draw(chart, top, h - (hasLegend ? 26 : 0)))
  }
  return rendered(w, h, parts.join(''))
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
  const number = numberOf(value, Number.NaN)
  if (Math.abs(number) < 1e-100) return 0
  return Math.abs(number) <= 1e100 ? number : null
}

const LEGEND = { mark: 18, gap: 16, leastGap: 6 } // px; a mark is a square and the space up to its name

function drawLegend(entries: string[], { w, h, colorOf }: PlainChart): string {
  const count = entries.length
  const room = w - 16 - count * LEGEND.mark
  const measure = (names: string[]) => names.map(name => textWidth(name, 12))
  const sum = (widths: number[]) => widths.reduce((total, width) => total + width, 0)

  // A full row first moves closer together, then shortens its names.
  let names = entries
  let widths = measure(names)
  const gap = Math.min(LEGEND.gap, Math.max(LEGEND.leastGap, (room - sum(widths)) / (count - 1)))
  if (sum(widths) + gap * (count - 1) > room + 0.1) {
    const share = (room - gap * (count - 1)) / count
    names = names.map(name => fitText(name, 12, share))
    widths = measure(names)
  }

  let x = Math.max(8, (w - sum(widths) - count * (LEGEND.mark + gap)) / 2)
  return names
    .map((name, i) => {
      const entry =
        `<rect x="${x}" y="${h - 18}" width="12" height="12" rx="3" fill="${colorOf(i)}"/>` +
        label(name, x + LEGEND.mark, h - 12, 'start', 12, ON_PAGE.ink)
      x += LEGEND.mark + widths[i] + gap
      return entry
    })
    .join('')
}
