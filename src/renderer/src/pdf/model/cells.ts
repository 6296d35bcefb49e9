// Cells: the ruled boxes of tables, and their text as it is read: row by row, with a tab for each border.

import { highest, lowest } from '../../../../common/longLists'
import { leaning } from './arabic'
import type { Box } from './geometry'
import type { Level, Rule } from './operations'

export interface CellLine extends Box {
  text: string
  cell?: Box
}

/** A line, and what parts it from the next one where that is a matter of the table. */
export type ReadLine<Line> = readonly [line: Line, after?: string]

interface Table<Line> extends Box {
  lines: (Line & { cell: Box })[]
}

const PLAY = 3 // between borders that meet

/** The cell that the line's middle stands in. */
export function cellAround(line: Box, rules: readonly Rule[], levels: readonly Level[]): Box | undefined {
  const [x, y] = [line.x + line.w / 2, line.y + line.h / 2]
  const sides = rules.filter(({ top, bottom }) => top < y && y < bottom).map(rule => rule.x)
  const ends = levels.filter(({ left, right }) => left < x && x < right).map(level => level.y)
  const [left, right] = [highest(sides.filter(at => at < x)), lowest(sides.filter(at => at > x))]
  const [top, bottom] = [highest(ends.filter(at => at < y)), lowest(ends.filter(at => at > y))]
  const cell = { x: left, y: top, w: right - left, h: bottom - top }
  return Number.isFinite(cell.w) && Number.isFinite(cell.h) ? cell : undefined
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

function readTable<Line extends CellLine>({ lines }: Table<Line>): ReadLine<Line>[] {
  const rtl = lines.reduce((sum, { text }) => sum + Math.sign(leaning(text)), 0) >= 0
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
    if (next.row !== row) return [line, `\n${'\t'.repeat(next.column)}`]
    return [line, '\t'.repeat(next.column - column) || ' ']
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
