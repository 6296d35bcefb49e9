// Two people with one cash book: whatever one deletes, inserts or puts in order, and takes back later, each balance counts the records
// above it as these stand.

import { expect, test } from 'vitest'
import { Line } from '../../../lib/testing/line'
import { Calc } from '../../calc'
import { bookOf, put, typedIn } from '../../testing/books'
import { sortRange, usedRows } from '../../testing/lists'
import { copiesOf } from '../../testing/twoWindows'
import { closingUp } from '../continuing'
import { shiftLines } from '../positions'
import { scattered } from '../shift'
import type { Sheet } from '../workbook'

/**
 * Not in order, so that a sort by amount really moves records: ascending gives entries 0, 2, 4, 1,
 * 3, 5.
 */
const AMOUNTS = [4, 11, 5, 12, 6, 13]

/** How a balance reads in the first row of the list and in any other one, as the sheet counts them. */
const BALANCES: Record<string, (r: number) => string> = {
  'from the one above': r => (r === 2 ? '=B2' : `=C${r - 1}+B${r}`),
  'as a sum so far': r => `=SUM(B$2:B${r})`,
  'with numbers of their own': r => (r === 2 ? '=ROUND(B2*1.14,2)' : `=ROUND(C${r - 1}+B${r}*1.14,2)`),
}

/**
 * The header is row 0 for the code and row 1 for formulas, so entry i stands in row i + 1 and its
 * balance is worded for i + 2: entry 0 reads =B2. Each person gets a book and a Calc of his own.
 */
function open(balance: (r: number) => string) {
  const records = AMOUNTS.map((amount, i) => [`entry ${i}`, amount, balance(i + 2)])
  const { book: first } = bookOf([['entry', 'amount', 'balance'], ...records])
  return copiesOf(first, [1, 2]).map(copy => ({
    ...copy,
    calc: new Calc(copy.book),
    sheet: copy.book.sheets()[0],
  }))
}

type Person = ReturnType<typeof open>[number]
type Act = (person: Person) => unknown

/**
 * Rows count from 0 with the header, so remove(3) takes away what formulas call row 4, which is
 * entry 2 in a fresh list.
 */
const remove =
  (...rows: number[]): Act =>
  ({ book, sheet, calc }) =>
    closingUp(book, sheet, calc, rows, () => shiftLines(book, sheet, scattered('rows', rows, -1)))
/**
 * The record below must count the new one too: insert(3) writes =C3+B4 into row 4 and =C4+B5 into
 * row 5. Both belong to one transaction with the shift, so that one undo takes back all of it.
 */
const insert =
  (r: number, balance: (r: number) => string): Act =>
  ({ book, sheet }) =>
    book.transact(() => {
      shiftLines(book, sheet, { axis: 'rows', at: r, count: 1 })
      put(
        book,
        sheet,
        [
          ['new', 20, balance(r + 1)],
          [null, null, balance(r + 2)],
        ],
        r,
      )
    })
const sort =
  (col: number, desc: boolean): Act =>
  ({ book, sheet, calc }) =>
    sortRange(book, sheet, calc, usedRows(sheet, 2), [{ col, desc }], true)
const undo: Act = ({ book }) => book.undo.undo()
const redo: Act = ({ book }) => book.undo.redo()

/** Formulas that don't count the records down to their own. */
const wrongIn = (sheet: Sheet, balance: (r: number) => string, c = 2) =>
  typedIn(sheet).flatMap((row, i) => (i && row[c] !== balance(i + 1) ? [`${i + 1}: ${row[c]}`] : []))

const CHANGES: [string, Act][] = [
  ['deletes an entry', remove(3)],
  ['deletes the first entry and the last one', remove(1, 6)],
  ['deletes most of them', remove(1, 2, 4, 5)],
]
/**
 * By amount up and down, and by name down, which turns the fresh list round.
 */
const SORTS = [sort(1, false), sort(1, true), sort(0, true)]

test.each(Object.keys(BALANCES).flatMap(how => CHANGES.map(([what, act]) => [what, how, act] as const)))(
  'whoever %s of a sorted list finds all balances right, counted %s, once he has undone that',
  (_what, how, change) => {
    const balance = BALANCES[how]
    // Twelve rounds for each case: three orders, with and without hearing of the first step before
    // the second, and either person first.
    for (const order of SORTS)
      for (const isAtOnce of [false, true])
        for (const isSortFirst of [false, true]) {
          const [ann, bob] = open(balance)
          const before = typedIn(ann.sheet)
          const line = new Line([ann, bob], () => 1)
          const steps: [Person, Act][] = [
            [ann, change],
            [bob, order],
          ]
          // This has to come before the undos are listed, as they follow the same order: whoever
          // acted first takes his step back while that of the other still stands.
          if (isSortFirst) steps.reverse()
          const undone = steps.flatMap(([who]): [Person, Act][] => [
            [who, undo],
            [who, redo],
            [who, undo],
          ])
          for (const [i, [who, act]] of [...steps, ...undone].entries()) {
            // Otherwise acts that follow each other quickly could be joined into one undo step,
            // and an undo would take back too much.
            who.book.undo.stopCapturing()
            act(who)
            // Only the first step is held back, so that the second is done by somebody who hasn't
            // heard of it. Balances can be compared once both have arrived.
            if (isAtOnce && !i) continue
            line.settle()
            // The step's number stands on both sides only to show where it went wrong.
            expect([i, wrongIn(ann.sheet, balance)]).toEqual([i, []])
          }
          for (const { sheet } of [ann, bob]) expect(typedIn(sheet)).toEqual(before)
        }
  },
)

