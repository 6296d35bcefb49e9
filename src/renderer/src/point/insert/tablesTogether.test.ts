// Three people change the rows and columns of one table on a slide: widths, heights, colours and joined cells stay with those that they
// belong to. DEVICE_RUNS tries more of them, from DEVICE_SEED on.
import { expect, test } from 'vitest'
import { Line } from '../../lib/testing/line'
import { random } from '../../lib/testing/random'
import {
  type CellLook,
  type Deck,
  dropRemains,
  lettersBeforeCell,
  lostWork,
  type SlideTable,
  TYPING,
} from '../model'
import { deckWith, el, secondDevice, slideOf } from '../testing/decks'
import { type Cell, changeTable, type TableChange } from '.'

/**
 * With neither variable set, seeds 1 to 20 run.
 */
const RUNS = Number(process.env.DEVICE_RUNS ?? 20)
const FIRST = Number(process.env.DEVICE_SEED ?? 1)

/**
 * Head and name together make the words of a cell: row 2, column 2 holds "Bx". The first row thus
 * reads as HEADS and the first column as NAMES, and the index of a word in its list tells where
 * that row or column began.
 */
const HEADS = ['', 'A', 'B', 'C', 'D']
const NAMES = ['', 'w', 'x', 'y', 'z']
/**
 * No number comes twice in a list, so a measure that lands on the wrong row or column shows.
 */
const WIDTHS = [8, 1, 2, 3, 5]
const HEIGHTS = [7, 2, 3, 4, 6]
const FILLS = ['#000000', '#111111', '#222222', '#333333', '#444444']
/**
 * Typing stands here twice to be drawn more often: two chances in eight, or two in eleven once
 * undo and redo are added.
 */
const CHANGES = ['rowAbove', 'rowBelow', 'colBefore', 'colAfter', 'delRow', 'delCol', 'type', 'type'] as const
const WITH_UNDO = [...CHANGES, 'undo', 'undo', 'redo'] as const

const tableOf = (deck: Deck) => deck.element('a', 't')!.table!

function devices(table: SlideTable): Deck[] {
  const first = deckWith([slideOf('a', [el('t', { kind: 'table', table })])])
  return [first, secondDevice(first), secondDevice(first)]
}

function change(deck: Deck, how: TableChange, cell: Cell): void {
  const patch = changeTable(deck.element('a', 't')!, how, cell)
  if (patch) deck.updateEl('a', 't', patch)
}

/**
 * Adds a "!" to the end of the cell. The caret is counted over the rows that already have it, so
 * it stands behind the new letter.
 */
function type(deck: Deck, { row, col }: Cell): void {
  const table = tableOf(deck)
  const text = `${table.rows[row][col]}!`
  const rows = table.rows.with(row, table.rows[row].with(col, text))
  const caret = lettersBeforeCell(rows, row, col) + text.length
  deck.updateEl('a', 't', { table: { ...table, rows } }, TYPING, caret)
}

/** What the first rows and columns have, by their places then: those that came since have no words. */
function seen({ rows, widths, heights, looks }: SlideTable) {
  const words = (text: string) => text.replaceAll('!', '')
  // Pairs of first place and present value: column D gives [4, 5] wherever it stands by now. The
  // corner has no words, which leaves out row 0 and column 0.
  return {
    widths: rows[0].flatMap((head, c) => (words(head) ? [[HEADS.indexOf(words(head)), widths![c]]] : [])),
    heights: rows.flatMap(([name], r) => (words(name) ? [[NAMES.indexOf(words(name)), heights![r]]] : [])),
    fills: rows.flatMap(([name], r) =>
      words(name) ? looks![r].map(({ fill }) => [NAMES.indexOf(words(name)), fill]) : [],
    ),
  }
}

/** As the program does where somebody writes in what another has deleted. */
function dropLost(deck: Deck): void {
  deck.ydoc.on('afterTransaction', change => {
    for (const { cells } of lostWork(change, deck.slides))
      if (cells) dropRemains(deck.letters('a', 't')!, cells)
  })
}

