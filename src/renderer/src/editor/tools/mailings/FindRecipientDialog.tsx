// Find Recipient: the next one whose values hold a text.

import { useState } from 'react'
import { tr } from '../../../i18n'
import { searchText } from '../../../lib/textSearch'
import { ChoiceBox, Modal, TextBox } from '../../../ui'
import type { RecipientRecord } from '../../mailings'

/**
 * Searches the recipients for a text, in one column or in all of them, and reports the position of
 * each hit while the dialog stays open for the next search. It remembers the last hit itself and
 * goes on from there, wrapping round at the end. Columns are chosen by position, so -1 can stand
 * for all of them without clashing with a name.
 */
const ALL = -1

interface FindRecipientProps {
  columns: readonly string[]
  records: readonly RecipientRecord[]
  start: number
  onFound: (position: number) => void
  onClose: () => void
}

export function FindRecipientDialog({ columns, records, start, onFound, onClose }: FindRecipientProps) {
  const [text, setText] = useState('')
  const [column, setColumn] = useState(ALL)
  const [current, setCurrent] = useState(start)
  const [message, setMessage] = useState('')
  // The query passes through searchText just as the values do in holds, so both sides are compared
  // in the same form. A query of blanks ends up empty and disables the search.
  const wanted = searchText(text.trim())

  const findNext = () => {
    if (!wanted) return
    const searched = column === ALL ? columns : [columns[column]]
    const holds = (record: RecipientRecord) =>
      searched.some(name => searchText(record[name] ?? '').includes(wanted))
    // The current record is skipped at first and comes up again by wrapping. With hits at 0 and 2
    // and the search at 2, nothing later is found, so the second pass returns 0 and the message
    // tells of the wrap.
    const later = records.findIndex((record, at) => at > current && holds(record))
    const found = later < 0 ? records.findIndex(holds) : later
    if (found < 0) return setMessage('لم يوجد مستلم بهذه القيمة.')
    setMessage(later < 0 ? 'وصل البحث إلى آخر القائمة وعاد من أولها.' : '')
    setCurrent(found)
    onFound(found)
  }
  const options = [
    { value: ALL, label: 'كل الحقول' },
    ...columns.map((label, value) => ({ value, label, own: true })),
  ]
  return (
    <Modal
      title="البحث عن مستلم"
      submit="بحث عن التالي"
      disabled={!wanted}
      onSubmit={findNext}
      onClose={onClose}
    >
      <TextBox autoFocus label="بحث عن" value={text} onChange={setText} />
      <ChoiceBox label="البحث في" value={column} options={options} onChange={setColumn} />
      <p className="merge-note" aria-live="polite">
        {tr(message)}
      </p>
    </Modal>
  )
}
