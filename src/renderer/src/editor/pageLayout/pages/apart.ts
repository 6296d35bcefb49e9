// Blocks that stand above and under placed pictures, as if each free place of a column were a column of its own: tables,
// and whatever goes on in the next column.
import type { ColumnBox } from '../model/columns'
import type { Cut, CutInfo } from '../model/cut'
import { type FlowItem, isList, type MeasuredNote } from '../model/flow'
import type { PageRoom, Stretch } from '../model/rooms'
import { highestPiece, isApart } from './cuts'
import { noteRoom } from './notes'
import {
  cutsOf,
  fits,
  gapAbove,
  isFirst,
  lay,
  notesOf,
  opensWithHeadings,
  type Space,
  type Step,
} from './step'
import { heightFrom, type Place, ROUNDING, restOf } from './values'

const LEAST_ROWS = 2 // above a picture: one may be a header
const CLEAR_OF_FLOATS = 0.5 // px: what touches a float by a hair would stand beside it

type Floats = NonNullable<Place['floats']>

interface Free {
  from: number // from the column's top
  to: number
}

/** Whether a column stands clear of placed pictures there. */
export const isClearOf = ({ x, w }: ColumnBox, { left, right }: Stretch, textW: number) =>
  left <= x + ROUNDING && textW - right >= x + w - ROUNDING

/** Whether no placed picture reaches into a column between two heights of its page. */
export const isFreeBetween = (
  stretches: readonly Stretch[],
  box: ColumnBox,
  from: number,
  to: number,
  textW: number,
) => stretches.every(stretch => stretch.top >= to || stretch.bottom <= from || isClearOf(box, stretch, textW))

/** How far down placed pictures take room from a column, of its text above a height. */
export const takenDownTo = (
  stretches: readonly Stretch[],
  box: ColumnBox,
  height: number,
  textW: number,
): number =>
  Math.max(
    0,
    ...stretches
      .filter(stretch => stretch.top < height && !isClearOf(box, stretch, textW))
      .map(({ bottom }) => Math.min(bottom, height)),
  )

/** The heights of a column that placed pictures leave free, from `y` on. */
function freeIn({ placed, box, top, story }: Space, y: number): Free[] {
  const { textW } = story.options
  const places: Free[] = []
  let from = y
  for (const stretch of placed?.stretches ?? []) {
    const [start, end] = [stretch.top - top, stretch.bottom - top]
    if (isClearOf(box, stretch, textW) || end <= from) continue
    if (start > from) places.push({ from, to: start })
    from = end + CLEAR_OF_FLOATS
  }
  return [...places, { from, to: Number.POSITIVE_INFINITY }]
}

/** The next block that way: down to its end, or to that of the column. Nothing if it needs no such help. */
export function layApart(space: Space, step: Step): Step | undefined {
  const { story, columns, placed } = space
  const { at, cut, from } = step.place
  const item: FlowItem | undefined = story.blocks[at]
  if (!placed || !item || (cut && step.above)) return
  if (from !== undefined) return isFirst(space, step) && columns > 1 ? putRest(space, step, item) : undefined
  if (cut) return columns > 1 || isApart(cut) ? goOn(space, step, item) : undefined
  return columns > 1 ? beginInColumn(space, step, item) : beginAbove(space, step, item)
}

/** A table that placed pictures push down begins above them. */
function beginAbove(space: Space, step: Step, item: FlowItem): Step | undefined {
  if (item.node.type.name !== 'table') return
  const gap = gapAbove(space, step, item)
  const y = step.y + gap
  const { room, reach } = step
  const isClear = !room?.after && !room?.inset && !room?.begun && reach <= y
  if (!isPushed(step, item, gap) || !isClear || !mayPart(space, item)) return
  const first = beginTable(space, step, item, y)
  // Under all pictures it stands as any other.
  return first && !first.isOpen ? goOn(space, first.step, item) : undefined
}

