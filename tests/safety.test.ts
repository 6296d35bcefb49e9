// Nobody else gets in, and what the program calls saved is saved: strangers at its ports, a full disk, a damaged database.
import { chmodSync, existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { type AddressInfo, connect, createServer } from 'node:net'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterEach, expect, test } from 'vitest'
import type { NodeJson } from '../src/renderer/src/editor/schema'
import { runSync } from './outside'
import { type Program, startProgram, until } from './program'
import { addDocument, device, recentRow, sessionOf } from './wordDocuments'

let program: Program
// The promise is returned, so the next test waits until this program is gone. The `?.` covers a
// first start that failed before `program` was set.
afterEach(() => program?.stop())

/**
 * A function, because `program` is set anew in each test and its folder changes with it.
 */
const database = () => join(program.data, 'server/quorvel.db')
/**
 * Works on the file from outside, also while the program has it open: the timeout lets sqlite3
 * wait up to 20 seconds for a lock instead of failing at once.
 */
const sql = (text: string) => runSync('sqlite3', ['-cmd', '.timeout 20000', database(), text])
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const saveState = (page: Page, state: string) => page.locator(`.save-state[data-state="${state}"]`).waitFor()

/**
 * Empty when there is no such row.
 */
const savedAt = (id: string) => sql(`SELECT updated_at FROM documents WHERE id = '${id}'`).trim()

/** The page has noted the server's last list, and with it what a database may lack later. Words may be saved in parts. */
async function listed(page: Page, id: string): Promise<void> {
  // Runs inside the page, so the time has to come in as an argument. An empty time would match any
  // entry; the row must therefore exist before `listed` is called.
  const isListed = (time: string) => Object.values(localStorage).some(list => list.includes(time))
  // `savedAt` is asked again at each look, since a further part of the words may move the time on
  // while this waits.
  await until(() => page.evaluate(isListed, savedAt(id)), 'the list')
}

/**
 * Counts across all tests of the file, so no title comes twice.
 */
let opened = 0

/**
 * Puts the document on the server through the page's session, then opens it from the list as a
 * user would. All of `content` lands in a single paragraph.
 */
async function openNew(page: Page, ...content: NodeJson[]): Promise<string> {
  const title = `رسالة ${++opened}` // another window's list shows an older one of the same name first
  const seed = { content: { type: 'doc' as const, content: [{ type: 'paragraph', content }] } }
  const id = await addDocument(await sessionOf(page), title, seed)
  await recentRow(page, title).click()
  await page.locator('.doc-content').first().waitFor()
  return id
}

/** Neither the local copies nor the server's database take anything, until `makeRoom`. */
async function fillDisk(page: Page): Promise<void> {
  // Refuses only updates that set `state`; reading and other writes still work. A second call
  // needs `makeRoom` in between, because a trigger of this name can exist only once.
  sql(
    `CREATE TRIGGER full BEFORE UPDATE OF state ON documents BEGIN SELECT RAISE(ABORT, 'disk is full'); END`,
  )
  await page.evaluate(() => {
    // Left by an earlier `makeRoom`; with it still there, the second filling in a test would have
    // no effect.
    sessionStorage.removeItem('room')
    const { add } = IDBObjectStore.prototype
    // A `function`, not an arrow: `this` has to be the store that the caller adds to.
    IDBObjectStore.prototype.add = function (...args) {
      const request = add.apply(this, args)
      // The request itself succeeds and its transaction is then rolled back, so nothing stays. The
      // mark is read at each `add`, which lets `makeRoom` end this without putting the old method
      // back.
      if (!sessionStorage.getItem('room')) request.onsuccess = () => this.transaction.abort()
      return request
    }
  })
}

/**
 * Undoes both halves of `fillDisk`. The mark is in the session storage of this one page, so it
 * must be the page that was filled.
 */
async function makeRoom(page: Page): Promise<void> {
  await page.evaluate(() => sessionStorage.setItem('room', 'yes'))
  sql('DROP TRIGGER full')
}

/** The first line of the answer to raw bytes; empty when there is none. */
function knock(port: number, bytes: string): Promise<string> {
  // Settles on `close`, which also follows an error: a refused or broken connection gives an empty
  // string and never rejects. With `latin1` each character is one byte, so `\xff` goes out as the
  // single byte 0xFF.
  return new Promise(resolve => {
    let answer = ''
    connect(port, '127.0.0.1')
      .on('data', data => (answer += data))
      .on('error', () => undefined)
      .on('close', () => resolve(answer.split('\r')[0]))
      .end(bytes, 'latin1')
  })
}

