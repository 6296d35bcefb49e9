// The standard password: some programs encrypt a protected workbook with it, so that it opens without a question.

import { sha1, sha512 } from './hashes'
import { parseXml } from './xml'
import { attributeNamed, elementsIn } from './xmlReading'

const PASSWORD = 'VelvetSweatshop'

/** The file inside, or null where it has a password of its own. */
export async function openedByStandardPassword(data: Uint8Array): Promise<Uint8Array | null> {
  // Whatever throws in here, such as reads past the end of a short file or bad base64, ends as a
  // warning and null, so a caller can't tell damage from a password of its own.
  try {
    const streams = new CompoundFile(data)
    const [info, locked] = [streams.read('EncryptionInfo'), streams.read('EncryptedPackage')]
    if (!info || !locked) return null
    // The package begins with eight bytes for the length of the content, of which the lower four
    // are read. The cipher follows them.
    const size = viewOf(locked).getUint32(0, true)
    const content = await (viewOf(info).getUint16(0, true) === 4 ? byDescription : byProvider)(
      info,
      locked.subarray(8),
    )
    // Decrypted content comes in whole blocks of 16 bytes: of 5008 bytes with a size of 5000, the
    // last 8 are filling.
    return content && content.length >= size ? content.subarray(0, size) : null
  } catch (error) {
    console.warn('[office]', error)
    return null
  }
}

/**
 * The offset matters: subarrays share the buffer of the whole file, and a view without it would
 * read from the file's start.
 */
const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)

// The container

const LAST = 0xfffffffa // and above: no sector
const ENTRY = 128
const HEADER = 512
const IN_HEADER = 109

class CompoundFile {
  private readonly view: DataView
  private readonly size: number // of a sector
  /**
   * At place n stands the sector that follows sector n; LAST or above ends a chain.
   */
  private readonly next: number[] = []

  constructor(private readonly bytes: Uint8Array) {
    this.view = viewOf(bytes)
    // The header holds a power of two: 9 gives 512 bytes. This must be set before the tables are
    // read, as `sector` counts with it.
    this.size = 1 << Math.min(this.view.getUint16(30, true), 16)
    for (const table of this.tables().filter(sector => sector < LAST))
      for (const next of this.numbers(this.sector(table))) this.next.push(next)
  }

  /** The sectors that tell which one follows each: the first in the header, those of large files in a list of their own. */
  private tables(): number[] {
    const tables = Array.from({ length: IN_HEADER }, (_, i) => this.view.getUint32(76 + 4 * i, true))
    let more = this.view.getUint32(68, true)
    for (let left = this.view.getUint32(72, true); left > 0 && more < LAST; left--) {
      const listed = this.numbers(this.sector(more))
      // The last number of a list sector is no table but the next list sector, so it is taken off
      // before the others are added: 512 bytes give 127 tables and one link.
      more = listed.pop() ?? LAST // where the list goes on
      tables.push(...listed)
    }
    return tables
  }

  private numbers(bytes: Uint8Array): number[] {
    const view = viewOf(bytes)
    return Array.from({ length: bytes.length >> 2 }, (_, i) => view.getUint32(4 * i, true))
  }

  private sector(n: number): Uint8Array {
    // Sector 0 starts behind the header: with 512 bytes each, sector 3 starts at 2048. Past the
    // end of the file the part is short or empty.
    const from = HEADER + n * this.size
    return this.bytes.subarray(from, from + this.size)
  }

  private chain(first: number, next: readonly number[], part: (n: number) => Uint8Array): Uint8Array {
    const parts: Uint8Array[] = []
    // A chain that runs in a circle would never end by itself, so the length of its table bounds
    // it. A number outside the table ends it too.
    for (let n = first; n < LAST && parts.length <= next.length; n = next[n] ?? LAST) parts.push(part(n))
    return joined(...parts)
  }

