// Sheet views: entering, keeping and leaving them, and the changes to their list.

import { tr } from '../../../i18n'
import type { SheetController } from '../../commands'
import { copyName } from '../../model/cleanViews'
import type { SheetViewDef } from '../../model/records'
import { applyLook, saveSheetViews, sheetLook, sheetViewsOf } from '../../model/views'
import { endView, enterView, nameInUse } from './inUse'

/**
 * Searches the sheet on screen only, so views of different sheets may share a name.
 */
const viewNamed = ({ sheet }: SheetController, name: string) =>
  sheetViewsOf(sheet).find(view => view.name === name)

/**
 * Changes to the list pass through here: change gets the present list, read inside apply, and
 * returns the whole new one.
 */
function store(ctl: SheetController, change: (views: readonly SheetViewDef[]) => SheetViewDef[]): void {
  ctl.apply('cells', () => saveSheetViews(ctl.book, ctl.sheet, change(sheetViewsOf(ctl.sheet))))
}

/**
 * The old record is dropped and the new one put last: keeping A in the list A, B, C hands over B,
 * C, A.
 */
function keepSheetView(ctl: SheetController, name: string): void {
  store(ctl, views => [...views.filter(view => view.name !== name), { name, ...sheetLook(ctl.sheet) }])
}

/**
 * Null and the empty name both stop here. Call it while the sheet still has the view's look, as
 * that is what gets stored.
 */
function keepIfNamed(ctl: SheetController): void {
  const name = nameInUse(ctl)
  if (name) keepSheetView(ctl, name)
}

/**
 * The view is stored before its base is put back; the other way round, the base would be stored as
 * the view's look.
 */
export function leaveSheetView(ctl: SheetController): void {
  keepIfNamed(ctl)
  const base = endView(ctl)
  if (base) applyLook(ctl.book, ctl.sheet, base)
}

/**
 * enterView comes before applyLook, since on entry from outside a view it takes the sheet's
 * present look as the base. Coming from another view, the first base is kept.
 */
function enterSaved(ctl: SheetController, name: string): void {
  keepIfNamed(ctl)
  enterView(ctl, name)
  // The caller has checked the name, and keepIfNamed only rewrites the view in use, so the record
  // is still there.
  applyLook(ctl.book, ctl.sheet, viewNamed(ctl, name)!)
}

export function switchSheetView(ctl: SheetController, name?: string | null): void {
  if (typeof name !== 'string') leaveSheetView(ctl)
  else if (viewNamed(ctl, name)) enterSaved(ctl, name)
}

/**
 * No look is applied: the temporary view starts from what the sheet shows now.
 */
export function newView(ctl: SheetController): void {
  keepIfNamed(ctl)
  enterView(ctl, '')
  ctl.toast('عرض مؤقت: ما تغيّره من تصفية وفرز وإخفاء يُحفظ في العرض عند الاحتفاظ به')
}

/**
 * Suggests the first free number: with 1 and 2 taken, n stops at 3.
 */
async function keepTemporary(ctl: SheetController): Promise<void> {
  let n = 1
  while (viewNamed(ctl, `${tr('عرض')}${n}`)) n++
  const answer = await ctl.dialogs.form('الاحتفاظ بعرض الورقة', [
    { name: 'name', label: 'اسم العرض', value: `${tr('عرض')}${n}` },
  ])
  ctl.returnFocus()
  const name = answer?.name.trim()
  // Another device may have deleted the sheet meanwhile.
  if (!name || nameInUse(ctl) === null) return
  // The record is stored before the name is entered, because nameInUse reports a name without a
  // record as temporary. The base stays as it was.
  keepSheetView(ctl, name)
  enterView(ctl, name)
}

export function keepView(ctl: SheetController): void {
  if (nameInUse(ctl) === '') void keepTemporary(ctl)
  else keepIfNamed(ctl)
}

/** False, with nothing changed, when another view has the name. */
export function renameView(ctl: SheetController, from: string, name: string): boolean {
  if (viewNamed(ctl, name)) return false
  // Asked before the list changes: afterwards no record is called from, and nameInUse would answer
  // with an empty name.
  const isInUse = nameInUse(ctl) === from
  store(ctl, views => views.map(view => (view.name === from ? { ...view, name } : view)))
  if (isInUse) enterView(ctl, name)
  return true
}

/**
 * The copy takes the stored look, without changes made on the sheet since it was last kept, and
 * the view in use stays the same.
 */
export function duplicateView(ctl: SheetController, name: string): void {
  const view = viewNamed(ctl, name)
  if (view) store(ctl, views => [...views, { ...view, name: copyName(name, views) }])
}

export function deleteView(ctl: SheetController, name: string): void {
  // The view in use becomes a temporary one, so the sheet keeps its look and its base is still
  // there for the exit.
  if (nameInUse(ctl) === name) enterView(ctl, '')
  store(ctl, views => views.filter(view => view.name !== name))
}
