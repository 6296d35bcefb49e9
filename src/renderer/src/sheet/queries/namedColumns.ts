// Named columns: those of a loaded table from whose cells the user's formulas count.

import { inRange, unkey } from '../model/address'
import { namesOf } from '../model/names'
import { type CellRange, MAX_COLS, MAX_ROWS } from '../model/records'
import { countsFromCell, rewriteRefs } from '../model/references'
import type { Sheet, Workbook } from '../model/workbook'

/** Columns of the sheet. Formulas in `loaded` columns of the table, as in its totals, are not the user's. */
export function namedColumns(
  book: Workbook,
  sheet: Sheet,
  table: CellRange,
  loaded: ReadonlySet<number>,
): ReadonlySet<number> {
  const named = new Set<number>()
  const read = (formula: string, here: Sheet | null) =>
    rewriteRefs(formula, reference => {
      const { context = [], range } = reference
      const on = context.length ? context.length === 1 && book.sheetByName(context[0]) : here
      const { top, left, bottom, right } = range
      const isBeside = (top ?? 0) > table.bottom || (bottom ?? MAX_ROWS) < table.top
      if (on !== sheet || isBeside) return reference
      const end = Math.min(right ?? MAX_COLS, table.right)
      for (let c = Math.max(left ?? 0, table.left); c <= end; c++) named.add(c)
      return reference
    })
  for (const here of book.sheets()) {
    for (const [k, { f }] of here.cells.entries()) {
      if (!f) continue
      const [r, c] = unkey(k)
      if (here !== sheet || !loaded.has(c) || !inRange(table, r, c)) read(f, here)
    }
  }
  for (const { ref, scope } of Object.values(namesOf(book))) {
    const formula = ref.startsWith('=') ? ref : `=${ref}`
    if (!countsFromCell(formula)) read(formula, scope ? book.sheet(scope) : null)
  }
  return named
}