/** Those with words in them, without what was typed. */
function written({ rows }: SlideTable): string[][] {
  // Columns are judged over the whole table before blank rows go. Rows and columns that are blank
  // do not count as a difference, except the first ones, which stay.
  const cols = rows[0].map((_, c) => !c || rows.some(row => row[c]))
  return rows
    .filter((row, r) => !r || row.some(text => text))
    .map(row => row.filter((_, c) => cols[c]).map(text => text.replaceAll('!', '')))
}

test.each<[string, readonly (typeof WITH_UNDO)[number][], number[]]>([
  ['adds and deletes others', CHANGES, []],
  // One takes his change back, and with it the record from before anybody had changed rows, while others add some.
  ['takes steps back, too', WITH_UNDO, [5138, 5229, 5346]],
])('rows and columns keep their measures and colours, whoever %s', (_name, changes, also) => {
  for (const seed of [...Array.from({ length: RUNS }, (_, i) => FIRST + i), ...also]) {
    // The steps, the cells and the delays all come from this one source, so the seed in a
    // failure's label plays the same run again.
    const below = random(seed)
    const rows = NAMES.map(name => HEADS.map(head => head + name))
    const looks: CellLook[][] = FILLS.map(fill => HEADS.map(() => ({ fill })))
    const decks = devices({ rows, widths: WIDTHS, heights: HEIGHTS, looks })
    // Yjs orders simultaneous inserts by client ID and would otherwise draw the IDs at random.
    // Fixed ones make a seed repeatable, and they rotate with it, so that different people come
    // first: seed 1 gives 1001, 1002, 1000, and seed 2 gives 1002, 1000, 1001.
    for (const [i, { ydoc }] of decks.entries()) ydoc.clientID = 1000 + ((i + seed) % 3)
    const line = new Line(decks, () => 1 + below(3))
    decks.forEach(dropLost)
    const acts: string[] = []
    let away: Deck | null = null
    for (let n = 0; n < 9; n++) {
      const who = below(3)
      const { rows } = tableOf(decks[who])
      // Row 0 and column 0 are not picked: their words are what tells the rows and columns apart
      // later.
      const cell = { row: 1 + below(rows.length - 1), col: 1 + below(rows[0].length - 1) }
      const how = changes[below(changes.length)]
      acts.push(`${who} ${how} ${cell.row} ${cell.col}`)
      if (how === 'undo' || how === 'redo') decks[who].undo[how]()
      else if (how === 'type') {
        // Blank cells are left alone, because a word in a new row or column would make it look
        // like one of the first.
        if (rows[cell.row][cell.col]) type(decks[who], cell)
      } else if (!how.startsWith('del') || (rows.length > 2 && rows[0].length > 2))
        change(decks[who], how, cell)
      // One deck at a time may be cut off. It goes on changing its own copy, and what it did meets
      // the work of the others on its return.
      if (!away && !below(5)) {
        away = decks[below(3)]
        line.disconnect(away)
      } else if (away && !below(3)) {
        line.reconnect(away)
        away = null
      }
      if (!below(3)) line.tick()
    }
    if (away) line.reconnect(away)
    const label = `seed ${seed}: ${acts.join(', ')}`
    const check = () => {
      for (const deck of decks) deck.writeTyped()
      line.settle()
      for (const deck of decks) expect(tableOf(deck), label).toEqual(tableOf(decks[0]))
      const { widths, heights, fills } = seen(tableOf(decks[0]))
      // The wanted list is built from the places that were found. A deleted column is therefore no
      // failure, but one with another's width is.
      expect(widths, label).toEqual(widths.map(([c]) => [c, WIDTHS[c]]))
      expect(heights, label).toEqual(heights.map(([r]) => [r, HEIGHTS[r]]))
      expect(fills, label).toEqual(fills.map(([r]) => [r, FILLS[r as number]]))
    }
    check()
    // Each one's steps are taken back to the first, with the line settled in between, so every
    // undo meets the latest state of the others. Afterwards the words must be those of the start.
    for (const { undo } of decks)
      while (undo.undoStack.length) {
        undo.undo()
        line.settle()
      }
    check()
    expect(written(tableOf(decks[0])), label).toEqual(rows)
    for (const deck of decks) deck.destroy()
  }
})

