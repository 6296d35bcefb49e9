/*
 * Checks address parsing and what the workbook's writes leave stored. A test that needs a book
 * makes its own, changes it through `Workbook` methods, and reads the result from the shared maps
 * or through `typedIn`. Clashes between two devices are staged in a single document: the state
 * they would leave is written straight into the maps and the order, past the methods that would
 * prevent it, and an ordinary change then has to mend it.
 */
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { bookOf, put, typedIn } from '../testing/books'
import { colIndex, colName, parseRange, rangeName } from './address'
import type { CellRange } from './records'
import { newSheetMap, Workbook } from './workbook'

const range = (text: string) => parseRange(text)!

test('column names go both ways', () => {
  // The pairs sit where names grow longer: 26 one-letter and 26 × 26 two-letter names put AAA at
  // 702.
  for (const [c, name] of [
    [0, 'A'],
    [25, 'Z'],
    [26, 'AA'],
    [701, 'ZZ'],
    [702, 'AAA'],
    [16_383, 'XFD'],
  ] as const) {
    expect(colName(c)).toBe(name)
    expect(colIndex(name.toLowerCase())).toBe(c)
  }
})

test.each([
  ['$b$3:d9', 'B3:D9'],
  ['D9:B3', 'B3:D9'],
  [' a1 ', 'A1'],
  ['B:B', 'B:B'],
  ['5:3', '3:5'],
  ['A1:XFD1048576', 'A:XFD'],
  ['Sheet1!A1', null],
  ['A1:B', null],
  ['AAAA1', null],
  ['A12345678', null],
])('parseRange reads %s as %s', (text, expected) => {
  const parsed = parseRange(text)
  expect(parsed && rangeName(parsed)).toBe(expected)
})

test('a cell stores its formula or its value, never both, and nothing when it is empty', () => {
  const { book, sheet } = bookOf()
  book.setCell(sheet, 0, 0, { v: 5, f: '=1', s: {} })
  expect(sheet.cell(0, 0)).toEqual({ f: '=1' })
  // False counts as content; only undefined, null and an empty text are dropped as values.
  book.setCell(sheet, 0, 0, { v: false })
  expect(sheet.cell(0, 0)).toEqual({ v: false })
  book.setCell(sheet, 0, 0, { v: '', s: {} })
  expect(sheet.cells.size).toBe(0)
})

test('styles are laid over, and whole columns reach one row past the used area', () => {
  const { book, sheet } = bookOf([[{ v: 1, s: { b: true, size: 12 } }]])
  // A false entry in the new style removes the old one, so `b` goes instead of being stored as
  // false.
  book.styleCells(sheet, range('A1'), { b: false, i: true })
  expect(sheet.cell(0, 0)?.s).toEqual({ size: 12, i: true })
  book.styleCells(sheet, range('A:A'), { i: true })
  expect([...sheet.cells.keys()]).toEqual(['0,0', '1,0'])
})

test('sizes are whole pixels, and an entry without a field goes', () => {
  const { book, sheet } = bookOf()
  // 1.2 rounds to 1 and is then raised to the smallest size, 2. Hiding keeps that width stored
  // while `colWidth` gives 0.
  book.setColWidth(sheet, [1], 1.2)
  book.setHidden(sheet, 'cols', [1], true)
  expect([sheet.cols.get('1'), sheet.colWidth(1)]).toEqual([{ w: 2, hidden: true }, 0])
  book.setHidden(sheet, 'cols', [1], false)
  book.setColWidth(sheet, [1], null)
  expect(sheet.cols.size).toBe(0)
})

test('merging keeps the first cell and the looks of the others', () => {
  const { book, sheet } = bookOf([[1, { v: 2, s: { b: true } }], [3]])
  book.merge(sheet, range('A1:B2'))
  expect(Object.fromEntries(sheet.cells.entries())).toEqual({ '0,0': { v: 1 }, '0,1': { s: { b: true } } })
  expect(sheet.mergeAt(1, 1)).toEqual(range('A1:B2'))
  // Merging a single cell only takes apart the area it lies in, as an area of one cell is never
  // stored.
  book.merge(sheet, range('B2'))
  expect(sheet.mergeList()).toEqual([])
})

