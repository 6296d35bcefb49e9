// The picture that a user chooses for a picture control.
import { bridge } from '../../../../bridge'
import { readAsDataUrl } from '../../pictures'

const PICTURES = { name: 'صورة', extensions: ['png', 'jpg', 'jpeg', 'gif', 'bmp', 'webp'] }

/** The chosen picture as a data address; null when none was chosen or it cannot be read. */
export async function chooseControlPicture(): Promise<string | null> {
  try {
    const file = await bridge?.openFile([PICTURES])
    if (!file) return null
    const extension = file.name.slice(file.name.lastIndexOf('.') + 1).toLowerCase()
    const type = `image/${extension === 'jpg' ? 'jpeg' : extension}`
    return await readAsDataUrl(new Blob([file.data as BlobPart], { type }))
  } catch (error) {
    console.error('[controls]', error)
    return null
  }
}
