// The new document that comparing two others makes.

import type { DocLayout } from '../../pageLayout'
import { type CitationSource, makeTag } from '../../references'
import { combineDocuments, compareDocuments } from '../../review/compare'
import type { DocumentJson, NodeJson } from '../../schema'

const COMPARISONS = { compare: compareDocuments, combine: combineDocuments }

export interface Side {
  name: string
  content: DocumentJson
  /** With the side's sources. */
  layout: Partial<DocLayout>
}

/** It has the original's page layout, and the sources that it cites; of a work that both sides have, the revised record. */
export function comparedDocument(
  kind: keyof typeof COMPARISONS,
  first: Side,
  revised: Side,
  author: string,
): Omit<Side, 'name'> {
  const original = withOwnTags(first, revised.layout.importedSources ?? [])
  const content = COMPARISONS[kind](original.content, revised.content, author)
  const cited = citedIn(content, new Set())
  const sources = new Map<string, CitationSource>()
  for (const { layout } of [original, revised])
    for (const source of layout.importedSources ?? [])
      if (cited.has(source.tag)) sources.set(source.tag, source)
  return { content, layout: { ...original.layout, mergeType: '', importedSources: [...sources.values()] } }
}

/** Where a tag names another work on the other side, this side's work gets a new tag, so that both can be cited. */
function withOwnTags(side: Side, others: readonly CitationSource[]): Side {
  const own = side.layout.importedSources ?? []
  const titles = new Map(others.map(({ tag, title }) => [tag, title]))
  const taken = [...own, ...others].map(({ tag }) => tag)
  const tags = new Map<string, string>()
  const importedSources = own.map(source => {
    if ((titles.get(source.tag) ?? source.title) === source.title) return source
    const tag = makeTag(source, [...taken, ...tags.values()])
    tags.set(source.tag, tag)
    return { ...source, tag }
  })
  if (!tags.size) return side
  const content = retagged(side.content, tags) as DocumentJson
  return { ...side, content, layout: { ...side.layout, importedSources } }
}

function retagged(node: NodeJson, tags: ReadonlyMap<string, string>): NodeJson {
  const { type, attrs, content } = node
  const inside = (nodes: NodeJson[]) => nodes.map(child => retagged(child, tags))
  if (type === 'citation') return { ...node, attrs: { ...attrs, tag: tags.get(attrs?.tag) ?? attrs?.tag } }
  if (type === 'noteRef' && [...citedIn(node, new Set())].some(tag => tags.has(tag))) {
    const note = JSON.stringify({ type: 'doc', content: inside(noteOf(attrs?.content)) })
    return { ...node, attrs: { ...attrs, content: note } }
  }
  return content ? { ...node, content: inside(content) } : node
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
