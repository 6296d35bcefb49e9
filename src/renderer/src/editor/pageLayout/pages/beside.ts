// How the next block of a single column stands: beside text boxes, pictures beside the text and placed pictures, as the
// browser will put it there. That puts no float higher than one that comes before it in the text. So the floats that keep
// text clear of placed pictures stand above the text, unless pictures beside it or text boxes end above all placed ones:
// then they come after those.
import { lowest, standBeside } from '../model/beside'
import type { FlowItem, PlacedPictures, TextStart } from '../model/flow'
import { type PageRoom, type Stretch, stretchesUnder } from '../model/rooms'
import { gapAbove, type Space, type Step } from './step'

/** The placed pictures of a page. */
export interface Placed {
  stretches: readonly Stretch[] // from the page's top
  room: PageRoom // as the page begins
  shift: number // of the page, where margins face each other
}

/** The same step, once it knows how the next block stands under it. */
export function meet(space: Space, step: Step): Step {
  const { story, placed, rest } = space
  const { at, cut, from } = step.place
  const block = story.blockAt(at)
  const raw: FlowItem | undefined = story.blocks[block]
  const hasFloats = placed || step.around || step.hanging || block > at || space.hasWidths
  if (!raw || !(hasFloats || cut || from !== undefined)) return step
  const { item } = step.place
  if (item) return { ...step, next: item.pos === raw.pos ? item : { ...item, pos: raw.pos } }
  const { pictures } = story.options
  if (space.columns > 1 && placed) return besidePlaced(space, step, raw)
  const isMeasuredAnew = space.hasWidths || (space.columns > 1 && from !== undefined)
  if (isMeasuredAnew) return { ...step, next: pictures?.inColumn(raw, space.box, from) }
  if (space.columns > 1 || cut) return { ...step, next: raw }
  const lay = pictures?.lay
  if (from !== undefined) {
    const around = placed && lay?.({ item: raw, from, y: 0, gap: 0, room: placed.room })
    return { ...step, around, next: around?.(raw) ?? rest }
  }
  const boxes = story.blocks.slice(at, block)
  const isTop = !step.above && step.margin === undefined
  const gap = isTop ? (space.firstGap ?? 0) : gapAbove(space, step, raw)
  const start = { item: raw, boxes, y: space.top + step.y, gap, margin: isTop ? 0 : step.margin }
  const above = placed && besideAbovePlaced(space, step, start)
  if (above) return { ...step, next: above }

  const free = placed && boxes.length ? freeAbovePlaced(space, step, start.y) : 0
  const height = boxes.reduce((sum, { mt, height, mb }) => sum + mt + height + mb, start.y + gap)
  const areBoxesAbove = free > 0 && height + (isTop ? raw.mt : 0) <= free
  const known = areBoxesAbove ? undefined : step.around?.(raw)
  if (known) return { ...step, next: known }
  let { room = placed?.room } = step
  let around: Step['around']
  if (placed && room) {
    if (areBoxesAbove) room = roomUnder(placed, raw.pos, topOfLast(boxes, start, lay), true)
    // After columns, the floats that follow a block above them are above the text.
    const isPast = room.after && room.after.pos < (boxes[0] ?? raw).pos
    around = lay?.({ ...start, room: isPast ? { stretches: placed.stretches } : room })
  } else if (step.hanging) around = lay?.({ ...step.hanging, room: { stretches: [] } })
  else if (boxes.length) around = lay?.({ ...start, room: { stretches: [] } })
  return { ...step, nextRoom: room, around, next: around?.(raw) ?? raw }
}

/** In one of several columns, from its first block on or from one that stands apart. */
function besidePlaced(space: Space, step: Step, item: FlowItem): Step {
  const { story, placed, box, top } = space
  const { cut, from } = step.place
  if (cut && from === undefined) return step
  const margin = step.above && (step.margin ?? 0)
  const gap = from === undefined ? gapAbove(space, step, item) : 0
  const start = {
    item,
    from,
    y: top + step.y,
    gap,
    margin,
    column: box,
    room: { stretches: placed!.stretches },
  }
  const around = step.around ?? story.options.pictures?.lay(start)
  return { ...step, around, next: around?.(item) ?? item }
}

/** What changes for the blocks after one that has pictures beside its text, or ends above them. */
export function passed(
  space: Space,
  step: Step,
  item: FlowItem,
  y: number,
): Pick<Step, 'hanging' | 'room' | 'around'> | undefined {
  const { placed, top, story } = space
  const { room, nextRoom = room, around } = step
  if (!placed && !step.hanging && !item.hang) return around && { around }
  const start = { item, from: item.from, y: top + y, gap: 0 }
  const hanging = step.hanging ?? (item.hang > 0 ? start : undefined)
  if (!placed || !item.pictures?.length) return { hanging, room: nextRoom, around }
  const { pos, node, height, hang, mb } = item
  const end = top + y + height + mb
  const reach =
    top +
    Math.max(
      step.reach,
      y + height + hang,
      lowest(standBeside(step.pictures, item.pictures, y, story.options.textW)),
    )
  const under = roomUnder(placed, pos + node.nodeSize, end, reach > end)
  const lay = story.options.pictures?.lay
  return {
    hanging,
    room: under,
    around: reach > end ? lay?.({ ...(hanging ?? start), room: under }) : undefined,
  }
}

/** Where floats after text boxes begin: no higher than the last of those, which may find no room beside the others. */
function topOfLast(
  boxes: readonly FlowItem[],
  start: Omit<TextStart, 'room'>,
  lay?: PlacedPictures['lay'],
): number {
  const { mt, height, mb } = boxes.at(-1)!
  const end = lay?.({ ...start, room: { stretches: [] } })(boxes.at(-1)!)?.end ?? 0
  return Math.max(start.y + (start.margin ?? 0), end - mb - height - mt)
}

function roomUnder({ stretches }: Placed, pos: number, height: number, underFloats: boolean): PageRoom {
  return {
    stretches: stretchesUnder(stretches, height),
    after: { pos, height, underFloats },
  }
}

/** A block with pictures beside its text that ends above all placed ones, with those beside it. */
function besideAbovePlaced(
  space: Space,
  step: Step,
  { item, boxes, y, gap }: TextStart | Omit<TextStart, 'room'>,
): FlowItem | undefined {
  if (!item.pictures?.length || boxes?.length) return
  const { textW, pictures } = space.story.options
  const begin = step.y + gap
  const own = lowest(standBeside(step.pictures, item.pictures, begin, textW))
  const end = space.top + Math.max(begin + item.height + Math.max(item.mb, item.hang), own)
  if (end <= freeAbovePlaced(space, step, y + gap)) return item
  if (!step.hanging) return
  const free = freeAbovePlaced(space, step, Number.POSITIVE_INFINITY)
  if (free <= space.top + step.reach) return
  const shown = pictures?.lay({ ...step.hanging, room: { stretches: [] } })(item)
  if (!shown) return
  const bottom = y + (shown.gap ?? 0) + shown.height + Math.max(shown.hang, item.mb)
  return bottom <= free ? { ...shown, pictures: item.pictures } : undefined
}

/** The free height above the first placed picture, if what floats beside the text ends above `top`; 0 if none is. */
function freeAbovePlaced({ placed, top: above }: Space, { room, reach }: Step, top: number): number {
  if (!placed || above + reach > top || room?.inset) return 0
  return placed.stretches.find(({ left, right }) => left + right > 0)?.top ?? 0
}
