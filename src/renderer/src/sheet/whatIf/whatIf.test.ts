/*
 * These cases run goal seek, scenario summaries, book cleaning and forecast sheets on small books
 * built in memory. A goal seek is judged by the number it returns. The others are judged by
 * reading back the sheets that were made or cleaned, where a cell's formula shows as its text.
 * `CALC` or a `Calc` of the book gives values where the result of a formula matters. Row and
 * column indexes count from 0, so row 8 of a result is row 9 of the sheet.
 */
import { expect, test } from 'vitest'
import { Calc } from '../calc'
import { cleanBook } from '../files/cleanBook'
import { parseRange, rangeName } from '../model/address'
import { dateSerial } from '../model/dates'
import { bookOf, CALC, type Typed, typedIn } from '../testing/books'
import { goalSeek, historyOf, makeForecastSheet, scenarioSummary, showScenario } from '.'

/**
 * Puts the start value in A1 and the formula in B1, then asks which A1 brings B1 to the target. A
 * search without an answer comes out as null.
 */
function seek(start: Typed, formula: string, target: number) {
  const { book, sheet } = bookOf([[start, formula]])
  return goalSeek(new Calc(book), { sheet, r: 0, c: 1 }, target, { sheet, r: 0, c: 0 })?.x ?? null
}

// The answer need not hit the target exactly: 1/20,000,000 is 5e-8, which counts as 0. Tiny
// targets must still be met in proportion: 4e-12 needs A1² = 4e-6, so 0.002, and stopping at the
// start value would be wrong. The last two have no answer: an empty A1 makes 1/A1 an error at the
// start, and no real square is -1.
test.each<[Typed, string, number, number | null]>([
  [3, '=A1*2', 10, 5],
  ['text', '=A1^2', 2, Number(Math.SQRT2.toFixed(7))],
  [1, '=1/A1', 0, 20_000_000],
  [0, '=MAX(A1,100)', 150, 150],
  [7, '=10^-A1', 3.2e-8, 7.49485],
  [1e-9, '=A1^2*1E-6', 4e-12, 0.002],
  [0, '=(1E6+A1)-1E6', 1e-4, 1e-4],
  [null, '=1/A1', 0, null],
  [1, '=A1^2', -1, null],
])('goal seek from %s brings %s to %s at %s', (start, formula, target, x) => {
  // `toBe` allows no tolerance, so the answer has to come back already rounded, such as 1.4142136
  // for the root of 2.
  expect(seek(start, formula, target)).toBe(x)
})

test("goal seek finds a loan's rate as RATE does", () => {
  const rate = CALC.value(bookOf([['=RATE(180,-900,100000)']]).sheet, 0, 0)
  expect(seek(null, '=PMT(A1,180,100000)', -900)).toBeCloseTo(rate as number, 8)
})

test('the summary says what showing each scenario gives, formulas among the entries too', () => {
  const { book, sheet } = bookOf([[1, 2, 3, '=A1+B1+C1', '=C1*2']])
  // 'chain' has formulas that read each other: C1 is 10, so E1 is 20, B1 is 21, A1 is 22 and D1 is
  // 53. 'short' names three cells with mixed separators but has one value, which goes to C1; A1
  // and B1 become empty, so D1 is 5.
  const list = [
    { name: 'chain', cells: 'A1:C1', values: ['=B1+1', '=E1+1', '10'] },
    { name: 'short', cells: 'C1،A1;B1', values: ['5'] },
  ]
  const calc = new Calc(book)
  const summary = typedIn(book.sheet(scenarioSummary(book, calc, sheet, list, 'D1'))!)
  expect(summary.slice(4, 9)).toEqual([
    ['Sheet1!A1', 1, 22, null],
    ['Sheet1!B1', 2, 21, null],
    ['Sheet1!C1', 3, 10, 5],
    ['خلايا النتائج:', null, null, null],
    ['Sheet1!D1', 6, 53, 5],
  ])
  // Showing a scenario changes the sheet itself, so the summary has to be read before this loop.
  // D1 must then give 53 and 5, the same as the summary foretold without showing them.
  list.forEach((scenario, i) => {
    showScenario(book, sheet, scenario)
    expect(calc.value(sheet, 0, 3)).toBe(summary[8][2 + i])
  })
  scenarioSummary(book, calc, sheet, list, '')
  expect(book.sheets().map(({ name }) => name)).toEqual(['Sheet1', 'ملخص السيناريو2', 'ملخص السيناريو'])
})

