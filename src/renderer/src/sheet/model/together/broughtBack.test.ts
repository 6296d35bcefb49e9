// What was away comes back as if it had never been: its formulas name the cells that they named, and so do those that name it.
// DEVICE_RUNS tries more of them, from DEVICE_SEED on.

import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../../lib/testing/line'
import { TYPED_VALUES as calc, put, typedIn } from '../../testing/books'
import { sortRange } from '../../testing/lists'
import { type Random, randomFrom } from '../../testing/random'
import { copiesOf } from '../../testing/twoWindows'
import { cellName } from '../address'
import { renameSheet, shiftCells, shiftLines } from '../positions'
import { scattered } from '../shift'
import { type DeletedLine, writtenLine } from '../undo/deletedLine'
import { Workbook } from '../workbook'

/**
 * Nine items keep the numbers to one digit, and 4 has no divisor in common with 9. So `otherOf`
 * gives 2, 6, 1, 5, 0, 4, 8, 3, 7 for items 0 to 8: each price is named once, and no record names
 * its own.
 */
const ITEMS = 9
/**
 * Checks and acts look columns up by these titles, as columns may come, go or shift during a run.
 */
const TITLES = ['item', 'price', 'twice', 'other']
/** The item whose price a record names too. */
const otherOf = (i: number) => (i * 4 + 2) % ITEMS

/** A price list, and an order sheet that names each price. A list that is to be sorted names no other records. */
function openAll(clients: readonly number[], isSorted: boolean): { ydoc: Y.Doc; book: Workbook }[] {
  const first = new Workbook(new Y.Doc())
  first.ensureSheet('Prices')
  first.addSheet('Orders')
  const items = Array.from({ length: ITEMS }, (_, i) => i)
  first.ydoc.transact(() => {
    const [prices, orders] = first.sheets()
    // Item i stands in row i + 2 of the sheet, below the titles. Item 0 has its price in B2,
    // doubles it with `=B2*2` and names item 2 with `=B4`.
    const records = items.map(i => [
      `item ${i}`,
      i,
      `=B${i + 2}*2`,
      isSorted ? `code ${i}` : `=B${otherOf(i) + 2}`,
    ])
    put(first, prices, [TITLES, ...records])
    put(
      first,
      orders,
      items.map(i => [`item ${i}`, `=Prices!B${i + 2}`]),
    )
  }, 'seed')
  return copiesOf(first, clients)
}

/** What is missing in a record, and what formulas say that do not name the cells for which they were written. */
function wrongIn(book: Workbook, isSorted: boolean): unknown[] {
  const [prices, orders] = book.sheets()
  const list = typedIn(prices)
  const [titles = []] = list
  // A column that was deleted has the index -1 from here on, and the checks below skip it or
  // expect `#REF!`.
  const [item, price, twice, other] = TITLES.map(title => titles.indexOf(title))
  const named = (name: unknown, sheet = '') => {
    // The record is looked up by its item name, wherever it stands by now. Item 3 at index 4 with
    // the price in the second column gives `=B5`; without the record or the price column the
    // formula must have lost its reference.
    const r = list.findIndex(row => row[item] === name)
    return r < 0 || price < 0 ? '=#REF!' : `=${sheet}${cellName(r, price)}`
  }
  const wrong: unknown[] = []
  for (const [r, row] of list.entries()) {
    // Titles are no record, and rows that are blank throughout come from plain insertions.
    if (!r || row.every(cell => cell === null)) continue
    // Inside this loop the name hides the `expect` of vitest: it gathers what is wrong instead of
    // throwing, so that one run reports all its wrong rows.
    const expect = (c: number, formula: string) => {
      if (c >= 0 && row[c] !== formula) wrong.push(`row ${r + 1}: ${row}, expected ${formula}`)
    }
    // A record comes back whole or not at all: one empty cell among the columns that are left is
    // wrong.
    if ([item, price, twice, other].some(c => c >= 0 && row[c] === null)) wrong.push(`row ${r + 1}: ${row}`)
    // Without the item column nothing tells which record this is, so neither its price nor its
    // formulas can be judged.
    if (item < 0) continue
    // Whatever others write there has three digits.
    const own = Number(String(row[item]).slice(5))
    // The price of item 7 is 7 until somebody writes there. Any other number means that cells of
    // two records were mixed up.
    const isOwn = price < 0 || row[price] === own || (Number(row[price]) > 99 && Number(row[price]) < 1000)
    if (!isOwn) wrong.push(`row ${r + 1}: ${row}, expected ${own}`)
    expect(twice, price < 0 ? '=#REF!*2' : `=${cellName(r, price)}*2`)
    if (!isSorted) expect(other, named(`item ${otherOf(own)}`))
  }
  // The order sheet is compared only where the list is not sorted and its item names are still
  // there.
  if (isSorted || item < 0) return wrong
  // The name of the price sheet is read now, so after a renaming to Goods the formulas must say
  // `=Goods!B5`.
  for (const [name, formula] of typedIn(orders))
    if (formula !== named(name, `${prices.name}!`))
      wrong.push(`${name}: ${formula}, expected ${named(name, `${prices.name}!`)}`)
  return wrong
}

