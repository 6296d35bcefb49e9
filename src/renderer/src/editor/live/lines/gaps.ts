// Gaps: where something stood that was deleted, among what its holder still has.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { EditorState } from '@tiptap/pm/state'
import * as Y from 'yjs'

export interface Gap {
  holder: Y.XmlFragment
  /** What was deleted. */
  id: Y.ID
  place: Y.RelativePosition
}

/** How many stand before it in its holder. */
export function indexOf(item: Y.Item): number {
  let index = 0
  for (let { left } = item; left; left = left.left) if (!left.deleted && left.countable) index++
  return index
}

/**
 * Ask in `afterTransaction`: later nobody knows where it stood. `heirOf` tells what has become of a part of a table: in one that
 * was moved, it stood beside what stands there now of its neighbours.
 */
export function gapOf(item: Y.Item, heirOf: (part: Y.Item) => Y.Item | undefined): Gap {
  const old = item.parent as Y.XmlFragment
  const moved = old._item?.deleted ? (heirOf(old._item)?.content as Y.ContentType | undefined) : undefined
  const holder = (moved?.type ?? old) as Y.XmlFragment
  const neighbour = (side: 'left' | 'right') => {
    for (let each = item[side]; each; each = each[side]) {
      const heir = heirOf(each)
      if (heir?.parent === holder) return heir
    }
  }
  const left = moved && neighbour('left')
  const right = moved && !left ? neighbour('right') : undefined
  const index = moved ? (left ? indexOf(left) + 1 : right ? indexOf(right) : holder.length) : indexOf(item)
  return { holder, id: item.id, place: Y.createRelativePositionFromTypeIndex(holder, index) }
}

const placeIn = (node: PmNode, start: number, index: number): number =>
  node.children.slice(0, index).reduce((pos, { nodeSize }) => pos + nodeSize, start)

/** Counted in blocks: the editor may show more than is shared, such as cells that fill up a row. */
function contentOf(holder: Y.XmlFragment, doc: PmNode): { node: PmNode; start: number } | null {
  if (!holder._item) return { node: doc, start: 0 }
  const around = contentOf(holder.parent as Y.XmlFragment, doc)
  const index = indexOf(holder._item)
  const node = around?.node.maybeChild(index)
  return node ? { node, start: placeIn(around!.node, around!.start, index) + 1 } : null
}

/** Null where the holder is gone as well. */
export function placeOfGap({ doc }: EditorState, { holder, place }: Gap): number | null {
  if (holder._item?.deleted) return null
  const content = contentOf(holder, doc)
  const found = Y.createAbsolutePositionFromRelativePosition(place, holder.doc!)
  return content && found ? placeIn(content.node, content.start, found.index) : null
}

/** Where a deleted block would stand by now. Null where its holder is gone as well. */
export function placeOfDeleted({ doc }: EditorState, item: Y.Item): number | null {
  const holder = item.parent as Y.XmlFragment
  const content = item.deleted && !holder._item?.deleted ? contentOf(holder, doc) : null
  return content && placeIn(content.node, content.start, indexOf(item))
}
