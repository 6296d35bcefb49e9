// The selection: what a cell or a range selects, and where keys take the active cell.

import type { SheetSelection } from '../grid/props'
import { cellCount, sameRange } from '../model/address'
import { continueLines } from '../model/newRecords'
import { shiftCells } from '../model/positions'
import { actionAllowed } from '../model/protection'
import { type CellPosition, type CellRange, MAX_COLS, MAX_ROWS } from '../model/records'
import { isFilled, storedIn } from '../model/regions'
import { dataRows } from '../model/tables'
import type { Sheet } from '../model/workbook'
import type { SheetController } from './controller'
import { toolState } from './toolState'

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

/** The range, then the further areas. */
export const rangesOf = (sel: SheetSelection): CellRange[] => [sel.range, ...(sel.areas ?? [])]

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
  const area = ctl.book.clip(ctl.sheet, range)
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

/** About how many cells a command on the selection writes. */
export const selectedSize = ({ book, sheet, sel }: SheetController): number =>
  rangesOf(sel).reduce((sum, range) => sum + cellCount(book.clip(sheet, range)), 0)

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

/** The next cell that can be seen; `from` itself at the sheet's edge. */
export function step(ctl: SheetController, from: CellPosition, direction: Direction): CellPosition {
  const { sheet, filtered } = ctl
  const way = STEPS[direction]
  const isHidden = ({ r, c }: CellPosition) =>
    way.r ? filtered.has(r) || !sheet.rowHeight(r) : !sheet.colWidth(c)
  let at = plus(edgeOf(areaAt(sheet, from), from, way), way)
  while (onSheet(at) && isHidden(at)) at = plus(at, way)
  return onSheet(at) ? at : from
}

/** The end of the run of filled cells, else the next filled cell, else the sheet's edge. */
export function jump(sheet: Sheet, from: CellPosition, direction: Direction): CellPosition {
  const way = STEPS[direction]
  const filled = ({ r, c }: CellPosition) => isFilled(sheet.cell(r, c))
  let at = plus(from, way)
  if (filled(from) && filled(at)) {
    while (filled(plus(at, way))) at = plus(at, way)
    return at
  }
  const { row, col } = sheet.usedEnd()
  if (way.r < 0) at.r = Math.min(at.r, row)
  if (way.c < 0) at.c = Math.min(at.c, col)
  for (; onSheet(at) && at.r <= row && at.c <= col; at = plus(at, way)) if (filled(at)) return at
  return edgeOf(WHOLE_SHEET, from, way)
}

const KEY_DIRECTIONS = { tab: 'right', backtab: 'left', enter: 'down' } as const

/** Where the latest run of Tabs began, and the cell that it has come to. */
const tabRun = toolState<{ sheet?: Sheet; start: number; at?: CellPosition }>(() => ({ start: 0 }))

/** Tab in the last cell of a table begins its next record, above the totals. */
function beginRecord(ctl: SheetController): boolean {
  const { book, sheet, sel } = ctl
  const { r, c } = sel.active
  const table = sheet.tableAt(r, c)?.[1]
  if (!table || r !== dataRows(table).bottom || c !== table.range.right || r === MAX_ROWS - 1) return false
  const next = { ...table.range, top: r + 1, bottom: r + 1 }
  if (table.totals || storedIn(sheet, next).some(([, , cell]) => isFilled(cell))) {
    const shift = { axis: 'rows', at: r + 1, count: 1 } as const
    const insert = () => {
      const isDone = shiftCells(book, sheet, shift.axis, shift.at, shift.count)
      if (isDone) continueLines(book, sheet, shift, r)
      return isDone
    }
    if (!actionAllowed(sheet, 'insertRows')) return false
    if (!ctl.apply('insertRows', () => book.transact(insert))) return false
    ctl.selectCell(r + 1, next.left)
    ctl.recordStep({ kind: 'insert', what: 'rows' })
  } else ctl.selectCell(r + 1, next.left)
  return true
}

/** Enter and Tab: round inside a selection of several cells, else one step on. A merged area is one cell. */
export function moveActive(ctl: SheetController, move: KeyMove): void {
  const { sheet, sel } = ctl
  const direction =
    move in KEY_DIRECTIONS ? KEY_DIRECTIONS[move as keyof typeof KEY_DIRECTIONS] : (move as Direction)
  if (isOneCell(sheet, sel.range)) {
    if (move === 'tab' && beginRecord(ctl)) return
    const { active } = sel
    const run = tabRun.get(ctl)
    const goesOn = run.sheet === sheet && run.at?.r === active.r && run.at.c === active.c
    const start = goesOn ? run.start : active.c
    const { r, c } = step(ctl, move === 'enter' ? { r: active.r, c: start } : active, direction)
    ctl.selectCell(r, c)
    if (move === 'tab' || move === 'backtab')
      tabRun.set(ctl, { sheet, start: Math.min(start, c), at: ctl.sel.active })
  } else ctl.select({ ...sel, active: nextInside(sheet, sel.range, sel.active, STEPS[direction]) })
}

function nextInside(sheet: Sheet, range: CellRange, from: CellPosition, way: CellPosition): CellPosition {
  const { top, left, bottom, right } = range
  const round = (i: number, first: number, last: number) => (i > last ? first : i < first ? last : i)
  let at = from
  // A range that lies within one merged area has no other cell to go to.
  for (let rounds = 0; rounds < 2; ) {
    const next = plus(at, way)
    const wrapped = next.r < top || next.r > bottom || next.c < left || next.c > right
    const across = wrapped ? plus(next, { r: way.c, c: way.r }) : next
    at = { r: round(across.r, top, bottom), c: round(across.c, left, right) }
    if (at.r !== across.r && at.c !== across.c) rounds++
    const area = areaAt(sheet, at)
    if (area.top === at.r && area.left === at.c) return at
    // Going forward, the rest of this area's line is covered too.
    if (way.r + way.c > 0) at = edgeOf(area, at, way)
  }
  return from
}
