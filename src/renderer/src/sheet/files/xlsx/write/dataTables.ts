// What-if data tables: one formula in the first cell of their results, which the others share.

import { cellCount } from '../../../model/address'
import type { CellRange, DataTableDef } from '../../../model/records'
import { tag } from '../../markup'
import type { CellRows, SheetSnapshot, WrittenCell } from '../../snapshot'
import { areaName } from './context'

const LARGEST = 1_000_000

/** With one input, it stands in the row or in the column of the table. */
function formulaXml({ range, rowInput, colInput }: DataTableDef): string {
  const ref = areaName({ ...range, top: range.top + 1, left: range.left + 1 })
  const inputs =
    rowInput && colInput
      ? { dt2D: 1, dtr: 1, r1: rowInput, r2: colInput }
      : { dt2D: 0, dtr: Number(!!rowInput), r1: rowInput ?? colInput }
  return tag('f', { t: 'dataTable', ref, ...inputs })
}

/**
 * Tables that are still whole: their first cell gets the formula, and the others hold their results. Gives the cells that
 * each one fills.
 */
export function placeDataTables({ dataTables = [] }: SheetSnapshot, cells: CellRows): CellRange[] {
  const filled: CellRange[] = []
  for (const def of dataTables) {
    const { range, rowInput = '', colInput = '' } = def
    if (range.top === range.bottom || range.left === range.right || cellCount(range) > LARGEST) continue
    const body: WrittenCell[] = []
    const results = { ...range, top: range.top + 1, left: range.left + 1 }
    cells.each(results, cell => body.push(cell))
    if (body.some(({ f }) => f !== `=TABLE(${rowInput},${colInput})`)) continue
    for (const cell of body) cell.f = undefined
    body[0].formulaXml = formulaXml(def)
    filled.push(results)
  }
  return filled
}
