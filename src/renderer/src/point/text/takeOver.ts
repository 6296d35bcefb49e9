// An open box takes over a text that was changed elsewhere.

import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import type { RichText } from '../model'

/** Replaces only what differs: places outside that stay known. */
export function becomeDoc(tr: Transaction, next: Node): void {
  const start = tr.doc.content.findDiffStart(next.content)
  const end = tr.doc.content.findDiffEnd(next.content)
  if (start !== null && end) {
    const overlap = Math.max(0, start - Math.min(end.a, end.b))
    tr.replace(start, end.a + overlap, next.slice(start, end.b + overlap))
  }
  if (!tr.doc.eq(next)) tr.replaceWith(0, tr.doc.content.size, next.content)
}

/** The caret keeps its place among the letters. */
export function takeOver(editor: Editor, text: RichText): void {
  const { doc, tr } = editor.state
  const next = editor.schema.nodeFromJSON(text)
  // Paragraphs may differ in their side or direction alone. In a text of another length they do not stand where they did.
  if (next.content.size === doc.content.size)
    next.descendants((node, at) => {
      const old = doc.nodeAt(at)
      if (node.isTextblock && old?.isTextblock && !old.sameMarkup(node))
        tr.setNodeMarkup(at, null, node.attrs)
      return !node.isTextblock
    })
  becomeDoc(tr, next)
  if (tr.docChanged) editor.view.dispatch(tr.setMeta('preventUpdate', true))
}
