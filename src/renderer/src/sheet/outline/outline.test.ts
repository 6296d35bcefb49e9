// Groups, and subtotals: their rows come and go in one pass that formulas, undo and other devices follow.

import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Calc } from '../calc'
import { parseRange, rangeName } from '../model/address'
import { filteredRows } from '../model/lists/filteredRows'
import { listAt, wholeList } from '../model/lists/lists'
import { shiftCells } from '../model/positions'
import { type Shift, scattered, shiftIndex, shiftSpan } from '../model/shift'
import { WorkbookChanges } from '../model/undo/ownChanges'
import { type Sheet, Workbook } from '../model/workbook'
import { bookOf, CALC, put, typedIn } from '../testing/books'
import { bring } from '../testing/twoWindows'
import { addSubtotals, autoOutline, groupLines, outlineOf, removeSubtotals, showLevel, toggleGroup } from '.'

const at = (text: string) => parseRange(text)!
/**
 * A hidden row has no height. Six rows are enough for the groups below, which lie in rows 1 to 4,
 * counted from 0.
 */
const hiddenRows = (sheet: Sheet) => [0, 1, 2, 3, 4, 5].filter(r => !sheet.rowHeight(r))
/**
 * One digit for each typed row, 0 where the sheet keeps no record of it: 01110 means that the
 * second to the fourth row are one level deep.
 */
const levels = (sheet: Sheet) =>
  typedIn(sheet)
    .map((_, r) => sheet.rows.get(String(r))?.lvl ?? 0)
    .join('')

test('groups fold and unfold, and keep what is folded inside them', () => {
  const { book, sheet } = bookOf()
  // The index counts groups level by level, so 0 is the outer group and 1 the inner one. The
  // outline is read again for each fold because the lines have changed in between.
  const fold = (i: number, collapse: boolean) => {
    toggleGroup(book, sheet, 'rows', outlineOf(sheet, 'rows').groups[i], collapse)
    return hiddenRows(sheet)
  }
  groupLines(book, sheet, 'rows', 1, 4, 1)
  groupLines(book, sheet, 'rows', 2, 3, 1)
  // The outer group covers rows 1 to 4, the inner one 2 and 3. Opening the outer one leaves 2 and
  // 3 hidden, since the inner group was collapsed on its own before.
  expect([fold(1, true), fold(0, true), fold(0, false)]).toEqual([
    [2, 3],
    [1, 2, 3, 4],
    [2, 3],
  ])
  // No line is as deep as level 3, so this shows all that are grouped.
  showLevel(book, sheet, 'rows', 3)
  expect(hiddenRows(sheet)).toEqual([])
  // Rows 1 and 4 lose their only level, which leaves both groups on the very same rows, 2 and 3.
  // Opening the outer one must then show them: were the inner one kept collapsed, the click would
  // do nothing.
  for (const r of [1, 4]) groupLines(book, sheet, 'rows', r, r, -1)
  expect([fold(0, true), fold(0, false)]).toEqual([[2, 3], []])
  showLevel(book, sheet, 'rows', 1)
  // Rows 2 and 3 go from level 2 to 1, then to 0, and the third call finds nothing to take away.
  // Rows already at 0 are skipped, not pushed below it.
  expect([1, 2, 3].map(() => groupLines(book, sheet, 'rows', 0, 5, -1))).toEqual([true, true, false])
  // The rows were hidden by showLevel; leaving the last group drops that too, and a record with
  // nothing left in it is deleted.
  expect(sheet.rows.size).toBe(0)
})

// The sum must end in the row just above its own and span two rows at least. B2:B5 takes in the
// formula's own row, and B4:B4 is a single row. The formula stands in both columns, yet its rows
// are grouped once.
test.each([
  ['=SUM(B2:B4)', '01110'],
  ['=subtotal( 9 ,$B$2:$B$4)', '01110'],
  ['=SUM(B2:B5)', '00000'],
  ['=SUM(B4:B4)', '00000'],
])('%s in row 5 outlines %s', (formula, expected) => {
  const { book, sheet } = bookOf([[], [], [], [], [formula, formula]])
  autoOutline(book, sheet, at('A1:B5'))
  expect(levels(sheet)).toBe(expected)
})

