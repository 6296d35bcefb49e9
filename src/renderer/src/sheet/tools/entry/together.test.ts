// Several people who type in one list, each in a window of his own.

import { describe, expect, onTestFinished, test } from 'vitest'
import * as Y from 'yjs'
import { orphansOf } from '../../../lib/orphans'
import { Line } from '../../../lib/testing/line'
import { clippedRange, type KeyMove } from '../../commands'
import { parseRange } from '../../model/address'
import { copyRange } from '../../model/clipboard'
import { renameSheet, shiftCells } from '../../model/positions'
import { moveLog } from '../../model/together/moves'
import { findRecord, markRecord } from '../../model/together/recordMark'
import type { Sheet } from '../../model/workbook'
import { Workbook } from '../../model/workbook'
import { bookOf, put, TYPED_VALUES, typedIn } from '../../testing/books'
import { sortRange, usedRows } from '../../testing/lists'
import { randomFrom } from '../../testing/random'
import { screenOf } from '../../testing/screen'
import { bring, twoWindows } from '../../testing/twoWindows'
import { followCutBlocks, followMoves, followRecords, joinMetRecords } from './following'
import { tellOverruled } from './overruled'

/**
 * Tests how entries, records, undo steps and filters hold together when several people change one
 * list. Most tests have one person type through a screen while another inserts, deletes, sorts,
 * filters or undoes; both sheets are then compared, and the cards in `orphans` show what was
 * offered back. Two setups are used: `twoWindows` passes changes on at once, while `twoScreens`
 * and the hand-made workbooks stay apart until a `Line` or `bring` carries updates between them.
 * With a `Line`, what is ticked, settled or disconnected before a step decides what each person
 * knew when acting.
 */
const OPEN = { onOpen: [followMoves, followCutBlocks, followRecords, joinMetRecords, tellOverruled] }

const GOODS = [
  ['No', 'Name', 'Price'],
  [1, 'tea', 5],
  [2, 'coffee', 7],
  [3, 'sugar', 2],
  [null, 'Total', '=SUM(C2:C4)'],
]

/**
 * Column 1 holds the names in `GOODS`, by which most tests recognise a record after it has moved.
 */
const columnOf = (sheet: Sheet, c = 1) => typedIn(sheet).map(row => row[c])

function openList() {
  // Only `here` gets a screen with listeners. `there` is the other person, whose changes are made
  // straight on the workbook and show up here without a further step.
  const { here, there } = twoWindows(GOODS)
  const orphans = orphansOf(here.book.ydoc)
  onTestFinished(orphans.subscribe(() => undefined))
  return { ...screenOf(here.book, OPEN), here, there, orphans }
}

type Rows = Parameters<typeof bookOf>[0]

/** One workbook in the windows of two people. */
function twoScreens(rows: Rows = GOODS.slice(0, 4)) {
  // Both documents begin from the same encoded state, so they share one history and later updates
  // can be merged. Nothing joins them yet: a test has to put a `Line` between them. Here he has
  // client id 1 and she has 2.
  const state = Y.encodeStateAsUpdate(bookOf(rows).book.ydoc)
  const [him, her] = [1, 2].map(clientID => {
    const ydoc = Object.assign(new Y.Doc(), { clientID })
    Y.applyUpdate(ydoc, state)
    return { ...screenOf(new Workbook(ydoc), OPEN), ydoc }
  })
  const type = ({ ctl, select }: typeof him, at: string, text: string) => {
    select(at)
    ctl.editing.start(text, 'enter')
    ctl.editing.commit('tab')
  }
  return { him, her, type }
}

test.each([
  ['coffee', 3, 'stays deleted'],
  ['sugar', 4, 'stays deleted'],
  ['coffee', 3, 'is undone by the other'],
])(
  'an entry whose row another deletes is offered with that row: %s (%i), the deletion %s',
  (_name, row, how) => {
    const { ctl, select, here, there, orphans } = openList()
    select(`B${row}`)
    ctl.editing.start('from Yemen', 'enter')
    // `row` counts from 1 as in a cell name, while `shiftCells` counts from 0 and deletes with a
    // negative number. Deleting the row ends the open entry, and its text goes to a card with the
    // caret after its 10 characters.
    shiftCells(there.book, there.sheet, 'rows', row - 1, -1)
    expect([ctl.editing.edit, orphans.get().map(({ text, caret }) => [text, caret])]).toEqual([
      null,
      [['from Yemen', 10]],
    ])
    if (how !== 'stays deleted') there.book.undo.undo()
    // Two rows come in above before the words are put back, so the place remembered by the card
    // must have moved along. The total shows the same: `=SUM(C2:C4)` has to end as `=SUM(C4:C6)`.
    shiftCells(there.book, there.sheet, 'rows', 1, 2)
    orphans.get()[0].putBack!('from Yemen, dried')
    ctl.editing.commit('none')
    const expected = GOODS.map(cells => [...cells])
    expected[row - 1][1] = 'from Yemen, dried'
    expected.splice(1, 0, [null, null, null], [null, null, null])
    expected[6][2] = '=SUM(C4:C6)'
    for (const { sheet } of [here, there]) expect(typedIn(sheet)).toEqual(expected)
    here.book.undo.undo()
    here.book.undo.undo()
    // Two undo steps take back the entry and the return of its row. Of the five rows, with two put
    // in and one deleted, six are then left, and the last has index 5.
    if (how === 'stays deleted') expect(here.sheet.usedEnd().row).toBe(5)
  },
)

test('a row that is deleted and brought back twice, and sorted between, has the entry that was typed in it', () => {
  const { ctl, select, here, there, orphans } = openList()
  select('B3')
  ctl.editing.start('from Yemen', 'enter')
  shiftCells(there.book, there.sheet, 'rows', 2, -1)
  there.book.undo.undo()
  shiftCells(there.book, there.sheet, 'rows', 2, -1)
  const list = { top: 1, left: 0, bottom: 2, right: 2 }
  // With coffee away, the sort covers only tea and sugar and swaps them. The deleted row took no
  // part in it, yet it has to come back as itself when the deletion is undone.
  sortRange(here.book, here.sheet, TYPED_VALUES, list, [{ col: 0, desc: true }], false)
  there.book.undo.undo()
  orphans.get()[0].putBack!('from Yemen')
  ctl.editing.commit('none')
  // Looks records up by their number, because the test is about which one received the entry and
  // not about their order.
  const names = new Map(typedIn(there.sheet).map(([no, name]) => [no, name]))
  expect([1, 2, 3].map(no => names.get(no))).toEqual(['tea', 'from Yemen', 'sugar'])
})

test('a formula names a sheet that somebody renames while it is typed', () => {
  const { ctl, select, here, there } = openList()
  const [{ name }] = here.book.sheets()
  select('E1')
  ctl.editing.start(`=${name}`, 'enter')
  renameSheet(there.book, there.sheet, 'Goods 2027')
  // He goes on with the old name after the sheet has been renamed. The commit must still read it
  // as the sheet he meant and write the new name, in quotes because it has a space in it.
  ctl.editing.change({ text: `=${name}!C2*2` })
  ctl.editing.commit('none')
  expect(here.sheet.cell(0, 4)?.f).toBe("='Goods 2027'!C2*2")
})

test('a row that both have brought back stays when its writer takes back his part', () => {
  const { ctl, select, here, there, orphans } = openList()
  select('B3')
  ctl.editing.start('from Yemen', 'enter')
  shiftCells(there.book, there.sheet, 'rows', 2, -1)
  orphans.get()[0].putBack!('from Yemen')
  ctl.editing.commit('none')
  there.book.undo.undo()
  // He takes back everything he did, the return of the row included. The other's undo wants that
  // row as well, so it has to stay, with its old word coffee.
  while (here.book.undo.canUndo()) here.book.undo.undo()
  for (const { sheet } of [here, there]) expect(typedIn(sheet)).toEqual(GOODS)
})

