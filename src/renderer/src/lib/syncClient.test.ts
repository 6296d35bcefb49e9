/*
 * Runs the sync client against a server on this machine and checks what a window reports and what
 * another one receives. One server, with its database in a temporary folder, serves most tests;
 * two start a listener or server of their own. A test opens Yjs documents through `openDoc`, edits
 * them, and waits for the save states that the client reports or for the same document in a second
 * client. Clients are destroyed after each test, the shared server after the last.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { WebSocket, WebSocketServer } from 'ws'
import { Awareness } from 'y-protocols/awareness'
import * as Y from 'yjs'
import { createApp, type ServerHandle } from '../../../../server/src/app'
import { openDb } from '../../../../server/src/db'
import { keepMovesInTurn } from '../../../common/sync'
import { newFileId } from './apps'
import { type SaveState, SyncClient, type SyncHandlers } from './syncClient'

// Tests put a spy on `send` of this class's prototype, so the client's line has to be made from
// the same class.
vi.stubGlobal('WebSocket', WebSocket)
const MIB = 1024 * 1024
const folder = mkdtempSync(join(tmpdir(), 'client-'))
let app: ServerHandle
let url: string
let token: string

beforeAll(async () => {
  app = await createApp(join(folder, 'quorvel.db'), { workersDir: null })
  // Port 0 lets the system choose a free one, which `listen` answers with.
  url = `http://127.0.0.1:${await app.listen(0, '127.0.0.1')}`
  token = (await app.localSession()).token
})
afterAll(async () => {
  // The server goes first, because its database lies in the folder.
  await app.close()
  rmSync(folder, { recursive: true })
})

const clients: SyncClient[] = []
afterEach(() => {
  // `splice(0)` empties the list, so the next test does not destroy these again.
  for (const client of clients.splice(0)) client.destroy()
})

function connect(address = url, key = token) {
  const events = { onUnauthorized: vi.fn(), onDocsChanged: vi.fn(), onStatus: vi.fn() }
  const client = new SyncClient(address, key, events, 'me')
  clients.push(client)
  return { client, events }
}

/**
 * The awareness makes the document count as shown on a screen: its local copy is held, and after
 * `detach` later edits and an unconfirmed last change are still watched. `onSaveState` stands
 * after the spread and so replaces one that a test passes.
 */
function openDoc(client: SyncClient, id = newFileId(), handlers: SyncHandlers = {}) {
  const ydoc = new Y.Doc()
  const awareness = new Awareness(ydoc)
  const states: SaveState[] = []
  const detach = client.attach(id, ydoc, awareness, 'A document', {
    ...handlers,
    onSaveState: state => states.push(state),
  })
  return { id, ydoc, awareness, states, detach }
}
/**
 * Looks at the latest state alone, so one that is already there passes at once.
 */
const becomes = (states: SaveState[], state: SaveState) =>
  vi.waitFor(() => expect(states.at(-1)).toBe(state), { timeout: 60_000, interval: 5 })

test('a document is offline, saving and saved, and other windows see it and who has it open', async () => {
  const onSynced = vi.fn()
  const one = openDoc(connect().client, undefined, { onSynced })
  // `attach` finds the connection not ready yet and calls `goOffline` before anything is awaited.
  expect(one.states).toEqual(['offline'])
  one.ydoc.getText('t').insert(0, 'before the line was up')
  one.awareness.setLocalStateField('name', 'Layla')
  await becomes(one.states, 'saved')
  expect(onSynced).toHaveBeenCalledTimes(1)

  const two = openDoc(connect().client, one.id)
  await becomes(two.states, 'saved')
  expect(two.ydoc.getText('t').toString()).toBe('before the line was up')
  await vi.waitFor(() => expect(two.awareness.getStates().get(one.ydoc.clientID)).toEqual({ name: 'Layla' }))
  one.detach()
  await vi.waitFor(() => expect(two.awareness.getStates().has(one.ydoc.clientID)).toBe(false))
})

