// A table whose rows stand above and under placed pictures, as if each free place of its column were a column of its own.
import type { Cut, CutInfo, FlowItem } from '../model/flow'
import type { PageRoom } from '../model/rooms'
import { highestPiece, isApart } from './cuts'
import { noteRoom } from './notes'
import { gapAbove, type Space, type Step } from './step'
import { heightFrom, ROUNDING, restOf } from './values'

const LEAST_ROWS = 2 // above a picture: one may be a header

interface Free {
  from: number // from the column's top
  to: number
}

/** The heights of a column that placed pictures leave free, from `y` on. */
function freeIn({ placed, box, top, story }: Space, y: number): Free[] {
  const { textW } = story.options
  const places: Free[] = []
  let from = y
  for (const { left, right, ...stretch } of placed?.stretches ?? []) {
    const isFree = left <= box.x + ROUNDING && textW - right >= box.x + box.w - ROUNDING
    const [start, end] = [stretch.top - top, stretch.bottom - top]
    if (isFree || end <= from) continue
    if (start > from) places.push({ from, to: start })
    from = end
  }
  return [...places, { from, to: Number.POSITIVE_INFINITY }]
}

/** The next block that way: down to its end, or to that of the column. Nothing if it needs no such help. */
export function layApart(space: Space, step: Step): Step | undefined {
  const { story, columns, placed } = space
  const { at, cut } = step.place
  const item = story.blocks[at]
  if (!placed || columns > 1 || item?.node.type.name !== 'table') return
  if (cut) return isApart(cut) && !step.above ? goOn(space, step, item) : undefined
  const gap = gapAbove(space, step, item)
  const y = step.y + gap
  if (!isPushed(step, item, gap) || !isClearAbove(space, step, y)) return
  const cuts = mayPart(space, item) ? item.columnCuts() : null
  if (!cuts) return
  const least = { ...cuts, minFirst: Math.max(LEAST_ROWS, cuts.minFirst) }
  for (const { from, to } of freeIn(space, y)) {
    if (to === Number.POSITIVE_INFINITY) return // under all pictures it stands as any other
    const first = lastCut(least, undefined, Math.min(heightOf(space, step), to) - from)
    const lead = step.above || space.top ? 0 : from
    if (first) return goOn(space, put(step, item, from, first), item, lead)
  }
}

const heightOf = ({ height, notes, owed }: Space, step: Step) =>
  height - noteRoom([...notes, ...step.notes]) - owed

/** Whether placed pictures leave it no room where it would begin. */
const isPushed = ({ next }: Step, item: FlowItem, gap: number) =>
  next !== undefined && (next.gap ?? gap) + next.height > gap + item.height + ROUNDING

/** Whether those take no room from what stands above it. */
const isClearAbove = ({ placed, top }: Space, { room, reach }: Step, y: number) =>
  !room?.after &&
  !room?.inset &&
  reach <= y &&
  !placed!.stretches.some(({ left, right, ...stretch }) => left + right > 0 && stretch.top < top + y)

function mayPart({ story }: Space, item: FlowItem): boolean {
  const { textW, contentH } = story.options
  const { notes, fitIn, baseLeft, baseRight } = item
  if (notes.length || fitIn?.(textW - baseLeft - baseRight)) return false // in a column it would be made narrower
  const cuts = item.columnCuts()
  return cuts !== null && highestPiece(cuts) <= contentH - cuts.cuts[0].repeat
}

/** What is left of it, in one free place after the other. `lead` is how far down the page begins with it. */
function goOn(space: Space, begun: Step, item: FlowItem, lead?: number): Step {
  const height = heightOf(space, begun)
  const cuts = item.columnCuts()!
  let step = begun
  let first = lead
  for (const { from, to } of freeIn(space, begun.y)) {
    const { cut } = step.place
    const room = Math.min(height, to) - from
    const isEnd = restOf(item, cut) <= room + ROUNDING
    const last = isEnd ? undefined : lastCut(cuts, cut, room)
    if (!isEnd && !last) continue
    first ??= from
    step = put(step, item, from, last)
    if (isEnd) return { ...step, room: roomAfter(space, step, item, first) }
  }
  return {
    ...step,
    room: { stretches: [], ...(first && { begun: roomAfter(space, step, item, first).begun }) },
  }
}

/** The floats of the page follow it. */
function roomAfter({ placed, top }: Space, { y }: Step, { pos, node, mb }: FlowItem, lead: number): PageRoom {
  return { stretches: placed!.stretches, begun: { lead, pos: pos + node.nodeSize, y: top + y, margin: mb } }
}

/** The last cut that leaves enough on both sides and not more than `room` above it. */
function lastCut(
  { cuts, pieces, minFirst, minNext, minLast, split }: CutInfo,
  begun: Cut | undefined,
  room: number,
) {
  const [done, least] = begun ? [begun.index, minNext] : [0, minFirst]
  const cut = cuts.findLast(
    ({ index, before }) =>
      index - done >= least && pieces - index >= minLast && heightFrom(begun, before) <= room + ROUNDING,
  )
  return cut && { ...cut, split: cut.split ?? split }
}

function put(above: Step, item: FlowItem, y: number, to?: Cut): Step {
  const { place } = above
  const height = heightFrom(place.cut, to?.before ?? place.cut?.whole ?? item.height)
  const margin = to ? 0 : item.mb
  return {
    ...above,
    above,
    piece: { at: place.at, item, start: place, to, y, height, margin, isApart: true },
    place: to ? { at: place.at, cut: to } : { at: place.at + 1 },
    y: y + height,
    margin,
    reach: Math.max(above.reach, y + height),
    around: undefined,
  }
}
