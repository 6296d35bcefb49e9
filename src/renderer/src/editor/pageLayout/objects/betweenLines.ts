// A picture that stands alone between two lines: where it comes among words, their line goes on above it.
import type { Editor } from '@tiptap/core'
import { NodeSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { isPositioned } from '../model/spots'

/** Takes the selected picture from the middle of a line to its end. */
export function goUnderLine({ view }: Editor): void {
  if (view.isDestroyed) return
  const { selection, doc, tr } = view.state
  const picture = selection instanceof NodeSelection ? selection.node : null
  if (picture?.type.name !== 'image' || picture.attrs.wrapType !== 'topBottom') return
  const { $from, from, to } = selection
  if (isPositioned(picture.attrs) || !$from.parentOffset || !doc.resolve(to).nodeAfter) return
  view.dispatch(tr.delete(from, to)) // the line closes
  const moved = view.state.tr
  const at = endOfLine(view, from)
  moved.insert(at, picture)
  view.dispatch(moved.setSelection(NodeSelection.create(moved.doc, at)))
}

/** The place before the first letter that stands lower than the one before `pos`. */
function endOfLine(view: EditorView, pos: number): number {
  const { bottom } = view.coordsAtPos(pos, -1)
  let [low, high] = [pos, view.state.doc.resolve(pos).end()]
  while (low < high) {
    const middle = (low + high) >> 1
    const next = view.coordsAtPos(middle, 1)
    if ((next.top + next.bottom) / 2 > bottom) high = middle
    else low = middle + 1
  }
  return low
}