/**
 * "Year" covers columns 1 to 3, above the three years. The second row has no looks at all, which a
 * table may leave out.
 */
const JOINED: SlideTable = {
  rows: [
    ['', 'Year', '', ''],
    ['Hall', '2023', '2024', '2025'],
  ],
  looks: [[{}, { cols: 3 }, {}, {}]],
}

// Each change alone works out a new span from 3, and the two results must add up. In the first
// case both people get 2, yet with two columns gone the heading may cover just 1. In the third, a
// column inside makes it 4, while one before its first column only moves it from place 1 to 2.
test.each<[string, [TableChange, Cell], [TableChange, Cell], { heading: number; cols: number }]>([
  [
    'columns under it go',
    ['delCol', { row: 1, col: 2 }],
    ['delCol', { row: 1, col: 3 }],
    { heading: 1, cols: 1 },
  ],
  [
    'one goes, one comes before it',
    ['delCol', { row: 1, col: 2 }],
    ['colBefore', { row: 1, col: 0 }],
    { heading: 2, cols: 2 },
  ],
  [
    'one comes inside, one before it',
    ['colAfter', { row: 1, col: 2 }],
    ['colBefore', { row: 1, col: 1 }],
    { heading: 2, cols: 4 },
  ],
  [
    'the first one goes, and the next one',
    ['delCol', { row: 1, col: 1 }],
    ['delCol', { row: 1, col: 2 }],
    { heading: 1, cols: 1 },
  ],
])(
  'a joined heading covers its columns when two people change them at once: %s',
  (_name, one, other, { heading, cols }) => {
    const decks = devices(JOINED)
    const line = new Line(decks, () => 2)
    decks.forEach(dropLost)
    change(decks[0], ...one)
    change(decks[1], ...other)
    line.settle()
    for (const deck of decks) {
      const { rows, looks } = tableOf(deck)
      expect(rows[0].indexOf('Year')).toBe(heading)
      // The other cells of the row must have no span, so a heading that was handed on leaves no
      // second one behind.
      expect(looks![0].map(look => look.cols ?? 1)).toEqual(rows[0].map((_, c) => (c === heading ? cols : 1)))
      deck.destroy()
    }
  },
)

test.each(['delRow', 'delCol'] as const)(
  '%s by several people, who all take it back at once, before one does it again',
  how => {
    // In order: how many people, which cells get a letter, the client IDs, and who does it again.
    // With 1 each cell is typed in, with 2 those where row plus column is even, with 3 those where
    // the sum divides by three.
    for (const [count, every, ids, who] of [
      [2, 1, [1, 2, 3], 0],
      [2, 2, [3, 2, 1], 0],
      [3, 1, [3, 2, 1], 0],
      [3, 3, [1, 2, 3], 2],
    ] as const) {
      const decks = devices({ rows: NAMES.map(name => HEADS.map(head => head + name)) }).slice(0, count)
      for (const [i, { ydoc }] of decks.entries()) ydoc.clientID = ids[i]
      const line = new Line(decks, () => 2)
      // Letters typed one by one come back one by one.
      for (const row of NAMES.keys())
        for (const col of HEADS.keys()) if (!((row + col) % every)) type(decks[0], { row, col })
      decks[0].endTyping()
      line.settle()
      const { rows } = tableOf(decks[0])
      // Nothing is sent between these calls, so everyone deletes the same last row or column
      // without knowing of the others.
      for (const deck of decks) change(deck, how, { row: 4, col: 4 })
      line.settle()
      const deleted = tableOf(decks[0]).rows
      for (const { undo } of decks) undo.undo()
      line.settle()
      for (const deck of decks) expect(tableOf(deck).rows).toEqual(rows)
      for (const [way, wanted] of [
        ['redo', deleted],
        ['undo', rows],
      ] as const) {
        decks[who].undo[way]()
        line.settle()
        for (const deck of decks) expect(tableOf(deck).rows, way).toEqual(wanted)
      }
      for (const deck of decks) deck.destroy()
    }
  },
)

