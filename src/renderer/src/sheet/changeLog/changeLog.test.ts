import { expect, test } from 'vitest'
import { shiftCells } from '../model/positions'
import { WorkbookChanges } from '../model/undo/ownChanges'
import type { Sheet, Workbook } from '../model/workbook'
import { bookOf, CALC, put } from '../testing/books'
import { sortRange } from '../testing/lists'
import { twoWindows } from '../testing/twoWindows'
import { changeLog, loggedChanges } from './log'
import { watchChanges } from './watching'

const lines = (book: Workbook) => loggedChanges(book).map(e => `${e.cell} ${e.before}>${e.after}`)
const column = (length: number, value: number) => Array.from({ length }, () => [value])
const rows = (book: Workbook, sheet: Sheet, at: number, count: number) =>
  shiftCells(book, sheet, 'rows', at, count)
const undo = (book: Workbook) => book.undo.undo()

test.each<[string, (book: Workbook, sheet: Sheet) => unknown, string[]]>([
  [
    'an entry and its undo',
    (b, s) => [put(b, s, [[9, 'x']]), undo(b)],
    ['A1 1>9', 'B1 >x', 'B1 x>', 'A1 9>1'],
  ],
  ['no formatting', (b, s) => b.setCell(s, 0, 0, { v: 1, s: { b: true, fmt: '0%' } }), []],
  ['no seed', (b, s) => b.ydoc.transact(() => put(b, s, [[9]]), 'seed'), []],
  ['no merge', (b, s) => b.ydoc.transact(() => put(b, s, [[9]]), 'merge'), []],
  [
    'no cell that an inserted row moves, nor its way back',
    (b, s) => [rows(b, s, 1, 1), undo(b), b.undo.redo()],
    [],
  ],
  ['no cell that an inserted column moves', (b, s) => shiftCells(b, s, 'cols', 0, 2), []],
  ['only what a deleted row held', (b, s) => rows(b, s, 1, -1), ['A2 2>']],
  ['what comes back with a row', (b, s) => [rows(b, s, 1, -1), undo(b)], ['A2 2>', 'A2 >2']],
  [
    'each place whose cell a sort changed',
    (b, s) =>
      sortRange(b, s, CALC, { top: 0, left: 0, bottom: 2, right: 0 }, [{ col: 0, desc: true }], false),
    ['A1 1>3', 'A3 3>1'],
  ],
  [
    'the edits on both sides of an insertion, where they end up',
    (b, s) => b.transact(() => [put(b, s, [[7]], 2), rows(b, s, 0, 1), put(b, s, [['top']])]),
    ['A4 3>7', 'A1 >top'],
  ],
])('the log holds %s', (_name, act, expected) => {
  const { book, sheet } = bookOf([[1], [2], [3], ['=SUM(A1:A3)']])
  const other = book.sheet(book.addSheet('Other'))!
  put(book, other, [['=Sheet1!A4']])
  book.undo.clear()
  watchChanges(book, () => 'Huda')
  act(book, sheet)
  expect(lines(book).sort()).toEqual(expected.sort())
})

test('a step logs its last 500 cells, and the log keeps 3000', () => {
  const { book, sheet } = bookOf()
  const stop = watchChanges(book, () => 'Huda')
  put(book, sheet, column(800, 1))
  expect([lines(book).length, lines(book)[0], lines(book).at(-1)]).toEqual([500, 'A301 >1', 'A800 >1'])
  for (let value = 2; value <= 7; value++) put(book, sheet, column(800, value))
  stop()
  put(book, sheet, [[0]])
  expect([lines(book).length, lines(book)[0], lines(book).at(-1)]).toEqual([3000, 'A301 1>2', 'A800 6>7'])
})

test('each window logs its own edits, both read all, and damaged entries are passed over', () => {
  const { here, there } = twoWindows([[1]])
  watchChanges(here.book, () => 'Huda')
  watchChanges(there.book, () => 'Sami')
  put(here.book, here.sheet, [[2]])
  put(there.book, there.sheet, [[3]])
  changeLog(there.book).push([null, { author: {} }, { ...loggedChanges(there.book)[0], at: 1e300 }])
  for (const { book } of [here, there]) {
    expect(loggedChanges(book).map(({ author, after }) => author + after)).toEqual(['Huda2', 'Sami3'])
  }
})

test('leaving without saving logs nothing', () => {
  const { book, sheet } = bookOf([[1]])
  const changes = new WorkbookChanges(book)
  watchChanges(book, () => 'Huda')
  put(book, sheet, [[2]])
  changes.takeBack()
  expect([sheet.cell(0, 0), lines(book), changes.exist()]).toEqual([{ v: 1 }, ['A1 1>2'], false])
})
