import { expect, test } from 'vitest'
import { layOut } from './layout'

/** Words of 10 by 10 px, each given with its left edge. */
const line = (y: number, words: Record<string, number>) =>
  Object.entries(words).map(([text, x]) => ({ text, bbox: { x0: x, y0: y, x1: x + 10, y1: y + 10 } }))

test.each([
  ['joins near words', [line(0, { a: 0, b: 15, c: 60 })], [['a b', 'c']]],
  ['joins cells of one column', [line(0, { a: 0, b: 22 })], [['a b']]],
  [
    'orders lines and leaves gaps',
    [line(30, { c: 52 }), line(0, { a: 0, b: 50 })],
    [
      ['a', 'b'],
      ['', 'c'],
    ],
  ],
  [
    'reads Arabic from the right',
    [line(0, { '\u200e5': 0, هندي: 60, 'تمر\u200f': 75 })],
    [['تمر هندي', '5']],
  ],
  ['reads half Arabic from the left', [line(0, { a: 0, تمر: 60 })], [['a', 'تمر']]],
  ['gives no rows for marks alone', [line(0, { '\u200f': 0 })], []],
])('layOut %s', (_name, lines, expected) => {
  expect(layOut(lines)).toEqual(expected)
})
