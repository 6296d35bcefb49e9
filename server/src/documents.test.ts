/*
 * Runs createDocuments against real database files in a temporary folder, with the store's calls
 * made in the same thread behind an async writer. Yjs documents play the devices: they usually
 * load the current content through answerSync, send updates, and the tests then compare the stored
 * state, the tails of single changes and the versions. A second start on the same file name acts
 * as a restart, because the new instance knows just what the database holds. Opened databases go
 * into one shared list that is closed and emptied after each test.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { afterAll, afterEach, expect, onTestFinished, test, vi } from 'vitest'
import * as Y from 'yjs'
import { type Failure, HEADER, RESTORED } from '../../src/common/sync'
import { openDb, type ServerDb } from './db'
import { createDocuments, type SaveOptions, type Writer } from './documents'
import { Replica } from './replica'
import { storeCalls } from './store'

const folder = mkdtempSync(join(tmpdir(), 'documents-'))
const databases: ServerDb[] = []
afterEach(() => {
  // Emptying the list keeps a database from being closed twice, and makes databases[0] the first
  // one that the running test opened.
  for (const db of databases.splice(0)) db.close()
})
afterAll(() => rmSync(folder, { recursive: true }))

function start(file: string, options: SaveOptions = {}) {
  const db = openDb(join(folder, file))
  databases.push(db)
  // A restart finds the row already there and must go on with what the first run stored.
  if (!db.q.doc.get('d')) {
    db.q.insertUser.run('u', 'u@example.org', 'u', Buffer.alloc(16), Buffer.alloc(64), 0)
    db.q.insertDoc.run('d', 'u', 'title', 0, 0)
  }
  const store = storeCalls(db)
  // The async wrappers turn a throw of the store into a rejected promise. Without them it would
  // escape the catch that saveChanges hangs on the writer's answer.
  const writer: Writer = {
    saveState: async (...args) => store.saveState(...args),
    saveChanges: async (...args) => store.saveChanges(...args),
    recordVersion: async (...args) => store.recordVersion(...args),
    keepState: async (...args) => store.keepState(...args),
    replaceDamaged: async (...args) => store.replaceDamaged(...args),
  }
  const settings = { saveDelayMs: 20, ...options }
  const heard: (false | Failure)[] = [] // of saves that fail, and work again
  const onFailing = (_docId: string, failing: false | Failure) => void heard.push(failing)
  return {
    db,
    heard,
    documents: createDocuments({ reader: () => db, writer, options: settings, onFailing }),
  }
}

/** Types on a device that knows the document. */
function type(documents: ReturnType<typeof createDocuments>, words: string, media?: Uint8Array) {
  const device = new Y.Doc()
  // A state vector of the single byte 0 knows nothing, so the answer holds the whole document. The
  // last frame is the server's own question and carries no update, hence the slice; the others
  // have HEADER bytes before the update.
  for (const bytes of documents.answerSync('d', new Uint8Array([0])).slice(0, -1)) {
    Y.applyUpdate(device, bytes.subarray(HEADER))
  }
  // Taken after loading and before typing, so that the update sent below carries the new words and
  // not the whole document again.
  const before = Y.encodeStateVector(device)
  device.getText('t').insert(device.getText('t').length, words)
  if (media) device.getMap('m').set('media', media)
  documents.update('d', Y.encodeStateAsUpdate(device, before))
  return device.getText('t').toString()
}
/**
 * A missing state gives the same empty string as a state without text. Where the difference
 * matters, a test has to look for null itself.
 */
const textIn = (state: Buffer | null | undefined) => {
  const doc = new Y.Doc()
  if (state) Y.applyUpdate(doc, new Uint8Array(state))
  return doc.getText('t').toString()
}

