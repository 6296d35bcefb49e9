/*
 * Checks that ranges over a list follow when records are added right below it. Each test builds a
 * small workbook, writes or pastes rows from the first row under the list, lets the growing
 * functions react, and compares the formulas, table, filter and chart ranges that result. The row
 * numbers passed to these calls count from 0, so 3 means row 4.
 */
import { expect, test } from 'vitest'
import { bookOf, CALC, put, typedIn } from '../testing/books'
import { parseRange, rangeName } from './address'
import { copyRange, pasteClip, pasteText } from './clipboard'
import { growOver, growTables } from './newRecords'
import { createTable } from './tableEdits'

const range = (name: string) => parseRange(name)!

function priceList() {
  const { book, sheet } = bookOf([
    ['item', 'price', 'share', 'so far', null, 'rank'],
    ['pen', 2, '=B2/SUM(B$2:B$3)', '=SUM(B$2:B2)', null, 1],
    ['ink', 6, '=B3/SUM(B$2:B$3)', '=SUM(B$2:B3)', null, 2],
  ])
  const id = createTable(book, sheet, range('A1:D3'), true)!
  const other = book.sheet(book.addSheet('Other'))!
  // One formula for each case: all records, only the first of them, all records beside a column
  // outside the table, and this sheet's own cells, which have nothing to do with the list.
  put(book, other, [
    ['=SUM(Sheet1!B2:B3)', '=SUM(Sheet1!B2:B2)', '=SUMPRODUCT(Sheet1!B2:B3,Sheet1!F2:F3)', '=SUM(B2:B3)'],
  ])
  sheet.objects.set('c', {
    kind: 'chart',
    anchor: { r: 0, c: 8 },
    w: 9,
    h: 9,
    chart: { type: 'column', range: 'A1:B3' },
  } as never)
  // Closes the undo step of the setup. Without it, the undo in a test could merge with the setup
  // and take the list away too.
  book.undo.stopCapturing()
  return { book, sheet, other, end: () => rangeName(sheet.tables.get(id)!.range) }
}
const BEFORE = [
  '=SUM(Sheet1!B2:B3)',
  '=SUM(Sheet1!B2:B2)',
  '=SUMPRODUCT(Sheet1!B2:B3,Sheet1!F2:F3)',
  '=SUM(B2:B3)',
]

test('what reads all records of a column reads those that are added at its end, until they are taken back', () => {
  const { book, sheet, other } = priceList()
  book.transact(() => {
    put(book, sheet, [['cap', 8]], 3)
    growTables(book, sheet, 3, 0)
  })
  // F lies outside the table, yet its range grows with B's, as SUMPRODUCT needs ranges of equal
  // size. B2:B2 covers one record of two and stays.
  expect(typedIn(other)[0]).toEqual([
    '=SUM(Sheet1!B2:B4)',
    BEFORE[1],
    '=SUMPRODUCT(Sheet1!B2:B4,Sheet1!F2:F4)',
    BEFORE[3],
  ])
  // B$2:B3 in row 3 also spans both old records, but as a running total it must stay; only the
  // shares get the new end, B$4.
  expect(typedIn(sheet).map(row => row.slice(2, 4))).toEqual([
    ['share', 'so far'],
    ['=B2/SUM(B$2:B$4)', '=SUM(B$2:B2)'],
    ['=B3/SUM(B$2:B$4)', '=SUM(B$2:B3)'],
    ['=B4/SUM(B$2:B$4)', '=SUM(B$2:B4)'],
  ])
  expect(sheet.objects.get('c')?.chart?.range).toBe('A1:B4')
  // The transaction made one step, so a single undo removes the typed record together with the
  // filled formulas and the widened ranges.
  book.undo.undo()
  expect(typedIn(other)[0]).toEqual(BEFORE)
  expect(typedIn(sheet)).toHaveLength(3)
})

test('a table takes in the records that are pasted under it, but not their total', () => {
  const { book, sheet, other, end } = priceList()
  // Rows 4 and 5 become records, while row 6 sums B2:B5 and stays outside, so the table ends at
  // D5.
  growOver(book, sheet, pasteText(book, sheet, 'cap\t8\nbag\t4\nall\t=SUM(B2:B5)', { r: 3, c: 0 }))
  expect([end(), typedIn(other)[0][0], typedIn(sheet)[4][3]]).toEqual([
    'A1:D5',
    '=SUM(Sheet1!B2:B5)',
    '=SUM(B$2:B5)',
  ])
  // A record pasted away from the table, at F9, must leave its range alone.
  const copied = copyRange(sheet, CALC, range('A2:D2'), false)
  growOver(book, sheet, pasteClip(book, CALC, copied, sheet, range('F9'))!)
  expect(end()).toBe('A1:D5')
})

test('records pasted under a list join its filter, the total below and the charts, but no other total does', () => {
  const { book, sheet } = bookOf([
    ['item', 'price'],
    ['pen', 2],
    ['ink', 6],
    [null],
    [null],
    [null],
    [null, '=SUM(B2:B3)'],
  ])
  const chart = { type: 'column', range: 'A1:B3', parts: { headings: 'A1:B1', labels: 'A1:A3', leftOut: '' } }
  const other = book.sheet(book.addSheet('Other'))!
  for (const [on, prefix] of [
    [sheet, ''],
    [other, 'Sheet1!'],
  ] as const) {
    const object = { kind: 'chart', anchor: { r: 0, c: 8 }, w: 9, h: 9 }
    on.objects.set('c', { ...object, chart: { ...chart, range: `${prefix}A1:B3` } } as never)
  }
  const paste = (text: string, r: number) =>
    growOver(book, sheet, pasteText(book, sheet, text, { r, c: 0 }), true)
  const charts = () => [sheet, other].map(on => on.objects.get('c')?.chart?.range)
  paste('cap\t8\nbag\t4', 3)
  expect([typedIn(sheet)[6][1], ...charts()]).toEqual(['=SUM(B2:B5)', 'A1:B5', 'Sheet1!A1:B5'])
  expect(sheet.objects.get('c')?.chart?.parts?.labels).toBe('A1:A5')

  // Empties the old total in B7, so that the only total in the next paste is the one it brings.
  book.setCell(sheet, 6, 1, {})
  book.setSheet(sheet.id, { filter: { range: range('A1:B5'), criteria: {} } })
  paste('pad\t1\nall\t=SUM(B2:B6)', 5)
  expect([rangeName(sheet.field('filter')!.range), ...charts()]).toEqual(['A1:B6', 'A1:B6', 'Sheet1!A1:B6'])
})
