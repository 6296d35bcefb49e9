// For tests: editors with the features of this room and its neighbours, alone or two on one shared document.
import { Editor, type Extensions } from '@tiptap/core'
import Collaboration from '@tiptap/extension-collaboration'
import * as Y from 'yjs'
import { developerExtensions } from '../developer'
import { insertExtensions } from '../insert'
import { documentExtensions, joinExtensions } from '../live/extensions'
import { mailingsExtensions } from '../mailings'
import { referencesExtensions } from '../references'
import type { DocumentJson, NodeJson } from '../schema'

const testExtensions = (): Extensions =>
  joinExtensions(documentExtensions(), [
    ...insertExtensions,
    ...developerExtensions,
    ...referencesExtensions,
    ...mailingsExtensions,
  ])

/**
 * Editors opened here, both of a pair included, stay alive until closeEditors is called.
 */
const open: Editor[] = []

export function openEditor(content: NodeJson[] = [], ydoc?: Y.Doc): Editor {
  // With a shared document the content argument is ignored: the text comes from the replica.
  const shared = ydoc ? [Collaboration.configure({ document: ydoc })] : []
  const editor = new Editor({
    element: document.createElement('div'),
    extensions: [...testExtensions(), ...shared],
    ...(!ydoc && { content: { type: 'doc', content } }),
  })
  open.push(editor)
  return editor
}

export function closeEditors(): void {
  // Taking the editors out of the list while destroying them lets a second call find nothing to
  // destroy twice.
  for (const editor of open.splice(0)) editor.destroy()
}

/** Two devices on one document; what one does reaches the other at `exchange`. */
export function openPair() {
  const here = new Y.Doc()
  const there = new Y.Doc()
  // Each step sends only what the other side lacks by its state vector. The second runs after the
  // first, so both replicas end with the changes of both.
  const exchange = () => {
    Y.applyUpdate(there, Y.encodeStateAsUpdate(here, Y.encodeStateVector(there)))
    Y.applyUpdate(here, Y.encodeStateAsUpdate(there, Y.encodeStateVector(here)))
  }
  // The exchange comes before the second editor opens, so that one starts from whatever the first
  // has put into the document.
  const a = openEditor([], here)
  exchange()
  return { a, b: openEditor([], there), here, exchange }
}

export const jsonOf = (editor: Editor) => editor.state.doc.toJSON() as DocumentJson

/**
 * Without marks the length is 0, which spreads to nothing, so the node gets no marks key.
 */
export const words = (text: string, ...marks: string[]): NodeJson => ({
  type: 'text',
  text,
  ...(marks.length && { marks: marks.map(type => ({ type })) }),
})

export const paragraph = (...content: (NodeJson | string)[]): NodeJson => ({
  type: 'paragraph',
  content: content.map(piece => (typeof piece === 'string' ? words(piece) : piece)),
})
