// Strokes on a sheet: the object that a pen leaves, what the eraser and the lasso take, and the order of a replay.
// Points are x and y in turn, in the grid's pixels.

import {
  distanceToInk,
  type InkSpec,
  inkOf,
  insidePolygon,
  type PenSpec,
  type Point,
  type ReplayTiming,
} from '../../../ink'
import type { SheetObject } from '../../model/records'
import type { Sheet } from '../../model/workbook'
import { anchorOf, objectClip, objectRect, shownObjects, stackOf } from '../../objects'
import type { Pane, ScreenBox } from '../../objects/anchors'

/** What a stroke's box leaves around its points, on screen. */
export const marginOf = (pen: PenSpec, zoom: number) => (pen.width * zoom) / 2 + 2

interface Drawn {
  pen: PenSpec
  points: readonly number[]
  ms: number
  inkToShape: boolean
}

const tenths = (value: number) => Math.round(value * 10) / 10

export function inkObject({ pen, points, ms, inkToShape }: Drawn, pane: Pane): SheetObject {
  const { zoom } = pane
  const { spec, x, y } = inkOf({
    pen,
    points: points.map(value => value / zoom),
    ms: Math.round(ms),
    pad: marginOf(pen, zoom) / zoom,
    toShape: inkToShape || pen.kind === 'shape',
  })
  const [w, h] = [tenths(spec.w0), tenths(spec.h0)]
  const anchor = anchorOf({ x: x * zoom, y: y * zoom, w: w * zoom }, pane)
  return { kind: 'ink', anchor, w, h, spec: { ...spec, w0: w, h0: h } }
}

/** False where frozen rows or columns cover the object. */
function isSeenAt(object: SheetObject, pane: Pane, [x, y]: Point): boolean {
  const clip = objectClip(object, pane)
  return x >= clip.x && x <= clip.x + clip.w && y >= clip.y
}

/** A point counted from the corner of the box as it was before the object was turned and flipped. */
function inOwnBox({ rot, flipH, flipV }: SheetObject, box: ScreenBox, [x, y]: Point): Point {
  const angle = (-(rot ?? 0) * Math.PI) / 180
  const [dx, dy] = [x - box.x - box.w / 2, y - box.y - box.h / 2]
  const across = dx * Math.cos(angle) - dy * Math.sin(angle)
  const down = dx * Math.sin(angle) + dy * Math.cos(angle)
  return [box.w / 2 + (flipH ? -across : across), box.h / 2 + (flipV ? -down : down)]
}

export const ERASER_REACH = 8
const BOX_REACH = 10

/** The ids of the shown strokes that the eraser touches at any of these points. */
export function erasedAt(sheet: Sheet, pane: Pane, points: readonly Point[]): string[] {
  const isHit = (object: SheetObject) => {
    const box = objectRect(object, pane)
    return points.some(point => {
      const [x, y] = inOwnBox(object, box, point)
      if (Math.max(-x, -y, x - box.w, y - box.h) > BOX_REACH || !isSeenAt(object, pane, point)) return false
      const spec = object.spec as InkSpec
      return distanceToInk(spec, box.w, box.h, x, y) <= ERASER_REACH + (spec.pen.width * pane.zoom) / 2
    })
  }
  return shownObjects(sheet).flatMap(([id, object]) => (object.kind === 'ink' && isHit(object) ? id : []))
}

/** The ids of the shown objects whose centre lies inside the loop. */
export function lassoed(sheet: Sheet, pane: Pane, loop: readonly number[]): string[] {
  return shownObjects(sheet).flatMap(([id, object]) => {
    const { x, y, w, h } = objectRect(object, pane)
    const centre = [x + w / 2, y + h / 2] as const
    return insidePolygon(...centre, loop) && isSeenAt(object, pane, centre) ? id : []
  })
}

export interface ReplayedStroke extends ReplayTiming {
  id: string
  object: SheetObject
  spec: InkSpec
}

export interface Replay {
  sheet: Sheet
  strokes: readonly ReplayedStroke[]
  /** Milliseconds from its start. */
  end: number
}

const STROKE_MS = { least: 250, most: 1800 }
const PAUSE_MS = 120
const LAST_LOOK_MS = 400

/** All ink of the sheet, hidden strokes too, from the lowest up. */
export function replayOf(sheet: Sheet): Replay {
  const strokes: ReplayedStroke[] = []
  let delay = 0
  for (const [id, object] of stackOf(sheet)) {
    if (object.kind !== 'ink') continue
    const spec = object.spec as InkSpec
    const duration = Math.min(STROKE_MS.most, Math.max(STROKE_MS.least, spec.ms))
    strokes.push({ id, object, spec, delay, duration })
    delay += duration + PAUSE_MS
  }
  return { sheet, strokes, end: delay + LAST_LOOK_MS }
}
