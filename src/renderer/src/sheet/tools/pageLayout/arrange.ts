// The commands that arrange the selected floating objects.

import { commandGroup, type SheetController, toolState } from '../../commands'
import { layoutOf } from '../../model/layout'
import { newId } from '../../model/workbook'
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

export interface ArrangeCommands {
  readonly selectionCount: number
  order(how: Ordering): void
  align(how: Alignment): void
  group(on: boolean): void
  rotate(how: Turn): void
}

/** One object, or several in `group`. */
export const objectSelection = toolState<{ selectedObj: string | null; group: readonly string[] }>(() => ({
  selectedObj: null,
  group: [],
}))

/** Those that the sheet shown holds. */
export function selectionIds(ctl: SheetController): string[] {
  const { selectedObj, group } = objectSelection.get(ctl)
  const ids = group.length ? group : selectedObj ? [selectedObj] : []
  return ids.filter(id => ctl.sheet.peek('objects')?.has(id))
}

function arrange(ctl: SheetController, step: (all: Objects, ids: string[]) => Objects): void {
  const { book, sheet } = ctl
  const ids = selectionIds(ctl)
  if (!ids.length) return
  book.transact(() => {
    for (const [id, object] of step(new Map(sheet.objects), ids)) sheet.objects.set(id, object)
  })
}

function align(ctl: SheetController, how: Alignment): void {
  if (selectionIds(ctl).length < 2) {
    const words = 'حدد كائنين أو أكثر (اسحب بالتحديد الحر من تبويب رسم، أو Ctrl مع النقر) ثم اختر المحاذاة.'
    void ctl.dialogs.info('محاذاة', words)
    return
  }
  const layout = layoutOf(ctl.sheet, ctl.filteredOf())
  arrange(ctl, (all, ids) => aligned(all, ids, how, layout, !!ctl.sheet.field('rtl')))
}

function group(ctl: SheetController, on: boolean): void {
  const ids = selectionIds(ctl)
  if (on && ids.length < 2) {
    void ctl.dialogs.info('تجميع', 'حدد كائنين أو أكثر لتجميعهم.')
    return
  }
  arrange(ctl, all => (on ? grouped(all, ids, newId()) : ungrouped(all, ids)))
  objectSelection.set(ctl, { group: on ? ids : [] })
}

export const ARRANGE = commandGroup<ArrangeCommands>(
  {
    selectionCount: { read: ctl => selectionIds(ctl).length },
    order: { needs: 'objects', run: (ctl, how) => arrange(ctl, (all, ids) => ordered(all, ids, how)) },
    align: { needs: 'objects', run: align },
    group: { needs: 'objects', run: group },
    rotate: { needs: 'objects', run: (ctl, how) => arrange(ctl, (all, ids) => turned(all, ids, how)) },
  },
  'layout',
)