/**
 * Finds the port in the command line of the browser, where a rule maps each host name to a local
 * address. The data folder tells this program's browser from others on the computer.
 */
function portOf(host: string): number {
  const browser = runSync('ps', ['-ww', '-eo', 'args'])
    .split('\n')
    .find(line => line.includes(program.data) && line.includes('MAP '))
  // `MAP ` stands directly before the name, so `quorvel.localhost` does not match the rule for
  // `bytes.quorvel.localhost`. Without a match the result is NaN.
  return Number(new RegExp(`MAP ${host} 127.0.0.1:(\\d+)`).exec(browser ?? '')?.[1])
}

/**
 * Tries to listen on the port itself: an error means that someone holds it.
 */
const isTaken = (port: number) =>
  new Promise<boolean>(resolve => {
    const other = createServer().on('error', () => resolve(true))
    // Answers only after closing, so that the trial does not itself keep the port from its owner.
    other.listen(port, '127.0.0.1', () => other.close(() => resolve(false)))
  })

test('thousands of malformed requests leave every port answering', async () => {
  program = await startProgram()
  const { serverUrl } = await sessionOf(await program.window())
  const hosts = ['quorvel.localhost', 'bytes.quorvel.localhost']
  const ports = [...hosts.map(portOf), Number(new URL(serverUrl).port)]
  // A fixed seed gives the same requests in each run, so a failure can be repeated.
  let seed = 1
  // The product stays below 2^53 and is therefore exact. The first call turns seed 1 into 48271;
  // among the seven methods 48271 % 7 = 6 picks the last, the zero byte.
  const pick = (choices: string[]) => choices[(seed = (seed * 48_271) % 2_147_483_647) % choices.length]
  // Joins independently chosen pieces, so a sound method may meet a broken path, and a request may
  // announce 99 bytes of body that never come.
  const request = () =>
    [
      `${pick(['GET', 'GET', 'POST', 'PUT', 'CONNECT', 'OPTIONS', '\0'])} `,
      pick([
        '//',
        '/%',
        '/%00',
        '*',
        'http://[',
        '/\\',
        '/sync',
        '/~socket',
        '/api/login',
        '/a/b?size=-1',
        '/../..',
      ]),
      ` HTTP/1.1\r\nHost: ${pick([...hosts, '', '['])}\r\n`,
      pick(['', 'Connection: Upgrade\r\nUpgrade: websocket\r\n', 'Expect: x\r\n', 'Content-Length: 99\r\n']),
      pick(['', 'Sec-WebSocket-Version: 13\r\nSec-WebSocket-Key: dGhlIHNhbXBsZSBub25jZQ==\r\n', ': \r\n']),
      pick(['\r\n', '\r\n{"email":{"toString":1}}', '\r\n\xff\xff\xff\xff\xff\xff\xff\xff\xff\xff', '']),
    ].join('')
  for (const port of ports) {
    // 100 rounds of 20 make 2000 requests for each port. A round ends when all its connections
    // have closed, so a connection held open for good would stop the test here.
    for (let i = 0; i < 100; i++) await Promise.all(Array.from({ length: 20 }, () => knock(port, request())))
    // Either status will do: what counts is that the port still answers.
    expect((await fetch(`http://127.0.0.1:${port}/health`)).status).toBeOneOf([200, 403])
  }
  // A thread that breaks is named in brackets on the console, as the next test relies on; none may
  // have been.
  expect(program.output).not.toMatch(/\[(carrier|server.*|host)\]/)
})

