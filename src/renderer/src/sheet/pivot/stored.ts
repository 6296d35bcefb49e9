// The PivotTables that a sheet stores.

import { inRange } from '../model/address'
import type { CellPosition, PivotDef } from '../model/records'
import type { Sheet } from '../model/workbook'
import { cleanPivot } from './clean'

export interface StoredPivot {
  id: string
  def: PivotDef
}

const cleaned = new WeakMap<PivotDef, PivotDef | null>()

/** Another device may have sent anything. The same record gives the same answer. */
export function pivotOf(sheet: Sheet, id: string): PivotDef | null {
  const stored = sheet.peek('pivots')?.get(id)
  if (!stored || typeof stored !== 'object') return null
  if (!cleaned.has(stored)) cleaned.set(stored, cleanPivot(stored) ?? null)
  return cleaned.get(stored)!
}

export const pivotsOf = (sheet: Sheet): StoredPivot[] =>
  [...(sheet.peek('pivots')?.keys() ?? [])].flatMap(id => {
    const def = pivotOf(sheet, id)
    return def ? { id, def } : []
  })

/** Of several outputs that hold the cell, the last. */
export const pivotAt = (sheet: Sheet, { r, c }: CellPosition): StoredPivot | null =>
  pivotsOf(sheet).findLast(({ def }) => def.out && inRange(def.out, r, c)) ?? null
