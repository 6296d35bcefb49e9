// Undo and redo on screen: they go to the sheet that they change, and show the cells.

import type * as Y from 'yjs'
import { CHANGED_SINCE } from '../../../lib/undo'
import { nearestInSight, type OpenListener, rangesOf, type SheetController } from '../../commands'
import type { SheetSelection } from '../../grid'
import { cellCount, inRange, overlaps, unkey } from '../../model/address'
import { sameValue } from '../../model/plain'
import { type CellPosition, type CellRange, MAX_COLS, MAX_ROWS } from '../../model/records'
import { isMovedHere, type Move, onMove } from '../../model/together/moves'
import type { ReplayPlan, Step } from '../../model/undo/history'
import type { Sheet } from '../../model/workbook'

const FILLED = 'كتب جهاز آخر في الصفوف أو الأعمدة التي أدرجتها، فبقيت كما هي.'

interface Changed {
  sheet: Sheet
  /** Absent when the sheet changed, but none of its cells. */
  range?: CellRange
  /** Its rows only stand in another order: what was selected for that still means the same. */
  isReordered?: boolean
}

/** The rows or columns that came, or the place of those that went; the block whose rows have another order. */
function movedRange(move: Move): CellRange {
  if (move.kind === 'order') return move.range
  const last = move.at + Math.max(move.count, 1) - 1
  return move.axis === 'rows'
    ? { top: move.at, bottom: last, left: 0, right: MAX_COLS - 1 }
    : { left: move.at, right: last, top: 0, bottom: MAX_ROWS - 1 }
}

/** The block of cells; when they lie scattered, those that were selected for the step, or else the first. */
function cellsRange(keys: Iterable<string | null>, selected: readonly CellRange[]): CellRange | undefined {
  let count = 0
  let range: CellRange | undefined
  for (const k of keys) {
    if (!k) continue
    const [r, c] = unkey(k)
    count++
    range ??= { top: r, left: c, bottom: r, right: c }
    range.top = Math.min(range.top, r)
    range.left = Math.min(range.left, c)
    range.bottom = Math.max(range.bottom, r)
    range.right = Math.max(range.right, c)
  }
  if (!range || cellCount(range) === count) return range
  const own = selected.length
    ? [...keys].filter(k => k && selected.some(part => inRange(part, ...unkey(k))))
    : []
  if (own.length) return cellsRange(own, [])
  const inFirstRow = [...keys].flatMap(k => (k && unkey(k)[0] === range.top ? [unkey(k)[1]] : []))
  const left = inFirstRow.reduce((least, c) => Math.min(least, c), MAX_COLS)
  return { top: range.top, left, bottom: range.top, right: left }
}

function changedSheets(
  { book }: SheetController,
  changed: Y.Transaction['changed'],
  place: Place | undefined,
): Changed[] {
  const keysOf = (map: unknown) => changed.get(map as Y.AbstractType<any>)
  return book.sheets().flatMap(sheet => {
    const keys = keysOf(sheet.cells)
    const range = keys && cellsRange(keys, place?.sheet === sheet ? rangesOf(place.sel) : [])
    const isChanged = range || keysOf(book.sheetsMap)?.has(sheet.id) || keysOf(sheet.map)
    const parts = ['rows', 'cols', 'merges', 'objects', 'tables', 'sparks', 'comments', 'pivots']
    return isChanged || parts.some(part => keysOf(sheet.map.get(part))) ? { sheet, range } : []
  })
}

/** What was selected when a step was made. */
interface Place {
  sheet: Sheet
  sel: SheetSelection
}

const places = new WeakMap<Step, Place>()

/** Remembers for each step what was selected. */
export const watchSteps: OpenListener = ctl => {
  const { undo, ydoc } = ctl.book
  const stopSteps = undo.onStep(() => {
    const step = undo.undoStack.at(-1)
    if (step && !undo.isReplay && !places.has(step)) places.set(step, { sheet: ctl.sheet, sel: ctl.sel })
  })
  // Where others move cells, what was selected lies elsewhere.
  const stopMoves = onMove(ydoc, (_id, _move, transaction) => {
    if (!isMovedHere(transaction))
      for (const step of [...undo.undoStack, ...undo.redoStack]) places.delete(step)
  })
  return () => {
    stopSteps()
    stopMoves()
  }
}

