// Insert Field: a column of formulas beside linked cells, each reading one field of its record.

import { tr } from '../../../i18n'
import { clippedRange, type SheetController, span } from '../../commands'
import { FIELD_FORMATS, labelOf } from '../../linkedData'
import { cellName } from '../../model/address'
import { actionAllowed } from '../../model/protection'
import { MAX_COLS } from '../../model/records'

/**
 * Finds the linked cells of the active column, picks a free column to the right of the selection
 * and writes there one formula per linked row. A heading is added when the source column has one,
 * and the column is fitted to its content if no write was refused.
 */
const MOST_ROWS = 2000

export function insertField(ctl: SheetController, key: string): void {
  const { book, sheet, calc } = ctl
  const { c } = ctl.sel.active
  const { top, bottom, right } = clippedRange(ctl)
  const hidden = ctl.filteredOf()
  const rows = span(top, Math.min(bottom, top + MOST_ROWS)).filter(
    r => sheet.cell(r, c)?.dt && !hidden.has(r),
  )
  if (!rows.length) return
  // Only the linked rows must be free: with links in A2:A5 and something in B3, the formulas go to
  // column C.
  const to = span(Math.max(right, c) + 1, MAX_COLS - 1).find(col => rows.every(r => !sheet.cell(r, col)))
  if (to === undefined) return

  const above = rows[0] - 1
  // There is a heading to follow only if a row lies above the first link and the target cell in it
  // is empty.
  const heading = above >= 0 && !sheet.cell(above, to) ? sheet.cell(above, c) : undefined
  // A linked cell or a number above the links is data, not a title.
  const isTitled = heading && !heading.dt && typeof calc.value(sheet, above, c) === 'string'
  const label = tr(labelOf(sheet.cell(rows[0], c)!.dt!, key))
  const fmt = FIELD_FORMATS.get(key)
  const { refusals } = ctl.protection
  book.transact(() => {
    if (isTitled) book.setCell(sheet, above, to, { v: label, s: heading.s })
    for (const r of rows) {
      // Quotes inside the key are doubled, as a string in a formula requires; otherwise they would
      // end it early.
      const f = `=FIELDVALUE(${cellName(r, c)},"${key.replaceAll('"', '""')}")`
      book.setCell(sheet, r, to, { f, ...(fmt && { s: { fmt } }) })
    }
  })
  if (ctl.protection.refusals === refusals && actionAllowed(sheet, 'formatColumns'))
    ctl.cmd.resize('cols', [to], 'auto')
}
