// Sorting: the rows of a list put in order, or those that repeat an earlier one removed.

import { cellCount, inRange, key, unkey } from '../address'
import { beginningFormula } from '../beginning'
import { cellLooks } from '../cellLook'
import type { Evaluator } from '../evaluator'
import type { CellKey, CellRange, CellRecord, CellValue, Color } from '../records'
import { mirrorFormula, neighboursRead, orderFormula, rewriteRefs } from '../references'
import { isFilled } from '../regions'
import { finish, part, STEP, type Steps, sortSteps } from '../slices'
import { formatOf } from '../text/cellText'
import { showsDate } from '../text/formatCodes'
import { recordIn } from '../together/renewal'
import { compare, toText } from '../values'
import { clean, type MovedCells, type Sheet, type Workbook } from '../workbook'
import { followOrder, type OrderMove } from './recordOrder'

export interface SortKey {
  /** The sheet's column. */
  col: number
  desc?: boolean
  /** Sorts by colour: cells of this colour first, null standing for none. */
  color?: Color | null
  /** With `color`: the font colour rather than the fill. */
  font?: boolean
}

/** The cells of a block row by row; a hundred thousand rows pass here, so each is read, and its key written, once. */
interface Block {
  sheet: Sheet
  range: CellRange
  width: number
  /** Of the filled places. */
  keys: (CellKey | undefined)[]
  cells: (CellRecord | undefined)[]
}

/** What is written where rows of a list change places; null where all is in order. */
export type SortPlan = {
  move: OrderMove
  writes: MovedCells
  /** A column goes on from row to row, and so counts anew in this order. */
  countsAnew: boolean
} | null

function* readBlock(sheet: Sheet, range: CellRange): Steps<Block> {
  const width = range.right - range.left + 1
  const size = Math.max(0, cellCount(range))
  const keys: Block['keys'] = new Array(size).fill(undefined)
  const cells: Block['cells'] = new Array(size).fill(undefined)
  const entries = sheet.cells._map
  // Whichever is shorter is walked: the block, or the sheet's cells.
  if (size > entries.size / 4) {
    let read = 0
    for (const [k, item] of entries) {
      if (++read % STEP === 0) yield read / entries.size
      const [r, c] = unkey(k)
      if (item.deleted || !inRange(range, r, c)) continue
      const at = (r - range.top) * width + c - range.left
      keys[at] = k
      cells[at] = recordIn(item)
    }
  } else {
    for (let at = 0; at < size; at++) {
      if (at % STEP === 0) yield at / size
      cells[at] = sheet.cell(range.top + Math.floor(at / width), range.left + (at % width))
    }
  }
  return { sheet, range, width, keys, cells }
}

/** Whether every row is merged like the others: only then can rows trade places. */
export function isMergedAlike(sheet: Sheet, rows: CellRange): boolean {
  const counts = new Map<string, number>()
  for (const { top, left, bottom, right } of sheet.mergesIn(rows)) {
    if (top < bottom) return false
    const columns = `${left}:${right}`
    counts.set(columns, (counts.get(columns) ?? 0) + 1)
  }
  return [...counts.values()].every(count => count === rows.bottom - rows.top + 1)
}

/** The reading half of a sort: it takes the longest, and can be given up. */
export function* planSort(
  sheet: Sheet,
  calc: Evaluator,
  range: CellRange,
  keys: readonly SortKey[],
  header: boolean,
): Steps<SortPlan> {
  const rows = { ...range, top: header ? range.top + 1 : range.top }
  const block = withBeginnings(yield* part(readBlock(sheet, rows), 0, 0.4), calc)
  const ranks: Float64Array[] = []
  for (const sortKey of keys) {
    const values = yield* part(sortValues(block, calc, sortKey), 0.4, 0.4)
    ranks.push(yield* part(ranksOf(values, sortKey.desc ?? false), 0.4, 0.5))
  }
  const places = Array.from({ length: Math.max(0, rows.bottom - rows.top + 1) }, (_, i) => i)
  const inOrder = sortSteps(places, (a, b) => {
    for (const rank of ranks) if (rank[a] !== rank[b]) return rank[a] - rank[b]
    return a - b
  })
  const firstInTime = timeOrder(block, keys[0])
  const order = withOpening(block, yield* part(inOrder, 0.5, 0.7), firstInTime)
  return yield* part(writesOf(block, order, firstInTime), 0.7, 1)
}

