// Keys that move and extend the selection.

import {
  areaAt,
  arrowDirection,
  jump,
  type KeyBinding,
  moveActive,
  type SheetController,
  step,
  WHOLE_SHEET,
} from '../../commands'
import { normalize, sameRange } from '../../model/address'
import { type CellPosition, type CellRange, MAX_COLS, MAX_ROWS } from '../../model/records'
import { currentRegion } from '../../model/regions'

const ANY = ['Ctrl', 'Alt', 'Shift'] as const
const USUAL_PAGE = 20

function onArrow(ctl: SheetController, event: KeyboardEvent): void {
  const direction = arrowDirection(ctl.sheet, event.key)
  const onFrom = (at: CellPosition) =>
    event.ctrlKey || event.metaKey ? jump(ctl.sheet, at, direction) : step(ctl, at, direction)
  const { sel } = ctl
  if (!event.shiftKey) {
    const { r, c } = onFrom(sel.active)
    ctl.selectCell(r, c)
    return
  }
  const { anchor, range } = sel
  const to = onFrom({
    r: range.top === anchor.r ? range.bottom : range.top,
    c: range.left === anchor.c ? range.right : range.left,
  })
  const next = normalize({ top: anchor.r, left: anchor.c, bottom: to.r, right: to.c })
  // Whole rows and columns stay whole, and the view stays where it is along them.
  const vertical = direction === 'down' || direction === 'up'
  const wholeRows = vertical && range.left === 0 && range.right === MAX_COLS - 1
  const wholeCols = !vertical && range.top === 0 && range.bottom === MAX_ROWS - 1
  const whole = wholeRows ? allColumns(next) : wholeCols ? allRows(next) : next
  ctl.select({ ...sel, range: whole }, false)
  ctl.reveal(wholeCols ? sel.active.r : to.r, wholeRows ? sel.active.c : to.c)
}

const allRows = (range: CellRange): CellRange => ({ ...range, top: 0, bottom: MAX_ROWS - 1 })
const allColumns = (range: CellRange): CellRange => ({ ...range, left: 0, right: MAX_COLS - 1 })

function widenTo(ctl: SheetController, range: CellRange): void {
  const { active, anchor } = ctl.sel
  ctl.select({ active, anchor, range }, false)
}

function selectAll(ctl: SheetController): void {
  const { sheet, sel } = ctl
  const region = currentRegion(sheet, sel.active.r, sel.active.c)
  const alone = region.top === region.bottom && region.left === region.right
  const done = sameRange(region, sel.range) || sameRange(WHOLE_SHEET, sel.range)
  widenTo(ctl, alone || done ? WHOLE_SHEET : region)
}

function selectLast(ctl: SheetController): void {
  const { row, col } = ctl.sheet.usedEnd()
  ctl.selectCell(Math.max(0, row), Math.max(0, col))
}

/** Counts the rows that can be seen, so that a page of a filtered list is a page too. */
function turnPage(ctl: SheetController, { key }: KeyboardEvent): void {
  const { top, left } = areaAt(ctl.sheet, ctl.sel.active)
  let at = { r: top, c: left }
  for (let rows = ctl.grid?.pageRows() ?? USUAL_PAGE; rows > 0; rows--) {
    at = step(ctl, at, key === 'PageDown' ? 'down' : 'up')
  }
  ctl.selectCell(at.r, at.c)
}

export const NAVIGATION_KEYS: readonly KeyBinding[] = [
  { keys: ['ArrowDown', 'ArrowUp', 'ArrowLeft', 'ArrowRight'], ignores: ANY, run: onArrow },
  { keys: ['Ctrl+A'], ignores: ['Shift'], run: selectAll },
  { keys: ['Ctrl+Space'], ignores: ['Shift'], run: ctl => widenTo(ctl, allRows(ctl.sel.range)) },
  { keys: ['Ctrl+Home'], ignores: ['Shift'], run: ctl => ctl.selectCell(0, 0) },
  { keys: ['Ctrl+End'], ignores: ['Shift'], run: selectLast },
  { keys: ['Shift+Space'], ignores: ['Alt'], run: ctl => widenTo(ctl, allColumns(ctl.sel.range)) },
  { keys: ['Enter'], ignores: ANY, run: (ctl, event) => moveActive(ctl, event.shiftKey ? 'up' : 'down') },
  { keys: ['Tab'], ignores: ANY, run: (ctl, event) => moveActive(ctl, event.shiftKey ? 'left' : 'right') },
  { keys: ['Home'], ignores: ANY, run: ctl => ctl.selectCell(ctl.sel.active.r, 0) },
  { keys: ['PageDown', 'PageUp'], ignores: ANY, run: turnPage },
]
