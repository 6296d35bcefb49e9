// The dialogs that mark entries for the index and citations for the table of authorities. Both stay open meanwhile.

import { useState } from 'react'
import { tr, trWith } from '../../../i18n'
import { CheckBox, ChoiceBox, FieldRow, Modal, TextBox } from '../../../ui'
import type { PaneProps } from '../../actions'
import { firstUnits } from '../../references/model/texts'
import { mark, markAll, selectedText, selectNextCitation } from './marking'
import { CATEGORIES } from './tables'

const LONGEST_ENTRY = 200
const LONGEST_CITATION = 500

/**
 * Trims before cutting, so blanks at the ends don't use up the limit. It is 200 unless the caller
 * gives another, as the long citation does with 500.
 */
const cut = (text: string, most = LONGEST_ENTRY) => firstUnits(text.trim(), most)

interface MarkAllProps {
  disabled: boolean
  /** Answers what `markAll` does. */
  onMarkAll: () => number | null
  toast: (text: string) => void
}

/**
 * Shared by both dialogs. It marks nothing itself: the dialog passes in the search, and the button
 * reports the count.
 */
function MarkAllButton({ disabled, onMarkAll, toast }: MarkAllProps) {
  const all = () => {
    const count = onMarkAll()
    // Null means that there is no count to report, so it stays silent. A count of 0 is not null
    // and still shows the message, with 0 in it.
    if (count !== null) toast(trWith('تم تعليم {0} موضع', count))
  }
  return (
    <button type="button" className="btn" disabled={disabled} onClick={all}>
      {tr('تعليم الكل')}
    </button>
  )
}

/**
 * The selected text fills the main entry on the first render only. The dialog stays open while the
 * user selects elsewhere, and a later selection doesn't replace what is typed.
 */
export function MarkEntryDialog({ editor, actions: { toast }, onClose }: PaneProps) {
  const [main, setMain] = useState(() => selectedText(editor))
  const [sub, setSub] = useState('')
  const [see, setSee] = useState('')
  const [bold, setBold] = useState(false)
  const [italic, setItalic] = useState(false)
  // Built anew at each render, so both buttons use the fields as they are now. The cut applies
  // only to what is stored: "mark all" searches for the whole trimmed main entry, even where it is
  // longer than 200.
  const entry = { type: 'indexEntry', attrs: { main: cut(main), sub: cut(sub), see: cut(see), bold, italic } }
  const disabled = !main.trim()
  return (
    <Modal
      title="تعليم إدخال فهرس"
      submit="تعليم"
      disabled={disabled}
      staysOpen
      onSubmit={() => mark(editor, entry) && toast('تم تعليم الإدخال')}
      onClose={onClose}
      actions={
        <MarkAllButton
          disabled={disabled}
          toast={toast}
          onMarkAll={() => markAll(editor, main.trim(), () => entry)}
        />
      }
    >
      <TextBox label="الإدخال الرئيسي" value={main} onChange={setMain} autoFocus />
      <TextBox label="الإدخال الفرعي" value={sub} onChange={setSub} />
      <TextBox label="إسناد ترافقي: انظر" value={see} onChange={setSee} />
      <div className="field-grid">
        <CheckBox label="رقم الصفحة عريض" value={bold} onChange={setBold} />
        <CheckBox label="رقم الصفحة مائل" value={italic} onChange={setItalic} />
      </div>
    </Modal>
  )
}

export function MarkCitationDialog({ editor, actions: { toast }, onClose }: PaneProps) {
  const [long, setLong] = useState(() => selectedText(editor))
  // Starts as a copy of the long form. From then on the two fields are separate, and typing in one
  // doesn't change the other.
  const [short, setShort] = useState(long)
  const [category, setCategory] = useState('1')
  // A blank short form falls back to the long one. With "Smith v. Jones" as the long form and only
  // blanks as the short, "Smith v. Jones" is both searched for and stored as the short form.
  const words = short.trim() || long.trim()
  // The long form is stated once.
  const entryAt = (index: number) => ({
    type: 'authorityEntry',
    attrs: { long: index ? '' : cut(long, LONGEST_CITATION), short: cut(words), category: Number(category) },
  })
  // Checking the long form is enough: where it has text, `words` has some too.
  const disabled = !long.trim()
  const buttons = (
    <>
      <button
        type="button"
        className="btn"
        onClick={() => selectNextCitation(editor) || toast('لا يوجد استشهاد آخر')}
      >
        {tr('الاستشهاد التالي')}
      </button>
      <MarkAllButton disabled={disabled} toast={toast} onMarkAll={() => markAll(editor, words, entryAt)} />
    </>
  )
  // A single mark passes index 0 and so bears the long form. With any other index `entryAt` leaves
  // that empty.
  return (
    <Modal
      title="تعليم استشهاد"
      submit="تعليم"
      disabled={disabled}
      staysOpen
      onSubmit={() => mark(editor, entryAt(0)) && toast('تم تعليم الاستشهاد')}
      onClose={onClose}
      actions={buttons}
    >
      <FieldRow label="الاستشهاد الطويل">
        <textarea dir="auto" rows={3} value={long} onChange={({ target }) => setLong(target.value)} />
      </FieldRow>
      <TextBox label="الاستشهاد القصير" value={short} onChange={setShort} />
      <ChoiceBox label="الفئة" options={CATEGORIES} value={category} onChange={setCategory} />
    </Modal>
  )
}
