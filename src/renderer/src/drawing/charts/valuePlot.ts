// The plain plot of the statistical kinds, bubbles and stocks: a value axis without bounds or titles of its own.

import type { ChartContext } from './context'
import { type Box, line, ON_PAGE, text, widthOf } from './marks'
import { nameStrip } from './names'
import { mapping, type Scale, ticks } from './scale'
import { tickOf } from './valueLabels'

export interface ValuePlot extends Box {
  /** Gridlines and their labels, and the names under its bands. */
  axis: string
  y: (v: number) => number
  /** Pixels of one name. */
  band: number
  /** The pixel of its middle, counted from 0. */
  middle: (i: number) => number
}

interface PlotParts {
  names?: readonly string[]
  /** Pixels that the scale stays off the lower and the upper edge. */
  below?: number
  above?: number
}

export function valuePlot(
  free: Box & Pick<ChartContext, 'leastLeft' | 'style' | 'unit'>,
  scale: Scale,
  { names = [], below = 0, above = 0 }: PlotParts = {},
): ValuePlot {
  const room = Math.max(0, ...ticks(scale).map(v => widthOf(tickOf(free, v, scale)))) + 10
  const left = Math.max(free.leastLeft ?? 0, free.left + room)
  const right = Math.max(left + 10, free.right)
  const strip = nameStrip(names, right - left, free.bottom - free.top, free.style.names)
  const [top, bottom] = [free.top, Math.max(free.top + 10, free.bottom - strip.height)]
  const y = mapping(scale, bottom - below, top + above)
  const band = (right - left) / (names.length || 1)
  const middle = (i: number) => left + (i + 0.5) * band
  const lines = ticks(scale).map(
    v =>
      line([left, y(v)], [right, y(v)], ON_PAGE.grid) + text(tickOf(free, v, scale), left - 6, y(v), 'end'),
  )
  return { left, top, right, bottom, y, band, middle, axis: lines.join('') + strip.draw(middle, bottom) }
}
