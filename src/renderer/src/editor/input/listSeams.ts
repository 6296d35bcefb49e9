// Where something goes that stood between the items of two lists, those under it belong to the item above, and count on.
import type { Node as PmNode } from '@tiptap/pm/model'
import { type EditorState, Selection, type Transaction } from '@tiptap/pm/state'
import type { Transform } from '@tiptap/pm/transform'

export const isList = ({ type }: PmNode) => type.name.endsWith('List')
export const isItem = ({ type }: PmNode) => type.name.endsWith('Item')

const isAlike = (list: PmNode | null, next: PmNode | null): boolean =>
  !!list && !!next && isList(list) && next.type === list.type && next.attrs.listStyle === list.attrs.listStyle

/** After a deletion at `pos`: lists that have met in one item are one, or both would begin with the same number. */
export function joinLists<Change extends Transform>(tr: Change, pos: number): Change {
  const $pos = tr.doc.resolve(pos)
  for (let { depth } = $pos; depth > 1; depth--) {
    const end = $pos.after(depth)
    const isMet = isItem($pos.node(depth - 1)) && isAlike($pos.node(depth), tr.doc.resolve(end).nodeAfter)
    if (isMet) return joinLists(tr.join(end), pos)
  }
  return tr
}

/**
 * Takes out the line at `pos`, the first of a list item with others under it: these stay on their level, under the item
 * before. False for any other line, and where no item is before.
 */
export function removeAbove(tr: Transform, pos: number): boolean {
  const $pos = tr.doc.resolve(pos)
  const under = $pos.parent.maybeChild(1)
  if ($pos.index() || !isItem($pos.parent) || !under || !isList(under) || !$pos.index(-1)) return false
  const end = $pos.before() - 1 // of the item before
  const last = tr.doc.resolve(end).nodeBefore
  tr.delete(end, pos + $pos.nodeAfter!.nodeSize)
  if (isAlike(last, tr.doc.resolve(end).nodeAfter)) tr.join(end)
  return true
}

/** A key in an empty item; null where it doesn't take out the line alone. */
export function deleteEmptyItem({ selection, tr }: EditorState): Transaction | null {
  const { $head, empty } = selection
  if (!empty || $head.depth < 2 || $head.parent.content.size) return null
  const seam = $head.before(-1) - 1
  return removeAbove(tr, $head.before()) ? tr.setSelection(Selection.near(tr.doc.resolve(seam), -1)) : null
}
