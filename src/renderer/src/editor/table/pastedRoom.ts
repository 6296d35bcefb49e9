// Cells that are pasted over marked ones stand in their place, whole: none is cut off or repeated to make up the number.
import type { Editor } from '@tiptap/core'
import { TextSelection, type Transaction } from '@tiptap/pm/state'
import { CellSelection, removeColumn, type TableRect } from '@tiptap/pm/tables'
import { cellAt, keepDirection, rowsOf, selected } from './commands/grid'
import { keepLooks } from './commands/placeLooks'
import { cellLike, insertRow, removeRows } from './commands/rows'
import { selectedLines } from './commands/selectedLines'
import { gridFrom } from './commands/widths'

export interface Size {
  width: number
  height: number
}

/** Whether what was copied is as large as what is marked. A single cell, row or column fills it. */
export const fills = ({ top, left, bottom, right }: TableRect, { width, height }: Size): boolean =>
  (height === 1 || height === bottom - top) && (width === 1 || width === right - left)

const isTable = ({ map, top, left, bottom, right }: TableRect): boolean =>
  bottom - top === map.height && right - left === map.width

/**
 * Marked rows become no more than were copied, and a marked table gets no more columns either. This is an edit of its own, which
 * tracked changes show as one. The others stay marked.
 */
export function removeSurplus(editor: Editor, grid: TableRect, { width, height }: Size): void {
  const { state, view } = editor
  const { tr } = state
  const { map, table, tableStart, top, left } = grid
  if (!isTable(grid) && selectedLines(state)?.lines !== 'rows') return
  const bottom = Math.min(grid.bottom, top + height)
  const right = isTable(grid) ? Math.min(map.width, width) : grid.right
  if (bottom < grid.bottom) {
    removeRows(tr, { ...grid, top: bottom })
    keepLooks(editor, tr, tableStart - 1, table, 'rows')
  }
  if (right < grid.right) {
    const rows = gridFrom(tr, tableStart).table
    for (let column = map.width - 1; column >= right; column--)
      removeColumn(tr, gridFrom(tr, tableStart), column)
    keepLooks(editor, tr, tableStart - 1, rows, 'columns')
  }
  if (!tr.docChanged) return
  keepDirection(tr, tableStart - 1, table)
  view.dispatch(tr)
  const { doc } = editor.state
  const now = gridFrom(editor.state.tr, tableStart)
  const marked = CellSelection.create(doc, cellAt(now, top, left), cellAt(now, bottom - 1, right - 1))
  view.dispatch(editor.state.tr.setSelection(marked))
}

/** Empty rows in the looks of the one above them. */
function addRows(tr: Transaction, grid: TableRect, line: number, count: number): void {
  insertRow(tr, grid, line, line - 1)
  const { pos, node } = rowsOf(gridFrom(tr, grid.tableStart))[line]
  tr.insert(
    pos + node.nodeSize,
    Array.from({ length: count - 1 }, () => node),
  )
}

/** Marked rows become as many as were copied. Of other marked cells, those for which nothing was copied are emptied. The caret is then in the first one. */
export function withRoom(editor: Editor, grid: TableRect, { width, height }: Size): Transaction {
  const { state } = editor
  const { tr } = state
  const { table, tableStart, top, left, bottom } = grid
  if (isTable(grid) || selectedLines(state)?.lines === 'rows') {
    if (top + height > bottom) {
      addRows(tr, grid, bottom, top + height - bottom)
      keepLooks(editor, tr, tableStart - 1, table, 'rows')
      keepDirection(tr, tableStart - 1, table)
    }
  } else {
    const isLeft = ({ row, col }: { row: number; col: number }) => row >= top + height || col >= left + width
    for (const { node, pos } of selected(grid).filter(isLeft).reverse())
      tr.replaceWith(pos + 1, pos + node.nodeSize - 1, cellLike(node, node.type).content)
  }
  return tr.setSelection(TextSelection.near(tr.doc.resolve(cellAt(grid, top, left) + 1)))
}
