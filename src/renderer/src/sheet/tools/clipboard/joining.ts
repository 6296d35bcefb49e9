// Pasted cells join the lists that they come to, and formulas that leave their table name its cells.

import type { SheetController } from '../../commands'
import { type Clip, rowsReached } from '../../model/clipboard'
import { keepingColumns } from '../../model/lists/copiedOut'
import { filledBefore } from '../../model/lists/filledBefore'
import { movingRecords } from '../../model/lists/movedRecords'
import { joinLists } from '../../model/lists/newRecords'
import type { CellRange } from '../../model/records'

interface Pasted {
  /** They may be new records. */
  areRecords: boolean
  hasFormulas: boolean
  isTransposed: boolean
}

/** To be called before the clip is pasted into a range; what it hands out, with the cells that were written. */
export function joiningPasted(
  ctl: SheetController,
  clip: Clip,
  range: CellRange,
): (written: CellRange, pasted: Pasted) => void {
  const { book, calc, sheet } = ctl
  const hidden = ctl.filteredOf()
  const wasFilled = filledBefore(sheet, { r: range.top, c: range.left }, rowsReached(clip, range, hidden))
  const keepColumns = keepingColumns(book, clip)
  const goOn = movingRecords(book, calc, clip, sheet)
  return (written, { areRecords, hasFormulas, isTransposed }) => {
    if (hasFormulas && !isTransposed) goOn(written)
    if (areRecords) joinLists(book, sheet, calc, written, wasFilled)
    if (hasFormulas) keepColumns(sheet, written, hidden, isTransposed)
  }
}