/** In one of several columns, what finds no room around the pictures there goes on in the next one. */
function beginInColumn(space: Space, step: Step, item: FlowItem): Step | undefined {
  const { node, notes } = item
  if (isList(node) || fits(space, step, lay(space, step))) return
  const cuts = space.hasWidths ? null : cutsOf(space, item, step)
  if (!cuts) return beginAboveOwn(space, step, item)
  const y = step.y + gapAbove(space, step, item)
  if (node.type.name === 'table') {
    const first = beginTable(space, step, item, y, takenAbove(space, step))
    return first && goOn(space, first.step, item)
  }
  const [{ from, to }] = freeIn(space, y)
  if (from > y || (space.isLast && notes.length)) return
  // A line that touches a picture stands under it, but for blocks that stand clear of floats.
  const end = space.isLast ? to - 1 : to
  const first = lastCut(cuts, undefined, Math.min(heightOf(space, step), end) - y)
  // Above a text that goes on over the page's end, floats would push all of it under them: they follow the one with which
  // the page begins, be it under its headings, and others wait for the next page.
  const floats = isOpening(space, step) ? { lead: 0, begin: y, under: 0 } : undefined
  return first && put(space, step, item, y, first, floats)
}

/** Whether it begins the page, be it under headings beside which no placed picture stands. */
function isOpening(space: Space, step: Step): boolean {
  if (isFirst(space, step)) return true
  const { textW } = space.story.options
  const isFree = isFreeBetween(space.placed!.stretches, { x: 0, w: textW }, 0, step.y, textW)
  return isFree && opensWithHeadings(space, step)
}

/**
 * A text that stands clear of placed pictures as a whole, as others stand beside it, and that no page holds with its own:
 * where more of it has room above those than under them, the page ends there.
 */
function beginAboveOwn(space: Space, step: Step, raw: FlowItem): Step | undefined {
  const { boxes, inColumn } = space.story.options.pictures!
  const gap = gapAbove(space, step, raw)
  if (!isOpening(space, step) || !boxes.has(raw.pos) || (step.next?.gap ?? gap) <= gap + ROUNDING) return
  const y = step.y + gap
  const heightIn = ({ from, to }: Free) => Math.min(heightOf(space, step), to) - from
  const highest = freeIn(space, y).reduce((best, free) => (heightIn(free) > heightIn(best) ? free : best))
  const { from, to } = highest
  if (to === Number.POSITIVE_INFINITY || (step.above && from > y)) return
  const item = inColumn(raw, space.box)
  const cuts = item.cutsOfTall()
  const last = cuts && lastRow(space, step, item, cuts, highest)
  if (!last) return
  const end = put(space, step, item, from, last, { lead: from > y ? from : 0, begin: 0, under: 0 })
  return { ...end, place: { ...end.place, from: last.pos() } }
}

/**
 * Its first rows, in the first place that holds enough of them. The floats of the pictures under that follow the table;
 * those down to `taken` stand above the text, which keeps clear of them.
 */
function beginTable(
  space: Space,
  step: Step,
  item: FlowItem,
  y: number,
  taken = 0,
): { step: Step; isOpen: boolean } | undefined {
  const cuts = item.columnCuts()!
  const least = { ...cuts, minFirst: Math.max(LEAST_ROWS, cuts.minFirst) }
  const { placed, top, columns, box, isLast, story } = space
  const { stretches } = placed!
  const isBesideText =
    columns === 1 && stretches.some(({ left, right, top: at }) => left + right > 0 && at < top + y)
  for (const free of freeIn(space, y)) {
    const { from, to } = free
    const first = lastRow(space, step, item, least, free)
    const lead = step.above || space.top || !space.isFirst ? 0 : from
    const isOpen = to === Number.POSITIVE_INFINITY
    // Under all pictures, their floats may stay where they are.
    const floats =
      isOpen && !lead ? undefined : { lead, begin: from, under: isBesideText ? top + from : taken }
    // Rows that go on in the next column come from here, from the page's top on.
    const isClear = isFreeBetween(stretches, box, isLast ? top + from : 0, taken, story.options.textW)
    if (first && (isOpen || isClear)) return { step: put(space, step, item, from, first, floats), isOpen }
  }
}

/** What notes leave of a column, with those of a piece that might come next. */
const heightOf = (
  { height, notes, foot, owed }: Space,
  step: Step,
  own: readonly MeasuredNote[] = [],
): number => height - Math.max(foot, noteRoom([...notes, ...step.notes], own)) - owed

/** Where a block goes on in the next free place or column; null for one that does so only on the next page. */
export const cutsApart = (space: Space, item: FlowItem): CutInfo | null =>
  space.columns === 1 ? item.columnCuts() : cutsOf(space, item)

