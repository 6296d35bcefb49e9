// Going back to a version of the workbook. Undo cannot reach back past it, so both who does it and the others can return
// to the workbook as it was in their window.

import { tr } from '../../../i18n'
import { announceRestore, holdTyping, type VersionName, watchRestores } from '../../../lib/restoring'
import { BEFORE_RESTORING, nameOf } from '../../../lib/versionNames'
import type { OpenListener, SheetController } from '../../commands'
import { bookToData } from '../../model/bookData'
import type { BookData } from '../../model/records'
import { replaceContent } from '../../model/undo/ownChanges'

export function replaceBook({ book, screen }: SheetController, data: BookData, version: VersionName): void {
  book.needRoom(
    data.sheets.reduce((sum, { cells = {} }) => sum + Object.keys(cells).length, 0),
    1,
  )
  announceRestore(book.ydoc, version)
  replaceContent(book, data)
  screen.onRestored()
}

/** The way back to the workbook as it is now, for a notice. */
export function wayBack(ctl: SheetController): { label: string; run: () => void } {
  const before = bookToData(ctl.book)
  const run = () => replaceBook(ctl, before, { label: BEFORE_RESTORING, createdAt: Date.now() })
  return { label: 'تراجع', run }
}

const isInWorkbook = (target: Element) =>
  target === document.body || !!target.closest('[data-region="document"], .formula-bar')

export const tellRestores: OpenListener = ctl =>
  watchRestores(ctl.book.ydoc, version => {
    // What is being typed belongs to the workbook as it was.
    ctl.editing.change({ checked: true })
    ctl.editing.commit('none')
    holdTyping(isInWorkbook) // the next keys would land in the first cell
    ctl.toast(tr(`أُعيد المصنف على جهاز آخر إلى النسخة «${nameOf(version)}».`), wayBack(ctl))
  })
