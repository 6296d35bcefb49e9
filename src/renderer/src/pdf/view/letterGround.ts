// New text on a scan: the letters that it is written over must not shine through. Rules, dots and clear paper may.

import { channelsOf, sampleColors } from '../model/colors'
import type { Box } from '../model/geometry'
import { TRANSPARENT } from '../model/overlay'

const BODY = [0.2, 0.7] as const // of the box's height: where letters stand, above the rule that they stand on
const DIFFERS = 120 // summed over the channels
const PLAIN = 0.5 // of what is around has the colour of the paper, else it is a photograph
const LETTERED = 0.4 // of the box's width
const ROWS = 0.5 // a dotted line is lower than a letter
const WORD_GAP = 0.2 // of the box's height, as is the next one
const REACH = 10
const RULE = 0.9 // of a column
const FAINT = 45 // thin rules and the edges of letters, summed as above
const SPECKS = 200 // of a column, for each page unit: a bad scan has as much between its words
const EDGE = 1 // page units, of a letter: fainter than some specks

/** The colour that hides the letters under a box; transparent where there are none. */
export function letterGround(canvas: HTMLCanvasElement, box: Box, pageWidth: number): string {
  const context = canvas.getContext('2d')
  const scale = canvas.width / pageWidth
  const around = { ...box, y: Math.max(0, box.y - box.h), h: 3 * box.h }
  const { bg } = sampleColors(canvas, around, pageWidth)
  const paper = channelsOf(bg)

  /** Which pixels are ink, row by row. */
  const inkIn = ({ x, y, w, h }: Box): boolean[][] => {
    const [left, top] = [Math.max(0, Math.round(x * scale)), Math.max(0, Math.round(y * scale))]
    const [width, height] = [
      Math.min(canvas.width - left, Math.round(w * scale)),
      Math.min(canvas.height - top, Math.round(h * scale)),
    ]
    if (!context || width < 1 || height < 1) return []
    const { data } = context.getImageData(left, top, width, height)
    const isInk = (pixel: number) =>
      paper.reduce((sum, value, i) => sum + Math.abs(value - data[4 * pixel + i]!), 0) > DIFFERS
    return Array.from({ length: height }, (_row, row) =>
      Array.from({ length: width }, (_pixel, column) => isInk(row * width + column)),
    )
  }
  const shareOf = (pixels: readonly boolean[]) => pixels.filter(Boolean).length / pixels.length
  if (!(shareOf(inkIn(around).flat()) < 1 - PLAIN)) return TRANSPARENT

  const [from, to] = BODY
  const rows = inkIn({ ...box, y: box.y + from * box.h, h: (to - from) * box.h })
  const width = rows[0]?.length ?? 0
  const block = 2 * rows.length // wide enough for a letter and the gap after it
  let lettered = 0
  for (let left = 0; left < width; left += block) {
    const inked = rows.filter(row => row.slice(left, left + block).some(Boolean))
    if (inked.length >= ROWS * rows.length) lettered += Math.min(block, width - left)
  }
  return lettered > LETTERED * width ? bg : TRANSPARENT
}

/** The box, widened to the ends of the words that it cuts: half a number reads as another one. Rules end it. */
export function wholeWords(canvas: HTMLCanvasElement, box: Box, pageWidth: number, ground: string): Box {
  const context = canvas.getContext('2d')
  if (!context) return box
  const scale = canvas.width / pageWidth
  const paper = channelsOf(ground)
  const [top, height] = [Math.max(0, Math.round(box.y * scale)), Math.max(1, Math.round(box.h * scale))]
  const middle = box.x + box.w / 2
  /** What is faint in a column, and in those beside it up to a page unit. */
  const inkAt = (x: number, width: number) => {
    const { data } = context.getImageData(Math.round(x * scale - (width - 1) / 2), top, width, height)
    return Array.from({ length: width * height }, (_pixel, at) =>
      paper.reduce((sum, value, i) => sum + Math.abs(value - data[4 * at + i]!), 0),
    ).filter(value => value > FAINT)
  }
  const isLettered = (x: number) => {
    const width = Math.max(1, Math.round(scale))
    return inkAt(x, width).reduce((sum, value) => sum + value, 0) > SPECKS * scale * width
  }
  const reach = (way: 1 | -1): number => {
    let end = box.w / 2
    for (let far = 0; far < end + WORD_GAP * box.h && far < box.w / 2 + REACH * box.h; far += 1 / scale) {
      const x = middle + way * far
      if (inkAt(x, 1).length > RULE * height) return far - 1 / scale
      if (far >= end && isLettered(x)) end = far + 1 / scale
    }
    return end + EDGE
  }
  const [left, right] = [reach(-1), reach(1)]
  return { ...box, x: middle - left, w: left + right }
}
