// Where a filter starts: at the headings of its list. One that was set while an empty row cut the list in two began at a record;
// once the list is whole again, it is the filter of all of it.

import type { Evaluator } from '../evaluator'
import type { CellRange } from '../records'
import { currentRegion, storedIn } from '../regions'
import type { Sheet } from '../workbook'
import { headingsIn } from './headings'

/** The range of the sheet's filter, from its headings on. */
export function filterRange(sheet: Sheet, calc: Evaluator): CellRange | undefined {
  const range = sheet.field('filter')?.range
  if (!range?.top || sheet.tableAt(range.top, range.left)) return range
  const { top, left, right } = range
  const isAmount = (r: number, c: number) => typeof sheet.cell(r, c)?.v === 'number'
  const above = storedIn(sheet, { ...range, top: top - 1, bottom: top - 1 })
  if (!above.some(([r, c]) => isAmount(r, c) && isAmount(top, c))) return range
  const found = headingsIn(sheet, calc, { ...currentRegion(sheet, top - 1, above[0][1]), left, right })
  return found && !found.isUnsure && found.last < top - 1 ? { ...range, top: found.last } : range
}