  read(name: string): Uint8Array | null {
    const long = (first: number) => this.chain(first, this.next, n => this.sector(n))
    const directory = long(this.view.getUint32(48, true))
    const view = viewOf(directory)
    // The stored length counts bytes with the closing zero: 30 for the 14 letters of
    // "EncryptionInfo", of which 28 are read.
    const nameAt = (at: number) =>
      new TextDecoder('utf-16le').decode(
        directory.subarray(at, at + Math.max(0, view.getUint16(at + 64, true) - 2)),
      )
    for (let at = 0; at + ENTRY <= directory.length; at += ENTRY) {
      if (nameAt(at) !== name) continue
      const [first, size] = [view.getUint32(at + 116, true), view.getUint32(at + 120, true)]
      // Streams from the header's limit upwards have sectors of their own. Chains fill whole
      // sectors, hence the cut to size.
      if (size >= this.view.getUint32(56, true)) return long(first).subarray(0, size)
      // Short streams share the one that the root entry leads to.
      const shared = long(view.getUint32(116, true))
      // Short streams are chained by a table of their own, in pieces of 64 bytes: 200 bytes take
      // four pieces, cut back from 256.
      const next = this.numbers(long(this.view.getUint32(60, true)))
      return this.chain(first, next, n => shared.subarray(64 * n, 64 * n + 64)).subarray(0, size)
    }
    return null
  }
}

// Keys

type Bytes = Uint8Array<ArrayBuffer>
type Hash = (bytes: Uint8Array) => Bytes

const HASHES: Readonly<Record<string, Hash | undefined>> = { SHA1: sha1, 'SHA-1': sha1, SHA512: sha512 }

function joined(...parts: readonly Uint8Array[]): Bytes {
  const all = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const part of parts) {
    all.set(part, at)
    at += part.length
  }
  return all
}

const number = (n: number) => new Uint8Array(Uint32Array.of(n).buffer)
const password = () => joined(...[...PASSWORD].map(letter => Uint8Array.of(letter.charCodeAt(0), 0)))
/**
 * Only the length of `a` counts, so the hash goes first: the decrypted one may be longer by its
 * filling, 32 bytes for the 20 of SHA-1.
 */
const isSame = (a: Uint8Array, b: Uint8Array) => a.every((byte, i) => byte === b[i])

/** More would keep the file from opening for minutes. */
const MOST_SPINS = 200_000

function spun(hash: Hash, salt: Uint8Array, spins: number): Bytes {
  // Put this way round, the test also refuses NaN, which a count that is no number gives.
  if (!(spins <= MOST_SPINS)) throw new Error('too many rounds')
  let key = hash(joined(salt, password()))
  // One buffer serves all rounds: four bytes of counter, then the last hash, both overwritten in
  // place.
  const round = joined(number(0), key)
  const view = viewOf(round)
  for (let i = 0; i < spins; i++) {
    view.setUint32(0, i, true)
    key = hash(round)
    round.set(key, 4)
  }
  return key
}

/** Of whole blocks without the padding that the platform wants: it is added here. */
async function decrypt(key: Bytes, iv: Bytes, data: Uint8Array): Promise<Bytes> {
  const aes = await crypto.subtle.importKey('raw', key, 'AES-CBC', false, ['encrypt', 'decrypt'])
  const whole = data.subarray(0, data.length & ~15)
  // Encrypting nothing yields one block of pure padding. Chained to the last block of the cipher,
  // it is what decryption expects there and strips again.
  const last = joined(whole.length ? whole.subarray(-16) : iv)
  const padding = new Uint8Array(
    await crypto.subtle.encrypt({ name: 'AES-CBC', iv: last }, aes, new Uint8Array(0)),
  )
  return new Uint8Array(await crypto.subtle.decrypt({ name: 'AES-CBC', iv }, aes, joined(whole, padding)))
}

