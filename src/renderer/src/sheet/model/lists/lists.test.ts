// Sorting, regions, filling and filtering: what treats cells as lists.

import { describe, expect, test } from 'vitest'
import { Calc } from '../../calc'
import { bookOf, CALC as calc, put, type Typed, typedIn } from '../../testing/books'
import { columnValues, sortRange } from '../../testing/lists'
import { parseRange, rangeName } from '../address'
import { autoSum } from '../autoSum'
import { serialOf, stepDate } from '../dates'
import { fill, fillSeries, type SeriesOptions } from '../filling'
import { shiftCells } from '../positions'
import type { CellValue, FilterRule } from '../records'
import { blocksOf, currentRegion } from '../regions'
import { finish } from '../slices'
import { criterionTest } from './criteria'
import { filteredRows } from './filteredRows'
import { columnKind, conditionTest } from './filtering'
import { headingsIn } from './headings'
import { listAt } from './lists'
import { placeRows, planUnique } from './sorting'

/**
 * The assertion holds as long as the text is an address that parseRange can read. It checks
 * nothing when the test runs, so a mistyped address shows up later, in the function that is given
 * the range.
 */
const range = (text: string) => parseRange(text)!
/**
 * One value a row, so that the list stands in column A: [1, 2] becomes [[1], [2]].
 */
const column = (values: Typed[]) => values.map(value => [value])

