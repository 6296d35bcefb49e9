// The browser moves its caret at a key or a press, and tells a text editor of it in a later turn. Whoever is about to put
// the caret somewhere reads it first, or the key is taken back.

import type { EditorView } from '@tiptap/pm/view'

export const readCaret = (view: EditorView): void => Reflect.get(view, 'domObserver').flush()

/**
 * What the browser has not told yet. A caret that it puts by itself, where the text gets the keyboard back, is no one's;
 * and reading one would end a composition.
 */
export function takeCaret(view: EditorView): void {
  if (view.isDestroyed || view.composing) return
  const { active, synced } = Reflect.get(view, 'domSel')
  if (active && synced) readCaret(view)
}

/** Where lines came above an empty one out of sight, the browser would go on drawing the caret at its former place. */
export function redrawCaret(view: EditorView): void {
  const selection = view.hasFocus() && !view.composing ? view.dom.ownerDocument.getSelection() : null
  const { anchorNode, anchorOffset, isCollapsed } = selection ?? {}
  if (isCollapsed && anchorNode instanceof Element && view.dom.contains(anchorNode))
    selection!.collapse(anchorNode, anchorOffset)
}