/** Older files: SHA-1, and each block by itself. */
async function byProvider(info: Uint8Array, locked: Uint8Array): Promise<Uint8Array | null> {
  const view = viewOf(info)
  const keyBytes = view.getUint32(12 + 16, true) / 8
  // Behind the header and four more bytes come 16 of salt, 16 of verifier, four that are skipped,
  // and the verifier's hash.
  const at = 12 + view.getUint32(8, true) + 4
  const hash = sha1
  const spin = hash(joined(spun(hash, info.subarray(at, at + 16), 50_000), number(0)))
  // The hash has 20 bytes; the other 44 of the 64 keep the filling byte.
  const half = (byte: number) => hash(new Uint8Array(64).fill(byte).map((each, i) => each ^ (spin[i] ?? 0)))
  const key = joined(half(0x36), half(0x5c)).slice(0, keyBytes)
  const plain = async (data: Uint8Array) => {
    // Chained blocks are mixed with the one before: mixing them once more undoes it.
    const mixed = await decrypt(key, new Uint8Array(16), data)
    // The first block was mixed with zeros and needs nothing. The others take the block before
    // from the cipher, not from the plain text.
    for (let i = 16; i < mixed.length; i++) mixed[i] ^= data[i - 16]
    return mixed
  }
  const verifier = hash(await plain(info.subarray(at + 16, at + 32)))
  const stored = await plain(info.subarray(at + 36, at + 68))
  // The check comes before the content is decrypted: another password ends here.
  return isSame(verifier, stored) ? plain(locked) : null
}

/**
 * Hashed together with the same spun key, each of these three gives a different key, for one
 * encrypted value each.
 */
const INPUT = Uint8Array.of(0xfe, 0xa7, 0xd2, 0x76, 0x3b, 0x4b, 0x9e, 0x79)
const VALUE = Uint8Array.of(0xd7, 0xaa, 0x0f, 0x6d, 0x30, 0x61, 0x34, 0x4e)
const KEY = Uint8Array.of(0x14, 0x6e, 0x0b, 0xe7, 0xab, 0xac, 0xd0, 0xd6)
const SEGMENT = 4096

/** Newer files say in XML how they are encrypted. */
async function byDescription(info: Uint8Array, locked: Uint8Array): Promise<Uint8Array | null> {
  const root = parseXml(new TextDecoder().decode(info.subarray(8)))
  const data = elementsIn(root).find(({ local }) => local === 'keyData')
  const encryptors = elementsIn(root).find(({ local }) => local === 'keyEncryptors')
  // Only the first way to the key is tried.
  const own = encryptors && elementsIn(encryptors).flatMap(elementsIn)[0]
  if (!data || !own) return null
  const bytes = (element: typeof data, name: string) =>
    Uint8Array.from(atob(attributeNamed(element, name)), letter => letter.charCodeAt(0))
  const hash = HASHES[attributeNamed(own, 'hashAlgorithm')]
  if (!hash) return null
  const salt = bytes(own, 'saltValue')
  const spin = spun(hash, salt, Number(attributeNamed(own, 'spinCount')))
  const opened = async (purpose: Uint8Array, name: string) => {
    const key = hash(joined(spin, purpose)).slice(0, Number(attributeNamed(own, 'keyBits')) / 8)
    return decrypt(key, salt.slice(0, 16), bytes(own, name))
  }
  const verifier = hash(await opened(INPUT, 'encryptedVerifierHashInput'))
  if (!isSame(verifier, await opened(VALUE, 'encryptedVerifierHashValue'))) return null
  // The filling of the last block is no part of the key: its length is that which `keyData` names.
  const key = (await opened(KEY, 'encryptedKeyValue')).slice(0, Number(attributeNamed(data, 'keyBits')) / 8)
  const segments: Uint8Array[] = []
  const dataSalt = bytes(data, 'saltValue')
  for (let at = 0; at < locked.length; at += SEGMENT) {
    // Each segment starts its chain anew, with a vector from its number: bytes 4096 to 8191 use 1.
    const iv = hash(joined(dataSalt, number(at / SEGMENT))).slice(0, 16)
    segments.push(await decrypt(key, iv, locked.subarray(at, at + SEGMENT)))
  }
  return joined(...segments)
}