test.each([1, -1] as const)('separate rows move others as they would one by one (%i)', sign => {
  const lines = [0, 3, 4, 7]
  const single = lines.map((line): Shift => ({ axis: 'rows', at: line, count: sign }))
  if (sign < 0) single.reverse()
  const shift = scattered('rows', lines, sign)
  for (let lo = 0; lo < 10; lo++) {
    // With lines inserted at 0, 3, 4 and 7, index 3 becomes 4, 5 and then 6, and the last
    // insertion leaves it there. Once a step gives null, the later ones keep it.
    expect(shiftIndex(lo, shift)).toBe(
      single.reduce<number | null>((i, each) => (i === null ? i : shiftIndex(i, each)), lo),
    )
    for (let hi = lo; hi < 10; hi++) {
      const span = single.reduce<[number, number] | null>(
        (now, each) => now && shiftSpan(now[0], now[1], each),
        [lo, hi],
      )
      expect(shiftSpan(lo, hi, shift)).toEqual(span)
    }
  }
})

/**
 * East and east differ in case alone and make one group. The formula in D1 lies outside the list
 * and shows whether references follow the rows that are inserted.
 */
const SALES = [
  ['city', 'sum', null, '=B7+MEDIAN(B3:B4)'],
  ['East', 1],
  ['east', 2],
  ['West', 3],
  ['West', 4],
  ['West', 5],
  ['North', 6],
]
const BY_CITY = { at: 0, fn: 9, cols: [1], replace: true }

test('totals under the list leave its subtotals out', () => {
  const { book, sheet } = bookOf([
    ...SALES,
    ['all', '=SUM(B2:B7)'],
    ['half', '=SUM(B2:B7)/2'],
    ['x', 1],
    ['y', 2],
  ])
  const bare = typedIn(sheet)
  book.undo.stopCapturing()
  const list = addSubtotals(book, sheet, CALC, at('A1:B7'), BY_CITY)!
  // Four rows come in, so the row with index 7 is now 11. A total under the list, in one of its
  // columns, becomes a SUBTOTAL, which skips other subtotals and follows the filter.
  expect(typedIn(sheet)[11].slice(0, 2)).toEqual(['all', '=SUBTOTAL(9,B2:B9)'])
  // A plain sum over B2:B9 would also count the 3 of East and the 12 of West and give 36 instead
  // of 21.
  expect([CALC.value(sheet, 11, 1), CALC.value(sheet, 12, 1)]).toEqual([21, 10.5])
  removeSubtotals(book, sheet, list)
  // Removal does not turn the formula back into a SUM, but without subtotals both give the same.
  expect(CALC.value(sheet, 7, 1)).toBe(21)
  while (book.undo.canUndo()) book.undo.undo()
  expect(typedIn(sheet)).toEqual(bare)
})

test('sums beside the list and on other sheets leave its subtotals out, and its rows are summed as they were', () => {
  const { book, sheet } = bookOf(SALES)
  put(book, sheet, [['=SUM(B2:B7)', '=MAX(B2:B7,100)'], ['=SUM(B2:C2)']], 0, 5)
  const other = book.sheet(book.addSheet('other'))!
  put(book, other, [['=AVERAGE(Sheet1!B:B)', '=SUM(B2:B7)']])
  book.undo.stopCapturing()
  addSubtotals(book, sheet, CALC, at('A1:B7'), BY_CITY)
  const formulas = [sheet.cell(0, 5), sheet.cell(0, 6), sheet.cell(1, 5), other.cell(0, 0), other.cell(0, 1)]
  // Only calls made of nothing but references, with a total's row among them, are rewritten. MAX
  // has the number 100 as an argument, B2:C2 holds no total, and the last formula means the cells
  // of its own sheet.
  expect(formulas.map(cell => cell?.f)).toEqual([
    '=AGGREGATE(9,0,B2:B9)',
    '=MAX(B2:B9,100)',
    '=SUM(B2:C2)',
    '=AGGREGATE(1,0,Sheet1!B:B)',
    '=SUM(B2:B7)',
  ])
  expect([CALC.value(sheet, 0, 5), CALC.value(other, 0, 0)]).toEqual([21, 3.5])
  // Option 0 of AGGREGATE leaves out nested subtotals but still counts filtered rows, so neither
  // result changes with the filter, just as with the plain functions before.
  book.setSheet(sheet.id, { filter: { range: at('A1:B11'), criteria: { 0: ['East'] } } })
  expect([CALC.value(sheet, 0, 5), CALC.value(other, 0, 0)]).toEqual([21, 3.5])
  book.undo.undo()
  expect([sheet.cell(0, 5)?.f, other.cell(0, 0)?.f]).toEqual(['=SUM(B2:B7)', '=AVERAGE(Sheet1!B:B)'])
})

