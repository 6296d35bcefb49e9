// The own steps of undo stay, moved along, when another device inserts, deletes or sorts rows.
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import { ownLost } from '../../testing/books'
import { bring } from '../../testing/twoWindows'
import { reorderRows } from '../lists/sorting'
import { shiftCells } from '../positions'
import { type Sheet, Workbook } from '../workbook'
import { forward, onMove } from './moves'

function openTwo(): [Workbook, Workbook] {
  const one = new Workbook(new Y.Doc())
  // The origin keeps these rows out of the steps of undo: the tests below undo until nothing is
  // left and still find them.
  one.ydoc.transact(() => {
    const sheet = one.sheet(one.addSheet('S'))!
    for (let r = 0; r < 5; r++) one.setCell(sheet, r, 0, { v: `row ${r}` })
  }, 'seed')
  const other = new Workbook(new Y.Doc())
  exchange(one, other)
  return [one, other]
}

/**
 * The third round brings the other what the first wrote while it took in the second. The order of
 * the arguments matters as well: the changes of `one` arrive first, and the tests below rely on
 * that where a deletion meets a write.
 */
function exchange(one: Workbook, other: Workbook): void {
  for (const [from, to] of [
    [one, other],
    [other, one],
    [one, other],
  ])
    bring(from, to)
}

/**
 * Seven places for five rows leave room for insertions. Empty cells count as empty text, so the
 * untouched list ends in two commas.
 */
const column = (book: Workbook, c: number) =>
  Array.from({ length: 7 }, (_, r) => book.sheets()[0].cell(r, c)?.v ?? '').join()

test.each([
  ['inserts a row above', 0, 1, 'row 0,row 1,row 2,row 3,row 4'],
  ['deletes a row above', 0, -1, 'row 1,row 2,row 3,row 4'],
])('undo and redo go on when someone %s', (_name, at, count, rows) => {
  const [one, other] = openTwo()
  const [sheet] = one.sheets()
  one.setCell(sheet, 2, 1, { v: 'paid' })
  one.undo.stopCapturing()
  one.setCell(sheet, 2, 1, { v: 'paid twice' })
  one.undo.stopCapturing()
  one.setCell(sheet, 3, 0, { v: 'wrong' })
  exchange(one, other)
  shiftCells(other, other.sheets()[0], 'rows', at, count)
  exchange(one, other)
  // The cell was at row 2 when the steps were made. It is at 3 after the insertion and at 1 after
  // the deletion, and the old steps must find it there.
  const row = 2 + count
  const states: unknown[] = []
  for (const way of ['undo', 'undo', 'undo', 'redo', 'redo', 'redo'] as const) {
    one.undo[way]()
    states.push(one.sheets()[0].cell(row, 1)?.v)
  }
  // The first undo takes back only "wrong" in the other column, so "paid twice" still stands. For
  // the same reason the last redo changes nothing here.
  expect(states).toEqual(['paid twice', 'paid', undefined, 'paid', 'paid twice', 'paid twice'])
  for (let i = 0; i < 3; i++) one.undo.undo()
  exchange(one, other)
  // An inserted row leaves a comma in front and the unused rows leave some at the end. Without
  // them the same comparison serves both cases.
  expect(column(other, 0).replace(/^,|,+$/g, '')).toBe(rows)
  expect(column(one, 0)).toBe(column(other, 0))
  expect(one.undo.canUndo()).toBe(false)
})