test.each([
  ['alone', 2, 1],
  ['with the rows around it', 1, 3],
])(
  'a deleted row that the writer has brought back comes only once when its deletion is undone: %s',
  (_name, at, count) => {
    const { select, ctl, here, there, orphans } = openList()
    select('C3')
    ctl.editing.start('8', 'enter')
    shiftCells(there.book, there.sheet, 'rows', at, -count)
    // Keeps the two deletions apart as undo steps: the first undo below brings back the heading,
    // the second the records.
    there.book.undo.stopCapturing()
    shiftCells(there.book, there.sheet, 'rows', 0, -1)
    there.book.undo.stopCapturing()
    // Two empty rows at the top shift the places, so the row cannot be recognised by its old index
    // when the deletion is undone. `filter(Boolean)` leaves these rows out of the names further
    // down.
    shiftCells(here.book, here.sheet, 'rows', 0, 2)
    orphans.get()[0].putBack!('8')
    ctl.editing.commit('none')
    there.book.undo.undo()
    there.book.undo.undo()
    const names = columnOf(there.sheet).filter(Boolean)
    expect(names).toEqual(['Name', 'tea', 'coffee', 'sugar', 'Total'])
    expect(typedIn(there.sheet).flat()).toContain(8)
    expect(typedIn(here.sheet)).toEqual(typedIn(there.sheet))
  },
)

test.each([
  ['the upper one first', [0, 1]],
  ['the lower one first', [1, 0]],
])('two who bring back their rows of one deletion have them in order, each once: %s', (_name, order) => {
  const state = Y.encodeStateAsUpdate(bookOf(GOODS).book.ydoc)
  const books = [1, 2, 3].map(() => {
    const ydoc = new Y.Doc()
    Y.applyUpdate(ydoc, state)
    return new Workbook(ydoc)
  })
  for (const { ydoc } of books)
    ydoc.on('update', (update, origin) => {
      // Updates that came from another book carry this origin and are not sent on; otherwise the
      // books would pass them round among themselves.
      if (origin === 'line') return
      for (const other of books) if (other.ydoc !== ydoc) Y.applyUpdate(other.ydoc, update, 'line')
    })
  const [deleter, ...writers] = books
  const at = writers.map((book, i) => {
    const orphans = orphansOf(book.ydoc)
    onTestFinished(orphans.subscribe(() => undefined))
    const { ctl, select } = screenOf(book, OPEN)
    select(`C${i + 2}`)
    ctl.editing.start(`${i + 8}`, 'enter')
    return { ctl, orphans }
  })
  // Deletes tea, coffee and sugar in one move. The writers have C2 and C3 open, so each brings
  // back a different row of the same deletion and nobody brings back sugar.
  shiftCells(deleter, deleter.sheets()[0], 'rows', 1, -3)
  for (const i of order) {
    at[i].orphans.get()[0].putBack!(`${i + 8}`)
    at[i].ctl.editing.commit('none')
  }
  const goods = () => typedIn(deleter.sheets()[0]).map(row => row.slice(1).join(' '))
  expect(goods().slice(1, -1)).toEqual(['tea 8', 'coffee 9'])
  deleter.undo.undo()
  // The deleter's undo may add only what is still missing. Sugar comes back with its 2, while tea
  // and coffee keep the prices written since and do not appear a second time.
  expect(goods().slice(1)).toEqual(['tea 8', 'coffee 9', 'sugar 2', 'Total =SUM(C2:C4)'])
})

test('a note beside a list that its writer sorts while another deletes two rows comes back with its row', () => {
  const { him, her } = twoScreens([...GOODS.slice(0, 4), [4, 'milk', 3]])
  const orphans = orphansOf(him.ydoc)
  onTestFinished(orphans.subscribe(() => undefined))
  const line = new Line([him, her], () => 0)
  line.disconnect(him)
  him.select('F3')
  him.ctl.editing.start('sold out', 'enter')
  him.ctl.editing.commit('none')
  // The note stands in column F, outside the sorted range. Coffee goes from row 3 to row 2 by this
  // sort, and the note has to be found with coffee afterwards.
  sortRange(him.ctl.book, him.ctl.sheet, TYPED_VALUES, parseRange('A1:C5')!, [{ col: 1, desc: false }], true)
  shiftCells(her.ctl.book, her.ctl.sheet, 'rows', 1, -2)
  line.reconnect(him)
  // She deleted tea and coffee, but only the note is something he typed, so it alone is offered.
  // Putting it back returns coffee and leaves tea deleted.
  expect(orphans.get().map(({ text }) => text)).toEqual(['sold out'])
  orphans.get()[0].putBack!('sold out')
  line.settle()
  const notes = [him, her].map(({ ctl }) => typedIn(ctl.sheet).map(row => `${row[1]} ${row[5] ?? ''}`.trim()))
  expect(notes).toEqual(Array(2).fill(['Name', 'coffee sold out', 'milk', 'sugar']))
})

test('so is a column, and a record in which he was between two entries; one that he only stands in is not', () => {
  const { ctl, select, there, here, orphans } = openList()
  select('B2')
  ctl.editing.start('black', 'enter')
  shiftCells(there.book, there.sheet, 'cols', 1, -1)
  orphans.get()[0].putBack!('black tea', 9)
  ctl.editing.commit('tab')
  expect(columnOf(there.sheet)).toEqual(['Name', 'black tea', 'coffee', 'sugar', 'Total'])
  shiftCells(there.book, there.sheet, 'rows', 1, -1)
  // He had committed with Tab and was between two entries of the record when its row went. That
  // gives a card with no text, whose use is to bring the row back; the first card, about the
  // column, is still there.
  expect(orphans.get().map(({ text, caret }) => [text, caret])).toEqual([
    ['black', 5],
    ['', 0],
  ])
  orphans.get()[1].putBack!('', 0)
  expect([ctl.sel.active, columnOf(here.sheet)[1]]).toEqual([{ r: 1, c: 2 }, 'black tea'])
  select('B3')
  shiftCells(there.book, there.sheet, 'rows', 2, -1)
  // In row 3 he has written nothing, so its deletion adds no third card.
  expect(orphans.get()).toHaveLength(2)
})

test.each<[string, string[], typed?: string, first?: number, count?: number]>([
  ['that column and sorts the list', ['delete', 'sort', 'meet']],
  ['that column, the last one, and sorts the list', ['delete', 'sort', 'meet'], 'C', 2],
  ['the last two columns and sorts the list', ['delete', 'sort', 'meet'], 'C', 1, 2],
  ['the column before it and sorts the list', ['delete', 'sort', 'meet'], 'D', 2],
  ['that column of a list that she has sorted', ['sort', 'delete', 'meet']],
  ['that column and undoes that once he has sorted', ['delete', 'meet', 'he sorts', 'undo']],
])(
  'words that he types in a column without a connection stand in their records again when she deletes %s',
  (_name, steps, typed = 'B', first = 1, count = 1) => {
    const { him, her, type } = twoScreens()
    const orphans = orphansOf(him.ydoc)
    onTestFinished(orphans.subscribe(() => undefined))
    const line = new Line([him, her], () => 0)
    line.disconnect(him)
    const words = ['green', 'black']
    // Without a connection, green goes into row 2 and black into row 3 of the chosen column. D
    // lies just beyond the list, so in that case the words form a new column.
    for (const [i, word] of words.entries()) type(him, `${typed}${i + 2}`, word)
    const sort = ({ ctl: { book, sheet } }: typeof him) => {
      const range = usedRows(sheet, sheet.usedEnd().col)
      sortRange(book, sheet, TYPED_VALUES, range, [{ col: 0, desc: true }], true)
    }
    const STEPS: Record<string, () => void> = {
      delete: () => shiftCells(her.ctl.book, her.ctl.sheet, 'cols', first, -count),
      sort: () => sort(her),
      'he sorts': () => sort(him),
      undo: () => her.ctl.book.undo.undo(),
      meet: () => line.reconnect(him),
    }
    for (const step of steps) {
      STEPS[step]()
      // Makes each step an undo step of its own, so that `undo` takes back her deletion and
      // nothing else.
      her.ctl.book.undo.stopCapturing()
      line.settle()
    }
    // Puts back whatever cards there are by then. Where the deletion has been undone the column is
    // there already, and the same result is expected.
    for (const { putBack, text = '' } of orphans.get()) putBack!(text)
    line.settle()
    const column = 'ABCD'.indexOf(typed)
    // Works out the result from the list itself: the words go into their records, deleted columns
    // are left out except the one he typed in, and the records are reversed because they were
    // sorted by falling number. With C typed and B and C deleted, B stays away and C is back.
    const [heading, ...records] = GOODS.slice(0, 4).map((row, r) => {
      const cells: unknown[] = typed === 'D' ? [...row, null] : [...row]
      if (words[r - 1]) cells[column] = words[r - 1]
      return cells.filter((_, c) => c === column || c < first || c >= first + count)
    })
    for (const { ctl } of [him, her]) expect(typedIn(ctl.sheet)).toEqual([heading, ...records.toReversed()])
  },
)

