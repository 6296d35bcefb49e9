// Named columns: those of a loaded table that the user's formulas, PivotTables and charts read.

import { seriesCells } from '../charts'
import { inRange, overlaps, unkey } from '../model/address'
import type { Evaluator } from '../model/evaluator'
import { namesOf } from '../model/names'
import { type CellRange, MAX_COLS, MAX_ROWS } from '../model/records'
import { countsFromCell, rewriteRefs } from '../model/references'
import type { Sheet, Workbook } from '../model/workbook'
import { stackOf } from '../objects'
import { pivotSource, pivotsOf, sourceColumns } from '../pivot'

/** What PivotTables and charts on the sheet `here` read of the workbook. */
function drawnCells(book: Workbook, calc: Evaluator, here: Sheet): { sheet: Sheet; range: CellRange }[] {
  const pivots = pivotsOf(here).flatMap(({ def }) => {
    const source = pivotSource(book, here, def.source)
    if (!source) return []
    const { sheet, range, headers } = source
    // The indexes count from the source's left edge: index 2 in a source that starts at column 3
    // is column 5. Each column becomes a range of its own, so that unread columns between them are
    // not named.
    const columns = sourceColumns(def, headers).map(col => range.left + col)
    return columns.map(c => ({ sheet, range: { ...range, left: c, right: c } }))
  })
  const charts = stackOf(here).flatMap(([, { chart }]) =>
    ((chart && seriesCells(book, calc, here, chart)) ?? []).flatMap(
      ({ name = [], categories, values, sizes = [] }) => [...name, ...categories.flat(), ...values, ...sizes],
    ),
  )
  return [...pivots, ...charts]
}

/** Columns of the sheet. Formulas in `loaded` columns of the table, as in its totals, are not the user's. */
export function namedColumns(
  book: Workbook,
  calc: Evaluator,
  sheet: Sheet,
  table: CellRange,
  loaded: ReadonlySet<number>,
): ReadonlySet<number> {
  const named = new Set<number>()
  const add = (left: number, right: number) => {
    // Clipped to the table: for a table over columns 2 to 5, a reference to 0 to 3 names 2 and 3.
    for (let c = Math.max(left, table.left); c <= Math.min(right, table.right); c++) named.add(c)
  }
  // Used only to visit the references: each is returned as it was, and the resulting text is
  // dropped.
  const read = (formula: string, here: Sheet | null) =>
    rewriteRefs(formula, reference => {
      const { context = [], range } = reference
      // More than one context name gives false, which matches no sheet, so such a reference names
      // nothing.
      const on = context.length ? context.length === 1 && book.sheetByName(context[0]) : here
      const { top, left, bottom, right } = range
      // A missing edge means the reference is open on that side, so whole columns reach the
      // table's rows.
      const isBeside = (top ?? 0) > table.bottom || (bottom ?? MAX_ROWS) < table.top
      if (on !== sheet || isBeside) return reference
      add(left ?? 0, right ?? MAX_COLS)
      return reference
    })
  for (const here of book.sheets()) {
    for (const [k, { f }] of here.cells.entries()) {
      if (!f) continue
      const [r, c] = unkey(k)
      // A formula in a loaded column still counts when it stands above or below the table.
      if (here !== sheet || !loaded.has(c) || !inRange(table, r, c)) read(f, here)
    }
    // `add` looks at columns alone, so the rows have to be compared here.
    for (const { sheet: on, range } of drawnCells(book, calc, here))
      if (on === sheet && overlaps(range, table)) add(range.left, range.right)
  }
  for (const { ref, scope } of Object.values(namesOf(book))) {
    const formula = ref.startsWith('=') ? ref : `=${ref}`
    // Without a scope there is no sheet to fall back on, and only references that name their sheet
    // can match.
    if (!countsFromCell(formula)) read(formula, scope ? book.sheet(scope) : null)
  }
  return named
}
