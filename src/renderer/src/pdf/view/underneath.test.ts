/*
 * Tries hides on drawings of 40 by 20 pixels, each made from a function that answers for one
 * pixel: black and opaque where there is ink, white and clear elsewhere. One helper makes both the
 * page, which is judged by its colours, and the cover, which is judged by its alpha.
 */
import { expect, test } from 'vitest'
import { hides } from './underneath'

const [WIDTH, HEIGHT] = [40, 20]
const drawn = (isInk: (x: number, y: number) => boolean) => ({
  width: WIDTH,
  height: HEIGHT,
  data: Uint8ClampedArray.from({ length: 4 * WIDTH * HEIGHT }, (_none, i) => {
    const at = i >> 2
    if (i % 4 === 3) return isInk(at % WIDTH, (at / WIDTH) | 0) ? 255 : 0
    return isInk(at % WIDTH, (at / WIDTH) | 0) ? 0 : 255
  }),
})
/**
 * Strokes 2 wide and 11 high: below the limits of 20 in a row and 18 in a column, so they count as
 * letters.
 */
const letters = (x: number, y: number) => x % 6 < 2 && y > 4 && y < 16
const rule = (_x: number, y: number) => y === 12
/**
 * Both lines run the full length of the drawing, so they are taken out before letters are counted.
 */
const frame = (x: number, y: number) => x === 3 || y === 3

test.each([
  ['a black bar over words', letters, null, true],
  ['a bar over clear paper', () => false, null, false],
  ['a picture on the line for it', rule, null, false],
  ['a picture in the corner of its frame', frame, null, false],
  ['a seal with clear ground', letters, drawn((x, y) => x === y), false],
  ['a photograph', letters, drawn(() => true), true],
])('%s', (_what, under, cover, wanted) => {
  expect(hides(drawn(under), '#ffffff', cover)).toBe(wanted)
})
