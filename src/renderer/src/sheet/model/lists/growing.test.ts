/*
 * Checks what a write in or next to a list does to whatever reads that list: formulas, filters,
 * tables, charts, names, rules and pivot sources grow over a new record, or must stay as they are.
 * A typical test builds a small workbook with bookOf, may make room with shiftCells, writes cells,
 * and hands the written range to joinLists, which adapts the rest. The write has to come first, as
 * joinLists is told the place and not the content. The outcome is read back as typed formulas
 * through typedIn, or as values through a Calc. Rows and columns given as numbers count from 0,
 * while ranges and formulas use A1 names, so row 3 with column 0 is A4.
 */
import { expect, test } from 'vitest'
import { Calc } from '../../calc'
import { bookOf, CALC, put, type Typed, typedIn } from '../../testing/books'
import { listItems } from '../../validation'
import { key, parseRange, rangeName } from '../address'
import { autoSum } from '../autoSum'
import { copyRange, pasteClip } from '../clipboard'
import { closingUp, continueLines } from '../continuing'
import { fill } from '../filling'
import { setNames } from '../names'
import { shiftCells } from '../positions'
import { finish } from '../slices'
import { pasteText } from '../textToCells'
import type { Sheet, Workbook } from '../workbook'
import { filledBefore } from './filledBefore'
import { filteredRows } from './filteredRows'
import { listAt, wholeList } from './lists'
import { joinLists, leaveList } from './newRecords'
import { placeRows, planSort } from './sorting'
import { isTotal } from './sums'
import { createTable } from './tableEdits'

/**
 * The assertion rests on the names being written out in the tests; a mistyped one would pass null
 * on and fail somewhere further down.
 */
const range = (name: string) => parseRange(name)!

/**
 * A table in A1:D3 with three kinds of readers: formulas within it, four formulas on another
 * sheet, and a chart. Column F stands apart from the table behind the empty E, yet has a value for
 * every record. The returned end is a function, so that it reads the range of the table when it is
 * called and not when the book is built.
 */
function priceList() {
  const { book, sheet } = bookOf([
    ['item', 'price', 'share', 'so far', null, 'rank'],
    ['pen', 2, '=B2/SUM(B$2:B$3)', '=SUM(B$2:B2)', null, 1],
    ['ink', 6, '=B3/SUM(B$2:B$3)', '=SUM(B$2:B3)', null, 2],
  ])
  const id = createTable(book, sheet, range('A1:D3'), true)!
  const other = book.sheet(book.addSheet('Other'))!
  // Two of these four must never grow: SUM(Sheet1!B2:B2) reads the first record alone, and
  // SUM(B2:B3) names no sheet, so it reads cells of Other itself. The SUMPRODUCT pairs a column of
  // the table with one outside it, and both have to stay equally long.
  put(book, other, [
    ['=SUM(Sheet1!B2:B3)', '=SUM(Sheet1!B2:B2)', '=SUMPRODUCT(Sheet1!B2:B3,Sheet1!F2:F3)', '=SUM(B2:B3)'],
  ])
  sheet.objects.set('c', {
    kind: 'chart',
    anchor: { r: 0, c: 8 },
    w: 9,
    h: 9,
    chart: { type: 'column', range: 'A1:B3' },
  } as never)
  // Closes the undo step of the setup. Without it the next change could be merged into the same
  // step, and an undo in a test would take back the table and the formulas as well.
  book.undo.stopCapturing()
  return { book, sheet, other, end: () => rangeName(sheet.tables.get(id)!.range) }
}
/**
 * Has to match the formulas that priceList puts on the other sheet, in the same order, since the
 * tests pick single entries by their position.
 */
const BEFORE = [
  '=SUM(Sheet1!B2:B3)',
  '=SUM(Sheet1!B2:B2)',
  '=SUMPRODUCT(Sheet1!B2:B3,Sheet1!F2:F3)',
  '=SUM(B2:B3)',
]

test('what reads all records of a column reads those that are added at its end, until they are taken back', () => {
  const { book, sheet, other } = priceList()
  // The record and all that grows with it are written in one transaction, so the single undo
  // further down takes back both and leaves the headings and two records.
  book.transact(() => {
    put(book, sheet, [['cap', 8]], 3)
    joinLists(book, sheet, CALC, range('A4:B4'))
  })
  expect(typedIn(other)[0]).toEqual([
    '=SUM(Sheet1!B2:B4)',
    BEFORE[1],
    '=SUMPRODUCT(Sheet1!B2:B4,Sheet1!F2:F4)',
    BEFORE[3],
  ])
  // Columns C and D show the two kinds of sums in a record. The share divides by all records, so
  // B$3 becomes B$4 in the old rows too; the sum so far ends in its own row, so the old ones keep
  // B2 and B3 and the new one ends at B4.
  expect(typedIn(sheet).map(row => row.slice(2, 4))).toEqual([
    ['share', 'so far'],
    ['=B2/SUM(B$2:B$4)', '=SUM(B$2:B2)'],
    ['=B3/SUM(B$2:B$4)', '=SUM(B$2:B3)'],
    ['=B4/SUM(B$2:B$4)', '=SUM(B$2:B4)'],
  ])
  expect(sheet.objects.get('c')?.chart?.range).toBe('A1:B4')
  book.undo.undo()
  expect(typedIn(other)[0]).toEqual(BEFORE)
  expect(typedIn(sheet)).toHaveLength(3)
})

// A reference such as Sheet1:Mar!B2:B3 reads the same cells on every sheet from Sheet1 to Mar. It
// can grow by a row only where that row holds no foreign figure on any of those sheets.
test('a sum over the lists of several sheets has what is added to one of them, as long as the others have room', () => {
  const { book, sheet } = bookOf()
  const months = [sheet, ...['Feb', 'Mar'].map(name => book.sheet(book.addSheet(name))!)]
  const rows = [
    ['item', 'price'],
    ['pen', 2],
    ['ink', 6],
  ]
  for (const month of months) {
    put(book, month, rows)
    book.setSheet(month.id, { filter: { range: range('A1:B3'), criteria: {} } })
  }
  const year = book.sheet(book.addSheet('Year'))!
  put(book, year, [['=SUM(Sheet1:Mar!B2:B3)', '=SUM(Feb:Mar!B2:B3)']])
  // The row is counted from 1 here, as in the range names, so the write goes to row - 1. The
  // result is the first row of the Year sheet, with both sums.
  const add = (month: Sheet, row: number) => {
    put(book, month, [['cap', 8]], row - 1)
    joinLists(book, month, CALC, range(`A${row}:B${row}`))
    return typedIn(year)[0]
  }
  // A record on Sheet1 concerns the first sum alone, because Feb:Mar does not include that sheet.
  // The next one, on Mar, brings the second sum to B4 as well; the first one reads that far
  // already.
  expect(add(months[0], 4)).toEqual(['=SUM(Sheet1:Mar!B2:B4)', '=SUM(Feb:Mar!B2:B3)'])
  expect(add(months[2], 4)).toEqual(['=SUM(Sheet1:Mar!B2:B4)', '=SUM(Feb:Mar!B2:B4)'])
  // The total stands in B5 of Feb. A fifth row on Mar would need B2:B5 on all three sheets, and
  // both sums would then count the total of Feb among the records, so they keep B4.
  put(book, months[1], [['total', '=SUM(B2:B3)']], 4)
  expect(add(months[2], 5)).toEqual(['=SUM(Sheet1:Mar!B2:B4)', '=SUM(Feb:Mar!B2:B4)'])
})

// The same formula stands in several places around the list A1:B3, and its place decides. C3
// touches the last record and counts as a figure of that record; D2, E3, D4 and D5 stand apart and
// go on. G3 starts at the fixed B$2 and ends in its own row, which makes it a sum so far.
test('totals apart from a list go on in whatever row they stand, and sums of a record do not', () => {
  const total = '=SUM(B2:B3)'
  const { book, sheet } = bookOf([
    ['item', 'price'],
    ['pen', 2, null, total],
    ['ink', 6, total, 'all', total, null, '=SUM(B$2:B3)'],
    [null, null, null, total],
    [null, null, null, total],
  ])
  createTable(book, sheet, range('A1:B3'), true)
  const other = book.sheet(book.addSheet('Other'))!
  put(book, other, [[null], [null], ['=SUM(Sheet1!B2:B3)']])
  const before = typedIn(sheet)
  // Pasting and joining are separate changes here. No step is closed between them, so one undo is
  // expected to take back both, provided they fall into the same step, which begins at this line.
  book.undo.stopCapturing()
  joinLists(book, sheet, CALC, pasteText(book, sheet, 'cap\t8\nbag\t4', { r: 3, c: 0 }))
  const grown = '=SUM(B2:B5)'
  const sums = typedIn(sheet).flatMap(row => row.slice(2).filter(Boolean))
  // The order is that of reading the sheet row by row from column C on, without the empty cells:
  // D2, then C3, D3, E3 and G3, then D4 and D5.
  expect(sums).toEqual([grown, total, 'all', grown, '=SUM(B$2:B3)', grown, grown])
  expect(typedIn(other)[2]).toEqual(['=SUM(Sheet1!B2:B5)'])
  book.undo.undo()
  expect(typedIn(sheet)).toEqual(before)
})

// The list has 13 records in rows 2 to 14. The last twelve leave the note empty, so column C looks
// like a gap between the sums and the months; the source of the PivotTable, A1:D14, is what ties
// the columns together.
test('a PivotTable tells where a list ends, also behind columns that its last records leave empty', () => {
  const { book, sheet } = bookOf([
    ['account', 'sum', 'note', 'month'],
    [3300, 5, 'late', 1],
    ...Array.from({ length: 12 }, (_, i): Typed[] => [3400, i, null, 2]),
  ])
  const other = book.sheet(book.addSheet('Other'))!
  put(book, other, [['=SUM(Sheet1!B2:B14)']])
  const pivot = { name: 'p', rows: [0], cols: [], values: [], at: { r: 2, c: 0 } }
  book.transact(() => void other.pivots.set('p', { ...pivot, source: 'Sheet1!A1:D14' }))
  // Nothing but the account is written, in A15. That is enough for the source and for the sum over
  // B to reach row 15, although B15 is still empty.
  put(book, sheet, [[4855]], 14)
  joinLists(book, sheet, CALC, range('A15'))
  expect([other.pivots.get('p')!.source, typedIn(other)[0][0]]).toEqual([
    'Sheet1!A1:D15',
    '=SUM(Sheet1!B2:B15)',
  ])
})

// The number is the row, counted from 1, that is left empty. For 3 it comes right under the title
// of the group, for 5 between two of its records.
test.each([3, 5])(
  'a record under the empty place of one that was cut is one of its group, too: row %s',
  gap => {
    const { book, sheet } = bookOf([
      ['no', 'what', 'count', 'price', 'amount'],
      ['1', 'walls'],
      ...[3, 4, 5, 6, 7, 8].map(r => (r === gap ? [] : [`1.${r}`, 'brick', 2, r, `=C${r}*D${r}`])),
      ['sum', null, null, null, '=SUM(E2:E8)'],
    ])
    // The empty row has index gap - 1, so inserting at index gap puts the new row right under it.
    // With 3, row 3 stays empty and the record goes to row 4, where its amount must read =C4*D4.
    shiftCells(book, sheet, 'rows', gap, 1)
    for (const [c, value] of ['1.9', 'glass', 3, 50].entries()) {
      put(book, sheet, [[value]], gap, c)
      joinLists(book, sheet, CALC, { top: gap, left: c, bottom: gap, right: c })
    }
    expect(typedIn(sheet)[gap][4]).toBe(`=C${gap + 1}*D${gap + 1}`)
  },
)

// Both figures read down beyond the last record in row 5: one to row 100, the other to row 9. The
// remark goes to row 8, which is within both ranges, so such a range alone must not be taken as
// the extent of the list.
test.each([
  ['counts', '=COUNTIF(B$2:B$100,"brick")'],
  ['a sum with room for more', '=SUM(D2:D9)'],
])('a line apart from a list is no record of it, though %s stand below', (_, figure) => {
  const { book, sheet } = bookOf([
    ['no', 'what', 'count', 'price', 'amount'],
    ...[2, 3, 4, 5].map(r => [`1.${r}`, 'brick', 2, r, `=C${r}*D${r}`]),
    ...[[], [], [], []],
    ['bricks', figure],
  ])
  for (const [c, value] of [
    [1, 'advance'],
    [3, 5000],
  ] as const) {
    put(book, sheet, [[value]], 7, c)
    joinLists(book, sheet, CALC, { top: 7, left: c, bottom: 7, right: c })
  }
  // Rows 6 and 7 stay empty between the list and this line. Had it been taken for a record, its
  // last cell would hold =C8*D8.
  expect(typedIn(sheet)[7]).toEqual([null, 'advance', null, 5000, null])
})

// The list has neither a table nor a filter, so its end can be told only by what reads it. A plain
// sum of B2:B4 from another sheet may be meant for the records of one month, whereas SUMIF picks
// from all of them.
test('what chooses among the records tells where a list ends, a sum of the first month does not', () => {
  const journal = (...others: string[]) => {
    const { book, sheet } = bookOf([
      ['account', 'sum', null, '=SUM(B2:B4)'],
      [3300, 5],
      [3400, 7],
      [3300, 9],
    ])
    const other = book.sheet(book.addSheet('Other'))!
    put(book, other, [others])
    put(book, sheet, [[3500, 4]], 4)
    joinLists(book, sheet, CALC, range('A5:B5'))
    // The sum in D1, beside the headings, comes first and is followed by the formulas on the other
    // sheet, in the order they were passed.
    return [sheet.cell(0, 3)!.f, ...typedIn(other)[0]]
  }
  for (const month of ['=SUM(Sheet1!B2:B4)', '=SUM(Sheet1!B2:B4)/NETWORKDAYS(B8,B9)'])
    expect(journal(month)).toEqual(['=SUM(B2:B4)', month])
  // SUMIF makes the end of the list known, and then the sum in D1 grows along with it.
  // COUNTIF(A2:A4,1) names no sheet and so reads cells of Other, which is why it stays.
  expect(journal('=SUMIF(Sheet1!A2:A4,3300,Sheet1!B2:B4)', '=COUNTIF(A2:A4,1)')).toEqual([
    '=SUM(B2:B5)',
    '=SUMIF(Sheet1!A2:A5,3300,Sheet1!B2:B5)',
    '=COUNTIF(A2:A4,1)',
  ])
  // Standing alone, that COUNTIF gives no hint about the list on the first sheet, and D1 stays at
  // B4 even though the function is one that chooses.
  expect(journal('=COUNTIF(A2:A4,1)')[0]).toBe('=SUM(B2:B4)')
})

test('a table takes in the records that are pasted under it, but not their total', () => {
  const { book, sheet, other, end } = priceList()
  // Three lines are pasted into rows 4 to 6. The first two have amounts and join the table; the
  // last one sums B2:B5, that is the records above it, so the table ends at row 5. The sum so far
  // shows that the second pasted record got the formulas of the table.
  joinLists(book, sheet, CALC, pasteText(book, sheet, 'cap\t8\nbag\t4\nall\t=SUM(B2:B5)', { r: 3, c: 0 }))
  expect([end(), typedIn(other)[0][0], typedIn(sheet)[4][3]]).toEqual([
    'A1:D5',
    '=SUM(Sheet1!B2:B5)',
    '=SUM(B$2:B5)',
  ])
  // A copy of a record that lands in F9, away from the table, must leave its end at row 5, though
  // it comes from the table and carries its formulas.
  const copied = copyRange(sheet, CALC, range('A2:D2'), false)
  joinLists(book, sheet, CALC, pasteClip(book, CALC, copied, sheet, range('F9'))!)
  expect(end()).toBe('A1:D5')
})

// The table ends at column B. Tax reads the price in the table and rounded reads tax, so both
// follow from the records and go on. Cost reads km, which are typed values beside the table, so
// these two make up a list of their own.
test('a column that another program left beside a table goes on with each new record, a list there does not', () => {
  const { book, sheet } = bookOf([
    ['item', 'price', 'note', 'tax', 'rounded', 'km', 'cost'],
    ['pen', 2, 'old', '=B2*0.1', '=ROUND(D2,0)', 40, '=F2*3'],
    ['ink', 6, 'new', '=B3*0.1', '=ROUND(D3,0)', 50, '=F3*3'],
  ])
  createTable(book, sheet, range('A1:B3'), true)
  put(book, sheet, [['cap', 8]], 3)
  joinLists(book, sheet, CALC, range('A4:B4'))
  // The note is typed by hand in each record and is left empty, but it must not keep the formulas
  // behind it from going on.
  expect(typedIn(sheet)[3]).toEqual(['cap', 8, null, '=B4*0.1', '=ROUND(D4,0)', null, null])
})

