// A record that somebody moves by cutting, dragging or sorting is one thing: what others do in it meanwhile goes with it, and so
// it does wherever undo and redo take it.

import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../../lib/testing/line'
import { TYPED_VALUES as calc, ownLost, put, typedIn } from '../../testing/books'
import { sortRange } from '../../testing/lists'
import { copiesOf } from '../../testing/twoWindows'
import { cellName, key, unkey } from '../address'
import { copyRange, moveBlock, pasteClip } from '../clipboard'
import { reorderRows } from '../lists/sorting'
import { renameSheet, shiftCells } from '../positions'
import type { CellRange } from '../records'
import { type Sheet, Workbook } from '../workbook'

/**
 * Plays two or three copies of one workbook against each other: one moves a record in steps,
 * another works in that record meanwhile, and in the end the copies must agree on where the work
 * stands. An Act is one change to a book. MOVES and WORK hold such changes by name, and cellOf
 * finds the article again by its value 'X', wherever it has gone. A test opens fresh copies with
 * openTwo, joins them through a Line, often disconnects one, runs Acts mostly through step, and
 * lets the line settle before it compares. Whatever is done between disconnect and reconnect is
 * done without hearing of the other side.
 */
type Act = (book: Workbook) => unknown

/**
 * These titles stand in row 0 of both sheets. cellOf looks up columns by them, so a test goes on
 * finding the cost after the columns have changed places.
 */
const TITLES = ['code', 'name', 'cost', 'stock']
/**
 * Rows and columns count from 0, so row(2) is the row that formulas call 3. The range spans
 * exactly the four titled columns.
 */
const row = (r: number): CellRange => ({ top: r, bottom: r, left: 0, right: 3 })
/**
 * Rows 0 to 9 are the titles and the nine articles, so a column that is cut takes its title along.
 */
const column = (c: number): CellRange => ({ top: 0, bottom: 9, left: c, right: c })
/**
 * Puts in one empty row or column before index `at`, and whatever stood there moves on by one.
 * `on` picks the sheet, 0 for 'Prices' and 1 for 'Old'.
 */
const insert =
  (at: number, axis: 'rows' | 'cols' = 'rows', on = 0): Act =>
  book =>
    shiftCells(book, book.sheets()[on], axis, at, 1)
/**
 * The same call as in insert with a count of -1, which takes out the row or column at `at`. In
 * MOVES it clears away the place that the cut before it has emptied.
 */
const remove =
  (at: number, axis: 'rows' | 'cols' = 'rows'): Act =>
  book =>
    shiftCells(book, book.sheets()[0], axis, at, -1)
/**
 * Copies with the cut flag set and pastes at once, as one Act. The source is on the first sheet
 * whatever `on` says; only the target sheet changes.
 */
const cut =
  (from: CellRange, to: CellRange, on = 0): Act =>
  book =>
    pasteClip(book, calc, copyRange(book.sheets()[0], calc, from, true), book.sheets()[on], to)

/** Each in steps of their own; the article stands in the third row. */
const MOVES: Record<string, Act[]> = {
  'cuts its row into a new one': [insert(6), cut(row(2), row(6)), remove(2)],
  'cuts its row into a new one above': [insert(1), cut(row(3), row(1)), remove(3)],
  'drags its cells': [insert(6), book => moveBlock(book, book.sheets()[0], calc, row(2), row(6)), remove(2)],
  'cuts its codes into a new column': [insert(4, 'cols'), cut(column(1), column(4)), remove(1, 'cols')],
  'cuts its row into another sheet': [insert(2, 'rows', 1), cut(row(2), row(2), 1), remove(2)],
  sorts: [
    book => sortRange(book, book.sheets()[0], calc, { ...row(9), top: 0 }, [{ col: 1, desc: true }], true),
  ],
}

/**
 * A cell by its position at the moment it was looked up. It goes stale with the next move, so the
 * tests call cellOf anew after each change.
 */
interface Place {
  sheet: Sheet
  r: number
  c: number
}

/** The cell of the article under a title. */
function cellOf(book: Workbook, title: string): Place {
  // Goes through the sheets in order and stops at the first row that holds 'X', so a second copy
  // of the article would go unnoticed here. Tests that care about doubles count the rows
  // themselves.
  for (const sheet of book.sheets()) {
    const cells = typedIn(sheet)
    const r = cells.findIndex(cells => cells.includes('X'))
    // The column comes from the title row of the same sheet. After the names have been cut to the
    // end, the titles read code, cost, stock, name, and 'cost' gives 1 instead of 2.
    if (r >= 0) return { sheet, r, c: cells[0].indexOf(title) }
  }
  // Thrown rather than returned, so that a lost article fails a test at once. One test below
  // relies on the word 'gone' in this message.
  throw new Error('the article is gone')
}

/** What the other does in the article, and whether it is there. */
const WORK: Record<string, [(book: Workbook, cost: Place) => unknown, (cost: Place) => boolean]> = {
  'types its cost': [
    (book, { sheet, r, c }) => book.setCell(sheet, r, c, { v: 444 }),
    ({ sheet, r, c }) => sheet.cell(r, c)?.v === 444,
  ],
  'empties its cost': [
    (book, { sheet, r, c }) => book.setCell(sheet, r, c, null),
    ({ sheet, r, c }) => !sheet.cell(r, c),
  ],
  'colours its cost': [
    (book, { sheet, r, c }) =>
      book.styleCells(sheet, { top: r, left: c, bottom: r, right: c }, { fill: '#ff0000' }),
    ({ sheet, r, c }) => sheet.cell(r, c)?.s?.fill === '#ff0000' && sheet.cell(r, c)?.v === 12,
  ],
  'works out its stock': [
    (book, { sheet, r, c }) => book.setCell(sheet, r, c + 1, { f: `=${cellName(r, c)}*2` }),
    ({ sheet, r, c }) => sheet.cell(r, c + 1)?.f === `=${cellName(r, c)}*2`,
  ],
  'inserts a record above': [
    (book, { sheet, r, c }) => {
      // The new row takes index r and pushes the article down to r + 1, which is why the cost is
      // then written one row further down. With the article in row 2, 'new' goes to row 2 and 444
      // to row 3.
      shiftCells(book, sheet, 'rows', r, 1)
      // The code keeps the new record from being an empty row, which emptyRows would otherwise
      // report after the undo.
      book.setCell(sheet, r, 0, { v: 'new' })
      book.setCell(sheet, r + 1, c, { v: 444 })
    },
    ({ sheet, r, c }) => sheet.cell(r, c)?.v === 444,
  ],
}

/**
 * Builds the book once and hands out two copies of it. The first copy takes the given client
 * number and the second takes 5. Yjs settles two simultaneous writes to one map key by client
 * number, so tests that run with 1 and with 9 put the mover on either side of such a tie.
 */
