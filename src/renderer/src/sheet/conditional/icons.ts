// Condition icons: the arrows, lights, flags and stars of icon sets, painted on a canvas.

import { iconSet } from './rules'

const GREEN = '#00a65a'
const AMBER = '#f5a623'
const RED = '#e0483e'
const GRAY = '#808080'
const DARK = '#3b3b3b'
const POLE = '#555'
const GOLD = '#ffc000'
const GOLD_LINE = '#d9a300'

/** The square that the icon stands in: its corner, its side, its centre and half its side. */
interface Square {
  context: CanvasRenderingContext2D
  x: number
  y: number
  size: number
  cx: number
  cy: number
  r: number
}

/**
 * Shapes with a fixed form per step use the index; arrows turn by t, so that one drawing serves
 * sets of any length.
 */
interface Icon {
  index: number
  /** From 0 for the lowest icon to 1 for the highest. */
  t: number
  color: string
}

type Point = readonly [number, number]

/**
 * Leaves the path open and unpainted: symbols stroke it as it is, while filled shapes and stars
 * close it first.
 */
function trace({ context }: Square, points: readonly Point[]): void {
  context.beginPath()
  points.forEach(([x, y], i) => {
    if (i) context.lineTo(x, y)
    else context.moveTo(x, y)
  })
}

function fillShape(square: Square, points: readonly Point[]): void {
  trace(square, points)
  square.context.closePath()
  square.context.fill()
}

/**
 * The path stays current after the fill, and quarters strokes it as its outline.
 */
function disc({ context, cx, cy, r }: Square): void {
  context.beginPath()
  context.arc(cx, cy, r * 0.9, 0, Math.PI * 2)
  context.fill()
}

/**
 * Drawn pointing up around the origin, then turned: t = 1 gives no turn, 0.5 a quarter turn to the
 * right and 0 a half turn down. The moved origin is put back by the restore in drawCondIcon.
 */
function arrow(square: Square, { t }: Icon): void {
  const { context, cx, cy, r } = square
  context.translate(cx, cy)
  context.rotate(Math.PI - t * Math.PI)
  fillShape(square, [
    [0, -r],
    [0.85 * r, 0],
    [0.35 * r, 0],
    [0.35 * r, r],
    [-0.35 * r, r],
    [-0.35 * r, 0],
    [-0.85 * r, 0],
  ])
}

/**
 * The middle icon is a flat bar. For the others "up" flips the same three points, as y grows
 * downwards on a canvas.
 */
function triangle(square: Square, { index }: Icon): void {
  const { context, x, size, cx, cy, r } = square
  if (index === 1) {
    context.fillRect(x, cy - r / 4, size, r / 2)
    return
  }
  const up = index === 2 ? 1 : -1
  fillShape(square, [
    [cx, cy - up * 0.9 * r],
    [cx + r, cy + up * 0.7 * r],
    [cx - r, cy + up * 0.7 * r],
  ])
}

/**
 * From the highest down: a disc, a triangle and a diamond, so that the shape tells them apart
 * without colour.
 */
function sign(square: Square, { index }: Icon): void {
  const { x, y, size, cx, cy } = square
  if (index === 2) disc(square)
  else if (index === 1)
    fillShape(square, [
      [cx, y],
      [x + size, y + size],
      [x, y + size],
    ])
  else
    fillShape(square, [
      [cx, y],
      [x + size, cy],
      [cx, y + size],
      [x, cy],
    ])
}

function symbol(square: Square, { index }: Icon): void {
  const { context, x, y, size, cx } = square
  const at = (across: number, down: number): Point => [x + across * size, y + down * size]
  // A tick, an exclamation mark and a cross, each as separate open lines. An index outside 0 to 2
  // draws nothing.
  const strokes: Record<number, Point[][]> = {
    2: [[at(0.1, 0.5), at(0.4, 0.85), at(0.9, 0.15)]],
    1: [
      [
        [cx, y + 1],
        [cx, y + 0.62 * size],
      ],
      [
        [cx, y + 0.82 * size],
        [cx, y + size],
      ],
    ],
    0: [
      [at(0.15, 0.15), at(0.85, 0.85)],
      [at(0.85, 0.15), at(0.15, 0.85)],
    ],
  }
  context.lineWidth = Math.max(1.5, size / 5)
  for (const points of strokes[index] ?? []) {
    trace(square, points)
    context.stroke()
  }
}

