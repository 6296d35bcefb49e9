// Refreshing PivotTables from the screen, and what the user is told of those that were not written.

import { isolate, tr } from '../../../i18n'
import { measure } from '../../cellLook'
import type { SheetController } from '../../commands'
import { fontOf } from '../../grid'
import { cellCount } from '../../model/address'
import { actionAllowed } from '../../model/protection'
import type { PivotDef } from '../../model/records'
import type { Sheet } from '../../model/workbook'
import {
  PIVOT_FAILURES,
  type PivotFailure,
  pivotOf,
  pivotSource,
  pivotsOf,
  type Ruler,
  refreshPivot,
} from '../../pivot'

export const ruler: Ruler = (text, style) => measure(text, fontOf(style, 1))

/** How many cells a PivotTable of that source reads. */
export function sourceSize({ book }: SheetController, here: Sheet, text: string): number {
  const source = pivotSource(book, here, text)
  return source ? cellCount(source.range) : 0
}

export function tellFailure(ctl: SheetController, title: string, failure: PivotFailure): void {
  // The guard has told of its own refusal.
  if (failure !== 'locked') void ctl.dialogs.info(title, PIVOT_FAILURES[failure])
}

/** Lays the patch over the stored definition and writes the output again. False when that failed; the user is told. */
export function updatePivot(
  ctl: SheetController,
  sheet: Sheet,
  id: string,
  patch: Partial<PivotDef>,
): boolean {
  const { book, calc } = ctl
  const stored = pivotOf(sheet, id)
  if (!stored) return false
  const def = { ...stored, ...patch }
  const failure = refreshPivot(book, calc, sheet, { id, def }, ruler)
  if (!failure) return true
  // Without a source the patch waits for a new one. Otherwise the fields stay those of the output, which GETPIVOTDATA
  // reads by them.
  const kept = failure === 'lost' ? def : { ...stored, name: def.name }
  if (JSON.stringify(kept) !== JSON.stringify(stored)) book.transact(() => sheet.pivots.set(id, kept))
  tellFailure(ctl, 'تعذّر تحديث PivotTable', failure)
  return false
}

/** Writes all of the workbook's again, as one step. Gives a line for the user about each that stays as it was. */
export function refreshPivots(ctl: SheetController): string[] {
  const { book, calc } = ctl
  const lines: string[] = []
  ctl.apply('cells', () => {
    for (const sheet of book.sheets()) {
      for (const pivot of pivotsOf(sheet)) {
        const failure = actionAllowed(sheet, 'pivot')
          ? refreshPivot(book, calc, sheet, pivot, ruler)
          : 'locked'
        if (failure) lines.push(`${isolate(pivot.def.name)}: ${tr(PIVOT_FAILURES[failure])}`)
      }
    }
  })
  return lines
}
