// Custom views: the workbook's named looks, each of one sheet with its zoom and active cell.

import type { SheetController } from '../../commands'
import type { CustomView } from '../../model/records'
import { applyLook, customViewsOf, lookOf, saveCustomViews } from '../../model/views'

export interface ViewChoice {
  name: string
  withPrint: boolean
  withHidden: boolean
}

const without = ({ book }: SheetController, name: string) =>
  customViewsOf(book).filter(view => view.name !== name)

export function addCustomView(ctl: SheetController, { name, withPrint, withHidden }: ViewChoice): void {
  const { book, sheet, sel, state } = ctl
  const look = lookOf(sheet, state.zoom, withPrint, withHidden)
  saveCustomViews(book, [
    ...without(ctl, name),
    { name, sheetId: sheet.id, active: { ...sel.active }, ...look },
  ])
}

export function deleteCustomView(ctl: SheetController, name: string): void {
  saveCustomViews(ctl.book, without(ctl, name))
}

/** False when its sheet is gone, or is hidden in a protected structure. */
export function showCustomView(ctl: SheetController, view: CustomView): boolean {
  const { book, cmd } = ctl
  const sheet = book.sheet(view.sheetId)
  if (!sheet) return false
  return !!ctl.apply('cells', () => {
    if (sheet.field('hidden')) cmd.hideSheet(sheet.id, false)
    if (!ctl.showSheet(sheet.id)) return false
    applyLook(book, sheet, view)
    cmd.setZoom(view.zoom ?? cmd.zoom)
    ctl.selectCell(view.active.r, view.active.c)
    return true
  })
}