test('a sum over two lists goes on leaving out the subtotals of one when those of the other are removed', () => {
  const { book, sheet } = bookOf([...SALES, [], [], ...SALES])
  const other = book.sheet(book.addSheet('other'))!
  put(book, other, [['=SUM(Sheet1!B:B)', '=SUM(Sheet1!B2:B7)-SUBTOTAL(9,Sheet1!B2:B7)']])
  // The lower list goes first, so that its new rows do not move the upper one.
  addSubtotals(book, sheet, CALC, at('A10:B16'), BY_CITY)
  const list = addSubtotals(book, sheet, CALC, at('A1:B7'), BY_CITY)!
  removeSubtotals(book, sheet, list)
  // Each list adds up to 21. Had the removal brought SUM back, the lower list's totals of 3, 12, 6
  // and 21 would be counted too, giving 84.
  expect(CALC.value(other, 0, 0)).toBe(42)
  expect(other.cell(0, 1)?.f).toBe('=AGGREGATE(9,0,Sheet1!B2:B7)-SUBTOTAL(9,Sheet1!B2:B7)')
})

test('subtotals are added, replaced, removed and undone', () => {
  const { book, sheet } = bookOf(SALES)
  const bare = typedIn(sheet)
  const list = addSubtotals(book, sheet, CALC, at('A1:B7'), BY_CITY)!
  const totalled = typedIn(sheet)
  expect(rangeName(list)).toBe('A1:B11')
  expect([3, 7, 9, 10].map(r => totalled[r].slice(0, 2))).toEqual([
    ['East الإجمالي', '=SUBTOTAL(9,B2:B3)'],
    ['West الإجمالي', '=SUBTOTAL(9,B5:B7)'],
    ['North الإجمالي', '=SUBTOTAL(9,B9:B9)'],
    ['الإجمالي الكلي', '=SUBTOTAL(9,B2:B10)'],
  ])
  // The grand total stays at level 0 and closes the outer group, the totals of the cities have
  // level 1 and the records level 2. In D1, B7 has become B9, and B3:B4 has grown around the total
  // of East.
  expect([totalled[0][3], levels(sheet), CALC.value(sheet, 10, 1)]).toEqual([
    '=B9+MEDIAN(B3:B5)',
    '02212221210',
    21,
  ])
  // Since replace is set, the old totals go first, so adding them again to the returned list
  // changes nothing.
  addSubtotals(book, sheet, CALC, list, BY_CITY)
  expect(typedIn(sheet)).toEqual(totalled)
  book.undo.stopCapturing()
  // The result is the new bottom row: 10 less the four totals.
  expect(removeSubtotals(book, sheet, list)).toBe(6)
  expect([typedIn(sheet), sheet.rows.size]).toEqual([bare, 0])
  book.undo.undo()
  expect(typedIn(sheet)).toEqual(totalled)
  while (book.undo.canUndo()) book.undo.undo()
  expect([typedIn(sheet), sheet.rows.size]).toEqual([bare, 0])
})

test.each([
  ['only numbers', ['=SUBTOTAL(3,B$2:B2)', '=SUBTOTAL(3,B$2:B3)']],
  ['counts beside a typed number', ['A-5', 'A-6']],
])('rows that SUBTOTAL %s are data', (_name, [first, second]) => {
  // A SUBTOTAL in a row does not make it a total. Running counts beside names, and a count beside
  // a typed 7, must survive the removal.
  const rows = [
    ['n', 'name'],
    [first, 'a'],
    [second, 'b'],
    [7, '=SUBTOTAL(3,B2:B3)'],
  ]
  const { book, sheet } = bookOf(rows)
  removeSubtotals(book, sheet, at('A1:B4'))
  expect(typedIn(sheet)).toEqual(rows)
})

