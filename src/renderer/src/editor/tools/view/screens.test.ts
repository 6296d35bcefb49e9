/*
 * Checks `screensOf` on an area 1000 px wide: a small rounding excess, negative offsets, and a
 * last screen that is narrower.
 */
import { expect, test } from 'vitest'
import { screensOf } from './screens'

test.each([
  ['a short text', 1000, 0, 1, 1],
  ['three widths and a rounding', 3010, -1000, 2, 3],
  ['a last screen of one column in three', 2333, -1333, 3, 3],
])('screensOf %s', (_name, scrollWidth, scrollLeft, screen, screens) => {
  expect(screensOf({ clientWidth: 1000, scrollWidth, scrollLeft })).toEqual({ screen, screens })
})
