// The mail merge wizard: the tab's own commands in six steps, in a pane beside the document.

import { type ReactNode, useState } from 'react'
import { createPortal } from 'react-dom'
import { tr, trAs, trWith } from '../../../i18n'
import { PaneHead } from '../../../ui'
import type { MergeType } from '../../mailings'
import { activeRows, writeList } from '../../mailings/model/recipients'
import { fromFile } from './lists'
import type { MergeDialog } from './MergeDialogs'
import type { Merge } from './merge'
import { finishToDocument } from './outputs'
import { showPreview } from './upToDate'

/**
 * What a step's body gets to work with. Wizard passes on all its props but onClose, so whatever a
 * new step needs has to come in here.
 */
export interface Tools {
  merge: Merge
  open: (dialog: MergeDialog) => void
  startAs: (type: MergeType) => void
}

/**
 * The values are what the first step compares with the layout's mergeType and hands to startAs.
 * Labels and hints stay untranslated here and go through trAs and tr when drawn.
 */
const WIZARD_TYPES: readonly { value: MergeType; label: string; en?: string; hint: string }[] = [
  { value: 'letters', label: 'رسائل', hint: 'نسخة لكل مستلم، كل نسخة في صفحة.' },
  { value: 'email', label: 'رسائل بريد إلكتروني', hint: 'رسالة جاهزة للإرسال لكل مستلم.' },
  { value: 'envelopes', label: 'مغلفات', hint: 'مغلف معنون لكل مستلم.' },
  { value: 'labels', label: 'ملصقات', hint: 'ورقة ملصقات، ملصق لكل مستلم.' },
  {
    value: 'directory',
    label: 'دليل',
    en: 'Directory',
    hint: 'مستند واحد، المستلمون متتالون بلا فواصل صفحات.',
  },
]

/**
 * Takes the label untranslated and translates it itself, so callers mustn't pass it through tr
 * first. What run returns, a promise included, is dropped.
 */
const Action = ({ label, disabled, run }: { label: string; disabled?: boolean; run: () => unknown }) => (
  <button type="button" className="btn" disabled={disabled} onClick={() => void run()}>
    {tr(label)}
  </button>
)

/**
 * Stands in two steps, for recipients and for the preview, so both open the same dialog under the
 * same condition.
 */
const EditList = ({ merge, open }: Tools) => (
  <Action label="تحرير قائمة المستلمين…" disabled={!merge.list} run={() => open('recipients')} />
)

/**
 * The index counts active rows and not all rows: of A, B left out and C, index 1 is C. The row is
 * then found in the full list by identity, so a copy of it wouldn't match. The index itself stays,
 * which brings the next recipient into view; useMergePreview steps back when the last one was left
 * out.
 */
function excludePreviewed({ actions, list }: Merge): void {
  if (!list || actions.mergeIndex === null) return
  const excluded = activeRows(list)[actions.mergeIndex]
  writeList(actions.ydoc, {
    ...list,
    rows: list.rows.map(row => (row === excluded ? { ...row, included: false } : row)),
  })
}

/**
 * The order here is the order of the steps. Wizard calls each body as a plain function and not as
 * a component, so a body can't use hooks: their number would change from step to step. The total
 * in the pane's heading is written into its text, so it has to change along with the number of
 * steps.
 */
