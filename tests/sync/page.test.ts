// The page's stores in a real browser that is killed, while its server is away.

import { mkdtempSync, readFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { type BrowserContext, chromium, type Page } from 'playwright-core'
import { build } from 'vite'
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test } from 'vitest'
import * as Y from 'yjs'
import { openDb, openReader } from '../../server/src/db'
import type { Session } from '../../src/common/session'
import { clearAway } from '../clearAway'
import { device } from '../wordDocuments'
import { makeLine } from './line'
import type { Kit } from './pageEntry'
import { ServerProcess } from './serverProcess'

/**
 * Drives the page's stores in Chromium while the tests stop, start and empty the server behind
 * them. The stores are bundled once and served by a small site; a window loads them, is given a
 * session, and is then steered through `kit` inside `page.evaluate`. What arrived is read from the
 * server's database file, not from the page. Site and server are shared by the tests, so a test
 * that stops the server has to leave it running for the next one. Browsers come and go, and what
 * they stored stays in their profile.
 */
declare const kit: Kit

const root = resolve(import.meta.dirname, '../..')
/**
 * Holds the bundle and the browser profiles, so it can go only after the last test.
 */
const folder = mkdtempSync(join(tmpdir(), 'page-'))
let server: ServerProcess
let site: Server
let address: string
/**
 * The browser started last. A test that starts a second one beside it has to close the first
 * itself.
 */
let browser: BrowserContext

beforeAll(async () => {
  // The project's own Vite configuration is not read. `process.env.NODE_ENV` is replaced in the
  // bundle because a browser has no `process`.
  await build({
    configFile: false,
    logLevel: 'error',
    root,
    define: { 'process.env.NODE_ENV': '"production"' },
    build: {
      outDir: folder,
      lib: { entry: 'tests/sync/pageEntry.ts', formats: ['es'], fileName: () => 'page.js' },
    },
  })
  site = createServer((request, response) => {
    // A path that ends in .js is read from the bundle's folder; whatever else is asked for gets
    // the page that loads the script.
    const isScript = request.url?.endsWith('.js')
    response.setHeader('Content-Type', isScript ? 'text/javascript' : 'text/html')
    response.end(
      isScript
        ? readFileSync(join(folder, request.url!))
        : '<!doctype html><script type="module" src="/page.js"></script>',
    )
  })
  await new Promise<void>(done => site.listen(0, '127.0.0.1', done))
  address = `http://127.0.0.1:${(site.address() as { port: number }).port}`
  server = await ServerProcess.create()
})
afterEach(() => browser.close())
afterAll(async () => {
  site.close()
  await server.remove()
  clearAway(folder)
})

/**
 * Starting again with the same profile name brings back what the earlier browser had stored, which
 * is how the tests look behind a kill. Tests that must not see each other's data need different
 * names.
 */
async function startBrowser(profile: string): Promise<void> {
  browser = await chromium.launchPersistentContext(join(folder, profile), {
    executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium',
    env: { ...process.env, FONTCONFIG_FILE: join(root, 'resources/fonts/fonts.conf') }, // measures as the program does
    args: ['--no-sandbox'],
  })
}

async function openWindow(session: Session): Promise<Page> {
  const page = await browser.newPage()
  page.on('pageerror', error => console.error('[page]', error))
  await page.goto(address)
  // The bundle sets `kit` when it runs; naming it in the page before that would throw.
  await page.waitForFunction(() => 'kit' in globalThis)
  await page.evaluate(session => kit.start(session), session)
  return page
}

/** The line is back: the page need not wait for its next try. */
async function startServer(...pages: Page[]): Promise<void> {
  await server.start()
  for (const page of pages) await page.evaluate(() => void dispatchEvent(new Event('online')))
}

/** Ends the browser where it stands, as a power switch would. */
async function killBrowser(page: Page): Promise<void> {
  // Listened for before the crash is sent, since the browser may be gone before `send` has
  // returned.
  const closed = browser.waitForEvent('close')
  const devtools = await browser.newCDPSession(page)
  await devtools.send('Browser.crash' as 'Browser.close').catch(() => undefined) // no answer comes any more
  await closed
}

/**
 * Registers anew for each test, so that the list of one test does not show in another. The tests
 * call it before they stop the server.
 */
const newSession = async (): Promise<Session> => ({ ...(await server.register()), serverUrl: server.url })

/**
 * Opens and closes a reader for each call, so a poll looks at the file afresh each time. Gives
 * null when the document has no stored state.
 */
