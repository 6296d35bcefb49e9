// Rows that some delete from a list while others have it in another order: they come back to where they stood.
// DEVICE_RUNS tries more of them, from DEVICE_SEED on.

import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../../lib/testing/line'
import { put, TYPED_VALUES, typedIn } from '../../testing/books'
import { sortRange } from '../../testing/lists'
import { randomFrom } from '../../testing/random'
import { copyRange, pasteClip } from '../clipboard'
import { shiftCells, shiftLines } from '../positions'
import { scattered } from '../shift'
import { Workbook } from '../workbook'

/**
 * The prices come from (i * 5 + 3) % 9. As 5 and 9 share no factor, all nine differ: 3, 8, 4, 0,
 * 5, 1, 6, 2, 7 for items 0 to 8. A sort by price therefore has no ties.
 */
const ITEMS = 9
const PEOPLE = ['john', 'lee', 'ann'] as const
type Person = (typeof PEOPLE)[number]
type Act = (book: Workbook) => unknown
type Step = readonly [Person, Act]

/** Beside the list, from a column on: what it says of the prices, of itself and of both. */
const SUMMARY = [
  ['all', `=SUM(B1:B${ITEMS})`],
  ['second', '=B2'],
  ['last', `=B${ITEMS}`],
  ['rate', 0.5],
  ['part', '=I1*I4'],
  ['parts', '=SUM(I2:I5)'],
  ['again', '=I8'],
  ['end', '=I6+I7'],
].map((row, i) => [...row, `=B${i + 1}*I4`])

/** A price list, and an order sheet that names each price; all hear of each other at once. */
function openAll(hasSummary = false): Record<Person, Workbook> {
  const first = new Workbook(new Y.Doc())
  first.ensureSheet('Prices')
  first.addSheet('Orders')
  const prices = Array.from({ length: ITEMS }, (_, i) => [
    `item ${i}`,
    (i * 5 + 3) % ITEMS,
    `=B${i + 1}*${hasSummary ? '$I$4' : 2}`,
    `code ${i}`,
  ])
  // The total has no name in its first column and stands below an empty row, in row 11. `sort`
  // looks for the last named row, so it leaves both out of its range.
  const total = [null, null, `=SUM(C1:C${ITEMS})`]
  first.ydoc.transact(() => {
    const [list, orders] = first.sheets()
    put(first, list, [...prices, [], total])
    if (hasSummary) put(first, list, SUMMARY, 0, 7)
    put(
      first,
      orders,
      prices.map(([name], i) => [name, `=Prices!B${i + 1}`]),
    )
  }, 'seed')
  const books = PEOPLE.map(() => {
    const book = new Workbook(new Y.Doc())
    Y.applyUpdate(book.ydoc, Y.encodeStateAsUpdate(first.ydoc))
    return book
  })
  for (const { ydoc } of books)
    ydoc.on('update', (update, origin) => {
      // What came in over the line is not sent on: the window that wrote it has already given it
      // to all the others.
      if (origin !== 'line')
        for (const other of books) if (other.ydoc !== ydoc) Y.applyUpdate(other.ydoc, update, 'line')
    })
  return Object.fromEntries(PEOPLE.map((name, i) => [name, books[i]])) as Record<Person, Workbook>
}

/**
 * Formulas show as their text, not their result, so a comparison also finds a reference that
 * points to the wrong row.
 */
const sheetsIn = (book: Workbook) => book.sheets().map(typedIn)

/** What orders say that do not name the price of their item, or that it is gone. */
function wrongIn(book: Workbook): unknown[] {
  // Each order is checked by the name of its item, wherever that stands by now. Once the list is
  // sorted by price, item 4 is in the sixth row, and its order must say =Prices!B6.
  const [list, orders] = sheetsIn(book)
  return orders.filter(([name, formula]) => {
    const row = list.findIndex(([item]) => item === name)
    return formula !== (row < 0 ? '=#REF!' : `=Prices!B${row + 1}`)
  })
}

const sort =
  (desc = false): Act =>
  book => {
    // Only the four columns of the list change places. The summary stays where it is, and its
    // formulas have to follow the cells they name.
    const [list] = book.sheets()
    const bottom = typedIn(list).findLastIndex(([name]) => name)
    const range = { top: 0, left: 0, bottom, right: 3 }
    return sortRange(book, list, TYPED_VALUES, range, [{ col: 1, desc }], false)
  }
