// Pictures that were copied in other apps and programs. Drawings of this program can be changed here too.

import { drawingOf, renderDrawing } from '../../../drawing'
import { hasDialog } from '../../../insertDialogs'
import type { Clip } from '../../../lib/clipboard'
import { type ClippedPicture, loadPicture, picturesIn } from '../../../pictures'
import type { SheetController } from '../../commands'
import { fitSize, place } from '../objects'

/** Any page can have written the record. */
function drawingIn({ drawing, width, height }: ClippedPicture) {
  const spec = drawingOf({ drawing })
  if (!spec || !hasDialog(spec)) return undefined
  try {
    const size = renderDrawing(spec)
    return { kind: 'drawing', spec, ...fitSize(width ?? size.width, height ?? size.height) } as const
  } catch (error) {
    console.warn('[clipboard]', error) // it comes as a picture
    return undefined
  }
}

export async function pastePictures(ctl: SheetController, clip: Clip): Promise<void> {
  for (const picture of await picturesIn(clip)) {
    const { src } = picture
    const drawing = drawingIn(picture)
    const { naturalWidth, naturalHeight } = await loadPicture(src)
    place(ctl, drawing ?? { kind: 'picture', src, ...fitSize(naturalWidth || 320, naturalHeight || 240) })
  }
}
