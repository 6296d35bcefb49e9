// Cutting a picture to its crop. It needs a browser's decoders: a worker has them, Node has not.

import { dataUrl, readDataUrl } from '../../../../office'
import { cleanCrop, keptPart } from '../../../../pictures/crop'
import { encode, layer, release } from '../../../../pictures/surface'
import type { Crop } from './pictures'

/** Fails for a picture that cannot be decoded. */
export async function cutPicture(src: string, { l, t, r, b }: Crop): Promise<string> {
  const { type, bytes } = readDataUrl(src)!
  const crop = cleanCrop({ l: 100 * l, t: 100 * t, r: 100 * r, b: 100 * b })
  const picture = await createImageBitmap(new Blob([bytes], { type }))
  try {
    const { x, y, width, height } = keptPart(picture, crop)
    const surface = layer(Math.round(width), Math.round(height))
    surface.context.drawImage(picture, x, y, width, height, 0, 0, surface.canvas.width, surface.canvas.height)
    const cut = await encode(surface, src)
    release(surface)
    return dataUrl(cut.type, new Uint8Array(await cut.arrayBuffer()))
  } finally {
    picture.close()
  }
}