function openTwo(client: number) {
  const first = new Workbook(new Y.Doc())
  first.ensureSheet('Prices')
  first.addSheet('Old')
  first.ydoc.transact(() => {
    // The article with i = 1 is 'X' and lands in row 2, below the titles and 'code 0', with 'name
    // 5' and a cost of 12. The names run through i * 5 % 9, which gives each number from 0 to 8
    // once, so a sort by name has no ties and really mixes the rows. Sorted downwards, 'name 5'
    // comes fourth and X goes from row 2 to row 4.
    const articles = Array.from({ length: 9 }, (_, i) => [
      i === 1 ? 'X' : `code ${i}`,
      `name ${(i * 5) % 9}`,
      i === 1 ? 12 : 20 + i,
    ])
    put(first, first.sheets()[0], [TITLES, ...articles])
    put(first, first.sheets()[1], [TITLES, ['old', 'old name', 90], ['older', 'older name', 91]])
  }, 'seed')
  return copiesOf(first, [client, 5])
}

/**
 * Closes the running undo step before acting, because a Yjs undo manager otherwise merges changes
 * that follow each other quickly. Without this, one undo could take back the insert, the cut and
 * the removal together, and the tests that count undos would be off.
 */
const step = (book: Workbook, act: Act) => {
  book.undo.stopCapturing()
  act(book)
}

/**
 * Rows within the used part of the first sheet in which no cell has a value. A move leaves such a
 * row for a while, between its cut and its removal, so this is asked only once a move is complete
 * or wholly taken back.
 */
const emptyRows = (book: Workbook) => typedIn(book.sheets()[0]).filter(cells => cells.every(v => v === null))

/**
 * Pairs each of the six moves with each of the five kinds of work, which makes thirty cases. `as
 * const` keeps each pair a tuple, so that test.each passes it on as two typed arguments.
 */
const cases = Object.keys(MOVES).flatMap(move => Object.keys(WORK).map(work => [move, work] as const))

test.each(cases)('one %s, and the other %s', (move, work) => {
  const [change, isThere] = WORK[work]
  const steps = MOVES[move]
  // `when` is the number of steps the mover has taken before the other starts. At 0 the other
  // works in an untouched list, and at steps.length the move is already complete. `away` is the
  // index of the device without a connection, or null when both stay on the line.
  for (const client of [1, 9])
    for (const away of [null, 0, 1])
      for (let when = 0; when <= steps.length; when++) {
        const devices = openTwo(client)
        const [{ book: mover }, { book: other }] = devices
        const line = new Line(devices, () => 0)
        const told: unknown[] = []
        // Collects the values that the other is told he has lost. Only the insert case below looks
        // at them.
        other.onOverruled = cells => told.push(...ownLost(cells).map(({ record }) => record.v))
        for (const each of steps.slice(0, when)) step(mover, each)
        // The other has to hear of the first steps before anyone is cut off, or else `when` would
        // make no difference to what he sees.
        line.settle()
        if (away !== null) line.disconnect(devices[away])
        // The place is looked up in the other's own book, at the moment he acts, so he works
        // wherever the article stands for him.
        step(other, book => change(book, cellOf(book, 'cost')))
        line.settle()
        // With both connected, the mover hears of the work before his next step, and the other
        // hears of each step singly. With one of them away, all this waits until the reconnect.
        for (const each of steps.slice(when)) {
          step(mover, each)
          line.settle()
        }
        if (away !== null) line.reconnect(devices[away])
        line.settle()
        // Who has moved rows himself without a connection is asked.
        if (away === 1 && work.startsWith('inserts') && told.includes(444)) continue
        // Checks both books, each at the place where it has the article itself. The loop variables
        // are part of the compared arrays so that a failure names the combination that broke.
        const look = (after: string) => {
          line.settle()
          for (const { book } of devices)
            expect([client, away, when, after, isThere(cellOf(book, 'cost'))]).toEqual([
              ...[client, away, when, after, true],
            ])
        }
        look('made')
        // The whole move is taken back, made again and taken back, one step at a time. The other's
        // work must still be in the article after every single step, also while the record is
        // halfway between two places.
        for (const way of ['undo', 'redo', 'undo'] as const) {
          for (const i of steps.keys()) {
            mover.undo[way]()
            look(`${way} ${i + 1}`)
          }
          // Once the move is taken back, the row that was put in for it must be gone, and the row
          // that was cut must be filled again.
          if (way === 'undo') expect(emptyRows(mover)).toEqual([])
        }
      }
})

test.each([0, 1])(
  'of two costs that are typed while the record goes to another sheet, one stands there and the other is offered (away: %i)',
  away => {
    const devices = openTwo(1)
    const [{ book: mover }, { book: other }] = devices
    const line = new Line(devices, () => 0)
    const told: unknown[] = []
    // Both books report into one list, together with the sheet and the cell. The final check for a
    // single entry therefore also shows that only one of the two is told.
    for (const { book } of devices)
      book.onOverruled = cells =>
        told.push(...ownLost(cells).map(({ sheetId, k, record }) => [book.sheet(sheetId)?.name, k, record.v]))
    line.disconnect(devices[away])
    for (const each of MOVES['cuts its row into another sheet']) step(mover, each)
    // The mover types in the record's new place and the other in its old one, which are by now the
    // same cell of one record. The new row on 'Old' is row 2 as well, hence the same indexes on
    // both sheets.
    mover.setCell(mover.sheets()[1], 2, 2, { v: 555 })
    other.setCell(other.sheets()[0], 2, 2, { v: 444 })
    line.reconnect(devices[away])
    // The value of the one who stayed connected stands, and the one who comes back is offered his
    // own. With the other away (1), 555 stands and 444 is offered; with the mover away (0), it is
    // the reverse.
    const [stands, offered] = away ? [555, 444] : [444, 555]
    for (const { book } of devices) {
      const { sheet, r, c } = cellOf(book, 'cost')
      expect([sheet.name, sheet.cell(r, c)?.v]).toEqual(['Old', stands])
    }
    expect(told).toEqual([['Old', key(2, 2), offered]])
  },
)

// Each case gives the cuts, the row in which the other types, and the sheet and row where that
// record ends up. The list ends at row 9, so rows 12, 13 and 16 are free. In the last case the
// record goes from 2 to 12 and on to 16, and the typing has to follow both cuts.
test.each<[string, Act[], number, number, number]>([
  ['the first of two records', [cut(row(2), row(12), 1), cut(row(3), row(13), 1)], 2, 1, 12],
  ['the second of two records', [cut(row(2), row(12), 1), cut(row(3), row(13), 1)], 3, 1, 13],
  ['the first of two records, on its sheet,', [cut(row(2), row(12)), cut(row(3), row(13))], 2, 0, 12],
  ['a record that goes twice', [cut(row(2), row(12)), cut(row(12), row(16))], 2, 0, 16],
])('what one types goes with %s when another cuts them at once', (_what, cuts, from, on, to) => {
  for (const client of [1, 9]) {
    const devices = openTwo(client)
    const [{ book: mover }, { book: other }] = devices
    const line = new Line(devices, () => 1)
    // Read before anything happens, as the undo at the end must bring back exactly this: 12 for
    // row 2 and 22 for row 3.
    const was = other.sheets()[0].cell(from, 2)?.v
    for (const each of cuts) step(mover, each)
    // Typed into the old place without a settle after the cuts, so the other has not yet heard
    // that the record has left.
    step(other, book => book.setCell(book.sheets()[0], from, 2, { v: 444 }))
    const look = () => {
      line.settle()
      // The old place and the new one, from each book. The old one must read undefined, since a
      // value left there would mean that the typing had stayed behind.
      return devices.map(({ book }) => [book.sheets()[0].cell(from, 2)?.v, book.sheets()[on].cell(to, 2)?.v])
    }
    expect(look()).toEqual(devices.map(() => [undefined, 444]))
    // The other takes back his own typing only. The old cost has to come back where the record is
    // now, not where he typed.
    other.undo.undo()
    expect(look()).toEqual(devices.map(() => [undefined, was]))
  }
})

