// Cutting: where an update may be divided, found without making anything of what it holds. That of a million cells takes
// 60 MB; read into objects it would take most of the memory that a window has.

import * as decoding from 'lib0/decoding'
import * as encoding from 'lib0/encoding'

type Decoder = decoding.Decoder

const skip = (decoder: Decoder, bytes: number): void => void (decoder.pos += bytes)
const skipBytes = (decoder: Decoder): void => skip(decoder, decoding.readVarUint(decoder))
const skipId = (decoder: Decoder): void => {
  decoding.readVarUint(decoder)
  decoding.readVarUint(decoder)
}

/** How many bytes follow, by the type that a value begins with. */
const FIXED: Readonly<Record<number, number>> = { 127: 0, 126: 0, 124: 4, 123: 8, 122: 8, 121: 0, 120: 0 }

function skipValue(decoder: Decoder): void {
  const type = decoding.readUint8(decoder)
  if (type in FIXED) skip(decoder, FIXED[type])
  else if (type === 125) decoding.readVarInt(decoder)
  else if (type === 119 || type === 116) skipBytes(decoder)
  else {
    const count = decoding.readVarUint(decoder)
    for (let i = 0; i < count; i++) {
      if (type === 118) skipBytes(decoder)
      skipValue(decoder)
    }
  }
}

/** Goes past one part of the document; answers how far it counts, or null for one that has to be read. */
function skipPart(decoder: Decoder): number | null {
  const info = decoding.readUint8(decoder)
  const kind = info & 31
  if (info === 0 || info === 10) return decoding.readVarUint(decoder)
  if (info & 128) skipId(decoder)
  if (info & 64) skipId(decoder)
  if (!(info & 192)) {
    if (decoding.readVarUint(decoder) === 1) skipBytes(decoder)
    else skipId(decoder)
    if (info & 32) skipBytes(decoder)
  }
  switch (kind) {
    case 1:
      return decoding.readVarUint(decoder)
    case 3:
      skipBytes(decoder)
      return 1
    case 7: {
      const type = decoding.readVarUint(decoder)
      if (type === 3 || type === 5) skipBytes(decoder) // an XML element has a name
      return 1
    }
    case 8: {
      const count = decoding.readVarUint(decoder)
      for (let i = 0; i < count; i++) skipValue(decoder)
      return count
    }
    default:
      return null
  }
}

/** Valid updates of about `limit` bytes; null for an update of several devices, or with letters, whose parts need each other. */
export function cutUpdate(update: Uint8Array<ArrayBuffer>, limit: number): Uint8Array<ArrayBuffer>[] | null {
  const decoder = decoding.createDecoder(update)
  if (decoding.readVarUint(decoder) !== 1) return null
  const count = decoding.readVarUint(decoder)
  const client = decoding.readVarUint(decoder)
  let clock = decoding.readVarUint(decoder)
  const pieces: Uint8Array<ArrayBuffer>[] = []
  let piece = { from: decoder.pos, clock, count: 0 }
  const end = (to: number, deletes: Uint8Array) => {
    const bytes = encoding.encode(encoder => {
      for (const n of [1, piece.count, client, piece.clock]) encoding.writeVarUint(encoder, n)
      encoding.writeUint8Array(encoder, update.subarray(piece.from, to))
      encoding.writeUint8Array(encoder, deletes)
    })
    pieces.push(bytes as Uint8Array<ArrayBuffer>)
  }
  for (let i = 0; i < count; i++) {
    const start = decoder.pos
    const length = skipPart(decoder)
    if (length === null) return null
    if (piece.count && decoder.pos - piece.from > limit) {
      end(start, NO_DELETES)
      piece = { from: start, clock, count: 0 }
    }
    piece.count++
    clock += length
  }
  end(decoder.pos, update.subarray(decoder.pos))
  return pieces
}

const NO_DELETES = new Uint8Array([0])

/** How far each client's parts reach, and an update of the deletions alone; null for one with parts that have to be read. */
export function outlineOf(update: Uint8Array): { ends: Map<number, number>; deletes: Uint8Array } | null {
  const decoder = decoding.createDecoder(update)
  const ends = new Map<number, number>()
  for (let clients = decoding.readVarUint(decoder); clients > 0; clients--) {
    const count = decoding.readVarUint(decoder)
    const client = decoding.readVarUint(decoder)
    let clock = decoding.readVarUint(decoder)
    for (let i = 0; i < count; i++) {
      const length = skipPart(decoder)
      if (length === null) return null
      clock += length
    }
    ends.set(client, clock)
  }
  const deletes = encoding.encode(encoder => {
    encoding.writeVarUint(encoder, 0)
    encoding.writeUint8Array(encoder, update.subarray(decoder.pos))
  })
  return { ends, deletes }
}
