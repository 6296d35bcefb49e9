// Covered cells: one person merges cells while another writes in one of them. Under the merged area nobody would see that, so the
// area is taken apart, as it is when somebody writes there later.

import type * as Y from 'yjs'
import { unkey } from '../address'
import { mergeRange } from '../mergeIndex'
import type { CellRange } from '../records'
import { isFilled, storedIn } from '../regions'
import { changedIn } from '../undo/edits'
import type { Sheet, Workbook } from '../workbook'
import { MERGE } from './moves'

/** `isWhole` for a sheet on which cells were moved: any of its areas may lie elsewhere now. */
export function showCovered(book: Workbook, sheet: Sheet, change: Y.Transaction, isWhole: boolean): void {
  const { merges, cells, map } = sheet
  const isKnown = map._item!.id.clock < (change.beforeState.get(map._item!.id.client) ?? 0)
  if (!merges._map.size || !isKnown) return
  const areas: CellRange[] = isWhole ? sheet.mergeList() : []
  if (!isWhole) {
    for (const k of changedIn(change, merges)) {
      const span = merges.get(k)
      if (span) areas.push(mergeRange(k, span))
    }
    for (const k of changedIn(change, cells)) {
      const area = isFilled(cells.get(k)) ? sheet.mergeAt(...unkey(k)) : null
      if (area) areas.push(area)
    }
  }
  const hides = (area: CellRange) =>
    storedIn(sheet, area).some(([r, c, cell]) => isFilled(cell) && (r !== area.top || c !== area.left))
  const covering = areas.filter(hides)
  if (covering.length)
    book.ydoc.transact(() => {
      for (const area of covering) book.unmerge(sheet, area)
    }, MERGE)
}
