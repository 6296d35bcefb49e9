// Placed pictures when the paper changes: none that stood on it is left beside it.
import type { EditorState, Transaction } from '@tiptap/pm/state'
import { placesOf } from '../../positions/objectPositions'
import { type PaperSettings, pageDimensions } from '../model/paper'
import { isPositioned } from '../model/spots'

/** As far over the edge as before, and never further beyond the other one. */
function keptAt(at: number, length: number, was: number, is: number): number {
  const over = Math.max(0, at + length - was)
  const last = is - length + over
  return at <= last ? at : Math.round(Math.max(last, Math.min(at, 0)))
}

/** Brings pictures back onto a smaller paper; null where all of them stay in their spots. */
export function keepOnPaper(
  { doc, tr }: EditorState,
  before: PaperSettings,
  after: PaperSettings,
): Transaction | null {
  const [was, is] = [pageDimensions(before), pageDimensions(after)]
  if (was.w <= is.w && was.h <= is.h) return null
  for (const { node, pos } of placesOf(doc, 'image')) {
    const { posX, posY, width, height } = node.attrs
    if (!isPositioned(node.attrs)) continue
    const x = keptAt(posX, Number(width) || 0, was.w, is.w)
    const y = keptAt(posY, Number(height) || 0, was.h, is.h)
    if (x !== posX) tr.setNodeAttribute(pos, 'posX', x)
    if (y !== posY && !node.attrs.fromParagraph) tr.setNodeAttribute(pos, 'posY', y)
  }
  return tr.docChanged ? tr : null
}
