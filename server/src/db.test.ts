import { expect, test } from 'vitest'
import { openDb } from './db'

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
  expect(q.sessionUser.get('hash', 1000)).toBeUndefined()
  expect(q.deleteExpired.run(1000).changes).toBe(1)
  close()
})
