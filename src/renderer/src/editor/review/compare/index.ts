// Comparing two documents: the second one, with every difference from the first as a revision.
import { type DocumentJson, documentSchema, KEPT_IN, type NodeJson } from '../../schema'
import { revisionDate } from '../record'
import { acceptedDoc } from '../resolve'
import { compareBlocks } from './blocks'

/** Threads stay with their documents. An object's second copy of its marks would bring the old ones back. */
function withoutComments({ marks, ...node }: NodeJson): NodeJson {
  const kept = marks?.filter(({ type }) => type !== 'comment')
  const copy = KEPT_IN[node.type]
  return {
    ...node,
    ...(kept?.length && { marks: kept }),
    ...(copy && { attrs: { ...node.attrs, [copy]: null } }),
    ...(node.content && { content: node.content.map(withoutComments) }),
  }
}

/** Through the schema, so that an attribute that is absent equals its default. */
const blocksOf = (doc: DocumentJson): NodeJson[] =>
  withoutComments(documentSchema().nodeFromJSON(doc).toJSON()).content ?? []

/** The first document keeps the revisions that it has. */
export function combineDocuments(first: DocumentJson, second: DocumentJson, author: string): DocumentJson {
  const who = { author, date: revisionDate() }
  return { type: 'doc', content: compareBlocks(blocksOf(first), blocksOf(acceptedDoc(second)), who) }
}

export const compareDocuments = (first: DocumentJson, second: DocumentJson, author: string): DocumentJson =>
  combineDocuments(acceptedDoc(first), second, author)
