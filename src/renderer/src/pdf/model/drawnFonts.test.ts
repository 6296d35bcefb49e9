/*
 * Checks the letter size worked out from a drawn font's unit and box, and the box gathered from
 * its glyphs.
 */
import { expect, test } from 'vitest'
import { boxAround, emOf } from './drawnFonts'

// In the third row 35 × 0.0042 = 0.147 is under half the nominal height, so the size becomes 58 ×
// 0.147 = 8.526.
test.each([
  ['the usual unit: what the page asks for', 10, 0.001, [0, -200, 720, 920], 10],
  ['pixels that fit the size', 10, 0.012, [1, -18, 65, 64], 10],
  ['pixels of a printer, at a size that only scales them', 58, 0.0042, [0, -8, 31, 27], 8.526],
  ['a size of 1', 1, 1, [0, 0, 9, 9], 9],
  ['a box that says nothing', 20, 0.04, [0, 0, 0, 0], 20],
])('letters of drawn glyphs: %s', (_name, size, unit, box, em) => {
  expect(emOf(size, [unit, 0, 0, unit, 0, 0], box)).toBeCloseTo(em)
})

test('glyphs tell their box where the font does not', () => {
  const glyphs = () => ['25 0 0 0 25 27 d1\nq', ' 13 0 2 -8 11 18 d1', '13 0 d0']
  expect(boxAround([0, 0, 0, 0], glyphs)).toEqual([0, -8, 25, 27])
  expect(boxAround([0, -8, 30, 30], glyphs)).toEqual([0, -8, 30, 30])
})
