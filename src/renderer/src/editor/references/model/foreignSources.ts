// Text from another document brings the sources that it cites along.

import type { NodeJson } from '../../schema/json'
import { type CitationSource, makeTag } from './sources'

type Change = (node: NodeJson) => NodeJson | null

/** Every node, those in the text of notes too. Null leaves one out. */
export function mapNodes(nodes: readonly NodeJson[], change: Change): NodeJson[] {
  return nodes.flatMap(given => {
    const node = change(given)
    if (!node) return []
    if (node.type === 'noteRef') return { ...node, attrs: { ...node.attrs, content: mapNote(node, change) } }
    return node.content ? { ...node, content: mapNodes(node.content, change) } : node
  })
}

function mapNote({ attrs }: NodeJson, change: Change): unknown {
  try {
    return JSON.stringify(mapNodes([JSON.parse(attrs?.content)], change)[0])
  } catch {
    return attrs?.content // an empty note holds no JSON
  }
}

/** In whatever order the records have their fields. */
const isSameWork = (a: CitationSource, b: CitationSource) =>
  (Object.keys(a) as (keyof CitationSource)[]).every(
    field => field === 'tag' || JSON.stringify(a[field]) === JSON.stringify(b[field]),
  )

/** Gives each cited source its tag here, and collects those that the document lacks. */
export function sourceImport(present: readonly CitationSource[], offered: readonly CitationSource[]) {
  const added: CitationSource[] = []
  const tagHere = (tag: string): string => {
    const source = offered.find(source => source.tag === tag)
    if (!source) return tag
    const known = [...present, ...added]
    const same = known.find(other => isSameWork(other, source))
    if (same) return same.tag
    const taken = known.map(other => other.tag)
    const free = taken.includes(tag) ? makeTag(source, [...taken, ...offered.map(other => other.tag)]) : tag
    added.push({ ...source, tag: free })
    return free
  }
  return { added, tagHere }
}
