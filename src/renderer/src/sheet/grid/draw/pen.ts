// The pen: the canvas's context with the few strokes that a drawing repeats, and a cache of text widths.

import { ensureFonts } from '../../../fonts'
import type { Box } from '../props'

export type Context = CanvasRenderingContext2D
export type Point = readonly [x: number, y: number]

/** By font and text. */
const widths = new Map<string, Map<string, number>>()
const MOST_FONTS = 200
const MOST_TEXTS = 20_000

/** For when fonts have arrived. */
export function forgetWidths(): void {
  widths.clear()
}

const families = new Set<string>()

/** A font of the catalogue is fetched when a cell first shows it. */
export function needFamily(family: string): void {
  if (families.has(family)) return
  families.add(family)
  ensureFonts([family])
}

/** Setting a canvas's font is slow even when it stays the same, and so is measuring. */
export class Pen {
  readonly g: Context
  private font = ''
  private known = new Map<string, number>()

  constructor(g: Context) {
    this.g = g
  }

  setFont(font: string): void {
    if (font === this.font) return
    this.g.font = this.font = font
    if (widths.size > MOST_FONTS) widths.clear()
    this.known = widths.get(font) ?? new Map()
    widths.set(font, this.known)
  }

  readonly width = (text: string): number => {
    let width = this.known.get(text)
    if (width === undefined) {
      if (this.known.size > MOST_TEXTS) this.known.clear()
      this.known.set(text, (width = this.g.measureText(text).width))
    }
    return width
  }

  readonly widthIn = (text: string, font: string): number => {
    this.setFont(font)
    return this.width(text)
  }

  measureText(text: string): { width: number } {
    return { width: this.width(text) }
  }

  /** Whatever is set on the context meanwhile is taken back. */
  clipped({ x, y, w, h }: Box, draw: () => void): void {
    const { g, font, known } = this
    g.save()
    g.beginPath()
    g.rect(x, y, w, h)
    g.clip()
    draw()
    g.restore()
    this.font = font
    this.known = known
  }
}

/** The middle of the pixel that a line of width 1 at this place fills. */
export const crisp = (at: number) => Math.round(at) + 0.5

export const inset = ({ x, y, w, h }: Box, by: number): Box => ({
  x: x + by,
  y: y + by,
  w: w - 2 * by,
  h: h - 2 * by,
})

export function snapped({ x, y, w, h }: Box): Box {
  const [left, top] = [Math.round(x), Math.round(y)]
  return { x: left, y: top, w: Math.round(x + w) - left, h: Math.round(y + h) - top }
}

export function fillBox(g: Context, { x, y, w, h }: Box, color: string): void {
  g.fillStyle = color
  g.fillRect(x, y, w, h)
}

export function setStroke(g: Context, color: string, width: number, dash: number[] = []): void {
  g.strokeStyle = color
  g.lineWidth = width
  g.setLineDash(dash)
}

/** Along the gridlines around the box. */
export function outline(g: Context, box: Box): void {
  const { x, y, w, h } = snapped(box)
  const shift = g.lineWidth % 2 ? 0.5 : 0
  g.strokeRect(x + shift, y + shift, w, h)
}

export function trace(g: Context, points: readonly Point[]): void {
  g.beginPath()
  for (const [x, y] of points) g.lineTo(x, y)
}

export function strokeLine(g: Context, ...points: Point[]): void {
  trace(g, points)
  g.stroke()
}

export function fillShape(g: Context, color: string, points: readonly Point[]): void {
  g.fillStyle = color
  trace(g, points)
  g.fill()
}

export function fillDot(g: Context, color: string, [x, y]: Point, radius: number): void {
  g.fillStyle = color
  g.beginPath()
  g.arc(x, y, radius, 0, 2 * Math.PI)
  g.fill()
}
