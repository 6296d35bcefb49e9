// Columns and bars of documents and slides, side by side or piled up.

import type { ChartLook } from '../../spec'
import { inkOn } from '../../theme'
import { nameBeside, type Plot, valueAt } from './plot'

/** Bars side by side, 2 px apart; where that leaves no room for them, they touch. */
function barsIn(room: number, count: number): { size: number; gap: number } {
  const size = (room - 2 * (count - 1)) / count
  return size >= 1 ? { size, gap: 2 } : { size: room / count, gap: 0 }
}

/**
 * Rows are counted from the top. In an upward chart the first of four goes to row 3, the lowest.
 */
const fromTop = (index: number, count: number, look?: ChartLook) =>
  look?.isUpward ? count - 1 - index : index

/**
 * Draws lying bars in groups, one band per category. Both the bands and the bars within them are
 * turned round by `fromTop`, so an upward chart is mirrored as a whole.
 */
export function drawBars(plot: Plot): string {
  const { categories, series, top, bottom, look, xOf, colorOf } = plot
  const count = series.length
  const band = (bottom - top) / categories.length
  // Three series in a band of 50 px: 42 px of room, (42 - 4) / 3 = 12.7 px for each bar.
  const { size, gap } = barsIn(band - 8 > count ? band - 8 : 0.8 * band, count)
  const thickness = Math.min(26, size)
  const zero = xOf(0)
  return categories
    .map((name, i) => {
      const bandTop = top + band * fromTop(i, categories.length, look)
      const first = bandTop + (band - (thickness + gap) * count + gap) / 2
      const bars = series.map(({ values }, s) => {
        const value = values[i] ?? null
        // Null is left out altogether, while a 0 draws no bar but still reaches its label.
        if (value === null) return ''
        const y = first + fromTop(s, count, look) * (thickness + gap)
        // The label stands 4 px beyond the end of the bar, to the left of it for negative values.
        const shown = valueAt(
          plot,
          value,
          xOf(value) + (value < 0 ? -4 : 4),
          y + thickness / 2,
          value < 0 ? 'end' : 'start',
        )
        return horizontalBar(zero, xOf(value), y, thickness, value >= 0, colorOf(s)) + shown
      })
      return nameBeside(plot, name, bandTop + band / 2) + bars.join('')
    })
    .join('')
}

function horizontalBar(
  zero: number,
  end: number,
  y: number,
  h: number,
  isPositive: boolean,
  fill: string,
): string {
  const length = Math.abs(end - zero)
  if (!length) return ''
  const r = Math.min(4, length / 2, h / 2)
  // A negative bar runs left from zero, so its end is the left edge the rect needs.
  if (!isPositive)
    return `<rect x="${end}" y="${y}" width="${length}" height="${h}" rx="${r}" fill="${fill}"/>`
  return (
    `<path d="M${zero} ${y}L${end - r} ${y}Q${end} ${y} ${end} ${y + r}L${end} ${y + h - r}` +
    `Q${end} ${y + h} ${end - r} ${y + h}L${zero} ${y + h}Z" fill="${fill}"/>`
  )
}

export function drawColumns(plot: Plot): string {
  const { categories, series, left, width, yOf, colorOf } = plot
  const count = series.length
  const band = width / categories.length
  // No more than 44 px per series, so that a few categories in a wide plot do not give huge
  // columns.
  const group = Math.min(0.72 * band, 44 * count)
  const { size: w, gap } = barsIn(group, count)
  const zero = yOf(0)
  return categories
    .flatMap((_, i) => {
      const first = left + band * i + (band - group) / 2
      return series.map(({ values }, s) => {
        const value = values[i] ?? null
        if (value === null) return ''
        const y = yOf(value)
        const height = Math.abs(zero - y)
        const x = first + s * (w + gap)
        const shown = valueAt(plot, value, x + w / 2, y + (value < 0 ? 9 : -8))
        return roundedBar(x, Math.min(y, zero), w, height, value >= 0, colorOf(s)) + shown
      })
    })
    .join('')
}

/**
 * Piles the series of each category, standing or lying, as amounts or as shares of `wholes`.
 * Positions are worked out along the values (`near`, `far`) and across them (`across`), and only
 * turned into x and y at the end.
 */
export function drawStacks(plot: Plot): string {
  const { categories, series, left, top, bottom, width, isLying, look, wholes, colorOf } = plot
  const band = (isLying ? bottom - top : width) / categories.length
  const w = Math.min(0.72 * band, 56)
  const pixelOf = isLying ? plot.xOf : plot.yOf
  return categories
    .map((name, i) => {
      const place = isLying ? fromTop(i, categories.length, look) : i
      const across = (isLying ? top : left) + band * place + (band - w) / 2
      const last = series.findLastIndex(({ values }) => (values[i] ?? 0) > 0)
      let [total, below] = [0, 0]
      const pieces = series.map(({ values }, s) => {
        const value = values[i] ?? 0
        // 30 of a whole of 120 is drawn as 0.25. A whole of 0 counts as infinite, which makes the
        // amount 0 and leaves the piece out; without wholes the value itself is used.
        const amount = value / (wholes ? wholes[i] || Number.POSITIVE_INFINITY : 1)
        if (!amount) return ''
        const from = amount < 0 ? below : total
        // Sorted as values and only then turned into pixels. `near` is thus the lower value: the
        // left edge when lying, but the bottom edge with the larger y when standing.
        const [near, far] = [from, from + amount].sort((a, b) => a - b).map(pixelOf)
        if (amount < 0) below += amount
        else total += amount
        const fill = colorOf(s)
        const middle = [across + w / 2, (near + far) / 2]
        // The pair is (across, along), which is already (x, y) for standing piles and has to be
        // swapped for lying ones.
        const [x, y] = isLying ? middle.reverse() : middle
        // Shows the value from the data, not the share that sets the length.
        const shown = valueAt(plot, value, x, y, 'middle', inkOn(fill))
        // 2 px stay free after each piece but the last, so that the pieces stand apart.
        const length = Math.max(0, Math.abs(far - near) - (s === last ? 0 : 2))
        if (isLying)
          return `<rect x="${near}" y="${across}" width="${length}" height="${w}" fill="${fill}"/>${shown}`
        if (s === last) return roundedBar(across, far, w, length, true, fill) + shown
        // Measured up from the lower edge, so the free 2 px are at the top.
        return `<rect x="${across}" y="${near - length}" width="${w}" height="${length}" fill="${fill}"/>${shown}`
      })
      return (isLying ? nameBeside(plot, name, across + w / 2) : '') + pieces.join('')
    })
    .join('')
}

/** A bar with two rounded corners: at its top, or at its bottom when it hangs down. */
function roundedBar(x: number, y: number, w: number, h: number, up: boolean, fill: string): string {
  if (!(w > 0 && h > 0)) return ''
  // Half the width at most, so that the two curves meet at worst and never cross.
  const r = Math.min(4, w / 2, h)
  const [square, round, towards] = up ? [y + h, y, 1] : [y, y + h, -1]
  const inner = round + towards * r
  return (
    `<path d="M${x} ${square}L${x} ${inner}Q${x} ${round} ${x + r} ${round}L${x + w - r} ${round}` +
    `Q${x + w} ${round} ${x + w} ${inner}L${x + w} ${square}Z" fill="${fill}"/>`
  )
}
