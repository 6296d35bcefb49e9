// The right button on the page: what it points at is selected first, then the context menu opens for that.

import type { Editor } from '@tiptap/core'
import { NodeSelection, type Selection, TextSelection } from '@tiptap/pm/state'
import type { ContextMenuRequest } from '../actions'

/** Cells that are selected together are several ranges. */
const holds = ({ ranges, empty }: Selection, pos: number) =>
  !empty && ranges.some(({ $from, $to }) => pos >= $from.pos && pos <= $to.pos)

/** The browser would put the caret under the right button, and so give up cells or a picture that are selected. */
export function keepSelection({ view }: Editor, event: MouseEvent): void {
  if (event.button !== 2) return
  const pos = view.posAtCoords({ left: event.clientX, top: event.clientY })?.pos
  if (pos !== undefined && holds(view.state.selection, pos)) event.preventDefault()
}

/** Shift+F10 has no pointer, and the menu key no button. */
const isByKey = ({ pointerType, button }: PointerEvent) => !pointerType || button < 0

export function pointAt(editor: Editor, event: PointerEvent): ContextMenuRequest {
  const { view } = editor
  const { clientX: x, clientY: y } = event
  // Opened by a key it stands under the caret, and is for what is selected already.
  if (isByKey(event)) return { x, y, spell: misspeltAtCaret(editor) }
  const target = event.target as Element
  const pos = view.posAtCoords({ left: x, top: y })
  const isPicture = (at: number) => at >= 0 && view.state.doc.nodeAt(at)?.type.name === 'image'
  const pictureAt = pos && [pos.inside, pos.pos].find(isPicture) // between two paragraphs it is inside nothing
  const { selection, doc, tr } = view.state
  if (pictureAt != null && target.closest('img, [data-node="image"]')) {
    view.dispatch(tr.setSelection(NodeSelection.create(doc, pictureAt)))
  } else if (pos && !holds(selection, pos.pos)) {
    view.dispatch(tr.setSelection(TextSelection.near(doc.resolve(pos.pos))))
  }
  view.focus()
  return { x, y, spell: misspelt(editor, target) }
}

function misspeltAtCaret(editor: Editor): ContextMenuRequest['spell'] {
  const { view, state } = editor
  for (const side of [1, -1]) {
    const { node } = view.domAtPos(state.selection.from, side)
    const spell = misspelt(editor, node instanceof Element ? node : node.parentElement!)
    if (spell) return spell
  }
}

function misspelt({ view }: Editor, target: Element): ContextMenuRequest['spell'] {
  const mark = target.closest('.spell-error')
  const word = mark?.textContent
  if (!mark || !word) return undefined
  const from = view.posAtDOM(mark, 0)
  return { at: { from, to: from + word.length }, word }
}
