// PivotCharts: ordinary charts whose range is a PivotTable's output.

import { rangeName } from '../model/address'
import type { CellRange, PivotDef, Sheet, Workbook } from '../model/records'
import { changeObjects, stackOf } from '../objects'

/** The output without its grand total, but of two rows at least. */
export const chartRange = ({ rowGrand }: PivotDef, out: CellRange): string =>
  rangeName({ ...out, bottom: Math.max(out.top + 1, out.bottom - (rowGrand === false ? 0 : 1)) })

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
