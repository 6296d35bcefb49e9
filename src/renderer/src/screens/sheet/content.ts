// What the frame needs to know of workbooks.

import type * as Y from 'yjs'
import { english, tr } from '../../i18n'
import { loadBookData } from '../../sheet/model/bookData'
import { WorkbookChanges } from '../../sheet/model/undo/ownChanges'
import { Workbook } from '../../sheet/model/workbook'
import type { SheetSeed } from '../../sheet/tools/files'
import type { DocumentContent } from '../document'

const books = new WeakMap<Y.Doc, Workbook>()

/** One for each document: a workbook never stops listening to it. */
export function workbookOf(ydoc: Y.Doc): Workbook {
  if (!books.has(ydoc)) books.set(ydoc, new Workbook(ydoc))
  return books.get(ydoc)!
}

export const CONTENT: DocumentContent<SheetSeed> = {
  isEmpty: ydoc => !ydoc.getArray('sheetOrder').length,
  plant(ydoc, seed) {
    loadBookData(
      workbookOf(ydoc),
      seed?.book ?? { sheets: [{ name: tr('ورقة1'), rtl: !english || undefined }] },
    )
    // The window holds on to the seed for as long as the workbook is open.
    if (seed) seed.book = undefined
  },
  watchChanges: ydoc => new WorkbookChanges(workbookOf(ydoc)),
}
