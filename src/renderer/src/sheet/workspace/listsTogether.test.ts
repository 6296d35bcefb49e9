// A list that two people use at once: while one begins a record in it, the other filters and sorts all of it.

import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import * as Y from 'yjs'
import { orphansOf } from '../../lib/orphans'
import { Line } from '../../lib/testing/line'
import { onGridKey } from '../commands'
import { parseRange } from '../model/address'
import { copyRange, pasteClip } from '../model/clipboard'
import { createTable } from '../model/lists/tableEdits'
import { Workbook } from '../model/workbook'
import { bookOf, typedIn } from '../testing/books'
import { screenOf } from '../testing/screen'
import { twoWindows } from '../testing/twoWindows'
import { typist } from '../testing/typist'
import { followCutBlocks, followMoves, keepToSeenRows } from '../tools/entry'
import { CELL_GONE } from '../tools/entry/orphanedLine'

// On a busy computer too, each step ends at once.
beforeEach(() => void vi.spyOn(performance, 'now').mockReturnValue(0))
afterEach(() => void vi.restoreAllMocks())

/**
 * The kinds repeat every three records, so a filter by one of them keeps four of the twelve,
 * spread over the list.
 */
const KINDS = ['Pens', 'Paper', 'Glue']
/**
 * Because 5 and 12 share no factor, the stocks are the numbers 0 to 11, once each and out of
 * order: 0, 5, 10, 3, 8 and so on. A sort by stock therefore has exactly one right result. The
 * headings are in row 1 and the records in rows 2 to 13.
 */
const LIST = [
  ['Code', 'Kind', 'Stock'],
  ...Array.from({ length: 12 }, (_, i) => [`a${i}`, KINDS[i % 3], (i * 5) % 12]),
]

/**
 * Gives two screens on one shared list. The returned sheet is the one in Sami's window, so what
 * Rima does is checked after it has reached him.
 */
const open = () => {
  const { here, there } = twoWindows(LIST)
  return { sami: screenOf(here.book), rima: screenOf(there.book), sheet: here.sheet }
}

/**
 * Reads column C with its heading. A record without a stock shows up as null, and so does a blank
 * row inside the list.
 */
const stocks = (sheet: Parameters<typeof typedIn>[0]) => typedIn(sheet).map(row => row[2])
const sorted = Array.from({ length: 12 }, (_, i) => i)

// Rima's blank row 6 splits the list in two, and the two cells lie on either side of the gap. From
// both, the filter has to reach over it to the headings.
test.each(['B10', 'B3'])('a filter by the value of %s begins at the headings', cell => {
  const { sami, rima, sheet } = open()
  rima.select('A6')
  rima.cmd.insert('rows')
  sami.select(cell)
  sami.cmd.filterByValue()
  // Heading, twelve records and the inserted row make 14 rows, so the zero-based bottom is 13.
  expect(sheet.field('filter')?.range).toEqual({ top: 0, left: 0, bottom: 13, right: 2 })
  // Turns the blank row into a record that has a code but no stock. The sort must then carry it
  // along and put it last, which is the null at the end of the expected stocks.
  rima.ctl.book.setCell(rima.ctl.sheet, 5, 0, { v: 'new' })
  sami.select('C3')
  sami.cmd.sort(false)
  expect(stocks(sheet)).toEqual(['Stock', ...sorted, null])
})

// The filter is set directly to begin at row 7, with a record where its headings should be. If the
// sort kept to that range, rows 2 to 6 would stay unsorted.
test('a filter that began at a record becomes that of the whole list with the next sort or condition', () => {
  for (const way of ['sort', 'filter']) {
    const { sami, sheet } = open()
    sami.ctl.book.setSheet(sheet.id, {
      filter: { range: { top: 6, left: 0, bottom: 12, right: 2 }, criteria: {} },
    })
    sami.select('C3')
    if (way === 'sort') sami.cmd.sort(false)
    else sami.cmd.filterByValue()
    expect(sheet.field('filter')?.range).toEqual({ top: 0, left: 0, bottom: 12, right: 2 })
    if (way === 'sort') expect(stocks(sheet)).toEqual(['Stock', ...sorted])
  }
})

