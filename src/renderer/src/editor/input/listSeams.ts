// Where something goes that stood between the items of two lists, those under it belong to the item above, and count on. So it is
// with an item that loses its number: its line is one more of the item above, and the points under it keep their level.
import type { Node as PmNode, ResolvedPos } from '@tiptap/pm/model'
import { type EditorState, Selection, type Transaction } from '@tiptap/pm/state'
import type { Transform } from '@tiptap/pm/transform'
import { levelApart, shownStyle } from '../schema/numberForm'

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

/** A key in an empty item; null where it doesn't take out the line alone. */
export function deleteEmptyItem({ selection, tr }: EditorState): Transaction | null {
  const { $head, empty } = selection
  if (!empty || $head.depth < 2 || $head.parent.content.size) return null
  const seam = $head.before(-1) - 1
  return removeAbove(tr, $head.before()) ? tr.setSelection(Selection.near(tr.doc.resolve(seam), -1)) : null
}
