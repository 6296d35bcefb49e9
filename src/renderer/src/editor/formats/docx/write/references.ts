// Cross-references on their way into a Word file, where each shows what its bookmark encloses.
import type { NodeJson } from '../../../schema/json'

const HIDDEN = '_Ref'
const WHOLE = 'w'

const markOf = ({ type, attrs }: NodeJson): string => (type === 'bookmark' ? String(attrs?.name ?? '') : '')

/** The hidden bookmarks that a paragraph begins with: the last of a caption encloses label and number, others all of it. */
export function leadingMarks(content: readonly NodeJson[]): string[] {
  const end = content.findIndex(node => !markOf(node).startsWith(HIDDEN))
  return content.slice(0, end < 0 ? content.length : end).map(markOf)
}

/** Whoever refers to a whole caption gets a bookmark of its own there. */
export function withWholeCaptions<Node extends NodeJson>(doc: Node): Node {
  const captions = new Set<string>()
  const whole = new Set<string>()
  const look = ({ type, attrs, content = [] }: NodeJson): void => {
    const mark = attrs?.caption && leadingMarks(content).at(-1)
    if (mark) captions.add(mark)
    if (type === 'crossRef' && attrs?.show === 'text') whole.add(attrs.target)
    content.forEach(look)
  }
  look(doc)
  const named = (mark: unknown) => captions.has(String(mark)) && whole.has(String(mark))
  if (![...captions].some(named)) return doc
  const copy = <Some extends NodeJson>(node: Some): Some => {
    const { type, attrs = {}, content } = node
    if (type === 'crossRef' && attrs.show === 'text' && named(attrs.target))
      return { ...node, attrs: { ...attrs, target: attrs.target + WHOLE } }
    if (!content) return node
    const mark = attrs.caption && leadingMarks(content).at(-1)
    const own = mark && named(mark) ? [{ type: 'bookmark', attrs: { name: mark + WHOLE } }] : []
    return { ...node, content: [...own, ...content.map(copy)] }
  }
  return copy(doc)
}
