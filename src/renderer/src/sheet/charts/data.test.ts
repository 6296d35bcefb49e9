// How a range is read as categories and series, what is recommended for it, and when its picture is drawn anew.

import { beforeAll, expect, test } from 'vitest'
import { carried, loadWorld } from '../../drawing/charts'
import { COLOR_SCHEMES } from '../../themes'
import { Calc } from '../calc'
import type { ChartDef } from '../model/records'
import { applyTheme, DEFAULT_THEME } from '../model/theme'
import { bookOf, CALC, put, type Typed } from '../testing/books'
import { chartData, chartPicture, cleanChart, recommendCharts, sparkValues } from '.'

beforeAll(loadWorld)

/**
 * Puts the rows on a sheet of their own and reads them as a column chart, unless `def` says
 * otherwise.
 */
function read(rows: Typed[][], def: Partial<ChartDef> = {}) {
  const { book, sheet } = bookOf(rows)
  // The first row decides the width, so it must be the widest and have at most five cells: three
  // rows of two cells give A1:B3.
  const range = `A1:${'ABCDE'[rows[0].length - 1]}${rows.length}`
  // `def` is spread last, so a case can replace the range and the type too.
  return chartData(book, CALC, sheet, { type: 'column', title: '', range, ...def })
}

// biome-ignore format: a case on a line
test.each<[string, Typed[][], Partial<ChartDef>, object]>([
  ['titles and categories', [[null, 'a'], ['x', 1], ['y', '=1/0']], {}, { categories: ['x', 'y'], series: [{ name: 'a', values: [1, null] }] }],
  ['series in rows', [[null, 'x', 'y'], ['a', 1, 2]], { byRow: true }, { categories: ['x', 'y'], series: [{ name: 'a', values: [1, 2] }] }],
  ['years under a title', [['Year', 'a'], [2020, 1], [2021, 2]], {}, { categories: ['2020', '2021'], xValues: [2020, 2021] }],
  ['one column of numbers, the first too', [[5], [6]], {}, { series: [{ name: 'سلسلة 1', values: [5, 6] }] }],
  ['numbers alone', [[1, 2], [3, 4]], {}, { categories: ['1', '2'], series: [{ values: [1, 3] }, { values: [2, 4] }] }],
  ['x without titles', [[1, 2], [3, 4]], { type: 'scatter' }, { xValues: [1, 3], series: [{ values: [2, 4] }] }],
  ['dates of formulas as shown', [['=DATE(2024,3,9)', 1], ['x', 2]], {}, { categories: [expect.stringContaining('2024'), 'x'] }],
  ['levels', [['r', 'c', 'n'], ['A', 'x', 1], ['B', 'y', 2]], { type: 'treemap' }, { levels: [['A', 'B'], ['x', 'y']], categories: ['x', 'y'] }],
  ['a sheet by its name', [[5], [6]], { range: "' sheet1'!$A$2" }, { series: [{ values: [6] }] }],
  ['names alone, by rows', [['Ali'], ['Sara']], { byRow: true, parts: { headings: '', labels: 'A1:A2', leftOut: '' } }, { series: [] }],
  ['every row', [[5]], { range: 'A1:A3000' }, { categories: { length: 3000 } }],
])('reads %s', (_name, rows, def, expected) => {
  // Compares only the fields that a case names, so each case states just what it is about.
  expect(read(rows, def)).toMatchObject(expected)
})

/**
 * The headings are numbers, and the last row and column hold sums of the others, which a chart
 * would draw as further values if they weren't left out.
 */
const YEARS: Typed[][] = [
  ['City', 2023, 2024, 'Total'],
  ['Aden', 1, 2, 3],
  ['Sanaa', 4, 5, 9],
  ['Total', 5, 7, 12],
]
/**
 * The labels and headings reach into the totals, but `leftOut` takes row 4 and column D away
 * again: Aden and Sanaa remain, with 2023 and 2024.
 */
const PARTS = { headings: 'A1:D1', labels: 'A1:A4', leftOut: 'A4:D4,D1:D4' }

