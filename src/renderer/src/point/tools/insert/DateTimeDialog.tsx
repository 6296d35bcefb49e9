// Today's date, as words or as a box that keeps itself up to date.

import { useState } from 'react'
import { tr } from '../../../i18n'
import { arrowKeys, CheckBox, Modal } from '../../../ui'
import type { DialogEntry } from '../../commands'
import { formatDate } from '../../insert'
import { DATE_CHOICES, type DateFormat, textOf } from '../../model'
import { typeText } from './symbols'

export const DATE_DIALOG: DialogEntry = {
  family: 'insert',
  // Lists today's date in every format to choose from. The format and the automatic update are
  // chosen apart and meet in insert, which runs both on submit and on a double click.
  Dialog: function DateTimeDialog({ controller, onClose }) {
    const [chosen, setChosen] = useState<DateFormat>('medium')
    const [isAutomatic, setAutomatic] = useState(false)

    // Takes the format as an argument so that a double click inserts the very row it hit, without
    // waiting for the state of chosen to be updated.
    const insert = (fmt: DateFormat) => {
      onClose()
      // While text is being typed, a fixed date goes in as plain words. An automatic one cannot,
      // so it falls through and gets a box of its own.
      if (controller.typing && !isAutomatic) return typeText(controller, formatDate(fmt))
      // An automatic box stores the field and its format, not today's words; a fixed one stores
      // the words as formatted now.
      const date = isAutomatic ? ({ field: 'date', fmt } as const) : { text: textOf([formatDate(fmt)]) }
      controller.insert({ kind: 'text', y: 320, w: 400, h: 50, size: 20, ...date })
    }

    return (
      <Modal title="التاريخ والوقت" onSubmit={() => insert(chosen)} onClose={onClose}>
        <div
          className="menu date-formats"
          role="listbox"
          aria-label={tr('الصيغ المتوفرة')}
          onKeyDown={arrowKeys('.menu-item')}
        >
          {DATE_CHOICES.map(format => (
            <button
              key={format}
              type="button"
              role="option"
              translate="no"
              className={format === chosen ? 'menu-item checked' : 'menu-item'}
              aria-selected={format === chosen}
              onClick={() => setChosen(format)}
              onDoubleClick={() => insert(format)}
            >
              {formatDate(format)}
            </button>
          ))}
        </div>
        <CheckBox label="تحديث تلقائي (في مربع جديد)" value={isAutomatic} onChange={setAutomatic} />
      </Modal>
    )
  },
}