test.each<[string, (book: Workbook, sheet: Sheet, city: string) => void]>([
  [
    'filter',
    (book, sheet, city) => {
      // Adding subtotals moves the range and extends it to the last group's total, so a later
      // choice must start from the stored range, not from A1:B7.
      const range = sheet.field('filter')?.range ?? at('A1:B7')
      book.setSheet(sheet.id, { filter: { range, criteria: { 0: [city] } } })
    },
  ],
  [
    'advanced filter',
    (book, sheet, city) => {
      put(book, sheet, [['city'], [city]], 0, 5)
      const range = sheet.field('advFilter')?.range ?? at('A1:B7')
      book.setSheet(sheet.id, { advFilter: { range, criteria: 'F1:F2', unique: false } })
    },
  ],
])('a %s shows and hides the total of a group with its records', (_kind, choose) => {
  const { book, sheet } = bookOf(SALES)
  const calc = new Calc(book)
  const shown = () => {
    const hidden = filteredRows(sheet, calc)
    const rows = typedIn(sheet).flatMap((_, r) => (hidden.has(r) ? [] : [r]))
    return rows.slice(1).map(r => calc.value(sheet, r, 1))
  }
  choose(book, sheet, 'West')
  expect(shown()).toEqual([3, 4, 5])
  book.undo.stopCapturing()
  const list = addSubtotals(book, sheet, calc, at('A1:B7'), BY_CITY)!
  // The first 12 is the total of West, which passes the filter with its records. The second is the
  // grand total: it stands below the filtered range, so it stays visible, and it adds up what the
  // filter lets through.
  expect(shown()).toEqual([3, 4, 5, 12, 12])
  book.undo.stopCapturing()
  choose(book, sheet, 'North')
  expect(shown()).toEqual([6, 6, 6])
  book.undo.undo()
  expect(shown()).toEqual([3, 4, 5, 12, 12])
  removeSubtotals(book, sheet, list)
  expect(shown()).toEqual([3, 4, 5])
  book.undo.undo()
  book.setSheet(sheet.id, { filter: undefined, advFilter: undefined })
  expect(shown()).toEqual([1, 2, 3, 3, 4, 5, 12, 6, 6, 21])
})

test('a subtotal with a share beside it is one all the same: filters and the removal of subtotals know it', () => {
  const { book, sheet } = bookOf(SALES)
  const list = addSubtotals(book, sheet, CALC, at('A1:B7'), BY_CITY)!
  const last = list.bottom
  const shares = Array.from({ length: last }, (_, i) => [`=B${i + 2}/B$${last + 2}`])
  put(book, sheet, [['share'], ...shares], 0, 2)
  const whole = { ...list, right: 2 }
  book.setSheet(sheet.id, { filter: { range: whole, criteria: { 0: ['West'] } } })
  const hidden = filteredRows(sheet, CALC)
  const shown = typedIn(sheet).flatMap(([city], r) => (hidden.has(r) ? [] : [city]))
  // The total's own label is not the chosen city, so it is shown for the sake of its records,
  // despite the formula in the third column.
  expect(shown.slice(0, 5)).toEqual(['city', 'West', 'West', 'West', expect.stringContaining('West')])
  removeSubtotals(book, sheet, whole)
  expect(typedIn(sheet).map(row => row.slice(0, 2))).toEqual(SALES.map(row => row.slice(0, 2)))
})

test('subtotals of parts go into those of the groups, and all go together', () => {
  const rows = [
    ['region', 'city', 'sum'],
    ['N', 'a', 1],
    ['N', 'b', 2],
    ['S', 'b', 3],
    ['S', 'b', 4],
  ]
  const { book, sheet } = bookOf(rows)
  const totals = { fn: 9, cols: [2], replace: false }
  const list = addSubtotals(book, sheet, CALC, at('A1:C5'), { ...totals, at: 0 })!
  const whole = addSubtotals(book, sheet, CALC, list, { ...totals, at: 1 })!
  // The row that totals a region ends a run, so city b of N and city b of S get separate totals, 2
  // and 7. The grand total of 10 already has the same function and column and is not written
  // twice.
  expect(typedIn(sheet).map((_, r) => CALC.value(sheet, r, 2))).toEqual([
    'sum',
    ...[1, 1, 2, 2, 3],
    ...[3, 4, 7, 7, 10],
  ])
  // The second pass rebuilds the outline from all totals: records lie at 3, cities at 2, regions
  // at 1.
  expect(levels(sheet)).toBe('03232133210')
  removeSubtotals(book, sheet, whole)
  expect([typedIn(sheet), sheet.rows.size]).toEqual([rows, 0])
})

