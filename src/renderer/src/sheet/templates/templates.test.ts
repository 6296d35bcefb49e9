// The templates calculate.

import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Calc, isError } from '../calc'
import { parseRange, unkey } from '../model/address'
import { loadBookData } from '../model/bookData'
import { shownText } from '../model/text/cellText'
import { Workbook } from '../model/workbook'
import { BOOK_TEMPLATES, GALLERY_TEMPLATES } from '.'

/**
 * Makes every template into a live workbook and reads it through the calculator. One test looks
 * for error values, another compares chosen cells as displayed, and the last changes the
 * calendar's year.
 */
const ALL_TEMPLATES = [...BOOK_TEMPLATES, ...GALLERY_TEMPLATES]

function made(id: string) {
  const book = new Workbook(new Y.Doc())
  loadBookData(book, ALL_TEMPLATES.find(template => template.id === id)!.make(), 'seed')
  const calc = new Calc(book)
  const [sheet] = book.sheets()
  const shown = (name: string) => shownText(sheet, calc, parseRange(name)!.top, parseRange(name)!.left)
  return { book, sheet, calc, shown }
}

test.each(ALL_TEMPLATES.map(({ id }) => id))('%s shows no error', id => {
  const { book, calc } = made(id)
  // Keeps the keys of failing cells, so a failed comparison shows where the errors are. Only
  // stored cells are visited.
  const failing = book
    .sheets()
    .flatMap(sheet => [...sheet.cells.keys()].filter(k => isError(calc.value(sheet, ...unkey(k)))))
  expect(failing).toEqual([])
})

test.each([
  ['timesheet', 'F15', '260.00'],
  ['invoice', 'D18', '336.40'],
  ['tasks', 'B2', '1 / 4'],
  ['inventory', 'B5', '3'],
  ['formulas', 'D10', '85'],
  ['event-budget', 'B3', '2,400.00'],
  ['construction', 'E18', '35,651.44'],
])('%s: %s is %s', (id, cell, text) => {
  expect(made(id).shown(cell)).toBe(text)
})

test('the calendar follows its year', () => {
  const { book, sheet, shown } = made('calendar')
  // Row and column count from zero, so this is C2. The calculator already exists by now, so the
  // edit has to reach it.
  book.setCell(sheet, 1, 2, { v: 2028 })
  // 1 January is a Saturday, and 29 February a Tuesday.
  expect(['F6', 'G6', 'K10', 'L10'].map(shown)).toEqual(['', '1', '29', ''])
})
