/*
 * Runs wholeWords over a made-up scan of one row and checks, in whole pixels, where the widened
 * box begins and ends.
 */
import { expect, test } from 'vitest'
import { wholeWords } from './letterGround'

const ROW = '..####.####.####,,,|..###'
const HEIGHT = 10
const [INK, PAPER, SPECK] = [0, 255, 200].map(grey => [grey, grey, grey, 255])

/** Letters stand in the middle of the row, rules go through it; the scan has specks. */
const canvas = {
  width: ROW.length,
  getContext: () => ({
    getImageData: (left: number) => ({
      data: Array.from({ length: HEIGHT }, (_none, y) =>
        ROW[left] === '|' || (ROW[left] === '#' && y > 2 && y < 8)
          ? INK
          : ROW[left] === ',' && y === 5
            ? SPECK
            : PAPER,
      ).flat(),
    }),
  }),
} as unknown as HTMLCanvasElement

test.each([
  ['half a number', [2, 8], [0, 17]],
  ['a number and the next cell', [2, 22], [0, 18]],
])('a new text over %s of a scan hides that number, and no other cell', (_what, [from, to], hidden) => {
  // Page and canvas are equally wide, so scale is 1 and each read is one column, as the canvas
  // above answers. A speck sums to 3 × 55 = 165, under the 200 that a letter must pass: the first
  // case stops at 17.
  const { x, w } = wholeWords(canvas, { x: from!, y: 0, w: to! - from!, h: HEIGHT }, ROW.length, '#ffffff')
  expect([Math.round(x), Math.round(x + w)]).toEqual(hidden)
})
