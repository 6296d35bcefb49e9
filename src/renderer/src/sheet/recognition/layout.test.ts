/*
 * Gives hand-placed words to layOut and compares the rows it returns, without picture or engine.
 * Each word is 10 px high, which makes the em 10: gaps under 11 px join words into a cell, and
 * centres more than 25 px apart begin a new column.
 */
import { expect, test } from 'vitest'
import { layOut } from './layout'

/** Words of 10 by 10 px, each given with its left edge. */
const line = (y: number, words: Record<string, number>) =>
  Object.entries(words).map(([text, x]) => ({ text, bbox: { x0: x, y0: y, x1: x + 10, y1: y + 10 } }))

// In the second case a gap of 12 px makes two cells, but their centres, 5 and 27, share a column.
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
  [
    'reads Arabic from the right among numbers, and names of other languages from the left',
    [
      line(0, { 9: 0, 1: 60, 250: 75, هندي: 120, تمر: 135 }),
      line(30, { 8: 0, 7: 60, HP: 105, Pro: 120, جهاز: 135 }),
      line(60, { سعر: 0 }),
    ],
    [
      ['تمر هندي', '1 250', '9'],
      ['جهاز HP Pro', '7', '8'],
      ['', '', 'سعر'],
    ],
  ],
  ['reads half Arabic from the left', [line(0, { a: 0, تمر: 60 })], [['a', 'تمر']]],
  ['gives no rows for marks alone', [line(0, { '\u200f': 0 })], []],
])('layOut %s', (_name, lines, expected) => {
  expect(layOut(lines)).toEqual(expected)
})