test('a port stays held while its thread is dead, and the thread comes back', async () => {
  // The process id keeps test processes that run side by side from using each other's files.
  const call = join(process.env.TMPDIR ?? '/tmp', `break-${process.pid}`)
  const NODE_OPTIONS = `--import ${join(import.meta.dirname, 'sync/breakable.mjs')}`
  program = await startProgram({ env: { NODE_OPTIONS, QUORVEL_DB: call } })
  const page = await program.window()
  const { serverUrl } = await sessionOf(page)
  // The keys are the names of the threads, used both as the ending of the file that breaks one and
  // as its mark on the console.
  const ports = {
    carrier: portOf('bytes.quorvel.localhost'),
    'server-rooms': Number(new URL(serverUrl).port),
  }
  for (const [thread, port] of Object.entries(ports)) {
    writeFileSync(`${call}.${thread}`, '')
    // Two things end the wait: the console names the thread, and its port answers HTTP again, with
    // whatever status. A refused request becomes null and is tried again.
    await until(async () => {
      // Checked at every look, not just at the end. `until` does not catch the failure, so a port
      // found free even once ends the test.
      expect(await isTaken(port)).toBe(true)
      return (
        program.output.includes(`[${thread}]`) && (await fetch(`http://127.0.0.1:${port}`).catch(() => null))
      )
    }, thread)
  }
  // The answer must be in place before the page asks for a path.
  program.answer({ kind: 'save', answer: join(program.folder, 'large.txt') })
  await page.evaluate(async () => {
    const path = await globalThis.quorvel!.chooseSavePath('large', [{ name: 'Text', extensions: ['txt'] }])
    await globalThis.quorvel!.writeSavedFile(path!, new Uint8Array(3_000_000))
  })
  expect(statSync(join(program.folder, 'large.txt')).size).toBe(3_000_000)
})

test('when nothing can be written the user is told and saves a copy; with room again all is saved', async () => {
  program = await startProgram()
  const page = await program.window()
  // Shortens the two minutes that `connect` sets for all pages.
  page.setDefaultTimeout(9000)
  const id = await openNew(page, { type: 'text', text: 'first' })
  // The first word must be stored before the disk fills, or it would be among what is refused.
  await saveState(page, 'saved')
  await fillDisk(page)
  await page.keyboard.type(' second')
  await saveState(page, 'unsaved')

  // Returns after the click, not after the closing, since the first time the window is to stay
  // open.
  const close = async () => {
    await page.evaluate(() => window.close())
    await page.getByRole('dialog').getByRole('button', { name: 'حفظ', exact: true }).click()
  }
  await close()
  await button(page, 'البقاء هنا').click()
  await button(page, 'الرجوع إلى المستندات').waitFor()

  await makeRoom(page)
  await saveState(page, 'saved')
  // A second client of the same document sees only what the server has, so this checks more than
  // the state the page shows.
  const other = device(await sessionOf(page), id)
  await other.synced
  expect(other.ydoc.getXmlFragment('default').toString()).toContain('first second')
  other.close()

  await fillDisk(page)
  await page.keyboard.type(' third')
  const copy = join(program.folder, 'copy.txt')
  program.answer({ kind: 'save', answer: copy })
  await close() // at once: the server has confirmed what its disk will refuse
  await button(page, 'حفظ نسخة في مكان آخر').click()
  // A copy elsewhere is enough for the window to close, though the disk is still full.
  await until(() => page.isClosed(), 'the window to close')
  expect(readFileSync(copy, 'utf8')).toContain('first second third')
})

test('what was not to be saved is gone before the window, also on a full disk', async () => {
  program = await startProgram()
  const page = await program.window()
  await openNew(page, { type: 'text', text: 'first' })
  await saveState(page, 'saved')
  // Leaves the document; on a full disk this brings up the question whether to save.
  const leave = () => button(page, 'الرجوع إلى المستندات').click()
  const open = async (shown: Page) => {
    await shown.getByRole('listitem').filter({ hasText: 'رسالة' }).getByRole('button').first().click()
    return shown.locator('.doc-content').first()
  }
  // Opened afresh, the document starts from `first`. Not saving goes back to that point, so `
  // second` has to go as well, although it was saved meanwhile.
  await leave()
  await (await open(page)).click()
  await page.keyboard.press('Control+End')
  await page.keyboard.type(' second')
  await saveState(page, 'saved')
  await fillDisk(page)
  await page.keyboard.type(' third')
  await saveState(page, 'unsaved')
  await leave()
  await button(page, 'عدم الحفظ').click()
  // There is still no room, so this attempt has to fail and offer itself again.
  await button(page, 'إعادة المحاولة').click()
  await button(page, 'إعادة المحاولة').waitFor()
  await makeRoom(page)
  await button(page, 'إعادة المحاولة').click()
  await page.getByRole('listitem').filter({ hasText: 'رسالة' }).waitFor()
  // Killed as soon as the list shows: what was dropped must be off the disk by then, as nothing
  // gets time to tidy up later.
  await program.kill()
  await program.run()
  expect(await (await open(await program.window())).innerText()).toBe('first')
})

