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
