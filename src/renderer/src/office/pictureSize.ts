// The size of a picture, read from its first bytes: files need it where no page can decode the picture.

import { readDataUrl } from './base64'

export interface PictureSize {
  width: number // px
  height: number
  /** The file's pixels lie on their side or head; the size is that of the picture when it stands upright. */
  turned?: true
  /** By how many degrees clockwise they are turned to stand upright, unless they are mirrored. */
  angle?: 90 | 180 | 270
}

type Reader = (view: DataView) => PictureSize | null

const READERS: Record<string, Reader> = {
  'image/png': view => ({ width: view.getUint32(16), height: view.getUint32(20) }),
  'image/gif': view => ({ width: view.getUint16(6, true), height: view.getUint16(8, true) }),
  'image/bmp': view => ({ width: view.getInt32(18, true), height: Math.abs(view.getInt32(22, true)) }),
  'image/jpeg': jpegSize,
  'image/webp': webpSize,
}

/** Null for other types and for damaged pictures. */
export function pictureSize(type: string, bytes: Uint8Array): PictureSize | null {
  if (!Object.hasOwn(READERS, type)) return null
  try {
    const size = READERS[type](new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength))
    return size && size.width > 0 && size.height > 0 ? size : null
  } catch {
    return null // it ends before its size
  }
}

const BEGINNINGS: Record<string, RegExp> = {
  'image/png': /^\x89PNG/,
  'image/jpeg': /^\xff\xd8\xff/,
  'image/gif': /^GIF8/,
  'image/bmp': /^BM/,
  'image/webp': /^RIFF.{4}WEBP/s,
}

/** The type by the first bytes, whatever a file calls the picture; null for other types. */
export function pictureType(bytes: Uint8Array): string | null {
  const beginning = String.fromCharCode(...bytes.subarray(0, 12))
  return Object.keys(BEGINNINGS).find(type => BEGINNINGS[type].test(beginning)) ?? null
}

/** By the orientations that cameras note. */
const ANGLES: Record<number, PictureSize['angle']> = { 3: 180, 6: 90, 8: 270 }

const JPEG_HEAD = 2 ** 19 // letters of Base64, in fours

/** What the beginning of a photograph's data address tells; null for one that is no JPEG. */
export function photoSize(src: string): PictureSize | null {
  if (!src.startsWith('data:image/jpeg;base64,')) return null
  const head = readDataUrl(src.slice(0, src.indexOf(',') + 1 + JPEG_HEAD))
  return head && pictureSize('image/jpeg', head.bytes)
}

const WITHOUT_SIZE = [0xc4, 0xc8, 0xcc]

function jpegSize(view: DataView): PictureSize | null {
  let orientation = 1
  for (let at = 2; view.getUint8(at) === 0xff; ) {
    const marker = view.getUint8(at + 1)
    if (marker === 0xff) {
      at++ // filling
      continue
    }
    if (marker === 0xe1) orientation = exifOrientation(view, at + 4) || orientation
    if (marker >= 0xc0 && marker <= 0xcf && !WITHOUT_SIZE.includes(marker)) {
      const [height, width] = [view.getUint16(at + 5), view.getUint16(at + 7)]
      if (orientation === 1) return { width, height }
      const onSide = orientation > 4
      return {
        width: onSide ? height : width,
        height: onSide ? width : height,
        turned: true,
        angle: ANGLES[orientation],
      }
    }
    at += 2 + view.getUint16(at + 2)
  }
  return null
}

const EXIF = 0x45786966
const ORIENTATION = 0x0112

/** 1 to 8, as cameras count; 0 when the block says nothing. */
function exifOrientation(view: DataView, start: number): number {
  if (view.getUint32(start) !== EXIF) return 0
  const tiff = start + 6
  const little = view.getUint16(tiff) === 0x4949
  const directory = tiff + view.getUint32(tiff + 4, little)
  const count = view.getUint16(directory, little)
  for (let i = 0; i < count; i++) {
    const entry = directory + 2 + 12 * i
    if (view.getUint16(entry, little) !== ORIENTATION) continue
    const value = view.getUint16(entry + 8, little)
    return value <= 8 ? value : 0
  }
  return 0
}

function webpSize(view: DataView): PictureSize | null {
  const kind = view.getUint32(12)
  if (kind === 0x56503858) {
    const side = (at: number) => 1 + view.getUint16(at, true) + (view.getUint8(at + 2) << 16)
    return { width: side(24), height: side(27) }
  }
  if (kind === 0x5650384c) {
    const bits = view.getUint32(21, true)
    return { width: 1 + (bits & 0x3fff), height: 1 + ((bits >>> 14) & 0x3fff) }
  }
  return { width: view.getUint16(26, true) & 0x3fff, height: view.getUint16(28, true) & 0x3fff }
}
