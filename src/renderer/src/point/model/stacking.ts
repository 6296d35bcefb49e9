// The places of a slide's elements over each other.

import type { SlideElement } from './records'

/** Two places nearer than that leave no room between them. */
const LEAST_ROOM = 1e-6

/** The `z` of the elements that move into this order, bottom first; of all where there is no room between the others. */
export function stacked(
  els: readonly SlideElement[],
  ids: readonly string[],
  moving: ReadonlySet<string>,
): Map<string, number> {
  const known = new Map(els.map(({ id, z = 0 }) => [id, z]))
  const places = new Map<string, number>()
  const standing = (id: string) => !moving.has(id)
  for (let at = 0; at < ids.length; at++) {
    if (standing(ids[at])) continue
    const end = ids.findIndex((id, i) => i > at && standing(id))
    const run = ids.slice(at, end < 0 ? undefined : end)
    const below = known.get(ids[at - 1])
    const above = end < 0 ? undefined : known.get(ids[end])
    const step = below === undefined || above === undefined ? 1 : (above - below) / (run.length + 1)
    if (step < LEAST_ROOM) return new Map(ids.map((id, i) => [id, i]))
    const first = below === undefined ? (above ?? run.length) - run.length : below + step
    for (const [i, id] of run.entries()) places.set(id, first + i * step)
    at += run.length
  }
  return places
}
