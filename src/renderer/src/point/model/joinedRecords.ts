// Records of a deck that two people may change at once: an element, the animations of a slide and properties of the deck.

import type * as Y from 'yjs'
import { sameValue, withChanges } from '../../../../common/bothChanges'
import { isRecord, withoutGaps } from '../../../../common/cleaning'
import { joinRecords, PLAIN, type RecordKind } from '../../lib/joinedRecords'
import { placementKey, placementOf } from './placements'
import { elementMap } from './whereabouts'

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
const PLACEMENT = placementKey('')

/** The frame of a picture or a film. The first that is written beside it replaces the one inside it. */
function frameOf(map: Y.AbstractType<any>, key: string): RecordKind {
  const stored = elementMap(map as Y.Map<unknown>)?.get(key.slice(PLACEMENT.length))
  const first = isRecord(stored) ? placementOf(stored) : undefined
  return { ...PLAIN, join: (before, changed, now) => withChanges(before ?? first, changed, now) }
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
    if (map.parent === slides && OF_SLIDES.includes(key)) return PLAIN
    if (map.parent === slides) return key.startsWith(PLACEMENT) ? frameOf(map, key) : null
    return map._item?.parentSub === 'els' && map.parent?.parent === slides ? ELEMENT : null
  })
