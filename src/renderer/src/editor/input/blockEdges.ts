// Backspace and Delete where a line meets a block of another kind. The framework selects that block, and deletes it at the
// next press: a key that is held down would take whole tables and text boxes away. It stops there instead. Into a table a
// press leads. What stands under a line comes up to it out of any list, and no key reaches beyond the cell of its line.
import { Extension } from '@tiptap/core'
import { GapCursor } from '@tiptap/pm/gapcursor'
import { type EditorState, Plugin, Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import { deleteEmptyItem, isItem, isList, joinLists } from '../../lib/listItems'
import { isBreak } from '../schema'
import { isFurtherLine, leaveToItemAbove } from './listSeams'

/** Where the neighbouring table ends or begins, if the caret stands right beside it. */
function tableBeside({ doc, selection }: EditorState, back: boolean): number | null {
  const { $head, empty } = selection
  const isBetween = selection instanceof GapCursor
  const isAtEdge = $head.parentOffset === (back ? 0 : $head.parent.content.size)
  if (!empty || !(isBetween || ($head.parent.isTextblock && isAtEdge))) return null
  const $edge = isBetween ? $head : doc.resolve(back ? $head.before() : $head.after())
  return (back ? $edge.nodeBefore : $edge.nodeAfter)?.type.name === 'table' ? $edge.pos : null
}

/**
 * Delete at the end of a line above, in or under a list, where the framework would make another paragraph of the same item,
 * or an item of what stands under the list. Null where no list is concerned.
 */
function withLineBelow({
  doc,
  selection,
  tr,
}: Pick<EditorState, 'doc' | 'selection' | 'tr'>): Transaction | null {
  const { $head, empty } = selection
  const { parent } = $head
  if (!empty || !parent.isTextblock || $head.parentOffset < parent.content.size) return null
  let { depth } = $head
  let leavesItem = false
  while (depth && $head.indexAfter(depth - 1) === $head.node(depth - 1).childCount) {
    depth--
    leavesItem ||= isList($head.node(depth))
    const { isolating, tableRole } = $head.node(depth).type.spec
    if (isolating || tableRole) return tr
    if (!depth) return leavesItem ? tr : null
  }
  let pos = $head.after(depth)
  let below = doc.nodeAt(pos)!
  const isInList = isItem($head.node(-1))
  if (!isInList && !isList(below)) return null
  for (; isList(below) || isItem(below); below = below.firstChild!) pos++
  if (!below.isTextblock && !isBreak(below)) return null
  const isAlone = $head.depth > 1 && $head.node(-1).childCount === 1
  if (parent.content.size || !isInList || !isAlone) {
    if (!isBreak(below)) return joinLists(tr.delete($head.pos, pos + 1), $head.pos)
    // As under any other line: an empty one goes first.
    return parent.content.size ? tr.delete(pos, pos + below.nodeSize) : null
  }
  // An empty item goes, and what follows stays what it is.
  const list = $head.node(-2)
  const outer = list.childCount > 1 ? -1 : -2
  return tr.delete($head.before(outer), $head.after(outer))
}

/** Backspace before the first letter in an item: takes its number away, and joins a line without one to that above. */
function beforeLetters({ doc, selection, tr }: EditorState): Transaction | null {
  const { $head, empty } = selection
  if (!empty || $head.depth < 2 || $head.parentOffset || !isItem($head.node(-1))) return null
  const $line = doc.resolve($head.before())
  if (!isFurtherLine($line)) return leaveToItemAbove(tr, $head.before(-1)) ? tr : null
  const above = isList($line.nodeBefore!) && Selection.findFrom($line, -1, true)
  return above ? withLineBelow({ doc, selection: above, tr }) : null
}

export const BlockEdges = Extension.create({
  name: 'blockEdges',
  priority: 110, // before the keys of lists
  addKeyboardShortcuts() {
    return {
      Backspace: () => {
        const { state, view } = this.editor
        const left = deleteEmptyItem(state) ?? beforeLetters(state)
        if (left) view.dispatch(left.scrollIntoView())
        return left !== null
      },
      Delete: () => {
        const { state, view } = this.editor
        const joined = deleteEmptyItem(state) ?? withLineBelow(state)
        if (joined?.docChanged) view.dispatch(joined.scrollIntoView())
        return joined !== null
      },
    }
  },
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
