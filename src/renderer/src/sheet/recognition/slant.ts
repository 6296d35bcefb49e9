// The slant of a scanned or photographed table: its rules can only be found, and its rows told apart, when they are level.

import type { GrayPicture } from './rules'

const DEGREE = Math.PI / 180
const MOST = 4
const STEP = 0.1
/** Degrees that do no harm, and that a level picture may seem to have. */
const LEVEL = 0.2
/** From the ground, in shades. */
const INK = 60
/** So many columns tell as much as all. */
const COLUMNS = 400

/** In radians, downward to the right. The rows of a level picture are either full of ink or empty. */
export function slantOf({ pixels, width, height }: GrayPicture): number {
  const step = Math.max(1, Math.floor(width / COLUMNS))
  const ground = pixels.filter((_value, i) => i % 97 === 0).sort()
  const paper = ground[ground.length >> 1] ?? 0
  const ink: [x: number, y: number][] = []
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x += step)
      if (Math.abs(pixels[y * width + x] - paper) > INK) ink.push([x - width / 2, y])
  const contrastAt = (degrees: number) => {
    const slope = Math.tan(degrees * DEGREE)
    const reach = Math.ceil((Math.abs(slope) * width) / 2) + 1
    const rows = new Uint32Array(height + 2 * reach)
    for (const [x, y] of ink) rows[Math.round(y - slope * x) + reach]++
    return rows.reduce((sum, count) => sum + count * count, 0)
  }
  let [found, most] = [0, contrastAt(0)]
  for (let i = -MOST / STEP; i <= MOST / STEP; i++) {
    const contrast = contrastAt(i * STEP)
    if (contrast > most) [found, most] = [i * STEP, contrast]
  }
  return Math.abs(found) > LEVEL ? found * DEGREE : 0
}