const remove =
  (...items: number[]): Act =>
  book => {
    // Rows are looked up by name at the time of the step, so the same items go whatever order the
    // list is in. Items named twice count once, and those already gone are passed over, which may
    // leave no row at all.
    const [list] = book.sheets()
    const lines = typedIn(list).flatMap(([name], r) => (items.some(i => name === `item ${i}`) ? [r] : []))
    return shiftLines(book, list, scattered('rows', lines, -1))
  }
const insert =
  (at: number): Act =>
  book =>
    shiftCells(book, book.sheets()[0], 'rows', at, 1)
const undo: Act = book => book.undo.undo()
const redo: Act = book => book.undo.redo()

function play(books: Record<Person, Workbook>, steps: readonly Step[]): void {
  for (const [who, act] of steps) {
    // Yjs joins edits made shortly after each other into one undo step. Closing the step first
    // makes each act one that its person can undo alone.
    books[who].undo.stopCapturing()
    act(books[who])
  }
}

// Sorted by price, the items stand as 3, 5, 7, 0, 2, 4, 6, 8, 1. So item 8 is last in the list as
// it was, and item 1 last in the sorted one. Every case leaves exactly one deletion of lee's
// standing, which the test itself undoes.
test.each<[string, Step[]]>([
  [
    'one row',
    [
      ['john', sort()],
      ['lee', remove(4)],
      ['john', undo],
    ],
  ],
  [
    'the row that comes last in the list',
    [
      ['john', sort()],
      ['lee', remove(8)],
      ['john', undo],
    ],
  ],
  [
    'the row that came last in the sorted list',
    [
      ['john', sort()],
      ['lee', remove(1)],
      ['john', undo],
    ],
  ],
  [
    'several rows',
    [
      ['john', sort()],
      ['lee', remove(0, 3, 4, 7)],
      ['john', undo],
    ],
  ],
  [
    'all rows',
    [
      ['john', sort()],
      ['lee', remove(0, 1, 2, 3, 4, 5, 6, 7, 8)],
      ['john', undo],
    ],
  ],
  [
    'a row from before the sorting',
    [
      ['lee', remove(4)],
      ['john', sort()],
      ['john', undo],
    ],
  ],
  [
    'a row from before the sorting, and a third one’s',
    [
      ['lee', remove(5)],
      ['john', sort()],
      ['ann', remove(6)],
      ['john', undo],
      ['ann', undo],
    ],
  ],
  [
    'rows of two people, the first of whom undoes last',
    [
      ['john', sort()],
      ['lee', remove(2, 6)],
      ['ann', remove(1, 7)],
      ['john', undo],
      ['ann', undo],
    ],
  ],
  [
    'rows that stood together beside the list, one by one',
    [
      ['ann', remove(0)],
      ['john', sort()],
      ['lee', remove(3)],
      ['lee', remove(5)],
      ['john', undo],
      ['ann', undo],
      ['lee', undo],
    ],
  ],
  [
    'rows that stand together beside the sorted list alone, with a third one’s',
    [
      ['john', sort()],
      ['lee', remove(0, 3, 5)],
      ['ann', remove(6)],
      ['lee', remove(8)],
      ['john', undo],
      ['ann', undo],
      ['lee', undo],
    ],
  ],
  [
    'a row, though the sorting was redone and undone meanwhile',
    [
      ['john', sort()],
      ['lee', remove(4)],
      ['john', undo],
      ['john', redo],
      ['john', undo],
    ],
  ],
  [
    'a row, though a third one inserted a row meanwhile',
    [
      ['john', sort()],
      ['lee', remove(4)],
      ['ann', insert(2)],
      ['john', undo],
      ['ann', undo],
    ],
  ],
])('%s deleted from a sorted list: all is as it was once both have undone that', (_what, steps) => {
  const books = openAll(true)
  const before = sheetsIn(books.john)
  play(books, steps)
  // Some of lee's rows are still gone here. With item 4 deleted and the sort undone, its order
  // must say =#REF!, while that of item 5 says =Prices!B5.
  expect(wrongIn(books.john)).toEqual([])
  play(books, [['lee', undo]])
  for (const name of PEOPLE) expect(sheetsIn(books[name])).toEqual(before)

  // What was undone can be done again, and undone once more.
  play(books, [['lee', redo]])
  expect(wrongIn(books.ann)).toEqual([])
  // Now the sort is redone and undone while lee's rows are gone again, so their places must move
  // along both ways before they come back.
  play(books, [
    ['john', redo],
    ['john', undo],
    ['lee', undo],
  ])
  expect(sheetsIn(books.ann)).toEqual(before)
})

