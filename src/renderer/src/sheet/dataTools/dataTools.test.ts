// Flash Fill, consolidation and the advanced filter's copy.

import { expect, test } from 'vitest'
import { Calc } from '../calc'
import { parseRange } from '../model/address'
import { currentRegion } from '../model/regions'
import { bookOf, CALC, type Typed, typedIn } from '../testing/books'
import { advancedCopy, consolidate, flashFill } from '.'

// The first row of each case holds the first example, and the expected list is the second column
// from the next row on, so later examples are in it as typed. A row that lacks a piece stays
// empty: 'Cher' has no second word, hence null. Two examples can decide what one leaves open: 'b'
// in 'a b' is both the second word and the last, and the second is the cheaper guess, but 'e' in
// 'c d e' fits only the last, so 'f g h i' gives 'i'.
test.each<[string, Typed[][], unknown[] | null]>([
  ['initial and surname', [['sara haddad', 'S. Haddad'], ['omar ali nasser'], ['Cher']], ['O. Ali', null]],
  ['a second example that decides', [['a b', 'b'], ['c d e', 'e'], ['f g h i']], ['e', 'i']],
  ['words with vowel marks', [['مُحَمَّد عَلِيّ', 'عَلِيّ'], ['سَارَة حَدَّاد']], ['حَدَّاد']],
  [
    'names with a hyphen',
    [['Noor Saleh', 'Saleh'], ['Yousef Al-Masri'], ['Ali Awad, RN']],
    ['Al-Masri', 'Awad'],
  ],
  [
    'names before a comma',
    [['Haddad, Sara', 'Haddad'], ['Saleh,Omar'], ['Al-Masri; Ali']],
    ['Saleh', 'Al-Masri'],
  ],
  [
    'amounts with thousands',
    [['1,250 ريال', '1,250'], ['950 ريال'], ['1,250,000 ريال'], ['١٬٢٥٠ ريال'], ['12,50 EUR']],
    ['950', '1,250,000', '١٬٢٥٠', '12,50'],
  ],
  ['a part between hyphens', [['INV-2026-035', '2026'], ['INV-2027-099']], ['2027']],
  ['texts of digits', [['Ali 0501234567', '0501234567'], ['Omar 0559876543']], ['0559876543']],
  ['numbers', [['item 12', 12], ['thing 07']], [7]],
  ['dates as they are shown', [['=DATE(2026,8,11)', 2026], ['=DATE(2031,1,2)']], [2031]],
  ['digits cut out of a number', [['0791234567', '079-123-4567'], ['0787654321']], null],
  [
    'a reference in one text, beside a day and an amount',
    [
      ['28.12.2026', 'INV-2026-035', 'Pay INV-2026-035 now', '-3.50'],
      ['05.01.2027', null, 'Pay INV-2026-099 now', '7.20'],
    ],
    ['INV-2026-099'],
  ],
  ['examples that disagree', [['a b', 'a'], ['c d', 'x'], ['e f']], null],
])('Flash Fill with %s', (_name, rows, expected) => {
  const { book, sheet } = bookOf(rows)
  // Column 1 is the one to fill, and no row is taken for a header, so the first row counts as an
  // example.
  const filled = flashFill(book, sheet, CALC, currentRegion(sheet, 0, 0), 1, false)
  // Null from flashFill passes through as it is, which sets a refused fill apart from a column
  // that was left empty.
  expect(
    filled &&
      typedIn(sheet)
        .slice(1)
        .map(row => row[1]),
  ).toEqual(expected)
})

/**
 * Two tables side by side, A1:B3 and D1:F3, with only 'Qty' and 'Pears' in common. The formula
 * makes Figs 20, so results of formulas are consolidated too.
 */
const FRUIT: Typed[][] = [
  [null, 'Qty', null, null, 'Qty', 'Note'],
  ['Apples', 1, null, 'Pears', 10, 'ripe'],
  ['Pears', 2, null, 'Figs', '=B2*20'],
]

// Pears are in both tables: the sum is 2 + 10 = 12 and the average 6. Their note 'ripe' is no
// number, so it sums to 0 and has no average. Without titles cells meet by position, and count
// takes texts as well: B2 with E1 ('Qty') gives 2, F1 ('Note') alone gives 1.
test.each([
  [
    'sum',
    true,
    ['A1:B3', 'Sheet1!D:F'],
    [
      [null, 'Qty', 'Note'],
      ['Apples', 1, null],
      ['Pears', 12, 0],
      ['Figs', 20, null],
    ],
  ],
  [
    'average',
    true,
    ['A1:B3', 'Sheet1!D:F'],
    [
      [null, 'Qty', 'Note'],
      ['Apples', 1, null],
      ['Pears', 6, null],
      ['Figs', 20, null],
    ],
  ],
  [
    'count',
    false,
    ['B2:B3', 'E1:F3'],
    [
      [2, 1, null],
      [2, 1, null],
      [1, null, null],
    ],
  ],
])('consolidates by %s, titles %s', (fn, titled, refs, expected) => {
  const { book, sheet } = bookOf(FRUIT)
  const target = book.sheet(book.addSheet('All'))!
  // The result goes to another sheet than the data, so each reference names Sheet1 unless it
  // already names a sheet.
  const qualified = refs.map(text => (text.includes('!') ? text : `Sheet1!${text}`))
  const run = (refs: string[]) =>
    consolidate(book, new Calc(book), target, { refs, fn, top: titled, left: titled }, { r: 0, c: 0 })
  // A reference that cannot be found is handed back and nothing is written, although the other
  // ranges are sound. The size has to stand second in the list, as it must be read after the run.
  expect([run([...qualified, 'Gone!A1']), target.cells.size]).toEqual(['Gone!A1', 0])
  run(qualified)
  // Null fills the third column where the block is only two wide, as in the count without titles.
  expect(typedIn(target).map(([a, b, c = null]) => [a, b, c])).toEqual(expected)
  expect(typedIn(sheet)).toHaveLength(3)
})

