// Stages and the patch for rewritten keys lean on the inside of Yjs: these fail when another version differs.

import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { transactInStages } from './stages'

/** A document with one map, its undo manager, and a device that is sent every update. */
function open() {
  const [doc, other] = [new Y.Doc(), new Y.Doc()]
  doc.on('update', update => Y.applyUpdate(other, update))
  const map = doc.getMap<any>('map')
  map.set('old', 0)
  const heard: string[] = []
  // Attached after the first write to `old`, so that one is not in the list; nested maps report
  // here too.
  map.observeDeep(events => heard.push(...events.flatMap(({ keys }) => [...keys.keys()])))
  const copies = () => {
    // Built from the full state, so what would be stored is checked as well as the updates sent
    // one by one.
    const stored = new Y.Doc()
    Y.applyUpdate(stored, Y.encodeStateAsUpdate(doc))
    return [doc, other, stored].map(each => each.getMap('map').toJSON())
  }
  // Tracks only what comes after the starting value, so undoing goes back to `old: 0`.
  return { doc, map, heard, copies, undo: new Y.UndoManager(map) }
}

const thrice = (state: object) => [state, state, state]
/**
 * Copied at once, because the list is cleared after each stage.
 */
const keysOf = ({ changed }: Y.Transaction) => [...changed.values()].flatMap(keys => [...keys])

test('each stage lists only its own keys, and the whole is one ordinary transaction', () => {
  const { doc, map, heard, copies, undo } = open()
  const stages: unknown[] = []
  transactInStages(
    doc,
    stage => stages.push(keysOf(stage)),
    checkpoint => {
      const [kept, dropped] = [map.set('kept', new Y.Map()), map.set('dropped', new Y.Map())]
      checkpoint()
      kept.set('a', 1)
      dropped.set('b', 2)
      checkpoint()
      map.delete('dropped')
      map.set('old', 3)
    },
  )
  // The third stage has no checkpoint of its own in the change: it is closed when the change
  // returns.
  expect(stages).toEqual([
    ['kept', 'dropped'],
    ['a', 'b'],
    ['dropped', 'old'],
  ])
  // `a` is missing as its map is itself new, and `dropped` as it came and went within the one
  // transaction.
  expect(heard).toEqual(['kept', 'old'])
  expect(copies()).toEqual(thrice({ old: 3, kept: { a: 1 } }))
  undo.undo()
  expect(copies()).toEqual(thrice({ old: 0 }))
})

test('observers hear of every key though the last checkpoint fails', () => {
  const { doc, map, heard, copies } = open()
  const follow = () => {
    // Passes at the first checkpoint, where only `a` is set, and throws at the closing one.
    if (map.has('b')) throw new Error('no')
  }
  const change = (checkpoint: () => void) => {
    map.set('a', 1)
    checkpoint()
    map.set('b', 2)
  }
  expect(() => transactInStages(doc, follow, change)).toThrow('no')
  expect(heard).toEqual(['a', 'b'])
  // Yjs rolls nothing back on an error, so both writes stay and are sent.
  expect(copies()).toEqual(thrice({ old: 0, a: 1, b: 2 }))
})

test('a key that is written over and over stays in short lists, and is undone and redone', () => {
  const { doc, map, copies, undo } = open()
  doc.transact(() => {
    for (let i = 1; i <= 1000; i++) map.set('old', i)
  })
  // A struct's length is the number of clock ticks that it covers, so merged neighbours count as
  // one long struct.
  const lengths = doc.store.clients.get(doc.clientID)!.map(({ length }) => length)
  expect(Math.max(...lengths)).toBe(128)
  expect(copies()).toEqual(thrice({ old: 1000 }))
  undo.undo()
  expect(copies()).toEqual(thrice({ old: 0 }))
  undo.redo()
  expect(copies()).toEqual(thrice({ old: 1000 }))
})
