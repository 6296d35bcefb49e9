// A chart's data as a grid of texts: the series' names in the first row, a category in each other one.

import type { FileFilter } from '../../../bridge'
import { highest } from '../../../common/longLists'
import type { ChartSpec } from '../drawing'
import type { SheetTable } from '../office/workbookRows'
import { firstOfColumns, firstOfRows } from './firstTable'

export type ChartGrid = string[][]

export const WORKBOOK_FILES: FileFilter[] = [{ name: 'مصنف Excel', extensions: ['xlsx'] }]

/** The categories and eight series: more would be a workbook's matter. */
export const MOST_COLUMNS = 9
const MOST_IMPORTED_ROWS = 41
const MOST_PASTED_ROWS = 201

/** Without the errors of fractions, as workbooks show it: 0.6 for 0.6000000000000006. */
const withoutError = (value: number) => Number(value.toPrecision(14))

const cellText = (value?: number | null) =>
  typeof value === 'number' ? String(withoutError(value)) : String(value ?? '')

/** What the table shows shortened and nobody changed is the number that it was. */
export const withExactValues = (chart: ChartSpec, { series: before = [] }: ChartSpec): ChartSpec => ({
  ...chart,
  series: chart.series.map((each, s) => ({
    ...each,
    values: each.values.map((value, i) => {
      const exact = before[s]?.values?.[i]
      return typeof exact === 'number' && withoutError(exact) === value ? exact : value
    }),
  })),
})

export function tableFromSpec({ categories = [], series = [] }: ChartSpec): ChartGrid {
  return [
    ['', ...series.map(({ name }) => name)],
    ...categories.map((category, i) => [category, ...series.map(({ values }) => cellText(values?.[i]))]),
  ]
}

export const withCell = (grid: ChartGrid, row: number, column: number, text: string): ChartGrid =>
  grid.with(row, grid[row].with(column, text))

export const withRow = (grid: ChartGrid): ChartGrid => [...grid, grid[0].map(() => '')]

/** Its name is the user's to give: the document may be in another language than the program. */
export const withSeries = (grid: ChartGrid): ChartGrid => grid.map(row => [...row, ''])

/**
 * Copied cells laid over the grid from a place on, which grows with them. From the first category on they are all rows,
 * but for a list of names alone.
 */
export function withCells(
  grid: ChartGrid,
  row: number,
  column: number,
  cells: readonly (readonly string[])[],
): ChartGrid {
  const across = highest(cells.map(line => line.length))
  const old = column || row > 1 || across === 1 ? grid : grid.slice(0, row)
  const width = Math.max(old[0]?.length ?? 2, column + across)
  const height = Math.min(MOST_PASTED_ROWS, Math.max(old.length, row + cells.length))
  return Array.from({ length: height }, (_, r) =>
    Array.from({ length: Math.min(MOST_COLUMNS, width) }, (_, c) =>
      r || c ? (cells[r - row]?.[c - column] ?? old[r]?.[c] ?? '') : '',
    ),
  )
}

/** Title lines stand over a table with words in its first column alone, and the columns before that one are empty. */
function tableIn(rows: readonly string[][]): readonly string[][] {
  const filled = rows
    .slice(0, MOST_IMPORTED_ROWS)
    .map(row => row.flatMap((text, column) => (text.trim() ? column : [])))
  const first = Math.min(...filled.map(([column, ...others]) => (others.length ? column : Infinity)))
  const top = filled.findIndex(columns => columns.some(column => column > first))
  return top < 0 ? rows : rows.slice(top).map(row => row.slice(first))
}

/** From the first sheet that has more than a heading; null when none has. `isWhole`: nothing of its table is left out. */
export function gridFromSheets(sheets: readonly SheetTable[]): { grid: ChartGrid; isWhole: boolean } | null {
  const sheet = sheets.find(({ rows }) => rows.length > 1)
  if (!sheet) return null
  const rows = tableIn(firstOfRows(sheet.rows, sheet.gaps))
  const table = firstOfColumns(rows.slice(0, MOST_IMPORTED_ROWS))
  return {
    grid: table.map(row => row.slice(0, MOST_COLUMNS)),
    isWhole: rows.length <= MOST_IMPORTED_ROWS && highest(table.map(row => row.length)) <= MOST_COLUMNS,
  }
}
