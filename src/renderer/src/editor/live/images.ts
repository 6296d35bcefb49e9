// Pasted and dropped pictures: one after the other into the text, each after the one before.

import type { Editor } from '@tiptap/core'
import { trWith } from '../../i18n'
import { MAX_IMAGE_BYTES, readPicture } from '../../pictures'
import { onMoves } from '../positions'
import { asOneStep } from '../undo/steps'

export const imageFiles = (files: FileList | null | undefined): File[] =>
  [...(files ?? [])].filter(({ type }) => type.startsWith('image/'))

/** `onError` is told of each picture that stays out; the others still go in. */
export async function insertImages(
  editor: Editor,
  files: readonly File[],
  position: number,
  onError: (message: string) => void,
): Promise<void> {
  let at = position
  // Whoever goes on typing while a picture is read types behind it.
  let side = -1
  const stop = onMoves(editor, mapping => {
    at = mapping.map(at, side)
  })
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
    if (editor.isDestroyed) break
    const { tr, schema } = editor.state
    tr.insert(at, schema.nodes.image.create({ src })).scrollIntoView()
    side = 1
    asOneStep(editor, () => editor.view.dispatch(tr))
    side = -1
  }
  stop()
}