test('undo of a new row leaves the table there that another has changed since its user typed in it', () => {
  for (const ids of [
    [1, 2],
    [2, 1],
  ]) {
    const decks = devices(JOINED).slice(0, 2)
    for (const [i, { ydoc }] of decks.entries()) ydoc.clientID = ids[i]
    const line = new Line(decks, () => 2)
    type(decks[0], { row: 1, col: 0 })
    decks[0].endTyping()
    change(decks[0], 'rowBelow', { row: 1, col: 0 })
    change(decks[1], 'colAfter', { row: 1, col: 3 })
    line.settle()
    decks[0].undo.undo()
    line.settle()
    // Two rows are left once the new one is gone, each with the four old columns and the one that
    // the other person added.
    for (const deck of decks)
      expect(deck.element('a', 't')?.table?.rows.map(row => row.length)).toEqual([5, 5])
    for (const deck of decks) deck.destroy()
  }
})

test.each<[TableChange, string[][]]>([
  [
    'delCol',
    [
      ['', 'Year', ''],
      ['Hall', '2024', '2025'],
    ],
  ],
  [
    'colAfter',
    [
      ['', 'Year', '', '', ''],
      ['Hall', '2023', '', '2024', '2025'],
    ],
  ],
])('%s where a joined heading begins changes no other column, nor does its undo', (how, changed) => {
  const deck = deckWith([slideOf('a', [el('t', { kind: 'table', table: JOINED })])])
  change(deck, how, { row: 1, col: 1 })
  // Holds the rows after the change, its undo, its redo and the second undo. In the deletion
  // "Year" moves on to the column of 2024, and 2023 must return beneath it.
  const states = [tableOf(deck).rows]
  for (const way of ['undo', 'redo', 'undo'] as const) {
    deck.undo[way]()
    states.push(tableOf(deck).rows)
  }
  expect(states).toEqual([changed, JOINED.rows, changed, JOINED.rows])
})

test.each<[string, TableChange, SlideTable]>([
  ['column', 'delCol', JOINED],
  [
    'row',
    'delRow',
    {
      rows: [
        ['', 'Hall'],
        ['Year', '2023'],
        ['', '2024'],
        ['', '2025'],
      ],
      looks: [[{}], [{ rows: 3 }]],
    },
  ],
])(
  'what one writes in a joined heading goes along when another deletes its first %s',
  (_name, how, table) => {
    // With a delay of 3 ticks the last letters are still under way when the other person deletes;
    // with 1 they have mostly arrived.
    for (const ticks of [1, 3]) {
      const decks = devices(table).slice(0, 2)
      const line = new Line(decks, () => ticks)
      const [row, col] = how === 'delCol' ? [0, 1] : [1, 0]
      const write = () => {
        type(decks[1], { row, col })
        line.tick()
      }
      for (let i = 0; i < 4; i++) write()
      change(decks[0], how, { row: 1, col: 1 })
      for (let i = 0; i < 4; i++) write()
      decks[1].endTyping()
      line.settle()
      // Four letters from before the deletion and four from after it. The place stays the same,
      // since the next row or column moves up into it.
      const heading = 'Year!!!!!!!!'
      for (const way of ['undo', 'redo', 'undo'] as const) {
        for (const deck of decks) expect(tableOf(deck).rows[row][col]).toBe(heading)
        decks[0].undo[way]()
        line.settle()
      }
      for (const deck of decks) {
        expect(tableOf(deck).rows).toEqual(table.rows.with(row, table.rows[row].with(col, heading)))
        deck.destroy()
      }
    }
  },
)