test('a large document keeps what was typed without being written whole each time', async () => {
  const one = start('large.db')
  // Needs no await: openDoc reaches its first await only when stored content has to be mended, so
  // here the document is open as soon as the call returns.
  one.documents.openDoc('d')
  // Two million bytes exceed the 1,048,576 of LARGE_BYTES, so after this save the document rests
  // for 20 times as long as the save took: 50 ms of writing give one second.
  type(one.documents, 'one ', new Uint8Array(2_000_000))
  await vi.waitFor(() => expect(textIn(one.db.q.docState.get('d')?.state)).toBe('one '))
  // Typed within the rest, this goes to the store as a change alone after 20 ms. The tail appears
  // while the stored state still reads 'one '.
  type(one.documents, 'two ')
  await vi.waitFor(() => expect(one.db.q.tails.all('d')).toHaveLength(1))
  expect(textIn(one.db.q.docState.get('d')?.state)).toBe('one ')

  // As after a crash: another server over the same file.
  const two = start('large.db')
  // The document is not open here, but it has a tail, so saveVersion first opens and closes it.
  // That writes state and tail as one, and the version is recorded from the result.
  expect(await two.documents.saveVersion('d', 'After')).toBe(true)
  expect(textIn(two.db.q.docState.get('d')?.state)).toBe('one two ')
  // Storing a whole state clears away the tails kept before it, since the state now contains them.
  expect(two.db.q.tails.all('d')).toEqual([])
  two.documents.openDoc('d')
  expect(type(two.documents, 'three')).toBe('one two three')
  two.documents.closeDoc('d')
  await two.documents.flushAll()
  expect(textIn(two.db.q.docState.get('d')?.state)).toBe('one two three')
})

test('what is typed while a large state is being encoded outlasts the storing of that state', async () => {
  const { db, documents } = start('overtaking.db', { saveDelayMs: 1 })
  documents.openDoc('d')
  const device = new Y.Doc()
  device.on('update', (update: Uint8Array) => documents.update('d', update))
  device.getMap('m').set('media', new Uint8Array(5_000_000))
  const flushed = documents.flush('d')
  // Lets the queued write begin: the snapshot is taken and its encoding is under way, so what is
  // typed next is missing from that state.
  await setImmediate()
  device.getText('t').insert(0, 'meanwhile')
  // Blocks the thread for 5 ms, so that the 1 ms timer for changes has run out while the encoding
  // cannot have gone on in this thread.
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 5) // the change is due in the next turn
  expect(db.q.docState.get('d')?.state).toBeNull()
  expect(await flushed).toBe(true)
  // The first state lacks the word, as its snapshot was older. Had the change been sent ahead of
  // it, storing the state would have wiped the change out.
  expect(textIn(db.q.docState.get('d')?.state)).toBe('')
  // saveChanges tries again every 20 ms until the encoding is over. The 20 seconds stay below the
  // 30 after which the whole document is due, which would clear the tail.
  await vi.waitFor(() => expect(db.q.tails.all('d')).toHaveLength(1), { timeout: 20_000 })
  documents.closeDoc('d')
  await documents.flushAll()
  expect(textIn(db.q.docState.get('d')?.state)).toBe('meanwhile')
})

