// The sides of items in files: word processors put the mark of an item where its paragraph begins.

import type { NodeJson } from '../schema/json'
import {
  containerSide,
  EMBEDDED,
  holdsBothSides,
  ownSide,
  type Side,
  tellingText,
  textOf,
} from '../schema/sides'

const SIDE_MARKS = { ltr: '\u200e', rtl: '\u200f' }

const isText = ({ type }: NodeJson) => type === 'paragraph' || type === 'heading'

/** Of the list whose mark the blocks in a node stand beside. */
function sideInside({ type, attrs, ...node }: NodeJson, side?: Side): Side | undefined {
  if (/List$/.test(type)) return containerSide(attrs?.dir, tellingText({ type, ...node }))
  return /Item$/.test(type) ? side : undefined
}

/**
 * A copy whose items run like their list, as the page has them beside its marks. In one with words of the other side,
 * signs at both ends stay with them.
 */
export function withItemSides<Node extends NodeJson>(node: Node, side?: Side): Node {
  if (side && isText(node) && !node.content?.length)
    return { ...node, attrs: { ...node.attrs, dir: ownSide(node.attrs?.dir, '') ?? side } }
  if (!node.content) return node
  if (side && isText(node)) return besideMark(node, side)
  const inside = sideInside(node, side)
  return { ...node, content: node.content.map(child => withItemSides(child, inside)) }
}

/** The text of an item whose paragraph runs like this: where its words run the other way, signs at both ends keep them so. */
export function besideMark<Node extends NodeJson>(node: Node, dir: Side): Node {
  const text = textOf(node)
  const own = ownSide(node.attrs?.dir, text) ?? dir
  if (own === dir) return node
  const isMixed = holdsBothSides(text)
  const isHeld = text.startsWith(EMBEDDED[own]) && text.endsWith(EMBEDDED.end)
  const mark = SIDE_MARKS[own]
  const content = [...(node.content ?? [])]
  const [first, last] = [content[0], content.at(-1)]
  const [opening, closing] = isMixed && !isHeld ? [EMBEDDED[own], EMBEDDED.end] : ['', '']
  const before = opening + (STARTS_SOUNDLY.test(first?.text ?? '') ? '' : mark)
  const after = (ENDS_SOUNDLY.test(last?.text ?? '') ? '' : mark) + closing
  const sign = (beside: NodeJson | undefined, text: string): NodeJson[] =>
    text ? [{ type: 'text', ...(beside?.text && beside.marks && { marks: beside.marks }), text }] : []
  return {
    ...node,
    attrs: { ...node.attrs, dir },
    content: [...sign(first, before), ...content, ...sign(last, after)],
  }
}

const STARTS_SOUNDLY = /^[\p{L}\u200e\u200f\u202a\u202b]/u
const ENDS_SOUNDLY = /[\p{L}\p{N}\u200e\u200f\u202c]$/u
