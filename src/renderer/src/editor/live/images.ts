// Pasted and dropped pictures: one after the other into the text, each after the one before.

import type { EditorView } from '@tiptap/pm/view'
import { trWith } from '../../i18n'
import { MAX_IMAGE_BYTES, readPicture } from '../../pictures'

export const imageFiles = (files: FileList | null | undefined): File[] =>
  [...(files ?? [])].filter(({ type }) => type.startsWith('image/'))

/** `onError` is told of each picture that stays out; the others still go in. */
export async function insertImages(
  view: EditorView,
  files: readonly File[],
  position: number,
  onError: (message: string) => void,
): Promise<void> {
  let at = position
  for (const file of files) {
    if (file.size > MAX_IMAGE_BYTES) {
      onError(trWith('الصورة "{0}" أكبر من 20 ميجابايت. صغّرها ثم أعد المحاولة.', file.name))
      continue
    }
    let src: string
    try {
      src = await readPicture(file)
    } catch (error) {
      console.error('[pictures]', error)
      onError(trWith('تعذّرت قراءة الصورة "{0}".', file.name))
      continue
    }
    if (view.isDestroyed) return
    const { state } = view
    const picture = state.schema.nodes.image.create({ src })
    const place = Math.min(at, state.doc.content.size)
    const change = state.tr.insert(place, picture)
    at = change.mapping.map(place, 1)
    view.dispatch(change.scrollIntoView())
  }
}
