// The room that a text finds beside its cell, on the grid as on paper.

import type { Evaluator } from '../model/evaluator'
import { MAX_COLS } from '../model/records'
import { isFilled } from '../model/regions'
import type { Sheet } from '../model/workbook'
import type { sheetLooks } from './layers'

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

interface LookedAt {
  sheet: Sheet
  calc: Pick<Evaluator, 'isSpilled'>
  lookAt: ReturnType<typeof sheetLooks>
}

/** The last of the free cells that a title centred across them has for itself, up to `end`. */
export function lastAcross(cells: LookedAt, r: number, c: number, end = c + MOST_COLUMNS - 1): number {
  const { sheet, lookAt } = cells
  const joins = (next: number) =>
    isFree(cells, r, next) && lookAt(r, next, sheet.cell(r, next)?.s)?.ha === 'centerContinuous'
  let last = c
  while (last < end && joins(last + 1)) last++
  return last
}

/** The cell with the free ones that its text needs on the side where it runs out: `step` is 1 for those that follow. */
export function runningOut<Box extends { w: number }>(
  cells: LookedAt,
  { r, c, box }: { r: number; c: number; box: Box },
  step: 1 | -1,
  needed: number,
  boxOver: (left: number, right: number) => Box,
): Box {
  let reach = box
  for (
    let to = c + step;
    reach.w < needed && Math.abs(to - c) <= MOST_COLUMNS && isFree(cells, r, to);
    to += step
  )
    reach = boxOver(Math.min(c, to), Math.max(c, to))
  return reach
}
