// Cells that are pasted over marked ones stand in their place, whole: none is cut off or repeated to make up the number.
import type { Editor } from '@tiptap/core'
import { TextSelection, type Transaction } from '@tiptap/pm/state'
import { removeColumn, type TableRect } from '@tiptap/pm/tables'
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

/** Empty rows in the looks of the one above them. */
function addRows(tr: Transaction, grid: TableRect, line: number, count: number): void {
  insertRow(tr, grid, line, line - 1)
  const { pos, node } = rowsOf(gridFrom(tr, grid.tableStart))[line]
  tr.insert(
    pos + node.nodeSize,
    Array.from({ length: count - 1 }, () => node),
  )
}

/** Those behind the first `left` ones. */
function removeColumns(editor: Editor, tr: Transaction, tableStart: number, left: number): void {
  const { table, map } = gridFrom(tr, tableStart)
  for (let column = map.width - 1; column >= left; column--)
    removeColumn(tr, gridFrom(tr, tableStart), column)
  if (map.width > left) keepLooks(editor, tr, tableStart - 1, table, 'columns')
}

/**
 * Marked rows become as many as were copied, and a whole table gets their columns too. Of other marked cells, those for which
 * nothing was copied are emptied. The caret is then in the first cell.
 */
export function withRoom(editor: Editor, grid: TableRect, { width, height }: Size): Transaction {
  const { state } = editor
  const { tr } = state
  const { map, table, tableStart, top, left, bottom, right } = grid
  const isTable = bottom - top === map.height && right - left === map.width
  if (isTable || selectedLines(state)?.lines === 'rows') {
    const missing = top + height - bottom
    if (missing > 0) addRows(tr, grid, bottom, missing)
    if (missing < 0) removeRows(tr, { ...grid, top: top + height })
    keepLooks(editor, tr, tableStart - 1, table, 'rows')
    if (isTable) removeColumns(editor, tr, tableStart, width)
    keepDirection(tr, tableStart - 1, table)
  } else {
    const isLeft = ({ row, col }: { row: number; col: number }) => row >= top + height || col >= left + width
    for (const { node, pos } of selected(grid).filter(isLeft).reverse())
      tr.replaceWith(pos + 1, pos + node.nodeSize - 1, cellLike(node, node.type).content)
  }
  return tr.setSelection(TextSelection.near(tr.doc.resolve(cellAt(grid, top, left) + 1)))
}
