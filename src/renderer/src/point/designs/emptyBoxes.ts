// Boxes of a layout that nobody has written in, as room for what is inserted.

import { type Box, isEmptyText, type NewElement, type SlideData, type SlideElement, STAGE_H } from '../model'
import { coversWords } from './covering'
import { fitIn } from './placing'

/** A sound is but a small sign. */
const isFilling = ({ kind, media }: NewElement) =>
  ['image', 'table', 'media'].includes(kind) && media !== 'audio'

export interface Filling {
  box: SlideElement // its place is taken
  el: NewElement
}

const GAP = 24 // px between a picture and its caption

/** For the first picture on a slide that is laid out for one and its caption: where the words leave most room, unless they take up all. */
export function besideCaption(
  el: NewElement,
  { layout, els }: Pick<SlideData, 'layout' | 'els'>,
  stageW: number,
): NewElement | undefined {
  if (layout !== 'pictureCaption' || !isFilling(el) || els.some(isFilling)) return undefined
  const words = els.filter(({ ph }) => ph === 'title' || ph === 'body')
  const caption = words.find(({ ph }) => ph === 'body')
  const room = caption && largestRoom(words, stageW)
  return room && areaOf(room) > areaOf(caption) / 2 ? fittedIn(el, room) : undefined
}

const areaOf = ({ w, h }: Box) => w * h

/** Between these boxes and the edges of the slide, as far from those as they are. */
function largestRoom(boxes: readonly Box[], stageW: number): Box | undefined {
  const columns = free(
    boxes.map(({ x, w }) => [x, x + w]),
    stageW,
  )
  const rows = free(
    boxes.map(({ y, h }) => [y, y + h]),
    STAGE_H,
  )
  const rooms = columns.flatMap(([x, right]) =>
    rows.map(([y, foot]) => ({ x, y, w: right - x, h: foot - y })),
  )
  const meets = (room: Box, { x, y, w, h }: Box) =>
    x < room.x + room.w && room.x < x + w && y < room.y + room.h && room.y < y + h
  return rooms
    .filter(room => !boxes.some(box => meets(room, box)))
    .sort((one, other) => areaOf(other) - areaOf(one))[0]
}

/** From and to where something could reach beside these. */
function free(sides: readonly [number, number][], length: number): [number, number][] {
  const margin = Math.max(0, Math.min(...sides.flatMap(([from, to]) => [from, length - to])))
  const starts = [margin, ...sides.map(([, to]) => to + GAP)]
  const ends = [length - margin, ...sides.map(([from]) => from - GAP)]
  return starts.flatMap(from => ends.flatMap((to): [number, number][] => (to > from ? [[from, to]] : [])))
}

/** In the middle of the room, never made larger. */
function fittedIn(el: NewElement, { x, y, w: roomW, h: roomH }: Box): NewElement {
  const [w, h] = [Math.min(roomW, el.w), Math.min(roomH, el.h)]
  const { id: _id, ...fitted } = fitIn({ ...el, id: '' }, [x + (roomW - w) / 2, y + (roomH - h) / 2, w, h])
  return fitted
}

/** Of a box. Beside less, such as an icon or an equation, one still writes. */
const LEAST_SHARE = 0.1

const sharedArea = (one: Box, other: Box): number => {
  const shared = (at: 'x' | 'y', size: 'w' | 'h') =>
    Math.min(one[at] + one[size], other[at] + other[size]) - Math.max(one[at], other[at])
  return Math.max(0, shared('x', 'w')) * Math.max(0, shared('y', 'h'))
}

/** In lower boxes, such as the line under a heading, a picture would be but a sign. */
const LEAST_SCALE = 0.4

/**
 * For what would otherwise lie over words, or over a box that asks for them: the box of which it covers most. It is never made
 * larger, nor much smaller.
 */
export function fillingOf(el: NewElement, els: readonly SlideElement[], isRtl: boolean): Filling | undefined {
  if (!isFilling(el)) return undefined
  const [filling] = els
    .filter(({ ph, text }) => ph === 'body' && isEmptyText(text))
    .map(box => ({ box, el: fittedIn(el, box) }))
    .filter(({ el: fitted }) => fitted.w >= LEAST_SCALE * el.w)
    .sort((one, other) => sharedArea(el, other.box) - sharedArea(el, one.box))
  if (!filling) return undefined
  const isOver = sharedArea(el, filling.box) >= LEAST_SHARE * areaOf(filling.box)
  const texts = els.filter(({ kind }) => kind === 'text')
  return isOver || coversWords([...texts, { ...el, id: '' }], isRtl) ? filling : undefined
}

/** Whether something stands where the words of a layout's box would. What is larger is a background. */
export const isFilled = (box: Box, els: readonly SlideElement[]): boolean =>
  els.some(el => {
    const [right, down] = [box.x + box.w / 2 - el.x, box.y + box.h / 2 - el.y]
    const isOverMiddle = right > 0 && right < el.w && down > 0 && down < el.h
    return isFilling(el) && isOverMiddle && el.w <= box.w && el.h <= box.h
  })
