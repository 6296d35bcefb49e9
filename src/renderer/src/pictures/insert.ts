// Pictures on their way into a document: photographs with far more px than a page can use are made smaller.
import { readAsDataUrl } from './surface'
import { work } from './work'

/** A larger file would not fit into one sync message. */
export const MAX_IMAGE_BYTES = 20 * 1024 * 1024

const EDGE = 4096 // px: what telephones take goes in as it is, and fills an A4 page at 350 px per inch

/** A file as a data address. A JPEG or still PNG with a side beyond what a printed page needs is made to fit it. */
export async function readPicture(file: Blob): Promise<string> {
  const size = sizeOf(new Uint8Array(await file.slice(0, HEAD).arrayBuffer()))
  if (!size || Math.max(size.width, size.height) <= EDGE) return readAsDataUrl(file)
  const address = URL.createObjectURL(file)
  try {
    return (await work('scale', address, EDGE, size.type, 0.92)).src
  } catch (error) {
    console.warn('[pictures]', error)
    return readAsDataUrl(file) // too large is still better than missing
  } finally {
    URL.revokeObjectURL(address)
  }
}

const HEAD = 1024 * 1024 // a JPEG's size stands behind its previews and colour profile

interface Size {
  type: 'image/jpeg' | 'image/png'
  width: number
  height: number
}

/** The size that a JPEG or a still PNG gives in its first bytes; null for all others. */
export function sizeOf(bytes: Uint8Array): Size | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  if (bytes.length > 24 && view.getUint32(0) === 0x89504e47) return isAnimated(view) ? null : pngSize(view)
  return bytes.length > 4 && view.getUint16(0) === 0xffd8 ? jpegSize(view) : null
}

const pngSize = (view: DataView): Size => ({
  type: 'image/png',
  width: view.getUint32(16),
  height: view.getUint32(20),
})

/** An animated PNG says so in a chunk "acTL" before its pixels. */
function isAnimated(view: DataView): boolean {
  for (let at = 8; at + 8 <= view.byteLength; at += 12 + view.getUint32(at)) {
    const name = view.getUint32(at + 4)
    if (name === 0x6163544c) return true
    if (name === 0x49444154) return false
  }
  return false
}

function jpegSize(view: DataView): Size | null {
  for (let at = 2; at + 9 < view.byteLength; ) {
    if (view.getUint8(at) !== 0xff) return null
    const marker = view.getUint8(at + 1)
    const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)
    if (isFrame) return { type: 'image/jpeg', height: view.getUint16(at + 5), width: view.getUint16(at + 7) }
    // A marker may be preceded by filling bytes.
    at += marker === 0xff ? 1 : 2 + view.getUint16(at + 2)
  }
  return null
}