test('a damaged database is put aside, and the new one filled from the local copies; so is an emptied one', async () => {
  program = await startProgram()
  let page = await program.window()
  const id = await openNew(page, { type: 'text', text: 'kept words' })
  await button(page, 'الرجوع إلى المستندات').click()
  await page.getByRole('listitem').filter({ hasText: 'رسالة' }).waitFor()
  await program.kill()

  // Starts the program on the changed database, expects the dialog with these words, and waits for
  // the document in both the list and the database. `listed` comes last, so that the page's note
  // is up to date before the next damage.
  const comesBack = async (words: string) => {
    await program.run()
    page = await program.window()
    await page.getByRole('dialog').getByText(words).waitFor()
    await page.getByRole('listitem').filter({ hasText: 'رسالة' }).waitFor()
    await until(() => sql('SELECT id FROM documents').includes(id), 'the document')
    await listed(page, id)
  }
  // Opened to others on purpose: the check of the modes at the end then shows that the program
  // closes it again.
  chmodSync(program.data, 0o755)
  // Moves everything from the write-ahead log into the main file; without this the copy read next
  // could lack the latest writes.
  sql('PRAGMA wal_checkpoint(TRUNCATE)')
  const whole = readFileSync(database())
  // The first keeps its leading 4096 bytes, and so a valid header, with rubbish after them; the
  // second breaks off halfway.
  for (const damaged of [Buffer.from(whole).fill(0x55, 4096), whole.subarray(0, whole.length / 2)]) {
    await program.kill()
    // An old log left beside the damaged file could otherwise be applied to it.
    sql('PRAGMA wal_checkpoint(TRUNCATE)')
    writeFileSync(database(), damaged)
    await comesBack('تالفة')
    const aside = readdirSync(join(program.data, 'server')).filter(name => /-damaged-\d+\.db$/.test(name))
    // `some`, because in the second round the file put aside in the first is there too. The bytes
    // must be exactly those that were damaged.
    expect(aside.some(name => readFileSync(join(program.data, 'server', name)).equals(damaged))).toBe(true)
  }

  await program.kill()
  // To SQLite an empty file is a valid database without tables, so nothing is damaged here and the
  // dialog has other words.
  writeFileSync(database(), '')
  await program.run()
  page = await program.window()
  const other = device(await sessionOf(page), id) // it may make the document there before the page has missed it
  await page.getByRole('dialog').getByText('فارغة').waitFor()
  await until(() => other.ydoc.getXmlFragment('default').toString().includes('kept words'), 'the text')
  other.close()
  await page.getByRole('listitem').filter({ hasText: 'رسالة' }).waitFor()
  // The lower six bits are the rights of group and others: 0o755 & 0o77 would give 0o55, while
  // 0o700 gives 0.
  for (const path of [program.data, database(), `${database()}-wal`])
    expect(statSync(path).mode & 0o77).toBe(0)
})

test('a database that was put back to an older state gets what was written since', async () => {
  program = await startProgram()
  let page = await program.window()
  const id = await openNew(page, { type: 'text', text: 'first' })
  const time = () => savedAt(id)
  await saveState(page, 'saved')
  sql('PRAGMA wal_checkpoint(TRUNCATE)')
  // Taken together, after the log was emptied: the file with only `first` in it, and the time that
  // belongs to it.
  const [older, before] = [readFileSync(database()), time()]
  await page.locator('.doc-content').first().click()
  await page.keyboard.press('Control+End')
  await page.keyboard.type(' and second')
  await until(() => time() !== before, 'the words')
  // The page must have noted the newer time, for that is how it can tell later that the server has
  // fallen behind.
  await listed(page, id)
  await program.kill()

  // The log and its index go too, or SQLite could bring the newer writes back by itself and the
  // page would have nothing to do.
  for (const end of ['', '-wal', '-shm']) rmSync(database() + end, { force: true })
  writeFileSync(database(), older)
  await program.run()
  page = await program.window()
  const other = device(await sessionOf(page), id)
  await until(() => other.ydoc.getXmlFragment('default').toString().includes('and second'), 'the text')
  other.close()
})

