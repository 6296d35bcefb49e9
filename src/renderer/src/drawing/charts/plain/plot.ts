// The plot of the charts of documents and slides: its axes, in the colours and the font of their theme.

import type { ChartLook, ChartSeries } from '../../spec'
import { fitText, label, textWidth } from '../../text'
import { ON_PAGE } from '../../theme'
import { nums, sum } from '../data'
import { nameStrip } from '../names'
import { shareScale, wholesOf } from '../piles'
import { CLOUD, mapping, pointScale, type Scale, scaleOver, ticks, tickText } from '../scale'
import { valueLabel } from '../valueLabels'

export interface PlainChart {
  title: string
  categories: string[]
  series: ChartSeries[]
  w: number
  h: number
  colorOf: (index: number) => string
  /** Of a chart that came with a file. */
  look?: ChartLook
}

/** Draws between the title and the legend. */
export type PlainRenderer = (chart: PlainChart, top: number, floor: number) => string

const RIGHT = 16
const ZERO_LINE = '#aeb5bd'

/** The plot of a chart with axes: where its edges lie, and where a value lies between them. */
export interface Plot extends PlainChart {
  left: number
  top: number
  bottom: number
  width: number
  /** Its values run to the right. */
  isLying: boolean
  /** Of each category, where parts are drawn as shares of it; 0 where one of them is missing. */
  wholes?: readonly number[]
  /** The pixel of a point's x, where it has one. */
  across?: (series: number, point: number) => number | null
  xOf: (value: number) => number
  yOf: (value: number) => number
}

/** As many as are written level. */
const MOST_NAMES = 12
const LETTERING = {
  write: (name: string, x: number, y: number, anchor: 'middle' | 'end') =>
    label(name, x, y, anchor, 11, ON_PAGE.ink),
  cut: (name: string, room: number) => fitText(name, 11, room),
  widthOf: (name: string) => textWidth(name, 11),
}

export const onAxes =
  (
    draw: (plot: Plot) => string,
    how: {
      isLying?: true
      isPiled?: true
      areShares?: true
      arePoints?: true
      hasX?: true
    } = {},
  ): PlainRenderer =>
  (chart, head, floor) => {
    const { categories, series } = chart
    const isLying = !!how.isLying
    const all = series.flatMap(({ values }) => nums(values))
    const piles = [Math.max, Math.min].flatMap(side =>
      categories.map((_, i) => sum(series.map(({ values }) => side(0, values[i] ?? 0)))),
    )
    const wholes = how.areShares && wholesOf(chart)
    const values = (how.arePoints ? pointScale : scaleOver)(how.isPiled ? piles : all)
    const scale = wholes ? shareScale(chart, wholes) : values

    const widest = largest(categories.map(name => textWidth(name, 12)))
    const numbers = largest(ticks(scale).map(value => textWidth(tickText(value, scale), 11)))
    const left = isLying ? Math.min(150, widest + 16) : Math.max(46, numbers + 14)
    const top = head + 6
    const width = chart.w - left - RIGHT
    const xAxis = how.hasX && axisUnder(chart, left, width)
    const names = xAxis ? [] : categories
    const strip = nameStrip(isLying ? [] : names, width, floor - top, {
      ...LETTERING,
      room: width / MOST_NAMES,
    })
    const bottom = floor - (isLying ? 24 : strip.height + 8)
    const band = width / categories.length
    const share = (value: number) => (value - scale.lo) / (scale.hi - scale.lo)
    const plot: Plot = {
      ...chart,
      left,
      top,
      bottom,
      width,
      isLying,
      across: xAxis ? xAxis.across : undefined,
      wholes,
      xOf: value => left + share(value) * width,
      yOf: value => bottom - share(value) * (bottom - top),
    }
    const under = xAxis ? xAxis.labels(bottom + 14) : strip.draw(i => left + band * (i + 0.5), bottom + 2)
    return drawGrid(plot, scale) + under + draw(plot)
  }

/** Points without an x of their own take their category for it. */
function axisUnder({ categories, series }: PlainChart, left: number, width: number) {
  const shared = categories.map(name => (name.trim() && Number.isFinite(Number(name)) ? Number(name) : null))
  const xs = series.map(({ x }) => x ?? shared)
  const scale = pointScale(xs.flatMap(nums), CLOUD)
  const at = mapping(scale, left, left + width)
  return {
    across: (s: number, i: number) => (typeof xs[s][i] === 'number' ? at(xs[s][i]) : null),
    labels: (y: number) =>
      ticks(scale)
        .map(v => label(tickText(v, scale), at(v), y, 'middle', 11, ON_PAGE.muted))
        .join(''),
  }
}

/** What the file's labels show beside a column or a point. */
export const valueAt = (
  { look }: Plot,
  value: number,
  x: number,
  y: number,
  anchor: 'start' | 'middle' | 'end' = 'middle',
  ink = ON_PAGE.ink,
): string => (look?.labels ? label(valueLabel(value, look.format), x, y, anchor, 11, ink) : '')

const largest = (values: number[]) => values.reduce((most, value) => Math.max(most, value), 0)

function drawGrid({ look, isLying, left, top, bottom, width, wholes, xOf, yOf }: Plot, scale: Scale): string {
  const { plotGround } = look ?? {}
  const lines: string[] = plotGround
    ? [`<rect x="${left}" y="${top}" width="${width}" height="${bottom - top}" fill="${plotGround}"/>`]
    : []
  const textOf = (value: number) => (wholes ? `${100 * value}%` : tickText(value, scale))
  for (const value of ticks(scale)) {
    const stroke = `stroke="${value === 0 ? ZERO_LINE : ON_PAGE.grid}"`
    if (isLying) {
      const x = xOf(value)
      lines.push(
        `<line x1="${x}" y1="${top}" x2="${x}" y2="${bottom}" ${stroke}/>`,
        label(textOf(value), x, bottom + 12, 'middle', 11, ON_PAGE.muted),
      )
    } else {
      const y = yOf(value)
      lines.push(
        `<line x1="${left}" y1="${y}" x2="${left + width}" y2="${y}" ${stroke}/>`,
        label(textOf(value), left - 8, y, 'end', 11, ON_PAGE.muted),
      )
    }
  }
  return lines.join('')
}

export const nameBeside = ({ left }: Plot, name: string, y: number) =>
  label(fitText(name, 12, left - 10), left - 8, y, 'end', 12, ON_PAGE.ink)
