// Taking strokes away: those under the eraser, or all.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { distanceToInk } from '../../ink'
import type { Place } from '../positions/objectPositions'
import { asOneStep } from '../undo/steps'
import { pictureAt, storedSpec, strokesOf } from './strokes'

const REACH = 6 // px on screen, at any zoom

function remove(editor: Editor, strokes: readonly Place[]): number {
  const { tr } = editor.state
  // From the last stroke to the first: a deletion moves only what follows it, so the positions
  // still to come stay right. This needs `strokes` in the order of the text.
  for (const { pos, node } of strokes.toReversed()) tr.delete(pos, pos + node.nodeSize)
  // With nothing to remove no transaction goes out, and undo gets no empty step.
  if (strokes.length) asOneStep(editor, () => editor.view.dispatch(tr))
  return strokes.length
}

function isHit(node: PmNode, box: DOMRect, x: number, y: number): boolean {
  const isNear =
    x >= box.left - REACH && x <= box.right + REACH && y >= box.top - REACH && y <= box.bottom + REACH
  // The cheap test of the box comes first, before any spec is parsed. A picture without width
  // gives the ink no scale to be measured at.
  if (!isNear || !box.width) return false
  const spec = storedSpec(node)
  // A shape, or ink whose spec cannot be read, is hit anywhere in its box.
  if (!spec || spec.shape) return true
  // A broad pen widens the reach: a width of 2 leaves it at 6, a width of 20 makes it 20.
  return (
    distanceToInk(spec, box.width, box.height, x - box.left, y - box.top) <= Math.max(REACH, spec.pen.width)
  )
}

/** A point of the window. Answers how many strokes were there. */
export function eraseAt(editor: Editor, x: number, y: number): number {
  const hit = strokesOf(editor.state.doc).filter(({ node, pos }) => {
    const picture = pictureAt(editor.view, pos)
    return picture && isHit(node, picture.getBoundingClientRect(), x, y)
  })
  return remove(editor, hit)
}

export const deleteAllInk = (editor: Editor): number => remove(editor, strokesOf(editor.state.doc))
