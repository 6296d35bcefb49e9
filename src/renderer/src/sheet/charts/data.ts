// A chart's data: the cells of its range, read as categories and series.

import { tr } from '../../i18n'
import { parseRange, splitReference } from '../model/address'
import type { CellRange, CellValue, ChartDef, Evaluator, Sheet } from '../model/records'
import { shownText } from '../model/shown'
import type { Workbook } from '../model/workbook'

export type Values = readonly (number | null)[]

export interface ChartSeries {
  name: string
  /** One for each category; null where the cell holds no number. */
  values: Values
}

/** Where the data came from. */
export interface ChartLayout {
  sheet: string
  /** Whole, also where less of it was read. */
  range: CellRange
  /** Whether the first line names the series. */
  header: 0 | 1
  /** How many columns of labels, or of x, lead the series. */
  catCol: number
  byRow: boolean
}

export interface ChartData {
  categories: readonly string[]
  series: readonly ChartSeries[]
  /** The numbers of the category column, when there is one. */
  xValues?: Values
  /** Treemap and sunburst: the texts of every label column, outermost first. */
  levels?: readonly (readonly string[])[]
  layout?: ChartLayout
}

type Line = readonly CellValue[]

const MOST_ROWS = 2001
const MOST_COLS = 61
const WITH_X = ['scatter', 'bubble']
const WITH_LEVELS = ['treemap', 'sunburst']

const isNumber = (value: CellValue) => typeof value === 'number'
const isEmpty = (value: CellValue) => value === null || value === undefined || value === ''
const isLabel = (value: CellValue) => !isEmpty(value) && !isNumber(value)
const counted = (length: number) => Array.from({ length }, (_, i) => i)

/** The cells that a range's text names; null when it names none. */
export function chartSource(
  book: Workbook,
  here: Sheet,
  text: string,
): { sheet: Sheet; range: CellRange } | null {
  const parts = splitReference(text)
  const sheet = parts.sheet === null ? here : book.sheetByName(parts.sheet)
  const range = parseRange(parts.range)
  return sheet && range && { sheet, range: book.clip(sheet, range) }
}

function hasHeader([first, ...rest]: readonly Line[]): boolean {
  if (!rest.length) return false
  return !first.some(isNumber) || (first.length > 1 && first.slice(1).every(isLabel))
}

function labelColumns(type: string, head: Line | undefined, body: readonly Line[]): number {
  const width = body[0].length
  if (width < 2) return 0
  const leading = body.map(line => line[0])
  const isTitled = head && (isEmpty(head[0]) || (typeof head[0] === 'string' && !leading.some(isEmpty)))
  const isX = WITH_X.includes(type) && leading.some(isNumber)
  if (!leading.some(isLabel) && !isTitled && !isX) return 0
  let count = 1
  if (WITH_LEVELS.includes(type))
    while (count < width - 1 && !body.some(line => isNumber(line[count]))) count++
  return count
}

/** `here` is the sheet that the chart stands on. Null when the range names no cells. */
export function chartData(book: Workbook, calc: Evaluator, here: Sheet, def: ChartDef): ChartData | null {
  const source = chartSource(book, here, def.range)
  if (!source) return null
  const { sheet, range } = source
  const byRow = !!def.byRow
  const rows = Math.min(MOST_ROWS, range.bottom - range.top + 1)
  const cols = Math.min(MOST_COLS, range.right - range.left + 1)
  const columns = counted(byRow ? rows : cols)
  const cellAt = (line: number, column: number): [number, number] =>
    byRow ? [range.top + column, range.left + line] : [range.top + line, range.left + column]
  const textAt = (line: number, column: number) => shownText(sheet, calc, ...cellAt(line, column))

  const lines = counted(byRow ? cols : rows).map(i => columns.map(k => calc.value(sheet, ...cellAt(i, k))))
  const header = hasHeader(lines) ? 1 : 0
  const body = lines.slice(header)
  const catCol = labelColumns(def.type, header ? lines[0] : undefined, body)
  const texts = (column: number) => body.map((_, i) => textAt(header + i, column))
  const numbers = (column: number) => body.map(line => (isNumber(line[column]) ? line[column] : null))
  return {
    categories: catCol ? texts(catCol - 1) : body.map((_, i) => String(i + 1)),
    series: columns.slice(catCol).map((column, i) => ({
      name: (header && textAt(0, column)) || `${tr('سلسلة')} ${i + 1}`,
      values: numbers(column),
    })),
    ...(catCol > 0 && { xValues: numbers(0) }),
    ...(catCol > 0 && WITH_LEVELS.includes(def.type) && { levels: counted(catCol).map(texts) }),
    layout: { sheet: sheet.name, range, header, catCol, byRow },
  }
}

/** The same for all kinds that read a range alike, so that they can share one reading. */
export const readingOf = (type: string): string =>
  [WITH_X, WITH_LEVELS].find(kinds => kinds.includes(type))?.[0] ?? 'column'

export const nums = (values: Values): number[] => values.filter(value => value !== null)

/** The series that a chart of one series draws. A second column of names is a series without numbers. */
export const firstWithNumbers = ({ series }: ChartData): number =>
  Math.max(
    0,
    series.findIndex(({ values }) => nums(values).length),
  )

export const sum = (values: readonly number[]): number => values.reduce((total, value) => total + value, 0)

/** The first series as parts of a whole: what is missing or negative counts as 0. */
export const amounts = ({ series }: ChartData): number[] => series[0].values.map(v => Math.max(0, v ?? 0))
