/*
 * Drives a `DocumentSync` by handing it server messages and frames directly, over real Yjs
 * documents with a stubbed line and database. One document plays this window and another the
 * server's copy, and results are read from spies or from the window's document. `join` brings a
 * window to the joined state; `rejoin` builds on it to play an exchange up to the server's state
 * vector.
 */
import { expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { holdMoves, keepMovesInTurn, MSG, PIECE_BYTES, splitUpdate } from '../../../../common/sync'
import type { AccountDb } from '../accountDb'
import type { Connection } from './connection'
import { DocumentSync } from './documentSync'

type Update = Uint8Array<ArrayBuffer>

function join(book: Y.Doc, needsWhole = () => false, sendFrame = vi.fn(), send = vi.fn()): DocumentSync {
  keepMovesInTurn(book, { inTurn: () => 'begins', unsentInTurn: () => null, needsWhole })
  const line = { isReady: true, waiting: 0, send, sendFrame, ask: vi.fn() }
  const db = { markUnsent: async () => undefined, clearUnsent: async () => undefined }
  const opened = { docId: 'a', ydoc: book, awareness: null, title: '', handlers: {} }
  const sync = new DocumentSync(opened, line as unknown as Connection, db as unknown as AccountDb, 'server')
  sync.onMessage({ t: 'joined', doc: 'a' })
  return sync
}

/** A window with one large step, whose line is back, and what the server sends it before the answer to its question. */
function rejoin(book: Y.Doc, server: Y.Doc, relayed: Uint8Array) {
  const needsWhole = vi.fn(() => true)
  // The book already has content, so joining starts collecting: the pieces wait unapplied until
  // the state vector comes, and only then is it decided whether they hold news.
  const sync = join(book, needsWhole)
  const pieces = [...splitUpdate(relayed as Update, PIECE_BYTES / 4)]
  sync.onMessage({ t: 'moves', doc: 'a', had: 0 })
  sync.onMessage({ t: 'pieces', doc: 'a', n: pieces.length })
  for (const piece of pieces) sync.onFrame(MSG.UPDATE, piece)
  sync.onFrame(MSG.SYNC_STEP1, Y.encodeStateVector(server) as Update)
  // Takes the edit listener off the book, which the next call uses again.
  sync.end()
  return needsWhole
}

test('a step that comes back to the window that sent it before its line was lost is nothing to merge', () => {
  const [book, server] = [new Y.Doc(), new Y.Doc()]
  const write = (doc: Y.Doc) =>
    doc.transact(() => {
      for (let i = 0; i < 3000; i++) doc.getMap('cells').set(`${i}`, { v: 'x'.repeat(1000) })
    })
  write(book)
  const step = Y.encodeStateAsUpdate(book)
  Y.applyUpdate(server, step)
  expect(rejoin(book, server, step)).not.toHaveBeenCalled()

  // The same 3000 keys are set anew by the server's own client, so the book lacks these changes
  // and `needsWhole` is consulted.
  write(server)
  expect(rejoin(book, server, Y.encodeStateAsUpdate(server))).toHaveBeenCalled()
})

test.each([
  [true, { isMove: false, begins: true }],
  // One that does not know of it takes it in turn as if it moved things.
  [undefined, { isMove: true, begins: false }],
])('the server is told of what begins something as it can read it (%s)', (begins, told) => {
  const book = new Y.Doc()
  const send = vi.fn()
  const sync = join(book, undefined, undefined, send)
  // Replaces what the first `joined` said, which carried no `begins`. The book is still empty, so
  // the edit below need not wait for an exchange.
  sync.onMessage({ t: 'joined', doc: 'a', begins })
  book.getMap('cells').set('word', true)
  // Ends the step at once, without waiting for its microtask.
  sync.end()
  expect(send).toHaveBeenCalledWith(expect.objectContaining({ t: 'heard', ...told }))
})

test('what others move waits for a long step of this window, and so does all that comes after it', async () => {
  const [book, server] = [new Y.Doc(), new Y.Doc()]
  const sync = join(book)
  sync.onFrame(MSG.SYNC_STEP1, Y.encodeStateVector(server) as Update)
  const send = (word: string, isMove = false) => {
    const before = Y.encodeStateVector(server)
    server.getMap('cells').set(word, true)
    if (isMove) sync.onMessage({ t: 'moves', doc: 'a', had: 1 })
    sync.onFrame(MSG.UPDATE, Y.encodeStateAsUpdate(server, before) as Update)
  }
  // Keys come in the order they were first set, so this shows the order of arrival too.
  const arrived = () => [...book.getMap('cells').keys()]
  const release = holdMoves(book)
  send('typed')
  send('moved', true)
  send('typed later')
  expect(arrived()).toEqual(['typed'])
  release()
  await new Promise(resolve => setTimeout(resolve))
  expect(arrived()).toEqual(['typed', 'moved', 'typed later'])
  sync.end()
})

test('an exchange begins behind a large step that is still being cut', async () => {
  const [book, server] = [new Y.Doc(), new Y.Doc()]
  const sendFrame = vi.fn()
  const sync = join(book, undefined, sendFrame)
  sync.onFrame(MSG.SYNC_STEP1, Y.encodeStateVector(server) as Update)
  // Joining has already sent a state vector; without this, the first call checked below would be
  // that one.
  sendFrame.mockClear()
  book.getMap('cells').set('large', Array(3).fill('x'.repeat(PIECE_BYTES)))
  // Lets the step's microtask run, so that its place in the queue is taken before the server's
  // message comes.
  await Promise.resolve()
  server.getMap('cells').set('moved', true)
  sync.onMessage({ t: 'moves', doc: 'a', had: 0 })
  sync.onFrame(MSG.UPDATE, Y.encodeStateAsUpdate(server) as Update)
  // Cutting is asynchronous, and the question stays queued until the pieces have gone.
  await vi.waitFor(() => expect(sendFrame.mock.calls.at(-1)?.[0]).toBe(MSG.SYNC_STEP1))
  expect(sendFrame.mock.calls[0][0]).toBe(MSG.UPDATE)
  sync.end()
})
