// Pictures on their way into a document: photographs come upright, and with no more px than a page can use.
import { pictureSize, pictureType } from '../office'
import { PHOTO_QUALITY, readAsDataUrl } from './surface'
import { work } from './work'

/** A larger file would not fit into one sync message. */
export const MAX_IMAGE_BYTES = 20 * 1024 * 1024

const EDGE = 4096 // px: what telephones take goes in as it is, and fills an A4 page at 350 px per inch

/**
 * A file as a data address. A JPEG or still PNG with a side beyond what a printed page needs is made to fit it. A
 * photograph whose px lie on their side is turned: files and printers take them as they lie, or without any packing.
 */
export async function readPicture(file: Blob): Promise<string> {
  const type = typeToDraw(new Uint8Array(await file.slice(0, HEAD).arrayBuffer()))
  if (!type) return readAsDataUrl(file)
  const address = URL.createObjectURL(file)
  try {
    return (await work('scale', address, EDGE, type, PHOTO_QUALITY)).src
  } catch (error) {
    console.warn('[pictures]', error)
    return readAsDataUrl(file) // too large is still better than missing
  } finally {
    URL.revokeObjectURL(address)
  }
}

const HEAD = 1024 * 1024 // a JPEG's size stands behind its previews and colour profile

/** The type of a picture that must be drawn anew, by its first bytes; null for one that goes in as it is. */
export function typeToDraw(bytes: Uint8Array): string | null {
  const type = pictureType(bytes)
  if (type !== 'image/jpeg' && (type !== 'image/png' || isAnimated(bytes))) return null
  const size = pictureSize(type, bytes)
  return size && (size.turned || Math.max(size.width, size.height) > EDGE) ? type : null
}

/** An animated PNG says so in a chunk "acTL" before its pixels. */
function isAnimated(bytes: Uint8Array): boolean {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  for (let at = 8; at + 8 <= view.byteLength; at += 12 + view.getUint32(at)) {
    const name = view.getUint32(at + 4)
    if (name === 0x6163544c) return true
    if (name === 0x49444154) return false
  }
  return false
}
