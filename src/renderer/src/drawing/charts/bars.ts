// Bars in a plot: side by side, piled up, or as the steps of a waterfall.

import { highest, lowest } from '../../../../common/longLists'
import { inkOn } from '../theme'
import { crowds } from './crowding'
import { type ChartSeries, sum, type Values } from './data'
import { bar, line, path, type Side, stroked, through, widthOf } from './marks'
import { baseOf, type Plot } from './plot'
import { isOnScale } from './scale'
import { labelAt, labelOf } from './valueLabels'

const THINNEST = 1
const JOIN = '#9aa3ad'

interface Span {
  /** Pixels along the categories. */
  middle: number
  /** Values, the lower one first. */
  from: number
  to: number
  round: Side | 'none'
}

/** Pixels of a category's bars together. */
export function barRoom({ style, horizontal, band }: Plot, count: number, isPiled = false): number {
  const { upright, lying, piled } = style.bars
  const { share, widest } = isPiled ? piled : horizontal ? lying : upright
  return Math.min(share * band, widest * count)
}

const held = ({ scale }: Plot, v: number) => Math.max(scale.lo, Math.min(scale.hi, v))

/** Cut off at the bounds. `gap` pixels are left free at the upper end. */
function drawSpans(plot: Plot, spans: readonly Span[], width: number, fill: string, gap = 0): string {
  const { level, point } = plot
  const shown = spans
    .map(span => ({ ...span, from: held(plot, span.from), to: held(plot, span.to) }))
    .filter(({ from, to }) => to > from)
  if (width < THINNEST) {
    // One path: thousands of shapes are slow, and would be too thin to be seen.
    const strokes = crowds(shown, ({ middle }) => middle, 0.5).map(crowd => {
      const ends = [lowest(crowd.map(({ from }) => from)), highest(crowd.map(({ to }) => to))]
      return through(ends.map(v => point(crowd[0].middle, level(v))))
    })
    return path(strokes.join(''), 'none', stroked(fill, 0.8))
  }
  const bars = shown.map(({ middle, from, to, round }) => {
    const length = Math.abs(level(to) - level(from)) - gap
    return plot.horizontal
      ? bar(level(from), middle - width / 2, length, width, fill, round)
      : bar(middle - width / 2, level(to) + gap, width, length, fill, round)
  })
  return bars.join('')
}

function endLabel(plot: Plot, middle: number, v: number): string {
  if (!isOnScale(plot.scale, v)) return ''
  const [end, way] = [plot.level(v), v < 0 ? -1 : 1]
  return plot.horizontal
    ? labelAt(plot, v, end + 4 * way, middle, v < 0 ? 'end' : 'start')
    : labelAt(plot, v, middle, end - 8 * way)
}

export function clusteredBars(plot: Plot, series: readonly ChartSeries[]): string {
  const [count, room, base] = [series.length, barRoom(plot, series.length), baseOf(plot)]
  const gap = room - 2 * (count - 1) >= count * THINNEST ? 2 : 0
  const width = (room - gap * (count - 1)) / count
  const [rising, falling] = plot.horizontal ? (['right', 'left'] as const) : (['top', 'bottom'] as const)
  let [bars, labels] = ['', '']
  series.forEach(({ values }, k) => {
    const spans: Span[] = []
    values.forEach((v, i) => {
      if (v === null) return
      const middle = plot.middle(i) + plot.way * (k * (width + gap) + width / 2 - room / 2)
      spans.push(
        v < 0 ? { middle, from: v, to: base, round: falling } : { middle, from: base, to: v, round: rising },
      )
      if (plot.labels) labels += endLabel(plot, middle, v)
    })
    bars += drawSpans(plot, spans, width, plot.color(k))
  })
  return bars + labels
}

/** For each category, the sum of its values on one side of zero. */
export const totals = (series: readonly Values[], side: typeof Math.max): number[] =>
  series[0].map((_, i) => sum(series.map(values => side(0, values[i] ?? 0))))