test.each([0, 1, null])(
  'what one types goes with its cell when another swaps two of them (away: %s)',
  away => {
    const names = (r: number): CellRange => ({ top: r, bottom: r, left: 1, right: 1 })
    // A free cell in column 9, beside the list. A swap needs it because a paste onto the second
    // cell would overwrite that before it had been cut.
    const aside = { ...names(2), left: 9, right: 9 }
    for (const client of [1, 9])
      for (const typed of [[2], [3], [2, 3], [3, 2]]) {
        const devices = openTwo(client)
        const [{ book: mover }, { book: other }] = devices
        const line = new Line(devices, () => (away === null ? 1 : 0))
        const told: unknown[] = []
        for (const { book } of devices) book.onOverruled = cells => told.push(...cells)
        const [first, second] = [2, 3].map(at => mover.sheets()[0].cell(at, 1)!.v)
        if (away !== null) line.disconnect(devices[away])
        // Three cuts: the upper cell aside, the lower one up, and the first from aside into the
        // lower place. For a moment each of them changes what a given address stands for.
        for (const [from, to] of [
          [names(2), aside],
          [names(3), names(2)],
          [aside, names(3)],
        ])
          step(mover, cut(from, to))
        for (const r of typed) step(other, book => book.setCell(book.sheets()[0], r, 1, { v: `new ${r}` }))
        if (away !== null) line.reconnect(devices[away])
        const look = () => {
          line.settle()
          return devices.map(({ book }) => [2, 3].map(at => book.sheets()[0].cell(at, 1)?.v))
        }
        // What was typed in row 3 is expected in row 2 and the other way round. With only row 2
        // typed, the names 'name 5' and 'name 1' end as 'name 1' and 'new 2'.
        const swapped = [typed.includes(3) ? 'new 3' : second, typed.includes(2) ? 'new 2' : first]
        expect([look(), told]).toEqual([[swapped, swapped], []])
        // Three undos for three cuts. The words go back with their cells, so the list reads the
        // other way round and still holds what the other typed.
        for (const _ of Array(3)) mover.undo.undo()
        expect(look()).toEqual([swapped.toReversed(), swapped.toReversed()])
      }
  },
)

/**
 * Spreads the old record first, so that a colour stays and only the value changes. On an empty
 * cell the spread adds nothing.
 */
const type =
  ({ top, left }: CellRange, v: string): Act =>
  book =>
    book.setCell(book.sheets()[0], top, left, { ...book.sheets()[0].cell(top, left), v })

test.each([0, 1, null])(
  'what one types goes with its cell when another moves that far from the list, though he types there too (away: %s)',
  away => {
    // The cells hold 'name 0' and 'name 5', and `far` is empty in column 9, well outside the four
    // titled columns.
    const [first, second, far] = [
      [1, 1],
      [2, 1],
      [2, 9],
    ].map(([r, c]): CellRange => ({ top: r, bottom: r, left: c, right: c }))
    for (const client of [1, 9]) {
      const devices = openTwo(client)
      const line = new Line(devices, () => (away === null ? 1 : 0))
      const told: unknown[] = []
      for (const { book } of devices)
        book.onOverruled = cells => told.push(...ownLost(cells).map(({ record }) => record.v))
      if (away !== null) line.disconnect(devices[away])
      // The first cell goes far away and the second takes its place. What the other types at
      // `first` therefore belongs to `far`, where he types a note of his own as well.
      for (const each of [cut(first, far), cut(second, first)]) step(devices[0].book, each)
      for (const each of [type(first, 'word'), type(far, 'note')]) step(devices[1].book, each)
      if (away !== null) line.reconnect(devices[away])
      line.settle()
      const [beside, same] = devices.map(({ book }) => valueAt(book, far))
      expect(same).toBe(beside)
      // The cell that moved in must be untouched, as the word was meant for the one that had left.
      expect(devices.map(({ book }) => valueAt(book, first))).toEqual(devices.map(() => 'name 5'))
      // Of two words in one cell he is told of the one that gave way.
      expect([beside, ...told].sort()).toEqual(['note', 'word'])
    }
  },
)

/**
 * UPPER holds 'name 5' and LOWER 'name 1'. FREE is the stock of row 2, which is empty, so a cut
 * into it overwrites nothing.
 */
const [UPPER, LOWER, FREE] = [
  [2, 1],
  [3, 1],
  [2, 3],
].map(([r, c]): CellRange => ({ top: r, bottom: r, left: c, right: c }))
const valueAt = (book: Workbook, { top, left }: CellRange) => book.sheets()[0].cell(top, left)?.v
/**
 * Changes the look of UPPER and leaves its value alone. The check further down compares with this
 * very constant to recognise the cases that colour.
 */
const paint: Act = book => book.styleCells(book.sheets()[0], UPPER, { fill: '#ff0000' })

test.each<[string, Act[], Act[], string[]]>([
  ['colours a cell and cuts it', [paint, cut(UPPER, FREE)], [type(UPPER, 'word 1')], ['word 1']],
  [
    'corrects a cell and cuts it',
    [type(UPPER, 'word 2'), cut(UPPER, FREE)],
    [type(UPPER, 'word 1')],
    ['word 1', 'word 2'],
  ],
  [
    'moves two cells, one after the other',
    [cut(UPPER, FREE), cut(LOWER, UPPER)],
    [type(UPPER, 'word 1'), type(FREE, 'word 2')],
    ['word 1', 'word 2'],
  ],
  [
    'colours one of two cells and swaps them',
    [paint, cut(UPPER, FREE), cut(LOWER, UPPER), cut(FREE, LOWER)],
    [type(UPPER, 'word 1'), type(LOWER, 'word 2')],
    ['word 1', 'word 2'],
  ],
])('one %s while another types: each word stands once, or its end is told', (_what, moves, words, typed) => {
  for (const client of [1, 9])
    for (const away of [0, 1, null]) {
      const devices = openTwo(client)
      const line = new Line(devices, () => (away === null ? 1 : 0))
      // A set, as both books may report the same word and it should count once.
      const told = new Set<unknown>()
      for (const { book } of devices)
        book.onOverruled = cells => {
          for (const { record } of ownLost(cells)) told.add(record.v)
        }
      if (away !== null) line.disconnect(devices[away])
      // The first device makes all the moves and the second types all the words, with no settle
      // between, so neither has heard of the other.
      for (const [i, acts] of [moves, words].entries()) for (const act of acts) step(devices[i].book, act)
      if (away !== null) line.reconnect(devices[away])
      line.settle()
      const [cells, others] = devices.map(({ book }) => [...book.sheets()[0].cells.values()])
      // Both books must hold the same number of cells, which catches a record that stays behind in
      // one of them.
      expect(others.length).toBe(cells.length)
      // Standing words and told words are put together before the comparison. A word that stands
      // twice, or that both stands and is reported, appears too often; one that vanishes silently
      // does not appear at all.
      const all = [...cells.map(({ v }) => v), ...told].filter(v => String(v).startsWith('word'))
      expect(all.sort()).toEqual(typed)
      // A look and a word go together.
      if (moves[0] === paint && !told.size)
        expect(cells.filter(({ s }) => s?.fill === '#ff0000').map(({ v }) => v)).toEqual(['word 1'])
    }
})

