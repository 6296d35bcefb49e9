/*
 * Sends values through `pack`, `seal`, `unseal` and `unpack`, and checks that they survive and
 * that bytes stay out of the JSON text.
 */
import { expect, test } from 'vitest'
import { pack, seal, unpack, unseal } from './pack'

const bytes = (...values: number[]) => new Uint8Array(values)

test('a message keeps its values, and each byte array gets a buffer of its own', () => {
  const message = { a: [bytes(1, 2), 'نص', null], b: { c: bytes(), d: bytes(3).buffer }, e: 1.5 }
  const back = unseal(seal(pack(message)))
  expect(back).toEqual({ a: [bytes(1, 2), 'نص', null], b: { c: bytes(), d: bytes(3) }, e: 1.5 })
  // The piece holds three bytes in all, so a mere view into it would give 3 here.
  expect(back.a[0].buffer.byteLength).toBe(2)
})

test('a Buffer travels as bytes, not as a list of numbers', () => {
  const { text, size } = pack(Buffer.alloc(1000))
  expect(size).toBe(1000)
  expect(text.length).toBeLessThan(50)
})

test('what only looks like bytes stays what it was', () => {
  // The slot's value is no pair of positions.
  expect(unpack('{"~bytes":"نص"}', bytes())).toEqual({ '~bytes': 'نص' })
})
