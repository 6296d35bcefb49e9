// Gestures: presses and drags over the grid, turned into its callbacks.

import { inRange, sameRange } from '../model/address'
import { type CellPosition, type CellRange, MAX_COLS, MAX_ROWS } from '../model/records'
import type { Geometry, Hit } from './geometry'
import type { GridProps, SheetSelection } from './props'
import { between, expandMerges, isWholeCols, isWholeRows, rangesOf, single } from './selections'
import { type Edge, edgeAt, filledRange, filterButtonAt, onFillHandle, placeOf } from './targets'

/** A press or a move, from the grid's top left corner on screen. */
export interface Pointer {
  x: number
  y: number
  /**
   * In milliseconds. Only the differences between presses count, so any steady clock will do.
   */
  time: number
  shift: boolean
  /** Ctrl or Meta. */
  ctrl: boolean
}

/** Where the edge that is being dragged would come to lie, from the grid's left or top on screen. */
export interface ResizeLine {
  what: Edge['what']
  at: number
}

/** What the gestures need of their grid. */
export interface GestureView {
  readonly props: GridProps
  readonly geometry: Geometry
  scrollBy(x: number, y: number): void
}

interface GestureHost {
  showResizeLine(line: ResizeLine | null): void
  toClient(x: number, y: number): [number, number]
}

type SelectMode = 'cell' | 'row' | 'col'

/**
 * Each kind keeps what is needed to finish the drag or take it back. `from` and `before` hold the
 * selection to return to, while `to`, `range`, `selection` and `size` follow the pointer. Sizes
 * are in sheet pixels, without the zoom.
 */
type Drag =
  | ({ kind: 'resize'; indexes: number[]; start: number; startSize: number; size: number } & Edge)
  | { kind: 'point'; mode: SelectMode; anchor: CellPosition; range: CellRange }
  | { kind: 'fill'; from: SheetSelection; to: CellRange }
  | { kind: 'select'; mode: SelectMode; selection: SheetSelection; before: SheetSelection }

const DOUBLE_PRESS = { time: 500, reach: 4 }
/**
 * Steps of 40 and 24 px every 50 ms make 800 px a second sideways and 480 up or down.
 */
const AUTOSCROLL = { every: 50, x: 40, y: 24, margin: 10 }

const WHOLE_SHEET: SheetSelection = {
  active: { r: 0, c: 0 },
  anchor: { r: 0, c: 0 },
  range: { top: 0, left: 0, bottom: MAX_ROWS - 1, right: MAX_COLS - 1 },
}

/** What stays selected when Ctrl adds a range. */
const selectedBefore = ({ range, areas = [] }: SheetSelection): CellRange[] => [...areas, range]

/**
 * A press either acts at once or starts a drag; moves then update that drag until `release`
 * completes it or `giveUp` takes it back. One of the two must follow, or the drag and its scroll
 * timer live on. Props and geometry are read anew in each step, because callbacks and scrolling
 * may have changed them since the last one.
 */
export class Gestures {
  private readonly view: GestureView
  private readonly host: GestureHost
  private drag: Drag | null = null
  /**
   * Kept for the scroll timer, which has to go on while the pointer rests.
   */
  private last: Pointer | null = null
  private lastPress: { pointer: Pointer; count: number } | null = null
  private autoscroll: ReturnType<typeof setInterval> | undefined

  constructor(view: GestureView, host: GestureHost) {
    this.view = view
    this.host = host
  }

  get isDragging(): boolean {
    return this.drag !== null
  }

  /**
   * Stops the scrolling but leaves the drag in place. The handle must be emptied too, since `move`
   * starts a timer only where there is none.
   */
  close(): void {
    clearInterval(this.autoscroll)
    this.autoscroll = undefined
  }

  /** The right button selects what it is on, unless that is selected already. */
  pressRight({ x, y }: Pointer): void {
    const { sel, sheet, onSelect } = this.view.props
    const hit = this.view.geometry.hit(x, y)
    const { r, c } = hit
    const place = placeOf(hit)
    const isKept = (range: CellRange) => {
      // On a header, a range counts only if it spans the whole line: a right press on row 3's
      // header with just B3 selected selects the row.
      if (place === 'row') return isWholeRows(range) && inRange(range, r, 0)
      return place === 'col' ? isWholeCols(range) && inRange(range, 0, c) : inRange(range, r, c)
    }
    if (isKept(sel.range) || sel.areas?.some(isKept)) return
    const first = place === 'row' ? { r, c: 0 } : { r: 0, c }
    const line = () => ({ active: first, anchor: first, range: this.rangeTo(place, first, hit) })
    onSelect(place === 'cell' ? single(sheet, r, c) : line(), 'end')
  }