function storedState(id: string): Uint8Array | null {
  const reader = openReader(server.file)
  const state = reader.q.docState.get(id)?.state
  reader.close()
  return state ? new Uint8Array(state) : null
}

/**
 * A document without a stored state gives '' just like an empty one, so '' alone does not show
 * that the document is on the server.
 */
function storedText(id: string): string | undefined {
  const state = storedState(id)
  const doc = new Y.Doc()
  if (state) Y.applyUpdate(doc, state)
  return doc.getText('t').toString()
}

test('what was made and typed offline outlives a kill, and is sent without being opened', async () => {
  const session = await newSession()
  await server.stop('SIGTERM')
  await startBrowser('killed')
  const page = await openWindow(session)
  const [id, paused, left] = await page.evaluate(async () => {
    const docs = ['Thesis', 'Diary', 'Letter'].map(title => kit.store!.create(title))
    const [thesis, diary, letter] = docs.map(doc => doc.id)
    for (const id of [thesis, diary, letter]) {
      await kit.open(id)
      kit.type(id, 'first words')
    }
    // Both are paused before the extra words. Diary stays so, and its text must not reach the
    // server. Letter loses the extra words again, drops what it held back and is closed, so it is
    // expected there as 'first words'.
    for (const id of [diary, letter]) {
      kit.pause(id)
      kit.type(id, 'for myself ')
    }
    kit.takeBack(letter, 'for myself ')
    await kit.store!.dropHeldBack(letter)
    await kit.close(letter)
    return [thesis, diary, letter]
  })
  // Gives the browser time to store the words, as the kill leaves it no chance to do so later.
  await page.waitForTimeout(300)
  await killBrowser(page)

  await startBrowser('killed')
  const again = await openWindow(session)
  // The server is still down, so these titles come from the profile alone, the newest first.
  await expect.poll(() => again.evaluate(() => kit.titles())).toEqual(['Letter', 'Diary', 'Thesis'])
  await startServer(again)
  const reader = openReader(server.file)
  const stored = (id: string) => {
    const doc = new Y.Doc()
    const state = reader.q.docState.get(id)?.state
    if (state) Y.applyUpdate(doc, new Uint8Array(state))
    return [reader.q.doc.get(id)?.title, doc.getText('t').toString()]
  }
  // Nothing was opened in the second window, so the words can only have been sent from the stored
  // copies.
  await expect.poll(() => stored(id), { timeout: 20_000 }).toEqual(['Thesis', 'first words'])
  await expect.poll(() => stored(left), { timeout: 20_000 }).toEqual(['Letter', 'first words'])
  // Checked last, when the other two texts have arrived: the title shows that Diary's record was
  // sent as well, and the empty text that its words were not.
  await expect.poll(() => stored(paused)).toEqual(['Diary', '']) // its automatic saving was off
  reader.close()
})

/**
 * The two moments at which a case can step into the common course below. The plain case leaves out
 * both.
 */
interface Order {
  /** Before the last words are typed. */
  offline?: (page: Page, id: string) => Promise<unknown>
  /** Before the window opens that looks at the list. */
  between?: (session: Session, id: string, profile: string) => Promise<unknown>
}

