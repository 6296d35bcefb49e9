/*
 * Checks that what a user types, has selected or has cut stays with its cell or record while
 * another device changes the same sheet. `here` is the book with the user's screen, on which the
 * listeners under test are opened, and `there` plays the other device. With `twoWindows` a change
 * to `there` reaches `here` at once, so the place of each remote call among the select, start and
 * commit calls is what a test is about. Results are then read from the selection, the open edit or
 * the cells, often in both books, since both must end up equal. `select` takes names such as A3,
 * while `cell` and `setCell` count from zero, so A3 is row 2, column 0.
 */
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { moveActive, rangesOf } from '../../commands'
import { parseRange, rangeName } from '../../model/address'
import { copyRange, pasteClip } from '../../model/clipboard'
import { renameSheet, shiftCells } from '../../model/positions'
import { type Sheet, Workbook } from '../../model/workbook'
import { bookOf, TYPED_VALUES } from '../../testing/books'
import { sortRange, usedRows } from '../../testing/lists'
import { screenOf } from '../../testing/screen'
import { bring, twoWindows } from '../../testing/twoWindows'
import { followedFormula } from '../picking/followShifts'
import { followCutBlocks, followMoves, followRecords } from './following'

/**
 * One step done to a book, so that a table of cases can run it on the user's side or on the other
 * device's.
 */
type Act = (book: Workbook, sheet: Sheet) => void

const NAMES = ['Ann', 'Ben']

// In the second case the next row down holds the total, so the entry needs a row of its own: Total
// goes from row index 3 to 4 instead of being overwritten.
test.each([
  ['in the next free row', [...NAMES], ['Ann', 'Ben', 'theirs', 'mine', '']],
  ['before the total', [...NAMES, '', 'Total'], ['Ann', 'Ben', 'theirs', 'mine', 'Total']],
])('an entry in a free row that another device fills meanwhile stands %s', (_where, column, expected) => {
  const { here, there } = twoWindows(column.map(name => [name]))
  const { ctl, select } = screenOf(here.book, { onOpen: [followMoves, followRecords] })
  select('A3')
  ctl.editing.start('mine', 'enter')
  // Arrives during the edit. Row 2 was noted as free just before delivery and is claimed just
  // after it, so the edit moves on to row 3 before it is committed.
  there.book.setCell(there.sheet, 2, 0, { v: 'theirs' })
  ctl.editing.commit('none')
  for (const { sheet } of [here, there])
    expect(expected.map((_, r) => sheet.cell(r, 0)?.v ?? '')).toEqual(expected)
})

// Without an edit there is no free row to move to, so the selection stays on A2 and the row for
// the new record is made when he types.
test('whoever stands in the only free row when another fills it stays out of the next record, and types one of his own', () => {
  const { here, there } = twoWindows([['Ann'], [''], ['Cem'], ['Total']])
  const { ctl, select } = screenOf(here.book, { onOpen: [followMoves, followRecords] })
  select('A2')
  there.book.setCell(there.sheet, 1, 0, { v: 'theirs' })
  expect(ctl.sel.active).toEqual({ r: 1, c: 0 })
  ctl.editing.start('mine', 'enter')
  ctl.editing.commit('none')
  const names = (sheet: Sheet) => Array.from({ length: 5 }, (_, r) => sheet.cell(r, 0)?.v)
  // The entry was begun on A2, which holds 'theirs' by now, yet it lands one row down and pushes
  // Cem from index 2 to 3.
  for (const { sheet } of [here, there])
    expect(names(sheet)).toEqual(['Ann', 'theirs', 'mine', 'Cem', 'Total'])
  // Going to B2 on purpose is different from having been left standing there: 12 is written into
  // the other's record and begins no new one.
  select('B2')
  ctl.editing.start('12', 'enter')
  ctl.editing.commit('none')
  expect(there.sheet.cell(1, 1)?.v).toBe(12)
})

