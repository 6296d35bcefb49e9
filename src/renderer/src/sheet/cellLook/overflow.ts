// The room that a text finds beside its cell, on the grid as on paper.

import type { Evaluator } from '../model/evaluator'
import { MAX_COLS } from '../model/records'
import { isFilled } from '../model/regions'
import type { Sheet } from '../model/workbook'

/** Columns that a text may take beside its own. */
export const MOST_COLUMNS = 60

/** Holds nothing, shows no spilled value and lies in no merged area. */
export function isFree(
  { sheet, calc }: { sheet: Sheet; calc: Pick<Evaluator, 'isSpilled'> },
  r: number,
  c: number,
): boolean {
  if (c < 0 || c >= MAX_COLS || isFilled(sheet.cell(r, c))) return false
  return !sheet.mergeAt(r, c) && !calc.isSpilled(sheet, r, c)
}
