// Records of a deck that two people may change at once: an element, the animations of a slide and properties of the deck.

import type * as Y from 'yjs'
import { sameValue, withChanges } from '../../../../common/bothChanges'
import { isRecord, withoutGaps } from '../../../../common/cleaning'
import { drawingOf, drawingWithChanges } from '../../drawing'
import { joinRecords, PLAIN, type RecordKind } from '../../lib/joinedRecords'
import type { DeckProperties } from './clean'
import { placementKey, placementOf } from './placements'
import type { SlideTable } from './records'
import { type NamedTable, TableRecords } from './tableGrid'
import { elementMap } from './whereabouts'

type Stored = Record<string, unknown>

const bodyOf = ({ text, letters, sum, table }: Stored) => ({
  text,
  letters,
  sum,
  rows: isRecord(table) ? table.rows : undefined,
})

const isTable = ({ table }: Stored) => isRecord(table)

/** Elements less what follows from their letters. What a table has for its rows and columns goes by their names. */
function unwritten(ydoc: Y.Doc, elements: readonly Stored[]) {
  const tables = new TableRecords(
    ydoc,
    elements.filter(isTable).map(({ table }) => table as SlideTable),
  )
  const own = elements.filter(isTable)
  const records = elements.map(element => {
    const { text: _text, letters: _letters, sum: _sum, table, ...others } = element
    return table ? { ...others, table: { ...tables.named(own.indexOf(element)), rows: null } } : others
  })
  return { records, tables }
}

/** Charts and diagrams are drawn from what their records say; the picture beside that is of the day they were made. */
function drawn(before: Stored, changed: Stored, now: Stored): Stored {
  const specs = [before, changed, now].map(drawingOf)
  const [was, made, stands] = specs
  if (!was || !made || !stands || !specs.every(spec => spec?.kind === 'chart' || spec?.kind === 'smartart'))
    return {}
  const joined = drawingWithChanges(was, made, stands)
  return { drawing: sameValue(joined, stands) ? now.drawing : JSON.stringify(joined) }
}

const elementIn = (ydoc: Y.Doc): RecordKind => ({
  join(before: Stored, changed: Stored, now: Stored) {
    const { records, tables } = unwritten(ydoc, [before, changed, now])
    const joined: Stored = {
      ...(withChanges(records[0], records[1], records[2]) as Stored),
      ...drawn(before, changed, now),
    }
    // What a record says of its letters belongs together.
    const written = sameValue(bodyOf(before), bodyOf(now)) ? changed : now
    // Or two devices would go on writing what differs in its order alone.
    if (sameValue(joined, records[2]) && sameValue(bodyOf(written), bodyOf(now))) return now
    const { rows, ...body } = bodyOf(written)
    const table = isRecord(joined.table) && { table: tables.stored({ ...joined.table, rows } as NamedTable) }
    return withoutGaps({ ...joined, ...body, ...table })
  },
  isSame(one: Stored, other: Stored) {
    const { records } = unwritten(ydoc, [one, other])
    return sameValue(records[0], records[1])
  },
})
const PLACEMENT = placementKey('')

/** The frame of a picture or a film. The first that is written beside it replaces the one inside it. */
function frameOf(map: Y.AbstractType<any>, key: string): RecordKind {
  const stored = elementMap(map as Y.Map<unknown>)?.get(key.slice(PLACEMENT.length))
  const first = isRecord(stored) ? placementOf(stored) : undefined
  return { ...PLAIN, join: (before, changed, now) => withChanges(before ?? first, changed, now) }
}

const OF_SLIDES = ['anims']
const OF_DECK: readonly string[] = [
  'look',
  'show',
  'customShows',
  'hf',
  'handout',
  'notesMaster',
  'nh',
  'guides',
] satisfies (keyof DeckProperties)[]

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
    return map._item?.parentSub === 'els' && map.parent?.parent === slides ? elementIn(undo.doc) : null
  })
