// The form that makes or changes a named style.

import type { DialogField, Dialogs } from '../../../ui'
import { YES_NO } from '../../../ui/dialogs'
import { canSay, isBuiltIn, type StyleAlignment, type StyleLook } from '../../styles/model/named'
import type { FullLook } from '../formatting/selectionLook'

const ALIGNMENTS: Record<StyleAlignment, string> = {
  right: 'يمين',
  center: 'وسط',
  left: 'يسار',
  justify: 'ضبط',
}
const ALIGNMENT_CHOICES = [
  { value: '', label: 'حسب اتجاه الفقرة' },
  ...Object.entries(ALIGNMENTS).map(([value, label]) => ({ value, label })),
]

type Field = DialogField & { name: keyof FullLook }

const FIELDS: readonly Field[] = [
  { name: 'font', label: 'الخط', placeholder: 'خط المستند' },
  { name: 'size', label: 'الحجم (نقطة)', type: 'number' },
  { name: 'bold', label: 'غامق', options: YES_NO },
  { name: 'italic', label: 'مائل', options: YES_NO },
  { name: 'underline', label: 'تسطير', options: YES_NO },
  { name: 'color', label: 'لون الخط', type: 'color' },
  { name: 'align', label: 'المحاذاة', options: ALIGNMENT_CHOICES },
  { name: 'before', label: 'مسافة قبل الفقرة (نقطة)', type: 'number' },
  { name: 'after', label: 'مسافة بعد الفقرة (نقطة)', type: 'number' },
  { name: 'line', label: 'تباعد الأسطر', type: 'number' },
]

function written(field: Field, value: unknown): string {
  if (field.options === YES_NO) return value ? 'yes' : 'no'
  return typeof value === 'number' ? String(Math.round(value * 100) / 100) : String(value ?? '')
}

/** An empty field says nothing: the style has there what the document's design gives it. */
function read({ type, options }: Field, answer: string): unknown {
  if (options === YES_NO) return answer === 'yes'
  if (type !== 'number') return answer.trim() || undefined
  const number = Number.parseFloat(answer)
  return Number.isFinite(number) ? number : undefined
}

interface StyleAnswer {
  name: string
  /** Only what was changed; nothing (`undefined`) for what was emptied. */
  changes: StyleLook
}

/**
 * Shows a style as it looks, and answers what the user changed; null when cancelled. A new one has no id yet. What is out
 * of range is put right when the list is stored.
 */
export async function styleForm(
  dialogs: Dialogs,
  title: string,
  name: string,
  look: FullLook,
  id = '',
): Promise<StyleAnswer | null> {
  const hasOwnName = !isBuiltIn(id)
  const fields = FIELDS.filter(field => canSay(id, field.name)).map(field => ({
    ...field,
    value: written(field, look[field.name]),
  }))
  const answer = await dialogs.form(title, [
    ...(hasOwnName ? [{ name: 'name', label: 'اسم النمط', value: name }] : []),
    ...fields,
  ])
  if (!answer) return null
  const changed = fields.filter(field => answer[field.name] !== field.value)
  return {
    name: hasOwnName ? answer.name.trim() : name,
    changes: Object.fromEntries(changed.map(field => [field.name, read(field, answer[field.name])])),
  }
}
