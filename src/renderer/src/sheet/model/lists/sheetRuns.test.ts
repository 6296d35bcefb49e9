// A sum over several sheets has the same cell of each after several devices have moved rows of them at the same time.

import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../../lib/testing/line'
import { shiftCells, shiftLines } from '../positions'
import { hasRuns } from '../runs'
import { scattered } from '../shift'
import { Workbook } from '../workbook'

const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr']

/**
 * The client ids are fixed because Yjs uses them to order insertions made at one place at the same
 * time, so the same steps end the same way in each run. A given `state` is applied before the
 * workbook is built on the document.
 */
function open(client: number, state?: Uint8Array) {
  const ydoc = Object.assign(new Y.Doc(), { clientID: client })
  if (state) Y.applyUpdate(ydoc, state)
  return { ydoc, book: new Workbook(ydoc) }
}

/** What the cells contain that the sum of the year reads. */
function summed({ book }: { book: Workbook }): unknown[] {
  const sheets = book.sheets()
  const { f = '' } = sheets[4].cell(0, 0) ?? {}
  // Each reference is resolved by hand rather than calculated. `Jan:Apr!C10` gives row index 9,
  // column 2 of the sheets from index 0 up to and including 3. A reference to one sheet has no
  // second name, so `to` falls back to `from`. This relies on the month tabs standing in the order
  // of `MONTHS`.
  return [...f.matchAll(/(\w+)(?::(\w+))?!C(\d+)/g)].flatMap(([, from, to = from, row]) =>
    sheets
      .slice(MONTHS.indexOf(from), MONTHS.indexOf(to) + 1)
      .map(month => month.cell(Number(row) - 1, 2)?.v),
  )
}

/** Two devices with four months, and the sum of one cell of each. */
function year() {
  const first = open(1)
  first.ydoc.transact(() => {
    // Each sheet is put in at place 0, so the last one added ends up first. Adding Year, Apr, Mar,
    // Feb, Jan gives the tabs Jan to Apr with Year at index 4, where `summed` looks for the
    // formula.
    const [year, ...months] = ['Year', ...MONTHS.toReversed()].map(
      name => first.book.sheet(first.book.addSheet(name, 0))!,
    )
    for (const month of months) first.book.setCell(month, 9, 2, { v: month.name })
    first.book.setCell(year, 0, 0, { f: '=SUM(Jan:Apr!C10)' })
  }, 'seed')
  const state = Y.encodeStateAsUpdate(first.ydoc)
  const devices = [2, 3].map(client => open(client, state))
  const line = new Line(devices, () => 1)
  const check = (months = MONTHS) => {
    line.settle()
    for (const device of devices) expect(summed(device)).toEqual(months)
  }
  return { devices, check }
}

test.each([
  [0, 1],
  [1, 0],
  [0, 0],
  [3, 2],
])('one inserts a row on sheet %d, another on sheet %d, and both undo it', (...at) => {
  const { devices, check } = year()
  // Each device inserts above row 10 before hearing of the other. With `[0, 0]` both rows land on
  // Jan, so its value moves from C10 to C12.
  for (const [i, { book }] of devices.entries()) shiftCells(book, book.sheets()[at[i]], 'rows', 2, 1)
  check()
  for (const { book } of devices) {
    book.undo.undo()
    check()
  }
  // `summed` would accept a reference split by sheet as well, so the text is compared to show that
  // the parts have joined again.
  expect(devices[0].book.sheets()[4].cell(0, 0)?.f).toBe('=SUM(Jan:Apr!C10)')
})

test.each([
  [0, false],
  [2, false],
  [2, true],
])('a deleted row that comes back is summed again, also after a row came on sheet %d', (at, isParted) => {
  const { devices, check } = year()
  const [one, other] = devices.map(({ book }) => book)
  if (isParted) shiftCells(other, other.sheets()[1], 'rows', 2, 1)
  check()
  shiftCells(one, one.sheets()[0], 'rows', 9, -1)
  check(MONTHS.slice(1))
  // Jan's row is gone at this point. With `at` 0 the other device moves the place to which it
  // returns, so the undo can't simply restore the old address.
  shiftCells(other, other.sheets()[at], 'rows', 2, 1)
  check(MONTHS.slice(1))
  one.undo.undo()
  check()
})

