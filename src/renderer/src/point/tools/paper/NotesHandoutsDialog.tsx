// Header, footer, date and page number of notes pages and handouts.

import { useState } from 'react'
import { dialogResult } from '../../../../../common/bothChanges'
import { CheckBox, Modal, TextBox } from '../../../ui'
import type { DialogEntry } from '../../commands'

export const NOTES_HANDOUTS_DIALOG: DialogEntry = {
  family: 'view',
  Dialog: function NotesHandoutsDialog({ cmd, onClose }) {
    // Fills in what absence means: the page number is on unless it is false, the date is off, and
    // the texts are empty. It is a function because it is needed twice, on opening and on
    // submitting.
    const shown = () => ({
      date: !!cmd.nh.date,
      number: cmd.nh.number !== false,
      header: cmd.nh.header ?? '',
      footer: cmd.nh.footer ?? '',
    })
    // Stays as it was on opening, since no setter is kept.
    const [seen] = useState(shown)
    const [marks, setMarks] = useState(seen)
    const bind = <Name extends keyof typeof seen>(name: Name) => ({
      value: marks[name],
      onChange: (value: (typeof seen)[Name]) => setMarks({ ...marks, [name]: value }),
    })
    const submit = () => {
      onClose()
      // Takes three states: what the dialog showed at first, what was chosen in it, and what the
      // deck holds now.
      const { header, footer, date, number } = dialogResult(seen, marks, shown())
      // An unticked date is removed, while an unticked number has to be stored as false, because
      // its absence means on.
      cmd.setNH({ header: header.trim(), footer: footer.trim(), date: date || undefined, number })
    }
    return (
      <Modal
        title="رأس وتذييل الملاحظات والنشرات"
        submit="تطبيق على الكل"
        onSubmit={submit}
        onClose={onClose}
      >
        <div className="paper-checks">
          <CheckBox label="التاريخ والوقت" {...bind('date')} />
          <CheckBox label="رقم الصفحة" {...bind('number')} />
        </div>
        <TextBox label="الرأس" {...bind('header')} />
        <TextBox label="التذييل" {...bind('footer')} />
      </Modal>
    )
  },
}