/** The other one receives before it sends, as a device does that comes back online. */
function twoDevices() {
  const here = bookOf(SALES)
  const book = new Workbook(new Y.Doc())
  const sync = () => {
    bring(here.book, book)
    bring(book, here.book)
  }
  sync()
  return { here, there: { book, sheet: book.sheets()[0] }, sync }
}

/**
 * Looked up by its city, since its row number changes as totals come and go.
 */
const northOf = (sheet: Sheet) =>
  typedIn(sheet)
    .find(([city]) => city === 'North')!
    .slice(0, 3)

test('what another device typed meanwhile stays in its row, also through undo', () => {
  const { here, there, sync } = twoDevices()
  addSubtotals(here.book, here.sheet, CALC, at('A1:B7'), BY_CITY)
  // Typed before the sync, when North is still at index 6 on this device; on the other one it is
  // already at 8.
  there.book.setCell(there.sheet, 6, 2, { v: 'late' })
  sync()
  expect(typedIn(here.sheet)).toEqual(typedIn(there.sheet))
  expect(northOf(here.sheet)).toEqual(['North', 6, 'late'])
  here.book.undo.undo()
  sync()
  expect(typedIn(there.sheet)[6].slice(0, 3)).toEqual(['North', 6, 'late'])
})

test.each([1, 2 ** 31])('rows inserted on both devices all stay (device %i)', client => {
  const { here, there, sync } = twoDevices()
  // Yjs settles concurrent changes by client number, so the second device is tried with one below
  // 1000 and one above.
  here.book.ydoc.clientID = 1000
  there.book.ydoc.clientID = client
  addSubtotals(here.book, here.sheet, CALC, at('A1:B7'), BY_CITY)
  shiftCells(there.book, there.sheet, 'rows', 0, 1)
  there.book.setCell(there.sheet, 0, 0, { v: 'title' })
  sync()
  expect(typedIn(here.sheet)).toEqual(typedIn(there.sheet))
  expect(
    typedIn(here.sheet)
      .map(([city]) => city)
      .join(),
  ).toBe(
    'title,city,East,east,East الإجمالي,West,West,West,West الإجمالي,North,North الإجمالي,الإجمالي الكلي',
  )
  // The rows of the totals, each one lower because of the title.
  expect([4, 8, 10, 11].map(r => CALC.value(here.sheet, r, 1))).toEqual([3, 12, 6, 21])
})

test('subtotals that two people added at once count nothing twice, and go together', () => {
  const { here, there, sync } = twoDevices()
  for (const { book, sheet } of [here, there]) addSubtotals(book, sheet, new Calc(book), at('A1:B7'), BY_CITY)
  sync()
  const { book, sheet } = here
  const last = typedIn(sheet).length - 1
  expect([typedIn(there.sheet), CALC.value(sheet, last, 1)]).toEqual([typedIn(sheet), 21])
  // The ranges that the two calls returned do not count the rows from the other device, so the
  // list is looked up again from one of its cells.
  const list = wholeList(listAt(book, sheet, CALC, 1, 0))
  removeSubtotals(book, sheet, list)
  expect([typedIn(sheet), sheet.rows.size]).toEqual([typedIn(bookOf(SALES).sheet), 0])
})

test('leaving without saving takes subtotals back', () => {
  const { book, sheet } = bookOf(SALES)
  const bare = typedIn(sheet)
  // Made after the sheet is filled, so taking back ends at the bare list and not at an empty
  // sheet.
  const changes = new WorkbookChanges(book)
  addSubtotals(book, sheet, CALC, at('A1:B7'), BY_CITY)
  expect([changes.takeBack(), typedIn(sheet)]).toEqual([true, bare])
})
