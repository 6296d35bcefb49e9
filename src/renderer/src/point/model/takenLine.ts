// The line of a box or of the notes in which somebody stands, when another device deletes it.

import * as Y from 'yjs'
import { isCommon } from '../../lib/yjs'
import { withBreaks } from './letters'

export interface TakenLine {
  words: string
  /** Where the caret was in them. */
  caret: number
  /** How many letters of the text stand before its place now. */
  at: number
}

/** Ask in `afterTransaction`. `caret` is as it was before the change. Null where a part of the line still stands. */
export function takenLine(
  letters: Y.Text,
  { deleteSet, beforeState }: Y.Transaction,
  caret: number,
): TakenLine | null {
  let text = ''
  const isGone: boolean[] = []
  for (let item = letters._start; item; item = item.right) {
    const { content, deleted, id } = item
    // Letters that all devices plant alike are no news.
    const isNew = !isCommon(id.client) && id.clock >= (beforeState.get(id.client) ?? 0)
    if (!(content instanceof Y.ContentString) || isNew || (deleted && !Y.isDeleted(deleteSet, id))) continue
    text += content.str
    for (let i = 0; i < item.length; i++) isGone.push(deleted)
  }
  text = withBreaks(text)
  const start = caret ? text.lastIndexOf('\n', caret - 1) + 1 : 0
  const next = text.indexOf('\n', caret)
  const end = next < 0 ? text.length : next
  const isTaken = isGone.slice(start, end).every(Boolean) && (isGone[start - 1] || isGone[end])
  if (!isTaken) return null
  const at = isGone.slice(0, start).filter(gone => !gone).length
  return { words: text.slice(start, end), caret: caret - start, at }
}