test.each(['Price', 'Name'])(
  'a value of column %s, written without a connection, comes back with the row that another deleted',
  name => {
    const here = bookOf(GOODS)
    const there = new Workbook(new Y.Doc())
    bring(here.book, there)
    const { book, sheet } = here
    const orphans = orphansOf(book.ydoc)
    onTestFinished(orphans.subscribe(() => undefined))
    screenOf(book, OPEN)
    const c = GOODS[0].indexOf(name)
    book.setCell(sheet, 2, c, { v: 99.99 })
    shiftCells(there, there.sheets()[0], 'rows', 2, -1)
    // An empty row put in above leaves the list as long as before, so a comparison of row counts
    // would not show that coffee is gone.
    shiftCells(there, there.sheets()[0], 'rows', 1, 1)
    const meet = () => {
      bring(there, book)
      bring(book, there)
    }
    meet()
    const left = [GOODS[0], [null, null, null], GOODS[1], GOODS[3], [null, 'Total', '=SUM(C3:C4)']]
    for (const each of [sheet, there.sheets()[0]]) expect(typedIn(each)).toEqual(left)
    // The value was finished and not being typed, so the card has no caret.
    expect(orphans.get().map(({ text, caret }) => [text, caret])).toEqual([['99.99', undefined]])
    // The card can name the record by its word only while that word exists. Where the name itself
    // was overwritten with 99.99, there is no coffee left to mention.
    expect(orphans.get()[0].message.includes('coffee')).toBe(name === 'Price')
    orphans.get()[0].putBack!('99.99\n') // Enter ended it
    meet()
    // The row returns between tea and sugar, and the sum stretches around it again, from `C3:C4`
    // to `C3:C5`. No commit follows here: putting back a finished value writes it at once, without
    // the line break at its end.
    const whole = [
      ...left.slice(0, 3),
      GOODS[2].with(c, 99.99 as never),
      left[3],
      [null, 'Total', '=SUM(C3:C5)'],
    ]
    for (const each of [sheet, there.sheets()[0]]) expect(typedIn(each)).toEqual(whole)
  },
)

test.each([
  [true, false],
  [false, true],
  [true, true],
])(
  'so does one in a list that its writer has sorted (%s), and the other too (%s)',
  (isSortedHere, isSortedThere) => {
    const here = bookOf(GOODS.slice(1, 4))
    const there = new Workbook(new Y.Doc())
    bring(here.book, there)
    const { book, sheet } = here
    const orphans = orphansOf(book.ydoc)
    onTestFinished(orphans.subscribe(() => undefined))
    screenOf(book, OPEN)
    // `bottom` is passed in because the lists differ in length by then: three records here, but
    // two on the other side once coffee has been deleted.
    const sort = (of: Workbook, col: number, bottom: number) =>
      sortRange(
        of,
        of.sheets()[0],
        TYPED_VALUES,
        { top: 0, left: 0, bottom, right: 2 },
        [{ col, desc: false }],
        false,
      )
    book.setCell(sheet, 1, 2, { v: 99.99 })
    if (isSortedHere) sort(book, 1, 2)
    shiftCells(there, there.sheets()[0], 'rows', 1, -1)
    if (isSortedThere) sort(there, 2, 1)
    const meet = () => {
      bring(there, book)
      bring(book, there)
    }
    // The two sorts may leave the records in different orders, so only their names are compared
    // here.
    const names = () => [sheet, there.sheets()[0]].map(each => columnOf(each).toSorted())
    meet()
    expect(names()).toEqual([
      ['sugar', 'tea'],
      ['sugar', 'tea'],
    ])
    expect(orphans.get().map(({ text }) => text)).toEqual(['99.99'])
    orphans.get()[0].putBack!('99.99')
    meet()
    for (const each of [sheet, there.sheets()[0]])
      expect(typedIn(each).toSorted()).toEqual([GOODS[1], [2, 'coffee', 99.99], GOODS[3]])
  },
)

describe('a notice goes when its matter is settled:', () => {
  /** Whether the only notice has been told so. */
  const watch = (orphans: ReturnType<typeof orphansOf>) => {
    const told: unknown[] = []
    const [{ whenBack, putBack }] = orphans.get()
    whenBack!(() => void told.push(1))
    // A settled notice may be told in a queued microtask. Waiting for one turn of that queue lets
    // the call arrive before `told` is read.
    return { putBack: putBack!, isTold: () => Promise.resolve().then(() => told.length > 0) }
  }

  test.each([true, false])('others bring the row back (an entry in the making: %s)', async isTyping => {
    const { ctl, select, there, orphans } = openList()
    select('B3')
    if (isTyping) ctl.editing.start('from Yemen', 'enter')
    else ctl.editing.start('coffee', 'enter') && ctl.editing.commit('tab')
    shiftCells(there.book, there.sheet, 'rows', 2, -1)
    const { isTold } = watch(orphans)
    expect(await isTold()).toBe(false)
    there.book.undo.undo()
    expect(await isTold()).toBe(true)
  })

  test('his entry stands again, or he has written another one', async () => {
    for (const text of ['mine', 'another']) {
      const state = Y.encodeStateAsUpdate(bookOf(GOODS).book.ydoc)
      const [one, other] = [1, 2].map(clientID => {
        // The ids decide which write gives way, and the first case needs that to be `mine`: the
        // notice is settled when that very word stands in the cell again.
        const ydoc = Object.assign(new Y.Doc(), { clientID })
        Y.applyUpdate(ydoc, state)
        return { ydoc, book: new Workbook(ydoc) }
      })
      const line = new Line([one, other], () => 0)
      const orphans = orphansOf(one.ydoc)
      onTestFinished(orphans.subscribe(() => undefined))
      const { ctl, select } = screenOf(one.book, OPEN)
      line.disconnect(one)
      one.book.setCell(one.book.sheets()[0], 1, 1, { v: 'mine' })
      other.book.setCell(other.book.sheets()[0], 1, 1, { v: 'theirs' })
      line.reconnect(one)
      const { isTold } = watch(orphans)
      expect(await isTold()).toBe(false)
      // In the first case the other person restores the lost word, which he learns from the sheet.
      // In the second he writes something new himself, which makes the notice pointless whatever
      // the word is.
      if (text === 'mine') other.book.setCell(other.book.sheets()[0], 1, 1, { v: text })
      else {
        select('B2')
        ctl.editing.start(text, 'enter')
        ctl.editing.commit('none')
      }
      line.settle()
      expect(await isTold()).toBe(true)
    }
  })
})

test('a record is found again wherever others have moved it', () => {
  const { here, there } = twoWindows(GOODS)
  const marked = markRecord(here.book, here.sheet, 2)
  shiftCells(there.book, there.sheet, 'rows', 1, 3)
  shiftCells(there.book, there.sheet, 'cols', 0, 1)
  there.book.setCell(there.sheet, 5, 2, { v: 'mocha' })
  // Three rows put in at index 1 take coffee from 2 to 5, and the new column takes its name from 1
  // to 2. The name has been changed to mocha, so the record cannot have been found by its words.
  expect(findRecord(here.book, here.sheet, marked, 1)).toEqual({ r: 5, c: 2 })
  shiftCells(there.book, there.sheet, 'rows', 5, -1)
  expect(findRecord(here.book, here.sheet, marked, 1)).toBeNull()
})

/** With free rows that already have the formula of their column. */
const PREPARED = [
  ...Array.from({ length: 9 }, (_, r) => {
    // Gives nine rows: the heading, tea, coffee, sugar and five more that hold nothing but the
    // formula of their column. Such rows have to count as free although they are not empty.
    const [no = null, name = null, price = null] = GOODS.slice(0, 4)[r] ?? []
    return [no, name, price, r ? `=C${r + 1}*2` : 'Twice']
  }),
  [null, 'Total', '=SUM(C2:C9)', '=SUM(D2:D9)'],
]

/**
 * Both can be set from outside, to try more seeds or to repeat a single one. By default seeds 1 to
 * 15 are run.
 */
