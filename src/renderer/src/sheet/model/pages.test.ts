/*
 * Checks which cells of a sheet print, where its pages begin and what their headers say. Small
 * workbooks go through `printArea` or `pagesOf` together with a `Calc`, which supplies formula
 * results and spills. Several tests keep editing one sheet and ask again through the same `Calc`,
 * so their order matters: each expected range builds on the edits before it. The header tests need
 * no sheet.
 */
import { expect, test } from 'vitest'
import { Calc } from '../calc'
import { bookOf } from '../testing/books'
import { parseRange, rangeName } from './address'
import { fillCodes, hasHF, hfOf, partsFor, toExcelHF } from './headerFooter'
import { pagesOf, printArea } from './pages'
import { printableSize } from './paper'
import type { SheetPageSetup } from './records'

const range = (text: string) => parseRange(text)!

/**
 * The fixed area makes the division independent of the single filled cell. `page` is spread last,
 * so an area in it would win.
 */
function divided(page: SheetPageSetup, area = 'A1:T100') {
  const { book, sheet } = bookOf([[1]])
  book.setSheet(sheet.id, { page: { area: range(area), ...page } })
  return pagesOf(sheet, new Calc(book))!
}

test('what prints reaches over spilled cells, merged areas and objects, and whole columns end there', () => {
  const { book, sheet } = bookOf()
  const calc = new Calc(book)
  const area = () => rangeName(printArea(sheet, calc)!)
  expect(printArea(sheet, calc)).toBeNull()
  // From column E, 144 px cover two columns of 72, up to F. The height of 23 is one pixel more
  // than row 31 holds, so row 32 counts too.
  sheet.objects.set('o', { kind: 'picture', anchor: { r: 30, c: 4, dx: 0, dy: 0 }, w: 144, h: 23 })
  expect(area()).toBe('A1:F32')
  sheet.sparks.set('2,6', { type: 'line', range: 'A1:F1' })
  expect(area()).toBe('A1:G32')
  book.setCell(sheet, 1, 0, { f: '=SEQUENCE(100)' })
  book.setCell(sheet, 0, 0, { v: 'title' })
  book.merge(sheet, range('A1:H1'))
  expect(area()).toBe('A1:H101')
  // Whole columns have no end of their own, so the area stops at row 101, where the spill from A2
  // ends.
  book.setSheet(sheet.id, { page: { area: range('B:C') } })
  expect(area()).toBe('B1:C101')
})

test('emptied cells print as far as something of them is still seen', () => {
  const { book, sheet } = bookOf([[1, { s: { fmt: '0.00' } }], [], [], [{ s: { b: true } }]])
  const calc = new Calc(book)
  const area = () => rangeName(printArea(sheet, calc)!)
  expect(area()).toBe('A1')
  // The formula gives an empty text while A1 is 1, so B6 adds nothing until A1 becomes 2.
  book.setCell(sheet, 5, 1, { f: '=IF(A1=1,"",A1)' })
  expect(area()).toBe('A1')
  book.setCell(sheet, 0, 0, { v: 2 })
  expect(area()).toBe('A1:B6')
  book.setCell(sheet, 9, 0, { s: { fill: '#ffff00' } })
  expect(area()).toBe('A1:B10')
  const table = { name: 'T', style: 'green', header: true, totals: false, banded: true }
  sheet.tables.set('t', { ...table, range: range('A1:C12') })
  expect(area()).toBe('A1:C12')
})

// Upright A4 holds 44 rows of 22 px and 9 columns of 72 px.
test.each<[string, SheetPageSetup, number[], number[]]>([
  ['by size', {}, [0, 44, 88], [0, 9, 18]],
  [
    'at manual breaks inside the area',
    { rowBreaks: [0, 10, 100], colBreaks: [3] },
    [0, 10, 54, 98],
    [0, 3, 12],
  ],
  ['around repeated titles', { titleRows: [0, 1], titleCols: [0, 1] }, [0, 44, 86], [0, 9, 16]],
  ['around headings', { headings: true }, [0, 43, 86], [0, 8, 16]],
  ['without a page of titles alone', { titleRows: [0, 1], rowBreaks: [2] }, [0, 44, 86], [0, 9, 18]],
  ['without titles that fill a page', { titleRows: [0, 43] }, [0, 44, 88], [0, 9, 18]],
  ['to one page', { fitW: 1, fitH: 1, scale: 150, headings: true }, [0], [0]],
  ['to a limit that titles make tighter', { fitW: 2, titleCols: [0, 3] }, [0, 58], [0, 12]],
  ['to as few pages as manual breaks allow', { fitWidth: true, colBreaks: [10] }, [0, 48, 96], [0, 10]],
])('a sheet divides %s', (_name, page, rows, cols) => {
  // With breaks at 0, 10 and 100, only 10 counts: nothing precedes 0, and 100 lies past the last
  // row. Pages then start at 10, 54 and 98. With two title rows, the second page has room for 42
  // more rows, so the third starts at 86 instead of 88.
  expect(divided(page)).toMatchObject({ rows, cols })
})

test('fitting never enlarges, margins leave room, and a long list is divided to its end', () => {
  // Twenty columns of 72 px make 1440.
  expect(divided({ fitW: 1 }).scale).toBeCloseTo(printableSize({}).w / 1440, 6)
  expect(divided({ fitW: 5 }).scale).toBe(1)
  const custom = { top: 20, bottom: 20, left: 20, right: 20 }
  expect(divided({ margins: 'custom', custom }, 'A1:B8')).toMatchObject({ rows: [0, 4], cols: [0, 1] })
  expect(divided({}, 'A1:A100000').rows).toHaveLength(Math.ceil(100_000 / 44))
})

test('hidden rows take no room and make no page; one that is too tall has its own', () => {
  const { book, sheet } = bookOf(Array.from({ length: 100 }, (_, r) => [r < 3 ? 'in' : 'out']))
  book.setSheet(sheet.id, {
    filter: { range: range('A1:A100'), criteria: { 0: ['in'] } },
    page: { rowBreaks: [50, 60] },
  })
  const calc = new Calc(book)
  // The filter leaves rows 0 to 2. Hidden rows have no height, so the breaks at 50 and 60 fall on
  // the end of the area and are dropped.
  expect(pagesOf(sheet, calc)?.rows).toEqual([0])
  book.setRowHeight(sheet, [1], 2000)
  expect(pagesOf(sheet, calc)?.rows).toEqual([0, 1, 2])
})

test('headers: variants by the place of a page, codes in any case, and their form in files', () => {
  const hf = { firstHeader: { c: 'first' }, evenHeader: { c: 'even' } }
  const set = hfOf({ header: 'plain', hf: { ...hf, diffFirst: true, diffOddEven: true } })
  expect([1, 2, 3].map(n => partsFor(set, 'header', n)?.c)).toEqual(['first', 'even', 'plain'])
  // The variants are set in `hf`, but without their switches they do not count as a header.
  expect([hasHF(set), hasHF(hf)]).toEqual([true, false])
  const context = { page: 3, pages: 7, file: '&[Tab]', tab: '$& Q&A' }
  // Filled-in text is not read again: the file name '&[Tab]' stays as it is, as does the unknown
  // code.
  expect(fillCodes('&[page]/&[PAGES] &[File] &[Tab] &[x]', context)).toBe('3/7 &[Tab] $& Q&A &[x]')
  // A literal ampersand is doubled, or the D of 'R&D' would be read as the date code.
  expect([toExcelHF({ l: '&[date]', c: 'R&D &[Page]' }), toExcelHF({ r: '' })]).toEqual([
    '&L&D&CR&&D &P',
    undefined,
  ])
})