test.each<[string, Act, boolean]>([
  ['colours that', book => book.styleCells(book.sheets()[0], LOWER, { fill: '#ff0000' }), false],
  ['types there', type(LOWER, 'word'), true],
])(
  'of a cell that one cuts and pastes into another nothing is lost when somebody else %s',
  (_what, act, isOther) => {
    for (const client of [1, 9])
      for (const away of [0, 1, null]) {
        const devices = openTwo(client)
        const line = new Line(devices, () => (away === null ? 1 : 0))
        const told: unknown[] = []
        for (const { book } of devices)
          book.onOverruled = cells => told.push(...ownLost(cells).map(({ record }) => record.v))
        // Read before the cut, as UPPER is empty afterwards. It is 'name 5'.
        const moved = valueAt(devices[0].book, UPPER)
        if (away !== null) line.disconnect(devices[away])
        step(devices[0].book, cut(UPPER, LOWER))
        step(devices[1].book, act)
        // Taken from the second book before the two sides meet, so this is what its user saw in
        // the cell: 'word' if he typed there.
        const other = valueAt(devices[1].book, LOWER)
        if (away !== null) line.reconnect(devices[away])
        line.settle()
        const [stands, same] = devices.map(({ book }) => valueAt(book, LOWER))
        expect(same).toBe(stands)
        // If the other typed, one value stands and the other one is told, whichever wins. If he
        // only coloured the cell, the moved value stands and nothing may be told.
        expect([stands, ...told].sort()).toEqual((isOther ? [moved, other] : [moved]).sort())
        // The rest applies only where the typed word has won over the pasted cell.
        if (!isOther || stands !== other) continue
        for (const values of [
          [moved, other],
          [undefined, other],
          [moved, other],
        ]) {
          // A first value means that the cut is taken back and UPPER is filled again; undefined
          // means that it is made again. Neither way may touch the word in LOWER, since that
          // belongs to the other.
          if (values[0]) devices[0].book.undo.undo()
          else devices[0].book.undo.redo()
          line.settle()
          for (const { book } of devices) expect([valueAt(book, UPPER), valueAt(book, LOWER)]).toEqual(values)
        }
      }
  },
)

test('of two cells that are pasted into one, the later one stays where it was', () => {
  for (const client of [1, 9])
    for (const away of [0, 1, null]) {
      const devices = openTwo(client)
      const line = new Line(devices, () => (away === null ? 1 : 0))
      const told: unknown[] = []
      for (const { book } of devices) book.onOverruled = cells => told.push(...cells)
      // Row 4 holds 'name 6'. The two devices cut different cells, and both paste into LOWER.
      const other = { top: 4, left: 1, bottom: 4, right: 1 }
      const words = [UPPER, other].map(range => valueAt(devices[0].book, range))
      if (away !== null) line.disconnect(devices[away])
      // Device 0 cuts UPPER and device 1 cuts the other cell, before either hears of it.
      for (const [i, from] of [UPPER, other].entries()) step(devices[i].book, cut(from, LOWER))
      if (away !== null) line.reconnect(devices[away])
      for (const act of [null, 'undo', 'redo'] as const) {
        // The first round only lets the line settle; the next two take the first device's cut back
        // and make it again.
        if (act) devices[0].book.undo[act]()
        line.settle()
        for (const { book } of devices) {
          const left = typedIn(book.sheets()[0]).flat()
          // Counts both names over the whole sheet rather than at fixed places, because either cut
          // may be the one that gives way. Two hits are expected after every round, so neither
          // name may be dropped.
          expect(left.filter(v => words.includes(v as string))).toHaveLength(2)
        }
      }
      expect(told).toEqual([])
    }
})

test('a cell that one pastes, takes back and pastes again stands, though another colours it meanwhile', () => {
  for (const client of [1, 9])
    for (const [gap, later] of [0, 1, 2, 3].flatMap(gap => [0, 1, 2, 3].map(later => [gap, later]))) {
      const devices = openTwo(client)
      const [{ book: mover }, { book: other }] = devices
      const line = new Line(devices, () => 1)
      // Lets only some ticks pass instead of settling, so messages may still be under way when the
      // next thing happens.
      const wait = (ticks: number) => {
        for (let tick = 0; tick < ticks; tick++) line.tick()
      }
      const moved = valueAt(mover, UPPER)
      step(mover, cut(UPPER, LOWER))
      line.settle()
      mover.undo.undo()
      wait(gap)
      mover.undo.redo()
      wait(later)
      // Depending on the two waits, the other colours the cell before or after hearing of the undo
      // and the redo. The sixteen pairs of waits go through these moments, and in each the pasted
      // value must stand in both books.
      other.styleCells(other.sheets()[0], LOWER, { fill: '#ff0000' })
      line.settle()
      expect([gap, later, ...devices.map(({ book }) => valueAt(book, LOWER))]).toEqual([
        gap,
        later,
        moved,
        moved,
      ])
    }
})

test('a price stays with its record that somebody deletes, sorts around and brings back while a third, who is away, sorts too', () => {
  // Two copies come from openTwo and a third is made from the first. In the order of the books,
  // the first is the one who is away, the second deletes and sorts, and the third types.
  const [one, two] = openTwo(1)
  const devices = [one, two, ...copiesOf(one.book, [7])]
  const [away, deletes, types] = devices.map(({ book }) => book)
  const line = new Line(devices, () => 0)
  const act = (book: Workbook, what: Act) => {
    step(book, what)
    line.settle()
  }
  /** Only the rows in view, as in a filtered list. */
  const turn =
    (...rows: number[]): Act =>
    book => {
      const bottom = book.sheets()[0].usedEnd().row
      // Builds an order for the rows below the titles in which the listed ones are reversed and
      // the others stay. turn(0, 1, 5, 6, 7) exchanges 0 with 7 and 1 with 6 and leaves 5 alone.
      // Index 0 is sheet row 1, so the length equals the last used row. A reversal is its own
      // inverse, so it does not matter in which direction the order is read.
      const order = Array.from({ length: bottom }, (_, i) =>
        rows.includes(i) ? rows.at(-1 - rows.indexOf(i))! : i,
      )
      reorderRows(book, book.sheets()[0], { ...row(bottom), top: 1 }, order)
    }
  line.disconnect(one)
  // Row 6 is 'code 5', the record this test follows. The first device is offline and still has it
  // when it sorts in the next line.
  act(deletes, remove(6))
  act(away, turn(0, 1, 5, 6, 7))
  act(deletes, turn(0, 1, 2, 3, 5))
  // Takes back the sort only, as step has kept it apart from the deletion. The deletion itself is
  // undone later, after the third user has put a new record in the same place.
  act(deletes, book => book.undo.undo())
  act(types, insert(6))
  act(types, book => put(book, book.sheets()[0], [['new', 'new name', 1]], 6))
  act(deletes, book => book.undo.undo())
  // The deleted record must be back in row 6 here, above the new one, or else the price would land
  // in another record.
  act(types, book => book.setCell(book.sheets()[0], 6, 2, { v: 444 }))
  line.reconnect(one)
  line.settle()
  for (const { book } of devices) {
    const cells = typedIn(book.sheets()[0])
    expect(cells.find(([code]) => code === 'code 5')?.slice(0, 3)).toEqual(['code 5', 'name 7', 444])
    expect(emptyRows(book)).toEqual([])
    // The titles, nine articles and the new record make eleven rows, so nothing is doubled or
    // dropped.
    expect(cells).toHaveLength(11)
  }
})

