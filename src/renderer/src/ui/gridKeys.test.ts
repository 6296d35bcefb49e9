/*
 * Checks `neighbour` on plain boxes, without a page: the arrow must keep to rows and columns as
 * they stand on screen, and give back the same place at an edge.
 */
import { expect, test } from 'vitest'
import { neighbour } from './gridKeys'

const box = (left: number, top: number, width = 10) => ({ left, top, right: left + width, bottom: top + 10 })

// 0: an entry; 1 to 3: a full row; 4: a row of one; 5: an entry
const MENU = [box(0, 0, 34), box(0, 10), box(12, 10), box(24, 10), box(0, 22), box(0, 32, 34)]

test.each([
  ['from an entry into the first cell', 0, 'ArrowDown', 1],
  ['along a row', 2, 'ArrowLeft', 1],
  ['not past the end of a row', 3, 'ArrowRight', 3],
  ['into a shorter row, not over it', 3, 'ArrowDown', 4],
  ['up in its column', 4, 'ArrowUp', 1],
  ['out of the grid', 4, 'ArrowDown', 5],
  ['not past the last entry', 5, 'ArrowDown', 5],
])('an arrow moves %s', (_name, at, key, expected) => {
  expect(neighbour(MENU, at, key)).toBe(expected)
})

test('from a row of icons down to the next one, not to a word beside them that begins a little higher', () => {
  const icons = [box(0, 0), box(12, 0), box(0, 15), box(12, 15)]
  // Starts 2 px below the first row, the icons 5 px; sharing their row, it loses to the icon
  // straight below.
  const word = { left: 24, right: 60, top: 12, bottom: 26 }
  expect(neighbour([...icons, word], 1, 'ArrowDown')).toBe(3)
})
