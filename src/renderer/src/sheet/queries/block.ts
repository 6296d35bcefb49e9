// The block of a query, and the table on it.

import type { CellRange, QueryDef, TableDef } from '../model/records'
import type { Sheet } from '../model/workbook'

/** What the last load wrote. */
export function blockOf({ r, c, rows, cols }: QueryDef['target']): CellRange | null {
  return rows && cols ? { top: r, left: c, bottom: r + rows - 1, right: c + cols - 1 } : null
}

export function tableOf(at: { sheet: Sheet; block: CellRange }): [string, TableDef] | undefined {
  const tables = [...(at.sheet.peek('tables')?.entries() ?? [])]
  return tables.find(([, { range }]) => range.top === at.block.top && range.left === at.block.left)
}
