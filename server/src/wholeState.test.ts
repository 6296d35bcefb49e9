/*
 * Compares what wholeState encodes with the bytes of Yjs, for values short and long enough to be
 * left out of the outline or cut into slices.
 */
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { wholeState } from './wholeState'

const MIB = 1024 * 1024
/**
 * 251 does not divide the slice size, so a slice put in the wrong place would show.
 */
const bytes = (length: number) => Uint8Array.from({ length }, (_, i) => i % 251)
const isSame = (a: Uint8Array, b: Uint8Array) => Buffer.compare(a, b) === 0

const VALUES: Record<string, unknown> = {
  'short values': {
    v: -1.5,
    n: 7,
    big: 5n,
    on: true,
    none: null,
    gone: undefined,
    list: ['س', bytes(9), []],
  },
  'long bytes': bytes(2 * MIB + 5),
  'a picture in a record': { id: 'a', pictures: [{ src: 'A'.repeat(MIB), raw: bytes(5000) }], after: 'ب' },
  'letters of two bytes, also in Latin': ['س'.repeat(MIB + 1), 'é'.repeat(MIB + 1)],
  'characters in two halves, wherever the cut falls': ['😀'.repeat(MIB), `a${'😀'.repeat(MIB)}`],
  'halves alone': [`${'a'.repeat(MIB - 1)}\ud83d\ud83d\ude00\ude00`, `${'a'.repeat(5000)}\ud83d`],
}

test.each(Object.keys(VALUES))('the bytes are those of Yjs, as they were when taken: %s', async name => {
  const ydoc = new Y.Doc()
  const [map, text] = [ydoc.getMap('m'), ydoc.getText('t')]
  map.set('value', VALUES[name])
  // Five characters each time: 45 stay in the outline, while 45,000 make a long run that is filled
  // in later.
  text.insert(0, 'كلمة '.repeat(name === 'short values' ? 9 : 9000), { bold: true })
  text.delete(5, 3)
  const wanted = Y.encodeStateAsUpdate(ydoc)
  const state = wholeState(ydoc)
  // Edits between taking and encoding must not show in the result.
  map.delete('value')
  text.delete(20, 10)
  // Counts one for each character and leaves out the length before each gap, so it can be less
  // than the real size.
  expect(state.leastSize).toBeLessThanOrEqual(wanted.length)
  expect(isSame(await state.encode(), wanted)).toBe(true)
})
