// Bubble charts: points whose size tells a third value.

import { type Renderer, shorterSide } from './context'
import { type ChartData, nums, type Values } from './data'
import { circle, group, stroked, WHITE } from './marks'
import { numberAxis, withLastLabel } from './plot'
import { mapping, scaleOver } from './scale'
import { valuePlot } from './valuePlot'

/** x, y and size. After a column of names they are the first three series. */
function columnsOf({ xValues = [], series }: ChartData): Values[] {
  const columns = series.map(({ values }) => values)
  // With numbers among the x values, these go first and the series follow as y and size; otherwise
  // the first series itself serves as x.
  return nums(xValues).length ? [xValues, ...columns] : columns
}

export const bubble: Renderer = (data, context) => {
  const [xs = [], ys = [], sizes = []] = columnsOf(data)
  if (!nums(xs).length || !nums(ys).length) return ''
  const xScale = scaleOver(nums(xs))
  const plot = valuePlot(withLastLabel(context, xScale), scaleOver(nums(ys)))
  const x = mapping(xScale, plot.left, plot.right)
  // At least 1, so that sizes which are all zero don't divide by zero.
  const largest = Math.max(1, ...nums(sizes))
  const bubbles = xs.map((v, i) => {
    // A bubble without a size counts as 1, and a negative size as 0, which keeps the square root
    // real.
    const [y, size] = [ys[i], Math.max(0, sizes[i] ?? 1)]
    if (v === null || y === null) return ''
    // The root makes the area, not the radius, grow with the size, beyond a base of 5: on a
    // shorter side of 300, the largest bubble gets 5 + 30 = 35, and one of a quarter of its size 5
    // + 15 = 20.
    return circle([x(v), plot.y(y)], 5 + (Math.sqrt(size / largest) * shorterSide(plot)) / 10)
  })
  const look = `fill="${context.color(0)}" fill-opacity="0.65" ${stroked(WHITE)}`
  return plot.axis + numberAxis(xScale, x, plot.bottom) + group(look, bubbles.join(''))
}