/** By the column that stands first, from the last to the first. */
const turn: Act = book => {
  const [list] = book.sheets()
  // The width is read anew, as a column may be gone by now. This works only without the summary,
  // whose columns would otherwise be sorted too.
  const right = typedIn(list)[0].length - 1
  const range = { top: 0, left: 0, bottom: ITEMS - 1, right }
  // By name this turns the list upside down. Once column 0 is gone, the prices stand first, and
  // they decide the order instead.
  return sortRange(book, list, TYPED_VALUES, range, [{ col: 0, desc: true }], false)
}
const removeColumn =
  (c: number): Act =>
  book =>
    shiftCells(book, book.sheets()[0], 'cols', c, -1)

test.each([0, 1, 2, 3])(
  'cells of column %i stand beside their items when it comes back to a list in another order',
  c => {
    const books = openAll()
    const before = sheetsIn(books.john)
    // The column goes from the turned list and comes back after the turning is undone, then the
    // other way round. Both stages run on the same books, so the second also starts with the undo
    // history of the first.
    const stages: Step[][] = [
      [
        ['john', turn],
        ['lee', removeColumn(c)],
        ['john', undo],
        ['lee', undo],
      ],
      [
        ['lee', removeColumn(c)],
        ['john', turn],
        ['lee', undo],
        ['john', undo],
      ],
    ]
    for (const steps of stages) {
      play(books, steps)
      for (const name of PEOPLE) expect(sheetsIn(books[name])).toEqual(before)
    }
  },
)

test.each([0, 1, 2, 3])(
  'what somebody changes in a list stays in its record while another deletes column %i and then sorts',
  c => {
    // john is the measure: he takes ann's two steps with nobody in between. lee and ann start from
    // a copy of his document and are joined by a line of their own.
    const { john } = openAll()
    const state = Y.encodeStateAsUpdate(john.ydoc)
    const [lee, ann] = [10, 11].map(clientID => {
      const ydoc = Object.assign(new Y.Doc(), { clientID })
      Y.applyUpdate(ydoc, state)
      return new Workbook(ydoc)
    })
    // The first one's change is there when the other's comes.
    const line = new Line([lee, ann], () => 0)
    // The column restyled must not be the one that ann deletes, or nothing of lee's change would
    // be left to go wrong.
    const restyled = c === 3 ? 1 : 3
    lee.styleCells(
      lee.sheets()[0],
      { top: 0, left: restyled, bottom: ITEMS - 1, right: restyled },
      { b: true },
    )
    play({ john, lee, ann }, [
      ['ann', removeColumn(c)],
      ['ann', turn],
      ['john', removeColumn(c)],
      ['john', turn],
    ])
    line.settle()
    for (const book of [lee, ann]) expect(sheetsIn(book)).toEqual(sheetsIn(john))
  },
)

test.each([0, 1, 3, 8])(
  'a sort, a deleted row and column %i leave every record and formula as it was, in whatever order the three are undone',
  c => {
    // By then the sort has put item 0 in the fourth row, so lee's deletion takes the rate in I4
    // with it, on which every amount in column C depends. Column 8 is the one with the rate.
    const acts = { john: sort(), lee: remove(0), ann: removeColumn(c) }
    for (const first of PEOPLE)
      for (const second of PEOPLE.filter(name => name !== first)) {
        const third = PEOPLE.find(name => name !== first && name !== second)!
        const books = openAll(true)
        const before = sheetsIn(books.john)
        play(
          books,
          (['john', 'lee', 'ann'] as const).map(name => [name, acts[name]]),
        )
        play(
          books,
          [first, second, third].map(name => [name, undo]),
        )
        // The names are compared along with the sheets only so that a failure shows which order of
        // undoing it was.
        expect([first, second, sheetsIn(books.ann)]).toEqual([first, second, before])
      }
  },
)

/** A cell of the summary, cut and pasted into another row. */
const cut =
  (from: number, to: number): Act =>
  book => {
    const [list] = book.sheets()
    const [source, target] = [from, to].map(r => ({ top: r, left: 8, bottom: r, right: 8 }))
    // The last argument makes it a cut: the source is emptied, and formulas that named it have to
    // follow.
    pasteClip(book, TYPED_VALUES, copyRange(list, TYPED_VALUES, source, true), list, target)
  }
