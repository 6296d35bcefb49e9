// The record that the user is in, and the free rows below it in which he goes on. Others begin records there too: Enter leads
// past those that have come since, and where they left no free row, the next record gets one of its own.

import { type CellPosition, MAX_ROWS } from '../model/records'
import { placeAfter, shiftIn } from '../model/shift'
import { isRowTaken } from '../model/together/listRows'
import type { Move } from '../model/together/moves'
import type { Sheet, Workbook } from '../model/workbook'
import type { SheetController } from './controller'

/** Free rows that are looked at above others that are filled. */
const REACH = 200

interface Place {
  sheet: Sheet
  r: number
  /** Where he began to go from one to the next. */
  start: number
  /** Where the free rows ended when he came; not below `r` when he came to a filled one. */
  end: number
  /** He has typed in it. */
  isTyped: boolean
  /** Others have written in those rows since. */
  isShared: boolean
  /** They have left none free. */
  isFull: boolean
}

/** The first free row from `r` on. */
export function freeRow(book: Workbook, sheet: Sheet, r: number): number {
  let free = r
  while (isRowTaken(book, sheet, free)) free++
  return free
}

function endOfFree(book: Workbook, sheet: Sheet, r: number): number {
  const { row } = sheet.usedEnd()
  const last = Math.min(row, r + REACH)
  let end = r + 1
  while (end <= last && !isRowTaken(book, sheet, end)) end++
  return end > row ? MAX_ROWS : end
}

/** He stands in the last free row, and another has filled it. Once he has chosen a cell there, he means that record. */
const isCrowdedOut = (at: Place): boolean => at.isFull && !at.isTyped && at.r !== at.end

/** Whether rows come, go or change places among those that he fills. Elsewhere others leave him as many free ones. */
function changesRoom({ r, start, end }: Place, move: Move, c: number): boolean {
  // Who stands in a filled row has no free ones yet.
  if (end <= r) return false
  if (move.kind === 'order') return move.range.top < end && move.range.bottom >= start
  const shift = shiftIn(move, c, c)
  return move.axis === 'rows' && placeAfter(end, shift) - placeAfter(start - 1, shift) !== end - start + 1
}

export class RecordInWork {
  #at: Place | null = null

  constructor(private readonly ctl: SheetController) {}

  /** Called after every choice of a cell; `isNew` says that its row was inserted for a record. */
  enter(isNew = false): void {
    const { book, sheet, sel, editing } = this.ctl
    if (editing.edit) return
    const { r } = sel.active
    const at = this.#at?.sheet === sheet ? this.#at : null
    if (at?.r === r && !isNew && !isCrowdedOut(at)) return
    const isFree = isNew || !isRowTaken(book, sheet, r)
    const goesOn = at && r > at.r && (at.isFull ? r === at.end : isFree && r < at.end)
    this.#at = goesOn
      ? { ...at, r, isTyped: false }
      : {
          sheet,
          r,
          start: r,
          end: isFree ? endOfFree(book, sheet, r) : 0,
          isTyped: false,
          isShared: false,
          isFull: false,
        }
  }

  /** Called before an entry is written. */
  type(sheet: Sheet, r: number): void {
    const at = this.#in(sheet, r)
    if (at) at.isTyped = true
  }

  isTyped(sheet: Sheet, r: number): boolean {
    return !!this.#in(sheet, r)?.isTyped
  }

  /** Whether he began the record in a free row, and others have written around it since. */
  isAmongOthers(sheet: Sheet, r: number): boolean {
    const at = this.#in(sheet, r)
    return !!at?.isShared && at.end > r
  }

  /** Where a row is to be inserted for the record that he begins now; null when it needs none. */
  get ownRow(): number | null {
    const { book, sheet, sel } = this.ctl
    const at = this.#in(sheet, sel.active.r)
    return at?.isFull && (at.r === at.end || (isCrowdedOut(at) && isRowTaken(book, sheet, at.r)))
      ? at.end
      : null
  }

  /** Called when rows have moved, and the selection with them. */
  follow(sheet: Sheet, move: Move, isOthers: boolean): void {
    const at = this.#at
    if (at?.sheet !== sheet) return
    const { editing, sel } = this.ctl
    const { c } = sel.active
    at.isShared ||= isOthers && changesRoom(at, move, c)
    if (editing.edit?.sheetId === sheet.id) at.r = editing.edit.sel.active.r
    else if (this.ctl.sheet === sheet) at.r = sel.active.r
    this.ctl.inSight.follow()
    if (move.kind !== 'shift' || move.axis !== 'rows') return
    const shift = shiftIn(move, c, c)
    at.start = placeAfter(at.start, shift)
    at.end = Math.min(MAX_ROWS, placeAfter(at.end, shift))
  }

  /** The record has been found again in this row. */
  stay(sheet: Sheet, r: number): void {
    if (this.#at?.sheet !== sheet) return
    this.#at.r = r
    this.ctl.inSight.follow()
  }

  /** Before changes of others come in: whether his row is free, which it may be only since he has emptied it. */
  isFree(sheet: Sheet, r: number): boolean {
    const { book } = this.ctl
    if (isRowTaken(book, sheet, r)) return false
    const at = this.#in(sheet, r)
    if (at && at.end <= r) {
      at.start = r
      at.end = endOfFree(book, sheet, r)
    }
    return true
  }

  /** Others have written in these rows, or moved some: then his own record may be among them. */
  share(sheet: Sheet, rows: Iterable<number>, isMoved: boolean): void {
    const at = this.#at
    if (at?.sheet !== sheet || at.isShared) return
    const first = isMoved && at.isTyped ? at.r + 1 : at.r
    for (const r of new Set(rows))
      at.isShared ||= r >= first && r < at.end && isRowTaken(this.ctl.book, sheet, r)
  }

  /** Where a step down from the record leads, given the next cell and how to go on from there. */
  goOn(to: CellPosition, next: (from: CellPosition) => CellPosition): CellPosition {
    const { sheet, sel } = this.ctl
    const at = this.#in(sheet, sel.active.r)
    return at && this.isAmongOthers(sheet, at.r) ? this.#free(at, to, next) : to
  }

  /**
   * Another's record stands in the free row that he was in. Answers the row where he goes on; null when he stays: that was not
   * free, or none is left and he has not begun to write. There a command would hit the next record.
   */
  leave(sheet: Sheet, { r, c }: CellPosition, isWriting: boolean): { r: number; isFull: boolean } | null {
    const at = this.#in(sheet, r)
    if (!at || at.end <= r) return null
    const next = this.#free(at, { r, c }, from => ({ ...from, r: from.r + 1 })).r
    if (at.isFull && !isWriting) return null
    at.r = next
    at.isTyped = false
    return { r: next, isFull: at.isFull }
  }

  #in(sheet: Sheet, r: number): Place | null {
    return this.#at?.sheet === sheet && this.#at.r === r ? this.#at : null
  }

  #free(at: Place, to: CellPosition, next: (from: CellPosition) => CellPosition): CellPosition {
    let place = to
    while (place.r < at.end && isRowTaken(this.ctl.book, at.sheet, place.r)) {
      const after = next(place)
      if (after.r === place.r) break
      place = after
    }
    at.isFull ||= place.r >= at.end
    return at.isFull ? { r: at.end, c: to.c } : place
  }
}