test('an answer to an older question does not call newer words saved', async () => {
  const { ydoc, states } = openDoc(connect().client)
  await becomes(states, 'saved')
  states.length = 0
  const text = ydoc.getText('t')
  const { send } = WebSocket.prototype
  let typed = false
  const spy = vi.spyOn(WebSocket.prototype, 'send').mockImplementation(function (this: WebSocket, data: any) {
    Reflect.apply(send, this, [data])
    if (typed || !String(data).includes('ack?')) return
    // Set before the insert: that edit may send a question itself, which would insert again
    // without end.
    typed = true
    text.insert(0, 'typed while the question was on its way ')
  })
  text.insert(0, 'first ')
  await becomes(states, 'saved')
  spy.mockRestore()
  // No 'saved' may stand between the 'saving' ones: when the first question is answered, newer
  // words are already there.
  expect(states).toEqual(['saving', 'saving', 'saving', 'saved'])
})

test('an edit that waits for a turn of its own arrives, also when its window leaves at once', async () => {
  const one = openDoc(connect().client)
  await becomes(one.states, 'saved')
  one.ydoc.getMap('media').set('first', new Uint8Array(2 * MIB))
  await becomes(one.states, 'saved')
  const two = openDoc(connect().client, one.id)
  await becomes(two.states, 'saved')
  const names = () => [...two.ydoc.getMap('media').keys()].sort()
  expect(names()).toEqual(['first'])
  // Nothing is awaited between this edit and `detach`, so its confirmation cannot have come in
  // when the window lets go of the document.
  one.ydoc.getMap('media').set('last', new Uint8Array(2 * MIB))
  one.detach()
  await vi.waitFor(() => expect(names()).toEqual(['first', 'last']), { timeout: 30_000 })
})

test('a workbook whose last change arrives when it is closed is counted, and not read again', async () => {
  const { client, events } = connect()
  const sendClosed = vi.spyOn(client, 'sendClosed')
  const { ydoc, states, detach } = openDoc(client)
  keepMovesInTurn(ydoc, { inTurn: () => 'begins', unsentInTurn: () => null, needsWhole: () => false })
  await becomes(states, 'saved')
  // `sendClosed` also runs when the connection becomes ready, and that call must not count.
  sendClosed.mockClear()
  events.onDocsChanged.mockClear()
  ydoc.getMap('cells').set('last', 1)
  detach()
  ydoc.destroy()
  // Outlasts both timers: after 2000 ms a change still unconfirmed would call `sendClosed`, while
  // a confirmation has the list read 1500 ms later.
  await new Promise(resolve => setTimeout(resolve, 2500))
  expect(sendClosed).not.toHaveBeenCalled()
  expect(events.onDocsChanged).toHaveBeenCalledTimes(1)
})

test('what the server counts is asked for right after the first words, and rarely while more follow', async () => {
  const { client, events } = connect()
  const { ydoc, states } = openDoc(client)
  await becomes(states, 'saved')
  const type = async (words: string) => {
    events.onDocsChanged.mockClear()
    states.length = 0
    ydoc.getText('t').insert(0, words)
    await becomes(states, 'saved')
    await new Promise(resolve => setTimeout(resolve, 2000))
    return events.onDocsChanged.mock.calls.length
  }
  // The first confirmation reads the list after 1500 ms, within the 2000 ms that `type` waits. The
  // second comes at least some 500 ms after that reading, so its own is due up to 19,500 ms later
  // and is not seen here.
  expect([await type('first'), await type('second')]).toEqual([1, 0])
})

test('a large document goes in pieces; one that cannot go fails alone', async () => {
  const { client } = connect()
  const onFailed = vi.fn()
  const large = openDoc(client)
  const stuck = openDoc(client, undefined, { onFailed })
  const stuckWithin = openDoc(client)
  const other = openDoc(client)
  for (const { states } of [large, stuck, stuckWithin, other]) await becomes(states, 'saved')

  large.ydoc.transact(() => {
    for (let i = 0; i < 20; i++) large.ydoc.getMap('media').set(`${i}`, new Uint8Array(MIB).fill(i))
  })
  large.ydoc.getMap('media').delete('0') // while the large update is still being cut
  // One value of 65 MiB fails, also beside a small edit in the same transaction, whereas twenty
  // values of 1 MiB go through.
  stuck.ydoc.getMap('media').set('film', new Uint8Array(65 * MIB))
  stuckWithin.ydoc.transact(() => {
    stuckWithin.ydoc.getMap('media').set('film', new Uint8Array(65 * MIB))
    stuckWithin.ydoc.getText('t').insert(0, 'its title')
  })
  await becomes(stuck.states, 'failed')
  await becomes(stuckWithin.states, 'failed')
  expect(onFailed).toHaveBeenCalledTimes(1)
  other.ydoc.getText('t').insert(0, 'goes on')
  await becomes(other.states, 'saved')
  await becomes(large.states, 'saved')

  const copy = openDoc(connect().client, large.id)
  await becomes(copy.states, 'saved')
  // Each value is filled with its own number, so the last byte of the last one shows that it
  // arrived whole.
  expect(copy.ydoc.getMap<Uint8Array>('media').get('19')?.[MIB - 1]).toBe(19)
  expect(copy.ydoc.getMap('media').has('0')).toBe(false)
  expect([stuck.states.at(-1), stuckWithin.states.at(-1)]).toEqual(['failed', 'failed'])
})