test.each([
  ['before', true],
  ['meanwhile', false],
])(
  'whoever inserts a row and fills it goes on in the record below, though another has inserted one above %s',
  (_when, isBefore) => {
    // Traced: the row above and his own insertion put Ann at index 2, the empty row at 3 and Cem
    // at 4. Ben fills the empty row, Enter leads to Cem's, and Dora replaces Cem there, which
    // leaves Total at 5.
    const { here, there } = twoWindows([['List'], ['Ann'], ['Cem'], ['Total']])
    const { ctl, select } = screenOf(here.book, { onOpen: [followMoves, followRecords] })
    const insertAbove = () => shiftCells(there.book, there.sheet, 'rows', 0, 1)
    select('A3')
    if (isBefore) insertAbove()
    // Uses the row where the selection is now, because an insertion above that came before has
    // already moved it from index 2 to 3.
    shiftCells(here.book, here.sheet, 'rows', ctl.sel.active.r, 1)
    // A delivery that moves no rows. The place in the inserted row has to outlast it as well.
    there.book.setCell(there.sheet, 0, 5, { v: 'a note' })
    if (!isBefore) insertAbove()
    for (const text of ['Ben', 'Dora']) {
      ctl.editing.start(text, 'enter')
      ctl.editing.commit('enter')
    }
    const names = [2, 3, 4, 5].map(r => there.sheet.cell(r, 0)?.v)
    expect(names).toEqual(['Ann', 'Ben', 'Dora', 'Total'])
  },
)

/**
 * Spreads each cell so that its value is written again along with the style. To the other device
 * this looks like a write into every row of the list, including the one just filled, though no
 * word has changed.
 */
const boldColumn: Act = (book, sheet) =>
  void book.transact(() => {
    for (const r of [0, 1, 2, 3, 4]) book.setCell(sheet, r, 0, { ...sheet.cell(r, 0), s: { b: true } })
  })

// The first act runs while he stands in the free row, the second between his entry and the Enter
// that follows it.
test.each<[string, Act, Act]>([
  ['deletes the row above', (book, sheet) => void shiftCells(book, sheet, 'rows', 1, -1), () => undefined],
  ['inserts one right above', (book, sheet) => void shiftCells(book, sheet, 'rows', 2, 1), () => undefined],
  ['formats the column', () => undefined, boldColumn],
  ['writes beside his word', () => undefined, (book, sheet) => book.setCell(sheet, 2, 1, { v: 12 })],
])(
  'whoever fills a free row of a list goes on in the record below, though another %s',
  (_what, before, after) => {
    const { here, there } = twoWindows([['List'], ['Ann'], [''], ['Cem'], ['Total']])
    const { ctl, select } = screenOf(here.book, { onOpen: [followMoves, followRecords] })
    select('A3')
    before(there.book, there.sheet)
    ctl.editing.start('Ben', 'enter')
    ctl.editing.commit('none')
    after(there.book, there.sheet)
    // Enter is a step apart from the commit, so that the other's change falls between the two. It
    // must still lead from Ben to Cem's row, where Dora replaces Cem.
    moveActive(ctl, 'enter')
    ctl.editing.start('Dora', 'enter')
    ctl.editing.commit('enter')
    // Seven rows leave room for an inserted one, and blanks are dropped because the cases differ
    // in where they have them.
    const names = Array.from({ length: 7 }, (_, r) => there.sheet.cell(r, 0)?.v).filter(Boolean)
    // Ann is left out of the comparison, as the case that deletes the row above removes her.
    expect(names.filter(name => name !== 'Ann')).toEqual(['List', 'Ben', 'Dora', 'Total'])
  },
)

// The empty column D parts the two lists. Writes in E2:E4 must not count as claims on rows 2 to 4
// of the list in A:C, so Enter after C2 leads back to A3.
test('whoever fills a list goes on in its next row, whatever another writes in the list beside it', () => {
  const { here, there } = twoWindows([['Name', 'City', 'Age', '', 'Item', 'Price', 'Sum']])
  const { ctl, select, active } = screenOf(here.book, { onOpen: [followMoves, followRecords] })
  select('A2')
  for (const r of [1, 2, 3]) there.book.setCell(there.sheet, r, 4, { v: 'theirs' })
  for (const [text, move] of [
    ['Ann', 'tab'],
    ['Bonn', 'tab'],
    ['7', 'enter'],
  ] as const) {
    ctl.editing.start(text, 'enter')
    ctl.editing.commit(move)
  }
  expect(active()).toBe('A3')
})

/**
 * Two lists side by side with column C empty between them. Rows 4 to 6 are free in both, and the
 * total in row 7 belongs to the right one alone.
 */
const TWO_LISTS = [
  ['Name', 'City', null, 'Item', 'Price'],
  ['Ann', 'Bonn', null, 'Pen', 2],
  ['Ben', 'Cairo', null, 'Ink', 3],
  [],
  [],
  [],
  [null, null, null, 'Total', 5],
]

