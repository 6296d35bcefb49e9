// The search of the navigation pane: plain text, whatever its case. Blocks that did not change are not searched again.

import type { Node as PmNode } from '@tiptap/pm/model'
import { typedSigns } from '../../../../../common/typedSigns'

export interface SearchResult {
  from: number
  to: number
  before: string
  match: string
  after: string
}

export const MOST_RESULTS = 200
const AROUND = 24 // letters on each side of a match

/** Letter by letter, so that a part of a word is lowered as the whole word is. Soft hyphens are not seen. */
const lower = (text: string) => typedSigns(text.toLowerCase().replaceAll('ς', 'σ').replaceAll('\u00ad', ''))

/** With positions counted from where the block begins. */
function searchBlock(block: PmNode, wanted: string): SearchResult[] {
  const text = block.textContent
  const lowered = lower(text)
  if (!lowered.includes(wanted)) return []
  // For each unit of the lowered text, the letter that it came from: "İ" gives two, a bookmark none.
  const letters: { at: number; pos: number; size: number }[] = []
  let at = 0
  block.forEach((child, offset) => {
    if (!child.isText) {
      for (const _unit of lower(child.textContent).split('')) letters.push({ at, pos: offset + 1, size: 0 })
      at += child.textContent.length
      return
    }
    let pos = offset + 1
    for (const letter of child.textContent) {
      for (let units = lower(letter).length; units > 0; units--)
        letters.push({ at, pos, size: letter.length })
      at += letter.length
      pos += letter.length
    }
  })
  const results: SearchResult[] = []
  for (let i = lowered.indexOf(wanted); i >= 0; i = lowered.indexOf(wanted, i + wanted.length)) {
    const [first, last] = [letters[i], letters[i + wanted.length - 1]]
    if (!first.size) continue
    const end = last.at + last.size
    results.push({
      from: first.pos,
      to: last.pos + last.size,
      before: text.slice(Math.max(0, first.at - AROUND), first.at),
      match: text.slice(first.at, end),
      after: text.slice(end, end + AROUND),
    })
  }
  return results
}

const moved = (result: SearchResult, by: number) => ({
  ...result,
  from: result.from + by,
  to: result.to + by,
})

/** A search for one text, to be run on every new state of a document. */
export function searchFor(query: string): (doc: PmNode) => SearchResult[] {
  const wanted = lower(query.trim())
  const known = new WeakMap<PmNode, SearchResult[]>()
  const within = (parent: PmNode, start: number): SearchResult[] => {
    const results: SearchResult[] = []
    let pos = start
    for (const child of parent.children) {
      if (results.length >= MOST_RESULTS) break
      let found = known.get(child)
      if (!found) {
        found = child.isTextblock ? searchBlock(child, wanted) : within(child, 1)
        known.set(child, found)
      }
      for (const result of found) results.push(moved(result, pos))
      pos += child.nodeSize
    }
    return results.slice(0, MOST_RESULTS)
  }
  return doc => (wanted ? within(doc, 0) : [])
}
