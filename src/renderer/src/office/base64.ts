// Base64 and data addresses, by the platform's own fast way where it has one.
import { textOfCodes } from '../../../common/longLists'

interface FastBytes {
  toBase64?(): string
}
interface FastArray {
  fromBase64?(text: string): Uint8Array<ArrayBuffer>
}

export function toBase64(bytes: Uint8Array): string {
  const fast = (bytes as FastBytes).toBase64
  if (fast) return fast.call(bytes)
  return btoa(textOfCodes(bytes))
}

/** Throws on text that is no Base64. */
export function fromBase64(text: string): Uint8Array<ArrayBuffer> {
  const { fromBase64: fast } = Uint8Array as FastArray
  if (fast) return fast.call(Uint8Array, text)
  const letters = atob(text)
  const bytes = new Uint8Array(letters.length)
  for (let i = 0; i < letters.length; i++) bytes[i] = letters.charCodeAt(i)
  return bytes
}

export const dataUrl = (type: string, bytes: Uint8Array): string => `data:${type};base64,${toBase64(bytes)}`

/** What a data address holds; null for other addresses and for damaged ones. */
export function readDataUrl(address: string): { type: string; bytes: Uint8Array<ArrayBuffer> } | null {
  const comma = address.indexOf(',')
  const [, type, isBase64] = /^data:([^;,]*)(?:;[^;,]*)*?(;base64)?$/i.exec(address.slice(0, comma)) ?? []
  if (type === undefined) return null
  const content = address.slice(comma + 1)
  try {
    const bytes = isBase64 ? fromBase64(content) : new TextEncoder().encode(decodeURIComponent(content))
    return { type: type.toLowerCase(), bytes }
  } catch (error) {
    console.warn('[office]', error)
    return null
  }
}

const PIECE = 0x8000 // bytes in one text, before all are joined

/** Two lower-case digits a byte. */
export function toHex(bytes: Uint8Array): string {
  const digits = Array.from({ length: 256 }, (_, byte) => byte.toString(16).padStart(2, '0'))
  const pieces: string[] = []
  for (let at = 0; at < bytes.length; at += PIECE) {
    let piece = ''
    for (const byte of bytes.subarray(at, at + PIECE)) piece += digits[byte]
    pieces.push(piece)
  }
  return pieces.join('')
}
