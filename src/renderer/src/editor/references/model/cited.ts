// The sources that a document cites.

import type { Node as PmNode } from '@tiptap/pm/model'
import { placesOf } from '../../positions/objectPositions'
import { isDeleted } from '../../schema'
import { worksOf } from './citedTogether'

interface Cited {
  tags: readonly string[]
  named: readonly string[]
  numbers: ReadonlyMap<string, number>
}
const cited = new WeakMap<PmNode, Cited>()

function citedIn(doc: PmNode): Cited {
  let known = cited.get(doc)
  if (!known) {
    const tags = new Set<string>()
    const struck = new Map<string, number>()
    for (const { node } of placesOf(doc, 'citation')) {
      for (const { tag } of worksOf(node.attrs)) {
        if (!isDeleted(node)) tags.add(tag)
        else if (!struck.has(tag)) struck.set(tag, tags.size + 1)
      }
    }
    const numbers = new Map(struck)
    for (const [index, tag] of [...tags].entries()) numbers.set(tag, index + 1)
    known = { tags: [...tags], named: [...numbers.keys()], numbers }
    cited.set(doc, known)
  }
  return known
}

/** The tags cited, each once, in the order of first citation. What is struck out cites nothing. */
export const citedTags = (doc: PmNode): readonly string[] => citedIn(doc).tags

/** With those that only struck out words cite: these may be wanted again. */
export const namedTags = (doc: PmNode): readonly string[] => citedIn(doc).named

/** Where only struck out words cite a source, the number that it would have there. */
export const sourceNumber = (doc: PmNode, tag: string): number => citedIn(doc).numbers.get(tag) ?? 0
