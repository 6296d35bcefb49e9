// Placed pictures when the paper or its margins change: one at a margin, or in the middle between two, goes along with them, and
// none that stood on the paper is left beside it.
import type { EditorState, Transaction } from '@tiptap/pm/state'
import { placesOf } from '../../positions/objectPositions'
import { effectiveLayout, type MarginSettings, type PaperSettings, pageBox } from '../model/paper'
import { isPositioned } from '../model/spots'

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

/** Null where all pictures stay in their spots. */
export function followPaper(
  { doc, tr }: EditorState,
  before: PaperSettings & MarginSettings,
  after: PaperSettings & MarginSettings,
): Transaction | null {
  const [was, is] = [before, after].map(layout => {
    const { w, h, left, top, textW, contentH } = pageBox(effectiveLayout(layout))
    return { x: { paper: w, start: left, room: textW }, y: { paper: h, start: top, room: contentH } }
  })
  for (const { node, pos } of placesOf(doc, 'image')) {
    const { posX, posY, width, height } = node.attrs
    if (!isPositioned(node.attrs)) continue
    const x = followed(posX, Number(width) || 0, was.x, is.x)
    const y = followed(posY, Number(height) || 0, was.y, is.y)
    if (x !== posX) tr.setNodeAttribute(pos, 'posX', x)
    if (y !== posY && !node.attrs.fromParagraph) tr.setNodeAttribute(pos, 'posY', y)
  }
  return tr.docChanged ? tr : null
}
