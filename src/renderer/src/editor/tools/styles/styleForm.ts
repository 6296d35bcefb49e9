// The form that makes or changes a named style.

import type { DialogField, Dialogs } from '../../../ui'
import {
  type NamedStyle,
  STYLE_ALIGNMENTS,
  type StyleAlignment,
  type StyleLook,
} from '../../styles/model/named'

type Start = Partial<NamedStyle> & { name: string }

/** What the form leaves out: built-in styles keep their name, and Normal has no looks of letters to set. */
export type FormKind = 'own' | 'heading' | 'normal'

const YES_NO = [
  { value: '', label: 'كما هو' },
  { value: 'yes', label: 'نعم' },
  { value: 'no', label: 'لا' },
]
const yesNo = (flag: boolean | undefined) => (flag === undefined ? '' : flag ? 'yes' : 'no')
const fromYesNo = (answer: string) => (answer ? answer === 'yes' : undefined)

const ALIGNMENTS: Record<StyleAlignment, string> = {
  right: 'يمين',
  center: 'وسط',
  left: 'يسار',
  justify: 'ضبط',
}
const ALIGNMENT_CHOICES = [
  { value: '', label: 'كما هي' },
  ...Object.entries(ALIGNMENTS).map(([value, label]) => ({ value, label })),
]

type Field = DialogField & { not?: readonly FormKind[] }

const written = (value: unknown) => (value === undefined ? '' : String(value))

const fieldsOf = (start: Start): Field[] => [
  { name: 'name', label: 'اسم النمط', value: start.name, not: ['heading', 'normal'] },
  { name: 'font', label: 'الخط', value: written(start.font), placeholder: 'خط المستند' },
  { name: 'size', label: 'الحجم (نقطة)', type: 'number', value: written(start.size) },
  { name: 'bold', label: 'غامق', options: YES_NO, value: yesNo(start.bold), not: ['normal'] },
  { name: 'italic', label: 'مائل', options: YES_NO, value: yesNo(start.italic), not: ['normal'] },
  { name: 'underline', label: 'تسطير', options: YES_NO, value: yesNo(start.underline), not: ['normal'] },
  {
    name: 'color',
    label: 'لون الخط (مثل #1f4e79)',
    value: written(start.color),
    placeholder: 'تلقائي',
    not: ['normal'],
  },
  {
    name: 'align',
    label: 'المحاذاة',
    options: ALIGNMENT_CHOICES,
    value: written(start.align),
    not: ['normal'],
  },
  { name: 'before', label: 'مسافة قبل الفقرة (نقطة)', type: 'number', value: written(start.before) },
  { name: 'after', label: 'مسافة بعد الفقرة (نقطة)', type: 'number', value: written(start.after) },
  // The design has one line spacing for all text; that of a heading would be stored and never seen.
  { name: 'line', label: 'تباعد الأسطر', type: 'number', value: written(start.line), not: ['heading'] },
]

function numberOf(text: string | undefined): number | undefined {
  const number = Number.parseFloat(text ?? '')
  return Number.isFinite(number) ? number : undefined
}

/** Null when cancelled. What is out of range or no colour is put right when the list is stored. */
export async function styleForm(
  dialogs: Dialogs,
  title: string,
  start: Start,
  kind: FormKind,
): Promise<(StyleLook & { name: string }) | null> {
  const fields = fieldsOf(start).filter(({ not }) => !not?.includes(kind))
  const answer = await dialogs.form(
    title,
    fields.map(({ not, ...field }) => field),
  )
  if (!answer) return null
  const text = (field: string) => answer[field]?.trim() || undefined
  return {
    name: kind === 'own' ? (text('name') ?? '') : start.name,
    font: text('font'),
    size: numberOf(answer.size),
    before: numberOf(answer.before),
    after: numberOf(answer.after),
    line: kind === 'heading' ? start.line : numberOf(answer.line),
    indent: start.indent,
    shading: start.shading,
    ...(kind !== 'normal' && {
      bold: fromYesNo(answer.bold),
      italic: fromYesNo(answer.italic),
      underline: fromYesNo(answer.underline),
      color: text('color'),
      align: STYLE_ALIGNMENTS.find(side => side === answer.align),
    }),
  }
}
