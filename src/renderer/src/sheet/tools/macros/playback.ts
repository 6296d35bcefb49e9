// Playback: a macro's steps are done again on the sheet shown, as one undo step.

import { type Need, type SheetController, shownParts, typeInto, typeOver } from '../../commands'
import { cellCount } from '../../model/address'
import { macrosOf } from '../../model/macros'
import { type CellRange, MAX_COLS, MAX_ROWS, type SheetMacro, type SheetMacroStep } from '../../model/records'
import { writtenPart } from '../../model/regions'
import { clearRanges, insertAt, removeAt } from '../cells'
import { moved } from './recording'

const SKIPPED =
  'تخطّى الماكرو إدراج خلايا أو حذفها، فربما كتبت خطواته التالية فوق خلايا كان يجب أن تتحرك. راجع الورقة، أو تراجع بـ Ctrl+Z.'
export const DAMAGED = 'في هذا الماكرو خطوات تالفة، فلا يمكن تشغيله. سجّله من جديد.'

/**
 * Each structural kind pairs the permission it needs with the function that does the work.
 * `satisfies` checks the values against Need but keeps the keys `rows` and `cols`, so a step may
 * index `needs` only once every other value of `what` is ruled out.
 */
const SHIFTS = {
  insert: {
    needs: { rows: 'insertRows', cols: 'insertColumns' } satisfies Record<string, Need>,
    at: insertAt,
  },
  remove: {
    needs: { rows: 'deleteRows', cols: 'deleteColumns' } satisfies Record<string, Need>,
    at: removeAt,
  },
} as const

/**
 * Clamps an index to 0 through end - 1: with an end of 100, -3 gives 0 and 100 gives 99.
 */
const within = (i: number, end: number) => Math.max(0, Math.min(end - 1, i))

/**
 * A relative macro replayed near an edge can point off the sheet. Each side is clamped by itself,
 * so rows -2 to 1 shrink to 0 to 1, and a range wholly outside collapses onto the edge.
 */
const onSheet = ({ top, left, bottom, right }: CellRange): CellRange => ({
  top: within(top, MAX_ROWS),
  left: within(left, MAX_COLS),
  bottom: within(bottom, MAX_ROWS),
  right: within(right, MAX_COLS),
})

function enter(ctl: SheetController, range: CellRange, text: string, all: boolean): void {
  const { top, left } = range
  // With `all` the text goes to the written part of the range; without it only the top left cell
  // gets it.
  if (all) typeOver(ctl, ctl.sheet, [writtenPart(ctl.sheet, range)], { r: top, c: left }, text)
  else typeInto(ctl, ctl.sheet, top, left, text)
}

/** False for a step that macros cannot do: one that moves cells without their rows or columns. */
function play(ctl: SheetController, step: SheetMacroStep, range: CellRange): boolean {
  if (step.kind === 'enter') enter(ctl, range, step.text, !!step.all)
  if (step.kind === 'style') {
    // Room is asked for once, for the whole range, before the loop styles its first part.
    ctl.book.needRoom(cellCount(writtenPart(ctl.sheet, range)))
    for (const part of shownParts(ctl, range)) ctl.book.styleCells(ctl.sheet, part, step.change)
  }
  if (step.kind === 'clear') clearRanges(ctl, [range], step.what)
  if (step.kind !== 'insert' && step.kind !== 'remove') return true
  if (step.what !== 'rows' && step.what !== 'cols') return false
  const { needs, at } = SHIFTS[step.kind]
  if (ctl.protection.permits(needs[step.what])) at(ctl, range, step.what)
  return true
}

function macroNamed({ book }: SheetController, name: string): SheetMacro | undefined {
  return Object.values(macrosOf(book)).find(macro => macro.name === name)
}

export function runMacro(ctl: SheetController, name: string): void {
  const macro = macroNamed(ctl, name)
  if (!macro) return
  if (macro.damaged) return void ctl.dialogs.info('وحدات الماكرو', DAMAGED)
  // An absolute macro counts from 0, 0, which leaves its ranges as recorded. A relative one
  // started at C5 (row 4, column 2) turns a stored row 1 into row 5.
  const start = macro.relative ? ctl.sel.active : { r: 0, c: 0 }
  // Select steps move only this variable, which the later steps work on. The grid's own selection
  // changes once, after the last step.
  let { range } = ctl.sel
  let isWhole = true
  // A filter has to see what the steps before have written.
  ctl.calc.transact(checkpoint => {
    for (const step of macro.steps) {
      if (step.kind === 'select') range = onSheet(moved(step, start.r, start.c))
      else if (!play(ctl, step, range)) isWhole = false
      checkpoint()
    }
  })
  ctl.selectRange(range)
  ctl.focusGrid()
  if (!isWhole) void ctl.dialogs.info('وحدات الماكرو', SKIPPED)
}
