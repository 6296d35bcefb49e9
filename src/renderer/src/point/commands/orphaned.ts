// What another device deletes while this user is in it, or had written in it: a slide, a box, a table or a row or column of
// one. It can be put back, with what he was typing in it.

import type { Editor } from '@tiptap/core'
import { flushSync } from 'react-dom'
import type * as Y from 'yjs'
import { isolate, trWith } from '../../i18n'
import { draftIn } from '../../lib/drafts'
import { offerOrphan, onBroughtBack } from '../../lib/orphans'
import { type Cell, changeTable } from '../insert'
import {
  bringParts,
  type CellLine,
  type Deck,
  type DeletedCell,
  deletedCells,
  dropRemains,
  followedCaret,
  type GoneLine,
  type LostWork,
  lettersBeforeCell,
  linesAtFirst,
  linesIn,
  lineTaken,
  lostWork,
  MASTER_ID,
  nameAgain,
  orderWith,
  placeLeft,
  plainText,
  rebased,
  retyped,
  type SlideData,
  type SlideElement,
  TYPING,
  withWritten,
} from '../model'
import { withBoxHeights } from '../stage/boxHeight'
import { sharedFieldOf, sharedPlaceOf } from '../stage/sharedField'
import { caretIn, setCaretAt } from '../stage/tableCaret'
import { lettersBefore, putCaret } from '../text'
import type { Controller } from './controller'
import { offerCellWords, offerLine } from './orphanedLine'
import { isStanding, standAgain } from './standAgain'

/** Where the user is typing on his slide, with one sign for each letter and line end. */
interface TypingPlace {
  /** Missing in the notes. */
  elementId?: string
  text: string
  caret: number
  /** `isBack`: the place stands again, and others may have written there. */
  write: (slideId: string, text: string, isBack?: boolean) => void
  /** For words that are not the slide's own yet: a comment that was not sent. */
  draft?: { onType: (text: string) => void; resume: () => void }
  /** In a field beside the slide, as that of the notes: a box may be open on it all the same. */
  isField?: boolean
  /** In a table: how many of its letters stand before those of the cell. */
  before?: number
  /** With what the cell was deleted, and how that comes back. */
  deletedLine?: (change: Y.Transaction) => CellLine | null
  /** With all cells in which he had written. */
  putLineBack?: (written: readonly DeletedCell[]) => void
  /** To its cell, once the table is open again. */
  goOn?: (caret: number) => void
}

function writeCell(
  deck: Deck,
  slideId: string,
  before: SlideElement,
  { row, col }: Cell,
  text: string,
): void {
  // Others may have put the table back before, with words of their own.
  const now = deck.element(slideId, before.id)?.table ?? before.table!
  const at = Math.min(row, now.rows.length)
  const whole = now.rows[at] ? now.rows : [...now.rows, []]
  const rows = whole.map((cells, r) =>
    r === at
      ? Array.from({ length: Math.max(cells.length, col + 1) }, (_, c) =>
          c === col ? text : (cells[c] ?? ''),
        )
      : cells,
  )
  deck.updateEl(slideId, before.id, { table: { ...now, rows } }, TYPING)
}

/** A cell, as the table was before others changed it; `gone` tells what they have deleted of it. */
function cellPlace(
  controller: Controller,
  slideId: string,
  before: SlideElement,
  { row, col }: Cell,
  gone?: GoneLine,
): TypingPlace & { leave: (gone: GoneLine) => void } {
  const { deck } = controller
  const table = before.table!
  const text = table.rows[row]?.[col] ?? ''
  const write = (slideId: string, text: string) => writeCell(deck, slideId, before, { row, col }, text)
  const putBack = (written: readonly DeletedCell[]) => {
    if (gone) ({ row, col } = putLineBack(controller, slideId, before, { row, col }, gone, written))
  }
  const leave = (line: GoneLine) => {
    gone = line
  }
  const goOn = (at: number) => setCaretAt(controller.canvas, { row, col, at })
  return { elementId: before.id, text, caret: text.length, write, putLineBack: putBack, goOn, leave }
}

