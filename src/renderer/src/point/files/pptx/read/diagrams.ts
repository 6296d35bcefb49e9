// Diagrams. The file has each of them ready drawn, as a group of shapes with their words.

import { renderDrawing, type SmartArtSpec } from '../../../../drawing'
import type { XmlElement } from '../../../../office'
import type { Box } from '../../../model'
import { type Frame, frameOf, type Mapping } from './frames'
import { all, child, children, first, type Node, prefixed } from './nodes'
import { plainTextOf } from './paragraphs'
import type { SlideScope } from './scope'
import type { Part } from './source'

interface Drawn {
  tree: Node
  part: Part
  mapping: Mapping
}

/** Undefined for other frames, and for a diagram that was never drawn. */
export function diagramIn(
  object: XmlElement,
  mapping: Mapping,
  { part, source }: SlideScope,
): Drawn | undefined {
  const ids = child(object, 'graphic', 'graphicData', 'relIds')
  const place = frameOf(child(object, 'xfrm'), { ...mapping, turned: [] })
  if (!ids || !place) return undefined
  const data = source.part(part.related.get(prefixed(ids, 'dm') ?? '')?.target)
  const drawings = [...part.related.values()].filter(({ kind }) => kind === 'diagramDrawing')
  const named = part.related.get(first(data.root, 'dataModelExt')?.attributes.relId ?? '')
  const drawing = source.part((named ?? (drawings.length === 1 ? drawings[0] : undefined))?.target)
  const tree = child(drawing.root, 'spTree')
  return tree && { tree, part: drawing, mapping: { ...mapping, x: place.x, y: place.y } }
}

const AS_DRAWN: Mapping = { x: 0, y: 0, sx: 1, sy: 1 }

const holds = (box: Box, x: number, y: number) =>
  x >= box.x && x <= box.x + box.w && y >= box.y && y <= box.y + box.h

/** The shapes that others lie on, with their words beside these: a shape of the deck has its words in its middle. */
export function bearersIn(tree: Node): Set<XmlElement> {
  const shapes = children(tree, 'sp').map(object => ({
    object,
    box: frameOf(child(object, 'spPr', 'xfrm'), AS_DRAWN),
    words: frameOf(child(object, 'txXfrm'), AS_DRAWN),
  }))
  const bearing = shapes.filter(({ box, words }, i) => {
    if (!box || box.rot || !words || holds(words, box.x + box.w / 2, box.y + box.h / 2)) return false
    return shapes
      .slice(i + 1)
      .some(({ box: on }) => on && holds(box, on.x, on.y) && holds(box, on.x + on.w, on.y + on.h))
  })
  return new Set(bearing.map(({ object }) => object))
}

/** Its words, in a diagram of the deck's own. */
export function undrawnDiagram(ids: XmlElement, _frame: Frame, { part, source }: SlideScope) {
  const data = source.part(part.related.get(prefixed(ids, 'dm') ?? '')?.target)
  const items = all(data.root, 'pt')
    .map(point => plainTextOf(child(point, 't')).trim())
    .filter(Boolean)
  if (!items.length) return undefined
  const spec: SmartArtSpec = { kind: 'smartart', layout: 'list', items }
  return { kind: 'image', src: renderDrawing(spec).src, drawing: JSON.stringify(spec) } as const
}
