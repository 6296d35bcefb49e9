// Around the cells: what names rows and columns that one side moved, when two copies become one. Tables, merged areas, row
// heights and the like. For formulas on other sheets see `otherSheets.ts`.

import * as Y from 'yjs'
import { deletedThere, deliveryOf, unsentTest } from '../../../../../common/sync/delivery'
import { sameValue } from '../plain'
import { movedEntry } from '../positions'
import type { Sheet, Workbook } from '../workbook'
import type { Arrival } from './arrival'
import { type LoggedMove, MERGE, type Move } from './moves'
import { belongsTo } from './settling'

/** Tables, merged areas, row heights and the like stand again as before the other side's moves. */
export function takeBackRecords(book: Workbook, theirs: readonly LoggedMove[], arrival: Arrival): void {
  book.ydoc.transact(() => {
    for (const map of book.sheets().flatMap(recordMaps).concat(book.props)) {
      const entries = [...map._map].map(([k, item]) => ({
        k,
        here: arrival.before(item),
        there: arrival.newest(item),
      }))
      if (!entries.some(({ there }) => there && belongsTo(theirs, there))) continue
      for (const { k, here, there } of entries) {
        const was = arrival.content<unknown>(here)
        if (there ? !belongsTo(theirs, there) : !here?.deleted) continue
        if (map.get(k) instanceof Y.AbstractType) continue
        if (was === null) map.delete(k)
        else if (!sameValue(map.get(k), was)) map.set(k, was)
      }
    }
  }, MERGE)
}

/** What both sides have moved. */
interface Sides {
  ours: readonly LoggedMove[]
  theirs: readonly LoggedMove[]
  /** This device has moved cells. */
  isMoved: boolean
  /** What leads from the copy that was changed to what stands. */
  path: readonly Move[]
}

/**
 * Where one side moved cells, and so wrote anew what names them, while the other changed just that, such as a filter: the
 * change stands, in the places where the cells are now.
 */
export function keepChanges(
  book: Workbook,
  sheet: Sheet,
  { isMoved, ours, theirs, path }: Sides,
  arrival: Arrival,
): void {
  const delivery = deliveryOf(arrival.change)
  if (!delivery) return
  const isUnsent = unsentTest(delivery)
  const isDeletedThere = deletedThere(delivery)
  const isOwn = (item: Y.Item) => !arrival.isNew(item.id) && isUnsent(item.lastId)
  const isTheirs = (item: Y.Item) => arrival.isNew(item.id)
  const [isMoving, isChanging] = isMoved ? [isOwn, isTheirs] : [isTheirs, isOwn]
  const [moves, others] = isMoved ? [ours, theirs] : [theirs, ours]
  const isDropped = (known: Y.Item) =>
    isMoved
      ? isDeletedThere(known.lastId)
      : known.deleted && !Y.isDeleted(arrival.change.deleteSet, known.lastId)
  const write = (on: Sheet, part: string | undefined, map: Y.Map<unknown>) => {
    for (const [k, last] of [...map._map]) {
      if (map.get(k) instanceof Y.AbstractType) continue
      const entries: Y.Item[] = []
      // Not what this merge has written by now.
      for (let at: Y.Item | null = last; at; at = at.left)
        if (at.id.client !== book.ydoc.clientID || !arrival.isNew(at.id)) entries.push(at)
      const moved = entries.filter(isMoving)
      const changed = entries.find(isChanging)
      // Its rows are those before the other side's moves. This window stores anew what it sees.
      if (on === sheet && k === 'hiding' && part === undefined) {
        if (changed) map.delete(k)
        continue
      }
      // Whoever moved cells wrote nothing of what was made meanwhile, such as a new filter.
      if (!(moved.length || changed) || !moved.every(item => belongsTo(moves, item))) continue
      const known = entries.find(item => !isOwn(item) && !isTheirs(item))
      if (!changed && !(known && isDropped(known))) continue
      let value = changed ? arrival.content<unknown>(changed) : null
      if (changed && (value === null || belongsTo(others, changed))) continue
      for (const move of path) {
        const entry = value === null ? null : movedEntry(on, part, k, value, sheet, move)
        value = entry?.[0] === k ? entry[1] : null
      }
      if (value === null) map.delete(k)
      else if (!sameValue(map.get(k), value)) map.set(k, value)
    }
  }
  book.ydoc.transact(() => {
    for (const on of book.sheets()) {
      write(on, undefined, on.map)
      for (const part of ['objects', 'tables', 'pivots'] as const) {
        const map = on.peek(part)
        if (map) write(on, part, map as Y.Map<unknown>)
      }
    }
  }, MERGE)
}

/** The sheet's fields, and its maps but for the cells. */
const recordMaps = (sheet: Sheet): Y.Map<unknown>[] =>
  [sheet.map, ...sheet.map.values()].filter(
    (map): map is Y.Map<unknown> => map instanceof Y.Map && map !== sheet.cells,
  )
