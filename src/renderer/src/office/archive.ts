// ZIP archives: entries unpacked one by one under a common limit, and new archives written.
import { Inflate, strFromU8, strToU8, type Zippable, zipSync } from 'fflate'

export type ArchiveFault = 'not_zip' | 'encrypted' | 'damaged' | 'too_large'

export class ArchiveError extends Error {
  constructor(readonly reason: ArchiveFault) {
    super(reason)
  }
}

/** An archive that was opened. Names are the same in any letter case. Nothing is unpacked before it is asked for. */
export interface Archive {
  /** In the archive's order, folders left out. */
  readonly names: readonly string[]
  has(name: string): boolean
  /** Bytes that the entry unpacks to, as the archive declares; 0 for a name that it does not hold. */
  sizeOf(name: string): number
  /** The same for equal contents, and told without unpacking them: see `signOf`. */
  signOf(name: string): string
  /** Nothing for a name that the archive does not hold. */
  bytes(name: string): Uint8Array | undefined
  /** UTF-8 or, where its byte-order mark says so, UTF-16. */
  text(name: string): string | undefined
}

interface Entry {
  method: number
  encrypted: boolean
  packed: number // bytes in the archive
  size: number // bytes unpacked, as the archive declares
  checksum: number
  offset: number // of the entry's own header
}

export const MAX_UNPACKED_BYTES = 2 ** 30 // of all entries together

const END = 0x06054b50
const DIRECTORY = 0x02014b50
const LOCAL = 0x04034b50
const END_SIZE = 22
const MOST_COMMENT = 0xffff
const END_64 = 0x06064b50
const LOCATOR_64 = 0x07064b50
const LOCATOR_SIZE = 20
const EXTRA_64 = 1
const SEE_64 = 0xffffffff // in the place of a number that stands among the 64-bit ones
const MOST_ENTRIES = 65_535
const SLICE = 64 * 1024 // packed bytes between two looks at the count

/** Opens an archive. What it declares and what comes out while it unpacks both stay within `limit`. */
export function openArchive(data: Uint8Array, limit = MAX_UNPACKED_BYTES): Archive {
  const entries = readDirectory(data)
  let declared = 0
  for (const { size } of entries.values()) declared += size
  if (declared > limit) throw new ArchiveError('too_large')

  let left = limit
  const byLowerCase = new Map([...entries].reverse().map(([name, entry]) => [name.toLowerCase(), entry]))
  const find = (name: string) => entries.get(name) ?? byLowerCase.get(name.toLowerCase())
  const unpacked = new Map<Entry, Uint8Array>()
  const bytes = (name: string): Uint8Array | undefined => {
    const entry = find(name)
    if (!entry) return undefined
    let content = unpacked.get(entry)
    if (!content) {
      content = unpack(data, entry, left)
      left -= content.length
      unpacked.set(entry, content)
    }
    return content
  }
  return {
    names: [...entries.keys()],
    has: name => !!find(name),
    sizeOf: name => find(name)?.size ?? 0,
    signOf: name => {
      const { size = 0, checksum = 0 } = find(name) ?? {}
      return signFrom(size, checksum)
    },
    bytes,
    text: name => {
      const content = bytes(name)
      return content && decode(content)
    },
  }
}

const signFrom = (size: number, checksum: number) => `${size}-${checksum.toString(16)}`

const CHECKSUMS = Uint32Array.from({ length: 256 }, (_, byte) => {
  let rest = byte
  for (let bit = 0; bit < 8; bit++) rest = rest & 1 ? (rest >>> 1) ^ 0xedb88320 : rest >>> 1
  return rest
})

/** `rest` is what the bytes before these gave. The checksum is its complement. */
function sumUp(content: Uint8Array, rest = -1): number {
  for (let i = 0; i < content.length; i++) rest = CHECKSUMS[(rest ^ content[i]) & 255] ^ (rest >>> 8)
  return rest
}

/** The length of these bytes with the checksum that an archive keeps of them. */
export const signOf = (content: Uint8Array): string => signFrom(content.length, ~sumUp(content) >>> 0)

/** The entries that hold something else than what was packed. None for what is no archive. */
export async function damagedEntries(data: Uint8Array): Promise<string[]> {
  const damaged: string[] = []
  try {
    for (const [name, entry] of readDirectory(data))
      if (!entry.encrypted && !(await isSound(data, entry))) damaged.push(name)
  } catch (error) {
    if (!(error instanceof ArchiveError)) throw error
  }
  return damaged
}

export function withoutEntries(data: Uint8Array, left: readonly string[]): Uint8Array {
  const archive = openArchive(data)
  const names = archive.names.filter(name => !left.includes(name))
  return writeArchive(names.map(name => ({ name, content: archive.bytes(name)!, quick: true })))
}

