// Colours of a file that run into each other, as SVG.

import { tag, type XmlElement } from '../../../../office'
import { WHITE } from '../../../model'
import { PER_DEGREE, WHOLE } from '../units'
import { colorIn, opacityOf, opaque } from './colors'
import type { Look } from './fills'
import { all, child, num } from './nodes'

export interface Gradient {
  xml: string
  /** The outermost. */
  ends: [string, string]
}

/** Over an area of w × h; undefined where no colours are named. */
export function gradientOf(
  node: XmlElement,
  { w, h }: { w: number; h: number },
  id: string,
  look: Look,
  given?: string,
): Gradient | undefined {
  const stops = all(node, 'gs')
    .map(stop => ({ at: (num(stop, 'pos') ?? 0) / WHOLE, color: colorIn(stop, look, given) ?? WHITE }))
    .sort((a, b) => a.at - b.at)
  if (!stops.length) return undefined
  const marks = stops.map(({ at, color }) =>
    tag('stop', {
      offset: String(at),
      'stop-color': opaque(color),
      'stop-opacity': String(opacityOf(color)),
    }),
  )
  const ends: Gradient['ends'] = [stops[0].color, stops.at(-1)!.color]
  const shared = { id, gradientUnits: 'userSpaceOnUse' }
  const path = child(node, 'path')
  if (path) {
    const middle = child(path, 'fillToRect')
    const [x, y] = [((num(middle, 'l') ?? 0) / WHOLE) * w, ((num(middle, 't') ?? 0) / WHOLE) * h]
    const r = Math.hypot(Math.max(x, w - x), Math.max(y, h - y))
    return { xml: tag('radialGradient', { ...shared, cx: x, cy: y, r }, marks.join('')), ends }
  }
  const angle = ((num(child(node, 'lin'), 'ang') ?? 0) / PER_DEGREE / 180) * Math.PI
  const [dx, dy] = [Math.cos(angle), Math.sin(angle)]
  const half = (Math.abs(w * dx) + Math.abs(h * dy)) / 2
  const line = { x1: w / 2 - dx * half, y1: h / 2 - dy * half, x2: w / 2 + dx * half, y2: h / 2 + dy * half }
  return { xml: tag('linearGradient', { ...shared, ...line }, marks.join('')), ends }
}
