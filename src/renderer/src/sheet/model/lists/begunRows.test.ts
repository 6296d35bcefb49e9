// A row that was just inserted into a list, and is still empty, does not end it.
import { afterEach, describe, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../../lib/testing/line'
import { bookOf, CALC, put, TYPED_VALUES, type Typed, typedIn } from '../../testing/books'
import { twoWindows } from '../../testing/twoWindows'
import { shiftCells } from '../positions'
import { Workbook } from '../workbook'
import { listAt, wholeList } from './lists'
import { joinLists } from './newRecords'

const HEADINGS = ['code', 'name', 'price']
const articles = (from: string, count: number): Typed[][] =>
  Array.from({ length: count }, (_, i) => [`${from}${i}`, `name ${i}`, 10 + i])
/**
 * Headings in row 0 and records in rows 1 to 8, counted from 0; the expected ranges below build on
 * this.
 */
const LIST = [HEADINGS, ...articles('a', 8)]

// One test fakes the clock, and the age of an inserted row is measured by it, so the real one must
// be back for the next test.
afterEach(() => void vi.useRealTimers())

// The numbers are the insertion places, then the expected top and bottom. Three rows among the
// records move the bottom from 8 to 11, while a row put in at 9 lies past the last record and must
// not join the list to what follows.
test.each([
  ['among the records', LIST, [4], 0, 9],
  ['under the headings', LIST, [1], 0, 9],
  ['in several places', LIST, [3, 6, 6], 0, 11],
  ['above another list', [...LIST, HEADINGS, ...articles('b', 4)], [9], 0, 8],
  ['above the total', [...LIST, ['Total', null, '=SUM(C2:C9)']], [9], 0, 8],
  ['above a note', [...LIST, ['Prices of May']], [9], 0, 8],
])('rows inserted %s', (_where, rows, at, top, bottom) => {
  const { book, sheet } = bookOf(rows as Typed[][])
  // Each insertion counts in the sheet as the previous ones left it, so 6 twice gives two empty
  // rows side by side.
  for (const r of at) shiftCells(book, sheet, 'rows', r, 1)
  // Asked from above and from below the gaps, since the region has to grow across them in both
  // directions.
  const cells = at[0] === 9 ? [2, 8] : [2, 9].filter(r => !at.includes(r))
  for (const r of cells)
    expect(wholeList(listAt(book, sheet, CALC, r, 1))).toEqual({ top, left: 0, bottom, right: 2 })
})

test('an empty row that has stood there for long parts two lists', () => {
  vi.useFakeTimers({ now: 1e12, toFake: ['Date'] })
  const { book, sheet } = bookOf(LIST)
  shiftCells(book, sheet, 'rows', 4, 1)
  // Two hours exceed the one hour of `BEGUN_FOR`, so empty row 4 now ends the list at row 3.
  vi.setSystemTime(1e12 + 2 * 60 * 60_000)
  expect(wholeList(listAt(book, sheet, CALC, 2, 1)).bottom).toBe(3)
})

test('a list is whole for everybody while one begins a record in it', () => {
  const { here, there } = twoWindows(LIST)
  shiftCells(there.book, there.sheet, 'rows', 4, 1)
  expect(wholeList(listAt(here.book, here.sheet, CALC, 7, 1)).top).toBe(0)
})

test('so it is while one begins columns in it', () => {
  const { here, there } = twoWindows(LIST)
  // The three columns become code, empty, empty, name, empty, price, so the filled ones are 0, 3
  // and 5, and a list asked for from each must span all six.
  for (const c of [1, 1, 4]) shiftCells(there.book, there.sheet, 'cols', c, 1)
  const whole = { top: 0, left: 0, bottom: 8, right: 5 }
  for (const c of [0, 3, 5]) expect(wholeList(listAt(here.book, here.sheet, CALC, 7, c))).toEqual(whole)
})

test('so it is where two begin columns at once', () => {
  const state = Y.encodeStateAsUpdate(bookOf(LIST).book.ydoc)
  const books = [1, 2].map(clientID => {
    // Fixed client ids make the merge of the two simultaneous edits come out the same in each run.
    const ydoc = Object.assign(new Y.Doc(), { clientID })
    Y.applyUpdate(ydoc, state)
    return new Workbook(ydoc)
  })
  const line = new Line(books, () => 1)
  // One window inserts before the name and the other before the price; merged, that gives five
  // columns, hence right 4.
  for (const [i, book] of books.entries()) shiftCells(book, book.sheets()[0], 'cols', i + 1, 1)
  line.settle()
  const whole = { top: 0, left: 0, bottom: 8, right: 4 }
  for (const book of books)
    expect(wholeList(listAt(book, book.sheets()[0], TYPED_VALUES, 7, 0))).toEqual(whole)
})

test('the rows of a column that was just inserted are no new ones', () => {
  // Row 9 is empty from the start, so it parts the two lists whatever columns come in later.
  const { book, sheet } = bookOf([...LIST, [], ...articles('b', 4)])
  shiftCells(book, sheet, 'cols', 0, 1)
  // The cell stands in the new column, beside the list.
  expect(wholeList(listAt(book, sheet, CALC, 8, 0)).bottom).toBe(8)
  shiftCells(book, sheet, 'rows', 4, 1)
  shiftCells(book, sheet, 'cols', 1, 1)
  // Column 1 is younger than the row inserted at 4, so `isJustInserted` has to look at the column
  // beside it to find that insertion. The list then runs on to 8 + 1 = 9.
  expect(wholeList(listAt(book, sheet, CALC, 2, 1)).bottom).toBe(9)
})

/** Every order in which so many rows may be filled. */
const orders = (rows: number[]): number[][] =>
  rows.length < 2 ? [rows] : rows.flatMap(r => orders(rows.filter(other => other !== r)).map(o => [r, ...o]))

/** Puts in three rows at once and fills them one after another, cell by cell. */
function fillRows(rows: Typed[][], at: number, order: number[], typed: readonly Typed[]): Typed[][] {
  const { book, sheet } = bookOf(rows)
  shiftCells(book, sheet, 'rows', at, 3)
  for (const r of order) {
    for (const [i, v] of typed.entries()) {
      // A null column is left untyped, so that a test can see what the list itself puts there.
      if (v === null) continue
      put(book, sheet, [[v]], at + r, i)
      // Called after each single cell, so joining has to work from rows that are only partly
      // filled.
      joinLists(book, sheet, CALC, { top: at + r, left: i, bottom: at + r, right: i })
    }
  }
  return typedIn(sheet) as Typed[][]
}

describe.each(orders([0, 1, 2]).map(order => [order.join(), order] as const))(
  'filled in order %s',
  (_, order) => {
    // `first` is the sheet row of the first item, counted from 1 as in formulas.
    const items = (first: number, count: number): Typed[][] =>
      Array.from({ length: count }, (_, i) => [101 + i, 5, 12, `=B${first + i}*C${first + i}`])
    // Here `first` is the row of the title: `part(2, 4)` has its title in row 2, items in rows 3
    // to 6 and the sum in row 7, so the next part begins at row 8.
    const part = (first: number, count: number): Typed[][] => [
      ['Building'],
      ...items(first + 1, count),
      ['Sum', null, null, `=SUM(D${first + 1}:D${first + count})`],
    ]
    const rows = [['item', 'count', 'price', 'sum'], ...part(2, 4), ...part(8, 4)]

    // The place is counted from 0, but `first` and `last` are sheet rows from 1: place 6 is row 7,
    // where the sum stood.
    test.each([
      ['at the end of a group', 6, 3, 9],
      ['in the middle of a group', 4, 3, 9],
      ['under the title of a group', 2, 3, 9],
    ])('rows put in %s are in its sum and have its formulas', (_where, at, first, last) => {
      const filled = fillRows(rows, at, order, [107, 2, 30])
      expect(filled.slice(first - 1, last).map(row => row[3])).toEqual(
        Array.from({ length: 7 }, (_, i) => `=B${first + i}*C${first + i}`),
      )
      // Both sums moved down by three, to rows 10 and 16. The first also grew to take in the new
      // rows, while the second only moved along with its own four items.
      expect([filled[9][3], filled[15][3]]).toEqual(['=SUM(D3:D9)', '=SUM(D12:D15)'])
    })

    test('the records of a new group have the formulas of the one above, and are in no sum of it', () => {
      const total = ['All', null, null, '=D7+D13']
      // Garden is row 14, so the new records take rows 15 to 17 and the total moves to row 18.
      const filled = fillRows([...rows, ['Garden'], total], 14, order, [107, 2, 30])
      expect(filled.slice(12).map(row => row[3])).toEqual([
        '=SUM(D9:D12)',
        null,
        ...[15, 16, 17].map(r => `=B${r}*C${r}`),
        total[3],
      ])
    })

    // Each step starts where the one above ends: its second column reads column D of the previous
    // row.
    test('a plan whose steps follow each other has them one after another', () => {
      const steps = ['a', 'b', 'c', 'd', 'e'].map((name, i) => [
        name,
        i ? `=D${i + 1}` : 3,
        7,
        `=B${i + 2}+C${i + 2}`,
      ])
      const filled = fillRows([['step', 'from', 'days', 'to'], ...steps], 4, order, ['x', null, 2])
      // Step d moves from row 5 to row 8 and must now read D7, the last new step, instead of D4,
      // or the new steps would be left out of the chain.
      expect(filled.slice(2).map(row => row[1])).toEqual([3, 4, 5, 6, 7, 8, 9].map(r => `=D${r - 1}`))
    })
  },
)

test('a row that is left empty keeps those below it in the list', () => {
  const rows = [HEADINGS, ...articles('a', 4), ['Total', null, '=SUM(C2:C5)']]
  // Only the middle one of the three new rows is filled. Row 6 above it stays empty yet lies
  // within the sum, which reaches to the filled row 7 and not to the empty row 8.
  const filled = fillRows(rows, 5, [1], ['b', 'new', 5])
  expect([filled[5], filled[8][2]]).toEqual([[null, null, null], '=SUM(C2:C7)'])
})
