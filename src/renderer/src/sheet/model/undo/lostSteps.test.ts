// A step in cells that others have deleted: whoever takes it back finds it so once they bring these back, and can repeat it.

import { describe, expect, test } from 'vitest'
import * as Y from 'yjs'
import { put, TYPED_VALUES, typedIn } from '../../testing/books'
import { copyRange, pasteClip } from '../clipboard'
import { shiftCells } from '../positions'
import type { CellRange } from '../records'
import { Workbook } from '../workbook'

/**
 * One press or change in one window; what it returns is ignored.
 */
type Act = (book: Workbook) => unknown

const cellAt = (r: number, c: number): CellRange => ({ top: r, bottom: r, left: c, right: c })
const cut =
  (from: CellRange, to: CellRange): Act =>
  book => {
    const [sheet] = book.sheets()
    pasteClip(book, TYPED_VALUES, copyRange(sheet, TYPED_VALUES, from, true), sheet, to)
  }
const type =
  (r: number, v: number): Act =>
  book =>
    book.setCell(book.sheets()[0], r, 0, { v })
const undo: Act = book => book.undo.undo()
const redo: Act = book => book.undo.redo()

/** Two who hear of each other at once, and what each does as a step of its own; the rate stands in the third row. */
function openTwo() {
  // Fixed client numbers, since Yjs settles writes made at the same time by them and the outcome
  // must not vary between runs.
  const books = [1, 2].map(clientID => new Workbook(Object.assign(new Y.Doc(), { clientID })))
  const [first, second] = books
  first.ensureSheet('Rates')
  put(first, first.sheets()[0], [[10, '=A3*2'], [20, '=A5*2'], [0.5, '=A3+A5'], [40], [50, '=A3']])
  // Without this an undo in a test could reach back into the setup.
  first.undo.clear()
  Y.applyUpdate(second.ydoc, Y.encodeStateAsUpdate(first.ydoc))
  for (const [i, { ydoc }] of books.entries())
    ydoc.on('update', (update, origin) => {
      // What arrived from the other window is not sent back. The origin also tells the history
      // that such a change is not its own user's.
      if (origin !== 'line') Y.applyUpdate(books[1 - i].ydoc, update, 'line')
    })
  const play = (book: Workbook, ...acts: Act[]) => {
    for (const act of acts) {
      // Acts follow each other within the typing time, so they would otherwise run together into
      // one step.
      book.undo.stopCapturing()
      act(book)
    }
  }
  const seen = () => {
    const [cells, others] = books.map(book => typedIn(book.sheets()[0]))
    // Every look at the cells also checks that both windows agree.
    expect(others).toEqual(cells)
    return cells
  }
  return { first, second, play, seen }
}

const removeRow: Act = book => shiftCells(book, book.sheets()[0], 'rows', 2, -1)

test.each<[string, Act]>([
  ['types over a value', type(2, 7)],
  ['pastes an empty cell over it', cut(cellAt(9, 0), cellAt(2, 0))],
  ['pastes another value over it', cut(cellAt(4, 0), cellAt(2, 0))],
  ['cuts it into an empty cell', cut(cellAt(2, 0), cellAt(9, 0))],
  ['pastes it over another value', cut(cellAt(2, 0), cellAt(4, 0))],
  [
    'pastes a block over it',
    cut({ top: 3, bottom: 4, left: 0, right: 1 }, { top: 2, bottom: 2, left: 0, right: 0 }),
  ],
])('one %s, another deletes the row: all is as it was once both have undone that', (_what, act) => {
  // If the writer undoes first, the row is still missing and the rest of the step has to wait for
  // it; the other way round the row is already back.
  for (const isFirst of [true, false]) {
    const { first, second, play, seen } = openTwo()
    const before = seen()
    play(first, act)
    const after = seen()
    play(second, removeRow)
    for (const book of isFirst ? [first, second] : [second, first]) play(book, undo)
    expect([isFirst, seen()]).toEqual([isFirst, before])
    play(first, redo)
    expect([isFirst, seen()]).toEqual([isFirst, after])
    play(first, undo)
    expect([isFirst, seen()]).toEqual([isFirst, before])
  }
})