/** The record with the opening balance stays where the balance begins, whatever the others are sorted by. */
function withOpening(block: Block, order: readonly number[], firstInTime: FirstInTime): readonly number[] {
  const columns = Array.from({ length: block.width }, (_, c) => c)
  const starts = columns.filter(c => countsRecords(block, c)).map(c => startOf(block, c))
  const opening = starts.find(start => start !== null)
  if (opening === undefined || opening === null) return order
  const others = order.filter(from => from !== opening)
  const isLast = firstInTime ? firstInTime === 'bottom' : opening > 0
  return isLast ? [...others, opening] : [opening, ...others]
}

/** The first balance of a statement, typed in the line of its record, counts like all others. */
function withBeginnings(block: Block, calc: Evaluator): Block {
  const { sheet, range, width } = block
  let { cells } = block
  for (let c = 0; c < width; c++) {
    const begun = countsRecords(block, c) ? typedEnd(block, c) : null
    if (!begun?.isRecord) continue
    const { at, next } = begun
    const f = beginningFormula(sheet, calc, range.left + c, range.top + at, range.top + next)
    if (!f) continue
    const { v: _, ...cell } = cells[at * width + c]!
    cells = cells.with(at * width + c, { ...cell, f })
  }
  return { ...block, cells }
}

/** Which record comes first in time. */
type FirstInTime = 'top' | 'bottom' | undefined

/** Undefined where the records are not sorted by days. */
function timeOrder({ range, width, cells }: Block, key: SortKey | undefined): FirstInTime {
  if (!key || key.color !== undefined || key.col < range.left || key.col > range.right) return
  const column: CellRecord[] = []
  for (let i = key.col - range.left; i < cells.length && column.length < SAMPLE; i += width)
    if (isFilled(cells[i])) column.push(cells[i]!)
  const days = column.filter(cell => typeof cell.v !== 'string' && showsDate(formatOf(cell) ?? ''))
  if (2 * days.length > column.length) return key.desc ? 'bottom' : 'top'
}

export function reorderRows(
  book: Workbook,
  sheet: Sheet,
  range: CellRange,
  order: readonly number[],
): boolean {
  return placeRows(book, finish(writesOf(finish(readBlock(sheet, range)), order)))
}

function* sortValues(
  { sheet, range, width, cells }: Block,
  calc: Evaluator,
  key: SortKey,
): Steps<CellValue[]> {
  const { col, color, font } = key
  const values: CellValue[] = []
  const look = color === undefined ? null : cellLooks(sheet, calc)
  const column = col >= range.left && col <= range.right ? col - range.left : -1
  for (let r = range.top; r <= range.bottom; r++) {
    if (r % STEP === 0) yield
    const typed = column < 0 ? undefined : cells[(r - range.top) * width + column]
    if (look) values.push(((font ? look(r, col).color : look(r, col).fill) ?? null) === color ? 0 : 1)
    else if (typed?.v !== undefined) values.push(typed.v)
    else values.push(calc.value(sheet, r, col))
  }
  return values
}

/** Each value's place among all, the same for values that do not decide. Blanks come last in both directions. */
function* ranksOf(values: readonly CellValue[], desc: boolean): Steps<Float64Array> {
  const sign = desc ? -1 : 1
  const ranks = new Float64Array(values.length).fill(Number.POSITIVE_INFINITY)
  if (values.every(value => typeof value === 'number' || value === null)) {
    values.forEach((value, i) => {
      if (value !== null) ranks[i] = sign * (value as number)
    })
    return ranks
  }
  const places = new Map<CellValue, number>()
  for (let i = 0; i < values.length; i++) {
    if (i % STEP === 0) yield
    if (values[i] !== null) places.set(values[i], 0)
  }
  const distinct = yield* sortSteps([...places.keys()], (a, b) => compare(a, b) || 0)
  for (let i = 0, place = 0; i < distinct.length; i++) {
    if (i % STEP === 0) yield
    if (i && compare(distinct[i - 1], distinct[i]) < 0) place++
    places.set(distinct[i], place)
  }
  for (let i = 0; i < values.length; i++) {
    if (i % STEP === 0) yield
    if (values[i] !== null) ranks[i] = sign * places.get(values[i])!
  }
  return ranks
}

