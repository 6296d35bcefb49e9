// Frames: what pictures are cut to where it is no upright box, such as a circle or a slanted one.

import { apply, type Matrix, type PdfRect, type Point } from './geometry'
import { fmt } from './writing'

/** A piece of a path: its command and the points that it names, in the page's user space. */
export interface Segment {
  word: string
  points: readonly Point[]
}

export interface Frame {
  path: readonly Segment[]
  word: 'W' | 'W*'
}

const PLAY = 0.01

/** Whether the path goes round the box that it lies in, along its sides. */
export function isBox(path: readonly Segment[], [x0, y0, x1, y1]: PdfRect): boolean {
  const isAt = (a: number, b: number) => Math.abs(a - b) < PLAY
  const points = path.flatMap(({ points }) => points)
  const corners = new Set(points.map(([x, y]) => `${isAt(x, x0)} ${isAt(y, y0)}`))
  return (
    corners.size === 4 &&
    path.every(({ word }) => 'mlh'.includes(word)) &&
    points.every(([x, y]) => (isAt(x, x0) || isAt(x, x1)) && (isAt(y, y0) || isAt(y, y1)))
  )
}

/** The commands that cut to the frame after it was moved. */
export const frameText = ({ path, word }: Frame, move: Matrix): string =>
  [
    ...path.flatMap(({ word, points }) => [...points.flatMap(([x, y]) => apply(move, x, y).map(fmt)), word]),
    word,
    'n',
  ].join(' ')