test('the row comes back as the last press of its writer wants it', () => {
  const { first, second, play, seen } = openTwo()
  const rate = () => seen()[2][0]
  play(first, type(2, 7), type(2, 8))
  play(second, removeRow)
  // Two back and one forth leave the writer after his first step, so the row has to return with 7,
  // though it held 8 when it was deleted.
  play(first, undo, undo, redo)
  play(second, undo)
  expect(rate()).toBe(7)
  play(first, undo)
  expect(rate()).toBe(0.5)
  play(first, redo, redo)
  expect(rate()).toBe(8)

  // Several, with another one between them.
  play(first, type(0, 11), type(2, 9))
  play(second, removeRow)
  // Takes back 9, 11 and 8 in turn: the first and last concern the missing row, the middle one a
  // row that is there.
  play(first, undo, undo, undo)
  play(second, undo)
  expect([rate(), seen()[0][0]]).toEqual([7, 10])
  play(first, redo, redo, redo)
  expect([rate(), seen()[0][0]]).toEqual([9, 11])
  play(first, undo, undo)
  expect([rate(), seen()[0][0]]).toEqual([8, 10])

  // He has gone on with something else since.
  play(second, removeRow)
  // The new 11 clears the redo, so the next undo takes back just that and the rate stays at 7.
  play(first, undo, type(0, 11))
  play(second, undo)
  expect([rate(), seen()[0][0]]).toEqual([7, 11])
  play(first, undo)
  expect([rate(), seen()[0][0]]).toEqual([7, 10])
})

test('what another has written in the row since it is back stays', () => {
  const { first, second, play, seen } = openTwo()
  play(first, type(2, 7))
  play(second, removeRow)
  play(first, undo)
  // One transaction around both, so the first window gets the returning row together with the 9
  // and must not put 0.5 over it.
  second.ydoc.transact(() => play(second, undo, type(2, 9)))
  expect(seen()[2][0]).toBe(9)
})

/**
 * The surrounding transaction makes all rows one step, of which a deleted row can then miss a
 * part.
 */
const fill =
  (rows: readonly number[], v: number): Act =>
  book =>
    book.transact(() => {
      for (const r of rows) type(r, v)(book)
    })
const insertRow: Act = book => shiftCells(book, book.sheets()[0], 'rows', 0, 1)

describe('only what its writer had taken back in the deleted row follows once that is back', () => {
  const column = (rows: readonly unknown[][]) => rows.map(([cell]) => cell)

  test('what he has written elsewhere since stays', () => {
    const { first, second, play, seen } = openTwo()
    play(first, fill([0, 1, 2, 3], 7))
    play(second, removeRow)
    // He types the same 7 that the undone step had written, so the value alone cannot tell the two
    // apart. When the row returns, only the rate goes back to 0.5.
    play(first, undo, type(0, 7))
    play(second, undo)
    expect(column(seen())).toEqual([7, 20, 0.5, 40, 50])
    play(first, undo)
    expect(column(seen())).toEqual([10, 20, 0.5, 40, 50])
  })

  test('also after he has repeated it', () => {
    const { first, second, play, seen } = openTwo()
    play(first, fill([0, 1, 2, 3], 7), undo)
    play(second, removeRow)
    // The redo reaches rows 0, 1 and 3 while the rate is missing. Once the row is back it gets its
    // 7 too, but the 10 typed afterwards stays in the first row.
    play(first, redo, type(0, 10))
    play(second, undo)
    expect(column(seen())).toEqual([10, 7, 7, 7, 50])
    play(first, undo)
    expect(column(seen())).toEqual([7, 7, 7, 7, 50])
    play(first, undo)
    expect(column(seen())).toEqual([10, 20, 0.5, 40, 50])
    play(first, redo, redo)
    expect(column(seen())).toEqual([10, 7, 7, 7, 50])
  })

  test('or taken back what he had written before', () => {
    const { first, second, play, seen } = openTwo()
    play(first, type(0, 7), type(0, 8), fill([0, 2, 3], 7))
    play(second, removeRow)
    // The first undo turns the first row from 7 to 8, the second from 8 to 7. Finishing the first
    // one later must write only the 0.5, as its 8 is outdated by then.
    play(first, undo, undo)
    play(second, undo)
    expect(column(seen())).toEqual([7, 20, 0.5, 40, 50])
    play(first, redo, redo)
    expect(column(seen())).toEqual([7, 20, 7, 7, 50])
  })

  test('no other record is changed where he has moved rows since', () => {
    const { first, second, play, seen } = openTwo()
    play(first, type(1, 7), fill([2, 3], 7))
    play(second, removeRow)
    play(first, undo, insertRow)
    play(second, undo)
    // With the row inserted on top, the rate stands at index 3 and keeps its 7, while its
    // neighbours hold their own values: 7 above and 40 below.
    expect(column(seen())).toEqual([null, 10, 7, 7, 40, 50])
    play(first, undo, redo, undo, undo)
    // Undoing the insertion and then the typed 7 brings the second row back to 20; the rate is
    // still 7.
    expect(column(seen())).toEqual([10, 20, 7, 40, 50])
  })
})
