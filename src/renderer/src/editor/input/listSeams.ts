// Where something goes that stood between the items of two lists, those under it belong to the item above, and count on.
import type { Node as PmNode } from '@tiptap/pm/model'
import { type EditorState, Selection, type Transaction } from '@tiptap/pm/state'

export const isList = ({ type }: PmNode) => type.name.endsWith('List')
export const isItem = ({ type }: PmNode) => type.name.endsWith('Item')

const isAlike = (list: PmNode | null, next: PmNode | null): boolean =>
  !!list && !!next && isList(list) && next.type === list.type && next.attrs.listStyle === list.attrs.listStyle

/** After a deletion at `pos`: lists that have met in one item are one, or both would begin with the same number. */
export function joinLists(tr: Transaction, pos: number): Transaction {
  const $pos = tr.doc.resolve(pos)
  for (let { depth } = $pos; depth > 1; depth--) {
    const end = $pos.after(depth)
    const isMet = isItem($pos.node(depth - 1)) && isAlike($pos.node(depth), tr.doc.resolve(end).nodeAfter)
    if (isMet) return joinLists(tr.join(end), pos)
  }
  return tr
}

/** An empty item goes, and those under it keep their level. Null for any other, and for the first of a list. */
export function deleteEmptyItem({ doc, selection, tr }: EditorState): Transaction | null {
  const { $head, empty } = selection
  const depth = $head.depth - 1
  if (!empty || depth < 1 || $head.parent.content.size || !isItem($head.node(depth)) || $head.index(depth))
    return null
  const start = $head.before(depth)
  const above = doc.resolve(start).nodeBefore
  const under = $head.node(depth).maybeChild(1)
  if (!above || !under || !isList(under)) return null
  const into = isAlike(above.lastChild, under) ? 1 : 0
  const seam = start - 1 - into
  tr.delete(seam, $head.after() + into)
  return tr.setSelection(Selection.near(tr.doc.resolve(seam), -1))
}