test('damaged content is put aside: the newest sound version opens, and a device brings the rest', async () => {
  const one = start('unreadable.db')
  await one.documents.openDoc('d')
  const device = new Y.Doc()
  device.getText('t').insert(0, 'the version')
  one.documents.update('d', Y.encodeStateAsUpdate(device))
  expect(await one.documents.saveVersion('d', 'sound')).toBe(true)
  // 'the version' has 11 characters, so this appends. The closing save puts it into the state,
  // while the recorded version stays without it.
  device.getText('t').insert(11, ', and what came after it')
  one.documents.update('d', Y.encodeStateAsUpdate(device))
  one.documents.closeDoc('d')
  await one.documents.flushAll()
  // The first four bytes stay and the rest becomes 0xff, so the state is there but cannot be read.
  const damaged = Buffer.from(one.db.q.docState.get('d')!.state!).fill(0xff, 4)
  one.db.q.setState.run(damaged, 'd')
  one.db.q.insertTail.run('d', new Uint8Array([9, 9, 9]))

  const { db, documents } = start('unreadable.db')
  // Reading the stored content throws, and mend then tries the state and after it the versions,
  // newest first. The recorded version is the first that a replica can be built from.
  expect(await documents.openDoc('d')).toBe(true)
  expect(textIn(db.q.docState.get('d')?.state)).toBe('the version')
  // The device sends its whole content; what the server has already is not doubled, and the lost
  // ending comes back.
  documents.update('d', Y.encodeStateAsUpdate(device))
  documents.closeDoc('d')
  await documents.flushAll()
  expect(textIn(db.q.docState.get('d')?.state)).toBe('the version, and what came after it')
  // Neither the state nor the tail is thrown away when it is replaced: both are found here byte
  // for byte, the state first.
  const kept = db.raw.prepare('SELECT content FROM damaged ORDER BY id').pluck().all()
  expect(kept).toEqual([damaged, Buffer.from([9, 9, 9])])
})

test('a document is saved while it is typed in, and the first save is its first version', async () => {
  const { db, documents } = start('small.db', { versionIntervalMs: 150 })
  // Nothing has been saved yet, so there is no state to make a version of.
  expect(await documents.saveVersion('d', 'too early')).toBe(false)
  documents.openDoc('d')
  // Opening and closing without a change leaves the document clean, so no state is written.
  documents.closeDoc('d')
  await documents.flushAll()
  expect(db.q.docState.get('d')?.state).toBeNull()

  documents.openDoc('d')
  const states = new Set<string>()
  const versions = () => db.q.listVersions.all('d').length
  const begun = Date.now()
  while (states.size < 5 || versions() < 2) {
    type(documents, 'x')
    states.add(textIn(db.q.docState.get('d')?.state))
    // Typing is synchronous; this pause is what lets the save timer and the store's answers run.
    await new Promise(resolve => setTimeout(resolve, 5))
  }
  // The bound grows by one for each interval of 150 ms: after 300 ms it is 5, so at most 4
  // versions may exist. A version at every save would soon exceed it.
  expect(versions()).toBeLessThan(3 + (Date.now() - begun) / 150)
  documents.closeDoc('d')
  await documents.flushAll()
})

test('the first version of a new document waits until someone has written in it', () => {
  const { db } = start('new.db')
  const store = storeCalls(db)
  db.q.insertDoc.run('new', 'u', 'title', Date.now(), Date.now())
  const versionsAfter = (bytes: number, intervalMs: number) => {
    store.saveState('new', new Uint8Array(bytes), intervalMs, [])
    return db.q.listVersions.all('new').length
  }
  // The calls build on each other: 348 bytes make no version, 900 make the first, and 950 add none
  // while that one is younger than a minute. With an interval of 0 it is old enough at once, and a
  // second follows.
  expect(versionsAfter(348, 60_000)).toBe(0)
  expect(versionsAfter(900, 60_000)).toBe(1)
  expect(versionsAfter(950, 60_000)).toBe(1)
  expect(versionsAfter(950, 0)).toBe(2)
})

