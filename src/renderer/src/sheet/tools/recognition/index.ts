// Data from Picture: the ways in which a picture reaches the dialog.

import './recognition.css'
import { readClip } from '../../../lib/clipboard'
import { dataUrl } from '../../../office'
import { picturesIn } from '../../../pictures'
import type { BridgeKeys, SheetController } from '../../commands'
import { PICTURE_DATA } from './PictureDataDialog'

/**
 * Brings a picture to the same dialog from three sides: bytes with a file name, the clipboard, and
 * an image passed in through the bridge. Each ends in ctl.show with PICTURE_DATA.
 */
export { PICTURE_DATA }

export function openPictureBytes(ctl: SheetController, name: string, bytes: Uint8Array): void {
  // "Scan.JPG" gives jpg and then image/jpeg. Without a dot lastIndexOf gives -1, so the whole
  // name is taken as the extension.
  const extension = name.slice(name.lastIndexOf('.') + 1).toLowerCase()
  ctl.show(PICTURE_DATA, { image: dataUrl(`image/${extension === 'jpg' ? 'jpeg' : extension}`, bytes) })
}

export async function openPictureOnClipboard(ctl: SheetController): Promise<void> {
  // The first picture is used. If picturesIn fails, the list counts as empty and the user gets the
  // same message as when there is no picture.
  const [picture] = await picturesIn(await readClip()).catch(() => [])
  if (picture) return ctl.show(PICTURE_DATA, { image: picture.src })
  await ctl.dialogs.info('لا توجد صورة', 'انسخ صورة لجدول أولًا (مثل لقطة شاشة)، ثم اختر «صورة من الحافظة».')
}

export const PICTURE_BRIDGE: BridgeKeys = {
  pictureData: (ctl, image: string) => ctl.show(PICTURE_DATA, { image }),
}
