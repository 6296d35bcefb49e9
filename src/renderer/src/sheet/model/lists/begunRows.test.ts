// A row that was just inserted into a list, and is still empty, does not end it.
import { afterEach, expect, test, vi } from 'vitest'
import { bookOf, CALC, type Typed } from '../../testing/books'
import { twoWindows } from '../../testing/twoWindows'
import { shiftCells } from '../positions'
import { listAt, wholeList } from './lists'

const HEADINGS = ['code', 'name', 'price']
const articles = (from: string, count: number): Typed[][] =>
  Array.from({ length: count }, (_, i) => [`${from}${i}`, `name ${i}`, 10 + i])
const LIST = [HEADINGS, ...articles('a', 8)]

afterEach(() => void vi.useRealTimers())

test.each([
  ['among the records', LIST, [4], 0, 9],
  ['under the headings', LIST, [1], 0, 9],
  ['in several places', LIST, [3, 6, 6], 0, 11],
  ['above another list', [...LIST, HEADINGS, ...articles('b', 4)], [9], 0, 8],
  ['above the total', [...LIST, ['Total', null, '=SUM(C2:C9)']], [9], 0, 8],
  ['above a note', [...LIST, ['Prices of May']], [9], 0, 8],
])('rows inserted %s', (_where, rows, at, top, bottom) => {
  const { book, sheet } = bookOf(rows as Typed[][])
  for (const r of at) shiftCells(book, sheet, 'rows', r, 1)
  const cells = at[0] === 9 ? [2, 8] : [2, 9].filter(r => !at.includes(r))
  for (const r of cells)
    expect(wholeList(listAt(book, sheet, CALC, r, 1))).toEqual({ top, left: 0, bottom, right: 2 })
})

test('an empty row that has stood there for long parts two lists', () => {
  vi.useFakeTimers({ now: 1e12, toFake: ['Date'] })
  const { book, sheet } = bookOf(LIST)
  shiftCells(book, sheet, 'rows', 4, 1)
  vi.setSystemTime(1e12 + 2 * 60 * 60_000)
  expect(wholeList(listAt(book, sheet, CALC, 2, 1)).bottom).toBe(3)
})

test('a list is whole for everybody while one begins a record in it', () => {
  const { here, there } = twoWindows(LIST)
  shiftCells(there.book, there.sheet, 'rows', 4, 1)
  expect(wholeList(listAt(here.book, here.sheet, CALC, 7, 1)).top).toBe(0)
})

test('the rows of a column that was just inserted are no new ones', () => {
  const { book, sheet } = bookOf([...LIST, [], ...articles('b', 4)])
  shiftCells(book, sheet, 'cols', 0, 1)
  // The cell stands in the new column, beside the list.
  expect(wholeList(listAt(book, sheet, CALC, 8, 0)).bottom).toBe(8)
  shiftCells(book, sheet, 'rows', 4, 1)
  shiftCells(book, sheet, 'cols', 1, 1)
  expect(wholeList(listAt(book, sheet, CALC, 2, 1)).bottom).toBe(9)
})