describe('sorting', () => {
  test('rows that are hidden by hand stay where they are, and no others are hidden in their place', () => {
    const { book, sheet } = bookOf([['n'], [1], [2], [3], [4], [5]])
    // Indexes count from 0 with the title as row 0, so the hidden rows are those of the values 2
    // and 5.
    book.setHidden(sheet, 'rows', [2, 5], true)
    sortRange(book, sheet, new Calc(book), range('A1:A6'), [{ col: 0, desc: true }], true)
    // The shown rows 1, 3 and 4 hold 1, 3 and 4 and come out as 4, 3, 1 in those same three
    // places. 2 and 5 have not moved, so the hidden flags still lie on them.
    expect(typedIn(sheet).flat()).toEqual(['n', 4, 2, 3, 1, 5])
  })

  test.each([
    [false, [1, 3, 'A', 'b', true, null]],
    [true, [true, 'b', 'A', 3, 1, null]],
  ])('descending %s: kinds in their order, blanks last', (desc, expected) => {
    // The second cell has a style and no value. It must count as a blank and stay last in both
    // directions, while the order of the other kinds turns round with desc.
    const { book, sheet } = bookOf(column([3, { s: { b: true } }, 'b', 1, true, 'A']))
    sortRange(book, sheet, calc, range('A1:A6'), [{ col: 0, desc }], false)
    expect(typedIn(sheet).flat()).toEqual(expected)
  })

  test('formulas that show nothing are blank: the greatest value comes first', () => {
    // The middle formula comes to an empty text. Going down, texts stand before numbers, so if
    // that result counted as a text its row would come first, ahead of 5.
    const results = ['=IF(B1="","",B1)', '=IF(B2="","",B2)', '=IF(B3="","",B3)']
    const { book, sheet } = bookOf([2, null, 5].map((value, r) => [results[r], value]))
    sortRange(book, sheet, new Calc(book), range('A1:B3'), [{ col: 0, desc: true }], false)
    expect(typedIn(sheet).map(([, value]) => value ?? null)).toEqual([5, 2, null])
  })

  test('equal rows keep their order, and formulas move with their row', () => {
    const { book, sheet } = bookOf([
      ['title', null],
      [2, '=A2*2'],
      [1, 'first'],
      [1, 'second'],
    ])
    // With headings set to true the title row takes no part. The two rows with 1 tie and keep
    // first before second, and =A2*2 goes from row 2 to row 4 and reads its own row there as
    // =A4*2.
    sortRange(book, sheet, calc, range('A1:B4'), [{ col: 0 }], true)
    expect(typedIn(sheet)).toEqual([
      ['title', null],
      [1, 'first'],
      [1, 'second'],
      [2, '=A4*2'],
    ])
  })

  test('formulas count by what they come to now, and not by the result that their file had', () => {
    const day = (f: string) => ({ f, s: { fmt: 'dd.mm.yyyy' } })
    const { book, sheet } = bookOf([
      [day('=2*1'), 20, '=B1'],
      [day('=1*1'), 10, '=C1+B2'],
      [day('=3*1'), 30, '=C2+B3'],
    ])
    // All three sort keys get the same stored error, beside formulas that come to 2, 1 and 3. A
    // sort that went by the stored results would see three equal rows and leave the order as it
    // is.
    book.ydoc.transact(() => {
      for (const at of ['0,0', '1,0', '2,0']) sheet.cells.set(at, { ...sheet.cells.get(at)!, v: '#NAME?' })
    }, 'seed')
    const sort = (desc: boolean) =>
      sortRange(book, sheet, new Calc(book), range('A1:C3'), [{ col: 0, desc }], false)
    sort(false)
    expect(typedIn(sheet).map(([f]) => f)).toEqual(['=1*1', '=2*1', '=3*1'])
    // Now the oldest row is the last one, so the balance starts there with =B3, and the rows above
    // add their own amount to the balance below them: =C3+B2, then =C2+B1.
    sort(true)
    expect(typedIn(sheet)).toEqual([
      ['=3*1', 30, '=C2+B1'],
      ['=2*1', 20, '=C3+B2'],
      ['=1*1', 10, '=B3'],
    ])
  })

  test('a running balance goes on from row to row, whatever stands there', () => {
    const { book, sheet } = bookOf([
      ['day', 'amount', 'balance', 'twice'],
      [3, 30, '=B2', '=B2*2'],
      [1, 10, '=C2+B3', '=B3*2'],
      [2, 20, '=C3+B4', '=B4*2'],
    ])
    // Column C reads the row above, so its formulas stay in their places and take in whatever
    // amount arrives beside them. Column D reads its own row and travels with it: =B3*2 from the
    // row of day 1 becomes =B2*2.
    sortRange(book, sheet, calc, range('A1:D4'), [{ col: 0 }], true)
    expect(typedIn(sheet).slice(1)).toEqual([
      [1, 10, '=B2', '=B2*2'],
      [2, 20, '=C2+B3', '=B3*2'],
      [3, 30, '=C3+B4', '=B4*2'],
    ])
  })

  test('also where only its first two records change places', () => {
    // The formula of the first record has another shape than the rest. If it moved with day 2 into
    // row 3 it would read =B3 and the balance would start anew there, so the column must come out
    // just as it was.
    const balance = ['=B2', '=C2+B3', '=C3+B4', '=C4+B5']
    const { book, sheet } = bookOf([
      ['day', 'amount', 'balance'],
      ...[2, 1, 3, 4].map((day, i) => [day, day * 10, balance[i]]),
    ])
    sortRange(book, sheet, calc, range('A1:C5'), [{ col: 0 }], true)
    expect(typedIn(sheet).slice(1)).toEqual([1, 2, 3, 4].map((day, i) => [day, day * 10, balance[i]]))
  })

  test('one slip in a short list does not make its amounts a running balance', () => {
    const { book, sheet } = bookOf([
      ['day', 'count', 'price', 'amount'],
      [3, 2, 100, '=B2*C2'],
      [1, 3, 10, '=B3*C2'],
      [2, 4, 1, '=B4*C4'],
    ])
    // D3 takes its price from the row above, as a running column would, but the formulas around it
    // read their own row. So these move with their records: =B2*C2 of day 3 ends in row 4 as
    // =B4*C4. The check skips the title and the row of day 1, where the odd formula lands.
    sortRange(book, sheet, calc, range('A1:D4'), [{ col: 0 }], true)
    expect(typedIn(sheet).slice(2)).toEqual([
      [2, 4, 1, '=B3*C3'],
      [3, 2, 100, '=B4*C4'],
    ])
  })

  test('a running balance begins with the oldest record, also where that stands last', () => {
    const day = (v: number) => ({ v, s: { fmt: 'dd.mm.yyyy' } })
    const { book, sheet } = bookOf([
      ['day', 'amount', 'balance', 'sum so far'],
      [day(1), 10, '=B2', '=SUM(B$2:B2)'],
      [day(2), 20, '=C2+B3', '=SUM(B$2:B3)'],
      [day(3), 30, '=C3+B4', '=SUM(B$2:B4)'],
    ])
    const before = typedIn(sheet)
    const sort = (desc: boolean) => sortRange(book, sheet, calc, range('A1:D4'), [{ col: 0, desc }], true)
    // Newest first, the chain must run upwards from row 4. The balance starts there with =B4, and
    // the fixed end of the sums becomes B$4 in place of B$2. Each day keeps its balance: 10, 30
    // and 60 for days 1, 2 and 3.
    sort(true)
    expect(typedIn(sheet).slice(1)).toEqual([
      [3, 30, '=C3+B2', '=SUM(B2:B$4)'],
      [2, 20, '=C4+B3', '=SUM(B3:B$4)'],
      [1, 10, '=B4', '=SUM(B4:B$4)'],
    ])
    // Sorting back must give the very formulas of the start, which shows that turning the chain
    // round loses nothing.
    sort(false)
    expect(typedIn(sheet)).toEqual(before)
  })

  test('so does what looks back from each record, though the first one has nothing before it', () => {
    const day = (v: number) => ({ v, s: { fmt: 'dd.mm.yyyy' } })
    const { book, sheet } = bookOf([
      ['day', 'who', 'days since', 'seen before'],
      [day(1), 'Ali', null, '=COUNTIF(B$1:B1,B2)'],
      [day(4), 'Mona', '=A3-A2', '=COUNTIF(B$1:B2,B3)'],
      [day(6), 'Ali', '=A4-A3', '=COUNTIF(B$1:B3,B4)'],
      [day(9), 'Ali', '=A5-A4', '=COUNTIF(B$1:B4,B5)'],
    ])
    // Rows are read from the bottom up, and results are compared instead of formulas, because the
    // formulas have to change for the results to stay. Before the sort this lists days 9, 6, 4, 1,
    // beginning with 3 days since and 2 earlier entries for Ali.
    const shown = () => [4, 3, 2, 1].map(r => [2, 3].map(c => calc.value(sheet, r, c)))
    const before = shown()
    sortRange(book, sheet, calc, range('A1:D5'), [{ col: 0, desc: true }], true)
    // After the sort the bottom row holds day 1, so the list has to be turned round before it can
    // match day for day.
    expect(shown().toReversed()).toEqual(before)
  })

  test('a typed opening balance stays where the balance begins, and numbers that count on stay in their rows', () => {
    const day = (v: number) => ({ v, s: { fmt: 'dd.mm.yyyy' } })
    const { book, sheet } = bookOf([
      ['no', 'day', 'amount', 'balance'],
      [1, day(1), null, 500],
      ['=A2+1', day(1), 10, '=D2+C3'],
      ['=A3+1', day(2), 20, '=D3+C4'],
      ['=A4+1', day(3), 30, '=D4+C5'],
    ])
    const next = book.sheet(book.addSheet('Next'))!
    // A reference from another sheet to the closing balance. It must follow the record of day 3
    // wherever the sort puts it, so it reads D2 when the newest stands first and D5 again after
    // sorting back.
    put(book, next, [['=Sheet1!D5']])
    const before = typedIn(sheet)
    const sort = (col: number, desc: boolean) =>
      sortRange(book, sheet, calc, range('A1:D5'), [{ col, desc }], true)
    // The opening row and the first payment share day 1. A tie would normally keep their order,
    // but here the opening has to go below the payment, since the chain now begins at the bottom.
    // The numbers in column A are rebuilt from the top: 1, then =A2+1 and so on.
    sort(1, true)
    expect(typedIn(next)).toEqual([['=Sheet1!D2']])
    const newestFirst = [
      [1, 3, 30, '=D3+C2'],
      ['=A2+1', 2, 20, '=D4+C3'],
      ['=A3+1', 1, 10, '=D5+C4'],
      ['=A4+1', 1, null, 500],
    ]
    expect(typedIn(sheet).slice(1)).toEqual(newestFirst)
    sort(1, false)
    expect(typedIn(sheet)).toEqual(before)
    expect(typedIn(next)).toEqual([['=Sheet1!D5']])
    // Sorting by amount gives no order in time, so the opening balance stays on top and the
    // amounts 30, 20, 10 line up beneath it. The balance then runs 500, 530, 550, 560.
    sort(2, true)
    expect(typedIn(sheet).slice(1)).toEqual([
      [1, 1, null, 500],
      ['=A2+1', 3, 30, '=D2+C3'],
      ['=A3+1', 2, 20, '=D3+C4'],
      ['=A4+1', 1, 10, '=D4+C5'],
    ])
  })

  test.each([
    ['a balance', ['=C2', '=D2+C3', '=D3+C4', '=D4+C5']],
    ['a typed opening balance', [500, '=D2+C3', '=D3+C4', '=D4+C5']],
    ['sums so far', ['=SUM(C$2:C2)', '=SUM(C$2:C3)', '=SUM(C$2:C4)', '=SUM(C$2:C5)']],
  ])('%s counts all records where rows were just inserted among them', (_, column) => {
    const day = (v: number) => ({ v, s: { fmt: 'dd.mm.yyyy' } })
    // A typed opening stands for a balance that was brought in, so its row has no amount. In the
    // other cases the first record needs one, or there would be nothing to start from.
    const opening = typeof column[0] === 'number'
    const sorted = (inserted: number | null) => {
      const { book, sheet } = bookOf([
        ['day', 'what', 'amount', 'balance'],
        [day(1), 'c', opening ? null : 5, column[0]],
        [day(2), 'd', 10, column[1]],
        [day(3), 'a', 20, column[2]],
        [day(4), 'b', 30, column[3]],
      ])
      const next = book.sheet(book.addSheet('Next'))!
      put(book, next, [['=Sheet1!D5']])
      // Two empty rows go in at the given index, from right under the headings (1) to right before
      // the last record (4). The list then reaches row 7 and has gaps that break the pattern of
      // the formulas.
      if (inserted) shiftCells(book, sheet, 'rows', inserted, 2)
      const list = range(inserted ? 'A1:D7' : 'A1:D5')
      // The four sorts run one after the other on the same book, so each starts from what the one
      // before left behind, and a formula spoilt on the way would show up in the later results.
      return [
        [1, false],
        [0, true],
        [2, false],
        [0, false],
      ].map(([col, desc]) => {
        sortRange(book, sheet, calc, list, [{ col: Number(col), desc: !!desc }], true)
        // The empty rows sink to the end of the list. The first five rows, and the reference from
        // the other sheet, can therefore be compared directly with a list that had no rows
        // inserted.
        return [typedIn(sheet).slice(0, 5), typedIn(next)]
      })
    }
    // The index is put into both sides so that a failure tells which insertion caused it.
    for (const inserted of [1, 2, 3, 4])
      expect([inserted, sorted(inserted)]).toEqual([inserted, sorted(null)])
  })

  test('so does one that is brought forward from another sheet', () => {
    const { book, sheet } = bookOf([
      ['what', 'amount', 'balance'],
      ['opening', null, '=May!C9'],
      ['b', 10, '=C2+B3'],
      ['c', 20, '=C3+B4'],
      ['a', 30, '=C4+B5'],
    ])
    // By its text, opening would come last, after a, b and c. It stays first because the balance
    // starts in its row with a value from elsewhere, and the records below add to that.
    sortRange(book, sheet, calc, range('A1:C5'), [{ col: 0 }], true)
    expect(typedIn(sheet).slice(1)).toEqual([
      ['opening', null, '=May!C9'],
      ['a', 30, '=C2+B3'],
      ['b', 10, '=C3+B4'],
      ['c', 20, '=C4+B5'],
    ])
  })

  test('a balance typed in the line of the first record counts on, wherever that record goes', () => {
    const day = (v: number) => ({ v, s: { fmt: 'dd.mm.yyyy' } })
    const { book, sheet } = bookOf([
      ['day', 'in', 'out', 'balance'],
      [day(1), 20, 5, 500],
      [day(2), 10, null, '=D2+B3-C3'],
      [day(3), null, 30, '=D3+B4-C4'],
      [day(4), 5, null, '=D4+B5-C5'],
    ])
    // The checks read computed balances, so sorting and reading share one Calc over this book.
    const own = new Calc(book)
    const sorted = (col: number, desc: boolean) => {
      sortRange(book, sheet, own, range('A1:D5'), [{ col, desc }], true)
      return [1, 2, 3, 4].map(r => own.value(sheet, r, 3))
    }
    // The 500 typed for day 1 already includes that day's 20 in and 5 out, so what was there
    // before is 500 - 20 + 5 = 485. Days 2 to 4 bring 510, 480 and 485, listed here from the
    // newest.
    expect(sorted(0, true)).toEqual([485, 480, 510, 500])
    // The typed number has become a formula that starts from 485 and adds the record's own
    // amounts: 485 + 20 - 5 = 500. This way the record can be moved within the chain.
    expect(sheet.cell(4, 3)).toEqual({ f: '=485+B5-C5' })
    expect(sorted(0, false)).toEqual([500, 510, 480, 485])
    // By the amount in, the order is day 4, 2, 1 and then 3, whose cell is blank. From 485 the
    // balance goes 490, 500, 515, 485, ending on the same sum as in order of days.
    expect(sorted(1, false)).toEqual([490, 500, 515, 485])
  })

  test('by colour, the chosen one first', () => {
    const { book, sheet } = bookOf(column([1, { v: 2, s: { fill: '#ffff00' } }, 3]))
    // Only the cell with the chosen colour is brought forward. 1 and 3 keep their order, as the
    // colour says nothing about them.
    sortRange(book, sheet, calc, range('A1:A3'), [{ col: 0, color: '#ffff00' }], false)
    expect(typedIn(sheet).flat()).toEqual([2, 1, 3])
  })

  test('a protected cell refuses the whole, and what is in order is not written', () => {
    const { book, sheet } = bookOf(column([2, 1]))
    // The guard answers true for a cell that may not be changed, here the whole first row.
    book.guard = (_sheet, r) => r === 0
    // Sorting upwards would have to write row 0, so it is refused and row 1 stays unwritten as
    // well. Half a sort would lose one value and double the other.
    expect(sortRange(book, sheet, calc, range('A1:A2'), [{ col: 0 }], false)).toBe(false)
    expect(typedIn(sheet).flat()).toEqual([2, 1])
    // 2, 1 is already in descending order, so the sort succeeds in spite of the guard. Nothing is
    // written, and so there is no step to undo.
    expect(sortRange(book, sheet, calc, range('A1:A2'), [{ col: 0, desc: true }], false)).toBe(true)
    expect(book.undo.canUndo()).toBe(false)
  })
})

