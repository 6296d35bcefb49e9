// Keys that move and extend the selection.

import {
  areaAt,
  arrowDirection,
  isOneCell,
  jump,
  type KeyBinding,
  moveActive,
  nearestInSight,
  type SheetController,
  step,
  turnPage,
  WHOLE_SHEET,
} from '../../commands'
import { expandMerges, type SheetSelection } from '../../grid'
import { normalize, sameRange } from '../../model/address'
import { endOfOwnCells } from '../../model/lineFormats'
import { type CellPosition, type CellRange, MAX_COLS, MAX_ROWS } from '../../model/records'
import { seenRegion, usedEndWithSpills } from '../../model/spilled'

/** The corner across from where the selection began: keys with Shift move it. */
const movingCorner = ({ anchor, range }: SheetSelection): CellPosition => ({
  r: range.top === anchor.r ? range.bottom : range.top,
  c: range.left === anchor.c ? range.right : range.left,
})

function onArrow(ctl: SheetController, event: KeyboardEvent): void {
  const direction = arrowDirection(ctl.sheet, event.key)
  const onFrom = (at: CellPosition) =>
    event.ctrlKey || event.metaKey ? jump(ctl, at, direction) : step(ctl, at, direction)
  const { sel } = ctl
  // While a run is on and a single cell is selected, a plain arrow goes through moveActive, as
  // Enter and Tab do. With Shift, Ctrl or Meta held the arrow does its usual work.
  const isRunOn = ctl.run.isOn(ctl.sheet) && isOneCell(ctl.sheet, sel.range)
  if (!event.shiftKey && !event.ctrlKey && !event.metaKey && isRunOn) {
    moveActive(ctl, direction)
    return
  }
  if (!event.shiftKey) {
    const { r, c } = onFrom(sel.active)
    ctl.selectCell(r, c)
    return
  }
  const { anchor, range } = sel
  // Whole rows and columns stay whole, and the view stays where it is along them. How far they reach, the active cell's own
  // column or row says: the last one of the sheet is empty.
  const vertical = direction === 'down' || direction === 'up'
  // Only an arrow across the whole rows or columns keeps them whole. With whole rows selected, up
  // and down add or drop rows, while left and right treat the selection as an ordinary range.
  const wholeRows = vertical && range.left === 0 && range.right === MAX_COLS - 1
  const wholeCols = !vertical && range.top === 0 && range.bottom === MAX_ROWS - 1
  // With the anchor at B2 and B2:D5 selected, the corner that moves is D5.
  const corner = movingCorner(sel)
  if (wholeRows) corner.c = sel.active.c
  if (wholeCols) corner.r = sel.active.r
  const to = onFrom(corner)
  // The corner may have crossed the anchor, and normalize puts the sides in order again: from an
  // anchor in row 5 to a corner in row 3, the range is rows 3 to 5.
  const next = normalize({ top: anchor.r, left: anchor.c, bottom: to.r, right: to.c })
  const whole = wholeRows ? allColumns(next) : wholeCols ? allRows(next) : next
  // `active` and `anchor` are carried over, so the next key with Shift measures from the same
  // place.
  ctl.select({ ...sel, range: whole }, false)
  ctl.reveal(wholeCols ? sel.active.r : to.r, wholeRows ? sel.active.c : to.c)
}

const allRows = (range: CellRange): CellRange => ({ ...range, top: 0, bottom: MAX_ROWS - 1 })
const allColumns = (range: CellRange): CellRange => ({ ...range, left: 0, right: MAX_COLS - 1 })

/**
 * Changes the range alone. The active cell stays where it is, and so does the anchor from which
 * later keys with Shift count.
 */
function widenTo(ctl: SheetController, range: CellRange): void {
  const { active, anchor } = ctl.sel
  ctl.select({ active, anchor, range }, false)
}

/**
 * The first press takes the filled region around the active cell, the next one the whole sheet.
 */
