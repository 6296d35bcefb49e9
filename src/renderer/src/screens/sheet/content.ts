// What the frame needs to know of workbooks.

import type * as Y from 'yjs'
import { english, tr } from '../../i18n'
import { loadBookData, type ReadyCells, readyCells } from '../../sheet/model/bookData'
import { inSlices } from '../../sheet/model/slices'
import { deletedUnseen } from '../../sheet/model/together/deletedSheets'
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

/** Cells of large sheets, for workbooks that are about to get them. */
const ready = new WeakMap<Y.Doc, ReadyCells>()

/** For a workbook that is sent while no screen shows it. Tells whether the merge took words of which their writer has to hear. */
export function watchMerge(ydoc: Y.Doc): () => boolean {
  const book = workbookOf(ydoc)
  let isLost = false
  book.onOverruled = () => {
    isLost = true
  }
  ydoc.on('afterTransaction', (change: Y.Transaction) => {
    isLost ||= deletedUnseen(book, change).length > 0
  })
  return () => isLost
}

export const CONTENT: DocumentContent<SheetSeed> = {
  isEmpty: ydoc => !ydoc.getArray('sheetOrder').length,
  prepare(ydoc, seed, { tell, signal }) {
    const { book, cells } = seed
    if (!book || !cells) return null
    return inSlices(readyCells(workbookOf(ydoc), book, cells), signal, tell).then(made => {
      if (made) ready.set(ydoc, made)
    })
  },
  plant(ydoc, seed) {
    loadBookData(
      workbookOf(ydoc),
      seed?.book ?? { sheets: [{ name: tr('ورقة1'), rtl: !english || undefined }] },
      undefined,
      ready.get(ydoc),
    )
    ready.delete(ydoc)
    // The window holds on to the seed for as long as the workbook is open.
    if (seed) seed.book = seed.cells = undefined
  },
  watchChanges: ydoc => new WorkbookChanges(workbookOf(ydoc)),
  isLook({ doc, changed }) {
    const { props, sheetsMap } = workbookOf(doc)
    const lookOf = (type: unknown, parent: unknown) =>
      type === props ? 'front' : parent === sheetsMap ? 'zoom' : undefined
    return [...changed].every(([type, keys]) =>
      [...keys].every(key => key !== null && key === lookOf(type, type.parent)),
    )
  },
}
