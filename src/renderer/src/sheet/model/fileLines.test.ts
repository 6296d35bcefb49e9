import { expect, test } from 'vitest'
import { bookOf, typedIn } from '../testing/books'
import { shiftsSince } from './fileLines'
import { shiftCells, shiftLines } from './positions'

const ROWS = Array.from({ length: 12 }, (_, r) => [r, r + 100, r + 200, r + 300])

test('the rows and columns of a file are found again after any inserts, deletions and undos', () => {
  let seed = 7
  const random = (end: number) => {
    seed = (seed * 48_271) % 2_147_483_647
    return seed % end
  }
  for (let turn = 0; turn < 60; turn++) {
    const { book, sheet } = bookOf(ROWS)
    book.setSheet(sheet.id, { fromFile: { sheet: 0 } })
    book.undo.clear()
    for (let step = 0; step < 8; step++) {
      book.undo.stopCapturing()
      const axis = random(2) ? 'rows' : 'cols'
      const count = (random(3) + 1) * (random(2) ? 1 : -1)
      if (random(5) === 0) book.undo.undo()
      else if (random(4) === 0 && count < 0)
        shiftLines(book, sheet, { axis, at: 1, count: -2, lines: [1, 3] })
      else shiftCells(book, sheet, axis, random(9), count)
    }
    const file = bookOf(ROWS)
    for (const shift of shiftsSince(sheet.field('fromFile')!)) shiftLines(file.book, file.sheet, shift)
    expect(typedIn(file.sheet)).toEqual(typedIn(sheet))
  }
})