function placeIn(controller: Controller, slide: SlideData): TypingPlace | null {
  const { deck, typing, state } = controller
  const writeBox =
    ({ id, text }: SlideElement, shown: string) =>
    (slideId: string, typed: string, isBack?: boolean) => {
      // Also when nothing was typed since: who deleted the box and undid that has not all of these words.
      const whole = typed === shown ? text : retyped(text, shown, typed)
      const there = deck.element(slideId, id)?.text
      const joined = isBack ? withWritten(there, { known: shown, written: typed }) : whole
      deck.updateEl(slideId, id, { text: joined }, TYPING)
    }
  const { activeElement } = document
  const comment = draftIn(activeElement)?.write
  if (comment) {
    const { value: text, selectionEnd } = activeElement as HTMLTextAreaElement
    const write = (_slideId: string, typed: string) => comment(typed)
    const draft = { onType: comment, resume: () => controller.cmd.newComment() }
    return { text, caret: selectionEnd ?? text.length, write, draft }
  }
  const shared = sharedPlaceOf(activeElement)
  // A box stays open while he writes in the notes.
  const edited = shared ? undefined : slide.els.find(({ id }) => id === state.editingId)
  if (edited && typing) {
    const { doc, selection } = typing.state
    const text = doc.textBetween(0, doc.content.size, '\n', '\n')
    const caret = lettersBefore(doc, selection.head)
    return { elementId: edited.id, text, caret, write: writeBox(edited, text) }
  }
  const { tableCell } = state
  if (edited?.table && tableCell?.el === edited.id && activeElement instanceof HTMLElement) {
    const { row, col } = tableCell
    const place = cellPlace(controller, slide.id, edited, tableCell)
    const { rows } = edited.table
    const hadLetters = !!deck.letters(slide.id, edited.id)
    const goneLine = (change: Y.Transaction): GoneLine | undefined => {
      const letters = deck.letters(slide.id, edited.id)
      const cells = letters ? deletedCells(letters, change) : []
      const gone = cells.find(cell => cell.row === row && cell.col === col)
      if (gone || hadLetters) return gone
      // The server may have forgotten the letters of what is gone.
      const line = lineTaken(rows, deck.element(slide.id, edited.id)?.table?.rows ?? [], row, col)
      if (!line) return undefined
      const order = letters ? linesAtFirst(letters, rows) : { row: [], col: [] }
      return { line, name: order[line][tableCell[line]], order }
    }
    const deletedLine = (change: Y.Transaction) => {
      const gone = goneLine(change)
      if (gone) place.leave(gone)
      return gone?.line ?? null
    }
    return { ...place, caret: caretIn(activeElement), before: lettersBeforeCell(rows, row, col), deletedLine }
  }
  if (!shared || shared.slideId !== slide.id) return null
  const { value: text, selectionEnd } = activeElement as HTMLInputElement
  const box = slide.els.find(({ id }) => id === shared.read(slide)?.id)
  const write = box
    ? writeBox(box, text)
    : (slideId: string, notes: string, isBack?: boolean) => {
        const there = deck.slide(slideId)?.notes ?? ''
        deck.setSlide(slideId, { notes: isBack ? rebased(text, notes, there) : notes }, TYPING)
      }
  return { elementId: box?.id, text, caret: selectionEnd ?? text.length, write, isField: true }
}

/** Unless he who deleted it has undone that. Answers where the cell is now: others may have changed the table since. */
function putLineBack(
  { deck }: Controller,
  slideId: string,
  old: SlideElement,
  cell: Cell,
  { line, name, order }: GoneLine,
  written: readonly DeletedCell[],
): Cell {
  const { id, table: before, h } = old
  const el = deck.element(slideId, id)
  const letters = deck.letters(slideId, id)
  if (!el?.table || !before || !letters) return cell
  const [isRow, across] = line === 'row' ? [true, 'col' as const] : [false, 'row' as const]
  const now = linesIn(letters)
  const own = now[across].indexOf(order[across][cell[across]])
  const there = { ...cell, ...(own >= 0 && { [across]: own }) }
  const back = now[line].indexOf(name)
  if (back >= 0) {
    // Who deleted it and undid that had not seen what was written in it.
    for (const each of written) {
      const place = now[across].indexOf(order[across][each[across]])
      if (each.line === line && each.name === name && place >= 0)
        writeCell(deck, slideId, old, { ...each, [line]: back, [across]: place }, each.text)
    }
    return { ...there, [line]: back }
  }
  const at = placeLeft(name, order[line], now[line])
  const isLast = at === now[line].length
  const side = isRow ? (isLast ? 'rowBelow' : 'rowAbove') : isLast ? 'colAfter' : 'colBefore'
  const patch = changeTable(el, side, { ...there, [line]: at })
  if (!patch?.table) return cell
  const wordsAt = (place: number) => {
    const then = order[across].indexOf(now[across][place])
    return (isRow ? before.rows[cell.row]?.[then] : before.rows[then]?.[cell.col]) ?? ''
  }
  const filled = patch.table.rows.map((cells, r) =>
    cells.map((text, c) => ((isRow ? r : c) === at ? wordsAt(isRow ? c : r) : text)),
  )
  // Where his typing was stored at the same time as the deletion, the table may have kept its height without the row.
  const height = el.h === h ? h : patch.h
  deck.updateEl(slideId, id, { ...patch, h: height, table: { ...patch.table, rows: filled } })
  nameAgain(letters, line, name, at)
  return { ...there, [line]: at }
}

