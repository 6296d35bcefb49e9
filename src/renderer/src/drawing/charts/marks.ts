// The marks that charts are made of, as SVG text.

import { esc } from '../svg'
import { dirOf, textWidth } from '../text'
import { FONT, INK, ON_PAGE } from '../theme'

export { INK, ON_PAGE }
export const WHITE = '#ffffff'

const MIRRORED = { start: 'end', middle: 'middle', end: 'start' }
/** Pixels. A value far beyond a fixed bound lies further out than a picture can draw. */
const FARTHEST = 1e6

export type Anchor = keyof typeof MIRRORED
export type Side = 'top' | 'bottom' | 'left' | 'right'
export type Point = readonly [x: number, y: number]
export type Box = Record<Side, number>

export const fixed = (n: number): string => Math.max(-FARTHEST, Math.min(FARTHEST, n || 0)).toFixed(1)

const pair = ([x, y]: Point) => `${fixed(x)} ${fixed(y)}`

export const widthOf = (s: string): number => textWidth(s, 11)

/** The anchor names a side of the picture, whichever way the text runs. */
export function text(
  s: string,
  x: number,
  y: number,
  anchor: Anchor,
  size = 11,
  fill = ON_PAGE.muted,
  weight = 400,
): string {
  const rtl = dirOf(s) === 'rtl'
  return (
    `<text x="${fixed(x)}" y="${fixed(y)}" text-anchor="${rtl ? MIRRORED[anchor] : anchor}" dominant-baseline="central" ` +
    `direction="${rtl ? 'rtl' : 'ltr'}" font-family="${esc(FONT)}" font-size="${size}" font-weight="${weight}" fill="${fill}">${esc(s)}</text>`
  )
}

/** At most `most` characters, the last of them "…" when some were cut. */
export function shortened(s: string, most: number): string {
  const characters = [...s]
  return characters.length > most ? `${characters.slice(0, most - 1).join('')}…` : s
}

/** The name, ending in "…" where it is wider than the room. */
export function fitted(name: string, room: number): string {
  if (widthOf(name) <= room) return name
  let most = Math.min([...name].length, Math.ceil(room / 2))
  while (most > 1 && widthOf(shortened(name, most)) > room) most--
  return shortened(name, most)
}

const more = (extra: string) => extra && ` ${extra}`

export const stroked = (color: string, width = 1): string => `stroke="${color}" stroke-width="${width}"`

export function rect(x: number, y: number, w: number, h: number, fill: string, extra = ''): string {
  const size = `width="${fixed(Math.max(0, w))}" height="${fixed(Math.max(0, h))}"`
  return `<rect x="${fixed(x)}" y="${fixed(y)}" ${size} fill="${fill}"${more(extra)}/>`
}

export function line([x1, y1]: Point, [x2, y2]: Point, color: string, width = 1, extra = ''): string {
  const ends = `x1="${fixed(x1)}" y1="${fixed(y1)}" x2="${fixed(x2)}" y2="${fixed(y2)}"`
  return `<line ${ends} ${stroked(color, width)}${more(extra)}/>`
}

export const circle = ([x, y]: Point, r: number, extra = ''): string =>
  `<circle cx="${fixed(x)}" cy="${fixed(y)}" r="${fixed(r)}"${more(extra)}/>`

export const group = (attributes: string, body: string): string => body && `<g ${attributes}>${body}</g>`

/** Whether no two of the points are nearer to each other. */
export function areApart(points: readonly Point[], distance: number): boolean {
  // In squares of that size, a nearer point lies in the same one or in one beside it.
  const squares = new Map<string, Point[]>()
  for (const point of points) {
    const [column, row] = point.map(at => Math.floor(at / distance))
    for (let x = column - 1; x <= column + 1; x++)
      for (let y = row - 1; y <= row + 1; y++)
        if (squares.get(`${x},${y}`)?.some(([a, b]) => Math.hypot(a - point[0], b - point[1]) < distance))
          return false
    const own = `${column},${row}`
    squares.set(own, [...(squares.get(own) ?? []), point])
  }
  return true
}

/** The white ring of dots. Where they meet, it would cover those that were drawn before. */
export const ringOf = (points: readonly Point[], r: number, width = 1.5): string =>
  areApart(points, 2 * r + width) ? stroked(WHITE, width) : ''