test('rows that repeat go, and formulas move up with their row', () => {
  const { book, sheet } = bookOf([['Cairo'], ['cairo'], ['Giza', '=A3']])
  // Case does not count in the comparison, so cairo repeats Cairo. planUnique works out the change
  // and the count, and the sheet is altered when placeRows gets the plan.
  const { removed, plan } = finish(planUnique(sheet, calc, range('A1:A3'), false))
  expect(removed).toBe(1)
  // The range is column A alone. The formula in B3 lies outside it, so it stays in row 3 with its
  // text unchanged while Giza moves up beside an empty cell.
  placeRows(book, plan)
  expect(typedIn(sheet)).toEqual([
    ['Cairo', null],
    ['Giza', null],
    [null, '=A3'],
  ])
  const both = bookOf([
    ['x', 1],
    ['x', 1],
    ['y', '=A3'],
  ])
  // With column B inside the range, the formula goes up with y and reads its own row again: =A3 in
  // row 3 becomes =A2 in row 2.
  placeRows(both.book, finish(planUnique(both.sheet, calc, range('A1:B3'), false)).plan)
  expect(typedIn(both.sheet)[1]).toEqual(['y', '=A2'])
})

// Row 3, the second pen, goes in all three cases. A formula that read its price is turned to the
// pen that stays, so =B3*12 becomes =B1*12, even from the row right beneath. Numbers that count on
// are told apart from this: =B3+1 in row 4 becomes =B2+1, the row now above it, and not =B1+1.
test.each([
  ['the price of a record that was repeated', [5, 9, 5, 7, '=B3*12'], [5, 9, 7, '=B1*12']],
  ['the same right above', [5, 9, 5, '=B3*12'], [5, 9, '=B1*12']],
  ['numbers', [1, '=B1+1', '=B2+1', '=B3+1', '=B4+1'], [1, '=B1+1', '=B2+1', '=B3+1']],
])('once repeated rows are gone, formulas go on reading %s', (_, typed, left) => {
  const names = typed.length === 5 ? ['pen', 'ink', 'pen', 'bag', 'pens'] : ['pen', 'ink', 'pen', 'pens']
  const { book, sheet } = bookOf(typed.map((value, i) => [names[i], value]))
  const rows = range(`A1:B${typed.length}`)
  // The last argument limits the comparison to column A, while whole rows of A:B are removed. In
  // the counting case the two pens have different numbers beside them and still count as repeats.
  placeRows(book, finish(planUnique(sheet, calc, rows, false, { left: 0, right: 0 })).plan)
  expect(typedIn(sheet).map(row => row[1])).toEqual(left)
})