test('a document asks before it writes over the file that another one has taken', async () => {
  program = await startProgram()
  const first = await program.window()
  await openNew(first, { type: 'text', text: 'first' })
  const path = join(program.folder, 'letter.docx')
  // Only presses the keys; each caller waits for the outcome it expects, a notice or a question.
  const save = async (page: Page, type: string) => {
    await page.locator('.doc-content').first().click()
    await page.keyboard.press('Control+End')
    await page.keyboard.type(type)
    await page.keyboard.press('Control+s')
  }
  program.answer({ kind: 'save', answer: path })
  await save(first, ' one')
  await first.getByText('تم حفظ').waitFor()
  await first.evaluate(() => globalThis.quorvel!.windows.open())
  const second = await program.window('word', 1)
  await openNew(second, { type: 'text', text: 'second' })
  // The same path again: the second document now owns the file that the first one wrote.
  program.answer({ kind: 'save', answer: path })
  await save(second, ' two')
  await second.getByText('تم حفظ').waitFor()
  const taken = readFileSync(path)

  // No answer is queued this time, since the first document already has its path and should ask in
  // the page.
  await save(first, ' three')
  await first.getByRole('dialog').getByText('بعد هذا').waitFor()
  await button(first, 'إلغاء').click()
  expect(readFileSync(path).equals(taken)).toBe(true)
  await save(first, ' four')
  await first.getByText('تم حفظ').waitFor({ state: 'hidden' }) // that of the first saving
  await button(first, 'الكتابة فوقه').click()
  await first.getByText('تم حفظ').waitFor()
  expect(readFileSync(path).equals(taken)).toBe(false)
  // Now the roles are reversed: the first document has written last, so the second must ask.
  await save(second, ' five')
  await second.getByRole('dialog').getByText('بعد هذا').waitFor()
})

test('two users of one computer work at once', async () => {
  // Stands for the other user: it holds the port that the program is told to use. `env` is applied
  // last in `spawn`, so it replaces the free port chosen there.
  const other = createServer()
  await new Promise<void>(resolve => other.listen(0, '127.0.0.1', resolve))
  program = await startProgram({ env: { QUORVEL_LOCAL_PORT: String((other.address() as AddressInfo).port) } })
  const page = await program.window()
  await openNew(page, { type: 'text', text: 'مع جار' } as NodeJson)
  await saveState(page, 'saved')
  other.close()
})

test('what users made outlasts the storage of the browser', async () => {
  program = await startProgram()
  let page = await program.window()
  await page.evaluate(() => localStorage.setItem('quorvel:parts:a', 'مع التحية'))
  const file = join(program.data, 'page-storage.json')
  await until(() => existsSync(file) && readFileSync(file, 'utf8').includes('مع التحية'), 'the copy')
  await program.kill()
  // With the browser's own storage gone, the value can only come back from the copy in
  // `page-storage.json`.
  rmSync(join(program.data, 'browser/Default/Local Storage'), { recursive: true })
  await program.run()
  page = await program.window()
  const kept = (shown: Page) => shown.evaluate(() => localStorage.getItem('quorvel:parts:a'))
  expect(await kept(page)).toBe('مع التحية')
  // Clearing and opening happen in one step; the new window must get the value back without a
  // restart.
  await page.evaluate(() => {
    localStorage.clear() // as a full disk does while the browser runs
    return globalThis.quorvel!.windows.open()
  })
  expect(await kept(await program.window('word', 1))).toBe('مع التحية')
})

/** The process ids of the program's visible browser. */
const browserId = () => {
  const { pid } = program.process
  const all = runSync('ps', ['-ww', '-eo', 'pid,ppid,args']).trim().split('\n')
  const own = all
    .map(line => line.trim().split(/\s+/))
    .find(([, parent, ...args]) => {
      // The parent must be the host, which leaves out the browser's own child processes that carry
      // the same folder. Splitting at spaces requires a data path without any.
      return Number(parent) === pid && args.includes(`--user-data-dir=${program.data}/browser`)
    })
  return Number(own![0])
}
const isGone = (id: number) => !existsSync(`/proc/${id}`)

