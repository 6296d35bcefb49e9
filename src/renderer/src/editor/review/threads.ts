// Comment threads of an open document: where they stand in the text, and what is done to them.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import type * as Y from 'yjs'
import { cached } from '../../../../common/cached'
import type { TextRange } from '../positions'
import { mainSide, ownWord } from '../references/model/ownWords'
import { seqNumber } from '../references/model/sequences'
import { commentsOn, isDeleted, withComments } from '../schema'
import { SETTINGS_ORIGIN } from '../undo/history'
import { walkBlock } from './byBlock'
import { type CommentThread, commentsMap, sanitizeComments } from './comments'

export interface CommentPlace extends TextRange {
  /** Without what is struck out of it. */
  text: string
}

export interface PlacedThread extends CommentPlace {
  thread: CommentThread
}

export type Threads = ReadonlyMap<string, CommentThread>

const cleaned = new WeakMap<object, CommentThread | undefined>()

/** By id. A thread that has not changed is the same object as before. */
export function readThreads(ydoc: Y.Doc): Threads {
  const threads = new Map<string, CommentThread>()
  commentsMap(ydoc).forEach((stored, id) => {
    if (typeof stored !== 'object' || !stored) return
    if (!cleaned.has(stored)) cleaned.set(stored, sanitizeComments([stored])[0])
    const thread = cleaned.get(stored)
    if (thread?.id === id) threads.set(id, thread)
  })
  return threads
}

interface Piece extends TextRange {
  id: string
  node: PmNode
}

const piecesIn = cached((block: PmNode) => {
  const pieces: Piece[] = []
  walkBlock(block, (node, from) => {
    for (const id of commentsOn(node)) pieces.push({ id, from, to: from + node.nodeSize, node })
  })
  return pieces
})

/** Numbers of captions are quoted as they are shown; what has no words leaves a sign. */
function wordsOf(doc: PmNode, pos: number, node: PmNode): string {
  const { type, attrs, textContent } = node
  if (isDeleted(node)) return ''
  if (type.name === 'hardBreak') return ' '
  if (type.name === 'tableOfContents') return attrs.title || ownWord('جدول المحتويات', mainSide(doc))
  return type.name === 'seqField' ? seqNumber(doc, pos, attrs.label, attrs.format) : textContent || '▪'
}

/** By id, in the order of the text. */
export const commentPlaces = cached((doc: PmNode): ReadonlyMap<string, CommentPlace> => {
  const places = new Map<string, CommentPlace>()
  doc.forEach((block, start) => {
    for (const { id, from, to, node } of piecesIn(block)) {
      const before = places.get(id)
      const isApart = before && before.to < start + from
      places.set(id, {
        from: before?.from ?? start + from,
        to: start + to,
        text: (before?.text ?? '') + (isApart ? ' ' : '') + wordsOf(doc, start + from, node),
      })
    }
  })
  return places
})

export const locateComment = (editor: Editor, id: string): CommentPlace | undefined =>
  commentPlaces(editor.state.doc).get(id)

/** Those that begin at the same letter by time: a file may have answers as comments of their own. */
export function placedThreads(doc: PmNode, threads: Threads): PlacedThread[] {
  const placed = [...commentPlaces(doc)].flatMap(([id, place]) => {
    const thread = threads.get(id)
    if (!thread) return []
    // With all of its words struck out, a comment quotes those.
    return { ...place, text: place.text.trim() || doc.textBetween(place.from, place.to, ' '), thread }
  })
  return placed.sort((a, b) => a.from - b.from || a.thread.createdAt - b.thread.createdAt)
}

export const threadAt = (placed: readonly PlacedThread[], { from, to }: TextRange) =>
  placed.find(place => from <= place.to && to >= place.from)?.thread

export function writeThread(ydoc: Y.Doc, thread: CommentThread): void {
  ydoc.transact(() => commentsMap(ydoc).set(thread.id, thread), SETTINGS_ORIGIN)
}

/** False, and nothing is stored, when the ranges take no mark: protection refuses it, or they hold no text. */
export function startThread(
  editor: Editor,
  ydoc: Y.Doc,
  ranges: readonly TextRange[],
  words: { author: string; text: string },
): boolean {
  const id = crypto.randomUUID()
  const { tr, schema } = editor.state
  for (const { from, to } of ranges) tr.addMark(from, to, schema.marks.comment.create({ id }))
  editor.view.dispatch(tr)
  if (!locateComment(editor, id)) return false
  writeThread(ydoc, { id, ...words, createdAt: Date.now(), resolved: false, replies: [] })
  return true
}

/** In one transaction. False, and all of them stay, when protection refuses to take their marks off. */
export function removeThreads(editor: Editor, ydoc: Y.Doc, ids: readonly string[]): boolean {
  const { tr, doc, schema } = editor.state
  const going = new Set(ids)
  doc.forEach((block, start) => {
    for (const { id, from, to, node } of piecesIn(block)) {
      if (!going.has(id)) continue
      if (node.isInline) tr.removeMark(start + from, start + to, schema.marks.comment.create({ id }))
      else {
        const { comments } = withComments(node.attrs, id => (going.has(id) ? undefined : id))
        tr.setNodeAttribute(start + from, 'comments', comments)
      }
    }
  })
  if (tr.docChanged) editor.view.dispatch(tr)
  if (ids.some(id => locateComment(editor, id))) return false
  ydoc.transact(() => {
    for (const id of ids) commentsMap(ydoc).delete(id)
  }, SETTINGS_ORIGIN)
  return true
}
