// How the Insert tab puts something into the text: as one step of the history, telling whether it went in.

import type { Editor } from '@tiptap/core'
import type { Fragment } from '@tiptap/pm/model'
import { NodeSelection, Selection } from '@tiptap/pm/state'
import { type DrawingSpec, renderDrawing } from '../../../drawing'
import { drawingOf, setImageAttrs } from '../../insert'
import type { NodeJson } from '../../schema'
import { asOneStep } from '../../undo/steps'

/** False when nothing changed: protection has refused it, or the document was closed while a dialog waited. */
export function edit(editor: Editor, change: () => unknown): boolean {
  if (editor.isDestroyed || !editor.isEditable) return false
  const before = editor.state.doc
  asOneStep(editor, change)
  return editor.state.doc !== before
}

/** In place of what is selected. */
export const insert = (editor: Editor, content: NodeJson | NodeJson[] | Fragment): boolean =>
  edit(editor, () => editor.chain().focus().insertContent(content).scrollIntoView().run())

/** As a node: the framework reads a plain string as HTML. */
export const insertText = (editor: Editor, text: string): boolean => insert(editor, { type: 'text', text })

export const insertImage = (editor: Editor, attrs: NodeJson['attrs']): boolean =>
  insert(editor, { type: 'image', attrs })

/** The place in a line that is nearest to an end of the selection. */
export function lineEdge(selection: Selection, edge: '$from' | '$to'): number {
  const $edge = selection[edge]
  const forward = edge === '$from' || selection instanceof NodeSelection
  return (Selection.findFrom($edge, forward ? 1 : -1, true) ?? Selection.near($edge)).from
}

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
