// How far the ink of a line reaches: vowel marks and tails stand out of its box.

import type { Box } from '../model/geometry'

const REACH = 0.5 // of the box's height
const DIFFERS = 60 // summed over the channels
const RULE = 0.5 // of a row: more ink than this is a rule, or another background

/** The box, grown up and down to the first clear row of the drawing. An edge without one in reach stays. */
export function inkBox(canvas: HTMLCanvasElement, box: Box, pageWidth: number): Box {
  const context = canvas.getContext('2d')
  if (!context) return box
  const scale = canvas.width / pageWidth
  const [left, width] = [Math.floor(box.x * scale), Math.max(1, Math.ceil(box.w * scale))]
  const inkOfRow = (y: number) => {
    const { data } = context.getImageData(left, Math.round(y * scale), width, 1)
    let count = 0
    for (let i = 0; i < data.length; i += 4)
      if ([0, 1, 2].reduce((sum, c) => sum + Math.abs(data[i + c]! - data[c]!), 0) > DIFFERS) count++
    return count / width
  }
  const beyond = (edge: number, way: number) => {
    for (let far = 0; far <= REACH * box.h; far += 1 / scale) {
      const ink = inkOfRow(edge + way * far)
      if (ink > RULE) break
      if (!ink) return far
    }
    return 0
  }
  const [up, down] = [beyond(box.y, -1), beyond(box.y + box.h, 1)]
  return { ...box, y: box.y - up, h: box.h + up + down }
}