/** What each was told that others had deleted under his words, and can bring back. */
const lost = new WeakMap<Workbook, DeletedLine[]>()
function hearOfLost(book: Workbook): void {
  const lines: DeletedLine[] = []
  lost.set(book, lines)
  book.onOverruled = cells => {
    for (const { sheetId, gone } of cells) {
      // Cells that were overruled without a deletion carry no `gone` and are left out.
      const line = gone && writtenLine(book, book.sheet(sheetId)!, gone)
      if (line) lines.push(line)
    }
  }
}

type Act = (book: Workbook, random: Random) => unknown
/**
 * Row 0 is spared, as the titles must stay for the look-up. The inner maximum keeps the range
 * valid when no record is left.
 */
const usedRow = (book: Workbook, { int }: Random) => int(1, Math.max(1, typedIn(book.sheets()[0]).length - 1))
const ACTS: Record<string, Act> = {
  write: (book, random) => {
    const r = usedRow(book, random)
    const [sheet] = book.sheets()
    const [titles = []] = typedIn(sheet)
    const price = titles.indexOf('price')
    // Writing in a blank row would make a record of one cell, which `wrongIn` reports. So an
    // existing price is required.
    if (price >= 0 && sheet.cell(r, price)) book.setCell(sheet, r, price, { v: random.int(100, 999) })
  },
  delete: (book, random) =>
    shiftCells(book, book.sheets()[0], 'rows', usedRow(book, random), -random.int(1, 2)),
  'delete several': (book, random) => {
    const rows = Array.from({ length: random.int(1, 3) }, () => usedRow(book, random))
    // The same row may be drawn twice and must be named once. The comparison is by number, since
    // the default order would put 10 before 9.
    const lines = [...new Set(rows)].sort((a, b) => a - b)
    return shiftLines(book, book.sheets()[0], scattered('rows', lines, -1))
  },
}
/** A record of which there is none yet, so that it names the price of this item. */
const newItemNaming = (other: number, random: Random) => ((other + 7) * 7 + ITEMS * random.int(1, 1e6)) | 0
const INSERT: Record<string, Act> = {
  insert: (book, random) =>
    shiftCells(book, book.sheets()[0], 'rows', usedRow(book, random), random.int(1, 2)),
}
const RECORDS: Record<string, Act> = {
  'insert record': (book, random) => {
    const [sheet] = book.sheets()
    const r = usedRow(book, random)
    // The row is made first and the list read afterwards, so that the indexes below already count
    // it.
    shiftCells(book, sheet, 'rows', r, 1)
    const list = typedIn(sheet)
    const [item, price, twice, other] = TITLES.map(title => (list[0] ?? []).indexOf(title))
    // Just the nine first items can be named, because `otherOf` yields nothing above 8. A row
    // blank or added later does not match.
    const rows = [...list.keys()].filter(row => row && /^item \d$/.test(String(list[row][item])))
    // The new row then stays blank. That is allowed, as the runs with this act also have `insert`,
    // which turns off the check for free rows.
    if ([item, price, twice, other].includes(-1) || !rows.length) return
    const named = random.pick(rows)
    // 7 undoes the factor 4 modulo 9. To name item 3 with a draw of 1, the number is (3 + 7) * 7 +
    // 9 = 79, and 79 * 4 + 2 = 318 leaves 3 again. The result is at least 58, so it can't be one
    // of the first items.
    const i = newItemNaming(Number(String(list[named][item]).slice(5)), random)
    book.transact(() => {
      book.setCell(sheet, r, item, { v: `item ${i}` })
      book.setCell(sheet, r, price, { v: i })
      book.setCell(sheet, r, twice, { v: 0, f: `=${cellName(r, price)}*2` })
      const isCode = list.some(row => String(row[other]).startsWith('code'))
      book.setCell(sheet, r, other, isCode ? { v: `code ${i}` } : { v: 0, f: `=${cellName(named, price)}` })
    })
  },
}
const COLUMNS: Record<string, Act> = {
  'delete column': (book, { int }) => shiftCells(book, book.sheets()[0], 'cols', int(0, 3), -1),
  'insert column': (book, { int }) => shiftCells(book, book.sheets()[0], 'cols', int(0, 3), 1),
}
const STEPS: Record<string, Act> = {
  undo: book => book.undo.undo(),
  redo: book => book.undo.redo(),
}
/**
 * Takes the line that was lost first; with none waiting, nothing happens.
 */
