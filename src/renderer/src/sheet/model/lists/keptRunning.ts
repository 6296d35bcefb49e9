// Kept running: a balance counts the records of its list as they stand, in their order. When a step is taken back, or two copies of a
// sheet become one, rows come or go where others have put the list in order or closed it up meanwhile, and what a formula had said at
// its place of then is true no more. So each running column (`runningColumns.ts`) goes on through the rows of now as it read before.

import { inRange, key, unkey } from '../address'
import { CellSet } from '../cellSet'
import { type CellKey, type CellRange, type CellRecord, MAX_ROWS } from '../records'
import {
  type FormulaReference,
  mirrorFormula,
  moveFormula,
  neighboursRead,
  rewriteRefs,
  shiftFormula,
  withOtherRow,
} from '../references'
import { currentRegion, isFilled, type StoredCell, storedIn } from '../regions'
import { scattered } from '../shift'
import { linesOf } from '../together/lines'
import { followAll, forward, inverse, type Move, type ShiftMove, traceAll } from '../together/moves'
import { writeUntyped } from '../together/untyped'
import type { Sheet } from '../workbook'
import { type Block, columnIn } from './block'
import { formOf, runningSide } from './runningColumns'

/** A formula and the row in which it stands. */
export interface Placed {
  r: number
  f: string
}

export interface RunningColumn {
  c: number
  /** Its list. */
  range: CellRange
  side: 'above' | 'below'
  /** One of those that go on from row to row. */
  usual: Placed
  /** What it begins with, where that reads otherwise; null where each group begins so. */
  start?: Placed | null
  /** Where all of these stand. */
  rows: readonly number[]
}

/** The cells of a sheet as they are, or as they were in a copy of it. */
interface Cells {
  get(k: CellKey): CellRecord | undefined
  entries(): Iterable<[string, CellRecord]>
}

const formAt = ({ r, f }: Placed): string => formOf(f, r)

function byForm(formulas: readonly Placed[]): Map<string, Placed[]> {
  const forms = new Map<string, Placed[]>()
  for (const each of formulas) {
    const alike = forms.get(formAt(each))
    if (alike) alike.push(each)
    else forms.set(formAt(each), [each])
  }
  return forms
}

/** The formula of a record as it reads in another row. */
const copiedTo = (row: number, { r, f }: Placed): string => moveFormula(f, row - r, 0)

