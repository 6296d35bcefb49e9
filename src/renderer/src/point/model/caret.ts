// A caret among letters that others write too.

import * as Y from 'yjs'
import { followedLetter } from './movedLetters'
import { CELL_END } from './runs'

export interface CaretPlace {
  /** What the caret stands behind, or before where a cell begins. */
  letter: Y.RelativePosition
  /** What comes after the caret: up to there others may be writing on, or have written over the user's own word. */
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
  if (!at || ENDS.test(letters.toString()[at - 1] ?? '')) return { letter }
  return { letter, next: Y.createRelativePositionFromTypeIndex(letters, at) }
}

/** Selected letters stay selected, and no others. */
export const selectionPlaces = (letters: Y.Text, anchor: number, head: number): CaretPlace[] =>
  [anchor, head].map(at =>
    anchor === head ? caretPlace(letters, at) : { letter: letterBefore(letters, at) },
  )

/** How many letters stand before the caret now. Null where they are gone. */
export function caretNow(letters: Y.Text, { letter, next }: CaretPlace): number | null {
  const { doc } = letters
  const isHis = letter.item?.client === doc!.clientID
  if (letter.item) letter.item = followedLetter(doc!, letter.item)
  const indexOf = (place: Y.RelativePosition) => {
    const found = Y.createAbsolutePositionFromRelativePosition(place, doc!)
    return found && Object.is(found.type, letters) ? found.index : null
  }
  const at = indexOf(letter)
  const end = next && indexOf(next)
  const stays = isHis && !Y.getItem(doc!.store, letter.item!).deleted
  if (at === null || stays || !end || end <= at) return at
  const written = letters.toString().slice(at, end)
  const lineEnd = written.search(ENDS)
  return lineEnd < 0 ? end : at + lineEnd
}