test.each<[string, Order]>([
  ['', {}],
  [
    ' while its new name waits',
    { offline: (page, id) => page.evaluate(id => kit.store!.rename(id, 'Minutes'), id) },
  ],
  [' while its automatic saving is off', { offline: (page, id) => page.evaluate(id => kit.pause(id), id) }],
  [
    ' while it is being sent',
    {
      between: async (_session, id) => {
        let tell: () => void
        const isAsked = new Promise<void>(resolve => {
          tell = resolve
        })
        // Stands between the server's messages and the page. With a handler set, Playwright no
        // longer passes these messages on by itself, hence the `send`. The news of the deletion is
        // held for half a second, in which the page still takes the document for a living one.
        await browser.routeWebSocket(/sync/, socket => {
          socket.connectToServer().onMessage(async message => {
            // Compared as text, so the order of the keys counts too.
            if (String(message) === JSON.stringify({ t: 'deleted', doc: id })) {
              tell()
              await new Promise(resolve => setTimeout(resolve, 500))
            }
            socket.send(message)
          })
        })
        // Requests for a single document wait until the server has announced the deletion. They
        // then reach it while the page has not yet heard of it.
        await browser.route('**/api/docs/*', async route => {
          await isAsked
          await route.continue()
        })
      },
    },
  ],
  [
    ', although the window ends that misses it first',
    {
      between: async session => {
        // Requests other than PUT pass, so this window can learn of the deletion but cannot put a
        // new document on the server before it closes.
        await browser.route('**/api/docs/*', route =>
          route.request().method() === 'PUT' ? route.abort() : route.continue(),
        )
        const first = await openWindow(session)
        await first.evaluate(() => kit.store!.refresh())
        await first.close()
        // The window that is opened next must be able to send again.
        await browser.unrouteAll()
      },
    },
  ],
  [
    ', although the browser is killed before its user has said so',
    {
      between: async (session, id, profile) => {
        const asking = await openWindow(session)
        await asking.evaluate(id => kit.open(id), id)
        await asking.evaluate(() => kit.store!.refresh())
        await asking.waitForTimeout(300)
        await killBrowser(asking)
        // The test goes on with `browser`, which has just been killed, so it needs a new one on
        // the same profile.
        await startBrowser(profile)
      },
    },
  ],
])(
  'what was written offline in a document that another device deletes goes on as a new one%s',
  async (order, act) => {
    const session = await newSession()
    const profile = `written${order}`
    await startBrowser(profile)
    const page = await openWindow(session)
    // Two documents with opposite fates: 'Minutes' will hold words the server never got and must
    // live on, 'Left alone' will have everything sent and must go.
    const [id, other] = await page.evaluate(async () => {
      const docs = [kit.store!.create('Minutes'), kit.store!.create('Left alone')]
      for (const { id } of docs) {
        await kit.open(id)
        kit.type(id, 'Present')
      }
      return docs.map(doc => doc.id)
    })
    // Both texts must be on the server first, so that later just the words typed offline are
    // unsent.
    await expect.poll(() => storedText(id)).toBe('Present')
    await expect.poll(() => storedText(other)).toBe('Present')
    await page.evaluate(other => {
      kit.type(other, 'All ')
      return kit.close(other) // before the server has confirmed it
    }, other)
    await expect.poll(() => storedText(other)).toBe('All Present')
    await server.stop('SIGTERM')
    await act.offline?.(page, id)
    // The server is down, so these words exist in this browser alone.
    await page.evaluate(id => kit.type(id, 'Not sent. '), id)
    await page.waitForTimeout(300)
    await killBrowser(page)

    await server.start()
    const headers = { Authorization: `Bearer ${session.token}` }
    // Deletes from the test process with the same token, as another device of the user would,
    // while the browser is dead and cannot hear of it.
    for (const each of [id, other])
      await fetch(`${server.url}/api/docs/${each}`, { method: 'DELETE', headers })
    await startBrowser(profile)
    await act.between?.(session, id, profile)
    const again = await openWindow(session)
    await again.evaluate(() => kit.store!.refresh())
    // 'Left alone' is gone and 'Minutes' is still listed. The case that renames offline uses the
    // same title again, so one expectation fits all cases.
    await expect.poll(() => again.evaluate(() => kit.titles())).toEqual(['Minutes'])
    const kept = await again.evaluate(() => kit.store!.list()[0].id)
    expect(kept).not.toBe(id)
    await again.evaluate(() => kit.sync!.sendClosed())
    // The new document holds the whole text, not just the unsent part: 'Not sent. ' was typed in
    // front of 'Present'.
    await expect.poll(() => storedText(kept), { timeout: 10_000 }).toBe('Not sent. Present')
  },
)

