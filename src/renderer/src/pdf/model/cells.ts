// Cells: the ruled boxes of tables, and their text as it is read: row by row, with a tab for each border.

import { highest, lowest } from '../../../../common/longLists'
import { leaning, RTL_LETTER } from './arabic'
import type { Box } from './geometry'
import type { Level, Rule } from './operations'

export interface CellLine extends Box {
  text: string
  drawn: number // its place in drawing order
  cell?: Box
}

/** Between a cell and the next one at its left: a mark that is not copied goes ahead of the tab. */
export const TAB_TO_LEFT = '\u200f\t'

/** A line, and what parts it from the next one where that is a matter of the table. */
export type ReadLine<Line> = readonly [line: Line, after?: string]

interface Table<Line> extends Box {
  lines: (Line & { cell: Box })[]
}

const PLAY = 3 // between borders that meet
const FREE = 1.5 // between a box and the cell that it stands in

type Stretch = readonly [from: number, to: number]

/** Whether strokes reach from one place to the other, one after the other. */
function isClosed(strokes: readonly Stretch[], from: number, to: number): boolean {
  let reached = from
  for (const [start, end] of strokes.toSorted((a, b) => a[0] - b[0]))
    if (start <= reached + PLAY) reached = Math.max(reached, end)
  return reached >= to - PLAY
}

/** The cell that the line's middle stands in. Between the boxes of a form there is none. */
export function cellAround(line: Box, rules: readonly Rule[], levels: readonly Level[]): Box | undefined {
  const [x, y] = [line.x + line.w / 2, line.y + line.h / 2]
  const sides = rules.filter(({ top, bottom }) => top < y && y < bottom).map(rule => rule.x)
  const ends = levels.filter(({ left, right }) => left < x && x < right).map(level => level.y)
  const [left, right] = [highest(sides.filter(at => at < x)), lowest(sides.filter(at => at > x))]
  const [top, bottom] = [highest(ends.filter(at => at < y)), lowest(ends.filter(at => at > y))]
  const cell = { x: left, y: top, w: right - left, h: bottom - top }
  if (!Number.isFinite(cell.w) || !Number.isFinite(cell.h)) return undefined
  const isNear = (a: number, b: number) => Math.abs(a - b) <= PLAY
  const isSide = (at: number) =>
    isClosed(
      rules.flatMap((rule): Stretch[] => (isNear(rule.x, at) ? [[rule.top, rule.bottom]] : [])),
      top,
      bottom,
    )
  const isEnd = (at: number) =>
    isClosed(
      levels.flatMap((level): Stretch[] => (isNear(level.y, at) ? [[level.left, level.right]] : [])),
      left,
      right,
    )
  return [left, right].every(isSide) && [top, bottom].every(isEnd) ? cell : undefined
}

/** The cell in which a box stands free of all borders, as a form's field may. */
export function cellOutside(box: Box, rules: readonly Rule[], levels: readonly Level[]): Box | undefined {
  const isIn = (from: number, to: number, start: number, length: number) =>
    from >= start - PLAY && to <= start + length + PLAY
  const otherRules = rules.filter(
    ({ x, top, bottom }) => !isIn(x, x, box.x, box.w) || !isIn(top, bottom, box.y, box.h),
  )
  const otherLevels = levels.filter(
    ({ y, left, right }) => !isIn(left, right, box.x, box.w) || !isIn(y, y, box.y, box.h),
  )
  const cell = cellAround(box, otherRules, otherLevels)
  const isFree =
    cell &&
    Math.min(box.x - cell.x, cell.x + cell.w - box.x - box.w) > FREE &&
    Math.min(box.y - cell.y, cell.y + cell.h - box.y - box.h) > FREE
  if (!isFree) return undefined
  const isWithin = (at: number, start: number, length: number) =>
    at > start + PLAY && at < start + length - PLAY
  const isParted =
    otherRules.some(
      ({ x, top, bottom }) =>
        isWithin(x, cell.x, cell.w) && top < cell.y + cell.h - PLAY && bottom > cell.y + PLAY,
    ) ||
    otherLevels.some(
      ({ y, left, right }) =>
        isWithin(y, cell.y, cell.h) && left < cell.x + cell.w - PLAY && right > cell.x + PLAY,
    )
  return isParted ? undefined : cell
}

const MEETING = 6 // between the fills of neighbours, at most

