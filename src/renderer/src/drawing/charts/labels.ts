// Labels among marks that lie anywhere: each stands where it covers no other one.

import { type Box, fixed, group, line, type Point, text, widthOf } from './marks'

interface Letters {
  size: number
  ink: string
  weight?: number
  /** Radians by which a label of one line is turned; it never stands on its head. */
  angle?: number
}

/** A label beside its mark, to which a line leads. */
interface Aside {
  mark: Point
  /** It has to lie in `room` and off the marks, and its line off those of others if it can. */
  room: Box
  marks: readonly Box[]
}

type Write = (lines: readonly string[], places: readonly Point[], letters: Letters, aside?: Aside) => string

const LEADER = '#6b7580'
const LINE_HEIGHT = 1.15 // of the letters' size
/** Pixels between the points at which a line is looked at. */
const STEP = 3
/** Pixels to the left and right of a label beside its mark: nearer, its figure would be read with another's name. */
const GAP = 9

/** Half the width and half the height of a label, in pixels. */
export const halfSize = (lines: readonly string[], size: number): Point => [
  (Math.max(...lines.map(widthOf)) * size) / 11 / 2,
  (LINE_HEIGHT * size * lines.length) / 2,
]

const overlap = (a: Box, b: Box) =>
  a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom
const around = ([x, y]: Point, w: number, h = w): Box => ({
  left: x - w,
  right: x + w,
  top: y - h,
  bottom: y + h,
})

/** From a mark to the nearest point of a label. */
const leaderTo = ({ left, right, top, bottom }: Box, [x, y]: Point): Point => [
  Math.max(left, Math.min(right, x)),
  Math.max(top, Math.min(bottom, y)),
]

function pointsBetween([x1, y1]: Point, [x2, y2]: Point): Point[] {
  const count = Math.ceil(Math.hypot(x2 - x1, y2 - y1) / STEP)
  return Array.from({ length: count }, (_, i) => [
    x1 + ((x2 - x1) * (i + 1)) / count,
    y1 + ((y2 - y1) * (i + 1)) / count,
  ])
}

/** Writes at the first of some places that is free; where none is, nothing: two texts over each other are no text. */
export function apartLabels(): Write {
  const taken: Box[] = []
  const isFree = (box: Box) => !taken.some(other => overlap(other, box))
  return (lines, places, { size, ink, weight = 400, angle = 0 }, aside) => {
    const height = LINE_HEIGHT * size
    const [w, h] = halfSize(lines, size)
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)].map(Math.abs)
    const boxAt = (place: Point) => around(place, w * cos + h * sin + (aside ? GAP : 0), w * sin + h * cos)
    const leader = (box: Box) =>
      aside ? pointsBetween(aside.mark, leaderTo(box, aside.mark)).map(point => around(point, 1)) : []
    const fits = (box: Box) =>
      !aside ||
      (box.left >= aside.room.left &&
        box.right <= aside.room.right &&
        box.top >= aside.room.top &&
        box.bottom <= aside.room.bottom &&
        !aside.marks.some(mark => overlap(mark, box)))
    const others = aside?.marks.filter(mark => !overlap(mark, around(aside.mark, 0))) ?? []
    const isClear = (point: Box) => isFree(point) && !others.some(mark => overlap(mark, point))
    const free = places.filter(each => isFree(boxAt(each)) && fits(boxAt(each)))
    const reached = (passes: (point: Box) => boolean) => free.find(each => leader(boxAt(each)).every(passes))
    const place = reached(isClear) ?? reached(isFree)
    if (!place) return ''
    const box = boxAt(place)
    taken.push(box, ...leader(box))
    const [x, y] = place
    const words = lines
      .map((each, i) => text(each, x, y + (i - (lines.length - 1) / 2) * height, 'middle', size, ink, weight))
      .join('')
    const degrees = (angle * 180) / Math.PI + (Math.cos(angle) < 0 ? 180 : 0)
    const turned = angle
      ? group(`transform="rotate(${fixed(degrees)} ${fixed(x)} ${fixed(y)})"`, words)
      : words
    return (aside ? line(aside.mark, leaderTo(box, aside.mark), LEADER) : '') + turned
  }
}