test('a deleted document whose copy cannot be read keeps no other one from coming or going', async () => {
  const session = await newSession()
  await startBrowser('unreadable')
  const page = await openWindow(session)
  const id = await page.evaluate(async () => {
    const { id } = kit.store!.create('Minutes')
    await kit.open(id)
    kit.type(id, 'Present')
    return id
  })
  await expect.poll(() => storedText(id)).toBe('Present')
  await page.evaluate(async id => {
    // Paused, so that the copy here has words the server lacks when the document is deleted.
    kit.pause(id)
    kit.type(id, 'Not sent. ')
    await kit.close(id)
    // Bound, because the browser's own `open` throws when it is called without `indexedDB` as its
    // `this`.
    const open = indexedDB.open.bind(indexedDB)
    // The name of a document's database contains its id, so this one fails to open and the others
    // still do. It holds for this page until it is loaded again.
    indexedDB.open = (name, version) => {
      if (name.includes(id)) throw new Error('unreadable')
      return open(name, version)
    }
  }, id)
  const call = (id: string, method: string, body?: string) =>
    fetch(`${server.url}/api/docs/${id}`, {
      method,
      body,
      headers: { Authorization: `Bearer ${session.token}`, 'Content-Type': 'application/json' },
    })
  await call(id, 'DELETE')
  await page.evaluate(() => kit.store!.refresh())
  // Another document made from outside. Its id is the first one with the last four characters
  // replaced, so it keeps the length of a real one.
  await call(`${id.slice(0, -4)}0000`, 'PUT', '{"title":"Agenda"}')
  await page.evaluate(() => kit.store!.refresh())
  // 'Agenda' shows that others still come in. 'Minutes' stays listed, since its copy with the
  // unsent words could not be read.
  expect((await page.evaluate(() => kit.titles())).sort()).toEqual(['Agenda', 'Minutes'])

  await server.stop('SIGTERM')
  // Now the other direction: a document made offline and closed must still be sent past the
  // unreadable one.
  const diary = await page.evaluate(async () => {
    const { id } = kit.store!.create('Diary')
    await kit.open(id)
    kit.type(id, 'Sunny')
    await kit.close(id)
    return id
  })
  await startServer(page)
  await expect.poll(() => storedText(diary), { timeout: 10_000 }).toBe('Sunny')
})

test.each<[string, (page: Page, id: string, older: Uint8Array, session: Session) => Promise<unknown>]>([
  ['while a new name waited', (page, id) => page.evaluate(id => kit.store!.rename(id, 'Report 2'), id)],
  [
    'and another device brought an older copy first',
    async (_page, id, older, session) => {
      // The other device brings back just 'first' under the same id. Yjs merges the two states, so
      // the fuller copy here must still add 'second '.
      await server.start()
      const other = device(session, id)
      Y.applyUpdate(other.ydoc, older)
      await other.saved()
      other.close()
    },
  ],
  [
    'and the window was closed meanwhile',
    async page => {
      await page.close()
      await server.start()
    },
  ],
  ['while the document was open', (page, id) => page.evaluate(id => kit.open(id), id)],
])('a text comes back from this computer after the database was emptied %s', async (order, act) => {
  const session = await newSession()
  await startBrowser(`emptied ${order}`)
  const page = await openWindow(session)
  const id = await page.evaluate(async () => {
    const { id } = kit.store!.create('Report')
    await kit.open(id)
    kit.type(id, 'first')
    return id
  })
  await expect.poll(() => storedText(id)).toBe('first')
  // Taken before 'second ' is typed, so it holds 'first' and no more.
  const older = storedState(id)!
  await page.evaluate(id => kit.type(id, 'second '), id)
  await expect.poll(() => storedText(id)).toBe('second first')
  await page.evaluate(async id => {
    await kit.close(id)
    await kit.store!.refresh()
  }, id)

  // The server is stopped before its file is changed from here. Just these two tables are emptied,
  // as the same session has to work afterwards.
  await server.stop('SIGTERM')
  const { raw, close } = openDb(server.file)
  raw.exec('DELETE FROM documents; DELETE FROM openings')
  close()
  await act(page, id, older, session)
  // Two of the cases have already started the server themselves.
  if (!server.isRunning) await server.start()
  const shown = page.isClosed() ? await openWindow(session) : page
  await shown.evaluate(() => void dispatchEvent(new Event('online')))
  await expect.poll(() => storedText(id), { timeout: 20_000 }).toBe('second first')
})

test('what one window has open is not sent by another one', async () => {
  const session = await newSession()
  await startBrowser('shown')
  const [one, two] = [await openWindow(session), await openWindow(session)]
  await server.stop('SIGTERM')
  const [shown, closed] = await one.evaluate(async () => {
    const ids = ['Shown', 'Closed'].map(title => kit.store!.create(title).id)
    for (const id of ids) {
      await kit.open(id)
      kit.type(id, 'words')
    }
    return ids
  })
  await one.waitForTimeout(300)
  await one.evaluate(
    async ([shown, closed]) => {
      // The server is down, so both texts wait in the storage that the two windows share.
      kit.pause(shown) // so that this window does not send it either
      await kit.close(closed)
    },
    [shown, closed],
  )
  await startServer(one, two)
  await expect.poll(() => storedText(closed), { timeout: 20_000 }).toBe('words')
  // 'Closed' has arrived by now, so sending works. The extra second gives a wrong sending of
  // 'Shown' the time to show up.
  await two.waitForTimeout(1000)
  expect(storedText(shown)).toBe('')
  // Once the first window has let go of the document, the second one may send it.
  await one.evaluate(id => kit.close(id), shown)
  await two.evaluate(() => kit.sync!.sendClosed())
  await expect.poll(() => storedText(shown), { timeout: 20_000 }).toBe('words')
})