/** Whether he has come through a cell with Tab, on the way to where he is. */
function isOfRow({ run, sel }: SheetController, { r, c }: CellPosition): boolean {
  return run.home !== undefined && r === sel.active.r && c >= run.home
}

/** `place`: what was selected for the step, which is selected again where the step changed cells of it. */
function show(ctl: SheetController, { sheet, range, isReordered }: Changed, place?: Place): void {
  if (!ctl.showSheet(sheet.id) || !range) return
  const { top, left, bottom, right } = range
  const { sel } = ctl
  const isSelected = inRange(sel.range, top, left) && inRange(sel.range, bottom, right)
  const first = { r: Math.max(top, 0), c: Math.max(left, 0) }
  const seen = nearestInSight(ctl, first)
  const isOfPlace =
    place?.sheet === sheet && (isReordered || rangesOf(place.sel).some(part => overlaps(part, range)))
  const isInSight = ({ r, c }: CellPosition) => sameValue(nearestInSight(ctl, { r, c }), { r, c })
  if (isSelected) ctl.reveal(first.r, first.c)
  // Whoever corrects an entry goes on from there.
  else if (cellCount(range) === 1 && (ctl.run.knows(first) || isOfRow(ctl, first)))
    ctl.run.lead(() => ctl.selectCell(first.r, first.c))
  else if (isOfPlace && isInSight(place.sel.active)) {
    ctl.select(place.sel)
    ctl.reveal(seen.r, seen.c)
  }
  // Of what a filter hides, as totals of its groups, the place is shown. So it is with sorted rows: those that stayed in
  // place are not among them, and the next sort would leave them out.
  else if (isReordered || cellCount(range) === 1 || !inRange(range, seen.r, seen.c))
    ctl.selectCell(seen.r, seen.c)
  else ctl.selectRange(range)
}

type Way = 'undo' | 'redo'

/** Of long steps: whoever presses the key several times means as many. */
const underWay = new WeakMap<SheetController, Promise<unknown>>()

/** Takes the last step back, or makes it again, and shows what that changed. */
export function replay(ctl: SheetController, way: Way): unknown {
  const begin = () =>
    ctl.applyPlanned(
      'cells',
      () => ctl.book.undo.plan(way),
      plan => takeStep(ctl, way, plan),
    )
  const last = underWay.get(ctl) ?? ctl.pendingSteps.ended()
  const done = last ? last.then(begin) : begin()
  if (!(done instanceof Promise)) return done
  const next = done.finally(() => underWay.get(ctl) === next && underWay.delete(ctl))
  underWay.set(ctl, next)
  return next
}

function takeStep(ctl: SheetController, way: Way, plan: ReplayPlan | null): void {
  const { book } = ctl
  const [from, to] =
    way === 'undo' ? (['undoStack', 'redoStack'] as const) : (['redoStack', 'undoStack'] as const)
  const step = book.undo[from].at(-1)
  const place = step && places.get(step)
  const moved: Changed[] = []
  let changed: Changed[] = []
  const onTransaction = (transaction: Y.Transaction) => {
    changed = [...changedSheets(ctl, transaction.changed, place), ...changed]
  }
  const stop = onMove(book.ydoc, (id, move, transaction) => {
    const on = isMovedHere(transaction) && book.sheet(id)
    if (on) moved.unshift({ sheet: on, range: movedRange(move), isReordered: move.kind === 'order' })
  })
  book.ydoc.on('afterTransaction', onTransaction)
  book.undo.onSkipped = isFilled => ctl.toast(isFilled ? FILLED : CHANGED_SINCE)
  try {
    book.undo[way](plan)
  } finally {
    book.undo.onSkipped = null
    stop()
    book.ydoc.off('afterTransaction', onTransaction)
  }
  const made = book.undo[to].at(-1)
  if (place && made) places.set(made, place)
  // Formulas elsewhere follow the cells that a step moves.
  const main = moved[0] ?? changed.find(({ sheet }) => sheet === ctl.sheet) ?? changed[0]
  if (main) show(ctl, main, moved.length && !main.isReordered ? undefined : place)
  ctl.notify() // a step that could not be taken back changes only the history
}
