// How a command changes the text: as one step of the history, telling whether it happened.

import type { Editor } from '@tiptap/core'
import type { Fragment } from '@tiptap/pm/model'
import { NodeSelection, Selection } from '@tiptap/pm/state'
import type { NodeJson } from '../schema'
import { asOneStep } from '../undo/steps'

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

/** The place in a line that is nearest to an end of the selection. */
export function lineEdge(selection: Selection, edge: '$from' | '$to'): number {
  const $edge = selection[edge]
  const forward = edge === '$from' || selection instanceof NodeSelection
  return (Selection.findFrom($edge, forward ? 1 : -1, true) ?? Selection.near($edge)).from
}