const BACK: Record<string, Act> = { 'bring back': book => lost.get(book)!.shift()?.putBack() }
const RENAME: Record<string, Act> = {
  rename: (book, { pick }) => renameSheet(book, book.sheets()[0], pick(['Costs', 'Goods', 'Items'])),
}
const SORT: Record<string, Act> = {
  sort: (book, { int }) => {
    const [sheet] = book.sheets()
    const rows = typedIn(sheet)
    if (!rows.length) return
    const range = { top: 0, left: 0, bottom: rows.length - 1, right: rows[0].length - 1 }
    // The range begins with the titles, and the last argument is true. The list in the last test
    // has none and passes false.
    return sortRange(book, sheet, calc, range, [{ col: int(0, 1), desc: !int(0, 1) }], true)
  },
}

const RUNS = Number(process.env.DEVICE_RUNS ?? 20)
const FIRST = Number(process.env.DEVICE_SEED ?? 1)

// The keys of these tables are more than names to draw from: `sort` decides which list is built
// and how it is checked, and `insert` whether blank rows may remain.
test.each([
  ['write, delete and sort', { ...ACTS, ...SORT }],
  ['write, delete and undo', { ...ACTS, ...STEPS }],
  ['write, delete, sort and undo', { ...ACTS, ...SORT, ...STEPS }],
  ['write, insert and delete', { ...ACTS, ...INSERT, ...RECORDS }],
  ['write, insert, delete and undo', { ...ACTS, ...INSERT, ...RECORDS, ...STEPS }],
  ['write, insert, delete and sort', { ...ACTS, ...INSERT, ...RECORDS, ...SORT }],
  ['write, insert, delete, sort and undo', { ...ACTS, ...INSERT, ...RECORDS, ...SORT, ...STEPS }],
  ['write, insert, delete and bring back', { ...ACTS, ...INSERT, ...RECORDS, ...BACK }],
  ['write, insert, delete, sort and bring back', { ...ACTS, ...INSERT, ...RECORDS, ...SORT, ...BACK }],
  ['change rows and columns', { ...ACTS, ...INSERT, ...COLUMNS }],
  ['change rows and columns and undo', { ...ACTS, ...INSERT, ...COLUMNS, ...STEPS }],
  ['change rows and columns and sort', { ...ACTS, ...INSERT, ...COLUMNS, ...SORT }],
  ['change rows and names of sheets', { ...ACTS, ...INSERT, ...RECORDS, ...RENAME, ...STEPS }],
])(
  'two who %s apart find all formulas right',
  (_what, acts) => {
    const failed: unknown[] = []
    for (let seed = FIRST; seed < FIRST + RUNS; seed++) {
      const random = randomFrom(seed)
      // Yjs settles concurrent writes by client number, so odd and even seeds give the higher
      // number to different devices.
      const devices = openAll(seed % 2 ? [1, 5] : [5, 1], 'sort' in acts)
      for (const { book } of devices) hearOfLost(book)
      const line = new Line(devices, () => 0)
      const log: string[] = []
      for (let round = 0; round < 3; round++) {
        for (const device of devices) line.disconnect(device)
        for (const [who, { book }] of devices.entries())
          for (let i = random.int(0, 3); i > 0; i--) {
            const name = random.pick(Object.keys(acts))
            const chosen: number[] = []
            // Notes each number drawn, so that a failure can be read: `0 delete 4,2` is the first
            // device deleting two rows from index 4. `push` answers the new length, hence the -1.
            const int: Random['int'] = (...range) => chosen[chosen.push(random.int(...range)) - 1]
            // Without this, acts that follow each other quickly could become one step, and an undo
            // would take back more than the last.
            book.undo.stopCapturing()
            acts[name](book, { int, pick: random.pick })
            log.push(`${who} ${name} ${chosen}`)
          }
        for (const device of devices) line.reconnect(device)
        log.push('meet')
        const [one, other] = devices.map(({ book }) => JSON.stringify(book.sheets().map(typedIn)))
        // One device is enough here: if the other differs, the run fails by the comparison below.
        const wrong = wrongIn(devices[0].book, 'sort' in acts)
        const free = typedIn(devices[0].book.sheets()[0]).findIndex(row => row.every(cell => cell === null))
        // Where nobody inserts rows, a blank one among the records is left over from a deletion or
        // a return.
        if (free >= 0 && !('insert' in acts)) wrong.push(`row ${free + 1} is free`)
        if (one !== other || wrong.length) {
          failed.push([seed, one === other, log.join('; '), ...wrong])
          // Later rounds would build on a sheet that is already wrong, so the next seed is tried.
          break
        }
      }
    }
    // The count comes first and at most four failures follow, which keeps the message short while
    // telling how many seeds fail.
    expect([failed.length, ...failed.slice(0, 4)]).toEqual([0])
  },
  3_600_000,
)

