// Adding and deleting rows. The framework's own commands lose count beside a cell that is merged in both directions.
import type { Transaction } from '@tiptap/pm/state'
import { rowIsHeader, type TableRect } from '@tiptap/pm/tables'
import { setAttrs } from './attrsStep'
import { cellAt, cellsIn, type GridCell, rowsOf } from './grid'

const endOf = ({ node, row }: GridCell): number => row + node.attrs.rowspan

/** The cells that reach across the line above a row. */
export const cellsAcross = (grid: TableRect, line: number): GridCell[] =>
  cellsIn(grid).filter(cell => cell.row < line && endOf(cell) > line)

/** Puts into a row what cells that reach into it have from there on: empty, or with their content. */
export function continueCells(
  tr: Transaction,
  { map, table, tableStart }: TableRect,
  cells: readonly GridCell[],
  line: number,
  content: 'empty' | 'moved',
): void {
  for (const cell of cells.toSorted((a, b) => b.col - a.col)) {
    const { node, col } = cell
    const attrs = { ...node.attrs, rowspan: endOf(cell) - line }
    const rest = node.type.createAndFill(attrs, content === 'moved' ? node.content : null)!
    tr.insert(tableStart + map.positionAt(line, col, table), rest)
  }
}

/** An empty row above the one of that number. Cells of a header column go on in it; a header row is not doubled. */
export function insertRow(tr: Transaction, grid: TableRect, line: number): void {
  const { map, table, tableStart } = grid
  const { tableRow, tableCell } = table.type.schema.nodes
  const model = Math.max(0, line - 1)
  const isUnderHeader = rowIsHeader(map, table, model)
  const across = cellsAcross(grid, line)
  const spanned = new Set(across.map(({ pos }) => pos))
  const cells = Array.from({ length: map.width }, (_, col) => cellAt(grid, model, col))
    .filter(pos => !spanned.has(pos))
    .map(pos => (isUnderHeader ? tableCell : tr.doc.nodeAt(pos)!.type).createAndFill()!)
  setAttrs(tr, across, ({ node }) => ({ rowspan: node.attrs.rowspan + 1 }))
  tr.insert(rowsOf(grid)[line]?.pos ?? tableStart + table.content.size, tableRow.create(null, cells))
}

/** The selected rows, which must not be all. A cell that reaches beyond them stays, with its text. */
export function removeRows(tr: Transaction, grid: TableRect): void {
  const { top, bottom } = grid
  const rows = rowsOf(grid).slice(top, bottom)
  const last = rows[rows.length - 1]
  setAttrs(tr, cellsAcross(grid, top), cell => ({
    rowspan: cell.node.attrs.rowspan - (Math.min(bottom, endOf(cell)) - top),
  }))
  const startingHere = cellsAcross(grid, bottom).filter(({ row }) => row >= top)
  continueCells(tr, grid, startingHere, bottom, 'moved')
  tr.delete(rows[0].pos, last.pos + last.node.nodeSize)
}
