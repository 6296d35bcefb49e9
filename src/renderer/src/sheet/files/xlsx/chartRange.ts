// A file chart's range. There each series names its own cells; here a chart has one block, so they must form one.

import { parseRange, rangeName, splitReference } from '../../model/address'
import type { CellRange, ChartDef } from '../../model/records'

/** Reference texts; what is not there, or is written out in the chart, has none. */
export interface SeriesReferences {
  name?: string
  /** Categories or x. */
  leading?: string
  /** Its values, and a bubble's sizes after them. */
  values: string[]
}

interface SeriesCells {
  name?: CellRange
  leading?: CellRange
  values: CellRange[]
}

/** Whether the cells would add nothing to the chart. `sheet` is in lower case. */
export type IsIdle = (sheet: string | undefined, cells: CellRange) => boolean

/** Null unless the references lie side by side on one sheet, categories or x first, or with only idle cells after those. */
export function chartRange(
  series: readonly SeriesReferences[],
  hasSheet: (name: string) => boolean,
  isIdle: IsIdle = () => false,
): Pick<ChartDef, 'range' | 'byRow'> | null {
  const texts = series.flatMap(({ name, leading, values }) => [name ?? [], leading ?? [], values].flat())
  if (!texts.length || !texts.every(cellsOf)) return null
  const sheets = new Set(texts.map(text => splitReference(text).sheet?.toLowerCase()))
  const [sheet] = sheets
  if (sheets.size > 1 || (sheet !== undefined && !hasSheet(sheet))) return null

  const prefix = texts[0].slice(0, texts[0].lastIndexOf('!') + 1)
  const blockBy = (turn: (range: CellRange) => CellRange) =>
    blockOf(
      series.map(each => cellsIn(each, turn)),
      cells => isIdle(sheet, turn(cells)),
    )
  const byColumn = blockBy(range => range)
  if (byColumn) return { range: prefix + rangeName(byColumn) }
  const byRow = blockBy(transposed)
  return byRow && { range: prefix + rangeName(transposed(byRow)), byRow: true }
}

function cellsOf(text: string): CellRange | null {
  const range = parseRange(splitReference(text).range)
  return range && range.top <= range.bottom && range.left <= range.right ? range : null
}

function cellsIn(
  { name, leading, values }: SeriesReferences,
  turn: (range: CellRange) => CellRange,
): SeriesCells {
  const cells = (text: string) => turn(cellsOf(text)!)
  return {
    name: name === undefined ? undefined : cells(name),
    leading: leading === undefined ? undefined : cells(leading),
    values: values.map(cells),
  }
}

const transposed = ({ top, left, bottom, right }: CellRange): CellRange => ({
  top: left,
  left: top,
  bottom: right,
  right: bottom,
})

/** Of series that run down columns. Of categories in several levels it takes the innermost: the others are no series. */
function blockOf(series: readonly SeriesCells[], isIdle: (cells: CellRange) => boolean): CellRange | null {
  const lines = series.flatMap(({ values }) => values)
  const { top } = lines[0]
  const columns = [...new Set(lines.map(({ left }) => left))].sort((a, b) => a - b)
  const [left, right] = [columns[0], columns.at(-1)!]
  if (right - left + 1 !== columns.length) return null
  if (lines.some(line => line.top !== top || line.left !== line.right)) return null

  const bottom = lines.reduce((last, line) => Math.max(last, line.bottom), top)
  const labels = series[0].leading?.right ?? left - 1
  const isApart = labels < left - 1 && isIdle({ top, left: labels + 1, bottom, right: left - 1 })
  const before = isApart ? labels : left - 1
  const isBefore = (cells: CellRange) => cells.top === top && cells.right === before
  const isAbove = (cells: CellRange, line: CellRange) =>
    cells.bottom === top - 1 && cells.left <= line.left && cells.right >= line.left
  const isInPlace = ({ name, leading, values }: SeriesCells) =>
    (!leading || isBefore(leading)) &&
    (!name || isAbove(name, values[0])) &&
    values.every((line, i) => line.left === values[0].left + i)
  if (!series.every(isInPlace)) return null
  return {
    top: series.some(({ name }) => name) ? top - 1 : top,
    left: series.some(({ leading }) => leading) ? before : left,
    bottom,
    right,
  }
}
