// How far the ink of a line reaches: vowel marks and tails stand out of its box, the rules above and below it do not
// belong to it.

import { channelsOf } from '../model/colors'
import type { Box } from '../model/geometry'
import { COVER_PADDING } from '../model/overlay'

const REACH = 0.5 // of the box's height, as is the next one
const INSIDE = 0.15
const DIFFERS = 60 // from the background, summed over the channels
const RULE = 0.5 // of a row: more ink than this is a rule, or another background
const THICK = 0.15 // of the box's height: a row with as much ink this far inside is of letters, unless it has no gaps

/** The box, grown or cut to the first clear row or rule of the drawing. An edge without one in reach stays. */
export function inkBox(canvas: HTMLCanvasElement, box: Box, pageWidth: number, background: string): Box {
  const context = canvas.getContext('2d')
  if (!context) return box
  const scale = canvas.width / pageWidth
  const [left, width] = [Math.floor(box.x * scale), Math.max(1, Math.ceil(box.w * scale))]
  const paper = channelsOf(background)
  const inkOfRow = (y: number) => {
    const { data } = context.getImageData(left, Math.round(y * scale), width, 1)
    let [count, stretch, longest] = [0, 0, 0]
    for (let i = 0; i < data.length; i += 4) {
      const isInk = paper.reduce((sum, value, c) => sum + Math.abs(data[i + c]! - value), 0) > DIFFERS
      stretch = isInk ? stretch + 1 : 0
      longest = Math.max(longest, stretch)
      if (isInk) count++
    }
    return { share: count / width, unbroken: longest / width }
  }
  const isRule = (y: number, way: number) => {
    const { share, unbroken } = inkOfRow(y)
    return unbroken > RULE || (share > RULE && inkOfRow(y - way * THICK * box.h).share <= RULE)
  }
  const beyond = (edge: number, way: number) => {
    for (let far = -INSIDE * box.h; far <= REACH * box.h; far += 1 / scale) {
      const y = edge + way * far
      if (isRule(y, way)) return far - 1 / scale - COVER_PADDING
      if (far >= 0 && !inkOfRow(y).share) return far
    }
    return 0
  }
  const [up, down] = [beyond(box.y, -1), beyond(box.y + box.h, 1)]
  return { ...box, y: box.y - up, h: box.h + up + down }
}
