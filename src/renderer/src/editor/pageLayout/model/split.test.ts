/*
 * Cuts paragraphs with a height of 20 per line at the room left on the page, and compares the line
 * index of each cut; null means no plan.
 */
import { expect, test } from 'vitest'
import { linesOf, PAGE } from '../compare/blocks'
import { splitAcross } from './split'

test.each<[string, number, number, number[] | null]>([
  ['three lines move whole', 3, 60, null],
  ['four are cut in the middle', 4, 60, [2]],
  ['four with room for one move whole', 4, 25, null],
  ['five with room for four leave two', 5, 80, [3]],
])('of a paragraph, %s', (_name, lines, room, cuts) => {
  const plan = splitAcross(linesOf(lines, lines * 20), room, PAGE)
  expect(plan?.parts.map(({ cut }) => cut.index) ?? null).toEqual(cuts)
})
