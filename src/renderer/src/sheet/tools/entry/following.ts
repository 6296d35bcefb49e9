// What the user is working on stays with its cell when rows and columns come, go or are sorted under it.

import type * as Y from 'yjs'
import { offerOrphan } from '../../../lib/orphans'
import {
  type CellEdit,
  cellSelection,
  isOneCell,
  type OpenListener,
  type SheetController,
} from '../../commands'
import type { SheetSelection } from '../../grid'
import { key, unkey } from '../../model/address'
import { shiftClip } from '../../model/clipboard'
import { type CellKey, type CellPosition, type CellRange, MAX_COLS } from '../../model/records'
import { shiftFormula } from '../../model/references'
import { filledIn, isFilled } from '../../model/regions'
import { shiftRange } from '../../model/shift'
import { settleStoredOrder } from '../../model/text/storedOrder'
import { forward, isMovedHere, type Move, moveLog, onMove, touches } from '../../model/together/moves'
import { type DeletedLine, deletedLine } from '../../model/undo/deletedLine'
import { changedIn, movesOn, valueBefore } from '../../model/undo/edits'
import type { Sheet } from '../../model/workbook'
import { offerLine, ROW_GONE } from './orphanedLine'

type OrderMove = Extract<Move, { kind: 'order' }>

function follow(move: Move, { r, c }: CellPosition): CellPosition | null {
  const to = forward(move, key(r, c))
  if (to === null) return null
  const [row, col] = unkey(to)
  return { r: row, c: col }
}

/** Where the rows of a range stand in their new order; null when they are not together any more. */
function orderedRange({ range: block, order }: OrderMove, range: CellRange): CellRange | null {
  const [top, bottom] = [Math.max(range.top, block.top), Math.min(range.bottom, block.bottom)]
  const isMarked = (row: number) => row >= top && row <= bottom
  const places = order.flatMap((from, to) => (isMarked(block.top + from) ? [block.top + to] : []))
  const [first, last] = [places[0], places.at(-1)!]
  if (places.length !== bottom - top + 1 || last - first !== bottom - top) return null
  if (first === top) return range
  return top === range.top && bottom === range.bottom ? { ...range, top: first, bottom: last } : null
}

/** Null when the active cell is gone. */
function followSelection(sheet: Sheet, move: Move, sel: SheetSelection): SheetSelection | null {
  const active = follow(move, sel.active)
  if (!active) return null
  if (move.kind === 'order' && !touches(move, key(sel.active.r, sel.active.c))) return sel
  const range = move.kind === 'shift' ? shiftRange(sel.range, move) : orderedRange(move, sel.range)
  if (range) return { active, anchor: follow(move, sel.anchor) ?? active, range }
  return cellSelection(sheet, active.r, active.c)
}

/** What the running change has moved so far, and the line that it took from the user. */
interface Course {
  change: Y.Transaction
  moves: { sheetId: string; move: Move }[]
  lost?: DeletedLine
}

/** The row or column in which the user was at work is gone. */
function loseLine(ctl: SheetController, sheet: Sheet, move: Move, at: CellPosition, course: Course): void {
  const { book, editing } = ctl
  const { edit } = editing
  if (edit) editing.cancel()
  if (isMovedHere(course.change)) return
  const moves = [...movesOn(course.moves, sheet.id), move]
  const line = deletedLine(book, sheet, course.change, moves, at)
  if (line) {
    course.lost = line
    offerLine(ctl, sheet.id, line, edit ?? undefined)
  } else if (edit) offerOrphan(book.ydoc, { message: ROW_GONE, text: edit.text, caret: edit.caret })
}