test('the rule of a record that is removed goes with it, and those of others move up with theirs', () => {
  const { book, sheet } = bookOf(column(['a', 'a', 'b', 'c']))
  const ruleOn = (cell: string, a: string) => ({ range: range(cell), type: 'list', a }) as const
  // A2 is the repeat and A3 holds b. Once the list closes up, b stands in A2, so its own rule must
  // arrive there and the rule x,y must not be left lying on it.
  book.setSheet(sheet.id, { validations: [ruleOn('A2', 'x,y'), ruleOn('A3', 'b,c')] })
  placeRows(book, finish(planUnique(sheet, calc, range('A1:A4'), false)).plan)
  expect(sheet.field('validations')).toEqual([ruleOn('A2', 'b,c')])
})

test('records that close up stay hidden, or in their closed group, and no others are hidden in their place', () => {
  const { book, sheet } = bookOf(column(['a', 'a', 'b', 'c', 'd']))
  book.setHidden(sheet, 'rows', [3], true)
  // Row 3, holding c, is hidden and also belongs to an outline group. The spread keeps the hidden
  // flag that was just set.
  sheet.rows.set('3', { ...sheet.rows.get('3'), lvl: 1 })
  // This ends the undo step of the preparation. Without it, the undo below could take back the
  // hiding together with the removal.
  book.undo.stopCapturing()
  const { plan } = finish(planUnique(sheet, calc, range('A1:A5'), false))
  placeRows(book, plan)
  expect(typedIn(sheet).flat()).toEqual(['a', 'b', 'c', 'd'])
  // One row above it is gone, so c moves from index 3 to 2 and takes both flags along. Index 3 now
  // holds d, which must stay in view.
  expect(sheet.rows.toJSON()).toEqual({ 2: { hidden: true, lvl: 1 } })
  book.undo.undo()
  expect(sheet.rows.toJSON()).toEqual({ 3: { hidden: true, lvl: 1 } })
})

