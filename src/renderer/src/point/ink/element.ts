// A stroke as an element of a slide.

import type { NewElement, SlideData, SlideElement } from '../model'

export interface StagePoint {
  x: number
  y: number
}

export type InkStyle = Pick<SlideElement, 'line' | 'lineW' | 'alpha' | 'pencil'>

/** A single point gets a neighbour, so that it draws as a dot. */
export function strokePath(points: readonly StagePoint[], left = 0, top = 0): string {
  const all = points.length === 1 ? [points[0], { ...points[0], x: points[0].x + 0.2 }] : points
  // Coordinates are relative to `left` and `top`, with one decimal. No points give an empty path.
  return all
    .map(({ x, y }, i) => `${i ? 'L' : 'M'} ${(x - left).toFixed(1)} ${(y - top).toFixed(1)}`)
    .join(' ')
}

export function inkEl(points: readonly StagePoint[], style: InkStyle): NewElement {
  // Half the line's width, so that its edge fits in the box, and 2 px to spare.
  const pad = (style.lineW ?? 3) / 2 + 2
  // Needs at least one point, or the start is infinite. With a width of 4, x from 100 to 300 gives
  // a start of 96 and a size of 208. Reducing avoids spreading a long stroke into arguments.
  const extent = (axis: 'x' | 'y') => {
    const least = points.reduce((found, point) => Math.min(found, point[axis]), Infinity)
    const most = points.reduce((found, point) => Math.max(found, point[axis]), -Infinity)
    const from = Math.floor(least - pad)
    return [from, Math.max(4, Math.ceil(most + pad - from))]
  }
  const [x, w] = extent('x')
  const [y, h] = extent('y')
  // `vw` and `vh` keep the size the path was drawn in, so changing `w` or `h` later stretches the
  // stroke.
  return { kind: 'ink', x, y, w, h, vw: w, vh: h, path: strokePath(points, x, y), ...style }
}

/** Bottom first. */
export const shownInk = (slide: SlideData | null): SlideElement[] =>
  slide?.els.filter(({ kind, hide }) => kind === 'ink' && !hide) ?? []
