// Views: named looks of a sheet, kept by the workbook (custom views) or by the sheet itself (sheet views).

import type * as Y from 'yjs'
import { cleanCustomViews, cleanSheetViews } from './cleanViews'
import type { CustomView, SheetFields, SheetViewDef, ViewLook } from './records'
import type { Axis } from './shift'
import type { Sheet, Workbook } from './workbook'

/** Rows or columns hidden by hand; those hidden by an outline have a level. */
export function hiddenOf(map: Y.Map<{ hidden?: true; lvl?: number }>): number[] {
  const hidden: number[] = []
  map.forEach((props, i) => {
    if (props.hidden && !props.lvl) hidden.push(Number(i))
  })
  return hidden.sort((a, b) => a - b)
}

export function lookOf(sheet: Sheet, zoom: number, withPrint: boolean, withHidden: boolean): ViewLook {
  const { freezeRows, freezeCols, filter, advFilter, page } = sheet.info()
  const look: ViewLook = { zoom, freezeRows, freezeCols }
  if (withHidden) {
    look.hiddenRows = hiddenOf(sheet.rows)
    look.hiddenCols = hiddenOf(sheet.cols)
    look.filter = filter ?? null
    look.advFilter = advFilter ?? null
  }
  if (withPrint && page) look.page = page
  return look
}

/** Puts the sheet back as the look keeps it; what the look does not keep stays. */
export function applyLook(book: Workbook, sheet: Sheet, look: ViewLook): void {
  book.transact(() => {
    if (look.hiddenRows) hideOnly(book, sheet, 'rows', look.hiddenRows)
    if (look.hiddenCols) hideOnly(book, sheet, 'cols', look.hiddenCols)
    const fields: { [F in keyof SheetFields]?: SheetFields[F] | null } = {}
    if (look.filter !== undefined) fields.filter = look.filter
    if (look.advFilter !== undefined) fields.advFilter = look.advFilter
    // A stored look drops absent fields, so the zoom tells that it is one that sets the panes too.
    if ('freezeRows' in look || look.zoom !== undefined) fields.freezeRows = look.freezeRows ?? null
    if ('freezeCols' in look || look.zoom !== undefined) fields.freezeCols = look.freezeCols ?? null
    if (look.page) fields.page = look.page
    book.setSheet(sheet.id, fields)
  })
}

function hideOnly(book: Workbook, sheet: Sheet, what: Axis, indexes: readonly number[]): void {
  book.setHidden(sheet, what, hiddenOf(sheet[what] as Y.Map<{ hidden?: true; lvl?: number }>), false)
  book.setHidden(sheet, what, indexes, true)
}

/** Another device may have written anything: a stored list is cleaned when it is first read. */
function onceEach<View>(clean: (list: unknown) => View[]): (list: unknown) => View[] {
  const cleaned = new WeakMap<object, View[]>()
  return list => {
    if (!Array.isArray(list)) return []
    if (!cleaned.has(list)) cleaned.set(list, clean(list))
    return cleaned.get(list)!
  }
}
const soundCustomViews = onceEach(cleanCustomViews)
const soundSheetViews = onceEach(cleanSheetViews)

export function customViewsOf(book: Workbook): CustomView[] {
  return soundCustomViews(book.prop('customViews'))
}

export function saveCustomViews(book: Workbook, list: CustomView[]): void {
  book.setProp('customViews', list.length ? list : null)
}

export function sheetViewsOf(sheet: Sheet): SheetViewDef[] {
  return soundSheetViews(sheet.field('sheetViews'))
}

export function saveSheetViews(book: Workbook, sheet: Sheet, list: SheetViewDef[]): void {
  book.setSheet(sheet.id, { sheetViews: list.length ? list : null })
}

/** What a sheet view keeps: hidden rows and columns, and the filters. */
export function sheetLook(sheet: Sheet): Omit<SheetViewDef, 'name'> {
  const { hiddenRows, hiddenCols, filter, advFilter } = lookOf(sheet, 1, false, true)
  return { hiddenRows, hiddenCols, filter, advFilter }
}
