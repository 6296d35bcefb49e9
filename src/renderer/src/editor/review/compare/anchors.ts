// Comments on nothing but struck-out words: when those words go, their comments stay on the word beside them.
import type { DocumentJson, MarkJson, NodeJson } from '../../schema'
import { hasMark } from './inline'

interface Leaf {
  node: NodeJson
  siblings: NodeJson[]
}

const LAST_WORD = /^(.*?)(\S+)(\s*)$/s
const FIRST_WORD = /^(\s*)(\S+)(.*)$/s

/**
 * Leaves come in document order, each with the array that holds it, so that one can be split in
 * place.
 */
const leavesOf = ({ content = [] }: NodeJson): Leaf[] =>
  content.flatMap(node => (node.text ? [{ node, siblings: content }] : leavesOf(node)))
const commentsOf = ({ node }: Leaf): MarkJson[] => node.marks?.filter(({ type }) => type === 'comment') ?? []
const isStanding = ({ node }: Leaf) => !hasMark(node, 'deletion') && /\S/.test(node.text!)

export function withStandingComments(doc: DocumentJson): DocumentJson {
  const leaves = leavesOf(doc)
  const standing = new Set(
    leaves
      .filter(isStanding)
      .flatMap(commentsOf)
      .map(({ attrs }) => attrs?.id),
  )
  // Keyed by id, a comment over several struck-out leaves is moved once.
  const going = new Map(
    leaves
      .flatMap(commentsOf)
      .filter(({ attrs }) => !standing.has(attrs?.id))
      .map(mark => [mark.attrs?.id, mark]),
  )
  if (!going.size) return doc
  const copy = structuredClone(doc)
  // Leaves are listed anew for each comment, since the move before may have put new nodes in place
  // of one.
  for (const [id, mark] of going) moveBeside(leavesOf(copy), id, mark)
  return copy
}

function moveBeside(leaves: Leaf[], id: string, mark: MarkJson): void {
  const at = leaves.findIndex(leaf => commentsOf(leaf).some(({ attrs }) => attrs?.id === id))
  const before = leaves.slice(0, at).findLast(isStanding)
  const place = before ?? leaves.slice(at).find(isStanding)
  if (!place) return
  const { node, siblings } = place
  // Going back from the comment, 'the old' gives 'the ', 'old' and '': the mark goes on 'old', and
  // the empty piece is dropped. `isStanding` has found a character that is no blank, so either
  // pattern matches.
  const [, start, word, end] = (before ? LAST_WORD : FIRST_WORD).exec(node.text!)!
  const pieces = [
    { ...node, text: start },
    { ...node, text: word, marks: [...(node.marks ?? []), mark] },
    { ...node, text: end },
  ]
  siblings.splice(siblings.indexOf(node), 1, ...pieces.filter(({ text }) => text))
}