/** At place i of the block goes the row that stands at place `order[i]`; formulas move with their row. */
function* writesOf(block: Block, order: readonly number[], firstInTime?: FirstInTime): Steps<SortPlan> {
  const { sheet, range, width, keys, cells } = block
  const columns = Array.from({ length: width }, (_, c) => c)
  const turned = new Set(firstInTime && columns.filter(c => isTurned(block, c, firstInTime)))
  // Rows between the first and the last that move are written whole, so that other devices can tell
  // what the sort knew. What is in order already costs nothing.
  const first = turned.size ? 0 : order.findIndex((from, to) => from !== to)
  if (first < 0) return null
  const last = turned.size ? order.length - 1 : order.findLastIndex((from, to) => from !== to)
  const move: OrderMove = {
    kind: 'order',
    range: { ...range, top: range.top + first, bottom: range.top + last },
    order: order.slice(first, last + 1).map(from => from - first),
  }
  const writes = { sheet, keys: [], records: [], from: [] } as MovedCells
  const isCounted = columns.map(c => !countsRecords(block, c) && startOf(block, c) !== null)
  const isRunning = columns.map(c => isCounted[c] || turned.has(c) || runsOn(block, c, first, last))
  /** What a running column has in a row, whatever record comes to stand there. */
  const runningAt = (to: number, c: number): Pick<CellRecord, 'f' | 'v'> => {
    const { f, v } = cells[(turned.has(c) ? last - to : to) * width + c] ?? {}
    if (isCounted[c]) return { f, v }
    return { f: f && turned.has(c) ? mirrorFormula(f, sheet.name, range) : f }
  }
  const keyAt = (i: number, c: number) => (keys[i * width + c] ??= key(range.top + i, range.left + c))
  for (let to = first; to <= last; to++) {
    if (to % 64 === 0) yield (to - first) / (last - first)
    const from = order[to]
    for (let c = 0; c < width; c++) {
      const cell = cells[from * width + c]
      const there = cells[to * width + c]
      if (!cell && !there) continue
      const record = isRunning[c]
        ? clean({ ...(cell ?? there), ...runningAt(to, c) })
        : moved(cell, sheet, move.range, range.top + from, range.top + to)
      writes.keys.push(keyAt(to, c))
      writes.records.push(record)
      writes.from.push(keyAt(from, c))
    }
  }
  return { move, writes, countsAnew: isRunning.includes(true) }
}

/** Formulas that tell what a column reckons. */
const SAMPLE = 5

/**
 * Whether a column goes on from row to row, as a running balance does. Its formulas belong to the rows and stay: the first
 * one, which has none above it, would else come to stand in the middle.
 */
function runsOn({ sheet, range, width, cells }: Block, c: number, first: number, last: number): boolean {
  let formulas = 0
  let running = 0
  for (let i = first; i <= last; i++) {
    const cell = cells[i * width + c]
    if (!isFilled(cell)) continue
    if (!cell!.f) return false
    if (formulas++ < SAMPLE && neighboursRead(cell!.f, sheet.name, range, range.top + i)) running++
  }
  return 2 * running > Math.min(formulas, SAMPLE)
}

/**
 * Whether a running column has to count the other way: a balance begins with the oldest record, which stands at the bottom
 * when the newest come first.
 */
