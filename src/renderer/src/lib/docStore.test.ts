/*
 * Runs `DocStore` against a real document server on a local port, with its database in a temporary
 * folder, so that names, lists and deletions go through true requests. Where a test needs a lost
 * network, a proxy or a server in an older state, it puts a stub in place of `fetch`. `refresh` is
 * the step at which a store and the server exchange what they know. The outcome is then read from
 * the store's own list, from the server directly, or from a second store on the same account,
 * which shows what was noted on disk.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { createApp, type ServerHandle } from '../../../../server/src/app'
import { accountDb } from './accountDb'
import { DocStore } from './docStore'
import { ApiError, authenticate, normalizeServer, request, type Session } from './serverClient'

const folder = mkdtempSync(join(tmpdir(), 'store-'))
let app: ServerHandle
let url: string

beforeAll(async () => {
  // Port 0 lets the system choose a free one, whose number `listen` answers.
  app = await createApp(join(folder, 'quorvel.db'), { workersDir: null })
  url = `http://127.0.0.1:${await app.listen(0, '127.0.0.1')}`
})
afterAll(async () => {
  // The server goes first, as its database lies in the folder that is removed next.
  await app.close()
  rmSync(folder, { recursive: true })
})
// Also after a test that failed before it could take its stub away, which would else cut off the
// next ones.
afterEach(() => vi.unstubAllGlobals())

/**
 * A random address makes a new account at each call, which keeps the tests apart on their shared
 * server. The blanks and slashes around the URL are such as `normalizeServer` strips.
 */
const account = (): Promise<Session> =>
  authenticate(` ${url}// `, 'register', {
    email: `${crypto.randomUUID()}@example.org`,
    password: '12345678',
  })

/**
 * One user for both servers of the test with the emptied database, so that their sessions meet in
 * the same local `accountDb`.
 */
const ME = crypto.randomUUID()
/**
 * Set while that test runs. The table of cases is built before, so its function reads the address
 * when it is called.
 */
let other = ''
/**
 * `Object` makes an empty object of a list that was never saved. A queue that was there is
 * replaced, not extended.
 */
const withQueued = (saved: unknown, id: string) => ({
  ...Object(saved),
  queue: [{ key: 'a', kind: 'upsert', id, title: 'Kept' }],
})

type Lists = { docs: { updatedAt: number }[]; opening?: object }[]

const refused = vi.fn()
const titles = (store: DocStore) => store.list().map(doc => doc.title)
/**
 * Asks past the store, so it shows what has really arrived. It needs the true `fetch`: a stub has
 * to be gone before.
 */
const onServer = async (session: Session): Promise<{ id: string; title: string }[]> =>
  (await (await request(url, 'GET', '/api/docs', session.token)).json()).docs

/** The next calls get this answer from something that stands before the server. */
const answerWith = (answer: () => Response) => vi.stubGlobal('fetch', async () => answer())

test('a document made offline stays on top, and reaches the server with its last name', async () => {
  const session = await account()
  const store = new DocStore(session, refused)
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('no network')))
  // A name of blanks alone counts as none and gives way to the default for a sheet.
  const doc = store.create('  ', 'sheet')
  expect(doc.title).toBe('مصنف بدون عنوان')
  store.rename(doc.id, 'Budget')
  // Made and removed before the server heard of it, so nothing of it may arrive later.
  const gone = store.create('Gone')
  store.remove(gone.id)
  await store.refresh()
  expect(titles(store)).toEqual(['Budget'])
  vi.unstubAllGlobals()
  await store.refresh()
  // `toMatchObject` also compares the length of a list, so this fails if 'Gone' was sent as well.
  expect(await onServer(session)).toMatchObject([{ id: doc.id, title: 'Budget' }])
  expect(titles(store)).toEqual(['Budget'])
})

test('a document that one window deletes offline goes, also when another one that shows it leaves it after that', async () => {
  const session = await account()
  const store = new DocStore(session, refused)
  const { id } = store.create('Shown')
  await store.refresh()
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('no network')))
  await store.remove(id)
  // The waiting deletion has to outlast `forget`. Else the next refresh would bring the document
  // back from the server, which still has it.
  await store.forget(id)
  vi.unstubAllGlobals()
  await store.refresh()
  expect(await onServer(session)).toEqual([])
  expect(titles(store)).toEqual([])
})

