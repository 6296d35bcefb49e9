// Recognises a line, a polygon or an ellipse in a stroke drawn by hand.

import { type Box, boundsOf, distance, type Point, pairsOf, rdp, segDist } from './geometry'
import type { InkShape } from './records'

export interface RecognizedShape {
  shape: InkShape
  points: number[]
}

const LEAST_POINTS = 4
const LEAST_SIZE = 12 // px

/** Null for writing. */
export function recognize(flat: readonly number[]): RecognizedShape | null {
  const points = pairsOf(flat)
  const box = boundsOf(flat)
  const { left, top, right, bottom } = box
  const size = Math.max(right - left, bottom - top)
  // An empty stroke also ends here, before its infinite bounds are used.
  if (points.length < LEAST_POINTS || size < LEAST_SIZE) return null

  const [first, last] = [points[0], points[points.length - 1]]
  // A stroke 100 px in size may stray up to 6 px from the straight line between its ends; a small
  // one is allowed 4.
  const wobble = Math.max(4, 0.06 * size)
  if (points.every(point => segDist(point, first, last) < wobble))
    return { shape: 'line', points: [...first, ...last] }

  const length = points.reduce((sum, point, i) => sum + distance(points[i - 1] ?? point, point), 0)
  // A closed shape must end near its start: within 18 px, or 12% of the drawn length if that is
  // more.
  if (distance(first, last) >= Math.max(18, 0.12 * length)) return null

  // Putting the first point in place of the last closes the outline exactly; the repeated point is
  // then cut off again. A circle 100 px wide keeps eight corners, too many for a polygon.
  const corners = rdp([...points.slice(0, -1), first], 0.1 * size).slice(0, -1)
  if (corners.length < 3 || corners.length > 5)
    return { shape: 'ellipse', points: [left, top, right, bottom] }
  const isBox = corners.length === 4 && corners.every(corner => isAtCorner(corner, box, 0.15 * size))
  return {
    shape: 'polygon',
    points: isBox ? [left, top, right, top, right, bottom, left, bottom] : corners.flat(),
  }
}

const isAtCorner = ([x, y]: Point, box: Box, reach: number) =>
  Math.min(x - box.left, box.right - x) < reach && Math.min(y - box.top, box.bottom - y) < reach
