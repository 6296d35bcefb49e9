/*
 * Runs a real server on a database in a temporary folder and tests it as clients do: `call` sends
 * HTTP requests, and `Bare` speaks the sync protocol over a WebSocket. One server and one database
 * file serve almost all the tests, so they keep apart by registering fresh accounts through
 * `person` and by using random document ids. Where the protocol cannot show or cause something, a
 * test goes to the file itself with `sqlite3` or `openDb`, or calls the app's own methods. Many
 * socket tests prove that nothing was sent by asking for one more answer and checking that it is
 * the very next message.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import * as Y from 'yjs'
import { frame, HEADER, MSG } from '../../src/common/sync'
import { runSync } from '../../tests/outside'
import { createApp, type ServerHandle } from './app'
import { LOCAL_EMAIL } from './auth'
import { openDb } from './db'

const folder = mkdtempSync(join(tmpdir(), 'server-'))
/**
 * The folder `deep` does not exist yet, so starting the server also has to create the missing
 * folder.
 */
const file = join(folder, 'deep', 'quorvel.db')
let app: ServerHandle
let base: string

beforeAll(async () => {
  // The short save delay lets tests see the outcome of a save soon after an update. Trusting the
  // proxy is what makes the `X-Forwarded-For` header of `call` count, and the tests of the login
  // limits depend on it.
  app = await createApp(file, { workersDir: null, saveDelayMs: 50, trustProxy: true })
  // Port 0 asks the system for a free port, and `listen` answers with the one it got.
  base = `http://127.0.0.1:${await app.listen(0, '127.0.0.1')}`
})
afterAll(async () => {
  // The server closes before the folder goes, so that it has no files open there and no save still
  // to write.
  await app.close()
  rmSync(folder, { recursive: true })
})

/** Each call comes from an address of its own, so that no test runs into the limit of another. */
let calls = 0
const proxied = (address = `10.0.0.${++calls}`) => `203.0.113.${++calls}, ${address}`

/**
 * A string body goes out as it is, so that a test can send broken JSON; anything else is turned
 * into JSON, and undefined sends no body. An empty token leaves the Authorization header out. The
 * answer is kept as bytes as well, since the content of a version is not JSON; `body` is null for
 * such answers.
 */
async function call(method: string, path: string, token = '', body?: unknown, forwarded = proxied()) {
  const answer = await fetch(base + path, {
    method,
    headers: { 'X-Forwarded-For': forwarded, ...(token && { Authorization: `Bearer ${token}` }) },
    body: body === undefined ? undefined : typeof body === 'string' ? body : JSON.stringify(body),
  })
  const bytes = new Uint8Array(await answer.arrayBuffer())
  const isJson = answer.headers.get('content-type')?.includes('json')
  return { status: answer.status, bytes, body: isJson ? JSON.parse(new TextDecoder().decode(bytes)) : null }
}

let people = 0
/**
 * Registers a new account with a password that several tests repeat when they log in. The count in
 * the address keeps accounts apart across the whole run, since they share one database.
 */
async function person() {
  const email = `person${++people}@example.org`
  const { body } = await call('POST', '/api/register', '', { email, password: 'long enough', name: '' })
  return body as { token: string; device: string; user: { id: string; email: string; name: string } }
}

/** A client that knows nothing but the protocol's text. */
class Bare {
  /**
   * Must stay ahead of `opened` and `closed`: fields are set in order, and both of those read
   * `socket`. The listeners are attached in the same turn in which the socket is made, so neither
   * event can be missed.
   */
  readonly socket = new WebSocket(`${base.replace('http', 'ws')}/sync`)
  /**
   * At most one of the two queues holds something at a time: a message goes to the longest-waiting
   * reader if there is one, and is stored only if there is none. That keeps messages in the order
   * of their arrival, which the tests rely on.
   */
  readonly #waiting: ((item: unknown) => void)[] = []
  readonly #items: unknown[] = []
  readonly opened = new Promise(resolve => this.socket.once('open', resolve))
  readonly closed = new Promise<string>(resolve =>
    this.socket.once('close', (code, reason) => resolve(`${code} ${reason}`)),
  )

