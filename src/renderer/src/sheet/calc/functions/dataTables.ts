// Data tables: each cell is a formula worked out again with other values in its input cells.

import { parseRange } from '../../model/address'
import type { CellValue } from '../../model/records'
import { overrideKey } from '../assumptions'
import type { Call } from '../call'
import { fail } from '../define'
import { ERR } from '../values'

/** Tables may read other tables, this many deep. */
const DEEPEST = 3
/**
 * Counts the table cells being worked out inside one another, across all calls; at `DEEPEST` the
 * next one gives a reference error, which also ends a table that reads itself.
 */
let depth = 0

export function dataTableValue({ engine, place }: Call): CellValue {
  const { cells, row, col } = place
  engine.noteTopic('names')
  const table = cells.sheet
    .field('dataTables')
    ?.find(({ range }) => row > range.top && row <= range.bottom && col > range.left && col <= range.right)
  if (!table || depth >= DEEPEST) return fail(ERR.ref)
  const { range, rowInput, colInput } = table
  const overrides = new Map<string, CellValue>()
  const assume = (input: string | undefined, r: number, c: number) => {
    const cell = input && parseRange(input)
    if (cell) overrides.set(overrideKey(cells.sheet, cell.top, cell.left), engine.valueAt(cells, r, c))
    return !!cell
  }
  const hasRow = assume(rowInput, range.top, col)
  const hasCol = assume(colInput, row, range.left)
  if (!hasRow && !hasCol) return fail(ERR.ref)
  // With both inputs the formula is the one in the corner; with only a row input it stands in the
  // left column of this row, with only a column input in the top row of this column.
  const r = hasCol ? range.top : row
  const c = hasRow ? range.left : col
  depth++
  try {
    return engine.suppose(overrides, () => engine.valueAt(cells, r, c))
  } finally {
    // Runs after a failure too; otherwise later tables would reach the limit too soon.
    depth--
  }
}
