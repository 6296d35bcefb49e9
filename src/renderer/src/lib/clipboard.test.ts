// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { cellsIn } from './clipboard'

const TABLE = '<table><tr><td>a</td><td>b</td></tr></table>'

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

test('cells bring the side that their table names', () => {
  const html = TABLE.replace('<td>b', '<td style="text-align:right">b')
  expect(cellsIn({ text: '', html })).toEqual([[{ text: 'a' }, { text: 'b', align: 'right' }]])
})
