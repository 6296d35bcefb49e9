// Dragging: how a move of the pointer changes an object's box. Lengths are at 100 %, directions those of the screen.

import type { Axis, Layout } from '../model/layout'
import type { SheetObject } from '../model/records'
import { anchorOf, objectRect, type Pane, type Placed, type ScreenBox } from './anchors'

export const HANDLES = ['nw', 'n', 'ne', 'e', 'se', 's', 'sw', 'w'] as const
export type Handle = (typeof HANDLES)[number]

export const LEAST_SIZE = 16

/** The shift of the top left corner, and the change of size. */
export interface BoxChange {
  dx: number
  dy: number
  dw: number
  dh: number
}

const STRETCHING: readonly SheetObject['kind'][] = ['chart', 'slicer', 'timeline']

/** The edges opposite the handle stay where they are. */
export function resizing({ kind, w, h }: SheetObject, handle: Handle, x: number, y: number): BoxChange {
  const [across, down] = [/[ew]/.test(handle), /[ns]/.test(handle)]
  const [fromLeft, fromTop] = [handle.includes('w'), handle.includes('n')]
  let dw = across ? (fromLeft ? -x : x) : 0
  let dh = down ? (fromTop ? -y : y) : 0
  if (across && down && !STRETCHING.includes(kind)) {
    const ratio = w / h
    if (Math.abs(dw) / ratio > Math.abs(dh)) dh = dw / ratio
    else dw = dh * ratio
  }
  if (across) dw = Math.max(dw, LEAST_SIZE - w)
  if (down) dh = Math.max(dh, LEAST_SIZE - h)
  return { dx: fromLeft ? -dw : 0, dy: fromTop ? -dh : 0, dw, dh }
}

/** Objects stop together at the sheet's first row and column, so that a group keeps its shape. */
export function moving(
  objects: readonly Placed[],
  { rows, cols, rtl }: Pane,
  x: number,
  y: number,
): BoxChange {
  const above = Math.min(...objects.map(({ anchor }) => rows.axis.start(anchor.r) + anchor.dy))
  const before = Math.min(...objects.map(({ anchor }) => cols.axis.start(anchor.c) + anchor.dx))
  return { dx: rtl ? Math.min(x, before) : Math.max(x, -before), dy: Math.max(y, -above), dw: 0, dh: 0 }
}

export function changedRect(object: Placed, { dx, dy, dw, dh }: BoxChange, pane: Pane): ScreenBox {
  const { x, y, w, h } = objectRect(object, pane)
  const { zoom } = pane
  return { x: x + dx * zoom, y: y + dy * zoom, w: w + dw * zoom, h: h + dh * zoom }
}

/** Moved together on the sheet itself, whatever of it is on screen. `x` counts from its start side. */
export function nudged(objects: readonly Placed[], { rows, cols }: Layout, x: number, y: number): Placed[] {
  const whole = (axis: Axis) => ({ axis, head: 0, frozen: 0, frozenSize: 0, scroll: 0 })
  const pane = { zoom: 1, rtl: false, width: 0, rows: whole(rows), cols: whole(cols) }
  const change = moving(objects, pane, x, y)
  return objects.map(object => dropped(object, change, pane))
}

/** The place and size that are stored when the pointer lets go. */
export function dropped(object: Placed, change: BoxChange, pane: Pane): Placed {
  return {
    anchor: anchorOf(changedRect(object, change, pane), pane, object.anchor),
    w: change.dw ? Math.round(object.w + change.dw) : object.w,
    h: change.dh ? Math.round(object.h + change.dh) : object.h,
  }
}
