// The names of floating objects.

import { COMMA, trAs } from '../../../i18n'
import type { IconName } from '../../../ui'
import type { SheetController } from '../../commands'
import type { SheetObject } from '../../model/records'
import { stackOf } from '../../objects'
import { selectionIds } from './selection'

interface KindName {
  label: string
  en?: string
  icon: IconName
}

const KIND_NAMES: Record<SheetObject['kind'], KindName> = {
  picture: { label: 'صورة', en: 'Picture', icon: 'image' },
  drawing: { label: 'شكل', en: 'Shape', icon: 'shapes' },
  chart: { label: 'مخطط', en: 'Chart', icon: 'chart' },
  map: { label: 'خريطة', icon: 'map' },
  slicer: { label: 'أداة تقسيم', icon: 'slicer' },
  timeline: { label: 'مخطط زمني', icon: 'timeline' },
  ink: { label: 'حبر', icon: 'pen' },
}

export const kindOf = ({ kind }: SheetObject): KindName =>
  Object.hasOwn(KIND_NAMES, kind) ? KIND_NAMES[kind] : { label: 'كائن', icon: 'square' }

/** `index` is its place in the stack, from 0 at the bottom. */
export function objectName(object: SheetObject, index: number): string {
  const { label, en } = kindOf(object)
  return object.name || `${trAs(label, en)} ${index + 1}`
}

/** The selected objects with what they show, for those who only hear them; empty when there are none. */
export function selectionWords(ctl: SheetController): string {
  const ids = selectionIds(ctl)
  if (!ids.length) return ''
  const words = stackOf(ctl.sheet).flatMap(([id, object], index) => {
    if (!ids.includes(id)) return []
    const shown = object.alt || object.chart?.title
    return shown ? `${objectName(object, index)}: ${shown}` : objectName(object, index)
  })
  return words.join(COMMA)
}