/**
 * Rows are counted from 0 with the titles, so `remove(7)` takes item 6. Several rows go in one
 * step and are given in ascending order.
 */
const remove =
  (...rows: number[]) =>
  (book: Workbook) =>
    shiftLines(book, book.sheets()[0], scattered('rows', rows, -1))
const insert = (at: number, count: number) => (book: Workbook) =>
  shiftCells(book, book.sheets()[0], 'rows', at, count)
const removeColumn = (book: Workbook) => shiftCells(book, book.sheets()[0], 'cols', 1, -1)
/**
 * Values need three digits to pass `wrongIn`. Cases with two writes use 600 as well, to tell them
 * apart.
 */
const price =
  (row: number, v = 500) =>
  (book: Workbook) =>
    book.setCell(book.sheets()[0], row, 1, { v })
/**
 * Fixed draws make the act repeatable. On the untouched list the record goes to row 4 and names
 * the third item, item 2; its number is (2 + 7) * 7 + 9 * 4 = 99.
 */
const addRecord = (book: Workbook) =>
  RECORDS['insert record'](book, { int: (_low, high) => Math.min(4, high), pick: list => list[2] })
const undo = (book: Workbook) => book.undo.undo()
const redo = (book: Workbook) => book.undo.redo()

/**
 * What each device does before the two meet again; an empty list means that it does nothing in
 * that round.
 */
type Round = readonly [one: ((book: Workbook) => unknown)[], other: ((book: Workbook) => unknown)[]]