// biome-ignore format: a case on a line
test.each<[string, Partial<ChartDef>, string]>([
  ['headings that are numbers', { parts: PARTS }, 'Aden Sanaa | 2023 1 4 | 2024 2 5'],
  ['the same by rows', { parts: PARTS, byRow: true }, '2023 2024 | Aden 1 2 | Sanaa 4 5'],
  ['columns apart', { range: 'A1:A3,C1:C3', parts: { ...PARTS, leftOut: '' } }, 'Aden Sanaa | 2024 2 5'],
  ['series by themselves', { series: [{ values: 'C2:C3', text: 'Plan' }, { values: "'Sheet1'!B2,B4", name: 'A1' }] }, '1 2 | Plan 2 5 | City 1 5'],
  ['the same turned', { byRow: true, series: [{ values: 'C2:C3', text: 'Plan' }, { values: "'Sheet1'!B2,B4", name: 'A1' }] }, 'Plan City | 1 2 1 | 2 5 5'],
  ['what is left of them', { series: [{ values: 'C2:C3' }, { values: 'Gone!B2:B3' }] }, '1 2 | سلسلة 1 2 5'],
])('takes %s as the chart says', (_name, def, expected) => {
  const { categories, series } = read(YEARS, def)!
  // The categories come first, then each series as its name and values, so that one string shows
  // the order of all of them.
  const lines = [categories, ...series.map(({ name, values }) => [name, ...values])]
  expect(lines.map(line => line.join(' ')).join(' | ')).toBe(expected)
})

test('hidden rows and columns are left out where the chart says so', () => {
  const { book, sheet } = bookOf(YEARS)
  const calc = new Calc(book)
  const def = { type: 'column', title: '', range: 'A1:D4', parts: PARTS }
  const read = (visibleOnly?: true) => chartData(book, calc, sheet, { ...def, visibleOnly })!
  book.transact(() => {
    // Keys count from 0: this hides Aden's row, and the next line hides the column of 2023.
    sheet.rows.set('1', { hidden: true })
    sheet.cols.set('1', { hidden: true })
  })
  expect(read()).toMatchObject({ categories: ['Aden', 'Sanaa'], series: [{}, {}] })
  // The series of 2023 goes as a whole, while the one of 2024 loses only Aden's value and keeps 5.
  expect(read(true)).toMatchObject({ categories: ['Sanaa'], series: [{ name: '2024', values: [5] }] })
})

test('parts stay in their group when the row that names it is hidden', () => {
  const { book, sheet } = bookOf([
    ['Egypt', 'Nile', 'Cairo', 1],
    [null, null, 'Giza', 4],
    ['Oman', 'East', 'Sur', 6],
    [null, null, 'Sohar', 2],
    ['Iraq', null, null, 5],
  ])
  // This is the row of Sur, the only one in which Oman and East are written.
  sheet.rows.set('2', { hidden: true })
  const parts = { headings: '', labels: 'A1:C5', leftOut: '' }
  const def = { type: 'sunburst', title: '', range: 'A1:D5', visibleOnly: true, parts }
  const data = chartData(book, new Calc(book), sheet, def)!
  // Oman and East move to Sohar's row, the first of their group that is still seen. Without that,
  // Sohar would be counted to Egypt and Nile.
  expect(data.levels).toEqual([
    ['Egypt', '', 'Oman', 'Iraq'],
    ['Nile', '', 'East', ''],
    ['Cairo', 'Giza', 'Sohar', ''],
  ])
  // A name is carried down only within its outer group: Giza gets Nile, but Iraq doesn't get East.
  expect(carried(data.levels!)[1]).toEqual(['Nile', 'Nile', 'East', ''])
})

// Both series share the names in A1:A3, but the values of the second stand in rows 5 to 7, where
// nothing is hidden.
test('a hidden row shifts no values of a series that stands elsewhere', () => {
  const { book, sheet } = bookOf([['Aden', 1], ['Sanaa', 4], ['Taiz', 6], [], ['x', 2], ['y', 5], ['z', 7]])
  sheet.rows.set('1', { hidden: true })
  const series = ['B1:B3', 'B5:B7'].map(values => ({ values, categories: 'A1:A3' }))
  const def = { type: 'column', title: '', range: '', visibleOnly: true, series }
  // Sanaa's place is dropped from both series, so the second loses its 5. Judged by its own rows
  // it would keep 2, 5 and 7, and Taiz would show 5 instead of 7.
  expect(chartData(book, new Calc(book), sheet, def)).toMatchObject({
    categories: ['Aden', 'Taiz'],
    series: [{ values: [1, 6] }, { values: [2, 7] }],
  })
})

test.each(['', 'sales', 'Gone!A1:B2', '#REF!'])('"%s" names no data', range => {
  // Null, unlike the empty list of series that a range of names alone gives.
  expect(read([[1]], { range })).toBeNull()
})

