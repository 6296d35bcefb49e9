// Placed pictures when the paper or its margins change: one at a margin, or in the middle between two, goes along with them, and
// none that stood on the paper is left beside it.
import type { EditorState, Transaction } from '@tiptap/pm/state'
import { placesOf } from '../../positions/objectPositions'
import { isPositioned } from '../../schema/spots'
import { effectiveLayout, type MarginSettings, type PaperSettings, pageBox } from '../model/paper'

/** One direction of a page in px: the whole side of the paper, and the part of it between the margins. */
interface Side {
  paper: number
  start: number
  room: number
}

const SHARES = [0, 1, 0.5] // of the free room, before the picture

/** As far over the edge as before, and never further beyond the other one. */
function keptAt(at: number, length: number, was: number, is: number): number {
  const over = Math.max(0, at + length - was)
  const last = is - length + over
  return at <= last ? at : Math.round(Math.max(last, Math.min(at, 0)))
}

function followed(at: number, length: number, was: Side, is: Side): number {
  if (was.start === is.start && was.room === is.room) return at
  const spot = (side: Side, share: number) => side.start + (side.room - length) * share
  // Spots are whole px. What is longer than the text, as a background, belongs to the paper.
  const share = length > was.room ? undefined : SHARES.find(each => Math.abs(spot(was, each) - at) < 1)
  return share === undefined ? keptAt(at, length, was.paper, is.paper) : Math.round(spot(is, share))
}

/** Across and down. */
export type Sides = readonly [Side, Side]

export function sidesOf(layout: PaperSettings & MarginSettings): Sides {
  const { w, h, left, top, textW, contentH } = pageBox(effectiveLayout(layout))
  return [
    { paper: w, start: left, room: textW },
    { paper: h, start: top, room: contentH },
  ]
}

/** The spot of a placed picture on another paper. */
export function spotOn(attrs: Record<string, any>, was: Sides, is: Sides) {
  const { posX, posY, width, height, fromParagraph } = attrs
  return {
    posX: followed(posX, Number(width) || 0, was[0], is[0]),
    posY: fromParagraph ? posY : followed(posY, Number(height) || 0, was[1], is[1]),
  }
}

/** Null where all pictures stay in their spots. */
export function followPaper(
  { doc, tr }: EditorState,
  before: PaperSettings & MarginSettings,
  after: PaperSettings & MarginSettings,
): Transaction | null {
  const [was, is] = [before, after].map(sidesOf)
  for (const { node, pos } of placesOf(doc, 'image')) {
    if (!isPositioned(node.attrs)) continue
    for (const [name, at] of Object.entries(spotOn(node.attrs, was, is)))
      if (at !== node.attrs[name]) tr.setNodeAttribute(pos, name, at)
  }
  return tr.docChanged ? tr : null
}
