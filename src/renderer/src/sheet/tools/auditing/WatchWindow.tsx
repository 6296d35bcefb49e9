// The Watch Window: the values of chosen cells, in view while the user works elsewhere.

import { useMemo, useState } from 'react'
import { tr } from '../../../i18n'
import { Icon, IconButton, stop } from '../../../ui'
import type { SheetCell } from '../../auditing'
import { type Hosted, type HostedProps, useController, useWatch } from '../../commands'
import { cellName, cellRef, quoted } from '../../model/address'
import { nameOfKey } from '../../model/names'
import type { NameDef } from '../../model/records'
import { shownText } from '../../model/text/cellText'
import { type ListColumn, ListTable, ownText } from '../parts'
import { visibleFormula } from './labels'
import { addWatches, removeWatch, watchesOf } from './watches'

/**
 * Lists the watched cells with their values and formulas, beside the grid. The list itself is kept
 * by `watches`; this view joins each entry to its sheet, looks up a defined name for it and holds
 * which row is chosen. Adding and removing go back through `addWatches` and `removeWatch`, and a
 * double click goes to the cell.
 */
export const WATCH_WINDOW: Hosted = { slot: 'watch', View: WatchWindow }

/**
 * The order has to match the array that `cells` returns for a row.
 */
const COLUMNS: readonly ListColumn[] = [
  { label: 'المصنف', en: 'Workbook', width: '5fr' },
  { label: 'الورقة', en: 'Sheet', width: '4fr' },
  { label: 'الاسم', width: '4fr' },
  { label: 'الخلية', en: 'Cell', width: '3fr' },
  { label: 'القيمة', width: '5fr' },
  { label: 'الصيغة', en: 'Formula', width: '7fr' },
]

/** By what they refer to, in small letters; of several names the first. */
function namesByReference(names: Record<string, NameDef> = {}): Map<string, string> {
  // A `Map` keeps the last value set for a key, so reversing lets the first name win: if `a` and
  // `b` refer to the same cell, `b` is set first and `a` replaces it.
  const entries = Object.entries(names).reverse()
  return new Map(entries.map(([key, { ref }]) => [ref.replace(/^=/, '').toLowerCase(), nameOfKey(key)]))
}

function WatchWindow({ onClose }: HostedProps<void>) {
  const ctl = useController()
  // `version` is included though nothing below reads it: the values shown can change while the
  // list and the title stay the same.
  const { list, title } = useWatch(({ version, screen }) => ({
    version,
    list: watchesOf(ctl),
    title: screen.title(),
  }))
  const [chosen, setChosen] = useState<number | null>(null)
  const defined = ctl.book.prop('names')
  const names = useMemo(() => namesByReference(defined), [defined])
  // `index` is the place in the whole list, as `removeWatch` expects, and not the place among the
  // rows. If the sheet of entry 0 is missing, the first row shown has index 1.
  const rows = list.flatMap(({ sheetId, r, c }, index) => {
    const sheet = ctl.book.sheet(sheetId)
    return sheet ? { sheet, r, c, index } : []
  })

  // The lookup key is put in small letters like the keys of `names`; a cell matches only a name
  // that refers to exactly that one cell.
  const cells = (cell: SheetCell) => {
    const { sheet, r, c } = cell
    return [
      ownText(title),
      ownText(sheet.name),
      ownText(names.get((quoted(sheet.name) + cellRef(r, c)).toLowerCase()) ?? ''),
      ownText(cellName(r, c), 'ltr'),
      ownText(shownText(sheet, ctl.calc, r, c)),
      ownText(visibleFormula(cell), 'ltr'),
    ]
  }
  const remove = () => {
    if (chosen !== null) removeWatch(ctl, chosen)
    // After a removal the same index would mean the entry that followed, so the choice is cleared.
    setChosen(null)
  }

  return (
    // A press leaves the keyboard with the grid.
    <section className="watch-window" aria-label={tr('نافذة المراقبة')} onMouseDown={stop}>
      <header>
        <Icon name="eye" size={18} />
        <h2>{tr('نافذة المراقبة')}</h2>
        <button type="button" className="btn" onClick={() => void addWatches(ctl)}>
          {tr('إضافة مراقبة…')}
        </button>
        <button type="button" className="btn" disabled={chosen === null} onClick={remove}>
          {tr('حذف المراقبة')}
        </button>
        <IconButton icon="close" name={tr('إغلاق')} onClick={onClose} />
      </header>
      <ListTable
        label={tr('نافذة المراقبة')}
        columns={COLUMNS}
        items={rows}
        rows={5}
        cells={cells}
        rowProps={({ sheet, r, c, index }) => ({
          'aria-selected': index === chosen,
          onClick: () => setChosen(index),
          onDoubleClick: () => ctl.goTo(sheet.id, r, c),
        })}
        empty={!rows.length && tr('اختر خلايا ثم اضغط «إضافة مراقبة» لترى قيمها هنا وأنت تعمل في مكان آخر.')}
      />
    </section>
  )
}
