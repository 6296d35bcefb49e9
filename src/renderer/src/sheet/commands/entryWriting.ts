// What a committed entry writes: its cell or all selected cells, and what follows from that.

import { resultFormatOf } from '../calc'
import { cellCount, inReadingOrder, key, union } from '../model/address'
import { followInserted } from '../model/continuing'
import { filledBefore } from '../model/lists/filledBefore'
import { joinLists, leaveList, MOST_JOINED, newRecordStyle } from '../model/lists/newRecords'
import { rangesOf as rangesRead } from '../model/lists/sums'
import { findName } from '../model/names'
import { shiftCells } from '../model/positions'
import type { CellKey, CellPosition, CellRange } from '../model/records'
import { moveFormula } from '../model/references'
import { isFilled, type StoredCell, storedIn, writtenPart } from '../model/regions'
import { formatOf } from '../model/text/cellText'
import { commitEntry, typedAt } from '../model/text/entry'
import { amountsFormat } from '../model/text/formatCodes'
import type { Overruled } from '../model/together/contested'
import { tellGivenWay } from '../model/together/givingWay'
import { begunIn } from '../model/together/toldRecords'
import { signedFormula } from '../model/typing'
import type { Sheet } from '../model/workbook'
import { listedEntry } from '../validation'
import type { SheetController } from './controller'
import { tellDateOrder } from './dateNotice'
import type { CellEdit } from './editing'
import { rememberFunctions } from './recentFunctions'
import { metCells, metEntry } from './seenCells'
import { cellRange, rangesOf } from './selection'

/** A formula with the ")" that it lacks. Brackets in texts and in sheet names do not count. */
export function closeBrackets(text: string): string {
  if (!text.startsWith('=')) return text
  const bare = text.replace(/"[^"]*"|'[^']*'/g, '')
  if (bare.includes('"')) return text
  return text + ')'.repeat(Math.max(0, bare.split('(').length - bare.split(')').length))
}

/** A formula as it is stored, whose "=" or last brackets were left out. */
export const wholeFormula = ({ book }: SheetController, sheetId: string, text: string): string =>
  closeBrackets(signedFormula(text, name => !!findName(book, name, sheetId)))

/** Fills ranges without an entry of its own for each cell: what comes into empty cells under a list joins it. */
export function writingRecords(
  { book, calc }: SheetController,
  sheet: Sheet,
  ranges: CellRange | readonly CellRange[],
  write: () => void,
): void {
  const joined = [ranges].flat().slice(-MOST_JOINED)
  const filled = joined.map(({ top, left, bottom }) =>
    filledBefore(sheet, { r: top, c: left }, bottom - top + 1),
  )
  book.transact(() => {
    write()
    for (const [i, range] of joined.entries()) joinLists(book, sheet, calc, range, filled[i])
  })
}

/** What keys mean in a cell: a blank ticks a checkbox, also where a card took it. */
function meantEntry({ calc }: SheetController, sheet: Sheet, r: number, c: number, typed: string): string {
  const cell = sheet.cell(r, c)
  if (typed === ' ' && cell?.s?.check) return cell.v === true ? 'FALSE' : 'TRUE'
  return listedEntry(calc, sheet, r, c, typed)
}

/** Writes a text as if it were typed, but unchecked and unrecorded. */
export function typeInto(ctl: SheetController, sheet: Sheet, r: number, c: number, text: string): void {
  const { book } = ctl
  ctl.apply('cells', () => {
    const write = () => book.setCell(sheet, r, c, typedAt(sheet, r, c, meantEntry(ctl, sheet, r, c, text)))
    if (text) writingRecords(ctl, sheet, cellRange({ r, c }), write)
    else write()
  })
}

/** Whether the cell has only the format that its formula brought: another entry brings its own. */
function hasFormulasFormat({ calc }: SheetController, sheet: Sheet, r: number, c: number): boolean {
  const { f, s } = sheet.cell(r, c) ?? {}
  return !!f && !!s?.fmt && resultFormatOf(calc, sheet, r, c, f) === s.fmt
}

