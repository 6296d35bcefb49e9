// Data tables: a block whose inner cells show a formula worked out with other values in one or two input cells.

import { cellCount, cellName, key, overlaps, parseRange } from '../model/address'
import type { CellRange, DataTableDef } from '../model/records'
import type { CellWrites, Sheet, Workbook } from '../model/workbook'

/** Null when a text names no cell of the sheet, or both are blank. */
export function dataTableOf(range: CellRange, rowText: string, colText: string): DataTableDef | null {
  const def: DataTableDef = { range }
  for (const [field, text] of [
    ['rowInput', rowText],
    ['colInput', colText],
  ] as const) {
    if (!text.trim()) continue
    const input = parseRange(text)
    if (!input) return null
    def[field] = cellName(input.top, input.left)
  }
  return def.rowInput || def.colInput ? def : null
}

/** Takes the place of the tables that it overlaps. Nothing changes when protection refuses one of its cells. */
export function makeDataTable(book: Workbook, sheet: Sheet, def: DataTableDef): void {
  const { range, rowInput = '', colInput = '' } = def
  book.needRoom(cellCount(range))
  const f = `=TABLE(${rowInput},${colInput})`
  const body: CellWrites = { sheet, keys: [], records: [] }
  for (let r = range.top + 1; r <= range.bottom; r++) {
    for (let c = range.left + 1; c <= range.right; c++) {
      const { v: _, ...rest } = sheet.cell(r, c) ?? {}
      body.keys.push(key(r, c))
      body.records.push({ ...rest, f })
    }
  }
  const others = sheet.field('dataTables')?.filter(other => !overlaps(other.range, range)) ?? []
  book.transact(() => {
    if (book.setCells(body)) book.setSheet(sheet.id, { dataTables: [...others, def] })
  })
}
