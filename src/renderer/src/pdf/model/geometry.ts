// Matrices and boxes of a PDF page.

/** A point x, y goes to a·x + c·y + e, b·x + d·y + f. */
export type Matrix = readonly [a: number, b: number, c: number, d: number, e: number, f: number]

/** A box in a page's own user space: points, y upward, the smaller corner first. */
export type PdfRect = readonly [x0: number, y0: number, x1: number, y1: number]

export type Point = readonly [x: number, y: number]

/** Where something stays that a line covers. `own`: which of the signs drawn there are the line's and go, counted from 1. */
export type Staying = readonly [x: number, y: number, ...own: number[]]

/** A box on the page as it is shown: its upper left corner, y downward. */
export interface Box {
  x: number
  y: number
  w: number
  h: number
}

/** Of a record that is more than its box. */
export const boxOnly = ({ x, y, w, h }: Box): Box => ({ x, y, w, h })

export const IDENTITY: Matrix = [1, 0, 0, 1, 0, 0]
const LETTER: PdfRect = [0, 0, 612, 792]
const INVERTIBLE = 1e-12
const MAX_TURN = 0.02 // about one degree

/** First `a`, then `b`. */
export function multiply(a: Matrix, b: Matrix): Matrix {
  return [
    b[0] * a[0] + b[2] * a[1],
    b[1] * a[0] + b[3] * a[1],
    b[0] * a[2] + b[2] * a[3],
    b[1] * a[2] + b[3] * a[3],
    b[0] * a[4] + b[2] * a[5] + b[4],
    b[1] * a[4] + b[3] * a[5] + b[5],
  ]
}

export const apply = (m: Matrix, x: number, y: number): [number, number] => [
  m[0] * x + m[2] * y + m[4],
  m[1] * x + m[3] * y + m[5],
]

/** Nothing when the matrix flattens the plane. */
export function invert(m: Matrix): Matrix | undefined {
  const det = m[0] * m[3] - m[1] * m[2]
  if (!(Math.abs(det) >= INVERTIBLE)) return undefined
  return [
    m[3] / det,
    -m[1] / det,
    -m[2] / det,
    m[0] / det,
    (m[2] * m[5] - m[3] * m[4]) / det,
    (m[1] * m[4] - m[0] * m[5]) / det,
  ]
}

/** The smallest box that holds the corners of `rect` under the matrix. */
export function boundsUnder(m: Matrix, [x0, y0, x1, y1]: PdfRect): PdfRect {
  const corners = [apply(m, x0, y0), apply(m, x1, y0), apply(m, x0, y1), apply(m, x1, y1)]
  const xs = corners.map(corner => corner[0])
  const ys = corners.map(corner => corner[1])
  return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)]
}

/** Where a picture stands: it fills the unit square. */
export const unitSquareBox = (m: Matrix): PdfRect => boundsUnder(m, [0, 0, 1, 1])

const area = ([x0, y0, x1, y1]: PdfRect) => Math.max(0, x1 - x0) * Math.max(0, y1 - y0)

/** How far two boxes coincide, from 0 to 1. Thin ones count as one point thick. */
export function overlap(a: PdfRect, b: PdfRect): number {
  const [p, q] = [thick(a), thick(b)]
  const common = area([
    Math.max(p[0], q[0]),
    Math.max(p[1], q[1]),
    Math.min(p[2], q[2]),
    Math.min(p[3], q[3]),
  ])
  return common / (area(p) + area(q) - common)
}

function thick([x0, y0, x1, y1]: PdfRect): PdfRect {
  const [dx, dy] = [Math.max(0, 1 - (x1 - x0)) / 2, Math.max(0, 1 - (y1 - y0)) / 2]
  return [x0 - dx, y0 - dy, x1 + dx, y1 + dy]
}

/** What a page says of its own shape, in whatever order its corners stand. */
export interface PageShape {
  media?: readonly number[]
  crop?: readonly number[]
  rotate?: number
  userUnit?: number
}

