// @vitest-environment happy-dom

import { expect, test } from 'vitest'
import type { QuerySteps } from '../model/records'
import { cleanQueries } from './clean'
import { bookSheetRows, readDelimited, readHtmlTables, readJson } from './readers'
import { applySteps } from './steps'
import { tableRows } from './titleRows'

/**
 * Cells are joined by a bar and rows by a space, so a row of two empty cells reads as a lone bar,
 * and an empty row at the end shows only as a trailing space.
 */
const lines = (rows: string[][]) => rows.map(row => row.join('|')).join(' ')

// Titles are gathered from all records in the order they first appear. The 5 is no record, so it
// still gets a row, but with both cells empty. Without a list, the record itself becomes the only
// row, and a nested object is written as JSON text.
test.each([
  ['records with different members', '[{"a":1},{"b":null,"a":true},5]', 'a|b 1| true| |'],
  ['the first list of a record', '{"n":1,"rows":[[1,[2]],["x"]]}', '1|[2] x'],
  ['a record without a list', '{"constructor":{"b":1}}', 'constructor {"b":1}'],
])('readJson reads %s', (_name, text, expected) => {
  expect(lines(readJson(text))).toBe(expected)
})

// The first text parses but holds no list, the second does not parse. They fail at different
// places in readJson, and the two messages share only the words tested here.
test.each(['5', '{"a":'])('readJson refuses %s with a sentence', text => {
  expect(() => readJson(text)).toThrow('بيانات JSON')
})

// A semicolon that splits one line loses to a comma that splits both, a quoted one splits nothing,
// and a title line above the table does not decide. In the third case 0,35 shows that the comma is
// decimal, so 3,500 becomes 3.500 and not three and a half thousand.
test.each([
  ['a;b,c\n1,2\n', 'a;b|c 1|2'],
  ['\ufeffa;b;c,d\r\n"1;";2', 'a|b|c,d 1;|2'],
  ['a;b\n3,500;0,35\n8.58;1,25\n0,35;3,500', 'a|b 3.500|0.35 8.58|1.25 0.35|3.500'],
  ['Account, 2026\na;b;c\nx;"y,\nz, z";1,5', 'Account, 2026 a|b|c x|y,\nz, z|1.5'],
  ['List\nof, two', 'List of| two'],
])('readDelimited finds the separator of %j', (text, expected) => {
  expect(lines(readDelimited(text).rows)).toBe(expected)
})

test('the tables of a page keep their cells under their titles', () => {
  const table = (...rows: string[]) => `<table>${rows.map(row => `<tr>${row}</tr>`).join('')}</table>`
  // The one-row table is dropped, so `first` is the second table of the page.
  const [first, second] = readHtmlTables(
    table('<td>one</td><td>row</td>') +
      table(
        '<th>a</th><th>b</th>',
        '<td rowspan="2"> x\n y </td><td>1<br>2</td>',
        '<td>3<style>p{}</style><sup>1</sup></td>',
      ) +
      table('<td colspan="50">wide</td>', '<td>z</td>'),
  )
  // The cell with a rowspan leaves an empty text in the row below, which keeps 3 under b. The
  // style element's text is gone, and the line break became a space.
  expect(lines(first.rows)).toBe('a|b x y|1 2 |3¹')
  // A colspan of 50 is cut to the 20 of MOST_SPANNED.
  expect(second.rows[0]).toHaveLength(20)
})

test('a sheet gives stored values, dates as dates, and refuses to span the whole grid', () => {
  // Keys count from zero, so these cells make two rows of three columns, the first row and column
  // empty. The percent format is no date format, so 0.5 stays as stored.
  const cells = { '1,1': { v: 46245, s: { fmt: 'd/m/yy' } }, '1,2': { v: 0.5, s: { fmt: '0%' } } }
  expect(lines(bookSheetRows({ cells }))).toBe('|| |2026-08-11|0.5')
  // A single cell in the far corner would span the whole grid; needSize throws before the rows are
  // made.
  expect(() => bookSheetRows({ cells: { '1048575,16383': { v: 1 } } })).toThrow(/أكبر|أكثر/)
})

/**
 * The last row is shorter than the headings, one number is missing, one is written in Arabic-Indic
 * digits, and the row of 10 and b stands twice.
 */
const ROWS = [['n', 'w'], ['10', 'b'], ['9', 'B'], ['1,000', 'a'], ['', 'c'], ['10', 'b'], ['١٢']]

// An empty number passes neither comparison and sorts last even in descending order. The last case
// names a method that every object inherits, which must not pass for a test: only the headings
// remain.
test.each<[string, QuerySteps, string]>([
  ['compares numbers as numbers', { filters: [{ col: 0, op: 'gt', value: '10' }], cols: [0] }, 'n 1,000 ١٢'],
  ['reads a decimal comma', { filters: [{ col: 0, op: 'gt', value: '9,5' }], cols: [0] }, 'n 10 1,000 10 ١٢'],
  ['orders no words among numbers', { filters: [{ col: 1, op: 'gt', value: '0' }], cols: [1] }, 'w'],
  ['orders words', { filters: [{ col: 1, op: 'gt', value: 'a' }], dedupe: true, cols: [1] }, 'w b c'],
  [
    'ignores case, but not in duplicates',
    { filters: [{ col: 1, op: 'eq', value: 'B' }], dedupe: true },
    'n|w 10|b 9|B',
  ],
  ['sorts by value', { sort: { col: 0, desc: true }, cols: [0] }, 'n 1,000 ١٢ 10 10 9 '],
  ['keeps no row for an unknown test', { filters: [{ col: 0, op: 'toString' as 'eq', value: '' }] }, 'n|w'],
])('applySteps %s', (_name, steps, expected) => {
  expect(lines(applySteps(ROWS, true, steps))).toBe(expected)
})

