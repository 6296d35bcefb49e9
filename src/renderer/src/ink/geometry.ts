// Distances and outlines of strokes.

import type { InkSpec } from './records'

export type Point = readonly [x: number, y: number]

export interface Box {
  left: number
  top: number
  right: number
  bottom: number
}

export function pairsOf(flat: readonly number[]): Point[] {
  return Array.from({ length: flat.length >> 1 }, (_, i) => [flat[2 * i], flat[2 * i + 1]])
}

export function boundsOf(flat: readonly number[]): Box {
  const box = { left: Infinity, top: Infinity, right: -Infinity, bottom: -Infinity }
  for (const [x, y] of pairsOf(flat)) {
    box.left = Math.min(box.left, x)
    box.top = Math.min(box.top, y)
    box.right = Math.max(box.right, x)
    box.bottom = Math.max(box.bottom, y)
  }
  return box
}

export const distance = (a: Point, b: Point): number => Math.hypot(a[0] - b[0], a[1] - b[1])

/** From `p` to the segment between `a` and `b`. */
export function segDist(p: Point, a: Point, b: Point): number {
  const [dx, dy] = [b[0] - a[0], b[1] - a[1]]
  const square = dx * dx + dy * dy
  const along = square && Math.max(0, Math.min(1, ((p[0] - a[0]) * dx + (p[1] - a[1]) * dy) / square))
  return distance(p, [a[0] + along * dx, a[1] + along * dy])
}

/** Ramer–Douglas–Peucker: leaves out the points that lie within `eps` of the simpler line. */
export function rdp(points: readonly Point[], eps: number): Point[] {
  if (points.length < 3) return [...points]
  const [first, last] = [points[0], points[points.length - 1]]
  let [split, farthest] = [0, 0]
  for (let i = 1; i < points.length - 1; i++) {
    const away = segDist(points[i], first, last)
    if (away > farthest) [split, farthest] = [i, away]
  }
  if (!split || farthest <= eps) return [first, last]
  return [...rdp(points.slice(0, split + 1), eps).slice(0, -1), ...rdp(points.slice(split), eps)]
}

/** The stroke's points in a box of `w` × `h`. */
export function scaledPoints({ points, w0, h0 }: InkSpec, w: number, h: number): number[] {
  const [kx, ky] = [w0 ? w / w0 : 1, h0 ? h / h0 : 1]
  return points.map((value, i) => value * (i % 2 ? ky : kx))
}

export function ellipseOf([x1, y1]: Point, [x2, y2]: Point) {
  return { cx: (x1 + x2) / 2, cy: (y1 + y2) / 2, rx: Math.abs(x2 - x1) / 2, ry: Math.abs(y2 - y1) / 2 }
}

/** How far a point lies from the stroke as it is drawn in a box of `w` × `h`. */
export function distanceToInk(spec: InkSpec, w: number, h: number, x: number, y: number): number {
  const points = pairsOf(scaledPoints(spec, w, h))
  if (spec.shape === 'ellipse' && points.length === 2) {
    const ellipse = ellipseOf(points[0], points[1])
    const [rx, ry] = [ellipse.rx || 1, ellipse.ry || 1]
    return Math.abs(Math.hypot((x - ellipse.cx) / rx, (y - ellipse.cy) / ry) - 1) * Math.min(rx, ry)
  }
  if (spec.shape === 'polygon' && points.length) points.push(points[0])
  return points.reduce(
    (least, point, i) => Math.min(least, segDist([x, y], points[i - 1] ?? point, point)),
    Infinity,
  )
}

/** By the even-odd rule. The polygon closes itself, and may cross itself. */
export function insidePolygon(x: number, y: number, polygon: readonly number[]): boolean {
  const corners = pairsOf(polygon)
  let inside = false
  corners.forEach(([x2, y2], i) => {
    const [x1, y1] = corners.at(i - 1)!
    if (y1 > y !== y2 > y && x < x1 + ((y - y1) * (x2 - x1)) / (y2 - y1)) inside = !inside
  })
  return inside
}