test("a stranger's scenarios and data tables are cleaned", () => {
  const range = parseRange('A1:B2')
  // An entry that is null or has no cells is dropped. In the others a missing name becomes an
  // empty text, values become texts, an object among them becomes an empty one, and a comment that
  // is a number goes.
  const scenarios = [
    null,
    { name: 'x' },
    { cells: 'A1', values: [5, {}], comment: 3 },
    { name: 'y', cells: 'A:XFD' },
  ]
  // An input cell must be a text, so the table with 7 is dropped, while one input of the two is
  // enough to keep a table.
  const dataTables = [
    { range, rowInput: 7 },
    { range, colInput: 'D1' },
  ]
  const [sheet] = cleanBook({ sheets: [{ scenarios, dataTables }] })!.sheets
  expect(sheet.scenarios).toEqual([
    { name: '', cells: 'A1', values: ['5', ''] },
    { name: 'y', cells: 'A:XFD', values: [] },
  ])
  expect(sheet.dataTables).toEqual([dataTables[1]])
})

test('a forecast sheet goes on from the sorted history with live formulas', () => {
  // The times run downwards and a sum row ends the selected range, so the history has to be sorted
  // and has to leave out the row whose time is a text.
  const points = [10, 9, 8, 7, 6, 5, 4, 3, 2, 1].map(time => [time, time * 3])
  const { book, sheet } = bookOf([['t', 'y'], ...points, ['sum', 165]])
  const history = historyOf(new Calc(book), sheet, parseRange('A1:B12')!)
  const made = book.sheet(
    makeForecastSheet(book, sheet, history, { end: 15, confidence: 0.95, chart: 'line' }),
  )!
  const rows = typedIn(made)
  // The last known row repeats its value in the forecast and both bounds, so the forecast starts
  // from the known point. The row after it is the first with forecast formulas.
  expect(rows[10]).toEqual([10, 30, '=B11', '=B11', '=B11'])
  expect(rows[11][3]).toBe('=C12-FORECAST.ETS.CONFINT(A12,$B$2:$B$11,$A$2:$A$11,0.95,1,1)')
  expect(CALC.value(made, 15, 2)).toBeCloseTo(45)
  expect(rangeName([...made.tables.values()][0].range)).toBe('A1:E16')
  expect(book.sheets().map(({ name }) => name)).toEqual(['ورقة توقعات', 'Sheet1'])
})

// The step is found in the calendar, not as a number of days. After 29 February comes 31 March,
// since all known dates are month ends, and the missing October does not turn a step of three
// months into a longer one.
test.each([
  [
    'months',
    ['2024-01-01', '2024-02-01', '2024-03-01', '2024-04-01'],
    ['2024-05-01', '2024-06-01', '2024-07-01'],
  ],
  [
    'month ends',
    ['2023-11-30', '2023-12-31', '2024-01-31', '2024-02-29'],
    ['2024-03-31', '2024-04-30', '2024-05-31'],
  ],
  [
    'quarters with a gap',
    ['2023-01-15', '2023-04-15', '2023-07-15', '2024-01-15'],
    ['2024-04-15', '2024-07-15', '2024-10-15'],
  ],
  ['years', ['2021-01-01', '2022-01-01', '2023-01-01'], ['2024-01-01', '2025-01-01', '2026-01-01']],
  ['weeks', ['2024-01-01', '2024-01-08', '2024-01-15'], ['2024-01-22', '2024-01-29', '2024-02-05']],
])('a forecast goes on by %s', (_case, known, expected) => {
  const dates = known.map(text => dateSerial(text)!)
  const { book, sheet } = bookOf([['t', 'y'], ...dates.map((date, i) => [date, 10 * i])])
  const history = historyOf(new Calc(book), sheet, parseRange(`A1:B${dates.length + 1}`)!)
  // The end is the third expected date, so exactly three rows must follow the heading and the
  // known dates.
  const end = dateSerial(expected[2])!
  const made = book.sheet(makeForecastSheet(book, sheet, history, { end, confidence: 0.95, chart: 'line' }))!
  const foretold = typedIn(made).slice(dates.length + 1)
  expect(foretold.map(row => row[0])).toEqual(expected.map(text => dateSerial(text)))
})
