/*
 * Checks that the faster way of writing texts gives the bytes that lib0 gives, and that they can
 * be read back.
 */
import * as encoding from 'lib0/encoding'
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import '.'

test('texts of every kind are written as UTF-8 and come back', () => {
  // These lie on both sides of each limit: one or two bytes a letter, a letter that needs the
  // encoder, and 32 or 33 bytes for the decoder.
  const texts = ['', '12,3', '\u007f\u0080', 'abé', 'قلم', 'a😀', 'x'.repeat(32), 'x'.repeat(33)]
  const [written, read] = [new Y.Doc(), new Y.Doc()]
  for (const text of texts) written.getMap().set(text, { v: text })
  const update = Y.encodeStateAsUpdate(written)
  Y.applyUpdate(read, update)
  expect(read.getMap().toJSON()).toEqual(written.getMap().toJSON())
  for (const text of texts) expect(Buffer.from(update).includes(text)).toBe(true)
})

test('values are written byte for byte as without this, wherever a buffer ends', () => {
  // At 63 there are 23 plain letters and 63 of two bytes: 149 bytes, too many for a length of one
  // byte.
  const texts = Array.from(
    { length: 400 },
    (_, i) => 'abc,12'.repeat(7).slice(0, i % 40) + 'ق'.repeat(i % 7 ? 0 : i),
  )
  const others = [null, undefined, true, -3, 0.1, 5n, new Uint8Array([1, 2]), [], {}, new Date(0), Array(2)]
  for (let lead = 0; lead < 120; lead++) {
    const value = { lead: new Uint8Array(lead), criteria: { 2: texts }, قائمة: others }
    const encoder = new Y.UpdateEncoderV1()
    encoder.writeAny(value)
    const plain = encoding.encode(rest => encoding.writeAny(rest, value as never))
    expect(Buffer.compare(encoder.toUint8Array(), plain)).toBe(0)
  }
})
