// What the Format tab asks about a selected picture, drawing or attachment.

import { bridge } from '../../../../../bridge'
import { dialogResult } from '../../../../../common/bothChanges'
import { isolate, trWith } from '../../../i18n'
import { nameOfPath } from '../../../lib/fileNames'
import { fromBase64 } from '../../../office'
import type { Size } from '../../../pictures'
import { type DialogField, untouched } from '../../../ui'
import type { EditorContext } from '../../actions'
import { askAbout } from '../../actions/askAbout'
import { setImageAttrsAt } from '../../insert/pictures'
import { SMALLEST, shownSize, sizeAt } from '../../pictures'
import { inCm, toPx } from '../formatting/lengths'
import { edit } from '../insert/insertion'
import { selectedNode } from './selected'

/**
 * Upper bound for each side in `sizeDialog`; a larger answer is not cut down to it but dropped.
 */
const LARGEST_SIDE = 1600 // px

export async function altText(context: EditorContext): Promise<void> {
  const { editor, actions } = context
  // A picture without a description has null here, and the field needs a string.
  const value = selectedNode(editor.state, 'image')?.attrs.alt ?? ''
  const field = { name: 'alt', label: 'وصف الصورة لمن لا يراها', value }
  const ask = () => actions.dialogs.form('نص بديل', [field], 'حفظ')
  // The position comes back with the answer, and the change is made there, not at whatever is
  // selected by then.
  const asked = await askAbout(context, editor.state.selection.from, ask)
  if (!asked || asked.answer.alt === value) return
  // A description of nothing but spaces is stored as null, the same as none.
  edit(editor, () => setImageAttrsAt(editor, asked.pos, { alt: asked.answer.alt.trim() || null }))
}

const sizeFields = ({ width, height }: Size): DialogField[] => [
  { name: 'width', label: 'العرض', en: 'Width', type: 'number', value: inCm(width) },
  { name: 'height', label: 'الارتفاع', type: 'number', value: inCm(height) },
]

export async function sizeDialog(context: EditorContext): Promise<void> {
  const { editor, actions } = context
  const fields = sizeFields(shownSize(editor))
  const ask = () => actions.dialogs.form('حجم الصورة (سم)', fields, 'تطبيق')
  const asked = await askAbout(context, editor.state.selection.from, ask)
  if (!asked) return
  // The size is read again after the dialog, as it may have changed while that was open. The
  // fields as asked, the answer and the present size are then compared.
  const shown = sizeAt(editor, asked.pos)
  const answer = dialogResult(untouched(fields), asked.answer, untouched(sizeFields(shown)))
  // Each side is judged by itself: with a width of 2000 px and a height of 300 px, the width stays
  // as shown and the height is taken. What is no number fails both comparisons and also keeps the
  // shown side.
  const [width, height] = (['width', 'height'] as const).map(side => {
    const px = Math.round(toPx(Number(answer[side])))
    return px >= SMALLEST && px <= LARGEST_SIDE ? px : shown[side]
  })
  edit(editor, () => setImageAttrsAt(editor, asked.pos, { width, height }))
}

export async function saveAttachment({ editor, actions }: EditorContext): Promise<void> {
  const attachment = selectedNode(editor.state, 'attachment')
  if (!attachment || !bridge) return
  // The name came with the document: it must not choose the folder.
  const name = nameOfPath(String(attachment.attrs.name))
  // The last ending counts: 'a.tar.gz' gives 'gz'. A name without one gives '*', which lets any
  // file type through.
  const extension = /\.([^.]+)$/.exec(name)?.[1] ?? '*'
  try {
    const path = await bridge.chooseSavePath(name, [{ name: 'ملف', extensions: [extension] }])
    if (!path) return
    await bridge.writeSavedFile(path, fromBase64(attachment.attrs.data))
    actions.toast('تم حفظ المرفق')
  } catch (error) {
    // Reached when choosing the path, decoding the data or writing fails. Closing the save dialog
    // without a path returns earlier and shows no message.
    console.warn('[attachment]', error)
    await actions.dialogs.info(
      'تعذّر الحفظ',
      trWith('لم يُحفظ "{0}". اختر مكانًا آخر ثم أعد المحاولة.', isolate(name)),
    )
  }
}