  press(pointer: Pointer): void {
    const { props, geometry } = this.view
    // Every second press of a quick series is a double one: the third counts as single again, the
    // fourth as double. The count has to be taken for each press, whatever is hit.
    const isDouble = this.pressCount(pointer) % 2 === 0
    const hit = geometry.hit(pointer.x, pointer.y)
    const edge = edgeAt(geometry, hit)
    this.last = pointer
    // Edges come first because they lie within the headers, which would otherwise take the press.
    // While a reference is being pointed at, edges and the corner still work, but headers and
    // cells give a range instead of a selection.
    if (edge) this.pressEdge(edge, hit, isDouble)
    else if (hit.inHeadX && hit.inHeadY) props.onSelect(WHOLE_SHEET, 'end')
    else if (props.pointing) this.startPointing(hit)
    else if (hit.inHeadX || hit.inHeadY) this.pressHeader(hit, pointer)
    else this.pressCell(hit, pointer, isDouble)
  }

  // Pointer events carry no click count.
  private pressCount(pointer: Pointer): number {
    // Compared with the press just before, not with the first of the series.
    const before = this.lastPress
    const isNext =
      before &&
      pointer.time - before.pointer.time < DOUBLE_PRESS.time &&
      Math.abs(pointer.x - before.pointer.x) <= DOUBLE_PRESS.reach &&
      Math.abs(pointer.y - before.pointer.y) <= DOUBLE_PRESS.reach
    this.lastPress = { pointer, count: isNext ? before.count + 1 : 1 }
    return this.lastPress.count
  }

  private pressEdge(edge: Edge, hit: Hit, isDouble: boolean): void {
    const { props, geometry } = this.view
    const { what, index } = edge
    const selected = rangesOf(props.sel)
      .filter(what === 'cols' ? isWholeCols : isWholeRows)
      .flatMap(({ top, left, bottom, right }) => {
        const [first, last] = what === 'cols' ? [left, right] : [top, bottom]
        return Array.from({ length: last - first + 1 }, (_, i) => first + i)
      })
    // An edge within the selected lines sizes them all, any other edge only its own line.
    // Overlapping areas can name a line twice, hence the set.
    const indexes = selected.includes(index) ? [...new Set(selected)] : [index]
    if (isDouble) {
      props.onResize(what, indexes, 'auto')
      return
    }
    const size = geometry[what].axis.sizeOf(index)
    // Counted from the header's side, so a drag away from the header widens the column in both
    // reading directions.
    const start = what === 'cols' ? hit.lx : hit.ly
    this.drag = { kind: 'resize', ...edge, indexes, start, startSize: size, size }
  }

  private pressHeader(hit: Hit, { shift, ctrl }: Pointer): void {
    const { props, geometry } = this.view
    const { cols, rows } = geometry
    const mode = placeOf(hit)
    const first = mode === 'col' ? { r: 0, c: hit.c } : { r: hit.r, c: 0 }
    // The active cell is taken at the scroll offset, while the anchor stays in the sheet's first
    // row or column.
    const inView =
      mode === 'col' ? { ...first, r: rows.lineAt(rows.scroll) } : { ...first, c: cols.lineAt(cols.scroll) }
    // Shift keeps the active cell, anchor and areas, and only the range is drawn anew from the old
    // anchor. Ctrl starts afresh with the former ranges as areas. Without either, the areas are
    // dropped.
    const start = shift
      ? props.sel
      : { active: inView, anchor: first, ...(ctrl && { areas: selectedBefore(props.sel) }) }
    this.startSelecting(mode, { ...start, range: this.rangeTo(mode, start.anchor, hit) })
  }

  private startPointing(hit: Hit): void {
    const mode = placeOf(hit)
    const anchor = { r: hit.r, c: hit.c }
    const range = this.rangeTo(mode, anchor, anchor)
    this.drag = { kind: 'point', mode, anchor, range }
    // The selection is left alone; the range goes out at once, so a press without a move is
    // enough.
    this.view.props.onPoint(range, 'click')
  }

