// Leaving without saving after more than the history holds, or has room to undo.

import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { bookOf, TYPED_VALUES as calc, put, typedIn } from '../../testing/books'
import { sortRange } from '../../testing/lists'
import { bring, twoWindows } from '../../testing/twoWindows'
import { bookToData } from '../bookData'
import { shiftCells } from '../positions'
import { type Sheet, Workbook } from '../workbook'
import { bytesNeeded, SMALL_STEP } from './memory'
import { WorkbookChanges } from './ownChanges'

/**
 * For 12 rows the numbers run 0, 7, 2, 9, 4, 11, 6, 1, 8, 3, 10, 5: each once and out of order, so
 * a sort has something to move.
 */
const listOf = (rows: number) => Array.from({ length: rows }, (_, r) => [(r * 7) % rows, `row ${r}`])

function sort(book: Workbook, sheet: Sheet, rows: number, desc: boolean): void {
  // Without this, changes made shortly after one another could merge into one step of the history.
  book.undo.stopCapturing()
  sortRange(book, sheet, calc, { top: 0, left: 0, bottom: rows - 1, right: 2 }, [{ col: 0, desc }], false)
}

/**
 * Undo stands here twice and is drawn twice as often as redo. The last sheet is kept, because
 * `random(0)` would give NaN and the next step would find no sheet.
 */
const STEPS: readonly ((book: Workbook, sheet: Sheet, n: number) => unknown)[] = [
  (book, sheet, n) => put(book, sheet, [[n, `=A${n + 1}`]], n, n % 3),
  (book, sheet, n) => put(book, sheet, [['']], n, n % 2),
  (book, sheet, n) => sort(book, sheet, 12, n % 2 === 0),
  (book, sheet, n) => shiftCells(book, sheet, 'rows', n, 2),
  (book, sheet, n) => shiftCells(book, sheet, 'rows', n, -2),
  (book, sheet, n) => shiftCells(book, sheet, 'cols', n % 2, -1),
  (book, sheet, n) => book.setColWidth(sheet, [n % 2], 50 + n),
  (book, sheet, n) => book.setSheet(sheet.id, { freezeRows: n || null }),
  (book, sheet, n) => book.addSheet(`Copy ${n}`, n % 2, sheet),
  (book, sheet) => book.sheets().length > 1 && book.removeSheet(sheet.id),
  (book, sheet, n) => book.moveSheet(sheet.id, n % 2),
  book => book.undo.undo(),
  book => book.undo.undo(),
  book => book.undo.redo(),
]

test('any steps go back, in both windows, though the history dropped them', () => {
  for (let seed = 1; seed <= 120; seed++) {
    let state = seed
    const random = (limit: number) => {
      // The same seed gives the same steps again, so a failure can be repeated from its number.
      // Seed 1 draws 48271 first, and 48271 % 14 = 13 picks the redo. The products stay well below
      // 2^53, so they are exact.
      state = (state * 48_271) % 2_147_483_647
      return state % limit
    }
    const { here, there } = twoWindows(listOf(12))
    there.book.addSheet('Second', 1, there.sheet)
    const { book } = here
    // Seeds 1, 2 and 3 give limits of 30, 80 and 1 in turn.
    book.undo.mostWrites = [1, 30, 80][seed % 3]
    // A copy of its own, so that no later step can alter what the result is compared with.
    const opened = structuredClone(bookToData(book))
    // This has to begin before the first step, since `takeBack` is expected to return to this
    // state.
    const changes = new WorkbookChanges(book)
    // Between 3 steps (seed 19) and 21 steps (seed 18).
    for (let i = 0; i < 3 + (seed % 19); i++) {
      book.undo.stopCapturing()
      STEPS[random(STEPS.length)](book, book.sheets()[random(book.sheets().length)], random(12))
    }
    expect(changes.takeBack(), `seed ${seed}`).toBe(true)
    expect([bookToData(here.book), bookToData(there.book)], `seed ${seed}`).toEqual([opened, opened])
  }
})

test('sorts go back where there is room to undo only one', () => {
  const rows = SMALL_STEP
  const { book, sheet } = bookOf(listOf(rows))
  const changes = new WorkbookChanges(book)
  // The direction alternates, because sorting again the same way would move nothing.
  for (const desc of [true, false, true]) sort(book, sheet, rows, desc)
  // The room is set after the sorts, so it is measured on the document they have left behind and
  // limits only the taking back.
  book.memory = bytesNeeded(book.ydoc, 2 * rows, 2 * rows + 100, 1)
  expect(changes.takeBack()).toBe(true)
  expect(typedIn(sheet)).toEqual(listOf(rows))
})

test('what another window wrote is never taken along', () => {
  const { here, there } = twoWindows(listOf(3))
  here.book.undo.mostWrites = 1
  const changes = new WorkbookChanges(here.book)
  shiftCells(here.book, here.sheet, 'rows', 0, -1)
  sort(here.book, here.sheet, 2, true)
  put(there.book, there.sheet, [['his']], 0, 2)
  // Row 0 is gone and the other two are sorted down, so the record on top is number 2, and "his"
  // stands beside it. It is read before `takeBack`, which moves it to the third row.
  const [record] = typedIn(here.sheet)
  expect(changes.takeBack()).toBe(true)
  expect(typedIn(here.sheet)).toEqual(listOf(3).map(row => [...row, row[0] === record[0] ? 'his' : null]))
})

test.each(['before', 'after'])('an entry of a device that left %s the steps comes to its row', when => {
  const { book, sheet } = bookOf(listOf(12))
  const away = new Workbook(new Y.Doc())
  book.undo.mostWrites = 1
  const changes = new WorkbookChanges(book)
  bring(book, away)
  sort(book, sheet, 12, true)
  shiftCells(book, sheet, 'rows', 0, 2)
  // In the case "before", the device writes without having heard of the sort and the two new rows.
  if (when === 'after') bring(book, away)
  const [theirs] = away.sheets()
  // The row is looked up by name because it differs: 4 on the old list, 9 once the sort has put it
  // at 7 and two rows have come above.
  const row = typedIn(theirs).findIndex(([, name]) => name === 'row 4')
  put(away, theirs, [['his']], row, 2)
  expect(changes.takeBack()).toBe(true)
  // The second round passes on whatever either side wrote on hearing from the other in the first.
  for (let i = 0; i < 2; i++) {
    bring(book, away)
    bring(away, book)
  }
  const wanted = listOf(12).map((cells, r) => [...cells, r === 4 ? 'his' : null])
  expect([typedIn(sheet), typedIn(theirs)]).toEqual([wanted, wanted])
})