const STEPS: readonly { title: string; body: (tools: Tools) => ReactNode }[] = [
  {
    title: 'اختيار نوع المستند',
    // Nothing is kept locally: the mark moves only once startAs has changed the layout's
    // mergeType.
    body: ({ merge, startAs }) =>
      WIZARD_TYPES.map(({ value, label, en, hint }) => (
        <label key={value} className="check">
          <input
            type="radio"
            name="merge-type"
            checked={merge.actions.layout.mergeType === value}
            onChange={() => startAs(value)}
          />
          <span>
            <b>{trAs(label, en)}</b>
            <small>{tr(hint)}</small>
          </span>
        </label>
      )),
  },
  {
    title: 'المستند الأساسي',
    body: () => (
      <p>
        {tr(
          'سيُستخدم المستند المفتوح الآن أساسًا للدمج. ما تكتبه فيه يصل إلى كل المستلمين، والحقول وحدها تختلف.',
        )}
      </p>
    ),
  },
  {
    title: 'تحديد المستلمين',
    // A list with everyone left out still counts as a list: it shows 0 recipients instead of the
    // invitation to choose some.
    body: tools => {
      const { list, records, actions } = tools.merge
      return (
        <>
          <p>{list ? trWith('في القائمة {0} مستلم.', records.length) : tr('اختر من ستذهب إليهم النسخ.')}</p>
          <Action label="استخدام قائمة موجودة…" run={() => fromFile(actions)} />
          <Action label="كتابة قائمة جديدة…" run={() => tools.open('newList')} />
          <EditList {...tools} />
        </>
      )
    },
  },
  {
    title: 'كتابة الرسالة',
    // Both blocks need a list, but not an active recipient in it.
    body: ({ merge, open }) => (
      <>
        <p>{tr('اكتب الرسالة في المستند، وضع المؤشر حيث تريد الحقل ثم اختر:')}</p>
        <Action label="كتلة عنوان…" disabled={!merge.list} run={() => open('address')} />
        <Action label="سطر تحية…" disabled={!merge.list} run={() => open('greeting')} />
        <p>{tr('ولحقل واحد من القائمة: زر «إدراج حقل دمج» في الشريط.')}</p>
      </>
    ),
  },
  {
    title: 'معاينة النتائج',
    // Starting needs at least one active recipient. Excluding needs a running preview, since the
    // previewed index is what tells whom to exclude.
    body: tools => {
      const { merge } = tools
      const isPreviewing = merge.actions.mergeIndex !== null
      return (
        <>
          <Action
            label={isPreviewing ? 'إيقاف المعاينة' : 'بدء المعاينة'}
            disabled={!merge.records.length}
            run={() => showPreview(merge)}
          />
          <Action label="استبعاد هذا المستلم" disabled={!isPreviewing} run={() => excludePreviewed(merge)} />
          <EditList {...tools} />
        </>
      )
    },
  },
  {
    title: 'إكمال الدمج',
    // Having a list is enough here. finishToDocument itself tells the user when nobody is left to
    // merge, and its second argument chooses printing.
    body: ({ merge }) => (
      <>
        <p>{tr('الدمج جاهز.')}</p>
        <Action label="طباعة…" disabled={!merge.list} run={() => finishToDocument(merge, true)} />
        <Action
          label="تحرير مستندات فردية…"
          disabled={!merge.list}
          run={() => finishToDocument(merge, false)}
        />
      </>
    ),
  },
]

export function Wizard({ onClose, ...tools }: Tools & { onClose: () => void }) {
  // Counted from 1, as the heading shows it. The two footer buttons are disabled at the ends,
  // which keeps the index into STEPS within range.
  const [step, setStep] = useState(1)
  // It comes and goes with the tab, and stands where the screen's own panes do.
  const row = tools.merge.editor.view.dom.closest('.word-row')
  const { title, body } = STEPS[step - 1]
  const pane = (
    <aside className="side-pane merge-wizard" aria-label={tr('معالج دمج البريد')}>
      <PaneHead title="دمج البريد" icon="merge" closeLabel="إغلاق المعالج" onClose={onClose} />
      <div className="pane-body">
        <h3>{trWith('الخطوة {0} من 6: {1}', step, tr(title))}</h3>
        {body(tools)}
      </div>
      <footer className="merge-line">
        <Action label="السابق" disabled={step === 1} run={() => setStep(step - 1)} />
        <Action label="التالي" disabled={step === STEPS.length} run={() => setStep(step + 1)} />
      </footer>
    </aside>
  )
  // Nothing is drawn while the editor's element stands outside such a row, as closest then gives
  // null.
  return row && createPortal(pane, row)
}
