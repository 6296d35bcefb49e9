/*
 * Checks when clipOfText turns neighbouring tabbed lines into a table and when they stay
 * paragraphs, and how uneven rows and right-to-left tabs come out.
 */
import { expect, test } from 'vitest'
import { TAB_TO_LEFT } from './cells'
import { clipOfText } from './copiedTables'

const htmlOfTables = (text: string) => clipOfText(text).html

test('neighbouring lines with tabs are a table, a single one is none', () => {
  expect(htmlOfTables('Name\tDate\nWords')).toBeNull()
  // The first row is one cell short of the widest and is filled up.
  expect(htmlOfTables('Prices\nItem\tPrice\nA < B\t2\t!\nEnd')).toBe(
    '<p dir="auto">Prices</p><table dir="ltr"><tbody><tr><td>Item</td><td>Price</td><td></td></tr>' +
      '<tr><td>A &lt; B</td><td>2</td><td>!</td></tr></tbody></table><p dir="auto">End</p>',
  )
  // One marked tab turns the whole table; the range would be reordered there, so its cell gets a
  // direction of its own.
  expect(clipOfText(`Test${TAB_TO_LEFT}Range\nWBC${TAB_TO_LEFT}4.0 – 11.0`)).toEqual({
    text: 'Test\tRange\nWBC\t4.0 – 11.0',
    html:
      '<table dir="rtl"><tbody><tr><td>Test</td><td>Range</td></tr>' +
      '<tr><td>WBC</td><td><p dir="ltr">4.0 – 11.0</p></td></tr></tbody></table>',
  })
})

test('numbered clauses are paragraphs, also beside a table, and numbered rows are none', () => {
  const tagsOf = (...lines: string[]) =>
    htmlOfTables(lines.join('\n'))
      ?.match(/<(?:p|tr)\b/g)
      ?.join('')
  const clauses = ['2.1\tThe rent is due each month.', '(b)\tWater']
  expect(tagsOf(...clauses)).toBeUndefined()
  // Without Fees, which has no tab, all four lines would form one table.
  expect(tagsOf(...clauses, 'Fees', 'First\t450', 'Second\t300')).toBe('<p<p<p<tr<tr')
  for (const sign of ['', '.', ')']) {
    const rows = [`1${sign}\tSupply and install the main pump`, `2${sign}\tDrain plug`]
    // The heading is no item, which keeps the run a table even where 1. and 1) look like clauses.
    expect(tagsOf('No.\tDescription', ...rows)).toBe('<tr<tr<tr')
  }
})
