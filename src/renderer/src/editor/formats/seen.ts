// What the page alone knows of the document, on its way into a file: where pictures are seen that say another place.
import type { NodeJson } from '../schema/json'
import { isRtl } from './cssTerms'

const CELLS = new Set(['tableCell', 'tableHeader'])

const isPicture = ({ type }: NodeJson) => type === 'image'

/** A copy whose pictures say where they are seen, and in `was` what they said: so those of an opened file are known again. */
export function withSeenSpots<Node extends NodeJson>(node: Node): Node {
  const { attrs, content, seen } = node
  if (seen?.spot) return { ...node, attrs: { ...attrs, ...seen.spot, was: attrs?.was ?? attrs } }
  return content ? { ...node, content: withNeighbours(node, content.map(withSeenSpots)) } : node
}

/** For files that have all changes accepted: what several people have moved at once stands there once. */
export function withoutRivals<Node extends NodeJson>(node: Node): Node {
  const kept = (child: NodeJson): NodeJson[] => {
    if (child.seen?.isRival) return []
    const now = withoutRivals(child)
    if (!child.content?.length || now.content!.length) return [now]
    // The others of its row stay at their places.
    return CELLS.has(child.type) ? [{ ...now, content: [{ type: 'paragraph' }] }] : []
  }
  return node.content ? { ...node, content: node.content.flatMap(kept) } : node
}

/** For files of this program, which find all of it anew. */
export function withoutSeen<Node extends NodeJson>({ seen: _, ...node }: Node): Node {
  return { ...node, ...(node.content && { content: node.content.map(withoutSeen) }) } as Node
}

/** In Arabic text, LibreOffice finds the place of one that only others of its own paragraph keep from its side. */
function withNeighbours(paragraph: NodeJson, content: NodeJson[]): NodeJson[] {
  if (!content.some(node => isPicture(node) && node.attrs?.aside) || !isRtl(paragraph)) return content
  return content.map((node, i) => {
    const { aside, wrap } = (isPicture(node) && node.attrs) || {}
    const first = aside && content.slice(0, i).find(other => isPicture(other) && other.attrs?.wrap === wrap)
    return first && !first.attrs?.aside ? { ...node, attrs: { ...node.attrs, isNeighbour: true } } : node
  })
}