function isTurned(block: Block, c: number, firstInTime: FirstInTime): boolean {
  const { sheet, range, width, cells } = block
  const last = range.bottom - range.top
  const isWhole = () => runsOn(block, c, 0, last) && cells.every((cell, i) => i % width !== c || cell?.f)
  if (!countsRecords(block, c) || (startOf(block, c) === null && !isWhole())) return false
  const sides = Array.from({ length: Math.min(SAMPLE, last + 1) }, (_, i) => {
    const { f } = cells[i * width + c]!
    return f ? neighboursRead(f, sheet.name, range, range.top + i) : null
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

/** Whether the second record's formula reads something of its own row. Numbers that only count on, 1, 2, 3, do not. */
function countsRecords({ range, width, cells }: Block, c: number): boolean {
  const f = cells[width + c]?.f
  return !!f && (f.includes(':') || ownColumns(f, range.top + 1).length > 0)
}

/**
 * The typed number that a column of formulas goes on from, which is its first or its last, and the formula beside it; and
 * whether its row has something of what they add: then it is a record like all others.
 */
function typedEnd(
  { sheet, range, width, cells }: Block,
  c: number,
): { at: number; next: number; isRecord: boolean } | null {
  const last = range.bottom - range.top
  const isStart = (i: number) => typeof cells[i * width + c]?.v === 'number' && !cells[i * width + c]!.f
  const at = isStart(0) ? 0 : last
  if (last < 2 || !isStart(at)) return null
  for (let i = 0; i <= last; i++) if (i !== at && !cells[i * width + c]?.f) return null
  const next = at ? at - 1 : 1
  const f = cells[next * width + c]!.f!
  const isListed = (col: number) => col >= range.left && col <= range.right
  const isRecord = ownColumns(f, range.top + next).some(
    col => isListed(col) && isFilled(cells[at * width + col - range.left]),
  )
  const side = neighboursRead(f, sheet.name, range, range.top + next)
  return side === (at ? 'below' : 'above') ? { at, next, isRecord } : null
}

/** The row of the opening balance that a column of formulas goes on from. */
function startOf(block: Block, c: number): number | null {
  const end = typedEnd(block, c)
  return end && !end.isRecord ? end.at : null
}

/** Puts the rows in their new order. False when the guard refuses a cell. */
export const placeRows = (book: Workbook, plan: SortPlan): boolean =>
  !plan || reorder(book, plan.writes.sheet, plan.move, plan.writes)

/** Writes the cells of the new order, with what is tied to them. False when the guard refuses a cell. */
function reorder(book: Workbook, sheet: Sheet, move: OrderMove, writes: MovedCells): boolean {
  return book.moving(sheet, move, () => {
    if (!book.setCells(writes)) return false
    followOrder(book, sheet, move)
    return true
  })
}

function moved(
  cell: CellRecord | undefined,
  sheet: Sheet,
  list: CellRange,
  from: number,
  to: number,
): CellRecord | null {
  if (!cell) return null
  return cell.f ? { ...cell, f: orderFormula(cell.f, sheet.name, list, from, to) } : cell
}

/** The records without those that repeat an earlier one, in all columns or in those between `left` and `right`. */
export function* planUnique(
  sheet: Sheet,
  calc: Evaluator,
  range: CellRange,
  header: boolean,
  { left, right }: Pick<CellRange, 'left' | 'right'> = range,
): Steps<{ removed: number; plan: SortPlan }> {
  const top = header ? range.top + 1 : range.top
  const count = range.bottom - top + 1
  const seen = new Set<string>()
  const kept: number[] = []
  for (let r = top; r <= range.bottom; r++) {
    if (r % 64 === 0) yield (r - top) / count / 2
    const texts: string[] = []
    for (let c = left; c <= right; c++) texts.push(toText(calc.value(sheet, r, c)).toLowerCase())
    const k = texts.join('\0')
    if (!seen.has(k)) kept.push(r)
    seen.add(k)
  }
  const removed = count - kept.length
  if (removed <= 0) return { removed: 0, plan: null }
  return { removed, plan: yield* part(planKept(sheet, { ...range, top }, kept), 0.5, 1) }
}

/** Closes up these rows of the block, with their formulas, and empties the rest. False when the guard refuses a cell. */
export const keepRows = (book: Workbook, sheet: Sheet, range: CellRange, kept: readonly number[]): boolean =>
  placeRows(book, finish(planKept(sheet, range, kept)))

function* planKept(sheet: Sheet, range: CellRange, kept: readonly number[]): Steps<SortPlan> {
  const { top, bottom } = range
  const writes = { sheet, keys: [], records: [], from: [] } as MovedCells
  for (let r = top; r <= bottom; r++) {
    if (r % 64 === 0) yield (r - top) / (bottom - top + 1)
    const from = kept[r - top]
    if (from === r) continue
    for (let c = range.left; c <= range.right; c++) {
      const cell = from === undefined ? undefined : sheet.cell(from, c)
      const k = key(r, c)
      if (!cell && !sheet.cells.has(k)) continue
      writes.keys.push(k)
      writes.records.push(moved(cell, sheet, range, from, r))
      writes.from.push(cell ? key(from, c) : k)
    }
  }
  return { move: { kind: 'order', range, order: kept.map(r => r - top) }, writes, countsAnew: false }
}
