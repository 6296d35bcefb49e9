// A short update can hold Yjs for hours. Whoever sends one loses that document, and nobody else anything.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { WebSocket } from 'ws'
import * as Y from 'yjs'
import { frame, MSG } from '../../src/common/sync'
import { ServerProcess } from './serverProcess'

let server: ServerProcess
beforeAll(async () => {
  process.env.QUORVEL_LONGEST_WORK_S = '2'
  server = await ServerProcess.create()
  delete process.env.QUORVEL_LONGEST_WORK_S
})
afterAll(() => server?.remove())

/** Two texts whose letters all claim the beginning: each of the second is compared with all of the first. */
const heavyUpdates = () =>
  [1, 2].map(client => {
    const doc = new Y.Doc()
    doc.clientID = client
    for (let i = 0; i < 12_000; i++) doc.getText('t').insert(0, 'a')
    return Y.encodeStateAsUpdate(doc)
  })

/** Sends updates for a document as the protocol has it; answers with what the server says of it in the end. */
function send(token: string, doc: string, ...updates: Uint8Array[]): Promise<string> {
  return new Promise(resolve => {
    const socket = new WebSocket(`${server.url.replace('http', 'ws')}/sync`)
    const end = (word: string) => {
      resolve(word)
      socket.terminate()
    }
    socket.on('open', () => socket.send(JSON.stringify({ t: 'auth', token })))
    socket.on('error', () => end('no server'))
    socket.on('close', () => end('closed'))
    socket.on('message', (data, isBinary) => {
      const { t } = isBinary ? {} : JSON.parse(String(data))
      if (t === 'ready') socket.send(JSON.stringify({ t: 'join', doc, title: '' }))
      if (t === 'joined') {
        for (const update of updates) socket.send(frame(MSG.UPDATE, doc, update))
        socket.send(JSON.stringify({ t: 'ack?', doc, n: 1 }))
      }
      if (t === 'ack' || t === 'failed') end(t)
    })
  })
}

test('a document that holds the server is shut out, and the others go on', async () => {
  const [attacker, other] = [await server.register(), await server.register()]
  const [heavy, letter] = [crypto.randomUUID(), crypto.randomUUID()]
  const words = new Y.Doc()
  words.getText('t').insert(0, 'word')
  const small = Y.encodeStateAsUpdate(words)
  expect(await send(attacker.token, heavy, ...heavyUpdates())).toBe('closed')

  const start = Date.now()
  while ((await send(other.token, letter, small)) !== 'ack') {
    expect(Date.now() - start).toBeLessThan(30_000)
    await new Promise(resolve => setTimeout(resolve, 200))
  }
  expect(await send(attacker.token, heavy, small)).toBe('failed')
  await server.stop('SIGTERM')
  await server.start()
  expect(await send(attacker.token, heavy, small)).toBe('failed')
  expect(await send(attacker.token, crypto.randomUUID(), small)).toBe('ack')
})
