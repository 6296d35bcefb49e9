// Where a chart's series lie: in the lines of its range, or each in cells of its own.

import { chartKind } from '../../drawing/charts'
import { parseRange, quoted, rangeName, splitAreas, splitReference } from '../model/address'
import { type Grid, gridOf, type Split, seriesLines, spanning, splitBy } from '../model/chartLines'
import type { Evaluator } from '../model/evaluator'
import type { CellRange, ChartDef, ChartParts } from '../model/records'
import type { Sheet, Workbook } from '../model/workbook'
import { impliedSplit } from './implied'

export interface Area {
  sheet: Sheet
  range: CellRange
  /** The defined name that it was found by. */
  name?: string
}

/** In their order: all of one area, then those of the next. */
export type Cells = readonly Area[]

export interface SeriesCells {
  name?: Cells
  /** A name that stands in no cell. */
  text?: string
  /** Of each level, the outermost first. */
  categories: readonly Cells[]
  values: Cells
  sizes?: Cells
}

/** The cells of a series on the sheet of its range. */
export interface SeriesRanges {
  name?: readonly CellRange[]
  /** Of each level, the outermost first. */
  categories: readonly (readonly CellRange[])[]
  values: readonly CellRange[]
}

function areaOf(book: Workbook, here: Sheet, text: string): Area | null {
  const named = splitReference(text)
  const sheet = named.sheet === null ? here : book.sheetByName(named.sheet)
  const range = parseRange(named.range)
  if (!sheet || !range) return null
  const { bottom, right } = book.clip(sheet, range)
  // A range that was cut ends with what is filled: its last line would be an empty category.
  return {
    sheet,
    range: {
      ...range,
      bottom: bottom < range.bottom ? Math.max(range.top, bottom - 1) : bottom,
      right: right < range.right ? Math.max(range.left, right - 1) : right,
    },
  }
}

/** The areas of a range's text, on one sheet; null when it names none. */
export function chartAreas(book: Workbook, here: Sheet, text: string): Area[] | null {
  const areas = splitAreas(text).map(part => areaOf(book, here, part))
  return areas.every(area => area !== null && area.sheet === areas[0]?.sheet) ? (areas as Area[]) : null
}

/** The rows and columns of a grid that are more than values. */
export interface Lines {
  headings: readonly number[]
  labels: readonly number[]
  outRows: readonly number[]
  outCols: readonly number[]
  /** Of `outCols`: the days on which the rows of a plan begin. */
  starts?: readonly number[]
}

/** As a chart on the sheet `here` states them. */
export function partsOf({ rows, cols }: Grid, lines: Lines, sheet: Sheet, here: Sheet): ChartParts {
  const whole = { top: rows[0], left: cols[0], bottom: rows.at(-1)!, right: cols.at(-1)! }
  const prefix = sheet === here ? '' : quoted(sheet.name)
  const inRows = (list: readonly number[]) =>
    spansOf(list).map(([top, bottom]) => prefix + rangeName({ ...whole, top, bottom }))
  const inCols = (list: readonly number[]) =>
    spansOf(list).map(([left, right]) => prefix + rangeName({ ...whole, left, right }))
  return {
    headings: inRows(lines.headings).join(','),
    labels: inCols(lines.labels).join(','),
    leftOut: [...inCols(lines.outCols), ...inRows(lines.outRows)].join(','),
    ...(lines.starts?.length && { starts: inCols(lines.starts).join(',') }),
  }
}

/** Neighbours as one span. */
function spansOf(lines: readonly number[]): [number, number][] {
  const spans: [number, number][] = []
  for (const line of lines) {
    const last = spans.at(-1)
    if (last && last[1] === line - 1) last[1] = line
    else spans.push([line, line])
  }
  return spans
}

/** As few areas as there can be, row by row. */
export const crossing = (rows: readonly number[], cols: readonly number[]): CellRange[] =>
  spansOf(rows).flatMap(([top, bottom]) =>
    spansOf(cols).map(([left, right]) => ({ top, left, bottom, right })),
  )

/** The series of a range that is taken apart. */
export function seriesIn(split: Split, type: string, byRow: boolean): SeriesRanges[] {
  const { headings, labels, rows, cols } = split
  const [names, levels, points] = byRow ? [labels, headings, cols] : [headings, labels, rows]
  const cells = (along: readonly number[], line: number) =>
    byRow ? crossing([line], along) : crossing(along, [line])
  const { x, series } = seriesLines(split, type, byRow)
  const categories = (x === undefined ? levels : [x]).map(line => cells(points, line))
  return series.map(line => ({
    ...(names.length && { name: cells(names, line) }),
    categories,
    values: cells(points, line),
  }))
}

