// The commands that act on the PivotTable under the active cell.

import { commandGroup, type SheetController, tellGone } from '../../commands'
import type { CellRange, PivotDef } from '../../model/records'
import { deletePivot, pivotAt, pivotOf, pivotSource, type StoredPivot } from '../../pivot'
import { PIVOT_DIALOG } from './PivotDialog'
import { askCalculatedField, askGrouping, askName, type Question } from './questions'
import { sourceSize, updatePivot } from './refreshing'
import { sortPivot } from './rowOrder'

/**
 * Changes, refreshes, sorts and deletes stored PivotTables, either the one under the active cell
 * or one given by its id. onCurrent finds the PivotTable and skips the command when there is none;
 * `asking` builds on it to put a question first and apply the answer afterwards. Patches end in
 * updatePivot, or in sortPivot when `change` gets a sort. The `size` functions count the source
 * cells that a run reads.
 */
interface PivotTools {
  readonly current: StoredPivot | null
  /** Of the source of `current`; none when that is gone. */
  readonly headers: readonly string[]
  /** Whether the PivotTable was written again. */
  update(id: string, patch: Partial<PivotDef>): boolean | Promise<boolean | undefined>
  /** Puts the rows in another order, with the notes that the list around them holds. */
  sort(id: string, order: PivotDef['sort'], list: CellRange): unknown
  change(patch: Partial<PivotDef>): void
  refresh(): void
  fields(): void
  calculated(): void
  group(): void
  rename(): void
  removePivot(): void
}

declare module '../../commands/contract' {
  interface SheetCommands {
    readonly pivotTools: PivotTools
  }
}

const current = ({ sheet, sel }: SheetController) => pivotAt(sheet, sel.active)

/**
 * Empty both outside a PivotTable and when its source cannot be found, so callers need no check of
 * their own.
 */
function headers(ctl: SheetController): string[] {
  const pivot = current(ctl)
  return (pivot && pivotSource(ctl.book, ctl.sheet, pivot.def.source)?.headers) ?? []
}

/** A command that does nothing outside a PivotTable. */
function onCurrent<Args extends unknown[]>(
  run: (ctl: SheetController, pivot: StoredPivot, ...args: Args) => void,
) {
  return {
    needs: 'pivot' as const,
    commits: true,
    // The PivotTable is looked up on each run and handed on, so the commands built with this need
    // no null check.
    run: (ctl: SheetController, ...args: Args) => {
      const pivot = current(ctl)
      if (pivot) run(ctl, pivot, ...args)
    },
  }
}

/**
 * The definition is read again by id after the form closes, because it may have changed or gone
 * meanwhile. That is why a question answers with a function and not with a finished patch.
 */
const asking = (question: Question) =>
  onCurrent(async (ctl, { id, def }) => {
    const { sheet } = ctl
    // The column is counted from the left edge of the output: an active cell in column 5 of an
    // output that starts at column 3 gives 2.
    const change = await question(ctl.dialogs, def, headers(ctl), ctl.sel.active.c - def.out!.left)
    const now = pivotOf(sheet, id)
    // A cancelled form ends quietly, and so does a switch to another sheet, since `update` looks
    // for the id on the sheet that is shown.
    if (!change || ctl.sheet !== sheet) return
    const source = now && pivotSource(ctl.book, sheet, now.source)
    // Undefined or null here means that the PivotTable is gone or that the answer no longer fits
    // it, as when the field to group has left the source.
    const patch = now && change(now, source?.headers ?? [])
    if (patch) await ctl.cmd.pivotTools.update(id, patch)
    else tellGone(ctl)
  })

/**
 * The sheet is taken before the question, so the deletion goes to the sheet it was asked for even
 * if another is shown by then.
 */
async function removePivot(ctl: SheetController, { id }: StoredPivot): Promise<void> {
  const { book, sheet } = ctl
  if (!(await ctl.dialogs.confirm('حذف PivotTable', 'سيتم حذف الجدول وما كتبه في الخلايا.'))) return
  if (ctl.apply('pivot', () => deletePivot(book, sheet, id), sheet)) ctl.toast('تم حذف PivotTable')
}

const sizeOf = (ctl: SheetController, def?: PivotDef | null) =>
  def ? sourceSize(ctl, ctl.sheet, def.source) : 0
const size = (ctl: SheetController) => sizeOf(ctl, current(ctl)?.def)

/**
 * sortPivot gets just the `sort` of the patch, so a sort has to come without other fields.
 */
const change = (ctl: SheetController, { id }: StoredPivot, patch: Partial<PivotDef>) =>
  patch.sort ? sortPivot(ctl, id, patch.sort) : updatePivot(ctl, ctl.sheet, id, patch)

export const PIVOT_TOOLS = commandGroup<PivotTools>(
  {
    current: { read: current },
    headers: { read: headers },
    update: {
      needs: 'pivot',
      commits: true,
      // Sized by the id, as the active cell may stand outside that PivotTable.
      size: (ctl, id) => sizeOf(ctl, pivotOf(ctl.sheet, id)),
      run: (ctl, id, patch) => updatePivot(ctl, ctl.sheet, id, patch),
    },
    sort: {
      needs: 'pivot',
      commits: true,
      size: (ctl, id) => sizeOf(ctl, pivotOf(ctl.sheet, id)),
      run: sortPivot,
    },
    change: { ...onCurrent(change), size },
    refresh: {
      ...onCurrent((ctl, pivot) => change(ctl, pivot, {}) && ctl.toast('تم تحديث PivotTable')),
      size,
    },
    fields: onCurrent((ctl, edit) => ctl.show(PIVOT_DIALOG, { source: edit.def.source, edit })),
    calculated: asking(askCalculatedField),
    group: asking(askGrouping),
    rename: asking(askName),
    removePivot: onCurrent(removePivot),
  },
  'pivotTools',
)
