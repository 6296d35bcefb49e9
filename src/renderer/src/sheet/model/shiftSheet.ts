// Shifting a sheet: its cells, sizes and merges go where a shift leads them, and all formulas follow.

import type * as Y from 'yjs'
import { CellSet } from './cellSet'
import { fileSheetAfter } from './fileLines'
import { sameValue } from './plain'
import type { CellKey, CellRecord, RowProps } from './records'
import { besideOf, moveEntries, type Shift, shiftIndex, shiftKey, shiftLine, shiftMerge } from './shift'
import { finish, STEP, type Steps } from './slices'
import { shifted } from './together/carried'
import { putMoved, recordIn } from './together/renewal'
import type { MovedCells, Sheet, Workbook } from './workbook'

/** The cells of the sheet as a shift writes them: on a large one, to read that takes as long as the writing. */
export interface ShiftPlan extends MovedCells {
  shift: Shift
}

/** Every cell that moves is written, even where it meets its like: then other devices can tell what the move knew. */
export function* planShift(sheet: Sheet, shift: Shift): Steps<ShiftPlan> {
  const { cells } = sheet
  const items: Y.Item[] = []
  const plan: ShiftPlan = { shift, sheet, keys: [], records: [], from: [], items }
  const put = (k: CellKey, record: CellRecord | null, item: Y.Item) => {
    plan.keys.push(k)
    plan.records.push(record)
    plan.from.push(item.parentSub!)
    items.push(item)
  }
  const changed: Y.Item[] = []
  const filled = new CellSet()
  let read = 0
  for (const [k, item] of cells._map) {
    if (++read % STEP === 0) yield read / cells._map.size
    if (item.deleted) continue
    const record = recordIn(item)
    const to = shiftKey(k, shift)
    const next = to === null ? record : shifted(record, sheet, sheet, shift)
    if (to === k && next === record) continue
    changed.push(item)
    if (to === null) continue
    put(to, next, item)
    filled.add(to)
  }
  for (const [i, item] of changed.entries()) {
    if (i % STEP === STEP - 1) yield
    if (!filled.has(item.parentSub!)) put(item.parentSub!, null, item)
  }
  return plan
}

/** Cells, sizes and merges of the sheet, and the formulas of every sheet. */
export function shiftSheet(
  book: Workbook,
  sheet: Sheet,
  shift: Shift,
  plan: ShiftPlan = finish(planShift(sheet, shift)),
): void {
  putMoved(plan, book.mostReplaced)
  shiftAround(book, sheet, shift)
}

/** A record of a sorted list that is hidden is so where it goes. Heights go as what is beside the list. */
function shiftRows({ rows }: Sheet, shift: Shift): void {
  const next = new Map<string, RowProps>()
  const put = (k: string, props: RowProps, by: Shift) => {
    const to = Object.keys(props).length ? shiftIndex(Number(k), by) : null
    if (to !== null) next.set(String(to), { ...next.get(String(to)), ...props })
  }
  rows.forEach(({ hidden, lvl, ...rest }, k) => {
    put(k, rest, besideOf(shift))
    put(k, { ...(hidden && { hidden }), ...(lvl && { lvl }) }, shift)
  })
  for (const k of [...rows.keys()]) if (!next.has(k)) rows.delete(k)
  for (const [k, props] of next) if (!sameValue(rows.get(k), props)) rows.set(k, props)
}

/** All of that but the cells of the sheet itself. */
export function shiftAround(book: Workbook, sheet: Sheet, shift: Shift): void {
  if (shift.beside) shiftRows(sheet, shift)
  else moveEntries<unknown>(sheet[shift.axis] as Y.Map<unknown>, (k, props) => shiftLine(k, props, shift))
  moveEntries(sheet.merges, (k, span) => shiftMerge(k, span, shift))
  for (const other of book.sheets()) {
    if (other !== sheet) moveEntries(other.cells, (k, record) => [k, shifted(record, sheet, other, shift)])
  }
  const from = sheet.field('fromFile')
  if (from) sheet.map.set('fromFile', fileSheetAfter(from, shift))
}