test.each<[string, ...Round[]]>([
  ['a row that both deleted, in another order', [[remove(7)], [remove(8), remove(7)]], [[], [undo]]],
  ['rows that both deleted, some of them in one step', [[remove(7)], [remove(4, 7, 8)]], [[], [undo]]],
  [
    'a row that both deleted, from one that went after it',
    [[remove(7)], [remove(7), remove(2)]],
    [[undo], [undo]],
  ],
  [
    'rows that both deleted, and the other has put new ones there since',
    [[remove(3, 4)], [remove(3, 4, 8)]],
    [[insert(2, 1), insert(4, 2)], [undo]],
  ],
  [
    'a row that has come back without the one that went with it',
    [[price(2)], [remove(2, 3)]],
    [[insert(2, 1), price(3, 600)], [remove(2)]],
  ],
  [
    'a record in which one writes, and in the next, while the other deletes it',
    [[], [addRecord]],
    [[price(5, 600), price(4)], [remove(4)]],
  ],
  [
    'the same among rows that both have moved',
    [[insert(2, 1)], []],
    [[], [addRecord]],
    [
      [price(5, 600), price(4)],
      [insert(1, 1), remove(2, 3, 5)],
    ],
  ],
  [
    'rows beside one in which the other wrote',
    [
      [price(7), remove(6, 8)],
      [remove(6, 7), remove(6)],
    ],
    [[], [undo, undo]],
  ],
  [
    'rows beside some that the other had deleted before the first step here',
    [[], [remove(2, 7)]],
    [[remove(3, 4), remove(3)], []],
    [[undo], [undo]],
  ],
  ['a row where the other has put new ones', [[remove(2)], []], [[undo], [insert(2, 2), remove(3)]]],
  [
    'a row in which the other wrote, below new ones',
    [
      [price(6), insert(5, 1)],
      [remove(6), remove(5)],
    ],
  ],
  [
    'a cell whose row one has brought back, and its column the other',
    [[remove(2)], [removeColumn]],
    [[undo], [undo]],
  ],
  [
    'a cell whose row one has brought back while the other deleted its column',
    [[], [remove(2)]],
    [[removeColumn], [undo]],
    [[undo], []],
  ],
  [
    'a cell whose row both had deleted, and its column one of them',
    [[remove(5), removeColumn], [remove(5)]],
    [[undo], [undo]],
  ],
  [
    'a row that one deletes again by redo when it is gone with another’s deletion',
    [[], [remove(5), undo]],
    [[remove(5, 6)], []],
    [[undo], [redo]],
  ],
  ['a record in which one writes while the other takes it back', [[], [addRecord]], [[price(4)], [undo]]],
  [
    'a column that comes back when a row is gone again by redo',
    [[remove(5)], []],
    [[], [removeColumn]],
    [[undo], []],
    [[redo], []],
    [[], [undo]],
  ],
  [
    'rows of a sheet that one renames while the other deletes some',
    [[], [remove(9), insert(5, 1)]],
    [[book => renameSheet(book, book.sheets()[0], 'Goods')], [remove(4)]],
  ],
])('formulas find %s', (_what, ...rounds) => {
  // Both orders of client numbers are tried apart. The third pass stays connected, where the same
  // steps must hold without a merge after a separation.
  for (const [clients, isAway] of [
    [[1, 5], true],
    [[5, 1], true],
    [[1, 5], false],
  ] as const) {
    const devices = openAll(clients, false)
    const line = new Line(devices, () => 0)
    for (const round of rounds) {
      for (const device of isAway ? devices : []) line.disconnect(device)
      for (const [i, { book }] of devices.entries())
        for (const act of round[i]) {
          book.undo.stopCapturing()
          act(book)
        }
      for (const device of isAway ? devices : []) line.reconnect(device)
      line.settle()
    }
    for (const { book } of devices) {
      const items = typedIn(book.sheets()[0]).flatMap(([item]) => item ?? [])
      // Comparing the number of different names with the number of names shows a record that came
      // back twice, which could have right formulas in both places.
      expect([wrongIn(book, false), new Set(items).size]).toEqual([[], items.length])
    }
  }
})

// The five records stand in rows 0 to 4, so the new row is tried above, at and below the one
// written in, and after the last.
test.each([0, 1, 2, 3, 4, 5])(
  'a record in which somebody writes stands once when another, without a connection, deletes it, sorts and undoes both (new row: %i)',
  at => {
    const first = new Workbook(new Y.Doc())
    first.ensureSheet('Prices')
    const prices = ['fig', 'kiwi', 'lime', 'pear', 'plum'].map((name, i) => [name, i])
    first.ydoc.transact(() => put(first, first.sheets()[0], prices), 'seed')
    const devices = copiesOf(first, [1, 5])
    const [{ book: away }, { book: there }] = devices
    const line = new Line(devices, () => 0)
    const [list] = away.sheets()
    line.disconnect(devices[0])
    shiftCells(away, list, 'rows', 2, -1)
    // Deletion and sort must be two steps, since the undos below take them back one at a time.
    away.undo.stopCapturing()
    // Without lime four records are left, in rows 0 to 3.
    sortRange(away, list, calc, { top: 0, left: 0, bottom: 3, right: 1 }, [{ col: 0, desc: true }], false)
    there.setCell(there.sheets()[0], 2, 1, { v: 444 })
    shiftCells(there, there.sheets()[0], 'rows', at, 1)
    line.reconnect(devices[0])
    // The lists are for after the meeting, after the sort is undone and after the deletion is
    // undone. Lime is back from the first on, so the last undo must not add it again.
    for (const names of ['plum,pear,lime,kiwi,fig', 'fig,kiwi,lime,pear,plum', 'fig,kiwi,lime,pear,plum']) {
      line.settle()
      for (const { book } of devices) {
        // Leaves out the blank row that the other device inserted, so the expected names are the
        // same for all six places.
        const records = typedIn(book.sheets()[0]).filter(([name]) => name)
        expect(records.map(([name]) => name).join()).toBe(names)
        // Lime is the middle one of five in either direction, so index 2 holds for all three
        // lists.
        expect(records[2]).toEqual(['lime', 444])
      }
      away.undo.undo()
    }
  },
)
