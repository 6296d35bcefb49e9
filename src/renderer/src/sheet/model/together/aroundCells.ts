// Around the cells: what names rows and columns that one side moved, when two copies become one. Tables, merged areas, row
// heights and the like. For formulas on other sheets see `otherSheets.ts`.

import * as Y from 'yjs'
import { sameValue } from '../plain'
import type { Sheet, Workbook } from '../workbook'
import type { Arrival } from './arrival'
import { type LoggedMove, MERGE } from './moves'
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

/** The sheet's fields, and its maps but for the cells. */
const recordMaps = (sheet: Sheet): Y.Map<unknown>[] =>
  [sheet.map, ...sheet.map.values()].filter(
    (map): map is Y.Map<unknown> => map instanceof Y.Map && map !== sheet.cells,
  )