test('only the document server itself can refuse a change for good', async () => {
  const session = await account()
  const store = new DocStore(session, refused)
  // Even 403 and 404 are no refusal here, as the body is a web page and not an answer of the
  // document server. Each of the five documents must stay queued and arrive at the end.
  for (const status of [403, 404, 408, 429, 502]) {
    answerWith(() => new Response('<h1>Proxy</h1>', { status }))
    store.create(`made under ${status}`)
    await store.refresh()
  }
  vi.unstubAllGlobals()
  await store.refresh()
  expect(await onServer(session)).toHaveLength(5)
})

test('a document that the server lacks is sent again; one that was deleted goes', async () => {
  const session = await account()
  const [store, elsewhere] = [new DocStore(session, refused), new DocStore({ ...session }, refused)]
  const [kept, deleted] = [store.create('Kept'), store.create('Deleted')]
  await store.refresh()
  // Deleted past the store, which learns of it at the next refresh, as if another device had done
  // it.
  await request(url, 'DELETE', `/api/docs/${deleted.id}`, session.token)
  await store.refresh()
  expect(titles(store)).toEqual(['Kept'])

  // As after the server was put back to an older state: its list is empty, and it takes the document as a new one.
  const real = fetch
  let lists = 0
  const calls: string[] = []
  vi.stubGlobal('fetch', (address: string, init: RequestInit) => {
    calls.push(`${init.method} ${new URL(address).pathname}`)
    // `lists` counts GET calls alone. The first finds 0 and gets an empty list; later ones, and
    // the other methods, reach the real server.
    return init.method === 'GET' && !lists++ ? Response.json({ docs: [] }) : real(address, init)
  })
  await store.refresh()
  // The real server never lost the document, so the titles below would not show that it was sent
  // again. The recorded call does.
  expect(calls).toContain(`PUT /api/docs/${kept.id}`)
  expect(titles(store)).toEqual(['Kept'])
  await elsewhere.refresh()
  expect(titles(elsewhere)).toEqual(['Kept'])
})

test.each<[string, (id: string, session: Session) => unknown]>([
  ['a name that still waited', id => accountDb(ME).change('list', saved => withQueued(saved, id))],
  ['another device', (id, { token }) => request(other, 'PUT', `/api/docs/${id}`, token, { title: 'Kept' })],
])(
  'a database that was emptied gets the content again, also when %s has made the document there',
  async (_who, make) => {
    const signIn = async (server: ServerHandle, serverUrl: string): Promise<Session> => ({
      ...(await server.localSession(ME)),
      serverUrl,
    })
    const store = new DocStore(await signIn(app, url), refused)
    const { id } = store.create('Kept')
    await store.refresh()
    const emptied = await createApp(join(folder, `${crypto.randomUUID()}.db`), { workersDir: null })
    other = `http://127.0.0.1:${await emptied.listen(0, '127.0.0.1')}`
    const session = await signIn(emptied, other)
    // Comes before the new stores are made, so that they start with the queue or the document
    // already there.
    await make(id, session)
    const markLost = vi.spyOn(accountDb(ME), 'markLost')
    // A new store in each round stands for a new start of the program. The first notices the loss
    // and marks it; the second must find that noted and do nothing.
    for (const times of [1, 0]) {
      const later = new DocStore(session, refused)
      later.onResent = vi.fn()
      markLost.mockClear()
      await later.refresh()
      expect(later.onResent).toHaveBeenCalledTimes(times)
      // Counts the calls that name this document, as both cases share the account `ME` and what is
      // saved for it.
      expect(markLost.mock.calls.filter(([lost]) => lost.includes(id))).toHaveLength(times)
    }
    await emptied.close()
  },
)

