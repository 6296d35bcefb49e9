// Choosing a picture from this computer.

import { bridge } from '../../../../bridge'

const PICTURES = ['png', 'jpg', 'jpeg', 'gif', 'bmp', 'webp']

/** The picture as a data address; null when the user cancelled. */
export async function pickImage(): Promise<string | null> {
  const file = await bridge?.openFile([{ name: 'صورة', extensions: PICTURES }])
  if (!file) return null
  const kind = file.name.split('.').at(-1)!.toLowerCase()
  const type = `image/${kind === 'jpg' ? 'jpeg' : kind}`
  return readAddress(new Blob([file.data as BlobPart], { type }))
}

const readAddress = (blob: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(blob)
  })
