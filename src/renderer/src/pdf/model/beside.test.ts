/*
 * Checks which share of a line's growth goes to the left, how wide that lets it become and where
 * its room ends. The lines are 10 high and run left to right, so 0 is the share when nothing
 * tells.
 */
import { expect, test } from 'vitest'
import { growthToLeft, roomAround, roomToGrow } from './beside'

const line = (x: number, y: number, w: number, text = 'Rent') => ({ x, y, w, h: 10, rtl: false, text })

test.each([
  ['flush left', [line(50, 20, 30)], 0],
  ['flush right', [line(40, 20, 30)], 1],
  ['centred', [line(45, 20, 30)], 0.5],
  ['alone', [line(40, 90, 30), line(90, 0, 30)], 0],
])('a line of a column that stands %s', (_how, others, share) => {
  expect(growthToLeft(line(50, 0, 20), others)).toBe(share)
})

test('an amount among others of its length keeps its right end', () => {
  expect(growthToLeft(line(50, 0, 20, '24,000'), [line(50, 20, 20)])).toBe(1)
  expect(growthToLeft(line(50, 0, 20), [line(50, 20, 20)])).toBe(0)
})

test('row numbers stand as their heading does, and without one they keep their start', () => {
  const numbers = [40, 60, 80].map(y => line(50, y, 5, '2'))
  // Rows count as near within 40 points, so the heading at 20 is reached only through the numbers,
  // 20 apart.
  expect(growthToLeft(line(50, 100, 5, '3'), [line(50, 20, 15, 'No.'), ...numbers])).toBe(0)
  expect(growthToLeft(line(50, 100, 5, '3'), [line(40, 20, 15, 'Qty'), ...numbers])).toBe(1)
  expect(growthToLeft(line(50, 100, 5, '3'), numbers)).toBe(0)
  // The cell leaves 30 points on the left and 3 on the right, so the line counts as flush right.
  expect(growthToLeft(line(50, 100, 5, '3'), numbers, { x: 20, y: 95, w: 38, h: 20 })).toBe(1)
})

test.each([
  [0, 50],
  [1, 30],
  [0.5, 40],
])('a line of which %s of its growth goes to the left may be %s wide', (share, width) => {
  // Shared equally, the 10 points on the left run out first: 20 + 10 / 0.5 = 40.
  expect(roomToGrow(line(50, 0, 20), [40, 100], share)).toBe(width)
})

test('a line ends before the border of its cell', () => {
  expect(roomAround(line(50, 0, 20), [line(100, 0, 20)], 300, { x: 45, y: -5, w: 30, h: 20 })).toEqual([
    46.5, 73.5,
  ])
})

test('a line has room up to its neighbours', () => {
  const beside = [line(0, 0, 20), line(100, 2, 20)]
  // The line at height 9 overlaps by 1 point, less than the 2 that make a neighbour.
  expect(roomAround(line(50, 0, 20), [...beside, line(75, 20, 9), line(75, 9, 9)], 300)).toEqual([23, 97])
  const atOtherHeights = [line(90, -6, 20), line(95, 6, 20)]
  expect(roomAround(line(50, 0, 20), atOtherHeights, 300)).toEqual([0, 87])
})