describe('regions', () => {
  test('a region reaches the end of the list and over its corners', () => {
    const { sheet } = bookOf([['a'], [null, 'b'], [null, 'c'], [], ['far']])
    // A1 and B2 touch only at a corner and still belong together. The empty fourth row ends the
    // region, so far in row 5 stays outside.
    expect(rangeName(currentRegion(sheet, 0, 0))).toBe('A1:B3')
    // An empty cell with nothing around it is a region of its own.
    expect(rangeName(currentRegion(sheet, 9, 9))).toBe('J10')
    const long = bookOf(column(Array.from({ length: 3000 }, (_, i) => i)))
    expect(currentRegion(long.sheet, 5, 0).bottom).toBe(2999)
    const wide = bookOf([Array.from({ length: 16_384 }, (_, i) => i)])
    // A row of 16,384 cells is slow if the region grows by one column at a time and is searched
    // anew each time. The wide limit leaves room for slow machines and still catches that.
    const started = performance.now()
    expect(currentRegion(wide.sheet, 0, 5).right).toBe(16_383)
    expect(performance.now() - started).toBeLessThan(3000)
  })

  // Headings need a row beneath them that differs in kind. Text over numbers counts, also over
  // digits kept as text, but text over text needs a sign such as bold type. Numbers can be
  // headings if they look like years, days, a count or rates: 2025, 2026 over 30, 40 are, 2000,
  // 1500 over 30, 40 are not. Names of weekdays count too, unless the next row has weekdays as
  // well, for then both rows are records.
  test.each<[Typed[][], boolean]>([
    [[['Item', 'Price']], false],
    [
      [
        ['Item', 'Price'],
        ['Pen', 30],
      ],
      true,
    ],
    [
      [
        ['Name', 'City'],
        ['Ali', 'Cairo'],
      ],
      false,
    ],
    [
      [
        ['Name', { v: 'City', s: { b: true } }],
        ['Ali', 'Cairo'],
      ],
      true,
    ],
    [
      [
        ['Name', 'Telephone'],
        ['Ali', { v: '0791111111' }],
      ],
      true,
    ],
    [
      [
        ['Omar', { v: '0792222222' }],
        ['Ali', { v: '0791111111' }],
      ],
      false,
    ],
    [
      [
        ['Item', 2025, 2026],
        ['Pen', 30, 40],
      ],
      true,
    ],
    [
      [
        ['Pen', 2000, 1500],
        ['Ink', 30, 40],
      ],
      false,
    ],
    [
      [
        ['Name', { v: 46_023, s: { fmt: 'd/m' } }],
        ['Ali', 'M'],
      ],
      true,
    ],
    [
      [
        ['Name', 1, 2, 3],
        ['Ali', null, 'M', 'N'],
        ['Huda', 'M'],
      ],
      true,
    ],
    [
      [
        ['Name', 1, 2, 3, 4, 5, 6, 7],
        ['Ali', 8, 8, 0, 8, 8, 8, 8],
      ],
      true,
    ],
    [
      [
        ['Name', 'Sun', 'Mon'],
        ['Ali', 'M', 'N'],
      ],
      true,
    ],
    [
      [
        ['Quarter', { v: 0.14, s: { fmt: '0%' } }, { v: 0.05, s: { fmt: '0%' } }, 'Net'],
        ['First', 776, 134, 910],
      ],
      true,
    ],
    [
      [
        ['Pen', 3, 5],
        ['Ink', 4, 2],
      ],
      false,
    ],
    [
      [
        ['Ali', 'Sun', 'Mon'],
        ['Huda', 'Tue', 'Sun'],
      ],
      false,
    ],
  ])('titles of %j: %s', (rows, expected) => {
    const { sheet } = bookOf(rows)
    // The width is taken from the first row because later rows may be shorter, as the one of Huda
    // is.
    const right = rows[0].length - 1
    expect(!!headingsIn(sheet, calc, { top: 0, left: 0, bottom: rows.length - 1, right })).toBe(expected)
  })

  // Cells side by side join first, and rows of equal width under each other then become one block.
  // In the second case A2 is narrower than A1:B1, so it stays apart: a block has to be a full
  // rectangle.
  test.each([
    ['A1 B1 A2 B2', 'A1:B2'],
    ['A1 B1 A2', 'A1:B1 A2'],
    ['A1 A3', 'A1 A3'],
  ])('the cells %s make the blocks %s', (cells, blocks) => {
    // The names are turned into pairs of row and column, which is the form that blocksOf takes.
    const places = cells.split(' ').map(name => [range(name).top, range(name).left] as const)
    expect(blocksOf(places).map(rangeName).join(' ')).toBe(blocks)
  })
})

describe('filling', () => {
  // Months count from 1 here and are shifted for serialOf, which counts them from 0: day(2, 28) is
  // 28 February.
  const day = (month: number, date: number, fmt = 'd/m/yyyy') => ({
    v: serialOf(2026, month - 1, date),
    s: { fmt },
  })
  // Two numbers give a step, forwards or backwards, while a single number is copied unless its
  // format shows a day. Two month ends go on by month ends: 31 January and 28 February lead to 31
  // March and 30 April. A format without a day steps by months. Names of days and months run in a
  // circle, so December leads to January, and a number at the end of a text counts on, but not
  // below 0: upwards from Q1 come Q0 and Q0.
  test.each<[Typed[], string, string, Typed[]]>([
    [[1, 3], 'A1:A2', 'A1:A5', [1, 3, 5, 7, 9]],
    [[null, null, 1, 3], 'A3:A4', 'A1:A4', [-3, -1, 1, 3]],
    [[5], 'A1', 'A1:A3', [5, 5, 5]],
    [[{ v: 5, s: { fmt: 'd/m/yyyy' } }], 'A1', 'A1:A3', [5, 6, 7]],
    [[{ v: 5, s: { fmt: '[$-409]d-mmm-yy;@' } }], 'A1', 'A1:A2', [5, 6]],
    [[{ v: 0.375, s: { fmt: 'h:mm AM/PM' } }], 'A1', 'A1:A3', [0.375, 0.375, 0.375]],
    [[day(1, 31), day(2, 28)], 'A1:A2', 'A1:A4', [46_053, 46_081, 46_112, 46_142]],
    [[null, day(2, 28), day(3, 31)], 'A2:A3', 'A1:A3', [46_053, 46_081, 46_112]],
    [[day(1, 1), day(1, 15)], 'A1:A2', 'A1:A3', [46_023, 46_037, 46_051]],
    [[day(1, 1, 'mmm-yy')], 'A1', 'A1:A3', [46_023, 46_054, 46_082]],
    [['Mon', 'Wed'], 'A1:A2', 'A1:A4', ['Mon', 'Wed', 'Fri', 'Sun']],
    [['ديسمبر'], 'A1', 'A1:A2', ['ديسمبر', 'يناير']],
    [['File007'], 'A1', 'A1:A3', ['File007', 'File008', 'File009']],
    [[null, null, 'Q1'], 'A3', 'A1:A3', ['Q0', 'Q0', 'Q1']],
    [['=B1'], 'A1', 'A1:A3', ['=B1', '=B2', '=B3']],
    [['x', 1], 'A1:A2', 'A1:A4', ['x', 1, 'x', 1]],
  ])('%j from %s into %s', (typed, from, to, expected) => {
    const { book, sheet } = bookOf(column(typed))
    // The source is part of the target. Where it lies at the end, as A3:A4 in A1:A4, the fill runs
    // upwards.
    fill(book, sheet, calc, range(from), range(to))
    expect(typedIn(sheet).flat()).toEqual(expected)
  })

  // With a stop value the series is not bound to the range. From 1 by 2 up to 9 it runs past A3 to
  // five cells, and from 5 by -2 it ends at 1, because -1 would pass 0. Without one, the range
  // sets the length, and growth multiplies by the step.
  test.each<[number, Partial<SeriesOptions>, string, number[]]>([
    [1, { step: 2, stop: 9 }, 'A1:A3', [1, 3, 5, 7, 9]],
    [3, { type: 'growth', step: 2 }, 'A1:A5', [3, 6, 12, 24, 48]],
    [5, { step: -2, stop: 0 }, 'A1:A9', [5, 3, 1]],
  ])('a series from %d with %j', (first, options, at, expected) => {
    const { book, sheet } = bookOf([[first]])
    fillSeries(book, sheet, calc, range(at), {
      byRows: false,
      type: 'linear',
      unit: 'day',
      step: 1,
      stop: null,
      ...options,
    })
    expect(typedIn(sheet).flat()).toEqual(expected)
  })

  test('months count from the first date; a single step runs on', () => {
    const january = serialOf(2026, 0, 31)
    const { book, sheet } = bookOf([[january]])
    const options: SeriesOptions = { byRows: true, type: 'date', unit: 'month', step: 1, stop: null }
    fillSeries(book, sheet, calc, range('A1:C1'), options)
    // Each month is counted from 31 January itself and cut to the length of its month. Counting on
    // from 28 February would give 28 March instead of the 31st.
    expect(typedIn(sheet)[0]).toEqual([january, serialOf(2026, 1, 28), serialOf(2026, 2, 31)])
    // A lone step does not cut the day: 31 January plus one month is 31 February, which runs on to
    // 3 March. The two ways differ on purpose of this test, so neither can stand in for the other.
    expect(stepDate(january, 'month', 1)).toBe(serialOf(2026, 2, 3))
    // 2 January 2026 is a Friday. A step of one working day jumps over the weekend, so it is three
    // days in either direction.
    const friday = serialOf(2026, 0, 2)
    expect([stepDate(friday, 'weekday', 1), stepDate(friday + 3, 'weekday', -1)]).toEqual([
      friday + 3,
      friday,
    ])
  })

  test('sums go where the numbers end', () => {
    const numbers = bookOf([
      [1, 2],
      [3, 4],
    ])
    // A single cell gets its formula back as a proposal. Numbers above are taken first, and C1,
    // which has none above it, takes those to its left.
    expect(autoSum(numbers.book, numbers.sheet, calc, range('B3'))?.formula).toBe('=SUM(B1:B2)')
    expect(autoSum(numbers.book, numbers.sheet, calc, range('C1'))?.formula).toBe('=SUM(A1:B1)')
    // A block made of numbers has no room for results, so they go into the next row and the next
    // column. The corner C3 stays empty.
    autoSum(numbers.book, numbers.sheet, calc, range('A1:B2'), 'MAX')
    expect(typedIn(numbers.sheet)).toEqual([
      [1, 2, '=MAX(A1:B1)'],
      [3, 4, '=MAX(A2:B2)'],
      ['=MAX(A1:A2)', '=MAX(B1:B2)', null],
    ])
  })
})

