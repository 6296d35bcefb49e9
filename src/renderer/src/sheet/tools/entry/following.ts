// What the user is working on stays with its cell when rows and columns come, go or are sorted under it.

import type * as Y from 'yjs'
import { BEFORE_DELIVERY } from '../../../../../common/sync/delivery'
import {
  asTyped,
  type CellEdit,
  cellSelection,
  followCell,
  followSeen,
  isOneCell,
  type OpenListener,
  rangesOf,
  rewriteSeen,
  type SheetController,
  seenCells,
} from '../../commands'
import type { SheetSelection } from '../../grid'
import { key, overlaps, unkey } from '../../model/address'
import { watchCopied } from '../../model/copiedCells'
import { shiftedFormula } from '../../model/positions'
import type { CellPosition, CellRange } from '../../model/records'
import { renameSheetIn, withOtherRow } from '../../model/references'
import { shiftRange } from '../../model/shift'
import { settleStoredOrder } from '../../model/text/storedOrder'
import type { Birth } from '../../model/together/births'
import { carried } from '../../model/together/carried'
import { onCutBlock } from '../../model/together/cutBlocks'
import { claimTest } from '../../model/together/listRows'
import { watchMetRecords } from '../../model/together/metRecords'
import { isMovedHere, type Move, moveLog, onMove } from '../../model/together/moves'
import { findRecord, type MarkedCell, markRecord } from '../../model/together/recordMark'
import { type DeletedLine, deletedLine } from '../../model/undo/deletedLine'
import { changedIn, movesOn } from '../../model/undo/edits'
import type { Sheet } from '../../model/workbook'
import { offerFromLine } from './lineCards'
import { CELL_GONE, DELETED, isOffered, offerLine, offerLost, offerWhenTyping } from './orphanedLine'
import { MOST_PARTS, selectionIn } from './selectedParts'

type OrderMove = Extract<Move, { kind: 'order' }>

/** Where the rows of a range stand in their new order: apart, when others came between them. */
function orderedParts({ range: block, order }: OrderMove, range: CellRange): CellRange[] {
  const isMarked = (row: number) => row >= range.top && row <= range.bottom
  const parts: CellRange[] = []
  const add = (top: number, bottom: number) => {
    const last = parts.at(-1)
    if (bottom < top) return
    if (last?.bottom === top - 1) last.bottom = bottom
    else parts.push({ ...range, top, bottom })
  }
  add(range.top, Math.min(range.bottom, block.top - 1))
  order.forEach((from, to) => {
    if (isMarked(block.top + from)) add(block.top + to, block.top + to)
  })
  add(Math.max(range.top, block.bottom + 1), range.bottom)
  return parts
}

const isGone = (move: Move, sel: SheetSelection) =>
  move.kind === 'shift' && rangesOf(sel).every(range => !shiftRange(range, move))

/** Null when he writes in the active cell, `isInWork`, and that is gone. */
function followSelection(
  sheet: Sheet,
  move: Move,
  sel: SheetSelection,
  isInWork = false,
): SheetSelection | null {
  const marked = rangesOf(sel)
  if (move.kind === 'order' && !marked.some(range => overlaps(range, move.range))) return sel
  const active = followCell(move, sel.active)
  if (!active && isInWork) return null
  const parts = marked.flatMap(range =>
    move.kind === 'shift' ? (shiftRange(range, move) ?? []) : orderedParts(move, range),
  )
  const anchor = followCell(move, sel.anchor)
  return selectionIn(sheet, parts, { active, anchor, last: sel.active }, isInWork ? 1 : MOST_PARTS)
}

/** What the running change has moved so far, and the line that it took from the user: it may yet bring that back. */
interface MovesSoFar {
  change: Y.Transaction
  moves: { sheetId: string; move: Move }[]
  lost?: { sheet: Sheet; line: DeletedLine }
  /** The one in which he only stood. */
  stood?: { sheet: Sheet; line: DeletedLine; sel: SheetSelection }
}

/** The row or column in which the user was at work is gone. */
function loseLine(ctl: SheetController, sheet: Sheet, move: Move, at: CellPosition, soFar: MovesSoFar): void {
  const { book, editing } = ctl
  const { edit } = editing
  const isOwn = isMovedHere(soFar.change)
  const axis = move.kind === 'shift' ? move.axis : 'rows'
  const moves = [...movesOn(soFar.moves, sheet.id), move]
  const line = isOwn ? null : deletedLine(book, sheet, soFar.change, moves, at)
  if (line) {
    soFar.lost = { sheet, line }
    return
  }
  if (edit) editing.cancel()
  if (!edit || isOwn) return
  const place = { sheetId: sheet.id, axis, line: null }
  offerFromLine(ctl, place, { message: DELETED[axis], text: asTyped(edit).text, caret: edit.caret })
}

