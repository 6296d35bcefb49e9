// Two editors on one shared document inside the page, one above the other, to write in together.
import type { Editor } from '@tiptap/core'
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { setInputViaContext } from '../../src/renderer/src/editor/input'
import { collectRevisions, resolveAll, resolveInto } from '../../src/renderer/src/editor/review'
import { documentSchema, type NodeJson } from '../../src/renderer/src/editor/schema'
import { type Client, openClient } from '../../src/renderer/src/editor/testing/clients'
import '../../src/renderer/src/editor/review/review.css'

let clients: Client[] = []

/** Opens the paragraphs for both, with the caret of the first where "|" stands. */
export function open(paragraphs: readonly string[], viaContext: boolean): void {
  // The old editors are closed before their elements leave the body.
  for (const client of clients) client.close()
  document.body.replaceChildren()
  const content: NodeJson[] = paragraphs.map(line => {
    const text = line.replace('|', '')
    // ProseMirror has no empty text nodes, so an empty line becomes a paragraph without content.
    return { type: 'paragraph', content: text ? [{ type: 'text', text }] : [] }
  })
  // Both clients start from the update of this one document. Yjs knows content by its origin, so
  // two documents built separately from the same paragraphs would not merge into one but hold
  // everything twice.
  const start = prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content }, 'default')
  clients = ['سلمى', 'Omar'].map(name => openClient(name, Y.encodeStateAsUpdate(start)))
  for (const { editor } of clients) {
    document.body.append(editor.view.dom.parentElement!)
    setInputViaContext(editor, viaContext)
  }
  const [here, there] = clients
  for (const [from, to] of [
    [here, there],
    [there, here],
  ]) {
    // Passes changes on at once, in both directions. Applying an update fires this event on the
    // receiving side as well; the origin marks it as received, so it isn't sent back.
    from.ydoc.on('update', (update: Uint8Array, origin: unknown) => {
      if (origin !== 'network') Y.applyUpdate(to.ydoc, update, 'network')
    })
  }
  // Text of the first paragraph starts at position 1, and each paragraph passed adds its length
  // and 2 for its end and the next start. For 'ab', '|cd' that is 1 + 2 + 2 = 5, just before the
  // "c". A bar must stand somewhere, or the sum runs past the last paragraph.
  let caret = 1
  for (const line of paragraphs) {
    if (line.includes('|')) caret += line.indexOf('|')
    if (line.includes('|')) break
    caret += line.length + 2
  }
  here.editor.commands.setTextSelection(caret)
  here.editor.view.focus()
}

export function track(who: number, enabled: boolean): void {
  const { editor, name } = clients[who]
  // Sets this one editor only; the other goes on as before, and the client's name becomes the
  // author of its revisions.
  Object.assign(editor.storage.trackChanges, { enabled, author: name })
}

export function focus(who: number, pos: number): void {
  const { editor } = clients[who]
  editor.commands.setTextSelection(pos)
  editor.view.focus()
}

const linesOf = (doc: Editor['state']['doc']) => doc.textBetween(0, doc.content.size, '\n')

/**
 * Resolves the changes in a transaction that is never dispatched, so asking for the result leaves
 * the editor and the shared document untouched.
 */
const resolved = ({ state }: Editor, accept: boolean) =>
  linesOf(resolveInto(state.tr, accept, () => true).doc)

export function result(who = 0) {
  const { editor } = clients[who]
  return {
    text: linesOf(editor.state.doc),
    accepted: resolved(editor, true),
    rejected: resolved(editor, false),
    revisions: collectRevisions(editor.state.doc).map(
      ({ kind, author, text }) => `${kind} ${author} ${text}`,
    ),
    caret: editor.state.selection.head,
  }
}

/**
 * Unlike the resolving in result, this changes the editor's document itself.
 */
export function acceptAll(who = 0): void {
  resolveAll(clients[who].editor, true)
}