test('a refused write is left out, a change of many cells as a whole', () => {
  const { book, sheet } = bookOf([[1, 2]])
  book.guard = (_sheet, _r, c) => c > 0
  book.updateCells(sheet, range('A1:B1'), () => ({ v: 9 }))
  expect(typedIn(sheet)).toEqual([[1, 9]])
  // The refused key comes second, yet 0,1 keeps its 9: the guard is asked about all the cells
  // before the first is written.
  expect(book.setCells({ sheet, keys: ['0,1', '0,0'], records: [{ v: 7 }, { v: 7 }] })).toBe(false)
  expect(typedIn(sheet)).toEqual([[1, 9]])
})

test('the order of sheets copes with ids that are there twice or without a sheet', () => {
  const { book } = bookOf()
  const [a] = book.sheets()
  const b = book.addSheet('B')
  book.order.push([a.id, 'x'])
  expect(book.sheets().map(sheet => sheet.id)).toEqual([a.id, b])
  // The order is first tidied from a, b, a, x to a, b; then a is taken out, and 99 is cut to the
  // end of what remains.
  book.moveSheet(a.id, 99)
  expect(book.order.toArray()).toEqual([b, a.id])
  book.moveSheet(a.id, -5)
  expect(book.order.toArray()).toEqual([a.id, b])
})

test('a copied sheet has objects of its own', () => {
  const { book, sheet } = bookOf([[1]])
  sheet.objects.set('o', { kind: 'picture', anchor: { r: 0, c: 0, dx: 0, dy: 0 }, w: 10, h: 10 })
  sheet.comments.set('0,0', { id: 'c', items: [], resolved: false })
  const copy = book.sheet(book.addSheet('Copy', 0, sheet))!
  expect(typedIn(copy)).toEqual([[1]])
  expect(copy.objects.size).toBe(1)
  expect(copy.objects.has('o')).toBe(false)
  expect(copy.peek('comments')?.size).toBe(0)
})

test('seeds are no steps; others undo one by one', () => {
  const book = new Workbook(new Y.Doc())
  book.ensureSheet('Sheet1')
  const [sheet] = book.sheets()
  expect(book.undo.canUndo()).toBe(false)
  put(book, sheet, [[1]])
  // Without this, both writes could join into one undo step, and undoing would empty the cell.
  book.undo.stopCapturing()
  put(book, sheet, [[2]])
  book.undo.undo()
  expect(typedIn(sheet)).toEqual([[1]])
  book.undo.redo()
  expect(typedIn(sheet)).toEqual([[2]])
})

test('merges made on two devices at once are mended by the next merge', () => {
  const { book, sheet } = bookOf()
  const span = ({ bottom, right }: CellRange) => ({ bottom, right })
  // Both areas hold B2. A1:B2 stays because it comes first in reading order, though it was stored
  // second.
  sheet.merges.set('1,1', span(range('B2:C3')))
  sheet.merges.set('0,0', span(range('A1:B2')))
  book.merge(sheet, range('E1:F1'))
  expect(sheet.mergeList()).toEqual([range('A1:B2'), range('E1:F1')])
})

test('sheets named alike on two devices are told apart by the next change of the order', () => {
  const { book } = bookOf()
  for (const id of ['a', 'b']) {
    book.sheetsMap.set(id, newSheetMap('ورقة2'))
    book.order.push([id])
  }
  // The sheet is last already; the move matters because it tidies the order and the names.
  book.moveSheet('b', 9)
  expect(book.sheets().map(sheet => sheet.name)).toEqual(['Sheet1', 'ورقة2', 'ورقة2 (2)'])
})
