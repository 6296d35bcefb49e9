// Objects of other programs, such as a sheet inside a slide: the picture that the file has of them is shown.

import type { XmlElement } from '../../../../office'
import type { Frame } from './frames'
import { all, attr, first, type Node, prefixed } from './nodes'
import { pictureOf, standIn } from './pictures'
import type { SlideScope } from './scope'
import { relatedPart } from './source'

/** Files of the older form have the pictures in a drawing of their own. */
function oldPicture(
  object: XmlElement,
  { part, source }: SlideScope,
): { fill: Node; part: SlideScope['part'] } | undefined {
  const drawing = source.part(relatedPart(part, 'vmlDrawing'))
  const shape = all(drawing.root, 'shape').find(each =>
    [attr(each, 'id'), prefixed(each, 'spid')].includes(attr(object, 'spid')),
  )
  const embed = prefixed(first(shape, 'imagedata'), 'relid')
  const blip = { name: 'a:blip', local: 'blip', attributes: { 'r:embed': embed ?? '' }, children: [] }
  return embed ? { fill: { ...blip, children: [blip] }, part: drawing } : undefined
}

export function readEmbedded(object: XmlElement, frame: Frame, scope: SlideScope) {
  const { part, source, carrying } = scope
  const file = part.related.get(prefixed(object, 'id') ?? '')
  const inside = first(object, 'blipFill')
  const old = inside ? undefined : oldPicture(object, scope)
  const [fill, place] = [inside ?? old?.fill, old ? { ...scope, part: old.part } : scope]
  const shown = pictureOf(fill, frame, place, { loss: scope.isArtwork ? undefined : 'framedPicture' })
  const unseen = shown ? undefined : standIn(fill, frame, place, attr(object, 'name'))
  if (!shown && !unseen) return undefined
  const isKept = file && !file.external && source.has(file.target)
  if (!isKept) source.losses.add('linked')
  const carried = isKept
    ? carrying.keep({
        kind: 'embedded',
        part: file.target,
        relationship: file.kind,
        program: attr(object, 'progId'),
        width: attr(object, 'imgW'),
        height: attr(object, 'imgH'),
        picture: unseen?.picture,
      })
    : undefined
  return { ...(shown ?? { kind: 'image' as const, src: unseen?.src }), carried }
}
