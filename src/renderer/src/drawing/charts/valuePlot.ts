// The plain plot of the statistical kinds, bubbles and stocks: a value axis without bounds or titles of its own.

import { type Box, GRID, line, text } from './marks'
import { compact, mapping, type Scale, ticks } from './scale'

export interface ValuePlot extends Box {
  /** Gridlines and their labels. */
  axis: string
  y: (v: number) => number
}

const valueLabelRoom = ({ lo, hi }: Scale) => 7 * Math.max(compact(lo).length, compact(hi).length) + 12

/** Leaves a strip under the plot for the names. `below` and `above` are pixels that the scale stays off its edges. */
export function valuePlot(free: Box, scale: Scale, below = 0, above = 0): ValuePlot {
  const left = free.left + valueLabelRoom(scale)
  const [top, right, bottom] = [
    free.top,
    Math.max(left + 10, free.right),
    Math.max(free.top + 10, free.bottom - 20),
  ]
  const y = mapping(scale, bottom - below, top + above)
  const axis = ticks(scale).map(
    v => line([left, y(v)], [right, y(v)], GRID) + text(compact(v), left - 6, y(v), 'end'),
  )
  return { left, top, right, bottom, y, axis: axis.join('') }
}

export function bandsOf(
  { left, right }: Box,
  count: number,
): { band: number; middle: (i: number) => number } {
  const band = (right - left) / count
  return { band, middle: i => left + (i + 0.5) * band }
}
