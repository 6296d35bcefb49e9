// The clipboard by button and menu: the browser and the host do what the keys do.

import type { Editor } from '@tiptap/core'
import { bridge } from '../../../../../bridge'

/** The only way to have the browser copy as its own keys do, with every form of the selection. */
export function copy(editor: Editor): boolean {
  editor.view.focus()
  return document.execCommand('copy')
}

/** Not `execCommand('cut')`: in a text with an EditContext that answers true and does nothing. */
export function cut(editor: Editor): void {
  const { view } = editor
  if (view.state.selection.empty || !copy(editor) || !view.editable) return
  view.dispatch(view.state.tr.deleteSelection().scrollIntoView().setMeta('uiEvent', 'cut'))
}

export function paste(editor: Editor): void {
  editor.view.focus()
  void bridge?.paste()
}

export function pasteAsText(editor: Editor): void {
  editor.view.focus()
  void bridge?.pasteAsText()
}

export const PASTE_KINDS = [
  { value: 'format', label: 'لصق مع التنسيق', run: paste },
  { value: 'text', label: 'لصق كنص فقط', run: pasteAsText },
] as const
