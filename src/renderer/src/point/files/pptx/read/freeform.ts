// Shapes that a deck has not, as pictures. A filled box in its place would cover its neighbours.

import { dataUrl, type XmlElement } from '../../../../office'
import { newId, type SlideElement } from '../../../model'
import { presetOutline } from '../../../outlines'
import { shapeNote } from '../drawnShapes'
import { PER_DEGREE, WHOLE } from '../units'
import { type Frame, rounded } from './frames'
import { all, attr, child, children, flag, lookUp, type Node, num } from './nodes'
import type { Source } from './source'

type Paint = Pick<SlideElement, 'fill' | 'line' | 'lineW'>
type Point = [x: number, y: number]

const COMMANDS: Record<string, string> = {
  moveTo: 'M',
  lnTo: 'L',
  quadBezTo: 'Q',
  cubicBezTo: 'C',
  close: 'Z',
}

/** A number of a path, or the guide that stands in its place. Not a number where that is unknown. */
type Measure = (node: Node, name: string) => number

/** Those that other programs write when they save a shape as a freely drawn one. */
const FORMULAS: Record<string, (x: number, y: number, z: number) => number> = {
  val: x => x,
  '*/': (x, y, z) => (x * y) / z,
  '+-': (x, y, z) => x + y - z,
  '+/': (x, y, z) => (x + y) / z,
  '?:': (x, y, z) => (x > 0 ? y : z),
  abs: x => Math.abs(x),
  max: (x, y) => Math.max(x, y),
  min: (x, y) => Math.min(x, y),
  pin: (x, y, z) => Math.max(x, Math.min(y, z)),
  sqrt: x => Math.sqrt(x),
}

function measureOf(properties: Node): Measure {
  const extent = child(properties, 'xfrm', 'ext')
  const [w, h] = [num(extent, 'cx') ?? Number.NaN, num(extent, 'cy') ?? Number.NaN]
  const known = new Map(Object.entries({ w, h, l: 0, t: 0, r: w, b: h, hc: w / 2, vc: h / 2 }))
  const termOf = (word = '') => known.get(word) ?? (word.trim() ? Number(word) : Number.NaN)
  for (const guide of all(child(properties, 'custGeom'), 'gd')) {
    const [formula = '', ...terms] = (attr(guide, 'fmla') ?? '').trim().split(/\s+/)
    const [x, y, z] = terms.map(termOf)
    known.set(attr(guide, 'name') ?? '', lookUp(FORMULAS, formula)?.(x, y, z) ?? Number.NaN)
  }
  return (node, name) => termOf(attr(node, name))
}

const PIECES = 4

/** As curves, which stay what they are where the box is stretched. */
function arcCurves(arc: XmlElement, [x, y]: Point, value: Measure): Point[] {
  const [wR, hR] = [value(arc, 'wR'), value(arc, 'hR')]
  const [start, sweep] = ['stAng', 'swAng'].map(name => ((value(arc, name) / PER_DEGREE) * Math.PI) / 180)
  /** Angles of a file are those that are seen, not those of the circle that was stretched. */
  const turnAt = (i: number) => {
    const angle = start + (sweep * i) / PIECES
    const turn = Math.atan2(wR * Math.sin(angle), hR * Math.cos(angle))
    return turn + 2 * Math.PI * Math.round((angle - turn) / (2 * Math.PI))
  }
  const [left, top] = [x - wR * Math.cos(turnAt(0)), y - hR * Math.sin(turnAt(0))]
  const near = (turn: number, by: number): Point => [
    left + wR * (Math.cos(turn) - by * Math.sin(turn)),
    top + hR * (Math.sin(turn) + by * Math.cos(turn)),
  ]
  return Array.from({ length: PIECES }, (_, i) => {
    const [from, to] = [turnAt(i), turnAt(i + 1)]
    const reach = (4 / 3) * Math.tan((to - from) / 4)
    return [near(from, reach), near(to, -reach), near(to, 0)]
  }).flat()
}

function pathData(path: XmlElement, extent: Node, { w, h }: Pick<Frame, 'w' | 'h'>, value: Measure): string {
  const sx = w / (num(path, 'w') || num(extent, 'cx') || 1)
  const sy = h / (num(path, 'h') || num(extent, 'cy') || 1)
  const scaled = ([x, y]: Point) => `${rounded(x * sx)} ${rounded(y * sy)}`
  let pen: Point = [0, 0]
  const steps = children(path).map(step => {
    const isArc = step.local === 'arcTo'
    const points = isArc
      ? arcCurves(step, pen, value)
      : children(step).map((pt): Point => [value(pt, 'x'), value(pt, 'y')])
    pen = points.at(-1) ?? pen
    return (isArc ? 'C' : (lookUp(COMMANDS, step.local) ?? '')) + points.map(scaled).join(' ')
  })
  return steps.join('')
}

/** The outline of a freely drawn shape that is one figure, all of it filled and drawn. */
export function freeOutline(
  properties: Node,
  { w, h }: Pick<Frame, 'w' | 'h'>,
  source: Pick<Source, 'takeRoom'>,
): Pick<SlideElement, 'path' | 'vw' | 'vh'> | undefined {
  const paths = children(child(properties, 'custGeom', 'pathLst'))
  const isWhole = paths.every(one => attr(one, 'fill') !== 'none' && flag(one, 'stroke') !== false)
  const extent = child(properties, 'xfrm', 'ext')
  const measure = measureOf(properties)
  const path = paths.map(one => pathData(one, extent, { w, h }, measure)).join('')
  if (!path || !isWhole || !w || !h || path.includes('NaN') || !source.takeRoom(path.length)) return undefined
  return { path, vw: w, vh: h }
}

