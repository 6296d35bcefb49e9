// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { apart, cellsIn, dropHidden, parseHtml } from './clipboard'

const TABLE = '<table><tr><td>a</td><td>b</td></tr></table>'

// The style element is dropped before the texts are compared, so it does not count as other words.
// Where there is HTML, the tabs of the plain text are never used as a fallback. The line break at
// the end makes no third row.
test.each([
  ['a table', 'a\tb', `<style>td {}</style>\n${TABLE}`, [['a', 'b']]],
  ['a table among other words', 'x a\tb', `<p>x</p>${TABLE}`, null],
  ['a single cell', 'a', '<table><tr><td>a</td></tr></table>', null],
  [
    'plain text with tabs',
    'a\tb\r\nc\td\r\n',
    '',
    [
      ['a', 'b'],
      ['c', 'd'],
    ],
  ],
  ['a line with a tab from a document', 'a\tb', '<p>a\tb</p>', null],
])('cells copied: %s', (_name, text, html, expected) => {
  expect(cellsIn({ text, html })?.map(row => row.map(cell => cell.text)) ?? null).toEqual(expected)
})

const PICTURE = '<img src="data:image/png;base64,AAAA">'

// A table of one cell and a picture with a mere address are no objects, so their words stay whole.
// One object without words gives null too, as there is nothing to part.
test.each([
  ['a picture with its caption', `<p>${PICTURE}</p><p>Figure 1</p>`, ['<img', 'Figure 1']],
  ['two pictures in a line', `<p>${PICTURE}${PICTURE}</p><p>a</p>`, ['<img', '<img', 'a']],
  ['a table with its caption', `<p>Table 1</p>${TABLE}`, ['<table', 'Table 1']],
  ['two tables', TABLE + TABLE, ['<table', '<table', undefined]],
  ['words in a frame', '<table><tr><td>a</td></tr></table><p>b</p>', null],
  ['a picture that is only named', '<p><img src="https://example.org/a.png">b</p>', null],
  ['a picture alone', PICTURE, null],
])('what was copied with words comes apart: %s', (_name, html, expected) => {
  // Without the mark of this program's own texts, the same content is left together.
  expect(apart({ text: '', html })).toBeNull() // of a web page
  const parts = apart({ text: '', html: `<div data-pm-slice="0 0 []">${html}</div>` })
  // The start of each object's tag, then the remaining words; undefined where none remain, as with
  // two tables.
  const found = parts && [...parts.objects.map(object => object.html.match(/^<\w+/)?.[0]), parts.words?.text]
  expect(found).toEqual(expected)
})

test.each([
  ['table', '<td style="text-align:right">b'],
  ['paragraph', '<td><p style="text-align:right">b</p>'],
])('cells bring the side that their %s names', (_name, cell) => {
  // The cell's own style is asked first, then that of its first paragraph.
  const html = TABLE.replace('<td>b', cell)
  expect(cellsIn({ text: '', html })).toEqual([[{ text: 'a' }, { text: 'b', align: 'right' }]])
})

// The mark decides the sign put between the two paragraphs. The second cell is needed because a
// single one would give null.
test.each([
  ['a text', 'data-pm-slice="0 0 []"', 'one\ntwo'],
  ['a web page', '', 'one two'],
])('the lines of a cell from %s', (_name, mark, expected) => {
  const html = `<table ${mark}><tr><td><p>one</p><p>two</p></td><td>b</td></tr></table>`
  expect(cellsIn({ text: '', html })?.[0][0].text).toBe(expected)
})

// The note's number is removed. "−6" has a raised form for each sign and becomes ⁻⁶; "er" has none
// and stays as plain letters.
test('what stands raised behind a number is none of its digits', () => {
  const html =
    '<table><tr><td>1465<sup data-note-ref="n">3</sup></td><td>10<sup>−6</sup></td><td>1<sup>er</sup></td></tr></table>'
  expect(cellsIn({ text: '', html })?.[0].map(({ text }) => text)).toEqual(['1465', '10⁻⁶', '1er'])
})

test('a heading over several columns says so', () => {
  const html = '<table><tr><td colspan="2">Visits</td></tr><tr><td>a</td><td>b</td></tr></table>'
  // The merged cell fills two places of the grid, but only the first carries its text and width.
  expect(cellsIn({ text: '', html })?.[0]).toEqual([{ text: 'Visits', cols: 2 }, { text: '' }])
})

test('columns and rows that the sheet hides are left out, and merged cells reach over what is seen of them', () => {
  // The second col spans two, so columns 1 and 2 are hidden. "c" covers 0 to 2, of which one is
  // seen: its span falls from 3 to 1, and "d" comes right behind it.
  const html = `<table><colgroup><col><col span="2" style="display:none"><col></colgroup>
    <tr><td>a</td><td colspan="2">secret</td><td>b</td></tr>
    <tr style="display:none"><td>x</td><td>x</td><td>x</td><td>x</td></tr>
    <tr><td colspan="3">c</td><td>d</td></tr></table>`
  expect(cellsIn({ text: '', html })?.map(row => row.map(cell => cell.text))).toEqual([
    ['a', 'b'],
    ['c', 'd'],
  ])
})

test('a merged cell ends with the same row when hidden ones under its first are left out', () => {
  // Removing the hidden row takes the span of "a" from 3 to 2. Left at 3, it would reach into the
  // last row and push "b" out of the first column.
  const html = `<table><tr><td rowspan="3">a</td><td>1</td></tr><tr style="display:none"><td>2</td></tr>
    <tr><td>3</td></tr><tr><td>b</td><td>4</td></tr></table>`
  expect(cellsIn({ text: '', html })?.map(row => row.map(cell => cell.text))).toEqual([
    ['a', '1'],
    ['', '3'],
    ['b', '4'],
  ])
})

test('a merged cell that begins in hidden rows begins below them, and nothing else of these comes along', () => {
  const hidden = '<tr style="display:none">'
  // "North" moves down twice, its span falling from 4 to 2, and "x" once, from 2 to 1. Each is
  // inserted before the next cell that belongs to the row below, which gives x, North, 3.
  const html = `<table><tr><td>a</td><td>b</td><td>c</td></tr>
    ${hidden}<td>secret</td><td rowspan="4">North</td><td>secret</td></tr>
    ${hidden}<td rowspan="2">x</td><td>secret</td></tr>
    <tr><td>3</td></tr><tr><td>4</td><td>5</td></tr></table>`
  expect(cellsIn({ text: '', html })?.map(row => row.map(cell => cell.text))).toEqual([
    ['a', 'b', 'c'],
    ['x', 'North', '3'],
    ['4', '', '5'],
  ])
})

test('a table in a cell keeps its columns where the one around it has hidden ones', () => {
  const { body } =
    parseHtml(`<table><colgroup><col><col style="display:none"><col></colgroup><tr><td>a</td><td>secret</td>
    <td>b<table><tr><td>c</td><td>d</td></tr></table></td></tr></table>`)
  // Only the outer table's own cols and rows are looked at; otherwise "d", also in a second
  // column, would go with "secret".
  dropHidden(body.querySelector('table')!)
  expect(body.textContent.replace(/\s/g, '')).toBe('abcd')
})