/** A formula over dates shows one, and a sum looks like its amounts, unless the cell has a format. */
function takeFormat({ book, calc }: SheetController, sheet: Sheet, r: number, c: number): void {
  const cell = sheet.cell(r, c)
  if (!cell?.f || cell.s?.fmt) return
  const fmt = resultFormatOf(calc, sheet, r, c, cell.f)
  if (fmt && fmt !== formatOf(sheet, cell)) book.setCell(sheet, r, c, { ...cell, s: { ...cell.s, fmt } })
}

/** The same for all formulas that came into ranges as if they were typed. */
export function takeFormats(
  ctl: SheetController,
  sheet: Sheet,
  ranges: CellRange | readonly CellRange[],
): void {
  const hidden = ctl.filteredOf(sheet)
  for (const [r, c, { f }] of [ranges].flat().flatMap(range => storedIn(sheet, range)))
    if (f && !hidden.has(r)) takeFormat(ctl, sheet, r, c)
}

/** Whether a formula reads texts and no number: then nothing that it reads tells how its result looks. */
function readsTexts({ book, calc }: SheetController, sheet: Sheet, [r, c, { f }]: StoredCell): boolean {
  const read = rangesRead(book, sheet, r, c, f!).map(({ top, left }) => typeof calc.value(sheet, top, left))
  return read.includes('string') && !read.includes('number')
}

/** One formula in many cells looks the same down each column, but where it gives a plain number. */
function takeColumnFormats(ctl: SheetController, sheet: Sheet, ranges: readonly CellRange[]): void {
  const { book, calc } = ctl
  const hidden = ctl.filteredOf(sheet)
  const columns = new Map<number, StoredCell[]>()
  for (const stored of ranges.flatMap(range => storedIn(sheet, range))) {
    const [r, c, { f, s }] = stored
    if (!f || s?.fmt || hidden.has(r)) continue
    if (!columns.get(c)?.push(stored)) columns.set(c, [stored])
  }
  for (const cells of columns.values()) {
    const brought = cells.map(([r, c, { f }]) => resultFormatOf(calc, sheet, r, c, f!))
    const shared = amountsFormat(brought.filter(fmt => fmt !== undefined))
    for (const [i, [r, c, cell]] of cells.entries()) {
      const isAlike = shared && (brought[i] || readsTexts(ctl, sheet, cells[i]))
      const fmt = isAlike ? shared : brought[i]
      if (fmt && fmt !== formatOf(sheet, cell)) book.setCell(sheet, r, c, { ...cell, s: { ...cell.s, fmt } })
    }
  }
}

/** What others have written in a cell since its edit began stands, and the user has his entry from a notice. */
function tellMet({ book }: SheetController, lost: readonly Overruled[]): void {
  book.undo.idleStep()
  tellGivenWay(book, lost)
}