const RUNS = Number(process.env.DEVICE_RUNS ?? 15)
const FIRST = Number(process.env.DEVICE_SEED ?? 1)

test.each([
  // One has a cell open in which the other's word arrives before that one has given his record another row.
  [2, 'below a list', GOODS.slice(0, 4), [770006]],
  [3, 'below a list', GOODS.slice(0, 4), []],
  [3, 'above its total', [...GOODS.slice(0, 4), [], [], [], GOODS[4]], []],
  [3, 'where free rows have their formulas', PREPARED, []],
  [2, 'where free rows have their formulas, over a slow line', PREPARED, []],
  [2, 'below a list, take words back and repeat them', GOODS.slice(0, 4), []],
  [3, 'of the same day', GOODS.slice(0, 4), []],
  [3, 'of the same day over a slow line', GOODS.slice(0, 4), []],
  // They hear of each other long after the server has confirmed what each wrote.
  [3, 'over a very slow line', GOODS.slice(0, 4), [25, 30]],
  [3, 'over a very slow line, take words back and repeat them', GOODS.slice(0, 4), [28, 37]],
  [2, 'over a very slow line, take words back and repeat them', GOODS.slice(0, 4), [21]],
])(
  '%i people who add records %s at the same time each keep all of theirs, and nobody is told of a loss',
  (count, how, rows, also) => {
    // The title of a case is also its setting: the words `same day`, `slow`, `very slow` and `take
    // words back` are looked for in `how`, so rewording a title changes what is tested. The seeds
    // in `also` are run in addition to the usual ones.
    for (const seed of [...Array.from({ length: RUNS }, (_, i) => FIRST + i), ...also]) {
      const random = randomFrom(seed)
      const nameOf = (i: number, n: number) => (how.includes('same day') ? 'n 00' : `n ${i}${n}`)
      const state = Y.encodeStateAsUpdate(bookOf(rows as never).book.ydoc)
      const people = Array.from({ length: count }, (_, i) => {
        // Turns the ids round with the seed, so that the same person does not come first in each
        // run. With three people, seed 1 gives 1001, 1002 and 1000, and seed 2 gives 1002, 1000
        // and 1001.
        const ydoc = Object.assign(new Y.Doc(), { clientID: 1000 + ((i + seed) % count) })
        Y.applyUpdate(ydoc, state)
        const book = new Workbook(ydoc)
        const orphans = orphansOf(ydoc)
        onTestFinished(orphans.subscribe(() => undefined))
        const screen = screenOf(book, OPEN)
        // Everybody begins in the same free row, the first one below the three goods, so the
        // records collide from the first word on.
        screen.select('A5')
        // Three records of three words make nine entries for each person. Tab leads on within a
        // record, and Enter after the price leads to the beginning of the next.
        const keys = [1, 2, 3].flatMap(n =>
          ['n', 'name', 'price'].map(
            field =>
              [
                field === 'n' ? nameOf(i, n) : `${field} ${i}${n}`,
                field === 'price' ? 'enter' : 'tab',
              ] as const,
          ),
        )
        return { ...screen, ydoc, book, orphans, keys, typed: 0 }
      })
      const line = new Line(people, () =>
        random.int(0, how.includes('very slow') ? 8 : how.includes('slow') ? 3 : 1),
      )
      while (people.some(({ keys }) => keys.length)) {
        const person = random.pick(people)
        const { ctl, keys } = person
        // A turn either opens an entry or commits the open one, and a word leaves `keys` only when
        // it is committed. Others get turns in between, and their words may arrive while the cell
        // is open.
        if (!ctl.editing.edit && keys.length) ctl.editing.start(keys[0][0], 'enter')
        else if (keys.length) ctl.editing.commit(keys.shift()![1])
        const wait = () => {
          for (let ticks = random.int(0, 5); ticks > 0; ticks--) line.tick()
        }
        wait()
        // Where the first word of a record is taken back, another record may take its row.
        const isBegun = !ctl.editing.edit && keys.length % 3 !== 2 && person.book.undo.canUndo()
        // Where words are taken back at all, it happens only when the random number is 0. The
        // waits around undo and redo let others write while the word is gone.
        if (!how.includes('take words back') || !isBegun || random.int(0, 3)) continue
        person.book.undo.undo()
        wait()
        person.book.undo.redo()
        wait()
      }
      line.settle()
      const expected = people.flatMap((_, i) =>
        [1, 2, 3].map(n => `${nameOf(i, n)},name ${i}${n},price ${i}${n}`),
      )
      for (const { book, orphans } of people) {
        const records = typedIn(book.sheets()[0]).map(row => row.slice(0, 3).join())
        // Whole records are compared, so a word that landed in somebody else's row fails the test
        // just as a missing one does. The seed stands in front so that a failure says which run to
        // repeat.
        expect([seed, records.filter(each => /^n \d\d/.test(each)).sort()]).toEqual([seed, expected])
        expect([seed, orphans.get().map(({ message, text }) => [message, text])]).toEqual([seed, []])
        if (rows === PREPARED) {
          const last = records.length - 1
          // Rows that were put in must have received the formula of the column, each for its own
          // row, and the total must reach the row directly above it. With 14 rows the total stands
          // in row 14 and sums up to D13.
          expect([seed, ...columnOf(book.sheets()[0], 3).slice(1)]).toEqual([
            seed,
            ...records.slice(1, -1).map((_, i) => `=C${i + 2}*2`),
            `=SUM(D2:D${last})`,
          ])
        }
        if (rows.length < 6) continue
        const sum = /^,Total,=SUM\(C2:C(\d+)\)$/.exec(records.at(-1)!)
        const last = records.findLastIndex(each => each.startsWith('n '))
        // `last` counts from 0 and the formula from 1, so a sum that ends in a row greater than
        // `last` takes in the last record.
        expect([seed, Number(sum?.[1]) > last]).toEqual([seed, true])
      }
    }
  },
)

test('a first word claims its row, also where a record above has a word in the first column alone', () => {
  const { him, her, type } = twoScreens([
    ['No', 'Name', 'Unit', 'Price'],
    [1, 'tea', 'box', 5],
    [2],
    [null, null, 'bag', 7],
    [null, null, 'bag', 9],
  ])
  const line = new Line([him, her], () => 0)
  him.select('C6')
  him.ctl.editing.start('jar', 'enter')
  // His jar is still open in C6 when her 3 arrives in A6. A first word begins a record of its own,
  // so his entry has to move to the row below. The row that holds only a 2 must not make it look
  // as if first words were usually written apart from the rest.
  type(her, 'A6', '3')
  line.settle()
  him.ctl.editing.commit('tab')
  line.settle()
  expect(typedIn(her.ctl.sheet).slice(5)).toEqual([
    [3, null, null, null],
    [null, null, 'jar', null],
  ])
})

test.each([
  ['repeats it', 'his'],
  ['writes it anew', 'his'],
  ['repeats it', 'hers'],
])(
  'whoever takes back the first word of a record and %s has a row of his own, though another has begun one there (%s)',
  (how, word) => {
    const { him, her } = twoScreens()
    for (const { select } of [him, her]) select('A5')
    // Does not select a cell first, unlike the helper of `twoScreens`: typing goes on wherever
    // undo or the last Tab has left the cursor.
    const type = ({ ctl }: typeof him, text: string) => {
      ctl.editing.start(text, 'enter')
      ctl.editing.commit('tab')
    }
    const line = new Line([him, her], () => 0)
    type(him, word)
    // His word is gone from A5 before she begins there, so by the time he repeats it the row
    // belongs to her record. In the third case both words are the same, and there still have to be
    // two rows.
    him.cmd.undo()
    type(her, 'hers')
    type(her, 'too')
    line.settle()
    if (how === 'repeats it') him.cmd.redo()
    else type(him, word)
    line.settle()
    for (const { ctl } of [him, her]) {
      const records = typedIn(ctl.sheet).slice(4)
      expect(records.toSorted()).toEqual(
        [
          ['hers', 'too', null],
          [word, null, null],
        ].toSorted(),
      )
    }
  },
)

