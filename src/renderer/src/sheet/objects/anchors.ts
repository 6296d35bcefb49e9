// Anchors: the one conversion between an object's place in the sheet and its box on screen.
// Anchors count from the sheet's start side at 100 %; boxes are the grid's pixels from its top left corner.

import type { Axis } from '../model/layout'
import type { ObjectAnchor, SheetObject } from '../model/records'

export interface ScreenBox {
  x: number
  y: number
  w: number
  h: number
}

/** The rows or the columns of a pane. Lengths are zoomed. */
export interface PaneAxis {
  axis: Axis
  head: number
  frozen: number
  frozenSize: number
  scroll: number
}

export interface Pane {
  zoom: number
  rtl: boolean
  width: number
  rows: PaneAxis
  cols: PaneAxis
}

export type Placed = Pick<SheetObject, 'anchor' | 'w' | 'h'>

const placeOf = ({ axis, head, frozen, scroll }: PaneAxis, line: number, offset: number, zoom: number) =>
  head + (axis.start(line) + offset) * zoom - (line < frozen ? 0 : scroll)

/** An object stands still or scrolls with the cell of its anchor. */
export function objectRect({ anchor, w, h }: Placed, { zoom, rtl, width, rows, cols }: Pane): ScreenBox {
  const start = placeOf(cols, anchor.c, anchor.dx, zoom)
  return {
    x: rtl ? width - start - w * zoom : start,
    y: placeOf(rows, anchor.r, anchor.dy, zoom),
    w: w * zoom,
    h: h * zoom,
  }
}

/** Whether an anchor has been scrolled away beneath the header or the frozen lines. */
const isScrolledAway = (lines: PaneAxis, line: number, offset: number, zoom: number) =>
  line >= lines.frozen && placeOf(lines, line, offset, zoom) < lines.head + lines.frozenSize

function lineUnder(lines: PaneAxis, place: number, zoom: number, staysBeneath: boolean): [number, number] {
  const { axis, head, frozenSize, scroll } = lines
  const inside = place - head
  const isFrozen = frozenSize > 0 && inside < frozenSize && !(staysBeneath && inside + scroll >= frozenSize)
  const offset = Math.max(0, Math.round((isFrozen ? inside : inside + scroll) / zoom))
  const line = axis.at(offset)
  return [line, Math.max(0, Math.round(offset - axis.start(line)))]
}

/**
 * The anchor that puts an object into this box. `from` is the anchor that it had: a corner that lay out of sight beneath
 * the frozen lines goes on scrolling.
 */
export function anchorOf(box: Omit<ScreenBox, 'h'>, pane: Pane, from?: ObjectAnchor): ObjectAnchor {
  const { zoom, rtl, width, rows, cols } = pane
  const start = rtl ? width - box.x - box.w : box.x
  const [c, dx] = lineUnder(cols, start, zoom, !!from && isScrolledAway(cols, from.c, from.dx, zoom))
  const [r, dy] = lineUnder(rows, box.y, zoom, !!from && isScrolledAway(rows, from.r, from.dy, zoom))
  return { r, c, dx, dy }
}

/** Where an object may be seen: frozen rows and columns cover those that scroll. */
export function objectClip({ anchor }: Placed, { rtl, width, rows, cols }: Pane): ScreenBox {
  const edge = ({ head, frozen, frozenSize }: PaneAxis, line: number) =>
    head + (line < frozen ? 0 : frozenSize)
  const start = edge(cols, anchor.c)
  return { x: rtl ? 0 : start, y: edge(rows, anchor.r), w: width - start, h: Number.POSITIVE_INFINITY }
}
