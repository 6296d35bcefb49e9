// Empty cells that carry formatting past a sheet's data.

import { cellName, unkey } from '../model/address'
import type { Evaluator } from '../model/evaluator'
import type { CellKey } from '../model/records'
import { finish, STEP, type Steps } from '../model/slices'
import type { Sheet, Workbook } from '../model/workbook'
import { holdsData } from './statistics'

export interface UnusedFormatting {
  count: number
  keys: CellKey[]
  /** The corner of what is used. */
  end: string
}

/** The cells that a formula spills into are stored as empty, but their formatting is in use. */
export function* unusedFormatting(sheet: Sheet, calc: Evaluator): Steps<UnusedFormatting> {
  let [row, col] = [-1, -1]
  const reach = (r: number, c: number) => {
    row = Math.max(row, r)
    col = Math.max(col, c)
  }
  const empty: CellKey[] = []
  let read = 0
  for (const [k, cell] of sheet.cells.entries()) {
    if (holdsData(cell) || cell.note || cell.link) reach(...unkey(k))
    else if (!cell.dt) empty.push(k)
    if (++read % STEP === 0) yield
  }
  for (const { range } of sheet.peek('tables')?.values() ?? []) reach(range.bottom, range.right)
  const keys: CellKey[] = []
  for (const k of empty) {
    const [r, c] = unkey(k)
    if ((r > row || c > col) && !calc.isSpilled(sheet, r, c)) keys.push(k)
    if (++read % STEP === 0) yield
  }
  return { count: keys.length, keys, end: cellName(Math.max(0, row), Math.max(0, col)) }
}

/** Returns how many were found. */
export function clearUnusedFormatting(book: Workbook, sheet: Sheet, calc: Evaluator): number {
  const { count, keys } = finish(unusedFormatting(sheet, calc))
  book.needRoom(count)
  book.transact(() => {
    for (const k of keys) book.setCell(sheet, ...unkey(k), null)
  })
  return count
}
