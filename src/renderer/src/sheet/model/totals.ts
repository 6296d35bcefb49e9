// Totals under a list: rows that sum its records up, and are none themselves.

import { inRange } from './address'
import type { CellRange } from './records'
import { formulaRefs, rewriteRefs } from './references'
import { storedIn } from './regions'
import { structuredRange } from './tables'
import type { Sheet, Workbook } from './workbook'

/** The cells of this sheet that a formula in one of its cells reads. */
export function rangesOf(book: Workbook, sheet: Sheet, r: number, c: number, formula: string): CellRange[] {
  const ranges: CellRange[] = []
  rewriteRefs(formula, reference => {
    const { context = [], range } = reference
    const { top, left, bottom, right } = range
    const isHere =
      !context.length || (context.length === 1 && context[0].toLowerCase() === sheet.name.toLowerCase())
    if (isHere && typeof top === 'number' && typeof left === 'number')
      ranges.push({ top, left, bottom: bottom ?? top, right: right ?? left })
    return reference
  })
  for (const { text, named } of formulaRefs(formula, true)) {
    const found = named && structuredRange(book, text, { sheet, r, c })
    if (found && found.sheet === sheet) ranges.push(found.range)
  }
  return ranges
}

/** Totals, shares of them, taxes: more rows than these under a list are records. */
const MOST_TOTALS = 10

/** Whether the row holds formulas, and no number that somebody typed. */
function isWorkedOut(sheet: Sheet, region: CellRange, r: number): boolean {
  const cells = storedIn(sheet, { ...region, top: r, bottom: r })
  return cells.some(([, , { f }]) => f) && cells.every(([, , { f, v }]) => f || typeof v !== 'number')
}

/** Whether a formula of the row reads its whole column above, and the one above it does not do the same. */
function sumsUp(book: Workbook, sheet: Sheet, region: CellRange, r: number): boolean {
  const readsAbove = (row: number, c: number, f: string) =>
    rangesOf(book, sheet, row, c, f).some(
      range => inRange(range, row - 1, c) && range.top <= region.top + 1 && range.bottom === row - 1,
    )
  return storedIn(sheet, { ...region, top: r, bottom: r }).some(
    ([, c, { f }]) => f && readsAbove(r, c, f) && !readsAbove(r - 1, c, sheet.cell(r - 1, c)?.f ?? ''),
  )
}

/** The list without the totals in its last rows: those stay where they are when it is sorted or filtered. */
export function withoutTotals(book: Workbook, sheet: Sheet, region: CellRange): CellRange {
  const { top, bottom } = region
  let end = bottom
  for (let r = bottom; r > top + 2 && r > bottom - MOST_TOTALS && isWorkedOut(sheet, region, r); r--) {
    if (sumsUp(book, sheet, region, r)) end = r - 1
  }
  return { ...region, bottom: end }
}
