// Choosing a picture from this computer.

import { bridge } from '../../../../bridge'
import { embeddable } from '../work/pictures'

const PICTURES = ['png', 'jpg', 'jpeg', 'gif', 'bmp', 'webp']

/** The picture upright, as a data address; null when the user cancelled. Fails with "bad_image" for what is no picture. */
export async function pickImage(): Promise<string | null> {
  const file = await bridge?.openFile([{ name: 'صورة', extensions: PICTURES }])
  if (!file) return null
  const { bytes, png } = await embeddable(new Blob([file.data as BlobPart]))
  return readAddress(new Blob([bytes as BlobPart], { type: png ? 'image/png' : 'image/jpeg' }))
}

const readAddress = (blob: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(blob)
  })