test.each<[string, () => Promise<void>]>([
  [
    'the program is told to end',
    async () => {
      program.process.kill('SIGTERM')
      // `exitCode` stays null for a process that a signal ended, so this also demands that the
      // host handles SIGTERM and exits by itself.
      await until(() => program.process.exitCode !== null, 'the end')
      await program.run()
    },
  ],
  [
    'the program is told to end, and its browser does not come to write',
    async () => {
      // Looked up while the host still lives, because `browserId` finds the browser through its
      // parent.
      const browser = browserId()
      program.process.kill('SIGTERM')
      process.kill(browser, 'SIGKILL')
      await until(() => program.process.exitCode !== null, 'the end')
      await program.run()
    },
  ],
  [
    'the host dies alone',
    async () => {
      const browser = browserId()
      program.process.kill('SIGSTOP') // the browser alone has time to write, so its copy is the newer one
      await new Promise(resolve => setTimeout(resolve, 1500))
      program.process.kill('SIGKILL')
      // The next start uses the same browser folder, so the old browser has to be out of it first.
      await until(() => isGone(browser), 'the end of the browser')
      await program.run()
    },
  ],
  [
    'the browser dies alone',
    async () => {
      // Listens before the kill, or the event could be missed.
      const gone = new Promise(resolve => program.browser.once('disconnected', resolve))
      process.kill(browserId(), 'SIGKILL')
      await gone
      // The host still runs and starts the browser again, so there is no `run` here. Until the new
      // address answers, a failed connection counts as false and is tried again.
      const connected = () =>
        program.connect().then(
          () => true,
          () => false,
        )
      await until(connected, 'the browser')
    },
  ],
])('what was chosen last holds where %s at once', async (_name, end) => {
  program = await startProgram()
  let page = await program.window()
  // Gives the first round a key to remove.
  await page.evaluate(() => localStorage.setItem('test:0', ''))
  for (let round = 1; round <= 3; round++) {
    await page.evaluate(async round => {
      // Waits 500, 1000 and 1500 ms, so that the ending meets the browser's writing at different
      // moments.
      await new Promise(resolve => setTimeout(resolve, round * 500)) // the browser writes at times of its own
      // Removals have to last as well: after round 2 exactly `test` = 2 and `test:2` may be left,
      // and an older copy mixed in would bring `test:1` back.
      localStorage.removeItem(`test:${round - 1}`)
      localStorage.setItem(`test:${round}`, '')
      localStorage.setItem('test', String(round))
    }, round)
    await end()
    page = await program.window()
    const kept = () => Object.entries(localStorage).filter(([key]) => key.startsWith('test'))
    expect(Object.fromEntries(await page.evaluate(kept))).toEqual({
      test: String(round),
      [`test:${round}`]: '',
    })
  }
})

test('what a page notes as it goes is there at the next start', async () => {
  program = await startProgram()
  await (await program.window()).evaluate(() => {
    addEventListener('pagehide', () => localStorage.setItem('test', 'gone'))
    localStorage.setItem('test', 'there')
  })
  program.process.kill('SIGTERM')
  await until(() => program.process.exitCode !== null, 'the end')
  // The browser does not always come to write it.
  rmSync(join(program.data, 'browser/Default/Local Storage'), { recursive: true })
  await program.run()
  // `there` would mean that the copy was made before the page had its last word.
  expect(await (await program.window()).evaluate(() => localStorage.getItem('test'))).toBe('gone')
})

test('a link in edited text opens once, and only with Ctrl; a dialog keeps the keys', async () => {
  program = await startProgram()
  const page = await program.window()
  const link = (text: string, attrs: object) => ({ type: 'text', text, marks: [{ type: 'link', attrs }] })
  await openNew(
    page,
    link('defused', { href: 'javascript:alert(1)' }) as NodeJson,
    link(' sound', { href: 'https://a.example/', class: 'modal-backdrop' }) as NodeJson,
  )
  // The class comes from the document's content; if it reached the page, text could pass for a
  // part of the program's own surface.
  expect(await page.locator('.modal-backdrop').count()).toBe(0)
  // Without Ctrl this must open nothing; an address from here would show up as one too many below.
  await page.getByText('sound').click()
  for (const text of ['defused', 'sound']) await page.getByText(text).click({ modifiers: ['Control'] })
  // Goes last as an end mark: once it is in the log, the clicks before it have had their turn.
  await page.evaluate(() => window.open('https://a.example/last'))
  const opened = () => program.log().map(entry => entry.address)
  await until(() => opened().includes('https://a.example/last') && opened().length > 1, 'the addresses')
  // The whole list is compared, so a second opening or the `javascript:` address would fail it.
  expect(opened().sort()).toEqual(['https://a.example/', 'https://a.example/last'])

  await page.keyboard.press('Control+k')
  await page.getByRole('dialog').waitFor()
  // Moves the focus behind the dialog by force; the typed letters must still not reach the
  // document, and Escape must still close the dialog.
  await page.locator('.doc-content').first().focus()
  await page.keyboard.type('xyz')
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  expect(await page.locator('.doc-content').first().innerText()).not.toContain('xyz')
})
