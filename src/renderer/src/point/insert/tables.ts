// Tables on slides: new ones, and changes of their rows and columns.

import { highest } from '../../../../common/longLists'
import {
  type CellLook,
  directionOf,
  type ElementPatch,
  firstMarks,
  fitToStage,
  type KeptLines,
  MOST_COLUMNS,
  MOST_ROWS,
  type NewElement,
  plainText,
  type RichText,
  retyped,
  type SlideElement,
  type SlideTable,
  STAGE_H,
  WIDE_STAGE_W,
  withoutStyles,
} from '../model'

export interface Cell {
  row: number // counted from 0
  col: number
}

export type TableChange = keyof typeof GRID_CHANGES | 'header' | 'banded'

const blanks = (length: number) => Array.from({ length }, () => '')

/** What a new row or column has in the place beside each of those that it takes after. */
type Beside<T> = (neighbour: T) => T
const withRow = <T>(rows: T[][], at: number, like: number, beside: Beside<T>) =>
  rows.toSpliced(at, 0, rows[like].map(beside))
const withColumn = <T>(rows: T[][], at: number, like: number, beside: Beside<T>) =>
  rows.map(row => row.toSpliced(at, 0, beside(row[like])))

const GRID_CHANGES = {
  rowAbove: (rows, { row }, beside) => withRow(rows, row, row, beside),
  rowBelow: (rows, { row }, beside, like = row) => withRow(rows, row + 1, like, beside),
  colBefore: (rows, { col }, beside) => withColumn(rows, col, col, beside),
  colAfter: (rows, { col }, beside) => withColumn(rows, col + 1, col, beside),
  delRow: (rows, { row }) => rows.toSpliced(row, 1),
  delCol: (rows, { col }) => rows.map(row => row.toSpliced(col, 1)),
} satisfies Record<string, <T>(rows: T[][], cell: Cell, beside: Beside<T>, like?: number) => T[][]>

/** Its words are its own, and look as those beside them: a blank keeps that for the first letter. It is one cell. */
function lookBeside({ text, cols: _cols, rows: _rows, ...look }: CellLook): CellLook {
  const blank = text && retyped(text, plainText(text), ' ')
  const isStyled = blank && (firstMarks(blank).length > 0 || blank.content?.[0].type !== 'paragraph')
  return isStyled ? { ...look, text: blank } : look
}

export const sumOf = (measures: readonly number[]) => measures.reduce((sum, measure) => sum + measure, 0)

/** Of the whole, for each of `count` columns or rows: what the table says, else all alike. */
export function sharesOf(measures: readonly number[] | undefined, count: number): number[] {
  const each = measures?.length === count ? measures : Array.from({ length: count }, () => 1)
  const whole = sumOf(each)
  return each.map(measure => measure / whole)
}

export const columnCount = (rows: readonly string[][]): number => Math.max(1, ...rows.map(row => row.length))

const WIDEST = 1100

export const widestTable = (stageW: number): number => fitToStage({ x: 0, y: 0, w: WIDEST, h: 0 }, stageW).w

export function tableEl(rows: number, columns: number, stageW: number): NewElement {
  const w = Math.min(WIDEST, columns * 160)
  const h = rows * 46
  const box = { x: Math.round((WIDE_STAGE_W - w) / 2), y: Math.max(40, Math.round((STAGE_H - h) / 2)), w, h }
  const table = { rows: Array.from({ length: rows }, () => blanks(columns)) }
  return { kind: 'table', table, size: 18, ...fitToStage(box, stageW) }
}

const OTHER_SIDE: Partial<Record<string, CellLook['align']>> = { left: 'right', right: 'left' }

/** Of a table that runs the other way by now: words change their side, and columns of figures keep theirs with their headings. */
export function turnedTable({ looks, ...table }: SlideTable): SlideTable {
  if (!looks) return table
  const isOfWords = Array.from({ length: columnCount(table.rows) }, (_, col) => {
    const filled = table.rows.flatMap(row => row[col]?.trim() || [])
    return 2 * filled.filter(text => directionOf(text)).length > filled.length
  })
  const turned = (look: CellLook, col: number) => {
    const align = isOfWords[col] && OTHER_SIDE[look.align ?? '']
    return align ? { ...look, align } : look
  }
  return { ...table, looks: looks.map(row => row.map(turned)) }
}

