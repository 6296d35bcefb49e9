// Ink to Shape: the line, triangle, diamond, rectangle or ellipse that a stroke stands for.

import { boundsOf, rdp } from '../../ink/geometry'
import type { Box } from '../model'
import type { StagePoint } from './element'
import { distance, lengthOf } from './points'

export interface RecognizedShape extends Box {
  shape: 'line' | 'triangle' | 'diamond' | 'rect' | 'ellipse'
  rot?: number
}

const LEAST_POINTS = 4
const LEAST_DIAGONAL = 30
const LINE_HEIGHT = 20
/** Of its box. A long ellipse simplifies to three or four corners too, but fills 0.79 of it, not a half. */
const MOST_POINTED_FILL = 0.7

function lineBetween(first: StagePoint, last: StagePoint): RecognizedShape {
  const length = distance(first, last)
  const rot = Math.round((Math.atan2(last.y - first.y, last.x - first.x) * 180) / Math.PI + 360) % 360
  const x = Math.round((first.x + last.x - length) / 2)
  const y = Math.round((first.y + last.y - LINE_HEIGHT) / 2)
  return { shape: 'line', x, y, w: Math.round(length), h: LINE_HEIGHT, ...(rot > 0 && { rot }) }
}

function areaOf(points: readonly StagePoint[]): number {
  const twice = points.reduce(
    (sum, { x, y }, i) => sum + points.at(i - 1)!.x * y - x * points.at(i - 1)!.y,
    0,
  )
  return Math.abs(twice) / 2
}

/** The stroke passes the middle of every side of its box, and none of the corners. */
function isDiamond(points: readonly StagePoint[], { x, y, w, h }: Box): boolean {
  const reach = 0.12 * Math.hypot(w, h)
  const passes = (across: number, down: number) =>
    points.some(point => distance(point, { x: x + across * w, y: y + down * h }) <= reach)
  return [0, 1].every(side => passes(0.5, side) && passes(side, 0.5) && !passes(0, side) && !passes(1, side))
}

function closedShape(points: readonly StagePoint[], box: Box): RecognizedShape['shape'] | null {
  const fill = areaOf(points) / (box.w * box.h || 1)
  const ring = [...points, points[0]].map(({ x, y }) => [x, y] as const)
  const corners = rdp(ring, 0.08 * Math.hypot(box.w, box.h)).length - 1
  if (fill < MOST_POINTED_FILL) {
    const diamond = isDiamond(points, box)
    if (corners === 3 || (fill < 0.6 && corners <= 4 && !diamond)) return 'triangle'
    // A stroke that begins on a side has a fifth corner there.
    if (diamond && (corners === 4 || corners === 5)) return 'diamond'
  }
  if (fill > 0.86 && corners <= 5) return 'rect'
  return fill > 0.6 ? 'ellipse' : null
}

/** Null for writing. */
export function recognize(points: readonly StagePoint[]): RecognizedShape | null {
  if (points.length < LEAST_POINTS) return null
  const { left, top, right, bottom } = boundsOf(points.flatMap(({ x, y }) => [x, y]))
  const [w, h] = [right - left, bottom - top]
  const diagonal = Math.hypot(w, h)
  if (diagonal < LEAST_DIAGONAL) return null

  const [first, last] = [points[0], points.at(-1)!]
  const gap = distance(first, last)
  if (gap / lengthOf(points) > 0.9) return lineBetween(first, last)
  if (gap > 0.3 * diagonal) return null

  const shape = closedShape(points, { x: left, y: top, w, h })
  return shape && { shape, x: Math.round(left), y: Math.round(top), w: Math.round(w), h: Math.round(h) }
}
