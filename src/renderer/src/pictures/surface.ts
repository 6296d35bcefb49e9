// Drawing surfaces for pictures, in a worker or in a page.

export interface Surface {
  canvas: OffscreenCanvas
  context: OffscreenCanvasRenderingContext2D
}

export function layer(width: number, height: number): Surface {
  const canvas = new OffscreenCanvas(Math.max(1, Math.ceil(width)), Math.max(1, Math.ceil(height)))
  // Drawn by the worker itself: every surface is read back, and the graphics card belongs to the page.
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('no drawing surface')
  context.imageSmoothingQuality = 'high'
  return { canvas, context }
}

/** Gives the memory back now: waiting for the collector would pile up surfaces of many MB. */
export function release({ canvas }: Surface): void {
  canvas.width = 0
  canvas.height = 0
}

/** Effects work on a picture of at most this many px along its longer side. */
export const MAX_EFFECT_EDGE = 1800

/** The picture on a surface of its own, made smaller where it passes the limit. */
export function canvasOf(picture: ImageBitmap, limit = MAX_EFFECT_EDGE): Surface {
  const scale = Math.min(1, limit / Math.max(picture.width, picture.height))
  const [width, height] = [picture.width, picture.height].map(side => Math.max(1, Math.round(side * scale)))
  const surface = layer(width, height)
  surface.context.drawImage(picture, 0, 0, width, height)
  return surface
}

/** Of JPEGs: nobody sees what is lost. */
export const PHOTO_QUALITY = 0.92

/** A JPEG stays a JPEG; everything else becomes a PNG. */
export function encode(surface: Surface, src: string): Promise<Blob> {
  return /^data:image\/jpe?g[;,]/i.test(src) ? toBlob(surface, 'image/jpeg', PHOTO_QUALITY) : toBlob(surface)
}

export function toBlob({ canvas }: Surface, type = 'image/png', quality?: number): Promise<Blob> {
  return canvas.convertToBlob({ type, quality })
}

/** For pages: there `toBlob` waits for a quiet moment, up to a second for each picture. */
export function toAddress({ canvas }: Surface, type = 'image/png', quality?: number): string {
  const { width, height } = canvas
  const element = Object.assign(document.createElement('canvas'), { width, height })
  const context = element.getContext('2d', { willReadFrequently: true })
  context?.drawImage(canvas, 0, 0)
  const address = element.toDataURL(type, quality)
  if (!context || !address.startsWith(`data:${type}`)) throw new Error('no drawing surface')
  return address
}

export function opaque(context: OffscreenCanvasRenderingContext2D, width: number, height: number): boolean {
  const { data } = context.getImageData(0, 0, width, height)
  for (let i = 3; i < data.length; i += 4) if (data[i] < 250) return false
  return true
}

/** About how many bytes a data address holds. */
export function charsToBytes(dataUrl: string): number {
  return Math.round((dataUrl.length - dataUrl.indexOf(',') - 1) * 0.75)
}

export function readAsDataUrl(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(blob)
  })
}
