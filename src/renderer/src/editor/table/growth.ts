// The framework's own commands for new rows and columns, such as Tab in the last cell, add them in the table's looks too.
import { type Editor, Extension } from '@tiptap/core'
import type { EditorState, Transaction } from '@tiptap/pm/state'
import type { TableRect } from '@tiptap/pm/tables'
import type { EditorView } from '@tiptap/pm/view'
import { insertColumn } from './commands/columns'
import { gridOf } from './commands/grid'
import { keepLooks } from './commands/placeLooks'
import { insertRow } from './commands/rows'

interface Props {
  editor: Editor
  state: EditorState
  tr: Transaction
  dispatch?: unknown
}

const grow =
  (parts: 'rows' | 'columns', insert: (tr: Transaction, grid: TableRect, view: EditorView) => void) =>
  () =>
  (props: Props) => {
    const grid = gridOf(props.state)
    if (grid && props.dispatch) {
      insert(props.tr, grid, props.editor.view)
      keepLooks(props.editor, props.tr, grid.tableStart - 1, grid.table, parts)
    }
    return !!grid
  }

export const TableGrowth = Extension.create({
  name: 'tableGrowth',
  addCommands: () => ({
    addRowBefore: grow('rows', (tr, grid) => insertRow(tr, grid, grid.top, grid.top)),
    addRowAfter: grow('rows', (tr, grid) => insertRow(tr, grid, grid.bottom, grid.bottom - 1)),
    addColumnBefore: grow('columns', (tr, grid, view) => insertColumn(view, tr, grid, grid.left, grid.left)),
    addColumnAfter: grow('columns', (tr, grid, view) =>
      insertColumn(view, tr, grid, grid.right, grid.right - 1),
    ),
  }),
})
