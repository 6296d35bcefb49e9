// Editors for tests: one document shared by several people, each with a replica and an undo history of their own.
import { Editor, type Extensions } from '@tiptap/core'
import { Awareness } from 'y-protocols/awareness'
import * as Y from 'yjs'
import { takeDelivery } from '../../../../common/sync'
import { documentExtensions, editorExtensions, openUndo } from '../live/extensions'
import type { DocumentJson } from '../schema'
import type { DocumentUndo } from '../undo/history'

export interface Client {
  name: string
  editor: Editor
  ydoc: Y.Doc
  undo: DocumentUndo
  undoManager: Y.UndoManager
  awareness: Awareness
  close: () => void
}

/** An editor of its own, without a shared document. Needs a page, such as happy-dom. */
export function openEditor(content: DocumentJson, more: Extensions = []): Editor {
  return new Editor({
    element: document.createElement('div'),
    extensions: [...documentExtensions(), ...more],
    content,
  })
}

/** With a `clientId`, what merging decides by these numbers comes again in the next run. */
export function openClient(
  name: string,
  update?: Uint8Array,
  onUnknownContent?: () => void,
  clientId?: number,
): Client {
  const ydoc = new Y.Doc()
  if (clientId) ydoc.clientID = clientId
  if (update) Y.applyUpdate(ydoc, update)
  const awareness = new Awareness(ydoc)
  const undo = openUndo(ydoc)
  const { manager, close } = undo
  const editor = new Editor({
    element: document.createElement('div'),
    extensions: editorExtensions({
      ydoc,
      awareness,
      user: { name, color: '#1565c0' },
      undoManager: manager,
      onUnknownContent,
    }),
  })
  return {
    name,
    editor,
    ydoc,
    undo,
    undoManager: manager,
    awareness,
    close: () => {
      editor.destroy()
      awareness.destroy()
      close()
    },
  }
}

/** The place behind `word`. */
export function behind({ editor }: Client, word: string): number {
  let place = -1
  editor.state.doc.descendants((node, pos) => {
    const at = node.isText ? node.text!.indexOf(word) : -1
    if (at >= 0) place = pos + at + word.length
  })
  if (place < 0) throw new Error(`no ${word} in ${editor.getText()}`)
  return place
}

/** Brings every client to the same state. */
export function merge(clients: readonly Client[]): void {
  for (const from of clients) {
    for (const to of clients) {
      if (from === to) continue
      const updates = [Y.encodeStateAsUpdate(from.ydoc, Y.encodeStateVector(to.ydoc))]
      takeDelivery(to.ydoc, { updates, stateVector: Y.encodeStateVector(from.ydoc) }, 'network')
    }
  }
}

/** Numbers from 0 to 1 that come again with the same seed. */
export function randomNumbers(seed: number): () => number {
  let state = seed >>> 0
  return () => {
    state = (state + 0x6d2b79f5) >>> 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296
  }
}