/** On the pieces that have room for them. */
function innerLabels(plot: Plot, spans: readonly Span[], values: Values, ink: string): string {
  const width = barRoom(plot, 1, true)
  const { areAll } = plot.style.labels
  const labels = spans.map(({ middle, from, to }, i) => {
    const v = values[i]
    if (!v || to < plot.scale.lo || from > plot.scale.hi) return ''
    const ends = [from, to].map(end => plot.level(held(plot, end)))
    const [length, room] = [Math.abs(ends[1] - ends[0]), widthOf(labelOf(plot, v))]
    const isTight = plot.horizontal ? length < room + 4 || width < 12 : length < 13 || width < room
    if (isTight && !areAll) return ''
    return labelAt(plot, v, ...plot.point(middle, (ends[0] + ends[1]) / 2), 'middle', ink, 600)
  })
  return labels.join('')
}

interface Piling {
  /** The bars are shares of these; what has none is left out. */
  wholes?: readonly number[]
  /** The first series is where the others begin, and no bar itself; what has no beginning is left out. */
  fromFirst?: boolean
}

export function stackedBars(
  plot: Plot,
  series: readonly ChartSeries[],
  { wholes, fromFirst }: Piling = {},
): string {
  const [above, below] = [0, 0].map(start => series[0].values.map(() => start))
  const width = barRoom(plot, 1, true)
  const isRound = plot.style.bars.arePilesRound && !plot.horizontal
  const isLast = (k: number, i: number) => series.findLastIndex(({ values }) => (values[i] ?? 0) > 0) === k
  const piled = series.map(({ values }, k) => {
    const spans = values.map((value, i): Span => {
      const isOut = fromFirst && series[0].values[i] === null
      const v = isOut ? 0 : (value ?? 0) / (wholes ? wholes[i] || Number.POSITIVE_INFINITY : 1)
      const pile = v < 0 ? below : above
      const ends = [pile[i], pile[i] + v]
      pile[i] += v
      const round = isRound && isLast(k, i) ? 'top' : 'none'
      return { middle: plot.middle(i), from: Math.min(...ends), to: Math.max(...ends), round }
    })
    if (fromFirst && !k) return ['', '']
    return [
      drawSpans(plot, spans, width, plot.color(k), 1),
      plot.labels ? innerLabels(plot, spans, values, inkOn(plot.color(k))) : '',
    ]
  })
  return [0, 1].map(layer => piled.map(layers => layers[layer]).join('')).join('')
}

export function runningSums(values: Values): number[] {
  let total = 0
  return values.map(v => (total += v ?? 0))
}

export function waterfallBars(plot: Plot, values: Values): string {
  const { level } = plot
  const width = Math.min(0.7 * plot.band, 60)
  const [rises, falls]: Span[][] = [[], []]
  let over = ''
  const sums = runningSums(values)
  const present = sums.flatMap((after, i) => (values[i] === null ? [] : [{ i, v: values[i], after }]))
  present.forEach(({ i, v, after }, place) => {
    const [before, middle, next] = [sums[i - 1] ?? 0, plot.middle(i), present[place + 1]]
    const span: Span = { middle, from: Math.min(before, after), to: Math.max(before, after), round: 'none' }
    const steps = v < 0 ? falls : rises
    steps.push(span)
    if (width >= THINNEST && isOnScale(plot.scale, after)) {
      const [start, end, y] = [middle - width / 2, middle + width / 2, level(after)]
      // A step of nothing is one, too; only what is missing has none.
      if (!v) over += line([start, y], [end, y], plot.color(2), 2)
      if (next)
        over += line([end, y], [plot.middle(next.i) - width / 2, y], JOIN, 1, 'stroke-dasharray="3 2"')
    }
    if (plot.labels && isOnScale(plot.scale, span.to)) over += labelAt(plot, v, middle, level(span.to) - 8)
  })
  return drawSpans(plot, rises, width, plot.color(2)) + drawSpans(plot, falls, width, plot.color(7)) + over
}
