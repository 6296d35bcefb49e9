// Conditional formats go along where cells are filled, or only their looks are painted, as they do with copies. Where they are
// filled, so does what may be typed in them.

import { type SheetController, span } from '../../commands'
import { type CopiedCells, pasteCond, pasteValidations } from '../../model/copiedRules'
import { actionAllowed } from '../../model/protection'
import type { CellRange, CondRule } from '../../model/records'

const cellsOf = ({ top, left, bottom, right }: CellRange): CopiedCells => ({
  rows: span(top, bottom),
  left,
  width: right - left + 1,
})

const isFiltered = (ctl: SheetController, { top, bottom }: CellRange): boolean =>
  [...ctl.filteredOf()].some(r => r >= top && r <= bottom)

/** Gives `target` the rules that `from` has among `rules`, but for rows that a filter keeps apart. */
export function copyColours(
  ctl: SheetController,
  rules: readonly CondRule[] | undefined,
  from: CellRange,
  target: CellRange,
): void {
  const { book, sheet } = ctl
  if (isFiltered(ctl, target) || !actionAllowed(sheet, 'formatCells')) return
  pasteCond(book, rules, cellsOf(from), sheet, target)
}

/** Where only some rows of a pattern have a rule, each of its copies needs one of its own: thousands would slow the sheet. */
const MOST_ENTRY_RULES = 200

/** What may be typed in the cells, on the same terms. */
export function copyEntryRules(ctl: SheetController, from: CellRange, target: CellRange): void {
  const { book, sheet } = ctl
  if (!isFiltered(ctl, target)) pasteValidations(book, sheet, cellsOf(from), sheet, target, MOST_ENTRY_RULES)
}