test('a server that was put back to an older state gets what was written since, once', async () => {
  const session = await account()
  const store = new DocStore(session, refused)
  const { id } = store.create('Letter')
  await store.refresh()
  const docs = await onServer(session)
  const markLost = vi.spyOn(accountDb(session.user.id), 'markLost')
  const noted = vi.spyOn(accountDb(session.user.id), 'change')
  const sent: number[] = []
  // The first entry is the one that gets noted. From b: 2 to b: 1 a save is missing, so the
  // document is marked; the same answer again marks nothing. With c: 9 the noted b is gone, and
  // with the empty list c is, which marks it once each.
  for (const openings of [{ a: 5 }, { b: 2, a: 5 }, { b: 1, a: 5 }, { b: 1, a: 5 }, { c: 9, a: 5 }, {}, {}]) {
    const saved = Object.entries(openings).map(([id, saves]) => ({ id, saves }))
    // The number of rounds so far keeps the times apart even within one millisecond. By this time
    // the check below finds the lists that already know of this answer.
    const updatedAt = Date.now() + sent.length
    answerWith(() => Response.json({ docs: [{ ...docs[0], updatedAt }], openings: saved }))
    markLost.mockClear()
    noted.mockClear()
    store.onResent = vi.fn()
    await store.refresh()
    // Whenever the power fails: who knows of words knows which saves had them.
    for (const list of (await Promise.all(noted.mock.results.map(({ value }) => value))) as Lists)
      if (list.docs[0].updatedAt === updatedAt) expect(list.opening).toEqual(saved[0])
    expect(store.onResent).toHaveBeenCalledTimes(markLost.mock.calls.length)
    sent.push(markLost.mock.calls.filter(([lost]) => lost.includes(id)).length)
  }
  // The first answer is another server's.
  expect(sent).toEqual([1, 0, 1, 0, 1, 1, 0])
})

test('a disk that is too full to note a missing document keeps no other one from the list', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  const session = await account()
  const store = new DocStore(session, refused)
  const { id } = store.create('Deleted elsewhere')
  await store.refresh()
  await request(url, 'DELETE', `/api/docs/${id}`, session.token)
  await request(url, 'PUT', `/api/docs/${crypto.randomUUID()}`, session.token, { title: 'New' })
  const markLost = vi.spyOn(accountDb(session.user.id), 'markLost').mockRejectedValue(new Error('full'))
  await store.refresh()
  // Leaves open whether the deleted document still shows: the point is that the new one does,
  // although the note failed.
  expect(titles(store)).toContain('New')
  markLost.mockRestore()
  await store.refresh()
  expect(titles(store)).toEqual(['New'])
  // `afterEach` takes back stubbed globals but no spies, so `console.error` would stay silent.
  vi.restoreAllMocks()
})

test('a document that the server had to make anew of its content alone keeps its name', async () => {
  const session = await account()
  const store = new DocStore(session, refused)
  const { id } = store.create('Kept')
  await store.refresh()
  await request(url, 'PUT', `/api/docs/${id}`, session.token, { title: 'مستند بدون عنوان' })
  const [made] = await onServer(session)
  const real = fetch
  let lists = 0
  // The first list shows the default name with a creation time one second ahead, as of a document
  // made anew. Later calls reach the real server, which must get the old name back.
  vi.stubGlobal('fetch', (address: string, init: RequestInit) =>
    init.method === 'GET' && !lists++
      ? Response.json({ docs: [{ ...made, createdAt: Date.now() + 1000 }] })
      : real(address, init),
  )
  await store.refresh()
  expect(titles(store)).toEqual(['Kept'])
  expect(await onServer(session)).toMatchObject([{ id, title: 'Kept' }])
})

test('a session that has ended is told, and nothing is lost', async () => {
  const session = await account()
  const store = new DocStore(session, refused)
  // Ends the session past the store, which still holds the token and finds out when it refreshes.
  await request(url, 'POST', '/api/logout', session.token)
  store.create('Waiting')
  await store.refresh()
  expect(refused).toHaveBeenCalled()
  expect(titles(store)).toEqual(['Waiting'])
})

test('a failed call says why', async () => {
  // A call that succeeds gives null, which then fails the check for `ApiError` instead of passing
  // unseen.
  const failure = async (call: Promise<unknown>) => {
    const error = await call.then(
      () => null,
      error => error,
    )
    expect(error).toBeInstanceOf(ApiError)
    return `${error.status} ${error.code}`
  }
  expect(normalizeServer(' http://a.b// ')).toBe('http://a.b')
  expect(await failure(request(url, 'GET', '/api/me', 'wrong'))).toBe('401 unauthorized')
  // Status 0 stands for no answer from a document server, be it that nothing listens or, as below,
  // that another site replies with a page and status 200.
  expect(await failure(request('http://127.0.0.1:1', 'GET', '/'))).toBe('0 offline')
  answerWith(() => new Response('oops', { status: 500 }))
  expect(await failure(request(url, 'GET', '/'))).toBe('500 server_error')
  answerWith(() => new Response('<h1>Some other site</h1>'))
  expect(await failure(authenticate(url, 'login', { email: 'a@b.co', password: 'x' }))).toBe('0 offline')
})

