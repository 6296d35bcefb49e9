import { expect, test } from 'vitest'
import { htmlOfTables } from './copiedTables'

test('neighbouring lines with tabs are a table, a single one is none', () => {
  expect(htmlOfTables('Name\tDate\nWords')).toBeNull()
  expect(htmlOfTables('Prices\nItem\tPrice\nA < B\t2\t!\nEnd')).toBe(
    '<p dir="auto">Prices</p><table dir="ltr"><tbody><tr><td>Item</td><td>Price</td><td></td></tr>' +
      '<tr><td>A &lt; B</td><td>2</td><td>!</td></tr></tbody></table><p dir="auto">End</p>',
  )
  expect(htmlOfTables('الصنف\tالسعر\nقلم\t2')).toContain('dir="rtl"')
})

test('numbered clauses are paragraphs, also beside a table, and numbered rows are none', () => {
  const tagsOf = (...lines: string[]) =>
    htmlOfTables(lines.join('\n'))
      ?.match(/<(?:p|tr)\b/g)
      ?.join('')
  const clauses = ['2.1\tThe rent is due each month.', '(b)\tWater']
  expect(tagsOf(...clauses)).toBeUndefined()
  expect(tagsOf(...clauses, 'Fees', 'First\t450', 'Second\t300')).toBe('<p<p<p<tr<tr')
  for (const sign of ['', '.', ')']) {
    const rows = [`1${sign}\tSupply and install the main pump`, `2${sign}\tDrain plug`]
    expect(tagsOf('No.\tDescription', ...rows)).toBe('<tr<tr<tr')
  }
})
