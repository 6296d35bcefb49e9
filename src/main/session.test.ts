/*
 * Encrypts a text and reads it back, then expects decrypt to throw for another key and for one
 * flipped bit.
 */
import { randomBytes } from 'node:crypto'
import { expect, test } from 'vitest'
import { decrypt, encrypt } from './session'

test('a secret is read only with its key and unchanged', () => {
  const key = randomBytes(32)
  const bytes = encrypt('جلسة', key)
  expect(decrypt(bytes, key)).toBe('جلسة')
  expect(() => decrypt(bytes, randomBytes(32))).toThrow()
  bytes[bytes.length - 1]! ^= 1
  expect(() => decrypt(bytes, key)).toThrow()
})
