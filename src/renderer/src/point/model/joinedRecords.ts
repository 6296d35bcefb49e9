// Records of a deck that two people may change at once: an element, the animations of a slide and properties of the deck.

import type * as Y from 'yjs'
import { sameValue, withChanges } from '../../../../common/bothChanges'
import { isRecord, withoutGaps } from '../../../../common/cleaning'
import { joinRecords, PLAIN, type RecordKind } from '../../lib/joinedRecords'

type Stored = Record<string, unknown>

const bodyOf = ({ text, letters, sum, table }: Stored) => ({
  text,
  letters,
  sum,
  rows: isRecord(table) ? table.rows : undefined,
})

/** An element less what follows from its letters. */
function unwritten(element: Stored): Stored {
  const { text: _text, letters: _letters, sum: _sum, table, ...others } = element
  return isRecord(table) ? { ...others, table: { ...table, rows: null } } : others
}

const ELEMENT: RecordKind = {
  join(before: Stored, changed: Stored, now: Stored) {
    const joined = withChanges(unwritten(before), unwritten(changed), unwritten(now)) as Stored
    // What a record says of its letters belongs together.
    const { rows, ...body } = bodyOf(sameValue(bodyOf(before), bodyOf(now)) ? changed : now)
    const table = isRecord(joined.table) && { table: { ...joined.table, rows } }
    return withoutGaps({ ...joined, ...body, ...table })
  },
  isSame: (one: Stored, other: Stored) => sameValue(unwritten(one), unwritten(other)),
}
const OF_SLIDES = ['anims']
const OF_DECK = ['look', 'show', 'customShows', 'headerFooter', 'guides']

/** Answers the function that stops it. */
export const joinDeckRecords = (
  undo: Y.UndoManager,
  slides: Y.Map<Y.Map<unknown>>,
  props: Y.Map<unknown>,
): (() => void) =>
  joinRecords(undo, (map, key) => {
    if (map === props) return OF_DECK.includes(key) ? PLAIN : null
    if (map.parent === slides) return OF_SLIDES.includes(key) ? PLAIN : null
    return map._item?.parentSub === 'els' && map.parent?.parent === slides ? ELEMENT : null
  })
