// Fields in which somebody is asked to sign, or to write their initials, the date or a text.

import type { ESignSpec } from '../../../drawing'
import type { MenuRow } from '../../../ui'
import type { EditorContext } from '../../actions'
import { placeDrawing } from './insertion'

const FIELDS = [
  { field: 'signature', label: 'حقل توقيع' },
  { field: 'initials', label: 'حقل أحرف أولى' },
  { field: 'date', label: 'حقل تاريخ' },
  { field: 'text', label: 'حقل نص' },
] as const

/** Asks who is to fill the field, then inserts it; with `editing`, changes the selected one. */
export async function askSigner(
  { editor, actions }: EditorContext,
  spec: ESignSpec,
  editing = false,
): Promise<void> {
  const answer = await actions.dialogs.form(
    'حقل توقيع إلكتروني',
    [{ name: 'signer', label: 'اسم الشخص المطلوب منه', value: spec.signer }],
    editing ? 'تطبيق' : 'إدراج',
  )
  if (answer) placeDrawing(editor, { ...spec, signer: answer.signer.trim() }, editing)
}

export const signatureFieldMenu = (context: EditorContext): MenuRow[] =>
  FIELDS.map(({ field, label }) => ({
    label,
    run: () => askSigner(context, { kind: 'esign', field, signer: '' }),
  }))
