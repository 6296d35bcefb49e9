// Titles above a table: what a source says of itself before its headings, as a bank does of the account.

import * as Y from 'yjs'
import { key } from '../model/address'
import { loadBookData } from '../model/bookData'
import { headingsIn } from '../model/lists/headings'
import type { CellRecord, QueryDef } from '../model/records'
import { fieldReader, mannersOf } from '../model/text/typedFields'
import { Workbook } from '../model/workbook'
import type { TextRows } from './readers'

/** Rows at the top that tell where the headings stand. */
const TOP_ROWS = 50

/** The row that names the columns, below those that leave many of them empty, and below weights or dates; 0 for none. */
function headingRow(rows: TextRows): number {
  const top = rows.slice(0, TOP_ROWS)
  const counts = top.map(row => row.filter(field => field.trim()).length)
  const full = counts.findIndex(count => 3 * count > 2 * Math.max(...counts))
  if (full < 0) return 0
  const table = top.slice(full)
  const cellOf = fieldReader(mannersOf(table), true)
  const cells: Record<string, CellRecord> = {}
  for (const [r, row] of table.entries())
    for (const [c, field] of row.entries()) if (field) cells[key(r, c)] = cellOf(field, c)
  const book = new Workbook(new Y.Doc())
  loadBookData(book, { sheets: [{ name: '1', cells }] })
  const [sheet] = book.sheets()
  const block = { top: 0, left: 0, bottom: table.length - 1, right: Math.max(...counts) - 1 }
  const calc = { value: (_: unknown, r: number, c: number) => sheet.cell(r, c)?.v ?? null }
  const found = headingsIn(sheet, calc, block)
  if (found?.first !== 0) return 0
  const named = table.slice(0, found.last + 1).findLastIndex(row => row[0]?.trim())
  return full + Math.max(0, named)
}

/** What the query takes of its source: neither titles above the table nor blank lines, which are no records. */
export const tableRows = (rows: TextRows, { header, skipsTitles }: Partial<QueryDef>): TextRows =>
  header && skipsTitles
    ? rows.slice(headingRow(rows)).filter((row, i) => !i || row.some(field => field.trim()))
    : rows