test.each<[string, Act, string]>([
  ['has filled the old place', book => put(book, book.sheets()[0], [['new', 'new name', 1]], 2), 'code 5'],
  ['has deleted the old place', remove(2), 'code 5'],
])('a moved record stays where it is when somebody %s', (_what, act, above) => {
  const devices = openTwo(1)
  const [{ book: mover }, { book: other }] = devices
  const line = new Line(devices, () => 0)
  // Only the insert and the cut, without the removal. X stands in row 6 and its old row 2 is empty
  // but still there, which the other then fills or deletes.
  for (const each of MOVES['cuts its row into a new one'].slice(0, 2)) step(mover, each)
  line.settle()
  act(other)
  line.settle()
  const told: boolean[] = []
  // The undo finds no free place to go back to and reports that it was skipped. The callback gets
  // true in both cases, and exactly once.
  mover.undo.onSkipped = isFilled => told.push(isFilled)
  mover.undo.undo()
  line.settle()
  for (const { book } of devices) {
    const codes = typedIn(book.sheets()[0]).map(([code]) => code)
    expect(codes.filter(code => code === 'X')).toHaveLength(1)
    // Despite the name `above`, this is the code of the row directly below X. 'code 5' was pushed
    // there by the inserted row, so X has not left its place.
    expect(codes[codes.indexOf('X') + 1]).toBe(above)
  }
  expect(told).toEqual([true])
})

test('a moved record that somebody has deleted does not come back with the undo of the move', () => {
  const devices = openTwo(1)
  const [{ book: mover }, { book: other }] = devices
  const line = new Line(devices, () => 0)
  for (const each of MOVES['cuts its row into a new one'].slice(0, 2)) step(mover, each)
  line.settle()
  // After the insert and the cut, row 6 is where X stands. The other deletes the record itself,
  // not the place it came from.
  remove(6)(other)
  line.settle()
  mover.undo.undo()
  line.settle()
  for (const { book } of devices) expect(() => cellOf(book, 'code')).toThrow('gone')
})

test.each([0, 1])(
  'cells that are cut out of a list stay together when a row comes in above them (away: %i)',
  away => {
    const devices = openTwo(1)
    const [{ book: mover }, { book: other }] = devices
    const line = new Line(devices, () => 0)
    line.disconnect(devices[away])
    // Cuts the record sideways, to columns 6 to 9 of the same row. The place it goes to is then
    // pushed down by the row that comes in above.
    step(mover, cut(row(2), { top: 2, bottom: 2, left: 6, right: 9 }))
    step(other, insert(1))
    // The other has put in a row at 1, so in his book the cost of X stands in row 3.
    step(other, book => book.setCell(book.sheets()[0], 3, 2, { v: 444 }))
    line.reconnect(devices[away])
    line.settle()
    for (const { book } of devices) {
      const cells = typedIn(book.sheets()[0]).find(each => each.includes('X'))!
      // All three values must be in one row, starting in column 6. If the new row had shifted only
      // some of them, they would stand in different rows.
      expect(cells.filter(v => v !== null)).toEqual(['X', 'name 5', 444])
      expect(cells.indexOf('X')).toBe(6)
    }
  },
)

test.each([2, 3])(
  'a record that was moved is moved again without a connection (steps heard of: %i)',
  heard => {
    const steps = MOVES['cuts its row into a new one']
    for (const client of [1, 9])
      for (const isSorted of [false, true]) {
        const devices = openTwo(client)
        const [{ book: mover }, { book: other }] = devices
        const line = new Line(devices, () => 0)
        // After two steps X is in row 6 and its old row still stands empty; after three that row
        // is gone and X is in row 5.
        for (const each of steps.slice(0, heard)) step(mover, each)
        line.disconnect(devices[1])
        for (const each of steps.slice(heard)) step(mover, each)
        if (isSorted) MOVES.sorts.forEach(each => void step(mover, each))
        const { sheet, r, c } = cellOf(mover, 'cost')
        // The mover types the cost after his last step, so the second move, made without knowledge
        // of this, must carry 444 along.
        mover.setCell(sheet, r, c, { v: 444 })
        const from = cellOf(other, 'code').r
        // The row that is put in at 1 pushes the article down, hence from + 1 for both the cut and
        // the removal.
        const again = [insert(1), cut(row(from + 1), row(1)), remove(from + 1)]
        for (const each of again) step(other, each)
        line.reconnect(devices[1])
        const look = () => {
          line.settle()
          for (const { book } of devices) {
            const articles = typedIn(book.sheets()[0]).filter(cells => cells.includes('X'))
            expect(articles.map(cells => cells.slice(0, 3))).toEqual([['X', 'name 5', 444]])
          }
        }
        look()
        // Asked only where the other had heard of the whole first move before he went offline.
        if (heard === steps.length) expect(emptyRows(mover)).toEqual([])
        for (const way of ['undo', 'redo'] as const)
          for (const _ of again) {
            other.undo[way]()
            look()
          }
      }
  },
)

test.each(Object.keys(MOVES).filter(move => !move.includes('another sheet')))(
  'what one types in a record while another %s is in it, though he sorts the list too',
  move => {
    // Looks for the article each time instead of using a fixed cell, as the other may have sorted
    // before he types.
    const type: Act = book => {
      const { sheet, r, c } = cellOf(book, 'cost')
      book.setCell(sheet, r, c, { v: 444 })
    }
    const [sort] = MOVES.sorts
    // Takes every beginning of the move, from its first step alone up to the whole, so that
    // unfinished moves are tried too.
    for (const client of [1, 9])
      for (const away of [null, 0, 1])
        for (const steps of MOVES[move].map((_, i, all) => all.slice(0, i + 1)))
          for (const work of [[type], [sort, type], [type, sort]]) {
            const devices = openTwo(client)
            const [{ book: mover }, { book: other }] = devices
            const line = new Line(devices, () => 0)
            const told: unknown[] = []
            for (const { book } of devices) book.onOverruled = cells => told.push(cells)
            if (away !== null) line.disconnect(devices[away])
            for (const each of work) step(other, each)
            for (const each of steps) step(mover, each)
            if (away !== null) line.reconnect(devices[away])
            const costs = () => {
              line.settle()
              return devices.map(({ book }) => {
                const list = typedIn(book.sheets()[0])
                // Gives one cost for each row that holds X. A doubled article would give two
                // numbers and a lost one none, and both differ from the single value expected.
                return list.flatMap(cells => (cells.includes('X') ? cells[list[0].indexOf('cost')] : []))
              })
            }
            const where = [client, away, steps.length, work.length]
            expect([...where, ...costs(), told]).toEqual([...where, [444], [444], []])
            if (steps.length === MOVES[move].length) expect(emptyRows(mover)).toEqual([])
            // Only where typing was the other's last step does one undo take it back. The cost
            // must then return to 12 in the record's present place.
            if (work.at(-1) !== type) continue
            other.undo.undo()
            expect([...where, ...costs()]).toEqual([...where, [12], [12]])
          }
  },
)