test.each([
  ['goes on', 20],
  ['loses its line after the first piece', 7],
])(
  'a large change reaches another window in one step, when its sender %s',
  async (_case, count) => {
    const one = openDoc(connect().client)
    await becomes(one.states, 'saved')
    const two = openDoc(connect().client, one.id)
    await becomes(two.states, 'saved')
    const media = two.ydoc.getMap('media')
    const sizes: number[] = []
    // Yjs calls this once for a transaction, so the first size tells how much came in one step.
    media.observe(() => sizes.push(media.size))

    let sent = 0
    const { send } = WebSocket.prototype
    const spy = vi.spyOn(WebSocket.prototype, 'send').mockImplementation(function (
      this: WebSocket,
      data: any,
    ) {
      Reflect.apply(send, this, [data])
      // Messages above 1 MiB are the pieces. In the second case the line closes right after the
      // first of them, which holds seven values.
      if (data.length > MIB && ++sent === 1 && count < 20) this.close()
    })
    one.ydoc.transact(() => {
      for (let i = 0; i < 20; i++) one.ydoc.getMap('media').set(`${i}`, new Uint8Array(MIB))
    })
    await vi.waitFor(() => expect(sizes).not.toEqual([]), { timeout: 40_000 })
    spy.mockRestore()
    expect(sizes[0]).toBe(count)
    one.ydoc.getMap('media').set('later', 1)
    // Twenty values and 'later' make 21, so in the second case the other thirteen have followed
    // over a new line.
    await vi.waitFor(() => expect(media.size).toBe(21), { timeout: 40_000 })
  },
  90_000,
)

test('a slow line is connected again; only a refused session is told', async () => {
  const answers = ['auth_timeout', 'unauthorized']
  const listener = new WebSocketServer({ port: 0, host: '127.0.0.1' })
  // Each connection is closed at its first message, with the next reason from the list.
  listener.on('connection', socket => socket.on('message', () => socket.close(4001, answers.shift())))
  await new Promise(resolve => listener.once('listening', resolve))
  const { port } = listener.address() as { port: number }
  const { events } = connect(`http://127.0.0.1:${port}`)
  await vi.waitFor(() => expect(events.onUnauthorized).toHaveBeenCalledTimes(1), { timeout: 5000 })
  // Both reasons were used: the client came back after 'auth_timeout' without telling anybody.
  expect(answers).toEqual([])
  listener.close()
})

test('a full account and a document that was shut out are told as what they are', async () => {
  const path = join(folder, 'small.db')
  const small = await createApp(path, { workersDir: null, accountBytes: 1000 })
  const { client } = connect(
    `http://127.0.0.1:${await small.listen(0, '127.0.0.1')}`,
    (await small.localSession()).token,
  )
  const onFailed = vi.fn()
  const one = openDoc(client, undefined, { onFailed })
  await becomes(one.states, 'saved')
  one.ydoc.getText('t').insert(0, 'x'.repeat(5000))
  await vi.waitFor(() => expect(onFailed).toHaveBeenCalledWith(expect.stringContaining('حسابك ممتلئ')), 5000)
  // Yjs drops the content of deleted text, so the document fits into the account again and
  // recovers from its failure.
  one.ydoc.getText('t').delete(0, 5000)
  await becomes(one.states, 'saved')

  one.detach()
  const db = openDb(path)
  db.q.refuse.run(one.id, Date.now())
  db.close()
  await vi.waitFor(() => {
    // Each try attaches a new document under the same id, which detaches the one before and asks
    // the server anew.
    openDoc(client, one.id, { onFailed })
    expect(onFailed).toHaveBeenCalledWith(expect.stringContaining('أوقف الخادم'))
  }, 5000)
  client.destroy()
  await small.close()
})