describe('sums leave out the days and years that head the amounts', () => {
  // Here the month goes to serialOf as it is, so day(0) is 28 January.
  const day = (month: number) => ({ v: serialOf(2026, month, 28), s: { fmt: 'm/d/yyyy' } })
  const summed = (rows: Typed[][], sel: string, fn?: string) => {
    const { book, sheet } = bookOf(rows)
    const entry = autoSum(book, sheet, calc, range(sel), fn)
    // A single cell yields a proposed formula and a larger selection has its formulas written into
    // the sheet. This gives back a string for the first and the list of written formulas, row by
    // row, for the second.
    return entry?.formula ?? typedIn(sheet).flatMap(row => row.filter(v => String(v).startsWith('=')))
  }
  const months: Typed[][] = [
    ['account', day(0), day(1)],
    ['wood', 5, 6],
    ['steel', 7, 8],
  ]
  // The account numbers are plain numbers like the amounts. Adding them would make D2 4021 instead
  // of 11, so the row sum has to start at B.
  const accounts: Typed[][] = [
    [null, day(0), day(1), 'total'],
    [4010, 5, 6],
    [4020, 7, 8],
  ]
  const days: Typed[][] = [
    ['day', 'wood', 'steel'],
    [day(0), 5, 6],
    [day(1), 7, 8],
  ]
  // The years have no date format. Under 2025 and 2026 the sum of column C must be 14 and not
  // 2040.
  const years: Typed[][] = [
    ['account', 2025, 2026],
    ['wood', 5, 6],
    ['steel', 7, 8],
  ]
  const rate = (v: number) => ({ v, s: { fmt: '0%' } })
  const taxes: Typed[][] = [
    ['quarter', rate(0.14), rate(0.05)],
    ['first', 5, 6],
    ['second', 7, 8],
  ]
  // Rates at the side instead of on top: the sum of the first row is 5 + 6, without the 0.14.
  const ratesBeside: Typed[][] = [
    [rate(0.14), 5, 6],
    [rate(0.05), 7, 8],
  ]
  // With nothing but rates in the column they are the amounts themselves, so they are added up:
  // 0.6 + 0.4.
  const shares: Typed[][] = [[rate(0.6)], [rate(0.4)]]
  // What is expected is a string where one cell is selected and a list where formulas are written.
  // A selection that takes in the heads must give the same sums as one beneath them. The last case
  // marks a column of days by itself: there the days are what is asked about, so MAX takes them.
  test.each<[string, Typed[][], string, string | string[], string?]>([
    ['under rates', taxes, 'B4:C4', ['=SUM(B2:B3)', '=SUM(C2:C3)']],
    ['selected with its rate', taxes, 'B1:B4', ['=SUM(B2:B3)']],
    ['beside rates', ratesBeside, 'D1:D2', ['=SUM(B1:C1)', '=SUM(B2:C2)']],
    ['shares alone', shares, 'A3', '=SUM(A1:A2)'],
    ['one column', months, 'B4', '=SUM(B2:B3)'],
    ['several', months, 'B4:C4', ['=SUM(B2:B3)', '=SUM(C2:C3)']],
    ['selected with their heads', months, 'B1:C4', ['=SUM(B2:B3)', '=SUM(C2:C3)']],
    ['under years', years, 'C4', '=SUM(C2:C3)'],
    ['one row of an account', accounts, 'D2', '=SUM(B2:C2)'],
    ['several accounts', accounts, 'D2:D3', ['=SUM(B2:C2)', '=SUM(B3:C3)']],
    ['accounts with their amounts', accounts, 'A2:D3', ['=SUM(B2:C2)', '=SUM(B3:C3)']],
    ['one row', days, 'D2', '=SUM(B2:C2)'],
    ['several rows', days, 'D2:D3', ['=SUM(B2:C2)', '=SUM(B3:C3)']],
    ['days with their amounts', days, 'A2:C4', ['=SUM(B2:B3)', '=SUM(C2:C3)']],
    ['the last day', days, 'A2:A4', ['=MAX(A2:A3)'], 'MAX'],
  ])('%s', (_what, rows, sel, expected, fn) => {
    expect(summed(rows, sel, fn)).toEqual(expected)
  })
})

