// PivotCharts: ordinary charts whose range is a PivotTable's output.

import { holds, parseRange, quoted, rangeName, splitAreas, splitReference } from '../model/address'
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

type Written = PivotDef & { out: CellRange }

/** What a range of a sheet is once the output has more rows, or less: it reaches to the last record or the grand total as before. */
function followingRows(book: Workbook, sheet: Sheet, before: Written, after: Written) {
  const rows = new Map([
    [before.out.bottom, after.out.bottom],
    [charted(before, before.out).bottom, charted(after, after.out).bottom],
  ])
  const rowOf = (r: number) => rows.get(r) ?? r
  const follow = (area: string, here: Sheet): string => {
    const { sheet: name, range } = splitReference(area)
    const found = (name === null ? here : book.sheetByName(name)) === sheet && parseRange(range)
    if (!found || !holds(before.out, found)) return area
    return `${name === null ? '' : quoted(name)}${rangeName({ ...found, top: rowOf(found.top), bottom: rowOf(found.bottom) })}`
  }
  return (text: string, here: Sheet) =>
    splitAreas(text)
      .map(area => follow(area, here))
      .join(',')
}

/** A chart that kept its range would miss new rows, or draw the grand total as one of them. */
export function moveCharts(book: Workbook, sheet: Sheet, before: PivotDef, after: PivotDef): void {
  if (!before.out || !after.out) return
  const [was, now] = [before, after] as Written[]
  const whole = rangeName(charted(was, was.out))
  const { range, parts } = pivotChart(sheet, now, now.out)
  const follow = followingRows(book, sheet, was, now)
  const moved = (chart: ChartDef, here: Sheet): ChartDef => {
    if (chart.series) return chart
    if (here === sheet && chart.range === whole) return { ...chart, range, ...(chart.parts && { parts }) }
    // One that begins below the headings shows chosen rows.
    if (parseRange(splitReference(splitAreas(chart.range)[0]).range)?.top !== was.out.top) return chart
    const own = chart.parts && {
      ...chart.parts,
      labels: follow(chart.parts.labels, here),
      leftOut: follow(chart.parts.leftOut, here),
    }
    return { ...chart, range: follow(chart.range, here), ...(own && { parts: own }) }
  }
  for (const here of book.sheets()) {
    const changes = stackOf(here).flatMap(([id, { chart }]) => {
      const next = chart && moved(chart, here)
      return !next || sameValue(next, chart) ? [] : [[id, { chart: next }] as const]
    })
    changeObjects(book, here, changes)
  }
}
