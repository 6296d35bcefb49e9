// Going back to a version of the workbook. Undo cannot reach back past it, so both who does it and the others can return
// to the workbook as it was in their window.

import type * as Y from 'yjs'
import { tr } from '../../../i18n'
import { watchLeaving } from '../../../lib/leaving'
import { announceRestore, tellInterrupted, type VersionName, watchRestores } from '../../../lib/restoring'
import { BEFORE_RESTORING, nameOf } from '../../../lib/versionNames'
import { asTyped, type OpenListener, type SheetController } from '../../commands'
import { unkey } from '../../model/address'
import { bookToData } from '../../model/bookData'
import type { BookData } from '../../model/records'
import { addSheetCopy, nameForCopy } from '../../model/sheetCopy'
import { cellToEntry } from '../../model/text/entry'
import { hasContent } from '../../model/together/contested'
import { writtenInDeleted } from '../../model/together/deletedSheets'
import { bookBefore } from '../../model/undo/bookBefore'
import { isEmpty } from '../../model/undo/edits'
import { OthersSteps } from '../../model/undo/othersSteps'
import { replaceContent } from '../../model/undo/ownChanges'
import type { Sheet, Workbook } from '../../model/workbook'
import { offerEntry } from '../entry/offerEntry'
import { isInWorkbook, ownLetters, typeOn } from '../entry/orphanedLine'

export function replaceBook({ book, screen }: SheetController, data: BookData, version: VersionName): void {
  book.needRoom(
    data.sheets.reduce((sum, { cells = {} }) => sum + Object.keys(cells).length, 0),
    1,
  )
  announceRestore(book.ydoc, version)
  replaceContent(book, data)
  screen.onRestored()
}

/** The way back to the workbook as it is now, or was, for a notice. */
export function wayBack(ctl: SheetController, book = ctl.book): { label: string; run: () => void } {
  const before = bookToData(book)
  const run = () => replaceBook(ctl, before, { label: BEFORE_RESTORING, createdAt: Date.now() })
  return { label: 'تراجع', run }
}

/** Beside the one of that name: rows may lie elsewhere in the version, and others have gone on in it. */
function bringBeside({ book }: SheetController, sheet: Sheet): string {
  const { name } = sheet
  const beside = book.sheetByName(name)
  if (!beside) return addSheetCopy(book, sheet, name, book.order.length)
  return addSheetCopy(book, sheet, nameForCopy(book, name), book.sheets().indexOf(beside) + 1)
}

const MOST_SHOWN = 200

/** What this user had written without a connection stands in no version: a card holds it, and brings it back in its sheet. */
function offerUnheard(ctl: SheetController, was: Workbook, change: Y.Transaction, version: string): void {
  const { book } = ctl
  const written = writtenInDeleted(book, change).flatMap(([id, cells]) => {
    const sheet = was.sheet(id)
    const own = cells.filter(([k, record]) => hasContent(record) && sheet?.cells.has(k))
    return sheet && own.length ? [{ sheet, own }] : []
  })
  if (!written.length) return
  const entries = written.flatMap(({ own }) => own.slice(0, MOST_SHOWN).map(([, cell]) => cellToEntry(cell)))
  const putBack = () => {
    const [first] = written.map(({ sheet }) => bringBeside(ctl, sheet))
    ctl.visitSheet(first)
    ctl.selectCell(...unkey(written[0].own[0][0]))
  }
  const message = tr(`أُعيد المصنف على جهاز آخر إلى النسخة «${version}». هذا ما كتبته في هذه الأثناء:`)
  offerEntry(book.ydoc, { message, text: entries.join(' · '), putBack })
}

export const tellRestores: OpenListener = ctl =>
  watchRestores(ctl.book.ydoc, (version, change) => {
    const { book, editing, state } = ctl
    const { edit } = editing
    const was = bookBefore(book, change)
    const sheet = was.sheet(edit?.sheetId ?? state.sheetId)
    const { r, c } = (edit ?? ctl).sel.active
    // What is being typed belongs to the workbook as it was.
    editing.cancel()
    const back = wayBack(ctl, was)
    const message = tr(`أُعيد المصنف على جهاز آخر إلى النسخة «${nameOf(version)}».`)
    const typeThere = (id: string, words: string, own = 0) => {
      ctl.visitSheet(id)
      ctl.selectCell(r, c)
      typeOn(ctl, message, words, own)
    }
    const { text, caret } = edit ? asTyped(edit) : { text: '', caret: 0 }
    const isOpen = edit?.mode === 'edit'
    const putBack = (words: string) => {
      const id = sheet && (book.sheetByName(sheet.name)?.id ?? bringBeside(ctl, sheet))
      if (id) typeThere(id, words, ownLetters(text, words))
    }
    const entry = text ? { message, text, caret, putBack, isEntry: true as const, isOpen } : undefined
    const goBack = (words: string) => {
      back.run()
      const there = sheet && book.sheetByName(sheet.name)
      if (there && words) typeThere(there.id, words)
    }
    // The next keys would land in the first cell.
    const interrupted = { message, entry, isEntry: true as const, isInDocument: isInWorkbook, goBack }
    tellInterrupted(book.ydoc, interrupted, (text, action) => ctl.toast(text, action))
    offerUnheard(ctl, was, change, nameOf(version))
  })

/** Others who leave without saving take their part of the workbook away. */
export const tellLeaving: OpenListener = ctl => {
  const { book } = ctl
  const steps = new OthersSteps(book)
  const stop = watchLeaving(
    book.ydoc,
    change => steps.read(change),
    edits => {
      if (edits.some(({ edit }) => !isEmpty(edit))) return () => steps.takeBack(edits)
      steps.forget(edits)
      return null
    },
    (text, action) => ctl.toast(text, action),
  )
  return () => {
    stop()
    steps.stop()
  }
}