  private pressCell(hit: Hit, { shift, ctrl }: Pointer, isDouble: boolean): void {
    const { props, geometry } = this.view
    const { sheet, sel } = props
    const pressed = single(sheet, hit.r, hit.c)
    const { r, c } = pressed.active
    const cell = sheet.cell(r, c)
    // The order decides. The handle sits on the selection's corner and reaches into neighbouring
    // cells, so it is tested before anything that belongs to the cell under the pointer.
    if (onFillHandle(geometry, hit, sel.range)) {
      this.drag = { kind: 'fill', from: sel, to: sel.range }
    } else if (filterButtonAt(geometry, hit, sheet.field('filter'))) {
      const box = geometry.box(hit.r, hit.c)
      // The client point is the cell's lower corner on the trailing side, which is the left one
      // from right to left.
      props.onFilterButton(hit.c, ...this.host.toClient(geometry.rtl ? box.x : box.x + box.w, box.y + box.h))
    } else if (cell?.s?.check && !shift && !isDouble) {
      props.onSelect(pressed, 'end')
      props.onToggleCheck(r, c)
    } else if (cell?.link && ctrl) {
      props.onLink(cell.link)
    } else if (isDouble) {
      props.onSelect(pressed, 'end')
      props.onEdit()
    } else if (shift) {
      this.startSelecting('cell', { ...sel, range: this.rangeTo('cell', sel.anchor, hit) })
    } else {
      this.startSelecting('cell', ctrl ? { ...pressed, areas: selectedBefore(sel) } : pressed)
    }
  }

  private startSelecting(mode: SelectMode, selection: SheetSelection): void {
    // The old selection must be taken before the callback, which may replace the one in the props.
    // `giveUp` returns to it.
    this.drag = { kind: 'select', mode, selection, before: this.view.props.sel }
    this.view.props.onSelect(selection, 'click')
  }

  private rangeTo(mode: SelectMode, anchor: CellPosition, to: CellPosition): CellRange {
    const range = between(anchor, to)
    if (mode === 'col') return { ...range, top: 0, bottom: MAX_ROWS - 1 }
    if (mode === 'row') return { ...range, left: 0, right: MAX_COLS - 1 }
    // Only cell ranges grow to whole merged blocks; whole rows and columns stay exactly as wide as
    // they were dragged.
    return expandMerges(this.view.props.sheet, range)
  }

  cursorAt({ x, y }: Pointer): string {
    const { props, geometry } = this.view
    const hit = geometry.hit(x, y)
    // The same order as in `press`, so the cursor announces what a press would do there.
    const edge = edgeAt(geometry, hit)
    if (edge) return edge.what === 'cols' ? 'col-resize' : 'row-resize'
    if (hit.inHeadY) return hit.inHeadX ? 'default' : 's-resize'
    if (hit.inHeadX) return geometry.rtl ? 'w-resize' : 'e-resize'
    if (onFillHandle(geometry, hit, props.sel.range)) return 'crosshair'
    return filterButtonAt(geometry, hit, props.sheet.field('filter')) ? 'pointer' : 'cell'
  }

  move(pointer: Pointer): void {
    this.last = pointer
    this.dragTo(pointer)
    // One timer serves the whole drag: further moves near the edge do not start another, and a
    // move back inside stops it. Without a drag the step is zero, so plain hovering never scrolls.
    if (this.scrollStep(pointer).some(Boolean))
      this.autoscroll ??= setInterval(this.scrollOn, AUTOSCROLL.every)
    else this.close()
  }

  /**
   * An arrow function, because the timer calls it without `this`.
   */
  private readonly scrollOn = () => {
    if (!this.last) return
    this.view.scrollBy(...this.scrollStep(this.last))
    // The pointer has not moved, but another cell now lies under it, so the range has to be worked
    // out again.
    this.dragTo(this.last)
  }

