// Going back to a version of the workbook. Undo cannot reach back past it, so who does it can return from that as long as nothing else
// was done. The others have what they had written since the version was made.

import * as Y from 'yjs'
import { tr } from '../../../i18n'
import { watchLeaving } from '../../../lib/leaving'
import { offerOrphan } from '../../../lib/orphans'
import {
  goBack,
  isRestoring,
  type Restored,
  restoredBy,
  tellInterrupted,
  type VersionName,
  watchRestores,
} from '../../../lib/restoring'
import { BEFORE_RESTORING, nameOf } from '../../../lib/versionNames'
import { asTyped, type OpenListener, type SheetController } from '../../commands'
import { key, unkey } from '../../model/address'
import { bookToData } from '../../model/bookData'
import type { BookData, CellKey } from '../../model/records'
import { addSheetCopy, nameForCopy } from '../../model/sheetCopy'
import { cellToEntry } from '../../model/text/entry'
import { followAll, type Move, movesOf } from '../../model/together/moves'
import { bookBefore } from '../../model/undo/bookBefore'
import { isEmpty } from '../../model/undo/edits'
import { OthersSteps } from '../../model/undo/othersSteps'
import { replaceContent } from '../../model/undo/ownChanges'
import { bringCells, type Entry, movedBack, writtenSince } from '../../model/undo/writtenSince'
import type { Sheet, Workbook } from '../../model/workbook'
import { offerEntry } from '../entry/offerEntry'
import { isInWorkbook, ownLetters, typeOn } from '../entry/orphanedLine'

/** `state` is the state vector of the version. */
export function replaceBook(
  { book, screen }: SheetController,
  data: BookData,
  version: VersionName,
  state: Uint8Array,
): void {
  book.needRoom(
    data.sheets.reduce((sum, { cells = {} }) => sum + Object.keys(cells).length, 0),
    1,
  )
  replaceContent(book, data, (origin, replace) => goBack(book.ydoc, version, state, origin, replace))
  screen.onRestored()
}

/** Replaces the workbook, and answers the way back for a notice. */
export function replaceForNow(
  ctl: SheetController,
  data: BookData,
  version: VersionName,
  state: Uint8Array,
): { label: string; run: () => void } {
  const { book, screen } = ctl
  const { ydoc, sheetsMap } = book
  const [before, had] = [bookToData(book), Y.encodeStateVector(ydoc)]
  replaceBook(ctl, data, version, state)
  let isChanged = false
  const note = ({ changedParentTypes }: Y.Transaction) => {
    isChanged ||= changedParentTypes.has(sheetsMap as never)
    if (isChanged) ydoc.off('afterTransaction', note)
  }
  ydoc.on('afterTransaction', note)
  const run = () => {
    if (isChanged) screen.toast('تغيّر المصنف منذ الاستعادة. تجد ما كان قبلها في سجل النسخ.')
    else replaceBook(ctl, before, { label: BEFORE_RESTORING, createdAt: Date.now() }, had)
  }
  return { label: 'تراجع', run }
}

/** Beside the one of that name: others have gone on in it. */
function bringBeside({ book }: SheetController, sheet: Sheet): string {
  const { name } = sheet
  const beside = book.sheetByName(name)
  if (!beside) return addSheetCopy(book, sheet, name, book.order.length)
  return addSheetCopy(book, sheet, nameForCopy(book, name), book.sheets().indexOf(beside) + 1)
}

const MOST_SHOWN = 200

interface Written {
  was: Sheet
  cells: readonly Entry[]
  back: readonly Move[] | null
}

/** The sheet in which all of it stands again. */
function standingIn(book: Workbook, { was, cells }: Written): Sheet | null {
  const sheet = book.sheetByName(was.name)
  const stands = ([k, cell]: Entry) => cellToEntry(sheet?.cells.get(k)) === cellToEntry(cell)
  return cells.every(stands) ? sheet : null
}

/** Answers where the first of the cells stands again. */
function bringBack(ctl: SheetController, written: Written, restored: Restored): [string, CellKey] {
  const { was, cells, back } = written
  // As where he has typed on in a sheet that the version lacks.
  const there = standingIn(ctl.book, written)
  if (there) return [there.id, cells[0][0]]
  const sheet = ctl.book.sheetByName(was.name)
  const k = sheet && back && bringCells(ctl.book, sheet, cells, back, restored)
  return k ? [sheet.id, k] : [bringBeside(ctl, was), cells[0][0]]
}

