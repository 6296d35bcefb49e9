// A row that one deletes or inserts in a list while another sorts that: a summary beside the list, or above it, stays whole.

import { describe, expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../../lib/testing/line'
import { bookOf, put, TYPED_VALUES, typedIn } from '../../testing/books'
import { sortRange } from '../../testing/lists'
import { bring, copiesOf } from '../../testing/twoWindows'
import { createTable } from '../lists/tableEdits'
import { shiftCells, shiftLines } from '../positions'
import { scattered } from '../shift'
import { Workbook } from '../workbook'

const RECORDS = 8

/** Where the list and the summary begin: their rows and columns. */
interface Layout {
  list: readonly [row: number, col: number]
  summary: readonly [row: number, col: number]
}

/**
 * Rows and columns count from 0. Above the list, the six rows of the summary fill rows 0 to 5, so
 * the header of the list stands in row 6 right below them. At the left, the summary starts two
 * rows lower than the list, so a row deleted from the list crosses another row of the summary than
 * it does at the right.
 */
const LAYOUTS: [string, Layout][] = [
  ['at the right', { list: [0, 0], summary: [0, 4] }],
  ['at the left', { list: [0, 4], summary: [2, 0] }],
  ['above', { list: [6, 0], summary: [0, 0] }],
]

/** Sums and single records of the list, and what the summary makes of itself, with all that may be tied to cells. */
function fill(book: Workbook, { list: [first, left], summary: [top, start] }: Layout): void {
  const [sheet] = book.sheets()
  // 5 and 8 share no divisor, so the codes are the numbers 0 to 7 once each: 3, 0, 5, 2, 7, 4, 1,
  // 6. No two records tie, and sorting by code really mixes them: name 1, 6, 3, 0, 5, 2, 7, 4.
  const records = Array.from({ length: RECORDS }, (_, i) => [`name ${i}`, i, (i * 5 + 3) % RECORDS])
  put(book, sheet, [['name', 'number', 'code'], ...records], first, left)
  const [numbers, own] = [left, start].map(c => 'ABCDEFGH'[c + 1])
  // Formulas count rows from 1, and the header takes one more, so record `i` stands in row `first
  // + 2 + i` of a formula. With the list at 0,0 and the summary at 0,4, the sum reads B2:B9 and
  // gives 28, 'third' reads B4 and gives 2, 'part' is F1*F3 = 14, 'parts' is F2:F4 = 16.5, and
  // 'mixed' is B3*F5 = 16.5. So there are formulas that read only the list, only the summary, and
  // both.
  const rows = [
    ['all', `=SUM(${numbers}${first + 2}:${numbers}${first + RECORDS + 1})`],
    ['third', `=${numbers}${first + 4}`],
    ['rate', 0.5],
    ['part', `=${own}${top + 1}*${own}${top + 3}`],
    ['parts', `=SUM(${own}${top + 2}:${own}${top + 4})`],
    ['mixed', `=${numbers}${first + 3}*${own}${top + 5}`],
  ]
  put(book, sheet, rows, top, start)
  // The rule covers the rows 'rate' and 'part'; the merged cell, the comment and the row height
  // all touch the row 'parts' or the one above it. Each is kept by place and not by content, so it
  // has to be carried along when rows go or come.
  const range = { top: top + 2, left: start, bottom: top + 3, right: start + 1 }
  book.setSheet(sheet.id, {
    cond: [{ id: 'rule', kind: 'cell', op: '>', a: '1', range, style: { b: true } }] as any,
  })
  sheet.merges.set(`${top + 3},${start + 2}`, { bottom: top + 4, right: start + 2 })
  sheet.comments.set(`${top + 4},${start}`, { id: 'thread' } as any)
  sheet.rows.set(String(top + 4), { h: 40 })
}

type Act = (book: Workbook, layout: Layout) => unknown
type Step = readonly ['ann' | 'lee', Act]

const sort =
  (column: number, desc = false): Act =>
  (book, { list: [, left] }) => {
    const [sheet] = book.sheets()
    // The list is looked up anew each time, as an earlier step may have moved it or changed its
    // length. The header is found by its exact word, which matters where the labels of the summary
    // stand in the same column above it. The last name ends the range, so an empty row between the
    // names is sorted along.
    const names = typedIn(sheet).map(row => row[left])
    const range = {
      top: names.indexOf('name') + 1,
      left,
      bottom: names.findLastIndex(name => name),
      right: left + 2,
    }
    return sortRange(book, sheet, TYPED_VALUES, range, [{ col: left + column, desc }], false)
  }
const undo: Act = book => book.undo.undo()
const redo: Act = book => book.undo.redo()

/**
 * In each of these, whatever Ann changes is undone by the end, while Lee's steps stand or are
 * undone in their turn. That is what allows the result to be compared with Lee's steps alone; a
 * new case has to keep to this.
 */
const CASES: [string, (change: Act) => Step[]][] = [
  [
    'sorted',
    change => [
      ['ann', change],
      ['lee', sort(2)],
      ['ann', undo],
    ],
  ],
  [
    'sorted before',
    change => [
      ['lee', sort(2)],
      ['ann', change],
      ['lee', undo],
      ['ann', undo],
    ],
  ],
  [
    'sorted, and back',
    change => [
      ['ann', change],
      ['lee', sort(2)],
      ['lee', undo],
      ['ann', undo],
    ],
  ],
  [
    'sorted, and back at last',
    change => [
      ['ann', change],
      ['lee', sort(2)],
      ['ann', undo],
      ['lee', undo],
    ],
  ],
  [
    'sorted twice, and redone',
    change => [
      ['ann', change],
      ['lee', sort(2)],
      ['lee', sort(1, true)],
      ['ann', undo],
      ['ann', redo],
      ['ann', undo],
    ],
  ],
]

/**
 * It has a name of its own because the test below leaves it out by comparing the function itself.
 * The row comes in before 'name 3', inside the range of the sum.
 */
const insert: Act = (book, { list: [first] }) => shiftCells(book, book.sheets()[0], 'rows', first + 4, 1)

/**
 * The first takes row 4 wherever the list is: 'name 3' where the list starts at row 0, but the row
 * 'parts' of the summary where that stands above. The second takes the record that 'mixed' reads,
 * and the third takes two records at once, of which the first is the one that 'third' reads.
 */
const CHANGES: Act[] = [
  book => shiftLines(book, book.sheets()[0], scattered('rows', [4], -1)),
  (book, { list: [first] }) => shiftLines(book, book.sheets()[0], scattered('rows', [first + 2], -1)),
  (book, { list: [first] }) =>
    shiftLines(book, book.sheets()[0], scattered('rows', [first + 3, first + 6], -1)),
  insert,
]

/** `isAway`: the first step of Ann is made without a connection, which she has again for the next. */
function play(layout: Layout, steps: readonly Step[], isAway: boolean) {
  const first = new Workbook(new Y.Doc())
  first.ensureSheet('Shop')
  // The sheet is filled before the copies are made, so both devices start from the same cells and
  // neither has these in its own steps.
  first.ydoc.transact(() => fill(first, layout), 'seed')
  const [ann, lee] = copiesOf(first, [1, 2])
  const line = new Line([ann, lee], () => 1)
  if (isAway) line.disconnect(ann)
  let hasBegun = false
  for (const [who, act] of steps) {
    // `hasBegun` is still false at Ann's first step, so she makes that one disconnected. She is
    // back right before her second, which therefore acts before the next `settle`. In 'sorted
    // before', Lee has sorted and taken it back by then.
    if (isAway && hasBegun && who === 'ann') line.reconnect(ann)
    hasBegun ||= who === 'ann'
    const { book } = { ann, lee }[who]
    // Without this, steps that follow each other quickly could be merged into one, and a single
    // undo would take back more than the step meant.
    book.undo.stopCapturing()
    act(book, layout)
    line.settle()
  }
  // Both devices must have come to the same state before one of them can stand for the result.
  const [here, there] = [ann, lee].map(({ book }) => stateOf(book, layout))
  expect(there).toEqual(here)
  return here
}

function stateOf(book: Workbook, { list: [first, left], summary: [top] }: Layout) {
  const [sheet] = book.sheets()
  const rows = typedIn(sheet)
  // Where the list starts no lower than the summary, they stand side by side and the columns tell
  // them apart. Where it stands below, they share columns, and only rows from `first` on belong to
  // the list.
  const isOfList = (r: number, c: number) => c >= left && c <= left + 2 && (first <= top || r >= first)
  // Names are sorted here, so the state says which records there are but not in which order. The
  // summary is kept without its empty rows; where it stands shows in the keys of the merged cells,
  // comments and heights, and in the ranges of the rule.
  return {
    summary: rows
      .map((row, r) => row.filter((cell, c) => cell !== null && !isOfList(r, c)))
      .filter(row => row.length),
    names: rows
      .flatMap(row => row[left] ?? [])
      .filter(name => String(name).startsWith('name '))
      .toSorted(),
    tied: [sheet.merges, sheet.comments, sheet.rows].map(map => Object.fromEntries(map.entries())),
    looks: sheet.field('cond')?.map(({ range }) => range),
  }
}

test.each(LAYOUTS)(
  'a row comes back to a list with a summary %s as if it had never been away',
  (_where, layout) => {
    for (const [name, stepsOf] of CASES)
      for (const [i, change] of CHANGES.entries())
        for (const isAway of [false, true]) {
          // A place that a new row has taken when two copies become one is gone with it for what names that alone.
          if (isAway && change === insert) continue
          const steps = stepsOf(change)
          // What is expected comes from a run in which Ann does nothing. After an undo, nothing
          // may tell that a row was ever gone, neither in the formulas nor in what is tied to
          // cells.
          const all = play(
            layout,
            steps.filter(([who]) => who === 'lee'),
            false,
          )
          // The label stands on both sides of the comparison, so a failure names the case within
          // these loops.
          const what = `${name}, change ${i}, away: ${isAway}`
          expect([what, play(layout, steps, isAway)]).toEqual([what, all])
        }
  },
)

describe('what stands beside a list stays there, once, though others put the list in order', () => {
  const write =
    (...cells: [row: number, col: number, typed: string | number][]) =>
    (book: Workbook) => {
      for (const [r, c, typed] of cells) put(book, book.sheets()[0], [[typed]], r, c)
    }
  // Row 6 is the first free one below the five records. Whoever sorts rows 0 to 5 without having
  // heard of this record leaves it out of his range.
  const add = (name: string) => write([6, 0, name], [6, 1, 7])
  const sortAll = (book: Workbook) => {
    const range = { top: 0, left: 0, bottom: 5, right: 1 }
    sortRange(book, book.sheets()[0], TYPED_VALUES, range, [{ col: 1, desc: true }], true)
  }
  // This replaces the formula in E2, which reads A2:A6, by one that reaches row 7 of the sheet,
  // where `add` puts the new record.
  const count = write([1, 4, '=COUNTIF(A2:A7,D2)'])
  // Row 2, column 4 is an empty cell next to the 'y' of the small summary, so the comment has no
  // content beneath it that could carry it.
  const note = (book: Workbook) => void book.sheets()[0].comments.set('2,4', { id: 'thread' } as any)

  test.each<[string, (book: Workbook) => void, (book: Workbook) => void]>([
    ['a formula that both have widened', count, count],
    ['a formula that one has widened', count, () => undefined],
    ['a word in a new column', write([1, 5, 'new']), () => undefined],
    ['words behind one another', write([1, 5, 'new'], [1, 6, 'newer']), () => undefined],
    ['a comment', note, () => undefined],
  ])('%s', (_name, mine, theirs) => {
    for (const isSorter of [false, true]) {
      const first = new Workbook(new Y.Doc())
      first.ensureSheet('Shop')
      const rows = [
        ['class', 'price'],
        ['x', 5],
        ['y', 4],
        ['x', 9],
        ['y', 1],
        ['z', 6],
      ]
      put(first, first.sheets()[0], rows)
      put(first, first.sheets()[0], [['x', '=COUNTIF(A2:A6,D2)'], ['y']], 1, 3)
      // The third copy never meets the others. It gets what both write beside the list, but no new
      // record and no sort, and so shows how the cells beside the list should look.
      const [me, other, alone] = [1, 5, 9].map(clientID => {
        const book = new Workbook(Object.assign(new Y.Doc(), { clientID }))
        bring(first, book)
        return book
      })
      for (const each of [mine, theirs]) each(alone)
      mine(me)
      theirs(other)
      // The two parts are swapped between the rounds, so that the device with the lower client
      // number adds in one and sorts in the other.
      add('new')(isSorter ? other : me)
      sortAll(isSorter ? me : other)
      bring(other, me)
      bring(me, other)
      // Columns 0 and 1 are the list itself, which differs by the sort. Rows after the sixth are
      // cut off because the new record gives the merged copies one more row than the copy that
      // stayed alone.
      const beside = (book: Workbook) => {
        const [sheet] = book.sheets()
        return [
          typedIn(sheet)
            .map(row => row.slice(2))
            .slice(0, 6),
          [...sheet.comments.keys()],
        ]
      }
      for (const book of [me, other]) expect(beside(book)).toEqual(beside(alone))
    }
  })
})

test('two who begin a record in the same row have both, and a longer list beside stays as it is, also when they undo all', () => {
  const add = (name: string) => (book: Workbook) => put(book, book.sheets()[0], [[name, 7]], 6)
  const sortAll = (book: Workbook) => {
    const [sheet] = book.sheets()
    // By now the device has its own new record in row 6, so the sort takes that in as well. Its 7
    // is the highest number and moves it to the top, right below the header.
    const bottom = typedIn(sheet).findLastIndex(([name]) => name)
    const range = { top: 0, left: 0, bottom, right: 1 }
    sortRange(book, sheet, TYPED_VALUES, range, [{ col: 1, desc: true }], true)
  }
  const ways: [mine: boolean, theirs: boolean][] = [
    [false, false],
    [true, false],
    [false, true],
    [true, true],
  ]
  for (const isSorted of ways) {
    const first = new Workbook(new Y.Doc())
    first.ensureSheet('Shop')
    const names = ['class', 'fig', 'kiwi', 'date', 'plum', 'lime']
    first.ydoc.transact(() => {
      const [sheet] = first.sheets()
      const rows = names.map((name, i) => [name, i ? (i * 3) % 5 : 'price'])
      put(first, sheet, rows)
      // Twelve codes reach from row 0 to row 11, past row 6, where both records begin. If room for
      // the second record were made across the whole sheet, an empty cell would appear among the
      // codes.
      put(
        first,
        sheet,
        Array.from({ length: 12 }, (_, i) => [`code ${i}`]),
        0,
        3,
      )
    }, 'seed')
    const ends = copiesOf(first, [1, 5])
    const line = new Line(ends, () => 1)
    line.disconnect(ends[0])
    for (const [i, { book }] of ends.entries()) {
      add(`new ${i}`)(book)
      // Record and sort become two steps, so undoing everything passes through a state in which
      // the record is there unsorted.
      book.undo.stopCapturing()
      if (isSorted[i]) sortAll(book)
      line.settle()
    }
    line.reconnect(ends[0])
    line.settle()
    const partsOf = (book: Workbook) => {
      const rows = typedIn(book.sheets()[0])
      return { names: rows.flatMap(([name]) => name ?? []), beside: rows.map(row => row[3]) }
    }
    // `first` was not touched after the copies were taken, so it still has the names and codes
    // from before both records.
    const { names: before, beside } = partsOf(first)
    for (const { book } of ends) {
      const now = partsOf(book)
      expect(now.names.toSorted()).toEqual([...before, 'new 0', 'new 1'].toSorted())
      expect(now.beside).toEqual(beside)
    }
    for (const { book } of ends) {
      while (book.undo.undoStack.length) book.undo.undo()
      line.settle()
    }
    for (const { book } of ends) {
      const now = partsOf(book)
      // New names are filtered out first: what is compared is that the old ones are all there and
      // back in their first order, also where both had sorted.
      expect(now.names.filter(name => !String(name).startsWith('new '))).toEqual(before)
      expect(now.beside).toEqual(beside)
    }
  }
})

test.each([
  ['one', ['ann']],
  ['the other', ['lee']],
  ['both', ['ann', 'lee']],
])(
  'of two who begin a record in the same row, %s writing a remark behind an empty column, it is on his own',
  (_who, remarking) => {
    const { book: first } = bookOf([
      ['article', 'price', null, 'remark'],
      ['tea', 2],
      ['soap', 4, null, 'on soap'],
    ])
    // Ann is the one without a connection both times, but she has the lower client number in one
    // round and the higher in the other. The result must not hang on which number wins.
    for (const clientIDs of [
      [1, 5],
      [5, 1],
    ]) {
      const people = copiesOf(first, clientIDs).map((copy, i) => ({ ...copy, name: ['ann', 'lee'][i] }))
      const line = new Line(people, () => 1)
      line.disconnect(people[0])
      for (const { name, book } of people) {
        const [sheet] = book.sheets()
        put(book, sheet, [[name, 7]], 3)
        if (remarking.includes(name)) put(book, sheet, [[`on ${name}`]], 3, 3)
      }
      line.reconnect(people[0])
      line.settle()
      for (const { book } of people) {
        // Which of the two records comes first is left open: both sides are in the order of the
        // names. Column 2 stays null, so a remark counts as belonging to a record only by its row.
        const begun = typedIn(book.sheets()[0]).slice(3)
        const wanted = ['ann', 'lee'].map(name => [
          name,
          7,
          null,
          remarking.includes(name) ? `on ${name}` : null,
        ])
        expect(begun.toSorted()).toEqual(wanted)
      }
    }
  },
)

test.each(['ann', 'lee', 'kim'])(
  'remarks that two write behind an empty column while a third sorts the list are on their articles (without a connection: %s)',
  away => {
    const names = ['tea', 'soap', 'salt', 'rice', 'corn']
    const rows = [['article', 'price'], ...names.map((name, i) => [name, i])]
    const { book: first } = bookOf(rows)
    const people = copiesOf(first, [1, 2, 3]).map((copy, i) => ({ ...copy, name: ['ann', 'lee', 'kim'][i] }))
    const line = new Line(people, () => 1)
    const left = people.find(({ name }) => name === away)!
    line.disconnect(left)
    const [ann, lee, kim] = people.map(({ book }) => book)
    put(ann, ann.sheets()[0], [['on tea']], 1, 3)
    put(lee, lee.sheets()[0], [['on salt']], 3, 3)
    const list = { top: 1, left: 0, bottom: 5, right: 1 }
    // The range ends at column 1 and does not take in the remarks in column 3. Sorted by name,
    // 'tea' goes from row 1 to row 5 while 'salt' stays in row 3, so one remark has to move and
    // the other must not. That also gives the order in which they are expected.
    sortRange(kim, kim.sheets()[0], TYPED_VALUES, list, [{ col: 0, desc: false }], false)
    line.reconnect(left)
    line.settle()
    for (const { book } of people) {
      const remarks = typedIn(book.sheets()[0]).flatMap(row => (row[3] ? [[row[0], row[3]]] : []))
      expect(remarks).toEqual([
        ['salt', 'on salt'],
        ['tea', 'on tea'],
      ])
    }
  },
)

test.each([
  { gaps: [4], what: 'a word for each article' },
  { gaps: [2, 4, 5], what: 'a word for some, and one for each' },
  { gaps: [0, 1, 2, 3, 4, 5, 6, 7], what: 'a formula' },
])(
  'a column that one begins while another sorts stays with its articles, of which $gaps.length have nothing in the last one: $what',
  ({ gaps, what }) => {
    const names = [...'hcaebgfd']
    const ticked = names.map((name, i) => [name, i, gaps.includes(i) ? null : 'seen'])
    // Words belong to an article and are looked up by its name below. In the second case every
    // third article, from the first on, has nothing in the nearer of the two new columns, so there
    // a record is joined to its last word only across a gap.
    const news = names.map((name, i) => {
      if (what === 'a formula') return [`=B${i + 2}*2`]
      return what.includes('some') ? [i % 3 ? `note ${name}` : null, `of ${name}`] : [`of ${name}`]
    })
    // A word goes with its article, but a formula is expected to read the row in which it stands
    // after the sort. 'a' was third and had =B4*2; as the first record it must have =B2*2.
    const wanted = names.toSorted().map((name, r) => {
      const i = names.indexOf(name)
      return [name, ...(what === 'a formula' ? [`=B${r + 2}*2`] : news[i])]
    })
    for (const away of [0, 1])
      for (const elsewhere of [[], [['a note']]]) {
        const { book: first, sheet } = bookOf([['name', 'number', 'ticked'], ...ticked])
        put(first, sheet, elsewhere, 12, 3)
        const people = copiesOf(first, [1, 2])
        const [{ book: ann }, { book: lee }] = people
        const line = new Line(people, () => 1)
        line.disconnect(people[away])
        const list = { top: 1, left: 0, bottom: names.length, right: 2 }
        sortRange(ann, ann.sheets()[0], TYPED_VALUES, list, [{ col: 0 }], false)
        put(lee, lee.sheets()[0], news, 1, 3)
        line.reconnect(people[away])
        line.settle()
        for (const { book } of people) {
          const records = typedIn(book.sheets()[0]).slice(1, names.length + 1)
          expect([away, records.map(([name, , , ...own]) => [name, ...own])]).toEqual([away, wanted])
        }
      }
  },
)

const COLUMN_ACTS = {
  sort: (book: Workbook) => {
    // The range reaches to the last used column, so a column filled before the sort is sorted
    // along, and one filled later or elsewhere is not. It ends at row 5 in any case: after an
    // insert, the sixth record stays below it.
    const range = { top: 1, left: 0, bottom: 5, right: book.sheets()[0].usedEnd().col }
    sortRange(book, book.sheets()[0], TYPED_VALUES, range, [{ col: 0 }], false)
  },
  fill: (book: Workbook) => {
    const [sheet] = book.sheets()
    const formulas = typedIn(sheet).map((_, r) => [r ? `=B${r + 1}+1` : 'more'])
    put(book, sheet, formulas, 0, 2)
  },
  remove: (book: Workbook, at: number) => shiftCells(book, book.sheets()[0], 'rows', at, -1),
  insert: (book: Workbook, at: number) => {
    shiftCells(book, book.sheets()[0], 'rows', at, 1)
    put(book, book.sheets()[0], [['new', 9]], at)
  },
}
type ColumnAct = keyof typeof COLUMN_ACTS

/**
 * Both tests below take copies of this one book, so it must not be changed itself.
 */
const { book: LETTERS } = bookOf([['name', 'number'], ...[...'dbeac'].map((name, i) => [name, i])])

test.each<[ColumnAct[], ColumnAct[]]>(
  (['remove', 'insert'] as const).flatMap((act): [ColumnAct[], ColumnAct[]][] => [
    [['sort'], ['fill', act]],
    [['sort'], [act, 'fill']],
    [['sort', 'fill'], [act]],
    [['fill', 'sort'], [act]],
    [['fill'], ['sort', act]],
    [['fill'], [act, 'sort']],
  ]),
)('each formula of a new column reads its own record where one does %j while another does %j', (...acts) => {
  for (const away of [0, 1, null])
    for (const at of [1, 3, 5]) {
      const people = copiesOf(LETTERS, [1, 2])
      const line = new Line(people, () => 2)
      if (away !== null) line.disconnect(people[away])
      // Both do all their acts before anything is settled, also in the round in which nobody is
      // disconnected.
      for (const [i, { book }] of people.entries()) for (const act of acts[i]) COLUMN_ACTS[act](book, at)
      if (away !== null) line.reconnect(people[away])
      line.settle()
      for (const { book } of people) {
        // After the header is taken off, record `i` stands in row `i + 2` of a formula. A formula
        // that reads any other row counts as wrong, and so does a missing one, except at the new
        // record.
        const [, ...records] = typedIn(book.sheets()[0])
        // Who filled the column may not have known the new record.
        const wrong = records.filter(([name, , f], i) => f !== `=B${i + 2}+1` && !(name === 'new' && !f))
        expect([away, at, records.length, wrong]).toEqual([
          away,
          at,
          acts.flat().includes('insert') ? 6 : 4,
          [],
        ])
      }
    }
})

test.each([
  { at: 1, whose: 'lee' },
  { at: 3, whose: 'lee' },
  { at: 5, whose: 'lee' },
  { at: 3, whose: 'ann' },
  { at: 5, whose: 'ann' },
])(
  "each formula of $whose's new column reads its own record once row $at comes back to the list, which was sorted meanwhile",
  ({ at, whose }) => {
    const people = copiesOf(LETTERS, [1, 2])
    const [{ book: ann }, { book: lee }] = people
    const line = new Line(people, () => 2)
    if (whose === 'ann') COLUMN_ACTS.fill(ann)
    // The column and the deleted row have to be separate steps: the undo below should bring back
    // the row and leave the column filled.
    ann.undo.stopCapturing()
    COLUMN_ACTS.remove(ann, at)
    COLUMN_ACTS.sort(lee)
    if (whose === 'lee') COLUMN_ACTS.fill(lee)
    line.settle()
    ann.undo.undo()
    line.settle()
    for (const { book } of people) {
      const [, ...records] = typedIn(book.sheets()[0])
      expect(records.map(([name]) => name)).toEqual([...'abcde'])
      // Lee had not seen the record when he filled his.
      expect(records.filter(([, , f], i) => f && f !== `=B${i + 2}+1`)).toEqual([])
    }
  },
)

test.each([1, 3, 5])(
  'row %i of a table comes back whole beside another one, which was sorted meanwhile',
  at => {
    const rows = [...'dbeac'].map((name, i) => [name, i, `=D${i + 2}*2`, i * 10])
    const { book: first, sheet } = bookOf([['name', 'number', 'double', 'price'], ...rows])
    // Two tables stand side by side without a gap, columns 0 and 1, and columns 2 and 3. The
    // deleted row crosses both, but Lee sorts only the left one. So the right half has to return
    // to its old place while the left one is in another order by then.
    for (const [left, right] of [
      [0, 1],
      [2, 3],
    ])
      createTable(first, sheet, { top: 0, left, bottom: 5, right }, true)
    const people = copiesOf(first, [1, 2])
    const [{ book: ann }, { book: lee }] = people
    const line = new Line(people, () => 2)
    COLUMN_ACTS.remove(ann, at)
    const range = { top: 1, left: 0, bottom: 5, right: 1 }
    sortRange(lee, lee.sheets()[0], TYPED_VALUES, range, [{ col: 0 }], false)
    line.settle()
    ann.undo.undo()
    line.settle()
    for (const { book } of people) {
      const [, ...records] = typedIn(book.sheets()[0])
      expect(records.map(([, , f]) => f)).toEqual([2, 3, 4, 5, 6].map(r => `=D${r}*2`))
      expect(records.map(([, , , price]) => price)).toEqual([0, 10, 20, 30, 40])
    }
  },
)

test('two who delete a row each, one of them in the sorted list, leave no empty one in it nor beside it', () => {
  // The numbers are 3, 2, 1, 0, 5, 4, so Ann's sort puts the names in the order 3, 2, 1, 0, 5, 4.
  // The codes in column 3 are not sorted along: when she then deletes row 0, 'name 3' goes
  // together with 'code 0'.
  const rows = Array.from({ length: 6 }, (_, i) => [`name ${i}`, (i * 5 + 3) % 6, null, `code ${i}`])
  for (let own = 0; own < rows.length; own++)
    for (let other = 0; other < rows.length; other++) {
      const { book: first } = bookOf(rows)
      const told: unknown[] = []
      const [ann, lee] = copiesOf(first, [1, 5])
      for (const { book } of [ann, lee])
        book.onOverruled = cells => told.push(...cells.map(({ record }) => record.v))
      const line = new Line([ann, lee], () => 1)
      const partsOf = ({ book }: typeof ann) => {
        const now = typedIn(book.sheets()[0])
        const [names, codes] = [0, 3].map(c => now.map(row => row[c] ?? null))
        // Only empty cells at the end are cut off. One between the names or codes stays as null
        // and makes the comparisons below fail, which is how an empty row left behind is noticed.
        return [names, codes].map(all => all.slice(0, all.findLastIndex(Boolean) + 1))
      }
      line.disconnect(lee)
      const range = { top: 0, left: 0, bottom: 5, right: 1 }
      sortRange(ann.book, ann.book.sheets()[0], TYPED_VALUES, range, [{ col: 1, desc: false }], false)
      const gone = partsOf(ann)[0][own]
      ann.book.undo.stopCapturing()
      shiftCells(ann.book, ann.book.sheets()[0], 'rows', own, -1)
      const written = rows.findIndex(([name]) => name === gone)
      // Lee writes into the record that Ann has deleted, found at the row that it still has on his
      // unsorted copy. Where that is the very row he deletes himself, he writes nothing, and
      // nothing should be told. Otherwise 'new' is lost with the record and has to be told exactly
      // once on both devices together.
      if (written !== other) put(lee.book, lee.book.sheets()[0], [['new']], written, 1)
      lee.book.undo.stopCapturing()
      shiftCells(lee.book, lee.book.sheets()[0], 'rows', other, -1)
      line.reconnect(lee)
      line.settle()

      const what = `rows ${own} and ${other}`
      const left = (all: unknown[], deleted: unknown[]) => all.filter(word => !deleted.includes(word))
      const [names, codes] = partsOf(ann)
      expect([what, partsOf(lee)]).toEqual([what, [names, codes]])
      expect([what, codes]).toEqual([
        what,
        left(
          rows.map(row => row[3]),
          [`code ${own}`, `code ${other}`],
        ),
      ])
      const deleted = [gone, `name ${other}`]
      expect([what, names.toSorted()]).toEqual([
        what,
        left(
          rows.map(row => row[0]),
          deleted,
        ),
      ])
      expect([what, told]).toEqual([what, written === other ? [] : ['new']])

      // One step each takes back just the deletions, as sort and word were closed off before.
      // Every name and code must then be there once again; their order is not compared with the
      // first one, but must be the same on both devices.
      for (const { book } of [lee, ann]) {
        book.undo.undo()
        line.settle()
      }
      const words = partsOf(ann).map(all => all.filter(Boolean).toSorted())
      expect([what, words]).toEqual([what, [0, 3].map(c => rows.map(row => row[c]))])
      expect(partsOf(lee)).toEqual(partsOf(ann))
    }
})

test.each<[string, number | null, boolean]>([
  ['nothing stands beside the list', null, false],
  ['a note went with the row of one', 1, true],
  ['a note went with the row of the other', 3, false],
])('a record that two delete, one of them behind his sort, comes back once: %s', (_what, noted, isTwo) => {
  // Ann has a lower client number than Lee in one round and a higher one in the other.
  for (const client of [1, 9]) {
    const rows = Array.from({ length: 5 }, (_, i) => [`name ${i}`, null, i === noted ? 'note' : null])
    const { book: first } = bookOf(rows)
    const devices = copiesOf(first, [client, 5])
    const line = new Line(devices, () => 1)
    const [ann, lee] = devices.map(({ book }) => book)
    const list = { top: 0, left: 0, bottom: 4, right: 0 }
    sortRange(ann, ann.sheets()[0], TYPED_VALUES, list, [{ col: 0, desc: true }], false)
    shiftCells(lee, lee.sheets()[0], 'rows', 1, -1)
    ann.undo.stopCapturing()
    // Sorted downwards, 'name 1' stands in row 3 of Ann's copy and in row 1 of Lee's, so both
    // delete the same record. The note is not sorted along: in row 3 it goes with Ann's deletion,
    // in row 1 with Lee's.
    shiftCells(ann, ann.sheets()[0], 'rows', 3, -1)
    line.settle()
    for (const book of [lee, ann]) {
      book.undo.undo()
      line.settle()
    }
    for (const book of [ann, lee]) {
      const cells = typedIn(book.sheets()[0])
      // A note that stood beside another record keeps the row that it had.
      const names = ['name 4', 'name 3', 'name 2', ...(isTwo ? [null] : []), 'name 1', 'name 0']
      expect(cells.map(([name]) => name)).toEqual(names)
      expect(cells.flat().filter(v => v === 'note').length).toBe(noted === null ? 0 : 1)
    }
  }
})