test('an entry that was inserted goes with its undo though another has sorted the list, and balances close up', () => {
  const balance = BALANCES['from the one above']
  for (const order of SORTS) {
    const [ann, bob] = open(balance)
    const before = typedIn(ann.sheet)
    const line = new Line([ann, bob], () => 1)
    for (const [who, act] of [
      [ann, insert(3, balance)],
      [bob, order],
      [ann, undo],
      [bob, undo],
    ] as const) {
      act(who)
      line.settle()
    }
    expect(typedIn(ann.sheet)).toEqual(before)
  }
})

test('balances go on by their columns of now, and by a rate of another sheet where that stands', () => {
  // The first record counts from the header, whose text N() turns into 0, so one wording does for
  // all rows.
  const [ann, bob] = open(r => `=N(C${r - 1})+B${r}*Rates26!$B$2`)
  const line = new Line([ann, bob], () => 1)
  ann.book.addSheet('Rates26')
  line.settle()
  const cols = { axis: 'cols', at: 0, count: 1 } as const
  const above = { axis: 'rows', at: 0, count: 1 } as const
  // The new column moves amounts to C and balances to D, and the row above the rate moves it from
  // $B$2 to $B$3. The sort covers rows 0 to 5, as one of the six entries is gone by then.
  for (const [who, act] of [
    [ann, ({ book, sheet }) => shiftLines(book, sheet, cols)],
    [ann, remove(3)],
    [bob, ({ book }) => shiftLines(book, book.sheets()[1], above)],
    [
      bob,
      ({ book, sheet, calc }) =>
        sortRange(book, sheet, calc, { top: 0, left: 1, bottom: 5, right: 3 }, [{ col: 2 }], true),
    ],
    [ann, undo],
  ] as [Person, Act][]) {
    who.book.undo.stopCapturing()
    act(who)
    line.settle()
  }
  expect(wrongIn(ann.sheet, r => `=N(D${r - 1})+C${r}*Rates26!$B$3`, 3)).toEqual([])
  // This takes back the column, as the deletion was undone before. Bob's row on the other sheet
  // stays, so columns are B and C again but the rate is still in $B$3.
  ann.book.undo.undo()
  line.settle()
  expect(wrongIn(bob.sheet, r => `=N(C${r - 1})+B${r}*Rates26!$B$3`)).toEqual([])
})

test.each([false, true])(
  'balances pass over an empty row that comes in while another deletes an entry, at once: %s',
  isAtOnce => {
    const [ann, bob] = open(BALANCES['from the one above'])
    const line = new Line([ann, bob], () => 1)
    const gap = { axis: 'rows', at: 3, count: 1 } as const
    // Bob's row 5 is entry 4 if he hasn't heard of the empty row, and entry 3 if he has. Five
    // records and the gap are left either way, so the same balances are expected.
    const steps: [Person, Act][] = [
      [ann, ({ book, sheet }) => shiftLines(book, sheet, gap)],
      [bob, remove(5)],
      [ann, undo],
      [ann, redo],
    ]
    for (const [i, [who, act]] of steps.entries()) {
      who.book.undo.stopCapturing()
      act(who)
      if (!isAtOnce || i) line.settle()
    }
    for (const { sheet } of [ann, bob])
      expect(typedIn(sheet).map(([, , f]) => f)).toEqual([
        'balance',
        '=B2',
        '=C2+B3',
        null,
        '=C3+B5',
        '=C5+B6',
        '=C6+B7',
      ])
  },
)

test('balances pass over a row that one inserts, to fill it, while another sorts the list', () => {
  for (const order of SORTS)
    for (const at of [1, 2, 4])
      for (const [isFirst, isSortBack] of [true, false].flatMap(each => [
        [each, true],
        [each, false],
      ])) {
        const people = open(BALANCES['from the one above'])
        const before = typedIn(people[0].sheet)
        // The roles change places while the line keeps its order, so that the result can't hang on
        // which copy does what.
        const [ann, bob] = isFirst ? people : people.toReversed()
        const line = new Line(people, () => 1)
        shiftLines(ann.book, ann.sheet, { axis: 'rows', at, count: 1 })
        order(bob)
        line.settle()
        const rows = typedIn(ann.sheet)
        // Rows of the records as formulas count them, wherever the empty one has ended up. With
        // that in row 4 they are 2, 3, 5, 6, 7, 8, and the third has to read =C3+B5.
        const entries = rows.flatMap(([name], i) => (i && name ? [i + 1] : []))
        const wanted = entries.map((r, i) => (i ? `=C${entries[i - 1]}+B${r}` : `=B${r}`))
        expect(entries.map(r => rows[r - 1][2])).toEqual(wanted)
        for (const { book } of isSortBack ? [bob, ann] : [ann, bob]) {
          book.undo.undo()
          line.settle()
        }
        expect(typedIn(bob.sheet)).toEqual(before)
      }
})

