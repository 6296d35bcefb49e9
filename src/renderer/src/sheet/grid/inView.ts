// What a layer over the grid needs to know of one direction: where a line stands, and whether it is seen there.

import type { PaneAxis } from '../objects/anchors'

/** From the header's side, in the grid's pixels. */
export interface LineSpan {
  start: number
  end: number
  /** Where the line's part of the pane begins: before it lie the header and, for a line that scrolls, the frozen ones. */
  edge: number
}

export function lineSpan(
  { axis, head, frozen, frozenSize, scroll }: PaneAxis,
  zoom: number,
  first: number,
  last = first,
): LineSpan {
  const shift = (line: number) => head - (line < frozen ? 0 : scroll)
  return {
    start: axis.start(first) * zoom + shift(first),
    end: axis.start(last + 1) * zoom + shift(last),
    edge: head + (first < frozen ? 0 : frozenSize),
  }
}

/** Whether it is not hidden, and its middle lies between the edge of its part and the end of the pane. */
export function isInView({ start, end, edge }: LineSpan, length: number): boolean {
  return end > start && (start + end) / 2 >= edge && start < length
}