test('a record that comes too late for its turn arrives, although its document was closed at once', async () => {
  const session = await newSession()
  // The port is read for each connection. Just the window `quick` goes through this line; the
  // other one talks to the server directly.
  const line = await makeLine(() => Number(new URL(server.url).port))
  onTestFinished(line.close)
  await startBrowser('quick')
  const quick = await openWindow({ ...session, serverUrl: line.url })
  const id = await quick.evaluate(async () => {
    const { id } = kit.store!.create('Prices')
    await kit.open(id, true)
    kit.type(id, 'Name ')
    return id
  })
  await expect.poll(() => storedText(id)).toBe('Name ')
  // `browser` is about to be replaced, and `afterEach` closes the newer one only.
  const first = browser
  onTestFinished(() => first.close())
  await startBrowser('elsewhere')
  const other = await openWindow(session)
  await other.evaluate(id => kit.open(id, true), id)
  await other.waitForTimeout(500)
  // Slowed from here on: 'hers ' reaches the server quickly but comes to `quick` half a second
  // late, when 'his ' is typed and the document is already being closed.
  line.delayMs = 500
  await other.evaluate(id => kit.type(id, 'hers '), id)
  await quick.evaluate(id => {
    kit.type(id, 'his ')
    return kit.close(id)
  }, id)
  // Either word may end up first, so the words are sorted: 'his hers Name ' splits into 'his',
  // 'hers', 'Name' and '', which gives ',Name,hers,his'.
  await expect
    .poll(() => storedText(id)?.split(' ').sort().join(), { timeout: 10_000 })
    .toBe(',Name,hers,his')
})

test('two windows that change the list offline keep each other’s changes', async () => {
  const session = await newSession()
  await server.stop('SIGTERM')
  await startBrowser('windows')
  const [one, two] = [await openWindow(session), await openWindow(session)]
  const make = (page: Page, name: string) =>
    page.evaluate(name => {
      for (let i = 0; i < 5; i++) kit.store!.create(`${name}${i}`)
    }, name)
  // Both windows write at the same time to the list in their common profile, where one could
  // overwrite the other's entries.
  await Promise.all([make(one, 'a'), make(two, 'b')])
  const expected = ['a', 'b'].flatMap(name => [0, 1, 2, 3, 4].map(i => `${name}${i}`))
  // Sorted, because the order depends on how the two windows took turns.
  const lists = async () => {
    const titles = [one, two].map(page => page.evaluate(() => kit.titles()))
    return (await Promise.all(titles)).map(list => list.sort())
  }
  // The server is still down, so each window must have learned of the other's documents through
  // the browser.
  await expect.poll(lists).toEqual([expected, expected])
  await startServer(one, two)
  const onServer = async () => {
    const headers = { Authorization: `Bearer ${session.token}` }
    const answer = await fetch(`${server.url}/api/docs`, { headers })
    return ((await answer.json()) as { docs: { title: string }[] }).docs.map(doc => doc.title).sort()
  }
  // An exact match of ten titles: one that is lost fails, and so does one that was sent twice.
  await expect.poll(onServer, { timeout: 10_000 }).toEqual(expected)
})

test('a document that is deleted while it is open can still be typed in, and then goes', async () => {
  const session = await newSession()
  await startBrowser('deleted')
  const page = await openWindow(session)
  const left = await page.evaluate(async () => {
    const { id } = kit.store!.create('Short-lived')
    await kit.open(id)
    kit.store!.remove(id)
    await kit.store!.refresh()
    kit.type(id, 'one more word')
    // Counts the databases whose names end with the id, which is how a document's local copy is
    // recognised.
    const copies = async () => (await indexedDB.databases()).filter(({ name }) => name?.endsWith(id)).length
    const whileOpen = await copies()
    await kit.close(id)
    // The copy may go some time after `close` has returned, so this looks up to 100 times, 20 ms
    // apart.
    for (let i = 0; i < 100 && (await copies()); i++) await new Promise(resolve => setTimeout(resolve, 20))
    return [whileOpen, await copies()]
  })
  // One copy while the document was open, although it was already deleted, and none after it was
  // closed.
  expect(left).toEqual([1, 0])
})
