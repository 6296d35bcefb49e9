// The Paragraph dialog: the looks of the selected paragraphs in one form.

import type { Editor } from '@tiptap/core'
import { useState } from 'react'
import type { PaneProps } from '../../actions'
import { asOneStep } from '../../undo/steps'
import { ChoiceField, type FieldChoice, FormatDialog, NumberField } from './FormatDialog'
import { fromCm, fromPoints, inCm, inPoints } from './lengths'
import { selectionLook } from './look'

const STANDARD_LINE = '1.15'

const YES = { value: 'yes', label: 'نعم' }
const NO = { value: 'no', label: 'لا' }
const no = [NO, YES]

interface Field {
  label: string
  en?: string
  options?: readonly FieldChoice[] // absent: a number
}

const FIELDS = {
  align: {
    label: 'المحاذاة',
    options: [
      { value: '', label: 'حسب اتجاه الفقرة' },
      { value: 'right', label: 'يمين' },
      { value: 'center', label: 'وسط' },
      { value: 'left', label: 'يسار' },
      { value: 'justify', label: 'ضبط' },
    ],
  },
  dir: {
    label: 'الاتجاه',
    en: 'Direction',
    options: [
      { value: 'auto', label: 'تلقائي حسب النص' },
      { value: 'rtl', label: 'من اليمين لليسار' },
      { value: 'ltr', label: 'من اليسار لليمين' },
    ],
  },
  indent: { label: 'المسافة البادئة (سم)' },
  indentEnd: { label: 'المسافة بعد النص (سم)' },
  first: { label: 'السطر الأول (سم، بالسالب لسطر معلّق)' },
  line: { label: 'تباعد الأسطر' },
  before: { label: 'مسافة قبل الفقرة (نقطة)' },
  after: { label: 'مسافة بعد الفقرة (نقطة)' },
  widow: { label: 'التحكم بالأسطر الناقصة', options: [YES, NO] },
  keepLines: { label: 'إبقاء الأسطر معًا', options: no },
  keepNext: { label: 'الإبقاء مع التالي', options: no },
  pageBefore: { label: 'فاصل صفحات قبل الفقرة', options: no },
  noNumbers: { label: 'منع أرقام الأسطر', options: no },
} satisfies Record<string, Field>

type Values = Record<keyof typeof FIELDS, string>

const yesNo = (flag: unknown) => (flag ? 'yes' : 'no')
const flag = (answer: string) => (answer === 'yes' ? true : null)

export function paragraphValues({ state }: Editor): Values {
  const { block, level } = selectionLook(state)
  return {
    align: block.textAlign ?? '',
    dir: block.dir ?? 'auto',
    indent: inCm(block.indent),
    indentEnd: inCm(block.indentRight),
    first: inCm(block.textIndent),
    line: block.lineHeight ? String(block.lineHeight) : STANDARD_LINE,
    before: inPoints(block.spaceBefore),
    after: inPoints(block.spaceAfter),
    widow: yesNo(!block.noWidow),
    keepLines: yesNo(block.keepLines),
    keepNext: yesNo(block.keepNext ?? level > 0),
    pageBefore: yesNo(block.pageBreakBefore),
    noNumbers: yesNo(block.suppressLineNumbers),
  }
}

export function applyParagraph(editor: Editor, values: Values): void {
  const line = Number.parseFloat(values.line)
  const isHeading = selectionLook(editor.state).level > 0
  const keepNext = values.keepNext === 'yes'
  const steps = editor
    .chain()
    .focus()
    .setBlockAttr({
      dir: values.dir,
      indent: fromCm(values.indent),
      indentRight: fromCm(values.indentEnd),
      textIndent: fromCm(values.first),
      spaceBefore: fromPoints(values.before),
      spaceAfter: fromPoints(values.after),
      lineHeight: line > 0 ? line : null,
      // Headings do so by themselves. Said of one, it would pass to the text that is typed after it.
      keepNext: keepNext === isHeading ? null : keepNext,
      keepLines: flag(values.keepLines),
      pageBreakBefore: flag(values.pageBefore),
      suppressLineNumbers: flag(values.noNumbers),
      noWidow: values.widow === 'no' ? true : null,
    })
  if (values.align) steps.setTextAlign(values.align)
  else steps.unsetTextAlign()
  asOneStep(editor, () => steps.run())
}

export function ParagraphDialog({ editor, onClose }: PaneProps) {
  const [values, setValues] = useState(() => paragraphValues(editor))
  return (
    <FormatDialog title="الفقرة" onApply={() => applyParagraph(editor, values)} onClose={onClose}>
      {(Object.entries(FIELDS) as [keyof Values, Field][]).map(([name, { options, ...field }], index) => {
        const props = {
          ...field,
          value: values[name],
          onChange: (value: string) => setValues(before => ({ ...before, [name]: value })),
          autoFocus: index === 0,
        }
        return options ? (
          <ChoiceField key={name} {...props} options={options} />
        ) : (
          <NumberField key={name} {...props} />
        )
      })}
    </FormatDialog>
  )
}
