// Three people add and delete rows and columns of one table on a slide, and take that back, in any order: each figure stays under its
// heading and beside its name, and whatever is undone is there again. DEVICE_RUNS tries more of them, from DEVICE_SEED on.
import { expect, test } from 'vitest'
import { Line } from '../../lib/testing/line'
import { random } from '../../lib/testing/random'
import { deckWith, el, secondDevice, slideOf } from '../testing/decks'
import type { Deck } from '.'

/**
 * With both variables set, a failing seed runs alone: DEVICE_SEED=37 and DEVICE_RUNS=1 try seed 37
 * and no other.
 */
const RUNS = Number(process.env.DEVICE_RUNS ?? 60)
const FIRST = Number(process.env.DEVICE_SEED ?? 1)
const ACTS = 8
/**
 * Each cell is its heading followed by its name, so START[2][3] is 'Cx'. A figure that has strayed
 * shows by its own text.
 */
const START = ['', 'w', 'x', 'y', 'z'].map(name => ['', 'A', 'B', 'C', 'D'].map(head => head + name))
const CHANGES = ['row', 'column', 'new row', 'new column', 'undo', 'undo', 'undo', 'redo']

type Rows = readonly string[][]

/**
 * Slide a and its table t have to exist, or the assertions here throw.
 */
const rowsOf = (deck: Deck): Rows => deck.element('a', 't')!.table!.rows

function change(deck: Deck, act: (rows: Rows) => string[][]): void {
  const { table } = deck.element('a', 't')!
  deck.updateEl('a', 't', { table: { ...table!, rows: act(table!.rows) } })
  // With zero here the next change does not join this one, so each change is an undo step of its
  // own. The counts of done and undone further down rely on that.
  deck.undo.lastChange = 0
}

/** Every cell, as it should be. Nobody has written where a new row and a new column cross. */
const inPlace = ([heads, ...rows]: Rows) => [
  heads,
  ...rows.map(([name]) => heads.map(head => (isNew(head) && isNew(name) ? '' : head + name))),
]
/**
 * START uses A to D and w to z, so k to v tell what was added later. The empty corner does not
 * match.
 */
const isNew = (name: string) => /^[k-v]$/i.test(name)
const withoutNew = (rows: Rows) =>
  rows.filter(([name]) => !isNew(name)).map(row => row.filter((_, c) => !isNew(rows[0][c])))

/** Those who have not heard of each other may leave cells of what is new empty. */
const filled = (rows: Rows, now: Rows) =>
  now.map((row, r) =>
    row.map((text, c) => (isNew(rows[0][c]) || isNew(rows[r][0]) ? text || rows[r][c] : text)),
  )

/** Typed cell by cell, or written at once. */
function tableOfThree(isTyped: boolean): Deck[] {
  // The typed table starts with the same five rows and columns, all empty, and each cell is then a
  // change of its own.
  const rows = isTyped ? START.map(row => row.map(() => '')) : START
  const first = deckWith([slideOf('a', [el('t', { kind: 'table', table: { rows } })])])
  for (const [r, row] of isTyped ? START.entries() : [])
    for (const [c, text] of row.entries())
      change(first, now => now.map((each, i) => (i === r ? each.with(c, text) : each)))
  // Otherwise an undo in a test could take back the figures themselves.
  first.undo.clear()
  const decks = [first, secondDevice(first), secondDevice(first)]
  // Yjs settles the order of inserts made at the same place by client ID, so random IDs would make
  // a run impossible to repeat.
  for (const [i, { ydoc }] of decks.entries()) ydoc.clientID = 1000 + i
  return decks
}

test('a row and a column that two people bring back at once keep the cell in which they cross', () => {
  const decks = tableOfThree(true)
  const line = new Line(decks, () => 1)
  // Column A goes on one device and row x on another, with no settling in between. They cross in
  // Ax, the cell that is at stake.
  change(decks[1], now => now.map(each => each.toSpliced(1, 1)))
  change(decks[0], now => now.toSpliced(2, 1))
  for (const { undo } of [decks[1], decks[0]]) undo.undo()
  line.settle()
  for (const each of decks) expect(rowsOf(each)).toEqual(START)
})