// Columns F and G work out something from the entries and stand behind the empty column E. Tax in
// J reads the entries too, but it stands next to typed cities behind another empty column, and so
// belongs to the list there.
test('a balance behind an empty column goes on with each new entry, a list there does not', () => {
  const { book, sheet } = bookOf([
    ['date', 'text', 'in', 'out', null, 'balance', 'all in', null, 'city', 'tax'],
    [46_000, 'rent', null, 500, null, '=C2-D2', '=SUM(C$2:C2)', null, 'Giza', '=D2*0.1'],
    [46_001, 'sale', 900, null, null, '=F2+C3-D3', '=SUM(C$2:C3)', null, 'Cairo', '=D3*0.1'],
    [46_002, 'sale', 700, null, null, '=F3+C4-D4', '=SUM(C$2:C4)', null, 'Luxor', '=D4*0.1'],
  ])
  for (const [c, value] of [46_003, 'ink', null, 40].entries()) {
    if (value === null) continue
    // The entry is joined after each cell, and the amount in D comes last. What is added for the
    // first cells has to remain right when the others arrive.
    put(book, sheet, [[value]], 4, c)
    joinLists(book, sheet, CALC, { top: 4, left: c, bottom: 4, right: c })
  }
  // The balance refers to the row above, F4, and to its own amounts, while the running sum keeps
  // its fixed start in C$2 and ends in row 5.
  expect(typedIn(sheet)[4]).toEqual([
    ...[46_003, 'ink', null, 40, null],
    ...['=F4+C5-D5', '=SUM(C$2:C5)', null, null, null],
  ])
})

// The second case types the same record from right to left, so that its date, which stands in the
// first column, is the last thing to come. The numbers are the columns in the order of typing.
test.each([
  ['list', [0, 1, 2]],
  ['list, the date last', [2, 1, 0]],
  ['table', [0, 1, 2]],
])(
  'what is worked out behind an empty column is in its totals, and goes again beside those of a %s',
  (kind, columns) => {
    const { book, sheet } = bookOf([
      ['date', 'what', 'qty', null, 'amount'],
      ...[2, 3, 4].map(r => [46_000 + r, 'rent', r, null, `=C${r}*5`]),
    ])
    if (kind === 'table') createTable(book, sheet, range('A1:C4'), true)
    put(book, sheet, [['=SUM(E2:E4)', '=SUMIFS(E2:E4,B2:B4,"rent")']], 0, 8)
    const type = (r: number, c: number, value: Typed) => {
      put(book, sheet, [[value]], r, c)
      joinLists(book, sheet, CALC, { top: r, left: c, bottom: r, right: c })
    }
    for (const c of columns) type(4, c, [46_005, 'rent', 7][c])
    expect(typedIn(sheet)[4].slice(0, 5)).toEqual([46_005, 'rent', 7, null, '=C5*5'])
    expect(typedIn(sheet)[0].slice(8)).toEqual(['=SUM(E2:E5)', '=SUMIFS(E2:E5,B2:B5,"rent")'])
    // The word alone could be the start of a sixth record. With the sum in C6 the row turns out to
    // be a total, and no =C6*5 may be left beside it in E6.
    type(5, 0, 'all')
    type(5, 2, '=SUM(C2:C5)')
    // The last argument is the formula that the cell had before it was typed into; there was none
    // in C6.
    leaveList(book, sheet, CALC, { r: 5, c: 2 }, undefined)
    expect(typedIn(sheet)[5].slice(0, 5)).toEqual(['all', null, '=SUM(C2:C5)', null, null])
  },
)

// The total of column D stands in row 5, in the very row where the next record is typed. Growing
// it to D2:D5 would make it read itself.
test.each(['list', 'table'])(
  'a total of what is worked out beside a %s neither reads itself nor is in others after the next record',
  kind => {
    const { book, sheet } = bookOf([
      ['what', 'qty', null, 'amount'],
      ...[2, 3, 4].map(r => ['rent', r, null, `=B${r}*5`]),
      [null, null, null, '=SUM(D2:D4)'],
    ])
    if (kind === 'table') createTable(book, sheet, range('A1:B4'), true)
    put(book, sheet, [['=SUM(D2:D4)', '=COUNTIF(B2:B4,">2")']], 0, 6)
    typeRow(book, sheet, 4, ['rent', 7])
    expect(typedIn(sheet)[4].slice(0, 4)).toEqual(['rent', 7, null, '=SUM(D2:D4)'])
    // The two figures in G1 and H1 part here. D5 holds a total and stays out of the sum of D,
    // while B5 is the quantity of the new record and is counted.
    expect(typedIn(sheet)[0].slice(6)).toEqual(['=SUM(D2:D4)', '=COUNTIF(B2:B5,">2")'])
  },
)

// The second column holds either typed years or a rate worked out from the value, so that the list
// is tried both with and without typed numbers there.
test.each([
  ['and a year', ['year', 1, 2, 3]],
  ['alone', ['rate', ...[2, 3, 4].map(r => `=C${r}/900`)]],
])(
  'a copied record whose amount goes down from the first one, with a name %s, is in what reads all of them',
  (_, column) => {
    // The values are 900, then 900 - 90 = 810, then 720, since each takes a tenth of the first one
    // from the value above. The record copied to row 5 goes on with 630, a new minimum that
    // MIN(C2:C4) would miss.
    const { book, sheet } = bookOf([
      ['what', column[0], 'value'],
      ['car', column[1], 900],
      ...[3, 4].map(r => ['car', column[r - 1], `=C${r - 1}-$C$2/10`]),
    ])
    put(book, sheet, [['=MIN(C2:C4)', '=VLOOKUP("x",A2:C4,3)']], 0, 6)
    const copied = copyRange(sheet, CALC, range('A4:C4'), false)
    joinLists(book, sheet, CALC, pasteClip(book, CALC, copied, sheet, range('A5'))!)
    expect(typedIn(sheet)[0].slice(6)).toEqual(['=MIN(C2:C5)', '=VLOOKUP("x",A2:C5,3)'])
  },
)

// The cities in D go on to row 7, three rows further than the records in A and B. The amounts in F
// read B but stand behind that longer column, so they must not make the list seem to end at row 7.
test('a record joins its list, whatever is worked out from it behind a longer one', () => {
  const { book, sheet } = bookOf([
    ['what', 'qty', null, 'city', null, 'amount'],
    ...[2, 3, 4].map(r => ['rent', r, null, 'Giza', null, `=B${r}*5`]),
    ...[5, 6, 7].map(() => [null, null, null, 'Cairo']),
  ])
  put(book, sheet, [['=SUMIF(A2:A4,"rent",B2:B4)']], 0, 8)
  typeRow(book, sheet, 4, ['rent', 7])
  expect(typedIn(sheet)[0][8]).toBe('=SUMIF(A2:A5,"rent",B2:B5)')
})

// Column C has its total in C5, so a new record in row 5 can give A and B a further cell, but not
// C. Whether a range may grow therefore depends on which others the same function reads with it.
test('ranges that a function reads side by side stay as long as each other where the total of one stands beside a new record', () => {
  const { book, sheet } = bookOf([
    ['what', 'sum', 'tax'],
    ...[2, 3, 4].map(r => ['rent', r, r / 10]),
    [null, null, '=SUM(C2:C4)'],
  ])
  // Builds the formulas as they are when the ranges of A and B end at the given row. Those with a
  // fixed 4 read column C alongside, and growing just one of their ranges would pair cells of
  // different rows or fail on unequal sizes. The last formula shows that this holds for each
  // function by itself: its SUM grows, its SUMIF does not.
  const read = (last: number) => [
    ...[`=SUMIFS(B2:B${last},A2:A${last},"rent")`, `=COUNTIF(A2:A${last},"rent")`],
    ...['=SUMIFS(B2:B4,A2:A4,"rent",C2:C4,">0")', '=IFERROR(INDEX(C2:C4,MATCH("tea",A2:A4,0)),0)'],
    ...['=SUM((A2:A4="rent")*C2:C4)', `=SUM(B2:B${last})-SUMIF(A2:A4,"rent",C2:C4)`],
  ]
  put(book, sheet, [read(4)], 0, 6)
  typeRow(book, sheet, 4, ['rent', 7])
  expect(typedIn(sheet)[0].slice(6)).toEqual(read(5))
  // The total makes room for the amount that it stood in the place of.
  book.setCell(sheet, 4, 2, null)
  // The total now stands one row further down and still sums C2:C4, which leaves C5 free for the
  // tax of the new record.
  put(book, sheet, [['=SUM(C2:C4)']], 5, 2)
  typeRow(book, sheet, 4, [null, null, 9])
  // Once C5 has an amount, the ranges that had waited catch up. The digit 4 occurs in these
  // formulas only as the last row of a range, so replacing it everywhere gives exactly the
  // expected texts.
  expect(typedIn(sheet)[0].slice(6)).toEqual(read(5).map(f => f.replaceAll('4', '5')))
  expect(sheet.cell(5, 2)?.f).toBe('=SUM(C2:C5)')
})

// Row 5 is begun with a single word, row 6 is empty and gets the record, and row 7 is what the two
// calls vary. The result is the tax in D6.
test('of two records that are begun above the last one, the lower is worked out first, but not where another list stands there', () => {
  const type = (below: Typed[]) => {
    const { book, sheet } = bookOf([
      ['what', 'who', 'sum', 'tax'],
      ...[2, 3, 4].map(r => ['rent', 'Huda', r, `=C${r}/10`]),
      ['rent'],
      [],
      below,
    ])
    typeRow(book, sheet, 5, ['rent', 'Amal'])
    return typedIn(sheet)[5][3]
  }
  // In the first call row 7 is a full record with its formula, so row 6 lies within the list. In
  // the second, row 7 has no formula and other values, and D6 stays empty.
  expect(type(['rent', 'Huda', 5, '=C7/10'])).toBe('=C6/10')
  expect(type(['Giza', 'Omar', 5])).toBeNull()
})

// The first list has its records in B2:B5, the second in F5:F8 with a total under them. Both are
// four rows long, and row 6, where the record is typed in A and B, is also a row of the second
// list. The columns have to decide which range grows.
test('what counts in two lists of the same length has the next record of the one that got it', () => {
  const rows = [2, 3, 4, 5].map((n): Typed[] => ['x', n])
  const { book, sheet } = bookOf([['a', 'n'], ...rows])
  put(book, sheet, [['b', 'n'], ...rows, ['total', '=SUM(F5:F8)']], 3, 4)
  put(book, sheet, [['=COUNTIF(B2:B5,">0")+COUNTIF(F5:F8,">0")']], 0, 9)
  typeRow(book, sheet, 5, ['x', 7])
  expect(typedIn(sheet)[0][9]).toBe('=COUNTIF(B2:B6,">0")+COUNTIF(F5:F8,">0")')
})

// Each case gives the cells that stand from column C on, the heading typed into C1, the range
// expected for both the table and its filter, and the value that C1 shows. A single 7 in C2 lies
// within the rows of the table and may be taken in; cells that go on to row 4, or that label or
// belong to something else, may not.
test.each<[string, Typed[][], string, string, string]>([
  ['makes it wider', [], 'stock', 'A1:C3', 'stock'],
  ['makes it wider, with the figures that are there', [[null], [7], [null]], 'stock', 'A1:C3', 'stock'],
  [
    'makes it wider, before its totals',
    [
      [null, 'all'],
      [null, '=SUM(B2:B3)'],
    ],
    'stock',
    'A1:C3',
    'stock',
  ],
  [
    'makes it wider, before totals by name',
    [
      [null, 'all'],
      [null, '=SUM(Table1[price])'],
    ],
    'stock',
    'A1:C3',
    'stock',
  ],
  ['over the labels of its totals does not', [[null], ['all', '=SUM(B2:B3)']], 'stock', 'A1:B3', 'stock'],
  ['over another list does not', [[null], ['city', 'sum'], ['Giza', 5]], 'stock', 'A1:B3', 'stock'],
  ['over a list that goes on below does not', [[null], [1], [2], [3]], 'stock', 'A1:B3', 'stock'],
])('a heading beside those of a table %s', (_what, beside, heading, expected, shown) => {
  const { book, sheet } = bookOf([
    ['item', 'price'],
    ['pen', 2],
    ['ink', 6],
  ])
  const id = createTable(book, sheet, range('A1:B3'), true)!
  put(book, sheet, beside, 0, 2)
  // Keeps the setup out of the step that is undone at the end, so that undo brings back A1:B3 and
  // an empty C1 while the table itself remains.
  book.undo.stopCapturing()
  book.transact(() => {
    put(book, sheet, [[heading]], 0, 2)
    joinLists(book, sheet, CALC, range('C1'))
  })
  // A table has its own range, and the filter of the sheet has another. Both are read, since they
  // must grow and shrink together.
  const ranges = () => [sheet.tables.get(id)!.range, sheet.field('filter')!.range].map(rangeName)
  expect([...ranges(), sheet.cell(0, 2)?.v]).toEqual([expected, expected, shown])
  book.undo.undo()
  expect([...ranges(), sheet.cell(0, 2)]).toEqual(['A1:B3', 'A1:B3', undefined])
})

// Rows 4 to 6 are empty, and the total stands in B7. Two pastes follow: one of records alone, and
// one that brings a total of its own.
test('records pasted under a list join its filter, the total below and the charts, but no other total does', () => {
  const { book, sheet } = bookOf([
    ['item', 'price'],
    ['pen', 2],
    ['ink', 6],
    [null],
    [null],
    [null],
    [null, '=SUM(B2:B3)'],
  ])
  const chart = { type: 'column', range: 'A1:B3', parts: { headings: 'A1:B1', labels: 'A1:A3', leftOut: '' } }
  const other = book.sheet(book.addSheet('Other'))!
  for (const [on, prefix] of [
    [sheet, ''],
    [other, 'Sheet1!'],
  ] as const) {
    const object = { kind: 'chart', anchor: { r: 0, c: 8 }, w: 9, h: 9 }
    on.objects.set('c', { ...object, chart: { ...chart, range: `${prefix}A1:B3` } } as never)
  }
  const paste = (text: string, r: number) =>
    joinLists(book, sheet, CALC, pasteText(book, sheet, text, { r, c: 0 }))
  const charts = () => [sheet, other].map(on => on.objects.get('c')?.chart?.range)
  paste('cap\t8\nbag\t4', 3)
  // Two records fill rows 4 and 5. The total ends at the last of them and not at the empty row 6,
  // and the charts on both sheets do so as well.
  expect([typedIn(sheet)[6][1], ...charts()]).toEqual(['=SUM(B2:B5)', 'A1:B5', 'Sheet1!A1:B5'])
  expect(sheet.objects.get('c')?.chart?.parts?.labels).toBe('A1:A5')

  // The old total is emptied first, because the next paste writes its own into the same cell: pad
  // goes to row 6, and the sum of B2:B6 to row 7. The filter and the charts then have to stop at
  // row 6.
  book.setCell(sheet, 6, 1, {})
  book.setSheet(sheet.id, { filter: { range: range('A1:B5'), criteria: {} } })
  paste('pad\t1\nall\t=SUM(B2:B6)', 5)
  expect([rangeName(sheet.field('filter')!.range), ...charts()]).toEqual(['A1:B6', 'A1:B6', 'Sheet1!A1:B6'])
})

// Two charts are followed. One draws the whole of A1:B3 with its headings and labels, the other
// knows nothing but a series of values and its categories.
test('a record typed under a list of which nothing tells the end but a chart is drawn in it, but no note or mean is', () => {
  const { book, sheet } = bookOf([
    ['station', 'dust'],
    ['port', 31],
    ['park', 17],
  ])
  const parts = { headings: 'A1:B1', labels: 'A1:A3', leftOut: '' }
  const object = { kind: 'chart', anchor: { r: 0, c: 8 }, w: 9, h: 9 }
  sheet.objects.set('c', { ...object, chart: { type: 'column', range: 'A1:B3', parts } } as never)
  const values = { type: 'line', range: 'B2:B3', series: [{ values: 'B2:B3', categories: 'A2:A3' }] }
  sheet.objects.set('d', { ...object, chart: values } as never)
  const type = (r: number, c: number, value: string | number) => {
    // Makes every typed cell an undo step of its own, together with what it changed in the charts.
    book.undo.stopCapturing()
    book.transact(() => {
      put(book, sheet, [[value]], r, c)
      joinLists(book, sheet, CALC, { top: r, left: c, bottom: r, right: c })
    })
    const [whole, series] = ['c', 'd'].map(id => sheet.objects.get(id)!.chart!)
    return [whole.range, whole.parts!.labels, series.series![0].values].join(' ')
  }
  // A name in A4 might be a note, so nothing grows until there is a value beside it in B4.
  expect(type(3, 0, 'school')).toBe('A1:B3 A1:A3 B2:B3')
  expect(type(3, 1, 22)).toBe('A1:B4 A1:A4 B2:B4')
  // The mean is worked out from the records above it. Neither its label nor its formula may move
  // the ends, which stay at row 4.
  expect([type(4, 0, 'mean'), type(4, 1, '=AVERAGE(B2:B4)')]).toEqual(Array(2).fill('A1:B4 A1:A4 B2:B4'))
  // Four cells were typed, and three undos take back the formula, its label and the 22. The name
  // in A4 is still there, and with it alone the chart is back at A1:B3.
  for (let i = 0; i < 3; i++) book.undo.undo()
  expect(sheet.objects.get('c')!.chart!.range).toBe('A1:B3')
})

