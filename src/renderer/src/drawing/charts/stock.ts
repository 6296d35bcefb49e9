// Stock charts: high, low and close, after an opening price when there are four series.

import type { Renderer } from './context'
import { nums } from './data'
import { line, ON_PAGE, rect, stroked, WHITE } from './marks'
import { categoryAxis, inPlot, plotOf, valueAxis } from './plot'
import { pointScale } from './scale'

export const stock: Renderer = (data, context) => {
  const { categories, series } = data
  const columns = series.map(({ values }) => values)
  const [opens, highs, lows = [], closes = []] = columns.length >= 4 ? columns : [[], ...columns]
  // Opening and closing prices lie between the others, unless the columns are in another order.
  const prices = nums([...highs, ...lows, ...opens, ...closes])
  if (!prices.length) return ''
  // A day's prices differ by little of what they are: none could be read on a scale from zero.
  const plot = plotOf(data, context, pointScale(prices, 1))
  const { level: y, band, middle } = plot
  const w = Math.min(0.5 * band, 16)

  function candle(x: number, open: number | null, close: number | null): string {
    if (close === null) return ''
    if (open === null) return line([x, y(close)], [x + w / 2, y(close)], ON_PAGE.ink, 2)
    const h = Math.max(1, Math.abs(y(open) - y(close)))
    return rect(
      x - w / 2,
      y(Math.max(open, close)),
      w,
      h,
      close >= open ? WHITE : ON_PAGE.ink,
      stroked(ON_PAGE.ink),
    )
  }

  const days = categories.map((_, i) => {
    const [x, high = null, low = null] = [middle(i), highs[i], lows[i]]
    if (high === null || low === null) return ''
    return line([x, y(high)], [x, y(low)], ON_PAGE.ink) + candle(x, opens[i] ?? null, closes[i] ?? null)
  })
  return valueAxis(plot, context) + categoryAxis(data, plot) + inPlot(plot, days.join(''))
}