// biome-ignore format: a case on a line
test.each<[string, Typed[][], string]>([
  ['countries', [['مصر', 1], ['France', -2]], 'map column bar waterfall area'],
  ['quarters', [['Q1', 1, 2], ['Q2', 3, 4]], 'line column stacked combo lineMarkers'],
  ['years', [['Year', 'a'], [2020, 1], [2021, 2]], 'line column pie doughnut scatter waterfall'],
])('recommends for %s', (_name, rows, kinds) => {
  // The kinds are joined in their order, so a change of rank fails as well as a missing kind.
  expect(recommendCharts(read(rows)).join(' ')).toBe(kinds)
})

test('a damaged definition keeps what is sound', () => {
  const damaged = { type: 'pie', title: 7, axisMin: Number.NaN, legend: 'left', labels: false }
  // A title that is no text becomes empty and a missing range is filled in, while the unusable
  // axis minimum and legend are dropped. `labels` stays although it is false.
  expect(cleanChart(damaged)).toEqual({ type: 'pie', title: '', range: '', labels: false })
})

test('a picture follows formulas, formats and the theme, and reads no cell after other edits', () => {
  const { book, sheet } = bookOf([
    [0.5, '=D1*2', null, 1],
    ['y', 3],
  ])
  const calc = new Calc(book)
  // Taken and bound before the method is replaced, so that the counting one below calls this and
  // not itself.
  const value = calc.value.bind(calc)
  let reads = 0
  calc.value = (...cell) => {
    reads++
    return value(...cell)
  }
  // Type, range and size are the same at each call, so another picture can only come from the
  // cells or the theme.
  const draw = () =>
    chartPicture({ type: 'column', title: '', range: 'A1:B2' }, sheet, calc, { w: 480, h: 288 })
  // The first two change D1, outside the chart's range, which reaches it through the formula in
  // B1: 7 makes that 14, and 9 makes it 18. The third keeps the value 0.5 and changes its format
  // alone; the last touches no cell.
  const changes = [
    () => put(book, sheet, [[7]], 0, 3),
    () => put(book, sheet, [[9]], 0, 3),
    () => put(book, sheet, [[{ v: 0.5, s: { fmt: '0%' } }]]),
    () => applyTheme({ ...DEFAULT_THEME, colors: COLOR_SCHEMES.at(-1)!.id }),
  ]
  for (const change of changes) {
    const before = draw()
    change()
    expect(draw()).not.toBe(before)
  }
  const before = draw()
  // Set back after the drawing above, which may read cells itself.
  reads = 0
  // J10 lies outside A1:B2 and no formula there uses it, so the kept picture must come back
  // without a single read.
  put(book, sheet, [[1]], 9, 9)
  expect(draw()).toBe(before)
  expect(reads).toBe(0)
  // The theme belongs to no workbook, so it would stay changed for the tests that follow.
  applyTheme(DEFAULT_THEME)
})

test('a sparkline over a sheet that is gone has no numbers', () => {
  const { book, sheet } = bookOf([[1, 'a', 3]])
  const read = (text: string) => sparkValues({ type: 'line', range: text }, sheet, new Calc(book))
  // The text and the empty D1 are skipped rather than read as zero. A whole row gives the same
  // numbers, and the sheet is found whatever the case of its name.
  expect(['A1:D1', "'sheet1'!1:1", 'Gone!A1:D1'].map(read)).toEqual([[1, 3], [1, 3], []])
})

test('a title that a cell says follows it until another one is typed', () => {
  const { book, sheet } = bookOf([['Year', 1]])
  const calc = new Calc(book)
  // `text` is what the cell said when the title was taken from it. While the chart's title still
  // equals it, the cell's present text is shown.
  const titleCell = { cells: `${sheet.name}!$A$1`, text: 'Year' }
  const drawn = (title: string) =>
    decodeURIComponent(
      chartPicture({ type: 'column', range: 'B1', title, titleCell }, sheet, calc, { w: 480, h: 288 })!,
    )
  // A1 is outside the chart's range, so the new title has to reach the picture without any change
  // of the data.
  put(book, sheet, [['Month']])
  // "Year" still equals the noted text and turns into "Month"; "Sales" differs from it and is
  // shown as typed.
  expect([drawn('Year').includes('Month'), drawn('Sales').includes('Sales')]).toEqual([true, true])
})