// Sami has already sorted by stock, and Rima's new kind does not touch that column, so her own
// sort finds each row in its place. It must still count as an undo step, or her first undo would
// remove the word she typed.
test('undo after a sort that moved nothing takes back the sort, and not what was typed before', () => {
  const { sami, rima, sheet } = open()
  sami.select('C3')
  sami.cmd.sort(false)
  rima.ctl.book.setCell(rima.ctl.sheet, 2, 1, { v: 'Ink' })
  rima.select('C3')
  rima.cmd.sort(false)
  // Reads through Sami's sheet although Rima does the undoing, so it also shows that her undo
  // reached him.
  const kind = () => sheet.cell(2, 1)?.v
  rima.cmd.undo()
  expect([kind(), stocks(sheet), rima.told]).toEqual(['Ink', ['Stock', ...sorted], []])
  rima.cmd.undo()
  expect(kind()).not.toBe('Ink')
})

// The two client numbers change places between the runs. Yjs orders concurrent edits by client
// number, so a result that depends on who has the higher one would fail in one of the runs.
test.each([1, 2])(
  'a row inserted without a connection while another sorts leaves the formulas beside the list as they were: %i',
  first => {
    const { book, sheet } = bookOf(LIST)
    // These two formulas stand in E3 and E4, apart from the list because column D is empty. They
    // point at places in the list, not at records, so neither the sort nor the insertion that is
    // undone may leave them changed.
    book.setCell(sheet, 2, 4, { f: '=C4' })
    book.setCell(sheet, 3, 4, { f: '=SUM(C3:C5)' })
    // Both documents start from one encoded state and so share its history. Building the list
    // separately in each would make two unrelated sets of edits that merge into a double list.
    const state = Y.encodeStateAsUpdate(book.ydoc)
    const people = [first, 3 - first].map(clientID => {
      const ydoc = Object.assign(new Y.Doc(), { clientID })
      Y.applyUpdate(ydoc, state)
      return { ydoc, ...screenOf(new Workbook(ydoc)) }
    })
    const [sami, rima] = people
    const line = new Line(people, () => 0)
    // Column E of both copies; the empty list in place of a blank cell makes flatMap drop it.
    const formulas = () => people.map(({ ctl }) => typedIn(ctl.sheet).flatMap(row => row[4] ?? []))
    line.disconnect(sami)
    sami.select('A5')
    sami.cmd.insert('rows')
    rima.select('C3')
    rima.cmd.sort(true)
    line.reconnect(sami)
    // Sami takes his row back after reconnecting but before the line settles, so the undo may run
    // before he has heard of the sort.
    sami.cmd.undo()
    line.settle()
    const before = ['=C4', '=SUM(C3:C5)']
    expect(formulas()).toEqual([before, before])
  },
)

