// Running columns: those that go on from row to row, as a balance does. They belong to the rows and not to the records: a sort
// leaves them where they are, and they count the records in their new order. All others belong to the records, and their formulas
// go on reading the same ones. `runningSide` tells which is which, once for each column.
//
// A balance begins with the oldest record. Where the newest come first, that one stands at the bottom, and the formulas have to
// count the other way. A typed number at its beginning is the opening balance, whose row stays there; in the line of a record
// it becomes a formula like all others. One that is typed further on, as a balance that was counted, goes with its record.
// Where the column begins anew with each group of what the list is sorted by, it does so in the new order.

import { beginningFormula } from '../beginning'
import type { Evaluator } from '../evaluator'
import type { CellRange, CellRecord } from '../records'
import { mirrorFormula, neighboursRead, orderFormula, readsAnyOf, rewriteRefs } from '../references'
import { isFilled } from '../regions'
import { finish } from '../slices'
import { showsDay } from '../text/cellText'
import type { Sheet } from '../workbook'
import { type Block, type ClosedUp, columnIn, readBlock, TELLING } from './block'

/** Which record comes first in time. */
export type FirstInTime = 'top' | 'bottom' | undefined

/** What a list is sorted by first: the sheet's column, undefined for colours, and the group of each record. */
export interface FirstKey {
  col?: number
  groupOf: (record: number) => number
}

const isTyped = (cell: CellRecord | undefined) => isFilled(cell) && !cell!.f

/**
 * What stands in a row of a running column once the record of row `from` has come there; null for a column that goes with its
 * records. `isTurned` says that it counts the other way from now on.
 */
export function runningColumn(
  block: Block,
  c: number,
  isTurned: boolean,
  order: readonly number[],
  sortedBy?: FirstKey,
): ((row: number, from: number) => Pick<CellRecord, 'f' | 'v'>) | null {
  const { sheet, range } = block
  const side = runningSide(block, c, order, sortedBy?.col)
  if (!side) return null
  const column = columnIn(block, c)
  const start = side === 'below' ? column.length - 1 : 0
  const turnedRow = (row: number) => (isTurned ? column.length - 1 - row : row)
  const begins = (i: number) =>
    isTyped(column[i]) || (!!column[i]?.f && !neighboursRead(column[i]!.f!, sheet.name, range, range.top + i))
  // What it begins with stays there, unless the record that comes has a beginning of its own, as the first of a group.
  const top = order[turnedRow(start)]
  const hasOwn = top !== start && isFilled(column[start]) && begins(top)
  const isAmong = (row: number) => (hasOwn || row !== start) && isTyped(column[row])
  // A range down to the last record is a sum so far, and none of all.
  const beyond = { ...range, bottom: range.bottom + 1 }
  const placed = (from: number, to: number) =>
    orderFormula(column[from]!.f!, sheet.name, beyond, range.top + from, range.top + to)
  const forms: (string | undefined)[] = new Array(column.length).fill(undefined)
  const formAt = (i: number) => (forms[i] ??= formOf(column[i]?.f ?? '', range.top + i))
  /** Whether formulas of a form are copies of each other. */
  const isCopied = new Map<string, boolean>()
  /** A copy of the formula at `from`. Where the one that stood there is such, nothing has to be taken apart. */
  const formulaAt = (from: number, to: number) => {
    const [form, there] = [formAt(from), column[to]!.f]
    if (form !== formAt(to) || isCopied.get(form) === false) return placed(from, to)
    if (!isCopied.has(form) && from !== to) isCopied.set(form, placed(from, to) === there)
    return isCopied.get(form) ? there : placed(from, to)
  }
  /** Where each group begins, as seen from the column's beginning. */
  const firstsOf = (recordAt: (row: number) => number) => {
    const firsts = new Map<number, number>()
    for (let i = 0; i < column.length; i++) {
      const row = side === 'below' ? start - i : i
      const group = sortedBy?.groupOf(recordAt(row)) ?? 0
      if (!firsts.has(group)) firsts.set(group, row)
    }
    return new Set(firsts.values())
  }
  const goesOn = (f: string, i: number) => i !== start && neighboursRead(f, sheet.name, range, range.top + i)
  const next = column.findIndex((cell, i) => cell?.f && goesOn(cell.f, i))
  const groups = firstsOf(row => row)
  const isGrouped =
    !!column[start]?.f &&
    formAt(next) !== formAt(start) &&
    column.every((_, i) => groups.has(i) === (formAt(i) === formAt(start)))
  const begun = isGrouped ? groups : new Set(hasOwn ? [] : [start])
  const beginnings = isGrouped ? firstsOf(row => order[turnedRow(row)]) : begun
  return (row, from) => {
    if (isAmong(from)) return { v: column[from]!.v }
    const to = turnedRow(row)
    const isKept = to === start ? !hasOwn : !isFilled(column[to])
    // A record's own formula, as in a copy. One that has none, or began its group, goes on as the others do.
    const source = beginnings.has(to) ? start : !begun.has(from) && column[from]?.f ? from : next
    const kept = isKept ? column[to] : undefined
    const written = isKept ? kept?.f : formulaAt(source, to)
    const f = isTurned && written ? mirrorFormula(written, sheet.name, range) : written
    return kept?.v === undefined ? { f } : { f, v: kept.v }
  }
}