// Only rows with a title in the first column are added up: Bread is 1 + 4 = 5 and Cake 2. The
// subtotals 3 and 4 and the grand total 7 have no title there; taken in, they would count the same
// amounts again.
test('sums of groups without a title are none of the records that are consolidated by titles', () => {
  const { book, sheet } = bookOf([
    ['Item', 'Net', 'Shop'],
    ['Bread', 1, 'A'],
    ['Cake', 2, 'A'],
    [null, '=SUBTOTAL(9,B2:B3)', 'A Total'],
    ['Bread', 4, 'B'],
    [null, '=SUBTOTAL(9,B5:B5)', 'B Total'],
    [null, '=SUBTOTAL(9,B2:B6)', 'Grand Total'],
  ])
  const options = { refs: ['A1:B7'], fn: 'sum', top: true, left: true }
  consolidate(book, new Calc(book), sheet, options, { r: 0, c: 4 })
  // The result starts in the fifth column, beside its own source. Three rows are written, and the
  // other four rows of the sheet have nothing there.
  expect(typedIn(sheet).map(row => row.slice(4))).toEqual([
    [null, 'Net'],
    ['Bread', 5],
    ['Cake', 2],
    ...Array(4).fill([null, null]),
  ])
})

test('what is consolidated of days and amounts looks like these, and a count like a number', () => {
  const [day, amount] = ['d/m/yyyy', '#,##0.00'].map(fmt => ({ s: { fmt } }))
  const { book, sheet } = bookOf([
    [
      { v: 46023, ...day },
      { v: 5, ...amount },
    ],
    [
      { v: 46030, ...day },
      { v: 7, ...amount },
    ],
  ])
  // Both runs write to the same two cells, so the second one meets the formats that the first one
  // left.
  const cellsOf = (fn: string) => {
    const options = { refs: ['A1:B1', 'A2:B2'], fn, top: false, left: false }
    consolidate(book, new Calc(book), sheet, options, { r: 4, c: 0 })
    return [sheet.cell(4, 0), sheet.cell(4, 1)]
  }
  expect(cellsOf('max')).toEqual([
    { v: 46030, ...day },
    { v: 7, ...amount },
  ])
  // The count replaces the 46030 of the run before and must also shed its date format, or 2 would
  // be shown as a day.
  expect(cellsOf('count')[0]).toEqual({ v: 2 })
})

// The two cells are consolidated into one. The error carries through sum and max, while count
// takes the failed cell as filled and gives 2.
test.each([
  ['sum', '=#N/A'],
  ['max', '=#N/A'],
  ['count', 2],
])('an amount that failed is missing from no %s that is consolidated', (fn, expected) => {
  const { book, sheet } = bookOf([[5, '=NA()']])
  const options = { refs: ['A1', 'B1'], fn, top: false, left: false }
  consolidate(book, new Calc(book), sheet, options, { r: 0, c: 3 })
  expect(typedIn(sheet)[0][3]).toBe(expected)
})

// A title in the top row becomes the text it shows, 2026-01, in bold. One in the left column keeps
// its number and date format, and '007' stays a text instead of turning into 7. The second range
// repeats the first two rows, so the amount is 5 + 5 = 10.
test('titles stay dates and codes when ranges are consolidated', () => {
  const { book, sheet } = bookOf([
    [null, { v: 46023, s: { fmt: 'yyyy-mm' } }],
    [{ v: 46023, s: { fmt: 'd/m/yyyy' } }, 5],
    ['007', 7],
  ])
  const options = { refs: ['A1:B3', 'A1:B2'], fn: 'sum', top: true, left: true }
  consolidate(book, new Calc(book), sheet, options, { r: 0, c: 3 })
  expect([sheet.cell(0, 4), sheet.cell(1, 3), sheet.cell(2, 3), sheet.cell(1, 4)]).toEqual([
    { v: '2026-01', s: { b: true } },
    { v: 46023, s: { fmt: 'd/m/yyyy' } },
    { v: '007' },
    { v: 10 },
  ])
})

// The heading SUM finds the field 'sum' whatever its case. Omar's 5 fails '>100', and Sara's
// formula gives 5 * 40 = 200. SARA with 200 counts as the same record, so one row is copied.
test('the advanced filter copies unique matching rows as values, in the look of the first', () => {
  const { book, sheet } = bookOf([
    ['name', 'sum', null, 'SUM'],
    ['Omar', { v: 5, s: { fmt: '0.0' } }, null, '>100'],
    [{ v: 'Sara', s: { b: true } }, '=B2*40'],
    ['SARA', 200],
  ])
  const block = (text: string) => ({ sheet, range: parseRange(text)! })
  expect(
    advancedCopy(book, new Calc(book), block('A1:B4'), block('D1:D2'), { sheet, r: 6, c: 0 }, true),
  ).toBe(1)
  // The look comes from the first record, though that one is not copied: Sara loses her bold type,
  // and 200 takes the format 0.0 of the 5. The last cell shows that no second record follows.
  expect([sheet.cell(6, 0), sheet.cell(7, 0), sheet.cell(7, 1), sheet.cell(8, 0)]).toEqual([
    { v: 'name' },
    { v: 'Sara' },
    { v: 200, s: { fmt: '0.0' } },
    undefined,
  ])
})