/** The borders of cells that only their fills part. The strips of a gradient are narrower than high. */
export function undrawnBorders(fills: readonly Box[]): Rule[] {
  const rows = new Map<string, Box[]>()
  for (const fill of fills) {
    if (fill.w < fill.h / 2) continue
    const row = `${Math.round(fill.y)} ${Math.round(fill.h)}`
    rows.set(row, [...(rows.get(row) ?? []), fill])
  }
  return [...rows.values()].flatMap(row =>
    row
      .sort((a, b) => a.x - b.x)
      .flatMap((fill, i) => {
        const [next, end] = [row[i + 1], fill.x + fill.w]
        return next && Math.abs(next.x - end) < MEETING
          ? [{ x: (end + next.x) / 2, top: fill.y, bottom: fill.y + fill.h, fills: [fill, next] }]
          : []
      }),
  )
}

const touches = (a: Box, b: Box) =>
  a.x < b.x + b.w + PLAY && b.x < a.x + a.w + PLAY && a.y < b.y + b.h + PLAY && b.y < a.y + a.h + PLAY

function tablesOf<Line extends CellLine>(lines: readonly Line[]): Table<Line>[] {
  const tables: Table<Line>[] = []
  const held = lines.filter((line): line is Line & { cell: Box } => !!line.cell)
  for (const line of held.toSorted((a, b) => a.cell.y - b.cell.y || a.cell.x - b.cell.x)) {
    const { cell } = line
    const table = tables.find(other => touches(other, cell))
    if (!table) {
      tables.push({ ...cell, lines: [line] })
      continue
    }
    const [right, bottom] = [
      Math.max(table.x + table.w, cell.x + cell.w),
      Math.max(table.y + table.h, cell.y + cell.h),
    ]
    table.lines.push(line)
    table.x = Math.min(table.x, cell.x)
    table.w = right - table.x
    table.h = bottom - table.y
  }
  return tables
}

/** Distinct places in ascending order. */
const placesOf = (values: readonly number[]) =>
  values.toSorted((a, b) => a - b).filter((value, i, all) => !i || value - all[i - 1]! > PLAY)

const placeOf = (places: readonly number[], value: number) => places.findLastIndex(at => at <= value + PLAY)

/**
 * Programs draw the cells of a row from its first on, but for some, which draw those of an Arabic table from the left, or
 * any other from the right.
 */
function isRtlTable(lines: readonly CellLine[]): boolean {
  const drawn = lines.filter(line => line.drawn < Infinity).toSorted((a, b) => a.drawn - b.drawn)
  const steps = drawn.flatMap((line, i) => {
    const last = drawn[i - 1]
    return last && Math.abs(last.y - line.y) < PLAY ? Math.sign(last.x - line.x) : []
  })
  const isFromRight = steps.reduce((sum, step) => sum + step, 0) > 0
  const isArabic = lines.some(({ text }) => RTL_LETTER.test(text))
  return (isArabic && isFromRight) || lines.reduce((sum, { text }) => sum + Math.sign(leaning(text)), 0) >= 0
}

function readTable<Line extends CellLine>({ lines }: Table<Line>): ReadLine<Line>[] {
  const rtl = isRtlTable(lines)
  const tab = rtl ? TAB_TO_LEFT : '\t'
  const startOf = ({ x, w }: Box) => (rtl ? -x - w : x)
  const columns = placesOf(lines.map(({ cell }) => startOf(cell)))
  if (columns.length < 2) return [] // a frame
  const rows = placesOf(lines.map(({ cell }) => cell.y))
  const read = lines
    .map(line => ({
      line,
      row: placeOf(rows, line.cell.y),
      column: placeOf(columns, startOf(line.cell)),
    }))
    .sort(
      (a, b) =>
        a.row - b.row || a.column - b.column || a.line.y - b.line.y || startOf(a.line) - startOf(b.line),
    )
  return read.map(({ line, row, column }, i) => {
    const next = read[i + 1]
    if (!next) return [line, '\n']
    if (next.row !== row) return [line, `\n${tab.repeat(next.column)}`]
    return [line, tab.repeat(next.column - column) || ' ']
  })
}

/** `lines` as they are read but for their tables. */
export function withTablesRead<Line extends CellLine>(lines: readonly Line[]): ReadLine<Line>[] {
  const tables = tablesOf(lines)
    .map(readTable)
    .filter(table => table.length)
  const held = new Map(tables.flatMap(table => table.map(([line]) => [line, table] as const)))
  const read = new Set<ReadLine<Line>[]>()
  return lines.flatMap((line, i): ReadLine<Line>[] => {
    const table = held.get(line)
    const next = lines[i + 1]
    if (!table) return [next && held.has(next) ? [line, '\n'] : [line]]
    if (read.has(table)) return []
    read.add(table)
    return table
  })
}
