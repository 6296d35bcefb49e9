// Diagrams. The file has each of them ready drawn, as a group of shapes with their words.

import { renderDrawing, type SmartArtSpec } from '../../../../drawing'
import type { XmlElement } from '../../../../office'
import { type Frame, frameOf, type Mapping } from './frames'
import { all, child, first, type Node, prefixed } from './nodes'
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
