// The row or column in which this user is typing, when another device deletes it: he is told, and has it back with his words.

import { isolate, trWith } from '../../../i18n'
import { firstEntry, withoutKeys } from '../../../lib/entryKeys'
import { onFirstKey } from '../../../lib/firstKey'
import {
  type CellEdit,
  cellSelection,
  type KnownLine,
  type LostLine,
  moveActive,
  pinActiveCell,
  pinCell,
  pinSelection,
  rangeSelection,
  type SheetController,
  typeInto,
  wholeFormula,
} from '../../commands'
import { isWholeCols, isWholeRows, type SheetSelection } from '../../grid'
import { unkey } from '../../model/address'
import type { CellKey, CellPosition, CellRecord } from '../../model/records'
import type { Axis } from '../../model/shift'
import { cellToEntry, wordOf } from '../../model/text/entry'
import type { Overruled } from '../../model/together/contested'
import { isIdle } from '../../model/together/moves'
import { type DeletedLine, writtenLine } from '../../model/undo/deletedLine'
import type { Sheet, Workbook } from '../../model/workbook'
import { ruleAgainst } from '../../validation'
import { entriesFrom, moveOf, offerFromLine, returnToCard } from './lineCards'
import { offerEntry, shortened, withoutEnd } from './offerEntry'

export const ROW_GONE = 'حُذف على جهاز آخر الصف الذي كنت تكتب فيه.'
export const DELETED = {
  rows: ROW_GONE,
  cols: 'حُذف على جهاز آخر العمود الذي كنت تكتب فيه.',
}

/** Of one that he may have left long ago. */
const DELETED_NAMED = {
  rows: 'حُذف على جهاز آخر الصف «{0}» الذي كنت تكتب فيه.',
  cols: 'حُذف على جهاز آخر العمود «{0}» الذي كنت تكتب فيه.',
}

/** Where other cells came up behind it, and its row and column still stand. */
export const CELL_GONE = 'حُذفت على جهاز آخر الخلية التي كنت تكتب فيها.'

/** Of words that their cell refuses, or that wait until another entry is done. */
export const NOT_WRITTEN = 'عاد ما كنت تكتب فيه، لكن هذا لم يُكتب بعد.'

/** The lines with words of their own for which there was a notice. */
const offered = new WeakMap<Workbook, Set<string>>()

/** He has been told of it: a second notice comes only when he types on. */
export const isOffered = (book: Workbook, { name }: DeletedLine): boolean => !!offered.get(book)?.has(name)

/** What is yet to be typed of the words of a card. The next card takes it, if its row or column is gone too. */
const typedAhead = new WeakMap<Workbook, string>()

/** How many of a card's words belong to the entry that was open, `text`: it may have lines of its own. */
export function ownLetters(text: string, words: string): number {
  if (words.startsWith(text)) return text.length
  return text.includes('\n') ? withoutEnd(words).length : 0
}

/**
 * Types the words of a card from the active cell on. Where a key ended an entry after the first `own` letters, it leads on as it
 * would have then. So does one at the end; without it the last entry stays open.
 */
export function typeOn(ctl: SheetController, message: string, words: string, own = 0): void {
  const { book, editing, sheet } = ctl
  const { entry, isAdded, key, rest } = firstEntry(words, own)
  const hasWords = !!entry || isAdded
  if (hasWords && !editing.start(isAdded ? null : entry, key ? 'enter' : 'edit')) {
    offerEntry(book.ydoc, { message, text: withoutKeys(words) })
    return
  }
  if (isAdded) editing.insertText(entry)
  if (!key) {
    if (!hasWords) ctl.focusGrid()
    return
  }
  typedAhead.set(book, rest)
  const move = moveOf(sheet, key)
  const isWritten = editing.commit(hasWords ? move : 'none')
  if (!hasWords) moveActive(ctl, move)
  if (!typedAhead.delete(book)) return
  if (isWritten) typeOn(ctl, message, rest)
  // He is asked about this entry first.
  else if (rest) offerEntry(book.ydoc, { message, text: withoutKeys(rest) })
}

/** Writes the words of a card from a cell on, while their user is at work elsewhere. False where he is to be asked about one first. */
function writeEntries(
  ctl: SheetController,
  sheet: Sheet,
  at: CellPosition,
  words: string,
  own: number,
): boolean {
  const entries = entriesFrom(ctl, sheet, at, words, own).entries.map(({ cell, entry, isAdded }) => {
    const before = isAdded ? cellToEntry(sheet.cell(cell.r, cell.c)) : ''
    return { ...cell, text: wholeFormula(ctl, sheet.id, before + entry) }
  })
  if (entries.some(({ r, c, text }) => ruleAgainst(ctl.calc, sheet, r, c, text))) return false
  for (const { r, c, text } of entries) typeInto(ctl, sheet, r, c, text)
  return true
}

