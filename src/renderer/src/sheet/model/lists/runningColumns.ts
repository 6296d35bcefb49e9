// Running columns: those that go on from row to row, as a balance does. They belong to the rows and not to the records: a sort
// leaves them where they are, and they count the records in their new order. `runningSide` tells which formulas do so.
//
// A balance begins with the oldest record. Where the newest come first, that one stands at the bottom, and the formulas have to
// count the other way. A typed number at its beginning is the opening balance, whose row stays there; in the line of a record
// it becomes a formula like all others. One that is typed further on, as a balance that was counted, goes with its record.

import { overlaps } from '../address'
import { beginningFormula } from '../beginning'
import type { Evaluator } from '../evaluator'
import { type CellRange, type CellRecord, MAX_COLS, MAX_ROWS } from '../records'
import { mirrorFormula, moveFormula, neighboursRead, rewriteRefs, runningSide } from '../references'
import { isFilled } from '../regions'
import { finish } from '../slices'
import type { Sheet } from '../workbook'
import { type Block, type ClosedUp, readBlock, TELLING } from './block'

/** Which record comes first in time. */
export type FirstInTime = 'top' | 'bottom' | undefined

/**
 * What stands in a row of a running column once the record of row `from` has come there; null for a column that goes with its
 * records. `isTurned` says that it counts the other way from now on.
 */
export function runningColumn(
  { block, filled }: Pick<ClosedUp, 'block' | 'filled'>,
  calc: Evaluator,
  c: number,
  isTurned: boolean,
  first: number,
  last: number,
): ((row: number, from: number) => Pick<CellRecord, 'f' | 'v'>) | null {
  const { sheet, range, width, cells } = block
  const at = (row: number) => cells[row * width + c]
  if (!isTurned && isNumbering(block, filled, calc, c))
    return row => {
      const { f, v } = at(row) ?? {}
      return { f, v }
    }
  if (!isTurned && !runsOn(block, c, first, last)) return null
  const end = range.bottom - range.top
  /** Where somebody has typed a number, the column goes on as beside it. */
  const formulaAt = (row: number): string | undefined => {
    if (!isTyped(at(row))) return at(row)?.f
    let near = row
    while (near < end && !at(near)?.f) near++
    while (near > 0 && !at(near)?.f) near--
    const f = at(near)?.f
    return f && moveFormula(f, row - near, 0)
  }
  return (row, from) => {
    if (isTyped(at(from))) return { v: at(from)!.v }
    const f = formulaAt(isTurned ? end - row : row)
    return { f: isTurned && f ? mirrorFormula(f, sheet.name, range) : f }
  }
}

const isTyped = (cell: CellRecord | undefined) => isFilled(cell) && !cell!.f

/** Whether formulas fill a part of a column, but for numbers that were typed over a few, as a balance that was counted. */
function isCalculated({ width, cells }: Block, c: number, first: number, last: number): boolean {
  let [typed, calculated] = [0, 0]
  for (let i = first; i <= last; i++) {
    const cell = cells[i * width + c]
    if (cell?.f) calculated++
    else if (isFilled(cell)) typed++
  }
  return typed < calculated
}

/**
 * Whether a column goes on from row to row, as a running balance does. Its formulas belong to the rows and stay: the first
 * one, which has none above it, would else come to stand in the middle.
 */
function runsOn(block: Block, c: number, first: number, last: number): boolean {
  const { sheet, range, width, cells } = block
  const told: { i: number; side: 'above' | 'below' | null }[] = []
  for (let i = first; i <= last && told.length < TELLING; i++) {
    const f = cells[i * width + c]?.f
    if (f) told.push({ i, side: runningSide(f, sheet.name, range, range.top + i) })
  }
  const running = told.filter(({ side }) => side)
  // The one that it begins with has none before it, and tells nothing of the others.
  const beginning = running[0]?.side === 'below' ? range.bottom - range.top : 0
  const others = told.filter(({ i, side }) => side || i !== beginning)
  return 2 * running.length > others.length && isCalculated(block, c, first, last)
}

/**
 * Whether formulas number the rows, 1, 2, 3, down the list or up. Such numbers are no record's. Days and years that count on in
 * the same way are.
 */
