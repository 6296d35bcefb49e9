// The layers of a cell's look: its table, its own style, then conditional formats; later ones win key by key.

import type { CondView } from '../conditional'
import { inRange } from '../model/address'
import { tableLook } from '../model/lists/tables'
import type { CellStyle } from '../model/records'
import type { Sheet } from '../model/workbook'

/** Made once for a drawing. The answer is the cell's own style object where nothing lies under or over it. */
export function sheetLooks(
  sheet: Sheet,
  cond: CondView,
): (r: number, c: number, own: CellStyle | undefined) => CellStyle | undefined {
  const tables = [...(sheet.peek('tables')?.values() ?? [])]
  return (r, c, own) => {
    const table = tables.length ? tables.find(({ range }) => inRange(range, r, c)) : undefined
    const over = cond.at(r, c)?.style
    if (!table && !over) return own
    const look = over ? { ...own, ...over } : own
    return table ? { ...tableLook(table, r, c, look), ...look } : look
  }
}
