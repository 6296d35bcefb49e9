// The ruler's measures: where its marks and handles stand, and what a drag makes of them. All lengths in page px.

import { type DocLayout, pageDimensions } from '../../pageLayout/model'
import { MAX_INDENT } from '../../paragraph'

const PX_PER_CM = 96 / 2.54
const MIN_TEXT_WIDTH = 96 // left between the margins

export type HandleName = 'marginLeft' | 'marginRight' | 'indent' | 'textIndent'

/** What the handles show: stored values, or one that is being dragged. */
export type Handles = Record<HandleName, number>

export interface TextEdges {
  w: number
  left: number // of the text, from the page's left edge
  right: number
}

/** Pages that face each other have their margins the other way round on even ones. */
export const isTurned = (layout: DocLayout, page: number): boolean => layout.mirrorMargins && page % 2 === 0

export function textEdges(
  layout: DocLayout,
  { marginLeft, marginRight }: Handles,
  turned = false,
): TextEdges {
  const { w } = pageDimensions(layout)
  const inner = marginLeft + (layout.gutterPos === 'left' ? layout.gutter : 0)
  return turned ? { w, left: marginRight, right: w - inner } : { w, left: inner, right: w - marginRight }
}

export interface Tick {
  x: number
  label?: number // whole centimetres from the edge where lines begin
}

const LEAST_GAP = 18 // px on screen between two numbers

/** Every half centimetre, counted away from where lines begin; at a small zoom only as many as can be read. */
export function ticks({ w, left, right }: TextEdges, rtl: boolean, zoom = 1): Tick[] {
  const origin = rtl ? right : left
  const every = [1, 2, 5, 10].find(cm => cm * PX_PER_CM * zoom >= LEAST_GAP) ?? 20
  const found: Tick[] = []
  for (const side of [1, -1]) {
    for (let count = side === 1 ? 0 : 1; ; count++) {
      const x = origin + (side * count * every * PX_PER_CM) / 2
      if (x < 0 || x > w) break
      found.push(count && count % 2 === 0 ? { x, label: (count / 2) * every } : { x })
    }
  }
  return found
}

export const markerPlace = ({ left, right }: TextEdges, rtl: boolean, offset: number): number =>
  rtl ? right - offset : left + offset

const within = (value: number, least: number, most: number) =>
  Math.round(Math.max(least, Math.min(most, value)))

/** The value of a handle that was moved by so many px to the right. */
export function dragged(
  name: HandleName,
  start: Handles,
  w: number,
  rtl: boolean,
  dx: number,
  turned = false,
): number {
  const forward = rtl ? -dx : dx
  const growing = turned ? -dx : dx
  switch (name) {
    case 'marginLeft':
      return within(start.marginLeft + growing, 0, w - start.marginRight - MIN_TEXT_WIDTH)
    case 'marginRight':
      return within(start.marginRight - growing, 0, w - start.marginLeft - MIN_TEXT_WIDTH)
    case 'indent':
      return within(start.indent + forward, 0, MAX_INDENT)
    case 'textIndent':
      return within(start.textIndent + forward, -start.indent, MAX_INDENT)
  }
}