test('a version is kept of what a step takes away, not of lines that are written anew', async () => {
  // With a delay of a minute no timer saves in between, so the versions come from the steps
  // themselves and from the one flush.
  const { db, documents } = start('loss.db', { saveDelayMs: 60_000 })
  documents.openDoc('d')
  type(documents, 'a chapter. '.repeat(100))
  const edit = (change: (text: Y.Text) => void) => {
    const device = new Y.Doc()
    for (const bytes of documents.answerSync('d', new Uint8Array([0])).slice(0, -1))
      Y.applyUpdate(device, bytes.subarray(HEADER))
    // Listening starts after loading, so the content just received is not sent back as an edit.
    device.on('update', update => void documents.update('d', update))
    // One transaction makes one update of the deletion and the insertion. Sent apart, the deletion
    // would look like a loss of the whole text.
    device.transact(() => change(device.getText('t')))
  }
  edit(text => {
    text.delete(0, text.length)
    text.insert(0, 'a Chapter. '.repeat(100))
  })
  // Leaves 700 of the 1,100 characters, and this loss alone makes no version. The next step
  // replaces those 700 by one letter, and they are what the single version holds.
  edit(text => text.delete(0, 400))
  const whole = 'a Chapter. '.repeat(100).slice(400)
  edit(text => {
    text.delete(0, text.length)
    text.insert(0, 'x')
  })
  expect(await documents.flush('d')).toBe(true)
  const versions = db.q.listVersions.all('d').map(({ id }) => textIn(db.q.version.get('d', id)?.state))
  expect(versions).toEqual([whole])
  expect(textIn(db.q.docState.get('d')?.state)).toBe('x')
  documents.closeDoc('d')
  await documents.flushAll()
})

test('a version is kept of pages that a step takes away, unless one has them already', async () => {
  // Only the clock is faked: it stands still until a test sets it, while timers and promises run
  // as usual.
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const { db, documents } = start('pages.db', { saveDelayMs: 60_000 })
  const cut = (at: number, length: number) => {
    const device = new Y.Doc()
    for (const bytes of documents.answerSync('d', new Uint8Array([0])).slice(0, -1))
      Y.applyUpdate(device, bytes.subarray(HEADER))
    device.on('update', update => void documents.update('d', update))
    device.getText('t').delete(at, length)
  }
  const versions = () =>
    db.q.listVersions.all('d').map(({ id }) => textIn(db.q.version.get('d', id)?.state).length)
  await documents.openDoc('d')
  type(documents, 'x'.repeat(1000))
  await documents.flush('d')
  expect(versions()).toEqual([1000])
  cut(0, 100)
  type(documents, 'y'.repeat(4000))
  // Takes the 900 x that were left down to 300, with 4,000 y behind them. The version of 1,000
  // still has every x, so none is added.
  cut(0, 600) // which the first version has
  await documents.flush('d')
  expect(versions()).toEqual([1000])
  // These 800 y are in no version yet, so the 4,300 characters before the cut are kept. The same
  // cut again leaves 2,700 and adds nothing.
  cut(300, 800)
  cut(300, 800) // the version before has these, too
  type(documents, 'y'.repeat(600))
  vi.setSystemTime(Date.now() + 5 * 60_000)
  // The text is 3,300 long after the 600 y, and 2,750 after this cut. It counts as no loss, as
  // 4,000 characters follow at the same clock time.
  cut(2700, 550) // and this is soon made again
  type(documents, 'w'.repeat(4000))
  // Cuts into the 6,750 characters just reached, which become a version. The 900 cut next are in
  // it as well.
  cut(2750, 3100) // but not this
  cut(2750, 900)
  documents.closeDoc('d')
  await documents.flushAll()
  expect(versions()).toEqual([6750, 4300, 1000])

  // Soon after that, he goes on.
  await documents.openDoc('d')
  type(documents, 'z'.repeat(850))
  documents.closeDoc('d')
  await documents.flushAll()
  await documents.openDoc('d')
  // The text is 2,750 + 850 = 3,600 long, and most of the z are in no version, although a save has
  // stored them. Reopening within two minutes goes on with the same sitting, so the version comes
  // from the cut and not from the pause.
  cut(2800, 600)
  documents.closeDoc('d')
  await documents.flushAll()
  expect(versions()).toEqual([3600, 6750, 4300, 1000])
})