test('totals above the headings are no records', () => {
  const { book, sheet } = bookOf([
    ['all', '=SUM(B3:B4)'],
    ['what', 'sum'],
    ['tea', 1],
    ['oil', 2],
  ])
  // Asked from B4, the list is found with its headings at index 1 and its records in rows 3 and 4.
  // If the total in row 1 counted as a record, sorting or filtering would move or hide it.
  const { records, headings } = listAt(book, sheet, calc, 3, 1)
  expect([rangeName(records), headings]).toEqual(['A3:B4', 1])
})

test('a formula that has failed is summed with its column, also as the last', () => {
  const { book, sheet } = bookOf([
    ['ref', 'difference'],
    ['a', 5],
    ['b', '=1/0'],
    ['c', 7],
    ['d', '=1/0'],
  ])
  // The failed cells in B3 and B5 neither cut the range short nor fall off its end. The error then
  // shows in the total instead of an amount going missing unseen.
  expect(autoSum(book, sheet, calc, range('B6'))?.formula).toBe('=SUM(B2:B5)')
})

// A spilled range has one typed cell, the formula at its top left, and the other values exist in
// the calculation alone. The sum must reach over all of them: SEQUENCE(5) in A2 fills A2:A6. An
// empty row between the values and the sum is taken into the range, as in =SUM(A1:A6).
test.each<[string, Typed[][], string, string]>([
  ['alone', [['=SEQUENCE(5)']], 'A6', '=SUM(A1:A5)'],
  ['alone, over an empty row', [['=SEQUENCE(5)'], [], [], [], [], [], [], [null, 'x']], 'A7', '=SUM(A1:A6)'],
  ['under its title', [['sum'], ['=SEQUENCE(5)']], 'A7', '=SUM(A2:A6)'],
  [
    'with its titles',
    [
      ['=D1:E3', null, null, 'what', 'sum'],
      [null, null, null, 'tea', 1],
      [null, null, null, 'oil', 2],
    ],
    'B4',
    '=SUM(B2:B3)',
  ],
  ['marked with it', [['=SEQUENCE(3,2)']], 'A1:B4', '=SUM(A1:A3) =SUM(B1:B3)'],
])('what a formula spills is summed whole: %s', (_name, rows, sel, expected) => {
  const { book, sheet } = bookOf(rows)
  const own = new Calc(book)
  const entry = autoSum(book, sheet, own, range(sel))
  // A single cell gives its proposal. The case with a marked block writes into row 4, right
  // beneath the three spilled rows, and is read from there.
  expect(entry?.formula ?? typedIn(sheet)[3].filter(Boolean).join(' ')).toBe(expected)
  own.close()
})

test('beside the total of one column, under an empty row, stands that of the next', () => {
  const { book, sheet } = bookOf([['net', 'tax'], [1, 2], [3, 4], [], ['=SUM(A2:A3)']])
  // B4 is empty but lies directly above, so the range reaches down to it, and it starts at B2 to
  // leave out the heading.
  expect(autoSum(book, sheet, calc, range('B5'))?.formula).toBe('=SUM(B2:B4)')
})

// A record's empty cell does not end the column, but a line such as Others: with no amount does.
// Where groups have sums of their own, these are added in place of the records, or all would count
// twice: 30 + 12 with =SUM(B3,B6). If the last group has no sum yet, the new one covers that group
// alone: =SUM(B4:B5).
test.each<[string, Typed[][], string, string[]]>([
  [
    'goes on over the cells that its records leave empty',
    [
      ['Day', 'Text', 'In', 'Out'],
      [1, 'sale', 100],
      [2, 'stamps', null, 9],
      [3, 'sale', 80],
      [4, 'tea', null, 2],
      [],
    ],
    'C6:D6',
    ['=SUM(C2:C5)', '=SUM(D2:D5)'],
  ],
  [
    'ends at a line that is no record',
    [['tea', 10], ['oil', 20], ['Others:'], ['ink', 5], []],
    'A5:B5',
    ['=SUM(B4)'],
  ],
  [
    'of groups is that of their sums',
    [['tea', 10], ['oil', 20], ['food', '=SUM(B1:B2)'], ['ink', 5], ['pen', 7], ['paper', '=SUM(B4:B5)'], []],
    'A7:B7',
    ['=SUM(B3,B6)'],
  ],
  [
    'of groups with numbered titles is that of their sums',
    [
      [1, 'food'],
      ['1.1', 'tea', 10],
      ['1.2', 'oil', 20],
      [null, 'food', '=SUM(C2:C3)'],
      [2, 'paper'],
      ['2.1', 'ink', 5],
      ['2.2', 'pen', 7],
      [null, 'paper', '=SUM(C6:C7)'],
      [],
    ],
    'B9:C9',
    ['=SUM(C4,C8)'],
  ],
  [
    'of groups with the same headings is that of their sums',
    [
      ['item', 'price'],
      ['tea', 10],
      ['oil', 20],
      ['food', '=SUM(B2:B3)'],
      [],
      ['item', 'price'],
      ['ink', 5],
      ['pen', 7],
      ['paper', '=SUM(B7:B8)'],
      [],
    ],
    'A10:B10',
    ['=SUM(B4,B9)'],
  ],
  [
    'of the last group leaves out the others',
    [['tea', 10], ['oil', 20], ['food', '=SUM(B1:B2)'], ['ink', 5], ['pen', 7], []],
    'A6:B6',
    ['=SUM(B4:B5)'],
  ],
])('the sum under a column %s', (_what, rows, sel, expected) => {
  const { book, sheet } = bookOf(rows)
  autoSum(book, sheet, calc, range(sel))
  const last = range(sel).top
  // The cell under the names gets no sum, so empty cells are dropped before comparing. If nothing
  // was written there may be no such row, and the empty list then fails the comparison plainly.
  expect((typedIn(sheet)[last] ?? []).filter(Boolean)).toEqual(expected)
})

