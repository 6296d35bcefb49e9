// Edits as people make them, for random tests.
import type { Editor } from '@tiptap/core'
import { TextSelection } from '@tiptap/pm/state'
import { insertTyped } from '../input/insertTyped'

/** Presses a key; where nobody handles it, does what the browser would. */
export function press(editor: Editor, key: string, options: KeyboardEventInit = {}): void {
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...options })
  if (editor.view.someProp('handleKeyDown', handle => handle(editor.view, event))) return
  const { selection, tr } = editor.state
  const { $from, from } = selection
  if (!selection.empty) return
  if (key === 'Backspace' && $from.parentOffset > 0) editor.view.dispatch(tr.delete(from - 1, from))
  if (key === 'Delete' && from < $from.end()) editor.view.dispatch(tr.delete(from, from + 1))
}

export function type({ view }: Editor, text: string): void {
  const { from, to } = view.state.selection
  const insertion = () => insertTyped(view.state.tr, text)
  if (view.someProp('handleTextInput', handle => handle(view, from, to, text, insertion))) return
  view.dispatch(insertion())
}

export function select(editor: Editor, from: number, to = from): void {
  const { doc, tr } = editor.state
  const size = doc.content.size
  const at = (pos: number) => doc.resolve(Math.min(pos, size))
  editor.view.dispatch(tr.setSelection(TextSelection.between(at(from), at(to))))
}

/** Answers how to paste it. */
export function cut(editor: Editor, from: number, to: number): (at: number) => void {
  const clipboardData = new DataTransfer()
  const send = (type: string) =>
    editor.view.dom.dispatchEvent(new ClipboardEvent(type, { clipboardData, cancelable: true }))
  select(editor, from, to)
  send('cut')
  return at => {
    select(editor, at)
    // Without anything to paste, the view waits for the browser.
    if (clipboardData.types.length) send('paste')
  }
}