test.each([
  ['an inserted row', (book: Workbook) => shiftCells(book, book.sheets()[0], 'rows', 1, 1)],
  ['a deleted row', (book: Workbook) => shiftCells(book, book.sheets()[0], 'rows', 0, -1)],
  [
    'a sort',
    (book: Workbook) => {
      reorderRows(book, book.sheets()[0], { top: 0, left: 0, bottom: 4, right: 0 }, [4, 3, 2, 1, 0])
    },
  ],
])('undo and redo of %s bring back nothing that someone emptied since', (_name, move) => {
  const [one, other] = openTwo()
  move(one)
  exchange(one, other)
  const [sheet] = other.sheets()
  // Each move puts "row 3" elsewhere: index 4 after the insertion, 2 after the deletion and 1
  // after the sort.
  const at = [0, 1, 2, 3, 4, 5].find(r => sheet.cell(r, 0)?.v === 'row 3')!
  other.setCell(sheet, at, 0, null)
  exchange(one, other)
  // Sorted and without blanks, so that only the rows that exist are compared, whatever order undo
  // or redo has left them in.
  const left = () => column(one, 0).split(',').filter(Boolean).sort().join()
  for (const way of ['undo', 'redo', 'undo'] as const) {
    one.undo[way]()
    expect(left()).toBe(
      way === 'redo' && _name === 'a deleted row' ? 'row 1,row 2,row 4' : 'row 0,row 1,row 2,row 4',
    )
  }
  exchange(one, other)
  // The last step was an undo, so the rows are back in their first order, with a gap where "row 3"
  // was emptied.
  expect(column(other, 0)).toBe('row 0,row 1,row 2,,row 4,,')
  expect(column(one, 0)).toBe(column(other, 0))
})

test('an inserted row that someone filled stays, and the steps before it can be undone', () => {
  const [one, other] = openTwo()
  const [sheet] = one.sheets()
  for (const [r, v] of ['a', 'b'].entries()) {
    one.undo.stopCapturing()
    one.setCell(sheet, r + 2, 1, { v })
  }
  one.undo.stopCapturing()
  shiftCells(one, sheet, 'rows', 1, 1)
  exchange(one, other)
  other.setCell(other.sheets()[0], 1, 0, { v: 'his' })
  exchange(one, other)
  let skipped = 0
  one.undo.onSkipped = () => skipped++
  const states = [0, 1, 2].map(() => {
    one.undo.undo()
    return column(one, 1)
  })
  // The insertion moved a and b from rows 2 and 3 to 3 and 4. The first undo is skipped and
  // changes nothing, nor does it go on to the step before. The next two take away b and then a.
  expect(states).toEqual([',,,a,b,,', ',,,a,,,', ',,,,,,'])
  expect([skipped, column(one, 0)]).toEqual([1, 'row 0,his,row 1,row 2,row 3,row 4,'])
})

test('undo of a deletion that did not hold, as someone wrote in the row, says so in a received workbook too', () => {
  const [one, other] = openTwo()
  one.ydoc.transact(() => one.setSheet(one.sheets()[0].id, { fromFile: { sheet: 0 } }), 'seed')
  exchange(one, other)
  shiftCells(one, one.sheets()[0], 'rows', 2, -1)
  other.setCell(other.sheets()[0], 2, 1, { v: 'his' })
  // Here the write reaches the deleting device first, and the row stays. In the later test where
  // the deletion arrives first, the row goes and its writer is told.
  exchange(other, one)
  expect([column(one, 0), column(one, 1)]).toEqual(['row 0,row 1,row 2,row 3,row 4,,', ',,his,,,,'])
  const skipped: boolean[] = []
  one.undo.onSkipped = isFilled => skipped.push(isFilled)
  one.undo.undo()
  // The row is there already, so undo has nothing to bring back. The flag is false, unlike in the
  // next test, where someone has filled part of what undo would remove.
  expect(skipped).toEqual([false])
})

test('a record that came in one step stays whole when someone has written in it', () => {
  const [one, other] = openTwo()
  // There is no further break before the next exchange, so the new row and its three cells form
  // one step. Undo must take back all of it or nothing: removing only "new" and 6 would leave 50
  // alone in the row.
  one.undo.stopCapturing()
  shiftCells(one, one.sheets()[0], 'rows', 1, 1)
  for (const [c, v] of ['new', 5, 6].entries()) one.setCell(one.sheets()[0], 1, c, { v })
  exchange(one, other)
  other.setCell(other.sheets()[0], 1, 1, { v: 50 })
  exchange(one, other)
  const skipped: boolean[] = []
  one.undo.onSkipped = isFilled => skipped.push(isFilled)
  one.undo.undo()
  exchange(one, other)
  for (const book of [one, other])
    expect([0, 1, 2].map(c => book.sheets()[0].cell(1, c)?.v)).toEqual(['new', 50, 6])
  expect(skipped).toEqual([true])
})

