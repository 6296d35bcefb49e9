// Where strokes come from: the points that a pen went through, or a stored record.

import { boundsOf } from './geometry'
import { cleanPen } from './pens'
import { recognize } from './recognize'
import { INK_SHAPES, type InkSpec, type PenSpec } from './records'

const USUAL_MS = 400

interface Drawn {
  pen: PenSpec
  /** x and y in turn, px at zoom 1. */
  points: readonly number[]
  ms: number
  /** Px that the box leaves around the points. */
  pad: number
  toShape: boolean
}

/** The stroke in a box of its own, and the corner of that box among the given points. */
export function inkOf({ pen, points, ms, pad, toShape }: Drawn): { spec: InkSpec; x: number; y: number } {
  const { left, top, right, bottom } = boundsOf(points)
  const [x, y] = [left - pad, top - pad]
  const relative = points.map((value, i) => Math.round((value - (i % 2 ? y : x)) * 10) / 10)
  const spec = { pen, points: relative, w0: right + pad - x, h0: bottom + pad - y, ms }
  return { spec: { ...spec, ...(toShape && recognize(relative)) }, x, y }
}

/** Null unless width, size and points are finite numbers: they are written into markup. */
export function cleanInk(value: unknown, usualMs = USUAL_MS): InkSpec | null {
  const stored = Object(value)
  const { points, w0, h0, ms, shape } = stored
  const pen = cleanPen(stored.pen)
  if (!pen || !Array.isArray(points) || ![w0, h0, ...points].every(Number.isFinite)) return null
  return {
    pen,
    points,
    w0,
    h0,
    ms: Number.isFinite(ms) ? ms : usualMs,
    ...(INK_SHAPES.includes(shape) && { shape }),
  }
}
