/*
 * Two holders are taken of one document, one read before it changes and one after, and both must
 * decode in a fresh Doc to the same old cells.
 */
import { expect, test } from 'vitest'
import { applyUpdate, Doc } from 'yjs'
import { holdState } from './heldState'

test('a document is had later as it was, whatever was changed or deleted since', () => {
  const ydoc = new Doc()
  const cells = ydoc.getMap('cells')
  cells.set('A1', 'old')
  cells.set('A2', 'gone')
  const [unchanged, changed] = [holdState(ydoc), holdState(ydoc)]
  const read = (state: Uint8Array) => {
    const copy = new Doc()
    applyUpdate(copy, state)
    return copy.getMap('cells').toJSON()
  }
  expect(read(unchanged.state())).toEqual({ A1: 'old', A2: 'gone' })
  // This first change makes the second holder encode before its transaction runs.
  cells.set('A1', 'new')
  cells.delete('A2')
  expect(read(changed.state())).toEqual({ A1: 'old', A2: 'gone' })
})
