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

test('numbered clauses around a table are paragraphs, numbered rows are not', () => {
  const tagsOf = (text: string) =>
    htmlOfTables(text)
      ?.match(/<(?:p|tr)\b/g)
      ?.join('')
  const [clause, row] = ['2.1\tThe rent is due each month.', 'First\t450']
  expect(tagsOf([clause, row, row, '(b)\tWater'].join('\n'))).toBe('<p<tr<tr<p')
  expect(tagsOf([clause, '2.2\tIt is paid in advance, by cheque.'].join('\n'))).toBeUndefined()
  expect(tagsOf('No.\tItem\n1\tGasket set\n2\tDrain plug')).toBe('<tr<tr<tr')
})
