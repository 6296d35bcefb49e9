// Shapes of a file that a deck shows as pictures. Each picture holds the shape's geometry, so that it goes back as a shape.

import { type Cleaners, flag, NEEDED, recordWith, text, within } from '../../../../../common/cleaning'
import { elementXml, escapeXml, parseXml, readDataUrl, tag, textIn, type XmlElement } from '../../../office'
import type { SlideElement } from '../../model'
import { color } from '../../model/safeValues'

export interface DrawnShape {
  geometry: string // markup of the file
  fill: string
  line: string
  lineW: number
  /** Arrowheads where the line begins and ends. */
  head?: boolean
  tail?: boolean
  /** Of the picture's width and height, on each side: what lies outside the shape's frame. */
  left: number
  top: number
}

const SVG = 'data:image/svg+xml;'
/** Of a picture's address. Longer ones reach the writer as bytes. */
export const SHORT_ADDRESS = 2 ** 16
const PREFIXED = /<(?!\/?a:)|\s\w+:\w+=/ // what a geometry has not, such as a link to another part

const cleaners: Cleaners<DrawnShape> = {
  geometry: text,
  fill: color,
  line: color,
  lineW: within(0, 1000),
  head: flag,
  tail: flag,
  left: within(0, 0.5),
  top: within(0, 0.5),
}
const clean = recordWith<DrawnShape>(cleaners, {
  geometry: NEEDED,
  fill: NEEDED,
  line: NEEDED,
  lineW: NEEDED,
  left: NEEDED,
  top: NEEDED,
})

/** For the inside of the picture. */
export function shapeNote(geometry: XmlElement, look: Omit<DrawnShape, 'geometry'>): string {
  const markup = elementXml(geometry)
  if (markup.length > SHORT_ADDRESS / 4 || PREFIXED.test(markup)) return ''
  return tag('metadata', {}, escapeXml(JSON.stringify({ geometry: markup, ...look })))
}

/** Undefined once the picture was changed, or has got a border of its own. */
export function drawnShapeOf({ kind, src = '', line, drawing }: SlideElement): DrawnShape | undefined {
  if (kind !== 'image' || line || drawing || !src.startsWith(SVG) || src.length > SHORT_ADDRESS)
    return undefined
  const markup = new TextDecoder().decode(readDataUrl(src)?.bytes)
  const note = /<metadata>[^<]*<\/metadata>/.exec(markup)?.[0]
  if (!note) return undefined
  try {
    const shape = clean(JSON.parse(textIn(parseXml(note))))
    if (!shape || PREFIXED.test(shape.geometry)) return undefined
    const geometry = parseXml(shape.geometry)
    const isGeometry = geometry.name === 'a:prstGeom' || geometry.name === 'a:custGeom'
    return isGeometry ? { ...shape, geometry: elementXml(geometry) } : undefined
  } catch {
    return undefined // a picture of another program
  }
}