test.each<[string, (other: ReturnType<typeof screenOf>) => void]>([
  [
    'deletes a record',
    ({ select, cmd }) => {
      select('A4')
      cmd.remove('rows')
    },
  ],
  [
    'inserts a row',
    ({ select, cmd }) => {
      select('A4')
      cmd.insert('rows')
    },
  ],
  [
    'sorts the list too',
    ({ select, cmd }) => {
      select('C3')
      cmd.sort(true)
    },
  ],
])('a new record that is sorted stays whole beside another list when somebody offline %s', (_what, act) => {
  // Record i stands in row i + 2, and its formula points at the stock in that same row. The empty
  // column E separates a second list of towns, which shares the rows but not the records.
  const records = KINDS.map((kind, i) => [`b${i}`, kind, i, `=C${i + 2}*2`, null, `town ${i}`, i])
  const state = Y.encodeStateAsUpdate(
    bookOf([['Code', 'Kind', 'Stock', 'Twice', null, 'Town', 'Shops'], ...records]).book.ydoc,
  )
  const people = [1, 2].map(clientID => {
    const ydoc = Object.assign(new Y.Doc(), { clientID })
    Y.applyUpdate(ydoc, state)
    return { ydoc, ...screenOf(new Workbook(ydoc)) }
  })
  const [writer, other] = people
  const line = new Line(people, () => 0)
  line.disconnect(other)
  // Row 5 is the first one below the three records. The four entries go from A5 to D5 by Tab, and
  // the last one refers to its own row.
  writer.select('A5')
  for (const word of ['a', 'Card', '50', '=C5*2']) {
    writer.ctl.editing.start(word, 'enter')
    writer.ctl.editing.commit('tab')
  }
  // Sorted by code, "a" comes before "b0", so the new record moves from row 5 up to row 2 while
  // the other person still knows nothing of it.
  writer.select('A3')
  writer.cmd.sort(false)
  act(other)
  line.reconnect(other)
  line.settle()
  const rows = typedIn(writer.ctl.sheet)
  // The row is looked up because it depends on what the other did. typedIn counts from 0 and
  // formulas from 1: a record at index 1 must hold =C2*2.
  const row = rows.findIndex(([code]) => code === 'a')
  expect(rows[row].slice(0, 4)).toEqual(['a', 'Card', 50, `=C${row + 1}*2`])
  expect(typedIn(other.ctl.sheet)).toEqual(rows)
})

// Each of the three fills A10, the first free row below eight records, without knowing of the
// others. Merging by position would let one new record overwrite another.
test('records that three add at once all stay beside another list, whoever sorts it and inserts rows', () => {
  const records = Array.from({ length: 8 }, (_, i) => [`a${i}`, `name ${i}`, i * 20, null, `town ${i}`])
  const state = Y.encodeStateAsUpdate(bookOf([['Code', 'Name', 'Stock', null, 'Town'], ...records]).book.ydoc)
  const people = [1, 2, 3].map(clientID => {
    const ydoc = Object.assign(new Y.Doc(), { clientID })
    Y.applyUpdate(ydoc, state)
    return { ydoc, ...screenOf(new Workbook(ydoc)) }
  })
  const [first, second, third] = people
  const line = new Line(people, () => 0)
  // The first person stays connected; the other two come back one after the other further down, so
  // the second merge meets a list that has already been merged once.
  for (const each of [second, third]) line.disconnect(each)
  const add = ({ ctl, select }: typeof first, code: string, stock: string) => {
    select('A10')
    for (const word of [code, code, stock]) {
      ctl.editing.start(word, 'enter')
      ctl.editing.commit('tab')
    }
  }
  add(first, 'x0', '130')
  first.select('C3')
  first.cmd.sort(true)
  add(second, 'x1', '24')
  // The third person sorts before adding, while the first sorts after it, so both orders are
  // covered. The later row insertion then shifts records below row 6 in that copy alone.
  third.select('A3')
  third.cmd.sort(true)
  add(third, 'x2', '7')
  third.select('A6')
  third.cmd.insert('rows')
  for (const each of [second, third]) {
    line.reconnect(each)
    line.settle()
  }
  for (const { ctl } of people) {
    const codes = typedIn(ctl.sheet).flatMap(([code]) => code ?? [])
    // The default sort compares character codes, which puts the capital of "Code" ahead of the
    // small letters. Comparing sorted lists ignores where the records ended up, but a lost or
    // doubled one fails.
    expect(codes.toSorted()).toEqual(['Code', ...records.map(([code]) => code), 'x0', 'x1', 'x2'])
  }
})

