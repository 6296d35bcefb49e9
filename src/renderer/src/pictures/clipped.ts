// Pictures from the clipboard: one that stands there by itself, or those of a document, with what was done to them.
import { type Clip, isEmbedded, parseHtml } from '../lib/clipboard'
import { readPicture } from './insert'
import { bakePicture, hasLook } from './process'

function imagesIn({ text, html, picture }: Clip): HTMLImageElement[] | null {
  const { body, images } = parseHtml(html)
  // The text beside the HTML may name the pictures.
  if ((html ? body.textContent : text).trim()) return null
  const own = [...images].filter(isEmbedded)
  return own.length || picture ? own : null
}

/** Pictures were copied, and no words. */
export const holdsPictures = (clip: Clip): boolean => !!imagesIn(clip)

export interface ClippedPicture {
  src: string
  /** The record of a drawing of this program, as it was written: whoever reads it cleans it. */
  drawing?: string
  /** As it was shown. */
  width?: number
  height?: number
}

/** As data addresses, with crops and looks drawn in. None where words were copied too. */
export async function picturesIn(clip: Clip): Promise<ClippedPicture[]> {
  const images = imagesIn(clip)
  if (images?.length) return Promise.all(images.map(drawn))
  return images && clip.picture ? [{ src: await readPicture(clip.picture) }] : []
}

const sideOf = (image: HTMLImageElement, name: string) => Number(image.getAttribute(name)) || undefined

async function drawn(image: HTMLImageElement): Promise<ClippedPicture> {
  const { src, dataset } = image
  const attrs = { src, fx: dataset.fx, crop: dataset.crop }
  const size = { width: sideOf(image, 'width'), height: sideOf(image, 'height') }
  if (!hasLook(attrs)) return { src, drawing: dataset.drawing, ...size }
  return { src: (await bakePicture({ ...attrs, ...size })).src }
}
