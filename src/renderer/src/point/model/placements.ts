// An element is stored and sent whole. So that moving a picture or a video does not send it again, its frame is then
// kept beside it in the slide's map, and counts in place of the one inside it.

import { isRecord } from '../../../../common/cleaning'

type Stored = Record<string, unknown>

const FRAME = ['x', 'y', 'w', 'h', 'z', 'rot', 'wide', 'over']

const joined = new WeakMap<object, { stored: object; whole: Stored }>()

export const placementKey = (id: string): string => `place:${id}`

export const isFrameField = (field: string): boolean => FRAME.includes(field)

export const holdsMedia = ({ src, poster }: Stored): boolean => !!(src || poster)

export const placementOf = (el: Stored): Stored =>
  Object.fromEntries(Object.entries(el).filter(([field]) => isFrameField(field)))

/** The element at its place: the same object until one of the two changes. */
export function placed(stored: Stored, placement: unknown): Stored {
  if (!isRecord(placement)) return stored
  const known = joined.get(placement)
  if (known?.stored === stored) return known.whole
  const { rot: _turn, wide: _before, over: _edge, ...upright } = stored
  const whole = { ...upright, ...placementOf(placement) }
  joined.set(placement, { stored, whole })
  return whole
}
