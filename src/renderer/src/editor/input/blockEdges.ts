// Backspace and Delete where a line meets a block of another kind. The framework selects that block, and deletes it at the
// next press: a key that is held down would take whole tables and text boxes away. It stops there instead. Into a table a
// press leads.
import { Extension } from '@tiptap/core'
import { GapCursor } from '@tiptap/pm/gapcursor'
import { type EditorState, Plugin, Selection, TextSelection } from '@tiptap/pm/state'

/** Where the neighbouring table ends or begins, if the caret stands right beside it. */
function tableBeside({ doc, selection }: EditorState, back: boolean): number | null {
  const { $head, empty } = selection
  const isBetween = selection instanceof GapCursor
  const isAtEdge = $head.parentOffset === (back ? 0 : $head.parent.content.size)
  if (!empty || !(isBetween || ($head.parent.isTextblock && isAtEdge))) return null
  const $edge = isBetween ? $head : doc.resolve(back ? $head.before() : $head.after())
  return (back ? $edge.nodeBefore : $edge.nodeAfter)?.type.name === 'table' ? $edge.pos : null
}

export const BlockEdges = Extension.create({
  name: 'blockEdges',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleKeyDown(view, { key, repeat }) {
          if (key !== 'Backspace' && key !== 'Delete') return false
          const { state } = view
          if (repeat && !(state.selection instanceof TextSelection)) return true
          const back = key === 'Backspace'
          const edge = tableBeside(state, back)
          if (edge === null) return false
          if (repeat) return true
          const { $head } = state.selection
          // An empty line goes.
          if ($head.parent.isTextblock && !$head.parent.content.size) return false
          const inside = Selection.findFrom(state.doc.resolve(edge), back ? -1 : 1, true)
          if (inside) view.dispatch(state.tr.setSelection(inside).scrollIntoView())
          return true
        },
      },
    }),
  ],
})
