// Placing a tool's table on a sheet, as plain values.

import { rowsInView } from '../model/clipboard'
import { actionAllowed } from '../model/protection'
import { type CellPosition, type CellRecord, MAX_COLS, MAX_ROWS } from '../model/records'
import type { Sheet, Workbook } from '../model/workbook'
import type { ToolCell, ToolTable } from './table'

const WIDEST = 240

export const widthOf = (table: ToolTable): number =>
  table.reduce((most, row) => Math.max(most, row.length), 0)

export const fitsAt = (table: ToolTable, { r, c }: CellPosition): boolean =>
  r + table.length <= MAX_ROWS && c + widthOf(table) <= MAX_COLS

const roomFor = (cell: ToolCell | undefined) => (typeof cell === 'string' ? cell.length * 7.5 + 14 : 70)

/** An Arabic label that begins with its Latin symbol, such as R or P(T<=t), would be laid out left to right. */
function recordOf(v: number | string): CellRecord {
  const isMixed = typeof v === 'string' && /^[a-z](?:\(.*\))? [\u0600-\u06ff]/i.test(v)
  return isMixed ? { v, s: { dir: 'rtl' } } : { v }
}

function widen(book: Workbook, sheet: Sheet, table: ToolTable, left: number): void {
  for (let j = 0, width = widthOf(table); j < width; j++) {
    const need = table.reduce((most, row) => Math.max(most, roomFor(row[j])), 0)
    const w = Math.min(WIDEST, need)
    if (w > sheet.colWidth(left + j)) book.setColWidth(sheet, [left + j], w)
  }
}

/**
 * Past `hidden` rows. An empty entry leaves its cell as it is. Below its title, the column `percents` is shown as percentages.
 */
export function placeTable(
  book: Workbook,
  sheet: Sheet,
  table: ToolTable,
  at: CellPosition,
  percents?: number,
  hidden: ReadonlySet<number> = new Set(),
): void {
  const places = rowsInView(at.r, table.length, hidden)
  book.transact(() => {
    table.slice(0, places.length).forEach((row, i) => {
      row.forEach((v, j) => {
        if (v === null || v === '') return
        book.setCell(
          sheet,
          places[i],
          at.c + j,
          i && j === percents ? { v, s: { fmt: '0.00%' } } : recordOf(v),
        )
      })
    })
    if (actionAllowed(sheet, 'formatColumns')) widen(book, sheet, table, at.c)
  })
}