/** All is moved: the user goes on where his line or its record, `marked`, stands again, or has it from a card. */
function settleLine(
  ctl: SheetController,
  { sheet, line }: NonNullable<MovesSoFar['lost']>,
  marked: readonly MarkedCell[],
): void {
  const { book, editing, record } = ctl
  const { edit } = editing
  const { sel: last } = edit ?? ctl
  const { c } = last.active
  const back = line.back ?? (line.axis === 'rows' ? findRecord(book, sheet, marked, c) : null)
  if (!back) {
    if (edit) editing.cancel()
    // What he types next is not meant for the line that has come in here.
    if (!edit && isOffered(book, line)) offerWhenTyping(ctl, sheet, line, last)
    else offerLine(ctl, sheet.id, line, edit ? asTyped(edit) : undefined)
    return
  }
  line.stop()
  const sel = cellSelection(sheet, back.r, back.c)
  if (edit) goAlong(ctl, edit, sheet, sel)
  if (ctl.sheet !== sheet) return
  ctl.set({ sel })
  record.stay(sheet, back.r)
}

function followEdit(ctl: SheetController, edit: CellEdit, sheet: Sheet, move: Move, soFar: MovesSoFar): void {
  const here = edit.sheetId === sheet.id
  if (here) {
    const sel = followSelection(sheet, move, edit.sel, true)
    if (!sel) {
      loseLine(ctl, sheet, move, edit.sel.active, soFar)
      return
    }
    ctl.editing.change({ sel })
    if (ctl.sheet === sheet) ctl.set({ sel })
  }
  const on = ctl.book.sheet(edit.sheetId)
  if (!on) return
  const { r, c } = edit.sel.active
  if (edit.seen) ctl.editing.change({ seen: followSeen(edit.seen, sheet, move, on, key(r, c)) })
  if (!edit.text.startsWith('=')) return
  const text =
    move.kind === 'shift'
      ? shiftedFormula(edit.text, sheet, here, move)
      : carried({ f: edit.text }, [move], sheet, on, key(r, c))!.f!
  changeFormula(ctl, edit, text)
}

function changeFormula({ editing }: SheetController, edit: CellEdit, text: string): void {
  const caret = Math.max(0, edit.caret + text.length - edit.text.length)
  if (text !== edit.text) editing.change({ text, caret, point: null })
}

/** An entry goes with its record, also one beside the list that was sorted: a formula names the cells of that record. */
function goAlong(ctl: SheetController, edit: CellEdit, sheet: Sheet, sel: CellEdit['sel']): void {
  const [from, to] = [edit.sel.active.r, sel.active.r]
  if (edit.text.startsWith('=')) changeFormula(ctl, edit, withOtherRow(edit.text, sheet.name, from, to))
  ctl.editing.change({ sel })
}

/** A formula in the making goes by the names that its sheets had when it was written: `known` has those. */
function followNames(ctl: SheetController, known: Map<string, string>): void {
  for (const { id, name } of ctl.book.sheets()) {
    const { edit } = ctl.editing
    const former = known.get(id)
    if (former === name) continue
    known.set(id, name)
    if (former === undefined || !edit) continue
    const rename = (formula: string) => renameSheetIn(formula, former, name)
    if (edit.seen) ctl.editing.change({ seen: rewriteSeen(edit.seen, rename) })
    if (edit.text.startsWith('=')) changeFormula(ctl, edit, rename(edit.text))
  }
}

/** The free row where the user was to begin a record, and whether another device's has come into it. */
interface FreeRow {
  sheet: Sheet
  isClaimed: ReturnType<typeof claimTest>
}

