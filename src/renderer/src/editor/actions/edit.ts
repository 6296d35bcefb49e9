// How a command changes the text: as one step of the history, telling whether it happened.

import type { Editor } from '@tiptap/core'
import { NodeSelection, Selection, type Transaction } from '@tiptap/pm/state'
import { type InsertedContent, inTextLook, NOT_SPLIT } from '../schema'
import { asOneStep } from '../undo/steps'

/** False when nothing changed: protection has refused it, or the document was closed while a dialog waited. */
export function edit(editor: Editor, change: () => unknown): boolean {
  if (editor.isDestroyed || !editor.isEditable) return false
  const before = editor.state.doc
  asOneStep(editor, change)
  return editor.state.doc !== before
}

/** In place of what is selected. */
export const insert = (editor: Editor, content: InsertedContent): boolean =>
  edit(editor, () => {
    const { doc, selection } = editor.state
    const after = doc.content.size - selection.to
    return editor
      .chain()
      .focus()
      .insertContent(inTextLook(editor.state, content))
      .command(({ tr }) => beginRest(tr, selection, after))
      .scrollIntoView()
      .run()
  })

/** What follows a block that went into the middle of a paragraph has no large letter of its own, nor begins a page. */
function beginRest(tr: Transaction, { $from, $to }: Selection, after: number): true {
  const $rest = tr.doc.resolve(tr.doc.content.size - after)
  const isSplit = $from.parentOffset > 0 && $to.parentOffset > 0 && $rest.parentOffset === 0
  if (!isSplit || !$rest.parent.isTextblock) return true
  for (const name of NOT_SPLIT)
    if ($rest.parent.attrs[name] != null) tr.setNodeAttribute($rest.before(), name, null)
  return true
}

/** The place in a line that is nearest to an end of the selection. */
export function lineEdge(selection: Selection, edge: '$from' | '$to'): number {
  const $edge = selection[edge]
  const forward = edge === '$from' || selection instanceof NodeSelection
  return (Selection.findFrom($edge, forward ? 1 : -1, true) ?? Selection.near($edge)).from
}
