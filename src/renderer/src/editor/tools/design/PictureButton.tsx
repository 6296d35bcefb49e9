// Choosing a picture for a watermark or a page's fill. It is kept in the settings, so it has to be small.

import { bridge } from '../../../../../bridge'
import { tr } from '../../../i18n'
import { loadPicture, readPicture } from '../../../pictures'
import { MAX_IMAGE, SAFE_IMAGE } from '../../design'

const EXTENSIONS = ['png', 'jpg', 'jpeg', 'gif', 'bmp', 'webp']

type Notify = (message: string) => unknown

/** A data address; null when the person cancelled or has been told why the picture is of no use. */
async function pickImage(notify: Notify): Promise<string | null> {
  try {
    const file = await bridge?.openFile([{ name: tr('صورة'), extensions: EXTENSIONS }])
    if (!file) return null
    const extension = file.name.replace(/^.*\./, '').toLowerCase()
    const type = `image/${extension === 'jpg' ? 'jpeg' : extension}`
    const src = await readPicture(new Blob([file.data as BlobPart], { type }))
    if (src.length > MAX_IMAGE) {
      notify('الصورة كبيرة. الحد الأقصى هنا 3 ميجابايت تقريبًا، لأنها تُنسخ مع المستند إلى كل أجهزتك.')
      return null
    }
    await loadPicture(src)
    if (SAFE_IMAGE.test(src)) return src
  } catch (error) {
    console.warn('[design]', error)
  }
  notify('تعذّرت قراءة هذه الصورة. اختر صورة أخرى.')
  return null
}

export function PictureButton({ notify, onPick }: { notify: Notify; onPick: (src: string) => void }) {
  const pick = async () => {
    const src = await pickImage(notify)
    if (src) onPick(src)
  }
  return (
    <button type="button" className="btn" onClick={pick}>
      {tr('اختيار صورة…')}
    </button>
  )
}
