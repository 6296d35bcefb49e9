// Stock charts: high, low and close, after an opening price when there are four series.

import type { Renderer } from './context'
import { nums } from './data'
import { INK, line, rect, stroked, text, WHITE } from './marks'
import { scaleOver } from './scale'
import { bandsOf, valuePlot } from './valuePlot'

export const stock: Renderer = ({ categories, series }, context) => {
  const columns = series.map(({ values }) => values)
  const [opens, highs, lows = [], closes = []] = columns.length >= 4 ? columns : [[], ...columns]
  const prices = nums([...highs, ...lows])
  if (!prices.length) return ''
  const plot = valuePlot(context, scaleOver(prices))
  const { y } = plot
  const { band, middle } = bandsOf(plot, categories.length)
  const w = Math.min(0.5 * band, 16)
  const stride = Math.ceil(categories.length / 8)

  function candle(x: number, open: number | null, close: number | null): string {
    if (close === null) return ''
    if (open === null) return line([x, y(close)], [x + w / 2, y(close)], INK, 2)
    const h = Math.max(1, Math.abs(y(open) - y(close)))
    return rect(x - w / 2, y(Math.max(open, close)), w, h, close >= open ? WHITE : INK, stroked(INK))
  }

  const days = categories.map((name, i) => {
    const [x, high, low] = [middle(i), highs[i], lows[i]]
    if (high === null || low === null) return ''
    const label = i % stride ? '' : text(name, x, plot.bottom + 12, 'middle', 10, INK)
    if (!lows.length) return label
    return line([x, y(high)], [x, y(low)], INK) + candle(x, opens[i] ?? null, closes[i] ?? null) + label
  })
  return plot.axis + days.join('')
}
