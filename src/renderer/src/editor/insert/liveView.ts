// Live views: small elements in the text that show a value worked out from the document, read anew at every change.
import type { Editor } from '@tiptap/core'
import type { NodeView } from '@tiptap/pm/view'

/** Told of a live view whose text has changed: its lines may be others now. */
export const REDRAWN = 'redrawn'

/** What each editor's live views do after a transaction. One listener serves them all. */
const redraws = new WeakMap<Editor, Set<() => void>>()

/** Calls `redraw` after every transaction of the editor; the answer stops it. */
export function afterTransactions(editor: Editor, redraw: () => void): () => void {
  let all = redraws.get(editor)
  if (!all) {
    const calls = new Set<() => void>()
    redraws.set(editor, calls)
    editor.on('transaction', () => {
      if (!editor.isDestroyed) for (const call of calls) call()
    })
    all = calls
  }
  all.add(redraw)
  return () => void all.delete(redraw)
}

/** The view of a field that shows `read()`. */
export function liveView(
  editor: Editor,
  className: string,
  read: () => string,
  onClick?: (event: MouseEvent) => void,
): NodeView & { dom: HTMLElement } {
  const dom = document.createElement('span')
  dom.className = className
  dom.contentEditable = 'false'
  if (onClick) dom.addEventListener('click', onClick)
  let shown = ''
  const redraw = () => {
    const text = read()
    if (text === shown) return
    dom.textContent = text
    shown = text
    dom.dispatchEvent(new Event(REDRAWN, { bubbles: true }))
  }
  redraw()
  return { dom, ignoreMutation: () => true, destroy: afterTransactions(editor, redraw) }
}