// The source is once a range and once the name Staff, which refers to the same cells, so the list
// must grow in the rule itself or in the name.
test.each(['=Sheet1!$A$2:$A$3', '=Staff'])(
  'the drop-down list %s offers a record that is typed under the others, but no note',
  source => {
    const { book, sheet } = bookOf([
      ['name', 'hours'],
      ['Ali', 12],
      ['Huda', 14],
    ])
    setNames(book, { Staff: { ref: '=Sheet1!$A$2:$A$3' } })
    const plan = book.sheet(book.addSheet('Plan'))!
    book.setSheet(plan.id, { validations: [{ type: 'list', a: source, range: range('A1:C9') }] })
    // The items offered are read through this Calc, and joinLists gets the same one, so both work
    // on the book with the new record.
    const calc = new Calc(book)
    const offered = () => listItems(calc, plan, plan.field('validations')![0], { r: 0, c: 0 })
    const type = (row: Typed[], r: number) => {
      put(book, sheet, [row], r)
      joinLists(book, sheet, calc, { top: r, left: 0, bottom: r, right: row.length - 1 })
    }
    type(['Rana', 15], 3)
    expect(offered()).toEqual(['Ali', 'Huda', 'Rana'])
    // Row 5 is left empty, so the remark in A6 stands apart from the names and is not offered.
    type(['as of May'], 5)
    expect(offered()).toEqual(['Ali', 'Huda', 'Rana'])
  },
)

// With a single column there is no second cell that could tell a record from a title. The text and
// its look have to do it: a colon at the end or bold type marks the beginning of something else.
test('a drop-down list from one column takes in a further choice, but not the title of the next list', () => {
  const choices = (text: string, s?: { b: true }) => {
    const { book, sheet } = bookOf([['Status'], ['open'], ['done']])
    book.setSheet(sheet.id, { validations: [{ type: 'list', a: '=$A$2:$A$3', range: range('C1:C9') }] })
    book.setCell(sheet, 3, 0, { v: text, s })
    joinLists(book, sheet, CALC, range('A4'))
    return sheet.field('validations')![0].a
  }
  expect([choices('late'), choices('Rooms:'), choices('Rooms', { b: true })]).toEqual([
    '=$A$2:$A$4',
    '=$A$2:$A$3',
    '=$A$2:$A$3',
  ])
})

// Each balance reads the one above it, so a record in between must be hooked in at both ends: it
// reads the row above, and the row below reads it.
test('a running balance goes through records that are typed into inserted rows', () => {
  const { book, sheet } = bookOf([
    ['what', 'sum', 'left'],
    ['a', 1, '=B2'],
    ['b', 2, '=C2+B3'],
    ['c', 3, '=C3+B4'],
    ['d', 4, '=C4+B5'],
    ['e', 5, '=C5+B6'],
  ])
  // Rows 5 and 6 are new, and d and e move to rows 7 and 8. The balance of d still refers to C4 at
  // this point, past the two empty rows.
  shiftCells(book, sheet, 'rows', 4, 2)
  put(book, sheet, [['x', 9]], 4)
  joinLists(book, sheet, CALC, range('A5:B5'))
  const balance = () => typedIn(sheet).map(row => row[2])
  // With x in row 5 the chain runs C4, C5, C7, and row 6 is skipped because it has no amount yet.
  // Once y is typed, d reads C6 in place of C5.
  expect(balance().slice(3)).toEqual(['=C3+B4', '=C4+B5', null, '=C5+B7', '=C7+B8'])
  put(book, sheet, [['y', 8]], 5)
  joinLists(book, sheet, CALC, range('A6:B6'))
  expect(balance().slice(3)).toEqual(['=C3+B4', '=C4+B5', '=C5+B6', '=C6+B7', '=C7+B8'])
})

// The balance stops after b, so C4 and C5 are empty. Going on with =C5+B6 would start again from
// nothing and show 5 as if it were the balance. The tax reads its own row alone and can be worked
// out despite the two gaps.
test('a balance that the last records lack yet does not begin anew with the next one', () => {
  const { book, sheet } = bookOf([
    ['what', 'sum', 'left', 'tax'],
    ['a', 1, '=B2', '=B2*2'],
    ['b', 2, '=C2+B3', '=B3*2'],
    ['c', 3],
    ['d', 4],
  ])
  book.setSheet(sheet.id, { filter: { range: range('A1:D5'), criteria: {} } })
  put(book, sheet, [['e', 5]], 5)
  joinLists(book, sheet, CALC, range('A6:B6'))
  expect([sheet.field('filter')!.range.bottom, typedIn(sheet)[5]]).toEqual([5, ['e', 5, null, '=B6*2']])
})

test('a balance that counts up the list, or begins in the row beside, goes through new records as well', () => {
  // Inserts a row at the given index, types a record into its first two columns and returns the
  // balances of all records in one line, without the heading.
  const typeInto = (rows: Parameters<typeof bookOf>[0], r: number) => {
    const { book, sheet } = bookOf(rows)
    shiftCells(book, sheet, 'rows', r, 1)
    put(book, sheet, [['x', 9]], r)
    joinLists(book, sheet, CALC, range(`A${r + 1}:B${r + 1}`))
    return typedIn(sheet)
      .slice(1)
      .map(row => row[2])
      .join(' ')
  }
  const titles = ['what', 'sum', 'left']
  // The first list runs from the top, where =B2 opens it; the second runs from the bottom, where
  // =B5 does. A record put in at the opening end has to take over the opening formula, and the one
  // that had it becomes a link in the chain.
  const down = ['=B2', '=C2+B3', '=C3+B4', '=C4+B5'].map((f, i) => [`r${i}`, i, f])
  const up = ['=C3+B2', '=C4+B3', '=C5+B4', '=B5'].map((f, i) => [`r${i}`, i, f])
  // The old first record moves to row 3. Its own opening would have left the new amount out of
  // everything below, so it now reads =C2+B3.
  expect(typeInto([titles, ...down], 1)).toBe('=B2 =C2+B3 =C3+B4 =C4+B5 =C5+B6')
  for (const opening of ['12500', 'Other!G695', '$H$1', 'H1', 'SUM(Other!E2:E695)']) {
    // The method with returns a copy, so down keeps its plain opening for the following cases. The
    // opening amounts in this loop come from places that the inserted row does not move, and so go
    // over to row 2 unchanged.
    const forward = down.with(0, ['r0', 0, `=${opening}+B2`])
    expect(typeInto([titles, ...forward], 1)).toBe(`=${opening}+B2 =C2+B3 =C3+B4 =C4+B5 =C5+B6`)
  }
  // The cell with the opening balance stands beside the first record, and went down with it.
  expect(typeInto([titles, ...down.with(0, ['r0', 0, '=H2+B2'])], 1)).toBe(
    '=H3+B2 =C2+B3 =C3+B4 =C4+B5 =C5+B6',
  )
  // One that reads other records is no opening balance.
  expect(typeInto([titles, ...down.with(0, ['r0', 0, '=SUM(B2:B5)-B2'])], 1)).toContain(
    '=SUM(B3:B6)-B3 =C3+B4',
  )
  // Counting upwards, the three places lead to the same formulas. At index 5 the record comes
  // under the last one: it gets =B6, and the former last one, which had =B5, reads =C6+B5.
  expect(typeInto([titles, ...up], 1)).toBe('=C3+B2 =C4+B3 =C5+B4 =C6+B5 =B6')
  expect(typeInto([titles, ...up], 3)).toBe('=C3+B2 =C4+B3 =C5+B4 =C6+B5 =B6')
  expect(typeInto([titles, ...up], 5)).toBe('=C3+B2 =C4+B3 =C5+B4 =C6+B5 =B6')
})

// The first balance is a typed 500 that already includes its own record, 10 in and 5 out. What was
// there before it is therefore 495, and that has to be kept when the first record changes.
test('a balance that begins with a typed number goes on when its first record goes, or another comes before it', () => {
  const statement = () => {
    const rows = [10, 20, 30].map((n, i) => [`r${i}`, n, 5, i ? `=D${i + 1}+B${i + 2}-C${i + 2}` : 500])
    const { book, sheet } = bookOf([['what', 'in', 'out', 'left'], ...rows])
    return { book, sheet, calc: new Calc(book) }
  }
  const { book, sheet, calc } = statement()
  // The deletion is passed as a function, so it is closingUp that runs it, with the rows that go
  // named beforehand. The next record then starts from 495: 495 + 20 - 5 = 510, and 510 + 30 - 5 =
  // 535.
  closingUp(book, sheet, calc, [1], () => shiftCells(book, sheet, 'rows', 1, -1))
  expect([1, 2].map(r => calc.value(sheet, r, 3))).toEqual([510, 535])

  const other = statement()
  shiftCells(other.book, other.sheet, 'rows', 1, 1)
  put(other.book, other.sheet, [['x', 100]], 1)
  joinLists(other.book, other.sheet, other.calc, range('A2:B2'))
  // Here the new record opens the balance with 495 + 100 = 595. The former first one must give up
  // its typed number and be worked out: 595 + 10 - 5 = 600, followed by 615 and 640.
  expect([1, 2, 3, 4].map(r => other.calc.value(other.sheet, r, 3))).toEqual([595, 600, 615, 640])
})

test.each<[string, Typed]>([
  ['typed', 500],
  ['worked out', '=B2-C2'],
])('a payment put in right under the opening balance, which is %s, is in all balances', (_kind, opening) => {
  const { book, sheet } = bookOf([
    ['what', 'in', 'out', 'left'],
    ['opening', opening === 500 ? null : 500, null, opening],
    ['a', 10, null, '=D2+B3-C3'],
    ['b', null, 20, '=D3+B4-C4'],
    ['all', '=SUM(B2:B4)', '=SUM(C2:C4)'],
  ])
  // The new row 3 lies between the opening and the first entry, which still reads D2. Unless that
  // entry is turned to D3, the payment of 7 would be missing from every balance after it.
  shiftCells(book, sheet, 'rows', 2, 1)
  put(book, sheet, [['x', null, 7]], 2)
  joinLists(book, sheet, CALC, range('A3:C3'))
  expect(
    typedIn(sheet)
      .slice(1, 5)
      .map(row => row[3]),
  ).toEqual([opening, '=D2+B3-C3', '=D3+B4-C4', '=D4+B5-C5'])
})

// The opening balance in row 2 has no amount in column B, so a sum from B3 on does read all
// amounts. The one from B4 on leaves out a real entry and is a sum of some of them, which stays.
test.each<[string, Typed]>([
  ['typed', 500],
  ['brought forward', '=Other!A9'],
])(
  'sums that begin below an opening balance, which is %s, have what is added at the end',
  (_kind, opening) => {
    const { book, sheet } = bookOf([
      ['what', 'in', 'left'],
      ['opening', null, opening],
      ['a', 10, '=C2+B3'],
      ['b', 20, '=C3+B4'],
      ['c', 30, '=C4+B5'],
    ])
    book.setSheet(sheet.id, { filter: { range: range('A1:C5'), criteria: {} } })
    const other = book.sheet(book.addSheet('Other'))!
    put(book, other, [['=SUM(Sheet1!B3:B5)', '=SUM(Sheet1!B4:B5)']])
    put(book, sheet, [['d', 40]], 5)
    joinLists(book, sheet, CALC, range('A6:B6'))
    expect(typedIn(other)[0]).toEqual(['=SUM(Sheet1!B3:B6)', '=SUM(Sheet1!B4:B5)'])
  },
)

test.each(['plain', 'filtered', 'table'])(
  'what chooses among the entries below an opening balance has those that come last and first, in a %s list',
  kind => {
    const { book, sheet } = bookOf([
      ['what', 'kind', 'sum', 'left'],
      ['opening', null, 500, '=C2'],
      ['a', 'rent', -10, '=D2+C3'],
      ['b', 'fees', 20, '=D3+C4'],
      ['c', 'rent', -30, '=D4+C5'],
    ])
    if (kind === 'filtered') book.setSheet(sheet.id, { filter: { range: range('A1:D5'), criteria: {} } })
    if (kind === 'table') createTable(book, sheet, range('A1:D5'), true)
    const other = book.sheet(book.addSheet('Other'))!
    // Both ranges of the SUMIF are written with the same rows, since they are read side by side
    // and have to move together.
    const sumOf = (first: number, last: number) =>
      `=SUMIF(Sheet1!$B$${first}:$B$${last},"rent",Sheet1!$C$${first}:$C$${last})`
    put(book, other, [[sumOf(3, 5), '=SUM(Sheet1!C4:C5)']])
    put(book, sheet, [['d', 'rent', -5]], 5)
    joinLists(book, sheet, CALC, range('A6:C6'))
    expect(typedIn(other)[0]).toEqual([sumOf(3, 6), '=SUM(Sheet1!C4:C5)'])
    // Two rows are inserted right under the opening, which by itself moves the ranges to rows 5 to
    // 8. They are filled from the lower one up, so each new entry touches the first one known so
    // far, and the start goes back to row 3.
    shiftCells(book, sheet, 'rows', 2, 2)
    for (const r of [3, 2]) {
      put(book, sheet, [['e', 'rent', -5]], r)
      joinLists(book, sheet, CALC, { top: r, left: 0, bottom: r, right: 2 })
    }
    // The sum of C4:C5 has merely moved with its two entries, to C6:C7. It never started at the
    // first entry, so the new ones are none of its business.
    expect(typedIn(other)[0]).toEqual([sumOf(3, 8), '=SUM(Sheet1!C6:C7)'])
  },
)

// The two ranges are one row apart: the days from the second on against the days up to the last
// but one. Both get one row more, so the pairs remain day and day before, and the COUNT gets the
// whole column.
test.each([true, false])(
  'what compares each record with the one before does so with the next one, too',
  isFiltered => {
    const { book, sheet } = bookOf([['day', 'sales'], ...[5, 3, 4, 6].map((n, i) => [i + 1, n])])
    if (isFiltered) book.setSheet(sheet.id, { filter: { range: range('A1:B5'), criteria: {} } })
    const other = book.sheet(book.addSheet('Other'))!
    put(book, other, [['=SUMPRODUCT((Sheet1!B3:B5>Sheet1!B2:B4)*1)/COUNT(Sheet1!B2:B5)']])
    put(book, sheet, [[5, 7]], 5)
    joinLists(book, sheet, CALC, range('A6:B6'))
    expect(typedIn(other)).toEqual([['=SUMPRODUCT((Sheet1!B3:B6>Sheet1!B2:B5)*1)/COUNT(Sheet1!B2:B6)']])
  },
)

// Row 4 has nothing left but a balance that reads its amount from another sheet. When the row
// goes, the record after it, which read C4, must be tied to C3.
test('a balance goes on over a deleted row whose own amount was cut and pasted on another sheet', () => {
  const { book, sheet } = bookOf([
    ['what', 'in', 'left'],
    ['a', 10, '=B2'],
    ['b', 20, '=C2+B3'],
    [null, null, '=C3+Other!B9'],
    ['d', 40, '=C4+B5'],
    ['e', 50, '=C5+B6'],
  ])
  closingUp(book, sheet, CALC, [3], () => shiftCells(book, sheet, 'rows', 3, -1))
  expect(typedIn(sheet).map(row => row[2])).toEqual(['left', '=B2', '=C2+B3', '=C3+B4', '=C4+B5'])
})

// Two lists share the inserted row 2: groups with their sums in A to C, and days with a mean of
// two in E to G. One formula has to reach up to the new record, the other must not.
test('the first record of the first group is in its sum, and an average of the last days does not begin too early', () => {
  const { book, sheet } = bookOf([
    ['group', 'what', 'sum', null, 'day', 'sales', 'mean'],
    ['food', 'tea', 10, null, 1, 10],
    ['food', 'oil', 20, null, 2, 20, '=AVERAGE(F2:F3)'],
    ['all food', null, '=SUM(C2:C3)', null, 3, 30, '=AVERAGE(F3:F4)'],
    ['paper', 'ink', 5, null, 4, 40, '=AVERAGE(F4:F5)'],
    ['paper', 'pen', 7, null, 5, 50, '=AVERAGE(F5:F6)'],
    ['all paper', null, '=SUM(C5:C6)'],
  ])
  // Moves the sum of the first group to C3:C4 and the first mean to F3:F4. Both now begin right
  // under the new row, so their ranges alone do not tell them apart.
  shiftCells(book, sheet, 'rows', 1, 1)
  for (const [c, v] of ['food', 'salt', 3, null, 0, 5].entries()) {
    if (v === null) continue
    put(book, sheet, [[v]], 1, c)
    joinLists(book, sheet, CALC, { top: 1, left: c, bottom: 1, right: c })
  }
  const after = typedIn(sheet)
  expect([4, 7].map(r => after[r][2])).toEqual(['=SUM(C2:C4)', '=SUM(C6:C7)'])
  // The mean stays one of two days, and neither the new day nor the one after it is given any.
  expect(after.slice(1, 5).map(row => row[6])).toEqual([null, null, '=AVERAGE(F3:F4)', '=AVERAGE(F4:F5)'])
})

