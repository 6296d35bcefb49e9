// The records of a list, as the data form goes through them.

import { metEntry, type SheetController, span } from '../../commands'
import { key, unkey } from '../../model/address'
import { followInserted } from '../../model/continuing'
import { joinRecord, shortenList } from '../../model/lists/newRecords'
import { recordsWithNotes } from '../../model/lists/notesBeside'
import { keepRows } from '../../model/lists/sorting'
import { refreshTotals } from '../../model/lists/tables'
import { shiftCells } from '../../model/positions'
import { hidesFormula } from '../../model/protection'
import { type CellRange, type CellRecord, MAX_ROWS } from '../../model/records'
import { isFilled } from '../../model/regions'
import { shiftRange } from '../../model/shift'
import { commitEntry, entryAt } from '../../model/text/entry'
import type { Overruled } from '../../model/together/contested'
import { tellGivenWay } from '../../model/together/givingWay'
import { forward, type Move } from '../../model/together/moves'
import type { Sheet } from '../../model/workbook'
import { listedEntry } from '../../validation'
import { canReorder } from '../sorting'

interface TypedField {
  text: string
  /** What stood in its cell when he began to type. */
  seen: CellRecord | null
}

export class RecordCursor {
  /** The row shown; the one after the last record stands for a new one. */
  row: number
  /** What was typed into the record shown, by the sheet's column. Other fields are never written. */
  #typed = new Map<number, TypedField>()

  /** `range` holds the titles and every record. */
  constructor(
    private readonly ctl: SheetController,
    readonly sheet: Sheet,
    public range: CellRange,
  ) {
    this.row = range.top + 1
  }

  get isNew(): boolean {
    return this.row > this.range.bottom
  }

  get columns(): number[] {
    return span(this.range.left, this.range.right)
  }

