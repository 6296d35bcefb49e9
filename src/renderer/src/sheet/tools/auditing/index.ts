// Formula auditing on screen: its commands, and what it hands the grid and `__gridmont`.

import { type BridgeKeys, commandGroup, type GridAddition, type SheetController } from '../../commands'
import { circularOf } from './circles'
import { ERROR_CHECKING_DIALOG } from './ErrorCheckingDialog'
import { EVALUATE_DIALOG, NO_FORMULA } from './EvaluateDialog'
import { cellLabel } from './labels'
import { removeArrows, trace, traces } from './tracing'
import { WATCH_WINDOW } from './WatchWindow'
import './auditing.css'

export { CircularStatus, watchCircles } from './circles'
export { dropArrowsOfOtherSheet, dropArrowsOnMove } from './tracing'
export { followWatches } from './watches'
/**
 * Joins the auditing views and the trace arrows to the sheet's commands. Most commands open a
 * dialog or call `trace`, while `circular` and `watchOpen` are read from current state. The arrows
 * have one source, `traces`, which the commands change and which both the grid and the bridge
 * read.
 */
export { ERROR_CHECKING_DIALOG, EVALUATE_DIALOG, WATCH_WINDOW }

interface AuditingCommands {
  /** As they were found a moment after the last change. */
  readonly circular: readonly { label: string; go(): void }[]
  readonly watchOpen: boolean
  tracePrecedents(): void
  traceDependents(): void
  traceError(): void
  removeArrows(which: 'all' | 'prec' | 'dep'): void
  errorChecking(): void
  evaluate(): void
  watchWindow(): void
}

/**
 * These commands join the existing 'formulas' group, so they extend its interface and add no key
 * of their own.
 */
declare module '../../commands/contract' {
  interface FormulasCommands extends AuditingCommands {}
}

/**
 * Tests for a formula before the dialog opens, so a cell without one gets a message instead. The
 * sheet is passed by id, which lets the dialog notice that it has been deleted.
 */
function evaluate(ctl: SheetController): void {
  const { r, c } = ctl.sel.active
  if (ctl.sheet.cell(r, c)?.f) ctl.show(EVALUATE_DIALOG, { sheetId: ctl.sheet.id, r, c })
  else void ctl.dialogs.info('تقييم الصيغة', NO_FORMULA)
}

export const AUDITING = commandGroup<AuditingCommands>(
  {
    circular: {
      // Labels are made at reading time, because `cellLabel` adds the sheet's name only for cells
      // outside the sheet shown.
      read: ctl =>
        circularOf(ctl).map(cell => ({
          label: cellLabel(ctl, cell),
          go: () => ctl.goTo(cell.sheet.id, cell.r, cell.c),
        })),
    },
    watchOpen: { read: ctl => ctl.isShown(WATCH_WINDOW) },
    tracePrecedents: { needs: 'cells', commits: true, run: ctl => trace(ctl, 'prec') },
    traceDependents: { needs: 'cells', commits: true, run: ctl => trace(ctl, 'dep') },
    traceError: { needs: 'cells', commits: true, run: ctl => trace(ctl, 'err') },
    removeArrows: {
      needs: 'cells',
      run(ctl, which) {
        // The number is taken before the removal: an equal number afterwards means that no arrow
        // was of the kind asked for, and the toast says so. With no arrows at all, 0 equals 0 and
        // it appears too.
        const drawn = traces.get(ctl).arrows.length
        removeArrows(ctl, which)
        if (traces.get(ctl).arrows.length === drawn) ctl.toast('لا توجد أسهم لإزالتها')
      },
    },
    errorChecking: { needs: 'cells', commits: true, run: ctl => ctl.show(ERROR_CHECKING_DIALOG) },
    evaluate: { needs: 'cells', commits: true, run: evaluate },
    watchWindow: {
      needs: 'cells',
      // The same command opens and closes the window.
      run: ctl => (ctl.isShown(WATCH_WINDOW) ? ctl.hide(WATCH_WINDOW) : ctl.show(WATCH_WINDOW)),
    },
  },
  'formulas',
)

export const traceArrows: GridAddition = ctl => ({ arrows: traces.get(ctl).arrows })

export const AUDITING_BRIDGE: BridgeKeys = { arrows: ctl => traces.get(ctl).arrows }
