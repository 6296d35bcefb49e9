// Conditional formats go along where cells are filled, or only their looks are painted, as they do with copies.

import { type SheetController, span } from '../../commands'
import { pasteCond } from '../../model/condCopies'
import { actionAllowed } from '../../model/protection'
import type { CellRange, CondRule } from '../../model/records'

/** Gives `target` the rules that `from` has among `rules`, but for rows that a filter keeps apart. */
export function copyColours(
  ctl: SheetController,
  rules: readonly CondRule[] | undefined,
  from: CellRange,
  target: CellRange,
): void {
  const { book, sheet } = ctl
  const isFiltered = [...ctl.filteredOf()].some(r => r >= target.top && r <= target.bottom)
  if (isFiltered || !actionAllowed(sheet, 'formatCells')) return
  const copied = { rows: span(from.top, from.bottom), left: from.left, width: from.right - from.left + 1 }
  pasteCond(book, rules, copied, sheet, target)
}
