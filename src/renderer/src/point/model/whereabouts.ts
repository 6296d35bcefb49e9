// Where elements stand. An element is kept with the slide that it was made on, in its letters and records too, wherever it is
// cut and pasted in the deck. So it stays the same one, and what others do to it meanwhile goes with it.

import * as Y from 'yjs'
import { isRecord } from '../../../../common/cleaning'
import { isLastDeletedHere } from './lastDeleted'

type SlideMap = Y.Map<unknown>

/** On the slide that keeps the element: where it is, if not there. */
const awayKey = (id: string) => `away:${id}`
const AWAY = awayKey('')
export const isAwayKey = (key: string): boolean => key.startsWith(AWAY)
/** On the slide that it was pasted on: which one keeps it. */
const guestKey = (id: string) => `guest:${id}`
const GUEST = guestKey('')

/** Cut ones that are not pasted within that time are deleted. */
const KEPT_MS = 7 * 24 * 60 * 60 * 1000

interface Away {
  /** The slide that it was pasted on, or cut from. */
  on: string
  /** When it was cut, in ms since the epoch, until it is pasted. */
  cut?: number
}

export function elementMap(map: SlideMap | null): Y.Map<unknown> | null {
  const els = map?.get('els')
  return els instanceof Y.Map ? els : null
}

const slideIdOf = (map: SlideMap) => map._item?.parentSub ?? ''
const slidesOf = (map: SlideMap) => map.parent as Y.Map<unknown> | null
const keeps = (map: SlideMap, id: string) => !!elementMap(map)?.has(id)

function awayOf(map: SlideMap, id: string): Away | undefined {
  const away = map.get(awayKey(id))
  return isRecord(away) && typeof away.on === 'string' ? (away as unknown as Away) : undefined
}

/** The slide that an element of this one stands on, or was cut from. */
export const slideOfElement = (map: SlideMap, id: string): string => awayOf(map, id)?.on ?? slideIdOf(map)

function hostOf(map: SlideMap, id: string): SlideMap | null {
  const host = slidesOf(map)?.get(String(map.get(guestKey(id))))
  const away = host instanceof Y.Map && keeps(host, id) && awayOf(host, id)
  return away && away.on === slideIdOf(map) && !away.cut ? (host as SlideMap) : null
}

/** What keeps an element that stands on this slide. */
export function keeperOf(map: SlideMap | null, id: string): SlideMap | null {
  if (!map) return null
  return keeps(map, id) && !awayOf(map, id) ? map : hostOf(map, id)
}

/** All that stand on a slide, each with what keeps it. Asked for every slide on every key. */
export function standingOn(map: SlideMap): [id: string, keeper: SlideMap][] {
  const own = [...(elementMap(map)?.keys() ?? [])]
  const moved = [...map.keys()].filter(key => key.startsWith(GUEST) || key.startsWith(AWAY))
  if (!moved.length) return own.map(id => [id, map])
  const guests = moved.flatMap(key => (key.startsWith(GUEST) ? key.slice(GUEST.length) : []))
  return [...new Set([...own, ...guests])].flatMap((id): [string, SlideMap][] => {
    const keeper = keeperOf(map, id)
    return keeper ? [[id, keeper]] : []
  })
}

/** What keeps an element that was cut and is on no slide. */
export function keeperOfCut(slides: Y.Map<SlideMap>, id: string): SlideMap | null {
  const keepers = [...slides.values()].filter(
    map => map instanceof Y.Map && awayOf(map, id)?.cut && keeps(map, id),
  )
  const lastCut = (map: SlideMap) => awayOf(map, id)!.cut!
  return keepers.sort((one, other) => lastCut(other) - lastCut(one)).at(0) ?? null
}

/** Before an element is made on a slide. False where the slide keeps one of that name that is elsewhere. */
export function makeRoom(map: SlideMap, id: string): boolean {
  if (keeps(map, id)) return !awayOf(map, id)
  map.delete(awayKey(id)) // of one that was deleted
  return true
}

/** The element that a changed key of its keeper says was cut, if it still is. */
export function cutElementOf(map: SlideMap, key: string): string | undefined {
  const id = key.slice(AWAY.length)
  return key.startsWith(AWAY) && awayOf(map, id)?.cut && keeps(map, id) ? id : undefined
}

/** Whether somebody other than this user has cut the element. */
export function isCutByOthers(map: SlideMap, id: string): boolean {
  const by = map._map.get(awayKey(id))?.id.client
  if (by === map.doc?.clientID || !awayOf(map, id)?.cut) return false
  return !isLastDeletedHere(map.doc!, slideOfElement(map, id), id)
}

/** The element to which the entry of a slide's map belongs; `key` is that of the map, `inner` the one within it. */
export function elementOfEntry(map: SlideMap, key: string, inner?: string): string | undefined {
  if (key.startsWith(AWAY) || key.startsWith(GUEST)) return undefined
  const id = key === 'els' ? inner : key.split(':')[1]
  return id && keeps(map, id) ? id : undefined
}

/** Whether the slide has room for an element of that name. */
export const isFree = (map: SlideMap, id: string, keeper: SlideMap): boolean =>
  map === keeper || (!keeps(map, id) && !hostOf(map, id))

export function takeOff(map: SlideMap, id: string): void {
  keeperOf(map, id)?.set(awayKey(id), { on: slideIdOf(map), cut: Date.now() })
  map.delete(guestKey(id))
}

export function putOn(map: SlideMap, id: string, keeper: SlideMap): void {
  if (map === keeper) return void keeper.delete(awayKey(id))
  keeper.set(awayKey(id), { on: slideIdOf(map) })
  map.set(guestKey(id), slideIdOf(keeper))
}

/** Elements that were cut long ago: nobody will paste them any more. */
export const longCut = (map: SlideMap, now = Date.now()): string[] =>
  [...(elementMap(map)?.keys() ?? [])].filter(id => (awayOf(map, id)?.cut ?? now) < now - KEPT_MS)

/** The slides on which a change of some keys shows: also what is pasted elsewhere by now, and kept with its first slide. */
export function slidesTouched(
  slides: Y.Map<SlideMap>,
  type: Y.AbstractType<any>,
  keys: ReadonlySet<string | null>,
): string[] {
  let part: Y.AbstractType<any> | null = type
  let name: string | null | undefined
  while (part && !Object.is(part.parent, slides)) [name, part] = [part._item?.parentSub, part.parent]
  if (!part) return []
  const map = part as SlideMap
  const names =
    name === 'els' ? [...keys] : name ? [name.split(':')[1]] : [...keys].map(key => key?.split(':')[1])
  return names.map(id => (id && keeps(map, id) ? slideOfElement(map, id) : slideIdOf(map)))
}
