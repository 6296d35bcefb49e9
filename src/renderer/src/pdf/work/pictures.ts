// Pictures as a PDF can hold them: PNG and JPEG as they are, everything else turned into one of them.

import type { PictureBytes } from '../model/pages'

const QUALITY = 0.92

const PNG = [0x89, 0x50, 0x4e, 0x47]
const JPEG = [0xff, 0xd8, 0xff]

/** What it is, its bytes tell: many a program gives a picture the name of another kind. */
export async function embeddable(data: Blob): Promise<PictureBytes> {
  const bytes = new Uint8Array(await data.arrayBuffer())
  const startsWith = (sign: readonly number[]) => sign.every((byte, i) => bytes[i] === byte)
  if (startsWith(PNG)) return { bytes, png: true }
  const isJpeg = startsWith(JPEG)
  if (isJpeg && !isTurned(bytes)) return { bytes, png: false }
  return { bytes: await drawn(data, isJpeg), png: !isJpeg }
}

async function drawn(data: Blob, isJpeg: boolean): Promise<Uint8Array> {
  try {
    const picture = await createImageBitmap(data, { imageOrientation: 'from-image' })
    const canvas = new OffscreenCanvas(picture.width, picture.height)
    canvas.getContext('2d')!.drawImage(picture, 0, 0)
    picture.close()
    const type = isJpeg ? { type: 'image/jpeg', quality: QUALITY } : { type: 'image/png' }
    return new Uint8Array(await (await canvas.convertToBlob(type)).arrayBuffer())
  } catch (error) {
    throw new Error('bad_image', { cause: error })
  }
}

const ORIENTATION = 0x0112

/** Whether a camera noted that it was held another way: a PDF would show such a picture lying on its side. */
function isTurned(jpeg: Uint8Array): boolean {
  const view = new DataView(jpeg.buffer, jpeg.byteOffset, jpeg.byteLength)
  for (let at = 2; at + 4 < jpeg.length && jpeg[at] === 0xff; at += 2 + view.getUint16(at + 2)) {
    if (jpeg[at + 1] === 0xda) return false
    const isExif = jpeg[at + 1] === 0xe1 && at + 18 < jpeg.length && view.getUint32(at + 4) === 0x45786966
    if (!isExif) continue
    const start = at + 10
    const little = view.getUint16(start) === 0x4949
    const first = start + view.getUint32(start + 4, little)
    if (first + 2 > jpeg.length) return false
    const count = view.getUint16(first, little)
    for (let i = 0; i < count && first + 14 + 12 * i <= jpeg.length; i++) {
      const entry = first + 2 + 12 * i
      if (view.getUint16(entry, little) === ORIENTATION) return view.getUint16(entry + 8, little) > 1
    }
  }
  return false
}
