// Pictures that were copied in other apps and programs.

import type { Clip } from '../../../lib/clipboard'
import { loadPicture, picturesIn } from '../../../pictures'
import type { SheetController } from '../../commands'
import { fitSize, place } from '../objects'

export async function pastePictures(ctl: SheetController, clip: Clip): Promise<void> {
  for (const src of await picturesIn(clip)) {
    const { naturalWidth, naturalHeight } = await loadPicture(src)
    place(ctl, { kind: 'picture', src, ...fitSize(naturalWidth || 320, naturalHeight || 240) })
  }
}