/** The nearest cell that the table has; without one given, its last. */
export function cellWithin(rows: readonly string[][], cell: Cell = { row: Infinity, col: Infinity }): Cell {
  return { row: Math.min(cell.row, rows.length - 1), col: Math.min(cell.col, columnCount(rows) - 1) }
}

/** What comes behind them is as wide or high as they are in the middle. */
const grownMeasures = (measures: number[], count: number): number[] =>
  Array.from({ length: count }, (_, i) => measures[i] ?? sumOf(measures) / measures.length)

/** Copied cells laid over those of a table, which grows with them. Not whole: there were more than a table can have. */
export function fillTable(
  { table, h }: Pick<SlideElement, 'table' | 'h'>,
  cells: readonly (readonly { text: string }[])[],
  { row, col }: Cell,
): { patch: ElementPatch; lines: KeptLines; isWhole: boolean } {
  const old = table?.rows ?? []
  const [height, width] = [row + cells.length, col + highest(cells.map(line => line.length))]
  const columns = Math.min(MOST_COLUMNS, Math.max(columnCount(old), width))
  const rows = Array.from({ length: Math.min(MOST_ROWS, Math.max(old.length, height)) }, (_, r) =>
    Array.from({ length: columns }, (_, c) => cells[r - row]?.[c - col]?.text ?? old[r]?.[c] ?? ''),
  )
  const { widths, heights, ...others } = { ...table }
  const kept = {
    ...(widths && { widths: grownMeasures(widths, columns) }),
    ...(heights && { heights: grownMeasures(heights, rows.length) }),
  }
  const placesOf = (count: number, before: number) =>
    Array.from({ length: count }, (_, i) => (i < before ? i : -1))
  return {
    patch: {
      table: { ...others, ...kept, rows },
      h: Math.round((h / Math.max(1, old.length)) * rows.length),
    },
    lines: { rows: placesOf(rows.length, old.length), cols: placesOf(columns, columnCount(old)) },
    isWhole: height <= MOST_ROWS && width <= MOST_COLUMNS,
  }
}

/** Undefined where nothing of the table would be left. */
export function changeTable(
  { table, h }: SlideElement,
  change: TableChange,
  cell?: Cell,
): ElementPatch | undefined {
  if (!table) return undefined
  if (change === 'header' || change === 'banded') {
    const { [change]: isOn, ...others } = table
    return { table: { ...others, rows: table.rows, ...(isOn !== false && { [change]: false }) } }
  }
  const columns = columnCount(table.rows)
  const padded = table.rows.map(row => [...row, ...blanks(columns - row.length)])
  const at = cellWithin(padded, cell)
  // Under a header it looks like the rows there.
  const like = at.row === 0 && table.header !== false && padded.length > 1 ? 1 : undefined
  const { widths, heights, looks: given, ...others } = table
  const looks = given && seenLooks(padded, given)
  const handedOn = looks ? headsIn(looks, change, at) : []
  const kept = looks ? handOn(padded, looks, handedOn, change) : padded
  const rows = GRID_CHANGES[change](kept, at, () => '', like)
  if (!rows[0]?.length) return undefined
  const measures = {
    ...(widths?.length === columns && { widths: changedMeasures(widths, 'col', change, at) }),
    ...(heights?.length === padded.length && { heights: changedMeasures(heights, 'row', change, at, like) }),
  }
  const placesOf = (place: keyof Cell, count: number) =>
    changedMeasures([...Array(count).keys()], place, change, at, like, () => -1)
  const lines = { rows: placesOf('row', padded.length), cols: placesOf('col', columns), handedOn }
  const growth = measures.heights ? sumOf(measures.heights) / sumOf(heights!) : rows.length / padded.length
  const grown = looks?.map((line, row) => line.map((look, col) => grownLook(look, { row, col }, change, at)))
  const moved = grown && { looks: GRID_CHANGES[change]<CellLook>(grown, at, lookBeside, like) }
  return { table: { ...others, ...measures, ...moved, rows }, h: Math.round(h * growth), lines }
}

