// Blocks: the cells of a list row by row, read at once.

import { cellCount, inRange, unkey } from '../address'
import type { CellKey, CellRange, CellRecord } from '../records'
import { STEP, type Steps } from '../slices'
import { recordIn } from '../together/renewal'
import type { Sheet } from '../workbook'

/** Records that tell what a column holds. */
export const TELLING = 5

/** The cells of a block row by row; a hundred thousand rows pass here, so each is read, and its key written, once. */
export interface Block {
  sheet: Sheet
  range: CellRange
  width: number
  /** Of the filled places. */
  keys: (CellKey | undefined)[]
  cells: (CellRecord | undefined)[]
}

export function* readBlock(sheet: Sheet, range: CellRange): Steps<Block> {
  const width = range.right - range.left + 1
  const size = Math.max(0, cellCount(range))
  const keys: Block['keys'] = new Array(size).fill(undefined)
  const cells: Block['cells'] = new Array(size).fill(undefined)
  const entries = sheet.cells._map
  // Whichever is shorter is walked: the block, or the sheet's cells.
  if (size > entries.size / 4) {
    let read = 0
    for (const [k, item] of entries) {
      if (++read % STEP === 0) yield read / entries.size
      const [r, c] = unkey(k)
      if (item.deleted || !inRange(range, r, c)) continue
      const at = (r - range.top) * width + c - range.left
      keys[at] = k
      cells[at] = recordIn(item)
    }
  } else {
    for (let at = 0; at < size; at++) {
      if (at % STEP === 0) yield at / size
      cells[at] = sheet.cell(range.top + Math.floor(at / width), range.left + (at % width))
    }
  }
  return { sheet, range, width, keys, cells }
}