describe('two in one list, each with a window:', () => {
  const open = (rows?: Rows) => {
    const { him, her, type } = twoScreens(rows)
    const line = new Line([him, her], () => 0)
    const rowsOf = () => {
      // Settles before reading, so a call to this is also the point at which both have heard of
      // everything.
      line.settle()
      const [his, hers] = [him, her].map(({ ctl }) => typedIn(ctl.sheet))
      expect(hers).toEqual(his)
      return his
    }
    return { him, her, type, line, rowsOf }
  }

  test.each([
    ['at once', ['B3:C3'], 'coffee'],
    ['one by one', ['B3', 'C3'], null],
  ])(
    'who empties cells of a record %s and takes that back finds in it what another wrote since',
    (_how, parts, name) => {
      const { him, her, type, line, rowsOf } = open()
      for (const part of parts) {
        him.select(part)
        // Makes each clearing a step of its own. In the second case the one undo then reaches only
        // C3, where her 9 stands and stays, and B3 remains empty.
        him.ctl.book.undo.stopCapturing()
        him.cmd.clear('contents')
      }
      line.settle()
      type(her, 'C3', '9')
      line.settle()
      him.cmd.undo()
      expect(rowsOf().slice(2)).toEqual([[2, name, 9], GOODS[3]])
    },
  )

  test.each([
    ['his next one is wider than hers', [], ['b', 'b 2', 'b 3', 'b 4'], ['y', 'y 2', 'y 3']],
    ['he writes beside the total below', [null, 'Total', 8], [null, null, null, 'so far'], []],
  ])('records that both begin in the same rows stay whole, also where %s', (_how, below, his, hers) => {
    // Each string is one whole record. In the second case his words go beside the total, so they
    // belong to that row, and nothing he or she begins may part them from it.
    const expected = ['a,a 2,a 3', 'x,x 2,x 3', [...below, ...his].filter(Boolean).join(), hers.join()]
    for (const isHeFirst of [true, false]) {
      const { him, her, line, rowsOf } = open([...GOODS.slice(0, 4), [], below])
      const writes = [
        () => put(him.ctl.book, him.ctl.sheet, [['a', 'a 2', 'a 3'], his], 4),
        () => put(her.ctl.book, her.ctl.sheet, [['x', 'x 2', 'x 3'], hers], 4),
      ]
      // Both orders are tried, since the outcome must not depend on whose update is delivered
      // first.
      for (const write of isHeFirst ? writes : writes.toReversed()) {
        write()
        line.tick()
      }
      const records = rowsOf()
        .slice(4)
        .map(row => row.filter(Boolean).join())
      expect(records.toSorted()).toEqual(expected.filter(Boolean).toSorted())
    }
  })

  test.each([
    ['before he hears of hers', GOODS.slice(0, 4), 5, [['hers', 'too'], ['his']]],
    ['while she is still typing hers', GOODS.slice(0, 4), 5, [['hers', 'too'], ['his']]],
    ['after he has seen hers', GOODS.slice(0, 4), 5, [['his', 'hers', 'too']]],
    ['on a free sheet', [], 1, [['his', 'hers', 'too']]],
  ] as const)('whoever begins a record in another cell of a free row %s', (how, rows, r, expected) => {
    for (const isHeFirst of [true, false]) {
      const { him, her, type, line, rowsOf } = open(rows as Rows)
      const isTyping = how === 'while she is still typing hers'
      if (isTyping) {
        her.select(`B${r}`)
        her.ctl.editing.start('hers', 'enter')
      }
      // The second act does nothing while she is still typing: her word is open in the cell
      // already and is committed only after his has arrived.
      const acts = [() => type(him, `A${r}`, 'his'), () => isTyping || type(her, `B${r}`, 'hers')]
      // For the case in which he has seen hers, she has to come first in both rounds. There, and
      // on a free sheet, the words share one record; otherwise his word begins a second one.
      for (const act of isHeFirst && how !== 'after he has seen hers' ? acts : acts.toReversed()) {
        act()
        if (how === 'after he has seen hers') line.settle()
      }
      if (isTyping) {
        line.settle()
        her.ctl.editing.commit('tab')
      }
      her.ctl.editing.start('too', 'enter')
      // Her second word must follow her first, wherever that one has been moved.
      her.ctl.editing.commit('enter')
      const records = rowsOf()
        .slice(r - 1)
        .map(row => row.filter(v => v !== null))
      expect(records.toSorted()).toEqual(expected)
    }
  })

  test.each(['nobody', 'him', 'her'] as const)(
    'a record that was emptied comes back with what another has corrected in it meanwhile (without a connection: %s)',
    absent => {
      const { him, her, type, line, rowsOf } = open()
      const who = { nobody: null, him, her }[absent]
      if (who) line.disconnect(who)
      him.select('A3:C3')
      him.cmd.clear('contents')
      type(her, 'C3', '8')
      // She writes twice, so the undo has to spare her latest value, not the 7 he cleared nor the
      // 8 in between.
      type(her, 'C3', '9')
      if (who) line.reconnect(who)
      line.settle()
      him.cmd.undo()
      expect(rowsOf().slice(2)).toEqual([[2, 'coffee', 9], GOODS[3]])
      him.cmd.redo()
      // Repeating the clearing removes his part again, the number and the name, but her 9 is not
      // his to clear.
      expect(rowsOf().slice(2)).toEqual([[null, null, 9], GOODS[3]])
    },
  )

  test.each(['before', 'after'])(
    'what one types in a record stands in it though another takes that back and repeats it meanwhile (%s she hears of that)',
    when => {
      // Tries the same scene with 0 to 7 ticks before the redo, so that her 4 reaches him at
      // different moments, or not until the end.
      for (let ticks = 0; ticks < 8; ticks++) {
        const { him, her, type, line, rowsOf } = open()
        type(him, 'B5', 'milk')
        him.select('2:2')
        him.cmd.remove('rows')
        line.settle()
        her.select('C4')
        her.ctl.editing.start('4', 'enter')
        // The two steps bring back row 2 and withdraw milk, so the row in which she is typing
        // moves down and loses its only word. The two redos reverse both, and her 4 must be beside
        // milk in row 4 again.
        for (const _ of [0, 1]) him.cmd.undo()
        if (when === 'after') line.settle()
        her.ctl.editing.commit('enter')
        for (let tick = 0; tick < ticks; tick++) line.tick()
        for (const _ of [0, 1]) him.cmd.redo()
        expect([ticks, ...rowsOf().slice(3)]).toEqual([ticks, [null, 'milk', 4]])
      }
    },
  )

  test.each(['only that', 'a row put in, too', 'the list sorted, too'])(
    'records that one empties come back whole, with what another had corrected in each meanwhile (%s)',
    also => {
      const columns = Array.from({ length: 8 }, (_, c) => c)
      const records = Array.from({ length: 12 }, (_, r) => columns.map(c => (c ? `${r} ${c}` : r + 1)))
      const { him, her, type, line, rowsOf } = open([columns.map(c => `head ${c}`), ...records])
      line.disconnect(her)
      him.select('A2:H13')
      him.cmd.clear('contents')
      for (const r of records.keys()) type(her, `C${r + 2}`, `hers ${r}`)
      const { book, sheet } = her.ctl
      // The row goes in well below the list. The records keep their places, yet there is a move
      // that his undo has to take into account.
      if (also === 'a row put in, too') shiftCells(book, sheet, 'rows', 20, 1)
      const list = { top: 1, left: 0, bottom: 12, right: 7 }
      if (also === 'the list sorted, too')
        sortRange(book, sheet, TYPED_VALUES, list, [{ col: 0, desc: true }], false)
      line.reconnect(her)
      line.settle()
      him.cmd.undo()
      // Undo restores what he emptied except in column C, where her words are newer. If she sorted
      // as well, the emptied cells must come back to the records they were part of, in reversed
      // order.
      const whole = records.map((record, r) => record.with(2, `hers ${r}`))
      expect(rowsOf().slice(1)).toEqual(also === 'the list sorted, too' ? whole.toReversed() : whole)
    },
  )

  test('a word that is repeated below an empty row stands, though another has written in its cell', () => {
    const { him, her, type, line, rowsOf } = open()
    type(him, 'A6', 'his')
    line.settle()
    him.cmd.undo()
    line.settle()
    type(her, 'A6', 'hers')
    line.settle()
    him.cmd.redo()
    // Row 5 stays empty above them, so there is no list directly above to go by. His word returns
    // in front of hers and pushes hers down instead of replacing it.
    expect(rowsOf().flatMap(([first]) => (first === 'his' || first === 'hers' ? [first] : []))).toEqual([
      'his',
      'hers',
    ])
  })

  test('whoever takes back all of a record begins the next one where another has come into its row', () => {
    const { him, her, type, line, rowsOf } = open()
    const enter = (text: string, move: 'tab' | 'enter') => {
      him.ctl.editing.start(text, 'enter')
      him.ctl.editing.commit(move)
    }
    him.select('A5')
    enter('wrong', 'tab')
    enter('too', 'enter')
    line.settle()
    // Takes back both words, which leaves him at the beginning of a record that no longer exists.
    // Her word then takes that row, and what he types next has to go below it.
    for (const _ of [0, 1]) him.cmd.undo()
    line.settle()
    type(her, 'A5', 'hers')
    line.settle()
    enter('his', 'enter')
    expect(
      rowsOf()
        .slice(4)
        .map(([first]) => first),
    ).toEqual(['hers', 'his'])
  })

  test.each([false, true])(
    'records that come back in rows where others have begun theirs stay together (formatted: %s)',
    isFormatted => {
      const { him, her, line, rowsOf } = open()
      const records = ['a', 'b', 'c'].map(name => [name, `${name} 2`, `${name} 3`])
      const s = { b: true }
      if (isFormatted)
        put(
          him.ctl.book,
          him.ctl.sheet,
          records.map(row => row.map(() => ({ s }))),
          4,
        )
      // Separates the look from the words: undo removes only the words, and the formatted cells
      // stay behind as free ones.
      him.ctl.book.undo.stopCapturing()
      put(
        him.ctl.book,
        him.ctl.sheet,
        records.map(row => row.map(v => ({ v, ...(isFormatted && { s }) }))),
        4,
      )
      line.settle()
      him.cmd.undo()
      line.settle()
      put(her.ctl.book, her.ctl.sheet, [['x', 'x 2'], [], ['y', 'y 2']], 4)
      line.settle()
      const moves = () => moveLog(him.ydoc).get(him.ctl.sheet.id)?.length ?? 0
      const before = moves()
      him.cmd.redo()
      // The three records have to make room for themselves in one move. Three separate ones could
      // let her rows in between them.
      expect(moves() - before).toBe(1)
      // Her two records go down as a block, with the empty row that she left between them.
      expect(rowsOf().slice(4)).toEqual([
        ...records,
        ['x', 'x 2', null],
        [null, null, null],
        ['y', 'y 2', null],
      ])
    },
  )

  describe('records that were emptied come back whole, though another has begun one in their place,', () => {
    const RECORDS = [2, 3, 4, 5].map(r => [r, `name ${r}`, r * 10])

    test('in rows that have kept the formulas of their columns', () => {
      // The second formula leans on the row above, which makes the order visible. `N` turns the
      // heading in E1 into 0, so the first record needs no formula of its own.
      const worked = (r: number) => [`=A${r}*C${r}`, `=N(E${r - 1})+D${r}`]
      const rows = [
        ['No', 'Name', 'Price', 'Sum', 'So far'],
        ...RECORDS.map((row, i) => [...row, ...worked(i + 2)]),
      ]
      const { him, her, type, line, rowsOf } = open(rows)
      him.select('A3:C4')
      him.cmd.clear('contents')
      line.settle()
      type(her, 'A3', 'x')
      type(her, 'B3', 'y')
      line.settle()
      him.cmd.undo()
      // He emptied records 3 and 4, and she began hers in row 3. Record 3 takes its row back, hers
      // goes below it, and 4 and 5 follow; each row has the formulas for the place where it ends
      // up.
      const records = [...RECORDS.slice(0, 2), ['x', 'y', null], ...RECORDS.slice(2)]
      expect(rowsOf()).toEqual([rows[0], ...records.map((row, i) => [...row, ...worked(i + 2)])])
    })

    test('where the whole list was emptied, and what stands beside it stays', () => {
      const notes = ['Notes', 'a', 'b', 'c', 'd']
      const beside = (list: (string | number | null)[][]) =>
        list.map((row, i) => [...row, null, notes[i] ?? null])
      const { him, her, type, line, rowsOf } = open(beside([['No', 'Name', 'Price'], ...RECORDS]))
      him.select('A2:C5')
      him.cmd.clear('contents')
      line.settle()
      type(her, 'A4', 'x')
      type(her, 'B4', 'y')
      line.settle()
      him.cmd.undo()
      const records = [...RECORDS.slice(0, 3), ['x', 'y', null], RECORDS[3]]
      // The list becomes one row longer, but the notes in column E are no part of it. They stay in
      // rows 1 to 5, so the row that is new at the bottom has none.
      expect(rowsOf()).toEqual(beside([['No', 'Name', 'Price'], ...records]))
    })

    test('and only once where the other has typed the same again', () => {
      const { him, her, type, line, rowsOf } = open([['No', 'Name', 'Price'], ...RECORDS])
      him.select('A4:C4')
      him.cmd.clear('contents')
      line.settle()
      // She types the same three values that he had emptied. His undo finds them in place and must
      // not put in a second record 4.
      for (const [i, column] of ['A', 'B', 'C'].entries()) type(her, `${column}4`, String(RECORDS[2][i]))
      line.settle()
      him.cmd.undo()
      expect(rowsOf().slice(1)).toEqual(RECORDS)
    })
  })

  test('a record of which something is left has its row, and those below stay whole', () => {
    // The third column is empty for indexes 21 to 229, so around row 120 the list seems to have a
    // gap. The town in column D is what is left of the emptied record.
    const long = Array.from({ length: 240 }, (_, i) => [
      i,
      `name ${i}`,
      i > 20 && i < 230 ? null : 'note',
      `town ${i}`,
    ])
    const days = (label: (r: number) => string) => [1, 2, 3, 4, 5, 6].map(r => [label(r), r * 10])
    const cases = [
      ['in a long list with a column that is empty far around', long, 'A120:B120', 'B120'],
      ['where each label goes on from the one above', days(r => `=A${r - 1}+1`).with(0, [1, 10]), 'B4', 'B4'],
      ['where each label comes from another sheet', days(r => `=Pupils!A${r}`), 'B4', 'B4'],
      ['where each label needs one, too', days(r => `=Pupils!A${r}&B${r}`), 'B4', 'B4'],
    ] as const
    for (const [how, rows, emptied, at] of cases) {
      const { him, her, type, line, rowsOf } = open(rows.map(row => [...row]))
      him.select(emptied)
      him.cmd.clear('contents')
      line.settle()
      type(her, at, 'right')
      line.settle()
      him.cmd.undo()
      const below = Number(at.slice(1))
      // Something of the record still stands in its row, a town or a label. Her word therefore is
      // a correction and not a new record: undo must put in no row, and everything below has to be
      // where it was.
      expect([how, ...rowsOf().slice(below)]).toEqual([how, ...rows.slice(below)])
    }
  })

  test('who corrects the first word of a record stays in it while another gives it a look', () => {
    const { him, her, type, line, rowsOf } = open()
    type(him, 'A5', 'Ali')
    line.settle()
    him.select('A5')
    // Turns bold on the first time and off the second, so both calls really change A5, once before
    // he types and once while he does.
    const embolden = () => {
      her.select('A1:A5')
      her.cmd.setStyle({ b: !her.ctl.sheet.cell(0, 0)?.s?.b })
      line.settle()
    }
    embolden()
    expect(him.active()).toBe('A5')
    him.ctl.editing.start('Aly', 'enter')
    embolden()
    him.ctl.editing.commit('tab')
    // Ali is his own word and only its look was touched, so the correction replaces it in row 5
    // instead of beginning a new record.
    expect(rowsOf().slice(4)).toEqual([['Aly', null, null]])
  })

  test.each(['formatted', 'used before', 'typed in and undone', 'typed in, undone and repeated'])(
    'records of the same day have a row each where the free cells were %s',
    how => {
      const { him, her, type, line, rowsOf } = open()
      const { book, sheet } = him.ctl
      if (how === 'formatted') put(book, sheet, [[{ s: { b: true } }]], 4)
      else type(him, 'A5', how === 'used before' ? 'old' : 'day')
      line.settle()
      if (how === 'used before') him.select('A5')
      if (how === 'used before') him.cmd.clear('contents')
      if (how.includes('undone')) him.cmd.undo()
      line.settle()
      for (const [person, name] of [
        [him, 'his'],
        [her, 'hers'],
      ] as const) {
        // In the last case his record begins with a redo instead of typing, which has to claim a
        // row in the same way.
        if (person === him && how.includes('repeated')) him.cmd.redo()
        else type(person, 'A5', 'day')
        type(person, 'B5', name)
      }
      // Both wrote the same word in the same cell before hearing of each other. Equal first words
      // must not be taken for one record, or one of the two names would be lost.
      expect(rowsOf().slice(4).toSorted()).toEqual([
        ['day', 'hers', null],
        ['day', 'his', null],
      ])
    },
  )
})