// Jan and Feb make a series that Mar continues, while a discount is a column of another kind. Its
// amounts of 7 and 8 stand in the same place, so the heading is what makes the difference.
test.each([
  ['Mar', true],
  ['discount', false],
])('a new column %s before the totals of the year is in them: %s', (heading, isIn) => {
  const { book, sheet } = bookOf([
    ['cost', 'Jan', 'Feb', 'all', 'mean', 'plan'],
    ['rent', 5, 5, '=SUM(B2:C2)', '=AVERAGE(B2:C2)', 9],
    ['power', 2, 3, '=SUM(B3:C3)', '=AVERAGE(B3:C3)', 9],
    ['all', '=SUM(B2:B3)', '=SUM(C2:C3)', '=SUM(D2:D3)'],
  ])
  shiftCells(book, sheet, 'cols', 3, 1)
  // The heading comes first, then the amounts from top to bottom, each joined by itself, so the
  // kind of the column can be known before its first number is there.
  for (const [r, v] of [heading, 7, 8].entries()) {
    put(book, sheet, [[v]], r, 3)
    joinLists(book, sheet, CALC, { top: r, left: 3, bottom: r, right: 3 })
  }
  expect(
    typedIn(sheet)
      .slice(1)
      .map(row => row.slice(3, 6)),
  ).toEqual([
    [7, ...(isIn ? ['=SUM(B2:D2)', '=AVERAGE(B2:D2)'] : ['=SUM(B2:C2)', '=AVERAGE(B2:C2)'])],
    [8, ...(isIn ? ['=SUM(B3:D3)', '=AVERAGE(B3:D3)'] : ['=SUM(B3:C3)', '=AVERAGE(B3:C3)'])],
    [isIn ? '=SUM(D2:D3)' : null, '=SUM(E2:E3)', null],
  ])
})

// After the first round Mar has an amount for rent and an empty cell for travel. When Apr is put
// in beside it, the sum for travel must already reach over that empty cell to include the new
// column.
test('each of several new months, put in one after the other, is in the sums of all rows', () => {
  const { book, sheet } = bookOf([
    ['cost', 'Jan', 'Feb', 'all'],
    ['rent', 5, 5, '=SUM(B2:C2)'],
    ['travel', 2, 3, '=SUM(B3:C3)'],
    ['all', '=SUM(B2:B3)', '=SUM(C2:C3)', '=SUM(D2:D3)'],
  ])
  // One month has no travel.
  for (const [c, column] of [
    [3, ['Mar', 5]],
    [4, ['Apr', 5, 4]],
  ] as const) {
    shiftCells(book, sheet, 'cols', c, 1)
    for (const [r, v] of column.entries()) {
      put(book, sheet, [[v]], r, c)
      joinLists(book, sheet, CALC, { top: r, left: c, bottom: r, right: c })
    }
    // For index 3 the new column is D and the totals are in E; for index 4 they are E and F. The
    // letters are picked from short strings by that offset.
    const sums = 'DEF'[c - 2]
    const last = 'DE'[c - 3]
    expect(typedIn(sheet).map(row => row[c + 1])).toEqual([
      'all',
      `=SUM(B2:${last}2)`,
      `=SUM(B3:${last}3)`,
      `=SUM(${sums}2:${sums}3)`,
    ])
  }
})

// Besides the chart of all months there is one that begins at C, showing the last two, and one on
// another sheet that names its values and categories in a series.
test('a new month is drawn by the charts of all months, not by those of the last ones', () => {
  const { book, sheet } = bookOf([
    ['cost', 'Jan', 'Feb', 'Mar', 'all'],
    ['rent', 5, 5, 5, '=SUM(B2:D2)'],
    ['travel', 2, 3, 1, '=SUM(B3:D3)'],
  ])
  const draw = (id: string, chart: object, on = sheet) =>
    on.objects.set(id, { kind: 'chart', anchor: { r: 0, c: 8 }, w: 9, h: 9, chart } as never)
  const other = book.sheet(book.addSheet('Charts'))!
  draw('all', { type: 'column', range: 'A1:D3', parts: { headings: 'A1:D1', labels: 'A1:A3', leftOut: '' } })
  draw('last', { type: 'column', range: 'C1:D3' })
  draw(
    'other',
    { type: 'line', range: '', series: [{ values: 'Sheet1!B2:D2', categories: 'Sheet1!B1:D1' }] },
    other,
  )
  const drawn = () => {
    const [all, last, far] = [sheet.objects.get('all'), sheet.objects.get('last'), other.objects.get('other')]
    const { values, categories } = far!.chart!.series![0]
    return [all!.chart!.range, all!.chart!.parts!.headings, last!.chart!.range, values, categories]
  }
  const before = drawn()
  // The new column E comes between Mar and the totals, which move to F. It lies outside of all the
  // charts, so nothing but the joining can bring it in.
  shiftCells(book, sheet, 'cols', 4, 1)
  for (const [r, v] of ['Apr', 6].entries()) {
    // Checked before each cell is typed. In the second round the heading is there already, and a
    // month without any amount is not to be drawn.
    expect(drawn()).toEqual(before)
    put(book, sheet, [[v]], r, 4)
    joinLists(book, sheet, CALC, { top: r, left: 4, bottom: r, right: 4 })
  }
  expect(drawn()).toEqual(['A1:E3', 'A1:E1', 'C1:D3', 'Sheet1!B2:E2', 'Sheet1!B1:E1'])
})

test('a new month in a long list has the totals of its groups and of all, and what is worked out from them', () => {
  // Rows from first on, followed by the total of the group in row first + count. Every fiftieth
  // record lacks its Feb amount, so the column next to the new one has gaps.
  const group = (first: number, count: number): Typed[][] => [
    ...Array.from({ length: count }, (_, i): Typed[] => [
      'x',
      5,
      i % 50 ? 5 : null,
      `=SUM(B${first + i}:C${first + i})`,
    ]),
    [
      'group',
      ...['B', 'C'].map(c => `=SUM(${c}${first}:${c}${first + count - 1})`),
      `=SUM(B${first + count}:C${first + count})`,
    ],
  ]
  // The groups take rows 2 to 4 and 6 to 305, with totals in rows 5 and 306. The sum over
  // everything reads records and group totals alike, which counts each amount twice; hence the
  // division by 2.
  const { book, sheet } = bookOf([
    ['name', 'Jan', 'Feb', 'all'],
    ...group(2, 3),
    ...group(6, 300),
    ['all', '=SUM(B2:B306)/2', '=SUM(C2:C306)/2', '=SUM(D2:D306)/2'],
  ])
  shiftCells(book, sheet, 'cols', 3, 1)
  put(book, sheet, [['Mar']], 0, 3)
  joinLists(book, sheet, CALC, range('D1'))
  // One amount in row 8, in the second group, is all that is typed. The new column must still have
  // its totals for the first group and for the whole list, and the sums across must reach D.
  put(book, sheet, [[7]], 7, 3)
  joinLists(book, sheet, CALC, range('D8'))
  expect([5, 306, 307].map(row => typedIn(sheet)[row - 1].slice(3))).toEqual([
    ['=SUM(D2:D4)', '=SUM(B5:D5)'],
    ['=SUM(D6:D305)', '=SUM(B306:D306)'],
    ['=SUM(D2:D306)/2', '=SUM(E2:E306)/2'],
  ])
})

// Every hundredth of the 2300 rows is a title without amounts, so the column is cut into many
// pieces. An empty row and the total in row 2303 follow the last of them.
test('a new month has its total far below, also where titles divide the list', () => {
  const people = Array.from({ length: 2300 }, (_, i): Typed[] =>
    (i + 1) % 100 ? ['x', 5, 5, `=SUM(B${i + 2}:C${i + 2})`] : [`Department ${i}`],
  )
  const totals = ['B', 'C', 'D'].map(c => `=SUM(${c}2:${c}2301)`)
  const { book, sheet } = bookOf([['name', 'Jan', 'Feb', 'all'], ...people, [], ['all', ...totals]])
  shiftCells(book, sheet, 'cols', 3, 1)
  put(book, sheet, [['Mar']], 0, 3)
  joinLists(book, sheet, CALC, range('D1'))
  put(book, sheet, [[7]], 2, 3)
  joinLists(book, sheet, CALC, range('D3'))
  // The amount was typed in D3, and the total appears 2300 rows below it, over the whole column
  // from row 2 to 2301, titles included.
  expect([sheet.cell(2, 4)?.f, sheet.cell(2302, 3)?.f]).toEqual(['=SUM(B3:D3)', '=SUM(D2:D2301)'])
})

// Three things depend on the days: counts across each row, counts down each column, and the rules
// for colours and allowed entries. The columns for the night and rest counts move from E and F to
// H and I.
test('days that are put in at the end of a month are counted, coloured and checked like those before them', () => {
  const counts = (r: number) => [`=COUNTIF($B${r}:$D${r},E$2)`, `=COUNTIF($B${r}:$D${r},F$2)`]
  const { book, sheet } = bookOf([
    ['day', 26, 27, 28, 'night', 'rest'],
    [null, '=B1', '=C1', '=D1', 'N', 'R'],
    ['Huda', 'N', 'N', null, ...counts(3)],
    ['Reem', 'R', 'N', 'N', ...counts(4)],
    [],
    ['nights', ...'BCD'.split('').map(c => `=COUNTIF(${c}$3:${c}$4,"N")`)],
  ])
  const cond = { id: 'n', kind: 'cell', op: 'eq', a: 'N', range: range('B3:D4') } as const
  book.setSheet(sheet.id, { cond: [cond], validations: [{ type: 'list', a: 'N,R', range: range('B3:D4') }] })
  shiftCells(book, sheet, 'cols', 4, 3)
  const type = (v: Typed, r: number, c: number) => {
    put(book, sheet, [[v]], r, c)
    joinLists(book, sheet, CALC, { top: r, left: c, bottom: r, right: c })
  }
  // The headings are put in without being joined. Two of the three new columns are days with a
  // second heading row, and the third is a column for notes that must stay out of the counts.
  put(
    book,
    sheet,
    [
      [29, 30, 'note'],
      ['=E1', '=F1'],
    ],
    0,
    4,
  )
  // The first shift goes into F4, the second of the new days. The day before it, E, lies between
  // it and the old ones and has to come along.
  type('R', 3, 5)
  type('N', 2, 4)
  const after = typedIn(sheet)
  // The counts end at F and leave out the notes in G. Their criteria now point to H$2 and I$2,
  // where the letters N and R have moved.
  expect(after[2].slice(4)).toEqual(['N', null, null, '=COUNTIF($B3:$F3,H$2)', '=COUNTIF($B3:$F3,I$2)'])
  expect(after[3].slice(7)).toEqual(['=COUNTIF($B4:$F4,H$2)', '=COUNTIF($B4:$F4,I$2)'])
  expect(after[5].slice(4, 6)).toEqual(['=COUNTIF(E$3:E$4,"N")', '=COUNTIF(F$3:F$4,"N")'])
  const { cond: colours, validations } = sheet.info()
  expect([colours, validations].map(rules => rangeName(rules![0].range))).toEqual(['B3:F4', 'B3:F4'])
})

// The weights stand above the headings, in a row of their own. The weighted mark reads them
// together with the marks of a pupil, so both ranges must take in column E.
test('a test that is put in before the marks counts for them, with its weight', () => {
  const { book, sheet } = bookOf([
    ['weight', 0.2, 0.3, 0.5],
    ['name', 'Test 1', 'Test 2', 'Exam', 'mark', 'mean'],
    ['Ali', 12, 15, 9, '=SUMPRODUCT(B$1:D$1,B3:D3)', '=AVERAGE(B3:D3)'],
    ['Mona', 18, 17, 19, '=SUMPRODUCT(B$1:D$1,B4:D4)', '=AVERAGE(B4:D4)'],
    [],
    ['class', ...'BCDE'.split('').map(c => `=AVERAGE(${c}3:${c}4)`)],
    ['best', ...'BCDE'.split('').map(c => `=MAX(${c}3:${c}4)`)],
  ])
  shiftCells(book, sheet, 'cols', 4, 1)
  for (const [r, v] of [0.1, 'Test 3', 10, 20].entries()) {
    put(book, sheet, [[v]], r, 4)
    joinLists(book, sheet, CALC, { top: r, left: 4, bottom: r, right: 4 })
  }
  const after = typedIn(sheet)
  expect(after[3].slice(5)).toEqual(['=SUMPRODUCT(B$1:E$1,B4:E4)', '=AVERAGE(B4:E4)'])
  // The mean and the best mark of the class are worked out for the new test as well, each with the
  // function that its own row has.
  expect([5, 6].map(r => after[r][4])).toEqual(['=AVERAGE(E3:E4)', '=MAX(E3:E4)'])
})

// Each case has the rows under the headings, the index at which a row is inserted, and the
// formulas expected in the last row. The second has a total that names the single cell B2; after
// the insertion it has to become a range again, from the new record to the old one. In the third,
// two rows are prepared with formulas that show nothing yet, and the new one comes under them.
test.each<[string, Typed[][], number, string[]]>([
  [
    'the second record',
    [
      ['tea', 10],
      ['all', '=SUM(B2:B2)'],
    ],
    2,
    ['=SUM(B2:B3)'],
  ],
  [
    'one before the only record',
    [
      ['tea', 10],
      ['all', '=SUM(B2)'],
    ],
    1,
    ['=SUM(B2:B3)'],
  ],
  [
    'one under prepared rows',
    [
      ['tea', 10, 1, '=IF(B2="","",B2*C2)'],
      ...[3, 4].map(r => [null, null, null, `=IF(B${r}="","",B${r}*C${r})`]),
      ['all', null, null, '=SUM(D2:D4)'],
    ],
    4,
    ['=SUM(D2:D5)'],
  ],
])('%s of a list is in its total', (_which, rows, at, total) => {
  const { book, sheet } = bookOf([['what', 'count', 'price', 'sum'], ...rows])
  shiftCells(book, sheet, 'rows', at, 1)
  for (const [c, v] of ['oil', 20].entries()) {
    put(book, sheet, [[v]], at, c)
    joinLists(book, sheet, CALC, { top: at, left: c, bottom: at, right: c })
  }
  expect(
    typedIn(sheet)
      .at(-1)!
      .filter(v => String(v).startsWith('=')),
  ).toEqual(total)
})

// The last formula is the only example of how the balance goes on. The new record must be worked
// out like it, and that formula itself must then read D3 in place of D2.
test('a payment between the only two of a cash book is in the balance', () => {
  const { book, sheet } = bookOf([
    ['what', 'in', 'out', 'left'],
    ['a', 100, null, '=B2-C2'],
    ['b', null, 5, '=D2+B3-C3'],
  ])
  shiftCells(book, sheet, 'rows', 2, 1)
  put(book, sheet, [['x', null, 7]], 2)
  joinLists(book, sheet, CALC, range('A3:C3'))
  expect(typedIn(sheet).map(row => row[3])).toEqual(['left', '=B2-C2', '=D2+B3-C3', '=D3+B4-C4'])
})

test('rows into which the formulas of a list are filled are in its total, also where nothing in it was typed', () => {
  const { book, sheet } = bookOf([
    [null, 'sum', 'tax', 'rate', 0.07],
    [null, '=SUMIF(Book!A:A,A2,Book!B:B)', '=B2*0.07'],
    [null, '=SUMIF(Book!A:A,A3,Book!B:B)', '=B3*0.07'],
    ['all', '=SUM(B2:B3)', '=SUM(C2:C3)'],
  ])
  book.addSheet('Book')
  shiftCells(book, sheet, 'rows', 3, 2)
  // Has to be asked before the filling: afterwards nothing would tell the cells in row 3, which
  // were there, from those that the filling adds in rows 4 and 5.
  const wasFilled = filledBefore(sheet, { r: 2, c: 1 }, 3)
  const calc = new Calc(book)
  fill(book, sheet, calc, range('B3:C3'), range('B3:C5'))
  // The range includes row 3, from which the formulas were taken. With wasFilled the joining can
  // leave that one aside and treat the two rows below as new.
  joinLists(book, sheet, calc, range('B3:C5'), wasFilled)
  expect(typedIn(sheet)[5].slice(0, 3)).toEqual(['all', '=SUM(B2:B5)', '=SUM(C2:C5)'])
})