/**
 * The break comes before the change, so each call begins a step of its own and one undo takes back
 * just that change.
 */
const step = (book: Workbook, change: (sheet: Sheet) => unknown) => {
  book.undo.stopCapturing()
  change(book.sheets()[0])
}
/**
 * For five rows the order is 4, 3, 2, 1, 0. Columns A and B move together by default, so a note in
 * B stays beside its row.
 */
const turnOver =
  (book: Workbook, rows: number, right = 1) =>
  (sheet: Sheet) =>
    reorderRows(
      book,
      sheet,
      { top: 0, left: 0, bottom: rows - 1, right },
      Array.from({ length: rows }, (_, i) => rows - 1 - i),
    )

type Change = (book: Workbook) => (sheet: Sheet) => unknown
const DELETE: Change = book => sheet => shiftCells(book, sheet, 'rows', 2, -1)
const INSERT: Change = book => sheet => shiftCells(book, sheet, 'rows', 1, 1)

// The last column is what undo must leave: the list as if only the other's change had been made.
// For a deletion followed by a sort, 0, 1, 3, 4 is turned into 4, 3, 1, 0, and undo puts row 2
// back between 3 and 1.
test.each<[string, Change, string, Change, string]>([
  ['a deleted row', DELETE, 'an inserted row', INSERT, 'row 0,,row 1,row 2,row 3,row 4,'],
  ['a deleted row', DELETE, 'a sort', book => turnOver(book, 4), 'row 4,row 3,row 2,row 1,row 0,,'],
  ['an inserted row', INSERT, 'a sort', book => turnOver(book, 6), 'row 4,row 3,row 2,row 1,row 0,,'],
  ['an inserted row', INSERT, 'a deleted row', DELETE, 'row 0,row 2,row 3,row 4,,,'],
  ['a sort', book => turnOver(book, 5), 'an inserted row', INSERT, 'row 0,,row 1,row 2,row 3,row 4,'],
  ['a sort', book => turnOver(book, 5), 'a deleted row', DELETE, 'row 0,row 1,row 3,row 4,,,'],
])('%s can be undone after %s of someone else, with all steps before', (_own, own, _other, others, rows) => {
  const [one, other] = openTwo()
  step(one, sheet => one.setCell(sheet, 4, 1, { v: 'note' }))
  step(one, own(one))
  exchange(one, other)
  step(other, others(other))
  exchange(one, other)
  const after = column(one, 0)
  one.undo.undo()
  expect(column(one, 0)).toBe(rows)
  // The note was written beside "row 4" and has to stand beside it still, wherever both moves have
  // taken that row.
  expect(column(one, 1).split(',').indexOf('note')).toBe(rows.split(',').indexOf('row 4'))
  one.undo.redo()
  expect(column(one, 0)).toBe(after)
  for (let i = 0; i < 2; i++) one.undo.undo()
  exchange(one, other)
  for (const book of [one, other]) expect([column(book, 0), column(book, 1)]).toEqual([rows, ',,,,,,'])
})

test('a sort that someone else has sorted over stays, which is said, and the steps before it can be undone', () => {
  const [one, other] = openTwo()
  step(one, sheet => one.setCell(sheet, 4, 1, { v: 'note' }))
  step(one, turnOver(one, 5))
  exchange(one, other)
  step(other, sheet => reorderRows(other, sheet, { top: 0, left: 0, bottom: 4, right: 1 }, [1, 0, 2, 3, 4]))
  exchange(one, other)
  const skipped: boolean[] = []
  one.undo.onSkipped = isFilled => skipped.push(isFilled)
  step(one, sheet => one.setCell(sheet, 6, 1, { v: 'later' }))
  one.undo.undo()
  // The first sort gives 4, 3, 2, 1, 0 and the other's swaps the top two. The note goes with "row
  // 4" from index 4 to 0 and then to 1. No undo or redo may change this order again.
  const left = 'row 3,row 4,row 2,row 1,row 0,,'
  for (const [way, notes] of [
    ['undo', ',note,,,,,'],
    ['undo', ',,,,,,'],
    ['redo', ',note,,,,,'],
    ['redo', ',note,,,,,'], // as many as before
    ['redo', ',note,,,,,later'],
  ] as const) {
    one.undo[way]()
    expect([column(one, 0), column(one, 1)]).toEqual([left, notes])
  }
  expect(skipped).toEqual([false, false])
})