/** Where the corners of a ready-made shape lie. */
export function guidesOf(geometry: Node): Record<string, number> | undefined {
  const guides = all(geometry, 'gd').flatMap((guide): [string, number][] => {
    const share = Number(/^val (-?\d+)$/.exec(attr(guide, 'fmla') ?? '')?.[1] ?? Number.NaN) / WHOLE
    return Number.isFinite(share) ? [[attr(guide, 'name') ?? '', share]] : []
  })
  return guides.length ? Object.fromEntries(guides) : undefined
}

/** How far a shape's corners lie outside its frame, such as the point of a callout or a line that goes round a box. */
function overhang(data: string, { w, h }: Frame): Point {
  const ends = [...data.matchAll(/[MLCA][^A-Z]*?(-?[\d.]+) (-?[\d.]+)(?=[A-Z]|$)/g)]
  const beyond = (at: number, side: number) =>
    ends.reduce((most, end) => Math.max(most, -Number(end[at]), Number(end[at]) - side), 0)
  return [beyond(1, w), beyond(2, h)]
}

const ARROWHEAD = 3 // times the line's width

const hasArrowhead = (properties: Node, end: 'headEnd' | 'tailEnd') =>
  !['none', undefined].includes(attr(child(properties, 'ln', end), 'type'))

export const hasArrowheads = (properties: Node): boolean =>
  hasArrowhead(properties, 'headEnd') || hasArrowhead(properties, 'tailEnd')

const arrowhead = (color: string) =>
  `<marker id="head" viewBox="0 0 3 3" refX="2.5" refY="1.5" markerWidth="${ARROWHEAD}" markerHeight="${ARROWHEAD}" orient="auto-start-reverse"><path d="M0 0L3 1.5L0 3Z" fill="${color}"/></marker>`

export const PATTERN = 'pattern'

/**
 * Nothing for another kind of shape, for one drawn with nothing, and for an outline made of formulas that are not known.
 * `pattern` stands in place of the fill's colour.
 */
export function freeformOf(
  properties: Node,
  frame: Frame,
  paint: Paint,
  source: Source,
  pattern?: string,
): SlideElement | undefined {
  const { line = 'none', lineW = 0 } = paint
  const fill = pattern ? `url(#${PATTERN})` : (paint.fill ?? 'none')
  const drawn = (data: string, isFilled: boolean, isStroked = true, ends = '') =>
    `<path d="${data}" fill="${isFilled ? fill : 'none'}" stroke="${isStroked ? line : 'none'}"${ends}/>`
  const measure = measureOf(properties)
  const paths = children(child(properties, 'custGeom', 'pathLst')).map(path =>
    drawn(
      pathData(path, child(properties, 'xfrm', 'ext'), frame, measure),
      attr(path, 'fill') !== 'none',
      flag(path, 'stroke') !== false,
    ),
  )
  const preset = child(properties, 'prstGeom')
  const ready = presetOutline(attr(preset, 'prst') ?? '', frame.w, frame.h, guidesOf(preset))
  const head = !!ready?.isOpen && hasArrowhead(properties, 'headEnd')
  const tail = !!ready?.isOpen && hasArrowhead(properties, 'tailEnd')
  const ends = (head ? ' marker-start="url(#head)"' : '') + (tail ? ' marker-end="url(#head)"' : '')
  const [overX, overY] = ready ? overhang(ready.data, frame) : [0, 0]
  if (ready) paths.push(drawn(ready.data, !ready.isOpen, true, ends))
  else if (pattern && !paths.length) paths.push(drawn(`M0 0H${frame.w}V${frame.h}H0Z`, true))
  if (!paths.length || !(pattern || paint.fill || paint.line) || paths.some(path => path.includes('NaN')))
    return undefined
  const margin = ends ? (lineW * ARROWHEAD) / 2 : lineW
  const [left, top] = [overX, overY].map(over => rounded(over + margin))
  const [w, h] = [rounded(frame.w + 2 * left), rounded(frame.h + 2 * top)]
  const box = `width="${w}" height="${h}" viewBox="${-left} ${-top} ${w} ${h}" preserveAspectRatio="none"`
  const pen = `stroke-width="${lineW}" stroke-linejoin="round" fill-rule="${ready?.rule ?? 'evenodd'}"`
  const geometry = preset ?? child(properties, 'custGeom')
  // Paths without a measure of their own fit one size only.
  const isMeasured = children(child(geometry, 'pathLst')).every(path => num(path, 'w') && num(path, 'h'))
  const look = { fill, line, lineW, head, tail, left: left / w, top: top / h }
  const note = geometry && isMeasured && !pattern ? shapeNote(geometry, look) : ''
  const content = note + (pattern ?? '') + (ends && arrowhead(line)) + paths.join('')
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" ${box} ${pen}>${content}</svg>`
  const src = dataUrl('image/svg+xml', new TextEncoder().encode(svg))
  if (!source.takeRoom(src.length)) return undefined
  return {
    id: newId(),
    kind: 'image',
    ...frame,
    x: rounded(frame.x - left),
    y: rounded(frame.y - top),
    w,
    h,
    src,
  }
}