// Only a name is typed; the sum comes from the neighbours. Income reads column B of the book and
// expenses read C, so the formula has to be taken from the group that the row is in, even if that
// has a single item.
test.each([
  ['the only one', ['water']],
  ['others', ['water', 'light']],
])(
  'a category that is put in under %s above the second total of a summary is worked out, and in that total',
  (_what, spent) => {
    const sums = (name: string, r: number, c: string) => [name, `=SUMIF(Book!A:A,A${r},Book!${c}:${c})`]
    // This is the row of the last item counted from 1, and so at the same time the index of the
    // row under it. With one item it is 5, the new category goes to row 6, and the total becomes
    // SUM(B5:B6).
    const last = 4 + spent.length
    const { book, sheet } = bookOf([
      ['category', 'sum'],
      sums('dues', 2, 'B'),
      sums('gifts', 3, 'B'),
      ['income', '=SUM(B2:B3)'],
      ...spent.map((name, i) => sums(name, 5 + i, 'C')),
      ['expenses', `=SUM(B5:B${last})`],
      ['left', `=B4-B${last + 1}`],
    ])
    book.addSheet('Book')
    shiftCells(book, sheet, 'rows', last, 1)
    typeRow(book, sheet, last, ['insurance'])
    expect(typedIn(sheet).slice(last)).toEqual([
      sums('insurance', last + 1, 'C'),
      ['expenses', `=SUM(B5:B${last + 1})`],
      ['left', `=B4-B${last + 2}`],
    ])
  },
)

// Inserting above the first record moves every B$2 to B$4, because the references follow their
// cells. The new records then lie outside of all ranges until these are opened again at the top.
test.each([
  ['a list', false],
  ['a table', true],
])(
  'records put in above the first one of %s are in the totals, the sums so far and the charts',
  (_what, isTable) => {
    const rows = [1, 2, 3, 4].map((n, i) => [`r${i}`, n, `=SUM(B$2:B${i + 2})`, `=B${i + 2}/SUM(B$2:B$5)`])
    const { book, sheet } = bookOf([['what', 'sum', 'so far', 'share'], ...rows, [], ['all', '=SUM(B2:B5)']])
    put(book, sheet, [['=SUM(B2:B5)']], 2, 5)
    if (isTable) createTable(book, sheet, range('A1:D5'), true)
    shiftCells(book, sheet, 'rows', 1, 2)
    // The inserted rows are continued before anything is written into them, and the records are
    // put over the result.
    continueLines(book, sheet, CALC, { axis: 'rows', at: 1, count: 2 }, null)
    const block = [
      ['x', 9],
      ['y', 8],
    ]
    put(book, sheet, block, 1)
    joinLists(book, sheet, CALC, range('A2:B3'))
    const after = typedIn(sheet)
    // Shown are both new records and the first two old ones. The sums so far begin at B$2 again,
    // and the shares divide by all six amounts in B$2:B$7.
    expect(after.slice(1, 5).map(row => row.slice(2, 4))).toEqual([
      ['=SUM(B$2:B2)', '=B2/SUM(B$2:B$7)'],
      ['=SUM(B$2:B3)', '=B3/SUM(B$2:B$7)'],
      ['=SUM(B$2:B4)', '=B4/SUM(B$2:B$7)'],
      ['=SUM(B$2:B5)', '=B5/SUM(B$2:B$7)'],
    ])
    expect([after.at(-1)![1], after[4][5]]).toEqual(['=SUM(B2:B7)', '=SUM(B2:B7)'])
  },
)

test('sums of a part of a table stay as they are when its first records are written anew', () => {
  const { book, sheet } = bookOf([['month', 'sum'], ...[1, 2, 3, 4].map(n => [`m${n}`, n])])
  createTable(book, sheet, range('A1:B5'), true)
  // The second sum begins right under the two records that are rewritten. That is where a range
  // would be opened to the top if these were new, which they are not, since no row was inserted.
  put(book, sheet, [['=SUM(B2:B3)', '=SUM(B4:B5)']], 1, 3)
  const block = [
    ['x', 9],
    ['y', 8],
  ]
  put(book, sheet, block, 1)
  joinLists(book, sheet, CALC, range('A2:B3'))
  expect(typedIn(sheet)[1].slice(3)).toEqual(['=SUM(B2:B3)', '=SUM(B4:B5)'])
})

test('records that are sorted into rows begun above the first one are in the totals, the shares and the charts', () => {
  // A record as it looks in a given row. The number names it and is its amount, and the formulas
  // depend on the row alone, so the same function also gives the sorted result.
  const row = (n: number, r: number) => [`r${n}`, n, `=SUM(B$2:B${r})`, `=B${r}/SUM(B$2:B$5)`]
  const { book, sheet } = bookOf([
    ['what', 'sum', 'so far', 'share'],
    ...[3, 1, 4, 2].map((n, i) => row(n, i + 2)),
    [],
    ['all', '=SUM(B2:B5)', '=COUNTIF(A2:A5,"r1")', '=VLOOKUP("r1",A2:B5,2,0)'],
  ])
  const before = typedIn(sheet)
  shiftCells(book, sheet, 'rows', 1, 2)
  book.undo.stopCapturing()
  const calc = new Calc(book)
  // Rows 2 and 3 are empty and within the sorted range. Sorting moves the four records up to rows
  // 2 to 5 and leaves the empty rows at the end.
  placeRows(book, finish(planSort(sheet, calc, range('A1:D7'), [{ col: 1 }], true)))
  const after = typedIn(sheet)
  // The ranges cover everything that was sorted, down to row 7, so the expected shares differ from
  // those of a plain list just in that last row.
  expect(after.slice(1, 5)).toEqual(
    [1, 2, 3, 4].map((n, i) => row(n, i + 2).map(x => (typeof x === 'string' ? x.replace('B$5', 'B$7') : x))),
  )
  expect(after.at(-1)).toEqual(['all', '=SUM(B2:B7)', '=COUNTIF(A2:A7,"r1")', '=VLOOKUP("r1",A2:B7,2,0)'])
  // The first undo takes back the sorting with its changed formulas, the second the inserted rows.
  book.undo.undo()
  book.undo.undo()
  expect(typedIn(sheet)).toEqual(before)
})

// The last record is cut from row 5 and pasted into the empty row 2. The range must open upwards
// to B$2 to count it, and it keeps its end at B$5 although that row is now empty.
test('a record that was cut and becomes the first one counts itself', () => {
  const { book, sheet } = bookOf([
    ['what', 'sum', 'share'],
    ...[1, 2, 3].map((n, i) => [`r${i}`, n, `=B${i + 2}/SUM(B$2:B$4)`]),
  ])
  shiftCells(book, sheet, 'rows', 1, 1)
  const cut = copyRange(sheet, CALC, range('A5:C5'), true)
  joinLists(book, sheet, CALC, pasteClip(book, CALC, cut, sheet, range('A2'))!)
  expect(typedIn(sheet)[1]).toEqual(['r2', 3, '=B2/SUM(B$2:B$5)'])
})

test('a record put in right under the subtotal of a group is the first one of the next group', () => {
  const item = (name: string, n: number, r: number) => [name, n, `=B${r}*2`]
  const group = (r: number) => [
    item('x', 3, r),
    item('y', 4, r + 1),
    item('z', 5, r + 2),
    ['Subtotal', null, `=SUBTOTAL(9,C${r}:C${r + 2})`],
  ]
  const total = (last: number) => ['Total', null, `=SUBTOTAL(9,C2:C${last})`]
  const { book, sheet } = bookOf([['what', 'count', 'sum'], ...group(2), ...group(6), total(9)])
  // The new row 6 lies between the subtotal in row 5 and the first record of the second group. The
  // ranges of both groups touch it, so it could be added to either.
  shiftCells(book, sheet, 'rows', 5, 1)
  put(book, sheet, [['new']], 5)
  joinLists(book, sheet, CALC, range('A6'))
  put(book, sheet, [[7]], 5, 1)
  joinLists(book, sheet, CALC, range('B6'))
  const sums = () => typedIn(sheet).map(row => row[2])
  // The first subtotal is unchanged, the second opens to the new record, and the total, which has
  // both groups in its range, merely has become one row longer.
  expect([4, 5, 9, 10].map(r => sums()[r])).toEqual([
    '=SUBTOTAL(9,C2:C4)',
    '=B6*2',
    '=SUBTOTAL(9,C6:C9)',
    '=SUBTOTAL(9,C2:C10)',
  ])
  // What stands between the last group and the total is in neither.
  shiftCells(book, sheet, 'rows', 10, 1)
  const before = sums()
  put(book, sheet, [['Transport', 7]], 10)
  joinLists(book, sheet, CALC, range('A11:B11'))
  expect(sums()).toEqual(before)
})

// Copying A1:B6 onto itself as values turns the total in B6 into a plain 150. It then looks like a
// record under the table, and nothing but the fact that the cell was filled before speaks against
// that.
test('what was filled before joins nothing by itself', () => {
  const { book, sheet } = bookOf([
    ['day', 'sum'],
    [1, 100],
    [2, 20],
    [3, 30],
    [],
    ['Total', '=SUM(B2:B4)'],
    ['Mean', '=SUM(Table1[sum])/3'],
  ])
  const id = createTable(book, sheet, range('A1:B4'), true)!
  const all = range('A1:B6')
  const wasFilled = filledBefore(sheet, { r: 0, c: 0 }, 6)
  const copied = copyRange(sheet, CALC, all, false)
  joinLists(book, sheet, CALC, pasteClip(book, CALC, copied, sheet, all, 'values')!, wasFilled)
  // The last value proves it: 150 / 3 is 50, whereas a table that had taken in the total would
  // give 300 / 3.
  expect([rangeName(sheet.tables.get(id)!.range), typedIn(sheet)[5][1], CALC.value(sheet, 6, 1)]).toEqual([
    'A1:B4',
    150,
    50,
  ])
})

/**
 * Feb is empty for Sana, the last record, so a test that adds one below her cannot learn from that
 * row alone which columns have amounts.
 */
const ROTA: Typed[][] = [
  ['name', 'Jan', 'Feb', 'Mar', 'all'],
  ['Huda', 100, 50, 70, '=SUM(B2:D2)'],
  ['Reem', 80, 60, 90, '=SUM(B3:D3)'],
  ['Sana', 40, null, 30, '=SUM(B4:D4)'],
]

test('a record joins every total, whatever the one above leaves empty, and takes its formulas', () => {
  const { book, sheet } = bookOf([
    ...ROTA,
    [],
    [null, '=SUM(B2:B4)', '=COUNT(C2:C4)', '=SUM(D3:D4)', '=MAX(E2:E4)'],
  ])
  const type = (text: string, at: string) => {
    const { top, left } = range(at)
    // Digits become numbers; any other text gives NaN, which is falsy, and stays as it is.
    put(book, sheet, [[Number(text) || text]], top, left)
    joinLists(book, sheet, CALC, range(at))
  }
  type('Muna', 'A5')
  // The name alone leaves E5 empty. The sum of the row appears when there are amounts to add up.
  expect(typedIn(sheet)[4]).toEqual(['Muna', null, null, null, null])
  type('10', 'B5')
  type('20', 'C5')
  // The total of Mar began at D3 and still goes on, to D5. The count of Feb does so over the gap
  // that Sana leaves.
  expect(typedIn(sheet).slice(4)).toEqual([
    ['Muna', 10, 20, null, '=SUM(B5:D5)'],
    [null, '=SUM(B2:B5)', '=COUNT(C2:C5)', '=SUM(D3:D5)', '=MAX(E2:E5)'],
  ])
})

// The party is empty in all records and divides the list in two. The amount in D must still be
// recognised as part of the same records, and gets their number format.
test('records pasted under others that leave a column empty look like them behind it, too', () => {
  const amount = { s: { fmt: '#,##0.00' } }
  const paid = Array.from({ length: 12 }, (_, i): Typed[] => ['in', 1, null, { v: i + 0.5, ...amount }])
  const { book, sheet } = bookOf([['what', 'account', 'party', 'amount'], ...paid])
  put(book, sheet, [['out', 2, null, 7.5]], 13)
  joinLists(book, sheet, CALC, range('A14:D14'))
  expect(sheet.cell(13, 3)).toEqual({ v: 7.5, ...amount })
})

// The first five records have a credit, the others a debit, and the cells without a credit hold a
// format alone. The new record starts with just its number in A22.
test('a record typed under others that leave a column empty takes the formulas and formats behind it', () => {
  const credit = { s: { fmt: '0.00' } }
  const entries = Array.from({ length: 20 }, (_, i): Typed[] => [
    i,
    i < 5 ? null : i,
    { ...credit, ...(i < 5 && { v: i }) },
    `=B${i + 2}-C${i + 2}`,
  ])
  const { book, sheet } = bookOf([['entry', 'debit', 'credit', 'both'], ...entries])
  put(book, sheet, [[20]], 21)
  joinLists(book, sheet, CALC, range('A22'))
  // The format is taken over without any value, and the difference is worked out although neither
  // of its amounts is there yet.
  expect(sheet.cell(21, 2)).toEqual(credit)
  expect(sheet.cell(21, 3)).toEqual({ f: '=B22-C22' })
})

// The formulas read one fixed cell, so they show nothing about rows. The third column has the same
// one in all four records; the fourth has a typed 7 in the first, which is enough to leave the new
// cell empty.
test('a record takes the formula that is the same in all the others, and none that some of them have', () => {
  const others = ['a', 'b', 'c', 'd'].map((name, i): Typed[] => [name, 5, '=$H$1*12', i ? '=$H$1' : 7])
  const { book, sheet } = bookOf([['name', 'used', 'street', 'more'], ...others])
  put(book, sheet, [['e', 8]], 5)
  joinLists(book, sheet, CALC, range('A6:B6'))
  expect(typedIn(sheet)[5]).toEqual(['e', 8, '=$H$1*12', null])
})

// The counts begin in row 6, right under the new record, and have a letter in column A as a record
// has a name. Joined from the wrong side, the record would get a COUNTIF of its own.
test('a record typed above counts by the letters beside them is counted and coloured, and no count itself', () => {
  const { book, sheet } = bookOf([
    ['name', 1, 2, 3],
    ['Huda', 'M', null, 'N'],
    ['Amal', 'N', 'M', null],
    ['Reem', null, 'N', 'M'],
    [],
    ...['M', 'N'].map((shift, i) => [
      shift,
      ...['B', 'C', 'D'].map(c => `=COUNTIF(${c}$2:${c}$4,$A${6 + i})`),
    ]),
  ])
  book.setSheet(sheet.id, { cond: [{ id: 'n', kind: 'cell', op: 'eq', a: 'N', range: range('B2:D4') }] })
  for (const [text, at] of [
    ['Muna', 'A5'],
    ['N', 'B5'],
    ['M', 'D5'],
  ]) {
    put(book, sheet, [[text]], range(at).top, range(at).left)
    joinLists(book, sheet, CALC, range(at))
  }
  expect(typedIn(sheet)[4]).toEqual(['Muna', 'N', null, 'M'])
  // Counted for M, then for N. In the first column M, N and the new N give 1 and 2; in the last N,
  // M and the new M give 2 and 1.
  expect([5, 6].map(r => [1, 2, 3].map(c => CALC.value(sheet, r, c)))).toEqual([
    [1, 1, 2],
    [2, 1, 1],
  ])
  expect(rangeName(sheet.field('cond')![0].range)).toBe('B2:D5')
})

// Each of these formulas reads something in a way that records do: a cell of its own row, the same
// ranges as the row above, or the last amount twice. The list must end at row 4 all the same.
test.each([
  ['that also reads its own row', ['=COUNTIF(B$2:B$4,$A5)']],
  ['and the same filled down', ['=COUNTIF(B$2:B$4,$A5)', '=COUNTIF(B$2:B$4,$A6)']],
  ['that reads one record more than once', ['=B4+SUM(B2:B4)']],
])('a total %s is none of the records', (_which, totals) => {
  const records = [...'MNM'].map((shift, i) => [`n${i}`, shift])
  const { sheet, book } = bookOf([['name', 'shift'], ...records, ...totals.map(f => ['M', f])])
  expect(rangeName(wholeList(listAt(book, sheet, CALC, 1, 0)))).toBe('A1:B4')
})

