// Comparing two documents: the second one, with every difference from the first as a revision.
import { type DocumentJson, documentSchema, KEPT_IN, type NodeJson } from '../../schema'
import { revisionDate } from '../record'
import { acceptedDoc } from '../resolve'
import { withStandingComments } from './anchors'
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

const accepted = (doc: DocumentJson): DocumentJson => acceptedDoc(withStandingComments(doc))

/** The first document keeps the revisions that it has. */
export function combineDocuments(first: DocumentJson, second: DocumentJson, author: string): DocumentJson {
  const who = { author, date: revisionDate() }
  const [old, next] = [blocksOf(first), blocksOf(accepted(second))]
  noteTargets([old, next])
  return { type: 'doc', content: compareBlocks(old, next, who) }
}

export const compareDocuments = (first: DocumentJson, second: DocumentJson, author: string): DocumentJson =>
  combineDocuments(accepted(first), second, author)
