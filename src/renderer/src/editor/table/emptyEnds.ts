// What is selected from beside a table into an empty cell stays selected, and so from a cell to an empty line beside the
// table. The framework takes the start of a line for the end of the one before, but an empty line has no other place.
import { Plugin, type Selection, TextSelection } from '@tiptap/pm/state'
import { tableEditingKey } from '@tiptap/pm/tables'

function endsInEmptyLine(selection: Selection): boolean {
  const { $from, $to, empty } = selection
  if (empty || !(selection instanceof TextSelection) || $to.parent.childCount) return false
  const { tableRole } = $from.node($from.sharedDepth($to.pos)).type.spec
  return tableRole !== 'table' && tableRole !== 'row' // there its cells are selected
}

/** The framework's handling of tables, which lets such selections stand. */
export function withEmptyEnds(plugin: Plugin): Plugin {
  const { appendTransaction } = plugin.spec
  if (plugin.spec.key !== tableEditingKey || !appendTransaction) return plugin
  return new Plugin({
    ...plugin.spec,
    appendTransaction(transactions, before, state) {
      const tr = appendTransaction.call(this, transactions, before, state)
      if (!tr || !endsInEmptyLine(state.selection)) return tr
      return tr.docChanged ? tr.setSelection(state.selection.map(tr.doc, tr.mapping)) : null
    },
  })
}