test.each([null, 0, 1])('formulas that are typed while their article is moved name it (away: %s)', away => {
  for (const steps of [2, 3]) {
    const devices = openTwo(1)
    const [{ book: mover }, { book: other }] = devices
    const line = new Line(devices, () => 0)
    if (away !== null) line.disconnect(devices[away])
    const [prices, old] = other.sheets()
    // Both formulas name C3, the cost of X in row 2, once from the other sheet and once from its
    // own.
    step(other, book => book.setCell(old, 9, 0, { f: '=Prices!C3' }))
    step(other, book => book.setCell(prices, 9, 3, { f: '=C3*2' }))
    for (const each of MOVES['cuts its row into a new one'].slice(0, steps)) step(mover, each)
    if (away !== null) line.reconnect(devices[away])
    line.settle()
    for (const { book } of devices) {
      const { r, c } = cellOf(book, 'cost')
      const formulas = book.sheets().flatMap(sheet => [...sheet.cells.values()].flatMap(({ f }) => f ?? []))
      // After two steps the article stands in row 6 and the formulas must read C7; after three it
      // is in row 5 and they must read C6.
      expect(formulas.sort()).toEqual([`=${cellName(r, c)}*2`, `=Prices!${cellName(r, c)}`].sort())
    }
  }
})

const one = (r: number, c: number): CellRange => ({ top: r, bottom: r, left: c, right: c })

// The last entry is where the cost of X ends once the other has put in a row at 5. Row 17 becomes
// 18, which is A19, and row 14 becomes 15, which is C16. In the swap X ends in row 3, above the
// new row, so C4 stays as it is.
test.each<[string, Act[], string]>([
  ['two cells of a record to two places', [cut(one(2, 1), one(14, 5)), cut(one(2, 2), one(17, 0))], 'A19'],
  ['a record far from its list', [cut(row(2), row(14))], 'C16'],
  [
    'two records, each to the place of the other',
    [cut(row(2), row(14)), cut(row(3), row(2)), cut(row(14), row(3))],
    'C4',
  ],
])('one cuts %s while another puts in a row, writes there and names it', (_what, cuts, place) => {
  for (const client of [1, 9])
    for (const away of [null, 0, 1]) {
      const devices = openTwo(client)
      const [{ book: mover }, { book: other }] = devices
      const line = new Line(devices, () => 0)
      const told: unknown[] = []
      for (const { book } of devices) book.onOverruled = cells => told.push(cells)
      if (away !== null) line.disconnect(devices[away])
      const work: Act[] = [
        insert(5),
        book => book.setCell(book.sheets()[0], 2, 2, { v: 444 }),
        book => book.setCell(book.sheets()[0], 20, 7, { f: '=C3*2' }),
      ]
      for (const each of work) step(other, each)
      for (const each of cuts) step(mover, each)
      if (away !== null) line.reconnect(devices[away])
      const costs = () => {
        line.settle()
        // Lists the formulas and the cells that hold 12 or 444. The old cost is included so that
        // one left behind anywhere shows up beside the new one.
        return devices.map(({ book }) =>
          [...book.sheets()[0].cells.entries()].flatMap(
            ([k, { v, f }]) =>
              f ?? (v === 12 || v === 444 ? `${cellName(...(unkey(k) as [number, number]))} ${v}` : []),
          ),
        )
      }
      const where = [client, away]
      const expected = [`${place} 444`, `=${place}*2`]
      expect([...where, ...costs().map(each => each.sort()), told]).toEqual([
        ...where,
        ...[expected, expected].map(each => each.toSorted()),
        [],
      ])
    }
})

test.each([null, 0, 1])(
  'records that one adds, sorts or deletes are whole though another moves a column (away: %s)',
  away => {
    // The formula '=B3' names the name of the very record it stands in, as the new row is row 2.
    // When the name column moves, the formula has to follow it.
    const add: Act = book => {
      insert(2)(book)
      put(book, book.sheets()[0], [['new', 'new name', 5, '=B3']], 2)
    }
    for (const client of [1, 9])
      for (const [work, count] of [
        [[add], 11],
        [MOVES.sorts, 10],
        [[add, ...MOVES.sorts], 11],
        [[remove(2)], 9],
      ] as const) {
        // The counts include the title row: ten rows at first, eleven with the added record and
        // nine after a deletion.
        const devices = openTwo(client)
        const [{ book: mover }, { book: other }] = devices
        const line = new Line(devices, () => 0)
        const told: unknown[] = []
        for (const { book } of devices) book.onOverruled = cells => told.push(cells)
        if (away !== null) line.disconnect(devices[away])
        for (const each of work) step(other, each)
        for (const each of MOVES['cuts its codes into a new column']) step(mover, each)
        if (away !== null) line.reconnect(devices[away])
        line.settle()
        for (const { book } of devices) {
          const list = typedIn(book.sheets()[0])
          const column = (title: string) => list[0].indexOf(title)
          expect([list.length, told]).toEqual([count, []])
          for (const cells of list.slice(1)) {
            const [code, ...rest] = ['code', 'name', 'cost'].map(title => cells[column(title)])
            // Works the expected name and cost out from the code by the rule used in openTwo, so
            // that each row is checked for belonging together wherever it stands. 'code 4' gives
            // 4, hence 'name 2' and 24.
            const i = code === 'X' ? 1 : Number(String(code).slice(5))
            const expected = [`name ${(i * 5) % 9}`, i === 1 ? 12 : 20 + i]
            expect([code, ...rest]).toEqual([code, ...(code === 'new' ? ['new name', 5] : expected)])
          }
          const r = list.findIndex(cells => cells.includes('new'))
          if (r > 0) expect(list[r][column('stock')]).toBe(`=${cellName(r, column('name'))}`)
        }
      }
  },
)

test.each([null, 0, 1])(
  'a record that two cut out of the list stands once, with the colour that one gave it (away: %s)',
  away => {
    // Each number is the row into which that device cuts the article. With a single entry the
    // second device colours the cost instead; otherwise both cut, into the same row or into
    // different ones.
    for (const rows of [[20], [20, 20], [20, 26]]) {
      const devices = openTwo(1)
      const line = new Line(devices, () => 0)
      if (away !== null) line.disconnect(devices[away])
      for (const [i, { book }] of devices.entries())
        if (rows[i]) step(book, cut(row(2), row(rows[i])))
        else step(book, () => WORK['colours its cost'][0](book, cellOf(book, 'cost')))
      if (away !== null) line.reconnect(devices[away])
      line.settle()
      for (const { book } of devices) {
        const articles = typedIn(book.sheets()[0]).filter(cells => cells.includes('X'))
        expect(articles.map(cells => cells.slice(0, 3))).toEqual([['X', 'name 5', 12]])
        if (rows.length < 2) expect(WORK['colours its cost'][1](cellOf(book, 'cost'))).toBe(true)
      }
    }
  },
)

