// What a drag makes of the frames that it holds: moving, resizing and turning.

import type { Box } from '../model'
import { boundsOf, type SmartLine, type SnapOptions, snapMove } from './snapping'

export interface Point {
  x: number
  y: number
}

export interface Frame extends Box {
  rot?: number
}

/** By element id. */
export type Frames = ReadonlyMap<string, Frame>

export const HANDLES = ['nw', 'n', 'ne', 'e', 'se', 's', 'sw', 'w'] as const
export type Handle = (typeof HANDLES)[number]

export interface Drag {
  grip: 'move' | 'rotate' | Handle
  start: Point
  frames: Frames
  snap: SnapOptions
}

export interface Preview {
  frames: Frames
  lines: readonly SmartLine[]
}

/** What a drag has changed of a frame: others may have changed the rest meanwhile. */
export const changedIn = (frame: Frame, before: Frame): Partial<Frame> =>
  Object.fromEntries(Object.entries(frame).filter(([field, value]) => value !== before[field as keyof Frame]))

interface Modifiers {
  shiftKey: boolean
  altKey: boolean
}

export const LEAST_SIZE = 10
const ANGLE_STEP = 15

/**
 * The remainder is taken twice because `%` keeps the sign: -90 gives -90, then 270. An angle of
 * 359.6 rounds to 360 and comes out as 0, so the result lies from 0 to 359.
 */
export const wholeDegrees = (angle: number): number => ((Math.round(angle) % 360) + 360) % 360

const mapFrames = (frames: Frames, change: (frame: Frame) => Frame): Frames =>
  new Map([...frames].map(([id, frame]) => [id, change(frame)]))

/**
 * All frames snap as one, by their common bounds, and get the same `dx` and `dy`. Shift keeps the
 * axis with the longer way, the vertical one on a tie. Alt skips snapping, so no lines are shown.
 */
function moved({ frames, snap }: Drag, by: Point, { shiftKey, altKey }: Modifiers): Preview {
  const across = Math.abs(by.x) > Math.abs(by.y)
  const free = { dx: shiftKey && !across ? 0 : by.x, dy: shiftKey && across ? 0 : by.y, lines: [] }
  const { dx, dy, lines } = altKey ? free : snapMove(boundsOf([...frames.values()]), free.dx, free.dy, snap)
  const move = (frame: Frame) => ({ ...frame, x: Math.round(frame.x + dx), y: Math.round(frame.y + dy) })
  return { frames: mapFrames(frames, move), lines }
}

/**
 * The angle runs from the frame's middle to the pointer, wherever the drag began. `atan2` gives
 * -90 straight above the middle, so adding 90 makes that 0, and a pointer to the right gives 90.
 * In steps, 52 becomes 45.
 */
function turned(frame: Frame, to: Point, inSteps: boolean): Frame {
  const angle = (Math.atan2(to.y - frame.y - frame.h / 2, to.x - frame.x - frame.w / 2) * 180) / Math.PI + 90
  const rot = wholeDegrees(inSteps ? Math.round(angle / ANGLE_STEP) * ANGLE_STEP : angle)
  // An upright frame has `rot` undefined, but the key stays, so `changedIn` still reports it for a
  // frame that was turned before.
  return { ...frame, rot: rot || undefined }
}

function turnedBy({ x, y }: Point, degrees: number): Point {
  const angle = (degrees * Math.PI) / 180
  const [sin, cos] = [Math.sin(angle), Math.cos(angle)]
  return { x: x * cos - y * sin, y: x * sin + y * cos }
}

const middleOf = ({ x, y, w, h }: Box): Point => ({ x: x + w / 2, y: y + h / 2 })

/** A turned frame is pulled along its own sides, and the opposite corner stays where it is seen. */
function resized(frame: Frame, handle: Handle, by: Point, inProportion: boolean): Frame {
  const { rot = 0 } = frame
  // The pull is turned back into the frame's own axes: at `rot` 90, a pull of 20 downwards becomes
  // 20 to the right, and the `e` handle widens the frame.
  const upright = resizedUpright(frame, handle, turnedBy(by, -rot), inProportion)
  const [before, after] = [middleOf(frame), middleOf(upright)]
  // A frame turns about its middle, which resizing moves. That shift must be turned to the
  // screen's axes, or the fixed corner would wander.
  const shift = turnedBy({ x: after.x - before.x, y: after.y - before.y }, rot)
  const { w, h } = upright
  return {
    ...frame,
    x: Math.round(before.x + shift.x - w / 2),
    y: Math.round(before.y + shift.y - h / 2),
    w: Math.round(w),
    h: Math.round(h),
  }
}

function resizedUpright(frame: Frame, handle: Handle, by: Point, inProportion: boolean): Box {
  const side = (size: number, grow: string, shrink: string, move: number) => {
    if (handle.includes(grow)) return Math.max(LEAST_SIZE, size + move)
    return handle.includes(shrink) ? Math.max(LEAST_SIZE, size - move) : size
  }
  let w = side(frame.w, 'e', 'w', by.x)
  let h = side(frame.h, 's', 'n', by.y)
  // The larger ratio wins, so neither side falls below its least size: 100 × 50 pulled to 120 × 80
  // becomes 160 × 80.
  if (inProportion && handle.length === 2 && frame.w > 0 && frame.h > 0) {
    const ratio = Math.max(w / frame.w, h / frame.h)
    w = frame.w * ratio
    h = frame.h * ratio
  }
  // The right edge is held, also where the least size stops the pull: x 100 and w 50 pulled by 60
  // give w 10 and x 140.
  const x = handle.includes('w') ? frame.x + frame.w - w : frame.x
  const y = handle.includes('n') ? frame.y + frame.h - h : frame.y
  return { x, y, w, h }
}

/**
 * Each preview is worked out from `drag.frames` and the whole way since `start`, so rounding does
 * not add up over a long drag.
 */
export function previewOf(drag: Drag, to: Point, modifiers: Modifiers): Preview {
  const { grip, start } = drag
  const by = { x: to.x - start.x, y: to.y - start.y }
  if (grip === 'move') return moved(drag, by, modifiers)
  const change = (frame: Frame) =>
    grip === 'rotate' ? turned(frame, to, modifiers.shiftKey) : resized(frame, grip, by, modifiers.shiftKey)
  return { frames: mapFrames(drag.frames, change), lines: [] }
}
