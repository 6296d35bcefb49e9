// The selection: what a cell or a range selects, and where keys take the active cell.

import type { SheetSelection } from '../grid/props'
import { rangesOf } from '../grid/selections'
import { cellCount, inRange, sameRange } from '../model/address'
import { continueLines } from '../model/continuing'
import { lowerTotals } from '../model/lists/newRecords'
import { dataRows } from '../model/lists/tables'
import { shiftCells } from '../model/positions'
import { actionAllowed } from '../model/protection'
import { type CellPosition, type CellRange, MAX_COLS, MAX_ROWS } from '../model/records'
import { isFilled, storedIn, writtenPart } from '../model/regions'
import { usedEndWithSpills } from '../model/spilled'
import type { Sheet } from '../model/workbook'
import type { SheetController } from './controller'

/** "right" is the next column, on whichever side that lies. */
export type Direction = 'down' | 'up' | 'right' | 'left'

/** Enter goes back to the column where a run of Tabs began. */
export type KeyMove = Direction | 'tab' | 'backtab' | 'enter'

const STEPS: Record<Direction, CellPosition> = {
  down: { r: 1, c: 0 },
  up: { r: -1, c: 0 },
  right: { r: 0, c: 1 },
  left: { r: 0, c: -1 },
}

export const WHOLE_SHEET: CellRange = { top: 0, left: 0, bottom: MAX_ROWS - 1, right: MAX_COLS - 1 }

export const cellRange = ({ r, c }: CellPosition): CellRange => ({ top: r, left: c, bottom: r, right: c })

/** The whole numbers from `first` to `last`. */
export const span = (first: number, last: number): number[] =>
  Array.from({ length: Math.max(0, last - first + 1) }, (_, i) => first + i)

export { rangesOf }

export function rangeSelection(range: CellRange): SheetSelection {
  const first = { r: range.top, c: range.left }
  return { active: first, anchor: first, range }
}

/** The cell, or the merged area that holds it. */
export const areaAt = (sheet: Sheet, at: CellPosition): CellRange =>
  sheet.mergeAt(at.r, at.c) ?? cellRange(at)

export const cellSelection = (sheet: Sheet, r: number, c: number): SheetSelection =>
  rangeSelection(areaAt(sheet, { r, c }))

/** A merged area counts as one cell. */
export const isOneCell = (sheet: Sheet, range: CellRange): boolean =>
  cellCount(range) === 1 || sameRange(range, areaAt(sheet, { r: range.top, c: range.left }))

/** The selected range without the empty end of whole rows and columns. */
export const clippedRange = ({ book, sheet, sel }: SheetController): CellRange => book.clip(sheet, sel.range)

/** The range without the rows that a filter hides: formats, like all other commands, leave those as they are. */
export function shownParts(ctl: SheetController, range: CellRange): CellRange[] {
  const hidden = ctl.filteredOf()
  if (!hidden.size) return [range]
  // Cut once: each part of whole rows would reach a column further than the one before it.
  const area = writtenPart(ctl.sheet, range)
  const rest = range.bottom === MAX_ROWS - 1 ? [{ ...range, top: area.bottom + 1 }] : []
  const parts: CellRange[] = []
  for (const r of span(area.top, area.bottom)) {
    const last = parts.at(-1)
    if (hidden.has(r)) continue
    if (last?.bottom === r - 1) last.bottom = r
    else parts.push({ ...area, top: r, bottom: r })
  }
  return [...parts, ...rest]
}

const HIDDEN_BETWEEN = 'بين هذه الخلايا صفوف تخفيها التصفية. امسح التصفية أولًا؛ لم يتغير شيء.'

/** False when a filter hides rows between those of a range that can only change whole; the user is told. */
export function isAllShown(ctl: SheetController, { top, bottom }: CellRange): boolean {
  const isShown = ![...ctl.filteredOf()].some(r => r >= top && r <= bottom)
  if (!isShown) void ctl.dialogs.info('تصفية', HIDDEN_BETWEEN)
  return isShown
}

/** About how many cells a command on the selection writes. */
export const selectedSize = ({ sheet, sel }: SheetController): number =>
  rangesOf(sel).reduce((sum, range) => sum + cellCount(writtenPart(sheet, range)), 0)

/** Where an arrow key goes on this sheet. */
export function arrowDirection(sheet: Sheet, key: string): Direction {
  if (key === 'ArrowDown' || key === 'ArrowUp') return key === 'ArrowDown' ? 'down' : 'up'
  return (key === 'ArrowRight') === !sheet.field('rtl') ? 'right' : 'left'
}

