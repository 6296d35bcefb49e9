// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { copyRange, pasteText } from '../../model/clipboard'
import { bookOf, CALC, typedIn } from '../../testing/books'
import { htmlTableToText } from './webTable'

test.each([
  ['no table', '<p>a</p>', null],
  ['blanks and breaks', '<table><tr><th> a\n b <td>c<br>d</table>', 'a b\tc d'],
  ['a cell over columns', '<table><tr><td colspan=2>a<td>b<tr><td>c<td>d<td>e</table>', 'a\t\tb\nc\td\te'],
  ['a cell over rows', '<table><tr><td rowspan=2>a<td>b<tr><td>c<tr><td>d</table>', 'a\tb\n\tc\nd'],
  ['a quote that opens no field', '<table><tr><td>"a<td>b</table>', '"""a"\tb'],
])('htmlTableToText: %s', (_name, html, text) => {
  expect(htmlTableToText(html)).toBe(text)
})

test('what is copied to another workbook stays the same value', () => {
  const cells = [
    ['0501234567', '=x', '"12" <b>', 'two\nlines 2', 'نص', 6_221_031_490_123, 1 / 3, true, 'TRUE'],
  ]
  const { sheet } = bookOf(cells.map(row => row.map(v => ({ v }))))
  const { html } = copyRange(sheet, CALC, { top: 0, left: 0, bottom: 0, right: 8 }, false)
  const other = bookOf([])
  pasteText(other.book, other.sheet, htmlTableToText(html)!, { r: 0, c: 0 })
  expect(typedIn(other.sheet)).toEqual([cells[0].with(6, 0.333333333333333)])
})
