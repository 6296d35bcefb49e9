// What the lines of a range are, for charts that do not say it: told from the cells at each drawing.

import { type ChartKind, chartKind } from '../../drawing/charts'
import type { Grid, Split } from '../model/chartLines'
import type { Evaluator } from '../model/evaluator'
import type { CellValue } from '../model/records'
import type { Sheet } from '../model/workbook'

type Line = readonly CellValue[]
type Leading = ChartKind['needs']['leading']

const isNumber = (value: CellValue) => typeof value === 'number'
const isEmpty = (value: CellValue) => value === null || value === undefined || value === ''
const isLabel = (value: CellValue) => !isEmpty(value) && !isNumber(value)

/**
 * A lone line stays data, since taking it as a header would leave no body. A first line with a
 * number is still a header if only its corner holds one: [2024, 'North', 'South'].
 */
function hasHeader([first, ...rest]: readonly Line[]): boolean {
  if (!rest.length) return false
  return !first.some(isNumber) || (first.length > 1 && first.slice(1).every(isLabel))
}

/**
 * `body` needs at least one line. Numbers in the first column still count as labels under an empty
 * corner, under a text corner if no cell below is blank, or for an 'x' kind.
 */
function labelColumns(leading: Leading, head: Line | undefined, body: readonly Line[]): number {
  const width = body[0].length
  if (width < 2) return 0
  const first = body.map(line => line[0])
  const isTitled = head && (isEmpty(head[0]) || (typeof head[0] === 'string' && !first.some(isEmpty)))
  const isX = leading === 'x' && first.some(isNumber)
  if (!first.some(isLabel) && !isTitled && !isX) return 0
  let count = 1
  // Region, City, Sales gives 2: City holds no numbers, and the last column is always left for the
  // series.
  if (leading === 'levels') while (count < width - 1 && !body.some(line => isNumber(line[count]))) count++
  return count
}

export function impliedSplit(
  { rows, cols }: Grid,
  sheet: Sheet,
  calc: Evaluator,
  type: string,
  byRow: boolean,
): Split {
  const [down, across] = byRow ? [cols, rows] : [rows, cols]
  const value = byRow
    ? (line: number, column: number) => calc.value(sheet, column, line)
    : (line: number, column: number) => calc.value(sheet, line, column)
  const lines = down.map(line => across.map(column => value(line, column)))
  const header = hasHeader(lines) ? 1 : 0
  const count = labelColumns(
    chartKind(type).needs.leading,
    header ? lines[0] : undefined,
    lines.slice(header),
  )
  const [names, points] = [down.slice(0, header), down.slice(header)]
  const [labels, series] = [across.slice(0, count), across.slice(count)]
  // By row, the lines were sheet columns, so what was found down and across trades places to name
  // sheet rows and columns again.
  return byRow
    ? { headings: labels, labels: names, rows: series, cols: points }
    : { headings: names, labels, rows: points, cols: series }
}