test('what a document held when it was left is kept as a version once it is changed again', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const { db, documents } = start('left.db', { saveDelayMs: 60_000 })
  const versions = () =>
    db.q.listVersions.all('d').map(({ id, created_at }) => ({
      text: textIn(db.q.version.get('d', id)?.state),
      age: Math.round((Date.now() - created_at) / 60_000),
    }))
  const openAfter = async (minutes: number, work: () => unknown) => {
    vi.setSystemTime(Date.now() + minutes * 60_000)
    // Writes the current time into the row. The time of leaving must therefore come from the last
    // save that createDocuments remembers, or the kept version would bear the time of this
    // opening.
    db.q.renameDoc.run('another title', Date.now(), 'd') // which is no work in it
    await documents.openDoc('d')
    await work()
    documents.closeDoc('d')
    await documents.flushAll()
  }
  const title = 'a title. '.repeat(60)
  await openAfter(0, async () => {
    type(documents, title)
    await documents.flush('d')
    type(documents, 'names')
  })
  // Opening alone keeps nothing: what was left becomes a version with the next write, and here
  // there is none.
  await openAfter(5, () => undefined)
  expect(versions()).toEqual([{ text: title, age: 5 }])

  // A whole sitting, with a broken line in it.
  await openAfter(20, async () => {
    type(documents, ' and a slip')
    await documents.flush('d')
    type(documents, ' and more')
  })
  // One minute is less than BREAK_MS, so this continues the sitting and 'and more' gets no version
  // as a text that was left.
  await openAfter(1, () => type(documents, ' and the rest'))
  const left = { text: `${title}names`, age: 26 }
  expect(versions()).toEqual([left, { text: title, age: 26 }])

  // Three minutes make a new sitting. The deletion keeps the text with its '!' at age 0, and the
  // save keeps what was left three minutes earlier, without it.
  await openAfter(3, () => {
    type(documents, '!')
    const device = new Y.Doc()
    for (const bytes of documents.answerSync('d', new Uint8Array([0])).slice(0, -1))
      Y.applyUpdate(device, bytes.subarray(HEADER))
    device.on('update', update => void documents.update('d', update))
    device.getText('t').delete(0, device.getText('t').length)
  })
  const whole = `${left.text} and a slip and more and the rest`
  expect(versions().slice(0, 3)).toEqual([
    { text: `${whole}!`, age: 0 },
    { text: whole, age: 3 },
    { ...left, age: 29 },
  ])
})

test('after a power cut, the version of what was left has all that had been typed', async () => {
  const one = start('cut.db')
  await one.documents.openDoc('d')
  type(one.documents, 'one ', new Uint8Array(2_000_000))
  await vi.waitFor(() => expect(textIn(one.db.q.docState.get('d')?.state)).toBe('one '))
  type(one.documents, 'two ')
  await vi.waitFor(() => expect(one.db.q.tails.all('d')).toHaveLength(1))

  // The first instance is neither closed nor flushed, so 'two ' stands in the tail alone. Opening
  // merges it and queues that content as a version ahead of the next save.
  const { db, documents } = start('cut.db')
  await documents.openDoc('d')
  type(documents, 'and a slip')
  documents.closeDoc('d')
  await documents.flushAll()
  const versions = db.q.listVersions.all('d').map(({ id }) => textIn(db.q.version.get('d', id)?.state))
  expect(versions).toEqual(['one two ', 'one '])
})

test('what others type until a document goes back to a version stands in a version of its own', async () => {
  const { db, documents } = start('back.db', { saveDelayMs: 60_000 })
  documents.openDoc('d')
  type(documents, 'an early chapter. ')
  const goBack = () => {
    const device = new Y.Doc()
    for (const bytes of documents.answerSync('d', new Uint8Array([0])).slice(0, -1))
      Y.applyUpdate(device, bytes.subarray(HEADER))
    const known = Y.encodeStateVector(device)
    // Marks the update as a return to a version. It loses as few as 15 characters, yet the text
    // before it has to be kept. The second round overwrites the same key, which must count just as
    // well.
    device.getMap(RESTORED).set('last', { version: { label: null, createdAt: 1 } })
    const text = device.getText('t')
    text.delete(0, text.length)
    text.insert(0, 'an early chapter. ')
    return Y.encodeStateAsUpdate(device, known)
  }
  for (const words of ['typed meanwhile', 'and once more']) {
    expect(await documents.saveVersion('d', 'before')).toBe(true)
    type(documents, words)
    documents.update('d', goBack())
  }
  expect(await documents.flush('d')).toBe(true)
  const versions = db.q.listVersions.all('d').map(({ id }) => textIn(db.q.version.get('d', id)?.state))
  for (const words of ['typed meanwhile', 'and once more'])
    expect(versions).toContain(`an early chapter. ${words}`)
  documents.closeDoc('d')
  await documents.flushAll()
})