describe('conditions', () => {
  // Without an operator a text has to begin with the criterion, so 5 kg meets 5, while = asks for
  // the whole text, with * and ? as wildcards and ~ to take them literally. A number must equal
  // it, so 50 does not meet 5. Text digits are not compared as numbers. Between kinds the order is
  // number, text, truth value. Percent signs, thousands separators, written dates and Arabic
  // digits are read as numbers.
  test.each<[CellValue, string, boolean]>([
    [null, '=', true],
    ['x', '=', false],
    ['', '<>', false],
    ['6', '>5', false],
    [50, '5', false],
    ['5 kg', '5', true],
    ['Abc', 'a*', true],
    ['Abc', '=a', false],
    ['Abc', '=a?c', true],
    ['x*', '~*', false],
    [1000, '1,000', true],
    [5, '<abc', true],
    [true, '>abc', true],
    [0.6, '>50%', true],
    [serialOf(2026, 5, 20), '<20 Jul 2026', true],
    [serialOf(2026, 5, 20), '=20 Jun 2026', true],
    [9, '>١٠', false],
  ])('%j meets %s: %s', (value, criterion, expected) => {
    expect(criterionTest(criterion)(value)).toBe(expected)
  })

  // Here * is a wildcard for eq but an ordinary character for contains. The stretching mark in the
  // Arabic word is passed over, and its digit equals the Latin one. A date with a time of half a
  // day is not equal to the bare date.
  test.each<[CellValue, string, string, boolean]>([
    ['AxxB', 'eq', 'a*b', true],
    ['Abc', 'begins', 'ab', true],
    ['abc', 'contains', '*', false],
    ['دفتـر ٢', 'contains', 'دفتر 2', true],
    [10, 'gt', '5', true],
    ['10', 'gt', '5', false],
    [0.6, 'gt', '50%', true],
    [10, 'gt', '٥', true],
    [serialOf(2026, 0, 15), 'eq', '2026-01-15', true],
    [serialOf(2026, 0, 15) + 0.5, 'eq', '2026-01-15', false],
  ])('%j %s %s: %s', (value, op, v, expected) => {
    // The second argument supplies the text that the cell shows, here simply the value as a
    // string. The cast is needed because the table holds the operators as plain strings.
    expect(conditionTest({ op: op as 'eq', v })(value, () => String(value))).toBe(expected)
  })

  test('a pattern full of stars answers at once', () => {
    const started = performance.now()
    // The text has no b, so the pattern must fail, but only after its 5000 stars have been dealt
    // with. A matcher that goes back and tries every way to share out the letters among the stars
    // would not finish in any useful time.
    expect(criterionTest(`=${'*a'.repeat(5000)}*b`)('a'.repeat(30_000))).toBe(false)
    expect(performance.now() - started).toBeLessThan(500)
  })
})

describe('filtering', () => {
  // Gives back the values whose rows the rule leaves in view. The title takes row 0, so value i
  // stands in row i + 1 and the last row is typed.length. The key 0 in rules is the column.
  const kept = (typed: Typed[], rule: FilterRule) => {
    const { book, sheet } = bookOf(column(['title', ...typed]))
    const at = { top: 0, left: 0, bottom: typed.length, right: 0 }
    book.setSheet(sheet.id, { filter: { range: at, criteria: {}, rules: { 0: rule } } })
    const hidden = filteredRows(sheet, calc)
    return typed.filter((_, i) => !hidden.has(i + 1))
  }
  const TEN = Array.from({ length: 10 }, (_, i) => i + 1)

  // What is kept stays in its order. Ties at the edge all stay, so the top 1 of 5, 5, 5, 1 keeps
  // three. The average passes over texts: 1, 2, 3, 10 give 4. Three times 0.1 adds up to slightly
  // more than 0.3, yet none of them may count as below their average. A text such as >600 is not a
  // number of at least 0, and a second condition that is blank is left out, even when joined with
  // and.
  test.each<[Typed[], FilterRule, Typed[]]>([
    [TEN, { kind: 'top', n: 3 }, [8, 9, 10]],
    [TEN, { kind: 'top', n: 10, percent: true }, [10]],
    [TEN, { kind: 'top', n: 2, bottom: true }, [1, 2]],
    [TEN, { kind: 'top', n: 20 }, TEN],
    [[5, 5, 5, 1], { kind: 'top', n: 1 }, [5, 5, 5]],
    [[1, 2, 3, 10, 'x'], { kind: 'average' }, [10]],
    [[1, 2, 3, 10, 'x'], { kind: 'average', below: true }, [1, 2, 3]],
    [[0.1, 0.1, 0.1], { kind: 'average', below: true }, []],
    [[0, 5, '>600', null, 'x'], { kind: 'custom', a: { op: 'ge', v: '0' } }, [0, 5]],
    [['a', 'b', 5], { kind: 'custom', a: { op: 'gt', v: 'a' } }, ['b']],
    [['a', 'b'], { kind: 'custom', a: { op: 'eq', v: 'a' }, b: { op: 'eq', v: ' ' }, join: 'and' }, ['a']],
  ])('%j under %j keeps %j', (typed, rule, expected) => {
    expect(kept(typed, rule)).toEqual(expected)
  })

  test('a column offers its texts in order and tells its kind', () => {
    const date = { v: 5, s: { fmt: 'd/m/yyyy' } }
    const { sheet } = bookOf([
      ['t', 't'],
      ['10', date],
      ['apple', 1],
      ['9', 'x'],
      [null, date],
    ])
    // Digits within texts are ordered by their value, so 9 comes before 10, and the blank is
    // offered last as an empty text.
    expect(columnValues(sheet, calc, range('A1:A5'), 0)).toEqual(['9', '10', 'apple', ''])
    // Digits typed as text leave the first column a text column. The second is one of dates,
    // though a number and a text stand between its two dates.
    expect([columnKind(sheet, calc, range('A1:B5'), 0), columnKind(sheet, calc, range('A1:B5'), 1)]).toEqual([
      'text',
      'date',
    ])
  })
})
