// From a slide's shared map to its cleaned record. A record keeps its identity until what it was made of changes, so
// views can tell by comparing. What is stored is compared on every read: that holds inside a transaction too.

import type * as Y from 'yjs'
import { isRecord } from '../../../../common/cleaning'
import { animsOf } from './animations'
import { cleanElement, SLIDE_CLEANERS } from './clean'
import { lettersOf, readNotes, withLetters } from './letters'
import { placed as inPlace } from './lineNumbers'
import { holdsMedia, placed, placementKey } from './placements'
import { SLIDE_FIELDS, type SlideData, type SlideElement } from './records'
import { elementMap, keeperOf, standingOn } from './whereabouts'

export type SlideMap = Y.Map<unknown>

const slides = new WeakMap<SlideMap, { sources: unknown[]; slide: SlideData }>()
const elements = new WeakMap<object, SlideElement>()

export const sameItems = (one: readonly unknown[], other: readonly unknown[]): boolean =>
  one.length === other.length && one.every((item, i) => item === other[i])

export function storedElement(map: SlideMap | null, id: string): unknown {
  const stored = elementMap(map)?.get(id)
  const whole = withLetters(map, id, stored)
  return isRecord(whole) && holdsMedia(whole) ? placed(whole, map?.get(placementKey(id))) : whole
}

export const lettersIn = (keeper: SlideMap | null, id: string): Y.Text | null =>
  lettersOf(keeper, id, elementMap(keeper)?.get(id))

export function readElement(id: string, stored: unknown): SlideElement | undefined {
  if (!isRecord(stored)) return undefined
  const known = elements.get(stored)
  if (known?.id === id) return known
  const el = cleanElement(stored)
  if (!el) return undefined
  el.id = id
  elements.set(stored, el)
  return el
}

// Two devices can give the same z, and their maps need not list the keys alike.
const bottomFirst = (a: SlideElement, b: SlideElement) => (a.z ?? 0) - (b.z ?? 0) || (a.id < b.id ? -1 : 1)

const readField = (map: SlideMap, field: string) => (field === 'notes' ? readNotes(map) : map.get(field))

export function readSlide(id: string, map: SlideMap): SlideData {
  const stored = standingOn(map).map(([key, keeper]) => [key, storedElement(keeper, key)] as const)
  const sources = [...SLIDE_FIELDS.map(field => readField(map, field)), ...stored.map(([, el]) => el)]
  const known = slides.get(map)
  if (known && sameItems(known.sources, sources)) return known.slide

  const read = stored.flatMap(([key, el]) => readElement(key, el) ?? []).sort(bottomFirst)
  const els = known && sameItems(known.slide.els, read) ? known.slide.els : read
  const slide: SlideData = { id, layout: 'blank', els }
  for (const field of SLIDE_FIELDS) {
    const value = SLIDE_CLEANERS[field](readField(map, field))
    if (value !== undefined) Object.assign(slide, { [field]: value })
  }
  const anims = animsOf(slide).flatMap(anim => inPlace(anim, lettersIn(keeperOf(map, anim.el), anim.el)))
  if (anims.length || slide.anims) slide.anims = anims
  slides.set(map, { sources, slide })
  return slide
}