/** The last cut of a block, from where it goes on, whose part above finds room in a free place with its notes. */
function lastRow(
  space: Space,
  step: Step,
  item: FlowItem,
  info: CutInfo,
  { from, to }: Free,
): Cut | undefined {
  const { cut: begun } = step.place
  for (let room = Math.min(heightOf(space, step), to) - from; ; ) {
    const cut = lastCut(info, begun, room)
    const own = cut && item.notes.length ? notesOf(space, item, step.place, cut, info) : []
    const height = cut && heightFrom(begun, cut.before)
    if (!height || height <= Math.min(heightOf(space, step, own), to) - from + ROUNDING) return cut
    room = height - 2 * ROUNDING
  }
}

/** Whether placed pictures leave it no room where it would begin. */
const isPushed = ({ next }: Step, item: FlowItem, gap: number) =>
  next !== undefined && (next.gap ?? gap) + next.height > gap + item.height + ROUNDING

/** How far down they take room from the text that stands there already, in one of several columns and those before it. */
function takenAbove({ story, placed, box, top, taken }: Space, { room, y }: Step): number {
  if (room?.after || room?.inset || room?.begun) return Number.POSITIVE_INFINITY
  const { textW } = story.options
  const { stretches } = placed!
  const above = takenDownTo(stretches, { x: 0, w: textW }, top, textW)
  return Math.max(taken, above, takenDownTo(stretches, box, top + y, textW))
}

function mayPart({ story }: Space, item: FlowItem): boolean {
  const { textW, contentH } = story.options
  const { fitIn, baseLeft, baseRight } = item
  if (fitIn?.(textW - baseLeft - baseRight)) return false // in a column it would be made narrower
  const cuts = item.columnCuts()
  return cuts !== null && highestPiece(cuts) <= contentH - cuts.cuts[0].repeat
}

/** What is left of it, in one free place after the other. */
function goOn(space: Space, begun: Step, item: FlowItem): Step {
  const ordinary = cutsApart(space, item)
  const cuts = ordinary ?? item.cutsOfTall()
  let step = begun
  for (const free of freeIn(space, begun.y)) {
    const { from, to } = free
    const { cut, floats = space.isOpener && !step.above ? { lead: from, begin: 0, under: 0 } : undefined } =
      step.place
    const own = notesOf(space, item, step.place, undefined, cuts)
    const isEnd = restOf(item, cut) <= Math.min(heightOf(space, step, own), to) - from + ROUNDING
    const mayGoOn = ordinary !== null || to === Number.POSITIVE_INFINITY
    const last = isEnd || !cuts || !mayGoOn ? undefined : lastRow(space, step, item, cuts, free)
    if (isEnd || last) step = put(space, step, item, from, last, floats)
    if (isEnd) return floats ? { ...step, room: roomAfter(space, step, item, floats) } : step
  }
  return step
}

/** What is left of a text whose lines are others than above the page's end: whole, in the first free place for it. */
function putRest(space: Space, step: Step, raw: FlowItem): Step | undefined {
  const item = space.story.options.pictures!.inColumn(raw, space.box, step.place.from)
  const free = freeIn(space, 0).find(
    ({ from, to }) => item.height <= Math.min(heightOf(space, step), to) - from,
  )
  if (!free) return
  const floats = { lead: free.from, begin: 0, under: 0 }
  const end = put(space, step, item, free.from)
  return { ...end, room: roomAfter(space, end, raw, floats) }
}

/** The floats of the page follow it. */
function roomAfter(
  { placed, top }: Space,
  { y }: Step,
  { pos, node, mb }: FlowItem,
  { lead, begin, under }: Floats,
): PageRoom {
  const end = top + Math.max(begin, y)
  const begun = { lead, pos: pos + node.nodeSize, y: end, margin: mb, under }
  return { stretches: placed!.stretches, begun }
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

function put(space: Space, above: Step, item: FlowItem, y: number, to?: Cut, floats?: Floats): Step {
  const { place } = above
  const begun = place.from === undefined ? place.cut : undefined // a rest that was measured anew has its own height
  const height = heightFrom(begun, to?.before ?? begun?.whole ?? item.height)
  const margin = to ? 0 : item.mb
  const notes = notesOf(space, item, place, to, item.notes.length ? cutsApart(space, item) : null)
  return {
    ...above,
    above,
    piece: { at: place.at, item, start: place, to, y, height, margin, isApart: true },
    place: to ? { at: place.at, cut: to, isApart: true, floats } : { at: place.at + 1 },
    y: y + height,
    margin,
    reach: Math.max(above.reach, y + height),
    notes: notes.length ? [...above.notes, ...notes] : above.notes,
    around: undefined,
    next: undefined,
  }
}