// A selection made under a filter means the rows that were in sight. Once the filter is gone the
// same block has no hidden rows, so without further care a deletion would take a1, a2, a4 and a5
// as well.
test('rows that a filter hid among the selected ones are not selected when another clears it', () => {
  const state = Y.encodeStateAsUpdate(bookOf(LIST).book.ydoc)
  const people = [1, 2].map(clientID => {
    const ydoc = Object.assign(new Y.Doc(), { clientID })
    Y.applyUpdate(ydoc, state)
    return { ydoc, ...screenOf(new Workbook(ydoc), { onOpen: [followMoves, keepToSeenRows] }) }
  })
  const [sami, rima] = people
  const line = new Line(people, () => 0)
  const codes = () => typedIn(rima.ctl.sheet).map(([code]) => code)
  // The second round repeats this with a row that Rima inserted offline above the first record, so
  // the selected records have also moved down by one when her change arrives.
  for (const act of ['clears', 'inserts a row and clears'] as const) {
    rima.select('B2')
    rima.cmd.filterByValue()
    line.settle()
    // Of these rows, the first, fourth and seventh are in sight.
    sami.select('A2:C8')
    if (act !== 'clears') {
      line.disconnect(rima)
      rima.select('A2')
      rima.cmd.insert('rows')
    }
    rima.cmd.clearFilters()
    if (act !== 'clears') line.reconnect(rima)
    line.settle()
    const before = codes()
    // What must survive: the codes other than the three that Sami had in sight when he selected.
    // Blank rows are dropped, as clearing leaves them behind and deleting does not.
    const rest = before.filter(code => code && !['a0', 'a3', 'a6'].includes(String(code)))
    // Both commands work on the same selection, so the undo at the end of each turn must bring the
    // list back fully before the next one starts.
    for (const take of [() => sami.cmd.clear('contents'), () => sami.cmd.remove('rows')]) {
      take()
      line.settle()
      expect(codes().filter(Boolean)).toEqual(rest)
      sami.cmd.undo()
      line.settle()
      expect(codes()).toEqual(before)
    }
  }
})

/**
 * The prices are multiples of 10 and no two are alike. The tests type each one plus 1, so a typed
 * value differs from every old price and shows which article it was meant for.
 */
const PRICES = { pen: 10, ink: 80, glue: 30, tape: 70, ruler: 20, clip: 60, book: 40, bag: 50 }

type Commands = ReturnType<typeof screenOf>['cmd']

// The cells are chosen around tape, the article in row 5 that is next in line when the other acts.
// A5 is tape itself, A7 is clip, and A3:A7 runs from ink to clip, with records that already have
// their new price. C2 holds "large", so that filter hides tape.
test.each<[string, string, ...((cmd: Commands) => unknown)[]]>([
  ['sorts it', 'B2', cmd => cmd.sort(false)],
  ['leaves a part of it in sight', 'C2', cmd => cmd.filterByValue()],
  ['sorts it and leaves a part in sight', 'C2', cmd => cmd.sort(false), cmd => cmd.filterByValue()],
  ['hides rows', 'A4:A7', cmd => cmd.hide('rows', true)],
  ['folds a group of rows', 'A4:A7', cmd => cmd.data.group('rows'), cmd => cmd.data.detail(false)],
  ['inserts a row', 'A5', cmd => cmd.insert('rows')],
  ['deletes a record further down', 'A7', cmd => cmd.remove('rows')],
  ['deletes the next record', 'A5', cmd => cmd.remove('rows')],
  ['deletes the next three', 'A5:A7', cmd => cmd.remove('rows')],
  ['deletes those around him', 'A3:A7', cmd => cmd.remove('rows')],
])('prices that are typed down a list stay with their articles when another %s', (_what, cells, ...acts) => {
  const rows = Object.entries(PRICES).map(([name, price], i) => [name, price, i % 2 ? 'small' : 'large'])
  const state = Y.encodeStateAsUpdate(bookOf([['Item', 'Price', 'Kind'], ...rows]).book.ydoc)
  const people = [1, 2].map(clientID => {
    const ydoc = Object.assign(new Y.Doc(), { clientID })
    Y.applyUpdate(ydoc, state)
    return { ydoc, ...screenOf(new Workbook(ydoc)) }
  })
  const [writer, other] = people
  const line = new Line(people, () => 0)
  const orphans = orphansOf(writer.ydoc)
  onTestFinished(orphans.subscribe(() => undefined))
  const press = typist(writer.ctl)
  writer.select('B2')
  for (const [name, price] of Object.entries(PRICES)) {
    // Three prices are in by now and the cursor waits on tape. The act arrives between two
    // entries, when no editor is open to hold on to the record.
    if (name === 'tape') {
      other.select(cells)
      for (const act of acts) act(other.cmd)
      line.settle()
    }
    press(String(price + 1))
    press('Enter')
  }
  // Prices whose cell was deleted wait as orphans. Putting them back must not write them into
  // whichever article has moved into the place.
  for (const { words, putBack } of orphans.get()) putBack!(words)
  line.settle()
  // Keyed by article, as the rows may be in another order. The test on PRICES drops the headings
  // and blank rows.
  const prices = Object.fromEntries(typedIn(other.ctl.sheet).filter(([name]) => String(name) in PRICES))
  // A deleted article that did not come back passes, since the missing price falls back to the
  // expected one. An article that is there must have its new price: 71 for tape, not 70.
  for (const [name, price] of Object.entries(PRICES))
    expect([name, prices[name] ?? price + 1]).toEqual([name, price + 1])
})