/**
 * The words are those of an open entry. Between two entries of a record the card takes those that follow. `meant` pins the cell
 * that he had not come to yet, in the row or column `gone`.
 */
export function offerLine(
  ctl: SheetController,
  sheetId: string,
  line: DeletedLine,
  { text, caret, mode }: Pick<CellEdit, 'text' | 'caret'> & Partial<Pick<CellEdit, 'mode'>> = {
    text: '',
    caret: 0,
  },
  meant?: () => CellPosition | null,
  gone: KnownLine | null = ctl.run.goneHere(line.axis),
): void {
  const letGo = () => {
    line.stop()
    meant?.()
  }
  const message = DELETED[line.axis]
  const ownOf = (words: string) => (meant ? 0 : ownLetters(text, words))
  const putBack = (words: string, caret?: number) => {
    const sheet = ctl.book.sheet(sheetId)
    if (!sheet) {
      letGo()
      return
    }
    const here = pinSelection(ctl)
    const isUnasked = caret === undefined && !!line.back
    const back = line.putBack()
    const cell = meant?.() ?? back
    const at = line.axis === 'rows' ? { ...cell, r: back.r } : { ...cell, c: back.c }
    const sel = here()
    const isWritten = caret === undefined && writeEntries(ctl, sheet, at, words, ownOf(words))
    // Nobody is led away whose row others have brought back, or whose open entry is to be asked about first.
    if (isWritten || isUnasked || !ctl.editing.commit('none')) {
      if (sel && !ctl.editing.edit) ctl.run.lead(() => ctl.select(sel, false))
      if (!isWritten) offerEntry(ctl.book.ydoc, { message: NOT_WRITTEN, text: withoutKeys(words) })
      ctl.returnFocus()
      return
    }
    ctl.visitSheet(sheetId)
    ctl.run.lead(() => ctl.selectCell(at.r, at.c))
    typeOn(ctl, NOT_WRITTEN, words, ownOf(words))
  }
  /** He has passed it, and typed nothing there: he may come to it again. */
  const pass = () => {
    if (!gone?.gone || !ctl.run.standIn(line.axis, gone)) {
      letGo()
      return
    }
    gone.gone.kept = line
    meant?.()
  }
  const offer = {
    ...{ message, text, caret, putBack, letGo, isKept: !text, isOpen: mode === 'edit' },
    isAhead: !!meant && !text,
    whenBack: (onBack: () => unknown) => line.whenBack(onBack),
  }
  const place = { sheetId, axis: line.axis, line: gone, ownOf, pass }
  if (!offerFromLine(ctl, place, offer)) letGo()
}

/** Where keys are meant for the workbook. */
export const isInWorkbook = (target: Element): boolean =>
  target === document.body || !!target.closest('[data-region="document"], .formula-bar')

const EMPTIES = ['Backspace', 'Delete']

/** What `sel` marked of a line that stands again: all of it, or the cell. */
function markedAgain(sheet: Sheet, axis: Axis, { range }: SheetSelection, { r, c }: CellPosition) {
  if (axis === 'cols' ? !isWholeCols(range) : !isWholeRows(range)) return cellSelection(sheet, r, c)
  const line = axis === 'cols' ? { left: c, right: c } : { top: r, bottom: r }
  return { ...rangeSelection({ ...range, ...line }), active: { r, c } }
}

/**
 * He has only stood in that line, with `sel`, or knows that it is gone: he is told as soon as he types, and not before. If others
 * bring it back by then, he stands in it again.
 */
export function offerWhenTyping(
  ctl: SheetController,
  sheet: Sheet,
  line: DeletedLine,
  sel: SheetSelection,
): void {
  const { id } = sheet
  const here = pinActiveCell(ctl)
  const isStillHere = () => {
    const at = here()
    const { r, c } = ctl.sel.active
    return ctl.sheet.id === id && !ctl.editing.edit && !ctl.closed && at?.r === r && at.c === c
  }
  const onNext = (isWriting: boolean) => {
    const isGone = isStillHere() && isWriting && !line.back
    if (isGone) offerLine(ctl, id, line)
    else line.stop()
    return isGone
  }
  const stopWaiting = onFirstKey(isInWorkbook, onNext, EMPTIES)
  line.whenBack(() => {
    stopWaiting()
    line.stop()
    if (isStillHere() && line.back) ctl.set({ sel: markedAgain(sheet, line.axis, sel, line.back) })
  })
}

