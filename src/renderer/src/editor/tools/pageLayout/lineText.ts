// The menus of line numbers and hyphenation, with their forms.

import { type DialogField, type MenuRow, untouched } from '../../../ui'
import type { EditorContext } from '../../actions'
import { cleanHyphenation, cleanLineNumbers } from '../../pageLayout'
import { asOneStep } from '../../undo/steps'
import { cm, PT_PER_PX, toPx } from '../formatting/lengths'
import { selectionLook } from '../formatting/look'

/**
 * Form values travel as strings in both directions, so the number is turned into text here and
 * each form's `read` turns it back with Number.
 */
const number = (name: string, label: string, value: number): DialogField => ({
  name,
  label,
  type: 'number',
  value: String(value),
})

/**
 * Serves both the rows of the menu and the choices of the options form, so a mode added here
 * appears in both.
 */
const LINE_MODES = [
  { value: 'none', label: 'بدون' },
  { value: 'continuous', label: 'مستمر' },
  { value: 'page', label: 'إعادة البدء كل صفحة' },
  { value: 'section', label: 'إعادة البدء كل قسم' },
] as const

async function lineNumberOptions({ editor, actions: { layout, setLayout, dialogs } }: EditorContext) {
  const { mode, start, countBy, distance } = cleanLineNumbers(layout.lineNumbers)
  // With numbering off, the form proposes 'continuous', so that confirming it turns the numbers
  // on. 'none' can still be chosen.
  const fields = [
    { name: 'mode', label: 'الترقيم', options: LINE_MODES, value: mode === 'none' ? 'continuous' : mode },
    number('start', 'البدء من', start),
    number('countBy', 'الترقيم كل', countBy),
    number('distance', 'البعد عن النص (سم، 0 تلقائي)', cm(distance)),
  ]
  const answer = await dialogs.form('أرقام الأسطر', fields)
  if (!answer) return
  // Reads the answer and the untouched fields alike. Both distances then take the same way from
  // centimetres to pixels, and what is lost in rounding for display does not look like a change.
  const read = (typed: Record<string, string>) => ({
    lineNumbers: cleanLineNumbers({
      mode: typed.mode,
      start: Number(typed.start),
      countBy: Number(typed.countBy),
      distance: toPx(Number(typed.distance)),
    }),
  })
  // The second argument is what the form stood for before anyone typed. Its mode is put back to
  // the stored one, because the form may have shown 'continuous' for 'none'; otherwise confirming
  // it unchanged would compare 'continuous' with 'continuous' and the switch would go unnoticed.
  asOneStep(editor, () => setLayout(read(answer), read({ ...untouched(fields), mode })))
}

export function lineNumberRows(context: EditorContext): MenuRow[] {
  const { editor, actions } = context
  const current = cleanLineNumbers(actions.layout.lineNumbers)
  const isSuppressed = !!selectionLook(editor.state).block.suppressLineNumbers
  // The row is a toggle: a paragraph that is suppressed gets null, which takes the mark away, and
  // never false.
  const suppressLineNumbers = isSuppressed ? null : true
  return [
    ...LINE_MODES.map(({ value: mode, label }) => ({
      label,
      checked: mode === current.mode,
      // Only the mode changes; start, interval and distance are carried over, so turning numbering
      // off and on again from the menu keeps them.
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

/**
 * The first text of the pair is the label for yes. The values stay 'yes' and 'no' whatever the
 * labels say, and `read` compares with them.
 */
const yesOrNo = (name: string, label: string, [yes, no]: [string, string], on: boolean): DialogField => ({
  name,
  label,
  options: [
    { value: 'yes', label: yes },
    { value: 'no', label: no },
  ],
  value: on ? 'yes' : 'no',
})

/**
 * The zone is kept in points but typed in centimetres, so it passes through pixels each way: 18
 * points are 24 px, shown as about 0.64 cm.
 */
async function hyphenOptions({ editor, actions }: EditorContext) {
  const { mode, caps, zone, limit } = cleanHyphenation(actions.layout.hyphenation)
  const fields = [
    yesOrNo('mode', 'الواصلة التلقائية', ['تشغيل', 'إيقاف'], mode === 'auto'),
    yesOrNo('caps', 'الكلمات بالأحرف الكبيرة', ['تُقسم', 'لا تُقسم'], caps),
    number('zone', 'منطقة الواصلة في Word (سم)', cm(zone / PT_PER_PX)),
    number('limit', 'حد الواصلات المتتالية في Word (0 بلا حد)', limit),
  ]
  const answer = await actions.dialogs.form('الواصلة', fields)
  if (!answer) return
  const read = (typed: Record<string, string>) => ({
    hyphenation: cleanHyphenation({
      mode: typed.mode === 'yes' ? 'auto' : 'none',
      caps: typed.caps === 'yes',
      zone: toPx(Number(typed.zone)) * PT_PER_PX,
      limit: Number(typed.limit),
    }),
  })
  // No mode has to be put back here as for line numbers, since this form shows the stored mode as
  // it is.
  asOneStep(editor, () => actions.setLayout(read(answer), read(untouched(fields))))
}

/**
 * Manual hyphenation is a walk through the document and no setting, so the caller hands in what
 * opens it.
 */
export function hyphenationRows(context: EditorContext, openManual: () => void): MenuRow[] {
  const { layout, setLayout } = context.actions
  const current = cleanHyphenation(layout.hyphenation)
  return [
    ...HYPHEN_MODES.map(({ mode, label }) => ({
      label,
      checked: mode === current.mode,
      // Caps, zone and limit stay as they are when the mode is switched.
      run: () => setLayout({ hyphenation: { ...current, mode } }),
    })),
    { label: 'يدوية…', run: openManual },
    'line',
    { label: 'خيارات الواصلة…', run: () => hyphenOptions(context) },
  ]
}