/** Whether formulas say the same, whichever rows they name. One that has lost its cells may have named any. */
export function isSameColumn(one: string, other: string): boolean {
  const [columns, others] = [one, other].map(formula =>
    rewriteRefs(formula, ({ context = [], range }) => `_${context} ${range.left} ${range.right}_`),
  )
  const wordsOf = (text: string) => text.replace(/_[^_]* \d+ \d+_|#REF!/g, '_')
  return columns === others || (one.includes('#REF!') && wordsOf(columns) === wordsOf(others))
}

/** What a formula reads of its own row, by columns. */
function ownColumns({ r, f }: Placed): string {
  const columns: string[] = []
  rewriteRefs(f, reference => {
    const { top, bottom, left, right } = reference.range
    if (top === r && bottom === r) columns.push(`${left}:${right}`)
    return reference
  })
  return columns.join()
}

/** The columns in which a formula counts its own record. */
function countedIn({ r, f }: Placed): number[] {
  const columns: number[] = []
  rewriteRefs(f, reference => {
    const { top, bottom, left } = reference.range
    if (Number(top) <= r && Number(bottom) >= r) columns.push(Number(left))
    return reference
  })
  return columns
}

/** Whether a formula goes on from the one beside it, or sums up all records to its own: differences between records do neither. */
function carriesOn({ r, f }: Placed, c: number): boolean {
  let isOn = false
  rewriteRefs(f, reference => {
    const { top, bottom, left, right, $top, $bottom } = reference.range
    isOn ||= (left === c && right === c && top !== r) || (!$top !== !$bottom && (top === r || bottom === r))
    return reference
  })
  return isOn
}

/** The numbers that a formula has of its own. */
const numbersIn = ({ f }: Placed): string[] => rewriteRefs(f, () => '').match(/[\d.]*\d/g) ?? []

/**
 * Whether a column begins with this formula, or with an opening balance before it. Where a record without one comes first, or one whose
 * balance was typed, nothing tells which it was once the list has another order: such a column is left as it is.
 */
function isFirst(
  { range, width, cells }: Block,
  placed: Placed,
  usual: Placed,
  side: 'above' | 'below',
): boolean {
  const { r, f } = placed
  const before = side === 'above' ? r - 1 : r + 1
  const cellBefore = (c: number) => cells[(before - range.top) * width + c - range.left]
  // A typed balance becomes a formula with that number once its record goes elsewhere.
  const usualNumbers = numbersIn(usual)
  let isSure = numbersIn(placed).every(number => usualNumbers.includes(number))
  let isAlone = !f.includes('#REF!')
  rewriteRefs(f, reference => {
    const { top, bottom, left, $top, $bottom } = reference.range
    if (reference.context?.length || ($top && $bottom)) return reference
    isAlone &&= top === r && bottom === r
    isSure &&= !!$top || !!$bottom || [top, bottom].every(row => row === r || row === before)
    // Only a function passes over a heading.
    isSure &&= top !== before || f.includes('(') || typeof cellBefore(Number(left))?.v !== 'string'
    return reference
  })
  const isRecord = (c: number) => {
    const { f, v } = cellBefore(c) ?? {}
    return !!f || typeof v === 'number'
  }
  return isSure && (isAlone || !countedIn(placed).some(isRecord))
}

function runningIn(whole: Block, c: number): RunningColumn | null {
  const { name } = whole.sheet
  const { top, left } = whole.range
  const formulas = columnIn(whole, c).flatMap((cell, i): Placed[] =>
    cell?.f ? [{ r: top + i, f: cell.f }] : [],
  )
  const range = { ...whole.range, top: formulas[0].r }
  const side = runningSide({ ...whole, range, cells: whole.cells.slice((range.top - top) * whole.width) }, c)
  if (!side || formulas.length < 2) return null
  const forms = byForm(formulas)
  for (const all of [...forms.values()].sort((one, other) => other.length - one.length)) {
    // Where it begins, a sum so far reads one record alone.
    const usual = all.at(side === 'above' ? -1 : 0)!
    if (neighboursRead(usual.f, name, range, usual.r) !== side || !carriesOn(usual, left + c)) continue
    const first = side === 'above' ? all[0].r - 1 : all.at(-1)!.r + 1
    const beside = formulas.find(({ r }) => r === first)
    const start = beside && !neighboursRead(beside.f, name, range, first) ? beside : undefined
    const isSecond = !!start && !!ownColumns(start) && ownColumns(start) === ownColumns(usual)
    if (2 * all.length <= formulas.length - (start ? 1 : 0) || (all.length < 2 && !isSecond)) return null
    const isGrouped = !!start && forms.get(formAt(start))!.length > 1
    const beginning = start ?? (side === 'above' ? all[0] : all.at(-1)!)
    if (!countedIn(usual).length || !isFirst(whole, beginning, usual, side)) return null
    const rows = all.map(({ r }) => r)
    if (start && !isGrouped) rows.push(first)
    return { c: left + c, range, side, usual, start: isGrouped ? null : start, rows }
  }
  return null
}

/** The running columns of all lists on a sheet. */
export function runningColumns(sheet: Sheet, cells: Cells = sheet.cells): RunningColumn[] {
  const copy = { cell: (r, c) => cells.get(key(r, c)), peek: name => sheet.peek(name) } as Pick<
    Sheet,
    'cell' | 'peek'
  >
  const known = new CellSet()
  /** The list around a cell, with all its formulas. */
  const listAt = (k: CellKey): Block => {
    const range = currentRegion(copy, ...unkey(k))
    const formulas = new Set<number>()
    const all: Block['cells'] = []
    for (let r = range.top; r <= range.bottom; r++)
      for (let c = range.left; c <= range.right; c++) {
        const cell = copy.cell(r, c)
        if (cell?.f) {
          formulas.add(c - range.left)
          known.add(key(r, c))
        }
        all.push(cell)
      }
    return { sheet, range, width: range.right - range.left + 1, keys: [], cells: all, formulas }
  }
  const found: RunningColumn[] = []
  for (const [k, { f }] of cells.entries()) {
    if (!f || known.has(k as CellKey)) continue
    const list = listAt(k as CellKey)
    for (const c of list.formulas) {
      const running = runningIn(list, c)
      if (running) found.push(running)
    }
  }
  return found
}

/** Rows that came in with some moves and are still to be filled. */
function begunRows(cells: Cells, moves: readonly Move[]): number[] {
  const begun = new Set<number>()
  for (const [i, move] of moves.entries()) {
    if (move.kind !== 'shift' || move.axis !== 'rows' || move.count <= 0) continue
    const later = moves.slice(i + 1)
    for (const line of linesOf(move)) {
      const k = followAll(later, key(line, 0))
      if (k !== null) begun.add(unkey(k)[0])
    }
  }
  if (begun.size)
    for (const [k, cell] of cells.entries()) if (isFilled(cell)) begun.delete(unkey(k as CellKey)[0])
  return [...begun].sort((a, b) => a - b)
}

/**
 * The running columns of a copy of the sheet as they were before its `moves` put empty rows into their lists: these part none. `since` leads
 * from there to the copy.
 */
export function runningBefore(
  sheet: Sheet,
  cells: Cells,
  moves: readonly Move[],
): { columns: RunningColumn[]; since: Move[] } {
  const rows = begunRows(cells, moves)
  if (!rows.length) return { columns: runningColumns(sheet, cells), since: [] }
  const closing: ShiftMove = { kind: 'shift', ...scattered('rows', rows, -1) }
  const closed = new Map<CellKey, CellRecord>()
  for (const [k, cell] of cells.entries()) {
    const to = forward(closing, k as CellKey)
    const f = cell.f && shiftFormula(cell.f, sheet.name, true, closing)
    if (to !== null) closed.set(to, f === cell.f ? cell : { ...cell, f })
  }
  return { columns: runningColumns(sheet, closed), since: [inverse(closing)] }
}

/** The formulas of a column where they stand after some moves. */
function* placesAfter({ c, rows }: RunningColumn, moves: readonly Move[]): Generator<CellKey> {
  for (const r of rows) {
    const to = followAll(moves, key(r, c))
    if (to !== null) yield to
  }
}

/**
 * A formula with its rows counted down from its own, or up with `step` -1. A sum so far may begin anywhere: in a list that was turned
 * over, nothing tells where the other end stood.
 */
const formOneWay = ({ r, f }: Placed, step: 1 | -1): string =>
  rewriteRefs(f, reference => {
    const { context, range } = reference
    const { top, bottom, left, right, $top, $bottom } = range
    if (context?.length || ($top && $bottom)) return reference
    const ends = [
      $top ? -step * MAX_ROWS : (Number(top) - r) * step,
      $bottom ? step * MAX_ROWS : (Number(bottom) - r) * step,
    ]
    return `{${left}:${right} ${Math.min(...ends)}:${Math.max(...ends)}}`
  })

/** Tells whether a formula was one of these columns', in whichever order the list stood: any other one was written by hand. */
export function formTest(columns: readonly RunningColumn[]): (placed: Placed) => boolean {
  const forms = new Set<string>()
  const turnedForms = new Set<string>()
  for (const { usual, start } of columns) {
    for (const each of [usual, start]) if (each) forms.add(formAt(each))
    turnedForms.add(formOneWay(usual, -1))
  }
  return placed => forms.has(formAt(placed)) || turnedForms.has(formOneWay(placed, 1))
}

/**
 * Tells which cells have only gone on from row to row in another copy of the sheet, as these columns do: what somebody has written there
 * by hand stays. `moves` are those since that copy.
 */
export function untouchedTest(
  columns: readonly RunningColumn[],
  cells: Pick<Cells, 'get'>,
  moves: readonly Move[],
): (k: CellKey) => boolean {
  const isOfColumn = formTest(columns)
  return k => {
    const from = traceAll(moves, k)
    const cell = from === null ? undefined : cells.get(from)
    return !cell || (!!cell.f && isOfColumn({ r: unkey(from!)[0], f: cell.f }))
  }
}

/**
 * Lets a column go on from row to row as it did before these moves, but for cells that are not `isUntouched`. `isTurned` says that they
 * have put the list in an order in which it counts the other way.
 */
export function keepRunning(
  sheet: Sheet,
  running: RunningColumn,
  moves: readonly Move[],
  isTurned: boolean,
  isUntouched: (k: CellKey) => boolean = () => true,
): void {
  const column = withColumns(running, sheet, moves)
  const { range, side, start } = column
  const ownRows = new Set<number>()
  const list = { ...range, top: MAX_ROWS, bottom: -1 }
  let { c } = column
  for (const k of placesAfter(column, moves)) {
    const [r, col] = unkey(k)
    ownRows.add(r)
    c = col
    list.top = Math.min(list.top, r)
    list.bottom = Math.max(list.bottom, r)
  }
  // What has lost the cells that it began with can't tell how the column begins.
  if (!ownRows.size || start?.f.includes('#REF!')) return
  const isNew = (r: number) => traceAll(moves, key(r, c)) === null
  const alike = new Map<string, boolean>()
  const isAlike = (f: string, r: number) => {
    const form = formOf(f, r)
    const known = alike.get(form) ?? [column.usual, start].some(each => each && isSameColumn(f, each.f))
    alike.set(form, known)
    return known
  }
  /** Whether a formula is one of the column's, wherever it has come from. */
  const isRunning = (r: number) => {
    const { f } = sheet.cell(r, c) ?? {}
    return !!f && isAlike(f, r) && (ownRows.has(r) || isNew(r)) && isUntouched(key(r, c))
  }
  while (list.top > 0 && isNew(list.top - 1) && isRunning(list.top - 1)) list.top--
  while (isNew(list.bottom + 1) && isRunning(list.bottom + 1)) list.bottom++
  const [first, before] =
    (side === 'above') === isTurned ? [list.bottom, 1 as const] : [list.top, -1 as const]
  const beyond = first + before
  const isRecord = ([, , { v }]: StoredCell) => typeof v === 'number'
  // A record without such a formula has come to stand where the column begins.
  if (
    beyond >= 0 &&
    isNew(beyond) &&
    storedIn(sheet, { ...range, top: beyond, bottom: beyond }).some(isRecord)
  )
    return
  const begin = side === 'above' ? list.top : list.bottom
  const anchored = (each: Placed) => withAnchor(each, column, begin, moves)
  // What comes in before the first record may part it from its opening balance.
  const isAmong = (r: number) => (r > list.top && r < list.bottom) || (r > 0 && r < MAX_ROWS && isNew(r))
  const usual = isTurned ? turned(anchored(column.usual), sheet.name, list) : anchored(column.usual)
  writeUntyped(sheet.map.doc!, () => {
    for (let r = list.top; r <= list.bottom; r++) {
      if (!isRunning(r) || (r === first && start === null)) continue
      const { whole: _, ...cell } = sheet.cell(r, c)!
      const copy = copiedTo(r, r === first && start ? anchored(start) : usual)
      const f = passingOver(sheet, c, r, namingElsewhere(cell.f!, copy), isAmong, before)
      if (f !== cell.f && !f.includes('#REF!')) sheet.cells.set(key(r, c), { ...cell, f })
    }
  })
}

/** The formula of row `r`, which goes on from the nearest row that holds something: empty ones may have come in between. */
function passingOver(
  sheet: Sheet,
  c: number,
  r: number,
  formula: string,
  isAmong: (r: number) => boolean,
  step: 1 | -1,
): string {
  let near = r + step
  while (isAmong(near) && !isFilled(sheet.cell(near, c))) near += step
  return near === r + step ? formula : withOtherRow(formula, sheet.name, r + step, near)
}

/** A column whose formulas name the columns of now. */
function withColumns(column: RunningColumn, { name }: Sheet, moves: readonly Move[]): RunningColumn {
  const shifts = moves.flatMap(move => (move.kind === 'shift' && move.axis === 'cols' ? [move] : []))
  if (!shifts.length) return column
  const now = <P extends Placed | null | undefined>(each: P): P =>
    each && { ...each, f: shifts.reduce((f, shift) => shiftFormula(f, name, true, shift), each.f) }
  return { ...column, usual: now(column.usual), start: now(column.start) }
}

/** The second formula, with the cells of other sheets that the first one names: they may have moved as well. */
function namingElsewhere(standing: string, formula: string): string {
  if (!formula.includes('!') || !isSameColumn(standing, formula) || standing.includes('#REF!')) return formula
  const named: FormulaReference[] = []
  rewriteRefs(standing, reference => {
    named.push(reference)
    return reference
  })
  return rewriteRefs(formula, reference => {
    const same = named.shift()!
    return reference.context?.length ? same : reference
  })
}

/** What has a $ is named where it stands by now; a sum so far counts from the first record, whichever that is. */
function withAnchor(
  { r, f }: Placed,
  { c, side, rows }: RunningColumn,
  begin: number,
  moves: readonly Move[],
): Placed {
  if (!f.includes('$')) return { r, f }
  const first = rows.reduce((one, other) => (one < other === (side === 'above') ? one : other))
  const anchored = rewriteRefs(f, reference => {
    const { context, range } = reference
    const { top, bottom, left, $top, $bottom } = range
    if (context?.length || typeof top !== 'number' || typeof bottom !== 'number') return reference
    const isSoFar = !$top !== !$bottom
    const placeOf = (row: number) => {
      if (isSoFar && row === first) return begin
      const to = followAll(moves, key(row, left ?? c))
      return to === null ? null : unkey(to)[0]
    }
    const next = { top: $top ? placeOf(top) : top, bottom: $bottom ? placeOf(bottom) : bottom }
    return next.top === null || next.bottom === null ? null : { ...reference, range: { ...range, ...next } }
  })
  return { r, f: anchored }
}

/** The formula of a column that counts the other way, in the first row of the list or the last one. */
function turned(usual: Placed, sheetName: string, list: CellRange): Placed {
  const r = list.top + 1
  return { r: list.bottom - 1, f: mirrorFormula(copiedTo(r, usual), sheetName, list) }
}

/** What a column begins with whose formulas go on like this one: they count their own record alone. */
function beginningOf({ usual: { r, f }, c }: RunningColumn): Placed {
  const alone = rewriteRefs(f, reference => {
    const { top, left, right } = reference.range
    return left === c && right === c && top !== r ? '' : reference
  })
  return { r, f: alone.replace(/^=\+|\+$/, text => (text === '+' ? '' : '=')) }
}

/** Tells whether a cell only goes on from row to row: whoever moves records writes it anew, and has typed nothing there. */
export function runningTest(sheet: Sheet): (k: CellKey, record: CellRecord) => boolean {
  const read = () =>
    runningColumns(sheet).map(column => {
      const { side, rows } = column
      const first = rows.reduce((one, other) => (one < other === (side === 'above') ? one : other))
      return { ...column, rows: new Set(rows), first, beginning: formAt(beginningOf(column)) }
    })
  let columns: ReturnType<typeof read> | undefined
  return (k, { f }) => {
    if (!f) return false
    const [r, c] = unkey(k)
    columns ??= read()
    return columns.some(column => {
      const { range, rows, side, usual, first, beginning } = column
      if (column.c !== c || !inRange(range, r, c)) return false
      const isBefore = side === 'above' ? r < first : r > first
      const hasLost = f.includes('#REF!') && isSameColumn(f, usual.f)
      return rows.has(r) || hasLost || (isBefore && formOf(f, r) === beginning)
    })
  }
}