function selectAll(ctl: SheetController): void {
  const { sheet, calc, sel } = ctl
  const region = expandMerges(sheet, seenRegion(sheet, calc, sel.active.r, sel.active.c))
  // A region of one cell has nothing around it to take, so the first press already selects the
  // whole sheet.
  const alone = region.top === region.bottom && region.left === region.right
  // The second test keeps a sheet that is wholly selected as it is; without it, another press
  // would shrink the selection back to the region.
  const done = sameRange(region, sel.range) || sameRange(WHOLE_SHEET, sel.range)
  widenTo(ctl, alone || done ? WHOLE_SHEET : region)
}

/** With Shift the selection reaches from where it began to the cell. */
function goTo(ctl: SheetController, { shiftKey }: KeyboardEvent, { r, c }: CellPosition): void {
  const { sel } = ctl
  const { anchor } = sel
  if (shiftKey) {
    ctl.select({ ...sel, range: normalize({ top: anchor.r, left: anchor.c, bottom: r, right: c }) }, false)
    ctl.reveal(r, c)
  } else ctl.selectCell(r, c)
}

function goToFirst(ctl: SheetController, event: KeyboardEvent): void {
  // The target is the cell in sight nearest to A1, as A1 itself may be out of sight.
  goTo(ctl, event, nearestInSight(ctl, { r: 0, c: 0 }))
  // Frozen rows and columns are always in view: what follows them is to be seen too.
  ctl.reveal(ctl.sheet.field('freezeRows') ?? 0, ctl.sheet.field('freezeCols') ?? 0)
}

function goToLast(ctl: SheetController, event: KeyboardEvent): void {
  // The end takes in spilled results and the sheet's own cells, not just what was typed.
  const { row, col } = usedEndWithSpills(ctl.sheet, ctl.calc, endOfOwnCells(ctl.sheet))
  // An end below zero is raised to 0, so that the target is a real cell.
  goTo(ctl, event, nearestInSight(ctl, { r: Math.max(0, row), c: Math.max(0, col) }, -1))
}

function goToPage(ctl: SheetController, event: KeyboardEvent): void {
  // With Shift the page is counted from the moving corner, so each further press extends the
  // selection by another page. From the active cell, which stays put, a second press would lead to
  // the same place.
  const { top, left } = areaAt(ctl.sheet, event.shiftKey ? movingCorner(ctl.sel) : ctl.sel.active)
  goTo(ctl, event, turnPage(ctl, { r: top, c: left }, event.key === 'PageDown' ? 'down' : 'up'))
}

/**
 * `ignores` lists the modifiers that may be held without stopping a match. The handlers read those
 * from the event themselves: onArrow tells a jump from a step by Ctrl, and goTo extends the
 * selection with Shift.
 */
export const NAVIGATION_KEYS: readonly KeyBinding[] = [
  {
    keys: ['ArrowDown', 'ArrowUp', 'ArrowLeft', 'ArrowRight'],
    ignores: ['Ctrl', 'Shift'],
    run: onArrow,
  },
  { keys: ['Ctrl+A'], ignores: ['Shift'], run: selectAll },
  { keys: ['Ctrl+Space'], ignores: ['Shift'], run: ctl => widenTo(ctl, allRows(ctl.sel.range)) },
  { keys: ['Ctrl+Home'], ignores: ['Shift'], run: goToFirst },
  { keys: ['Ctrl+End'], ignores: ['Shift'], run: goToLast },
  { keys: ['Shift+Space'], ignores: ['Alt'], run: ctl => widenTo(ctl, allColumns(ctl.sel.range)) },
  {
    keys: ['Enter'],
    ignores: ['Shift'],
    run: (ctl, event) => moveActive(ctl, event.shiftKey ? 'up' : 'enter'),
  },
  {
    keys: ['Tab'],
    ignores: ['Shift'],
    run: (ctl, event) => moveActive(ctl, event.shiftKey ? 'backtab' : 'tab'),
  },
  {
    keys: ['Home'],
    ignores: ['Shift'],
    // Stays in the active row and takes only the column from the cell nearest to A1 in sight, so a
    // first column that is out of sight is passed over.
    run: (ctl, event) => goTo(ctl, event, { ...ctl.sel.active, c: nearestInSight(ctl, { r: 0, c: 0 }).c }),
  },
  { keys: ['PageDown', 'PageUp'], ignores: ['Shift'], run: goToPage },
]
