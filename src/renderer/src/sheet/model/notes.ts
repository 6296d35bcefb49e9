// Notes: which cells of a sheet have one.

import type * as Y from 'yjs'
import { indexed } from './indexes'
import type { CellKey, CellRecord } from './records'
import type { Sheet } from './workbook'

const noteIndex = indexed((cells: Y.Map<CellRecord>) => {
  const keys = new Set<CellKey>()
  cells.forEach((cell, k) => {
    if (cell?.note) keys.add(k)
  })
  return { keys, update: (k: CellKey) => (cells.get(k)?.note ? keys.add(k) : keys.delete(k)) }
})

/** In no order. The first call walks the sheet; from then on the set follows its changes. */
export const noteCells = (sheet: Sheet): ReadonlySet<CellKey> => noteIndex(sheet.cells).keys
