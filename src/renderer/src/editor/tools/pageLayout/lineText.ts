// The menus of line numbers and hyphenation, with their forms.

import type { DialogField, MenuRow } from '../../../ui'
import type { EditorActions, EditorContext } from '../../actions'
import { cleanHyphenation, cleanLineNumbers } from '../../pageLayout'
import { asOneStep } from '../../undo/steps'
import { cm, PT_PER_PX, toPx } from '../formatting/lengths'
import { selectionLook } from '../formatting/look'

const number = (name: string, label: string, value: number): DialogField => ({
  name,
  label,
  type: 'number',
  value: String(value),
})

const LINE_MODES = [
  { value: 'none', label: 'بدون' },
  { value: 'continuous', label: 'مستمر' },
  { value: 'page', label: 'إعادة البدء كل صفحة' },
  { value: 'section', label: 'إعادة البدء كل قسم' },
] as const

async function lineNumberOptions({ editor, actions: { layout, setLayout, dialogs } }: EditorContext) {
  const { mode, start, countBy, distance } = cleanLineNumbers(layout.lineNumbers)
  const answer = await dialogs.form('أرقام الأسطر', [
    { name: 'mode', label: 'الترقيم', options: LINE_MODES, value: mode === 'none' ? 'continuous' : mode },
    number('start', 'البدء من', start),
    number('countBy', 'الترقيم كل', countBy),
    number('distance', 'البعد عن النص (سم، 0 تلقائي)', cm(distance)),
  ])
  if (!answer) return
  const lineNumbers = cleanLineNumbers({
    mode: answer.mode,
    start: Number(answer.start),
    countBy: Number(answer.countBy),
    distance: toPx(Number(answer.distance)),
  })
  asOneStep(editor, () => setLayout({ lineNumbers }))
}

export function lineNumberRows(context: EditorContext): MenuRow[] {
  const { editor, actions } = context
  const current = cleanLineNumbers(actions.layout.lineNumbers)
  const isSuppressed = !!selectionLook(editor.state).block.suppressLineNumbers
  const suppressLineNumbers = isSuppressed ? null : true
  return [
    ...LINE_MODES.map(({ value: mode, label }) => ({
      label,
      checked: mode === current.mode,
      run: () => actions.setLayout({ lineNumbers: { ...current, mode } }),
    })),
    'line',
    {
      label: 'منع في الفقرة الحالية',
      checked: isSuppressed,
      run: () => editor.chain().focus().setBlockAttr({ suppressLineNumbers }).run(),
    },
    { label: 'خيارات ترقيم الأسطر…', run: () => lineNumberOptions(context) },
  ]
}

const HYPHEN_MODES = [
  { mode: 'none', label: 'بدون' },
  { mode: 'auto', label: 'تلقائية' },
] as const

const yesOrNo = (name: string, label: string, [yes, no]: [string, string], on: boolean): DialogField => ({
  name,
  label,
  options: [
    { value: 'yes', label: yes },
    { value: 'no', label: no },
  ],
  value: on ? 'yes' : 'no',
})

async function askHyphenation({ layout, dialogs }: EditorActions) {
  const { mode, caps, zone, limit } = cleanHyphenation(layout.hyphenation)
  const answer = await dialogs.form('الواصلة', [
    yesOrNo('mode', 'الواصلة التلقائية', ['تشغيل', 'إيقاف'], mode === 'auto'),
    yesOrNo('caps', 'الكلمات بالأحرف الكبيرة', ['تُقسم', 'لا تُقسم'], caps),
    number('zone', 'منطقة الواصلة في Word (سم)', cm(zone / PT_PER_PX)),
    number('limit', 'حد الواصلات المتتالية في Word (0 بلا حد)', limit),
  ])
  return (
    answer &&
    cleanHyphenation({
      mode: answer.mode === 'yes' ? 'auto' : 'none',
      caps: answer.caps === 'yes',
      zone: toPx(Number(answer.zone)) * PT_PER_PX,
      limit: Number(answer.limit),
    })
  )
}

async function hyphenOptions({ editor, actions }: EditorContext) {
  const hyphenation = await askHyphenation(actions)
  if (hyphenation) asOneStep(editor, () => actions.setLayout({ hyphenation }))
}

export function hyphenationRows(context: EditorContext, openManual: () => void): MenuRow[] {
  const { layout, setLayout } = context.actions
  const current = cleanHyphenation(layout.hyphenation)
  return [
    ...HYPHEN_MODES.map(({ mode, label }) => ({
      label,
      checked: mode === current.mode,
      run: () => setLayout({ hyphenation: { ...current, mode } }),
    })),
    { label: 'يدوية…', run: openManual },
    'line',
    { label: 'خيارات الواصلة…', run: () => hyphenOptions(context) },
  ]
}
