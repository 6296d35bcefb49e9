// Ctrl with the arrows up and down: from the start of one paragraph to that of the next. The browser goes as far as it
// has a line of its own for, which is the middle of a paragraph.
import { Extension } from '@tiptap/core'
import type { ResolvedPos } from '@tiptap/pm/model'
import { type EditorState, Selection, TextSelection } from '@tiptap/pm/state'
import { lineWithEnd } from '../../lib/selectedParagraphs'
import { tableDepth } from './acrossTables'

/** In two cells of one table. */
const isInOtherCell = ($place: ResolvedPos, other: number) =>
  /^(table|row)$/.test($place.node($place.sharedDepth(other)).type.spec.tableRole ?? '')

/** The nearest line from a place on. What is selected from beside a table takes it whole, and from a cell no other one. */
function nextLine($place: ResolvedPos, way: 1 | -1, anchor: number | null): Selection | null {
  const next = Selection.findFrom($place, way, true)
  const table = next && anchor !== null ? tableDepth(next.$head, anchor) : null
  if (next && anchor !== null && isInOtherCell(next.$head, anchor)) return null
  if (!next || table === null) return next
  const beyond = way > 0 ? next.$head.after(table) : next.$head.before(table)
  return nextLine($place.doc.resolve(beyond), way, anchor)
}

/**
 * The start of the paragraph below; above, that of the caret's own first. At the end of the text, its end. What is selected
 * ends with its last paragraph before it goes on over a table or a break, and with a table before it goes on above it.
 */
function target({ doc, selection }: EditorState, down: boolean, extend: boolean): number {
  const { $head, anchor } = selection
  if (!$head.depth) return Selection.near($head, down ? 1 : -1).head
  const start = $head.parent.isTextblock ? $head.start() : $head.pos
  if (!down && $head.pos > start) return start
  if (down && extend && $head.parent.isTextblock && tableDepth($head, anchor) === null) {
    const { to } = lineWithEnd($head)
    if (to > $head.pos) return to
  }
  const way = down ? 1 : -1
  const edge = doc.resolve(down ? $head.after() : $head.before())
  const next = nextLine(edge, way, extend ? anchor : null)
  if (!next) return down ? $head.end() : start
  const isOverTable = !next.eq(Selection.findFrom(edge, way, true)!)
  return isOverTable ? next.head : next.$head.start()
}

const move = (down: boolean, extend: boolean) => (state: EditorState) => {
  const $head = state.doc.resolve(target(state, down, extend))
  return state.tr.setSelection(TextSelection.between(extend ? state.selection.$anchor : $head, $head))
}

export const ParagraphKeys = Extension.create({
  name: 'paragraphKeys',
  addKeyboardShortcuts() {
    const key = (down: boolean, extend: boolean) => () => {
      const { view } = this.editor
      view.dispatch(move(down, extend)(view.state).scrollIntoView())
      return true
    }
    return {
      'Ctrl-ArrowDown': key(true, false),
      'Ctrl-ArrowUp': key(false, false),
      'Ctrl-Shift-ArrowDown': key(true, true),
      'Ctrl-Shift-ArrowUp': key(false, true),
    }
  },
})
