// The right button on the page: what it points at is selected first, then the context menu opens for that.

import type { Editor } from '@tiptap/core'
import { NodeSelection, TextSelection } from '@tiptap/pm/state'
import type { ContextMenuRequest } from '../actions'

export function pointAt(editor: Editor, event: MouseEvent): ContextMenuRequest {
  const { view } = editor
  const { clientX: x, clientY: y } = event
  const target = event.target as Element
  const pos = view.posAtCoords({ left: x, top: y })
  const pictureAt = pos && [pos.inside, pos.pos].find(at => view.state.doc.nodeAt(at)?.type.name === 'image')
  const { selection, doc, tr } = view.state
  if (pictureAt != null && target.closest('img, [data-node="image"]')) {
    view.dispatch(tr.setSelection(NodeSelection.create(doc, pictureAt)))
  } else if (pos && (selection.empty || pos.pos < selection.from || pos.pos > selection.to)) {
    view.dispatch(tr.setSelection(TextSelection.near(doc.resolve(pos.pos))))
  }
  view.focus()
  return { x, y, spell: misspelt(editor, target) }
}

function misspelt({ view }: Editor, target: Element): ContextMenuRequest['spell'] {
  const mark = target.closest('.spell-error')
  const word = mark?.textContent
  if (!mark || !word) return undefined
  const from = view.posAtDOM(mark, 0)
  return { at: { from, to: from + word.length }, word }
}
