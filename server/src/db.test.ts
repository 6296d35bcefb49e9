/*
 * Runs the queries of the database, and the store built on them, against real SQLite: in memory,
 * or in a temporary folder where the file itself has to be damaged. withVersions makes one account
 * u with one document d, and most tests start from it. The tests on room work with small limits,
 * so that a few states of some hundred bytes fill an account. The last one writes a database,
 * breaks pages of it, asks for a rebuilding and opens it again, since the rebuilding happens on
 * opening.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openDb, ROW_BYTES } from './db'
import { askForRebuilding } from './rebuilding'
import { storeCalls } from './store'

/**
 * Prunes after each insert, so the limit is reached step by step and not in one large deletion.
 */
function withVersions(versions: [label: string | null, createdAt: number][]) {
  const db = openDb(':memory:')
  db.q.insertUser.run('u', 'u@example.org', 'u', Buffer.alloc(16), Buffer.alloc(64), 0)
  db.q.insertDoc.run('d', 'u', 'title', 0, 0)
  for (const [label, createdAt] of versions) {
    db.q.insertVersion.run('d', new Uint8Array([1]), label, createdAt)
    db.q.pruneVersions.run('d', 'd')
  }
  return db
}
const many = <T>(count: number, make: (i: number) => T) => Array.from({ length: count }, (_, i) => make(i))

// Each case gives the versions in the order they are inserted, then the indexes of those that must
// be gone.
test.each<[string, [string | null, number][], number[]]>([
  [
    'the oldest automatic one goes first',
    [['first', 0], ...many(100, i => [null, i + 1] as [null, number])],
    [1],
  ],
  ['times that are equal go by id', many(101, () => [null, 5]), [0]],
  [
    'the newest stays when all others are named',
    [...many(100, i => [`v${i}`, i] as [string, number]), [null, 100]],
    [0],
  ],
])('of 101 versions, %s', (_name, versions, gone) => {
  const db = withVersions(versions)
  // Ids count up from 1 in a new database, so id - 1 is the index in the list of the case.
  const ids = db.q.listVersions.all('d').map(version => version.id - 1)
  expect(versions.map((_, i) => i).filter(i => !ids.includes(i))).toEqual(gone)
  db.close()
})

test('an address is the same in any case, and a session ends on time', () => {
  const { q, close } = withVersions([])
  expect(() => q.insertUser.run('v', 'U@EXAMPLE.org', 'v', Buffer.alloc(16), Buffer.alloc(64), 0)).toThrow(
    /UNIQUE/,
  )
  q.insertSession.run('hash', 'u', 0, 1000)
  expect(q.sessionUser.get('hash', 999)?.id).toBe('u')
  // An end at 1000 is already over at 1000: sessionUser wants expires_at above the time, and
  // deleteExpired takes those equal to it.
  expect(q.sessionUser.get('hash', 1000)).toBeUndefined()
  expect(q.deleteExpired.run(1000).changes).toBe(1)
  close()
})

test('an account takes only its room, the same state is kept once, and what was deleted makes way', () => {
  const db = withVersions([])
  // Room for 2000 bytes. The rows of d and e take 500 each, the state of d and its draft 300 each,
  // which makes 1600.
  const store = storeCalls(db, 1000 + 2 * ROW_BYTES)
  const user = { id: 'u', email: '', name: '' }
  const state = (byte: number) => new Uint8Array(300).fill(byte)
  const save = (id: string, byte: number) => store.saveState(id, state(byte), 1e15, [])
  const labels = () => db.q.listVersions.all('d').map(({ label }) => label)

  store.claimDoc(user, 'e', 'e')
  save('d', 1)
  for (const label of [null, null, 'draft', 'draft', null]) expect(store.recordVersion('d', label)).toBe(true)
  expect(labels()).toEqual(['draft'])
  expect(store.recordVersion('d', 'final')).toBe(true)
  expect(store.recordVersion('d', 'more')).toBe(false)
  expect(() => save('e', 2)).toThrow('full')
  store.deleteDoc('d')
  save('e', 2)
  expect([labels(), db.q.doc.get('d')?.deleted_at]).toEqual([[], expect.any(Number)])
  store.claimDoc(user, 'f', 'f')
  // The deleted d still counts its row: 500 for d, 800 for e and 500 for f make 1800, and g would
  // make 2300.
  expect(() => store.claimDoc(user, 'g', 'empty ones take room too')).toThrow('full')
  db.close()
})

