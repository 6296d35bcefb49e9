// Cells that are pasted over marked ones stand in their place, whole: none is cut off or repeated to make up the number.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { type EditorState, TextSelection, type Transaction } from '@tiptap/pm/state'
import { CellSelection, removeColumn, type TableRect } from '@tiptap/pm/tables'
import { setAttrs } from '../schema/attrsStep'
import { cellAt, keepDirection, rowsOf } from './commands/grid'
import { keepLooks } from './commands/placeLooks'
import { cellLike, cellsAcross, insertRow, removeRows } from './commands/rows'
import { LineSelection, selectedLines } from './commands/selectedLines'
import { gridFrom } from './commands/widths'

export interface Size {
  width: number
  height: number
}

/** Whether what was copied is as large as what is marked. A single cell, row or column fills it. */
export const fills = ({ top, left, bottom, right }: TableRect, { width, height }: Size): boolean =>
  (height === 1 || height === bottom - top) && (width === 1 || width === right - left)

/** What is pasted over marked cells of another number. */
export interface Pasted extends Size {
  /** Whether whole lines are marked, of which none is left over. */
  over: 'table' | 'rows' | 'cells'
}

export function pastedOn(state: EditorState, grid: TableRect, size: Size): Pasted {
  const { map, top, left, bottom, right } = grid
  const isTable = bottom - top === map.height && right - left === map.width
  const over = isTable ? 'table' : selectedLines(state)?.lines === 'rows' ? 'rows' : 'cells'
  return { ...size, over }
}

/**
 * Marked rows become no more than were copied, and a marked table gets no more columns either. This is an edit of its own, which
 * tracked changes show as one. The others stay marked.
 */
export function removeSurplus(editor: Editor, grid: TableRect, { width, height, over }: Pasted): void {
  const { state, view } = editor
  const { tr } = state
  const { map, table, tableStart, top, left } = grid
  if (over === 'cells') return
  const bottom = Math.min(grid.bottom, top + height)
  const right = over === 'table' ? Math.min(map.width, width) : grid.right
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
  const Marked = state.selection instanceof LineSelection ? LineSelection : CellSelection
  const [first, last] = [cellAt(now, top, left), cellAt(now, bottom - 1, right - 1)]
  view.dispatch(editor.state.tr.setSelection(new Marked(doc.resolve(first), doc.resolve(last))))
}

/** Empty rows in the looks of the one above them. */
function addRows(tr: Transaction, grid: TableRect, line: number, count: number): void {
  insertRow(tr, grid, line, line - 1)
  const now = gridFrom(tr, grid.tableStart)
  const { pos, node } = rowsOf(now)[line]
  setAttrs(tr, cellsAcross(now, line), ({ node }) => ({ rowspan: node.attrs.rowspan + count - 1 }))
  tr.insert(
    pos + node.nodeSize,
    Array.from({ length: count - 1 }, () => node),
  )
}

/** Marked rows become as many as were copied. Marked cells for which nothing was copied are emptied. The caret is then in the first one. */
export function withRoom(editor: Editor, grid: TableRect, { width, height, over }: Pasted): Transaction {
  const { tr, selection } = editor.state
  const { map, table, tableStart, top, left, bottom } = grid
  if (over !== 'cells' && top + height > bottom) {
    addRows(tr, grid, bottom, top + height - bottom)
    keepLooks(editor, tr, tableStart - 1, table, 'rows')
    keepDirection(tr, tableStart - 1, table)
  }
  const marked = selection as CellSelection
  const unfilled: { node: PmNode; pos: number }[] = []
  marked.forEachCell((node, pos) => {
    const cell = map.findCell(pos - tableStart)
    if (cell.top >= top + height || cell.left >= left + width) unfilled.push({ node, pos })
  })
  for (const { node, pos } of unfilled.reverse())
    tr.replaceWith(pos + 1, pos + node.nodeSize - 1, cellLike(node, node.type).content)
  return tr.setSelection(TextSelection.near(tr.doc.resolve(cellAt(grid, top, left) + 1)))
}