function flag(square: Square, { color }: Icon): void {
  const { context, x, y, size } = square
  context.fillStyle = POLE
  context.fillRect(x + 0.15 * size, y, Math.max(1, size / 10), size)
  // The pole has changed the fill colour, so the icon's own must be set again for the cloth.
  context.fillStyle = color
  fillShape(square, [
    [x + 0.25 * size, y],
    [x + size, y + 0.3 * size],
    [x + 0.25 * size, y + 0.6 * size],
  ])
}

function star(square: Square, { index }: Icon): void {
  const { context, x, y, size, cx, cy, r } = square
  // Ten points, 36 degrees apart, alternate between the outer and the inner radius. Taking off a
  // quarter turn puts the first tip at the top.
  const points = Array.from({ length: 10 }, (_, i): Point => {
    const radius = i % 2 ? 0.42 * r : r
    const angle = (i * Math.PI) / 5 - Math.PI / 2
    return [cx + radius * Math.cos(angle), cy + radius * Math.sin(angle)]
  })
  context.fillStyle = GOLD
  if (index > 0) {
    // The clip for the half star must end before the outline, which goes all the way round. Index
    // 0 skips the fill and shows the outline alone.
    context.save()
    if (index === 1) {
      context.beginPath()
      context.rect(x, y, size / 2, size)
      context.clip()
    }
    fillShape(square, points)
    context.restore()
  }
  context.strokeStyle = GOLD_LINE
  context.lineWidth = 1
  trace(square, points)
  context.closePath()
  context.stroke()
}

function quarters(square: Square, { index }: Icon): void {
  const { context, cx, cy, r } = square
  context.fillStyle = '#fff'
  disc(square)
  context.strokeStyle = DARK
  context.lineWidth = 1
  context.stroke()
  if (!index) return
  context.fillStyle = DARK
  context.beginPath()
  context.moveTo(cx, cy)
  // Starts at the top and runs clockwise by a quarter for each step: index 1 fills 90 degrees,
  // index 4 the whole disc.
  context.arc(cx, cy, r * 0.9, -Math.PI / 2, -Math.PI / 2 + (index * Math.PI) / 2)
  context.closePath()
  context.fill()
}

/** By the set's id without its number. */
const SHAPES: Readonly<Record<string, (square: Square, icon: Icon) => void>> = {
  arrows: arrow,
  arrowsGray: arrow,
  triangles: triangle,
  traffic: disc,
  signs: sign,
  symbols: symbol,
  flags: flag,
  stars: star,
  quarters,
}

/**
 * Only the two ends get green and red; both middle arrows of a set of four, at 1/3 and 2/3, are
 * amber.
 */
function colorOf(set: string, index: number, t: number): string {
  if (set === 'arrowsGray3') return GRAY
  if (set === 'traffic4' && index === 0) return DARK
  return t >= 0.99 ? GREEN : t <= 0.01 ? RED : AMBER
}

/** Paints one icon into the square whose top-left corner is given. */
export function drawCondIcon(
  context: CanvasRenderingContext2D,
  set: string,
  index: number,
  x: number,
  y: number,
  size: number,
): void {
  const { count } = iconSet(set)
  // "arrows3" and "arrows5" share the shape "arrows". A set whose shape is unknown paints nothing,
  // although iconSet would give it a count.
  const shape = set.replace(/\d+$/, '')
  if (!Object.hasOwn(SHAPES, shape)) return
  const t = count > 1 ? index / (count - 1) : 1
  const color = colorOf(set, index, t)
  const r = size / 2
  // Shapes change colours, line width and the origin freely; the restore at the end keeps that
  // from reaching the next drawing.
  context.save()
  context.fillStyle = color
  context.strokeStyle = color
  context.lineWidth = Math.max(1, size / 8)
  SHAPES[shape]({ context, x, y, size, cx: x + r, cy: y + r, r }, { index, t, color })
  context.restore()
}
