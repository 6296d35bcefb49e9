// Tables on slides: new ones, and changes of their rows and columns.

import {
  type CellLook,
  type ElementPatch,
  fitToStage,
  MOST_COLUMNS,
  MOST_ROWS,
  type NewElement,
  type SlideElement,
  type SlideTable,
  STAGE_H,
  WIDE_STAGE_W,
} from '../model'

export interface Cell {
  row: number // counted from 0
  col: number
}

export type TableChange = keyof typeof GRID_CHANGES | 'header' | 'banded'

const blanks = (length: number) => Array.from({ length }, () => '')
const withRow = <T>(rows: T[][], at: number, blank: T) =>
  rows.toSpliced(
    at,
    0,
    rows[0].map(() => blank),
  )
const withColumn = <T>(rows: T[][], at: number, blank: T) => rows.map(row => row.toSpliced(at, 0, blank))

const GRID_CHANGES = {
  rowAbove: (rows, { row }, blank) => withRow(rows, row, blank),
  rowBelow: (rows, { row }, blank) => withRow(rows, row + 1, blank),
  colBefore: (rows, { col }, blank) => withColumn(rows, col, blank),
  colAfter: (rows, { col }, blank) => withColumn(rows, col + 1, blank),
  delRow: (rows, { row }) => rows.toSpliced(row, 1),
  delCol: (rows, { col }) => rows.map(row => row.toSpliced(col, 1)),
} satisfies Record<string, <T>(rows: T[][], cell: Cell, blank: T) => T[][]>

export const columnCount = (rows: readonly string[][]): number => Math.max(1, ...rows.map(row => row.length))

export function tableEl(rows: number, columns: number, stageW: number): NewElement {
  const w = Math.min(1100, columns * 160)
  const h = rows * 46
  const box = { x: Math.round((WIDE_STAGE_W - w) / 2), y: Math.max(40, Math.round((STAGE_H - h) / 2)), w, h }
  const table = { rows: Array.from({ length: rows }, () => blanks(columns)) }
  return { kind: 'table', table, size: 18, ...fitToStage(box, stageW) }
}

/** The nearest cell that the table has; without one given, its last. */
export function cellWithin(rows: readonly string[][], cell: Cell = { row: Infinity, col: Infinity }): Cell {
  return { row: Math.min(cell.row, rows.length - 1), col: Math.min(cell.col, columnCount(rows) - 1) }
}

/** Copied cells laid over those of a table, which grows with them. Not whole: there were more than a table can have. */
export function fillTable(
  { table, h }: Pick<SlideElement, 'table' | 'h'>,
  cells: readonly (readonly { text: string }[])[],
  { row, col }: Cell,
): { patch: ElementPatch; isWhole: boolean } {
  const old = table?.rows ?? []
  const [height, width] = [row + cells.length, col + Math.max(...cells.map(line => line.length))]
  const columns = Math.min(MOST_COLUMNS, Math.max(columnCount(old), width))
  const rows = Array.from({ length: Math.min(MOST_ROWS, Math.max(old.length, height)) }, (_, r) =>
    Array.from({ length: columns }, (_, c) => cells[r - row]?.[c - col]?.text ?? old[r]?.[c] ?? ''),
  )
  const { widths, ...others } = { ...table }
  const kept = widths && columns === columnCount(old) ? { widths } : {}
  return {
    patch: {
      table: { ...others, ...kept, rows },
      h: Math.round((h / Math.max(1, old.length)) * rows.length),
    },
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
  const rows = GRID_CHANGES[change](padded, at, '')
  if (!rows[0]?.length) return undefined
  const { widths: _, looks, ...others } = table
  // Joined cells come apart: a new row or column may lie between them.
  const unjoined =
    looks &&
    padded.map((row, r) => row.map((_text, c) => ({ ...looks[r]?.[c], cols: undefined, rows: undefined })))
  const moved = unjoined && { looks: GRID_CHANGES[change]<CellLook>(unjoined, at, {}) }
  return { table: { ...others, ...moved, rows }, h: Math.round((h / padded.length) * rows.length) }
}

/** Whether another cell lies over it. */
export function isCovered({ looks = [] }: SlideTable, row: number, col: number): boolean {
  return looks.some((line, r) =>
    line.some(
      ({ cols = 1, rows = 1 }, c) =>
        (r !== row || c !== col) && r <= row && row < r + rows && c <= col && col < c + cols,
    ),
  )
}
