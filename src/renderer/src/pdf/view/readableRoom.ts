// How far along its row a line can be read: white words that grow out of a dark box are lost on the page beside it, and
// dark ones in a coloured box belong to it.

import { channelsOf } from '../model/colors'
import type { Box } from '../model/geometry'

const READABLE = 120 // between letters and ground, summed over the channels
const BROAD = 3 // page units: what is narrower is a border or a letter
const ROWS = [0.15, 0.5, 0.85] // of the line's height

/** Nothing where it can be read from edge to edge. `color` is that of the letters. */
export function readableRoom(
  canvas: HTMLCanvasElement,
  { x, y, w, h }: Box,
  color: string,
  pageWidth: number,
): Box | undefined {
  const context = canvas.getContext('2d')
  if (!context) return undefined
  const scale = canvas.width / pageWidth
  const letters = channelsOf(color)
  const rows = ROWS.map(
    share => context.getImageData(0, Math.round((y + share * h) * scale), canvas.width, 1).data,
  )
  const pixelOf = (row: Uint8ClampedArray, at: number) => {
    const pixel = 4 * Math.round(at * scale)
    return [...row.subarray(pixel, pixel + 3)]
  }
  const isLike = (one: readonly number[], other: readonly number[]) =>
    one.reduce((sum, value, i) => sum + Math.abs(value - (other[i] ?? 0)), 0) < READABLE
  const isLost = (at: number) => {
    const lost = rows.filter(row => {
      const [here, ground, paper] = [at, x - 1, 1].map(place => pixelOf(row, place)) as [
        number[],
        number[],
        number[],
      ]
      return isLike(letters, here) || (isLike(here, paper) && !isLike(ground, paper))
    })
    return lost.length > 1
  }
  const reach = (from: number, way: 1 | -1) => {
    let lost = 0
    for (let at = from; at > 0 && at < pageWidth - 1; at += way) {
      lost = isLost(at) ? lost + 1 : 0
      if (lost > BROAD) return at - way * BROAD
    }
    return way < 0 ? 0 : pageWidth
  }
  const [left, right] = [reach(x - 1, -1), reach(x + w + 1, 1)]
  return left > 0 || right < pageWidth ? { x: left, y, w: right - left, h } : undefined
}
