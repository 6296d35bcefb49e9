// The Paragraph dialog: the looks of the selected paragraphs in one form.

import type { Editor } from '@tiptap/core'
import { useState } from 'react'
import type { PaneProps } from '../../actions'
import type { DocLayout } from '../../pageLayout/model/settings'
import { asOneStep } from '../../undo/steps'
import { ChoiceField, type FieldChoice, FormatDialog, NumberField } from './FormatDialog'
import { fromCm, fromPoints, inCm } from './lengths'
import { selectionLook } from './look'
import { alignIn, ownIndent, shownLook } from './selectionLook'

const YES = { value: 'yes', label: 'نعم' }
const NO = { value: 'no', label: 'لا' }
/**
 * The negative answer comes first here. The widow field spells out its own pair with YES first,
 * because a paragraph without noWidow shows yes there.
 */
const no = [NO, YES]

interface Field {
  label: string
  en?: string
  options?: readonly FieldChoice[] // absent: a number
}

/**
 * The keys do three jobs: they name the entries of Values, set the order of the form, and pick the
 * field that gets the focus, which is the first. A field added here must also get a value in
 * paragraphValues and, unless it is left out as align is, an entry in the attributes of
 * applyParagraph, or the types fail.
 */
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

/**
 * Numbers are strings here too, just as the fields hold them. That lets applyParagraph find
 * changes by comparing text, and parsing waits until the form is applied.
 */
type Values = Record<keyof typeof FIELDS, string>

const yesNo = (flag: unknown) => (flag ? 'yes' : 'no')
/**
 * A "no" becomes null, not false, so the attribute is cleared. yesNo shows null and false alike as
 * "no".
 */
const flag = (answer: string) => (answer === 'yes' ? true : null)

/** As the paragraph looks, by its style or by itself. */
export function paragraphValues({ state }: Editor, layout: DocLayout): Values {
  // What depends on the layout is taken from shownLook, the rest from the block attributes. For
  // keepNext only null or undefined falls back on the heading level: a heading with nothing set
  // shows "yes", one set to false shows "no".
  const { block, level } = selectionLook(state)
  const { align, indent, line, before, after } = shownLook(state, layout)
  return {
    align: align ?? '',
    dir: block.dir ?? 'auto',
    indent: inCm(indent),
    indentEnd: inCm(block.indentRight),
    first: inCm(block.textIndent),
    line: String(line),
    before: String(Math.round(before)),
    after: String(Math.round(after)),
    widow: yesNo(!block.noWidow),
    keepLines: yesNo(block.keepLines),
    keepNext: yesNo(block.keepNext ?? level > 0),
    pageBefore: yesNo(block.pageBreakBefore),
    noNumbers: yesNo(block.suppressLineNumbers),
  }
}

/**
 * What was not changed in the form, which had `shown` the paragraph as it was, stays with the style, with each paragraph of a mixed
 * selection and with what others have done meanwhile.
 */
export function applyParagraph(editor: Editor, layout: DocLayout, values: Values, shown: Values): void {
  // An empty or unreadable entry gives NaN, which fails the test `line > 0` below just as 0 and
  // negative numbers do, so each of these clears the line height.
  const line = Number.parseFloat(values.line)
  const isHeading = selectionLook(editor.state).level > 0
  const keepNext = values.keepNext === 'yes'
  // The fields translated into document attributes, worked out for unchanged ones too and filtered
  // afterwards. Alignment is left out because it is set by commands of its own.
  const attributes: Record<Exclude<keyof Values, 'align'>, Record<string, unknown>> = {
    dir: { dir: values.dir },
    indent: { indent: ownIndent(editor.state, layout, fromCm(values.indent)) },
    indentEnd: { indentRight: fromCm(values.indentEnd) },
    first: { textIndent: fromCm(values.first) },
    before: { spaceBefore: fromPoints(values.before) },
    after: { spaceAfter: fromPoints(values.after) },
    line: { lineHeight: line > 0 ? line : null },
    // Headings do so by themselves. Said of one, it would pass to the text that is typed after it.
    keepNext: { keepNext: keepNext === isHeading ? null : keepNext },
    keepLines: { keepLines: flag(values.keepLines) },
    pageBefore: { pageBreakBefore: flag(values.pageBefore) },
    noNumbers: { suppressLineNumbers: flag(values.noNumbers) },
    widow: { noWidow: values.widow === 'no' ? true : null },
  }
  // The comparison is between the texts of the form, not the converted lengths. An untouched field
  // is therefore not written back through its rounding: "2" points would come back as 3 px,
  // whatever finer value it was rounded from.
  const changed = Object.entries(attributes).filter(
    ([name]) => values[name as keyof Values] !== shown[name as keyof Values],
  )
  const steps = editor
    .chain()
    .focus()
    .setBlockAttr(Object.assign({}, ...changed.map(([, attrs]) => attrs)), alignIn(layout))
  // The empty choice means that the paragraph follows its direction, so it removes the alignment
  // instead of setting one. The calls add to the same chain, so their results need not be kept.
  if (values.align !== shown.align) {
    if (values.align) steps.setTextAlign(values.align)
    else steps.unsetTextAlign()
  }
  asOneStep(editor, () => steps.run())
}

export function ParagraphDialog({ editor, actions, onClose }: PaneProps) {
  const { layout } = actions
  // Read once, when the dialog opens, and kept through later renders. It must stay as it was:
  // applyParagraph compares against it, and a fresh reading would take a colleague's edit for a
  // change made in this form.
  const [opened] = useState(() => paragraphValues(editor, layout))
  const [values, setValues] = useState(opened)
  return (
    <FormatDialog
      title="الفقرة"
      onApply={() => applyParagraph(editor, layout, values, opened)}
      onClose={onClose}
    >
      {(Object.entries(FIELDS) as [keyof Values, Field][]).map(([name, { options, ...field }], index) => {
        const props = {
          ...field,
          value: values[name],
          // The update starts from the latest values, so changes to two fields before the next
          // render do not overwrite each other.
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
