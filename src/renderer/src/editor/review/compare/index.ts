// Comparing two documents: the second one, with every difference from the first as a revision.
import { tableSpecOf } from '../../references/model/tables'
import { type DocumentJson, documentSchema, KEPT_IN, type NodeJson } from '../../schema'
import { textOf } from '../../schema/sides'
import { revisionDate } from '../record'
import { acceptedDoc } from '../resolve'
import { compareBlocks } from './blocks'
import { noteTargets } from './referenceTargets'

/** An object's second copy of its marks would bring the old ones back. */
function withoutCopies(node: NodeJson): NodeJson {
  const copy = KEPT_IN[node.type]
  return {
    ...node,
    ...(copy && { attrs: { ...node.attrs, [copy]: null } }),
    ...(node.content && { content: node.content.map(withoutCopies) }),
  }
}

/** Through the schema, so that an attribute that is absent equals its default. */
const blocksOf = (doc: DocumentJson): NodeJson[] =>
  withoutCopies(documentSchema().nodeFromJSON(doc).toJSON()).content ?? []

/** Page numbers change with every word before them, and such a list is made anew from its text. */
function pagedList({ attrs = {} }: NodeJson): string | null {
  const spec = tableSpecOf(attrs)
  if (spec?.kind === 'figures') return `figures ${spec.label}`
  if (spec?.kind === 'authorities') return `authorities ${spec.category}`
  return spec?.kind === 'index' ? spec.kind : null
}

/** Like a table of contents, these lists are taken over as the second document has them. */
function withListsOf(next: readonly NodeJson[], old: readonly NodeJson[]): NodeJson[] {
  const rows = new Map<string, NodeJson[]>()
  for (const block of next) {
    const list = pagedList(block)
    if (list)
      rows
        .set(list, rows.get(list) ?? [])
        .get(list)!
        .push(block)
  }
  const placed = new Set<string>()
  return old.flatMap(block => {
    const list = pagedList(block)
    if (!list || !rows.has(list)) return [block]
    const isFirst = !placed.has(list)
    placed.add(list)
    return isFirst ? rows.get(list)! : []
  })
}

/** Files of other programs have the title of the contents as a line above them. */
function withTitleOf(old: readonly NodeJson[], next: readonly NodeJson[]): NodeJson[] {
  const titles = old.flatMap(({ type, attrs }) => (type === 'tableOfContents' && attrs?.title) || [])
  const titleAt = (i: number): string | undefined => {
    const list = next[i + 1]
    if (list?.type !== 'tableOfContents' || list.attrs?.title || next[i].type !== 'paragraph')
      return undefined
    return titles.find(title => title === textOf(next[i]).trim())
  }
  return next.flatMap((block, i) => {
    if (titleAt(i)) return []
    const title = i ? titleAt(i - 1) : undefined
    return [title ? { ...block, attrs: { ...block.attrs, title } } : block]
  })
}

/** The first document keeps the revisions that it has. */
export function combineDocuments(first: DocumentJson, second: DocumentJson, author: string): DocumentJson {
  const who = { author, date: revisionDate() }
  const own = blocksOf(first)
  const next = withTitleOf(own, blocksOf(acceptedDoc(second)))
  const old = withListsOf(next, own)
  noteTargets([old, next])
  return { type: 'doc', content: compareBlocks(old, next, who) }
}

export const compareDocuments = (first: DocumentJson, second: DocumentJson, author: string): DocumentJson =>
  combineDocuments(acceptedDoc(first), second, author)
