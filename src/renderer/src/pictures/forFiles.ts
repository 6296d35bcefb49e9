// Pictures as the files of other programs can hold them.

import { type PictureSize, photoSize, pictureSize, readDataUrl } from '../office'
import { layer, PHOTO_QUALITY, release, toAddress } from './surface'

type Size = Pick<PictureSize, 'width' | 'height'>

/** Whether a file that holds pictures of these types can take the address as it is. */
export function fitsFile(src: string, types: readonly string[]): boolean {
  const type = /^data:([^;,]*);base64,/.exec(src)?.[1]
  // Other programs show a photograph as its pixels lie, however the camera was held.
  return !!type && types.includes(type) && !photoSize(src)?.turned
}

const DRAWING_SCALE = 2 // so that a drawing stays sharp in print

/** The size at which a drawing is shown whose PNG this is. */
export function sizeOfDrawing(png: string): Size {
  const { width, height } = pictureSize('image/png', readDataUrl(png)!.bytes)!
  return { width: width / DRAWING_SCALE, height: height / DRAWING_SCALE }
}

function drawn(source: CanvasImageSource, { width, height }: Size, type?: string): string {
  const surface = layer(width, height)
  surface.context.drawImage(source, 0, 0, width, height)
  try {
    return toAddress(surface, type, PHOTO_QUALITY)
  } finally {
    release(surface)
  }
}

/**
 * The address of what `fitsFile` refuses as a file can hold it: a photograph upright, with all its px; any other
 * picture as a PNG, as a page shows it in a box of `size`. Fails for a picture that cannot be decoded.
 */
export async function redrawn(picture: Blob, size?: Size): Promise<string> {
  if (picture.type.startsWith('image/svg')) return drawingToPng(picture, size)
  const bitmap = await createImageBitmap(picture)
  try {
    return picture.type === 'image/jpeg' ? drawn(bitmap, bitmap, picture.type) : drawn(bitmap, size ?? bitmap)
  } finally {
    bitmap.close()
  }
}

/** Whether a page shows a drawing whole in a box of another shape, with free room beside it, and does not stretch it. */
export function keepsShape(drawing: string): boolean {
  const root = /<svg\b[^>]*>/.exec(drawing)?.[0] ?? ''
  return /\sviewBox=/.test(root) && !/\spreserveAspectRatio=["']none/.test(root)
}

/**
 * Other programs mix the edges of a picture with what is beside them: where nothing is drawn that is black, and shows as a
 * grey line around a drawing on white. Nobody sees this white.
 */
const FREE_ROOM = 'rgb(255 255 255 / 0.4%)'

/** A drawing that keeps its shape, with the box around it. */
async function inBox(picture: Blob, { width, height }: Size): Promise<Blob> {
  const drawing = await picture.text()
  if (!keepsShape(drawing)) return picture
  const page = new DOMParser().parseFromString(drawing, 'image/svg+xml')
  page.documentElement.setAttribute('width', String(width))
  page.documentElement.setAttribute('height', String(height))
  const [, , w, h] = page.documentElement
    .getAttribute('viewBox')!
    .split(/[\s,]+/)
    .map(Number)
  if (Math.abs((width * h) / (height * w) - 1) > 0.01) page.documentElement.style.background = FREE_ROOM
  return new Blob([new XMLSerializer().serializeToString(page)], { type: picture.type })
}

/** Only an image element decodes SVG, and `createImageBitmap` leaves one without a size of its own blank. */
async function drawingToPng(picture: Blob, size?: Size): Promise<string> {
  const address = URL.createObjectURL(size ? await inBox(picture, size) : picture)
  try {
    const image = new Image()
    image.src = address
    await image.decode()
    const width = (image.naturalWidth || 300) * DRAWING_SCALE
    const height = (image.naturalHeight || 150) * DRAWING_SCALE
    return drawn(image, size ?? { width, height })
  } finally {
    URL.revokeObjectURL(address)
  }
}