test('a file leads back to the document that lives in it, not to one that was saved elsewhere since', async () => {
  const store = new DocStore(await account(), refused)
  const { id } = store.create('Talk', 'point')
  await store.linkFile('/a/Talk.pptx', { id, modified: 1, sign: 'x' })
  expect(store.linkedDoc('/a/Talk.pptx', 1, 'point')).toBe(id)
  await store.linkFile('/a/Newer.pptx', { id, modified: 2, written: true })
  // Path and time still fit, but the document has moved on to the newer file.
  expect(store.linkedDoc('/a/Talk.pptx', 1, 'point')).toBeNull()
  expect(store.linkedDoc('/a/Newer.pptx', 2, 'point')).toBe(id)
  await store.noteTime('/a/Talk.pptx', 3, 'x') // written again as it was
  expect(store.linkedDoc('/a/Talk.pptx', 3, 'point')).toBeNull()
  expect(store.linkedDoc('/a/Newer.pptx', 2, 'point')).toBe(id)
  const other = store.create('Newer (2)', 'point')
  // Another document takes over the path. The first is then left without a file and does not fall
  // back to the older one.
  await store.linkFile('/a/Newer.pptx', { id: other.id, modified: 3 })
  expect(store.fileOf(id)).toBeNull()
  expect(store.linkedDoc('/a/Talk.pptx', 1, 'point')).toBeNull()
  expect(store.linkedDoc('/a/Newer.pptx', 3, 'point')).toBe(other.id)
})

test('what a full disk has refused of the list is noted once there is room', async () => {
  const session = await account()
  const store = new DocStore(session, refused)
  const { id } = store.create('Letter')
  await store.refresh() // which would note all else as well
  // Waits for earlier writes, so that the refusal below meets the link and nothing before it.
  await store.settled()
  const change = vi.spyOn(accountDb(session.user.id), 'change').mockRejectedValue(new Error('full'))
  await store.linkFile('/a/Letter.docx', { id, modified: 1, written: true })
  change.mockRestore()
  // A new store knows what is on disk, whereas `store` has the link in memory either way.
  const noted = async () => {
    const later = new DocStore(session, refused) // after a power cut
    await later.settled()
    return later.fileOf(id)?.path
  }
  expect(await noted()).toBeUndefined()
  // Nothing more is called on `store`: it has to try again by itself, within four seconds.
  await expect.poll(noted, { timeout: 4000, interval: 500 }).toBe('/a/Letter.docx')
})

test('a file leads to the account that was signed in to last, where its last changes are', async () => {
  const last = new DocStore({ ...(await account()), token: '' }, refused)
  const { id } = last.create('Offer')
  await last.linkFile('/a/Offer.docx', { id, modified: 1, sign: 'x', behind: 'here' })
  const store = new DocStore(await account(), refused, last)
  const own = store.create('Offer')
  await store.linkFile('/a/Offer.docx', { id: own.id, modified: 1 })
  // Both accounts link this path at time 1. The last one wins, as `behind` is set for its document
  // and not for the own one.
  expect(store.linkedDoc('/a/Offer.docx', 1, 'word')).toBe(id)
  expect([store.isOfLast(id), store.isOfLast(own.id)]).toEqual([true, false])
  expect(store.linkedDoc('/a/Offer.docx', 2, 'word')).toBeNull() // changed by another program since
  await store.noteTime('/a/Offer.docx', 3, 'x') // the same bytes again
  expect(store.linkedDoc('/a/Offer.docx', 3, 'word')).toBe(id)
  await store.noteTime('/a/Offer.docx', 1, 'x')
  // Now `behind` is set for both, and the own document wins. So it does further down, where it is
  // set for neither.
  await store.noteBehind(own.id, () => 'here')
  expect(store.linkedDoc('/a/Offer.docx', 1, 'word')).toBe(own.id)
  await store.noteBehind(own.id, () => undefined)
  await last.noteBehind(id, () => undefined)
  expect(store.linkedDoc('/a/Offer.docx', 1, 'word')).toBe(own.id)
})
