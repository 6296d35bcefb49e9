// Lists: which cells a command on records acts on.

import { cellCount } from '../model/address'
import { type CellRange, MAX_ROWS } from '../model/records'
import { currentRegion, isFilled, storedIn } from '../model/regions'
import { dataRows } from '../model/tables'
import { withoutTotals } from '../model/totals'
import type { SheetController } from './controller'
import { clippedRange } from './selection'

/** The filled block around a single cell, else the selection. */
export function regionHere(ctl: SheetController): CellRange {
  const { active, range } = ctl.sel
  return cellCount(range) === 1 ? currentRegion(ctl.sheet, active.r, active.c) : clippedRange(ctl)
}

/** The active cell's table or region without its totals; outside tables what is selected, if it is more than a cell. */
export function listHere(ctl: SheetController, region?: CellRange): CellRange {
  const { book, sheet, sel } = ctl
  const table = sheet.tableAt(sel.active.r, sel.active.c)?.[1]
  if (table) return { ...table.range, bottom: dataRows(table).bottom }
  const isSelected = !region && cellCount(sel.range) > 1
  return isSelected ? regionHere(ctl) : withoutTotals(book, sheet, region ?? regionHere(ctl))
}

/** The rows of the first list in a column that is selected whole: titles above it and other cells below are none of it. */
function listRows({ book, sheet, sel }: SheetController, selected: CellRange): CellRange {
  const { c } = sel.active
  if (sel.range.top > 0 || sel.range.bottom < MAX_ROWS - 1) return selected
  let end = -1
  for (const [r, , cell] of storedIn(sheet, { ...selected, left: c, right: c })) {
    if (r <= end || !isFilled(cell)) continue
    const { top, bottom } = withoutTotals(book, sheet, currentRegion(sheet, r, c))
    if (top < bottom) return { ...selected, top, bottom }
    end = bottom
  }
  return selected
}

/** What is selected of a list, and the records that it belongs to: the same where nothing else stands beside it. */
export function recordsHere(ctl: SheetController): { selected: CellRange; whole: CellRange } {
  const { sheet, sel } = ctl
  const selected = listRows(ctl, listHere(ctl))
  const isRegion = cellCount(sel.range) === 1 && !sheet.peek('tables')?.size
  if (isRegion || sheet.tableAt(sel.active.r, sel.active.c)) return { selected, whole: selected }
  // Beside a table, notes on its records stand outside it.
  const region = currentRegion(sheet, Math.max(sel.active.r, selected.top), sel.active.c, true)
  const left = Math.min(selected.left, region.left)
  const right = Math.max(selected.right, region.right)
  const beside = [
    { ...selected, left, right: selected.left - 1 },
    { ...selected, left: selected.right + 1, right },
  ]
  const isPart = beside.some(part => storedIn(sheet, part).some(([, , cell]) => isFilled(cell)))
  return { selected, whole: isPart ? { ...selected, left, right } : selected }
}

const CHOICES = [
  { value: 'whole', label: 'السجلات كاملة' },
  { value: 'selected', label: 'التحديد وحده' },
] as const

/**
 * Runs a command that changes records: at once, or where other data stands beside the selection after the user has said
 * which is meant. The cells are read when it runs, as other devices may have moved them meanwhile.
 */
export function withRecords(
  ctl: SheetController,
  { title, question }: { title: string; question: string },
  run: (what: 'whole' | 'selected') => unknown,
): unknown {
  const { sheet } = ctl
  const { selected, whole } = recordsHere(ctl)
  if (whole === selected) return run('whole')
  const ask = async () => {
    const field = { name: 'what', label: question, options: CHOICES, value: 'whole' }
    const answer = await ctl.dialogs.form(title, [field], 'متابعة')
    if (answer && ctl.sheet === sheet) await run(answer.what === 'selected' ? 'selected' : 'whole')
  }
  void ask()
}
