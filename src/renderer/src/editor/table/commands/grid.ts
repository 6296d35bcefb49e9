// The table at the selection as a grid of slots, and the wrapper that every command on it runs through.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import type { EditorState, Transaction } from '@tiptap/pm/state'
import { isInTable, type Rect, selectedRect, TableMap, type TableRect } from '@tiptap/pm/tables'
import { sideOfTable } from '../../paragraph'
import { asOneStep } from '../../undo/steps'

export interface GridCell {
  node: PmNode
  pos: number // in the document
  /** The slot where it was first met. */
  row: number
  col: number
}

/** The selection's rectangle in its innermost table; null outside a table. */
export const gridOf = (state: EditorState): TableRect | null =>
  isInTable(state) ? selectedRect(state) : null

export function wholeGrid(table: PmNode, tableStart: number): TableRect {
  const map = TableMap.get(table)
  return { table, map, tableStart, top: 0, left: 0, bottom: map.height, right: map.width }
}

export const tableIsRtl = (doc: PmNode, { tableStart, table }: TableRect): boolean =>
  sideOfTable(doc, tableStart - 1, table) === 'rtl'

/** The rows with their positions in the document. */
export function rowsOf({ table, tableStart }: TableRect): { node: PmNode; pos: number }[] {
  const rows: { node: PmNode; pos: number }[] = []
  table.forEach((node, offset) => void rows.push({ node, pos: tableStart + offset }))
  return rows
}

/** Each cell that covers a slot of the rectangle, once, row by row. Sides left out are the table's own. */
export function cellsIn(grid: TableRect, rect: Partial<Rect> = {}): GridCell[] {
  const { map, tableStart } = grid
  const { top = 0, left = 0, bottom = map.height, right = map.width } = rect
  // `nodeAt` would walk the rows once for every cell.
  const unmet = new Map<number, PmNode>()
  for (const { node, pos } of rowsOf(grid))
    node.forEach((cell, offset) => void unmet.set(pos + 1 + offset, cell))
  const cells: GridCell[] = []
  for (let row = top; row < bottom; row++) {
    for (let col = left; col < right; col++) {
      const pos = tableStart + map.map[row * map.width + col]
      const node = unmet.get(pos)
      if (node) cells.push({ node, pos, row, col })
      unmet.delete(pos)
    }
  }
  return cells
}

export const selected = (grid: TableRect): GridCell[] => cellsIn(grid, grid)

/** The position of the cell at a slot. */
export const cellAt = ({ map, tableStart }: TableRect, row: number, col: number): number =>
  tableStart + map.map[row * map.width + col]

/** A table that follows its first letter must not turn round because another cell now comes first. */
export function keepDirection(tr: Transaction, pos: number, before: PmNode): void {
  const table = tr.doc.nodeAt(pos)
  if (table?.type !== before.type || table.content === before.content) return
  const side = sideOfTable(tr.doc, pos, before)
  if (sideOfTable(tr.doc, pos, table) !== side) tr.setNodeAttribute(pos, 'dir', side)
}

/** Sends a command's transaction as one step of the history, and gives the text the keyboard. */
export function send(editor: Editor, tr: Transaction): void {
  tr.setMeta('preventAutolink', true) // which would take each step a second time to look for typed addresses
  if (tr.docChanged || tr.selectionSet) asOneStep(editor, () => editor.view.dispatch(tr.scrollIntoView()))
  editor.view.focus()
}

/** False outside a table; true otherwise, also when the command found nothing to do. */
export function run(editor: Editor, command: (tr: Transaction, grid: TableRect) => void): boolean {
  const grid = editor.isDestroyed ? null : gridOf(editor.state)
  if (!grid) return false
  const { tr } = editor.state
  command(tr, grid)
  send(editor, tr)
  return true
}
