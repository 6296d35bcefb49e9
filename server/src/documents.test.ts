import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { HEADER } from '../../src/common/sync'
import { openDb, type ServerDb } from './db'
import { createDocuments, type SaveOptions, type Writer } from './documents'
import { storeCalls } from './store'

const folder = mkdtempSync(join(tmpdir(), 'documents-'))
const databases: ServerDb[] = []
afterEach(() => {
  for (const db of databases.splice(0)) db.close()
})
afterAll(() => rmSync(folder, { recursive: true }))

function start(file: string, options: SaveOptions = {}) {
  const db = openDb(join(folder, file))
  databases.push(db)
  if (!db.q.doc.get('d')) {
    db.q.insertUser.run('u', 'u@example.org', 'u', Buffer.alloc(16), Buffer.alloc(64), 0)
    db.q.insertDoc.run('d', 'u', 'title', 0, 0)
  }
  const store = storeCalls(db)
  const writer: Writer = {
    saveState: async (...args) => store.saveState(...args),
    saveChanges: async (...args) => store.saveChanges(...args),
    recordVersion: async (...args) => store.recordVersion(...args),
  }
  const settings = { saveDelayMs: 20, ...options }
  return {
    db,
    documents: createDocuments(
      () => db,
      writer,
      settings,
      () => undefined,
    ),
  }
}

/** Types on a device that knows the document. */
function type(documents: ReturnType<typeof createDocuments>, words: string, media?: Uint8Array) {
  const device = new Y.Doc()
  for (const bytes of documents.answerSync('d', new Uint8Array([0])).slice(0, -1)) {
    Y.applyUpdate(device, bytes.subarray(HEADER))
  }
  const before = Y.encodeStateVector(device)
  device.getText('t').insert(device.getText('t').length, words)
  if (media) device.getMap('m').set('media', media)
  documents.update('d', Y.encodeStateAsUpdate(device, before))
  return device.getText('t').toString()
}
const textIn = (state: Buffer | null | undefined) => {
  const doc = new Y.Doc()
  if (state) Y.applyUpdate(doc, new Uint8Array(state))
  return doc.getText('t').toString()
}

test('a large document keeps what was typed without being written whole each time', async () => {
  const one = start('large.db')
  one.documents.openDoc('d')
  type(one.documents, 'one ', new Uint8Array(2_000_000))
  await vi.waitFor(() => expect(textIn(one.db.q.docState.get('d')?.state)).toBe('one '))
  type(one.documents, 'two ')
  await vi.waitFor(() => expect(one.db.q.tails.all('d')).toHaveLength(1))
  expect(textIn(one.db.q.docState.get('d')?.state)).toBe('one ')

  // As after a crash: another server over the same file.
  const two = start('large.db')
  expect(await two.documents.saveVersion('d', 'After')).toBe(true)
  expect(textIn(two.db.q.docState.get('d')?.state)).toBe('one two ')
  expect(two.db.q.tails.all('d')).toEqual([])
  two.documents.openDoc('d')
  expect(type(two.documents, 'three')).toBe('one two three')
  two.documents.closeDoc('d')
  await two.documents.flushAll()
  expect(textIn(two.db.q.docState.get('d')?.state)).toBe('one two three')
})

test('a document is saved while it is typed in, and the first save is its first version', async () => {
  const { db, documents } = start('small.db', { versionIntervalMs: 150 })
  expect(await documents.saveVersion('d', 'too early')).toBe(false)
  documents.openDoc('d')
  documents.closeDoc('d')
  await documents.flushAll()
  expect(db.q.docState.get('d')?.state).toBeNull()

  documents.openDoc('d')
  const states = new Set<string>()
  for (const end = Date.now() + 300; Date.now() < end; await new Promise(resolve => setTimeout(resolve, 5))) {
    type(documents, 'x')
    states.add(textIn(db.q.docState.get('d')?.state))
  }
  expect(states.size).toBeGreaterThan(4)
  const versions = db.q.listVersions.all('d').length
  expect(versions).toBeGreaterThan(1)
  expect(versions).toBeLessThan(4)
  documents.closeDoc('d')
  await documents.flushAll()
})
