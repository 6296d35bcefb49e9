// Preparation: a picture as the engine reads it best: upright, grey, without rules, enlarged, in a white margin.

import { readDataUrl } from '../../office'
import { eraseRules, type GrayPicture } from './rules'
import { slantOf } from './slant'

/**
 * In px before enlargement, so it grows with the picture: 60 px at a scale of 3.
 */
const MARGIN = 20
/** In px. A photograph is read no better for more, only slower. */
const LONGEST_SIDE = 3000
/** At twice its size, the point of a small decimal number is still lost. */
const MOST_ENLARGED = 3
/** Very large letters are read worse again. */
const ENLARGED_SIDE = 1800

/**
 * Sides are rounded and at least 1 px. The white ground matters because grayOf ignores alpha:
 * transparent pixels, as in corners bared by turning, would count as black.
 */
function whiteSurface(width: number, height: number): OffscreenCanvasRenderingContext2D {
  const canvas = new OffscreenCanvas(Math.max(1, Math.round(width)), Math.max(1, Math.round(height)))
  const surface = canvas.getContext('2d', { willReadFrequently: true })!
  surface.fillStyle = 'white'
  surface.fillRect(0, 0, canvas.width, canvas.height)
  surface.imageSmoothingQuality = 'high'
  return surface
}

/**
 * Turns about the centre, hence the shifted origin. The sign is reversed because a positive slant
 * falls to the right.
 */
function drawn(bitmap: ImageBitmap, scale: number, slant = 0): OffscreenCanvasRenderingContext2D {
  const surface = whiteSurface(bitmap.width * scale, bitmap.height * scale)
  const { width, height } = surface.canvas
  surface.translate(width / 2, height / 2)
  surface.rotate(-slant)
  surface.drawImage(bitmap, -width / 2, -height / 2, width, height)
  surface.resetTransform()
  return surface
}

function grayOf({ data, width, height }: ImageData): GrayPicture {
  const pixels = new Uint8ClampedArray(width * height)
  for (let i = 0; i < pixels.length; i++)
    pixels[i] = 0.3 * data[4 * i] + 0.59 * data[4 * i + 1] + 0.11 * data[4 * i + 2]
  return { pixels, width, height }
}

const imageOf = (surface: OffscreenCanvasRenderingContext2D) =>
  surface.getImageData(0, 0, surface.canvas.width, surface.canvas.height)

/**
 * The slant is measured on a first drawing, then the bitmap itself is drawn again, so that the
 * pixels are resampled once and not twice. Rules are erased only after levelling, since they are
 * found as unbroken runs along rows and columns.
 */
function withoutRules(bitmap: ImageBitmap): OffscreenCanvas {
  const scale = Math.min(1, LONGEST_SIDE / Math.max(bitmap.width, bitmap.height))
  let surface = drawn(bitmap, scale)
  const slant = slantOf(grayOf(imageOf(surface)))
  if (slant) surface = drawn(bitmap, scale, slant)
  const image = imageOf(surface)
  const gray = grayOf(image)
  eraseRules(gray)
  const { data } = image
  // Alpha stays as it is, opaque from the white ground.
  for (const [i, value] of gray.pixels.entries()) data[4 * i] = data[4 * i + 1] = data[4 * i + 2] = value
  surface.putImageData(image, 0, 0)
  return surface.canvas
}

export async function preparedPicture(address: string): Promise<Blob> {
  const file = readDataUrl(address)
  // An address that cannot be read gives an empty blob, which createImageBitmap rejects, so the
  // caller gets a failure and not a blank picture.
  const bitmap = await createImageBitmap(new Blob(file ? [file.bytes] : [], { type: file?.type }))
  const bare = withoutRules(bitmap)
  bitmap.close()
  // Never shrinks: a longest side of 1000 px is scaled by 1.8, one of 400 by 3 instead of 4.5, and
  // one of 2400 stays at 1.
  const scale = Math.max(1, Math.min(MOST_ENLARGED, ENLARGED_SIDE / Math.max(bare.width, bare.height)))
  const surface = whiteSurface((bare.width + 2 * MARGIN) * scale, (bare.height + 2 * MARGIN) * scale)
  surface.scale(scale, scale)
  surface.drawImage(bare, MARGIN, MARGIN)
  return surface.canvas.convertToBlob()
}