  constructor() {
    this.socket.on('message', (data: Buffer, isBinary) => {
      const item = isBinary ? new Uint8Array(data) : JSON.parse(data.toString())
      const next = this.#waiting.shift()
      if (next) next(item)
      else this.#items.push(item)
    })
  }

  /**
   * Bytes go out as a binary message and everything else as JSON text. Waiting for `opened` lets a
   * test speak right after making the client.
   */
  async say(message: unknown) {
    await this.opened
    this.socket.send(message instanceof Uint8Array ? message : JSON.stringify(message))
  }

  /**
   * Takes the oldest message not read yet, or waits for the next one. It has no time limit of its
   * own: if nothing comes, the test hangs until the test runner stops it.
   */
  next(): Promise<any> {
    if (this.#items.length) return Promise.resolve(this.#items.shift())
    return new Promise(resolve => this.#waiting.push(resolve))
  }

  /**
   * Takes the `ready` message out of the queue, so that the first `next` of a test gives what came
   * after signing in.
   */
  async signIn(token: string): Promise<this> {
    await this.say({ t: 'auth', token })
    expect(await this.next()).toMatchObject({ t: 'ready' })
    return this
  }
}

/**
 * Reads an update by applying it to an empty document, so it gives the full text only for a full
 * state. An update that builds on an earlier one has to be applied after that one, as the test
 * with `replica` does.
 */
const textOf = (update: Uint8Array) => {
  const doc = new Y.Doc()
  Y.applyUpdate(doc, update)
  return doc.getText('t').toString()
}
const docWith = (text: string) => {
  const doc = new Y.Doc()
  doc.getText('t').insert(0, text)
  return doc
}
/**
 * A Yjs state vector that lists no clients: whoever sends it has nothing yet and is owed the whole
 * document.
 */
const EMPTY = new Uint8Array([0])
/**
 * Tries up to 200 times with 10 ms between, so it gives up after about two seconds plus the time
 * that the checks take.
 */
const until = async (met: () => boolean | Promise<boolean>) => {
  for (let i = 0; i < 200; i++) {
    if (await met()) return
    await new Promise(resolve => setTimeout(resolve, 10))
  }
  throw new Error('it never came')
}

describe('accounts', () => {
  test('registers, signs in and out, and says no in its own words', async () => {
    const register = (fields: object) =>
      call('POST', '/api/register', '', { email: 'a@b.co', password: '12345678', ...fields })
    // Spaces around the address are dropped and its letters made small. No name was given, so the
    // part before the @ becomes the name.
    const made = await register({ email: '  Layla@Example.org ' })
    expect(made.body.user).toMatchObject({ email: 'layla@example.org', name: 'layla' })
    // Seven characters are too few while the default eight pass, and 257 are too many. The row
    // with `LAYLA` needs the account made just above, and shows that capitals do not make another
    // address. The address of the local account cannot be registered either.
    const refused: [object, string][] = [
      [{ email: 'nobody' }, '400 invalid_email'],
      [{ password: '1234567' }, '400 weak_password'],
      [{ password: 'x'.repeat(257) }, '400 weak_password'],
      [{ email: 'LAYLA@example.org' }, '409 email_taken'],
      [{ email: LOCAL_EMAIL }, '409 email_taken'],
    ]
    for (const [fields, answer] of refused) {
      const { status, body } = await register(fields)
      expect(`${status} ${body.error}`).toBe(answer)
    }
    const login = (email: string, password: unknown) => call('POST', '/api/login', '', { email, password })
    // The password was set with an ordinary 1, so both forms of the digit have to count as the
    // same character.
    expect((await login('layla@example.org', '１2345678')).status).toBe(200) // a full-width digit
    expect((await login('layla@example.org', '123456789')).body.error).toBe('bad_credentials')
    // An unknown address gets the same error as a wrong password, so the answer does not tell
    // which accounts exist.
    expect((await login('who@example.org', '12345678')).body.error).toBe('bad_credentials')
    const { token } = made.body
    expect((await call('GET', '/api/me', token)).body.user.name).toBe('layla')
    await call('POST', '/api/logout', token)
    expect((await call('GET', '/api/me', token)).status).toBe(401)
  })

  test('behind one address, twenty wrong passwords shut one account and nobody else', async () => {
    const [pupil, classmate] = [await person(), await person()]
    const attempt = ({ user }: typeof pupil, password: string) =>
      call('POST', '/api/login', '', { email: user.email, password }, proxied('192.0.2.1'))
    // More than twenty logins that succeed, from the address used below, show that only failures
    // count.
    for (let i = 0; i < 25; i++) expect((await attempt(classmate, 'long enough')).status).toBe(200)
    // All 25 are sent at once, so an attempt has to be counted before the check of an earlier one
    // is over. Otherwise more than twenty could slip through. The answers may come in any order,
    // hence the sorting.
    const wrong = await Promise.all(Array.from({ length: 25 }, () => attempt(pupil, 'wrong')))
    expect(wrong.map(({ status }) => status).sort()).toEqual([...Array(20).fill(401), ...Array(5).fill(429)])
    // Once the account is shut for this address, even the right password is refused.
    expect((await attempt(pupil, 'long enough')).body.error).toBe('too_many_attempts')
    expect((await attempt(classmate, 'long enough')).status).toBe(200)
    // On a device where the pupil has signed in before, only what is mistyped there counts.
    const { email } = pupil.user
    const own = (password: string, device = pupil.device) =>
      call('POST', '/api/login', '', { email, password, device }, proxied('192.0.2.1'))
    const { status, body } = await own('long enough')
    expect([status, body.device]).toEqual([200, pupil.device])
    // The classmate's device is real but has never signed in to this account, so it gets no
    // exception and meets the account's limit.
    expect((await own('long enough', classmate.device)).status).toBe(429)
    // The known device has a limit of its own: after twenty wrong passwords there, the right one
    // is refused on it too.
    for (let i = 0; i < 20; i++) await own('wrong')
    expect((await own('long enough')).status).toBe(429)
  })

  test('five hundred wrong passwords behind one address keep out only devices that never signed in', async () => {
    // Both accounts are made before the address is used up. Each wrong attempt below names another
    // account, so none comes near the limit of a single account and only the address's own limit
    // can be what refuses the guest.
    const [pupil, guest] = [await person(), await person()]
    const attempt = (email: string, password: string, device?: string) =>
      call('POST', '/api/login', '', { email, password, device }, proxied('192.0.2.2'))
    // The hash of an overlong one is spared.
    for (let i = 0; i < 500; i++) await attempt(`nobody${i}@example.org`, 'x'.repeat(257))
    expect((await attempt(guest.user.email, 'long enough')).status).toBe(429)
    expect((await attempt(pupil.user.email, 'long enough', pupil.device)).status).toBe(200)
  })

  test('a server without accounts has only the one of its computer', async () => {
    // A second server needs a database file of its own. It lies in the same folder, so `afterAll`
    // removes it too.
    const own = await createApp(join(folder, 'own.db'), { workersDir: null, hasAccounts: false })
    const address = `http://127.0.0.1:${await own.listen(0, '127.0.0.1')}/api`
    const { token } = await own.localSession()
    const ask = (path: string, init?: RequestInit) =>
      fetch(address + path, { ...init, headers: { Authorization: `Bearer ${token}` } })
    const fields = JSON.stringify({ email: 'a@b.co', password: 'long enough' })
    // Registering and logging in do not exist here, even for a request that carries a valid token.
    // The session of the local account is the only way in.
    for (const path of ['/register', '/login'])
      expect((await ask(path, { method: 'POST', body: fields })).status).toBe(404)
    expect((await ask('/me')).status).toBe(200)
    await own.close()
  })

  test('the local account is one account with a fresh session each time', async () => {
    const [one, two] = [await app.localSession(), await app.localSession()]
    expect(one.user).toEqual(two.user)
    expect(one.token).not.toBe(two.token)
  })
})

describe('documents', () => {
  test('are made, named, hidden from others and deleted for good', async () => {
    const [me, other] = [await person(), await person()]
    const id = crypto.randomUUID()
    const path = `/api/docs/${id}`
    expect((await call('PUT', path, me.token)).body.doc).toMatchObject({ id, title: 'مستند بدون عنوان' })
    expect((await call('PUT', path, me.token, { title: ' Thesis ' })).body.doc.title).toBe('Thesis')
    // A request without a title leaves the name as it was; the default title is only for a
    // document that is being made.
    expect((await call('PUT', path, me.token, {})).body.doc.title).toBe('Thesis')
    // Someone else's document is answered like one that does not exist, so its id gives nothing
    // away.
    expect((await call('PUT', path, other.token, {})).body.error).toBe('not_found')
    expect((await call('DELETE', path, other.token)).status).toBe(404)
    expect((await call('GET', '/api/docs', other.token)).body.docs).toEqual([])
    expect((await call('GET', '/api/docs', me.token)).body.docs).toHaveLength(1)
    // Deleting twice succeeds both times, so a client may repeat a request whose answer it lost.
    for (const _ of [1, 2]) expect((await call('DELETE', path, me.token)).status).toBe(200)
    expect((await call('GET', '/api/docs', me.token)).body.docs).toEqual([])
    // A deleted id stays taken: the same request that would make a new document does not bring
    // this one back. Its versions can still be listed.
    expect((await call('PUT', path, me.token, {})).body.error).toBe('deleted')
    expect((await call('GET', `${path}/versions`, me.token)).status).toBe(200)
  })

  test.each([
    ['GET', '/health', 200, undefined],
    ['GET', '/', 404, 'not_found'],
    ['GET', '/api/nothing', 401, 'unauthorized'],
    ['POST', '/api/login', 400, 'bad_json', '{'],
    ['POST', '/api/login', 413, 'too_large', `"${'x'.repeat(65_535)}"`],
    ['POST', '/api/login', 401, 'bad_credentials', `"${'x'.repeat(65_534)}"`],
  ])('%s %s answers %i %s', async (method, path, status, error, body?: string) => {
    // The two long bodies sit on either side of the limit of 65,536 bytes. With the two quotes,
    // 65,535 letters make 65,537 bytes and are refused, while 65,534 make exactly 65,536 and are
    // read. What is read is a plain string without an email or password, so it fails as a login
    // and not as JSON.
    const answer = await call(method, path, '', body)
    expect(answer.status).toBe(status)
    expect(answer.body.error).toBe(error)
  })

  test('feedback is checked and comes back to its sender', async () => {
    const { token } = await person()
    const send = (fields: object) =>
      call('POST', '/api/feedback', token, { kind: 'idea', text: 'more', ...fields })
    const picture = `data:image/png;base64,${Buffer.from('png').toString('base64')}`
    expect((await send({ kind: 'rant' })).body.error).toBe('bad_feedback')
    expect((await send({ text: 'x'.repeat(5001) })).body.error).toBe('too_long')
    expect((await send({ screenshot: 'data:image/gif;base64,AA==' })).body.error).toBe('bad_screenshot')
    expect((await send({ screenshot: picture })).body.id).toBeGreaterThan(0)
    const [item] = (await call('GET', '/api/feedback', token)).body.items
    // The list only says that there is a screenshot and does not carry the picture itself.
    expect(item).toMatchObject({ kind: 'idea', text: 'more', topic: null, reply: null, screenshot: true })
  })
})

describe('the sync socket', () => {
  test('joins, gets the state, sees updates, and finds them in a version', async () => {
    const { token } = await person()
    const id = crypto.randomUUID()
    const one = await new Bare().signIn(token)
    const two = await new Bare().signIn(token)
    // The id goes out in capitals and comes back in small letters, so both spellings mean one
    // document.
    await one.say({ t: 'join', doc: id.toUpperCase(), title: 'Shared' })
    expect(await one.next()).toMatchObject({ t: 'joined', doc: id })
    // Joining an unknown id made a new document, and the account's other windows hear that their
    // list changed. The window that made it is not told.
    expect(await two.next()).toEqual({ t: 'docs-changed' })

    const doc = docWith('سلام')
    await one.say(frame(MSG.UPDATE, id, Y.encodeStateAsUpdate(doc)))
    await one.say({ t: 'ack?', doc: id, n: 7 })
    // Messages of one socket are dealt with in order, so this answer also covers the update sent
    // just before it.
    expect(await one.next()).toEqual({ t: 'ack', doc: id, n: 7 })

    await two.say({ t: 'join', doc: id, title: '' })
    expect(await one.next()).toEqual({ t: 'peer-joined', doc: id })
    expect(await two.next()).toMatchObject({ t: 'joined', doc: id })
    await two.say(frame(MSG.SYNC_STEP1, id, EMPTY))
    const state = await two.next()
    expect([state[0], textOf(state.subarray(HEADER))]).toEqual([MSG.UPDATE, 'سلام'])
    // After sending its own state the server asks for the client's in turn, so that both ends can
    // fill their gaps.
    expect((await two.next())[0]).toBe(MSG.SYNC_STEP1)

    // Has to be attached before the insert that it is meant to catch. It carries only the change,
    // the `!` after the four letters, so `replica` needs the full state first and then this
    // update.
    doc.once('update', update => void one.say(frame(MSG.UPDATE, id, update)))
    doc.getText('t').insert(4, '!')
    const relayed = await two.next()
    const replica = docWith('')
    for (const bytes of [state, relayed]) Y.applyUpdate(replica, bytes.subarray(HEADER))
    expect(replica.getText('t').toString()).toBe('سلام!')

    const versions = `/api/docs/${id}/versions`
    expect((await call('POST', versions, token, { label: 'Draft' })).body).toEqual({ saved: true })
    const [named] = (await call('GET', versions, token)).body.versions
    expect(named.label).toBe('Draft')
    expect(textOf((await call('GET', `${versions}/${named.id}`, token)).bytes)).toBe('سلام!')
    expect((await call('GET', `${versions}/x`, token)).status).toBe(404)

    one.socket.close()
    two.socket.close()
    // With both windows gone the room is empty and its document is let go, so `three` shows that
    // the text outlives them.
    await Promise.all([one.closed, two.closed])
    const three = await new Bare().signIn(token)
    await three.say({ t: 'join', doc: id, title: '' })
    await three.say(frame(MSG.SYNC_STEP1, id, EMPTY)) // at once: it waits for the join
    expect(await three.next()).toMatchObject({ t: 'joined', doc: id })
    expect(textOf((await three.next()).subarray(HEADER))).toBe('سلام!')
    three.socket.close()
  })

  test('closes on what it cannot take, and only that socket', async () => {
    const { token } = await person()
    const id = crypto.randomUUID()
    // Stays in the same document throughout. Had a broken update been passed on to it, that would
    // turn up in place of one of the `peer-joined` messages or of the last `ack`.
    const witness = await new Bare().signIn(token)
    await witness.say({ t: 'join', doc: id, title: '' })
    expect(await witness.next()).toMatchObject({ t: 'joined' })

    const early = new Bare()
    await early.say({ t: 'join', doc: id })
    expect(await early.closed).toBe('4001 unauthorized')
    const wrong = new Bare()
    await wrong.say({ t: 'auth', token: 'wrong' })
    expect(await wrong.closed).toBe('4001 unauthorized')

    // Cut in two ways below, so that the lengths inside promise more bytes than there are. The
    // lone byte 200 does the same for a state vector: its high bit says that another byte follows.
    // The `leave` is valid but longer than the 262,144 bytes that a text message may have.
    const whole = Y.encodeStateAsUpdate(docWith('a text that is cut short'))
    const bad: unknown[] = [
      frame(MSG.UPDATE, id, whole.subarray(0, whole.length - 9)),
      frame(MSG.UPDATE, id, whole.subarray(0, 20)), // in the middle of a word, with other messages behind it
      frame(MSG.SYNC_STEP1, id, new Uint8Array([200])),
      { t: 'leave', doc: id, why: 'x'.repeat(300_000) }, // all would wait while it is read
    ]
    for (const message of bad) {
      const client = await new Bare().signIn(token)
      await client.say({ t: 'join', doc: id, title: '' })
      expect(await client.next()).toMatchObject({ t: 'joined' })
      await client.say(message)
      expect(await client.closed).toBe('4002 bad_message')
      expect(await witness.next()).toMatchObject({ t: 'peer-joined' })
    }
    const garbled = await new Bare().signIn(token)
    // Sent past `say`, which would turn it into a valid JSON string.
    garbled.socket.send('{')
    expect(await garbled.closed).toBe('4002 bad_message')
    await witness.say({ t: 'ack?', doc: id, n: 1 })
    expect(await witness.next()).toMatchObject({ t: 'ack' })
    witness.socket.close()
  })

  test('signing out closes the sockets of that token, and of no other', async () => {
    const { token, user } = await person()
    // The same account with a second token, which shows that sockets are closed by token and not
    // by account.
    const other = await call('POST', '/api/login', '', { email: user.email, password: 'long enough' })
    const [ended, staying] = [await new Bare().signIn(token), await new Bare().signIn(other.body.token)]
    await call('POST', '/api/logout', token)
    expect(await ended.closed).toBe('4001 unauthorized')
    // `ack?` is answered for any document name, joined or not, so it serves as a sign that the
    // socket is still open.
    await staying.say({ t: 'ack?', doc: 'a', n: 1 })
    expect(await staying.next()).toMatchObject({ t: 'ack' })
    staying.socket.close()
  })

  test('an update that does not fit fails its sender alone, and reaches nobody', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => undefined)
    const { token } = await person()
    const id = crypto.randomUUID()
    const [witness, sender] = [await new Bare().signIn(token), await new Bare().signIn(token)]
    for (const client of [witness, sender]) {
      await client.say({ t: 'join', doc: id, title: '' })
      // The sender's queue may start with `docs-changed`, because the witness has just made the
      // document; everything up to `joined` is skipped.
      while ((await client.next()).t !== 'joined');
    }
    await witness.next() // peer-joined
    const unfit = Y.encodeStateAsUpdate(docWith('ab'))
    // The last four bytes of the update are the length 2, the two letters and the empty list of
    // deletions. A length of 0 and an empty list take their place. Nothing is cut short here, so
    // the update fails without closing the socket, unlike the broken ones in the test above.
    const hollow = new Uint8Array([...unfit.subarray(0, -4), 0, 0]) // a text without letters
    await sender.say(frame(MSG.UPDATE, id, hollow))
    await sender.say({ t: 'ack?', doc: id, n: 1 })
    // One `failed` is for the update and the other takes the place of the `ack`: a change that was
    // not taken in is not confirmed.
    expect([await sender.next(), await sender.next()]).toEqual(
      Array(2).fill({ t: 'failed', doc: id, why: 'update' }),
    )
    await witness.say({ t: 'flush', doc: id })
    // This is the first message that the witness gets since `peer-joined`, so neither the update
    // nor the failure reached it. Its own saving still works.
    expect(await witness.next()).toEqual({ t: 'flushed', doc: id, ok: true })
    for (const client of [witness, sender]) client.socket.close()
    vi.restoreAllMocks()
  })

  test('ignores what means nothing, and refuses what is not the account’s', async () => {
    const [me, other] = [await person(), await person()]
    const [mine, foreign, deleted] = [crypto.randomUUID(), crypto.randomUUID(), crypto.randomUUID()]
    // These documents are made and deleted before the client signs in, so no news about them can
    // mix with the answers below.
    await call('PUT', `/api/docs/${foreign}`, other.token)
    await call('PUT', `/api/docs/${deleted}`, me.token)
    await call('DELETE', `/api/docs/${deleted}`, me.token)
    const client = await new Bare().signIn(me.token)
    await client.say({ t: 'dance', doc: mine })
    await client.say({ t: 'join', doc: 'not an id' })
    await client.say(new Uint8Array([MSG.UPDATE, 1, 2]))
    await client.say(frame(MSG.SYNC_STEP1, mine, EMPTY)) // not joined
    await client.say({ t: 'join', doc: foreign })
    // None of the four messages before this join was answered, or its answer would come first
    // here.
    expect(await client.next()).toEqual({ t: 'denied', doc: foreign })
    await client.say({ t: 'join', doc: deleted })
    expect(await client.next()).toEqual({ t: 'deleted', doc: deleted })
    await client.say({ t: 'ack?', doc: 'anything', n: 3 })
    expect(await client.next()).toEqual({ t: 'ack', doc: 'anything', n: 3 })
    client.socket.close()
  })

  test('a stored document that cannot be read is filled anew by a device that has it', async () => {
    const { token } = await person()
    const broken = crypto.randomUUID()
    await call('PUT', `/api/docs/${broken}`, token)
    // Written behind the server's back before any window has opened the document, so the damaged
    // bytes are what the server finds at the join. The join succeeds all the same, and the
    // device's copy becomes the new content.
    runSync('sqlite3', [file, `UPDATE documents SET state = x'0102030405' WHERE id = '${broken}'`])
    const client = await new Bare().signIn(token)
    await client.say({ t: 'join', doc: broken, title: '' })
    expect(await client.next()).toMatchObject({ t: 'joined', doc: broken })
    await client.say(frame(MSG.UPDATE, broken, Y.encodeStateAsUpdate(docWith('from the device'))))
    await client.say({ t: 'flush', doc: broken })
    expect(await client.next()).toEqual({ t: 'flushed', doc: broken, ok: true })
    const query = `SELECT hex(content) FROM damaged WHERE doc_id = '${broken}'`
    // The unreadable bytes are set aside unchanged and not overwritten by the new state.
    expect(String(runSync('sqlite3', [file, query])).trim()).toBe('0102030405')
    client.socket.close()
  })

  test('a save that the disk refuses is told, stays due and outlives its last device', async () => {
    const { token } = await person()
    const id = crypto.randomUUID()
    const client = await new Bare().signIn(token)
    await client.say({ t: 'join', doc: id, title: '' })
    await client.next()
    // Makes every write of a document's state fail, whichever document it is, until the trigger is
    // dropped. The tests share this file, so it must not be left behind.
    runSync('sqlite3', [
      file,
      `CREATE TRIGGER full BEFORE UPDATE OF state ON documents BEGIN SELECT RAISE(ABORT, 'disk is full'); END`,
    ])
    await client.say(frame(MSG.UPDATE, id, Y.encodeStateAsUpdate(docWith('kept'))))
    expect(await client.next()).toEqual({ t: 'failed', doc: id, why: 'disk' })
    await client.say({ t: 'ack?', doc: id, n: 1 })
    // An update that is in memory but not on disk is not confirmed; the client hears of the
    // failure again where it asked for an `ack`.
    expect(await client.next()).toEqual({ t: 'failed', doc: id, why: 'disk' })
    await client.say({ t: 'flush', doc: id })
    expect(await client.next()).toEqual({ t: 'flushed', doc: id, ok: false })
    await expect(app.rooms.flushAll()).rejects.toThrow('could not be saved')
    client.socket.close()
    // The last window has to be gone before the trigger is dropped. Only then does the save that
    // succeeds prove that the document was kept without any device.
    await client.closed
    runSync('sqlite3', [file, 'DROP TRIGGER full'])
    const db = openDb(file)
    // The server tries again by itself, at a moment the test does not know, so the file is polled
    // over a second connection.
    await until(() => !!db.q.docState.get(id)?.state)
    expect(textOf(new Uint8Array(db.q.docState.get(id)!.state!))).toBe('kept')
    db.close()
  })
})

test('the file holds write-ahead mode, and only hashes of passwords and tokens', async () => {
  const { token } = await person()
  const ask = (sql: string) => runSync('sqlite3', [file, sql]).trim()
  expect(ask('PRAGMA journal_mode')).toBe('wal')
  // A single line means that the stored values of all sessions have the same length.
  expect(ask('SELECT DISTINCT length(token_hash) FROM sessions')).toBe('64')
  // The whole database as text, so a token or password in any table would be found. `long enough`
  // is the password of each account that `person` made.
  const everything = ask('.dump')
  expect(everything).not.toContain(token)
  expect(everything).not.toContain('long enough')
})
