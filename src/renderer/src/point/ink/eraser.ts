// What the eraser touches. A fast pointer leaves its points far apart, so the lines between them count too.

import type { StagePoint } from './element'

const ERASER_REACH = 10

function distanceToLine(at: StagePoint, from: StagePoint, to: StagePoint): number {
  const [dx, dy] = [to.x - from.x, to.y - from.y]
  const along = ((at.x - from.x) * dx + (at.y - from.y) * dy) / (dx * dx + dy * dy || 1)
  const share = Math.min(1, Math.max(0, along))
  return Math.hypot(from.x + share * dx - at.x, from.y + share * dy - at.y)
}

/** The position of the first stroke that the eraser meets on its way, or -1. */
export function strokeErased(
  strokes: readonly { pts: readonly StagePoint[]; width: number }[],
  from: StagePoint,
  to: StagePoint,
): number {
  const steps = Math.ceil(Math.hypot(to.x - from.x, to.y - from.y) / ERASER_REACH) || 1
  const way = Array.from({ length: steps }, (_, i) => ({
    x: to.x + ((from.x - to.x) * i) / steps,
    y: to.y + ((from.y - to.y) * i) / steps,
  }))
  return strokes.findIndex(({ pts, width }) =>
    pts.some((point, i) =>
      way.some(at => distanceToLine(at, point, pts[i + 1] ?? point) < Math.max(ERASER_REACH, width)),
    ),
  )
}