test('a row in which someone wrote while it was deleted stays so, he is told, and the undo of that fills it again', () => {
  const [one, other] = openTwo()
  const told: unknown[] = []
  other.onOverruled = cells => told.push(...ownLost(cells).map(({ record }) => record.v))
  step(one, sheet => one.setCell(sheet, 2, 1, { v: 'old' }))
  exchange(one, other)
  step(one, DELETE(one))
  step(other, sheet => other.setCell(sheet, 2, 1, { v: 'new' }))
  exchange(one, other)
  expect([column(one, 0), column(one, 1)]).toEqual(['row 0,row 1,row 3,row 4,,,', ',,,,,,'])
  expect(told).toEqual(['new'])
  // What comes back is the row as the deleting device knew it, with "old". The overruled "new" is
  // not put in its place.
  one.undo.undo()
  exchange(one, other)
  for (const book of [one, other])
    expect([column(book, 0), column(book, 1)]).toEqual(['row 0,row 1,row 2,row 3,row 4,,', ',,old,,,,'])
})

test.each([
  ['rows', ''],
  ['rows', 'sorted'],
  ['cols', ''],
] as const)(
  'a record that one deletes without knowing what somebody writes in it stays whole: %s %s',
  (axis, isSorted) => {
    // When column B is deleted, the formula names column A, which stays. When a row is deleted, it
    // names a cell of its own row, so it must come back with the right number.
    const formula = (row: number) => (axis === 'rows' ? `=B${row}*2` : `=A${row}`)
    const [writer, deleter] = openTwo()
    step(writer, sheet => {
      writer.setCell(sheet, 2, 1, { v: 4 })
      writer.setCell(sheet, 2, 2, { f: formula(3) })
    })
    exchange(writer, deleter)
    step(deleter, sheet => shiftCells(deleter, sheet, axis, axis === 'rows' ? 2 : 1, -1))
    if (isSorted) step(deleter, turnOver(deleter, 4, 2))
    step(writer, sheet => writer.setCell(sheet, 2, 1, { v: 5 }))
    exchange(writer, deleter)
    const records = (book: Workbook) => {
      const [sheet] = book.sheets()
      const rows = Array.from({ length: 7 }, (_, r) => [0, 1, 2].map(c => sheet.cell(r, c)))
      return rows.filter(cells => cells.some(Boolean))
    }
    // Row numbers start at 1, and this one holds only while no blank row stands above the record.
    // If "row 2" is missing the result is 0, and the checks that use it fail.
    const number = (book: Workbook) => records(book).findIndex(([name]) => name?.v === 'row 2') + 1
    for (const book of [writer, deleter]) {
      expect(records(book)).toHaveLength(5)
      expect(records(book)[number(book) - 1]).toEqual([
        { v: 'row 2' },
        { v: 5 },
        { f: formula(number(book)) },
      ])
    }
    // It stays so when both put the list in order at once.
    step(writer, turnOver(writer, 5, 2))
    step(deleter, turnOver(deleter, 4, 2))
    exchange(writer, deleter)
    for (const book of [writer, deleter]) expect(records(book)[number(book) - 1]).toHaveLength(3)
    for (const book of [writer, deleter])
      expect(records(book)[number(book) - 1][2]?.f).toBe(formula(number(book)))
    // Without the first sort there are only two steps to undo, and the third call finds none.
    // Undoing a deletion that did not hold must not add the row a second time.
    for (let i = 0; i < 3; i++) deleter.undo.undo()
    exchange(writer, deleter)
    for (const book of [writer, deleter]) expect(records(book)).toHaveLength(5)
  },
)

