// The commands of the Adjust group that ask something first.

import { dialogResult } from '../../../../../common/bothChanges'
import { trWith } from '../../../i18n'
import { lookOf } from '../../../pictures'
import { type Dialogs, untouched, YES_NO } from '../../../ui'
import type { EditorContext } from '../../actions'
import { askAbout } from '../../actions/askAbout'
import { changePicture, compressPictures, selectedImage, setLook } from '../../pictures'
import { asOneStep, splitHistory } from '../../undo/steps'
import { choosePicture } from '../insert/pictures'

/**
 * The values are strings because they are form options; askTolerance turns the chosen one into a
 * number.
 */
const TOLERANCES = [
  { value: '30', label: 'قليل (خلفية بلون واحد نظيف)' },
  { value: '60', label: 'متوسط', en: 'Moderate' },
  { value: '110', label: 'كثير (خلفية متدرجة)' },
]

/** How far a colour may be from the background's and still go; null when cancelled. */
export async function askTolerance(dialogs: Dialogs): Promise<number | null> {
  const answer = await dialogs.form(
    'إزالة الخلفية',
    [{ name: 'amount', label: 'مقدار الإزالة', options: TOLERANCES, value: '60' }],
    'إزالة',
  )
  // A cancelled form passes its null straight through, while an answer of "110" becomes 110.
  return answer && Number(answer.amount)
}

/**
 * `neutral` is the number a field shows when the look does not hold it: 100 for saturation, 0 for
 * the others. The order here is the order in the form.
 */
const CORRECTED = [
  { name: 'brightness', label: 'السطوع (-100 إلى 100)', neutral: 0 },
  { name: 'contrast', label: 'التباين (-100 إلى 100)', neutral: 0 },
  { name: 'saturation', label: 'تشبع اللون (0 إلى 400)', neutral: 100 },
  { name: 'transparency', label: 'الشفافية (0 إلى 100)', neutral: 0 },
] as const

/**
 * Shows the picture's present corrections in a form, then writes the outcome as a single undo
 * step. Nothing is written when no answer comes back.
 */
export async function askCorrections(context: EditorContext): Promise<void> {
  const { editor, actions } = context
  // Called before the form opens and again after it is answered, because the picture may have
  // changed in between. With no picture selected the look is read from empty attributes, so each
  // field falls back to its neutral number.
  const fieldsNow = () => {
    const look = lookOf(selectedImage(editor)?.attrs ?? {})
    return CORRECTED.map(({ name, label, neutral }) => ({
      name,
      label,
      type: 'number' as const,
      value: String(look[name] ?? neutral),
    }))
  }
  const fields = fieldsNow()
  const ask = () => actions.dialogs.form('تصحيحات الصورة', fields, 'تطبيق')
  const asked = await askAbout(context, editor.state.selection.from, ask)
  if (!asked) return
  // In order: the fields as the form opened, as they were answered, and as the picture has them
  // now. Passing the first set again as the last would hide changes made while the form was open.
  const answer = dialogResult(untouched(fields), asked.answer, untouched(fieldsNow()))
  // The look's own cleaner holds each to its range, and drops what changes nothing.
  const typed = Object.fromEntries(CORRECTED.map(({ name }) => [name, Number(answer[name]) || 0]))
  asOneStep(editor, () => setLook(editor, typed))
}

/**
 * Pixels per inch, kept as strings for the form and turned into a number when the pictures are
 * compressed.
 */
const RESOLUTIONS = [
  { value: '330', label: 'عالية 330 ن/ب' },
  { value: '220', label: 'طباعة 220 ن/ب' },
  { value: '150', label: 'ويب 150 ن/ب' },
  { value: '96', label: 'بريد إلكتروني 96 ن/ب' },
]
const SCOPES = [
  { value: 'one', label: 'هذه الصورة فقط' },
  { value: 'all', label: 'كل صور المستند' },
]

export async function askCompression({ editor, actions }: EditorContext): Promise<void> {
  const answer = await actions.dialogs.form(
    'ضغط الصور',
    [
      { name: 'ppi', label: 'الدقة', options: RESOLUTIONS, value: '150' },
      { name: 'scope', label: 'تطبيق على', options: SCOPES, value: 'one' },
      { name: 'cut', label: 'حذف المناطق المقصوصة', options: YES_NO, value: 'yes' },
    ],
    'ضغط',
  )
  if (!answer) return
  // Comes after the test for an answer, so cancelling leaves the undo history as it was.
  splitHistory(editor)
  const { count, saved } = await compressPictures(editor, {
    ppi: Number(answer.ppi),
    all: answer.scope === 'all',
    dropCropped: answer.cut === 'yes',
  })
  // `saved` is in bytes: 1536 gives 1.5, shown as 2. If the new files came out larger, the figure
  // stays at 0 and not below it.
  const kilobytes = Math.max(0, Math.round(saved / 1024))
  actions.toast(
    count ? trWith('تم ضغط {0} صورة ووفرنا {1} ك.ب', count, kilobytes) : 'الصور صغيرة أصلًا، ولا حاجة لضغطها',
  )
}

/**
 * The chooser is passed as a function, so its dialog opens only when changePicture calls for it.
 */
export const askOtherPicture = ({ editor, actions }: EditorContext): Promise<boolean> =>
  changePicture(editor, () => choosePicture(actions.dialogs))
