// Hiding an old line without what stands between and beside its letters: a slanting scan has the next line in the same
// box, and a table its rules.

import { channelsOf } from '../model/colors'
import type { Mask } from '../model/edits'
import { type Box, holds, type Point } from '../model/geometry'
import { coverBox } from '../model/overlay'

const REACH = 0.5 // of the box's height
const DIFFERS = 60 // from the paper, summed over the channels
const OWN = 0.75 // of a shape's pixels, inside the line's box
const RULE = 0.95 // of a row's or column's pixels
const BODY = [0.2, 0.85] as const // of the box's height: a full row there is a stroke of joined letters, and no rule

interface MaskedLine {
  covered: Box
  outliers: readonly Point[]
  others: readonly Box[]
  pageWidth: number
  paper: string
}

/**
 * `covered` is what a plain cover would hide, `outliers` the middles of glyphs that stand outside the line's box, `others` the boxes of the page's other lines. Nothing
 * where all ink under that cover is the line's own.
 */
export function letterMask(
  canvas: HTMLCanvasElement,
  box: Box,
  { covered, outliers, others, pageWidth, paper }: MaskedLine,
): Mask | undefined {
  const context = canvas.getContext('2d')
  const scale = canvas.width / pageWidth
  const [left, top] = [
    Math.max(0, Math.floor(box.x * scale) - 1),
    Math.max(0, Math.floor((box.y - REACH * box.h) * scale)),
  ]
  const width = Math.min(canvas.width, Math.ceil((box.x + box.w) * scale) + 1) - left
  const height = Math.min(canvas.height, Math.ceil((box.y + (1 + REACH) * box.h) * scale)) - top
  if (!context || width < 1 || height < 1) return undefined
  const drawing = context.getImageData(left, top, width, height)
  const { data } = drawing
  const channels = channelsOf(paper)
  const ink = Array.from(
    { length: width * height },
    (_none, at) => channels.reduce((sum, value, i) => sum + Math.abs(value - data[4 * at + i]!), 0) > DIFFERS,
  )
  const rowsOf = ({ y, h }: Box) => [Math.floor(y * scale) - top, Math.ceil((y + h) * scale) - top] as const
  const [first, last] = rowsOf(box)
  const [from, to] = rowsOf(coverBox(covered))
  const isHidden = (at: number) => at >= from * width && at < to * width
  const beside = others.filter(other => other.y < box.y + 2 * box.h && other.y + other.h > box.y - box.h)
  const isOthers = (at: number) => {
    const [x, y] = [(left + (at % width)) / scale, (top + Math.floor(at / width)) / scale]
    return beside.some(other => holds([other.x, other.y, other.x + other.w, other.y + other.h], x, y))
  }
  const isInside = (at: number) =>
    (at >= first * width && at < last * width) || (isHidden(at) && !isOthers(at))
  const marks = new Set(
    outliers.map(([x, y]) => (Math.round(y * scale) - top) * width + Math.round(x * scale) - left),
  )

  const isBody = (y: number) => y > first + BODY[0] * (last - first) && y < first + BODY[1] * (last - first)
  const foreign = rulesIn(ink, width, height, y => !isBody(y))
  const own = new Set<number>()
  for (const shape of shapesIn(ink, foreign, width)) {
    const inside = shape.filter(isInside)
    const isGround = shape.some(at => at < width) && shape.some(at => at >= (height - 1) * width)
    if (isGround) for (const at of inside) own.add(at)
    else if (inside.length >= OWN * shape.length || shape.some(at => marks.has(at)))
      for (const at of shape) own.add(at)
    else {
      // Letters of two lines that touch are parted where the line's box ends.
      const isTouching = inside.length > (1 - OWN) * shape.length
      for (const at of shape) (isTouching && isInside(at) ? own : foreign).add(at)
    }
  }
  if (!ink.some((isInk, at) => isInk && isHidden(at) && foreign.has(at))) return undefined

  const clear = ink.flatMap((isInk, at) => (isInk ? [] : at))
  const ground = [0, 1, 2].map(
    i => clear.map(at => data[4 * at + i]!).sort((a, b) => a - b)[clear.length >> 1] ?? channels[i]!,
  )
  data.fill(0)
  const around = [-width - 1, -width, -width + 1, -1, 0, 1, width - 1, width, width + 1]
  for (const at of own)
    for (const step of around)
      if (at + step >= 0 && at + step < ink.length && !foreign.has(at + step))
        data.set([...ground, 255], 4 * (at + step))
  const picture = document.createElement('canvas')
  Object.assign(picture, { width, height })
  picture.getContext('2d')?.putImageData(drawing, 0, 0)
  const place = { x: left / scale, y: top / scale, w: width / scale, h: height / scale }
  return { ...place, src: picture.toDataURL('image/png') }
}

/** The pixels of upright rules, which may lean by one, and of those above and below the line. */
function rulesIn(
  ink: readonly boolean[],
  width: number,
  height: number,
  mayHoldRule: (row: number) => boolean,
): Set<number> {
  const found = new Set<number>()
  for (let y = 0; y < height; y++) {
    const row = Array.from({ length: width }, (_none, x) => y * width + x)
    if (mayHoldRule(y) && row.filter(at => ink[at]).length >= RULE * width)
      for (const at of row) found.add(at)
  }
  for (let x = 0; x < width; x++) {
    const rows = Array.from({ length: height }, (_none, y) => y * width + x)
    const isInked = (at: number) => ink[at] || (x > 0 && ink[at - 1]) || (x < width - 1 && ink[at + 1])
    if (rows.filter(isInked).length >= RULE * height) for (const at of rows) found.add(at)
  }
  return found
}

/** The pixels of each stretch of ink that hangs together. */
function shapesIn(ink: readonly boolean[], without: ReadonlySet<number>, width: number): number[][] {
  const seen = new Set(without)
  const shapes: number[][] = []
  for (const [start, isInk] of ink.entries()) {
    if (!isInk || seen.has(start)) continue
    seen.add(start)
    const shape = [start]
    for (const at of shape) {
      const column = at % width
      for (const across of [-1, 0, 1])
        for (const down of [-width, 0, width]) {
          const next = at + across + down
          if (column + across < 0 || column + across >= width || !ink[next] || seen.has(next)) continue
          seen.add(next)
          shape.push(next)
        }
    }
    shapes.push(shape)
  }
  return shapes
}
