/*
 * Tries `steadyShift` on eight slides, a to h, one letter for each id. A row gives the new order,
 * the first and last place in sight, and the shift expected.
 */
import { expect, test } from 'vitest'
import { steadyShift } from './steadyList'

test.each([
  ['the one at the upper edge goes up', 'abecdfgh', 4, 6, 0],
  ['one comes in above', 'xabcdefgh', 2, 4, 1],
  ['one comes in above, and the list ends in sight', 'xabcdefgh', 5, 8, 1],
  ['two above are gone', 'cdefgh', 3, 5, -2],
  ['one is moved among them', 'abecdfgh', 2, 4, 0],
  ['all of them are moved', 'efgabcdh', 4, 6, -4],
  ['all of them are gone', 'abcdh', 4, 6, 0],
])('slides in sight stay there when %s', (_how, after, first, last, shift) => {
  expect(steadyShift([...'abcdefgh'], [...after], first, last)).toBe(shift)
})