// Series with cells of their own

function named(book: Workbook, calc: Evaluator, here: Sheet, text: string | undefined): Cells | undefined {
  if (!text) return undefined
  const byName = (name: string): Area | null => {
    const found = calc.block?.(name, here)
    return found ? { sheet: found.sheet, range: found.range, name } : null
  }
  const areas = splitAreas(text).map(part => areaOf(book, here, part) ?? byName(part))
  return areas.every(area => area !== null) ? areas : undefined
}

/** Several columns beside as many rows as there are values are levels, and so are several rows. */
function levelsOf(categories: Cells | undefined, values: Cells): Cells[] {
  if (!categories) return []
  const [{ sheet, range }] = categories
  const [rows, cols] = [spanning(range.top, range.bottom), spanning(range.left, range.right)]
  if (categories.length > 1 || rows.length === 1 || cols.length === 1) return [categories]
  const { top, left, bottom, right } = values[0].range
  const levels =
    top === bottom && left < right ? rows.map(r => crossing([r], cols)) : cols.map(c => crossing(rows, [c]))
  return levels.map(ranges => ranges.map(level => ({ sheet, range: level })))
}

/** A chart's range, taken apart as the chart says, or else as its cells look. */
export function rangeOf(
  book: Workbook,
  calc: Evaluator,
  here: Sheet,
  { type, range, byRow = false, parts }: ChartDef,
): { sheet: Sheet; grid: Grid; split: Split } | null {
  const areas = chartAreas(book, here, range)
  if (!areas) return null
  const [{ sheet }] = areas
  const grid = gridOf(areas.map(area => area.range))
  if (!parts) return { sheet, grid, split: impliedSplit(grid, sheet, calc, type, byRow) }
  const { leading, starts } = chartKind(type).needs
  const own = {
    ...parts,
    ...(parts.measured && leading === 'nothing' && { labels: '' }),
    ...((!starts || byRow) && { starts: '' }),
  }
  return { sheet, grid, split: splitBy(grid, own) }
}

/** `here` is the sheet that the chart stands on. Null when the chart names no cells. */
export function seriesCells(
  book: Workbook,
  calc: Evaluator,
  here: Sheet,
  def: ChartDef,
): SeriesCells[] | null {
  if (def.series) {
    const cells = (text: string | undefined) => named(book, calc, here, text)
    const found = def.series.flatMap(each => {
      const values = cells(each.values)
      if (!values) return []
      const categories = levelsOf(cells(each.categories), values)
      return { name: cells(each.name), text: each.text, categories, values, sizes: cells(each.sizes) }
    })
    return found.length ? found : null
  }
  const range = rangeOf(book, calc, here, def)
  if (!range) return null
  const on = (ranges: readonly CellRange[]): Cells =>
    ranges.map(each => ({ sheet: range.sheet, range: each }))
  return seriesIn(range.split, def.type, !!def.byRow).map(({ name, categories, values }) => ({
    ...(name && { name: on(name) }),
    categories: categories.map(on),
    values: on(values),
  }))
}

/** All cells that a chart reads, to know when it has to be read again. */
export function chartCells(
  book: Workbook,
  calc: Evaluator,
  here: Sheet,
  { range, series }: ChartDef,
): readonly Area[] | null {
  if (!series) return chartAreas(book, here, range)
  const texts = series.flatMap(each => [each.values, each.name, each.categories, each.sizes])
  return texts.flatMap(text => named(book, calc, here, text) ?? [])
}

/** The chart for another sheet of the workbook: references without a sheet's name get that of `from`. */
export function onOtherSheet(def: ChartDef, from: Sheet): ChartDef {
  const named = (text: string) =>
    splitAreas(text)
      .map(area => (area && parseRange(area) ? quoted(from.name) + area.trim() : area))
      .join(',')
  const all = <T extends object>(texts: T): T =>
    Object.fromEntries(
      Object.entries(texts).map(([field, text]) => [field, field === 'text' ? text : named(text)]),
    ) as T
  const { range, parts, series } = def
  return {
    ...def,
    range: named(range),
    ...(parts && { parts: all(parts) }),
    ...(series && { series: series.map(all) }),
  }
}