test.each<[string, (cmd: Commands, at: number) => unknown]>([
  ['ticks', (cmd, r) => cmd.toggleCheck(r, 1)],
  ['empties', cmd => cmd.clear('contents')],
  ['pastes into', cmd => cmd.pasteData('paid', '')],
  ['fills', cmd => cmd.fill('right')],
])(
  'whoever %s one cell after another down a list comes to the articles that he knew when another sorts it',
  (_how, mark) => {
    const { here, there } = twoWindows([['Item', 'Done'], ...Object.keys(PRICES).map(name => [name, false])])
    const [sami, rima] = [here, there].map(({ book }) => screenOf(book))
    const known = Object.keys(PRICES).slice(0, 5)
    // Anything but the original false counts as marked: true from a tick, nothing from clearing,
    // "paid" from pasting, the name itself from filling to the right.
    const marked = () => {
      const rows = typedIn(there.sheet).slice(1)
      return rows.flatMap(([name, done]) => (done === false ? [] : [name])).toSorted()
    }
    sami.select('B2')
    for (const name of known) {
      // Pen and ink are marked when the sort by name turns the list into bag, book, clip, glue,
      // ink, pen, ruler, tape. Simply going down from glue would lead to ink again; the way he
      // knew leads to tape and ruler.
      if (name === 'glue') {
        rima.select('A2')
        rima.cmd.sort(false)
      }
      mark(sami.cmd, sami.ctl.sel.active.r)
      onGridKey(sami.ctl, { key: 'ArrowDown', preventDefault: () => undefined } as KeyboardEvent)
    }
    expect(marked()).toEqual(known.toSorted())
  },
)

test('a tick meant for a record that another has deleted is set when its card brings that back', () => {
  const { here, there } = twoWindows([['Item'], ...Object.keys(PRICES).map(name => [name])])
  const [sami, rima] = [here, there].map(({ book }) => screenOf(book))
  const orphans = orphansOf(here.book.ydoc)
  onTestFinished(orphans.subscribe(() => undefined))
  // Pen, ink and glue get unticked boxes in B2 to B4; the other articles have none.
  for (const r of [1, 2, 3]) here.book.setCell(here.sheet, r, 1, { v: false, s: { check: true } })
  const press = typist(sami.ctl)
  sami.select('B2')
  sami.cmd.toggleCheck(1, 1)
  rima.select('A3')
  rima.cmd.remove('rows')
  press('ArrowDown')
  // Ink was deleted before this key, so the tick has no cell to go to and becomes an orphan. The
  // next arrow must still lead to glue, without skipping it or ticking it twice.
  press(' ')
  press('ArrowDown')
  sami.cmd.toggleCheck(sami.ctl.sel.active.r, 1)
  for (const { words, putBack } of orphans.get()) putBack!(words)
  expect(
    typedIn(there.sheet)
      .slice(1, 4)
      .map(([, done]) => done),
  ).toEqual([true, true, true])
})

