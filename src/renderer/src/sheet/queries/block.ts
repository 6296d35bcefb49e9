// The block of a query.

import type { CellRange, QueryDef } from '../model/records'

/** What the last load wrote. */
export function blockOf({ r, c, rows, cols }: QueryDef['target']): CellRange | null {
  return rows && cols ? { top: r, left: c, bottom: r + rows - 1, right: c + cols - 1 } : null
}
