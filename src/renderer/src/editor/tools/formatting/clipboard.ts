// The clipboard by button and menu: the browser and the host do what the keys do.

import type { Editor } from '@tiptap/core'
import { bridge } from '../../../../../bridge'

/** The only way to have the browser copy as its own keys do, with every form of the selection. */
function press(editor: Editor, command: 'cut' | 'copy'): void {
  editor.view.focus()
  document.execCommand(command)
}

export const cut = (editor: Editor): void => press(editor, 'cut')
export const copy = (editor: Editor): void => press(editor, 'copy')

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
