/*
 * Cuts updates into pieces, applies these in order to an empty document and compares it with the
 * source. Random edits of several devices, a gap, one oversized value and a large map written by
 * one device each put another demand on the cutting. The random documents come from fixed seeds,
 * so a failure can be repeated.
 */
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { cutUpdate } from './cutting'
import { splitUpdate } from './split'

type Update = Uint8Array<ArrayBuffer>

/** The same numbers in every run. */
function randomFrom(seed: number) {
  // Seed 0 starts at 1, and the first step makes 1103527590 of it: about 0.514 of the range, so
  // `pick(6)` gives 3. `Math.imul` keeps the low 32 bits exact, and the mask keeps the state from
  // going negative.
  let state = seed + 1
  return (below: number) => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) & 0x7fffffff
    return Math.floor((state / 0x80000000) * below)
  }
}

function edit(doc: Y.Doc, pick: (below: number) => number) {
  const text = doc.getText('text')
  const cells = doc.getMap<Y.Array<number> | string>('cells')
  const key = `k${pick(6)}`
  const list = cells.get(key)
  if (pick(3) === 0) text.insert(pick(text.length + 1), 'كلمة '.repeat(1 + pick(20)))
  else if (pick(4) === 0 && text.length) text.delete(0, 1 + pick(text.length))
  else if (list instanceof Y.Array) list.push([pick(100)])
  else cells.set(key, pick(2) ? new Y.Array<number>() : 'value')
}

/** Several devices that edit and now and then hear of each other. */
function devices(seed: number): Y.Doc[] {
  const pick = randomFrom(seed)
  const docs = [1, 2, 3].map(id => {
    const doc = new Y.Doc()
    // Yjs draws client ids at random and orders concurrent edits by them, so fixed ones are needed
    // for equal runs. Seed 7 gives 1007, 2007 and 3007.
    doc.clientID = id * 1000 + seed
    return doc
  })
  for (let step = 0; step < 60; step++) {
    edit(docs[pick(3)], pick)
    // The receiver is picked before the sender. Both can be the same document, which then learns
    // nothing new.
    if (pick(4) === 0) Y.applyUpdate(docs[pick(3)], Y.encodeStateAsUpdate(docs[pick(3)]))
  }
  return docs
}

const content = (doc: Y.Doc) => [doc.getText('text').toString(), doc.getMap('cells').toJSON()]

test('pieces of random documents can each be applied at once, and add up to the whole', () => {
  for (let seed = 0; seed < 60; seed++) {
    const docs = devices(seed)
    for (const doc of docs.slice(1)) Y.applyUpdate(docs[0], Y.encodeStateAsUpdate(doc))
    const pieces = [...splitUpdate(Y.encodeStateAsUpdate(docs[0]) as Update, 80)]
    expect(pieces.length).toBeGreaterThan(1)
    const copy = new Y.Doc()
    for (const piece of pieces) {
      Y.applyUpdate(copy, piece)
      // Pending structs would mean that a piece rests on something that only a later one brings.
      expect(copy.store.pendingStructs).toBeNull()
    }
    expect(content(copy)).toEqual(content(docs[0]))
    // Equal content could hide a lost entry that was deleted anyway; the clocks would show it.
    expect(Y.encodeStateVector(copy)).toEqual(Y.encodeStateVector(docs[0]))
  }
})

test('an update with a part missing in the middle keeps its gap', () => {
  const source = new Y.Doc()
  const updates: Uint8Array[] = []
  source.on('update', update => updates.push(update))
  for (const word of ['one ', 'two ', 'three ']) source.getText('text').insert(0, word.repeat(30))
  const [first, middle, last] = updates
  const copy = new Y.Doc()
  // The merged update notes the missing clocks 120 to 239 as a gap. If the cutting lost it, the
  // last part would not wait for the middle one.
  for (const piece of splitUpdate(Y.mergeUpdates([first, last]) as Update, 50)) Y.applyUpdate(copy, piece)
  expect(copy.getText('text').toString()).toBe('one '.repeat(30))
  Y.applyUpdate(copy, middle)
  expect(content(copy)).toEqual(content(source))
})

test('one value is never cut', () => {
  const doc = new Y.Doc()
  doc.getMap('m').set('small', 1)
  doc.getMap('m').set('media', new Uint8Array(5000))
  const sizes = [...splitUpdate(Y.encodeStateAsUpdate(doc) as Update, 1000)].map(piece => piece.length)
  // The small value fills the first piece; the media goes alone into the second, though that
  // passes the limit of 1000.
  expect(sizes).toHaveLength(2)
  expect(sizes[1]).toBeGreaterThan(5000)
})

test('what one device wrote in maps is cut without being read', () => {
  const doc = new Y.Doc()
  const map = doc.getMap<any>('m')
  const values = ['', 'قلم', 'x'.repeat(300), -3, 70, 1e12, 0.1, 2.5, 5n, true, false, null, undefined]
  doc.transact(() => {
    for (let i = 0; i < 30; i++)
      for (const [n, v] of values.entries()) map.set(`${i},${n}`, { v, s: { list: [v, { fmt: '0.0' }] } })
    map.set('inner', new Y.Map([['deep', new Uint8Array([1, 2, 3])]]))
  })
  // The deleted and the replaced cell give the update a delete set, which has to survive the
  // cutting too.
  map.delete('3,3')
  map.set('4,4', 'again')
  const update = Y.encodeStateAsUpdate(doc) as Update
  // Calls `cutUpdate` directly, since `splitUpdate` would fall back to decoding if it gave
  // nothing.
  const pieces = cutUpdate(update, 400)!
  expect(pieces.length).toBeGreaterThan(20)
  const copy = new Y.Doc()
  for (const piece of pieces) {
    Y.applyUpdate(copy, piece)
    expect(copy.store.pendingStructs).toBeNull()
  }
  expect(copy.getMap('m').toJSON()).toEqual(map.toJSON())
  expect(Y.encodeStateAsUpdate(copy)).toEqual(update)
})
