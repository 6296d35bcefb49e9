/*
 * Checks that choosing a number format turns texts into numbers where no digit is lost, and that
 * undo brings the texts back. The cases go through `styleCells` and compare the values before and
 * after; titles and locked cells are the exceptions.
 */
import { expect, test } from 'vitest'
import { bookOf, typedIn } from '../../testing/books'
import { parseRange } from '../address'
import type { CellStyle } from '../records'

const range = (text: string) => parseRange(text)!

/**
 * The order matters: the first four may become numbers, and the expectation takes the rest from
 * here by position.
 */
const TYPED = [
  '1001',
  '1,234.50',
  '١٠٠٢',
  '4039825979198',
  '0050',
  '+966501234567',
  '4111111111111111',
  '12E3',
  '01.11.2026',
  'Code',
  '="1001"',
]

test.each<[string, CellStyle, unknown[]]>([
  ['Number', { fmt: '#,##0.00' }, [1001, 1234.5, 1002, 4_039_825_979_198]],
  ['General', { fmt: undefined }, [1001, 1234.5, 1002, 4_039_825_979_198]],
  ['Text', { fmt: '@' }, []],
  ['a date', { fmt: 'd/m/yyyy' }, []],
  ['bold', { b: true }, []],
])('%s makes numbers of what is one, without losing a digit', (_, style, numbers) => {
  // One text to a row, so that they share column A.
  const { book, sheet } = bookOf(TYPED.map(text => [text]))
  book.styleCells(sheet, range(`A1:A${TYPED.length}`), style)
  expect(typedIn(sheet).flat()).toEqual([...numbers, ...TYPED.slice(numbers.length)])
  book.undo.undo()
  expect(typedIn(sheet).flat()).toEqual(TYPED)
})

test('the titles of a table stay texts', () => {
  const { book, sheet } = bookOf([['2026'], ['1001']])
  const table = {
    name: 'T',
    range: range('A1:A2'),
    style: 'green',
    header: true,
    totals: false,
    banded: true,
  }
  sheet.tables.set('t', table)
  book.styleCells(sheet, range('A1:A2'), { fmt: '0' })
  // Row 1 is the header of the table, so its 2026 stays a text.
  expect(typedIn(sheet)).toEqual([['2026'], [1001]])
})

test('on a protected sheet only unlocked cells get other values', () => {
  const { book, sheet } = bookOf([['1001', { v: '1001', s: { unlocked: true } }]])
  book.setSheet(sheet.id, { protect: { hash: '', salt: '', allow: ['formatCells'] } })
  book.styleCells(sheet, range('A1:B1'), { fmt: '0' })
  // Both cells get the format, but the locked one keeps its text.
  expect([sheet.cell(0, 0), sheet.cell(0, 1)]).toEqual([
    { v: '1001', s: { fmt: '0' } },
    { v: 1001, s: { fmt: '0', unlocked: true } },
  ])
})
