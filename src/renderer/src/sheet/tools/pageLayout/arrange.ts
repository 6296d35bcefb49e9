// The commands that arrange the selected floating objects.

import { commandGroup, type SheetController } from '../../commands'
import { newId } from '../../model/ids'
import { layoutOf } from '../../model/layout'
import type { SheetObject } from '../../model/records'
import {
  type Alignment,
  aligned,
  grouped,
  type Objects,
  type Ordering,
  ordered,
  type Turn,
  turned,
  ungrouped,
} from '../../objects/arrange'
import { objectSelection, SELECTION_PANE, selectionIds } from '../objects'

/**
 * Implemented by ARRANGE below: the two readonly members are read afresh from the controller, the
 * others run as commands.
 */
export interface ArrangeCommands {
  readonly selectionCount: number
  readonly selectionPane: boolean
  toggleSelectionPane(): void
  order(how: Ordering): void
  align(how: Alignment): void
  group(on: boolean): void
  rotate(how: Turn): void
}

/** A record is sent whole, its picture included: one that stays the same is not written. */
const differs = (a: SheetObject, b: SheetObject) =>
  JSON.stringify({ ...a, src: '' }) !== JSON.stringify({ ...b, src: '' })

/**
 * The shared path of the arranging commands. The step gets a copy of the object map and the
 * selected ids, and returns a map; writing its changed records in one transaction is left to this
 * function. An empty selection returns before any transaction starts.
 */
function updateObjects(ctl: SheetController, step: (all: Objects, ids: string[]) => Objects): void {
  const { book, sheet } = ctl
  const ids = selectionIds(ctl)
  if (!ids.length) return
  book.transact(() => {
    for (const [id, object] of step(new Map(sheet.objects), ids)) {
      // Records are only set here, so an object that the step leaves out of its result stays on
      // the sheet. A change to the picture alone would not count, as differs blanks src on both
      // sides.
      if (differs(object, sheet.objects.get(id)!)) sheet.objects.set(id, object)
    }
  })
}

function align(ctl: SheetController, how: Alignment): void {
  // One object has nothing to be aligned with, so fewer than two bring up a hint on how to select
  // several.
  if (selectionIds(ctl).length < 2) {
    const words = 'حدد كائنين أو أكثر (اسحب بالتحديد الحر من تبويب رسم، أو Ctrl مع النقر) ثم اختر المحاذاة.'
    void ctl.dialogs.info('محاذاة', words)
    return
  }
  const layout = layoutOf(ctl.sheet, ctl.filteredOf())
  updateObjects(ctl, (all, ids) => aligned(all, ids, how, layout, !!ctl.sheet.field('rtl')))
}

function group(ctl: SheetController, on: boolean): void {
  // The ids are read once, so the objects that are grouped and those selected afterwards are the
  // same. The minimum of two holds for grouping only; ungrouping accepts a single object.
  const ids = selectionIds(ctl)
  if (on && ids.length < 2) {
    void ctl.dialogs.info('تجميع', 'حدد كائنين أو أكثر لتجميعهم.')
    return
  }
  // The step runs at most once per call, so one new id serves the whole selection.
  updateObjects(ctl, all => (on ? grouped(all, ids, newId()) : ungrouped(all, ids)))
  objectSelection.set(ctl, { group: on ? ids : [] })
}

export const ARRANGE = commandGroup<ArrangeCommands>(
  {
    selectionCount: { read: ctl => selectionIds(ctl).length },
    selectionPane: { read: ctl => ctl.isShown(SELECTION_PANE) },
    toggleSelectionPane: {
      needs: 'cells',
      run: ctl => (ctl.isShown(SELECTION_PANE) ? ctl.hide(SELECTION_PANE) : ctl.show(SELECTION_PANE)),
    },
    order: { needs: 'objects', run: (ctl, how) => updateObjects(ctl, (all, ids) => ordered(all, ids, how)) },
    align: { needs: 'objects', run: align },
    group: { needs: 'objects', run: group },
    rotate: { needs: 'objects', run: (ctl, how) => updateObjects(ctl, (all, ids) => turned(all, ids, how)) },
  },
  'layout',
)
