// Graphic frames: tables, charts, diagrams that were never drawn, and objects of other programs.

import type { XmlElement } from '../../../../office'
import { newId, type SlideElement } from '../../../model'
import { notedLook, readChart } from './charts'
import { undrawnDiagram } from './diagrams'
import { readEmbedded } from './embedded'
import { type Frame, frameOf, type Mapping } from './frames'
import { child, contentOf, lookUp, num } from './nodes'
import { objectProps, ownOf } from './objectProps'
import type { SlideScope } from './scope'
import type { Loss } from './source'
import { notedLooks, readTable } from './tables'

type Read = (
  content: XmlElement,
  frame: Frame,
  scope: SlideScope,
  mapping: Mapping,
) => (Partial<SlideElement> & Pick<SlideElement, 'kind'>) | undefined

/** By the element that the frame holds. */
const READERS: Record<string, { read: Read; loss: Loss }> = {
  tbl: { read: readTable, loss: 'tables' },
  chart: { read: readChart, loss: 'charts' },
  relIds: { read: undrawnDiagram, loss: 'diagrams' },
  oleObj: { read: readEmbedded, loss: 'embedded' },
}

export function readGraphicFrame(object: XmlElement, mapping: Mapping, scope: SlideScope): SlideElement[] {
  const content = contentOf(child(object, 'graphic', 'graphicData'))[0]
  const reader = lookUp(READERS, content?.local)
  const frame = frameOf(child(object, 'xfrm'), mapping)
  const el = frame && reader?.read(content, frame, scope, mapping)
  if (!el) scope.source.losses.add(reader?.loss ?? 'embedded')
  if (el && scope.carrying.isMade(scope.part.name)) {
    if (el.table) Object.assign(el.table, notedLooks(object, el.table))
    if (el.drawing) Object.assign(el, notedLook(object, el.drawing))
  }
  if (el?.table) el.rot = num(ownOf(object), 'rot') ?? frame?.rot
  return el ? [{ id: newId(), ...frame, ...objectProps(object, scope), ...el }] : []
}
