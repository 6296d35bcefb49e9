// The levels of list items: each selected one moves with all that stands under it, and no other.
import { Extension } from '@tiptap/core'
import type { NodeType, Node as PmNode } from '@tiptap/pm/model'
import { liftListItem, sinkListItem } from '@tiptap/pm/schema-list'
import { EditorState, type Selection, TextSelection } from '@tiptap/pm/state'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    itemLevels: {
      /** One level deeper or up; from the topmost, items become paragraphs. False outside lists, and where none can move. */
      changeItemLevel: (by: 1 | -1) => ReturnType
    }
  }
}

/** Neighbours in one list. */
interface Items {
  list: PmNode | null
  type: NodeType
  first: number
  last: number
}

const isItem = ({ type }: PmNode) => type.name === 'listItem' || type.name === 'taskItem'
const isList = ({ type }: PmNode) => type.name.endsWith('List')

/** Those of which more is selected than the items under them. */
function selectedItems(doc: PmNode, { ranges }: Selection): Items[] {
  const found: Items[] = []
  for (const { $from, $to } of ranges) {
    doc.nodesBetween($from.pos, $to.pos, (node, pos, list, index) => {
      if (!isItem(node)) return !node.isTextblock
      let end = pos + 1
      const isSelected = node.children.some(child => {
        const start = end
        end += child.nodeSize
        return !isList(child) && start < $to.pos && end > $from.pos
      })
      if (!isSelected) return true
      const before = found.at(-1)
      if (before?.list === list && index) before.last = pos
      else found.push({ list, type: node.type, first: pos, last: pos })
      return false
    })
  }
  return found
}

/** A table in an item has the key for itself. */
export function isInItem({ $from }: Selection): boolean {
  for (let { depth } = $from; depth > 0; depth--) {
    if (isItem($from.node(depth))) return true
    if ($from.node(depth).type.spec.tableRole) return false
  }
  return false
}

export const ItemLevels = Extension.create({
  name: 'itemLevels',
  priority: 110, // before the framework's own keys, which move what lies between as well
  addCommands() {
    return {
      changeItemLevel:
        by =>
        ({ tr, dispatch }) => {
          const move = by > 0 ? sinkListItem : liftListItem
          let isMoved = false
          // From the last to the first, so that the places of those before stay right.
          for (const { type, first, last } of selectedItems(tr.doc, tr.selection).reverse()) {
            const selection = TextSelection.create(tr.doc, first + 2, last + 2)
            const state = EditorState.create({ doc: tr.doc, selection })
            const moved = move(type)(state, ({ steps }) => {
              for (const step of dispatch ? steps : []) tr.step(step)
            })
            isMoved ||= moved
          }
          return isMoved
        },
    }
  },
  addKeyboardShortcuts() {
    const key = (by: 1 | -1) => () =>
      isInItem(this.editor.state.selection) && this.editor.commands.changeItemLevel(by)
    return { Tab: key(1), 'Shift-Tab': key(-1) }
  },
})