test.each(['grape', 'fig'])(
  'whoever types over a word (%s) in a record to which both are adding one at once keeps the rest of its cell',
  text => {
    const { him, her, type } = twoScreens()
    const line = new Line([him, her], () => 0)
    const fig = { v: 'fig', s: { b: true }, note: 'ripe' }
    him.ctl.book.setCell(him.ctl.sheet, 4, 0, fig)
    line.settle()
    type(him, 'B5', 'his')
    type(her, 'B5', 'hers')
    // Gives the two simultaneous words in B5 time to be sorted out on her side before she goes on
    // to type in A5.
    for (let ticks = 0; ticks < 5; ticks++) line.tick()
    expect(her.ctl.sheet.cell(4, 1)?.v).toBe('hers')
    type(her, 'A5', text)
    // Only the value is replaced; bold type and note stay. The second case types the word that
    // stands there already, which must not strip them either.
    expect(her.ctl.sheet.cell(4, 0)).toEqual({ ...fig, v: text })
    line.settle()
    her.ctl.book.undo.undo()
    line.settle()
    for (const { ctl } of [him, her]) expect(ctl.sheet.cell(4, 0)).toEqual(fig)
  },
)

describe('who writes in a row that somebody else cuts and pastes', () => {
  const DEAL = [...GOODS.slice(0, 4), [null, null, null], [null, null, null], ['sum', null, '=C3*10']]

  /** `him` writes a price for coffee, in row 3; `her` moves that row to row 6. */
  function openDeal() {
    // Rows 5 and 6 of the deal are free, and the total refers to coffee by its cell. So the tests
    // can see both where the row went and whether references went with it.
    const first = bookOf(DEAL).book
    const people = ['her', 'him'].map(() => {
      const ydoc = new Y.Doc()
      Y.applyUpdate(ydoc, Y.encodeStateAsUpdate(first.ydoc))
      const book = new Workbook(ydoc)
      return { ...screenOf(book, { onOpen: [...OPEN.onOpen, followCutBlocks] }), ydoc, book }
    })
    const [her, him] = people
    const cut = () => {
      her.select('3:3')
      // The last argument marks the clip as cut, so pasting moves the row instead of copying it.
      her.ctl.set({ clip: copyRange(her.ctl.sheet, her.ctl.calc, clippedRange(her.ctl), true) })
    }
    const paste = () => {
      her.select('A6')
      her.cmd.pasteData(her.ctl.state.clip!.text, '')
    }
    him.select('C3')
    const line = new Line(people, () => 1)
    // Leaves out empty rows, among them the gap from which the row was cut, so that only the order
    // of the filled ones counts.
    const rows = () =>
      people.map(({ ctl }) => typedIn(ctl.sheet).filter(row => row.some(cell => cell !== null)))
    const expectRows = (price: number, at: number) => {
      line.settle()
      const [names, , sugar] = [DEAL[0], DEAL[1], DEAL[3]]
      const coffee = [2, 'coffee', price]
      // With 3, coffee is in its old place above sugar; with 6 it stands below it, and the total
      // has to name the row where it is.
      const goods = at === 3 ? [coffee, sugar] : [sugar, coffee]
      const expected = [names, DEAL[1], ...goods, ['sum', null, `=C${at}*10`]]
      expect(rows()).toEqual([expected, expected])
    }
    return { her, him, line, cut, paste, expectRows }
  }

  test('goes on there, and back when that is undone', () => {
    const { her, him, line, cut, paste, expectRows } = openDeal()
    cut()
    him.ctl.editing.start('8', 'enter')
    paste()
    line.settle()
    // The cursor goes with the open entry, so his commit writes in row 6 and not in the row that
    // was left empty.
    expect(him.active()).toBe('C6')
    him.ctl.editing.commit('none')
    expectRows(8, 6)
    her.book.undo.undo()
    expectRows(8, 3)
    her.book.undo.redo()
    expectRows(8, 6)
    // His undo concerns only the price. Coffee stays in row 6, where she moved it, and gets its 7
    // back there.
    him.book.undo.undo()
    expectRows(7, 6)
  })

  test.each(['while it is cut', 'before he hears of it', 'without a connection'])(
    '%s, finds his entry there',
    when => {
      const { him, her, line, cut, paste, expectRows } = openDeal()
      if (when === 'without a connection') line.disconnect(him)
      cut()
      him.ctl.editing.start('8', 'enter')
      him.ctl.editing.commit('none')
      // Only here does he hear of anything before she pastes; in the other cases his entry and the
      // pasting meet afterwards, and his 8 still has to end up in the moved row.
      if (when === 'while it is cut') line.settle()
      paste()
      if (when === 'without a connection') line.reconnect(him)
      expectRows(8, 6)
      her.book.undo.undo()
      expectRows(8, 3)
    },
  )

  test.each(['still typing', 'done', 'without a connection'])(
    'names it in a formula where it is then (%s)',
    when => {
      const { him, line, cut, paste } = openDeal()
      if (when === 'without a connection') line.disconnect(him)
      cut()
      him.select('E1')
      him.ctl.editing.start('=C3*2', 'enter')
      if (when !== 'still typing') him.ctl.editing.commit('none')
      paste()
      if (when === 'without a connection') line.reconnect(him)
      line.settle()
      // He wrote the formula for coffee in C3. Whether it is still open, finished or unsent when
      // the row moves, it has to name C6 in the end.
      if (when === 'still typing') him.ctl.editing.commit('none')
      expect(him.ctl.sheet.cell(0, 4)?.f).toBe('=C6*2')
    },
  )
})