/** Without a connection, out of its own copy. */
function startAgain({ ydoc }: Workbook): Workbook {
  const book = new Workbook(new Y.Doc())
  Y.applyUpdate(book.ydoc, Y.encodeStateAsUpdate(ydoc))
  // The notes of unconfirmed changes are not part of the Yjs update, so they are handed over
  // separately, as a copy of their own. The steps of undo are not handed over.
  unconfirmedOf(book.ydoc).add(structuredClone(unconfirmedOf(ydoc).notes))
  return book
}

test.each<[string, (book: Workbook) => Workbook]>([
  ['at once', book => book],
  [
    'at once, though its steps of undo are gone',
    book => {
      book.undo.clear()
      return book
    },
  ],
  ['at once, though the program was started again', startAgain],
])(
  'of one cell that two change %s, a value and a colour both stay, and of two values the lost one is told',
  (_when, goOn) => {
    const bold = (book: Workbook, r: number) =>
      step(book, sheet => book.styleCells(sheet, { top: r, left: 0, bottom: r, right: 0 }, { b: true }))
    const write = (book: Workbook, r: number, v: string) =>
      step(book, sheet => book.setCell(sheet, r, 0, { v }))
    let [one, other] = openTwo()
    write(one, 1, 'new')
    bold(other, 1)
    bold(one, 2)
    write(other, 2, 'newer')
    write(one, 3, 'mine')
    write(other, 3, 'his')
    one = goOn(one)
    other = goOn(other)
    const told: unknown[] = []
    // Listeners are set only now because starting again gives a new workbook, and one set on the
    // old would hear nothing.
    for (const book of [one, other])
      book.onOverruled = cells => told.push(...ownLost(cells).map(({ k, record }) => [k, record.v]))
    exchange(one, other)
    for (const book of [one, other]) {
      const [sheet] = book.sheets()
      expect([1, 2, 3].map(r => sheet.cell(r, 0))).toEqual([
        { v: 'new', s: { b: true } },
        { v: 'newer', s: { b: true } },
        { v: 'mine' },
      ])
    }
    // In rows 1 and 2 a value meets a style, and both stay. Only row 3 has two values: "mine"
    // stands on both devices, and "his" is reported once.
    expect(told).toEqual([['3,0', 'his']])
  },
)

test('whoever is told of a lost value finds its cell, though rows came in above it by the same merge', () => {
  const [one, other] = openTwo()
  const told: [string, unknown][] = []
  other.onOverruled = cells => {
    let places = cells.map(({ k, record }): [string, unknown] => [k, record.v])
    // Listening begins with the report, so only moves that come after it are applied to the
    // reported places.
    onMove(other.ydoc, (_sheetId, move) => {
      places = places.map(([k, v]) => [forward(move, k)!, v])
      // The list is replaced as a whole, as the places of before the move no longer hold.
      told.splice(0, told.length, ...places)
    })
    told.push(...places)
  }
  step(one, sheet => one.setCell(sheet, 3, 1, { v: 'his' }))
  step(one, sheet => one.setCell(sheet, 1, 1, { v: 'unseen' }))
  step(one, INSERT(one))
  step(other, sheet => other.setCell(sheet, 3, 1, { v: 'mine' }))
  step(other, sheet => shiftCells(other, sheet, 'rows', 1, -1))
  exchange(one, other)
  // The other's deletion of row 1 does not hold, because "unseen" was written in it. With that row
  // back and a new one inserted above it, the cell that stood at index 2 after the deletion is now
  // at 4.
  expect(column(other, 0)).toBe('row 0,,row 1,row 2,row 3,row 4,')
  expect(column(other, 1)).toBe(',,unseen,,his,,')
  expect(told).toEqual([['4,1', 'mine']])
})
