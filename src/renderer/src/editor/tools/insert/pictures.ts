// Pictures from this computer and from the internet.

import { bridge } from '../../../../../bridge'
import { isolate, trWith } from '../../../i18n'
import { extensionOf } from '../../../lib/fileNames'
import { loadPicture, readPicture } from '../../../pictures'
import type { Dialogs, MenuRow } from '../../../ui'
import type { EditorContext } from '../../actions'
import { insertImage } from './insertion'

/**
 * Offers two ways to put a picture into the document, from a file or from a web address, and both
 * end in the same decoding step. Each source gives a loaded image, or null when the user cancels
 * or the picture cannot be had. The menu rows insert something only when there is an image.
 */
const IMAGE_FILES = [{ name: 'صورة', extensions: ['png', 'jpg', 'jpeg', 'gif', 'bmp', 'webp'] }]

/** Null, and told to the user, for bytes that are no picture. */
async function decode(dialogs: Dialogs, name: string, type: string, bytes: Uint8Array) {
  try {
    // The `await` belongs here: with a bare `return`, a rejected load would pass by the catch
    // below, and the user would get no message.
    return await loadPicture(await readPicture(new Blob([bytes as Uint8Array<ArrayBuffer>], { type })))
  } catch (error) {
    console.warn('[pictures]', error)
    await dialogs.info('صور', trWith('تعذّرت قراءة الصورة "{0}".', isolate(name)))
    return null
  }
}

/** Asks for a picture file; the answer's `src` is its data address. */
export async function choosePicture(dialogs: Dialogs): Promise<HTMLImageElement | null> {
  const file = await bridge?.openFile(IMAGE_FILES)
  if (!file) return null
  // The type comes from the file's extension. `jpg` is no MIME name, so it becomes `image/jpeg`;
  // `png` stays as it is.
  return decode(dialogs, file.name, `image/${extensionOf(file.name).replace('jpg', 'jpeg')}`, file.data)
}

async function fetchPicture(dialogs: Dialogs): Promise<HTMLImageElement | null> {
  const answer = await dialogs.form(
    'صورة من الإنترنت',
    [{ name: 'address', label: 'رابط الصورة', dir: 'ltr', placeholder: 'https://example.com/picture.png' }],
    'إدراج',
  )
  const address = answer?.address.trim()
  if (!address) return null
  // Without a bridge this is undefined and ends in the same message as a fetch that brought
  // nothing.
  const fetched = await bridge?.fetchImage(address)
  if (fetched) return decode(dialogs, address, fetched.mime, fetched.data)
  await dialogs.info(
    'تعذّر جلب الصورة',
    'تأكد من الرابط ومن اتصالك بالإنترنت. يجب أن يشير الرابط إلى صورة مباشرة.',
  )
  return null
}

export function pictureMenu({ editor, actions }: EditorContext): MenuRow[] {
  const from = (source: typeof choosePicture) => async () => {
    const picture = await source(actions.dialogs)
    if (picture) insertImage(editor, { src: picture.src })
  }
  return [
    { label: 'من هذا الجهاز…', run: from(choosePicture) },
    { label: 'من رابط على الإنترنت…', run: from(fetchPicture) },
  ]
}
