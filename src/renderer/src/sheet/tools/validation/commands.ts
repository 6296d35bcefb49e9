// The commands of data validation, and the circles around cells that break their rules.

import { commandGroup, rangesOf, type SheetController, toolState } from '../../commands'
import type { CellPosition } from '../../model/records'
import { invalidCells } from '../../validation'
import { activeRule } from './dropdown'
import { VALIDATION_DIALOG } from './ValidationDialog'

interface ValidationCommands {
  readonly circling: boolean
  validation(): void
  circleInvalid(): void
  clearCircles(): void
}

declare module '../../commands/contract' {
  interface DataCommands extends ValidationCommands {}
}

const circleState = toolState(() => ({ circling: false }))

const NONE: readonly CellPosition[] = []
const circles = new WeakMap<SheetController, { stamp: string; cells: readonly CellPosition[] }>()

/** The same list until the workbook changes or another sheet is shown. */
export function circlesOf(ctl: SheetController): readonly CellPosition[] {
  if (!circleState.get(ctl).circling) return NONE
  const stamp = `${ctl.sheet.id} ${ctl.version}`
  if (circles.get(ctl)?.stamp !== stamp) circles.set(ctl, { stamp, cells: invalidCells(ctl.calc, ctl.sheet) })
  return circles.get(ctl)!.cells
}

export const VALIDATION = commandGroup<ValidationCommands>(
  {
    circling: { read: ctl => circleState.get(ctl).circling },
    // A rule writes no cell, so the cells' guard would let it through.
    validation: {
      needs: 'never',
      commits: true,
      // Whole columns stay whole: the rule is for what will be typed there.
      run: ctl =>
        ctl.show(VALIDATION_DIALOG, {
          sheet: ctl.sheet,
          ranges: rangesOf(ctl.sel),
          active: ctl.sel.active,
          current: activeRule(ctl),
        }),
    },
    circleInvalid: {
      needs: 'cells',
      commits: true,
      run(ctl) {
        circleState.set(ctl, { circling: true })
        if (!circlesOf(ctl).length) ctl.toast('لا توجد بيانات غير صالحة')
      },
    },
    clearCircles: { needs: 'cells', run: ctl => circleState.set(ctl, { circling: false }) },
  },
  'data',
)
