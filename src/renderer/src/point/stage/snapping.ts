// Snapping: a dragged box is pulled onto the grid, a guide, or an edge or middle of the slide or of another object.

import { among, filledWith, flag } from '../../../../common/cleaning'
import type { Box, StageGuides } from '../model'
import type { Stage } from './size'

/** One centimetre in stage pixels. */
export const CM = 96 / 2.54
export const GRID_SPACINGS = [0.1, 0.2, 0.25, 0.5, 1, 2]

export interface GridPrefs {
  ruler: boolean
  grid: boolean
  guides: boolean
  snapGrid: boolean
  smart: boolean
  spacing: number // cm
}

export const DEFAULT_GRID: GridPrefs = {
  ruler: false,
  grid: false,
  guides: false,
  snapGrid: false,
  smart: true,
  spacing: 0.5,
}

export const cleanGrid = filledWith<GridPrefs>(
  {
    ruler: flag,
    grid: flag,
    guides: flag,
    snapGrid: flag,
    smart: flag,
    spacing: among(...GRID_SPACINGS),
  },
  DEFAULT_GRID,
)

export type Axis = 'x' | 'y'
export const LENGTH_ON = { x: 'w', y: 'h' } as const

/** A vertical line at an `x`, or a horizontal one at a `y`. */
export interface SmartLine {
  axis: Axis
  at: number
}

export interface SnapOptions {
  prefs: GridPrefs
  guides: StageGuides
  others: readonly TurnedBox[]
  scale: number
  stage: Stage
}

const NEAR_PX = 7 // on screen

/** A box that may be turned around its middle. */
export type TurnedBox = Box & { rot?: number }

/** The upright box around one as it is seen. */
export function seenBox({ x, y, w, h, rot }: TurnedBox): Box {
  if (!rot) return { x, y, w, h }
  const angle = (rot * Math.PI) / 180
  const [sin, cos] = [Math.abs(Math.sin(angle)), Math.abs(Math.cos(angle))]
  const [width, height] = [w * cos + h * sin, w * sin + h * cos]
  return { x: x + (w - width) / 2, y: y + (h - height) / 2, w: width, h: height }
}

export function boundsOf(turned: readonly TurnedBox[]): Box {
  const boxes = turned.map(seenBox)
  const x = Math.min(...boxes.map(box => box.x))
  const y = Math.min(...boxes.map(box => box.y))
  const w = Math.max(...boxes.map(box => box.x + box.w)) - x
  const h = Math.max(...boxes.map(box => box.y + box.h)) - y
  return { x, y, w, h }
}

/** A gridline always runs through the middle of the slide. */
export function gridOf(length: number, spacing: number): { origin: number; step: number } {
  const step = spacing * CM
  return { origin: (length / 2) % step, step }
}

const edgesOf = (start: number, size: number) => [start, start + size / 2, start + size]

function snapAxis(axis: Axis, box: Box, move: number, options: SnapOptions) {
  const { prefs, guides, others, scale, stage } = options
  const size = LENGTH_ON[axis]
  const edges = edgesOf(box[axis] + move, box[size])
  let best: { shift: number; at?: number } | undefined
  if (prefs.snapGrid) {
    const { origin, step } = gridOf(stage[size], prefs.spacing)
    best = { shift: Math.round((edges[0] - origin) / step) * step + origin - edges[0] }
  }
  const targets = prefs.guides ? [...guides[axis]] : []
  if (prefs.smart) {
    targets.push(...edgesOf(0, stage[size]))
    for (const other of others) {
      const seen = seenBox(other)
      targets.push(...edgesOf(seen[axis], seen[size]))
    }
  }
  for (const at of targets) {
    for (const edge of edges) {
      const distance = Math.abs(at - edge)
      if (distance <= NEAR_PX / scale && (!best || distance < Math.abs(best.shift)))
        best = { shift: at - edge, at }
    }
  }
  const lines: SmartLine[] = best?.at === undefined ? [] : [{ axis, at: best.at }]
  return { move: move + (best?.shift ?? 0), lines }
}

/** `box` is the place before the move. */
export function snapMove(box: Box, dx: number, dy: number, options: SnapOptions) {
  const x = snapAxis('x', box, dx, options)
  const y = snapAxis('y', box, dy, options)
  return { dx: x.move, dy: y.move, lines: [...x.lines, ...y.lines] }
}