/** What this user had written, though another has brought it back with a version: its entries by its cells. */
const standingAgain = new WeakMap<Workbook, Map<string, string>>()
const placeOf = ({ name }: Sheet, k: CellKey) => `${k} ${name}`

/** What this user has written since the version was made waits in a card, until he wants it back or it stands again. */
function offerWritten(
  ctl: SheetController,
  written: readonly Written[],
  restored: Restored,
  message: string,
): void {
  const { book } = ctl
  const { ydoc } = book
  const entries = written.flatMap(({ cells }) =>
    cells.slice(0, MOST_SHOWN).map(([, cell]) => cellToEntry(cell)),
  )
  const putBack = () => {
    const places = ctl.apply('cells', () => written.map(each => bringBack(ctl, each, restored)))
    if (!places) {
      offerWritten(ctl, written, restored, message)
      return
    }
    const [[id, k]] = places
    ctl.visitSheet(id)
    ctl.selectCell(...unkey(k))
  }
  const whenBack = (onBack: () => void) => {
    const look = (change: Y.Transaction) => {
      if (!isRestoring(change) || !written.every(each => standingIn(book, each))) return
      const entries = written.flatMap(({ was, cells }) =>
        cells.map(([k, cell]) => [placeOf(was, k), cellToEntry(cell)] as const),
      )
      standingAgain.set(book, new Map(entries))
      queueMicrotask(onBack)
    }
    ydoc.on('afterTransaction', look)
    return () => ydoc.off('afterTransaction', look)
  }
  const text = entries.join(' · ')
  const { isKept: isInVersion } = restored
  offerEntry(ydoc, { message, text, putBack, whenBack, isKept: true, isList: true, isInVersion })
}

export const tellRestores: OpenListener = ctl =>
  watchRestores(ctl.book.ydoc, (version, change) => {
    const { book, editing, state } = ctl
    const { edit } = editing
    const was = bookBefore(book, change)
    const restored = restoredBy(change)
    const backOf = (sheet: Sheet) => restored && movedBack(book, sheet, change, restored)
    const sheet = was.sheet(edit?.sheetId ?? state.sheetId)
    const back = (sheet && backOf(sheet)) ?? []
    const { r, c } = (edit ?? ctl).sel.active
    // What is being typed belongs to the workbook as it was.
    editing.cancel()
    const name = nameOf(version)
    const message = tr(`أُعيد المصنف على جهاز آخر إلى النسخة «${name}».`)
    const type = (words: string, own = 0) => {
      const there = sheet && book.sheetByName(sheet.name)
      const k = there && followAll([...back, ...movesOf(book.ydoc, there.id)], key(r, c))
      if (sheet) ctl.visitSheet(k ? there.id : bringBeside(ctl, sheet))
      ctl.selectCell(...(k ? unkey(k) : ([r, c] as const)))
      typeOn(ctl, message, words, own)
    }
    // The next keys would land in the first cell.
    const interrupted = { message, isEntry: true as const, isInDocument: isInWorkbook, writeHere: () => type }
    tellInterrupted(book.ydoc, interrupted, text => ctl.toast(text))
    const { text, caret } = edit ? asTyped(edit) : { text: '', caret: 0 }
    const putBack = (words: string) => type(words, ownLetters(text, words))
    if (text)
      offerOrphan(book.ydoc, { message, text, caret, putBack, isEntry: true, isOpen: edit?.mode === 'edit' })
    if (!restored) return
    const again = standingAgain.get(book)
    const written = was.sheets().flatMap(sheet => {
      const isAgain = ([k, cell]: Entry) => again?.get(placeOf(sheet, k)) === cellToEntry(cell)
      const cells = writtenSince(book, sheet, change, restored, isAgain)
      return cells.length ? [{ was: sheet, cells, back: backOf(sheet) }] : []
    })
    const since = tr(`أُعيد المصنف على جهاز آخر إلى النسخة «${name}». هذا ما كتبته فيه منذ حفظها:`)
    if (written.length) offerWritten(ctl, written, restored, since)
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
