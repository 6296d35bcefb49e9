// Data from Picture: the ways in which a picture reaches the dialog.

import './recognition.css'
import { dataUrl } from '../../../office'
import { readAsDataUrl } from '../../../pictures'
import type { BridgeKeys, SheetController } from '../../commands'
import { PICTURE_DATA } from './PictureDataDialog'

export { PICTURE_DATA }

export function openPictureBytes(ctl: SheetController, name: string, bytes: Uint8Array): void {
  const extension = name.slice(name.lastIndexOf('.') + 1).toLowerCase()
  ctl.show(PICTURE_DATA, { image: dataUrl(`image/${extension === 'jpg' ? 'jpeg' : extension}`, bytes) })
}

async function pictureOnClipboard(): Promise<string | null> {
  for (const item of await navigator.clipboard.read()) {
    const type = item.types.find(each => each.startsWith('image/'))
    if (type) return readAsDataUrl(await item.getType(type))
  }
  return null
}

export async function openPictureOnClipboard(ctl: SheetController): Promise<void> {
  const image = await pictureOnClipboard().catch(() => null)
  if (image) return ctl.show(PICTURE_DATA, { image })
  await ctl.dialogs.info('لا توجد صورة', 'انسخ صورة لجدول أولًا (مثل لقطة شاشة)، ثم اختر «صورة من الحافظة».')
}

export const PICTURE_BRIDGE: BridgeKeys = {
  pictureData: (ctl, image: string) => ctl.show(PICTURE_DATA, { image }),
}
