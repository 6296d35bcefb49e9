// Where comments stand in a document on its way into a file.
import { commentsOn } from '../schema/commented'
import type { NodeJson } from '../schema/json'
import type { CommentThread } from './records'

/** Those that mark something. Nobody sees the others, and they would reach whoever gets the file. */
export function threadsIn(doc: NodeJson, threads: readonly CommentThread[]): CommentThread[] {
  const marked = new Set<string>()
  const visit = (node: NodeJson) => {
    for (const id of commentsOn(node)) marked.add(id)
    node.content?.forEach(visit)
  }
  if (threads.length) visit(doc)
  return threads.filter(({ id }) => marked.has(id))
}

/** The places in `threads` of those that begin or end with a node: one range each, over all that they mark. */
export interface ThreadEdges {
  first: ReadonlyMap<NodeJson, readonly number[]>
  last: ReadonlyMap<NodeJson, readonly number[]>
}

export function threadEdges(doc: NodeJson, threads: readonly CommentThread[]): ThreadEdges {
  const numbers = new Map(threads.map(({ id }, i) => [id, i]))
  const first = new Map<NodeJson, number[]>()
  const last = new Map<NodeJson, number[]>()
  const ends = new Map<number, NodeJson>()
  const visit = (node: NodeJson) => {
    for (const id of commentsOn(node)) {
      const thread = numbers.get(id)
      if (thread === undefined) continue
      if (!ends.has(thread)) first.set(node, [...(first.get(node) ?? []), thread])
      ends.set(thread, node)
    }
    node.content?.forEach(visit)
  }
  if (threads.length) visit(doc)
  for (const [thread, node] of ends) last.set(node, [...(last.get(node) ?? []), thread])
  return { first, last }
}
