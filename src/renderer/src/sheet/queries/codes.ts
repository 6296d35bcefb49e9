// Codes: article numbers and bar codes, which may stand here as texts or as numbers.

import type { CellRange, CellRecord } from '../model/records'
import type { Manner } from '../model/text/entry'
import { fieldReader } from '../model/text/typedFields'
import type { Sheet } from '../model/workbook'

/** Longer numbers would lose digits. */
const CODE = /^\d{1,15}$/

/**
 * Reads the fields of a refresh. Where the codes of a column are numbers here by now, as the format Number makes them, they
 * stay numbers, though the source has some with zeros in front. `columns` are those of the sheet; null for a first load.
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
    const fmt = text.startsWith('0') ? text.replace(/\d/g, '0') : '0'
    return { v: Number(text), ...(fmt !== '0' || text.length > 11 ? { s: { fmt } } : {}) }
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