test.each([
  ['after one in the list beside it', ['A4', 'D4']],
  ['further down than that', ['A4', 'D5']],
  ['in a column that the total leaves empty', ['C5']],
])('records stay above the total where others fill the free rows: %s', (_where, cells) => {
  const { here, there } = twoWindows(TWO_LISTS)
  const { ctl, select } = screenOf(here.book, { onOpen: [followMoves, followRecords] })
  cells.forEach(select)
  const { r, c } = ctl.sel.active
  // Fills the free rows below the active one down to the total at index 6. From D4 that is D5 and
  // D6, so 'mine' fits in D4, while 'next' needs a new row at index 6 and moves the total's 5 to
  // index 7.
  for (let row = r + 1; row < 6; row++) there.book.setCell(there.sheet, row, c, { v: 'theirs' })
  for (const text of ['mine', 'next']) {
    ctl.editing.start(text, 'enter')
    ctl.editing.commit('enter')
  }
  expect([there.sheet.cell(6, c)?.v, there.sheet.cell(7, 4)?.v]).toEqual(['next', 5])
})

// Both lists begin with four records, then A4 and A5 are emptied. Passing through A4 first, and
// the other's write in A5, must not make Enter from D4 skip the filled D5.
test('Enter in a filled list leads to its next record, whatever another adds to the list beside it', () => {
  const { here, there } = twoWindows([...TWO_LISTS.slice(0, 3), ...TWO_LISTS.slice(1, 3)])
  here.book.setCell(here.sheet, 3, 0, null)
  here.book.setCell(here.sheet, 4, 0, null)
  const { ctl, select, active } = screenOf(here.book, { onOpen: [followMoves, followRecords] })
  select('A4')
  select('D4')
  there.book.setCell(there.sheet, 4, 0, { v: 'theirs' })
  moveActive(ctl, 'enter')
  expect(active()).toBe('D5')
})

// The table ends at row 6 or row 3. With row 3 taken by the other, a table down to row 6 still has
// free rows and Tab goes on to D2. One that ends at row 3 has none left, so Tab begins a record at
// A4.
test.each([
  ['stays in his own while free ones are left', 6, 'D2'],
  ['begins the next where another has filled those below', 3, 'A4'],
])('Tab at the end of a record of a table %s', (_where, bottom, to) => {
  const { here, there } = twoWindows([['Name', 'City', 'Age']])
  const table = { name: 'T', style: 'green', header: true, totals: false, banded: true }
  here.sheet.tables.set('t', { ...table, range: parseRange(`A1:C${bottom}`)! })
  const { ctl, select, active } = screenOf(here.book, { onOpen: [followMoves, followRecords] })
  select('A2')
  ctl.editing.start('Ann', 'enter')
  ctl.editing.commit('tab')
  // Comes after the first Tab, when he is in B2 with his record half written. The two further Tabs
  // go to C2 and then past its end.
  there.book.setCell(there.sheet, 2, 0, { v: 'theirs' })
  moveActive(ctl, 'tab')
  moveActive(ctl, 'tab')
  expect(active()).toBe(to)
})

// A2 held Ben, so it was no free row to begin a record in: the edit stays at row index 1 and
// nothing is written to the row below.
test('an entry over a cell that held something stays there when another writes in it, and begins no record', () => {
  const { here, there } = twoWindows([['Ann'], ['Ben']])
  const { ctl, select } = screenOf(here.book, { onOpen: [followMoves, followRecords] })
  select('A2')
  ctl.editing.start('mine', 'enter')
  there.book.setCell(there.sheet, 1, 0, { v: 'theirs' })
  expect(ctl.editing.edit?.sel.active).toEqual({ r: 1, c: 0 })
  ctl.editing.commit('none')
  // He had yet to see it.
  expect([there.sheet.cell(1, 0)?.v, there.sheet.cell(2, 0)]).toEqual(['theirs', undefined])
})

/**
 * Column 0 ascending gives date, fig, kiwi, lime, plum; column 1 descending gives plum, kiwi,
 * lime, fig, date.
 */
const sorted =
  (col: number, desc: boolean): Act =>
  (book, sheet) =>
    sortRange(book, sheet, TYPED_VALUES, usedRows(sheet, 2), [{ col, desc }], false)
/**
 * Each move starts from the same five rows, so the deletion takes kiwi on either side. None may
 * remove 'date', the record that the user is in.
 */
