/*
 * Cuts and copies blocks between two sheets of a small workbook and checks that the data table,
 * scenario and PivotTable there follow a cut, or that plain values arrive where the table cannot
 * come along. Each test builds its own workbook, and its pastes build on one another, so their
 * order matters.
 */
import { expect, test } from 'vitest'
import { bookOf, CALC } from '../testing/books'
import { parseRange } from './address'
import { copyRange, pasteClip } from './clipboard'
import type { Sheet, Workbook } from './workbook'

const range = (text: string) => parseRange(text)!
const paste = (book: Workbook, from: Sheet, cells: string, to: Sheet, at: string, cut = true) =>
  pasteClip(book, CALC, copyRange(from, CALC, range(cells), cut), to, range(at))

/** A data table in A3:B4 that doubles A1, a scenario of A1, and a PivotTable in D1:E2. */
function analysed() {
  // A1 is 5 and B1 doubles it. B3 points to B1, and A4 offers 3 in place of A1, so B4 shows 3 * 2
  // = 6.
  const { book, sheet } = bookOf([
    [5, '=A1*2', null, 'City', 'Sum'],
    [null, null, null, 'Total', 7],
    [null, '=B1'],
    [3, '=TABLE(,A1)'],
  ])
  book.setSheet(sheet.id, {
    dataTables: [{ range: range('A3:B4'), colInput: 'A1' }],
    scenarios: [{ name: 'high', cells: 'A1', values: ['9'] }],
  })
  const pivot = { source: 'G1:H9', name: 'p', rows: [0], cols: [], values: [], at: { r: 0, c: 3 } }
  book.transact(() => sheet.pivots.set('p', { ...pivot, out: range('D1:E2') }))
  const other = book.sheet(book.addSheet('Other'))!
  // Keeps the setup out of the undo step that the first paste opens.
  book.undo.stopCapturing()
  return { book, sheet, other }
}

test('what is worked out in cells goes along when they are cut and pasted, also to another sheet', () => {
  const { book, sheet, other } = analysed()
  paste(book, sheet, 'A1:B4', sheet, 'A11')
  // B4 went down ten rows to B14, which is row 13 and column 1 counted from zero.
  expect(CALC.value(sheet, 13, 1)).toBe(6)
  expect(sheet.field('scenarios')).toMatchObject([{ cells: 'A11' }])
  paste(book, sheet, 'A11:B14', other, 'C1')
  expect(CALC.value(other, 3, 3)).toBe(6)
  expect([sheet.field('scenarios'), sheet.field('dataTables')]).toEqual([undefined, undefined])
  expect(other.field('scenarios')).toMatchObject([{ cells: 'C1' }])

  // Starts a new undo step, so that the undo below takes back the PivotTable's move alone.
  book.undo.stopCapturing()
  paste(book, sheet, 'D1:E2', other, 'A9')
  expect(sheet.pivots.size).toBe(0)
  expect(other.pivots.get('p')).toMatchObject({
    source: "'Sheet1'!G1:H9",
    at: { r: 8, c: 0 },
    out: range('A9:B10'),
  })
  book.undo.undo()
  expect(sheet.pivots.get('p')).toMatchObject({ source: 'G1:H9', out: range('D1:E2') })
})

test('results of a data table that stays behind are taken elsewhere as values', () => {
  const { book, sheet, other } = analysed()
  paste(book, sheet, 'A3:B4', sheet, 'A11', false)
  // This is a cut, yet the input cell A1 lies outside the block and the target is another sheet,
  // so the table stays.
  paste(book, sheet, 'A3:B4', other, 'A1')
  expect([sheet.cell(11, 1), other.cell(1, 1)]).toEqual([{ v: 6 }, { v: 6 }])
})
