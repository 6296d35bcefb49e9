// Subtotal: the column that makes the groups, the function, and the columns to total.

import { useState } from 'react'
import { tr } from '../../../i18n'
import { CheckBox, ChoiceBox } from '../../../ui'
import {
  type Hosted,
  type HostedProps,
  isOneCell,
  nearestInSight,
  pinActiveCell,
  tellGone,
  useController,
  wholeColumn,
} from '../../commands'
import type { CellRange } from '../../model/records'
import type { Sheet } from '../../model/workbook'
import { addSubtotals, removeSubtotals, SUBTOTAL_FNS } from '../../outline'
import { FieldBox, OkDialog } from '../parts'
import { useFollowedRange, usePinned } from '../picking'

/**
 * The dialog collects its choices in local state and writes nothing until it is submitted or the
 * removal button is pressed. Both ways go through `change`, which closes the dialog, runs the
 * write as one large command and then puts the selection right. The list may shift while the
 * dialog is open, so its range is followed and its columns are pinned; `now` turns the columns
 * chosen at opening into their present places just before the write.
 */
interface SubtotalArgs {
  sheet: Sheet
  region: CellRange
  heads: readonly { col: number; label: string }[]
}

export const SUBTOTAL_DIALOG: Hosted<SubtotalArgs> = { slot: 'dataDialog', View: SubtotalDialog }

function SubtotalDialog({ args, onClose }: HostedProps<SubtotalArgs>) {
  const ctl = useController()
  const { sheet, heads } = args
  const region = useFollowedRange(args.region)
  // One pin for each heading, in the same order, since `now` finds a pin by the index of its
  // heading.
  const places = usePinned(heads.map(({ col }) => wholeColumn(col)))
  /** The columns are chosen by where they stood when the dialog was opened. */
  const now = (cols: readonly number[]) =>
    cols.flatMap(col => places.current[heads.findIndex(head => head.col === col)]?.left ?? [])
  // `heads` must not be empty, or this line throws.
  const [at, setAt] = useState(heads[0].col)
  const [fn, setFn] = useState(9)
  // The last column is ticked at first. When it is also the only one, it makes the groups too, so
  // `totalled` is empty and the dialog cannot be submitted.
  const [cols, setCols] = useState([heads.at(-1)!.col])
  const [replace, setReplace] = useState(true)
  // In the column that makes the groups stand the names of their totals.
  const totalled = cols.filter(col => col !== at)

  const change = (write: () => CellRange | null) => {
    onClose()
    // The ranges belong to the sheet that the dialog was opened on, so nothing is written once
    // another is shown.
    if (ctl.sheet !== sheet) return
    void ctl.applyLarge('never', sheet.cells._map.size, () => {
      // Pinned before the write, because the rows that it adds or takes away move the active
      // cell's record.
      const pinned = pinActiveCell(ctl)
      const list = write()
      // The record that he is in has another row by now, or was a total in sight among hidden records.
      const at = nearestInSight(ctl, pinned() ?? ctl.sel.active)
      if (!list) void ctl.dialogs.info('الإجمالي الفرعي', 'لا تتسع الورقة لصفوف الإجماليات الفرعية.')
      else if (isOneCell(sheet, ctl.sel.range)) ctl.selectCell(at.r, at.c)
      // A list that was selected stays so, for the next time.
      else ctl.selectRange(list)
    })
  }
  const add = () => {
    // Columns that are gone drop out of the result. With groups by column 0 and totals in 2 and 3,
    // deleting column 0 leaves [1, 2]: 1 slips into `group` and one total is left where two were
    // chosen, so the length check catches a lost group column as well.
    const [group, ...cols] = now([at, ...totalled])
    if (cols.length < totalled.length) {
      onClose()
      return tellGone(ctl)
    }
    change(() => addSubtotals(ctl.book, sheet, ctl.calc, region, { at: group, fn, cols, replace }))
  }
  // The removal gives back the list's new last row, so this write never returns null and the
  // message about lack of room cannot follow it.
  const remove = () => change(() => ({ ...region, bottom: removeSubtotals(ctl.book, sheet, region) }))

  return (
    <OkDialog
      title="الإجمالي الفرعي"
      disabled={!totalled.length}
      actions={
        <button type="button" className="btn" onClick={remove}>
          {tr('إزالة الكل')}
        </button>
      }
      onSubmit={add}
      onClose={onClose}
    >
      <ChoiceBox
        label="عند كل تغيير في"
        options={heads.map(({ col, label }) => ({ value: col, label, own: true }))}
        value={at}
        onChange={setAt}
      />
      <ChoiceBox label="استخدام الدالة" options={SUBTOTAL_FNS} value={fn} onChange={setFn} />
      <FieldBox title="إضافة إجمالي فرعي إلى">
        <div className="subtotal-columns" translate="no">
          {heads.map(({ col, label }) => (
            <label key={col} className="check">
              <input
                type="checkbox"
                checked={totalled.includes(col)}
                disabled={col === at}
                onChange={({ target }) =>
                  setCols(target.checked ? [...cols, col] : cols.filter(c => c !== col))
                }
              />
              <bdi>{label}</bdi>
            </label>
          ))}
        </div>
      </FieldBox>
      <CheckBox label="استبدال الإجماليات الفرعية الحالية" value={replace} onChange={setReplace} />
    </OkDialog>
  )
}
