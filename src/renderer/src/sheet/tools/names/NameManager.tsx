// The Name Manager: lists, filters, makes, changes and deletes the workbook's defined names.

import { useState } from 'react'
import { cellOrder } from '../../../../../common/textOrder'
import { tr, trAs } from '../../../i18n'
import { searchText } from '../../../lib/textSearch'
import { IconButton, Modal } from '../../../ui'
import { type Hosted, type HostedProps, useController, useWatch } from '../../commands'
import { nameOfKey, namesOf, setNames } from '../../model/names'
import { countedFrom } from '../../model/references'
import { type ListColumn, ListTable, ownText } from '../parts'
import { defineName, type NameEntry, namesWithout } from './defineName'
import { nameValue } from './nameValue'
import './names.css'

/**
 * NameManager can be used above its own definition because function declarations are hoisted.
 */
export const NAME_MANAGER: Hosted = { slot: 'nameManager', View: NameManager }

/**
 * The order has to match the array that `cells` returns: six columns, six cells. The last has no
 * heading and a fixed width, as it holds the two icon buttons.
 */
const COLUMNS: readonly ListColumn[] = [
  { label: 'الاسم', width: '3fr' },
  { label: 'القيمة', width: '4fr' },
  { label: 'يشير إلى', width: '4fr' },
  { label: 'النطاق', en: 'Scope', width: '2fr' },
  { label: 'تعليق', width: '3fr' },
  { label: '', width: '76px' },
]

const compareTexts = cellOrder()

function NameManager({ onClose }: HostedProps<void>) {
  const ctl = useController()
  const { book, calc, sheet } = ctl
  const { active } = ctl.sel
  // The value is not used; watching it draws the list again when the version changes, and the
  // names are then read afresh from the book.
  useWatch(({ version }) => version)
  const [filter, setFilter] = useState('')
  // The key is kept beside the name because one name can exist in several scopes. Changing and
  // deleting go by the key, so they reach just the entry that was clicked.
  const all = Object.entries(namesOf(book)).map(([key, def]) => ({ ...def, key, name: nameOfKey(key) }))
  // Both sides go through searchText, so they are compared in the same form, and a match anywhere
  // in the name counts. `filter` returns a new array, so sorting it leaves `all` in its own order.
  const entries = all
    .filter(({ name }) => searchText(name).includes(searchText(filter)))
    .sort((a, b) => compareTexts(a.name, b.name))

  // Value and reference are worked out from the active cell, since a name with relative references
  // means other cells when seen from elsewhere. A scope whose sheet can't be found shows as a
  // question mark.
  const cells = (entry: NameEntry) => [
    ownText(entry.name, 'ltr'),
    ownText(nameValue(calc, sheet, entry, active), 'ltr'),
    ownText(countedFrom(entry.ref, active.r, active.c), 'ltr'),
    ownText(entry.scope ? (book.sheet(entry.scope)?.name ?? '?') : trAs('المصنف', 'Workbook')),
    ownText(entry.comment ?? ''),
    <>
      <IconButton icon="pencil" name={trAs('تحرير', 'Edit')} onClick={() => void defineName(ctl, entry)} />
      <IconButton
        icon="trash"
        name={tr('حذف')}
        onClick={() => ctl.apply('cells', () => setNames(book, namesWithout(namesOf(book), [entry.key])))}
      />
    </>,
  ]

  // The message for an empty list depends on `all`, not on `entries`: a filter that matches
  // nothing does not claim that the workbook has no names.
  return (
    <Modal
      title="إدارة الأسماء"
      wide
      onClose={onClose}
      actions={
        <button type="button" className="btn" onClick={() => void defineName(ctl)}>
          {tr('جديد…')}
        </button>
      }
    >
      <div className="name-manager">
        <input
          autoFocus
          dir={filter ? 'auto' : undefined}
          spellCheck={false}
          aria-label={tr('تصفية')}
          placeholder={tr('تصفية')}
          value={filter}
          onChange={({ target }) => setFilter(target.value)}
        />
        <ListTable
          label={tr('إدارة الأسماء')}
          columns={COLUMNS}
          items={entries}
          rows={9}
          cells={cells}
          empty={!all.length && tr('لا توجد أسماء معرّفة بعد.')}
        />
      </div>
    </Modal>
  )
}