// The question is about C5, right under the given records. The mean there reads B3:B4, which are
// rows above it like those of a total, but C4 has the same formula one row higher.
test.each([
  ['a share', ['=B2/SUM(B$2:B$4)', '=B3/SUM(B$2:B$4)', '=B4/SUM(B$2:B$4)', '=B5/SUM(B$2:B$4)']],
  ['the mean of the last two', [null, null, '=AVERAGE(B2:B3)', '=AVERAGE(B3:B4)']],
])('%s that each record has for itself is no total', (_what, formulas) => {
  const { sheet, book } = bookOf([['name', 'sum', 'own'], ...formulas.map((f, i) => [`r${i}`, i, f])])
  expect(isTotal(book, sheet, range('A2:C4'), 4, 2, formulas[3]!)).toBe(false)
})

// At index 1 there is no record above to take the formula from, just the titles, so it has to come
// from below.
test.each([
  ['between two records', 2],
  ['under the titles', 1],
])('a record typed into a row that was inserted %s takes the formulas around it', (_where, at) => {
  const { book, sheet } = bookOf(ROTA)
  shiftCells(book, sheet, 'rows', at, 1)
  put(book, sheet, [['Muna', 5]], at)
  joinLists(book, sheet, CALC, { top: at, left: 0, bottom: at, right: 1 })
  expect(typedIn(sheet)[at]).toEqual(['Muna', 5, null, null, `=SUM(B${at + 1}:D${at + 1})`])
  // A further record at the end shows that the list still goes on as usual after one was inserted.
  put(book, sheet, [['Nour', 6]], 5)
  joinLists(book, sheet, CALC, range('A6:B6'))
  expect(typedIn(sheet)[5][4]).toBe('=SUM(B6:D6)')
})

// The records end at row 4, and the filters cover one empty row, several, or the rest of the
// sheet. In no case may the empty rows count as hidden or as records.
test.each(['A1:B5', 'A1:B9', 'A1:B1048576'])(
  'a filter over %s leaves the row below the last record in sight, and what is typed there is in all sums',
  filtered => {
    const { book, sheet } = bookOf([
      ['what', 'sum', 'note'],
      ...[1, 2, 3].map(n => [n > 1 ? 'rent' : 'tea', n]),
    ])
    const other = book.sheet(book.addSheet('Budget'))!
    put(book, other, [['=SUM(Sheet1!B2:B4)', '=AVERAGE(Sheet1!$B$2:$B$4)']])
    book.setSheet(sheet.id, { filter: { range: range(filtered), criteria: { 0: ['tea'] } } })
    // The indexes 2 and 3 are the two rents in rows 3 and 4. Index 4, the empty row 5, is not
    // among them.
    expect([...filteredRows(sheet, CALC)]).toEqual([2, 3])
    for (const r of [4, 5]) typeRow(book, sheet, r, ['tea', 7])
    expect(typedIn(other)[0]).toEqual(['=SUM(Sheet1!B2:B6)', '=AVERAGE(Sheet1!$B$2:$B$6)'])
    // The second record goes to index 5. A filter that ended before is brought there, and one that
    // reached further keeps its end.
    expect(sheet.field('filter')!.range.bottom).toBe(Math.max(5, range(filtered).bottom))
  },
)

// The list is looked up from row 4, under the empty row 3. Without the filter the gap would part
// it from the headings.
test('an empty row does not end a filtered list', () => {
  const { book, sheet } = bookOf([['k', 'n'], ['b', 2], [], ['a', 1], ['all', '=SUM(B2:B4)']])
  book.setSheet(sheet.id, { filter: { range: range('A1:B4'), criteria: {} } })
  expect(rangeName(wholeList(listAt(book, sheet, CALC, 3, 0)))).toBe('A1:B4')
})

// Each case has the rows, how many of them are frozen, and the range expected from the heading row
// to the last record. Where there are several rows of headings, the range begins with the lowest
// of them. The cases differ in what tells a heading from a record: bold type, freezing, formats of
// dates, or weekdays beside numbers.
test.each<[string, Typed[][], number, string]>([
  ['under a title', [['Ward 3'], ['name', 'days'], ['Huda', 5], ['Amal', 3]], 0, 'A2:B4'],
  ['under a bold title', [[{ v: 'Ward 3', s: { b: true } }], ['name', 'days'], ['Huda', 5]], 0, 'A2:B3'],
  ['of numbers under one title', [['Numbers'], [3, 4], [1, 2]], 0, 'A1:B3'],
  [
    'of dates and days, which are frozen',
    [
      ['Rota', null, null],
      ['Month', 46_023, null],
      ['name', '=B2', '=B3+1'],
      [null, '=TEXT(B3,"ddd")', '=TEXT(C3,"ddd")'],
      ['Huda', 'M', 'N'],
      ['Amal', 'N', 'M'],
    ],
    4,
    'A4:C6',
  ],
  [
    'of dates and days, which are not',
    [
      ['Rota', null, null],
      ['name', { v: 46_023, s: { fmt: 'd' } }, { f: '=B2+1', s: { fmt: 'd' } }],
      [null, '=TEXT(B2,"ddd")', '=TEXT(C2,"ddd")'],
      ['Huda', 'M', 'N'],
      ['Amal', 'N', 'M'],
    ],
    0,
    'A3:C5',
  ],
  [
    'of dates, and the same as weekdays',
    [
      ['name', { v: 46_023, s: { fmt: 'd' } }, { v: 46_024, s: { fmt: 'd' } }],
      [null, { f: '=B1', s: { fmt: 'ddd' } }, { f: '=C1', s: { fmt: 'ddd' } }],
      ['Huda', 'M', 'N'],
      ['Amal', 'N', 'M'],
    ],
    0,
    'A2:C4',
  ],
  [
    'of days, and typed weekdays under them',
    [
      ['Rota'],
      ['name', 1, 2, 3],
      [null, 'Fri', 'Sat', 'Sun'],
      ['Huda', 'M', 'N', null],
      ['Amal', 'N', 'M', 'M'],
    ],
    0,
    'A3:D5',
  ],
  [
    'of days, and typed weekdays above them',
    [
      ['Rota'],
      [null, 'الجمعة', 'السبت', 'الأحد'],
      ['name', 1, 2, 3],
      ['Huda', 'M', 'N', null],
      ['Amal', 'N', 'M', 'M'],
    ],
    0,
    'A3:D5',
  ],
  [
    'of people and dates',
    [
      ['name', 'hired'],
      ['Huda', { v: 46_023, s: { fmt: 'd/m/yyyy' } }],
      ['Amal', null],
    ],
    0,
    'A1:B3',
  ],
  [
    'with a rate beside its headings',
    [
      ['account', 'sum', 'rate', 1.3],
      ['rent', 5],
      ['flour', 3],
    ],
    0,
    'A1:D3',
  ],
  [
    'with records that are frozen too',
    [
      ['name', 'days'],
      ['Huda', 5],
      ['Amal', 3],
      ['Reem', 1],
    ],
    3,
    'A1:B4',
  ],
  ['above its totals', [...ROTA, ['all', '=SUM(B3:B4)'], ['tax', '=B5*0.15']], 0, 'A1:E4'],
])('the headings and records of a list %s', (_what, rows, freezeRows, expected) => {
  const { book, sheet } = bookOf(rows)
  if (freezeRows) book.setSheet(sheet.id, { freezeRows })
  // The search starts in the last row. In the case with totals that is the tax, two rows under the
  // list, and the list above it is to be found from there.
  const list = listAt(book, sheet, CALC, rows.length - 1, 0)
  expect([rangeName(wholeList(list)), !!list.headings]).toEqual([expected, true])
})

// The titles have a fill, bold type, a date format and formulas that go on from cell to cell. A
// first record right under them has nothing else to copy from, and must remain plain.
test('the first records under titles take nothing from them', () => {
  const head = { s: { b: true, fill: '#ffff00', fmt: 'd' } }
  const { book, sheet } = bookOf([
    [{ v: 'Rota', ...head }],
    [
      { v: 'name', ...head },
      { f: '=DATE(2027,1,1)', ...head },
      { f: '=B2+1', ...head },
    ],
    [null, { f: '=TEXT(B2,"ddd")', ...head }, { f: '=TEXT(C2,"ddd")', ...head }],
  ])
  // The order matters, as freezing stays in force: the first round has no frozen rows, the second
  // has the three titles frozen.
  for (const freezeRows of [undefined, 3]) {
    if (freezeRows) book.setSheet(sheet.id, { freezeRows })
    for (const [at, text] of [
      ['A4', 'Huda'],
      ['B4', 'M'],
      ['A5', 'Amal'],
      ['B5', 'N'],
    ]) {
      put(book, sheet, [[text]], range(at).top, range(at).left)
      joinLists(book, sheet, CALC, range(at))
    }
    expect([typedIn(sheet).slice(3), sheet.cell(3, 0), sheet.cell(4, 2)]).toEqual([
      [
        ['Huda', 'M', null],
        ['Amal', 'N', null],
      ],
      { v: 'Huda' },
      undefined,
    ])
    // Empties both records, so that the second round again types the first ones under the titles.
    for (const r of [3, 4]) for (const c of [0, 1, 2]) book.setCell(sheet, r, c, null)
  }
})

test('the first record under frozen titles does not look like them', () => {
  const head = { s: { b: true } }
  const { book, sheet } = bookOf([
    [{ v: 'Club', ...head }],
    [{ v: 'Members', ...head }],
    [
      { v: 'name', ...head },
      { v: 'city', ...head },
    ],
  ])
  book.setSheet(sheet.id, { freezeRows: 3 })
  put(book, sheet, [['Huda', 'Giza']], 3)
  joinLists(book, sheet, CALC, range('A4:B4'))
  expect([sheet.cell(3, 0), sheet.cell(3, 1)]).toEqual([{ v: 'Huda' }, { v: 'Giza' }])
})

// An 8 in the format 0% would read 800%, so it gets no format. The 0.7 in the row after it fits
// among the percentages and has theirs, although the cell right above has none.
test('a number written under percentages reads as it was written', () => {
  const percent = { s: { fmt: '0%' } }
  const { book, sheet } = bookOf([
    ['oral', { v: 0.4, ...percent }],
    ['written', { v: 0.6, ...percent }],
    ['pass', { v: 0.5, ...percent }],
  ])
  for (const [r, v] of [8, 0.7].entries()) {
    put(book, sheet, [['more', v]], 3 + r)
    joinLists(book, sheet, CALC, range(`A${4 + r}:B${4 + r}`))
  }
  expect([3, 4].map(r => sheet.cell(r, 1)?.s?.fmt)).toEqual([undefined, '0%'])
})

// The old ranks have to change too: among 12, 15 and 9, Ali is second, and with the 18 he is
// third.
test('who joins a list late is ranked with all others', () => {
  const rank = (r: number) => `=RANK(B${r},$B$2:$B$4)`
  const { book, sheet } = bookOf([
    ['pupil', 'mark', 'rank'],
    ['Ali', 12, rank(2)],
    ['Mona', 15, rank(3)],
    ['Sami', 9, rank(4)],
  ])
  put(book, sheet, [['Yara', 18]], 4)
  joinLists(book, sheet, CALC, range('A5:B5'))
  expect(typedIn(sheet).map(row => row[2])).toEqual([
    'rank',
    ...[2, 3, 4, 5].map(r => `=RANK(B${r},$B$2:$B$5)`),
  ])
})

/** Types into cells of a row one after the other, as a person does. */
function typeRow(book: Workbook, sheet: Sheet, r: number, values: readonly Typed[]): void {
  for (const [c, v] of values.entries()) {
    // An empty entry means that the cell is passed over, not that it is emptied, so what stands
    // there remains.
    if (v === null) continue
    // Read before the write, which replaces it. The old formula decides about the next two calls.
    const old = sheet.cell(r, c)
    put(book, sheet, [[v]], r, c)
    // Typing over a formula corrects a cell that was there, so it is no reason to join anything.
    // leaveList is called in either case and is told the former formula.
    if (!old?.f) joinLists(book, sheet, CALC, { top: r, left: c, bottom: r, right: c })
    leaveList(book, sheet, CALC, { r, c }, old?.f)
  }
}

test('measurements that leave the height empty, as the last ones do, are worked out, in the total and in the bill', () => {
  // Only the first record has a height. The formula reads all three measurements, and PRODUCT
  // passes over empty cells, so a row with two of them is still worked out.
  const measured = (i: number): Typed[] => [
    i % 2 ? 'A' : 'B',
    2,
    i,
    i ? null : 3,
    `=PRODUCT(B${i + 2}:D${i + 2})`,
  ]
  const { book, sheet } = bookOf([
    ['item', 'count', 'length', 'height', 'quantity'],
    ...Array.from({ length: 15 }, (_, i) => measured(i)),
    ['all', null, null, null, '=SUM(E2:E16)'],
  ])
  const bill = book.sheet(book.addSheet('Bill'))!
  put(book, bill, [['=SUMIF(Sheet1!A2:A16,"A",Sheet1!E2:E16)']])
  shiftCells(book, sheet, 'rows', 16, 2)
  // The first new row has a count and a length, the second just a count. Both are records: each
  // has its own quantity, and the total and the bill end at row 18.
  typeRow(book, sheet, 16, ['A', 3, 4])
  typeRow(book, sheet, 17, ['A', 5])
  expect([16, 17, 18].map(r => sheet.cell(r, 4)?.f)).toEqual([
    '=PRODUCT(B17:D17)',
    '=PRODUCT(B18:D18)',
    '=SUM(E2:E18)',
  ])
  expect(bill.cell(0, 0)?.f).toBe('=SUMIF(Sheet1!A2:A18,"A",Sheet1!E2:E18)')
})

test('what knew of a record before the total did ends with the next one like the total', () => {
  // The total was left behind at B3 and does not know the third record, while the SUMIF on the
  // other sheet reads up to row 4. A new record in row 5 brings both to the same end.
  const { book, sheet } = bookOf([['item', 'sum'], ['a', 1], ['b', 2], ['a', 3], [], ['all', '=SUM(B2:B3)']])
  const other = book.sheet(book.addSheet('Bill'))!
  book.setSheet(sheet.id, { name: "Ali's List" })
  // The name of the sheet has an apostrophe, which is doubled in a formula, and is written once in
  // capitals. Both ways mean the same sheet, and each range grows with its name left as it was
  // typed.
  put(book, other, [[`=SUMIF('ALI''S LIST'!A2:A4,"a",'Ali''s List'!B2:B4)`]])
  typeRow(book, sheet, 4, ['a', 4])
  expect([typedIn(sheet)[5][1], other.cell(0, 0)?.f]).toEqual([
    '=SUM(B2:B5)',
    `=SUMIF('ALI''S LIST'!A2:A5,"a",'Ali''s List'!B2:B5)`,
  ])
})

test('a record right under the title of its group is in the sum of the group, and folded with it', () => {
  const item = (r: number, name: string): Typed[] => [name, 2, `=B${r}*5`]
  const { book, sheet } = bookOf([
    ['item', 'count', 'amount'],
    ['Earthworks'],
    item(3, 'dig'),
    item(4, 'fill'),
    ['all earthworks', null, '=SUBTOTAL(9,C3:C4)'],
    ['Pipes'],
    item(7, 'lay'),
    item(8, 'bed'),
    ['all pipes', null, '=SUBTOTAL(9,C7:C8)'],
    ['Total', null, '=SUBTOTAL(9,C2:C9)'],
  ])
  // The records of both groups are folded at level 1; titles and totals are not. The keys are row
  // indexes as strings, so these are rows 3, 4, 7 and 8.
  for (const r of [2, 3, 6, 7]) sheet.rows.set(String(r), { lvl: 1 })
  // The new row 7 comes between the title Pipes and its first record. The subtotal moves to C8:C9
  // with its records and has to open upwards to C7.
  shiftCells(book, sheet, 'rows', 6, 1)
  typeRow(book, sheet, 6, ['trench', 4])
  expect(typedIn(sheet).map(row => row[2])).toEqual([
    'amount',
    null,
    '=B3*5',
    '=B4*5',
    '=SUBTOTAL(9,C3:C4)',
    null,
    '=B7*5',
    '=B8*5',
    '=B9*5',
    '=SUBTOTAL(9,C7:C9)',
    '=SUBTOTAL(9,C2:C10)',
  ])
  // The title in row 6 remains without a level, and the new record gets that of its neighbours.
  expect([5, 6, 7].map(r => sheet.rows.get(String(r))?.lvl)).toEqual([undefined, 1, 1])
})

