// PivotCharts: ordinary charts whose range is a PivotTable's output.

import { rangeName } from '../model/address'
import type { CellRange, PivotDef, Sheet, Workbook } from '../model/records'
import { changeObjects, stackOf } from '../objects'

/** The output without its grand totals, which would dwarf the rest and double a stack; but of two rows at least. */
export function chartRange({ rowGrand, colGrand, cols, values }: PivotDef, out: CellRange): string {
  const bottom = Math.max(out.top + 1, out.bottom - (rowGrand === false ? 0 : 1))
  const totals = cols.length && colGrand !== false ? values.length : 0
  return rangeName({ ...out, bottom, right: Math.max(out.left + 1, out.right - totals) })
}

/** A chart that kept its range would miss new rows, or draw the grand total as one of them. */
export function moveCharts(book: Workbook, sheet: Sheet, before: PivotDef, after: PivotDef): void {
  if (!before.out || !after.out) return
  const from = chartRange(before, before.out)
  const range = chartRange(after, after.out)
  if (range === from) return
  const changes = stackOf(sheet).flatMap(([id, { chart }]) =>
    chart?.range === from ? [[id, { chart: { ...chart, range } }] as const] : [],
  )
  changeObjects(book, sheet, changes)
}
