// Pinned cells: where a cell stands by the time when a question about it is answered.

import type { SheetController } from '../../commands'
import { key, unkey } from '../../model/address'
import type { CellPosition } from '../../model/records'
import { forward, type Move, onMove } from '../../model/together/moves'

export function followCell(move: Move, { r, c }: CellPosition): CellPosition | null {
  const to = forward(move, key(r, c))
  if (to === null) return null
  const [row, col] = unkey(to)
  return { r: row, c: col }
}

/** Of the sheet shown. The result, called once, says where the cell is by then, if it still is. */
export function pinCell({ book, sheet }: SheetController, cell: CellPosition): () => CellPosition | null {
  let at: CellPosition | null = cell
  const stop = onMove(book.ydoc, (sheetId, move) => {
    if (at && sheetId === sheet.id) at = followCell(move, at)
  })
  return () => {
    stop()
    return book.sheet(sheet.id) === sheet ? at : null
  }
}

export const pinActiveCell = (ctl: SheetController): (() => CellPosition | null) =>
  pinCell(ctl, ctl.sel.active)
