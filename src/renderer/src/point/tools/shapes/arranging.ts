// Where several elements go when they are aligned, spread out or moved in the stack.

import type { Reordering, SlideElement } from '../../model'
import type { Stage } from '../../stage/size'
import { type Axis, boundsOf, LENGTH_ON, seenBox } from '../../stage/snapping'

/** `share`: how much of the free room lies before each element. Without it they are spread evenly. */
const ALIGNMENTS = {
  left: { axis: 'x', share: 0 },
  center: { axis: 'x', share: 0.5 },
  right: { axis: 'x', share: 1 },
  top: { axis: 'y', share: 0 },
  middle: { axis: 'y', share: 0.5 },
  bottom: { axis: 'y', share: 1 },
  spreadH: { axis: 'x' },
  spreadV: { axis: 'y' },
} as const

export type Alignment = keyof typeof ALIGNMENTS

/** The new `x` or `y` of each element, by id. One element is aligned to the slide, several to each other. */
export function aligned(els: readonly SlideElement[], how: Alignment, stage: Stage) {
  const { axis, share }: { axis: Axis; share?: number } = ALIGNMENTS[how] ?? ALIGNMENTS.bottom
  const size = LENGTH_ON[axis]
  const frame = els.length > 1 ? boundsOf(els) : { x: 0, y: 0, ...stage }
  const seen = els.map(el => ({ el, box: seenBox(el) }))
  const gap = (frame[size] - seen.reduce((sum, { box }) => sum + box[size], 0)) / Math.max(1, els.length - 1)
  const places = new Map<string, { x?: number; y?: number }>()
  let next = frame[axis]
  for (const { el, box } of seen.sort((a, b) => a.box[axis] - b.box[axis])) {
    const at = share === undefined ? next : frame[axis] + (frame[size] - box[size]) * share
    const isExact = (share === 0 || share === 1) && !el.rot
    const place = at + el[axis] - box[axis]
    places.set(el.id, { [axis]: isExact ? place : Math.round(place) })
    next += box[size] + gap
  }
  return places
}

/** Each selected one, the topmost first, passes the unselected one above it. */
function raised(ids: readonly string[], selected: ReadonlySet<string>): string[] {
  const stack = [...ids]
  for (let at = stack.length - 2; at >= 0; at--) {
    if (selected.has(stack[at]) && !selected.has(stack[at + 1])) stack.splice(at, 2, stack[at + 1], stack[at])
  }
  return stack
}

/** The ids of a slide's elements, bottom first. */
export function restacked(ids: readonly string[], selected: ReadonlySet<string>, how: Reordering): string[] {
  const moving = ids.filter(id => selected.has(id))
  const others = ids.filter(id => !selected.has(id))
  if (how === 'front') return [...others, ...moving]
  if (how === 'back') return [...moving.reverse(), ...others] // each is sent back in turn, the lowest first
  return how === 'forward' ? raised(ids, selected) : raised(ids.toReversed(), selected).reverse()
}
