// Sorting: the rows of a list put in order, or those that repeat an earlier one removed.

import { inRange, key } from '../address'
import { cellLooks } from '../cellLook'
import type { Evaluator } from '../evaluator'
import { rewriteFormulas } from '../positions'
import type { CellRange, CellRecord, CellValue, Color } from '../records'
import { rewriteRefs } from '../references'
import { filledIn } from '../regions'
import { FORMULA_STEP, finish, part, STEP, type Steps, sortSteps } from '../slices'
import { textKey } from '../text/sameText'
import { ordered } from '../together/carried'
import { compare, toText } from '../values'
import { clean, type MovedCells, type Sheet, type Workbook } from '../workbook'
import { type Block, type ClosedUp, closedUp, readBlock } from './block'
import { followFirst } from './growth'
import { followOrder, type OrderMove } from './recordOrder'
import {
  type FirstInTime,
  type FirstKey,
  isTurnedBy,
  runningColumn,
  runningSide,
  tellsTime,
  withBeginnings,
  withOpening,
} from './runningColumns'

export interface SortKey {
  /** The sheet's column. */
  col: number
  desc?: boolean
  /** Sorts by colour: cells of this colour first, null standing for none. */
  color?: Color | null
  /** With `color`: the font colour rather than the fill. */
  font?: boolean
}

/** What is written where rows of a list change places; null where all is in order. */
export type SortPlan = {
  move: OrderMove
  writes: MovedCells
  /** The columns that go on from row to row, and so count anew in this order. */
  running: readonly number[]
  /** Those that count the other way from now on. */
  turned: readonly number[]
  /** Records go, and the others close up. */
  closesUp?: true
} | null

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
  const whole = yield* part(readBlock(sheet, rows), 0, 0.3)
  const closed = yield* part(closedUp(whole), 0.3, 0.4)
  const block = withBeginnings(closed, calc)
  const ranks: Float64Array[] = []
  for (const sortKey of keys) {
    const values = yield* part(sortValues(whole, calc, sortKey), 0.4, 0.4)
    ranks.push(yield* part(ranksOf(values, sortKey.desc ?? false), 0.4, 0.5))
  }
  const { filled } = closed
  const inOrder = sortSteps(Array.from(filled.keys()), (a, b) => {
    for (const rank of ranks)
      if (rank[filled[a]] !== rank[filled[b]]) return rank[filled[a]] - rank[filled[b]]
    return a - b
  })
  const firstInTime = timeOrder(block, keys[0])
  const sorted = withOpening(block, yield* part(inOrder, 0.5, 0.7), firstInTime)
  const order = aroundHidden(sheet, rows, filled, sorted)
  const sortedBy = keys.length
    ? {
        col: keys[0].color === undefined ? keys[0].col : undefined,
        groupOf: (record: number) => ranks[0][filled[record]],
      }
    : undefined
  return yield* part(writesOf(whole, order, firstInTime, { ...closed, block }, sortedBy), 0.7, 1)
}

/**
 * Rows that are hidden by hand, or with their group, stay where they are: others would be hidden in their place. What a
 * filter hides follows its record.
 */
function aroundHidden(
  sheet: Sheet,
  { top }: CellRange,
  filled: readonly number[],
  sorted: readonly number[],
): readonly number[] {
  if (!sheet.rows._map.size) return sorted
  const stays = (i: number) => filled[i] === i && !!sheet.rows.get(String(top + i))?.hidden
  const others = sorted.filter(i => !stays(i))
  let next = 0
  return sorted.map((_, i) => (stays(i) ? i : others[next++]))
}

/** Undefined where the records are not sorted by days or years. */
function timeOrder(block: Block, key: SortKey | undefined): FirstInTime {
  const { left, right } = block.range
  if (!key || key.color !== undefined || key.col < left || key.col > right) return
  if (tellsTime(block, key.col - left)) return key.desc ? 'bottom' : 'top'
}