/** The part of a page that is shown, and how. */
export interface PageBox {
  rect: PdfRect // the crop box, cut to the media box
  rotation: 0 | 90 | 180 | 270 // clockwise
  unit: number // page units for one unit of user space
  width: number // as shown
  height: number
}

function ordered(box: readonly number[] | undefined): PdfRect | undefined {
  if (!box || box.length < 4 || !box.slice(0, 4).every(Number.isFinite)) return undefined
  const [x0, y0, x1, y1] = box as PdfRect
  const rect: PdfRect = [Math.min(x0, x1), Math.min(y0, y1), Math.max(x0, x1), Math.max(y0, y1)]
  return area(rect) > 0 ? rect : undefined
}

export function pageBox({ media, crop, rotate = 0, userUnit = 1 }: PageShape): PageBox {
  const paper = ordered(media) ?? LETTER
  const cut = ordered(crop)
  const shown = cut && intersect(cut, paper)
  const rect = shown ?? paper
  const rotation = (rotate % 90 ? 0 : ((rotate % 360) + 360) % 360) as PageBox['rotation']
  const unit = userUnit > 0 ? userUnit : 1
  const [w, h] = [(rect[2] - rect[0]) * unit, (rect[3] - rect[1]) * unit]
  const [width, height] = rotation % 180 ? [h, w] : [w, h]
  return { rect, rotation, unit, width, height }
}

/** Nothing when the boxes do not meet. */
function intersect(a: PdfRect, b: PdfRect): PdfRect | undefined {
  const rect = cutTo(a, b)
  return rect[0] < rect[2] && rect[1] < rect[3] ? rect : undefined
}

/** What is left of a box inside another. Its sides change places where the two do not meet. */
export const cutTo = (clip: PdfRect | undefined, rect: PdfRect): PdfRect =>
  clip
    ? [
        Math.max(clip[0], rect[0]),
        Math.max(clip[1], rect[1]),
        Math.min(clip[2], rect[2]),
        Math.min(clip[3], rect[3]),
      ]
    : rect

/** From the page's user space to the page as shown. */
function toShown({ rect: [x0, y0, x1, y1], rotation, unit: u }: PageBox): Matrix {
  if (rotation === 90) return [0, u, u, 0, -y0 * u, -x0 * u]
  if (rotation === 180) return [-u, 0, 0, u, x1 * u, -y0 * u]
  if (rotation === 270) return [0, -u, -u, 0, y1 * u, x1 * u]
  return [u, 0, 0, -u, -x0 * u, y1 * u]
}

const toUser = (page: PageBox): Matrix => invert(toShown(page)) ?? IDENTITY

export function toShownBox(page: PageBox, rect: PdfRect): Box {
  const [x0, y0, x1, y1] = boundsUnder(toShown(page), rect)
  return { x: x0, y: y0, w: x1 - x0, h: y1 - y0 }
}

export const toPdfRect = (page: PageBox, { x, y, w, h }: Box): PdfRect =>
  boundsUnder(toUser(page), [x, y, x + w, y + h])

/** The way to the right on the shown page, in user space. */
export function levelOf(page: PageBox): Point {
  const [x, y] = toUser(page)
  return [x, y]
}

/** Whether text that runs this way is none of the lines of its page. */
export function isTurned([a, b]: Point, [x, y]: Point = [1, 0]): boolean {
  const along = a * x + b * y
  return along <= 0 || Math.abs(a * y - b * x) > MAX_TURN * along
}

/** Where the lower left corner, the width and the height of an upright picture of the shown page go. */
export const uprightOver = (page: PageBox): Matrix => multiply([1, 0, 0, -1, 0, page.height], toUser(page))

export const grown = ([x0, y0, x1, y1]: PdfRect, by: number): PdfRect => [x0 - by, y0 - by, x1 + by, y1 + by]

export const holds = ([x0, y0, x1, y1]: PdfRect, x: number, y: number): boolean =>
  x >= x0 && x <= x1 && y >= y0 && y <= y1
