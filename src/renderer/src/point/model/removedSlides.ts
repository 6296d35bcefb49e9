// Removed slides: they leave the order of the deck, and keep what is on them. So a slide that is cut and pasted, or that undo
// brings back, is the same one, with all that others have done to it meanwhile.

import * as Y from 'yjs'
import { isRecord } from '../../../../common/cleaning'
import { rangesOf, type Step } from '../../lib/undo'
import { isLastDeletedHere } from './lastDeleted'
import type { SlideMap } from './slideReader'

type Slides = Y.Map<SlideMap>
type Order = Y.Array<string>

/** In the slide's map: when it was removed, in ms since the epoch. */
export const REMOVED = 'removed'

const KEPT_MS = 7 * 24 * 60 * 60 * 1000
/** Characters of pictures and films on all removed slides together. */
const MOST_KEPT = 12 * 1024 * 1024

const removedAt = (map: SlideMap) => Number(map.get(REMOVED)) || 0

function weightOf(map: SlideMap): number {
  const els = map.get('els')
  const records = [...map.values(), ...(els instanceof Y.Map ? els.values() : [])]
  const lengths = records.flatMap(record => (isRecord(record) ? Object.values(record) : [record]))
  return lengths.reduce((sum: number, field) => sum + (typeof field === 'string' ? field.length : 0), 0)
}

/** Slides that nobody will bring back any more: removed long ago, or too much to keep. */
export function outdated(slides: Slides, order: Order, now = Date.now()): string[] {
  const listed = new Set(order.toArray())
  const removed = [...slides].filter(
    ([id, map]) => !listed.has(id) && map instanceof Y.Map && map.has(REMOVED),
  )
  let weight = 0
  return removed
    .sort(([, one], [, other]) => removedAt(other) - removedAt(one))
    .filter(([, map]) => {
      weight += weightOf(map)
      return weight > MOST_KEPT || removedAt(map) < now - KEPT_MS
    })
    .map(([id]) => id)
}

interface Entry {
  id: Y.ID
  length: 1
  slideId: string
  isStanding: boolean
}

function entriesOf(order: Order): Entry[] {
  const entries: Entry[] = []
  for (let item = order._start; item; item = item.right) {
    const { client, clock } = item.id
    if (item.content instanceof Y.ContentAny)
      for (const [i, slideId] of item.content.arr.entries())
        entries.push({ id: Y.createID(client, clock + i), length: 1, slideId, isStanding: !item.deleted })
  }
  return entries
}

/**
 * The slides in their order, and among them one that has just been removed. To be asked in `afterTransaction`: later its place is
 * forgotten.
 */
export function orderWith(order: Order, removed: string): string[] {
  const entries = entriesOf(order)
  const last = entries.findLast(({ slideId }) => slideId === removed)
  return entries.filter(entry => entry.isStanding || entry === last).map(({ slideId }) => slideId)
}

/**
 * What others have done to the places of slides: moved them elsewhere, or removed them. Not what the step has done that is taken back,
 * which may be somebody else's.
 */
export function othersPlaces(slides: Slides, order: Order, step?: Pick<Step, 'insertions'>) {
  const isOwn = (id: Y.ID) =>
    id.client === order.doc?.clientID || (!!step && Y.isDeleted(step.insertions, id))
  const entries = entriesOf(order)
  const standing = entries.filter(({ isStanding }) => isStanding)
  const movedOn = new Set(standing.flatMap(({ id, slideId }) => (isOwn(id) ? [] : slideId)))
  const first = new Map(standing.toReversed().map(entry => [entry.slideId, entry]))
  const idle = rangesOf(standing.filter(entry => first.get(entry.slideId) !== entry))
  const isRemoved = (slideId: string) => {
    const removal = slides.get(slideId)?._map.get(REMOVED)
    if (!removal || removal.deleted || isOwn(removal.id)) return false
    return !isLastDeletedHere(slides.doc!, slideId)
  }
  return {
    entries,
    isMovedOn: (slideId: string) => movedOn.has(slideId),
    isRemoved,
    /** Of a slide that two have moved at once, the place that does not count. */
    isIdle: (entry: Y.ID) => Y.isDeleted(idle, entry),
  }
}

/** Places that a step has taken from slides, and that undo leaves free: others have moved or removed these slides since. */
export function leftPlaces(slides: Slides, order: Order, step: Step): Step['deletions'] {
  const { entries, isMovedOn, isRemoved } = othersPlaces(slides, order, step)
  return rangesOf(
    entries.filter(
      ({ id, slideId, isStanding }) =>
        !isStanding && Y.isDeleted(step.deletions, id) && (isMovedOn(slideId) || isRemoved(slideId)),
    ),
  )
}
