import { expect, test } from 'vitest'
import { bookOf } from '../testing/books'
import type { ChartDef } from './records'
import { addSheetCopy } from './sheetCopy'

test('a chart of an opened file shows the cells of the copied sheet it lies on', () => {
  const { book, sheet } = bookOf([[1], [2]])
  const chart = (own: string) =>
    ({ type: 'line', range: `'${own}'!A1:A2,Other!A1`, series: [{ values: `'${own}'!A1:A2` }] }) as ChartDef
  const object = { kind: 'chart', anchor: { r: 0, c: 3, dx: 0, dy: 0 }, w: 300, h: 200 } as const
  sheet.objects.set('a', { ...object, chart: chart('Sheet1') })
  const copy = book.sheet(addSheetCopy(book, sheet, 'May (2)', 1))!
  expect([...copy.objects.values()].map(each => each.chart)).toEqual([chart('May (2)')])
  expect(sheet.objects.get('a')?.chart).toEqual(chart('Sheet1'))
})
