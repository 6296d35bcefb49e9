// Boxes of floating objects in files, which place what lies on its side by the box that it covers.

import type { Axis } from '../model/layout'
import type { SheetObject } from '../model/records'

export type Box = Pick<SheetObject, 'anchor' | 'w' | 'h'>

export interface Axes {
  cols: Axis
  rows: Axis
}

export const EMU_PER_PX = 9525
export const PER_DEGREE = 60_000

export const isOnSide = (rot = 0): boolean => rot % 180 === 90

/** The box whose corner is so far from the sheet's start and top; it is pushed into the sheet. */
export function boxAt(x: number, y: number, w: number, h: number, { cols, rows }: Axes): Box {
  const [c, r] = [cols.at(x), rows.at(y)]
  const [dx, dy] = [x - cols.start(c), y - rows.start(r)].map(offset => Math.max(0, Math.round(offset)))
  return { anchor: { r, c, dx, dy }, w, h }
}

/** Turned by a quarter about its centre. */
export function turnedBox({ anchor, w, h }: Box, axes: Axes): Box {
  const x = axes.cols.start(anchor.c) + anchor.dx + (w - h) / 2
  const y = axes.rows.start(anchor.r) + anchor.dy + (h - w) / 2
  return boxAt(x, y, h, w, axes)
}

/** With offsets that lie within their cell, as other programs cut them there. What stands in a hidden line stays. */
export function settledBox(box: Box, axes: Axes): Box {
  const { r, c, dx, dy } = box.anchor
  const fits = (offset: number, size: number) => !size || (offset >= 0 && offset < size)
  if (fits(dx, axes.cols.sizeOf(c)) && fits(dy, axes.rows.sizeOf(r))) return box
  return boxAt(axes.cols.start(c) + dx, axes.rows.start(r) + dy, box.w, box.h, axes)
}