async function isSound(data: Uint8Array, entry: Entry): Promise<boolean> {
  try {
    if (entry.method === 8 && (await sumUnpacked(data, entry)) === entry.checksum) return true
    // Bytes behind the end of the packed ones, or none at all, stop only the browser.
    return ~sumUp(unpack(data, entry, entry.size)) >>> 0 === entry.checksum
  } catch {
    return false
  }
}

/** Unpacked by the browser, a piece at a time: a large workbook neither stops the window nor fills the memory. */
async function sumUnpacked(data: Uint8Array, entry: Entry): Promise<number | undefined> {
  const pieces = new Blob([packedIn(data, entry) as Uint8Array<ArrayBuffer>])
    .stream()
    .pipeThrough(new DecompressionStream('deflate-raw'))
    .getReader()
  let [rest, left] = [-1, entry.size]
  try {
    for (;;) {
      const { done, value } = await pieces.read()
      if (done) return ~rest >>> 0
      rest = sumUp(value, rest)
      left -= value.length
      if (left < 0) return undefined
    }
  } catch {
    return undefined // no packed bytes
  } finally {
    pieces.cancel().catch(() => undefined)
  }
}

function decode(content: Uint8Array): string {
  const [first, second] = content
  const encoding =
    first === 0xff && second === 0xfe ? 'utf-16le' : first === 0xfe && second === 0xff ? 'utf-16be' : 'utf-8'
  return new TextDecoder(encoding).decode(content)
}

function readDirectory(data: Uint8Array): Map<string, Entry> {
  const view = new DataView(data.buffer, data.byteOffset, data.byteLength)
  const end = findEnd(view)
  if (end < 0) throw new ArchiveError('not_zip')
  const { count, start } = directoryAt(view, end)
  if (count > MOST_ENTRIES) throw new ArchiveError('too_large')

  const entries = new Map<string, Entry>()
  let at = start
  for (let i = 0; i < count; i++) {
    if (at + 46 > data.length || view.getUint32(at, true) !== DIRECTORY) throw new ArchiveError('damaged')
    const nameLength = view.getUint16(at + 28, true)
    const flags = view.getUint16(at + 8, true)
    const name = strFromU8(data.subarray(at + 46, at + 46 + nameLength), !(flags & 0x800)).replaceAll(
      '\\',
      '/',
    )
    if (!name.endsWith('/') && !entries.has(name)) {
      const wide = wideNumbers(view, at + 46 + nameLength, view.getUint16(at + 30, true))
      const [size, packed, offset] = [24, 20, 42].map(place => {
        const number = view.getUint32(at + place, true)
        return number === SEE_64 ? (wide.shift() ?? number) : number
      })
      entries.set(name, {
        method: view.getUint16(at + 10, true),
        encrypted: (flags & 1) === 1,
        checksum: view.getUint32(at + 16, true),
        packed,
        size,
        offset,
      })
    }
    at += 46 + nameLength + view.getUint16(at + 30, true) + view.getUint16(at + 32, true)
  }
  return entries
}

const wideAt = (view: DataView, at: number) => Number(view.getBigUint64(at, true))

/** Some programs write the 64-bit kind of archive whatever its size. */
function directoryAt(view: DataView, end: number): { count: number; start: number } {
  const count = view.getUint16(end + 10, true)
  const start = view.getUint32(end + 16, true)
  const locator = end - LOCATOR_SIZE
  const isWide = count === MOST_ENTRIES || start === SEE_64
  if (!isWide || locator < 0 || view.getUint32(locator, true) !== LOCATOR_64) return { count, start }
  const at = wideAt(view, locator + 8)
  if (at + 56 > view.byteLength || view.getUint32(at, true) !== END_64) throw new ArchiveError('damaged')
  return { count: wideAt(view, at + 32), start: wideAt(view, at + 48) }
}

/** The 64-bit numbers among an entry's extra fields. */
function wideNumbers(view: DataView, from: number, length: number): number[] {
  const end = Math.min(from + length, view.byteLength)
  for (let at = from; at + 4 <= end; at += 4 + view.getUint16(at + 2, true)) {
    if (view.getUint16(at, true) !== EXTRA_64) continue
    const count = Math.min(view.getUint16(at + 2, true), end - at - 4, 24) >> 3
    return Array.from({ length: count }, (_, i) => wideAt(view, at + 4 + 8 * i))
  }
  return []
}

function findEnd(view: DataView): number {
  const last = view.byteLength - END_SIZE
  for (let at = last; at >= Math.max(0, last - MOST_COMMENT); at--) {
    if (view.getUint32(at, true) === END) return at
  }
  return -1
}

