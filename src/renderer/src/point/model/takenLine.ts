// The line of a box or of the notes in which somebody stands, when another device deletes it.

import * as Y from 'yjs'
import { isCommon } from '../../lib/yjs'
import { withBreaks } from './letters'
import { typedAs } from './movedLetters'

export interface TakenLine {
  words: string
  /** Where the caret was in them. */
  caret: number
  /** How many letters of the text stand before its place now. */
  at: number
  /** Its user has written in it. */
  isOwn: boolean
  /** An empty one stands in its place: its end is left, or this device has made one for him who was writing. */
  isEmptied: boolean
}

/** Ask in `afterTransaction`. `caret` is as it was before the change. Null where a part of the line still stands. */
export function takenLine(
  letters: Y.Text,
  { deleteSet, beforeState, doc }: Y.Transaction,
  caret: number,
): TakenLine | null {
  let text = ''
  const isGone: boolean[] = []
  const isOwn: boolean[] = []
  /** Where something has come, from this device and from others. */
  const room: number[] = []
  const anew: number[] = []
  for (let item = letters._start; item; item = item.right) {
    const { content, deleted, id } = item
    // Letters that all devices plant alike are no news.
    const isNew = !isCommon(id.client) && id.clock >= (beforeState.get(id.client) ?? 0)
    if (isNew && !deleted && content.isCountable())
      (id.client === doc.clientID ? room : anew).push(text.length)
    if (!(content instanceof Y.ContentString) || isNew || (deleted && !Y.isDeleted(deleteSet, id))) continue
    text += content.str
    for (let i = 0; i < item.length; i++) {
      isGone.push(deleted)
      isOwn.push(typedAs(doc, Y.createID(id.client, id.clock + i)).client === doc.clientID)
    }
  }
  text = withBreaks(text)
  const start = caret ? text.lastIndexOf('\n', caret - 1) + 1 : 0
  const next = text.indexOf('\n', caret)
  const end = next < 0 ? text.length : next
  const wasWritten = isOwn.slice(start, end).some(Boolean)
  const isEmptied = !isGone[start - 1] && !isGone[end]
  const isIn = (place: number) => place >= start && place <= end
  // Whoever stands in a line that others write anew goes on in that.
  if (!isGone.slice(start, end).every(Boolean) || (isEmptied && (!wasWritten || anew.some(isIn)))) return null
  const hasRoom = room.some(place => isIn(place) || place === end + 1)
  const at = isGone.slice(0, start).filter(gone => !gone).length
  return {
    words: text.slice(start, end),
    caret: caret - start,
    at,
    isOwn: wasWritten,
    isEmptied: isEmptied || hasRoom,
  }
}
