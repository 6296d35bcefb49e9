// First lines as the page has them: beside the mark of a list and beside a large letter none is indented.
import type { NodeJson } from '../schema/json'

const isItem = ({ type }: NodeJson) => /Item$/.test(type)

/** For a file. */
export function withShownFirstLines<Node extends NodeJson>(node: Node, isInItem = false): Node {
  const { type, attrs, content } = node
  if (type === 'paragraph')
    return (isInItem || attrs?.dropCap) && attrs?.textIndent > 0
      ? { ...node, attrs: { ...attrs, textIndent: null } }
      : node
  return content ? { ...node, content: content.map(child => withShownFirstLines(child, isItem(node))) } : node
}

/** What is large at the start of a text: its first letter, with vowel signs and the quotation marks before it. */
export const largeLetter = (text: string): string =>
  /^(?:[\p{Ps}\p{Pe}\p{Pi}\p{Pf}\p{Po}]*(?=\S))?.\p{M}*/su.exec(text)?.[0] ?? ''
