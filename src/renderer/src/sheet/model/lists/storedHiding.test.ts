// What a filter hides when the workbook is opened again is what it hid before, whatever its rows say by then.

import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Calc } from '../../calc'
import { bookOf, put } from '../../testing/books'
import { sortRange } from '../../testing/lists'
import { twoWindows } from '../../testing/twoWindows'
import { parseRange } from '../address'
import { bookToData, loadBookData } from '../bookData'
import { shiftCells } from '../positions'
import { type Sheet, Workbook } from '../workbook'
import { filteredRows, reapplyFilters, storeFilteredRows } from './filteredRows'

const range = (text: string) => parseRange(text)!

interface Desk {
  book: Workbook
  sheet: Sheet
  calc: Calc
}

/**
 * Function 109 sums only rows in sight, so with rows 2 and 4 hidden this cell in the heading row
 * shows 1 + 4 + 16 = 21.
 */
const total = '=SUBTOTAL(109,B2:B6)'
const LIST = [
  ['state', 'n', total],
  ['open', 1],
  ['done', 2],
  ['open', 4],
  ['done', 8],
  ['open', 16],
]

/**
 * Rows count from 0 with the headings at 0, so r = 3 is the record whose number is 4.
 */
const type = ({ book, sheet }: Desk, r: number, v: string) => book.setCell(sheet, r, 0, { v })

function tick({ book, sheet, calc }: Desk, text: string): void {
  reapplyFilters(sheet, calc)
  book.setSheet(sheet.id, { filter: { range: range('A1:B6'), criteria: { 0: [text] } } })
}

/** What is hidden, and what is left of the total. */
const seen = ({ sheet, calc }: Desk) => [[...filteredRows(sheet, calc)].sort(), calc.value(sheet, 0, 2)]

/**
 * Going through JSON into a fresh document with its own Calc leaves only what was written into the
 * book to tell which rows are hidden.
 */
function reopened({ book }: Desk): Desk {
  const copy = new Workbook(new Y.Doc())
  loadBookData(copy, JSON.parse(JSON.stringify(bookToData(book))), 'seed')
  return { book: copy, sheet: copy.sheets()[0], calc: new Calc(copy) }
}

// Each case gives the hidden rows and the total expected after its change, starting from rows 2
// and 4 hidden. A hidden row that comes to fit appears again (21 + 2 = 23), while a row in sight
// stays.
test.each<[string, (desk: Desk) => unknown, unknown]>([
  ['rows in sight that fit no more', desk => [1, 3, 5].map(r => type(desk, r, 'done')), [[2, 4], 21]],
  ['a hidden row that fits by now', desk => type(desk, 2, 'open'), [[4], 23]],
  [
    'a row inserted above',
    desk => {
      type(desk, 3, 'done')
      // Hidden rows 2 and 4 become 3 and 5. The record typed over is now row 4 and stays in sight,
      // so the total is still 21.
      shiftCells(desk.book, desk.sheet, 'rows', 1, 1)
    },
    [[3, 5], 21],
  ],
  [
    'a row deleted above',
    desk => {
      type(desk, 3, 'done')
      // The record with 1 goes, hidden rows move up to 1 and 3, and 4 + 16 = 20 is left.
      shiftCells(desk.book, desk.sheet, 'rows', 1, -1)
    },
    [[1, 3], 20],
  ],
  [
    'the list sorted',
    desk => {
      type(desk, 3, 'done')
      // The numbers now run 16, 8, 4, 2, 1. The hidden records 8 and 2 land on rows 2 and 4 again,
      // and the 4 stays in sight although it says done.
      sortRange(desk.book, desk.sheet, desk.calc, range('A1:B6'), [{ col: 1, desc: true }], true)
    },
    [[2, 4], 21],
  ],
  [
    'another value chosen',
    desk => {
      type(desk, 3, 'done')
      // A new choice goes by the present cells: rows 2, 3 and 4 say done, which gives 2 + 4 + 8 =
      // 14.
      tick(desk, 'done')
    },
    [[1, 5], 14],
  ],
  [
    'the filter applied again',
    desk => {
      type(desk, 3, 'done')
      reapplyFilters(desk.sheet, desk.calc)
      desk.calc.clear()
    },
    [[2, 3, 4], 17],
  ],
])('a workbook opens with the rows that were in sight: %s', (_name, change, expected) => {
  const { book, sheet } = bookOf(LIST)
  const desk = { book, sheet, calc: new Calc(book) }
  tick(desk, 'open')
  expect(seen(desk)).toEqual([[2, 4], 21])
  storeFilteredRows(book, desk.calc)
  // Ends the undo step, so that the change doesn't merge with the filter set just before.
  book.undo.stopCapturing()
  change(desk)
  expect(seen(desk)).toEqual(expected)
  storeFilteredRows(book, desk.calc)
  const later = reopened(desk)
  // A formula may ask before the sheet is drawn.
  expect([later.calc.value(later.sheet, 0, 2), seen(later)]).toEqual([(expected as unknown[])[1], expected])
  // Compared as text, since storing again right after opening must leave the same content.
  const written = () => JSON.stringify(later.sheet.field('hiding'))
  const before = written()
  storeFilteredRows(later.book, later.calc)
  expect(written()).toBe(before)
  // Applied again, the filter goes by what the cells say.
  reapplyFilters(later.sheet, later.calc)
  const fitting = later.sheet.field('filter')!.criteria[0][0]
  // Runs to row 6 because an inserted row pushes the last record there; rows without a state are
  // skipped.
  for (let r = 1; r < 7; r++) {
    const v = later.sheet.cell(r, 0)?.v
    if (v) expect(filteredRows(later.sheet, later.calc).has(r)).toBe(v !== fitting)
  }
})

