// What the lines of a range are, for charts that do not say it: told from the cells at each drawing.

import type { CellValue, Evaluator, Sheet } from '../model/records'
import type { Grid, Split } from './cells'

type Line = readonly CellValue[]

const WITH_X = ['scatter', 'bubble']
const WITH_LEVELS = ['treemap', 'sunburst']

const isNumber = (value: CellValue) => typeof value === 'number'
const isEmpty = (value: CellValue) => value === null || value === undefined || value === ''
const isLabel = (value: CellValue) => !isEmpty(value) && !isNumber(value)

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

/** The same for all kinds that read a range alike, so that they can share one reading. */
export const readingOf = (type: string): string =>
  [WITH_X, WITH_LEVELS].find(kinds => kinds.includes(type))?.[0] ?? 'column'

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
  const count = labelColumns(type, header ? lines[0] : undefined, lines.slice(header))
  const [names, points] = [down.slice(0, header), down.slice(header)]
  const [labels, series] = [across.slice(0, count), across.slice(count)]
  return byRow
    ? { headings: labels, labels: names, rows: series, cols: points }
    : { headings: names, labels, rows: points, cols: series }
}
