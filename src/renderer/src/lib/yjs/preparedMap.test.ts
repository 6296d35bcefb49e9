/*
 * Places a prepared map over an older one and checks that three documents agree: the one that
 * placed it, one that follows update by update, and one that gets the whole state at the end. The
 * first test varies what else happens in the same transaction, the second replaces a large map
 * that two devices have written.
 */
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { PreparedMap } from '.'

const NAMES = Array.from({ length: 50 }, (_, i) => `k${i}`)

/** What another device makes of each change, and one that gets the whole document. */
function readers(ydoc: Y.Doc) {
  const follower = new Y.Doc()
  // Must be set up before the first write, as the follower gets nothing that came earlier.
  ydoc.on('update', update => Y.applyUpdate(follower, update))
  return () => {
    const late = new Y.Doc()
    Y.applyUpdate(late, Y.encodeStateAsUpdate(ydoc))
    return [ydoc, follower, late].map(each => each.getMap().toJSON())
  }
}

function prepared(ydoc: Y.Doc) {
  const cells = new PreparedMap<{ v: unknown }>(ydoc)
  for (const [i, name] of NAMES.entries()) cells.add(name, { v: i % 2 ? i : `قلم ${i}` })
  return cells
}

test.each<[string, (place: () => Y.Map<any>, root: Y.Map<any>) => void]>([
  ['as it was filled', place => place()],
  [
    'behind something else of its transaction',
    (place, root) => {
      // Takes the clock that the prepared map had counted on. The old map and its entry used 0 and
      // 1, so 2 was expected; now the map gets 3, its entries are numbered anew from 4, and their
      // bytes are not kept.
      root.set('first', 1)
      place()
    },
  ],
  ['and is changed at once', place => place().set('k3', { v: 'new' })],
  [
    'and loses entries at once',
    place => {
      for (const name of ['k3', 'k4', 'k5', 'k49']) place().delete(name)
    },
  ],
])('a prepared map comes in %s', (_name, change) => {
  const ydoc = new Y.Doc()
  const root = ydoc.getMap<any>()
  const read = readers(ydoc)
  root.set('cells', new Y.Map([['old', { v: 1 }]]))
  const cells = prepared(ydoc)
  let map: Y.Map<any> | undefined
  const place = () => {
    // Placed once, however often a case asks: a second call would add the same entries to the
    // store again.
    map ??= cells.placeIn(root, 'cells')
    return map
  }
  ydoc.transact(() => change(place, root))
  const expected = root.toJSON()
  // The case that deletes four of the 50 leaves 46.
  expect(Object.keys(expected.cells).length).toBeGreaterThan(45)
  expect(read()).toEqual([expected, expected, expected])
  root.set('beside', 1)
  expect(read()[2]).toEqual(root.toJSON())
  // A write into the map itself, unlike the one beside it, must make any kept bytes be forgotten.
  root.get('cells').set('k7', { v: 'later' })
  const later = root.toJSON()
  expect(read()).toEqual([later, later, later])
})

test('a large map goes as a whole, also when some of its entries had changed', () => {
  const ydoc = new Y.Doc()
  const root = ydoc.getMap<any>()
  const read = readers(ydoc)
  const other = new Y.Doc()
  root.set('cells', new Y.Map(Array.from({ length: 3000 }, (_, i) => [`k${i}`, { v: i }])))
  for (let i = 0; i < 3000; i += 7) root.get('cells').set(`k${i}`, { v: 'again' })
  Y.applyUpdate(other, Y.encodeStateAsUpdate(ydoc))
  for (let i = 0; i < 100; i++) (other.getMap().get('cells') as Y.Map<any>).set(`k${3 * i}`, { v: 'theirs' })
  Y.applyUpdate(ydoc, Y.encodeStateAsUpdate(other))
  for (let i = 0; i < 3000; i += 11) root.get('cells').delete(`k${i}`)
  ydoc.transact(() => {
    root.get('cells').set('k1', { v: 'last' })
    prepared(ydoc).placeIn(root, 'cells')
    root.set('later', 1)
  })
  const expected = root.toJSON()
  expect(Object.keys(expected.cells)).toEqual(NAMES)
  expect(read()).toEqual([expected, expected, expected])
  const left = [...ydoc.store.clients.values()].reduce((sum, structs) => sum + structs.length, 0)
  // The 50 entries, their map and "later" make 52, so fewer than eight structs may be left of the
  // thousands before.
  expect(left).toBeLessThan(60)
  for (const [, structs] of ydoc.store.clients)
    structs.forEach((struct, i) => {
      const last = structs[i - 1]
      // Yjs finds structs by their clock, so each must begin where the last one ended.
      expect(struct.id.clock).toBe(last ? last.id.clock + last.length : 0)
    })
})