  #cell(c: number) {
    return this.isNew ? undefined : this.sheet.cell(this.row, c)
  }

  #entry(c: number): string {
    return this.isNew ? '' : entryAt(this.sheet, this.row, c)
  }

  /** A formula, or a cell under a merged area: neither is typed over. */
  isFixed(c: number): boolean {
    if (this.isNew) return false
    const area = this.sheet.mergeAt(this.row, c)
    return !!this.#cell(c)?.f || (!!area && (area.top < this.row || area.left < c))
  }

  textOf(c: number): string {
    const cell = this.#cell(c)
    return this.#typed.get(c)?.text ?? (cell?.f && hidesFormula(this.sheet, cell) ? '' : this.#entry(c))
  }

  /** Whether its cell has several lines, as an address has. */
  hasLines(c: number): boolean {
    return this.#entry(c).includes('\n')
  }

  type(c: number, text: string): void {
    if (text === this.#entry(c)) this.#typed.delete(c)
    else this.#typed.set(c, { text, seen: this.#typed.get(c)?.seen ?? this.#cell(c) ?? null })
  }

  /**
   * Puts what was typed to the same questions as in a cell. False when the user wants to try again. The rules of a list
   * reach to its last record, so a new one goes by that.
   */
  async check(): Promise<boolean> {
    const { ctl, sheet, range } = this
    const r = Math.min(this.row, range.bottom)
    if (r === range.top) return true
    for (const [c, { text }] of [...this.#typed]) {
      for (const check of ctl.lists.commitChecks) {
        const answer = await check(ctl, { sheet, r, c, text })
        if (answer === 'retry') return false
        if (answer === 'drop') this.#typed.delete(c)
      }
    }
    return true
  }

  /** False when a new record found no room: what was typed then stays in the form. */
  save(): boolean {
    if (!this.#typed.size) return true
    const { ctl } = this
    const lost: Overruled[] = []
    if (!ctl.apply('cells', () => ctl.book.transact(() => this.#write(lost)))) return false
    this.#typed.clear()
    if (lost.length) tellGivenWay(ctl.book, lost)
    return true
  }

  /** What others have written meanwhile stands; `lost` takes what was typed there. */
  #write(lost: Overruled[]): boolean {
    const { ctl, sheet, row, isNew } = this
    const { book, protection } = ctl
    const { refusals } = protection
    if (isNew && !this.#makeRoom()) return false
    const { top, bottom } = this.range
    const styleOf = (c: number) => (isNew && bottom > top ? sheet.cell(bottom, c)?.s : undefined)
    for (const [c, { text, seen }] of this.#typed) {
      const entry = listedEntry(ctl.calc, sheet, row, c, text)
      const met = isNew || this.isFixed(c) ? null : metEntry(sheet, { r: row, c }, seen, entry)
      if (met) lost.push(...(met.lost ? [met.lost] : []))
      else if (!this.isFixed(c)) commitEntry(book, sheet, row, c, entry, { style: styleOf(c) })
    }
    if (isNew && protection.refusals === refusals) {
      joinRecord(book, sheet, ctl.calc, { ...this.range, top: top + 1 }, row)
    }
    if (isNew) this.range = { ...this.range, bottom: row }
    return true
  }

  #makeRoom(): boolean {
    const { ctl, sheet, row, range } = this
    const merges = sheet.mergesIn({ ...range, top: row, bottom: row })
    // One that begins further up would grow over the new row, too.
    if (merges.some(({ top }) => top < row) && !canReorder(ctl, { ...range, bottom: row }, true)) return false
    const cells = this.columns.map(c => sheet.cell(row, c))
    // A totals row may be empty, and still is no place for a record.
    const table = sheet.tableAt(row, range.left)?.[1]
    const isTaken =
      merges.length > 0 ||
      cells.some(cell => isFilled(cell) || cell?.pic) ||
      (table?.totals && table.range.bottom === row)
    if (isTaken && !ctl.protection.can('insertRows', sheet)) return false
    if (row >= MAX_ROWS || (isTaken && !shiftCells(ctl.book, sheet, 'rows', row, 1))) {
      void ctl.dialogs.info('نموذج البيانات', 'لا يوجد في الورقة مكان لسجل آخر.')
      return false
    }
    refreshTotals(sheet)
    if (isTaken) followInserted(ctl.book, sheet, { at: row, count: 1 })
    return true
  }

  move(by: 1 | -1): void {
    if (this.save()) this.row += by
  }

  add(): void {
    if (this.save()) this.row = this.range.bottom + 1
  }

  remove(): void {
    const { ctl, sheet, row, range } = this
    const later = span(row + 1, range.bottom)
    const table = sheet.tableAt(range.top, range.left)?.[1]
    const { left, right } = table ? recordsWithNotes(ctl.book, sheet, table) : range
    const records = { ...range, left, right, top: row }
    if (!canReorder(ctl, records, false)) return
    const drop = () => {
      if (!keepRows(ctl.book, sheet, records, later)) return false
      shortenList(ctl.book, sheet, ctl.calc, range, 1)
      return true
    }
    if (!ctl.apply('cells', drop)) return
    this.#typed.clear()
    this.range = { ...range, bottom: range.bottom - 1 }
    this.row = Math.max(range.top + 1, Math.min(row, this.range.bottom))
  }

  /** Stays on its record when another device moves cells. False when the list is gone. */
  follow(move: Move): boolean {
    const { row, isNew } = this
    const range = move.kind === 'shift' ? shiftRange(this.range, move) : this.range
    if (!range) return false
    const after = (c: number) => {
      const to = forward(move, key(row, c))
      return to === null ? null : unkey(to)
    }
    const place = this.columns.map(after).find(Boolean)
    if (move.kind === 'shift' && move.axis === 'cols') {
      const typed = [...this.#typed].map(([c, field]) => [after(c)?.[1], field] as const)
      this.#typed = new Map(typed.flatMap(([c, field]) => (c === undefined ? [] : [[c, field]])))
    }
    this.range = range
    // What was typed into a record that is gone becomes a new one.
    this.row = isNew || !place ? range.bottom + 1 : place[0]
    return true
  }
}
