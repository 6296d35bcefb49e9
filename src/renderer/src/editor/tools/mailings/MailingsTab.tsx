// The Mailings tab: envelopes, labels and the mail merge from its list to its output.

import { useState } from 'react'
import { trWith } from '../../../i18n'
import { Btn, type BtnProps, ControlsOff, Group, Icon, type IconName, type MenuRow } from '../../../ui'
import { type EditorContext, type RibbonTab, useFollow } from '../../actions'
import { ActionMenu } from '../../actions/ActionMenu'
import type { MergeType } from '../../mailings'
import { namedValuesIn } from '../../mailings/model/usedFields'
import { lettersEditor } from '../notes/openNote'
import { checkErrors } from './checking'
import { fromContacts, fromFile } from './lists'
import { type MergeDialog, MergeDialogs, needsList } from './MergeDialogs'
import { insertFields, type Merge, useRecipients } from './merge'
import { finishToDocument, mergeToFiles, sendEmails } from './outputs'
import { RecordMover } from './RecordMover'
import { rulesMenu, shownValue } from './rules'
import { endMerge, startEnvelopes, updateLabels } from './starting'
import { showPreview } from './upToDate'
import { type Tools, Wizard } from './Wizard'
import './mailings.css'

/**
 * Draws the groups of the Mailings tab and starts the steps of a mail merge from them. MailingsTab
 * joins the editor, the actions and the recipient data into one merge object and passes it to each
 * group, along with open for the dialogs and startAs for the kind of document. One dialog state
 * decides what MergeDialogs shows, and the wizard gets the same tools as the groups, so both
 * routes run the same code.
 */
const HIGHLIGHT = 'merge-highlight'
/**
 * Kinds of merge for which the e-mail entry of the finish menu is disabled. An ordinary document
 * has no kind, so the entry stays available there.
 */
const NO_EMAIL = ['labels', 'envelopes', 'directory']

const START_OPTIONS: readonly { type: MergeType; label: string; en?: string }[] = [
  { type: 'letters', label: 'رسائل' },
  { type: 'email', label: 'رسائل بريد إلكتروني' },
  { type: 'envelopes', label: 'مغلفات…' },
  { type: 'labels', label: 'ملصقات…' },
  { type: 'directory', label: 'دليل', en: 'Directory' },
]

const Tool = ({ icon, ...button }: Omit<BtnProps, 'icon'> & { icon: IconName }) => (
  <Btn showLabel icon={<Icon name={icon} />} {...button} />
)

/**
 * The menu rows are passed as functions, so the tick beside the current kind follows the layout at
 * the time they are called. No kind at all means an ordinary document, and choosing that entry
 * ends the merge.
 */
function StartGroup({ merge, open, startAs, onWizard }: Tools & { onWizard: () => void }) {
  const { actions, list } = merge
  const { mergeType } = actions.layout
  const starts = (): MenuRow[] => [
    ...START_OPTIONS.map(({ type, ...row }) => ({
      ...row,
      checked: type === mergeType,
      run: () => startAs(type),
    })),
    { label: 'مستند عادي', checked: !mergeType, run: () => endMerge(merge) },
    'line',
    { label: 'معالج دمج البريد خطوة بخطوة…', run: onWizard },
  ]
  const sources = (): MenuRow[] => [
    { label: 'كتابة قائمة جديدة…', run: () => open('newList') },
    { label: 'استخدام قائمة موجودة…', run: () => fromFile(actions) },
    { label: 'جهات الاتصال (ملف vCard)…', run: () => fromContacts(actions) },
  ]
  return (
    <Group title="بدء دمج البريد">
      <ActionMenu large icon="merge" label="بدء دمج البريد" rows={starts} />
      <ActionMenu large icon="recipients" label="تحديد المستلمين" rows={sources} />
      <Tool
        large
        icon="pencil"
        label="تحرير قائمة المستلمين"
        disabled={!list}
        onClick={() => open('recipients')}
      />
    </Group>
  )
}

/**
 * Lists the columns of the recipient list first and then the named values found in the document's
 * current JSON. Both are reduced to a label and a node, so one insertFields call serves them all.
 */
function fieldsMenu({ editor, columns }: Merge): MenuRow[] {
  const fields = columns.map(name => ({ label: name, node: { type: 'mergeField', attrs: { name } } }))
  const values = namedValuesIn(editor.getJSON()).map(name => ({
    label: trWith('قيمة: {0}', name),
    node: shownValue(name),
  }))
  return [...fields, ...values].map(({ label, node }) => ({
    label,
    own: true,
    run: () => insertFields(editor, node),
  }))
}