test.each([null, 0, 1])(
  'whatever names a list from another sheet names none of the rows that come in while it is sorted (away: %s)',
  away => {
    for (const client of [1, 9]) {
      const devices = openTwo(client)
      const [{ book: sorter }, { book: other }] = devices
      const line = new Line(devices, () => 0)
      // Nine formulas, from C2 to C10, one for each row of the list from top to bottom. They start
      // in row 9 of 'Old', below what stands there.
      const named = Array.from({ length: 9 }, (_, i) => [`=Prices!C${i + 2}`])
      put(sorter, sorter.sheets()[1], named, 9)
      line.settle()
      if (away !== null) line.disconnect(devices[away])
      MOVES.sorts.forEach(each => void step(sorter, each))
      step(other, insert(7))
      if (away !== null) line.reconnect(devices[away])
      line.settle()
      for (const { book } of devices) {
        const [prices, old] = book.sheets()
        // Rows below the titles that have a code. The empty row that came in is left out, so no
        // formula may name it, and the nine formulas must still name the nine records' rows from
        // top to bottom.
        const rows = [...typedIn(prices).keys()].filter(r => r && prices.cell(r, 0))
        expect(typedIn(old).slice(9)).toEqual(rows.map(r => [`=Prices!C${r + 1}`, null, null, null]))
      }
    }
  },
)

test.each([null, 0, 1])('a comment made while its record is moved goes along (away: %s)', away => {
  const steps = MOVES['cuts its row into a new one']
  for (const count of [2, 3]) {
    const devices = openTwo(1)
    const [{ book: mover }, { book: other }] = devices
    const line = new Line(devices, () => 0)
    if (away !== null) line.disconnect(devices[away])
    for (const each of steps.slice(0, count)) step(mover, each)
    const [sheet] = other.sheets()
    // Set at the old place, key(2, 2), before the other has heard of the move. It must turn up in
    // row 6 after two steps and in row 5 after three.
    sheet.comments.set(key(2, 2), { id: 't', items: [{ author: 'a', text: 'why?', at: 1 }], resolved: false })
    if (away !== null) line.reconnect(devices[away])
    line.settle()
    for (const { book } of devices)
      expect([...book.sheets()[0].comments.keys()]).toEqual([key(count === 3 ? 5 : 6, 2)])
  }
})

test.each([null, 0, 1])(
  'a cell emptied while its record is cut to free cells beside the list stays empty (away: %s)',
  away => {
    const devices = openTwo(1)
    const [{ book: mover }, { book: other }] = devices
    const line = new Line(devices, () => 0)
    if (away !== null) line.disconnect(devices[away])
    step(mover, cut(row(2), { top: 2, bottom: 2, left: 6, right: 9 }))
    // Emptying is work like typing. If the cut simply brought its own copy of the cell, the cost
    // of 12 would come back.
    step(other, book => book.setCell(book.sheets()[0], 2, 2, null))
    if (away !== null) line.reconnect(devices[away])
    const look = (...codes: unknown[]) => {
      line.settle()
      for (const { book } of devices)
        expect(typedIn(book.sheets()[0])[2].filter(v => v !== null)).toEqual(codes)
    }
    look('X', 'name 5')
    mover.undo.undo()
    look('X', 'name 5')
    mover.undo.redo()
    look('X', 'name 5')
  },
)

/**
 * Puts a comment thread on the cost of X, wherever that stands for the one who writes. `at` gives
 * the order of the two remarks: the sorter's has 1 and the other's 2.
 */
const comment =
  (text: string, at: number): Act =>
  book => {
    const { sheet, r, c } = cellOf(book, 'cost')
    sheet.comments.set(key(r, c), { id: text, items: [{ author: '', text, at }], resolved: false })
  }
const sort = MOVES.sorts[0]
const undo: Act = book => book.undo.undo()
/**
 * Adds a record 'Y' in a new row 5 with a comment of its own. That comment has to stay with Y when
 * the sort moves the rows, and must not mix with the thread on X.
 */
const recordAnew: Act = book => {
  const [sheet] = book.sheets()
  shiftCells(book, sheet, 'rows', 5, 1)
  for (const [c, v] of ['Y', 'name 99', 99].entries()) book.setCell(sheet, 5, c, { v })
  sheet.comments.set(key(5, 2), { id: 'new', items: [{ author: '', text: 'new', at: 3 }], resolved: false })
}

test.each([
  ['deletes its row and undoes that', [comment('other', 2), remove(2), undo]],
  ['deletes its row, sorts and undoes both', [comment('other', 2), remove(2), sort, undo, undo]],
  ['deletes its row, undoes that and comments', [remove(2), undo, comment('other', 2)]],
  ['deletes a row, and undoes that', [comment('other', 2), remove(1), undo]],
  ['comments on a new record and sorts', [comment('other', 2), recordAnew, sort]],
])('comments of both on one cell stay while one sorts and the other %s', (_, acts) => {
  for (const away of [0, 1])
    for (const client of [1, 9]) {
      const devices = openTwo(client)
      const [{ book: sorter }, { book: other }] = devices
      const line = new Line(devices, () => 0)
      line.disconnect(devices[away])
      // Both sides act between disconnect and reconnect, so two threads arise for one cell while
      // the rows stand in a different order on each side.
      for (const act of [sort, comment('sorter', 1)]) step(sorter, act)
      for (const act of acts) step(other, act)
      line.reconnect(devices[away])
      line.settle()
      for (const { book } of devices) {
        const [sheet] = book.sheets()
        // Names each thread by the code of the record it stands in, as the row itself depends on
        // the sort. The two remarks on X must come out as one thread, with 'sorter' before
        // 'other'.
        const said = [...sheet.comments.entries()].map(([k, { items }]) => {
          const [r] = unkey(k)
          return [sheet.cell(r, 0)?.v, ...items.map(({ text }) => text)]
        })
        const expected = [['X', 'sorter', 'other'], ...(acts.includes(recordAnew) ? [['Y', 'new']] : [])]
        expect(said.sort(), `away ${away}, client ${client}`).toEqual(expected)
      }
    }
})

test('a comment made in a moved record goes back with it', () => {
  const devices = openTwo(1)
  const [{ book: mover }, { book: other }] = devices
  const line = new Line(devices, () => 0)
  const steps = MOVES['cuts its row into a new one']
  for (const each of steps) step(mover, each)
  line.settle()
  const { sheet, r, c } = cellOf(other, 'cost')
  // Written at the record's new place, after the move is complete. The three undos know nothing of
  // this comment, yet must take it back to row 2 with the record.
  sheet.comments.set(key(r, c), { id: 't', items: [{ author: 'a', text: 'why?', at: 1 }], resolved: false })
  line.settle()
  for (const _ of steps) mover.undo.undo()
  line.settle()
  for (const { book } of devices) expect([...book.sheets()[0].comments.keys()]).toEqual([key(2, 2)])
})

