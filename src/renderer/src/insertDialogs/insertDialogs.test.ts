/*
 * Checks the parts of the insert dialogs that need no screen: formula rendering, symbol codes,
 * icon search and the chart grid. The tests call the functions directly with small literal inputs
 * and compare the answers. Those about charts follow the data: rows of a sheet become a grid,
 * copied cells are laid over it, and an edited table turns back into a spec in which untouched
 * numbers regain their exact values.
 */
import { expect, test } from 'vitest'
import { type ChartSpec, chartFromTable } from '../drawing'
import { latexToSvg } from '../drawing/latex'
import { parseXml } from '../office'
import { gridFromSheets, tableFromSpec, withCells, withExactValues } from './chartGrid'
import { findIcons, iconSvg } from './iconSet'
import { symbolOf } from './symbols'

const tex = String.raw

test.each([
  ['one letter', 'i'],
  ['signs of XML', tex`a < b \text{ \& "c" <d>}`],
  ['a matrix', tex`\begin{pmatrix} a & b \\ c & d \end{pmatrix}`],
  ['a numbered formula', tex`a = b \tag{1} \label{one}`],
])('an equation is a picture of its own: %s', (_name, latex) => {
  // This answer is dropped and the second one is checked, so a label that the typesetter
  // remembered from the first call would show as an error.
  latexToSvg(latex) // as the dialog does at every key
  const { svg, w, h, error } = latexToSvg(latex)
  // The text before the first > is the opening svg tag, so the size and style checks see the root
  // alone.
  const [root] = svg.split('>')
  expect([error, parseXml(svg).local, Math.min(w, h) >= 8]).toEqual([undefined, 'svg', true])
  expect(root).toContain(`width="${w}" height="${h}"`)
  expect(root).not.toContain('style')
  expect(svg).not.toContain('currentColor')
})

test.each([tex`\text{مساحة المربع} = س^2`, 'مساحة المربع=س^2', tex`x=\sqrt{\mathrm{مساحة المربع}}`])(
  'Arabic words stay one text: %s',
  latex => {
    expect(latexToSvg(latex).svg).toContain('>مساحة المربع</text>')
  },
)

test('letters are names in a formula, and a fault is told in the typesetter’s words', () => {
  // Each letter must fill a text element of its own; joined into one word, the two would not
  // match.
  expect(latexToSvg('2س ص').svg).toMatch(/>س<.*>ص</)
  // Three names by three scripts. Two of the names are a letter with a second character, which
  // must not be split off when a script follows.
  for (const name of ['س', 'هـ', 'سَ'])
    for (const script of ['^2', '_1', "'"])
      expect(latexToSvg(`جا ${name}${script}`).svg).toMatch(new RegExp(`>جا<.*>${name}<`))
  expect(latexToSvg(tex`\nothing`).error).toContain(tex`\nothing`)
  expect(latexToSvg(tex`\frac{a`).error).toBeTruthy()
})

// 10FFFF is the last code point and 110000 the first beyond it; d83d is half of a pair, and 5 has
// fewer than two digits.
test.each([
  ['e9', 'é'],
  ['10FFFF', '\u{10ffff}'],
  ['110000', null],
  ['d83d', null],
  ['5', null],
])('the symbol of the code %s', (code, symbol) => {
  expect(symbolOf(code)).toBe(symbol)
})

test('icons are found by a part of their name, and come as pictures in their colour', () => {
  expect(findIcons('  STAR ')).toContain('Star')
  expect(findIcons('home')).toContain('Home') // the search field suggests it
  // More than 120 names contain an "a", so the list is cut there. The query is matched as one
  // piece, and no name has a space in it.
  expect([findIcons('a').length, findIcons('arrow up')]).toEqual([120, []])
  const svg = iconSvg('Palette', '#123456')
  expect([svg.match(/xmlns=/g)?.length, svg.includes('currentColor')]).toEqual([1, false])
})

test('a chart takes a corner of the first sheet that has data', () => {
  const rows = (count: number) =>
    Array.from({ length: count }, () => new Array<string>(20).fill(String(count)))
  // The sheet of one row is passed over. The next has 100 rows of 20 cells and is cut to 41 by 9,
  // hence not whole.
  const corner = gridFromSheets([1, 100].map(count => ({ name: '', rows: rows(count) })))
  expect(corner).toEqual({ grid: new Array(41).fill(new Array(9).fill('100')), isWhole: false })
  expect(gridFromSheets([{ name: '', rows: rows(1) }])).toBeNull()
})