// A title here has a number and a name, just like a record that is not finished. What tells them
// apart is where they stand and what follows.
test('a record right under the numbered title of its group is in the sum of the group, and an unfinished one is no title', () => {
  const item = (r: number, no: number, name: string): Typed[] => [no, name, 'm', 2, 5, `=D${r}*E${r}`]
  const { book, sheet } = bookOf([
    ['no', 'item', 'unit', 'count', 'price', 'amount'],
    [1, 'Earthworks'],
    ...[3, 4, 5].map(r => item(r, 1 + (r - 2) / 100, 'dig')),
    [null, 'all earthworks', null, null, null, '=SUM(F3:F5)'],
    [2, 'Pipes'],
    ...[8, 9, 10].map(r => item(r, 2 + (r - 7) / 100, 'lay')),
    [null, 'all pipes', null, null, null, '=SUM(F8:F10)'],
    [null, 'Total', null, null, null, '=SUM(F6,F11)'],
  ])
  // Picks the sums out of the amounts: a formula that is a product, a heading or an empty cell
  // gives no match and drops out.
  const sums = () => typedIn(sheet).flatMap(row => String(row[5]).match(/=SUM.*/) ?? [])
  // The lower group comes first, so that index 2 still is the row under the first title when its
  // turn comes.
  for (const r of [7, 2]) {
    shiftCells(book, sheet, 'rows', r, 1)
    typeRow(book, sheet, r, [0.5, 'clear', 'm', 3, 4])
    expect(sheet.cell(r, 5)?.f).toBe(`=D${r + 1}*E${r + 1}`)
  }
  expect(sums()).toEqual(['=SUM(F3:F6)', '=SUM(F9:F12)', '=SUM(F7,F13)'])
  // One that has no amount yet stands above the next.
  shiftCells(book, sheet, 'rows', 6, 2)
  typeRow(book, sheet, 6, [1.04, 'later'])
  typeRow(book, sheet, 7, [1.05, 'fill', 'm', 3, 4])
  // The row with 1.04 has no amount, yet the sum of its group runs over it to the finished record
  // in row 8. Had it been taken for a title, a new group would begin there.
  expect(sums()).toEqual(['=SUM(F3:F8)', '=SUM(F11:F14)', '=SUM(F9,F15)'])
})

// The links go to rows 11, 23, 29 and 40, with steps of 12, 6 and 11, so no next row can be worked
// out. The formula in D reads its own row and goes on.
test('links that follow no pattern do not go on in the next record', () => {
  const tasks = [11, 23, 29, 40].map((r, i): Typed[] => [`t${i}`, i, `=Bill!J${r}`, `=B${i + 2}+1`])
  const { book, sheet } = bookOf([['task', 'days', 'done', 'end'], ...tasks])
  const other = book.sheet(book.addSheet('Chart'))!
  put(book, other, [['=SUMIF(Sheet1!A2:A5,"t",Sheet1!B2:B5)']])
  typeRow(book, sheet, 5, ['handover', 3])
  expect(typedIn(sheet)[5]).toEqual(['handover', 3, null, '=B6+1'])
})

// Each item is linked to the same item in May. After the insertion the neighbours link to May!B2
// and May!B3, with no row between them that the new item could mean.
test('a record of its own among links to another list is linked to none of its records', () => {
  const { book, sheet } = bookOf([
    ['item', 'to date', 'before'],
    ...[2, 3, 4].map((r): Typed[] => [`i${r}`, r * 100, `=May!B${r}`]),
  ])
  const may = book.sheet(book.addSheet('May'))!
  put(book, may, [['item', 'to date'], ...[2, 3, 4].map((r): Typed[] => [`i${r}`, r * 10])])
  shiftCells(book, sheet, 'rows', 2, 1)
  typeRow(book, sheet, 2, ['new', 50])
  expect(typedIn(sheet)[2]).toEqual(['new', 50, null])
  // One that both lists get is linked.
  shiftCells(book, may, 'rows', 3, 1)
  typeRow(book, may, 3, ['both', 5])
  shiftCells(book, sheet, 'rows', 4, 1)
  typeRow(book, sheet, 4, ['both', 50])
  // Now May has a row 4 of its own between the two that the neighbours read, B3 and B5, and the
  // new record is linked to that.
  expect(typedIn(sheet)[4]).toEqual(['both', 50, '=May!B4'])
})

// The sum in C3 stands beside the last record of its group and covers both. Row 4 follows right
// under it, but a copy there would sum records of two groups.
test('the sum of a group beside its last record is not that of the next one', () => {
  const { book, sheet } = bookOf([
    ['item', 'sum', 'all'],
    ['a', 1],
    ['b', 2, '=SUM(B2:B3)'],
    ['c', 3],
    ['d', 4, '=SUM(B4:B5)'],
  ])
  shiftCells(book, sheet, 'rows', 3, 1)
  typeRow(book, sheet, 3, ['e', 5])
  expect(typedIn(sheet)[3]).toEqual(['e', 5, null])
})

// The ranges have no $, and yet are the same in every record. Copied down in the usual way they
// would slip to B3:B6; instead all five records must read B2:B6, the new one included.
test.each([
  ['put in among others', 3],
  ['typed below them', 5],
])(
  'a record %s is in all shares and ranks, and has its own, also where they read all without a $',
  (_, at) => {
    const formulas = (r: number, end: number): Typed[] => [
      `=B${r}/SUM(B2:B${end})`,
      `=RANK(B${r},B2:B${end})`,
    ]
    const { book, sheet } = bookOf([
      ['item', 'sum', 'share', 'rank'],
      ...[2, 3, 4, 5].map((r): Typed[] => [`i${r}`, r, ...formulas(r, 5)]),
    ])
    if (at < 5) shiftCells(book, sheet, 'rows', at, 1)
    typeRow(book, sheet, at, ['new', 9])
    expect(
      typedIn(sheet)
        .slice(1)
        .map(row => row.slice(2)),
    ).toEqual([2, 3, 4, 5, 6].map(r => formulas(r, 6)))
  },
)

test('links to the records of another list do not go on in its total', () => {
  // Three parts from the given row on, and their total in the row after. The second argument says
  // what stands in the column before.
  const certificate = (first: number, before: (r: number) => Typed): Typed[][] => [
    ...[0, 1, 2].map((i): Typed[] => [`part ${i}`, 50, before(i), `=B${first + i}-C${first + i}`]),
    ['Total', ...['B', 'C', 'D'].map(c => `=SUM(${c}${first}:${c}${first + 2})`)],
  ]
  const { book, sheet } = bookOf([['part', 'done', 'before', 'due'], ...certificate(2, () => 0)])
  const other = book.sheet(book.addSheet('Second'))!
  put(book, other, [['part', 'done', 'before', 'due'], ...certificate(2, i => `=Sheet1!B${i + 2}`)])
  // A second certificate on the same sheet, with its headings in row 7 and its parts in rows 8 to
  // 10. It links to the first one without naming a sheet.
  put(book, sheet, [[], ['part', 'done', 'before', 'due'], ...certificate(8, i => `=B${i + 2}`)], 5)
  for (const [on, r] of [
    [other, 4],
    [sheet, 10],
  ] as const) {
    shiftCells(book, on, 'rows', r, 2)
    typeRow(book, on, r, ['extra', 7])
    // The fourth link would lead to B5, which is the total of the first certificate, so the cell
    // stays empty. The amount due is worked out all the same.
    expect(typedIn(on)[r]).toEqual(['extra', 7, null, `=B${r + 1}-C${r + 1}`])
  }
  // A record that the other list will have, too, is linked before it is there.
  shiftCells(book, sheet, 'rows', 4, 2)
  typeRow(book, other, 5, ['more', 8])
  expect(typedIn(other)[5][2]).toBe('=Sheet1!B6')
})

test('what looks up a named list finds the records that are added to it', () => {
  const { book, sheet } = bookOf([
    ['code', 'price'],
    ['A', 1],
    ['B', 2],
  ])
  setNames(book, { Prices: { ref: '=Sheet1!$A$2:$B$3' } })
  put(book, book.sheet(book.addSheet('Bill'))!, [['=VLOOKUP("C",Prices,2,FALSE)']])
  typeRow(book, sheet, 3, ['C', 3])
  // The lookup has no range of its own, so the name has to grow for the third code to be found.
  expect(book.prop('names')).toEqual({ Prices: { ref: '=Sheet1!$A$2:$B$4' } })
})

// The total may name the group sums as arguments or add them up. One that reads a single group, or
// weighs one of them, is no total of all groups and stays.
test.each([
  ['=SUM(B4,B7)', '=SUM(B4,B7,B10)'],
  ['=B4+B7', '=B4+B7+B10'],
  ['=SUM(B4)', '=SUM(B4)'],
  ['=B4*2+B7', '=B4*2+B7'],
])('the total %s of groups takes in the sum of a new one: %s', (total, next) => {
  const { book, sheet } = bookOf([
    ['what', 'sum'],
    ['a', 1],
    ['b', 2],
    ['all 1', '=SUM(B2:B3)'],
    ['c', 3],
    ['d', 4],
    ['all 2', '=SUM(B5:B6)'],
    ['Total', total],
  ])
  // Three rows go in right above the total, for two records and their sum. That sum in row 10
  // completes the group, and it alone is added to the total.
  shiftCells(book, sheet, 'rows', 7, 3)
  typeRow(book, sheet, 7, ['e', 5])
  typeRow(book, sheet, 8, ['f', 6])
  typeRow(book, sheet, 9, ['all 3', '=SUM(B8:B9)'])
  expect(typedIn(sheet)[10]).toEqual(['Total', next])
  // A sum of sums is no group.
  shiftCells(book, sheet, 'rows', 10, 1)
  // This line adds up sums that the total has already. Taking it in would count the first two
  // groups twice.
  typeRow(book, sheet, 10, ['1 and 2', '=SUM(B4,B7)'])
  expect(typedIn(sheet)[11]).toEqual(['Total', next])
})

test('a group that is pasted between two others stays as it is, and is in their total', () => {
  const price = (r: number) => `=VLOOKUP(A${r},D$2:E$3,2)`
  // Four rows: a title, two records with a looked up price, and a sum that starts at the title.
  // Its formulas depend on nothing but the row, so the same function describes a group wherever it
  // stands.
  const group = (r: number, name: string): Typed[][] => [
    [name],
    ['A', price(r + 1)],
    ['B', price(r + 2)],
    [`all ${name}`, `=SUM(B${r}:B${r + 2})`],
  ]
  const { book, sheet } = bookOf([['code', 'price'], ...group(2, 'Earth'), ...group(6, 'Pipes')])
  put(book, sheet, [['Total', '=SUM(B5,B9)']], 9)
  // Rows 6 to 9 are freed, and Pipes moves down to rows 10 to 13, from where it is copied back
  // into the gap. The total in row 14 reads B5 and B13 by then and has to get B9 between them.
  shiftCells(book, sheet, 'rows', 5, 4)
  const copied = copyRange(sheet, CALC, range('A10:B13'), false)
  joinLists(book, sheet, CALC, pasteClip(book, CALC, copied, sheet, range('A6:B9'))!)
  const rows = [...group(2, 'Earth'), ...group(6, 'Pipes'), ...group(10, 'Pipes')]
  expect(typedIn(sheet).slice(1)).toEqual([
    ...rows.map(([a, b]) => [a, b ?? null]),
    ['Total', '=SUM(B5,B9,B13)'],
  ])
  shiftCells(book, sheet, 'rows', 5, 1)
  typeRow(book, sheet, 5, ['Gravel'])
  // A name put in above a title is not given a price formula, though records with one follow two
  // rows below.
  expect(typedIn(sheet)[5]).toEqual(['Gravel', null])
})

/**
 * SUBTOTAL passes over other SUBTOTALs in its range, so the total over B2:B7 gives 1 + 2 + 3 + 4 =
 * 10 and does not count the group sums again.
 */
const TWO_GROUPS: Typed[][] = [
  ['what', 'sum'],
  ['a', 1],
  ['b', 2],
  ['all 1', '=SUBTOTAL(9,B2:B3)'],
  ['c', 3],
  ['d', 4],
  ['all 2', '=SUBTOTAL(9,B5:B6)'],
  ['Total', '=SUBTOTAL(9,B2:B7)'],
]

// Put between two others, the group lies within the range of the total, which is simply longer. As
// the last one it comes after the end of the range, which then has to reach the new records;
// whether its SUBTOTAL in B10 is read as well makes no difference to the result.
test.each([
  ['between two others', 4, '=SUBTOTAL(9,B2:B10)'],
  ['as the last one', 7, '=SUBTOTAL(9,B2:B9)'],
])('a new group %s is in the total once', (_where, at, total) => {
  const { book, sheet } = bookOf(TWO_GROUPS)
  shiftCells(book, sheet, 'rows', at, 3)
  put(book, sheet, [['e', 50], ['f', 60], ['all 3']], at)
  const sum = autoSum(book, sheet, CALC, range(`B${at + 3}`))!
  expect(sum.formula).toBe(`=SUBTOTAL(9,B${at + 1}:B${at + 2})`)
  typeRow(book, sheet, at + 2, [null, sum.formula])
  // Both ways the total is in row 11 and gives 10 + 50 + 60 = 120.
  expect([sheet.cell(10, 1)?.f, CALC.value(sheet, 10, 1)]).toEqual([total, 120])
})

// A SUM within the range of a SUBTOTAL is counted like any amount. The total therefore has to stop
// at B9: up to there it is 10 + 5 + 6 = 21, and with the 11 in B10 it would be 32.
test('a SUBTOTAL of all groups counts one with a SUM of its own once, and the sum of the last group elsewhere stays', () => {
  const { book, sheet } = bookOf([...TWO_GROUPS, ['Group 2', '=SUM(B5:B6)']])
  shiftCells(book, sheet, 'rows', 7, 3)
  typeRow(book, sheet, 7, ['e', 5])
  typeRow(book, sheet, 8, ['f', 6])
  typeRow(book, sheet, 9, ['all 3', '=SUM(B8:B9)'])
  expect([10, 11].map(r => sheet.cell(r, 1)?.f)).toEqual(['=SUBTOTAL(9,B2:B9)', '=SUM(B5:B6)'])
})

test('a list of which one record is left goes on as before', () => {
  const { book, sheet } = bookOf([
    ['day', 'for', 'net', 'tax'],
    ...[2, 3, 4, 5].map(r => [r, 'EUR', 100 * r, `=C${r}*0.14`]),
  ])
  const other = book.sheet(book.addSheet('Other'))!
  put(book, other, [['=SUMPRODUCT((Sheet1!$B$2:$B$5="EUR")*Sheet1!$D$2:$D$5)', '=COUNTIF(B:B,Sheet1!$A$2)']])
  // Removes rows 3 to 5. The ranges on the other sheet shrink to the single row 2 and have to be
  // recognised as the whole list when the next record comes.
  shiftCells(book, sheet, 'rows', 2, -3)
  for (const [c, v] of ['7', 'EUR', 50].entries()) {
    put(book, sheet, [[v]], 2, c)
    joinLists(book, sheet, CALC, { top: 2, left: c, bottom: 2, right: c })
  }
  expect(typedIn(sheet)[2][3]).toBe('=C3*0.14')
  // The criterion Sheet1!$A$2 also points to the one record that was left. It is a single cell and
  // no range that has shrunk, so it must not grow.
  expect(typedIn(other)[0]).toEqual([
    '=SUMPRODUCT((Sheet1!$B$2:$B$3="EUR")*Sheet1!$D$2:$D$3)',
    '=COUNTIF(B:B,Sheet1!$A$2)',
  ])
})

test.each([
  ['with a heading', 'extra'],
  ['in a filter', null],
])('a remark makes no new record of one that stands there, beyond an empty column %s', (_, heading) => {
  // The first 15 records, rows 2 to 16, have a discount, and the others have none. Column C is
  // empty throughout, which sets the discount apart from the code and the price.
  const records = Array.from({ length: 30 }, (_, i) => {
    const discount = i < 15 ? `=ROUND(B${i + 2}*5%,2)` : null
    return [`Q${i}`, 20 + i, null, discount, `=B${i + 2}*2`]
  })
  const { book, sheet } = bookOf([['code', 'price', heading, 'discount', 'double', 'remark'], ...records])
  if (!heading) book.setSheet(sheet.id, { filter: { range: range('A1:E31'), criteria: {} } })
  // The remarks go to records 16 to 18, the first without a discount. Were one of them taken for a
  // new record, the formula from row 16 would go on in D17.
  for (const name of ['F17', 'F18', 'F19']) {
    const { top, left } = range(name)
    book.setCell(sheet, top, left, { v: 'ask' })
    joinLists(book, sheet, CALC, range(name))
  }
  expect(
    typedIn(sheet)
      .slice(16, 19)
      .map(row => row[3] ?? null),
  ).toEqual([null, null, null])
})

test('a total at the head of its column has the records that are typed below, and no count of them', () => {
  const { book, sheet } = bookOf([
    ['Total', null, '=SUM(C3:C5)'],
    ['day', 'item', 'sum'],
    ...[3, 4, 5].map((r): Typed[] => [r, `i${r}`, r * 10]),
  ])
  // The line stands right under the last day and has a number under the sums, but no day. The same
  // row is then typed anew as a full record, and that is what brings the total to C6.
  typeRow(book, sheet, 5, [null, 'Entries', 3])
  expect(sheet.cell(0, 2)?.f).toBe('=SUM(C3:C5)')
  typeRow(book, sheet, 5, [6, 'bread', 7])
  expect(sheet.cell(0, 2)?.f).toBe('=SUM(C3:C6)')
})

