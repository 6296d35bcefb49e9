// Totals that come back to a table, by undo or redo: others may have added records since, right where the totals had stood.

import type { TableDef } from '../records'
import type { Workbook } from '../workbook'
import type { Edit, SheetMove } from './edits'

export const touchesTables = ({ maps }: Edit): boolean => maps.some(({ path }) => path[1] === 'tables')

/** The added records as rows that were inserted above the totals: what comes back then stands below them, and counts them. */
export function rowsAdded(book: Workbook, { maps }: Edit): SheetMove[] {
  return maps.flatMap(({ path: [sheetId, part], writes }) => {
    const tables = part === 'tables' ? book.sheet(sheetId)?.peek('tables') : undefined
    return writes.flatMap(({ to, before, after }): SheetMove[] => {
      const now = to === null ? undefined : tables?.get(to)
      const [next, last] = [before, after] as (TableDef | null)[]
      if (!now || now.totals || !next?.totals || !last || last.totals) return []
      const [rows, had] = [now, last].map(({ range }) => range.bottom - range.top)
      const move = { kind: 'shift', axis: 'rows', at: last.range.bottom, count: rows - had } as const
      return rows > had ? [{ sheetId, move }] : []
    })
  })
}
