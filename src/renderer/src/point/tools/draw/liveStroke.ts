// The stroke under way, in stage px. On a canvas: a growing path in the page has every element's painting gone through.

import { type InkPen, type StagePoint, strokePath } from '../../ink'

const OPACITY = { pen: 1, pencil: 0.85, highlighter: 0.4 }

export function paintStroke(
  context: CanvasRenderingContext2D,
  points: readonly StagePoint[],
  pen: InkPen,
): void {
  context.strokeStyle = pen.color
  context.lineWidth = pen.width
  context.globalAlpha = OPACITY[pen.kind]
  context.lineCap = pen.kind === 'highlighter' ? 'square' : 'round'
  context.lineJoin = 'round'
  context.stroke(new Path2D(strokePath(points)))
}

/** In the canvas's own colour. `px` is one pixel of the screen. */
export function paintLasso(
  context: CanvasRenderingContext2D,
  points: readonly StagePoint[],
  px: number,
): void {
  const outline = new Path2D(`${strokePath(points)} Z`)
  context.strokeStyle = getComputedStyle(context.canvas).color
  context.fillStyle = context.strokeStyle
  context.lineWidth = 1.5 * px
  context.setLineDash([6 * px, 4 * px])
  context.stroke(outline)
  context.globalAlpha = 0.08
  context.fill(outline, 'evenodd')
}