/** What this user has before him when a change of another device comes. */
export interface Standing {
  slide: SlideData
  slides: readonly SlideData[]
  editingId: string | null
  place: TypingPlace | null
}

export function standingOf(controller: Controller): Standing | null {
  const { slide, slides, state } = controller
  return slide && { slide, slides, editingId: state.editingId, place: placeIn(controller, slide) }
}

/** After the change, in `afterTransaction`: also what he had written in before, on whatever slide he is now. */
export function offerDeleted(controller: Controller, before: Standing, change: Y.Transaction): void {
  const { deck } = controller
  const lost = lostWork(change, deck.slides)
  const { slide, place } = before
  const elementId = deck.slide(slide.id) ? place?.elementId : undefined
  const isGone = elementId ? !deck.element(slide.id, elementId) : !deck.slide(slide.id)
  const line = isGone ? null : place?.deletedLine?.(change)
  if (line) controller.edit(null)
  if (!isGone && place && !place.draft && !place.deletedLine)
    offerLine(controller, slide.id, elementId, place.caret, change)
  if (!isGone && !line && elementId && place?.before !== undefined)
    offerCellWords(controller, slide.id, elementId, place.before + place.caret, change)
  const isOfHere = (each: LostWork) => each.slideId === slide.id && each.elementId === elementId
  if (isGone || line) {
    offer(controller, before, { ...lost.find(isOfHere), slideId: slide.id, elementId }, true, line)
  }
  for (const each of lost) {
    const isHere = isOfHere(each)
    const { slideId, elementId, parts } = each
    if (parts && (elementId ? deck.element(slideId, elementId) : deck.slide(slideId))) {
      bring(controller, before, each)
      continue
    }
    if (each.cells) offerCells(controller, before, each, isHere ? line : null)
    else if (!(isGone && isHere)) offer(controller, before, each, false)
  }
}

/** A slide or a box that was deleted and came back in one change: it stands, and its writer goes on. */
function bring(
  controller: Controller,
  { slide, slides, place }: Standing,
  { slideId, parts }: LostWork,
): void {
  const { deck, typing } = controller
  const old = slideId === slide.id ? slide : slides.find(({ id }) => id === slideId)
  if (!old) return
  deck.transact(() => bringParts(deck, old, parts!))
  if (slideId !== slide.id || !typing || !place) return
  // The box shows the words once the document has told of them: before the next key.
  queueMicrotask(() => typing.isDestroyed || goOnAt(typing, place.text, place.caret))
}

/** With the caret where it was in the words. */
function goOnAt(typing: Editor, words: string, caret: number): void {
  const { doc } = typing.state
  putCaret(typing, followedCaret(words, doc.textBetween(0, doc.content.size, '\n', '\n'), caret))
}

function goOnInField(
  controller: Controller,
  slideId: string,
  elementId: string | undefined,
  caret: number,
): void {
  flushSync(() => controller.edit(null))
  const slide = controller.deck.slide(slideId)
  const field = slide && sharedFieldOf(slide, elementId)
  field?.focus()
  field?.setSelectionRange(caret, caret)
}

