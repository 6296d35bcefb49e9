// The statistical kinds: histogram, Pareto, and box and whisker.

import type { Renderer } from './context'
import { type ChartData, nums, sum } from './data'
import { circle, line, ON_PAGE, type Point, path, rect, stroked, text, through, WHITE } from './marks'
import { categoryAxis, inPlot, plotOf, valueAxis } from './plot'
import { isOnScale, labelStride, mapping, niceScale, pointScale } from './scale'
import { binsOf, quantile } from './statistics'
import { labelAt, tickOf } from './valueLabels'

/** Pixels that a name under a plot needs at least. */
const NAME_ROOM = 36

/** Of the first series. */
export const histogram: Renderer = ({ series }, context) => {
  const values = nums(series[0].values)
  if (!values.length) return ''
  const { from, width, counts } = binsOf(values)
  const most = Math.max(...counts)
  const step = Math.ceil(niceScale(most, 0).step) // counts are whole
  const within = plotOf(
    { categories: [], series },
    { ...context, unit: undefined, right: context.right - 10 },
    { lo: 0, hi: Math.ceil(most / step) * step, step },
  )
  const plot = { ...within, scale: { ...within.scale, step: Math.ceil(within.scale.step) } }
  const { left, right, bottom, level: y } = plot
  const band = (right - left) / counts.length
  let [bars, over] = ['', '']
  counts.forEach((count, i) => {
    bars += rect(left + i * band, y(count), band, y(0) - y(count), context.color(0), stroked(WHITE))
    if (context.labels && isOnScale(plot.scale, count))
      over += text(String(count), left + (i + 0.5) * band, y(count) - 8, 'middle', 10, ON_PAGE.ink)
  })
  const stride = labelStride(counts.length, right - left, NAME_ROOM)
  for (let i = 0; i <= counts.length; i += stride)
    over += text(
      tickOf(context, from + i * width, { step: width }),
      left + i * band,
      bottom + 12,
      'middle',
      10,
      ON_PAGE.ink,
    )
  return valueAxis(plot, context) + inPlot(plot, bars) + over
}

/** What is missing has no place among the others. */
export const pareto: Renderer = ({ categories, series }, context) => {
  const items = series[0].values
    .flatMap((v, i) => (v === null ? [] : [{ name: categories[i], v }]))
    .sort((a, b) => b.v - a.v)
  // The shares are those of what lies above zero.
  const total = sum(items.map(({ v }) => Math.max(0, v))) || 1
  const ranked: ChartData = { categories: items.map(({ name }) => name), series }
  const scale = niceScale(total, items.at(-1)?.v ?? 0)
  const plot = plotOf(ranked, { ...context, right: context.right - 36 }, scale)
  const { top, right, bottom, level: y, band, middle } = plot
  // Bounds of the values leave the shares of the total where they are.
  const share = mapping(scale, bottom, top)
  const cumulative: Point[] = []
  let [bars, over, run] = ['', '', 0]
  items.forEach(({ v }, i) => {
    const [upper, lower] = [y(Math.max(0, v)), y(Math.min(0, v))]
    bars += rect(middle(i) - 0.45 * band, upper, 0.9 * band, lower - upper, context.color(0))
    if (context.labels && isOnScale(plot.scale, v)) over += labelAt(context, v, middle(i), upper - 8)
    run += Math.max(0, v)
    cumulative.push([middle(i), share(run)])
  })
  for (const percent of [0, 25, 50, 75, 100])
    over += text(`${percent}%`, right + 6, share((percent / 100) * total), 'start')
  over += path(through(cumulative), 'none', stroked(context.color(1), 2.2))
  return valueAxis(plot, context) + categoryAxis(ranked, plot) + inPlot(plot, bars) + over
}

export const box: Renderer = ({ series }, context) => {
  // A box keeps the colour that the legend gives its series, also after one without numbers.
  const groups = series
    .map(({ name, values }, k) => ({
      name,
      color: context.color(k),
      sorted: nums(values).sort((a, b) => a - b),
    }))
    .filter(({ sorted }) => sorted.length)
  if (!groups.length) return ''
  const named: ChartData = { categories: groups.map(({ name }) => name), series }
  const scale = pointScale(groups.flatMap(({ sorted }) => sorted))
  const plot = plotOf(named, context, scale)
  const { level: y, band, middle } = plot
  const w = Math.min(0.5 * band, 70)
  let outside = ''
  const boxes = groups.map(({ color, sorted }, i) => {
    const x = middle(i)
    const [q1, median, q3] = [0.25, 0.5, 0.75].map(p => quantile(sorted, p))
    const low = sorted.find(v => v >= q1 - 1.5 * (q3 - q1)) ?? sorted[0]
    const high = sorted.findLast(v => v <= q3 + 1.5 * (q3 - q1)) ?? sorted.at(-1)!
    const across = (v: number, reach: number, ink: string, width = 1) =>
      line([x - reach, y(v)], [x + reach, y(v)], ink, width)
    const outliers = sorted.filter(v => (v < low || v > high) && isOnScale(plot.scale, v))
    outside += outliers.map(v => circle([x, y(v)], 3, `fill="none" ${stroked(color)}`)).join('')
    return [
      line([x, y(high)], [x, y(low)], ON_PAGE.ink),
      across(high, w / 4, ON_PAGE.ink),
      across(low, w / 4, ON_PAGE.ink),
      rect(x - w / 2, y(q3), w, y(q1) - y(q3), color, stroked(WHITE)),
      // White on a box of no height would leave nothing to see.
      across(median, w / 2, y(q1) - y(q3) > 3 ? WHITE : color, 2),
    ].join('')
  })
  return valueAxis(plot, context) + categoryAxis(named, plot) + inPlot(plot, boxes.join('')) + outside
}