  /** A drag along a header scrolls only along it. */
  private scrollStep({ x, y }: Pointer): [number, number] {
    const { drag } = this
    if (!drag || drag.kind === 'resize') return [0, 0]
    const geo = this.view.geometry
    const mode = drag.kind === 'fill' ? 'cell' : drag.mode
    // Anything before the cells counts as the near edge, the header included. The far one begins
    // 10 px inside the grid: at a width of 800, beyond 790.
    const way = (at: number, head: number, size: number) =>
      at < head ? -1 : Number(at > size - AUTOSCROLL.margin)
    return [
      mode === 'row' ? 0 : way(geo.left(x), geo.headW, geo.width) * AUTOSCROLL.x,
      mode === 'col' ? 0 : way(y, geo.headH, geo.height) * AUTOSCROLL.y,
    ]
  }

  private dragTo({ x, y }: Pointer): void {
    const { drag } = this
    const { props, geometry } = this.view
    const hit = geometry.hit(x, y)
    if (drag?.kind === 'resize') {
      const { what, index, start, startSize } = drag
      // Measured from the press, not from the last move, so nothing adds up along the way. A drag
      // from 100 to 110 at zoom 2 turns 72 into 77. The size stops at 0.
      drag.size = Math.max(0, startSize + ((what === 'cols' ? hit.lx : hit.ly) - start) / geometry.zoom)
      // The line's leading edge stays put and the dragged one follows the size. `left` mirrors it
      // for right-to-left sheets.
      const at = geometry[what].place(index) + drag.size * geometry.zoom
      this.host.showResizeLine({ what, at: what === 'cols' ? geometry.left(at) : at })
      return
    }
    const cell = draggedOver(geometry, hit)
    if (drag?.kind === 'point') {
      const range = this.rangeTo(drag.mode, drag.anchor, cell)
      // Reported only when the range changes, so moves within one cell stay silent. The new range
      // is stored in the same step for the next comparison.
      if (!sameRange(range, drag.range)) props.onPoint((drag.range = range), 'drag')
    } else if (drag?.kind === 'fill') {
      // Always worked out from the selection at the press, so dragging back shrinks the fill
      // again.
      const range = filledRange(drag.from.range, cell)
      if (!sameRange(range, drag.to)) props.onSelect({ ...drag.from, range: (drag.to = range) }, 'drag')
    } else if (drag) {
      const range = this.rangeTo(drag.mode, drag.selection.anchor, cell)
      if (sameRange(range, drag.selection.range)) return
      // Stored as well as reported, because `release` sends this selection once more as the final
      // one.
      drag.selection = { ...drag.selection, range }
      props.onSelect(drag.selection, 'drag')
    }
  }

  release(): void {
    const { drag } = this
    const { props } = this.view
    this.close()
    // Cleared before the callbacks, so `isDragging` is already false when they run.
    this.drag = null
    if (drag?.kind === 'resize') {
      this.host.showResizeLine(null)
      // Less than one sheet pixel is no resize, so a mere press on an edge leaves the sizes alone.
      if (Math.abs(drag.size - drag.startSize) >= 1) props.onResize(drag.what, drag.indexes, drag.size)
    } else if (drag?.kind === 'fill') {
      // The selection already shows the target range here; the fill gets the range at the press
      // and the final one. A `point` drag needs nothing at its release, as its last range has been
      // reported.
      if (!sameRange(drag.from.range, drag.to)) props.onFill(drag.from.range, drag.to)
    } else if (drag?.kind === 'select') {
      props.onSelect(drag.selection, 'end')
    }
  }

  /** Everything is as it was before the press. */
  giveUp(): void {
    const { drag } = this
    const { props } = this.view
    this.close()
    this.drag = null
    if (drag?.kind === 'resize') this.host.showResizeLine(null)
    else if (drag?.kind === 'point') props.onPoint(drag.range, 'givenUp')
    else if (drag) props.onSelect(drag.kind === 'fill' ? drag.from : drag.before, 'end')
  }
}

/** Over a header, a drag is on the first line in view: the sheet's first one would make the range jump there. */
function draggedOver({ cols, rows }: Geometry, hit: Hit): Hit {
  // At the header's end the offset is 0 where rows are frozen, which gives the first frozen row,
  // and the scroll offset where none are.
  const r = hit.inHeadY ? rows.lineAt(rows.offsetAt(rows.head)) : hit.r
  const c = hit.inHeadX ? cols.lineAt(cols.offsetAt(cols.head)) : hit.c
  return { ...hit, r, c }
}
