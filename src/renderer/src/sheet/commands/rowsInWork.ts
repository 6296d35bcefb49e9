// The rows of a filtered list that are being worked in: they stay in sight, whatever the filters say of them, until another
// one is chosen.

import { trWith } from '../../i18n'
import { keepInView, type RowSpan } from '../model/lists/filteredRows'
import { MAX_COLS } from '../model/records'
import { filledIn } from '../model/regions'
import type { Sheet } from '../model/workbook'
import type { SheetController } from './controller'
import { span } from './selection'

const isWithin = ({ top, bottom }: RowSpan, r: number) => r >= top && r <= bottom

/** Whether somebody typed something into the row. */
const hasEntries = (sheet: Sheet, r: number) =>
  filledIn(sheet, { top: r, bottom: r, left: 0, right: MAX_COLS - 1 }).some(([, , { f }]) => !f)

export class RowsInWork {
  #kept: { sheet: Sheet; rows: RowSpan; isNew: boolean } | null = null

  constructor(private readonly ctl: SheetController) {}

  /** Called before an entry, or before rows are inserted there. */
  keep(sheet: Sheet, r: number, inserted = 0): void {
    const list = sheet.field('filter')?.range
    const isKept = !inserted && this.#kept?.sheet === sheet && isWithin(this.#kept.rows, r)
    if (!list || isKept || this.ctl.filteredOf(sheet).has(r)) return
    this.#end()
    const rows = { top: r, bottom: r + Math.max(1, inserted) - 1 }
    this.#kept = { sheet, rows, isNew: !!inserted || r > list.bottom }
    keepInView(sheet, this.ctl.calc, rows)
  }

  #end(): void {
    if (this.#kept) keepInView(this.#kept.sheet, this.ctl.calc, null)
    this.#kept = null
  }

  /** Called after every choice of a cell. */
  leave(): void {
    const { ctl } = this
    const kept = this.#kept
    if (!kept || (kept.sheet === ctl.sheet && isWithin(kept.rows, ctl.sel.active.r))) return
    this.#end()
    const { sheet, rows, isNew } = kept
    const hidden = isNew && ctl.filteredOf(sheet)
    const saved = hidden && span(rows.top, rows.bottom).find(r => hidden.has(r) && hasEntries(sheet, r))
    if (typeof saved === 'number') ctl.toast(trWith('حُفظ السجل في الصف {0}، وتخفيه التصفية', saved + 1))
  }
}