test('what waits and what is typed since the last save count as well, and automatic versions make way for documents', () => {
  const db = withVersions([])
  // Of these 1500 bytes the row of d takes 500, which leaves 1000 for content. So 300 with 900
  // waiting is too much, and 300 with 400 fits until another 400 come.
  const store = storeCalls(db, 1000 + ROW_BYTES)
  const state = (byte: number, size = 300) => new Uint8Array(size).fill(byte)
  const labels = () => db.q.listVersions.all('d').map(({ label }) => label)

  expect(() => store.saveState('d', state(1), 1e15, [state(9, 900)])).toThrow('full')
  store.saveState('d', state(1), 1e15, [state(9, 400)])
  expect(() => store.saveChanges('d', [state(9, 400)])).toThrow('full')
  store.saveState('d', state(1), 1e15, [])
  expect(store.recordVersion('d', 'draft')).toBe(true)
  // Row, state and draft take 1100, so just one automatic version of 300 fits beside them.
  for (let byte = 2; byte < 9; byte++) store.saveState('d', state(byte), 0, [])
  expect(labels()).toEqual([null, 'draft'])
  // With the automatic version this would be 1600 of 1500; without it, 1300. The draft is not
  // given up in the same way: the 800 bytes below are refused.
  store.saveState('d', state(9, 500), 1e15, [])
  expect(labels()).toEqual(['draft'])
  expect(() => store.saveState('d', state(9, 800), 1e15, [])).toThrow('full')
  store.saveState('d', state(9, 100), 1e15, [])
  db.close()
})

test('a version from a time when the clock was wrong does not hold up the next ones', () => {
  const db = withVersions([])
  const save = (byte: number) => storeCalls(db).saveState('d', new Uint8Array(500).fill(byte), 60_000, [])
  save(1)
  // About 32 years ahead.
  db.raw.exec(`UPDATE versions SET created_at = ${Date.now() + 1e12}`)
  // Both saves fall within one minute, so only one of them adds a version.
  for (const byte of [2, 3]) save(byte)
  expect(db.q.listVersions.all('d')).toHaveLength(2)
  db.close()
})

test('a database with unreadable pages is rebuilt from all that can be read, and stays beside the new one', () => {
  const folder = mkdtempSync(join(tmpdir(), 'pages-'))
  const path = join(folder, 'pages.db')
  const db = openDb(path)
  // Long enough to spread over many pages of 4096 bytes.
  const mark = (letter: string) => Buffer.alloc(100_000, letter)
  db.q.insertUser.run('u', 'u@x.org', 'u', Buffer.from('s'), Buffer.from('h'), 1)
  for (const id of ['sound', 'lost', 'versioned']) db.q.insertDoc.run(id, 'u', id, 1, 1)
  db.q.insertVersion.run('versioned', mark('v'), null, 1)
  db.q.saveState.run(mark('s'), 1, 'sound')
  for (const [id, letter] of [
    ['lost', 'x'],
    ['versioned', 'y'],
  ])
    db.q.saveState.run(mark(letter), 1, id)
  // Leaves a row in openings, so that the empty list after the rebuilding means something.
  db.q.countSave.run('before')
  db.close()
  // The pages of a long value are chained: a wrong number at the start of one ends the reading.
  const bytes = readFileSync(path)
  // Byte 100 of such a page lies within the value, so its letter tells whose page it is. Four
  // bytes of 0xff name a page that does not exist.
  for (let at = 0; at < bytes.length; at += 4096)
    if ('xy'.includes(String.fromCharCode(bytes[at + 100]))) bytes.fill(0xff, at, at + 4)
  writeFileSync(path, bytes)

  expect(() => openDb(path).q.docState.get('lost')).toThrow(/malformed/)
  expect(askForRebuilding(path)).toBe(true)
  const { q, close } = openDb(path)
  const stateOf = (id: string) => q.docState.get(id)?.state?.toString().slice(0, 1)
  // The state of versioned is broken as well, but its version can be read and takes the state's
  // place. Of lost only the row remains.
  expect(['sound', 'lost', 'versioned'].map(stateOf)).toEqual(['s', undefined, 'v'])
  expect(q.listDocs.all('u')).toHaveLength(3)
  expect(q.openings.all()).toEqual([]) // so devices bring what it lacks
  close()
  expect(readdirSync(folder).filter(name => name.startsWith('pages-damaged'))).not.toHaveLength(0)
  rmSync(folder, { recursive: true })
})
