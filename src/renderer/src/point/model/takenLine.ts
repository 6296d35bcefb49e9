// The line of a box, of a cell or of the notes in which somebody stands, when another device deletes it.

import * as Y from 'yjs'
import { keep, rangesOf } from '../../lib/undo'
import { isCommon } from '../../lib/yjs'
import { withBreaks } from './letters'
import { leaveRoom, typedAs } from './movedLetters'
import { CELL_END } from './runs'

export interface TakenLine {
  words: string
  /** Where the caret was in them. */
  caret: number
  /** How many letters of the text stand before its place now. */
  at: number
  /** Its user has written in it. */
  isOwn: boolean
  /** Others have written something else in its place. */
  isRewritten: boolean
  /** Those of its words. They are kept, as are the ends of lines on both sides of them: of these, the ones that were deleted too. */
  letters: readonly Y.ID[]
  before?: Y.ID
  behind?: Y.ID
  /** What ends an empty line above it, and one below it. */
  above?: Y.ID
  below?: Y.ID
}

/** A line that others give capitals is written anew, and still there. */
const linesOf = (letters: string) => withBreaks(letters).replaceAll(CELL_END, '\n').toLowerCase().split('\n')

/**
 * Ask in `afterTransaction`. `caret` is as it was before the change, and `isRecent` tells of clocks of this device. Null where a part of the
 * line still stands.
 */
export function takenLine(
  letters: Y.Text,
  change: Y.Transaction,
  caret: number,
  isRecent: (clock: number) => boolean,
): TakenLine | null {
  const { deleteSet, beforeState, doc } = change
  let text = ''
  const ids: Y.ID[] = []
  const isGone: boolean[] = []
  const isOwn: boolean[] = []
  const isNewest: boolean[] = []
  /** What has come from others, and where. */
  const anew: { at: number; words: string }[] = []
  for (let item = letters._start; item; item = item.right) {
    const { content, deleted, id } = item
    // Letters that all devices plant alike are no news.
    const isNew = !isCommon(id.client) && id.clock >= (beforeState.get(id.client) ?? 0)
    if (isNew && !deleted && content.isCountable() && id.client !== doc.clientID)
      anew.push({ at: text.length, words: content instanceof Y.ContentString ? content.str : '' })
    if (!(content instanceof Y.ContentString) || isNew || (deleted && !Y.isDeleted(deleteSet, id))) continue
    text += content.str
    for (let i = 0; i < item.length; i++) {
      const letter = Y.createID(id.client, id.clock + i)
      ids.push(letter)
      isGone.push(deleted)
      const { client, clock } = typedAs(doc, letter)
      isOwn.push(client === doc.clientID)
      isNewest.push(client === doc.clientID && isRecent(clock))
    }
  }
  text = withBreaks(text)
  const isEnd = (place: number) => text[place] === '\n' || text[place] === CELL_END
  let [start, end] = [caret, caret]
  while (start > 0 && !isEnd(start - 1)) start--
  while (end < text.length && !isEnd(end)) end++
  const wasWritten = isOwn.slice(start, end).some(Boolean)
  const isEmptied = !isGone[start - 1] && !isGone[end]
  const isIn = (place: number) => place >= start && place <= end
  const isRewritten = isEmptied && anew.some(({ at }) => isIn(at))
  // Whoever stands in a line that others write anew goes on in that, unless he has just written in it himself.
  const isTold = isRewritten ? isNewest.slice(start, end).some(Boolean) : wasWritten
  if (!isGone.slice(start, end).every(Boolean) || (isEmptied && !isTold)) return null
  const words = text.slice(start, end)
  if (words && linesOf(anew.map(each => each.words).join('')).includes(words.toLowerCase())) return null
  const at = isGone.slice(0, start).filter(gone => !gone).length
  const ranges = rangesOf(ids.slice(Math.max(0, start - 1), end + 1).map(id => ({ id, length: 1 })))
  Y.iterateDeletedStructs(change, ranges, item => {
    if (item instanceof Y.Item && item.deleted) keep(item)
  })
  const endAt = (place: number, isMeant: boolean) =>
    text[place] === '\n' && isGone[place] === isMeant ? ids[place] : undefined
  return {
    words,
    caret: caret - start,
    at,
    isOwn: wasWritten,
    isRewritten,
    letters: ids.slice(start, end),
    before: endAt(start - 1, true),
    behind: endAt(end, true),
    above: endAt(start - 2, false),
    below: endAt(end + 1, false),
  }
}

interface Letter {
  id: Y.ID
  letter: string
}

/** `place`: how many of them stand before one that may be deleted. */
function standingIn(text: Y.Text | null, sought?: Y.ID): { standing: Letter[]; place: number | null } {
  const standing: Letter[] = []
  let place: number | null = null
  for (let item = text?._start ?? null; item; item = item.right) {
    const { id, length, content, deleted, countable } = item
    const isSought =
      sought?.client === id.client && sought.clock >= id.clock && sought.clock < id.clock + length
    if (isSought) place = standing.length
    for (let i = 0; !deleted && countable && i < length; i++)
      standing.push({
        id: Y.createID(id.client, id.clock + i),
        letter: content instanceof Y.ContentString ? withBreaks(content.str[i]) : '',
      })
  }
  return { standing, place }
}

/**
 * Where the line belongs by now, with the letters that bring it back: also an end of a line where it would run into another one. `isPlain`:
 * the last line has no end, as in notes.
 */
export function placeOfLine(
  text: Y.Text | null,
  { letters, before, behind, above, below, at }: TakenLine,
  isPlain: boolean,
) {
  const first = before ?? letters[0] ?? behind
  const room = standingIn(text, first).place
  if (text && room !== null) leaveRoom(text, room)
  const { standing, place: found } = standingIn(text, first)
  const isKnown = found !== null
  const place = found ?? Math.min(at, standing.length)
  const isApart = (beside: Letter | undefined, other?: Y.ID) =>
    beside?.letter === '\n' && !(other && Y.compareIDs(beside.id, other))
  const isBoxEnd = place === standing.length && !isPlain
  const [isJoined, runsOn] = [
    (before || !isKnown) && place > 0 && !isApart(standing[place - 1], above),
    (behind || !isKnown) && (isBoxEnd || (place < standing.length && !isApart(standing[place], below))),
  ]
  const ends = [isJoined ? before : undefined, runsOn ? behind : undefined]
  return {
    at: place,
    isJoined: !!isJoined,
    runsOn: !!runsOn,
    gone: isKnown
      ? { letters: [ends[0], ...letters, ends[1]].filter(id => !!id), isOpen: !runsOn }
      : undefined,
  }
}
