// Small marks in cells: the check box, and the sign of a linked data type.

import type { Box } from '../props'
import { ACCENT, CHECK_OUTLINE, PAPER, TYPE_MARK } from './colors'
import { type Context, fillShape, setStroke, strokeLine } from './pen'

/**
 * Draws two small signs from plain shapes, at a place and size that come from the caller. Both
 * describe their shapes in relative units, fractions of the box's side or a grid of 12, so that
 * they scale with the zoom.
 */
export function drawCheck(g: Context, box: Box, on: boolean, zoom: number): void {
  // Two pixels stay free on each side: a cell 12 high gets a box of 8 at zoom 1, and below 4 none
  // is drawn.
  const size = Math.min(14 * zoom, box.h - 4, box.w - 4)
  if (size < 4) return
  const x = box.x + (box.w - size) / 2
  const y = box.y + (box.h - size) / 2
  g.beginPath()
  g.roundRect(x, y, size, size, 2 * zoom)
  g.fillStyle = on ? ACCENT : PAPER
  g.fill()
  setStroke(g, on ? ACCENT : CHECK_OUTLINE, Math.max(1, zoom))
  g.stroke()
  if (!on) return
  const at = (across: number, down: number) => [x + across * size, y + down * size] as const
  setStroke(g, PAPER, Math.max(1.5, 2 * zoom))
  strokeLine(g, at(0.22, 0.52), at(0.42, 0.72), at(0.78, 0.3))
}

/** A building for a stock, else a coin; drawn on a grid of 12 by 12. */
export function drawTypeIcon(g: Context, x: number, y: number, size: number, type: string): void {
  const unit = size / 12
  // The font is set on the context directly, without the Pen knowing; restoring brings back the
  // one it remembers.
  g.save()
  g.translate(x, y)
  g.scale(unit, unit)
  g.fillStyle = TYPE_MARK
  if (type === 'stock') {
    fillShape(g, TYPE_MARK, [
      [1, 4],
      [6, 1],
      [11, 4],
    ])
    for (const left of [2.5, 5.2, 7.9]) g.fillRect(left, 5, 1.6, 4.5)
    g.fillRect(1, 10, 10, 1.4)
  } else {
    // Widths are scaled too: at size 6 a unit is half a pixel, so 2 units make a line of one
    // pixel.
    setStroke(g, TYPE_MARK, Math.max(1, 1 / unit))
    g.beginPath()
    g.arc(6, 6, 5, 0, 2 * Math.PI)
    g.stroke()
    g.font = 'bold 7px sans-serif'
    g.textAlign = 'center'
    g.textBaseline = 'middle'
    g.fillText('$', 6, 6.4)
  }
  g.restore()
}