const MOVES: Record<string, Act> = {
  nothing: () => undefined,
  'a sort': sorted(0, false),
  'another sort': sorted(1, true),
  'an insertion': (book, sheet) => void shiftCells(book, sheet, 'rows', 1, 1),
  'a deletion': (book, sheet) => void shiftCells(book, sheet, 'rows', 0, -1),
}
/**
 * All 25 ordered pairs, a move with itself included, since two devices may well do the same thing
 * at once.
 */
const PAIRS = Object.keys(MOVES).flatMap(own => Object.keys(MOVES).map(other => [own, other]))

test.each(PAIRS)(
  'keys stay with the record where the user was, after %s of his own and %s elsewhere',
  (own, other) => {
    // Typing or merely standing, and either order of exchange: four runs for each pair, each with
    // fresh books.
    for (const isTyping of [false, true])
      for (const isBack of [false, true]) {
        const here = bookOf([
          ['kiwi', 4, 'x'],
          ['fig', 2],
          ['plum', 5],
          ['date', 1],
          ['lime', 3],
        ])
        const there = new Workbook(new Y.Doc())
        // Both books start from one state but are not joined, so the two moves below are made
        // without knowledge of each other until `bring` exchanges them.
        Y.applyUpdate(there.ydoc, Y.encodeStateAsUpdate(here.book.ydoc))
        const { ctl, select } = screenOf(here.book, { onOpen: [followMoves, followRecords] })
        const rowOf = (sheet: Sheet, name: string) =>
          Array.from({ length: 9 }, (_, r) => sheet.cell(r, 0)?.v).indexOf(name)
        MOVES[own](here.book, here.sheet)
        MOVES[other](there, there.sheets()[0])
        // Taken after his own move, so the cell differs: C5 after his insertion, C3 after his
        // deletion, C1 after the sort by name.
        select(`C${rowOf(here.sheet, 'date') + 1}`)
        if (isTyping) ctl.editing.start('word', 'enter')
        // Who comes back puts both into one order.
        const [first, second] = isBack ? [there, here.book] : [here.book, there]
        bring(first, second)
        bring(second, first)
        // Here no edit was open during the exchange, so the selection alone must have led to the
        // right row.
        if (!isTyping) ctl.editing.start('word', 'enter')
        ctl.editing.commit('none')
        const row = rowOf(here.sheet, 'date')
        // The two flags are compared along with the value so that a failure tells which of the
        // four runs it was.
        expect([isTyping, isBack, here.sheet.cell(row, 2)?.v]).toEqual([isTyping, isBack, 'word'])
      }
  },
)

const FRUIT = [
  ['kiwi', 4],
  ['fig', 2],
  ['plum', 5],
  ['date', 1],
  ['lime', 3],
]

// Sorted by name, kiwi goes from row 1 to 3, fig stays in 2 and plum goes from 3 to 5. Kiwi and
// fig therefore remain one block, A2:B3, while fig and plum become two ranges.
test.each([
  ['a record', 'A1:B1', 'A3:B3'],
  ['records that stay together', 'A1:B2', 'A2:B3'],
  ['records that are sorted apart', 'A2:B3', 'A2:B2,A5:B5'],
  ['all of them', 'A1:B5', 'A1:B5'],
])('%s, marked or cut while another device sorts the list', (_what, marked, after) => {
  const { here, there } = twoWindows(FRUIT)
  const { ctl, select } = screenOf(here.book, { onOpen: [followMoves, followRecords] })
  select(marked)
  const { top, bottom } = ctl.sel.range
  // Cut before the sort, so the clip has to follow the records to their new rows before it is
  // pasted.
  const clip = copyRange(here.sheet, ctl.calc, ctl.sel.range, true)
  ctl.set({ clip })
  sorted(0, false)(there.book, there.sheet)
  expect(rangesOf(ctl.sel).map(rangeName).join()).toBe(after)
  pasteClip(here.book, ctl.calc, ctl.state.clip!, here.sheet, parseRange('E1')!)
  // The cut records are expected in the order that the sort gave them, closed up from E1. For
  // A2:B3 that is fig in row 1 and plum in row 2, with rows 2 and 5 of the list left empty.
  const cut = FRUIT.slice(top, bottom + 1).toSorted()
  const left = FRUIT.toSorted().map(([name, n]) => (cut.some(([other]) => other === name) ? [] : [name, n]))
  for (const { sheet } of [here, there])
    for (const [r, cells] of left.entries())
      expect([0, 1, 4, 5].map(c => sheet.cell(r, c)?.v)).toEqual([
        cells[0],
        cells[1],
        cut[r]?.[0],
        cut[r]?.[1],
      ])
})

