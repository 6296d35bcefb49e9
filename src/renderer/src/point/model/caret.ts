// A caret among letters that others write too.

import * as Y from 'yjs'
import { followedLetter } from './movedLetters'
import { CELL_END } from './runs'

export interface CaretPlace {
  /** What the caret stands behind, or before where a cell begins. */
  letter: Y.RelativePosition
  /** Where others may be writing on: what comes after the caret. */
  next?: Y.RelativePosition
}

const letterBefore = (letters: Y.Text, at: number) => Y.createRelativePositionFromTypeIndex(letters, at, -1)

const ENDS = new RegExp(`[\n${CELL_END}]`)

/**
 * The caret stays with the letter that this user has typed. Behind one of somebody else, who may be writing on, it goes
 * along to the end of his line, and what is typed next parts none of his words.
 */
export function caretPlace(letters: Y.Text, at: number): CaretPlace {
  const letter = letterBefore(letters, at)
  const isOwn = letter.item?.client === letters.doc?.clientID
  if (!at || isOwn || ENDS.test(letters.toString()[at - 1] ?? '')) return { letter }
  return { letter, next: Y.createRelativePositionFromTypeIndex(letters, at) }
}

/** Selected letters stay selected, and no others. */
export const selectionPlaces = (letters: Y.Text, anchor: number, head: number): CaretPlace[] =>
  [anchor, head].map(at =>
    anchor === head ? caretPlace(letters, at) : { letter: letterBefore(letters, at) },
  )

/** How many letters stand before the caret now. Null where they are gone. */
export function caretNow(letters: Y.Text, { letter, next }: CaretPlace): number | null {
  if (letter.item) letter.item = followedLetter(letters.doc!, letter.item)
  const indexOf = (place: Y.RelativePosition) => {
    const found = Y.createAbsolutePositionFromRelativePosition(place, letters.doc!)
    return found && Object.is(found.type, letters) ? found.index : null
  }
  const at = indexOf(letter)
  const end = next && indexOf(next)
  if (at === null || !end || end <= at) return at
  const written = letters.toString().slice(at, end)
  const lineEnd = written.search(ENDS)
  return lineEnd < 0 ? end : at + lineEnd
}
