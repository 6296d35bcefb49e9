// What is dropped into an empty cell takes the place of its empty line.
import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'

export const DroppedInCell = Extension.create({
  name: 'droppedInCell',
  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, _before, { tr, selection }) {
        if (!transactions.some(tr => tr.getMeta('uiEvent') === 'drop')) return null
        const { $from } = selection
        let depth = $from.depth
        while (depth > 0 && !/cell/.test($from.node(depth).type.spec.tableRole ?? '')) depth--
        if (!depth || $from.node(depth).childCount !== 2) return null
        // The line lies above or below what the selection holds now.
        const cell = $from.node(depth)
        const line = 1 - $from.index(depth)
        if (cell.child(line).type.name !== 'paragraph' || cell.child(line).content.size) return null
        const start = $from.posAtIndex(line, depth)
        return tr.delete(start, start + 2)
      },
    }),
  ],
})