export function reorderRows(
  book: Workbook,
  sheet: Sheet,
  range: CellRange,
  order: readonly number[],
): boolean {
  const block = finish(readBlock(sheet, range))
  const filled = Array.from(order.keys())
  return placeRows(book, finish(writesOf(block, order, undefined, { block, filled })))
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
    if (r % FORMULA_STEP === 0) yield
    const typed = column < 0 ? undefined : cells[(r - range.top) * width + column]
    if (look) {
      values.push(((font ? look(r, col).color : look(r, col).fill) ?? null) === color ? 0 : 1)
      continue
    }
    // Beside a formula of a file stands the result that the file had, which may be out of date.
    const value = typed?.v !== undefined && !typed.f ? typed.v : calc.value(sheet, r, col)
    // What shows nothing is blank, as it is to filters, whichever formula says so.
    values.push(value === '' ? null : value)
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

/**
 * At place i of the closed-up block goes the row that stands at place `closedOrder[i]`, and behind them go the empty ones;
 * formulas move with their row.
 */
function* writesOf(
  { sheet, range, width, keys, cells }: Block,
  closedOrder: readonly number[],
  firstInTime: FirstInTime,
  { block, filled }: Pick<ClosedUp, 'block' | 'filled'>,
  sortedBy?: FirstKey,
): Steps<SortPlan> {
  const columns = Array.from({ length: width }, (_, c) => c)
  const isTurned = columns.map(c => !!firstInTime && isTurnedBy(firstInTime, block, c))
  const hasTurned = isTurned.includes(true)
  const order = closedOrder.map(i => filled[i])
  const isFull = new Set(filled.length > range.bottom - range.top ? [] : filled)
  if (isFull.size) for (let i = 0; i <= range.bottom - range.top; i++) if (!isFull.has(i)) order.push(i)
  // Rows between the first and the last that move are written whole, so that other devices can tell
  // what the sort knew. What is in order already costs nothing.
  const firstMoved = order.findIndex((from, to) => from !== to)
  if (firstMoved < 0 && !hasTurned) return null
  const running = columns.map(c => runningColumn(block, c, isTurned[c], closedOrder, sortedBy))
  const places: number[] = new Array(order.length).fill(0)
  for (const [to, from] of order.entries()) places[from] = range.top + to
  const placed = (cell: CellRecord, from: number, to: number) =>
    ordered(cell, sheet, range, range.top + from, range.top + to, row => places[row - range.top], false)
  /** A record that stays where it is may name one that does not. */
  const follows = (i: number) =>
    columns.some(c => {
      const cell = cells[i * width + c]
      return !!cell?.f && !running[c] && placed(cell, i, i) !== cell
    })
  let [first, last] = hasTurned
    ? [0, order.length - 1]
    : [firstMoved, order.findLastIndex((from, to) => from !== to)]
  for (let i = 0; i < first; i++) {
    if (i % FORMULA_STEP === 0) yield
    if (follows(i)) first = i
  }
  for (let i = order.length - 1; i > last; i--) {
    if (i % FORMULA_STEP === 0) yield
    if (follows(i)) last = i
  }
  const move: OrderMove = {
    kind: 'order',
    range: { ...range, top: range.top + first, bottom: range.top + last },
    order: order.slice(first, last + 1).map(from => from - first),
  }
  const writes = { sheet, keys: [], records: [], from: [] } as MovedCells
  const keyAt = (i: number, c: number) => (keys[i * width + c] ??= key(range.top + i, range.left + c))
  for (let to = first; to <= last; to++) {
    if (to % 64 === 0) yield (to - first) / (last - first)
    const from = order[to]
    for (let c = 0; c < width; c++) {
      const cell = cells[from * width + c]
      const there = cells[to * width + c]
      const content = to < filled.length ? running[c]?.(to, closedOrder[to]) : undefined
      if (!cell && !there && !content?.f) continue
      writes.keys.push(keyAt(to, c))
      writes.from.push(keyAt(from, c))
      if (content) {
        const { f: _f, v: _v, ...rest } = cell ?? there ?? {}
        writes.records.push(clean({ ...rest, ...content }))
      } else writes.records.push(cell ? placed(cell, from, to) : null)
    }
  }
  const inSheet = (isMeant: (c: number) => boolean) => columns.filter(isMeant).map(c => range.left + c)
  return { move, writes, running: inSheet(c => !!running[c]), turned: inSheet(c => isTurned[c]) }
}

/** The range from its first row that holds anything to its last. */
function filledPart(sheet: Sheet, range: CellRange): CellRange {
  let { top, bottom } = range
  const isEmpty = (r: number) => !filledIn(sheet, { ...range, top: r, bottom: r }).length
  while (top < bottom && isEmpty(top)) top++
  while (bottom > top && isEmpty(bottom)) bottom--
  return { ...range, top, bottom }
}

/** Puts the rows in their new order. False when the guard refuses a cell. */
export const placeRows = (book: Workbook, plan: SortPlan): boolean =>
  !plan ||
  book.transact(() => {
    const { move, writes } = plan
    const { sheet } = writes
    const before = filledPart(sheet, move.range)
    if (!reorder(book, sheet, move, writes)) return false
    if (plan.closesUp) followHiding(sheet, move)
    const after = filledPart(sheet, move.range)
    // Rows that were begun above the first record hold records now, as if these had been typed there.
    if (after.top < before.top) followFirst(book, sheet, before, after.top)
    followEnds(book, plan, before, after)
    return true
  })

/**
 * Whoever names the closing balance from without, as the next month does, finds it where its column ends now: it may count the
 * other way, and empty rows went behind it.
 */
function followEnds(
  book: Workbook,
  { writes: { sheet }, running, turned }: NonNullable<SortPlan>,
  before: CellRange,
  after: CellRange,
): void {
  const isSame = before.top === after.top && before.bottom === after.bottom
  if (!running.length || (isSame && !turned.length)) return
  const follow = (formula: string, here: Sheet | null) =>
    rewriteRefs(formula, reference => {
      const { context = [], range } = reference
      const { top, bottom, left, right } = range
      const on = context.length ? context.length === 1 && book.sheetByName(context[0]) : here
      const isEnd = top === bottom && (top === before.top || top === before.bottom)
      if (on !== sheet || !isEnd || typeof left !== 'number' || left !== right || !running.includes(left))
        return reference
      const isLast = (top === before.bottom) !== turned.includes(left)
      const end = isLast ? after.bottom : after.top
      return { ...reference, range: { ...range, top: end, bottom: end } }
    })
  rewriteFormulas(book, follow, (on, r, c) => on === sheet && inRange(after, r, c))
}

/** Records that were hidden by hand, or with their group, are so where they stand now, and no others in their place. */
function followHiding(sheet: Sheet, { range: { top, bottom }, order }: OrderMove): void {
  if (!sheet.rows._map.size) return
  const lines = Array.from({ length: bottom - top + 1 }, (_, i) => sheet.rows.get(String(top + i)))
  for (const [to, line] of lines.entries()) {
    const { hidden, lvl } = lines[order[to]] ?? {}
    if (line?.hidden === hidden && line?.lvl === lvl) continue
    const { hidden: _hidden, lvl: _lvl, ...rest } = line ?? {}
    const next = { ...rest, ...(hidden && { hidden }), ...(lvl && { lvl }) }
    if (Object.keys(next).length) sheet.rows.set(String(top + to), next)
    else sheet.rows.delete(String(top + to))
  }
}

/** Writes the cells of the new order, with what is tied to them. False when the guard refuses a cell. */
function reorder(book: Workbook, sheet: Sheet, move: OrderMove, writes: MovedCells): boolean {
  return book.moving(sheet, move, () => {
    if (!book.setCells(writes)) return false
    followOrder(book, sheet, move)
    return true
  })
}

/**
 * The records without those that repeat an earlier one, in all columns or in those between `left` and `right`. `hidden` ones
 * and empty rows are neither compared nor removed.
 */
export function* planUnique(
  sheet: Sheet,
  calc: Evaluator,
  range: CellRange,
  header: boolean,
  { left, right }: Pick<CellRange, 'left' | 'right'> = range,
  hidden?: ReadonlySet<number>,
): Steps<{ removed: number; plan: SortPlan }> {
  const top = header ? range.top + 1 : range.top
  const count = range.bottom - top + 1
  const seen = new Map<string, number>()
  /** The rows that go, each with the one that it repeats. */
  const repeated = new Map<number, number>()
  const kept: number[] = []
  for (let r = top; r <= range.bottom; r++) {
    if (r % 64 === 0) yield (r - top) / count / 2
    if (hidden?.has(r) || !filledIn(sheet, { ...range, top: r, bottom: r }).length) {
      kept.push(r)
      continue
    }
    const texts: string[] = []
    for (let c = left; c <= right; c++) texts.push(textKey(toText(calc.value(sheet, r, c))))
    const k = texts.join('\0')
    const earlier = seen.get(k)
    if (earlier === undefined) {
      kept.push(r)
      seen.set(k, r)
    } else repeated.set(r, earlier)
  }
  const removed = count - kept.length
  if (removed <= 0) return { removed: 0, plan: null }
  return { removed, plan: yield* part(planKept(sheet, { ...range, top }, kept, repeated), 0.5, 1) }
}

/** Closes up these rows of the block, with their formulas, and empties the rest. False when the guard refuses a cell. */
export const keepRows = (book: Workbook, sheet: Sheet, range: CellRange, kept: readonly number[]): boolean =>
  placeRows(book, finish(planKept(sheet, range, kept)))

/** Whoever named a row that goes means the one that it has repeated. */
function* planKept(
  sheet: Sheet,
  range: CellRange,
  kept: readonly number[],
  repeated?: ReadonlyMap<number, number>,
): Steps<SortPlan> {
  const { top, bottom, left } = range
  const block = yield* part(readBlock(sheet, range), 0, 0)
  const countsOn = Array.from({ length: block.width }, (_, c) => !!runningSide(block, c))
  const writes = { sheet, keys: [], records: [], from: [] } as MovedCells
  const placeOf = (row: number) => places.get(repeated?.get(row) ?? row)
  const places = new Map(kept.map((from, i) => [from, top + i]))
  for (let r = top; r <= bottom; r++) {
    if (r % 64 === 0) yield (r - top) / (bottom - top + 1)
    const from = kept[r - top]
    for (let c = range.left; c <= range.right; c++) {
      const cell = from === undefined ? undefined : sheet.cell(from, c)
      const k = key(r, c)
      if (!cell && !sheet.cells.has(k)) continue
      const record = cell ? ordered(cell, sheet, range, from, r, placeOf, countsOn[c - left]) : null
      if (from === r && record === cell) continue
      writes.keys.push(k)
      writes.records.push(record)
      writes.from.push(cell ? key(from, c) : k)
    }
  }
  return {
    move: { kind: 'order', range, order: kept.map(r => r - top) },
    writes,
    running: [],
    turned: [],
    closesUp: true,
  }
}