test('typing in a list writes nothing about its filter, and an undo takes back only what was typed', () => {
  const { book, sheet } = bookOf(LIST)
  const desk = { book, sheet, calc: new Calc(book) }
  tick(desk, 'open')
  storeFilteredRows(book, desk.calc)
  const hiding = sheet.field('hiding')
  book.undo.stopCapturing()
  type(desk, 1, 'done')
  storeFilteredRows(book, desk.calc)
  // The very same object shows that the field was not written anew, not even with equal content.
  expect(sheet.field('hiding')).toBe(hiding)
  book.undo.undo()
  expect([sheet.cell(1, 0)?.v, sheet.field('filter')?.criteria]).toEqual(['open', { 0: ['open'] }])
})

test('a workbook that says nothing about hidden rows decides when it is opened', () => {
  const { book, sheet } = bookOf(LIST)
  book.setSheet(sheet.id, { filter: { range: range('A1:B6'), criteria: { 0: ['done'] } } })
  const desk = reopened({ book, sheet, calc: new Calc(book) })
  expect(seen(desk)).toEqual([[1, 3, 5], 10])
  // What the filter hid under other conditions does not count.
  storeFilteredRows(desk.book, desk.calc)
  // The rows kept for done carry a name made from that criterion, so they don't match open. Row 1,
  // now done, is therefore hidden as well, leaving 4 + 16 = 20.
  desk.book.setSheet(desk.sheet.id, { filter: { range: range('A1:B6'), criteria: { 0: ['open'] } } })
  put(desk.book, desk.sheet, [['done']], 1)
  expect(seen(reopened(desk))).toEqual([[1, 2, 4], 20])
})

test('who opens the workbook meanwhile sees the same, and leaves alone what others have decided since', () => {
  const { here, there } = twoWindows(LIST)
  const [her, him] = [here, there].map(desk => ({ ...desk, calc: new Calc(desk.book) }))
  const keep = ({ book, calc }: Desk) => storeFilteredRows(book, calc)
  tick(her, 'open')
  keep(her)
  type(her, 3, 'done')
  expect([seen(her), seen(him)]).toEqual([
    [[2, 4], 21],
    [[2, 4], 21],
  ])
  reapplyFilters(her.sheet, her.calc)
  expect(seen(her)[0]).toEqual([2, 3, 4])
  keep(her)
  him.book.setCell(him.sheet, 5, 1, { v: 32 })
  // His window must not put back the earlier rows 2 and 4: row 3 would then count again, and the
  // total would be 37 instead of 1 + 32 = 33.
  keep(him)
  expect(seen(reopened(her))).toEqual([[2, 3, 4], 33])
})
