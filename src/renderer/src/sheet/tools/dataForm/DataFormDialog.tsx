// The data form: one record of a list at a time, a text box for each field.

import { type ChangeEvent, useEffect, useReducer, useRef, useState } from 'react'
import { tr, trWith } from '../../../i18n'
import { Icon, type IconName, Modal } from '../../../ui'
import { type Hosted, type HostedProps, useController, useWatch } from '../../commands'
import type { CellRange } from '../../model/records'
import { onMove } from '../../model/together/moves'
import { listTitles } from '../../pivot'
import { RecordCursor } from './records'

/**
 * Shows one record of a list at a time and lets the user type into it, step through, add and
 * delete. All state lives in a `RecordCursor`, which changes in place, so handlers call `redraw`
 * after using it. Closing, adding and stepping first await the cursor's check and go on only if it
 * passes; the cursor then saves. The dialog also follows moves made on other devices, and closes
 * when its sheet or list is gone.
 */
function DataFormDialog({ args, onClose }: HostedProps<{ range: CellRange }>) {
  const ctl = useController()
  // Made once and kept for the life of the dialog: a new cursor on each render would lose what was
  // typed.
  const [cursor] = useState(() => new RecordCursor(ctl, ctl.sheet, args.range))
  const [, redraw] = useReducer((turn: number) => turn + 1, 0)
  const fields = useRef<HTMLDivElement>(null)
  const { sheet, range, row, isNew } = cursor
  // `version` is not used below, but selecting it renders the form again when the book changes.
  // The sheet is compared by identity, so a replaced one also counts as gone.
  const { isGone } = useWatch(({ book, version }) => ({ isGone: book.sheet(sheet.id) !== sheet, version }))

  useEffect(() => {
    if (isGone) return onClose()
    // Local moves are skipped because the cursor adjusts its own range when it saves or removes.
    // The returned function ends the subscription.
    return onMove(ctl.book.ydoc, (sheetId, move, { local }) => {
      if (!local && sheetId === sheet.id && !cursor.follow(move)) onClose()
    })
  }, [ctl, cursor, sheet, isGone, onClose])

  // The titles stand in `range.top`. With titles in row 0, the record in row 1 is the first and
  // shows as number 1.
  const isFirst = row === range.top + 1
  // A new record is typed at once; and a button that has just been disabled would keep the keyboard from everything.
  // biome-ignore lint/correctness/useExhaustiveDependencies: also from one new record to the next
  useEffect(() => {
    // Between other records the focus stays on the step button, so it can be pressed repeatedly.
    // `:read-write` passes over the boxes of fixed fields.
    if (isNew || isFirst)
      fields.current?.querySelector<HTMLElement>(':is(input, textarea):read-write')?.focus()
  }, [isNew, isFirst, row])

  const button = (label: string, icon: IconName, disabled: boolean, run: () => void) => (
    <button type="button" className="btn" data-ar={label} disabled={disabled} onClick={run}>
      <Icon name={icon} size={16} />
      {tr(label)}
    </button>
  )
  /** Whoever leaves the record has its fields checked first. */
  const leaving = (leave: () => void) => async () => {
    // Redraws even after a failed check, because the check may already have dropped some typed
    // fields before the user chose to retry.
    if (await cursor.check()) leave()
    redraw()
  }
  const close = leaving(() => {
    cursor.save()
    onClose()
  })
  const titles = listTitles(sheet, range)
  return (
    <Modal
      title="نموذج البيانات"
      onClose={close}
      actions={
        <>
          {button(
            'جديد',
            'plus',
            false,
            leaving(() => cursor.add()),
          )}
          {button('حذف', 'trash', isNew, () => {
            // Not wrapped in `leaving`: entries in a record about to go need no check.
            cursor.remove()
            redraw()
          })}
        </>
      }
    >
      <p className="data-form-place hint" role="status">
        {isNew ? tr('سجل جديد') : trWith('{0} من {1}', row - range.top, range.bottom - range.top)}
      </p>
      <div ref={fields} className="data-form-fields" translate="no">
        {cursor.columns.map((c, i) => {
          // Goes by the cell's stored entry and not the typed text, so the element is not swapped
          // in the middle of typing.
          const Box = cursor.hasLines(c) ? 'textarea' : 'input'
          return (
            <label key={c} className="field">
              <span>
                <bdi>{titles[i]}</bdi>
              </span>
              <Box
                dir={cursor.textOf(c) ? 'auto' : undefined}
                spellCheck={false}
                value={cursor.textOf(c)}
                readOnly={cursor.isFixed(c)}
                onChange={({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) => {
                  cursor.type(c, target.value)
                  redraw()
                }}
              />
            </label>
          )
        })}
      </div>
      <div className="data-form-steps">
        {button(
          'السابق',
          'chevron-start',
          isFirst,
          leaving(() => cursor.move(-1)),
        )}
        {button(
          'التالي',
          'chevron-end',
          isNew,
          leaving(() => cursor.move(1)),
        )}
      </div>
    </Modal>
  )
}

export const DATA_FORM_DIALOG: Hosted<{ range: CellRange }> = { slot: 'dialog', View: DataFormDialog }