test('a new row has its cells in the order of the columns that two people bring back at once', () => {
  const decks = tableOfThree(false)
  const line = new Line(decks, () => 1)
  // Column B goes first, so row k is written with four cells and none for B. Then A goes too, and
  // both columns come back around that row.
  change(decks[0], now => now.map(each => each.toSpliced(2, 1)))
  line.settle()
  change(decks[2], now => now.toSpliced(4, 0, ['k', 'Ak', 'Ck', 'Dk']))
  line.settle()
  change(decks[2], now => now.map(each => each.toSpliced(1, 1)))
  for (const { undo } of [decks[2], decks[0]]) undo.undo()
  line.settle()
  for (const each of decks) {
    const [heads, ...rows] = rowsOf(each)
    // Bk is blank because nobody wrote it. Had A and B come back in another order in row k than in
    // the headings, Ak would stand under B.
    const wanted = rows.map(([name]) => heads.map(head => (head + name === 'Bk' ? '' : head + name)))
    expect(rows).toEqual(wanted)
  }
})

type Act = (rows: Rows) => string[][]
const withoutRow =
  (name: string): Act =>
  rows =>
    rows.filter(([each]) => each !== name)
const withoutColumn =
  (name: string): Act =>
  rows =>
    rows.map(row => row.filter((_, c) => rows[0][c] !== name))
const withRow =
  (name: string, before: string): Act =>
  rows => {
    const row = rows[0].map(head => head + name)
    // Without a row called `before`, the rows come back unchanged and nothing is added.
    return rows.flatMap(each => (each[0] === before ? [row, each] : [each]))
  }
/**
 * `before` has to be a heading that is there: indexOf would give -1 otherwise, and the column
 * would land before the last one. K before A gives 'K' in the heading row and 'Kw' in row w.
 */
const withColumn =
  (head: string, before: string): Act =>
  rows =>
    rows.map(row => row.toSpliced(rows[0].indexOf(before), 0, head + row[0]))

// For 'tick' and 'settle' the number in front is not used, as they concern the whole line.
// Headings and names are one letter each, since the strings are spread into letters.
test.each<[string, [who: number, act: Act | 'undo' | 'settle' | 'tick'][], heads: string, names: string]>([
  [
    'a row that comes back brings back no column that has gone',
    [
      [2, withoutRow('w')],
      [2, 'tick'],
      [1, withColumn('K', 'A')],
      [1, 'tick'],
      [0, withoutColumn('D')],
      [2, 'undo'],
    ],
    'KABC',
    'wxyz',
  ],
  [
    'a new column is in its place in a row that comes back',
    [
      [2, withoutColumn('C')],
      [2, 'settle'],
      [0, withoutRow('x')],
      [2, 'undo'],
      [1, withColumn('K', 'A')],
      [0, 'undo'],
    ],
    'KABCD',
    'wxyz',
  ],
  [
    'a new row parts no other that comes back',
    [
      [1, withoutRow('y')],
      [2, withRow('k', 'y')],
      [1, 'undo'],
      [0, withoutColumn('B')],
    ],
    'ACD',
    'wxkyz',
  ],
  [
    'a row that comes back keeps its cells beside a column that does',
    [
      [2, withoutRow('y')],
      [2, 'undo'],
      [1, withoutColumn('B')],
      [1, 'undo'],
    ],
    'ABCD',
    'wxyz',
  ],
])('%s', (_name, acts, heads, names) => {
  // Each case runs six times: two ways of filling the table, and three orders of client IDs, so
  // that no result hangs on who wins a tie.
  for (const isTyped of [false, true])
    for (const ids of [
      [1, 2, 3],
      [3, 2, 1],
      [2, 3, 1],
    ]) {
      const decks = tableOfThree(isTyped)
      for (const [i, { ydoc }] of decks.entries()) ydoc.clientID = ids[i]
      const line = new Line(decks, () => 2)
      for (const [who, act] of acts) {
        if (act === 'undo') decks[who].undo.undo()
        else if (act === 'tick' || act === 'settle') line[act]()
        else change(decks[who], act)
      }
      line.settle()
      const rows = ['', ...names].map(name => ['', ...heads].map(head => head + name))
      for (const deck of decks) expect(rowsOf(deck), `${isTyped} ${ids}`).toEqual(rows)
      for (const deck of decks) deck.destroy()
    }
})

