// How the Insert tab puts something into the text: as one step of the history, telling whether it went in.

import type { Editor } from '@tiptap/core'
import { NodeSelection } from '@tiptap/pm/state'
import { asResized, changedSize, type DrawingSpec, drawingOf, renderDrawing } from '../../../drawing'
import { edit, insert, lineEdge } from '../../actions/edit'
import { setImageAttrs } from '../../insert'
import { shownSize } from '../../pictures'
import { LETTER_OR_DIGIT, wordAtCursor } from '../../review/words'
import { inTextLook, type NodeJson } from '../../schema'

export { edit, insert, lineEdge }

/** As a node: the framework reads a plain string as HTML. */
export const insertText = (editor: Editor, text: string): boolean => insert(editor, { type: 'text', text })

/** New objects part no word: with the caret inside one they go in behind it, and blocks behind its blank too. */
export function leaveWord(editor: Editor, forBlock: boolean): void {
  const { selection, doc } = editor.state
  const word = selection.empty && wordAtCursor(editor, LETTER_OR_DIGIT)
  if (!word || selection.from <= word.from || selection.to >= word.to) return
  const isBlank = doc.textBetween(word.to, Math.min(word.to + 1, selection.$to.end())) === ' '
  editor.commands.setTextSelection(word.to + (forBlock && isBlank ? 1 : 0))
}

/** In place of what is selected. */
export const insertObject = (editor: Editor, node: NodeJson): boolean =>
  edit(editor, () => {
    leaveWord(editor, !editor.schema.nodes[node.type].isInline)
    insert(editor, node)
  })

export const insertImage = (editor: Editor, attrs: NodeJson['attrs']): boolean =>
  insertObject(editor, { type: 'image', attrs })

/** Of the selected picture, also where its column shows it smaller. */
export function ownSize(editor: Editor): { width: number; height: number } {
  const shown = shownSize(editor)
  const { selection } = editor.state
  const { width, height } = selection instanceof NodeSelection ? selection.node.attrs : shown
  return { width: width || shown.width, height: height || shown.height }
}

/** The selected one, as its dialog is to show it. */
export function selectedDrawing(editor: Editor): DrawingSpec | undefined {
  const { selection } = editor.state
  const drawing = selection instanceof NodeSelection ? drawingOf(selection.node.attrs) : undefined
  return drawing && asResized(drawing, ownSize(editor))
}

/** A new drawing goes in after the selection, never in its place. With `replace`, the selected one is drawn anew. */
export function placeDrawing(editor: Editor, spec: DrawingSpec, replace = false): boolean {
  return edit(editor, () => {
    const attrs = { ...renderDrawing(spec), drawing: JSON.stringify(spec) }
    const { selection } = editor.state
    const old = selection instanceof NodeSelection && drawingOf(selection.node.attrs)
    if (replace && old) {
      const { to } = selection
      Object.assign(attrs, changedSize(old, ownSize(editor), spec))
      // An equation is part of its sentence, which is written on behind it.
      return (
        setImageAttrs(editor, attrs) && (spec.kind !== 'equation' || editor.commands.setTextSelection(to))
      )
    }
    leaveWord(editor, false)
    const place = lineEdge(editor.state.selection, '$to')
    const picture = inTextLook(editor.state, { type: 'image', attrs })
    return editor.chain().focus().insertContentAt(place, picture).scrollIntoView().run()
  })
}
