/*
 * Checks the arithmetic of window arrangement and the naming of windows with plain rectangles and
 * objects, so no desktop is needed.
 */
import { expect, test } from 'vitest'
import { boundsFor, nameWindows, pairBounds } from './windows'

const area = (width: number, height = 1040) => ({ x: 0, y: 0, width, height })
/**
 * Lays out all n windows; the cases look at the last one, where rounding remainders gather.
 */
const all = (mode: string, n: number, width: number) =>
  Array.from({ length: n }, (_, i) => boundsFor(mode, i, n, area(width)))

// Three columns in 1000 pixels are 333 wide, and the last takes 334. The name toString exists on
// every plain object, yet must lead to the stacked layout.
test.each([
  ['vertical', 3, 1000, { x: 666, y: 0, width: 334, height: 1040 }],
  ['tiled', 5, 1920, { x: 640, y: 520, width: 640, height: 520 }],
  ['cascade', 4, 1920, { x: 96, y: 96, width: 1704, height: 864 }],
  ['stacked', 3, 1000, { x: 0, y: 692, width: 1000, height: 348 }],
  ['toString', 2, 1000, { x: 0, y: 520, width: 1000, height: 520 }],
])('the last of the windows laid out as %s', (mode, n, width, last) => {
  expect(all(mode, n, width).at(-1)).toEqual(last)
})

test('the asking window of a pair takes the right half, the other the odd pixel', () => {
  const { a, b } = pairBounds(area(1921))
  expect([a.x, a.width, b.x, b.width]).toEqual([961, 960, 0, 961])
})

// Numbers follow the order of the list, not the ids, and a unique title stays bare.
test('windows that share a title are numbered', () => {
  const windows = [
    { id: 1, title: 'تقرير' },
    { id: 2, title: 'كتاب' },
    { id: 5, title: 'تقرير' },
  ]
  expect(nameWindows(windows, 5)).toEqual([
    { id: 1, title: 'تقرير:1', focused: false },
    { id: 2, title: 'كتاب', focused: false },
    { id: 5, title: 'تقرير:2', focused: true },
  ])
})
