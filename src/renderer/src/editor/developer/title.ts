// A control's title, by which the whole control is selected.

import type { Editor } from '@tiptap/core'
import { NodeSelection } from '@tiptap/pm/state'

export function selectsOnPress(title: HTMLElement, editor: Editor, getPos: () => number | undefined): void {
  title.addEventListener('mousedown', event => {
    event.preventDefault()
    const pos = getPos()
    if (pos === undefined) return
    const { doc, tr } = editor.state
    editor.view.dispatch(tr.setSelection(NodeSelection.create(doc, pos)))
    editor.view.focus()
  })
}
