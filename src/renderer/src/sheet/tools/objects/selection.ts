// The selection of floating objects: one, or several of which one may be the main one.

import { type SheetController, toolState } from '../../commands'
import type { SheetObject } from '../../model/records'
import { isShown, objectOf, stackOf } from '../../objects'

/** One object, or several in `group`. */
export const objectSelection = toolState<{ selectedObj: string | null; group: readonly string[] }>(() => ({
  selectedObj: null,
  group: [],
}))

/** One that was hidden meanwhile counts as not selected: Delete would take what nobody sees. */
function isSeen({ sheet }: SheetController, id: string): boolean {
  const object = objectOf(sheet, id)
  return !!object && isShown(object, sheet)
}

/** Those that the sheet shows. */
export function selectionIds(ctl: SheetController): string[] {
  const { selectedObj, group } = objectSelection.get(ctl)
  const ids = group.length ? group : selectedObj ? [selectedObj] : []
  return ids.filter(id => isSeen(ctl, id))
}

export function selectedId(ctl: SheetController): string {
  const { selectedObj } = objectSelection.get(ctl)
  return selectedObj && isSeen(ctl, selectedObj) ? selectedObj : ''
}

export const selectedObject = (ctl: SheetController): SheetObject | null =>
  objectOf(ctl.sheet, selectedId(ctl))

/** Just these. A single one is the main one; of several only `main` is. */
export function selectObjects(
  ctl: SheetController,
  ids: readonly string[],
  main: string | null = null,
): void {
  const isGroup = ids.length > 1
  objectSelection.set(ctl, { selectedObj: isGroup ? main : (ids[0] ?? null), group: isGroup ? ids : [] })
}

export function dropObjectSelection(ctl: SheetController): void {
  const { selectedObj, group } = objectSelection.get(ctl)
  if (selectedObj || group.length) selectObjects(ctl, [])
}

/** With the objects that it is grouped with. */
export function selectWithGroup(ctl: SheetController, id: string): void {
  const group = ctl.sheet.peek('objects')?.get(id)?.group
  const members = stackOf(ctl.sheet).flatMap(([other, object]) =>
    group && object.group === group ? other : [],
  )
  selectObjects(ctl, group ? members : [id], id)
}

export function toggleObject(ctl: SheetController, id: string): void {
  const ids = selectionIds(ctl)
  const rest = ids.filter(other => other !== id)
  if (rest.length === ids.length) selectObjects(ctl, [...ids, id], id)
  else selectObjects(ctl, rest, rest.find(other => other === selectedId(ctl)) ?? rest.at(-1))
}
