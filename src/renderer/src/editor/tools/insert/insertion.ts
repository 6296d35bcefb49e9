// How the Insert tab puts something into the text: as one step of the history, telling whether it went in.

import type { Editor } from '@tiptap/core'
import { NodeSelection } from '@tiptap/pm/state'
import { type DrawingSpec, renderDrawing } from '../../../drawing'
import { edit, insert, lineEdge } from '../../actions/edit'
import { drawingOf, setImageAttrs } from '../../insert'
import type { NodeJson } from '../../schema'

export { edit, insert, lineEdge }

/** As a node: the framework reads a plain string as HTML. */
export const insertText = (editor: Editor, text: string): boolean => insert(editor, { type: 'text', text })

export const insertImage = (editor: Editor, attrs: NodeJson['attrs']): boolean =>
  insert(editor, { type: 'image', attrs })

/** A new drawing goes in after the selection, never in its place. With `replace`, the selected one is drawn anew. */
export function placeDrawing(editor: Editor, spec: DrawingSpec, replace = false): boolean {
  return edit(editor, () => {
    const attrs = { ...renderDrawing(spec), drawing: JSON.stringify(spec) }
    const { selection } = editor.state
    if (replace && selection instanceof NodeSelection && drawingOf(selection.node.attrs)) {
      return setImageAttrs(editor, attrs)
    }
    const place = lineEdge(selection, '$to')
    return editor.chain().focus().insertContentAt(place, { type: 'image', attrs }).scrollIntoView().run()
  })
}