// In each list the middle day has a number above 12, which tells the order of day and month. With
// 15/10 the first entry is 1 November, with 10/15 it is 11/1, the same day. Only it and 2 January
// 2027 come after 20 October.
test.each([
  [['01.11.2026', '15.10.2026', '02.01.2027'], '20.10.2026'],
  [['1/11/2026', '15/10/2026', '2/1/2027'], '20/10/2026'],
  [['11/1/2026', '10/15/2026', '1/2/2027'], '10/20/2026'],
])('the days %s are sorted and compared by time', (days, after) => {
  const rows = [['day'], ...days.map(day => [day])]
  const steps: QuerySteps = { filters: [{ col: 0, op: 'gt', value: after }], sort: { col: 0, desc: true } }
  expect(applySteps(rows, true, steps)).toEqual([['day'], [days[2]], [days[0]]])
})

// Up to the 12th, no date here tells day from month, so the order comes from the decimal commas of
// the sums and must be handed to applySteps. Read month first, 03/08 would sort before 05/07.
test.each(['12', '13'])('a statement up to the %sth is shaped by the days as it writes them', last => {
  const { rows, order } = readDelimited(`Day;Sum\n${last}/07/2026;1.250,5\n05/07/2026;7,5\n03/08/2026;9`)
  const shaped = (steps: QuerySteps) => lines(applySteps(rows, true, { ...steps, cols: [0] }, order))
  const day = (op: 'eq' | 'contains' | 'gt', value: string) => ({ filters: [{ col: 0, op, value }] })
  expect(shaped(day('eq', '05/07/2026'))).toBe('Day 05/07/2026')
  expect(shaped(day('contains', '/07/2026'))).toBe(`Day ${last}/07/2026 05/07/2026`)
  expect(shaped(day('gt', '06/07/2026'))).toBe(`Day ${last}/07/2026 03/08/2026`)
  expect(shaped({ sort: { col: 0 } })).toBe(`Day 05/07/2026 ${last}/07/2026 03/08/2026`)
})

test.each([
  ['an account over shorter lines', 'Account:;DE12\nFrom:;1.1.2026\n\nDay;Text;Sum\n2.1.2026;a;5\n;;6', 3],
  ['an account beside empty fields', 'Bank,,\nDay,Text,Sum\n2/1/2026,a,5', 1],
  ['weights', '7A;;\nWeight;40%;60%\nName;Test 1;Test 2\nAli;5;6\nMona;7;8', 2],
  ['nothing but records', 'a;;\nb;c;d\ne;f;g', 0],
  ['headings that name few columns', 'Name;;\nAli;Cairo;5\nMona;Giza;6', 0],
])('a query begins at its headings, below %s', (_name, text, above) => {
  // `above` counts the rows dropped before the headings, blank lines included: the first case has
  // two lines of account and one blank.
  const { rows } = readDelimited(text)
  expect(tableRows(rows, { header: true, skipsTitles: true })).toEqual(rows.slice(above))
  // Without skipsTitles the very same array comes back, not a copy.
  expect(tableRows(rows, { header: true })).toBe(rows)
  // applySteps fills short rows up to the widest, here three columns.
  expect(applySteps(rows, false, {}).every(row => row.length === 3)).toBe(true)
})

test('blank lines are no records', () => {
  const { rows } = readDelimited('Code;Price\n001;1,50\n\n;\n002;2,50\n\n')
  expect(lines(tableRows(rows, { header: true, skipsTitles: true }))).toBe('Code|Price 001|1.50 002|2.50')
  // A table that is nothing but one empty row keeps it.
  expect(tableRows([['']], { header: true, skipsTitles: true })).toEqual([['']])
})

test('damaged queries are made whole, and a block that leaves the sheet is forgotten', () => {
  const target = { sheetId: '#0', r: 5, c: 0 }
  const bare = { name: '', kind: 'csv', source: {}, header: false, steps: {} }
  // Entries that are null or of an unknown kind vanish, while bad steps and a numeric path are
  // only left out. A block of 1e9 rows loses its size but keeps its place at row 5.
  expect(
    cleanQueries({
      none: null,
      odd: { kind: 'sql' },
      bare: { kind: 'csv', steps: { filters: [null, 3], cols: [-1], sort: 7 } },
      wide: { kind: 'csv', source: { path: 1 }, target: { ...target, rows: 1e9, cols: 2 } },
    }),
  ).toEqual({ bare: { ...bare, target: { sheetId: '', r: 0, c: 0 } }, wide: { ...bare, target } })
})