export const markers = (
  points: readonly Point[],
  r: number,
  fill: string,
  ring = ringOf(points, r),
): string => group(`fill="${fill}"${more(ring)}`, points.map(point => circle(point, r)).join(''))

/** Path text through the points. */
export const through = (points: readonly Point[]): string =>
  points.map((point, i) => `${i ? 'L' : 'M'}${pair(point)}`).join('')

/**
 * Path text of a curve through points that run to the right. It rises and falls only where they do: a bend past a point
 * would show a value that nobody has measured.
 */
export function curved(points: readonly Point[]): string {
  if (points.length < 3) return through(points)
  const steps = points.slice(1).map(([x, y], i) => ({ w: x - points[i][0], h: y - points[i][1] }))
  const slopes = steps.map(({ w, h }) => (w > 0 ? h / w : 0))
  /** Level at peaks and ends, and never so steep that the curve would turn between two points. */
  const bends = points.map((_, i) => {
    const [before, after] = [slopes[i - 1] ?? 0, slopes[i] ?? 0]
    return before * after > 0 ? (2 * before * after) / (before + after) : 0
  })
  bends[0] = slopes[0]
  bends[bends.length - 1] = slopes.at(-1)!
  const arcs = steps.map(({ w }, i) => {
    const [[x1, y1], [x2, y2]] = [points[i], points[i + 1]]
    const [a, b]: Point[] = [
      [x1 + w / 3, y1 + (bends[i] * w) / 3],
      [x2 - w / 3, y2 - (bends[i + 1] * w) / 3],
    ]
    return `C${pair(a)} ${pair(b)} ${pair(points[i + 1])}`
  })
  return `M${pair(points[0])}${arcs.join('')}`
}

export const path = (d: string, fill: string, extra = ''): string =>
  d && `<path d="${d}" fill="${fill}"${more(extra)}/>`

/** The first of a side's two corners, counted clockwise from the top left. */
const FIRST_CORNER = { top: 0, right: 1, bottom: 2, left: 3 }

/** `round` names the side whose corners are rounded. */
export function bar(x: number, y: number, w: number, h: number, fill: string, round: Side | 'none'): string {
  if (!(w > 0 && h > 0)) return ''
  if (round === 'none') return rect(x, y, w, h, fill)
  const r = Math.min(3, w / 2, h / 2)
  const corners: Point[] = [
    [x, y],
    [x + w, y],
    [x + w, y + h],
    [x, y + h],
  ]
  const [a, b, c, d] = corners.map((_, i) => corners[(FIRST_CORNER[round] + i) % 4])
  const near = (from: Point, to: Point) =>
    pair([from[0] + Math.sign(to[0] - from[0]) * r, from[1] + Math.sign(to[1] - from[1]) * r])
  const rounded = `L${near(a, d)}Q${pair(a)} ${near(a, b)}L${near(b, a)}Q${pair(b)} ${near(b, c)}`
  return path(`M${pair(d)}${rounded}L${pair(c)}Z`, fill)
}

export const TURN = 2 * Math.PI
export const NOON = -Math.PI / 2

export const polar = ([x, y]: Point, r: number, angle: number): Point => [
  x + r * Math.cos(angle),
  y + r * Math.sin(angle),
]

/** Path text of a part of a ring, clockwise from angle `a` to `b`; a wedge when `inner` is 0. */
export function sector(centre: Point, inner: number, outer: number, a: number, b: number): string {
  const at = (r: number, angle: number) => pair(polar(centre, r, angle))
  // In halves: an arc whose ends are written as the same point is not drawn.
  const arc = (r: number, to: number, clockwise: number) =>
    [(a + b) / 2, to].map(angle => `A${fixed(r)} ${fixed(r)} 0 0 ${clockwise} ${at(r, angle)}`).join('')
  const rim = `M${at(outer, a)}${arc(outer, b, 1)}`
  const isWhole = b - a > TURN - 1e-6
  if (!inner) return isWhole ? `${rim}Z` : `${rim}L${pair(centre)}Z`
  return `${rim}${isWhole ? 'ZM' : 'L'}${at(inner, b)}${arc(inner, a, 0)}Z`
}

/** The body, cut off outside the box. */
export function clipped({ left, top, right, bottom }: Box, body: string): string {
  const clip = `<clipPath id="plot">${rect(left, top, right - left, bottom - top, WHITE)}</clipPath>`
  return body && clip + group('clip-path="url(#plot)"', body)
}