/** An update with texts, marks, nested types and deletions, from a device of its own. */
function richUpdate(client: number): Uint8Array {
  // Without garbage collection the deleted characters stay in the update as content, which gives
  // the damage more kinds of parts to hit.
  const doc = new Y.Doc({ gc: false })
  doc.clientID = client
  const element = new Y.XmlElement('p')
  const text = new Y.XmlText()
  doc.getXmlFragment('x').insert(0, [element])
  element.insert(0, [text])
  text.insert(0, 'some words', { bold: true })
  text.insert(4, ' more')
  text.delete(1, 2)
  element.setAttribute('a', 'b')
  doc.getMap('m').set('list', Y.Array.from([1, 'two']))
  return Y.encodeStateAsUpdate(doc)
}

test('20,000 damaged updates take nothing from a device that types, also after a restart', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  let seed = Number(process.env.SYNC_SEED ?? 7)
  // The same seed gives the same run, so a failure can be repeated. From 7 the first step is
  // 337,897, and below 120 that is 97, so the first client is 98. The products stay far below 2^53
  // and thus exact; a seed of 0 would stay 0.
  const random = (below: number) => (seed = (seed * 48_271) % 2_147_483_647) % below
  const { documents } = start('damaged.db')
  let refused = 0
  // A new document now and then: each refusal reads the whole of it anew.
  for (let round = 0; round < 100; round++) {
    const id = `d${round}`
    databases[0].q.insertDoc.run(id, 'u', 'title', 0, 0)
    documents.openDoc(id)
    const typist = new Y.Doc()
    // Changes that came from the server must not be sent to it again, or each would go round once
    // more.
    typist.on('update', (update, origin) => origin === 'server' || take(update))
    // Plays the connection: what the server wants relayed reaches the typist, who so also has to
    // live with damaged updates that were taken.
    const take = (update: Uint8Array) => {
      const taken = documents.update(id, update)
      for (const change of taken ? [...taken.toOthers, ...taken.toAll] : [])
        Y.applyUpdate(typist, change, 'server')
      return taken
    }
    for (let i = 0; i < 200; i++) {
      // The 120 client numbers recur within 200 updates, so different contents claim the same
      // places in the document.
      const bytes = richUpdate(1 + random(120))
      for (let n = 1 + random(3); n--; ) bytes[random(bytes.length)] = random(2) ? random(256) : random(12)
      // Three outcomes are allowed: bytes that are no update throw, a readable update that does
      // not fit gives null, and the rest is taken.
      if (!isReadable(bytes)) expect(() => documents.update(id, bytes)).toThrow()
      else if (!take(bytes)) refused++
      // Runs at 0, 20 and so on up to 180 and puts each digit at its own position, which gives
      // '0123456789' if nothing is lost.
      if (i % 20 === 0) typist.getText('typed').insert(i / 20, String(i / 20))
      // One save halfway, so that the later refusals rebuild the document from a stored state and
      // what came after it.
      if (i === 100) await documents.flushAll()
    }
    await documents.flushAll()
    const again = start('damaged.db').documents
    expect(await again.openDoc(id)).toBe(true)
    const reader = new Y.Doc()
    Y.applyUpdate(reader, again.answerSync(id, new Uint8Array([0]))[0].subarray(HEADER))
    expect([typist, reader].map(doc => doc.getText('typed').toString())).toEqual(['0123456789', '0123456789'])
    await again.flushAll()
  }
  // Guards the test itself: without a single readable update that was refused, the rebuilding
  // would not have been tried.
  expect(refused).toBeGreaterThan(0)
  vi.restoreAllMocks()
}, 300_000)

