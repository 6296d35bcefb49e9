// The room that pictures at a spot of their own take from the text of a page: from top to bottom in stretches, each
// with what is taken at its left and at its right.

import type { ColumnBox } from './columns'

/** Page px from the corner of a page's text. */
export interface Box {
  left: number
  top: number
  right: number
  bottom: number
}

export interface Stretch {
  top: number
  bottom: number
  left: number // taken from the text's left edge on
  right: number // and from its right edge
}

type Line = Pick<Stretch, 'left' | 'right'>

/** What the text leaves free around a picture. */
export const CLEAR = 9 // px beside and under it
export const CLEAR_ABOVE = 12 // px more above it

/** Whether one picture stands over another at their spots, where neither covers the other. */
const isOver = (upper: Box, lower: Box): boolean =>
  upper.left + 2 * CLEAR < lower.right &&
  lower.left + 2 * CLEAR < upper.right &&
  upper.bottom - lower.top <= 2 * CLEAR + CLEAR_ABOVE

/** How far the room of one picture may reach into that of another under it. */
const sharedBy = (upper: Box, lower: Box): number => Math.max(0, upper.bottom - lower.top)

/** How far down each picture reaches at least, however high it is lifted with those above it. */
export function leastEnds(boxes: readonly Box[]): Map<Box, number> {
  const ends = new Map<Box, number>()
  for (const box of [...boxes].sort((a, b) => a.bottom - b.bottom)) {
    const above = [...ends].filter(([other]) => isOver(other, box))
    const top = Math.max(0, ...above.map(([other, end]) => end - sharedBy(other, box)))
    ends.set(box, box.bottom - Math.max(0, box.top - top))
  }
  return ends
}

/** How much higher than at its spot each picture stands, so that it covers no notes of its page: they are so high. */
export function liftsOf(boxes: readonly Box[], contentH: number, notes: number): number[] {
  if (!notes) return boxes.map(() => 0)
  const least = leastEnds(boxes)
  const lifts = new Map<Box, number>()
  for (const box of [...boxes].sort((a, b) => b.bottom - a.bottom)) {
    const under = [...lifts].filter(([other]) => isOver(box, other))
    const tops = under.map(([other, lift]) => other.top - lift + sharedBy(box, other))
    const end = Math.max(least.get(box)!, Math.min(contentH - notes, ...tops))
    lifts.set(box, Math.max(0, box.bottom - end))
  }
  return boxes.map(box => lifts.get(box)!)
}

/** Each picture so much lower that it covers nothing of the page's beginning down to a height. */
export function loweredUnder(
  boxes: readonly Box[],
  { textW, contentH }: { textW: number; contentH: number },
  height: number,
): Box[] {
  const isBesideText = ({ left, right }: Box) => right <= 0 || left >= textW
  // As above notes, seen upside down.
  const turned = boxes.filter(box => !isBesideText(box))
  const lifts = liftsOf(
    turned.map(({ top, bottom, ...sides }) => ({ ...sides, top: contentH - bottom, bottom: contentH - top })),
    contentH,
    height,
  )
  const drops = new Map(turned.map((box, i) => [box, lifts[i]]))
  return boxes.map(box => {
    const drop = drops.get(box) ?? 0
    return drop ? { ...box, top: box.top + drop, bottom: box.bottom + drop } : box
  })
}

/** A narrower line would hold a word or two: no text stands there. */
export const LEAST_LINE = 130

/** `columns` are those of the text around the pictures. */
export function stretchesOf(
  boxes: readonly Box[],
  textW: number,
  contentH: number,
  columns: readonly ColumnBox[] = [],
): Stretch[] {
  const shown = boxes
    .map(({ left, right, top, bottom }) => ({
      left: Math.max(0, left),
      right: Math.min(textW, right),
      top: Math.max(0, top),
      bottom: Math.min(contentH, bottom),
    }))
    .filter(({ left, right, top, bottom }) => right > left && bottom > top)
  const edges = [...new Set([0, ...shown.flatMap(({ top, bottom }) => [top, bottom])])].sort((a, b) => a - b)
  return edges.slice(1).map((bottom, i) => {
    const top = edges[i]
    const beside = shown.filter(box => box.top < bottom && box.bottom > top)
    const line = withoutRests(widestLine(beside, textW), textW, columns)
    return { top, bottom, ...line }
  })
}

