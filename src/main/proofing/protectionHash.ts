// Protection hash: what a document keeps of the password that guards it (ISO/IEC 29500, SHA-512).
import { hash, randomBytes } from 'node:crypto'
import type { ProtectionHash } from '../../bridge'

const SPIN_COUNT = 100_000
const SALT_BYTES = 16
const HASH_BYTES = 64

function spun(text: string, salt: Buffer): string {
  // Each round hashes the one before, with the round's number behind it.
  const round = Buffer.alloc(HASH_BYTES + 4)
  hash('sha512', Buffer.concat([salt, Buffer.from(text, 'utf16le')]), 'buffer').copy(round)
  for (let i = 0; i < SPIN_COUNT; i++) {
    round.writeUInt32LE(i, HASH_BYTES)
    hash('sha512', round, 'buffer').copy(round)
  }
  return round.toString('base64', 0, HASH_BYTES)
}

const saltOf = (given: unknown) =>
  typeof given === 'string' && given ? Buffer.from(given, 'base64') : randomBytes(SALT_BYTES)

/** As sheets and workbooks keep it. */
export function protectionHash(password: string, given?: string): ProtectionHash {
  const salt = saltOf(given)
  return { hash: spun(password, salt), salt: salt.toString('base64') }
}

/** As Word keeps it: the hash of the older key's text, and beside it the one of the bare password. */
export function wordProtectionHash(password: string, given?: string): ProtectionHash {
  const salt = saltOf(given)
  return {
    hash: spun(wordKeyText(password), salt),
    salt: salt.toString('base64'),
    plain: spun(password, salt),
  }
}

const KEY_LENGTH = 15
const FIRST_CODE = 0xe1f0 // for a password of one character; each further one doubles it eight times
const POLYNOMIAL = 0x11021

const doubled = (value: number) => (value & 0x8000 ? (value << 1) ^ POLYNOMIAL : value << 1)
const rotated = (value: number) => ((value >> 14) & 1) | ((value << 1) & 0x7fff)

/** The 32-bit key of older Word files, its bytes turned round, in hexadecimal digits. */
export function wordKeyText(password: string): string {
  const bytes = Array.from({ length: Math.min(password.length, KEY_LENGTH) }, (_, i) => {
    const unit = password.charCodeAt(i)
    return unit & 0xff || unit >> 8
  })
  if (!bytes.length) return '00000000'

  let high = FIRST_CODE
  for (let i = 8 * (bytes.length - 1); i > 0; i--) high = doubled(high)
  let low = 0
  let power = POLYNOMIAL & 0xffff
  for (const byte of bytes.toReversed()) {
    low = rotated(low) ^ byte
    for (let bit = 0; bit < 8; bit++) {
      if (bit < 7 && (byte >> bit) & 1) high ^= power
      power = doubled(power)
    }
  }
  low = rotated(low) ^ bytes.length ^ 0xce4b

  const key = Buffer.alloc(4)
  key.writeUInt16LE(low, 0)
  key.writeUInt16LE(high, 2)
  return key.toString('hex').toUpperCase()
}
