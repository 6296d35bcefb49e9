// The search of the navigation pane: plain text, whatever its case. Blocks that did not change are not searched again.

import type { Node as PmNode } from '@tiptap/pm/model'
import { searchFor, type TextSearch } from '../../../lib/textSearch'

export interface SearchResult {
  from: number
  to: number
  before: string
  match: string
  after: string
}

export const MOST_RESULTS = 200
const AROUND = 24 // letters on each side of a match

/** With positions counted from where the block begins. */
function searchBlock(block: PmNode, search: TextSearch): SearchResult[] {
  const text = block.textContent
  const places = search.placesIn(text)
  if (!places.length) return []
  const children: { node: PmNode; pos: number; start: number; end: number }[] = []
  block.forEach((node, offset) => {
    const start = children.at(-1)?.end ?? 0
    children.push({ node, pos: offset + 1, start, end: start + node.textContent.length })
  })
  return places.flatMap(({ from, to }) => {
    const first = children.find(({ end }) => end > from)!
    const last = children.find(({ end }) => end >= to)!
    if (!first.node.isText) return []
    return {
      from: first.pos + from - first.start,
      to: last.pos + (last.node.isText ? to - last.start : 0),
      before: text.slice(Math.max(0, from - AROUND), from),
      match: text.slice(from, to),
      after: text.slice(to, to + AROUND),
    }
  })
}

const moved = (result: SearchResult, by: number) => ({
  ...result,
  from: result.from + by,
  to: result.to + by,
})

/** A search for one text, to be run on every new state of a document. */
export function resultsFor(query: string): (doc: PmNode) => SearchResult[] {
  const search = searchFor(query.trim())
  const known = new WeakMap<PmNode, SearchResult[]>()
  const within = (parent: PmNode, start: number): SearchResult[] => {
    const results: SearchResult[] = []
    let pos = start
    for (const child of parent.children) {
      if (results.length >= MOST_RESULTS) break
      let found = known.get(child)
      if (!found) {
        found = child.isTextblock ? searchBlock(child, search!) : within(child, 1)
        known.set(child, found)
      }
      for (const result of found) results.push(moved(result, pos))
      pos += child.nodeSize
    }
    return results.slice(0, MOST_RESULTS)
  }
  return doc => (search ? within(doc, 0) : [])
}
