// New text on a scan: the letters that it is written over must not shine through. Rules, dots and clear paper may.

import { channelsOf, sampleColors } from '../model/colors'
import type { Box } from '../model/geometry'
import { TRANSPARENT } from '../model/overlay'

const BODY = [0.2, 0.7] as const // of the box's height: where letters stand, above the rule that they stand on
const DIFFERS = 120 // summed over the channels
const PLAIN = 0.5 // of the pixels have the colour of the paper, else it is a photograph
const LETTERED = 0.4 // of the box's width
const ROWS = 0.5 // a dotted line is lower than a letter

/** The colour that hides the letters under a box; transparent where there are none. */
export function letterGround(canvas: HTMLCanvasElement, box: Box, pageWidth: number): string {
  const context = canvas.getContext('2d')
  const scale = canvas.width / pageWidth
  const left = Math.max(0, Math.round(box.x * scale))
  const width = Math.min(canvas.width - left, Math.round(box.w * scale))
  const [top, bottom] = BODY.map(share => Math.round((box.y + share * box.h) * scale)) as [number, number]
  if (!context || width < 1 || bottom <= top) return TRANSPARENT
  const { bg } = sampleColors(canvas, box, pageWidth)
  const paper = channelsOf(bg)
  const { data } = context.getImageData(left, top, width, bottom - top)
  const isInk = (x: number, y: number) =>
    paper.reduce((sum, value, i) => sum + Math.abs(value - data[4 * (y * width + x) + i]!), 0) > DIFFERS
  const block = Math.max(1, Math.round(bottom - top))
  let [ink, lettered] = [0, 0]
  for (let from = 0; from < width; from += block) {
    const columns = Math.min(block, width - from)
    let rows = 0
    for (let y = 0; y < bottom - top; y++) {
      let found = 0
      for (let x = from; x < from + columns; x++) if (isInk(x, y)) found++
      ink += found
      if (found > 0 && found < columns) rows++
    }
    if (rows >= ROWS * (bottom - top)) lettered += columns
  }
  const isPaper = ink < PLAIN * width * (bottom - top)
  return isPaper && lettered > LETTERED * width ? bg : TRANSPARENT
}
