// One slide: its background, its objects, its notes and its motion.

import type { XmlElement } from '../../../../office'
import { mix, type SlideData, type SlideElement, STAGE_H, WHITE } from '../../../model'
import { opacityOf, opaque, schemeColor } from './colors'
import { type Fill, fillIn, type Look, styleFill } from './fills'
import { frameOf, groupMapping, type Mapping } from './frames'
import { all, attr, child, contentOf, flag, lookUp, type Node, nearest } from './nodes'
import { identityOf } from './objectProps'
import { plainTextOf } from './paragraphs'
import { readPicture } from './pictures'
import type { DeckScope, SlideScope } from './scope'
import { readShape } from './shapes'
import { type Part, relatedPart, type Source } from './source'
import { readGraphicFrame } from './tables'
import { ownColorMap, phOf, readTemplate, type Template } from './template'
import { readTiming } from './timing'
import { readTransition } from './transition'

/** What a group hands down to its members. */
interface Group {
  mapping: Mapping
  fill?: Fill
  hidden?: boolean
}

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

function walk(tree: Node, group: Group, scope: SlideScope): void {
  for (const object of contentOf(tree)) {
    if (object.local === 'grpSp') {
      const properties = child(object, 'grpSpPr')
      const inner = {
        mapping: groupMapping(child(properties, 'xfrm'), group.mapping),
        fill: fillIn(properties, scope.look) ?? group.fill,
        hidden: group.hidden || flag(identityOf(object), 'hidden'),
      }
      walk(object, inner, scope)
      continue
    }
    const els = lookUp(OBJECT_READERS, object.local)?.(object, group.mapping, scope, group.fill) ?? []
    const identity = identityOf(object)
    if (group.hidden || flag(identity, 'hidden')) for (const el of els) el.hide = true
    scope.els.push(...els)
    const shapeId = attr(identity, 'id')
    if (shapeId && els.length) scope.elsByShape.set(shapeId, els.map(({ id }) => id).reverse())
  }
}

function bgOf(slide: Node, { backgrounds }: Template, look: Look): Fill {
  const fill = nearest(
    [child(slide, 'cSld', 'bg'), ...backgrounds],
    bg => fillIn(child(bg, 'bgPr'), look) ?? styleFill(child(bg, 'bgRef'), look),
  )
  // The theme's words were chosen for its background colour, which stands in for a picture.
  const color = fill?.color ?? (fill?.picture ? schemeColor('bg1', look) : undefined)
  return { ...fill, color: color && mix(WHITE, opaque(color), opacityOf(color)) }
}

function notesOf(slide: Part, source: Source): string | undefined {
  const name = relatedPart(slide, 'notesSlide')
  if (!name) return undefined
  const { root } = source.part(name)
  if (!root) source.losses.add('notes')
  const body = all(root, 'sp').findLast(shape => phOf(shape)?.type === 'body')
  return plainTextOf(child(body, 'txBody')).trim() || undefined
}

function templateOf(slide: Part, { source, presentation, templates }: DeckScope): Template {
  const layout = relatedPart(slide, 'slideLayout')
  if (!templates.has(layout)) templates.set(layout, readTemplate(source, presentation, layout))
  return templates.get(layout)!
}

export function readSlide(part: Part, place: number, deck: DeckScope): SlideData {
  const { source, fit, slideIds } = deck
  const { root } = part
  const template = templateOf(part, deck)
  const look = { ...template.look, map: ownColorMap(root) ?? template.look.map }
  const bg = bgOf(root, template, look)
  if (bg.picture) source.losses.add('pictureBackground')
  const scope: SlideScope = {
    ...deck,
    part,
    place,
    template,
    look,
    bg: bg.color ?? WHITE,
    els: [],
    elsByShape: new Map(),
    roughAreas: bg.rough
      ? [{ x: 0, y: 0, w: fit.stageW, h: STAGE_H }]
      : template.artwork.flatMap(xfrm => frameOf(xfrm, fit.mapping) ?? []),
    roughEls: new Set(),
  }
  walk(child(root, 'cSld', 'spTree'), { mapping: fit.mapping }, scope)
  if (relatedPart(part, 'comments')) source.losses.add('comments')
  const anims = readTiming(root, scope.elsByShape)
  return {
    id: slideIds[place],
    layout: 'blank',
    els: scope.els,
    bg: bg.color,
    notes: notesOf(part, source),
    hidden: flag(root, 'show') === false || undefined,
    transition: readTransition(part, source),
    anims: anims.length ? anims : undefined,
  }
}
