// Objects that the deck's file held and a deck does not: charts as they were drawn there, embedded objects, and clips that
// cannot be played here. They go back beside what the deck shows of them.

import { tag } from '../../../../office'
import type { SlideElement } from '../../../model'
import { chartFrame } from './chart'
import type { Identity, SlideContext } from './context'
import { clipXml, pictureXml, picXml } from './media'
import { graphicFrame } from './objects'

/** Undefined where there is none, or it no longer is what the element shows. */
export function carriedXml(slide: SlideContext, el: SlideElement, identity: Identity): string | undefined {
  const { carried } = slide.file
  const objects = carried?.deck.objects ?? {}
  const object = el.carried && Object.hasOwn(objects, el.carried) ? objects[el.carried] : undefined
  if (!carried || !object || el.kind !== 'image' || !carried.has(object.part)) return undefined
  if (object.kind === 'chart') {
    if (object.was !== el.drawing) return undefined
    return chartFrame(slide, el, identity, carried.need(object.part))
  }
  if (object.kind === 'clip') {
    const kind = object.relationship === 'audio' ? 'audio' : 'video'
    return clipXml(slide, el, identity, carried.need(object.part), kind)
  }
  if (object.kind === 'picture') return picXml(slide, el, identity, carried.need(object.part))
  const inside = { ...identity, id: 0 }
  const picture = object.picture
    ? picXml(slide, el, inside, carried.need(object.picture))
    : pictureXml(slide, el, inside)
  if (!picture) return undefined
  const link = slide.relate(object.relationship ?? 'oleObject', carried.need(object.part))
  const attributes = {
    name: identity.name,
    'r:id': link,
    imgW: object.width,
    imgH: object.height,
    progId: object.program,
  }
  const content = tag('p:oleObj', attributes, `<p:embed/>${picture}`)
  return graphicFrame(slide, el, identity, OLE, content)
}

const OLE = 'http://schemas.openxmlformats.org/presentationml/2006/ole'
