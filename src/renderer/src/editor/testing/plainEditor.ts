// Editors for tests of single features: the whole schema, and only the behaviour under test.
import { Editor, type Extensions } from '@tiptap/core'
import { Collaboration } from '@tiptap/extension-collaboration'
import { onTestFinished } from 'vitest'
import * as Y from 'yjs'
import { joinExtensions } from '../live/extensions'
import { schemaExtensions } from '../schema'
import type { NodeJson } from '../schema/json'

export function openEditor(content: string | NodeJson, features: Extensions = []): Editor {
  const editor = new Editor({
    element: document.body.appendChild(document.createElement('div')),
    extensions: joinExtensions(schemaExtensions(), features),
    content,
  })
  onTestFinished(() => editor.destroy())
  return editor
}

/** An editor on a shared document, where edits can be undone. */
export function openSharedEditor(ydoc: Y.Doc, features: Extensions = []): Editor {
  return openEditor('', [...features, Collaboration.configure({ fragment: ydoc.getXmlFragment('default') })])
}

/** Brings two shared documents to the same state. */
export function exchange(a: Y.Doc, b: Y.Doc): void {
  Y.applyUpdate(a, Y.encodeStateAsUpdate(b, Y.encodeStateVector(a)))
  Y.applyUpdate(b, Y.encodeStateAsUpdate(a, Y.encodeStateVector(b)))
}

/** Where a text starts in the document. */
export function placeOf(editor: Editor, text: string): number {
  let found = -1
  editor.state.doc.descendants((node, pos) => {
    const at = node.isTextblock ? node.textBetween(0, node.content.size, '', '\ufffc').indexOf(text) : -1
    if (found < 0 && at >= 0) found = pos + 1 + at
  })
  return found
}

export function paragraph(text: string, attrs?: Record<string, unknown>): NodeJson {
  return { type: 'paragraph', ...(attrs && { attrs }), ...(text && { content: [{ type: 'text', text }] }) }
}
