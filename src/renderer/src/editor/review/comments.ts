// Comment threads as records, as the document, its files and its comments pane share them.

import type * as Y from 'yjs'

export interface CommentReply {
  author: string
  text: string
  createdAt: number // ms
}

export interface CommentThread extends CommentReply {
  /** The `comment` marks of the commented text carry it. */
  id: string
  resolved: boolean
  replies: CommentReply[]
}

export const commentsMap = (ydoc: Y.Doc): Y.Map<unknown> => ydoc.getMap('comments')

/** The threads of a file, cleaned; what has no id is no thread. */
export function sanitizeComments(value: unknown): CommentThread[] {
  if (!Array.isArray(value)) return []
  return value
    .filter(thread => typeof thread?.id === 'string')
    .map(thread => ({
      id: thread.id,
      ...cleanReply(thread),
      resolved: Boolean(thread.resolved),
      replies: Array.isArray(thread.replies) ? thread.replies.map(cleanReply) : [],
    }))
}

function cleanReply(value: unknown): CommentReply {
  const { author, text, createdAt } = Object(value) as Record<string, unknown>
  return { author: String(author ?? ''), text: String(text ?? ''), createdAt: Number(createdAt) || 0 }
}
