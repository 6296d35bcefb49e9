// The framework's own commands for new rows and columns, such as Tab in the last cell, add them in the table's looks too.
import { type Editor, Extension } from '@tiptap/core'
import type { Node as PmNode, ResolvedPos } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import type { TableRect } from '@tiptap/pm/tables'
import type { EditorView } from '@tiptap/pm/view'
import { GLANCE, type InLastRow, inLastRow } from '../../lib/lastRow'
import { isFromSync, isUndo, mappingOf } from '../positions'
import { insertColumn } from './commands/columns'
import { gridOf } from './commands/grid'
import { keepLooks } from './commands/placeLooks'
import { insertRow } from './commands/rows'

interface Props {
  editor: Editor
  state: EditorState
  tr: Transaction
  /**
   * Only its presence counts: Tiptap leaves it out when a command is merely asked whether it could
   * run.
   */
  dispatch?: unknown
}

/**
 * Takes the insertion and returns the command. Outside a table the command answers false; on a dry
 * run it answers true and leaves the transaction alone. `grid.table` is still the table from
 * before the insertion, so `keepLooks` gets the old node beside the changed transaction.
 */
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

interface Row {
  node: PmNode
  table: PmNode
  pos: number
  isLast: boolean
  /** Whether the place is in its last cell. */
  isAtEnd: boolean
}

/**
 * Climbs from the innermost node, so in a nested table the inner row is found. `isAtEnd` counts
 * the row's own cells, not grid columns.
 */
function rowAround($pos: ResolvedPos): Row | null {
  for (let depth = $pos.depth; depth > 0; depth--)
    if ($pos.node(depth).type.spec.tableRole === 'row')
      return {
        node: $pos.node(depth),
        table: $pos.node(depth - 1),
        pos: $pos.before(depth),
        isLast: $pos.indexAfter(depth - 1) === $pos.node(depth - 1).childCount,
        isAtEnd: $pos.indexAfter(depth) === $pos.node(depth).childCount,
      }
  return null
}

interface LastRow {
  does: InLastRow
  /** The changes of that time, the latest last. */
  recent: readonly Transaction[]
}

/**
 * Serves as the key of the plugin's state and as the name of the meta by which Tab marks its own
 * transaction.
 */
const lastRow = new PluginKey<LastRow>('lastRow')

/**
 * A transaction that a plugin appended counts as whoever caused the first one.
 */
const isOthers = (tr: Transaction): boolean => {
  const cause: Transaction = tr.getMeta('appendedTransaction') ?? tr
  return isFromSync(cause) && !isUndo(cause)
}

/** Whether others have just added rows below one that was the last. */
function wasLast({ pos }: Row, recent: readonly Transaction[]): boolean {
  for (const tr of recent.toReversed()) {
    // Leads the row's place back one change at a time, so `recent` must be an unbroken run that
    // ends at the present document.
    pos = mappingOf(tr).invert().map(pos)
    const $pos = tr.before.resolve(pos)
    if ($pos.nodeAfter?.type.spec.tableRole !== 'row') return false
    // With three rows and the caret's row at index 2, a change that adds a fourth finds 2 === 3 -
    // 1 in its `before`, and its sender decides the answer.
    if ($pos.index() === $pos.parent.childCount - 1) return isOthers(tr)
  }
  return false
}

function followLastRow(tr: Transaction, was: LastRow, before: EditorState, state: EditorState): LastRow {
  // Whoever has just added a row himself sees what is there.
  const recent = tr.getMeta(lastRow) ? [] : was.recent.filter(({ time }) => tr.time - time < GLANCE)
  // Pushed before `inRow` runs, so that `wasLast` sees this change too. A marked one empties the
  // list and stays out of it, which leaves no gap.
  if (tr.docChanged && !tr.getMeta(lastRow)) recent.push(tr)
  return { does: inRow(tr, was.does, before, state, recent), recent }
}

function inRow(
  tr: Transaction,
  was: InLastRow,
  before: EditorState,
  { selection }: EditorState,
  recent: readonly Transaction[],
): InLastRow {
  if (tr.getMeta(lastRow)) return 'writes'
  // Rows that others add below don't take away what the caret's row had.
  if (isOthers(tr)) return was
  const row = rowAround(selection.$head)
  const old = rowAround(before.selection.$head)
  if (!row) return null
  // The old place is mapped through the change, so text typed above the table doesn't make it
  // another row.
  const isSame = !!old && mappingOf(tr).map(old.pos) === row.pos
  // Nodes are immutable: another object at the same place means that the row's content or
  // attributes changed.
  const isWritten = isSame && old.node !== row.node
  const isLast = row.isLast || (!isSame && wasLast(row, recent))
  const isAdded = isSame && row.table.childCount > old.table.childCount
  return inLastRow(was, { isSame, isLast, isWritten, isAdded })
}

export const TableGrowth = Extension.create({
  name: 'tableGrowth',
  addProseMirrorPlugins: () => [
    new Plugin<LastRow>({
      key: lastRow,
      state: { init: () => ({ does: null, recent: [] }), apply: followLastRow },
    }),
  ],
  addKeyboardShortcuts() {
    return {
      Tab: () => {
        const { state } = this.editor
        // False passes the key on to the other bindings of Tab.
        if (!lastRow.getState(state)?.does || !rowAround(state.selection.$head)?.isAtEnd) return false
        // The row must exist before the caret can go on to it. All share one transaction, so the
        // meta makes the new row 'writes' at once, and Tab at its end adds another.
        return this.editor.chain().addRowAfter().goToNextCell().setMeta(lastRow, true).run()
      },
    }
  },
  // `bottom` and `right` lie one past the selection: with rows 1 and 2 selected, the row above
  // gets 1 and 1, the one below 3 and 2.
  addCommands: () => ({
    addRowBefore: grow('rows', (tr, grid) => insertRow(tr, grid, grid.top, grid.top)),
    addRowAfter: grow('rows', (tr, grid) => insertRow(tr, grid, grid.bottom, grid.bottom - 1)),
    addColumnBefore: grow('columns', (tr, grid, view) => insertColumn(view, tr, grid, grid.left, grid.left)),
    addColumnAfter: grow('columns', (tr, grid, view) =>
      insertColumn(view, tr, grid, grid.right, grid.right - 1),
    ),
  }),
})