test.each(['between two entries', 'in the midst of one'])(
  'whoever fills a row stays in it when the other, without a connection, takes back that he inserted it (%s)',
  when => {
    const state = Y.encodeStateAsUpdate(bookOf(GOODS).book.ydoc)
    const [her, him] = [1, 2].map(() => {
      const ydoc = new Y.Doc()
      Y.applyUpdate(ydoc, state)
      return { ...screenOf(new Workbook(ydoc), OPEN), ydoc }
    })
    const orphans = orphansOf(him.ydoc)
    onTestFinished(orphans.subscribe(() => undefined))
    const line = new Line([her, him], () => 0)
    her.select('A3')
    her.ctl.cmd.insert('rows')
    line.settle()
    // She loses the connection after he has received her row, so she takes it back without knowing
    // that he has filled it.
    line.disconnect(her)
    him.select('A3')
    for (const text of ['9', 'cocoa']) {
      him.ctl.editing.start(text, 'enter')
      him.ctl.editing.commit('tab')
    }
    if (when !== 'between two entries') him.ctl.editing.start('1', 'enter')
    her.ctl.book.undo.undo()
    line.reconnect(her)
    line.settle()
    // The row has words of his by now, so it stays in spite of her undo. Nothing is lost and there
    // is nothing to offer; his next number goes into the same record.
    expect(orphans.get()).toEqual([])
    expect(him.active()).toBe('C3')
    if (when === 'between two entries') him.ctl.editing.start('1', 'enter')
    him.ctl.editing.change({ text: '12' })
    him.ctl.editing.commit('none')
    line.settle()
    for (const { ctl } of [her, him]) expect(typedIn(ctl.sheet)[2]).toEqual([9, 'cocoa', 12])
  },
)

