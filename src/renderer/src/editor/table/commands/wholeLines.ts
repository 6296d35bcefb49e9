// Whole rows and columns on the clipboard: a cut takes them away, and pasted into a table they stand there as its own.
import type { Editor } from '@tiptap/core'
import { Fragment, type Node as PmNode, type Slice } from '@tiptap/pm/model'
import {
  type EditorState,
  Plugin,
  PluginKey,
  type Selection,
  TextSelection,
  type Transaction,
} from '@tiptap/pm/state'
import { CellSelection, deleteColumn, __pastedCells as pastedCells, type TableRect } from '@tiptap/pm/tables'
import { cellAt, cellsIn, gridOf, keepDirection, rowsOf } from './grid'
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

const LAST_CUT = new PluginKey<Selection | null>('lastLinesCut')

/** Knows the caret that a cut of last lines left. Any change of the text or of the caret makes another one. */
export const lastLinesCut = (): Plugin =>
  new Plugin<Selection | null>({
    key: LAST_CUT,
    state: {
      init: () => null,
      apply: (tr, caret) => (tr.getMeta(LAST_CUT) ? tr.selection : caret),
    },
  })

/** Null where no whole rows or columns are selected. */
export function withoutWholeLines(editor: Editor): Transaction | null {
  const { state } = editor
  const lines = wholeLines(state)
  if (!lines) return null
  const grid = gridOf(state)!
  let { tr } = state
  if (lines === 'rows') removeRows(tr, grid)
  else
    deleteColumn(state, without => {
      tr = without
    })
  keepLooks(editor, tr, grid.tableStart - 1, grid.table, lines)
  keepDirection(tr, grid.tableStart - 1, grid.table)
  // The next column would be selected, and below the last row the caret would leave the table.
  const left = gridFrom(tr, grid.tableStart)
  const { width, height } = left.map
  const cell = cellAt(left, Math.min(grid.top, height - 1), Math.min(grid.left, width - 1))
  tr.setSelection(TextSelection.near(tr.doc.resolve(cell + 1)))
  if (grid.top >= height || grid.left >= width) tr.setMeta(LAST_CUT, true)
  return tr
}

/**
 * Before the caret's own, or before a merged cell that reaches there; last ones that were just cut, behind it.
 * Tells where they begin.
 */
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
  const isBehind = LAST_CUT.getState(editor.state) === editor.state.selection
  const [row, column] = isBehind ? [grid.bottom, grid.right] : [grid.top, grid.left]
  let line = lines === 'rows' ? row : column
  if (lines === 'rows') {
    while (cellsAcross(grid, line).length) line--
    const old = rowsOf(grid)
    const { repeatHeader = false } = old[line]?.node.attrs ?? {}
    const news = rows.map((cells, i) =>
      tableRow.create(
        { ...slice.content.maybeChild(i)?.attrs, repeatHeader },
        cells.append(Fragment.from(empty(map.width - width))),
      ),
    )
    for (const { node, pos } of old.toReversed())
      if (width > map.width) tr.insert(pos + node.nodeSize - 1, empty(width - map.width))
    tr.insert(tr.mapping.map(old[line]?.pos ?? tableStart + table.content.size), news)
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