/**
 * What the article must look like once the other has taken his own work back: the old cost, no
 * colour, no formula. Inserting a record has no entry, so the next test leaves it out.
 */
const REPLACED: Record<string, (cost: Place) => boolean> = {
  'types its cost': ({ sheet, r, c }) => sheet.cell(r, c)?.v === 12,
  'empties its cost': ({ sheet, r, c }) => sheet.cell(r, c)?.v === 12,
  'colours its cost': ({ sheet, r, c }) => !sheet.cell(r, c)?.s?.fill,
  'works out its stock': ({ sheet, r, c }) => !sheet.cell(r, c + 1),
}

test.each(Object.keys(MOVES).flatMap(move => Object.keys(REPLACED).map(work => [work, move] as const)))(
  'who %s takes that back wherever another has moved the record meanwhile: he %s',
  (work, move) => {
    // Across sheets, steps go along only with a move of which their user has heard by itself.
    for (const isAtOnce of move.includes('another sheet') ? [false] : [false, true]) {
      const devices = openTwo(1)
      const [{ book: mover }, { book: other }] = devices
      const line = new Line(devices, () => 0)
      step(other, book => WORK[work][0](book, cellOf(book, 'cost')))
      if (!isAtOnce) line.settle()
      for (const each of MOVES[move]) {
        step(mover, each)
        if (!isAtOnce) line.settle()
      }
      line.settle()
      const look = (isThere: (cost: Place) => boolean) => {
        line.settle()
        for (const { book } of devices)
          expect([isAtOnce, isThere(cellOf(book, 'cost'))]).toEqual([isAtOnce, true])
      }
      // The work was done before the move, but is taken back after it. Undo and redo must both act
      // on the article where it stands now, not at the cell in which the work was done.
      other.undo.undo()
      look(REPLACED[work])
      other.undo.redo()
      look(WORK[work][1])
    }
  },
)

test.each([null, 0, 1])(
  'an article that two move at once stands once, is named there, and no row stays empty (away: %s)',
  away => {
    // The second user either moves the record up or makes exactly the same move as the first, so
    // both a conflict and an agreement are tried.
    const up = [insert(1), cut(row(3), row(1)), remove(3)]
    for (const others of [up, MOVES['cuts its row into a new one']]) {
      const devices = openTwo(1)
      const line = new Line(devices, () => 0)
      const told: unknown[] = []
      for (const { book } of devices) book.onOverruled = cells => told.push(cells)
      const [{ book: first }, { book: second }] = devices
      put(first, first.sheets()[1], [['=Prices!C3']], 9)
      line.settle()
      if (away !== null) line.disconnect(devices[away])
      for (const each of MOVES['cuts its row into a new one']) step(first, each)
      for (const each of others) step(second, each)
      if (away !== null) line.reconnect(devices[away])
      line.settle()
      for (const { book } of devices) {
        // Two cuts of one row must not leave two articles, and the rows that both have put in for
        // them must not stay empty.
        expect(typedIn(book.sheets()[0]).filter(cells => cells.includes('X'))).toHaveLength(1)
        expect(emptyRows(book)).toEqual([])
        const { r, c } = cellOf(book, 'cost')
        expect(book.sheets()[1].cell(9, 0)?.f).toBe(`=Prices!${cellName(r, c)}`)
      }
      expect(told).toEqual([])
    }
  },
)

test.each([null, 0, 1])(
  'a picture that is cut and pasted stays one, as others resize it (away: %s)',
  away => {
    const devices = openTwo(1)
    const [mine, theirs] = devices.map(({ book }) => book.sheets()[0].objects)
    const line = new Line(devices, () => 0)
    const at = (r: number) => ({ r, c: 0, dx: 0, dy: 0 })
    const picture = { kind: 'picture' as const, src: 'data:,', anchor: at(1), w: 100, h: 80 }
    devices[0].book.transact(() => mine.set('p', picture))
    line.settle()
    if (away !== null) line.disconnect(devices[away])
    devices[0].book.transact(() => mine.delete('p'))
    devices[1].book.transact(() => theirs.set('p', { ...picture, w: 300 }))
    // The cut and the paste use the same id 'p', and the resize falls between them. The result has
    // to take its anchor from the paste and its width of 300 from the resize, instead of losing
    // one of the two.
    devices[0].book.transact(() => mine.set('p', { ...picture, anchor: at(20) }))
    if (away !== null) line.reconnect(devices[away])
    line.settle()
    for (const objects of [mine, theirs])
      expect([...objects.values()]).toEqual([{ ...picture, anchor: at(20), w: 300 }])
  },
)

test('a move that is taken back after another has renamed the sheet leaves formulas naming the article', () => {
  const devices = openTwo(1)
  const [{ book: mover }, { book: other }] = devices
  const line = new Line(devices, () => 0)
  mover.ydoc.transact(() => put(mover, mover.sheets()[1], [['=Prices!C3']], 9), 'seed')
  const steps = MOVES['cuts its row into a new one']
  for (const each of steps) step(mover, each)
  line.settle()
  // The rename comes after the move and before its undo. The formula must therefore end with the
  // old cell but the new sheet name, '=Goods!C3', and not with the text it had before.
  renameSheet(other, other.sheets()[0], 'Goods')
  line.settle()
  for (const _ of steps) mover.undo.undo()
  line.settle()
  for (const { book } of devices) expect(book.sheets()[1].cell(9, 0)?.f).toBe('=Goods!C3')
})

test('a formula goes on naming its cell when another pastes one over that and takes it back', () => {
  const devices = openTwo(1)
  const [{ book: mover }, { book: other }] = devices
  const line = new Line(devices, () => 0)
  // `cost` is C3 and `next` is C6. The mover pastes C6 over C3, the cell that the other's formula
  // names.
  const [cost, next] = [2, 5].map((r): CellRange => ({ top: r, bottom: r, left: 2, right: 2 }))
  const [typed, late] = [9, 10]
  const formulas = () => devices.map(({ book }) => [typed, late].map(r => book.sheets()[0].cell(r, 3)?.f))
  step(other, book => book.setCell(book.sheets()[0], typed, 3, { f: '=C3*2' }))
  line.settle()
  step(mover, cut(next, cost))
  line.settle()
  for (const way of ['undo', 'redo', 'undo'] as const) {
    mover.undo[way]()
    line.settle()
    // The formula names C3 throughout, whether the pasted cell stands there or the old one. The
    // second entry is undefined because row 10 gets its formula only later.
    expect([way, ...formulas()]).toEqual([way, ['=C3*2', undefined], ['=C3*2', undefined]])
  }

  // What he types before he hears of a cut names the cell where it went.
  step(mover, cut(next, cost))
  // The cell C6 has just been cut to C3, but this user has not heard of it. His formula means the
  // cell that moved, so it must end as '=C3*2'.
  step(other, book => book.setCell(book.sheets()[0], late, 3, { f: '=C6*2' }))
  line.settle()
  expect(formulas()).toEqual(Array(2).fill(['=C3*2', '=C3*2']))
})