const removeRate: Act = book => shiftCells(book, book.sheets()[0], 'rows', 3, -1)

/**
 * All six orders of three people. Used for doing and for undoing, they make 36 runs below.
 */
const ORDERS = PEOPLE.flatMap(first =>
  PEOPLE.filter(name => name !== first).map(second => [
    first,
    second,
    PEOPLE.find(name => name !== first && name !== second)!,
  ]),
)

test('a row comes back with all its values, whatever was sorted, cut and undone meanwhile', () => {
  // Rows are counted when each step is taken. If lee goes before ann, her cut no longer finds the
  // rate in row index 3 but the formula from the row below, which has moved up.
  const acts = { john: sort(), lee: removeRate, ann: cut(3, 15) }
  for (const done of ORDERS)
    for (const undone of ORDERS) {
      const books = openAll(true)
      const before = sheetsIn(books.john)
      const steps = done.map((name): Step => [name, acts[name]])
      play(books, [...steps, ...undone.map((name): Step => [name, undo])])
      expect([done, undone, sheetsIn(books.ann)]).toEqual([done, undone, before])
    }
})

test('a row comes back with its value though another was pasted where it had stood', () => {
  const books = openAll(true)
  const before = sheetsIn(books.john)
  // With the fourth row gone, index 6 holds the formula from I8 and index 3 the one from I5. So
  // ann pastes over the cell that moved up to where the rate had been, and the rate must still
  // come back above it.
  play(books, [
    ['lee', removeRate],
    ['ann', cut(6, 3)],
    ['lee', undo],
  ])
  expect(sheetsIn(books.ann)[0][3][8]).toBe(0.5)
  play(books, [['ann', undo]])
  expect(sheetsIn(books.ann)).toEqual(before)
})

/**
 * Unless set otherwise, seeds 1 to 40 are run. A seed that failed can be run alone, with
 * DEVICE_RUNS at 1 and DEVICE_SEED at that seed.
 */
const RUNS = Number(process.env.DEVICE_RUNS ?? 40)
const FIRST = Number(process.env.DEVICE_SEED ?? 1)

test('whatever two delete from the list of a third, all is as it was when everybody has undone his part, in any order', () => {
  const failed: unknown[] = []
  for (let seed = FIRST; seed < FIRST + RUNS; seed++) {
    const { int, pick } = randomFrom(seed)
    const books = openAll(seed % 2 > 0)
    const before = sheetsIn(books.john)
    const log: string[] = []
    // One entry for each step still to be undone, so the same person may be in it several times.
    const left: Person[] = []
    const act = (who: Person, name: string, what: Act) => {
      log.push(`${who} ${name}`)
      play(books, [[who, what]])
    }
    let isSorted = false
    for (let i = 0; i < 4; i++) {
      // One of the four acts is the sort, at the latest the last one; the other three are
      // deletions.
      if (!isSorted && (i === 3 || !int(0, 2))) {
        isSorted = true
        act('john', 'sorts', sort())
        left.push('john')
        continue
      }
      const who = pick(['lee', 'ann'] as const)
      const items = Array.from({ length: int(1, 3) }, () => int(0, ITEMS - 1))
      const depth = books[who].undo.undoStack.length
      act(who, `deletes ${items}`, remove(...items))
      // A deletion that finds none of its items leaves nothing to undo. Counted all the same, it
      // would later have its person undo once too often.
      if (books[who].undo.undoStack.length > depth) left.push(who)
    }
    while (left.length) {
      const [who] = left.splice(int(0, left.length - 1), 1)
      act(who, 'undoes', undo)
      // The orders are checked after each undo, but only from the moment the sort has been taken
      // back.
      if (!left.includes('john') && wrongIn(books.ann).length) log.push('wrong prices')
    }
    const isSame = PEOPLE.every(name => JSON.stringify(sheetsIn(books[name])) === JSON.stringify(before))
    if (!isSame || log.includes('wrong prices')) failed.push([seed, isSame, log.join('; ')])
  }
  // Failures are gathered so that every seed gets its turn. The message then gives their number
  // and the first four, with the steps that led there.
  expect([failed.length, ...failed.slice(0, 4)]).toEqual([0])
})
