// The lines of a chart's range: which rows and columns are drawn, and which name them. What a chart says of its series
// and slices by number follows these lines.

import { chartKind, isRound } from '../../drawing/charts'
import { colName, parseRange, quoted, splitAreas, splitReference } from './address'
import type { CellRange, ChartDef, ChartParts } from './records'

/** The rows and columns of a range, which may leave out some between them. */
export interface Grid {
  rows: readonly number[]
  cols: readonly number[]
}

/** The rows and columns that are drawn, and those that name them. */
export interface Split extends Grid {
  headings: readonly number[]
  labels: readonly number[]
}

export const spanning = (first: number, last: number): number[] =>
  Array.from({ length: last - first + 1 }, (_, i) => first + i)

export function gridOf(ranges: readonly CellRange[]): Grid {
  const lines = (first: 'top' | 'left', last: 'bottom' | 'right') => {
    const runs = ranges.map(range => spanning(range[first], range[last]))
    return runs.length === 1 ? runs[0] : [...new Set(runs.flat())].sort((a, b) => a - b)
  }
  return { rows: lines('top', 'bottom'), cols: lines('left', 'right') }
}

const rangesOf = (text: string) =>
  splitAreas(text).flatMap(part => parseRange(splitReference(part).range) ?? [])

const colIn = (ranges: readonly CellRange[]) => (c: number) =>
  ranges.some(({ left, right }) => left <= c && c <= right)

/** The columns in which the rows of a plan begin. */
export const startsOf = ({ cols }: Grid, parts: ChartParts | undefined): number[] =>
  cols.filter(colIn(rangesOf(parts?.starts ?? '')))

/** Takes a range's lines apart as its chart says. */
export function splitBy(grid: Grid, parts: ChartParts): Split {
  const [headings, labels, out] = [parts.headings, parts.labels, parts.leftOut].map(rangesOf)
  const rowIn = (ranges: readonly CellRange[]) => (r: number) =>
    ranges.some(({ top, bottom }) => top <= r && r <= bottom)
  const [first, last] = [grid.cols[0], grid.cols.at(-1)!]
  const isRow = ({ top, bottom, left, right }: CellRange) =>
    left <= first && right >= last && !(top <= grid.rows[0] && bottom >= grid.rows.at(-1)!)
  const [isHeading, isLabel] = [rowIn(headings), colIn(labels)]
  const [isRowOut, isColOut] = [rowIn(out.filter(isRow)), colIn(out.filter(range => !isRow(range)))]
  const starts = startsOf(grid, parts)
  return {
    headings: grid.rows.filter(isHeading),
    labels: grid.cols.filter(isLabel),
    rows: grid.rows.filter(r => !isHeading(r) && !isRowOut(r)),
    cols: grid.cols.filter(c => !isLabel(c) && (starts.includes(c) || !isColOut(c))),
  }
}

/** The lines that are series, and the one before them where that is the x of all. */
export function seriesLines({ headings, labels, rows, cols }: Split, type: string, byRow: boolean) {
  const [levels, lines] = byRow ? [headings, rows] : [labels, cols]
  const hasX = !levels.length && chartKind(type).needs.leading === 'x' && lines.length > 1
  return hasX ? { x: lines[0], series: lines.slice(1) } : { series: lines }
}

// What is said by number

/** A chart has no more colours of its own. */
const MOST_SLICES = 255

/** References to the series or slices, in their order. None for a chart whose lines are guessed at each drawing. */
function linesOf({ type, range, parts, series, byRow = false }: ChartDef, areSlices: boolean): string[] {
  if (series) return areSlices ? [] : series.map(({ values }) => values)
  const ranges = rangesOf(range)
  if (!parts || !ranges.length) return []
  const split = splitBy(gridOf(ranges), parts)
  const points = byRow ? split.cols : split.rows
  const lines = areSlices ? points.slice(0, MOST_SLICES) : seriesLines(split, type, byRow).series
  const { sheet } = splitReference(splitAreas(range)[0])
  const prefix = sheet === null ? '' : quoted(sheet)
  return lines.map(i => prefix + (byRow === areSlices ? `${colName(i)}:${colName(i)}` : `${i + 1}:${i + 1}`))
}

/** The lines of a moved chart by their old places; -1 for those that went. `follow` tells where a reference leads by now. */
function newPlaces(was: ChartDef, now: ChartDef, areSlices: boolean, follow: (reference: string) => string) {
  const nameOf = (reference: string) => JSON.stringify(splitReference(reference))
  const places = new Map(linesOf(now, areSlices).map((line, i) => [nameOf(line), i]))
  return linesOf(was, areSlices).map(line => places.get(nameOf(follow(line))) ?? -1)
}

/** Colours, trend lines and the columns of a combo stay with their series when lines come or go among these. */
export function withOwnSeries(was: ChartDef, now: ChartDef, follow: (reference: string) => string): ChartDef {
  const { type, colors, fitted, columns = 1 } = was
  const moved = { ...now }
  if (colors?.length) {
    const places = newPlaces(was, now, isRound(type), follow)
    if (places.some((place, i) => place !== i)) moved.colors = placed(colors, places)
  }
  if (!fitted && type !== 'combo') return moved
  const places = newPlaces(was, now, false, follow)
  if (places.every((place, i) => place === i)) return moved
  if (fitted) moved.fitted = fitted.map(i => places[i]).filter(place => place >= 0)
  if (type === 'combo') moved.columns = 1 + Math.max(-1, ...places.slice(0, columns))
  return moved
}

function placed(colors: readonly string[], places: readonly number[]): string[] {
  const found: string[] = []
  colors.forEach((color, i) => {
    const place = places[i] ?? -1
    if (place < 0) return
    while (found.length < place) found.push('')
    found[place] = color
  })
  return found
}
