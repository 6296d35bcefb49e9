// PivotCharts: ordinary charts whose range is a PivotTable's output.

import { rangeName } from '../model/address'
import { sameValue } from '../model/plain'
import type { CellRange, ChartDef, PivotDef } from '../model/records'
import type { Sheet, Workbook } from '../model/workbook'
import { changeObjects, stackOf } from '../objects'

/** The output without its grand totals, which would dwarf the rest and double a stack; but of two rows at least. */
function charted({ rowGrand, colGrand, cols, values }: PivotDef, out: CellRange): CellRange {
  const bottom = Math.max(out.top + 1, out.bottom - (rowGrand === false ? 0 : 1))
  const totals = cols.length && colGrand !== false ? values.length : 0
  return { ...out, bottom, right: Math.max(out.left + 1, out.right - totals) }
}

/** Lines that add up those of a group have no label of their own in the second column, or stand above them unindented. */
function groupTotals(
  sheet: Sheet,
  { rows, layout, subtotals }: PivotDef,
  { top, left, bottom }: CellRange,
): number[] {
  const isCompact = layout === 'compact'
  if (rows.length < 2 || !(isCompact || subtotals)) return []
  const text = (r: number, c: number) => String(sheet.cell(r, c)?.v ?? '')
  const isTotal = (r: number) => (isCompact ? !/^\s/.test(text(r, left)) : !text(r, left + 1))
  return Array.from({ length: bottom - top }, (_, i) => top + 1 + i).filter(isTotal)
}

/** What a chart of the PivotTable says of its cells, which have been written. */
export function pivotChart(
  sheet: Sheet,
  def: PivotDef,
  out: CellRange,
): Pick<ChartDef, 'range' | 'parts' | 'visibleOnly'> {
  const range = charted(def, out)
  const labels = def.layout === 'compact' ? 1 : Math.max(1, def.rows.length)
  const totals = groupTotals(sheet, def, range).map(r => rangeName({ ...range, top: r, bottom: r }))
  return {
    range: rangeName(range),
    parts: {
      headings: rangeName({ ...range, bottom: range.top }),
      labels: rangeName({ ...range, right: range.left + labels - 1 }),
      leftOut: totals.join(','),
    },
    visibleOnly: true,
  }
}

/** A chart that kept its range would miss new rows, or draw the grand total as one of them. */
export function moveCharts(book: Workbook, sheet: Sheet, before: PivotDef, after: PivotDef): void {
  if (!before.out || !after.out) return
  const from = rangeName(charted(before, before.out))
  const { range, parts } = pivotChart(sheet, after, after.out)
  const changes = stackOf(sheet).flatMap(([id, { chart }]) => {
    if (chart?.range !== from) return []
    const moved = { ...chart, range, ...(chart.parts && { parts }) }
    return sameValue(moved, chart) ? [] : [[id, { chart: moved }] as const]
  })
  changeObjects(book, sheet, changes)
}