test.each<[string, (there: { book: Workbook; sheet: Sheet }) => unknown, number]>([
  ['deletes a row above', ({ book, sheet }) => shiftCells(book, sheet, 'rows', 1, -1), 1],
  ['inserts rows above', ({ book, sheet }) => shiftCells(book, sheet, 'rows', 1, 2), 4],
  [
    'sorts the list',
    ({ book, sheet }) =>
      sortRange(book, sheet, TYPED_VALUES, parseRange('A2:C5')!, [{ col: 1, desc: true }], false),
    1,
  ],
  ['deletes it', ({ book, sheet }) => shiftCells(book, sheet, 'rows', 2, -1), 2],
])('a record begun in a filtered list stays in sight while another %s', (name, change, r) => {
  const { ctl, select, here, there, orphans } = openList()
  // The filter shows only tea and coffee, so the new record with zinc does not meet it. It stays
  // visible because he has just put it in and still stands there.
  here.book.setSheet(here.sheet.id, {
    filter: { range: parseRange('A1:C4')!, criteria: { 1: ['tea', 'coffee'] } },
  })
  select('B3')
  ctl.cmd.insert('rows')
  ctl.editing.start('zinc', 'enter')
  ctl.editing.commit('none')
  select('C3')
  // Coffee was at index 2, and zinc now has that place. One row less above gives 1, two more give
  // 4, and sorting by falling name puts zinc first, at 1. Where the row is deleted, the empty text
  // of the card brings it back at 2.
  change(there)
  if (name === 'deletes it') orphans.get()[0].putBack!('', 0)
  const { active } = ctl.sel
  expect([active, ctl.sheet.cell(r, 1)?.v, ctl.filteredOf().has(r)]).toEqual([{ r, c: 2 }, 'zinc', false])
  // Only applying the filter anew judges the record by its name, and then it is hidden.
  ctl.cmd.data.reapply()
  expect(ctl.filteredOf().has(r)).toBe(true)
})

test('a filter that another turns off and brings back leaves in sight what it did', () => {
  const { ctl, select, there } = openList()
  const { book, sheet, cmd, select: selectThere, ctl: ctlThere } = { ...there, ...screenOf(there.book, OPEN) }
  const hidden = () => [ctl, ctlThere].map(each => [...each.filteredOf()])
  select('C4')
  selectThere('B2')
  cmd.filterByValue()
  // He leaves the row of sugar, which had stayed visible to him while he stood in it. From here on
  // both see the same rows.
  select('C1')
  const [before] = hidden()
  book.setCell(sheet, 1, 1, { v: 'green tea' })
  expect([before.length > 0, hidden()]).toEqual([true, [before, before]])
  cmd.toggleFilter()
  expect(hidden()).toEqual([[], []])
  cmd.undo()
  // Green tea would no longer meet the filter if it were applied afresh. Undo brings back the rows
  // that were hidden and does not work them out again.
  expect(hidden()).toEqual([before, before])
  // After a change in the column, it may be a new one.
  cmd.toggleFilter()
  expect(hidden()).toEqual([[], []])
  book.setCell(sheet, 1, 1, { v: 'black tea' })
  // This one is a new filter, on the value that stands in the cell now, and it hides the same two
  // records.
  cmd.filterByValue()
  expect(hidden()).toEqual([before, before])
})

test('a record in which somebody stands stays in sight when another filters, until he leaves it', () => {
  const { ctl, select, here, there } = openList()
  const range = parseRange('A1:C4')!
  const filter = ({ book, sheet }: typeof there, names: string[]) =>
    book.setSheet(sheet.id, { filter: { range, criteria: { 1: names } } })
  const hidden = () => [...ctl.filteredOf()]
  select('C4')
  expect(hidden()).toEqual([])
  filter(there, ['tea'])
  // Coffee, at index 2, is hidden, but sugar is spared on his screen because he stands in it. The
  // row put in above then moves both by one.
  expect(hidden()).toEqual([2])
  shiftCells(there.book, there.sheet, 'rows', 0, 1)
  expect([hidden(), ctl.sel.active.r]).toEqual([[3], 4])
  ctl.editing.start('9', 'enter')
  ctl.editing.commit('none')
  expect(here.sheet.cell(4, 2)?.v).toBe(9)
  select('C3')
  // As soon as he selects another row, the one he left is hidden as the filter asks.
  expect(hidden()).toEqual([3, 4])
  ctl.cmd.clearFilters()
  select('C5')
  ctl.cmd.setFilterValues(1, ['tea'])
  // His own filter makes no exception for the row in which he stands; only filters set by others
  // do.
  expect(hidden()).toEqual([3, 4])
})

test('whoever types down a column goes on in the records that he knew when another filters the list', () => {
  const { ctl, cmd, select, active, here, there } = openList()
  const hidden = () => [...ctl.filteredOf()]
  const type = (text: string, move: KeyMove) => {
    expect(ctl.editing.start(text, 'enter')).toBe(true)
    ctl.editing.commit(move)
  }
  select('C2')
  ctl.editing.start('6', 'enter')
  ctl.run.look()
  there.book.setSheet(there.sheet.id, { filter: { range: parseRange('A1:C4')!, criteria: { 1: ['tea'] } } })
  ctl.editing.commit('enter')
  // He still goes on to C3, although coffee does not meet the new filter. The row he has reached
  // is visible and sugar is hidden; one entry later it is the other way round.
  expect([active(), hidden()]).toEqual(['C3', [3]])
  type('8', 'enter')
  expect([active(), hidden()]).toEqual(['C4', [2]])
  type('9', 'up')
  cmd.undo()
  // Undo takes him back to the cell whose entry it withdrew. The 10 then goes there, and the way
  // up leads to coffee again, where 7 replaces the 8.
  expect(active()).toBe('C4')
  type('10', 'up')
  type('7', 'enter')
  expect([active(), columnOf(here.sheet, 2).slice(1, 4)]).toEqual(['C4', [6, 7, 10]])
  select('C2')
  // A selection of his own ends this, and both records that do not meet the filter are hidden.
  expect(hidden()).toEqual([2, 3])
})

test.each([
  ['deletes cells above and closes up', 'A2:C2', 'cellsUp', 2, 2],
  ['makes room above', 'A2:C2', 'cellsDown', 4, 2],
  ['makes room beside', 'A3:A3', 'cellsRight', 3, 3],
] as const)(
  'an entry goes with its cell when another %s, and back with an undo',
  (_what, at, kind, row, col) => {
    const { ctl, select, here, there } = openList()
    const other = screenOf(there.book, OPEN)
    select('B3')
    ctl.editing.start('from Yemen', 'enter')
    other.select(at)
    if (kind === 'cellsUp') other.cmd.remove(kind)
    else other.cmd.insert(kind)
    ctl.editing.commit('none')
    // `row` and `col` count from 1. B3 goes up to B2 when the cells above are removed, down to B4
    // when room is made there, and to C3 when A3 is pushed to the right.
    expect(here.sheet.cell(row - 1, col - 1)?.v).toBe('from Yemen')
    there.book.undo.undo()
    const expected = GOODS.map(cells => [...cells])
    expected[2][1] = 'from Yemen'
    // Undo returns the cells to their places, and his entry goes with them to B3.
    for (const { sheet } of [here, there]) expect(typedIn(sheet)).toEqual(expected)
  },
)

test('an entry in cells that another deletes is offered, and written nowhere else', () => {
  const { ctl, select, here, there, orphans } = openList()
  const other = screenOf(there.book, OPEN)
  select('B2')
  ctl.editing.start('mint', 'enter')
  other.select('A2:C2')
  other.cmd.remove('cellsUp')
  expect([ctl.editing.edit, orphans.get().map(({ text }) => text)]).toEqual([null, ['mint']])
  // The cells below have closed up, so coffee now stands where he was typing. The entry is offered
  // instead of being written over it.
  expect(here.sheet.cell(1, 1)?.v).toBe('coffee')
})

test('undo takes back one’s own part of a cell that another has given a look, and of one’s own look what another has written', () => {
  const { ctl, select, here, there } = openList()
  const other = screenOf(there.book, OPEN)
  select('B3')
  ctl.editing.start('cocoa', 'enter')
  ctl.editing.commit('none')
  other.select('B3')
  other.cmd.setStyle({ b: true })
  here.book.undo.undo()
  // His undo gives back coffee and leaves her bold type, which was added to the same cell later.
  expect(there.sheet.cell(2, 1)).toEqual({ v: 'coffee', s: { b: true } })
  ctl.editing.start('cocoa', 'enter')
  ctl.editing.commit('none')
  there.book.undo.undo()
  // The other way round: her undo takes the bold type away and leaves the word he has entered
  // since.
  expect(here.sheet.cell(2, 1)).toEqual({ v: 'cocoa' })
})
