// Strokes as SVG: the smoothed path, and the look of each kind of pen.

import { type Box, boundsOf, ellipseOf, pairsOf, scaledPoints } from './geometry'
import type { InkSpec, PenSpec } from './records'

/** Markup: the definitions that the look needs, and the attributes of the stroke's element. */
export interface PenStyle {
  defs: string
  attrs: string
}

/** `flat` holds x and y in turn, each multiplied by `k`. */
export function smoothPath(flat: readonly number[], k = 1): string {
  const points = pairsOf(flat)
  if (!points.length) return ''
  const at = (x: number, y: number) => `${(x * k).toFixed(1)} ${(y * k).toFixed(1)}`
  const start = `M${at(...points[0])}`
  if (points.length === 1) return `${start} l0.01 0` // round caps make a dot of it
  const curves = points.slice(1, -1).map(([x, y], i) => {
    const [nextX, nextY] = points[i + 2]
    return `Q${at(x, y)} ${at((x + nextX) / 2, (y + nextY) / 2)}`
  })
  return [start, ...curves, `L${at(...points[points.length - 1])}`].join(' ')
}

/**
 * `id` keeps the definitions of one drawing apart from another's. They are laid over `box`, the stroke's bounds, or else
 * over the whole drawing: in units of the stroke's own bounds, one that is exactly level would not be painted.
 */
export function penStyle(pen: PenSpec, id = 'g', box?: Box): PenStyle {
  const color = pen.color.replace(/[^#A-Za-z0-9(),.% -]/g, '')
  const width = Number(pen.width) || 0
  const line = (stroke: string, cap: string) =>
    `stroke="${stroke}" stroke-width="${width}" stroke-linecap="${cap}" stroke-linejoin="round"`
  const pad = width + 2
  const [x, y] = box ? [box.left - pad, box.top - pad] : [0, 0]

  if (pen.kind === 'highlighter') return { defs: '', attrs: `${line(color, 'square')} stroke-opacity="0.45"` }
  if (pen.kind === 'pencil') {
    const region = box
      ? ` x="${x}" y="${y}" width="${box.right + pad - x}" height="${box.bottom + pad - y}"`
      : ''
    return {
      defs:
        `<filter id="pencil${id}" filterUnits="userSpaceOnUse"${region}>` +
        '<feTurbulence type="fractalNoise" baseFrequency="1.2" numOctaves="1"/>' +
        '<feDisplacementMap in="SourceGraphic" scale="1.2"/></filter>',
      attrs: `${line(color, 'round')} stroke-opacity="0.85" filter="url(#pencil${id})"`,
    }
  }
  if (pen.kind === 'galaxy') {
    const [x2, y2] = box ? [box.right + pad, box.bottom + pad] : ['100%', '100%']
    const stops = [
      [0, '#1e1b4b'],
      [0.35, color],
      [0.7, '#0ea5e9'],
      [1, '#ec4899'],
    ].map(([offset, stop]) => `<stop offset="${offset}" stop-color="${stop}"/>`)
    return {
      defs:
        `<linearGradient id="galaxy${id}" gradientUnits="userSpaceOnUse" x1="${x}" y1="${y}" x2="${x2}" y2="${y2}">` +
        `${stops.join('')}</linearGradient>`,
      attrs: line(`url(#galaxy${id})`, 'round'),
    }
  }
  return { defs: '', attrs: line(color, 'round') }
}

function elementOf({ shape }: InkSpec, flat: readonly number[]): string {
  const points = pairsOf(flat)
  const [a, b] = points
  if (shape === 'ellipse' && b) {
    const { cx, cy, rx, ry } = ellipseOf(a, b)
    return `ellipse cx="${cx}" cy="${cy}" rx="${rx}" ry="${ry}"`
  }
  if (shape === 'line' && b) return `line x1="${a[0]}" y1="${a[1]}" x2="${b[0]}" y2="${b[1]}"`
  if (shape === 'polygon') return `polygon points="${points.join(' ')}"`
  return `path d="${smoothPath(flat)}"`
}

const painted = (element: string, { defs, attrs }: PenStyle) =>
  `${defs && `<defs>${defs}</defs>`}<${element} fill="none" ${attrs}/>`

/** A whole SVG document of `w` × `h` px. Drawings that stand in one page as markup each need an `id` of their own. */
export function inkSvg(spec: InkSpec, w: number, h: number, id = 'g'): string {
  const points = scaledPoints(spec, w, h)
  const style = penStyle(spec.pen, id, points.length > 1 ? boundsOf(points) : undefined)
  return (
    `<svg xmlns="http://www.w3.org/2000/svg" width="${w}" height="${h}" viewBox="0 0 ${w} ${h}" overflow="visible">` +
    `${painted(elementOf(spec, points), style)}</svg>`
  )
}

/** What stands inside an `svg` element while the pen still moves. */
export function liveStroke(pen: PenSpec, points: readonly number[]): string {
  if (points.length < 2) return ''
  return painted(`path d="${smoothPath(points)}"`, penStyle(pen, 'live', boundsOf(points)))
}