test.each([
  ['one after the other', false],
  ['at once', true],
])('rows and columns that come and go %s keep their figures', (_name, isAtOnce) => {
  for (let seed = FIRST; seed < FIRST + RUNS; seed++) {
    const below = random(seed)
    const decks = tableOfThree(seed % 2 === 0)
    const [first] = decks
    // The delays draw on the same random numbers as the acts. One draw more or less anywhere
    // changes all that follows for that seed.
    const line = new Line(decks, () => 1 + below(isAtOnce ? 3 : 1))
    // What each person can still undo and redo, so that neither is called with nothing to take.
    const steps = decks.map(() => ({ done: 0, undone: 0 }))
    const acts: string[] = []
    const names = [...'klmnopqr']
    const check = () => {
      const now = rowsOf(first)
      const wanted = inPlace(now)
      for (const each of decks) {
        // All have to agree first. The next line compares cell by cell and needs tables of the
        // same shape.
        expect(rowsOf(each), `seed ${seed}: ${acts.join(', ')}`).toEqual(now)
        expect(filled(wanted, rowsOf(each)), `seed ${seed}: ${acts.join(', ')}`).toEqual(wanted)
      }
    }
    for (let n = 0; n < ACTS; n++) {
      const who = below(3)
      const [deck, own] = [decks[who], steps[who]]
      const rows = rowsOf(deck)
      // Never 0, so the heading row and the column of names stay. With five rows this gives 1 to
      // 4, and a new row lands before the last one at the latest.
      const [row, col] = [rows, rows[0]].map(({ length }) => 1 + below(length - 1))
      const what = CHANGES[below(CHANGES.length)]
      acts.push(`${who} ${what} ${row} ${col}`)
      if (what === 'undo' && own.done) {
        deck.undo.undo()
        own.done--
        own.undone++
      } else if (what === 'redo' && own.undone) {
        deck.undo.redo()
        own.done++
        // A deletion needs more than two rows or columns, which leaves one beside the headings. An
        // undo or redo with nothing to take can also get in here, and ends at `continue`.
        own.undone--
      } else if (what.startsWith('new') || (what === 'row' ? rows : rows[0]).length > 2) {
        // There are eight names for eight acts, so they cannot run out.
        const name = what.startsWith('new') ? names.shift()! : ''
        const write = (other: string, text: string) => (isNew(other) ? '' : text)
        if (what === 'row') change(deck, now => now.toSpliced(row, 1))
        else if (what === 'column') change(deck, now => now.map(each => each.toSpliced(col, 1)))
        else if (what === 'new row')
          change(deck, now =>
            now.toSpliced(
              row,
              0,
              now[0].map(head => write(head, head + name)),
            ),
          )
        else if (what === 'new column') {
          const head = name.toUpperCase()
          change(deck, now => now.map(each => each.toSpliced(col, 0, write(each[0], head + each[0]))))
        } else continue
        // A new change empties what could be redone.
        Object.assign(own, { done: own.done + 1, undone: 0 })
      }
      // One time in three all is settled and checked, one in three the line ticks once, and one in
      // three nothing is passed on.
      if (isAtOnce && below(3)) {
        if (below(2)) line.tick()
        continue
      }
      line.settle()
      check()
    }
    line.settle()
    check()
    for (const [who, { done }] of steps.entries())
      for (let i = 0; i < done; i++) {
        decks[who].undo.undo()
        line.settle()
      }
    check()
    // Rows and columns added in the run are left out of this comparison. The first deck is enough,
    // as check() has just found all three equal.
    expect(withoutNew(rowsOf(first)), `seed ${seed}: ${acts.join(', ')}, all undone`).toEqual(START)
    for (const deck of decks) deck.destroy()
  }
})