function packedIn(data: Uint8Array, { offset, packed }: Entry): Uint8Array {
  const view = new DataView(data.buffer, data.byteOffset, data.byteLength)
  if (offset + 30 > data.length || view.getUint32(offset, true) !== LOCAL) throw new ArchiveError('damaged')
  const start = offset + 30 + view.getUint16(offset + 26, true) + view.getUint16(offset + 28, true)
  const content = data.subarray(start, start + packed)
  if (content.length < packed) throw new ArchiveError('damaged')
  return content
}

function unpack(data: Uint8Array, entry: Entry, limit: number): Uint8Array {
  const { method, encrypted, packed, size } = entry
  if (encrypted) throw new ArchiveError('encrypted')
  const content = packedIn(data, entry)
  if (method === 0) {
    if (packed > limit) throw new ArchiveError('too_large')
    return content
  }
  if (method !== 8) throw new ArchiveError('damaged')
  return inflate(content, size, limit)
}

/** Counts while it unpacks: the declared size is only a first guess at the room needed. */
function inflate(packed: Uint8Array, size: number, limit: number): Uint8Array {
  if (!packed.length && !size) return packed // as some programs write an empty part
  let output = new Uint8Array(Math.min(size, limit, packed.length * 1032))
  let length = 0
  let isDone = false
  const stream = new Inflate((piece, final) => {
    isDone ||= final
    if (length + piece.length > limit) throw new ArchiveError('too_large')
    if (length + piece.length > output.length) {
      const larger = new Uint8Array(Math.min(limit, Math.max(2 * output.length, length + piece.length)))
      larger.set(output.subarray(0, length))
      output = larger
    }
    output.set(piece, length)
    length += piece.length
  })
  try {
    for (let at = 0; at < packed.length; at += SLICE) {
      stream.push(packed.subarray(at, at + SLICE), at + SLICE >= packed.length)
    }
  } catch (error) {
    throw error instanceof ArchiveError ? error : new ArchiveError('damaged')
  }
  if (!isDone) throw new ArchiveError('damaged')
  return output.subarray(0, length)
}

/** The archive with other texts in some of its parts. */
export function withTexts(archive: Archive, texts: ReadonlyMap<string, string>): Archive {
  const bytes = new Map([...texts].map(([name, text]) => [name, strToU8(text)]))
  return {
    ...archive,
    bytes: name => bytes.get(name) ?? archive.bytes(name),
    text: name => texts.get(name) ?? archive.text(name),
    sizeOf: name => bytes.get(name)?.length ?? archive.sizeOf(name),
  }
}

export interface ArchiveEntry {
  name: string
  content: string | Uint8Array
  /** For what is packed already, such as photographs, or must be read without unpacking. */
  stored?: boolean
  /** Packed quickly rather than tightly: the user waits for it. */
  quick?: boolean
}

/** Bytes from which every entry is packed quickly. */
const LARGE_ENTRY = 2 ** 22

/** The bytes of a new archive, its entries in the order given. */
export function writeArchive(entries: readonly ArchiveEntry[]): Uint8Array {
  const files: Zippable = {}
  for (const { name, content, stored, quick } of entries) {
    const bytes = typeof content === 'string' ? strToU8(content) : content
    files[name] = [bytes, { level: stored ? 0 : quick || bytes.length > LARGE_ENTRY ? 1 : 6 }]
  }
  return zipSync(files)
}

const OLD_OR_LOCKED = [0xd0, 0xcf, 0x11, 0xe0]
const PACKED = [0x50, 0x4b, 0x03, 0x04]
const PDF = [0x25, 0x50, 0x44, 0x46, 0x2d]

/** Whether the bytes are an Office file or a PDF, whatever their name says: no text. */
export const isPackedFile = (data: Uint8Array): boolean =>
  [OLD_OR_LOCKED, PACKED, PDF].some(start => start.every((byte, i) => data[i] === byte))

const ENCRYPTED = 'EncryptedPackage'

/**
 * An Office file with a password stands inside a container of the older kind, which names it in two-byte letters. One of
 * LibreOffice is an archive that lists its parts as encrypted.
 */
export function isLocked(data: Uint8Array): boolean {
  if (PACKED.every((byte, i) => data[i] === byte)) return listsEncrypted(data)
  if (!OLD_OR_LOCKED.every((byte, i) => data[i] === byte)) return false
  const name = [...ENCRYPTED].flatMap(letter => [letter.charCodeAt(0), 0])
  for (let at = data.indexOf(name[0]); at >= 0; at = data.indexOf(name[0], at + 1)) {
    if (name.every((byte, i) => data[at + i] === byte)) return true
  }
  return false
}

function listsEncrypted(data: Uint8Array): boolean {
  try {
    return !!openArchive(data).text('META-INF/manifest.xml')?.includes(':encryption-data')
  } catch {
    return false // damaged
  }
}