// The sort covers B:D, so plum goes to row 5 while the note in F3 stays. The cut must take plum
// from row 5 and leave both the note and kiwi, which is in row 3 by now.
test('a row that is cut whole goes with its record when another device sorts the list, and leaves what stands beside that', () => {
  const { here, there } = twoWindows(FRUIT.map(row => ['', ...row]))
  for (const r of FRUIT.keys()) here.book.setCell(here.sheet, r, 3, { f: `=C${r + 1}*2` })
  here.book.setCell(here.sheet, 2, 5, { v: 'note' })
  const { ctl, select } = screenOf(here.book, { onOpen: [followMoves, followRecords] })
  select('A3:F3')
  ctl.set({ clip: copyRange(here.sheet, ctl.calc, ctl.sel.range, true) })
  const list = parseRange('B1:D5')!
  // `col` counts from the first column of the sheet, not of the list: 1 is B, the names.
  sortRange(there.book, there.sheet, TYPED_VALUES, list, [{ col: 1, desc: false }], false)
  pasteClip(here.book, ctl.calc, ctl.state.clip!, here.sheet, parseRange('A9')!)
  for (const { sheet } of [here, there]) {
    const row = (r: number) => [0, 1, 2, 3, 5].map(c => sheet.cell(r, c)?.f ?? sheet.cell(r, c)?.v ?? '')
    expect([2, 4, 8].map(row)).toEqual([
      ['', 'kiwi', 4, '=C3*2', 'note'],
      ['', '', '', '', ''],
      ['', 'plum', 5, '=C9*2', ''],
    ])
  }
})

// Pasted over the amounts, the results must come to 2, 4, 8, 6, 10 for date to plum. In the order
// of the copying, date would get kiwi's 8.
test('results that are copied while another device sorts their list are pasted to their own records', () => {
  const { here, there } = twoWindows(FRUIT)
  for (const r of FRUIT.keys()) here.book.setCell(here.sheet, r, 2, { f: `=B${r + 1}*2` })
  const { ctl, select } = screenOf(here.book, { onOpen: [followMoves, followRecords] })
  select('C1:C5')
  ctl.set({ clip: copyRange(here.sheet, ctl.calc, ctl.sel.range, false) })
  sorted(0, false)(there.book, there.sheet)
  pasteClip(here.book, ctl.calc, ctl.state.clip!, here.sheet, parseRange('B1')!, 'values')
  const doubled = FRUIT.toSorted().map(([name, n]) => [name, Number(n) * 2])
  expect(doubled.map((_, r) => [0, 1].map(c => there.sheet.cell(r, c)?.v))).toEqual(doubled)
})

test('records that another device sorts apart while they are cut keep their amounts, and so does whoever writes in them', () => {
  const { here, there } = twoWindows(FRUIT)
  for (const r of FRUIT.keys()) here.book.setCell(here.sheet, r, 2, { f: `=B${r + 1}*2` })
  // Stands outside the list and keeps naming B5 through the sort. Plum's amount is there
  // afterwards, and the paste moves it to B10, so this formula must follow to B10.
  here.book.setCell(here.sheet, 0, 5, { f: '=B5' })
  const { ctl, select } = screenOf(here.book, { onOpen: [followMoves, followRecords] })
  const other = screenOf(there.book, { onOpen: [followMoves, followRecords, followCutBlocks] })
  select('A2:C3')
  ctl.set({ clip: copyRange(here.sheet, ctl.calc, ctl.sel.range, true) })
  sorted(0, false)(there.book, there.sheet)
  // Plum is in A5 after the sort. The edit opened here is still running when the cut is pasted, so
  // its commit has to land in A10.
  other.select('A5')
  other.ctl.editing.start('plums', 'edit')
  pasteClip(here.book, ctl.calc, ctl.state.clip!, here.sheet, parseRange('A9')!)
  other.ctl.editing.commit('none')
  const row = (sheet: Sheet, r: number) => [0, 1, 2].map(c => sheet.cell(r, c)?.f ?? sheet.cell(r, c)?.v)
  for (const { sheet } of [here, there]) {
    expect([8, 9].map(r => row(sheet, r))).toEqual([
      ['fig', 2, '=B9*2'],
      ['plums', 5, '=B10*2'],
    ])
    expect(sheet.cell(0, 5)?.f).toBe('=B10')
    expect([1, 4].flatMap(r => row(sheet, r))).toEqual(Array(6).fill(undefined))
  }
  // Undoing the paste returns both records to rows 2 and 5 with formulas for those rows, and keeps
  // the other's word 'plums', which was written after the paste.
  here.book.undo.undo()
  for (const { sheet } of [here, there])
    expect([1, 4].map(r => row(sheet, r))).toEqual([
      ['fig', 2, '=B2*2'],
      ['plums', 5, '=B5*2'],
    ])
})

