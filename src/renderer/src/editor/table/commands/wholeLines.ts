// Whole rows and columns on the clipboard: a cut takes them away, and pasted into a table they stand there as its own.
import type { Editor } from '@tiptap/core'
import { Fragment, type Node as PmNode, type Slice } from '@tiptap/pm/model'
import { type EditorState, TextSelection, type Transaction } from '@tiptap/pm/state'
import { CellSelection, deleteColumn, __pastedCells as pastedCells, type TableRect } from '@tiptap/pm/tables'
import { cellsIn, gridOf, keepDirection, rowsOf } from './grid'
import { keepLooks } from './placeLooks'
import { cellsAcross, removeRows } from './rows'
import { gridFrom } from './widths'

export type WholeLines = 'rows' | 'columns'

/** Null for a whole table, and for cells. The only cell of a row is one, and so is the only one of a column. */
export function wholeLines(state: EditorState): WholeLines | null {
  const { selection } = state
  if (!(selection instanceof CellSelection)) return null
  const isOfRows = selection.isRowSelection()
  if (isOfRows === selection.isColSelection()) return null
  const { width, height } = gridOf(state)!.map
  if (isOfRows) return width > 1 ? 'rows' : null
  return height > 1 ? 'columns' : null
}

/** Null where no whole rows or columns are selected. */
export function withoutWholeLines(editor: Editor): Transaction | null {
  const { state } = editor
  const lines = wholeLines(state)
  if (!lines) return null
  const grid = gridOf(state)!
  let { tr } = state
  if (lines === 'rows') removeRows(tr, grid)
  else {
    deleteColumn(state, without => {
      tr = without
    })
    // The next column would be selected, and the next paste go over its words.
    const { map } = gridFrom(tr, grid.tableStart)
    const cell = map.map[Math.min(grid.left, map.width - 1)]
    tr.setSelection(TextSelection.near(tr.doc.resolve(grid.tableStart + cell + 1)))
  }
  keepLooks(editor, tr, grid.tableStart - 1, grid.table, lines)
  keepDirection(tr, grid.tableStart - 1, grid.table)
  return tr
}

/** Before the caret's own, or before a merged cell that reaches there. Tells where they begin. */
export function insertLines(
  editor: Editor,
  tr: Transaction,
  grid: TableRect,
  slice: Slice,
  lines: WholeLines,
): number {
  const { map, table, tableStart } = grid
  const { tableRow, tableCell } = table.type.schema.nodes
  const { rows, width } = pastedCells(slice)!
  const empty = (count: number): PmNode[] =>
    Array.from({ length: Math.max(0, count) }, () => tableCell.createAndFill()!)
  let line = lines === 'rows' ? grid.top : grid.left
  if (lines === 'rows') {
    while (cellsAcross(grid, line).length) line--
    const old = rowsOf(grid)
    const { repeatHeader } = old[line].node.attrs
    const news = rows.map((cells, i) =>
      tableRow.create(
        { ...slice.content.maybeChild(i)?.attrs, repeatHeader },
        cells.append(Fragment.from(empty(map.width - width))),
      ),
    )
    for (const { node, pos } of old.toReversed())
      if (width > map.width) tr.insert(pos + node.nodeSize - 1, empty(width - map.width))
    tr.insert(tr.mapping.map(old[line].pos), news)
  } else {
    const cells = cellsIn(grid)
    while (cells.some(({ node, col }) => col < line && col + node.attrs.colspan > line)) line--
    const further = rows
      .slice(map.height)
      .map(row => tableRow.create(null, [...empty(line), ...row.content, ...empty(map.width - line)]))
    if (further.length) tr.insert(tableStart + table.content.size, further)
    for (let row = map.height - 1; row >= 0; row--)
      tr.insert(tableStart + map.positionAt(row, line, table), rows[row] ?? empty(width))
  }
  keepLooks(editor, tr, tableStart - 1, table, lines, true)
  keepDirection(tr, tableStart - 1, table)
  return line
}