/** Nor does text stand in what is left of a column where that is too narrow for a line. */
function withoutRests(line: Line, textW: number, columns: readonly ColumnBox[]): Line {
  let { left, right } = line
  for (const { x, w } of columns) {
    const rest = Math.min(textW - right, x + w) - Math.max(left, x)
    if (rest <= 0 || rest >= Math.min(LEAST_LINE, w - 1)) continue
    if (left > x) left = x + w
    else right = textW - x
  }
  return left < textW - right ? { left, right } : { left: textW, right: 0 }
}

function widestLine(boxes: readonly Box[], textW: number): Line {
  let reached = 0
  let best = { left: textW, right: 0, width: 0 }
  for (const { left, right } of [...boxes]
    .sort((a, b) => a.left - b.left)
    .concat({ left: textW, right: textW, top: 0, bottom: 0 })) {
    if (left - reached > best.width) best = { left: reached, right: textW - left, width: left - reached }
    reached = Math.max(reached, right)
  }
  return best.width < Math.min(LEAST_LINE, textW)
    ? { left: textW, right: 0 }
    : { left: best.left, right: best.right }
}

/** What is left of them under a height, which counts as their new top. */
export function stretchesUnder(stretches: readonly Stretch[], height: number): Stretch[] {
  return stretches
    .filter(({ bottom }) => bottom > height)
    .map(stretch => ({ ...stretch, top: Math.max(0, stretch.top - height), bottom: stretch.bottom - height }))
}

/** What they take above a height, down to the last picture there. */
export function stretchesAbove(stretches: readonly Stretch[], height: number): Stretch[] {
  const end = stretches.findLastIndex(({ top, left, right }) => top < height && left + right > 0) + 1
  return stretches.slice(0, end).map(stretch => ({ ...stretch, bottom: Math.min(height, stretch.bottom) }))
}

/** Nothing has room beside or between those that begin under a height. */
export const closedUnder = (stretches: readonly Stretch[], height: number, textW: number): Stretch[] =>
  stretches.map(stretch => (stretch.top < height ? stretch : { ...stretch, left: textW, right: 0 }))

/** How much is free over the whole width from a height down to the next picture; 0 where none follows. */
export function freeUnder(stretches: readonly Stretch[], height: number): number {
  const at = stretches.findIndex(({ top, bottom }) => top <= height && bottom > height)
  const { left, right, bottom } = stretches[at] ?? { left: 1, right: 1, bottom: 0 }
  return left || right ? 0 : bottom - height
}

export const stretchesEnd = (stretches: readonly Stretch[]): number => stretches.at(-1)?.bottom ?? 0

/** From the page's top, what they take above a height, down to the last picture there. */
export function takenAbove({ stretches, after }: PageRoom, height: number): Stretch[] {
  const begin = after?.height ?? 0
  return stretchesAbove(stretches, height - begin).map(stretch => ({
    ...stretch,
    top: stretch.top + begin,
    bottom: stretch.bottom + begin,
  }))
}

/** What placed pictures leave of one page, and where the floats that keep its text clear of them stand. */
export interface PageRoom {
  stretches: readonly Stretch[]
  /** In the text block with which the page begins: how far its text stands in from the page's own, left and right. */
  inset?: readonly [number, number]
  start?: number // where the page begins in that block
  /** Free height between the last line of the page and a picture under it, and where the page ends in the text. */
  rest?: { pos: number; height: number }
  /**
   * They stand after the table or list with which the page begins: what is left of that, and where it ends. Or after
   * text boxes and pictures beside the text, which may reach into the free height below (`underFloats`).
   */
  after?: { pos: number; height: number; underFloats?: boolean }
  /**
   * Columns go on from the page before. In the first one the text stands `lead` under the page's top. The block with
   * which it begins ends `y` under that, above its own margin: the floats stand there and reach back up, but for those
   * down to `under`, which stand above the text.
   */
  begun?: { lead: number; pos: number; y: number; margin: number; under: number }
}
