/*
 * Lets two documents exchange updates and asks `isKnown` after the steps, so that missing entries
 * and missing deletions are each seen to change the answer.
 */
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { isKnown } from './known'

test('a copy knows an update when it has all that it brings and all that it takes away', () => {
  const [here, there] = [new Y.Doc(), new Y.Doc()]
  // Encoded anew at each call: the entries that the state vector of `here` lacks, but always all
  // deletions of `there`.
  const send = () => Y.encodeStateAsUpdate(there, Y.encodeStateVector(here))
  there.getMap().set('a', 1)
  expect(isKnown(here, send())).toBe(false)
  Y.applyUpdate(here, send())
  expect(isKnown(here, send())).toBe(true)
  there.getMap().delete('a')
  // A deletion adds no entry, so only the delete set can make this false.
  expect(isKnown(here, send())).toBe(false)
  Y.applyUpdate(here, send())
  here.getMap().set('b', 2)
  expect(isKnown(here, send())).toBe(true)
})

test('so does one of many cells, which is not read for that', () => {
  const [here, there] = [new Y.Doc(), new Y.Doc()]
  const fill = (doc: Y.Doc, value: string) =>
    doc.transact(() => {
      for (let i = 0; i < 50; i++) doc.getMap('cells').set(`${i}`, { v: value })
    })
  fill(here, 'one')
  Y.applyUpdate(there, Y.encodeStateAsUpdate(here))
  fill(there, 'two')
  there.getMap('cells').delete('3')
  const update = Y.encodeStateAsUpdate(there)
  expect(isKnown(here, update)).toBe(false)
  expect(isKnown(there, update)).toBe(true)
  there.getMap('cells').set('3', 'again')
  // What the document has gained since then does not matter to an older update.
  expect(isKnown(there, update)).toBe(true)
  Y.applyUpdate(here, update)
  expect(isKnown(here, update)).toBe(true)
  expect(isKnown(here, Y.encodeStateAsUpdate(there))).toBe(false)
})