/**
 * Placed under one heading row, the months take rows 2 to 7. The sums of the quarters are written
 * for that, so they fit only where Jan is in row 2.
 */
const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun'].map((month, i): Typed[] => [month, i + 1])
const QUARTERS = [
  ['Q1', '=SUM(B2:B4)'],
  ['Q2', '=SUM(B5:B7)'],
]

test.each([
  ['its name', 0],
  ['its amount', 1],
])('the sum of a quarter takes in nothing of the next one when %s is typed anew', (_, c) => {
  const { book, sheet } = bookOf([['Month', 'Sum'], ...MONTHS, ...QUARTERS])
  const typed = MONTHS[3].map((v, at) => (at === c ? v : null))
  // The cell is emptied first, so that typing meets a gap in April, right under the end of the
  // first quarter at B4. It is the place of a new record by its look, though the rest of the row
  // is there.
  book.transact(() => sheet.cells.delete(key(4, c)))
  typeRow(book, sheet, 4, typed)
  expect(typedIn(sheet).slice(7)).toEqual(QUARTERS)
})

// The number is the index of the row right under the last month. In the first two cases the second
// quarter ends exactly there, but the first one beside it shows that these sums read parts. In the
// last case the sum ends two months before.
test.each<[string, Typed[][], number]>([
  ['below them', [['Month', 'Sum'], ...MONTHS, [], ...QUARTERS], 7],
  [
    'above their headings',
    [['Q1', '=SUM(B5:B7)'], ['Q2', '=SUM(B8:B10)'], [], ['Month', 'Sum'], ...MONTHS],
    10,
  ],
  [
    'above their headings, the first of five months',
    [['Q1', '=SUM(B4:B6)'], [], ['Month', 'Sum'], ...MONTHS.slice(0, 5)],
    8,
  ],
])('the sum of a quarter that stands %s stays when another month comes', (_, rows, r) => {
  const { book, sheet } = bookOf(rows)
  // Takes every formula in column B, wherever the sums stand in the case at hand.
  const sums = () => typedIn(sheet).flatMap(row => (String(row[1]).startsWith('=') ? row[1] : []))
  const before = sums()
  typeRow(book, sheet, r, ['Jul', 7])
  expect(sums()).toEqual(before)
})

// The letterhead has no empty row between itself and the list, and its two columns can pass for
// records, all the more where the second holds numbers. The headings are in row 4, so ranges that
// begin at row 5 do read the whole list.
test.each<[string, Typed[][]]>([
  [
    'texts',
    [
      ['Company', 'Al-Noor'],
      ['Month', 'January'],
      ['Prepared by', 'Ali'],
    ],
  ],
  [
    'numbers',
    [
      ['الشركة', 'النور'],
      ['الهاتف', 770123],
      ['رقم الحساب', 102030],
    ],
  ],
])(
  'lookups and counts on another sheet find what is added to a list right under a letterhead of %s',
  (_, head) => {
    const goods = ['Pen', 'Cap', 'Bag', 'Map', 'Tin'].map((name, i): Typed[] => [name, 'box', 'Ali', i + 1])
    const { book, sheet } = bookOf([...head, ['Item', 'Unit', 'Supplier', 'Price'], ...goods])
    const other = book.sheet(book.addSheet('Other'))!
    // The three formulas read all columns, one column of texts and one of numbers. They must end
    // at row 10 together.
    const reading = (last: number) => [
      `=VLOOKUP("Ink",Sheet1!A5:D${last},4,FALSE)`,
      `=COUNTIF(Sheet1!B5:B${last},"box")`,
      `=SUM(Sheet1!D5:D${last})`,
    ]
    put(book, other, [reading(9)])
    typeRow(book, sheet, 9, ['Ink', 'box', 'Ali', 5])
    expect(typedIn(other)).toEqual([reading(10)])
  },
)

// The letterhead has as many rows as the list has records, so numbers of rows do not tell which
// part is which. The lookup for 5 finds its 7 only if its range has grown to row 10.
test('a short list with numbers under a long letterhead goes on being read whole', () => {
  const head = ['Company', 'City', 'Street', 'Prepared by'].map((name): Typed[] => [name, `the ${name}`])
  const goods = [1, 2, 3, 4].map((no): Typed[] => [no, `item ${no}`, no * 3])
  const { book, sheet } = bookOf([...head, ['No', 'Item', 'Price'], ...goods])
  const other = book.sheet(book.addSheet('Other'))!
  put(book, other, [['=VLOOKUP(5,Sheet1!A6:C9,3,FALSE)']])
  typeRow(book, sheet, 9, [5, 'Ink', 7])
  expect(CALC.value(other, 0, 0)).toBe(7)
})

test('contacts that are added right under a letterhead are found where the headings are bold, or the numbers digits', () => {
  const names = ['Omar', 'Mona', 'Sami', 'Yara', 'Huda']
  const foundFor = (phone: Typed, digits: string) => {
    // All cells are strings, the phone numbers too, so no column of numbers shows where the
    // records begin. In one case the digits under a heading without any tell it, in the other the
    // bold type of one heading.
    const { book, sheet } = bookOf([
      ['Company', 'Al-Noor'],
      ['City', 'Baghdad'],
      ['Name', phone],
      ...names.map((name, i): Typed[] => [name, `${digits}${i}`]),
    ])
    const other = book.sheet(book.addSheet('Other'))!
    put(book, other, [['=VLOOKUP("Ali",Sheet1!A4:B8,2,FALSE)']])
    typeRow(book, sheet, 8, ['Ali', `${digits}9`])
    return CALC.value(other, 0, 0)
  }
  expect(foundFor('Phone', '0770')).toBe('07709')
  expect(foundFor({ v: 'Room', s: { b: true } }, 'B')).toBe('B9')
})

test.each<[string, Typed[][], Typed[]]>([
  ['amounts', [['Item', 'Unit', 'Price']], [5]],
  ['texts alone', [['Item', 'Unit']], []],
  ['amounts under a title', [['Stock of January'], ['Item', 'Unit', 'Price']], [5]],
  ['texts under a title', [['Stock of January'], ['Item', 'Unit']], []],
])(
  'a new record of %s is found by a lookup that has the headings and by counts below them',
  (_, head, price) => {
    const goods = ['Pen', 'Cap', 'Bag'].map((name): Typed[] => [name, 'box', ...price])
    const { book, sheet } = bookOf([...head, ...goods])
    const other = book.sheet(book.addSheet('Other'))!
    // The row of the first record counted from 1. With one line of headings it is 2, the three
    // records end at row 4, and index first + 2 is the free row 5.
    const first = head.length + 1
    // The lookup starts at A1 and takes in headings and title, while the counts start with the
    // records. Both are readers of the whole list and have to end at the same row.
    const reading = (last: number) => [
      `=VLOOKUP("Ink",Sheet1!A1:B${last},2,FALSE)`,
      `=COUNTIF(Sheet1!B${first}:B${last},"box")`,
      `=COUNTA(Sheet1!A${first}:A${last})`,
    ]
    put(book, other, [reading(first + 2)])
    typeRow(book, sheet, first + 2, ['Ink', 'box', ...price])
    expect(typedIn(other)).toEqual([reading(first + 3)])
  },
)

test.each<[string, Typed[]]>([
  ['marks', [12, 15, 9, 18, 12, 11, 17]],
  ['marks, of which some are missing', [12, null, 9, null, 12, 11, 17]],
  ['marks, where a whole class has none yet', [null, null, null, null, 12, 11, 17]],
  ['marks and a pupil who was absent', [12, 15, 9, 'غائب', 12, 11, 17]],
  ['texts alone', Array(7).fill('absent')],
])(
  'the counts of the classes in a list of %s stay when the first pupil of the next one comes',
  (_, marks) => {
    // The first four pupils are in class A, in rows 2 to 5, the other three in B, in rows 6 to 8.
    // The marks vary so that gaps, texts or a class without marks do not hide that the two counts
    // divide the list.
    const pupils = marks.map((mark, i): Typed[] => [`Pupil ${i}`, i < 4 ? 'A' : 'B', mark])
    const { book, sheet } = bookOf([['Name', 'Class', 'Mark'], ...pupils])
    const other = book.sheet(book.addSheet('Other'))!
    const counts = ['=COUNTIF(Sheet1!C2:C5,">=10")', '=COUNTIF(Sheet1!C6:C8,">=10")']
    put(book, other, [counts])
    // The pupil of class C comes right under the end of the second count, C8. That count must not
    // grow, as the one before it shows that each reads a part.
    typeRow(book, sheet, 8, ['Pupil 7', 'C', marks[6]])
    expect(typedIn(other)).toEqual([counts])
  },
)

test('the sum of a part of a bill takes in what is added to it, before the title of the next part', () => {
  const { book, sheet } = bookOf([
    ['No', 'Item', 'Sum'],
    [1, 'Earthworks'],
    [1.1, 'dig', 5],
    [1.2, 'fill', 6],
    [1.3, 'haul', 6],
    [2, 'Pipes'],
    [2.1, 'lay', 7],
    [2.2, 'bed', 8],
    [],
    [null, 'Earthworks', '=SUM(C3:C5)'],
    [null, 'Pipes', '=SUM(C7:C8)'],
  ])
  // Row 9 is the empty row between the last item and the sums. The new item continues the second
  // part, whose sum grows from C8 to C9.
  typeRow(book, sheet, 8, [2.3, 'test', 9])
  // The first part is followed by the title of the second. A row inserted before that title, under
  // item 1.3, belongs to the first part, and the other sum just moves to C8:C10.
  shiftCells(book, sheet, 'rows', 5, 1)
  typeRow(book, sheet, 5, [1.4, 'level', 4])
  expect([typedIn(sheet)[10][2], typedIn(sheet)[11][2]]).toEqual(['=SUM(C3:C6)', '=SUM(C8:C10)'])
})

// The sum reads the last two months and stands right under them. A row put in between the two can
// belong to nothing else, even though the first four months are in no sum.
test('the sum right under the last group takes in what is inserted above it, also where others have no sum', () => {
  const { book, sheet } = bookOf([['Month', 'Sum'], ...MONTHS, ['Last', '=SUM(B6:B7)']])
  shiftCells(book, sheet, 'rows', 7, 1)
  typeRow(book, sheet, 7, ['more', 7])
  expect(typedIn(sheet)[8]).toEqual(['Last', '=SUM(B6:B8)'])
})

test('an item that is inserted above the shipping is in the sum of the goods, which leaves that out', () => {
  const goods = [
    ['pen', 1],
    ['ink', 2],
  ]
  const { book, sheet } = bookOf([['item', 'sum'], ...goods, ['Shipping', 9], ['Goods', '=SUM(B2:B3)']])
  // The new row 4 lies between the goods and the shipping. The sum ended at B3 and must go to B4,
  // but not to the 9 that now stands in B5.
  shiftCells(book, sheet, 'rows', 3, 1)
  typeRow(book, sheet, 3, ['cap', 3])
  expect(typedIn(sheet)[5]).toEqual(['Goods', '=SUM(B2:B4)'])
})

// The mean is repeated in each record, so all four must read up to B$5, the old ones included.
test('the mean of the class beside each mark has the pupil who comes last', () => {
  const mean = (last: number) => `=AVERAGE(B$2:B$${last})`
  const { book, sheet } = bookOf([['name', 'mark', 'mean'], ...[5, 7, 9].map(mark => ['Ali', mark, mean(4)])])
  typeRow(book, sheet, 4, ['Mona', 8])
  expect(typedIn(sheet).map(row => row[2])).toEqual(['mean', ...Array(4).fill(mean(5))])
})

// The range covers all records there are, but no table, filter or choosing function says that the
// list ends there. The cells tried lie beside the headings, beside single records, in the row of
// the new one and further down.
test.each(['C2', 'D1', 'D2', 'D3', 'D4', 'D7'])(
  'the sum in %s, beside a list, may be that of its first records, and stays as it is',
  cell => {
    const { book, sheet } = bookOf([
      ['item', 'sum'],
      ['a', 1],
      ['b', 2],
      ['c', 3],
    ])
    const { top, left } = range(cell)
    put(book, sheet, [['=SUM(B2:B4)']], top, left)
    typeRow(book, sheet, 4, ['d', 4])
    expect(sheet.cell(top, left)?.f).toBe('=SUM(B2:B4)')
  },
)

test('a record that lacks its number is no reason for totals above and counts elsewhere to leave out the next one', () => {
  const items = [1, 2, 3, 4].map((no): Typed[] => [no, `item ${no}`, no * 10])
  const { book, sheet } = bookOf([['Total', null, '=SUM(C3:C6)'], ['no', 'item', 'sum'], ...items])
  const other = book.sheet(book.addSheet('Other'))!
  put(book, other, [['=COUNTIF(Sheet1!C3:C6,">5")']])
  // The first new line has no number and might be a remark. The one after it has all three cells,
  // and then both ranges must reach row 8, with the 7 of the unnumbered line in them.
  typeRow(book, sheet, 6, [null, 'bread', 7])
  typeRow(book, sheet, 7, [6, 'tea', 8])
  expect([sheet.cell(0, 2)?.f, typedIn(other)[0][0]]).toEqual(['=SUM(C3:C8)', '=COUNTIF(Sheet1!C3:C8,">5")'])
})

test('a record without its number is in the shares, and in the filter once it has one', () => {
  const { book, sheet } = bookOf([
    ['no', 'item', 'sum', 'share'],
    ...[2, 3, 4].map((r): Typed[] => [r, `i${r}`, r * 10, `=C${r}/SUM(C$2:C$4)`]),
  ])
  book.setSheet(sheet.id, { filter: { range: range('A1:D4'), criteria: {} } })
  const read = () => [sheet.cell(1, 3)?.f, sheet.cell(4, 3)?.f, sheet.field('filter')?.range.bottom]
  typeRow(book, sheet, 4, [null, 'bread', 7])
  // The shares take in the new amount at once, and the record gets its own. The filter keeps its
  // last row at index 3 until the number is typed in the next step.
  expect(read()).toEqual(['=C2/SUM(C$2:C$5)', '=C5/SUM(C$2:C$5)', 3])
  typeRow(book, sheet, 4, [5])
  expect(read()).toEqual(['=C2/SUM(C$2:C$5)', '=C5/SUM(C$2:C$5)', 4])
})

// The row is counted from 1: above the first line, between two, and right above the total. No line
// has an amount yet, so the formulas and names alone show what a line is.
test.each([2, 4, 6])(
  'a line with a new amount in row %i of an empty form has its formulas, and is summed',
  at => {
    const line = (r: number, name: string): Typed[] => [
      r,
      name,
      null,
      null,
      `=SUM(C${r}:D${r})`,
      null,
      `=E${r}-F${r}`,
    ]
    const { book, sheet } = bookOf([
      ['No', 'Heading', '2025', '2026', 'Budget', 'Spent', 'Left'],
      ...['People', 'Goods', 'Travel', 'Office'].map((name, i) => line(i + 2, name)),
      [null, 'Total', '=SUM(C2:C5)', '=SUM(D2:D5)', '=SUM(E2:E5)', '=SUM(F2:F5)', '=SUM(G2:G5)'],
    ])
    shiftCells(book, sheet, 'rows', at - 1, 1)
    for (const [c, v] of [
      [1, 'Cash'],
      [2, 1000],
    ] as const) {
      // Asked anew for every cell before it is written, as the answer describes the state before
      // that write.
      const wasFilled = filledBefore(sheet, { r: at - 1, c }, 1)
      book.setCell(sheet, at - 1, c, { v })
      joinLists(book, sheet, CALC, { top: at - 1, left: c, bottom: at - 1, right: c }, wasFilled)
    }
    // The number in A is not made up, and the empty cells for 2026 and for what was spent stay
    // empty. The budget and what is left are worked out for the row itself.
    expect(typedIn(sheet)[at - 1]).toEqual([
      null,
      'Cash',
      1000,
      null,
      `=SUM(C${at}:D${at})`,
      null,
      `=E${at}-F${at}`,
    ])
    expect(typedIn(sheet)[6][4]).toBe('=SUM(E2:E6)')
  },
)

// The line comes right under the last person and has numbers where the others have nothing yet.
// Taken for a person, it would get a COUNTIF in E4 that counts shifts among the wanted numbers.
test('the numbers wanted in an empty roster are no record of it', () => {
  const names = [2, 3].map((r): Typed[] => [r, 'Ali', null, null, `=COUNTIF(C${r}:D${r},"M")`])
  const { book, sheet } = bookOf([['no', 'name', 'Sun', 'Mon', 'mornings'], ...names])
  typeRow(book, sheet, 3, [null, 'Wanted', 4, 3])
  expect(typedIn(sheet)[3]).toEqual([null, 'Wanted', 4, 3, null])
})
