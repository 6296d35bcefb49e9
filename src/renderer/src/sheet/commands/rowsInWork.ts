// The rows of a filtered list that are being worked in: they stay in sight, whatever the filters say of them, until another
// row or another filter is chosen, and wherever others move them.

import { trWith } from '../../i18n'
import { keepInView } from '../model/lists/filteredRows'
import { MAX_COLS } from '../model/records'
import { filledIn } from '../model/regions'
import type { Sheet } from '../model/workbook'
import type { SheetController } from './controller'
import { rangesOf, span } from './selection'

/** Whether somebody typed something into the row. */
const hasEntries = (sheet: Sheet, r: number) =>
  filledIn(sheet, { top: r, bottom: r, left: 0, right: MAX_COLS - 1 }).some(([, , { f }]) => !f)

interface Kept {
  sheet: Sheet
  rows: ReadonlySet<number>
  isNew: boolean
}

export class RowsInWork {
  #kept: Kept | null = null

  constructor(private readonly ctl: SheetController) {}

  /** Called before an entry, or before rows are inserted there. */
  keep(sheet: Sheet, r: number, inserted = 0): void {
    const rows = inserted ? span(r, r + inserted - 1) : [r]
    if (inserted || !this.#has(sheet, rows)) this.#begin(sheet, rows, !!inserted)
  }

  /** Called before a command changes cells of the selection. */
  keepSelected(): void {
    const { ctl } = this
    const { sheet, sel } = ctl
    if (!sheet.field('filter')) return
    const hidden = ctl.filteredOf()
    const { row } = sheet.usedEnd()
    const selected = rangesOf(sel).flatMap(({ top, bottom }) => span(top, Math.min(bottom, row)))
    // The selection may begin at a hidden row, whose cells stay as they are.
    const rows = [sel.active.r, ...selected].filter(r => !hidden.has(r))
    if (!this.#has(sheet, rows)) this.#begin(sheet, rows, false)
  }

  /** The same for a row that stands again, and that the filters hide by now. */
  keepReturned(sheet: Sheet, r: number): void {
    this.end()
    this.#keep({ sheet, rows: new Set([r]), isNew: true })
  }

  /** Others have moved them; `to` answers null for a row that is gone. */
  follow(sheet: Sheet, to: (r: number) => number | null): void {
    const kept = this.#kept
    if (kept?.sheet === sheet)
      this.#keep({ ...kept, rows: new Set([...kept.rows].flatMap(r => to(r) ?? [])) })
  }

  /** The filters decide about all rows again. */
  end(): void {
    if (this.#kept) keepInView(this.#kept.sheet, this.ctl.calc, null)
    this.#kept = null
  }

  /** Called after every choice of a cell. */
  leave(): void {
    const { ctl } = this
    const kept = this.#kept
    if (!kept || this.#has(ctl.sheet, [ctl.sel.active.r])) return
    this.end()
    const { sheet, rows, isNew } = kept
    if (!isNew) return
    const hidden = ctl.filteredOf(sheet)
    const gone = [...rows].filter(r => hidden.has(r))
    const saved = gone.find(r => hasEntries(sheet, r))
    if (saved !== undefined) ctl.toast(trWith('حُفظ السجل في الصف {0}، وتخفيه التصفية', saved + 1))
    else if (gone.length) ctl.toast(trWith('بقي الصف {0} فارغًا، وتخفيه التصفية', gone[0] + 1))
  }

  #has(sheet: Sheet, rows: readonly number[]): boolean {
    const kept = this.#kept
    return kept?.sheet === sheet && rows.every(r => kept.rows.has(r))
  }

  #begin(sheet: Sheet, rows: readonly number[], isInserted: boolean): void {
    const list = sheet.field('filter')?.range
    if (!list || !rows.length || this.ctl.filteredOf(sheet).has(rows[0])) return
    this.end()
    this.#keep({ sheet, rows: new Set(rows), isNew: isInserted || rows[0] > list.bottom })
  }

  #keep(kept: Kept): void {
    this.#kept = kept
    keepInView(kept.sheet, this.ctl.calc, kept.rows)
  }
}
