// The sides of items in files: word processors put the mark of an item where its paragraph begins.

import type { NodeJson } from '../schema/json'
import { containerSide, ownSide, type Side, tellingText, textOf } from '../schema/sides'

const SIDE_MARKS = { ltr: '\u200e', rtl: '\u200f' }

const isText = ({ type }: NodeJson) => type === 'paragraph' || type === 'heading'

/** Of the list whose mark the blocks in a node stand beside. */
function sideInside({ type, attrs, ...node }: NodeJson, side?: Side): Side | undefined {
  if (/List$/.test(type)) return containerSide(attrs?.dir, tellingText({ type, ...node }))
  return /Item$/.test(type) ? side : undefined
}

const isTurned = (text: NodeJson, side: Side) => (ownSide(text.attrs?.dir, textOf(text)) ?? side) !== side

/**
 * A copy whose items run like their list, as the page has them beside its marks. In one with words of the other side,
 * signs at both ends stay with them.
 */
export function withItemSides<Node extends NodeJson>(node: Node, side?: Side): Node {
  if (side && isText(node) && !node.content?.length)
    return { ...node, attrs: { ...node.attrs, dir: ownSide(node.attrs?.dir, '') ?? side } }
  if (!node.content) return node
  if (side && isText(node)) return isTurned(node, side) ? besideMark(node, side) : node
  const inside = sideInside(node, side)
  return { ...node, content: node.content.map(child => withItemSides(child, inside)) }
}

function besideMark<Node extends NodeJson>(node: Node, dir: Side): Node {
  const mark = SIDE_MARKS[dir === 'rtl' ? 'ltr' : 'rtl']
  const content = [...(node.content ?? [])]
  const [first, last] = [content[0], content.at(-1)]
  if (last?.text && !/[\p{L}\p{N}]$/u.test(last.text)) content.push({ ...last, text: mark })
  if (first?.text && !/^\p{L}/u.test(first.text)) content.unshift({ ...first, text: mark })
  return { ...node, attrs: { ...node.attrs, dir }, content }
}
