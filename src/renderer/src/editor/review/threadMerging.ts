// A thread is stored whole, so of a reply and another change to it at the same moment one would be lost.
// Whoever sees a version give way puts its replies back. Both may do so: they write the same.

import type * as Y from 'yjs'
import { overruled } from '../../lib/yjs'
import { type CommentReply, type CommentThread, commentsMap, sanitizeComments } from './comments'

/** No step of undo. */
const MERGE = 'merge'

/** Lasts as long as the document; asking twice changes nothing. */
export function watchThreads(ydoc: Y.Doc): void {
  ydoc.on('afterTransaction', mergeThreads)
}

function mergeThreads(change: Y.Transaction): void {
  if (change.local) return
  const map = commentsMap(change.doc)
  for (const id of change.changed.get(map as Y.AbstractType<any>) ?? []) {
    if (id === null) continue
    for (const lost of sanitizeComments(overruled(change, map, id))) putBack(change.doc, lost)
  }
}

const isSame = (a: CommentReply, b: CommentReply) =>
  a.createdAt === b.createdAt && a.author === b.author && a.text === b.text

/** A thread that was marked as resolved without knowledge of a reply is open again. */
function putBack(ydoc: Y.Doc, lost: CommentThread): void {
  const map = commentsMap(ydoc)
  const [thread] = sanitizeComments([map.get(lost.id)])
  const missing = lost.replies.filter(reply => !thread?.replies.some(other => isSame(other, reply)))
  if (!thread || !missing.length) return
  const replies = [...thread.replies, ...missing].sort((a, b) => a.createdAt - b.createdAt)
  ydoc.transact(() => map.set(lost.id, { ...thread, replies, resolved: false }), MERGE)
}