export function writeEntry(ctl: SheetController, sheet: Sheet, edit: CellEdit, typed: string): void {
  const { book, protection } = ctl
  const { r, c } = edit.sel.active
  const text = meantEntry(ctl, sheet, r, c, typed)
  const { refusals } = protection
  ctl.record.type(sheet, r)
  ctl.run.type(sheet)
  const met = edit.seen && !edit.ownRow ? metEntry(sheet, { r, c }, edit.seen.cell, text) : null
  if (met) {
    const { record, lost } = met
    if (record !== sheet.cell(r, c)) ctl.apply('cells', () => book.setCell(sheet, r, c, record))
    if (lost) tellMet(ctl, [lost])
    return
  }
  const tellRecord = edit.seen && begunIn(book, sheet, { r, c }, edit.seen.record)
  ctl.apply('cells', () => {
    book.transact(() => {
      if (edit.ownRow) {
        if (!text || !shiftCells(book, sheet, 'rows', r, 1)) return
        followInserted(book, sheet, { at: r, count: 1 })
      }
      const style = text ? newRecordStyle(book, sheet, r, c, text) : undefined
      const old = sheet.cell(r, c)
      if (old && text !== old.f && hasFormulasFormat(ctl, sheet, r, c)) {
        const { fmt: _, ...s } = old.s!
        book.setCell(sheet, r, c, { ...old, s })
      }
      const isWritten = commitEntry(book, sheet, r, c, text, { emptied: edit.emptied, style })
      if (!isWritten || protection.refusals !== refusals) return
      takeFormat(ctl, sheet, r, c)
      if (text && !isFilled(old)) joinLists(book, sheet, ctl.calc, cellRange(edit.sel.active))
      leaveList(book, sheet, ctl.calc, { r, c }, old?.f)
      if (text.startsWith('=')) rememberFunctions(text)
    })
  })
  tellRecord?.()
  tellDateOrder(ctl, sheet, r, c, text)
}

/**
 * Writes what was typed in the cell `from` into ranges, unchecked and unrecorded. Formulas move with their cell. Rows
 * that a filter hides, and cells that a merged area covers, are left alone, and so are those of `others`.
 */
export function typeOver(
  ctl: SheetController,
  sheet: Sheet,
  ranges: readonly CellRange[],
  from: CellPosition,
  typed: string,
  others?: ReadonlySet<CellKey>,
): void {
  const { book } = ctl
  const text = listedEntry(ctl.calc, sheet, from.r, from.c, typed)
  const hidden = ctl.filteredOf(sheet)
  const write = (r: number, c: number) => {
    if (others?.has(key(r, c))) return
    const area = sheet.mergeAt(r, c)
    if (area && (area.top !== r || area.left !== c)) return
    const entry = text.startsWith('=') ? moveFormula(text, r - from.r, c - from.c) : text
    book.setCell(sheet, r, c, typedAt(sheet, r, c, entry))
  }
  book.needRoom(sizeOf(ranges))
  book.transact(() => {
    for (const { top, left, bottom, right } of ranges)
      for (let r = top; r <= bottom; r++) if (!hidden.has(r)) for (let c = left; c <= right; c++) write(r, c)
  })
}

const sizeOf = (ranges: readonly CellRange[]) => ranges.reduce((sum, range) => sum + cellCount(range), 0)

/** Into every selected area, from top to bottom: a date looks like those above it. */
export function writeEverywhere(ctl: SheetController, sheet: Sheet, edit: CellEdit, text: string): void {
  const { active } = edit.sel
  const [main, ...areas] = rangesOf(edit.sel).map(range => writtenPart(sheet, range))
  const ranges = [union(main, cellRange(active)), ...areas].sort(inReadingOrder)
  void ctl.behindSign(sizeOf(ranges), () => {
    const met = metCells(sheet, edit, text)
    const others = new Set(met.map(({ k }) => k))
    ctl.apply('cells', () =>
      writingRecords(ctl, sheet, ranges, () => {
        typeOver(ctl, sheet, ranges, active, text, others)
        if (text.startsWith('=')) takeColumnFormats(ctl, sheet, ranges)
      }),
    )
    if (met.length) tellGivenWay(ctl.book, met)
  })
}

/** A single entry is recorded with its own cell, one for all cells as it stands in the first of each area. */
export function recordEntry(ctl: SheetController, { sel }: CellEdit, text: string, all: boolean): void {
  const { active } = sel
  if (!all) ctl.recordStep({ kind: 'enter', text }, cellRange(active))
  const [main, ...areas] = rangesOf(sel)
  for (const range of all ? [...areas, main] : []) {
    const isFormula = text.startsWith('=')
    const first = isFormula ? moveFormula(text, range.top - active.r, range.left - active.c) : text
    ctl.recordStep({ kind: 'enter', text: first, all: true }, range)
  }
}
