// Where something goes that stood between the items of two lists, those under it belong to the item above, and count on. So it is
// with an item that loses its number: its line is one more of the item above, and the points under it keep their level.
import type { Node as PmNode, ResolvedPos } from '@tiptap/pm/model'
import type { Transform } from '@tiptap/pm/transform'
import { isAlike, isItem, isList } from '../../lib/listItems'
import { levelApart, shownStyle } from '../schema/numberForm'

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

/** The other way round: further lines of items become items, with the points under them. */
export function becomeItems(tr: Transform, lines: readonly number[]): void {
  for (const pos of lines.toReversed()) {
    tr.split(pos)
    const points = numbersIn(tr.doc, pos + 1)
    if (points) tr.setNodeAttribute(points.at, 'start', 1)
  }
}

/**
 * A line that stands before points which it left on their level becomes an item again, with these under it. False for any other
 * line.
 */
export function becomeItemAbove(tr: Transform, line: number, name: string): boolean {
  const { type, nodeSize } = tr.doc.nodeAt(line)!
  const end = line + nodeSize
  const $end = tr.doc.resolve(end)
  const points = $end.nodeAfter
  if (type.name !== 'paragraph' || name === 'taskList' || isItem($end.parent)) return false
  if (!points || !isList(points) || levelApart(points) !== 1) return false
  const next = $end.parent.maybeChild($end.index() + 1)
  const goesOn = next?.type.name === name && !levelApart(next)
  const { listStyle, dir } = points.attrs
  const { listItem, [name]: list } = tr.doc.type.schema.nodes
  const attrs = goesOn ? next.attrs : { dir, listStyle: listStyle === 'multilevel' ? listStyle : null }
  const range = tr.doc.resolve(line + 1).blockRange(tr.doc.resolve(end + points.nodeSize - 1))!
  tr.wrap(range, [{ type: list, attrs }, { type: listItem }])
  const isUsual = listStyle === shownStyle(points.type.name, [{ type: name, attrs }])
  const own = { indent: null, ...(isUsual && { listStyle: null }) }
  const numbers = points.type.name === 'orderedList' && { start: 1, under: null }
  tr.setNodeMarkup(end + 2, null, { ...points.attrs, ...own, ...numbers })
  if (goesOn) tr.join(end + points.nodeSize + 4)
  return true
}