/** One offer for each row or column that was deleted with his words. He is told of the one that he is in already. */
function offerCells(
  controller: Controller,
  before: Standing,
  lost: LostWork,
  told: CellLine | null | undefined,
): void {
  const { slideId, elementId, cells = [] } = lost
  const letters = controller.deck.letters(slideId, elementId!)
  if (letters) dropRemains(letters, cells)
  const el = before.slides.find(({ id }) => id === slideId)?.els.find(({ id }) => id === elementId)
  if (!el?.table) return
  const known = new Set<string>()
  const { tableCell } = controller.state
  if (told && tableCell) known.add(`${told} ${tableCell[told]}`)
  for (const cell of cells) {
    const name = `${cell.line} ${cell[cell.line]}`
    if (known.has(name)) continue
    known.add(name)
    offer(controller, before, lost, false, cell.line, cellPlace(controller, slideId, el, cell, cell))
  }
}

const wordsIn = ({ text, table }: SlideElement) =>
  (table ? table.rows.flat().join('\n') : plainText(text)).trim()

/** A slide is named also to whoever was on it: by the time that he reads this, another one stands there. */
function messageFor(
  slide: SlideData,
  number: number,
  el: SlideElement | undefined,
  isHere: boolean,
  line?: CellLine | null,
): string {
  if (line === 'row') return 'حُذف على جهاز آخر الصف الذي كنت تكتب فيه.'
  if (line) return 'حُذف على جهاز آخر العمود الذي كنت تكتب فيه.'
  if (isHere && el)
    return el.table
      ? 'حُذف على جهاز آخر الجدول الذي كنت تكتب فيه.'
      : 'حُذف على جهاز آخر المربع الذي كنت تكتب فيه.'
  const words = (el ? [el] : slide.els).map(wordsIn).find(Boolean)
  const name = isolate(words?.split('\n')[0] ?? trWith('الشريحة {0}', number))
  if (isHere) return trWith('حُذفت على جهاز آخر الشريحة التي كنت فيها: «{0}».', name)
  if (!el) return trWith('حُذفت على جهاز آخر شريحة كتبت فيها: «{0}».', name)
  return el.table
    ? trWith('حُذف على جهاز آخر جدول كتبت فيه: «{0}».', name)
    : trWith('حُذف على جهاز آخر مربع كتبت فيه: «{0}».', name)
}

/** `isHere`: the user is in it, and the keys that follow belong to it. */
function offer(
  controller: Controller,
  { slide: current, slides, editingId, place }: Standing,
  { slideId, elementId, isKept, parts = [], cells = [] }: LostWork,
  isHere: boolean,
  line?: CellLine | null,
  typed = isHere ? place : null,
): void {
  const { deck } = controller
  const slide = slideId === current.id ? current : slides.find(({ id }) => id === slideId)
  const el = slide?.els.find(({ id }) => id === elementId)
  if (!slide || (elementId && !el) || (slideId === MASTER_ID && !(el && isHere))) return
  const was = { slide, slides, el, order: deck.slide(slideId) ? undefined : orderWith(deck.order, slideId) }
  const stands = () => isStanding(deck, was)
  const putBack = (text: string, caret = text.length) => {
    const id = deck.transact(() => {
      // He who deleted it may have undone that, or pasted it elsewhere.
      const isBack = stands()
      const there = standAgain(deck, was)
      if (line) typed?.putLineBack?.(cells)
      if (isBack) bringParts(deck, { ...slide, id: there }, parts)
      withBoxHeights(deck, () => typed?.write(there, text, isBack))
      return there
    })
    controller.reveal(id, el?.id)
    if (typed?.draft) typed.draft.resume()
    else if (isHere && typed?.isField) goOnInField(controller, id, typed.elementId, caret)
    else if (isHere && typed && editingId) {
      flushSync(() => controller.edit(editingId))
      if (controller.typing) {
        controller.focus()
        goOnAt(controller.typing, text, caret)
      } else typed.goOn?.(caret)
    }
  }
  const whenBack = (onBack: () => void) =>
    onBroughtBack(deck.ydoc, stands, () => setTimeout(() => stands() && onBack()))
  const number = slides.findIndex(({ id }) => id === slideId) + 1
  const message = messageFor(slide, number, el, isHere, line)
  const caret = isHere ? (typed?.caret ?? 0) : undefined
  const onType = typed?.draft?.onType
  offerOrphan(deck.ydoc, {
    ...{ message, text: typed?.text, caret, onType, putBack },
    ...(!line && { whenBack, isKept: isKept && !typed }),
  })
}