const type =
  (r: number, what: string | number, c = 2): Act =>
  ({ book, sheet }) =>
    put(book, sheet, [[what]], r, c)

/** Each act by itself; what is done at once arrives together. */
function run([ann, bob]: Person[], atOnce: [Person, Act][], afterwards: [Person, Act][] = []) {
  const line = new Line([ann, bob], () => 1)
  for (const [who, act] of atOnce) {
    who.book.undo.stopCapturing()
    act(who)
  }
  line.settle()
  for (const [who, act] of afterwards) {
    who.book.undo.stopCapturing()
    act(who)
    line.settle()
  }
  expect(typedIn(bob.sheet)).toEqual(typedIn(ann.sheet))
  return typedIn(ann.sheet)
    .slice(1)
    .map(([name, , balance]) => `${name}: ${balance}`)
}

test.each([
  ['=C4+B5-7', '=C3+B4-7'],
  ['=C4+B5*2', '=C3+B4*2'],
  ['=C2+B5', '=C2+B4'],
  [99, 99],
] as const)(
  'a balance that somebody has corrected to %s stays so when others delete entries at the same time',
  (written, after) => {
    for (const isFirst of [true, false]) {
      const people = open(BALANCES['from the one above'])
      const [ann, bob] = isFirst ? people : people.toReversed()
      // Entry 1 goes from above the corrected balance and entry 4 from below it, so entry 3 moves
      // from row 5 to row 4. Its references move along, but =C2+B5 still counts from row 2 and
      // isn't turned to its neighbour. The untouched balance of entry 5 closes up to =C4+B5.
      expect(
        run(people, [
          [ann, remove(2)],
          [bob, remove(5)],
          [bob, type(4, written)],
        ]),
      ).toEqual(['entry 0: =B2', 'entry 2: =C2+B3', `entry 3: ${after}`, 'entry 5: =C4+B5'])
    }
  },
)

test('a corrected balance holds the row that its writer had found, and comes back as he wrote it', () => {
  const [ann, bob] = open(BALANCES['from the one above'])
  const rows = run(
    [ann, bob],
    [[ann, insert(3, BALANCES['from the one above'])]],
    [
      [bob, type(3, '=C3+B4*2')],
      [ann, undo],
    ],
  )
  // Undoing the insertion leaves the row in place, as Bob has written in it since.
  expect(rows[2]).toBe('new: =C3+B4*2')
  const others = open(BALANCES['from the one above'])
  const back = run(
    others,
    [[others[1], type(4, '=C4+B5*2')]],
    [
      [others[0], remove(4)],
      [others[1], sort(1, false)],
      [others[0], undo],
    ],
  )
  // Only the end is compared, since the rows that it names depend on where the entry comes back in
  // the sorted list.
  expect(back.find(row => row.startsWith('entry 3'))).toMatch(/\*2$/)
})

test('a rate beside the list is none of its records', () => {
  const [ann, bob] = open(r => `=N(C${r - 1})+B${r}*$F$3`)
  // The rate goes into F3, in the same row as entry 1 but outside the list's columns. Deleting the
  // row above moves it, and the undo has to bring all formulas back to $F$3. Bob's new amount
  // doesn't matter, as only formulas are compared.
  const rate = type(2, 0.5, 5)
  run(
    [ann, bob],
    [[ann, rate]],
    [
      [ann, remove(1)],
      [bob, type(3, 8, 1)],
      [ann, undo],
    ],
  )
  expect(wrongIn(ann.sheet, r => `=N(C${r - 1})+B${r}*$F$3`)).toEqual([])
})

// The first record has no formula, having none above it, and it is among the rows deleted in both
// cases. The sort turns the list round meanwhile, so that this cell leaves the top.
test.each([
  ['differences', [1, 4], (r: number) => (r === 2 ? '' : `=B${r}-B${r - 1}`)],
  ['counters', [1, 5], (r: number) => (r === 2 ? 1 : `=C${r - 1}+1`)],
])('%s are as they were once two people have undone what both did at once', (_what, rows, own) => {
  for (const isFirst of [true, false]) {
    const people = open(own as (r: number) => string)
    const before = typedIn(people[0].sheet)
    const [ann, bob] = isFirst ? people : people.toReversed()
    const atOnce: [Person, Act][] = [
      [ann, remove(...rows)],
      [bob, sort(0, true)],
    ]
    run(people, atOnce, [
      [bob, undo],
      [ann, undo],
    ])
    expect(typedIn(ann.sheet)).toEqual(before)
  }
})
