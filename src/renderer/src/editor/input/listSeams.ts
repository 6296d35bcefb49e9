// Where something goes that stood between the items of two lists, those under it belong to the item above, and count on. So it is
// with an item that loses its number: its line is one more of the item above, and the points under it keep their level.
import type { Node as PmNode, ResolvedPos } from '@tiptap/pm/model'
import type { Transform } from '@tiptap/pm/transform'
import { isAlike, isItem, isList } from '../../lib/listItems'

/** Whether a line stands in an item without having its number. */
export const isFurtherLine = ($line: ResolvedPos): boolean => isItem($line.parent) && $line.index() > 0

/** The first numbered list in an item at `pos`, and where it stands. */
function numbersIn(doc: PmNode, pos: number): { list: PmNode; at: number } | null {
  let at = pos + 1
  for (const list of doc.nodeAt(pos)!.children) {
    if (list.type.name === 'orderedList') return { list, at }
    at += list.nodeSize
  }
  return null
}

/**
 * Takes the numbers off neighbouring items, the last of them with points under it. False where it has none, or no item is
 * before.
 */
export function leaveToItemAbove(tr: Transform, first: number, last = first): boolean {
  const $first = tr.doc.resolve(first)
  if (!$first.index() || !tr.doc.nodeAt(last)!.children.some(isList)) return false
  let seam = first
  for (let left = tr.doc.resolve(last).index() - $first.index(); left >= 0; left--) {
    const { nodeBefore: above, nodeAfter: item } = tr.doc.resolve(seam)
    const before = above!.children.findLast(isList)
    const points = numbersIn(tr.doc, seam)
    if (before && points && isAlike(before, points.list))
      tr.setNodeAttribute(points.at, 'start', (Number(before.attrs.start) || 1) + before.childCount)
    tr.join(seam)
    seam += item!.content.size
  }
  return true
}
