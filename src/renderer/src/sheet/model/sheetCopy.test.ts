/*
 * Copies a sheet of a small workbook and checks that charts, formulas, tables, validations and
 * names on the copy refer to the copy. What points to other sheets has to stay as it was, and so
 * does the source sheet. The last test deletes the copy and undoes that, to see that its names
 * share its fate.
 */
import { expect, test } from 'vitest'
import { bookOf } from '../testing/books'
import { deleteSheet } from './lists/sheetRuns'
import { findName, namesOf, setNames } from './names'
import type { ChartDef } from './records'
import { addSheetCopy } from './sheetCopy'

test('a chart of an opened file shows the cells of the copied sheet it lies on', () => {
  const { book, sheet } = bookOf([[1], [2]])
  // Builds both the input and the expected result, so only the part that names the own sheet may
  // differ; Other!A1 must come through unchanged.
  const chart = (own: string) =>
    ({ type: 'line', range: `'${own}'!A1:A2,Other!A1`, series: [{ values: `'${own}'!A1:A2` }] }) as ChartDef
  const object = { kind: 'chart', anchor: { r: 0, c: 3, dx: 0, dy: 0 }, w: 300, h: 200 } as const
  sheet.objects.set('a', { ...object, chart: chart('Sheet1') })
  const copy = book.sheet(addSheetCopy(book, sheet, 'May (2)', 1))!
  expect([...copy.objects.values()].map(each => each.chart)).toEqual([chart('May (2)')])
  expect(sheet.objects.get('a')?.chart).toEqual(chart('Sheet1'))
})

test('what speaks of its own sheet, or of a table there, speaks of the copy on it', () => {
  const { book, sheet } = bookOf([['Qty', '=SUM(Sheet1!A2:A3)', '=SUM(Stock[Qty])'], [1], [2]])
  sheet.tables.set('t', {
    name: 'Stock',
    range: { top: 0, left: 0, bottom: 2, right: 0 },
    style: 'green',
    header: true,
    totals: false,
    banded: true,
  })
  sheet.sparks.set('0,3', { type: 'line', range: 'Sheet1!A2:A3' })
  const list = {
    type: 'list',
    a: '=Sheet1!$A$2:$A$3',
    range: { top: 0, left: 4, bottom: 0, right: 4 },
  } as const
  book.setSheet(sheet.id, { validations: [list] })
  const anchor = { r: 0, c: 6, dx: 0, dy: 0 }
  // The filter holds the table's id, not its name, so it has to be pointed at the id that the
  // copied table gets.
  sheet.objects.set('s', { kind: 'slicer', anchor, w: 90, h: 90, filter: { table: 't', col: 0 } })
  const copy = book.sheet(addSheetCopy(book, sheet, 'My copy', 1))!
  const [[id]] = [...copy.tables.entries()]
  // Table names are unique in the workbook: Stock stays with the source, and the copied table
  // takes the next free name, Table1.
  expect([copy.cell(0, 1)?.f, copy.cell(0, 2)?.f]).toEqual(["=SUM('My copy'!A2:A3)", '=SUM(Table1[Qty])'])
  expect(copy.sparks.get('0,3')?.range).toBe("'My copy'!A2:A3")
  expect(copy.field('validations')).toMatchObject([{ a: "='My copy'!$A$2:$A$3" }])
  expect([...copy.objects.values()]).toMatchObject([{ filter: { table: id } }])
  expect(sheet.cell(0, 1)?.f).toBe('=SUM(Sheet1!A2:A3)')
})

test('a name for a cell of the copied sheet means the cell of the copy there', () => {
  const { book, sheet } = bookOf([[0.05, '=A1*Rate*Other*Fee']])
  const other = book.addSheet('Prices')
  // On the source sheet the scoped fee hides the workbook's Fee, so the copy must get =Prices!$C$1
  // and not =Variant!$B$2.
  setNames(book, {
    Rate: { ref: '=Sheet1!$A$1' },
    Other: { ref: '=Prices!$A$1' },
    Fee: { ref: '=Sheet1!$B$2' },
    [`fee@${sheet.id}`]: { ref: '=Prices!$C$1', scope: sheet.id },
  })
  const id = addSheetCopy(book, sheet, 'Variant', 1)
  const means = (name: string, on: string) => findName(book, name, on)?.ref
  expect(['rate', 'other', 'fee'].map(name => means(name, id))).toEqual([
    '=Variant!$A$1',
    '=Prices!$A$1',
    '=Prices!$C$1',
  ])
  expect([sheet.id, other].map(on => means('Rate', on))).toEqual(['=Sheet1!$A$1', '=Sheet1!$A$1'])
})

test('the names that a copy got go with it, and come back with it', () => {
  const { book, sheet } = bookOf([[0.05]])
  setNames(book, { Rate: { ref: '=Sheet1!$A$1' } })
  const copy = book.sheet(addSheetCopy(book, sheet, 'Variant', 1))!
  const all = namesOf(book)
  // Ends the current undo step; otherwise the undo below could take back the copying together with
  // the deletion.
  book.undo.stopCapturing()
  deleteSheet(book, copy)
  expect(namesOf(book)).toEqual({ Rate: { ref: '=Sheet1!$A$1' } })
  book.undo.undo()
  expect(namesOf(book)).toEqual(all)
})