function isNumbering(
  { sheet, range, width, cells }: Block,
  filled: readonly number[],
  calc: Evaluator,
  c: number,
): boolean {
  const last = range.bottom - range.top
  const numberIn = (row: number) => calc.value(sheet, row, range.left + c)
  const isCounted = (first: number, step: 1 | -1) => {
    const f = cells[(first + step) * width + c]?.f
    const read = f ? neighboursRead(f, sheet.name, range, range.top + first + step) : null
    if (!read || read.isOwnToo || read.side !== (step > 0 ? 'above' : 'below')) return false
    const row = range.top + filled[first]
    const count = numberIn(row)
    if (typeof count !== 'number' || count < 1 || count > row + 1) return false
    // Where only some of the rows are sorted, the 1 stands before them.
    if (numberIn(row - step * (count - 1)) !== 1) return false
    return filled.every((_, i) => numberIn(range.top + filled[first + step * i]) === count + i)
  }
  return last > 0 && (isCounted(0, 1) || isCounted(last, -1))
}

/**
 * Whether a running column has to count the other way: a balance begins with the oldest record, which stands at the bottom
 * when the newest come first.
 */
export function isTurnedBy(firstInTime: FirstInTime, block: Block, c: number): boolean {
  const { sheet, range, width, cells } = block
  const last = range.bottom - range.top
  // The first one has none before it: there, a difference is left out.
  const isInside = (i: number) => i >= width && i < cells.length - width
  const isWhole = () =>
    runsOn(block, c, 0, last) && cells.every((cell, i) => i % width !== c || isFilled(cell) || !isInside(i))
  if (startOf(block, c) === null && !isWhole()) return false
  const sides = Array.from({ length: Math.min(TELLING, last + 1) }, (_, i) => {
    const f = cells[i * width + c]?.f
    return f ? runningSide(f, sheet.name, range, range.top + i) : null
  })
  const wrong = firstInTime === 'bottom' ? 'above' : 'below'
  return 2 * sides.filter(side => side === wrong).length > sides.filter(Boolean).length
}

/** The columns that a formula reads in its own row. */
function ownColumns(formula: string, r: number): number[] {
  const columns: number[] = []
  rewriteRefs(formula, reference => {
    const { top, bottom, left } = reference.range
    if (top === r && bottom === r && typeof left === 'number') columns.push(left)
    return reference
  })
  return columns
}

/** Whether a formula reads nothing of the list, as that of a balance brought forward from another sheet. */
function comesFromElsewhere(formula: string, { sheet, range }: Block): boolean {
  let readsList = false
  rewriteRefs(formula, reference => {
    const { context = [], range: read } = reference
    const [top, left] = [read.top ?? 0, read.left ?? 0]
    const [bottom, right] = [read.bottom ?? MAX_ROWS, read.right ?? MAX_COLS]
    const isHere = !context.length || context.some(name => name.toLowerCase() === sheet.name.toLowerCase())
    readsList ||= isHere && overlaps({ top, bottom, left, right }, range)
    return reference
  })
  return !readsList
}

/**
 * The number that a column of formulas goes on from, typed or brought forward, which is its first or its last, and the
 * formula beside it; and whether its row has something of what they add: then it is a record like all others.
 */
function beginningEnd(block: Block, c: number): { at: number; next: number; isRecord: boolean } | null {
  const { sheet, range, width, cells } = block
  const last = range.bottom - range.top
  const isStart = (i: number) => {
    const { f, v } = cells[i * width + c] ?? {}
    return f ? comesFromElsewhere(f, block) : typeof v === 'number'
  }
  const at = isStart(0) ? 0 : last
  if (last < 2 || !isStart(at)) return null
  for (let i = 0; i <= last; i++) if (!isFilled(cells[i * width + c])) return null
  const next = at ? at - 1 : 1
  const f = cells[next * width + c]!.f
  if (!f || !isCalculated(block, c, 0, last)) return null
  const isListed = (col: number) => col >= range.left && col <= range.right
  const isRecord = ownColumns(f, range.top + next).some(
    col => isListed(col) && isFilled(cells[at * width + col - range.left]),
  )
  const side = runningSide(f, sheet.name, range, range.top + next)
  return side === (at ? 'below' : 'above') ? { at, next, isRecord } : null
}

/** The row of the opening balance that a column of formulas goes on from. */
function startOf(block: Block, c: number): number | null {
  const end = beginningEnd(block, c)
  return end && !end.isRecord ? end.at : null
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