function isReadable(bytes: Uint8Array): boolean {
  try {
    // Decoding parses the bytes without applying them, which tells broken bytes from an update
    // that merely does not fit.
    return !!Y.decodeUpdate(bytes)
  } catch {
    return false
  }
}

test('an update that comes before the one it builds on is kept, also over a restart', async () => {
  const device = new Y.Doc()
  const updates: Uint8Array[] = []
  device.on('update', update => updates.push(update))
  device.getText('t').insert(0, 'one two')
  device.getText('t').delete(0, 4)
  device.getText('t').insert(3, ' three')
  const first = start('early.db').documents
  first.openDoc('d')
  // The deletion and ' three' arrive without the text they refer to. Nothing can be relayed, but
  // the document still counts as changed, so flushAll stores the waiting parts.
  for (const update of updates.slice(1))
    expect(first.update('d', update)).toEqual({ toOthers: [], toAll: [] })
  await first.flushAll()
  const { db, documents } = start('early.db')
  documents.openDoc('d')
  // The missing text frees both waiting updates, which go to all, since the sender of this one may
  // lack them too.
  expect(documents.update('d', updates[0])?.toAll).toHaveLength(2)
  await documents.flushAll()
  expect(textIn(db.q.docState.get('d')?.state)).toBe('two three')
})

test('whoever opens a document that the disk refuses hears of it, also when all who knew have left', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  const { db, documents, heard } = start('refused.db')
  // Makes each write of a state fail while reading still works. 'full' is just the message here;
  // the failure reported is 'disk', as the error has no code 'full'.
  db.raw.exec(
    `CREATE TRIGGER full BEFORE UPDATE OF state ON documents BEGIN SELECT RAISE(ABORT, 'full'); END`,
  )
  await documents.openDoc('d')
  type(documents, 'one')
  expect(await documents.flush('d')).toBe(false)
  // The save on closing fails again, so the document stays open in memory with its unsaved text.
  // An unchanged failure is not reported a second time.
  documents.closeDoc('d')
  // The second 'disk' comes from this opening, which tells the newcomer of a failure that is
  // already known.
  expect(await documents.openDoc('d')).toBe(true)
  expect(heard).toEqual(['disk', 'disk'])
  db.raw.exec('DROP TRIGGER full')
  expect(await documents.flush('d')).toBe(true)
  expect(heard.at(-1)).toBe(false)
  vi.restoreAllMocks()
})

test('a copy that cannot be rebuilt gives nothing to store until it can', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  const doc = new Y.Doc()
  doc.getText('t').insert(0, 'stored')
  const stored = vi.fn(() => Y.encodeStateAsUpdate(doc))
  const replica = new Replica(stored)
  const refuse = () => {
    throw new Error('refused')
  }
  // Built before integrate is replaced, since building it integrates items too and would use up
  // the one refusal.
  const update = richUpdate(1)
  // Each refusal works once. The one in integrate makes take fail, and the one in stored then
  // stops the rebuilding.
  stored.mockImplementationOnce(refuse)
  vi.spyOn(Y.Item.prototype, 'integrate').mockImplementationOnce(refuse)
  expect(replica.take(update)).toBeNull()
  // Throwing is what protects the stored content: a snapshot of a half-built copy could be saved
  // over it. The next call finds both refusals spent and rebuilds from what is stored.
  expect(() => replica.snapshot()).toThrow('refused')
  expect(textIn(Buffer.from(await replica.snapshot().state.encode()))).toBe('stored')
  vi.restoreAllMocks()
})
