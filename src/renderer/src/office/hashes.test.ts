/*
 * Compares both hashes with Node's own over fixed bytes of several lengths.
 */
import { createHash } from 'node:crypto'
import { expect, test } from 'vitest'
import { sha1, sha512 } from './hashes'

test.each([
  ['sha1', sha1],
  ['sha512', sha512],
] as const)('%s is the same as everywhere', (name, hash) => {
  // Padding needs another block from 56 bytes in SHA-1, from 112 in SHA-512.
  for (const length of [0, 3, 55, 56, 64, 111, 112, 128, 1000]) {
    const bytes = Uint8Array.from({ length }, (_, i) => (i * 37 + length) % 256)
    expect(Buffer.from(hash(bytes)).toString('hex')).toBe(createHash(name).update(bytes).digest('hex'))
  }
})