const onSheet = ({ r, c }: CellPosition) => r >= 0 && r < MAX_ROWS && c >= 0 && c < MAX_COLS
const plus = (a: CellPosition, b: CellPosition) => ({ r: a.r + b.r, c: a.c + b.c })

/** The last cell of the area on the way from `at`. */
function edgeOf(area: CellRange, at: CellPosition, way: CellPosition): CellPosition {
  const pick = (sign: number, first: number, here: number, last: number) => [first, here, last][sign + 1]
  return { r: pick(way.r, area.top, at.r, area.bottom), c: pick(way.c, area.left, at.c, area.right) }
}

/** Tells of rows and columns whether they can be seen: neither hidden nor left out by a filter. */
export function sightOf(ctl: SheetController, sheet = ctl.sheet) {
  // This also ends a reading that is under way: no key may lead to a row that is about to be hidden.
  const rows = ctl.filteredOf(sheet)
  const filtered = sheet === ctl.sheet ? ctl.filtered : rows
  // Most sheets have no row of a height of its own.
  const hasHeights = sheet.rows._map.size > 0
  return {
    r: (r: number) => !filtered.has(r) && (!hasHeights || sheet.rowHeight(r) > 0),
    c: (c: number) => sheet.colWidth(c) > 0,
  }
}

/** Asked before something is typed or pasted into the active cell: what is written unseen is noticed too late. */
export function isActiveSeen(ctl: SheetController): boolean {
  const { r, c } = ctl.sel.active
  const sight = sightOf(ctl)
  const isSeen = sight.r(r) && sight.c(c)
  if (!isSeen) ctl.toast('الخلية النشطة مخفية. اختر خلية ظاهرة أولًا')
  return isSeen
}

/** The cell, or in place of its hidden row or column the nearest one that can be seen: the next, else the one before. */
export function nearestInSight(ctl: SheetController, at: CellPosition, by: 1 | -1 = 1): CellPosition {
  const sight = sightOf(ctl)
  const nearest = (isSeen: (i: number) => boolean, from: number, limit: number) => {
    for (const way of [by, -by]) for (let i = from; i >= 0 && i < limit; i += way) if (isSeen(i)) return i
    return from
  }
  return { r: nearest(sight.r, at.r, MAX_ROWS), c: nearest(sight.c, at.c, MAX_COLS) }
}

/** From cell to cell that can be seen, in one direction. It may lead off the sheet. */
function stepper(ctl: SheetController, way: CellPosition, sheet = ctl.sheet) {
  const sight = sightOf(ctl, sheet)
  const isHidden = ({ r, c }: CellPosition) => !(way.r ? sight.r(r) : sight.c(c))
  return (from: CellPosition): CellPosition => {
    let at = plus(from, way)
    while (onSheet(at) && isHidden(at)) at = plus(at, way)
    return at
  }
}

/** The next cell that can be seen; `from` itself at the sheet's edge. */
export function step(
  ctl: SheetController,
  from: CellPosition,
  direction: Direction,
  sheet = ctl.sheet,
): CellPosition {
  const way = STEPS[direction]
  const at = stepper(ctl, way, sheet)(edgeOf(areaAt(sheet, from), from, way))
  return onSheet(at) ? at : from
}

const USUAL_PAGE = 20

/** Counts the rows that can be seen, so that a page of a filtered list is a page too. */
export function turnPage(ctl: SheetController, from: CellPosition, direction: 'up' | 'down'): CellPosition {
  let at = from
  for (let rows = ctl.grid?.pageRows() ?? USUAL_PAGE; rows > 0; rows--) at = step(ctl, at, direction)
  return at
}

/** The end of the run of filled cells, else the next filled cell, else the sheet's edge: all among cells in sight. */
export function jump(ctl: SheetController, from: CellPosition, direction: Direction): CellPosition {
  const { sheet, calc } = ctl
  const way = STEPS[direction]
  const next = stepper(ctl, way)
  const spills = calc.spillsOf(sheet)
  const filled = ({ r, c }: CellPosition) =>
    onSheet({ r, c }) && (isFilled(sheet.cell(r, c)) || spills.some(({ range }) => inRange(range, r, c)))
  let at = next(from)
  if (filled(from) && filled(at)) {
    for (let on = next(at); filled(on); on = next(on)) at = on
    return at
  }
  const { row, col } = usedEndWithSpills(sheet, calc)
  // Behind the last used cell nothing is filled.
  if (way.r < 0 && at.r > row) at = next({ ...at, r: row + 1 })
  if (way.c < 0 && at.c > col) at = next({ ...at, c: col + 1 })
  for (; onSheet(at) && at.r <= row && at.c <= col; at = next(at)) if (filled(at)) return at
  const back = way.r + way.c > 0 ? -1 : 1
  return nearestInSight(ctl, edgeOf(WHOLE_SHEET, from, way), back)
}