/** He has come to a row or column that others have deleted since he last looked: what he types next was meant for it. */
export function offerLost(ctl: SheetController, { axis, line, at }: LostLine): void {
  const { book, sheet } = ctl
  const text = typedAhead.get(book) ?? ''
  typedAhead.delete(book)
  if (returnToCard(line, at, text)) return
  const words = { text, caret: text.length }
  const kept = line.gone?.kept
  if (kept) {
    line.gone!.kept = null
    offerLine(ctl, sheet.id, kept, words, pinCell(ctl, at), line)
    return
  }
  const place = { sheetId: sheet.id, axis, line }
  const message = line.gone && isIdle(line.gone.move) ? CELL_GONE : DELETED[axis]
  offerFromLine(ctl, place, { message, ...words, isAhead: !text })
}

/** The first text of a row or column besides what he has written there, as it tells which one it is. `of` is a cell of it. */
export function titleOf(
  axis: Axis,
  of: CellKey,
  cells: Iterable<[CellKey, CellRecord]>,
  written: readonly CellKey[] = [],
): string {
  const placeOf = (k: CellKey) => (axis === 'rows' ? unkey(k) : unkey(k).reverse())
  const [line] = placeOf(of)
  let first = Number.POSITIVE_INFINITY
  let title = ''
  for (const [k, record] of cells) {
    const [at, along] = placeOf(k)
    if (at !== line || along >= first || typeof record.v !== 'string' || !record.v.trim()) continue
    if (record.f || written.includes(k)) continue
    first = along
    title = shortened(record)
  }
  return title
}

/** What he had written without a connection in rows or columns that others deleted meanwhile. */
export function offerWritten(ctl: SheetController, cells: readonly Overruled[]): void {
  const { book } = ctl
  const lines = new Map<
    string,
    {
      line: DeletedLine
      sheetId: string
      entries: { k: CellKey; record: CellRecord }[]
      cells: readonly [CellKey, CellRecord][]
    }
  >()
  const kept: string[] = []
  for (const { sheetId, record, gone: lost } of cells) {
    const sheet = book.sheet(sheetId)
    if (!lost || !sheet) continue
    const line = writtenLine(book, sheet, lost)
    if (!line) {
      kept.push(wordOf(record))
      continue
    }
    const { k } = lost
    const name = `${sheetId} ${line.axis} ${unkey(k)[line.axis === 'rows' ? 0 : 1]}`
    const known = lines.get(name)
    if (known) line.stop()
    lines.set(name, known ?? { line, sheetId, entries: [], cells: lost.cells })
    lines.get(name)!.entries.push({ k, record })
  }
  // A record that went from a list, as with the duplicates, has no row of its own to bring back.
  if (kept.length) offerEntry(book.ydoc, { message: ROW_GONE, text: kept.join(' · ') })
  const names = offered.get(book) ?? new Set()
  offered.set(book, names)
  for (const { line, sheetId, entries, cells } of lines.values()) {
    names.add(line.name)
    const [first] = entries
    const putBack = (text: string, caret?: number) => {
      const sheet = book.sheet(sheetId)
      if (!sheet) {
        line.stop()
        return
      }
      const { r, c } = line.putBack()
      for (const { k, record } of entries) {
        const at = line.cellBack(k)
        const typed = entries.length > 1 || text === wordOf(record) ? cellToEntry(record) : text
        // Whoever deleted it may have brought it back, as he knew it.
        if (cellToEntry(sheet.cell(at.r, at.c)) !== typed) typeInto(ctl, sheet, at.r, at.c, typed)
      }
      if (caret !== undefined && ctl.showSheet(sheetId)) ctl.selectCell(r, c)
    }
    const text = entries.map(({ record }) => wordOf(record)).join(' · ')
    const written = entries.map(({ k }) => k)
    const title = titleOf(line.axis, first.k, cells, written)
    const message = title ? trWith(DELETED_NAMED[line.axis], isolate(title)) : DELETED[line.axis]
    offerEntry(book.ydoc, {
      ...{ message, text, putBack, letGo: line.stop, isQuiet: true },
      whenBack: onBack => line.whenBack(onBack),
    })
  }
}
