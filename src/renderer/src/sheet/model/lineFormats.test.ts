/*
 * Checks that a format given to whole rows, columns or the sheet reaches what is typed there
 * later, follows its column when that shifts, and can be taken away and brought back by undo.
 * `typed` styles first and enters the text afterwards, so a format found in the cell comes from
 * its lines. The last test guards the other side: colouring whole lines must not push out the end
 * of the sheet.
 */
import { expect, test } from 'vitest'
import { parseRange } from '../model/address'
import { bookOf } from '../testing/books'
import { endOfOwnCells } from './lineFormats'
import { shiftCells } from './positions'
import { commitEntry } from './text/entry'

const range = (text: string) => parseRange(text)!

function typed(text: string, at: string, ...styles: [string, object][]) {
  const { book, sheet } = bookOf([['a'], ['b']])
  for (const [where, style] of styles) book.styleCells(sheet, range(where), style)
  const { top, left } = range(at)
  commitEntry(book, sheet, top, left, text)
  return { book, sheet, cell: sheet.cell(top, left) }
}

const TEXT = { fmt: '@' }

// Where a row and a column cross, `formatLines` writes a cell holding both formats, so C5 expects
// the same result in either order.
test.each<[string, [string, object][], string, object]>([
  ['a column', [['C:C', TEXT]], 'C900', TEXT],
  ['columns from the second row on', [['B2:C1048576', TEXT]], 'C900', TEXT],
  ['a row', [['5:5', TEXT]], 'ZZ5', TEXT],
  [
    'a row and a column',
    [
      ['5:5', { b: true }],
      ['C:C', TEXT],
    ],
    'C5',
    { b: true, ...TEXT },
  ],
  [
    'a column and a row',
    [
      ['C:C', TEXT],
      ['5:5', { b: true }],
    ],
    'C5',
    { b: true, ...TEXT },
  ],
  ['the sheet', [['A1:XFD1048576', TEXT]], 'ZZ900', TEXT],
  [
    'a column of a formatted sheet',
    [
      ['A1:XFD1048576', TEXT],
      ['C:C', { i: true }],
    ],
    'C900',
    { ...TEXT, i: true },
  ],
])('the format of %s holds for what is typed there later', (_name, styles, at, s) => {
  expect(typed('0797777777', at, ...styles).cell).toEqual({ v: '0797777777', s })
})

test('taken away it holds no longer, and undo brings it back', () => {
  const { book, sheet } = typed('x', 'A1', ['C:C', { b: true }])
  // Without this the removal could merge with the earlier edits into one undo step, and undo would
  // take the bold away too.
  book.undo.stopCapturing()
  book.styleCells(sheet, range('C:C'), { b: false })
  // A column record left without fields is deleted, hence the size of 0.
  expect([sheet.cols.size, sheet.lineStyle(900, 2)]).toEqual([0, undefined])
  book.undo.undo()
  expect(sheet.lineStyle(900, 2)).toEqual({ b: true })
})

test('it moves with its column, and takes no cells', () => {
  const { book, sheet } = typed('x', 'A1', ['C:C', TEXT])
  expect(sheet.cells.size).toBeLessThan(10)
  shiftCells(book, sheet, 'cols', 0, 2)
  expect([sheet.lineStyle(900, 2), sheet.lineStyle(900, 4)]).toEqual([undefined, TEXT])
})

// Ends are row and column counted from 0; C2:C5 stops short of the sheet's edge, so its cells
// count.
test.each([
  ['D:D', [1, 0]],
  ['3:9', [1, 0]],
  ['A1:XFD1048576', [1, 0]],
  ['C2:C5', [4, 2]],
])('a sheet ends where it did once %s is coloured', (where, end) => {
  const { book, sheet } = bookOf([['a'], ['b']])
  for (const fill of ['#ff0000', '#00ff00']) book.styleCells(sheet, range(where), { fill })
  expect(Object.values(endOfOwnCells(sheet))).toEqual(end)
})