// Fig and plum are marked. If fig's row is deleted, plum moves up into row 2 and the mark shrinks
// to it, so that Delete does not reach date, which has moved up into row 3.
test.each<[string, Act, string]>([
  ['sorts them apart', sorted(0, false), 'A2:B2,A5:B5'],
  ['deletes one of them', (book, sheet) => void shiftCells(book, sheet, 'rows', 1, -1), 'A2:B2'],
])('Delete empties the marked records alone when another device %s', (_how, act, marked) => {
  const { here, there } = twoWindows(FRUIT)
  const { ctl, select, cmd } = screenOf(here.book, { onOpen: [followMoves, followRecords] })
  select('A2:B3')
  act(there.book, there.sheet)
  expect(rangesOf(ctl.sel).map(rangeName).join()).toBe(marked)
  cmd.clear('contents')
  // Numbers are skipped and the names sorted, so the check does not depend on the order in which
  // the cells are stored.
  const left = [...there.sheet.cells.values()].flatMap(({ v }) => (typeof v === 'string' ? [v] : []))
  expect(left.sort()).toEqual(['date', 'kiwi', 'lime'])
})

test('a formula in the making names a sheet as others call it by now, and its cells where they stand', () => {
  const { here, there } = twoWindows([['pen', 10]])
  const { ctl, select } = screenOf(here.book, { onOpen: [followMoves] })
  select('D1')
  // The bracket is still open: references must be followed in text that is no complete formula
  // yet. The new name has a space and so comes with quotes, and the inserted column turns B into
  // C.
  ctl.editing.start(`=MAX(${here.sheet.name}!B1:B2`, 'enter')
  renameSheet(there.book, there.sheet, 'Price list')
  shiftCells(there.book, there.sheet, 'cols', 1, 1)
  expect(ctl.editing.edit?.text).toBe("=MAX('Price list'!C1:C2")
})

// The sort covers A1:B4 and so not the cell being typed in, next to the list or a column apart
// from it. Sugar goes from row 2 to 4 and the entry goes along: B2 becomes B4, while B$1 and
// B3:B4, which name other rows, stay.
test.each([
  ['C', '=B2*2', '=B4*2'],
  ['E', '=B2*B$1+SUM(B3:B4)', '=B4*B$1+SUM(B3:B4)'],
])(
  'the first formula of a new column, %s, goes along with its record when another sorts the list: %s',
  (column, typed, text) => {
    const { here, there } = twoWindows([
      ['Name', 'Price'],
      ['sugar', 2],
      ['coffee', 7],
      ['milk', 3],
    ])
    const { ctl, select, active } = screenOf(here.book, { onOpen: [followMoves, followRecords] })
    select(`${column}2`)
    ctl.editing.start(typed, 'enter')
    sortRange(there.book, there.sheet, TYPED_VALUES, parseRange('A1:B4')!, [{ col: 0, desc: false }], true)
    expect([active(), ctl.editing.edit?.text]).toEqual([`${column}4`, text])
  },
)

// A span of sheets has one address for all of them. Once a row comes in on Feb alone, its cell is
// C11 while Sheet1 still has C10, so the span has to be split in two.
test('a formula in the making has the same cells of each sheet after rows came on one of them', () => {
  const { here, there } = twoWindows([['']])
  const feb = here.book.addSheet('Feb')
  here.book.setCell(here.book.sheet(feb)!, 9, 2, { v: 5 })
  const { ctl, select } = screenOf(here.book, { onOpen: [followMoves, followRecords] })
  select('A1')
  const typed = '=SUM(Sheet1:Feb!C10)'
  ctl.editing.start(typed, 'enter')
  shiftCells(there.book, there.book.sheet(feb)!, 'rows', 2, 1)
  const followed = '=SUM(Sheet1:Sheet1!C10,Feb:Feb!C11)'
  expect(ctl.editing.edit?.text).toBe(followed)
  // The same shift applied directly to the typed text must give what the open edit shows.
  expect(followedFormula(typed, here.book.sheet(feb)!, false, { axis: 'rows', at: 2, count: 1 })).toBe(
    followed,
  )
})
