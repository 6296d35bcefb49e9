// Pictures that the page shows elsewhere than their attributes say: files tell where they are seen.
import type { NodeJson } from '../schema/json'
import { isRtl } from './looks'
import type { SaveInput } from './records'

const isPicture = ({ type }: NodeJson) => type === 'image'

/**
 * A copy whose pictures say where they are seen. `isOpened`: they also say what they were, so that those of the opened
 * file are known again.
 */
export function withSeenSpots<Doc extends NodeJson>(
  doc: Doc,
  spots: SaveInput['seenSpots'] = [],
  isOpened = false,
): Doc {
  if (!spots.some(Boolean)) return doc
  let at = 0
  const moved = <N extends NodeJson>(node: N): N => {
    if (isPicture(node)) {
      const spot = spots[at++]
      const was = isOpened && { was: node.attrs?.was ?? node.attrs }
      return spot ? { ...node, attrs: { ...node.attrs, ...spot, ...was } } : node
    }
    const content = node.content?.map(moved)
    return content ? { ...node, content: withNeighbours(node, content) } : node
  }
  const copy = moved(doc)
  return at === spots.length ? copy : doc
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
