// Targets: the small things that a press can take hold of, besides cells and headers.

import type { CellRange, SheetFilter } from '../model/records'
import type { Direction, Geometry, Hit } from './geometry'
import type { GridPlace } from './props'

const EDGE_REACH = 4
const HANDLE_REACH = 5
/** At 100 %. */
export const FILTER_BUTTON = 16
export const FILTER_MARGIN = 2
/** What a filter's button takes of its cell's width. */
export const FILTER_BUTTON_ROOM = FILTER_BUTTON + FILTER_MARGIN

/** The trailing edge of a row or column, in its header. */
export interface Edge {
  what: 'rows' | 'cols'
  index: number
}

const trailingEdge = (direction: Direction, i: number) =>
  direction.place(i) + direction.axis.sizeOf(i) * direction.zoom

export function edgeAt({ cols, rows }: Geometry, { r, c, lx, ly, inHeadX, inHeadY }: Hit): Edge | null {
  if (inHeadX === inHeadY) return null
  const [what, direction, i, at] = inHeadY
    ? (['cols', cols, c, lx] as const)
    : (['rows', rows, r, ly] as const)
  // At a small zoom the edges must leave something of the header to select it by.
  const reach = Math.min(EDGE_REACH, (direction.axis.sizeOf(i) * direction.zoom) / 4)
  if (Math.abs(at - trailingEdge(direction, i)) <= reach) return { what, index: i }
  if (i === 0 || Math.abs(at - direction.place(i)) > reach) return null
  let index = i - 1
  while (what === 'cols' && index > 0 && !direction.axis.sizeOf(index)) index--
  return { what, index }
}

export function filterButtonAt(geo: Geometry, hit: Hit, filter: SheetFilter | undefined): boolean {
  if (!filter || hit.inHeadX || hit.inHeadY) return false
  const { top, left, right } = filter.range
  if (hit.r !== top || hit.c < left || hit.c > right) return false
  return trailingEdge(geo.cols, hit.c) - hit.lx <= FILTER_BUTTON * geo.zoom + FILTER_MARGIN
}

export function onFillHandle({ cols, rows }: Geometry, { lx, ly }: Hit, range: CellRange): boolean {
  const near = (direction: Direction, i: number, at: number) => {
    const edge = trailingEdge(direction, i)
    const isCovered = i >= direction.frozen && edge < direction.head + direction.frozenSize
    return !isCovered && Math.abs(at - edge) <= HANDLE_REACH
  }
  return near(cols, range.right, lx) && near(rows, range.bottom, ly)
}

/** The corner counts as a cell. */
export function placeOf({ inHeadX, inHeadY }: Hit): GridPlace {
  if (inHeadX === inHeadY) return 'cell'
  return inHeadX ? 'row' : 'col'
}

/** The range that the fill handle has reached: longer in one direction only. */
export function filledRange(from: CellRange, { r, c }: Hit): CellRange {
  const vertical = Math.max(r - from.bottom, from.top - r) >= Math.max(c - from.right, from.left - c)
  return vertical
    ? { ...from, top: Math.min(from.top, r), bottom: Math.max(from.bottom, r) }
    : { ...from, left: Math.min(from.left, c), right: Math.max(from.right, c) }
}
