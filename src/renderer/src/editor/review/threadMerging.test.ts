/*
 * Checks that two devices changing one thread at the same moment end up with the same thread and
 * all replies. Both start from a shared copy, edit unseen by each other, then exchange updates
 * through a third document. Each step builds on the state the last one left.
 */
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import type { CommentThread } from './comments'
import { watchThreads } from './threadMerging'
import { readThreads, writeThread } from './threads'

const said = (text: string, createdAt: number) => ({ author: 'سارة', text, createdAt })

function devices(otherClient: number) {
  const docs = [5, otherClient].map(client => {
    const ydoc = new Y.Doc()
    ydoc.clientID = client
    return ydoc
  })
  writeThread(docs[0], { id: 'a', ...said('كم؟', 1), resolved: false, replies: [said('عشرة', 2)] })
  Y.applyUpdate(docs[1], Y.encodeStateAsUpdate(docs[0]))
  for (const ydoc of docs) watchThreads(ydoc)
  return docs
}

const change = (ydoc: Y.Doc, edit: (thread: CommentThread) => Partial<CommentThread>) => {
  // Writes the whole thread as this device knows it, so two unsynced changes compete even when
  // they touch different fields.
  const thread = readThreads(ydoc).get('a')!
  writeThread(ydoc, { ...thread, ...edit(thread) })
}
const reply = (ydoc: Y.Doc, text: string, at: number) =>
  change(ydoc, ({ replies }) => ({ replies: [...replies, said(text, at)] }))

/** The server frees the version that gave way before either device hears of it. */
function meet(docs: Y.Doc[]): void {
  const server = new Y.Doc()
  // The first round brings out the conflict; the second spreads the replies put back.
  for (let round = 0; round < 2; round++) {
    for (const ydoc of docs) Y.applyUpdate(server, Y.encodeStateAsUpdate(ydoc))
    for (const ydoc of docs) Y.applyUpdate(ydoc, Y.encodeStateAsUpdate(server), 'server')
  }
}

// Yjs lets the higher client id win between concurrent writes to one key: against 5, client 1
// loses and 9 wins.
test.each([1, 9])('replies and a mark as resolved at the same moment: no reply is lost (%#)', client => {
  const docs = devices(client)
  const now = () =>
    docs.map(ydoc => {
      const { replies, resolved } = readThreads(ydoc).get('a')!
      return [...replies.map(({ text }) => text), resolved].join()
    })
  reply(docs[0], 'بل تسعة', 4)
  change(docs[1], () => ({ resolved: true }))
  meet(docs)
  expect(now()).toEqual(Array(2).fill('عشرة,بل تسعة,false'))

  reply(docs[0], 'نعم', 6)
  reply(docs[1], 'حسنًا', 5)
  meet(docs)
  expect(now()).toEqual(Array(2).fill('عشرة,بل تسعة,حسنًا,نعم,false'))

  // Written with every reply known, so nothing is put back and the mark stands.
  change(docs[1], () => ({ resolved: true }))
  meet(docs)
  expect(now()).toEqual(Array(2).fill('عشرة,بل تسعة,حسنًا,نعم,true'))
})