/** Where his free row is claimed, he begins the next. Others may also have deleted its sheet, and he is on another one. */
function leaveRow(ctl: SheetController, changes: readonly Y.Transaction[], free: FreeRow | null): void {
  const { book, editing, record } = ctl
  const { edit } = editing
  const sheet = edit ? book.sheet(edit.sheetId) : ctl.sheet
  if (!sheet || changes[0].local) return
  record.share(
    sheet,
    changes.flatMap(change => changedIn(change, sheet.cells)).map(k => unkey(k)[0]),
  )
  const { active, range } = (edit ?? ctl).sel
  if (free?.sheet !== sheet || !free.isClaimed(active) || (!edit && !isOneCell(sheet, range))) return
  const next = record.leave(sheet, active, !!edit)
  if (!next) return
  const sel = cellSelection(sheet, next.r, active.c)
  if (edit) editing.change({ sel, ownRow: next.isFull, seen: seenCells(book, sheet, sel) })
  if (ctl.sheet === sheet) ctl.set({ sel })
}

/**
 * Where several began records at once, the moves that put them in order may lead the user into another's: he goes where his
 * own stands.
 */
function findOwnRecord(ctl: SheetController, sheet: Sheet, marked: readonly MarkedCell[]): void {
  const { book, editing } = ctl
  const { edit } = editing
  const { r, c } = (edit ?? ctl).sel.active
  const isOwn = (cell: Birth) =>
    marked.some(({ client, clock }) => client === cell.client && clock === cell.clock)
  if (markRecord(book, sheet, r).some(isOwn)) return
  const at = findRecord(book, sheet, marked, c)
  if (!at) return
  const sel = cellSelection(sheet, at.r, at.c)
  if (edit) goAlong(ctl, edit, sheet, sel)
  ctl.set({ sel })
  ctl.record.stay(sheet, at.r)
}

export const followRecords: OpenListener = ctl => {
  const { book } = ctl
  const { ydoc } = book
  let begun: { sheet: Sheet; cells: readonly MarkedCell[] } | null = null
  let free: FreeRow | null = null
  const mark = () => {
    const { sheet, sel, record, editing } = ctl
    const { edit } = editing
    const on = edit ? book.sheet(edit.sheetId) : sheet
    const { r, c } = (edit ?? ctl).sel.active
    free = on && record.isFree(on, r) ? { sheet: on, isClaimed: claimTest(book, on, key(r, c)) } : null
    // Also a record that others have begun, or that came back: he is writing in it.
    const isBegun = edit?.sheetId === sheet.id || record.isTyped(sheet, sel.active.r)
    const cells = isBegun ? markRecord(book, sheet, sel.active.r) : []
    // Words of another record may stand there until its writer has heard of this one.
    const own = cells.filter(({ client }) => client === ydoc.clientID)
    begun = isBegun ? { sheet, cells: own.length ? own : cells } : null
  }
  // Also what the change led to has moved cells and the selection by then.
  const look = (_ydoc: Y.Doc, changes: Y.Transaction[]) => {
    const isMoved = changes.some(({ changed }) => changed.has(moveLog(ydoc) as Y.AbstractType<any>))
    if (begun && isMoved && ctl.sheet === begun.sheet) findOwnRecord(ctl, begun.sheet, begun.cells)
    begun = null
    leaveRow(ctl, changes, free)
  }
  ydoc.on(BEFORE_DELIVERY, mark)
  ydoc.on('afterAllTransactions', look)
  return () => {
    ydoc.off(BEFORE_DELIVERY, mark)
    ydoc.off('afterAllTransactions', look)
  }
}

/** What is made of a list here and what others add to it at the same moment belong together. */
export const joinMetRecords: OpenListener = ({ book, calc }) => watchMetRecords(book, calc)

/** He has typed in this row, or comes to it from an entry and is about to. */
const isAtWork = ({ record, run }: SheetController, sheet: Sheet, r: number): boolean =>
  record.isTyped(sheet, r) || run.isOn(sheet)