test('the largest of all sheets is found however rows come in', () => {
  const { book, ydoc } = open(1)
  const [jan, , total] = ydoc.transact(() => {
    const sheets = ['Jan', 'Feb', 'Total'].map(name => book.sheet(book.addSheet(name))!)
    book.setCell(sheets[0], 19, 2, { v: 99 })
    book.setCell(sheets[2], 0, 0, { f: '=LARGE(Jan:Feb!C2:C20,1)' })
    return sheets
  }, 'seed')
  const formula = () => total.cell(0, 0)?.f
  shiftCells(book, jan, 'rows', 4, 1)
  // Only Jan got a row, yet the run stays whole and reads one row more on Feb too.
  expect(formula()).toBe('=LARGE(Jan:Feb!C2:C21,1)')
  shiftLines(book, jan, scattered('rows', [4, 6], 1))
  expect(formula()).toBe('=LARGE(Jan:Feb!C2:C23,1)')
  // Nothing ends the undo step between the two shifts, so a single undo takes back all three rows.
  book.undo.undo()
  expect(formula()).toBe('=LARGE(Jan:Feb!C2:C20,1)')
})

test('a name of which only the column is fixed has it on each of its sheets, wherever that moves', () => {
  const { book, ydoc } = open(1)
  const sheets = ydoc.transact(
    () => ['Jan', 'Feb', 'Mar'].map(name => book.sheet(book.addSheet(name))!),
    'seed',
  )
  book.setProp('names', { Same: { ref: '=Jan:Mar!$B5' } })
  // Mar, Jan and Feb move in turn. The run splits while their columns differ and joins once all
  // three stand at `$C`. The row is relative, so it stays 5 although rows are inserted too.
  const refs = [2, 0, 1].map(at => {
    shiftCells(book, sheets[at], 'cols', 0, 1)
    shiftCells(book, sheets[at], 'rows', 0, 1)
    return book.prop('names')!.Same.ref
  })
  expect(refs).toEqual(['=Jan:Feb!$B5,Mar:Mar!$C5', '=Jan:Jan!$C5,Feb:Feb!$B5,Mar:Mar!$C5', '=Jan:Mar!$C5'])
})

test('ranks among several sheets follow rows and columns that come and go on one sheet after the other', () => {
  const { book, ydoc } = open(1)
  const sheets = ydoc.transact(() => {
    const classes = ['Jan', 'Feb', 'Mar'].map(name => book.sheet(book.addSheet(name))!)
    for (const [nth, each] of classes.entries()) {
      for (const r of [0, 1, 2]) {
        book.setCell(each, r, 2, { v: 10 * r + nth })
        book.setCell(each, r, 3, { f: `=RANK(C${r + 1},Jan:Mar!C$1:C$3)` })
      }
    }
    return classes
  }, 'seed')
  const formulas = (r: number, c: number) => new Set(sheets.map(each => each.cell(r, c)?.f))
  const before = formulas(0, 3)
  const [jan, feb] = sheets
  shiftCells(book, feb, 'rows', 1, 1)
  expect(formulas(0, 3)).toEqual(new Set(['=RANK(C1,Jan:Mar!C$1:C$4)']))
  expect(feb.cell(3, 3)?.f).toBe('=RANK(C4,Jan:Mar!C$1:C$4)')
  shiftCells(book, jan, 'cols', 0, 1)
  // The differing parts stand in parentheses of their own, since RANK takes its reference as one
  // argument and a bare comma would begin the next.
  expect(jan.cell(0, 4)?.f).toBe('=RANK(D1,(Jan:Jan!D$1:D$4,Feb:Mar!C$1:C$4))')
  for (const each of sheets.slice(1)) shiftCells(book, each, 'cols', 0, 1)
  expect(formulas(0, 4)).toEqual(new Set(['=RANK(D1,Jan:Mar!D$1:D$4)']))
  shiftCells(book, feb, 'cols', 3, -1)
  const left = '=RANK(D1,(Jan:Jan!D$1:D$4,Mar:Mar!D$1:D$4))'
  expect(jan.cell(0, 4)?.f).toBe(left)
  // Five shifts were made, so five undos are enough to get back to the seeded formulas.
  for (let i = 0; i < 5; i++) book.undo.undo()
  expect(formulas(0, 3)).toEqual(before)
  for (let i = 0; i < 5; i++) book.undo.redo()
  expect(jan.cell(0, 4)?.f).toBe(left)
})

// Commas, exclamation marks and doubled apostrophes inside quotes belong to a sheet's name. A
// colon between cells or columns, as in `A2:A9` or `Prices!A:D`, makes no run.
test.each([
  ["=SUM('Jan 1:Dec, 31'!C10)", true],
  ["=SUM('a:O''Hara (b) !'!C10)", true],
  ['=SUM(يناير:ديسمبر!C10)', true],
  ['=SUM(Jan:Jan!C11,Feb:Dec!C10)', true],
  ['=XLOOKUP(A2,Prices!$A$2:$A$9,Prices!$B$2:$B$9)', false],
  ['=VLOOKUP(A2:A9,Prices!A:D,3,FALSE)', false],
])('%s reads several sheets: %s', (formula, isRead) => {
  expect(hasRuns(formula)).toBe(isRead)
})
