// @vitest-environment happy-dom
import { expect, test } from 'vitest'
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
