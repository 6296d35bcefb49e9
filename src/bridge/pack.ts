// Packing: a message is JSON text with all its byte arrays in one piece behind it.

/** Stands in the JSON text for a byte array: where it begins and ends in the piece. */
const SLOT = '~bytes'

/** Bytes that lie elsewhere, such as in a file. Whoever carries the message fetches them. */
export class Stored {
  constructor(readonly length: number) {}
}

export interface Packed<Bytes = Uint8Array | Stored> {
  text: string
  bytes: Bytes[] // one after another they are the piece
  size: number
}

export function pack(value: unknown): Packed {
  const bytes: (Uint8Array | Stored)[] = []
  let size = 0
  // Done before the text is made: a Buffer would write itself out as a list of numbers.
  const withSlots = (part: any): unknown => {
    if (typeof part !== 'object' || part === null) return part
    if (part instanceof Uint8Array || part instanceof ArrayBuffer || part instanceof Stored) {
      const data = part instanceof ArrayBuffer ? new Uint8Array(part) : part
      bytes.push(data)
      size += data.length
      return { [SLOT]: [size - data.length, size] }
    }
    if (Array.isArray(part)) return part.map(withSlots)
    return Object.fromEntries(Object.entries(part).map(([key, inner]) => [key, withSlots(inner)]))
  }
  const text = JSON.stringify(withSlots(value)) ?? 'null'
  return { text, bytes, size }
}

export function unpack(text: string, piece: Uint8Array): any {
  if (!text.includes(SLOT)) return JSON.parse(text)
  return JSON.parse(text, (_key, value) => {
    const slot = value?.[SLOT]
    if (!Array.isArray(slot) || slot.length !== 2) return value
    const [start, end] = slot
    // Whoever gets the bytes may look at their buffer, so each array has one of its own.
    return start === 0 && end === piece.length ? piece : piece.slice(start, end)
  })
}

/** A whole message as one byte array: the length of the text, the text, the piece. */
export function seal({ text, bytes, size }: Packed): Uint8Array<ArrayBuffer> {
  const head = new TextEncoder().encode(text)
  const whole = new Uint8Array(4 + head.length + size)
  new DataView(whole.buffer).setUint32(0, head.length)
  whole.set(head, 4)
  let at = 4 + head.length
  for (const part of bytes) {
    if (part instanceof Stored) throw new Error('stored bytes travel apart')
    whole.set(part, at)
    at += part.length
  }
  return whole
}

export function unseal(whole: Uint8Array): any {
  const end = 4 + new DataView(whole.buffer, whole.byteOffset).getUint32(0)
  return unpack(new TextDecoder().decode(whole.subarray(4, end)), whole.slice(end))
}
