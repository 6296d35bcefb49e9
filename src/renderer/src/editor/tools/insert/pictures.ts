// Pictures from this computer and from the internet.

import { bridge } from '../../../../../bridge'
import { trWith } from '../../../i18n'
import { readPicture } from '../../../pictures'
import type { EditorContext } from '../../actions'

const IMAGE_FILES = [{ name: 'صورة', extensions: ['png', 'jpg', 'jpeg', 'gif', 'bmp', 'webp'] }]

const typeOf = (name: string) =>
  `image/${name.slice(name.lastIndexOf('.') + 1).toLowerCase()}`.replace(/jpg$/, 'jpeg')

async function insertPicture(
  { editor, actions }: EditorContext,
  name: string,
  type: string,
  bytes: Uint8Array,
): Promise<void> {
  try {
    const src = await readPicture(new Blob([bytes as Uint8Array<ArrayBuffer>], { type }))
    if (!editor.isDestroyed) editor.chain().focus().insertContent({ type: 'image', attrs: { src } }).run()
  } catch (error) {
    console.error('[pictures]', error)
    await actions.dialogs.info('صور', trWith('تعذّرت قراءة الصورة "{0}".', name))
  }
}

async function fromDevice(context: EditorContext): Promise<void> {
  const file = await bridge?.openFile(IMAGE_FILES)
  if (file) await insertPicture(context, file.name, typeOf(file.name), file.data)
}

async function fromAddress(context: EditorContext): Promise<void> {
  const { dialogs } = context.actions
  const answer = await dialogs.form(
    'صورة من الإنترنت',
    [{ name: 'address', label: 'رابط الصورة', placeholder: 'https://example.com/picture.png' }],
    'إدراج',
  )
  const address = answer?.address.trim()
  if (!address) return
  const picture = await bridge?.fetchImage(address)
  if (picture) await insertPicture(context, address, picture.mime, picture.data)
  else {
    await dialogs.info(
      'تعذّر جلب الصورة',
      'تأكد من الرابط ومن اتصالك بالإنترنت. يجب أن يشير الرابط إلى صورة مباشرة.',
    )
  }
}

export const PICTURE_SOURCES = [
  { value: 'device', label: 'من هذا الجهاز…', run: fromDevice },
  { value: 'address', label: 'من رابط على الإنترنت…', run: fromAddress },
] as const
