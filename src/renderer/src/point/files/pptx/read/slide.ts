// One slide: its background, its objects, its notes and its motion.

import { mix, type SlideData, STAGE_H, WHITE } from '../../../model'
import { opacityOf, opaque, schemeColor } from './colors'
import { type Fill, fillIn, type Look, styleFill } from './fills'
import { frameOf } from './frames'
import { all, child, flag, type Node, nearest } from './nodes'
import { readObjects } from './objects'
import { plainTextOf } from './paragraphs'
import type { DeckScope, SlideScope } from './scope'
import { type Part, relatedPart, type Source } from './source'
import { ownColorMap, phOf, readTemplate, type Template } from './template'
import { readTiming } from './timing'
import { readTransition } from './transition'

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
  readObjects(child(root, 'cSld', 'spTree'), { mapping: fit.mapping }, scope)
  if (relatedPart(part, 'comments')) source.losses.add('comments')
  const anims = readTiming(root, scope.elsByShape)
  return {
    id: slideIds[place],
    layout: 'blank',
    els: scope.els,
    bg: bg.color,
    notes: notesOf(part, source),
    narration: scope.narration,
    hidden: flag(root, 'show') === false || undefined,
    transition: readTransition(part, source),
    anims: anims.length ? anims : undefined,
  }
}
