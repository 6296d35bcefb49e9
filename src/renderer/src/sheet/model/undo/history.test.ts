/*
 * Checks that undo and redo lead a sheet back and forth exactly, with widths, merged areas,
 * sparklines, heights and formulas as well as values. Each test makes a step through `put`,
 * `shiftCells` or `shiftLines`, mostly after `stopCapturing` so that the setup does not join it.
 * It then compares what an undo leaves with the state before the step, and what a redo leaves with
 * the state right after it.
 */
import { expect, test } from 'vitest'
import { bookOf, put } from '../../testing/books'
import { twoWindows } from '../../testing/twoWindows'
import { bookToData } from '../bookData'
import { shiftCells, shiftLines } from '../positions'
import { scattered } from '../shift'
import { finish } from '../slices'

test('what an undo or redo leads to belongs to it', () => {
  const { book, sheet } = twoWindows([['a']]).here
  const { undo } = book
  const state = () => [sheet.cell(0, 0)?.v, sheet.colWidth(0), undo.canUndo(), undo.canRedo()]
  // `completing` adds the width to the step which the last press put on the other stack, so no new
  // step arises and the redo stays possible.
  const widen = (w: number) => undo.completing(() => book.growCol(sheet, 0, w))
  const usual = sheet.colWidth(0)
  undo.clear()
  put(book, sheet, [['b']])
  undo.undo()
  widen(200)
  expect(state()).toEqual(['a', 200, false, true])
  undo.redo()
  expect(state()).toEqual(['b', usual, true, false])
  widen(300)
  undo.undo()
  expect(state()).toEqual(['a', 200, false, true])
  // A plain write after an undo is a step of its own and clears the redo, while the width of 200
  // stays.
  put(book, sheet, [['c']])
  expect(state()).toEqual(['c', 200, true, false])
})

test('merged areas, sparklines and heights that take the places of their like come back to their own', () => {
  const { book, sheet } = bookOf([['a'], ['b'], ['c'], ['d']])
  book.transact(() => {
    // Neighbouring rows hold the same kinds of things, so inserting a row at 0 moves the area of
    // `1,0` to the key `2,0`, where another one stood.
    for (const r of [1, 2, 3]) {
      sheet.rows.set(String(r), { h: 40 })
      sheet.merges.set(`${r},0`, { bottom: r, right: 2 })
      sheet.sparks.set(`${r},6`, { type: 'line', range: `D${r + 1}:F${r + 1}` })
    }
  })
  const state = () => bookToData(book).sheets[0]
  const before = state()
  for (const [axis, at, count] of [
    ['rows', 0, 1],
    ['cols', 0, 1],
    ['rows', 2, -1],
  ] as const) {
    book.undo.stopCapturing()
    shiftCells(book, sheet, axis, at, count)
    const after = state()
    book.undo.undo()
    expect(state()).toEqual(before)
    book.undo.redo()
    expect(state()).toEqual(after)
    book.undo.undo()
  }
})

test('what was worked out before an undo or redo of deleted rows is what it writes', () => {
  const { book, sheet } = bookOf(Array.from({ length: 25_000 }, (_, r) => [r]))
  const before = bookToData(book).sheets[0]
  book.undo.stopCapturing()
  const odd = Array.from({ length: 5000 }, (_, i) => 2 * i + 1)
  shiftLines(book, sheet, scattered('rows', odd, -1))
  const after = bookToData(book).sheets[0]
  for (const [way, state] of [
    ['undo', before],
    ['redo', after],
  ] as const) {
    const plan = finish(book.undo.plan(way))!
    book.undo[way](plan)
    // Identity, not equality: the step has to put in the very map that the plan prepared instead
    // of working out another.
    expect(sheet.cells).toBe(plan.moved.plan!.next!.map)
    expect(bookToData(book).sheets[0]).toEqual(state)
  }
})

test('thousands of deleted rows come back in no time, also the second time', () => {
  const { book, sheet } = bookOf(Array.from({ length: 30_000 }, (_, r) => [r]))
  const last = () => sheet.cell(29_999, 0)?.v
  const deletions = [
    { axis: 'rows', at: 10, count: -15_000 } as const,
    scattered(
      'rows',
      Array.from({ length: 15_000 }, (_, i) => 2 * i),
      -1,
    ),
  ]
  for (const deletion of deletions) {
    book.undo.stopCapturing()
    shiftLines(book, sheet, deletion)
    book.undo.undo()
    book.undo.redo()
    expect(last()).toBeUndefined()
    book.undo.undo()
    // Row 10 lies in both deletions, so its value proves that deleted cells came back, and the
    // last row that the others returned to their places.
    expect([last(), sheet.cell(10, 0)?.v]).toEqual([29_999, 10])
  }
})

test('formulas that followed moved cells stand after every undo and redo, also where a step puts all cells into a new map', () => {
  const { book, sheet } = bookOf(
    Array.from({ length: 6 }, (_, r) => [r, 10 * r, `=A${r + 1}*2`, `=B${r + 1}+C${r + 1}`]),
  )
  book.mostReplaced = () => -1
  const state = () => bookToData(book).sheets[0]
  for (const [axis, at, count] of [
    ['rows', 2, -1],
    ['rows', 2, 2],
    ['cols', 1, 1],
  ] as const) {
    // Taken anew in each round, since the inner loop ends with a redo and the shifts add up.
    const before = state()
    book.undo.stopCapturing()
    shiftCells(book, sheet, axis, at, count)
    const after = state()
    for (let i = 0; i < 3; i++) {
      book.undo.undo()
      expect(state()).toEqual(before)
      book.undo.redo()
      expect(state()).toEqual(after)
    }
  }
})