/** The formula with its rows counted from its own. Sheets and functions may have numbers in their names. */
export const formOf = (formula: string, row: number): string =>
  formula.replace(/(?<=[a-z])\d+(?![\w(!'])/gi, number => `${Number(number) - row}`)

/**
 * The side from which a column goes on from row to row, as a running balance does: its formulas read the row beside theirs, but
 * for the one that it begins with, and numbers that were typed over a few. Null for one that belongs to its records. So do days
 * and years that count on, and numbers by which the list is sorted.
 */
export function runningSide(
  block: Block,
  c: number,
  order?: readonly number[],
  sortedBy?: number,
): 'above' | 'below' | null {
  const { sheet, range } = block
  if (!block.formulas.has(c)) return null
  const column = columnIn(block, c)
  const told: { i: number; side: 'above' | 'below' | null }[] = []
  for (let i = 0; i < column.length && told.length < TELLING; i++) {
    const f = column[i]?.f
    if (f) told.push({ i, side: neighboursRead(f, sheet.name, range, range.top + i) })
  }
  const running = told.filter(({ side }) => side)
  if (!running.length) return null
  const [{ side }] = running
  // The one that it begins with has none before it, and tells nothing of the others.
  const beginning = side === 'below' ? column.length - 1 : 0
  const others = told.filter(({ i, side }) => side || i !== beginning)
  if (2 * running.length <= others.length || tellsTime(block, c)) return null
  const moves = (cell: CellRecord | undefined, i: number) => isTyped(cell) && order?.[i] !== i
  if (!isCalculated(column) && column.some(moves)) return null
  return sortedBy === range.left + c && !countsRecords(block, c) ? null : side
}

/** Whether formulas fill a column, but for numbers that were typed over a few, as a balance that was counted. */
const isCalculated = (column: Block['cells']): boolean =>
  column.filter(isTyped).length < column.filter(cell => cell?.f).length

/** Whether a column says when its records were: its days, or its years, each of them once. */
export function tellsTime(block: Block, c: number): boolean {
  const column = columnIn(block, c).filter(isFilled) as CellRecord[]
  const telling = column.slice(0, TELLING)
  if (2 * telling.filter(showsDay).length > telling.length) return true
  const typed = column.filter(isTyped).map(({ v }) => v)
  const years = new Set(typed.filter(v => Number.isInteger(v) && Number(v) >= 1900 && Number(v) <= 2100))
  if (!typed.length || years.size < typed.length || countsRecords(block, c)) return false
  const numbers = [...years].map(Number)
  return Math.max(...numbers) - Math.min(...numbers) < numbers.length
}

/**
 * Whether a running column has to count the other way: a balance begins with the oldest record, which stands at the bottom
 * when the newest come first.
 */
export function isTurnedBy(firstInTime: FirstInTime, block: Block, c: number): boolean {
  const column = columnIn(block, c)
  return (
    runningSide(block, c) === (firstInTime === 'bottom' ? 'above' : 'below') &&
    countsRecords(block, c) &&
    // The first one has none before it: there, a difference is left out.
    column.slice(1, -1).every(isFilled)
  )
}

/** The other columns of the list that a formula reads, but for cells that are the same for all. */
function columnsRead(formula: string, { range }: Block, c: number): number[] {
  const columns: number[] = []
  rewriteRefs(formula, reference => {
    const { left, right, $top, $bottom } = reference.range
    const last = Math.min(right ?? range.right, range.right)
    for (let col = Math.max(left ?? range.left, range.left); col <= last; col++)
      if (col !== range.left + c && !($top && $bottom)) columns.push(col - range.left)
    return reference
  })
  return columns
}

/** Whether the formulas of a column read others. Numbers that only count on, 1, 2, 3, do not. */
function countsRecords(block: Block, c: number): boolean {
  const f = columnIn(block, c).find((cell, i) => i && cell?.f)?.f
  return !!f && columnsRead(f, block, c).length > 0
}

/** Whether a formula reads nothing of the list, as that of a balance brought forward from another sheet. */
function comesFromElsewhere(formula: string, { sheet, range }: Block): boolean {
  let readsList = false
  rewriteRefs(formula, reference => {
    readsList ||= readsAnyOf(reference, sheet.name, range)
    return reference
  })
  return !readsList
}

/**
 * The number that a column of formulas goes on from, typed or brought forward, which is its first or its last, and the
 * formula beside it; whether its row has something of what they add: then it is a record like all others; and whether no
 * other row has a typed number alone.
 */
function beginningEnd(
  block: Block,
  c: number,
): { at: number; next: number; isRecord: boolean; isOnly: boolean } | null {
  const { sheet, range, width, cells } = block
  if (!block.formulas.has(c)) return null
  const column = columnIn(block, c)
  const last = column.length - 1
  const isStart = (i: number) => {
    const { f, v } = column[i] ?? {}
    return f ? comesFromElsewhere(f, block) : typeof v === 'number'
  }
  const at = isStart(0) ? 0 : last
  if (last < 2 || !isStart(at) || !column.every(isFilled) || !isCalculated(column)) return null
  const next = at ? at - 1 : 1
  const f = column[next]!.f ?? ''
  const counted = columnsRead(f, block, c)
  if (!counted.length || neighboursRead(f, sheet.name, range, range.top + next) !== (at ? 'below' : 'above'))
    return null
  const isRecord = (i: number) => counted.some(col => isFilled(cells[i * width + col]))
  const isOnly = column.every((cell, i) => i === at || !isTyped(cell) || isRecord(i))
  return { at, next, isRecord: isRecord(at), isOnly }
}

/** The row of the opening balance that a column of formulas goes on from. Of several, each goes with those it was for. */
function startOf(block: Block, c: number): number | null {
  const end = beginningEnd(block, c)
  return end && !end.isRecord && end.isOnly ? end.at : null
}

/** Whether the first of these records is no more than the opening balance that the others go on from. */
export function isOpening(sheet: Sheet, records: CellRange): boolean {
  const bottom = Math.min(records.bottom, records.top + 2)
  const block = finish(readBlock(sheet, { ...records, bottom }))
  return block.cells.slice(0, block.width).some((_, c) => startOf(block, c) === 0)
}

/** The record with the opening balance stays where the balance begins, whatever the others are sorted by. */
export function withOpening(
  block: Block,
  order: readonly number[],
  firstInTime: FirstInTime,
): readonly number[] {
  const starts = Array.from({ length: block.width }, (_, c) => startOf(block, c))
  const opening = starts.find(start => start !== null)
  if (opening === undefined || opening === null) return order
  const others = order.filter(from => from !== opening)
  const isLast = firstInTime ? firstInTime === 'bottom' : opening > 0
  return isLast ? [...others, opening] : [opening, ...others]
}

/** The first balance of a statement, typed in the line of its record, counts like all others. */
export function withBeginnings({ block, filled, closeUp }: ClosedUp, calc: Evaluator): Block {
  const { sheet, range, width } = block
  const rowOf = (i: number) => range.top + filled[i]
  let { cells } = block
  for (let c = 0; c < width; c++) {
    const begun = beginningEnd(block, c)
    if (!begun?.isRecord) continue
    const { at, next } = begun
    const f = beginningFormula(sheet, calc, range.left + c, rowOf(at), rowOf(next))
    if (!f) continue
    const { v: _, ...cell } = cells[at * width + c]!
    cells = cells.with(at * width + c, { ...cell, f: closeUp(f) })
  }
  return { ...block, cells }
}
