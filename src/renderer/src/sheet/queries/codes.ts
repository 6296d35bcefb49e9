// Codes: article numbers and bar codes, which may stand here as texts or as numbers.

import type { CellRange, CellRecord } from '../model/records'
import type { Manner } from '../model/text/entry'
import { fieldReader } from '../model/text/typedFields'
import type { Sheet } from '../model/workbook'

/** Longer ones would lose digits as numbers, and others the zeros in front: those are texts in any column. */
const CODE = /^[1-9]\d{0,14}$/

/**
 * Reads the fields of a refresh. Where the codes of a column are numbers here by now, as the format Number makes them, they
 * stay numbers, though the source has others with zeros in front. `columns` are those of the sheet; null for a first load.
 */
export function recordReader(
  sheet: Sheet,
  last: CellRange | null,
  columns: readonly number[],
  manners: readonly Manner[],
): (text: string, j: number) => CellRecord {
  const typedCell = fieldReader(manners, true)
  const areNumbers = columns.map((c, j) => !!last && !!manners[j]?.codes && standAsNumbers(sheet, last, c))
  return (text, j) => {
    if (!areNumbers[j] || !CODE.test(text)) return typedCell(text, j)
    return { v: Number(text), ...(text.length > 11 && { s: { fmt: '0' } }) }
  }
}

function standAsNumbers(sheet: Sheet, { top, bottom }: CellRange, c: number): boolean {
  let hasNumbers = false
  for (let r = top + 1; r <= bottom; r++) {
    const v = sheet.cell(r, c)?.v
    if (typeof v === 'string' && CODE.test(v)) return false
    hasNumbers ||= typeof v === 'number'
  }
  return hasNumbers
}
