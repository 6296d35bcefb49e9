// Columns beside a list whose formulas read it record by record: they belong to it, in whatever its records join or leave.

import type { CellRange } from '../records'
import { rewriteRefs } from '../references'
import { isFilled } from '../regions'
import type { Sheet } from '../workbook'

/** What names a table's columns in the formula's own row. */
export const OWN_RECORD = /\[\s*@|\[#this row\]/i

/**
 * The columns of a list, and those beside it whose formulas read its record in row `r`. They stand right beside a table, as other
 * programs leave them when somebody adds one, or behind an empty column, where anything else makes them another list.
 */
export function allColumns(sheet: Sheet, records: CellRange, r = records.bottom): number[] {
  const isTable = !!sheet.tableAt(r, records.left)
  const columns = Array.from({ length: records.right - records.left + 1 }, (_, i) => records.left + i)
  const readsRecord = (c: number) => {
    const { f = '' } = sheet.cell(r, c) ?? {}
    let isFound = OWN_RECORD.test(f)
    rewriteRefs(f, reference => {
      const { top, bottom, left, $top } = reference.range
      // Alone, or with all before it.
      const isOwn = bottom === r && (top === r || !!$top)
      isFound ||= !reference.context?.length && isOwn && columns.includes(Number(left))
      return reference
    })
    return isFound
  }
  const isBeside = (c: number) => c >= 0 && isFilled(sheet.cell(r, c)) && !sheet.tableAt(r, c)
  for (const step of [1, -1]) {
    let c = step > 0 ? records.right + 1 : records.left - 1
    for (; isBeside(c); c += step) if (isTable && readsRecord(c)) columns.push(c)
    while (isBeside((c += step))) {
      const { length } = columns
      for (; isBeside(c); c += step) columns.push(c)
      if (columns.slice(length).every(readsRecord)) continue
      columns.length = length
      break
    }
  }
  return columns
}

/** From the first of these columns to the last one. */
export function acrossAll(sheet: Sheet, records: CellRange): Pick<CellRange, 'left' | 'right'> {
  const columns = allColumns(sheet, records)
  return { left: Math.min(...columns), right: Math.max(...columns) }
}
