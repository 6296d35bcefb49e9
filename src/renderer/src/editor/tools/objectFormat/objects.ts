// What the Format tab asks about a selected picture, drawing or attachment.

import { bridge } from '../../../../../bridge'
import { isolate, trWith } from '../../../i18n'
import { nameOfPath } from '../../../lib/fileNames'
import { fromBase64 } from '../../../office'
import type { EditorContext } from '../../actions'
import { setImageAttrs } from '../../insert'
import { SMALLEST, shownSize } from '../../pictures'
import { inCm, toPx } from '../formatting/lengths'
import { edit } from '../insert/insertion'
import { selectedNode } from './selected'

const LARGEST_SIDE = 1600 // px

export async function altText({ editor, actions }: EditorContext): Promise<void> {
  const value = selectedNode(editor.state, 'image')?.attrs.alt ?? ''
  const answer = await actions.dialogs.form(
    'نص بديل',
    [{ name: 'alt', label: 'وصف الصورة لمن لا يراها', value }],
    'حفظ',
  )
  if (answer) edit(editor, () => setImageAttrs(editor, { alt: answer.alt.trim() || null }))
}

export async function sizeDialog({ editor, actions }: EditorContext): Promise<void> {
  const shown = shownSize(editor)
  const answer = await actions.dialogs.form(
    'حجم الصورة (سم)',
    [
      { name: 'width', label: 'العرض', en: 'Width', type: 'number', value: inCm(shown.width) },
      { name: 'height', label: 'الارتفاع', type: 'number', value: inCm(shown.height) },
    ],
    'تطبيق',
  )
  if (!answer) return
  const [width, height] = (['width', 'height'] as const).map(side => {
    const px = Math.round(toPx(Number(answer[side])))
    return px >= SMALLEST && px <= LARGEST_SIDE ? px : shown[side]
  })
  edit(editor, () => setImageAttrs(editor, { width, height }))
}

export async function saveAttachment({ editor, actions }: EditorContext): Promise<void> {
  const attachment = selectedNode(editor.state, 'attachment')
  if (!attachment || !bridge) return
  // The name came with the document: it must not choose the folder.
  const name = nameOfPath(String(attachment.attrs.name))
  const extension = /\.([^.]+)$/.exec(name)?.[1] ?? '*'
  try {
    const path = await bridge.chooseSavePath(name, [{ name: 'ملف', extensions: [extension] }])
    if (!path) return
    await bridge.writeSavedFile(path, fromBase64(attachment.attrs.data))
    actions.toast('تم حفظ المرفق')
  } catch (error) {
    console.warn('[attachment]', error)
    await actions.dialogs.info(
      'تعذّر الحفظ',
      trWith('لم يُحفظ "{0}". اختر مكانًا آخر ثم أعد المحاولة.', isolate(name)),
    )
  }
}
