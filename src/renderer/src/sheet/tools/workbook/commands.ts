// What every tab reads of the workbook, and the commands that concern all of it.

import { cleanSensitivity } from '../../../lib/sensitivity'
import {
  commandGroup,
  type KeyBinding,
  type Need,
  type QuickTool,
  type WorkbookCommands,
} from '../../commands'
import type { CellStyle, SheetFields } from '../../model/records'
import type { Step } from '../../model/undo/history'
import { replay } from './history'

/**
 * Exposes the open workbook, the active cell and the history as readable values, and adds the
 * commands that undo, redo and change sheet fields or sensitivity. The key bindings and quick
 * tools go through these same commands, so the declared needs and sizes are stated once. The
 * frozen empty style stands in for cells without one, so reading `style` gives the same object
 * each time.
 */
const PLAIN: CellStyle = Object.freeze({})

/** Fields that `setSheet` must not change past the commands that are there for them; the strictest first. */
const GUARDED_FIELDS: readonly [keyof SheetFields, Need][] = [
  ['protect', 'never'],
  ['editRanges', 'never'],
  ['filter', 'autoFilter'],
  ['advFilter', 'autoFilter'],
  ['name', 'structure'],
  ['hidden', 'structure'],
  ['color', 'structure'],
]

/**
 * Adds up the edits of the newest step: sizes 3 and 40 give 43, and an empty stack gives 0.
 */
const lastStepSize = (stack: readonly Step[]): number =>
  stack.at(-1)?.edits.reduce((sum, { size }) => sum + size, 0) ?? 0

export const WORKBOOK = commandGroup<WorkbookCommands>({
  book: { read: ctl => ctl.book },
  sheet: { read: ctl => ctl.sheet },
  calc: { read: ctl => ctl.calc },
  sel: { read: ctl => ctl.sel },
  style: { read: ({ sheet, sel }) => sheet.typedCell(sel.active.r, sel.active.c)?.s ?? PLAIN },
  value: { read: ({ calc, sheet, sel }) => calc.value(sheet, sel.active.r, sel.active.c) },
  activeTable: { read: ({ sheet, sel }) => sheet.tableAt(sel.active.r, sel.active.c)?.[1] ?? null },
  sensitivity: { read: ({ book }) => cleanSensitivity(book.prop('sensitivity')) },
  canUndo: { read: ({ book }) => book.undo.canUndo() },
  canRedo: { read: ({ book }) => book.undo.canRedo() },
  undo: {
    needs: 'cells',
    size: ({ book }) => lastStepSize(book.undo.undoStack),
    run: ctl => replay(ctl, 'undo'),
  },
  redo: {
    needs: 'cells',
    // A redo is measured on its own stack, because the step it repeats has left the undo stack.
    size: ({ book }) => lastStepSize(book.undo.redoStack),
    run: ctl => replay(ctl, 'redo'),
  },
  setSheet: {
    // The first guarded field found decides, so the order of the list matters: `name` with
    // `protect` gives 'never', though `name` alone gives 'structure'. Presence counts, not the
    // value: a `filter` set to undefined still needs 'autoFilter'.
    needs: fields => GUARDED_FIELDS.find(([field]) => field in fields)?.[1] ?? 'cells',
    run: ({ book, sheet }, fields) => book.setSheet(sheet.id, fields),
  },
  setSensitivity: { needs: 'cells', run: ({ book }, label) => book.setProp('sensitivity', label ?? null) },
})

/**
 * With Z, Shift decides between redo and undo, so only Ctrl+Y may ignore it.
 */
export const HISTORY_KEYS: readonly KeyBinding[] = [
  { keys: ['Ctrl+Shift+Z'], run: ({ cmd }) => cmd.redo() },
  { keys: ['Ctrl+Z'], run: ({ cmd }) => cmd.undo() },
  { keys: ['Ctrl+Y'], ignores: ['Shift'], run: ({ cmd }) => cmd.redo() },
]

export const UNDO_TOOL: QuickTool = {
  label: 'تراجع سريع',
  tip: 'تراجع (Ctrl+Z)',
  icon: 'undo',
  // `canUndo` is a `read` entry and so a plain property here, while `undo` is called.
  disabled: ({ cmd }) => !cmd.canUndo,
  run: ({ cmd }) => cmd.undo(),
}

export const REDO_TOOL: QuickTool = {
  label: 'إعادة سريعة',
  tip: 'إعادة (Ctrl+Y)',
  icon: 'redo',
  disabled: ({ cmd }) => !cmd.canRedo,
  run: ({ cmd }) => cmd.redo(),
}
