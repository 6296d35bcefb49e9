// The room that a text finds beside its cell, on the grid as on paper.

import type { Evaluator } from '../model/evaluator'
import { type CellStyle, MAX_COLS } from '../model/records'
import { isFilled } from '../model/regions'
import type { Sheet } from '../model/workbook'
import type { Align } from './fitting'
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

interface Overflow<Box> {
  align: Align
  /** The cell with the free ones that its text needs. */
  reach: Box
}

/**
 * A text runs out on the side on which it ends. Beside the sheet's first column there is nothing: a text that nobody has
 * aligned stands at the other side there, if all of it has room.
 */
export function runningOut<Box extends { w: number }>(
  cells: Pick<LookedAt, 'sheet' | 'calc'>,
  { r, c, box, look }: { r: number; c: number; box: Box; look?: CellStyle },
  align: Align,
  needed: number,
  boxOver: (left: number, right: number) => Box,
): Overflow<Box> {
  const reachOn = (step: 1 | -1): Box => {
    let reach = box
    for (
      let to = c + step;
      reach.w < needed && Math.abs(to - c) <= MOST_COLUMNS && isFree(cells, r, to);
      to += step
    )
      reach = boxOver(Math.min(c, to), Math.max(c, to))
    return reach
  }
  const [before, after] = cells.sheet.field('rtl')
    ? (['right', 'left'] as const)
    : (['left', 'right'] as const)
  if (c === 0 && align === after && !look?.ha) {
    const reach = reachOn(1)
    if (reach.w >= needed) return { align: before, reach }
  }
  return { align, reach: reachOn(align === before ? 1 : -1) }
}
