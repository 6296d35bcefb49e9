// The new document that comparing two others makes.

import type { DocLayout } from '../../pageLayout'
import type { CitationSource } from '../../references'
import { combineDocuments, compareDocuments } from '../../review/compare'
import type { DocumentJson, NodeJson } from '../../schema'

export const COMPARISONS = { compare: compareDocuments, combine: combineDocuments }

export interface Side {
  name: string
  content: DocumentJson
  /** With the side's sources. */
  layout: Partial<DocLayout>
}

/** It has the original's page layout, and the sources that it cites; of one that both sides have, the revised one. */
export function comparedDocument(
  kind: keyof typeof COMPARISONS,
  original: Side,
  revised: Side,
  author: string,
): Omit<Side, 'name'> {
  const content = COMPARISONS[kind](original.content, revised.content, author)
  const cited = citedIn(content, new Set())
  const sources = new Map<string, CitationSource>()
  for (const { layout } of [original, revised])
    for (const source of layout.importedSources ?? [])
      if (cited.has(source.tag)) sources.set(source.tag, source)
  return { content, layout: { ...original.layout, mergeType: '', importedSources: [...sources.values()] } }
}

function citedIn({ type, attrs, content = [] }: NodeJson, tags: Set<string>): Set<string> {
  if (type === 'citation') tags.add(attrs?.tag)
  for (const child of type === 'noteRef' ? noteOf(attrs?.content) : content) citedIn(child, tags)
  return tags
}

function noteOf(stored: string): NodeJson[] {
  try {
    return JSON.parse(stored).content ?? []
  } catch {
    return [] // an empty note holds no JSON
  }
}