const KEY_DIRECTIONS = { tab: 'right', backtab: 'left', enter: 'down' } as const

export const directionOf = (move: KeyMove): Direction =>
  move in KEY_DIRECTIONS ? KEY_DIRECTIONS[move as keyof typeof KEY_DIRECTIONS] : (move as Direction)

/** Tab in the last cell of a table begins its next record, above the totals. */
function beginRecord(ctl: SheetController, isPastTable?: boolean): boolean {
  const { book, calc, sheet, sel } = ctl
  const { active } = sel
  const found = sheet.tableAt(active.r, active.c)
  const table = found?.[1]
  if (!table || !(isPastTable ?? active.c === table.range.right)) return false
  const r = dataRows(table).bottom
  const isLast = r === active.r || ctl.record.isLastFree(sheet, active.r, r)
  if (!isLast || r === MAX_ROWS - 1) return false
  const next = { ...table.range, top: r + 1, bottom: r + 1 }
  const first = () => nearestInSight(ctl, { r: r + 1, c: next.left })
  if (table.totals || storedIn(sheet, next).some(([, , cell]) => isFilled(cell))) {
    const shift = { axis: 'rows', at: r + 1, count: 1 } as const
    const insert = () => {
      if (lowerTotals(book, sheet, calc, found)) return true
      const isDone = shiftCells(book, sheet, shift.axis, shift.at, shift.count)
      if (isDone) continueLines(book, sheet, calc, shift, r)
      return isDone
    }
    if (!actionAllowed(sheet, 'insertRows')) return false
    if (!ctl.apply('insertRows', () => book.transact(insert))) return false
    ctl.run.lead(() => ctl.selectCell(r + 1, first().c))
    ctl.record.enter(true)
    ctl.recordStep({ kind: 'insert', what: 'rows' })
  } else ctl.run.lead(() => ctl.selectCell(r + 1, first().c))
  return true
}

/** Enter and Tab: round inside a selection of several cells, else one step on. A merged area is one cell. */
export function moveActive(ctl: SheetController, move: KeyMove): void {
  const { sheet, sel } = ctl
  const direction = directionOf(move)
  if (isOneCell(sheet, sel.range)) {
    const { active } = sel
    const { run } = ctl
    const isTab = move === 'tab' || move === 'backtab'
    const next = (from: CellPosition) => step(ctl, from, direction)
    const seen = next(move === 'enter' ? { r: active.r, c: run.home ?? active.c } : active)
    const { to, isPastTable } = run.next(move, STEPS[direction], seen)
    const isBegun = move === 'tab' && beginRecord(ctl, isPastTable)
    const { r, c } = direction === 'down' ? ctl.record.goOn(to, next) : to
    if (isTab && !isBegun) run.goAlong(active.c, c)
    else run.home = undefined
    if (isBegun) return
    run.lead(() => ctl.selectCell(r, c))
  } else ctl.select({ ...sel, active: nextInside(ctl, sel.range, sel.active, STEPS[direction]) })
}

/** The next cell of the range that can be seen. */
function nextInside(
  ctl: SheetController,
  range: CellRange,
  from: CellPosition,
  way: CellPosition,
): CellPosition {
  const { top, left, bottom, right } = range
  const sight = sightOf(ctl)
  const round = (i: number, first: number, last: number) => (i > last ? first : i < first ? last : i)
  let at = from
  // A range that lies within one merged area has no other cell to go to.
  for (let rounds = 0; rounds < 2; ) {
    const next = plus(at, way)
    const wrapped = next.r < top || next.r > bottom || next.c < left || next.c > right
    const across = wrapped ? plus(next, { r: way.c, c: way.r }) : next
    at = { r: round(across.r, top, bottom), c: round(across.c, left, right) }
    if (at.r !== across.r && at.c !== across.c) rounds++
    if (!sight.r(at.r) || !sight.c(at.c)) continue
    const area = areaAt(ctl.sheet, at)
    if (area.top === at.r && area.left === at.c) return at
    // Going forward, the rest of this area's line is covered too.
    if (way.r + way.c > 0) at = edgeOf(area, at, way)
  }
  return from
}

/** False when it cannot be shown, which the user is told. */
export function visitSheet(ctl: SheetController, id: string): boolean {
  if (ctl.book.sheet(id)?.field('hidden')) ctl.toast('هذه الورقة مخفية. أظهرها أولًا.')
  return ctl.editing.commit('none') && ctl.showSheet(id)
}
