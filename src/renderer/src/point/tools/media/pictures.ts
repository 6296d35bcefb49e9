// Pictures on their way onto a slide.

import { loadPicture, readPicture } from '../../../pictures'
import type { Controller } from '../../commands'
import type { AlbumPicture } from '../../insert'
import { MEDIA_BUDGET } from '../../media'
import { type ElementPatch, fitBox } from '../../model'
import { tellOverBudget } from './files'

/**
 * Reads, measures and places pictures. `placePicture` turns a file into a source and passes it to
 * `placeImage`, which checks its length, decodes it for its size and inserts it; drawings and
 * models that are already a source come to `placeImage` directly. `readAlbum` applies the same
 * checks to many files but only collects the results for the album dialog.
 */
const BROKEN_PICTURE = 'تعذّر فتح هذه الصورة'

interface Placing {
  slideId?: string // the current slide when absent
  fields?: ElementPatch
  maxW?: number
  maxH?: number
}

/** Undefined when it cannot be decoded. */
async function imageSize(src: string): Promise<{ w: number; h: number } | undefined> {
  try {
    const { naturalWidth, naturalHeight } = await loadPicture(src)
    // A picture can decode and still report a natural size of 0, as some vector ones do; it then
    // counts as 400 by 300.
    return { w: naturalWidth || 400, h: naturalHeight || 300 }
  } catch (error) {
    console.warn('[insert]', error)
    return undefined
  }
}

export async function placeImage(controller: Controller, src: string, placing: Placing = {}): Promise<void> {
  // The default slide is read at the call, before decoding, so a change of slide meanwhile does
  // not matter.
  const { slideId = controller.slide?.id, fields, maxW, maxH } = placing
  // One element cannot be cut into several messages to the server.
  if (src.length > MEDIA_BUDGET) return tellOverBudget(controller)
  const size = await imageSize(src)
  if (!size) return controller.host.toast(BROKEN_PICTURE)
  const box = fitBox(controller.deck.stageW, size.w, size.h, maxW, maxH)
  // `fields` is spread last and so wins over the box and the source.
  controller.insert({ kind: 'image', src, ...box, ...fields }, slideId)
  controller.focus()
}

/** A file, or a data address. */
export async function placePicture(controller: Controller, picture: Blob | string): Promise<void> {
  // Taken before the file is read, for the same reason; with no slide nothing is read at all.
  const slideId = controller.slide?.id
  if (!slideId) return
  const src = typeof picture === 'string' ? picture : await readPicture(picture)
  await placeImage(controller, src, { slideId })
}

/** Leaves out what cannot be decoded. */
export async function readAlbum(controller: Controller, files: readonly File[]): Promise<AlbumPicture[]> {
  const pictures: AlbumPicture[] = []
  let isOneTooLarge = false
  for (const file of files) {
    const src = await readPicture(file)
    const fits = src.length <= MEDIA_BUDGET
    // A source over the budget is not decoded, as it is left out anyway.
    const size = fits && (await imageSize(src))
    if (size) pictures.push({ name: file.name, src, ...size })
    isOneTooLarge ||= !fits
  }
  // Shown once after the loop, however many were too large; the toast comes only when no picture
  // at all was kept.
  if (isOneTooLarge) await tellOverBudget(controller)
  else if (files.length && !pictures.length) controller.host.toast(BROKEN_PICTURE)
  return pictures
}
