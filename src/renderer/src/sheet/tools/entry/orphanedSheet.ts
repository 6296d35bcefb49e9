// The sheet that this user is in, when another device deletes it: his next keys would land in another sheet. So it is with one
// in which he wrote what the other had not seen.

import type * as Y from 'yjs'
import { isolate, trWith } from '../../../i18n'
import { draftIn } from '../../../lib/drafts'
import { withoutKeys } from '../../../lib/entryKeys'
import { offerOrphan, onBroughtBack } from '../../../lib/orphans'
import { isRestoring } from '../../../lib/restoring'
import { asTyped, type OpenListener, type SheetController } from '../../commands'
import { draftsOfSheet } from '../../model/threads'
import { deletedUnseen, writtenIn } from '../../model/together/deletedSheets'
import { writeCells } from '../../model/together/settling'
import { editOf } from '../../model/undo/edits'
import { takeBack } from '../../model/undo/takingBack'
import { offerEntry, withoutEnd } from './offerEntry'
import { NOT_WRITTEN, ownLetters, typeOn } from './orphanedLine'

type SheetMap = Y.Map<unknown>

/** Of a deleted sheet, as long as its deletion is being told. */
const nameOf = (map: SheetMap): string => String(map._map.get('name')?.content.getContent().at(-1))

/** Of a sheet that is about to go: what he is typing there, or has typed and not sent. */
interface Words {
  text: string
  /** Missing when his keys go elsewhere. */
  caret?: number
  onType?: (text: string) => void
  /** Where he types on when the sheet is back. */
  resume?: (text: string, message: string) => void
}

function wordsOn(ctl: SheetController, id: string): Words | null {
  const { editing, run, screen, state, cmd } = ctl
  const { edit } = editing
  const isHere = id === state.sheetId
  // Between two entries, those that follow are meant for this sheet too.
  const entry =
    edit?.sheetId === id ? asTyped(edit) : isHere && run.isOn({ id }) ? { text: '', caret: 0 } : null
  if (entry) {
    const { text, caret } = entry
    const resume = (words: string, message: string) => typeOn(ctl, message, words, ownLetters(text, words))
    return { text, caret, resume }
  }
  const waiting = screen.drafts.filled(draftsOfSheet(id))
  const { activeElement } = document
  const draft = isHere ? draftIn(activeElement) : undefined
  if (draft) {
    const { value, selectionEnd } = activeElement as HTMLTextAreaElement
    const resume = (text: string) => {
      draft.write(withoutEnd(text))
      cmd.review.newComment()
    }
    return { text: value, caret: selectionEnd ?? value.length, onType: draft.write, resume }
  }
  return waiting.length ? { text: waiting.map(([, text]) => text).join('\n') } : null
}

function offerSheet(ctl: SheetController, id: string, map: SheetMap, change: Y.Transaction): void {
  const { book, editing } = ctl
  const words = wordsOn(ctl, id)
  const edit = editing.edit?.sheetId === id ? editing.edit : null
  const isShown = id === ctl.state.sheetId
  const sel = edit?.sel ?? (isShown ? ctl.sel : null)
  const { maps, order } = editOf(book, change, [])
  const ofSheet = maps.flatMap(({ path, writes }) =>
    path.length ? [] : [{ path, writes: writes.filter(({ from }) => from === id) }],
  )
  const written = writtenIn(map, change)
  const message = trWith('حُذفت الورقة «{0}» على جهاز آخر.', isolate(nameOf(map)))
  const putBack = (text: string) => {
    // He who deleted it may have undone that: what was written here is in it again.
    const isBack = !!book.sheet(id)
    if (!isBack) book.transact(() => takeBack(book, { moves: [], maps: ofSheet, order }, false))
    const back = book.sheet(id)
    if (!back) return
    // The other may bring it back at the same moment: these are in neither's way, then.
    if (!isBack) writeCells(book, back, new Map(written.map(([k, record]) => [k, { record, birth: null }])))
    // He may be asked about what he is writing elsewhere.
    if (!editing.commit('none')) {
      if (text) offerEntry(book.ydoc, { message: NOT_WRITTEN, text: withoutKeys(text) })
      ctl.returnFocus()
      return
    }
    ctl.visitSheet(id)
    if (sel) ctl.select(sel)
    if (words?.resume) words.resume(text, message)
    else ctl.focusGrid()
  }
  const whenBack = (onBack: () => void) =>
    onBroughtBack(
      book.ydoc,
      () => !!book.sheet(id),
      () => queueMicrotask(onBack),
    )
  if (edit) editing.cancel()
  const caret = words?.caret ?? (isShown ? 0 : undefined)
  offerOrphan(book.ydoc, {
    ...{ message, text: words?.text, caret, onType: words?.onType, putBack, whenBack },
    isKept: !words,
    isEntry: true,
  })
}

export const followSheets: OpenListener = ctl => {
  const { book, editing } = ctl
  const onSheets = ({ changes }: Y.YMapEvent<SheetMap>, change: Y.Transaction) => {
    const id = editing.edit?.sheetId ?? ctl.state.sheetId
    const unseen = deletedUnseen(book, change)
    for (const [each, deleted] of changes.keys) {
      if (deleted.action !== 'delete') continue
      if (each !== id && !unseen.includes(each) && !wordsOn(ctl, each)) continue
      const map: SheetMap = deleted.oldValue
      // After going back to a version, others have taken its place.
      const isReplaced = isRestoring(change) || !!book.sheetByName(nameOf(map))
      if (!change.local && !isReplaced) offerSheet(ctl, each, map, change)
      else if (each === id) editing.cancel()
    }
  }
  book.sheetsMap.observe(onSheets)
  return () => book.sheetsMap.unobserve(onSheets)
}
