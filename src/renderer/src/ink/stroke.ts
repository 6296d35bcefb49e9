// Where strokes come from: the points that a pen went through, or a stored record.

import { among, NEEDED, number, recordWith, wholeList } from '../../../common/cleaning'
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

/** Width, size and points have to be finite numbers: they are written into markup. */
const stroke = recordWith<Omit<InkSpec, 'ms'> & { ms?: number }>(
  {
    pen: cleanPen,
    points: wholeList(number),
    w0: number,
    h0: number,
    ms: number,
    shape: among(...INK_SHAPES),
  },
  { pen: NEEDED, points: NEEDED, w0: NEEDED, h0: NEEDED },
)

export function cleanInk(value: unknown, usualMs = USUAL_MS): InkSpec | undefined {
  const ink = stroke(value)
  return ink && { ...ink, ms: ink.ms ?? usualMs }
}