function FieldsGroup({ merge, open }: Tools) {
  const { editor, actions, list } = merge
  const { classList } = editor.view.dom
  // The highlight is a class on the editor's own DOM element, not React state, so toggling it
  // would not redraw the button. Setting a new object forces that render, as no two objects are
  // equal to React.
  const [, redraw] = useState({})
  const highlight = () => redraw({ on: classList.toggle(HIGHLIGHT) })
  const isLabels = actions.layout.mergeType === 'labels'
  return (
    <Group title="كتابة وإدراج الحقول">
      <Tool
        large
        icon="highlight"
        label="تمييز حقول الدمج"
        active={classList.contains(HIGHLIGHT)}
        onClick={highlight}
      />
      <Tool large icon="file-text" label="كتلة عنوان" disabled={!list} onClick={() => open('address')} />
      <Tool large icon="text-lines" label="سطر تحية" disabled={!list} onClick={() => open('greeting')} />
      <ActionMenu
        large
        icon="merge-field"
        label="إدراج حقل دمج"
        disabled={!list}
        rows={() => fieldsMenu(merge)}
      />
      <div className="rb-col">
        <ActionMenu icon="function" label="قواعد" en="Rules" disabled={!list} rows={() => rulesMenu(merge)} />
        <Tool icon="both-ways" label="مطابقة الحقول" disabled={!list} onClick={() => open('match')} />
        <Tool
          icon="refresh"
          label="تحديث الملصقات"
          disabled={!list || !isLabels}
          onClick={() => updateLabels(merge)}
        />
      </div>
    </Group>
  )
}

function PreviewGroup({ merge, open }: Tools) {
  // A mergeIndex of null means that no preview is on. The button must compare with null and not
  // test for truth, because 0 is the first recipient.
  const { actions, list, records } = merge
  return (
    <Group title="معاينة النتائج">
      <Tool
        large
        icon="eye"
        label="معاينة النتائج"
        active={actions.mergeIndex !== null}
        disabled={!records.length}
        onClick={() => showPreview(merge)}
      />
      <div className="rb-col">
        <RecordMover {...merge} />
        <Tool icon="search" label="البحث عن مستلم" disabled={!records.length} onClick={() => open('find')} />
        <Tool
          icon="file-check"
          label="التحقق من الأخطاء"
          disabled={!list}
          onClick={() => void checkErrors(merge)}
        />
      </div>
    </Group>
  )
}

/**
 * Printing and editing the merged documents share finishToDocument; the second argument tells them
 * apart, true being for print.
 */
const finishMenu = (merge: Merge): MenuRow[] => [
  { label: 'تحرير مستندات فردية…', run: () => finishToDocument(merge, false) },
  { label: 'طباعة المستندات…', run: () => finishToDocument(merge, true) },
  {
    label: 'إرسال رسائل بريد إلكتروني…',
    disabled: NO_EMAIL.includes(merge.actions.layout.mergeType),
    run: () => sendEmails(merge),
  },
  { label: 'ملفات منفصلة…', run: () => mergeToFiles(merge) },
]

function MailingsTab({ editor, actions }: EditorContext) {
  // Built anew on each render from the current recipients, so a handler works with the list as it
  // was when its button was last drawn.
  const merge: Merge = { editor, actions, ...useRecipients(actions.ydoc) }
  const [dialog, open] = useState<MergeDialog | null>(null)
  // True when lettersEditor picks an editor other than the main one. Just the group that writes
  // fields is switched off then; the other groups stay usable.
  const isInNote = useFollow(editor, main => lettersEditor(main) !== main) // a field would go behind its mark
  // The number is also the wizard's key. Asking for it again while it is open raises 1 to 2, which
  // makes React mount a fresh wizard instead of keeping the step it was on.
  const [wizard, setWizard] = useState(0) // rises with every opening; 0 while it is closed
  // Closes a dialog whose list has disappeared. MergeDialogs would draw nothing anyway, but
  // without this the dialog would pop up again as soon as there is another list. Setting state
  // while rendering is allowed here because the condition is false on the next pass.
  if (dialog && needsList(dialog) && !merge.list) open(null)
  // Labels need a sheet before they can begin, so choosing them opens the sheet dialog and leaves
  // the layout alone for now. Envelopes have a start of their own, and the remaining kinds just
  // set the merge type.
  const startAs = (mergeType: MergeType) => {
    if (mergeType === 'envelopes') void startEnvelopes(merge)
    else if (mergeType === 'labels') open('labelOptions')
    else actions.setLayout({ mergeType })
  }
  // Spread into the groups and into the wizard, which is why they share the Tools shape.
  const tools = { merge, open, startAs }
  return (
    <>
      <Group title="إنشاء" en="Create">
        <Tool large icon="envelope" label="مغلفات" onClick={() => open('envelopes')} />
        <Tool large icon="labels" label="ملصقات" onClick={() => open('labels')} />
      </Group>
      <StartGroup {...tools} onWizard={() => setWizard(wizard + 1)} />
      <ControlsOff value={isInNote}>
        <FieldsGroup {...tools} />
      </ControlsOff>
      <PreviewGroup {...tools} />
      <Group title="إنهاء" en="Finish">
        <ActionMenu
          large
          icon="send"
          label="إنهاء ودمج"
          disabled={!merge.list}
          rows={() => finishMenu(merge)}
        />
      </Group>
      {dialog && <MergeDialogs merge={merge} dialog={dialog} onClose={() => open(null)} />}
      {wizard > 0 && <Wizard key={wizard} {...tools} onClose={() => setWizard(0)} />}
    </>
  )
}

export const mailingsTab: RibbonTab = { label: 'مراسلات', Panel: MailingsTab }