describe('whoever types from paper while another changes the columns', () => {
  // Only Date is faked, so the tests can move the clock by hand while real timers go on running.
  beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }))
  afterEach(() => void vi.useRealTimers())

  const HEADINGS = ['Item', 'Jan', 'Feb', 'Mar', 'Apr']
  const RECORDS = ['pen', 'ink', 'glue', 'tape'].map((name, i) => [name, i, i, i, i])

  /**
   * `keys` are his, with `|` where `act` comes in, `=` where the other has heard of all, and `!` where he then looks at the screen;
   * the cards are put back at the end.
   */
  function type(keys: string, start: string, act: (other: ReturnType<typeof screenOf>) => void) {
    // The keys are replayed one token at a time. Afterwards waiting cards are put back, both
    // copies must agree, and the records are returned as text in the order of the first headings.
    const { book, sheet } = bookOf([HEADINGS, ...RECORDS])
    createTable(book, sheet, parseRange('A1:E5')!, true)
    const state = Y.encodeStateAsUpdate(book.ydoc)
    const [writer, other] = [1, 2].map(clientID => {
      const ydoc = Object.assign(new Y.Doc(), { clientID })
      Y.applyUpdate(ydoc, state)
      return { ydoc, ...screenOf(new Workbook(ydoc), { onOpen: [followMoves, followCutBlocks] }) }
    })
    const line = new Line([writer, other], () => 0)
    const orphans = orphansOf(writer.ydoc)
    onTestFinished(orphans.subscribe(() => undefined))
    const { ctl } = writer
    const KEYS = { '>': 'Tab', '<': 'Shift+Tab', '/': 'Enter', '^': 'Shift+Enter' }
    const press = typist(ctl)
    /** Of cards that have nothing to put back. */
    const left: string[] = []
    writer.select(start)
    // A run of digits is one token and any other character is one by itself: "60|>70" gives 60,
    // the act, Tab, 70. In "6|0" the act falls in the middle of a value, while its editor is open.
    for (const each of keys.match(/\d+|./g)!) {
      if (each === '|') {
        act(other)
        line.settle()
      } else if (each === '=') line.settle()
      else if (each === '!') {
        // A second passes before he looks, so the look is later than the change that has just
        // arrived.
        vi.setSystemTime(Date.now() + 1000)
        ctl.run.see()
      } else press(each in KEYS ? KEYS[each as '>'] : each)
    }
    for (const { id, message, words, putBack } of orphans.get()) {
      orphans.remove(id)
      if (putBack) putBack(words)
      else left.push(`${message} ${words}`)
    }
    // Most key strings end in digits, which leaves the last value in an open editor. Without this
    // commit it would be missing from both copies.
    ctl.editing.commit('none')
    line.settle()
    expect(typedIn(ctl.sheet)).toEqual(typedIn(other.ctl.sheet))
    const [headings, ...records] = typedIn(ctl.sheet)
    // Values are looked up by heading, so a moved column is found wherever it went and an inserted
    // one without a heading is left out. Cards that could not be put back follow the records.
    return [...records.map(record => HEADINGS.map(name => record[headings.indexOf(name)]).join(' ')), ...left]
  }

  // Ink is skipped because the typing changes it in nearly every case; the other three serve as
  // expected values where nothing was typed.
  const [pen, , glue, tape] = RECORDS.map(record => record.join(' '))
  const deletes =
    (range: string) =>
    ({ select, cmd }: ReturnType<typeof screenOf>) => {
      select(range)
      cmd.remove('cols')
    }
  const inserts = ({ select, cmd }: ReturnType<typeof screenOf>) => {
    select('C1')
    cmd.insert('cols')
  }
  const hides = ({ select, cmd }: ReturnType<typeof screenOf>) => {
    select('C1')
    cmd.hide('cols', true)
  }
  // Cuts the Feb column with its heading and pastes it outside the table, through the clipboard
  // model and not through a command.
  const moves = ({ ctl }: ReturnType<typeof screenOf>) => {
    const clip = copyRange(ctl.sheet, ctl.calc, parseRange('C1:C5')!, true)
    pasteClip(ctl.book, ctl.calc, clip, ctl.sheet, parseRange('H1')!)
  }

  // Typing blind, he means the headings he knew: with a column inserted at C, 70 still goes to
  // Feb. Once he has seen it, Tab leads into the new column, so 70 lands where there is no
  // heading, 80 goes to Feb, and the result reads "ink 60 80 1 1".
  test.each<[string, string, string, (other: ReturnType<typeof screenOf>) => void, string[]]>([
    ['deletes the next one', '60|>70>80>90', 'B3', deletes('C1'), ['ink 60 70 80 90', glue]],
    ['deletes the next two', '60|>70>80>90', 'B3', deletes('C1:D1'), ['ink 60 70 80 90', glue]],
    [
      'deletes the one in which he writes, and the next',
      '60|>70>80>90',
      'B3',
      deletes('B1:C1'),
      ['ink 60 70 80 90', glue],
    ],
    [
      'deletes the one to which Enter returns, for several records',
      '60|>70/61>71/62>72',
      'B3',
      deletes('B1'),
      ['ink 60 70 1 1', 'glue 61 71 2 2', 'tape 62 72 3 3'],
    ],
    [
      'deletes the first one, to which Enter returns',
      '1|>60>70/2>61>71',
      'A3',
      deletes('A1'),
      ['1 60 70 1 1', '2 61 71 2 2'],
    ],
    ['deletes the last one of the table', '70>80|>90', 'C3', deletes('E1'), ['ink 1 70 80 90', glue]],
    ['deletes the next one to the left', '90|<80<70', 'E3', deletes('D1'), ['ink 1 70 80 90', glue]],
    [
      'deletes the one to which Enter returns',
      '60>70>80|/61>71',
      'B3',
      deletes('B1'),
      ['ink 60 70 80 1', 'glue 61 71 2 2'],
    ],
    ['inserts one', '60|>70>80/61>71', 'B3', inserts, ['ink 60 70 80 1', 'glue 61 71 2 2']],
    ['inserts one that he sees', '60|!>70>80', 'B3', inserts, ['ink 60 80 1 1', glue]],
    ['inserts one behind him', '80|>90/81', 'D3', inserts, ['ink 1 1 80 90', 'glue 2 2 81 2']],
    ['moves the next one away', '60|>70>80', 'B3', moves, ['ink 60 70 80 1', glue]],
    ['hides the next one', '60|>70>80', 'B3', hides, ['ink 60 70 80 1', glue]],
  ])('and %s: each value stands under its heading', (_what, keys, start, act, expected) => {
    // Untouched tape is added and the list cut to four, so cases that name tape themselves drop
    // the extra one. A card left over would make the result longer than four and fail.
    expect(type(keys, start, act)).toEqual([pen, ...expected, tape].slice(0, RECORDS.length))
  })

  const along =
    (what: 'insert' | 'remove', range: string, kind: string) =>
    ({ select, cmd }: ReturnType<typeof screenOf>) => {
      select(range)
      cmd[what](kind as never)
    }

  /** Where the list is all that there is, its cells are as good as rows. */
  test.each([
    ['remove', 'cellsUp', 'A2:E2'],
    ['insert', 'cellsDown', 'A2:E2'],
    ['insert', 'cellsDown', 'A4:E4'],
  ] as const)('and %ss cells (%s) at %s: each value stands in its record', (what, kind, range) => {
    // The same keys are replayed with whole rows in place of cells, and that result is the
    // expected one. The keys stand in both arrays so that a failure names them.
    for (const keys of ['60|/70/80', '60/|70/80', '60/=|70/80', '6|0/70/80', '60>|70/61>71'])
      expect([keys, type(keys, 'B3', along(what, range, kind))]).toEqual([
        keys,
        type(keys, 'B3', along(what, range, 'rows')),
      ])
  })

  // With glue's cells deleted, 70 has no record left and must not slip into tape, which has moved
  // up into row 4; 80 still finds tape. In the last case ink goes while its own 60 is half typed.
  test.each([
    ['60|/70/80', 'A4:E4', ['pen 0 0 0 0', 'ink 60 1 1 1', 'tape 80 3 3 3', `${CELL_GONE} 70`]],
    ['60/=|70/80', 'A4:E4', ['pen 0 0 0 0', 'ink 60 1 1 1', 'tape 80 3 3 3', `${CELL_GONE} 70`]],
    ['6|0/70/80', 'A3:E3', ['pen 0 0 0 0', 'glue 70 2 2 2', 'tape 80 3 3 3', `${CELL_GONE} 60`]],
  ])(
    'and deletes the cells of a record: %s waits in a card as far as it is meant for %s',
    (keys, range, all) => {
      expect(type(keys, 'B3', along('remove', range, 'cellsUp'))).toEqual(all)
    },
  )
})

