// Pasted cells join the lists that they come to, and formulas that leave their table name its cells.

import type { SheetController } from '../../commands'
import { type Clip, rowsReached } from '../../model/clipboard'
import { keepingColumns } from '../../model/lists/copiedOut'
import { filledBefore } from '../../model/lists/filledBefore'
import { movingRecords } from '../../model/lists/movedRecords'
import { joinLists, MOST_JOINED } from '../../model/lists/newRecords'
import { leaveTotals } from '../../model/lists/totalsOfSums'
import type { CellRange } from '../../model/records'

interface Pasted {
  /** They may be new records. */
  areRecords: boolean
  hasFormulas: boolean
  isTransposed: boolean
}

/** To be called before the clip is pasted into the places; what it hands out, with the cells written for each. */
export function joiningPasted(
  ctl: SheetController,
  clip: Clip,
  places: readonly CellRange[],
): (written: readonly CellRange[], pasted: Pasted) => void {
  const { book, calc, sheet } = ctl
  const hidden = ctl.filteredOf()
  const filled = places.map(place =>
    filledBefore(sheet, { r: place.top, c: place.left }, rowsReached(clip, place, hidden)),
  )
  const keepColumns = keepingColumns(book, clip)
  const goOn = movingRecords(book, calc, clip, sheet, places)
  const from = clip.cut ? book.sheet(clip.sheetId) : null
  return (written, { areRecords, hasFormulas, isTransposed }) => {
    for (const [i, range] of written.entries()) {
      if (hasFormulas && !isTransposed) goOn(range, filled[i])
      if (areRecords && i >= written.length - MOST_JOINED) joinLists(book, sheet, calc, range, filled[i])
      if (areRecords && from && from !== sheet) leaveTotals(book, from, sheet, range)
      if (hasFormulas) keepColumns(sheet, range, hidden, isTransposed)
    }
  }
}
