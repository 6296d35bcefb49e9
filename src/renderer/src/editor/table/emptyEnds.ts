// What is selected from beside a table into an empty cell stays selected, and so from a cell to an empty line beside the
// table. The framework takes the start of a line for the end of the one before, but an empty line has no other place. Of
// several lines above a table it would leave the first one only.
import { Plugin, Selection, TextSelection } from '@tiptap/pm/state'
import { tableEditingKey } from '@tiptap/pm/tables'
import type { EditorView } from '@tiptap/pm/view'
import { tableDepth } from '../input/acrossTables'
import { goSideways } from './rightToLeft'

function endsInEmptyLine(selection: Selection): boolean {
  const { $from, $to, empty } = selection
  if (empty || !(selection instanceof TextSelection) || $to.parent.childCount) return false
  const { tableRole } = $from.node($from.sharedDepth($to.pos)).type.spec
  return tableRole !== 'table' && tableRole !== 'row' // there its cells are selected
}

/** What is selected from above a table to the start of the words in a cell, up to the end of the line before them. */
function upToWords(selection: Selection): Selection | null {
  const { $from, $to, anchor, head } = selection
  if (!(selection instanceof TextSelection) || $to.parentOffset || !$to.parent.childCount) return null
  if (tableDepth($to, $from.pos) === null || tableDepth($from, $to.pos) !== null) return null
  const end = Selection.findFrom($to.doc.resolve($to.before()), -1, true)?.head
  if (end === undefined || end <= $from.pos) return null
  return TextSelection.create($to.doc, Math.min(anchor, end), Math.min(head, end))
}

/** Arrows to the side lead through words, and to the end of selected ones, as in any text. */
const isInWords = ({ state: { selection } }: EditorView, { key }: KeyboardEvent): boolean =>
  (key === 'ArrowLeft' || key === 'ArrowRight') && selection instanceof TextSelection

/** The framework's handling of tables, which lets such selections stand. */
export function withEmptyEnds(plugin: Plugin): Plugin {
  const { appendTransaction, props } = plugin.spec
  if (plugin.spec.key !== tableEditingKey || !appendTransaction) return plugin
  return new Plugin({
    ...plugin.spec,
    props: {
      ...props,
      handleKeyDown(view, event) {
        return (
          goSideways(view, event) ||
          (!isInWords(view, event) && props?.handleKeyDown?.call(this, view, event))
        )
      },
    },
    appendTransaction(transactions, before, state) {
      const tr = appendTransaction.call(this, transactions, before, state)
      const kept = endsInEmptyLine(state.selection) ? state.selection : upToWords(state.selection)
      if (!tr || !kept) return tr
      if (kept === state.selection && !tr.docChanged) return null
      return tr.setSelection(tr.docChanged ? kept.map(tr.doc, tr.mapping) : kept)
    },
  })
}
