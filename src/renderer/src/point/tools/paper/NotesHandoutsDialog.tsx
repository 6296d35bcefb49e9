// Header, footer, date and page number of notes pages and handouts.

import { useState } from 'react'
import { CheckBox, Modal, TextBox } from '../../../ui'
import type { DialogEntry } from '../../commands'

export const NOTES_HANDOUTS_DIALOG: DialogEntry = {
  family: 'view',
  Dialog: function NotesHandoutsDialog({ cmd, onClose }) {
    const [date, setDate] = useState(!!cmd.nh.date)
    const [number, setNumber] = useState(cmd.nh.number !== false)
    const [header, setHeader] = useState(cmd.nh.header ?? '')
    const [footer, setFooter] = useState(cmd.nh.footer ?? '')
    const submit = () => {
      onClose()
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
          <CheckBox label="التاريخ والوقت" value={date} onChange={setDate} />
          <CheckBox label="رقم الصفحة" value={number} onChange={setNumber} />
        </div>
        <TextBox label="الرأس" value={header} onChange={setHeader} />
        <TextBox label="التذييل" value={footer} onChange={setFooter} />
      </Modal>
    )
  },
}