/** Rows without a colour would not show it, nor would cells with one of their own. */
export function coloredTable(
  { bare: _bare, line: _line, looks, ...table }: SlideTable,
  color: string,
): SlideTable {
  const plain = ({ fill: _fill, color: _color, text, ...look }: CellLook): CellLook => ({
    ...look,
    ...(text && { text: withoutStyles(text, 'color') }),
  })
  const [head, next] = looks?.map(([first]) => first?.fill) ?? []
  return {
    ...table,
    ...(looks && { looks: looks.map(row => row.map(plain)) }),
    ...(head !== next && { header: undefined }), // its colours alone made the first row one
    color,
  }
}

const isOfRows = (change: keyof typeof GRID_CHANGES) => /row/i.test(change)

/** A new row is as high as the one beside it, and a new column as wide. */
function changedMeasures(
  measures: number[],
  place: keyof Cell,
  change: keyof typeof GRID_CHANGES,
  at: Cell,
  like?: number,
  beside: Beside<number> = measure => measure,
): number[] {
  if (isOfRows(change) !== (place === 'row')) return measures
  const grid = place === 'row' ? measures.map(measure => [measure]) : [measures]
  return GRID_CHANGES[change](grid, at, beside, like).flat()
}

/** The words of a cell with the looks of single ones; none where all look alike. What was typed looks like its neighbours. */
export function cellText({ text }: CellLook = {}, words: string): RichText | undefined {
  if (!text || !words) return undefined
  const before = plainText(text)
  return words === before ? text : retyped(text, before, words)
}

/** Cells that are one; its place is that of the first. */
export interface JoinedCells extends Cell {
  rows: number
  cols: number
}

export const joinedCells = (looks: SlideTable['looks'] = []): JoinedCells[] =>
  looks.flatMap((line, row) =>
    line.flatMap(({ cols = 1, rows = 1 }, col) => (cols * rows > 1 ? { row, col, rows, cols } : [])),
  )

/** The joined cells that this one belongs to without being their first. */
export const coverOf = (joined: readonly JoinedCells[], row: number, col: number): JoinedCells | undefined =>
  joined.find(
    each =>
      (row !== each.row || col !== each.col) &&
      row >= each.row &&
      row < each.row + each.rows &&
      col >= each.col &&
      col < each.col + each.cols,
  )

/** For every cell. Those under a joined one look like it: what comes beside them takes after them. */
function seenLooks(rows: readonly string[][], looks: CellLook[][]): CellLook[][] {
  const joined = joinedCells(looks)
  return rows.map((line, row) =>
    line.map((_text, col) => {
      const cover = coverOf(joined, row, col)
      if (!cover) return looks[row]?.[col] ?? {}
      const { text: _words, cols: _cols, rows: _rows, ...look } = looks[cover.row][cover.col]
      return look
    }),
  )
}

const linesOf = (change: keyof typeof GRID_CHANGES) =>
  isOfRows(change) ? (['row', 'rows'] as const) : (['col', 'cols'] as const)

/** The joined cells that begin in a row or column which goes, and reach over the next one. */
function headsIn(looks: CellLook[][], change: keyof typeof GRID_CHANGES, at: Cell): JoinedCells[] {
  const [place, span] = linesOf(change)
  if (!change.startsWith('del')) return []
  return joinedCells(looks).filter(each => each[place] === at[place] && each[span] > 1)
}

/** They begin in the next one, with their words. Answers the rows. */
function handOn(
  rows: readonly string[][],
  looks: CellLook[][],
  heads: readonly JoinedCells[],
  change: keyof typeof GRID_CHANGES,
): string[][] {
  const [place, span] = linesOf(change)
  const kept = rows.map(line => [...line])
  for (const head of heads) {
    const { row, col } = head
    const next = { row, col, [place]: head[place] + 1 }
    kept[next.row][next.col] = rows[row][col]
    looks[next.row][next.col] = { ...looks[row][col], [span]: head[span] - 1 }
  }
  return kept
}

/** Joined cells grow and shrink with a row or a column inside them. `first` is the place of the cell with this look. */
function grownLook(look: CellLook, first: Cell, change: keyof typeof GRID_CHANGES, at: Cell): CellLook {
  const [place, span] = linesOf(change)
  const line = at[place] + (change === 'rowBelow' || change === 'colAfter' ? 1 : 0)
  const count = look[span] ?? 1
  const isInside = line > first[place] && line < first[place] + count
  return isInside ? { ...look, [span]: count + (change.startsWith('del') ? -1 : 1) } : look
}
