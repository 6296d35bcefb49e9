// The record that the user is in, and the free rows below it in which he goes on. Others begin records there too: Enter leads
// past those that have come since, and where they left no free row, the next record gets one of its own. What stands beside his
// list is no part of that.

import { key } from '../model/address'
import { type CellPosition, MAX_ROWS } from '../model/records'
import { placeAfter, shiftIn } from '../model/shift'
import type { Columns } from '../model/together/lines'
import { isListed, isRowTaken, listFinder, NEAR } from '../model/together/listRows'
import type { Move } from '../model/together/moves'
import type { Sheet, Workbook } from '../model/workbook'
import type { SheetController } from './controller'

/** Free rows that are looked at above others that are filled. */
const REACH = 200

interface Place {
  sheet: Sheet
  r: number
  /** Where he came to the row. */
  c: number
  /** Where the free rows ended when he came; not below `r` when he came to a filled one. */
  end: number
  /** He has typed in it. */
  isTyped: boolean
  /** Others have taken some of those rows since. */
  isShared: boolean
  /** They have left none free. */
  isFull: boolean
}

/** The list of a cell; null where there is none yet: then all that stands in a row counts. */
const listOf = (sheet: Sheet, { r, c }: CellPosition): Columns | null =>
  listFinder(sheet, [], NEAR)(key(r, c))

/** The first free row from the cell on. */
export function freeRow(book: Workbook, sheet: Sheet, at: CellPosition): number {
  const list = listOf(sheet, at)
  let free = at.r
  while (isRowTaken(book, sheet, free, list)) free++
  return free
}

/** He stands in the last free row, and another has filled it. Once he has chosen a cell there, he means that record. */
const isCrowdedOut = (at: Place): boolean => at.isFull && !at.isTyped && at.r !== at.end

export class RecordInWork {
  #at: Place | null = null

  constructor(private readonly ctl: SheetController) {}

  /** Called after every choice of a cell; `isNew` says that its row was inserted for a record. */
  enter(isNew = false): void {
    const { sheet, sel, editing } = this.ctl
    if (editing.edit) return
    const { r, c } = sel.active
    const list = listOf(sheet, sel.active)
    const at = this.#at?.sheet === sheet && isListed(list, this.#at.c) ? this.#at : null
    if (at?.r === r && !isNew && !isCrowdedOut(at)) return
    const isFree = isNew || !this.#takenTest(sheet)(r)
    const goesOn = at && list && r > at.r && (at.isFull ? r === at.end : isFree && r < at.end)
    this.#at = goesOn
      ? { ...at, r, isTyped: false }
      : {
          sheet,
          r,
          c,
          end: isFree ? this.#endOfFree(sheet, r) : 0,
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

  /** Whether others have filled all rows from his record to the end of its table since he began it. */
  isLastFree(sheet: Sheet, r: number, bottom: number): boolean {
    if (!this.#amongOthers(sheet, r)) return false
    const isTaken = this.#takenTest(sheet)
    let next = r + 1
    while (next <= bottom && isTaken(next)) next++
    return next > bottom
  }

  /** Where a row is to be inserted for the record that he begins now; null when it needs none. */
  get ownRow(): number | null {
    const { sheet, sel } = this.ctl
    const at = this.#in(sheet, sel.active.r)
    return at?.isFull && (at.r === at.end || (isCrowdedOut(at) && this.#takenTest(sheet)(at.r)))
      ? at.end
      : null
  }

  /** Called when rows have moved, and the selection with them. */
  follow(sheet: Sheet, move: Move, isOthers: boolean): void {
    const at = this.#at
    if (at?.sheet !== sheet) return
    const { editing, sel } = this.ctl
    const { r, end } = at
    if (editing.edit?.sheetId === sheet.id) Object.assign(at, editing.edit.sel.active)
    else if (this.ctl.sheet === sheet) Object.assign(at, sel.active)
    this.ctl.inSight.follow()
    if (move.kind === 'shift' && move.axis === 'rows') {
      const { c } = sel.active
      at.end = Math.min(MAX_ROWS, placeAfter(end, shiftIn(move, c, c)))
    }
    // Who stands in a filled row has no free ones yet.
    if (!isOthers || end <= r) return
    at.isShared ||=
      move.kind === 'order' ? move.range.top < end && move.range.bottom >= r : at.end - at.r < end - r
  }

  /** The record has been found again in this row. */
  stay(sheet: Sheet, r: number): void {
    if (this.#at?.sheet !== sheet) return
    this.#at.r = r
    this.ctl.inSight.follow()
  }

  /** Before changes of others come in: whether his row is free, which it may be only since he has emptied it. */
  isFree(sheet: Sheet, r: number): boolean {
    if (this.#takenTest(sheet)(r)) return false
    const at = this.#in(sheet, r)
    if (at && at.end <= r) at.end = this.#endOfFree(sheet, r)
    return true
  }

  /** Others have written in these rows. What they add to his own record takes none. */
  share(sheet: Sheet, rows: Iterable<number>): void {
    const at = this.#at
    if (at?.sheet !== sheet || at.isShared) return
    const first = at.isTyped ? at.r + 1 : at.r
    const free = [...new Set(rows)].filter(r => r >= first && r < at.end)
    at.isShared = free.length > 0 && free.some(this.#takenTest(sheet))
  }

  /** Where a step down from the record leads, given the next cell and how to go on from there. */
  goOn(to: CellPosition, next: (from: CellPosition) => CellPosition): CellPosition {
    const { sheet, sel } = this.ctl
    const at = this.#amongOthers(sheet, sel.active.r)
    return at ? this.#free(at, to, next) : to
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

  /** Where he began the record in a free row, and others have taken some around it since. */
  #amongOthers(sheet: Sheet, r: number): Place | null {
    const at = this.#in(sheet, r)
    return at?.isShared && at.end > r ? at : null
  }

  /** For the list where he is. */
  #takenTest(sheet: Sheet): (r: number) => boolean {
    const { book, editing, sel } = this.ctl
    const list = listOf(sheet, (editing.edit?.sel ?? sel).active)
    return r => isRowTaken(book, sheet, r, list)
  }

  #endOfFree(sheet: Sheet, r: number): number {
    const isTaken = this.#takenTest(sheet)
    const { row } = sheet.usedEnd()
    const last = Math.min(row, r + REACH)
    let end = r + 1
    while (end <= last && !isTaken(end)) end++
    return end > row ? MAX_ROWS : end
  }

  #free(at: Place, to: CellPosition, next: (from: CellPosition) => CellPosition): CellPosition {
    const isTaken = this.#takenTest(at.sheet)
    let place = to
    while (place.r < at.end && isTaken(place.r)) {
      const after = next(place)
      if (after.r === place.r) break
      place = after
    }
    at.isFull ||= place.r >= at.end
    return at.isFull ? { r: at.end, c: to.c } : place
  }
}
