// Copies of objects that came with the file: they get the XML of the one that they were copied from.
import { edited, elementsIn, parseXml, spansOf, type XmlElement } from '../../../../office'
import type { SlideElement } from '../../../model'
import { child } from '../read/nodes'
import { phOf } from '../read/template'
import { changesOf, objectEdits, type Scene } from './object'
import type { ReadSlide } from './record'

/** The slide that has it, as it came. */
export interface Origin {
  slide: ReadSlide
  source: string
  /** It is the slide on which the copy stands. */
  isHere: boolean
}

const OBJECTS = ['sp', 'pic', 'cxnSp', 'graphicFrame']
const LINKS = /\sr:(?!id="")\w+="/ // to other parts: another slide has them under other names

/** Nothing for objects that are more than one element, or that another slide cannot have. */
export function copiedObject(
  scene: Scene,
  { slide, source, isHere }: Origin,
  copy: { record: SlideElement; el: SlideElement },
  id: number,
): string | undefined {
  const was = slide.slide.els.find(one => one.id === copy.el.from)
  const place = was && slide.places[was.id]
  if (!was || !place || Object.values(slide.places).filter(one => one === place).length > 1) return undefined
  const root = parseXml(source)
  const path = [child(root, 'cSld', 'spTree')!]
  for (const step of place.split('/').slice(1)) path.push(elementsIn(path.at(-1)!)[Number(step)])
  const object: XmlElement | undefined = path.at(-1)
  if (!object || path.length > 2 || !OBJECTS.includes(object.local)) return undefined
  const spans = spansOf(source, root)
  const { start, end } = spans.get(object)!
  // A chart is for one frame alone, and so is a place of the layout.
  const isBound = LINKS.test(source.slice(start, end))
  if ((isBound && (!isHere || object.local === 'graphicFrame')) || phOf(object)) return undefined
  const fields = changesOf(was, copy.record).filter(field => field !== 'id')
  const own = { ...scene, source, spans, frames: slide.frames }
  const edits = objectEdits(own, path, { was, is: copy.record, el: copy.el, fields, nth: 0 })
  if (!edits) return undefined
  const xml = edited(source.slice(0, end), edits).slice(start)
  return xml.replace(/<p:cNvPr\b[^>]*>/, tag => tag.replace(/(\sid=")[^"]*/, `$1${id}`))
}
