// What the user is working on stays with its cell when rows and columns come, go or are sorted under it.

import type * as Y from 'yjs'
import { type CellEdit, cellSelection, type OpenListener, type SheetController } from '../../commands'
import type { SheetSelection } from '../../grid'
import { key, unkey } from '../../model/address'
import { shiftClip } from '../../model/clipboard'
import { type CellKey, type CellPosition, type CellRange, MAX_COLS } from '../../model/records'
import { shiftFormula } from '../../model/references'
import { filledIn, isFilled } from '../../model/regions'
import { placeAfter, shiftRange } from '../../model/shift'
import { settleStoredOrder } from '../../model/text/storedOrder'
import { forward, isMovedHere, type Move, moveLog, onMove, touches } from '../../model/together/moves'
import { changedIn, valueBefore } from '../../model/undo/edits'
import type { Sheet } from '../../model/workbook'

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

/** An entry whose row or column was deleted waits where that was. */
function stranded(sheet: Sheet, move: Move, { r, c }: CellPosition): Partial<CellEdit> {
  if (move.kind === 'order') return { sel: cellSelection(sheet, move.range.top + move.order.length, c) }
  const gap = (line: number) => (move.count < 0 ? placeAfter(line, move) : move.at)
  const at = move.axis === 'rows' ? { r: gap(r), c } : { r, c: gap(c) }
  return { sel: cellSelection(sheet, at.r, at.c), lost: move.axis }
}

function followEdit(ctl: SheetController, edit: CellEdit, sheet: Sheet, move: Move): void {
  const here = edit.sheetId === sheet.id
  if (here) {
    const sel = followSelection(sheet, move, edit.sel)
    ctl.editing.change(sel ? { sel } : stranded(sheet, move, edit.sel.active))
    if (ctl.sheet === sheet) ctl.set({ sel: ctl.editing.edit!.sel })
  }
  if (move.kind !== 'shift' || !edit.text.startsWith('=')) return
  const text = shiftFormula(edit.text, sheet.name, here, move)
  const caret = Math.max(0, edit.caret + text.length - edit.text.length)
  if (text !== edit.text) ctl.editing.change({ text, caret, point: null })
}

/** Where an entry began a record, another device's has come in: the entry begins the next one. */
function leaveRow(ctl: SheetController, change: Y.Transaction): void {
  const { book, editing } = ctl
  const sheet = editing.edit && book.sheet(editing.edit.sheetId)
  if (!sheet || change.local || change.changed.has(moveLog(book.ydoc) as Y.AbstractType<any>)) return
  const { r, c } = editing.edit!.sel.active
  const rowAt = (top: number) => filledIn(sheet, { top, bottom: top, left: 0, right: MAX_COLS - 1 })
  const arrived = new Set(changedIn(change, sheet.cells))
  const isNew = (k: CellKey) => arrived.has(k) && !valueBefore(sheet.cells, k, change)
  if (!isFilled(sheet.cell(r, c)) || !rowAt(r).every(([, at]) => isNew(key(r, at)))) return
  // Before totals, it gets a row of its own.
  const lost = rowAt(r + 1).length ? 'rows' : undefined
  const sel = cellSelection(sheet, r + 1, c)
  editing.change({ sel, lost })
  if (ctl.sheet === sheet) ctl.set({ sel })
}

export const followRecords: OpenListener = ctl => {
  const { ydoc } = ctl.book
  const look = (change: Y.Transaction) => leaveRow(ctl, change)
  ydoc.on('afterTransaction', look)
  return () => ydoc.off('afterTransaction', look)
}

export const followMoves: OpenListener = ctl => {
  const { book, editing } = ctl
  return onMove(book.ydoc, (sheetId, move, transaction) => {
    const sheet = book.sheet(sheetId)
    if (!sheet) return
    const { clip } = ctl.state
    // Cells are often cut before a row is inserted for them.
    if (clip && move.kind === 'shift') ctl.set({ clip: shiftClip(clip, sheet, move) })
    if (editing.edit) followEdit(ctl, editing.edit, sheet, move)
    // Between two entries too: the next one is meant for the row that the user went to.
    else if (!isMovedHere(transaction) || (move.kind === 'shift' && sheet !== ctl.sheet)) {
      ctl.moveSelection(sheet, sel => followSelection(sheet, move, sel) ?? sel)
    }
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