function followEdit(ctl: SheetController, edit: CellEdit, sheet: Sheet, move: Move, course: Course): void {
  const here = edit.sheetId === sheet.id
  if (here) {
    const sel = followSelection(sheet, move, edit.sel)
    if (!sel) {
      loseLine(ctl, sheet, move, edit.sel.active, course)
      return
    }
    ctl.editing.change({ sel })
    if (ctl.sheet === sheet) ctl.set({ sel })
  }
  if (move.kind !== 'shift' || !edit.text.startsWith('=')) return
  const text = shiftFormula(edit.text, sheet.name, here, move)
  const caret = Math.max(0, edit.caret + text.length - edit.text.length)
  if (text !== edit.text) ctl.editing.change({ text, caret, point: null })
}

/** Where the user was to begin a record, another device's has come in: he begins the next one. */
function leaveRow(ctl: SheetController, change: Y.Transaction): void {
  const { book, editing, record } = ctl
  const { edit } = editing
  const sheet = edit ? book.sheet(edit.sheetId) : ctl.sheet
  if (!sheet || change.local || change.changed.has(moveLog(book.ydoc) as Y.AbstractType<any>)) return
  const arrived = new Set(changedIn(change, sheet.cells))
  if (!arrived.size) return
  record.share(
    sheet,
    [...arrived].map(k => unkey(k)[0]),
  )
  const { active, range } = (edit ?? ctl).sel
  const { r, c } = active
  const row = () => filledIn(sheet, { top: r, bottom: r, left: 0, right: MAX_COLS - 1 })
  const isNew = (k: CellKey) => arrived.has(k) && !valueBefore(sheet.cells, k, change)
  if (!isFilled(sheet.cell(r, c)) || !row().every(([, at]) => isNew(key(r, at)))) return
  if (!edit && !isOneCell(sheet, range)) return
  const next = record.leave(sheet, active)
  if (!next) return
  const sel = cellSelection(sheet, next.r, c)
  if (edit) editing.change({ sel, ownRow: next.isFull })
  if (ctl.sheet === sheet) ctl.set({ sel })
}

export const followRecords: OpenListener = ctl => {
  const { ydoc } = ctl.book
  const look = (change: Y.Transaction) => leaveRow(ctl, change)
  ydoc.on('afterTransaction', look)
  return () => ydoc.off('afterTransaction', look)
}

export const followMoves: OpenListener = ctl => {
  const { book, editing, record } = ctl
  let course: Course | null = null
  return onMove(book.ydoc, (sheetId, move, change) => {
    const sheet = book.sheet(sheetId)
    if (!sheet) return
    if (course?.change !== change) course = { change, moves: [] }
    course.lost?.follow(sheetId, move)
    const { clip } = ctl.state
    const isOthers = !isMovedHere(change)
    // Cells are often cut before a row is inserted for them.
    if (clip && move.kind === 'shift') ctl.set({ clip: shiftClip(clip, sheet, move) })
    if (editing.edit) followEdit(ctl, editing.edit, sheet, move, course)
    // Between two entries too: the next one is meant for the row that the user went to.
    else if (isOthers || (move.kind === 'shift' && sheet !== ctl.sheet)) {
      const { active } = ctl.sel
      const isLost = sheet === ctl.sheet && record.isTyped(sheet, active.r) && !follow(move, active)
      if (isLost) loseLine(ctl, sheet, move, active, course)
      else ctl.moveSelection(sheet, sel => followSelection(sheet, move, sel) ?? sel)
    }
    record.follow(sheet, move, isOthers)
    course.moves.push({ sheetId, move })
  })
}

/** For a question about the active cell. The result, called once, says where that cell is by then, if it still is. */
export function pinActiveCell({ book, sheet, sel }: SheetController): () => CellPosition | null {
  let at: CellPosition | null = sel.active
  const stop = onMove(book.ydoc, (sheetId, move) => {
    if (at && sheetId === sheet.id) at = follow(move, at)
  })
  return () => {
    stop()
    return book.sheet(sheet.id) === sheet ? at : null
  }
}

/** What dates in formulas mean is settled when a workbook is first opened. */
export const keepDateOrder: OpenListener = ({ book }) => {
  settleStoredOrder(book)
  return undefined
}
