// Arranging floating objects: stacking, aligning, grouping and turning. Each step gives the objects that it changes.

import type { Layout } from '../model/layout'
import type { ObjectAnchor, SheetObject } from '../model/records'

export type Objects = ReadonlyMap<string, SheetObject>
export type Ordering = 'front' | 'back' | 'forward' | 'backward'
export type Alignment = 'left' | 'center' | 'right' | 'top' | 'middle' | 'bottom' | 'distH' | 'distV'
export type Turn = 'right' | 'left' | 'flipV' | 'flipH'

/**
 * Walks the map, so the result follows the map's order, not that of `ids`; unknown ids are ignored
 * and repeated ones count once.
 */
const chosen = (all: Objects, ids: readonly string[]) => [...all].filter(([id]) => ids.includes(id))

/** Every object gets its place in the stack, from 1. */
export function ordered(all: Objects, ids: readonly string[], how: Ordering): Objects {
  const levels = [...all.values()].map(({ z = 0 }) => z)
  // The half step avoids ties: of levels 1, 2, 3, moving 1 forward gives 2.5, which sorts between
  // 2 and 3. Adding just 1 would tie with the neighbour.
  const moved = (z: number) =>
    ({ front: Math.max(...levels) + 1, back: Math.min(...levels) - 1, forward: z + 1.5, backward: z - 1.5 })[
      how
    ]
  const stack = [...all]
    .map(([id, object]) => ({ id, object, z: ids.includes(id) ? moved(object.z ?? 0) : (object.z ?? 0) }))
    .sort((a, b) => a.z - b.z)
  // Levels are renumbered without gaps, so an object that was not chosen is also returned when its
  // number shifts or it had none.
  return new Map(
    stack.flatMap(({ id, object }, i) => (object.z === i + 1 ? [] : [[id, { ...object, z: i + 1 }]])),
  )
}

/** Which way objects move, and the share of the free room that comes before each; none spreads them evenly. */
const ALIGNMENTS: Record<Alignment, { way: 'x' | 'y'; share?: number }> = {
  left: { way: 'x', share: 0 },
  center: { way: 'x', share: 0.5 },
  right: { way: 'x', share: 1 },
  top: { way: 'y', share: 0 },
  middle: { way: 'y', share: 0.5 },
  bottom: { way: 'y', share: 1 },
  distH: { way: 'x' },
  distV: { way: 'y' },
}

/** "left" and "right" are the sides on screen. */
export function aligned(
  all: Objects,
  ids: readonly string[],
  how: Alignment,
  layout: Layout,
  rtl: boolean,
): Objects {
  const { way, share } = ALIGNMENTS[how]
  const axis = way === 'x' ? layout.cols : layout.rows
  const [index, offset, size] = way === 'x' ? (['c', 'dx', 'w'] as const) : (['r', 'dy', 'h'] as const)
  const items = chosen(all, ids)
    .map(([id, object]) => ({ id, object, at: axis.start(object.anchor[index]) + object.anchor[offset] }))
    .sort((a, b) => a.at - b.at)
  const first = Math.min(...items.map(({ at }) => at))
  const room = Math.max(...items.map(({ at, object }) => at + object[size])) - first
  // The gap turns negative when the objects overlap more than the room allows. A single object
  // would divide by zero without the lower limit of 1.
  const gap =
    (room - items.reduce((sum, { object }) => sum + object[size], 0)) / Math.max(1, items.length - 1)
  // Anchors count from the start side, which is the right one in a right-to-left sheet, so "left"
  // there becomes share 1. An undefined share must stay undefined, as it selects even spreading
  // below.
  const before = share !== undefined && rtl && way === 'x' ? 1 - share : share
  let next = first
  return new Map(
    items.map(({ id, object }) => {
      // Only the stored place is rounded; `next` keeps its fraction, so errors don't add up.
      // Widths 100, 50, 100 at 0, 120, 300 have room 400 and gap 75, giving 0, 175, 300.
      const at = Math.max(0, Math.round(before === undefined ? next : first + (room - object[size]) * before))
      next += object[size] + gap
      // The new place may lie in another row or column, so both line and offset are derived again;
      // the other direction is kept.
      const anchor: ObjectAnchor = {
        ...object.anchor,
        [index]: axis.at(at),
        [offset]: at - axis.start(axis.at(at)),
      }
      return [id, { ...object, anchor }]
    }),
  )
}

export const grouped = (all: Objects, ids: readonly string[], group: string): Objects =>
  new Map(chosen(all, ids).map(([id, object]) => [id, { ...object, group }]))

/** The whole groups that the objects belong to. */
export function ungrouped(all: Objects, ids: readonly string[]): Objects {
  // An ungrouped choice puts undefined into this set; the check on `group` below keeps that from
  // matching every ungrouped object.
  const groups = new Set(chosen(all, ids).map(([, { group }]) => group))
  return new Map(
    [...all].flatMap(([id, { group, ...rest }]) => (group && groups.has(group) ? [[id, rest]] : [])),
  )
}

function turn(object: SheetObject, how: Turn): SheetObject {
  if (how === 'flipH' || how === 'flipV') {
    // A flip that is undone drops its key instead of storing false.
    const { [how]: isFlipped, ...rest } = object
    return isFlipped ? rest : { ...rest, [how]: true }
  }
  const { rot: old = 0, ...rest } = object
  // A left turn adds 270 so that the angle never goes negative from 0: left from 0 gives 270, and
  // right from there gives 0, which is stored as no `rot`.
  const rot = (old + (how === 'right' ? 90 : 270)) % 360
  return rot ? { ...rest, rot } : rest
}

export const turned = (all: Objects, ids: readonly string[], how: Turn): Objects =>
  new Map(chosen(all, ids).map(([id, object]) => [id, turn(object, how)]))
