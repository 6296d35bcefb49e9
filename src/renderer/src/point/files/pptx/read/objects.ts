// The objects of a slide in their order, out of the groups that hold them.

import type { XmlElement } from '../../../../office'
import type { SlideElement } from '../../../model'
import { bearersIn, diagramIn } from './diagrams'
import { type Fill, fillIn } from './fills'
import { groupMapping, type Mapping } from './frames'
import { readGraphicFrame } from './graphicFrames'
import { attr, child, children, contentOf, flag, lookUp, type Node } from './nodes'
import { identityOf, ownOf } from './objectProps'
import { readPicture } from './pictures'
import type { SlideScope } from './scope'
import { readShape } from './shapes'
import { phOf } from './template'

/** What a group hands down to its members. */
interface Group {
  mapping: Mapping
  fill?: Fill
  hidden?: boolean
  /** Of a master or a layout, whose placeholders are not seen. */
  isArtwork?: boolean
  /** Where it stands in the slide's tree, as the numbers of the children that lead to it. */
  place?: string
  /** What stands in alternate content or in a diagram has the place of the whole. */
  isWhole?: boolean
}

/** The objects with their places. */
const placedIn = (tree: Node, { place = '', isWhole }: Group): [XmlElement, string, boolean][] =>
  children(tree).flatMap((each, i) => {
    const own = isWhole ? place : `${place}/${i}`
    const isAlternate = each.local === 'AlternateContent'
    const objects = isAlternate ? contentOf({ ...each, local: '', children: [each] }) : [each]
    return objects.map((object): [XmlElement, string, boolean] => [object, own, !!isWhole || isAlternate])
  })

/** The object's own element comes last. */
type ObjectReader = (
  object: XmlElement,
  mapping: Mapping,
  scope: SlideScope,
  groupFill?: Fill,
) => SlideElement[]

const OBJECT_READERS: Record<string, ObjectReader> = {
  sp: readShape,
  cxnSp: readShape,
  pic: readPicture,
  graphicFrame: readGraphicFrame,
}

export function readObjects(tree: Node, group: Group, scope: SlideScope): void {
  for (const [object, place, isWhole] of placedIn(tree, group)) {
    if (group.isArtwork && phOf(object)) continue
    const before = scope.els.length
    // Other programs hide what only this one can show.
    const own = ownOf(object)
    const isHidden = attr(own, 'kind') === 'camera' ? flag(own, 'hidden') : flag(identityOf(object), 'hidden')
    const hidden = group.hidden || isHidden
    const diagram = object.local === 'graphicFrame' && diagramIn(object, group.mapping, scope)
    if (object.local === 'grpSp') {
      const properties = child(object, 'grpSpPr')
      const mapping = groupMapping(child(properties, 'xfrm'), group.mapping)
      readObjects(
        object,
        { ...group, mapping, fill: fillIn(properties, scope.look) ?? group.fill, hidden, place, isWhole },
        scope,
      )
    } else if (diagram) {
      readObjects(
        diagram.tree,
        { mapping: diagram.mapping, hidden, place, isWhole: true },
        { ...scope, part: diagram.part, elsByShape: new Map(), bearers: bearersIn(diagram.tree) },
      )
    } else {
      const els = lookUp(OBJECT_READERS, object.local)?.(object, group.mapping, scope, group.fill) ?? []
      if (hidden) for (const el of els) el.hide = true
      scope.els.push(...els)
    }
    // Whatever moves the object moves all that it became.
    const els = scope.els.slice(before)
    for (const { id } of els) if (!scope.places.has(id)) scope.places.set(id, place)
    const shapeId = attr(identityOf(object), 'id')
    if (shapeId && els.length) scope.elsByShape.set(shapeId, els.map(({ id }) => id).reverse())
  }
}
