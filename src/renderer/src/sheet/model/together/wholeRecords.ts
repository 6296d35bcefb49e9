// Whole records: the rules of a sheet, the names of a workbook, a table or the measures of a row are stored as one value each. Of two
// people who change one at once, both keep what they did. Each device remembers what its own changes replaced until the others know
// them, and so can put both together. Both may do so: they write the same.

import * as Y from 'yjs'
import { withChanges } from '../../../../../common/bothChanges'
import { isRecord } from '../../../../../common/cleaning'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import { parted } from '../../../lib/yjs'
import { sameValue } from '../plain'
import type { SheetFilter } from '../records'
import type { Sheet, Workbook } from '../workbook'
import type { Arrival } from './arrival'
import type { RecordThen } from './contested'
import { MERGE, moveLog } from './moves'

const PROPS = ['names', 'cellStyles', 'customViews', 'macros', 'scripts', 'theme', 'docProps']
const FIELDS = [
  'filter',
  'cond',
  'validations',
  'scenarios',
  'sheetViews',
  'editRanges',
  'dataTables',
  'page',
]
const MAPS = ['rows', 'cols', 'objects', 'tables', 'pivots']

/** Whoever changes more at once does so to all rows alike. */
const MOST_NOTED = 1000

/** A value that this device has replaced, by the write that had put it there. */
interface Note {
  client: number
  clock: number
  value: unknown
}

const isNote = (note: unknown): note is Note => isRecord(note) && 'value' in note

/** Whether two filters are of one list, and no column of it goes by its values in one and by a rule in the other. */
function areOfOneList(one: SheetFilter, other: SheetFilter): boolean {
  const isRuled = ({ rules = {} }: SheetFilter, { criteria }: SheetFilter) =>
    Object.keys(rules).some(column => column in criteria)
  return (
    (['top', 'left', 'right'] as const).every(side => one.range[side] === other.range[side]) &&
    !isRuled(one, other) &&
    !isRuled(other, one)
  )
}

/** What both have made of an entry. Where they changed the same of it, the later one counts. */
export function putTogether(key: string, before: unknown, earlier: unknown, later: unknown): unknown {
  if (key === 'filter' && !areOfOneList(earlier as SheetFilter, later as SheetFilter)) return later
  return withChanges(before, earlier, later)
}

/** Whether an entry is put together out of what both have made of it. */
export function isWhole({ props, sheetsMap }: Workbook, map: Y.AbstractType<any>, key: string): boolean {
  if (map === props) return PROPS.includes(key)
  if (map.parent === sheetsMap) return FIELDS.includes(key)
  return map.parent?.parent === sheetsMap && MAPS.includes(map._item!.parentSub!)
}

/** Those of a sheet, as they were here before a change of others. */
export function recordsBefore(book: Workbook, sheet: Sheet, arrival: Arrival): RecordThen[] {
  const inMap = (map: Y.Map<any>, path: readonly string[]): RecordThen[] =>
    [...map._map].flatMap(([k, last]) => {
      const value = isWhole(book, map, k) ? arrival.content<unknown>(arrival.before(last)) : null
      return value === null ? [] : { path, k, value }
    })
  const maps = MAPS.flatMap(part => {
    const map = ['rows', 'cols'].includes(part) ? null : sheet.map.get(part)
    return map instanceof Y.Map ? inMap(map, [sheet.id, part]) : []
  })
  return [...inMap(sheet.map, [sheet.id]), ...maps]
}

function noteReplaced(
  { ydoc }: Workbook,
  { beforeState }: Y.Transaction,
  last: Y.Item | undefined,
  isRewritten: boolean,
): void {
  let item = last ?? null
  while (item && item.id.clock >= (beforeState.get(item.id.client) ?? 0)) item = item.left
  if (!item || !(item.content instanceof Y.ContentAny)) return
  // Moves write all this anew, over and over: what the others know is enough.
  if (isRewritten && unconfirmedOf(ydoc).has(item.lastId)) return
  const value = item.content.arr.at(-1)
  // The picture itself would lie there twice: where both have changed that too, one of them counts.
  if (isRecord(value)) {
    const { src: _, ...rest } = value
    unconfirmedOf(ydoc).add([{ ...item.lastId, value: rest } satisfies Note])
  }
  if (Array.isArray(value)) unconfirmedOf(ydoc).add([{ ...item.lastId, value } satisfies Note])
}

/** What an entry said that this device has replaced, as long as the others may not know of that. */
const replaced = ({ ydoc }: Workbook, { client, clock }: Y.ID): unknown =>
  unconfirmedOf(ydoc).notes.find(
    (note): note is Note => isNote(note) && note.client === client && note.clock === clock,
  )?.value

export const replacedHere = (book: Workbook, map: Y.Map<unknown>, key: string, id: Y.ID): unknown =>
  isWhole(book, map, key) ? replaced(book, id) : undefined

const JOINED = Symbol('joined')

/** Where cells were moved, `aroundCells.ts` has put together what names them. */
export const noteJoined = (change: Y.Transaction): void => void change.meta.set(JOINED, true)

/** Rows and columns go with their cells. */
const isOfLines = (map: Y.AbstractType<any>) => ['rows', 'cols'].includes(map._item?.parentSub ?? '')

export function watchWholeRecords(book: Workbook): void {
  const { ydoc, undo } = book

  ydoc.on('afterTransaction', (change: Y.Transaction) => {
    const { local, origin, changed } = change
    if (local && !undo.isOwn(origin)) return
    const isMoved = changed.has(moveLog(ydoc) as Y.AbstractType<any>)
    for (const [type, keys] of changed) {
      const map = type as Y.AbstractType<any> as Y.Map<unknown>
      if (keys.size > MOST_NOTED || (isMoved && (local ? isOfLines(map) : map !== book.props))) continue
      if (change.meta.has(JOINED) && !isOfLines(map)) continue
      for (const key of keys) {
        if (key === null || !isWhole(book, map, key)) continue
        if (local) {
          noteReplaced(book, change, map._map.get(key), isMoved && map !== book.props)
          continue
        }
        for (const { fallen, standing, known } of parted(change, map, key)) {
          const before = known && replaced(book, known)
          if (known && !before) continue
          const both = putTogether(key, before, fallen, standing)
          if (!sameValue(both, map.get(key))) ydoc.transact(() => map.set(key, both), MERGE)
        }
      }
    }
  })
}