/** Two people with copies of a workbook. */
function twoWith(book: Workbook) {
  const state = Y.encodeStateAsUpdate(book.ydoc)
  const [one, other] = [1, 2].map(clientID => {
    const ydoc = Object.assign(new Y.Doc(), { clientID })
    Y.applyUpdate(ydoc, state)
    return { ydoc, ...screenOf(new Workbook(ydoc)) }
  })
  return { one, other, line: new Line([one, other], () => 1) }
}

// One deletes ink, so glue moves up and gets the 50 in B3. The other pushes tape and nail down, so
// nail gets the 60 in B7. Neither knows of the other's shift, and both values must stay with their
// records.
test('cells that two delete and insert in a list at once leave each record there once, with what was typed in it', () => {
  const names = ['pen', 'ink', 'glue', 'tape', 'nail']
  const { book } = bookOf([['Item', 'Stock'], ...names.map((name, i) => [name, i])])
  const { one, other, line } = twoWith(book)
  one.select('A3:B3')
  one.cmd.remove('cellsUp')
  one.ctl.book.setCell(one.ctl.sheet, 2, 1, { v: 50 })
  other.select('A5:B5')
  other.cmd.insert('cellsDown')
  other.ctl.book.setCell(other.ctl.sheet, 6, 1, { v: 60 })
  line.settle()
  for (const { ctl } of [one, other]) {
    const records = typedIn(ctl.sheet)
      .slice(1)
      .map(record => record.join(' ').trim())
    // The inserted cells may leave a blank row, which is filtered out; order and values count.
    expect(records.filter(Boolean)).toEqual(['pen 0', 'glue 50', 'tape 3', 'nail 60'])
  }
})

test('undo goes along with a cell that another cuts into a merged one, also where he deletes the last cell of a column', () => {
  const { book, sheet } = bookOf([['a', 'b'], ['c', 'd'], ['e']])
  const merged = parseRange('D1:E1')!
  book.merge(sheet, merged)
  const { one, other, line } = twoWith(book)
  other.ctl.apply('cells', () => other.ctl.book.setCell(other.ctl.sheet, 1, 0, { v: 'new' }))
  line.settle()
  one.select('B2')
  one.cmd.remove('cellsUp')
  const { ctl } = one
  // The cell that held "c" before "new" was typed over it moves from A2 to D1, the first cell of
  // the merged pair.
  pasteClip(ctl.book, ctl.calc, copyRange(ctl.sheet, ctl.calc, parseRange('A2')!, true), ctl.sheet, merged)
  line.settle()
  other.cmd.undo()
  // The undo restores "c" in D1, where the cell is now, and not in A2, where it was typed. "d"
  // stays deleted, so the second row is empty.
  expect(typedIn(other.ctl.sheet)).toEqual([
    ['a', 'b', null, 'c'],
    Array(4).fill(null),
    ['e', null, null, null],
  ])
})
