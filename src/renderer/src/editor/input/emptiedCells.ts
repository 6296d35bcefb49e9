// Selected cells that are emptied or written over keep their first line: its side, its distances, and for what is typed next
// the look of its letters. The framework would begin them anew.
import { Extension } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { type EditorState, Plugin, Selection, type Transaction } from '@tiptap/pm/state'
import { CellSelection } from '@tiptap/pm/tables'
import { FORMAT_MARKS } from '../schema'
import { TYPED_OVER } from './insertTyped'

function firstOf(node: PmNode, test: (node: PmNode) => boolean): PmNode | undefined {
  let found: PmNode | undefined
  node.descendants(inner => {
    if (!found && test(inner)) found = inner
    return !found
  })
  return found
}

export function emptyCell(tr: Transaction, cell: PmNode, pos: number): void {
  const line = firstOf(cell, node => node.isTextblock)
  const end = pos + cell.nodeSize - 1
  // The line stays the same one: while changes are tracked, another would stand below the deleted words.
  if (cell.children.every(node => node.isTextblock)) tr.delete(pos + 2, end - 1)
  else if (line) tr.replaceWith(pos + 1, end, line.type.create(line.attrs))
}

/** Null for any other selection. `forText`: the caret goes into the first of them. */
export function emptiedCells({ selection, tr }: EditorState, forText = false): Transaction | null {
  if (!(selection instanceof CellSelection)) return null
  const cells: { cell: PmNode; pos: number }[] = []
  selection.forEachCell((cell, pos) => cells.push({ cell, pos }))
  cells.sort((a, b) => a.pos - b.pos)
  for (const { cell, pos } of cells.toReversed()) emptyCell(tr, cell, pos)
  if (!forText) return tr
  const letters = firstOf(cells[0].cell, node => node.isText)
  return tr
    .setSelection(Selection.near(tr.doc.resolve(cells[0].pos + 1)))
    .setStoredMarks(letters?.marks.filter(({ type }) => FORMAT_MARKS.includes(type.name)) ?? null)
}

export const EmptiedCells = Extension.create({
  name: 'emptiedCells',
  priority: 1000, // before the table's own keys
  addKeyboardShortcuts() {
    const empty = () => {
      const { state, view } = this.editor
      const { selection } = state
      // A whole table goes away.
      if (selection instanceof CellSelection && selection.isRowSelection() && selection.isColSelection())
        return false
      const tr = emptiedCells(state)
      if (tr?.docChanged) view.dispatch(tr)
      return tr !== null
    }
    return { Backspace: empty, Delete: empty }
  },
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleTextInput(view, _from, _to, text) {
          const tr = emptiedCells(view.state, true)
          if (tr) view.dispatch(tr.insertText(text).setMeta(TYPED_OVER, true).scrollIntoView())
          return tr !== null
        },
      },
    }),
  ],
})