export const followMoves: OpenListener = ctl => {
  const { book, editing, record, run } = ctl
  const { ydoc } = book
  let soFar: MovesSoFar | null = null
  let marked: readonly MarkedCell[] = []
  const names = new Map(book.sheets().map(({ id, name }) => [id, name]))
  run.onGone = lost => offerLost(ctl, lost)
  const mark = () => {
    const { edit } = editing
    const sheet = edit ? book.sheet(edit.sheetId) : ctl.sheet
    const { r } = (edit ?? ctl).sel.active
    marked = sheet && (edit || isAtWork(ctl, sheet, r)) ? markRecord(book, sheet, r) : []
    if (edit && sheet && !edit.seen) editing.change({ seen: seenCells(book, sheet, edit.sel) })
    run.look()
  }
  const settle = () => {
    followNames(ctl, names)
    const { lost, stood } = soFar ?? {}
    soFar = null
    if (lost) settleLine(ctl, lost, marked)
    if (stood) offerWhenTyping(ctl, stood.sheet, stood.line, stood.sel)
    marked = []
    run.settle()
  }
  const stop = onMove(ydoc, (sheetId, move, change) => {
    const sheet = book.sheet(sheetId)
    if (!sheet) return
    if (soFar?.change !== change) soFar = { change, moves: [] }
    followNames(ctl, names)
    for (const gone of [soFar.lost, soFar.stood]) gone?.line.follow(sheetId, move)
    const isOthers = !isMovedHere(change)
    if (soFar.lost) {
      // His place is that line's.
    } else if (editing.edit) followEdit(ctl, editing.edit, sheet, move, soFar)
    // Between two entries too: the next one is meant for the row that the user went to.
    else if (isOthers || (move.kind === 'shift' && sheet !== ctl.sheet)) {
      const { active } = ctl.sel
      const isInWork = sheet === ctl.sheet && isAtWork(ctl, sheet, active.r)
      if (isInWork && !followCell(move, active)) loseLine(ctl, sheet, move, active, soFar)
      else {
        const isTaken = isOthers && sheet === ctl.sheet && isGone(move, ctl.sel)
        // Nobody types where nothing is on screen.
        if (isTaken && run.hasChosen && ctl.focus.cell && !soFar.stood) {
          const line = deletedLine(book, sheet, change, [...movesOn(soFar.moves, sheetId), move], active)
          if (line) soFar.stood = { sheet, line, sel: ctl.sel }
        }
        ctl.moveSelection(sheet, sel => {
          // Where he takes back rows that he inserted, their place stays marked.
          if (!isOthers && isGone(move, sel)) return sel
          return followSelection(sheet, move, sel, isInWork) ?? sel
        })
      }
    }
    record.follow(sheet, move, isOthers)
    soFar.moves.push({ sheetId, move })
    const moves = movesOn(soFar.moves, sheetId)
    run.follow(sheet, move, cell => (isOthers ? deletedLine(book, sheet, change, moves, cell) : undefined))
  })
  // Cells are often cut before a row is inserted for them, or while somebody else sorts their list.
  const stopCopied = watchCopied(
    book,
    () => ctl.state.clip,
    () => ctl.set({ clip: null }),
  )
  ydoc.on(BEFORE_DELIVERY, mark)
  ydoc.on('afterAllTransactions', settle)
  return () => {
    stop()
    stopCopied()
    ydoc.off(BEFORE_DELIVERY, mark)
    ydoc.off('afterAllTransactions', settle)
  }
}

/** Cells that somebody else has cut and pasted take the user along who is writing in them. */
export const followCutBlocks: OpenListener = ctl => {
  const { book, editing, record, run } = ctl
  const stop = onCutBlock(book, (follow, followFormula) => {
    run.followCut(follow)
    const { edit } = editing
    const on = edit && book.sheet(edit.sheetId)
    if (on) {
      const rewrite = (formula: string) => followFormula(formula, on)
      if (edit.seen) editing.change({ seen: rewriteSeen(edit.seen, rewrite) })
      if (edit.text.startsWith('=')) changeFormula(ctl, edit, rewrite(edit.text))
    }
    const from = edit ? book.sheet(edit.sheetId) : ctl.sheet
    const { active } = (edit ?? ctl).sel
    if (!from || (!edit && !isAtWork(ctl, from, active.r))) return
    const place = follow(from, active)
    if (!place) return
    if ('gone' in place) {
      const words = edit ? { text: asTyped(edit).text, caret: edit.caret } : { text: '', caret: 0 }
      if (edit) editing.cancel()
      const line = { sheetId: from.id, axis: place.gone, line: run.goneHere(place.gone) }
      offerFromLine(ctl, line, { message: CELL_GONE, ...words, isAhead: !edit })
      return
    }
    const { sheet, at } = place
    const sel = cellSelection(sheet, at.r, at.c)
    const isShown = ctl.sheet === from
    if (edit) editing.change({ sheetId: sheet.id, sel })
    if (!isShown) return
    ctl.visitSheet(sheet.id)
    ctl.set({ sel })
    record.stay(sheet, at.r)
    ctl.reveal(at.r, at.c)
  })
  return stop
}

/** What dates in formulas mean is settled when a workbook is first opened. */
export const keepDateOrder: OpenListener = ({ book }) => {
  settleStoredOrder(book)
  return undefined
}