test('a chart takes the table of a sheet without the title over it and the empty column beside it', () => {
  const gridOf = (...rows: string[][]) => gridFromSheets([{ name: '', rows }])?.grid
  const table = [
    ['', 'Sum'],
    ['May', '5'],
  ]
  expect(gridOf(...table)).toEqual(table)
  // The filled columns are [1], [], [2] and [1, 2]. Only the last row has several, so the table
  // starts at column 1, and its top is the first row that reaches beyond that column: the one with
  // Sum.
  expect(gridOf(['', 'Budget'], [], ...table.map(row => ['', ...row]))).toEqual(table)
  // With a single column no row has a second filled cell, so the rows are kept as they are.
  expect(gridOf(['May'], ['June'])).toEqual([['May'], ['June']])
})

const rowsOf = (text: string) => text.split(', ').map(row => row.split(' '))
const SALES = rowsOf('Month Sum, May 5, June 7')
const CITIES = rowsOf('City People, Cairo 9, Oran 2')

// The numbers are the gaps. In the third case row 2, "June 7", has a figure and so continues its
// table, while row 3 holds names alone and begins another.
test.each<[string, string[][], number[]]>([
  ['over another', [...SALES, ...CITIES], [3]],
  ['over another behind a coloured row', [...SALES, ['', ''], ...CITIES], []],
  ['with a gap of its own', [...SALES, ...CITIES], [2, 3]],
  ['below lines of words', [...rowsOf('Company Acme, By Sara'), ...SALES], [2]],
  ['beside another', SALES.map((row, i) => [...row, '', ...CITIES[i]]), []],
])('a chart takes the first table of a sheet: one %s', (_name, rows, gaps) => {
  expect(gridFromSheets([{ name: '', rows, gaps }])).toEqual({ grid: SALES, isWhole: true })
})

// Pasting at row 1, column 0 keeps only the heading of the old grid. At row 2, column 1 the grid
// grows to 4 rows of 3, and new places without a cell are filled with empty texts.
test.each([
  [
    'in the corner they are the whole grid',
    0,
    0,
    [
      ['', '2'],
      ['3', '4'],
    ],
  ],
  [
    'at the first category they are all rows',
    1,
    0,
    [
      ['', 'S'],
      ['1', '2'],
      ['3', '4'],
    ],
  ],
  [
    'elsewhere the others stay',
    2,
    1,
    [
      ['', 'S', ''],
      ['a', '5', ''],
      ['b', '1', '2'],
      ['', '3', '4'],
    ],
  ],
])('copied cells in the data of a chart: %s', (_name, row, column, expected) => {
  const grid = [
    ['', 'S'],
    ['a', '5'],
    ['b', '6'],
  ]
  const cells = [
    ['1', '2'],
    ['3', '4'],
  ]
  expect(withCells(grid, row, column, cells)).toEqual(expected)
})

test('names pasted over those of a chart leave its figures', () => {
  const grid = [
    ['', 'S'],
    ['a', '5'],
    ['b', '6'],
  ]
  // One column pasted at the first category does not replace the rows, unlike the wider block
  // above.
  expect(withCells(grid, 1, 0, [['x'], ['y']])).toEqual([
    ['', 'S'],
    ['x', '5'],
    ['y', '6'],
  ])
})

test('the table of a chart shows its numbers without the errors of fractions, and keeps those that nobody changed', () => {
  const series = [{ name: 's', values: [0.6000000000000006, 79.62639010371107, null] }]
  const categories = ['a', 'b', 'c']
  const spec: ChartSpec = { kind: 'chart', type: 'column', title: '', categories, series }
  const table = tableFromSpec(spec)
  expect(table.map(row => row[1])).toEqual(['s', '0.6', '79.626390103711', ''])
  // The untouched 0.6 equals the old value rounded to 14 digits, so the exact one returns; 80
  // matches nothing old and stays.
  const changed = chartFromTable('column', '', table.with(2, ['b', '80']))
  expect(withExactValues(changed, spec).series[0].values).toEqual([0.6000000000000006, 80, null])
})
