// Tools that describe numbers: their statistics, their frequencies and their ranks.

import { tr, trAs, trWith } from '../../i18n'
import { ascending, isError, sum } from '../calc'
import { type ColumnData, isNumber, type Values } from './columns'
import { criticalT, figure } from './distributions'
import { mean, variance } from './moments'
import { NOT_AVAILABLE, rounded, type ToolCell, type ToolTable } from './table'

/**
 * Used both to write the count row and to find it again in descriptive, so the two must agree, or
 * the count would be replaced by an error too.
 */
const countLabel = () => trAs('العدد', 'Count')

/** Among equally frequent numbers the one that comes first. */
function modeOf(numbers: readonly number[]): ToolCell {
  // A Map keeps the order of first insertion, and the strict comparison below lets the earlier
  // number win a tie: 3, 5, 5, 3 gives 3.
  const counts = new Map<number, number>()
  for (const number of numbers) counts.set(number, (counts.get(number) ?? 0) + 1)
  // Starting from 1 means that numbers occurring once never win, which leaves the mode not
  // available.
  let [mode, most] = [0, 1]
  for (const [number, count] of counts) if (count > most) [mode, most] = [number, count]
  return most > 1 ? rounded(mode) : NOT_AVAILABLE
}

/**
 * Expects at least one number, since the median and the range read entries of the sorted list.
 */
function statisticsOf(numbers: readonly number[], level: number): [string, ToolCell][] {
  const n = numbers.length
  const m = mean(numbers)
  const spread = n > 1 ? variance(numbers) : 0
  const s = Math.sqrt(spread)
  // The median averages two middle entries: indexes 1 and 2 of four numbers, index 2 twice of
  // five.
  const sorted = ascending(numbers)
  const [least, most] = [sorted[0], sorted[n - 1]]
  const moment = (power: number) => sum(numbers.map(number => ((number - m) / s) ** power))
  // For 1, 2, 3, 4 the fourth moment is 3.69, so this gives (24.6 - 27) / 2 = -1.2. The divisor is
  // 0 for two or three numbers, which is why the table asks for more than three.
  const kurtosis = ((n * (n + 1) * moment(4)) / (n - 1) - 3 * (n - 1) ** 2) / ((n - 2) * (n - 3))
  const error = s / Math.sqrt(n)
  return [
    [tr('المتوسط'), rounded(m)],
    [tr('الخطأ المعياري'), rounded(error)],
    [tr('الوسيط'), rounded((sorted[(n - 1) >> 1] + sorted[n >> 1]) / 2)],
    [tr('المنوال'), modeOf(numbers)],
    [tr('الانحراف المعياري'), rounded(s)],
    [tr('تباين العينة'), rounded(spread)],
    [tr('التفلطح'), n > 3 ? rounded(kurtosis) : 0],
    [tr('الالتواء'), n > 2 ? rounded((n * moment(3)) / ((n - 1) * (n - 2))) : 0],
    [tr('المدى'), rounded(most - least)],
    [trAs('الأدنى', 'Minimum'), rounded(least)],
    [trAs('الأعلى', 'Maximum'), rounded(most)],
    [tr('المجموع'), rounded(sum(numbers))],
    [countLabel(), n],
    [trWith('مستوى الثقة ({0}%)', level), n > 1 ? figure(criticalT(level, n - 1) * error) : 0],
  ]
}

/** Two columns for each variable: labels and values. */
export function descriptive({ names, columns, lines }: ColumnData, level: number): ToolTable {
  const blocks = lines.map((numbers, i) => {
    const statistics = statisticsOf(numbers, level)
    // Searched in the full columns, because `lines` holds numbers alone. The first error found
    // speaks for the whole variable.
    const error = columns[i].find(isError)
    // As formulas have it: of cells that failed only the numbers can be counted.
    return error
      ? statistics.map(([label, value]) => [label, label === countLabel() ? value : error.message])
      : statistics
  })
  return [
    names.flatMap(name => [name, null]),
    [],
    ...blocks[0].map((_, row) => blocks.flatMap(block => block[row])),
  ]
}

/** As many bins as the root of the count, of one width. */
function ownEdges(sorted: readonly number[]): number[] {
  if (!sorted.length) return []
  const [least, most] = [sorted[0], sorted[sorted.length - 1]]
  const count = Math.ceil(Math.sqrt(sorted.length))
  // Equal numbers would give a width of 0 and identical edges, so 1 stands in. For 1, 2, 3, 4
  // there are two bins of width 1.5, with edges 2.5 and 4.
  const width = (most - least) / count || 1
  const edges = Array.from({ length: count }, (_, i) => Number((least + width * (i + 1)).toPrecision(12)))
  // Rounded down, the last edge would leave the largest number outside.
  edges[count - 1] = Math.max(edges[count - 1], most)
  return edges
}

export function histogramTable(
  values: readonly number[],
  bins: readonly number[] | null,
  pareto: boolean,
  cumulative: boolean,
): ToolTable {
  const sorted = ascending(values)
  let counted = 0
  // Edges and values both ascend, so one forward pass counts each value once, in the first bin
  // whose edge reaches it. A repeated edge gets 0.
  const rows = (bins?.length ? [...ascending(bins)] : ownEdges(sorted)).map((edge): [ToolCell, number] => {
    const first = counted
    while (sorted[counted] <= edge) counted++
    return [edge, counted - first]
  })
  rows.push([tr('أكبر'), values.length - counted])
  // The row of larger values is sorted along with the bins, and ties keep their order. The running
  // shares are taken afterwards and follow the order shown.
  if (pareto) rows.sort((a, b) => b[1] - a[1])
  const head = [tr('الفئة'), tr('التكرار')]
  if (!cumulative) return [head, ...rows]
  let total = 0
  const shares = rows.map(([edge, count]) => {
    total += count
    return [edge, count, rounded(total / values.length)]
  })
  return [[...head, tr('% تراكمي')], ...shares]
}

/** Points are places in the range, missing values included. */
export function rankPercentile(values: Values, name: string): ToolTable {
  const points = values
    .flatMap((value, i) => (isNumber(value) ? [{ value, point: i + 1 }] : []))
    .sort((a, b) => b.value - a.value)
  const n = points.length
  const table: ToolTable = [[tr('النقطة'), name, tr('الرتبة'), tr('النسبة المئوية')]]
  // Each round takes one run of equal values. For 9, 9, 7, 1 the ranks are 1, 1, 3, 4, and both
  // nines get (4 - 2) / 3 = 0.667.
  for (let first = 0, end = 0; first < n; first = end) {
    while (end < n && points[end].value === points[first].value) end++
    const percentile = n > 1 ? rounded((n - end) / (n - 1)) : 1
    for (const { point, value } of points.slice(first, end)) table.push([point, value, first + 1, percentile])
  }
  return table
}
