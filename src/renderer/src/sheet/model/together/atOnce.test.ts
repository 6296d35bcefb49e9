// What one person makes while another moves rows, renames a sheet or merges cells: both stand in the end, each in its place.

import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../../lib/testing/line'
import { bookOf, put, TYPED_VALUES, typedIn } from '../../testing/books'
import { sortRange } from '../../testing/lists'
import { rangeName } from '../address'
import { joinLists } from '../lists/newRecords'
import { createTable } from '../lists/tableEdits'
import { renameSheet, shiftCells } from '../positions'
import { addMessage } from '../threads'
import { setPropStep } from '../undo/propSteps'
import { type Sheet, Workbook } from '../workbook'
import { watchMetRecords } from './metRecords'

/**
 * The prices fall from row to row, so an ascending sort by column 2 turns the list round: salt
 * with 1 goes from row 2 to row 0, tea with 5 the other way.
 */
const GOODS = [
  ['tea', 'drink', 5],
  ['soap', 'house', 3],
  ['salt', 'food', 1],
]

/**
 * Each person has a workbook and sheet objects of his own, so an act works on the two that it is
 * given and not on those of the test around it. What it returns is ignored.
 */
type Act = (book: Workbook, goods: Sheet) => unknown

const inRow = (row: number, left = 0, right = 1) => ({ top: row, left, bottom: row, right })
const sort: Act = (book, goods) =>
  sortRange(book, goods, TYPED_VALUES, { top: 0, left: 0, bottom: 2, right: 2 }, [{ col: 2 }], false)
/**
 * The sign of the last number tells the direction: 1 puts a row in above row 0, -1 takes row 0
 * out. What stood in row 2 is then in row 3 or in row 1.
 */
const insert: Act = (book, goods) => shiftCells(book, goods, 'rows', 0, 1)
const remove: Act = (book, goods) => shiftCells(book, goods, 'rows', 0, -1)

/** Both act without having heard of each other; `away` says that the first had no connection. */
function open(away: boolean, rows: Parameters<typeof bookOf>[0] = GOODS, ids = [1, 2]) {
  const { book, sheet } = bookOf(rows)
  // A second sheet whose formulas point to the first, so that tests can see whether references
  // from elsewhere follow a move or a new name.
  const sums = book.sheet(book.addSheet('Sums'))!
  put(book, sums, [['=SUM(Sheet1!C1:C3)', '=Sheet1!C3']])
  book.undo.clear()
  // Both start from the same encoded state, so the cells they share are the same Yjs items on both
  // sides. It is applied before the workbooks are made, so that undoing everything later ends at
  // this state.
  const state = Y.encodeStateAsUpdate(book.ydoc)
  const people = ids.map(clientID => {
    // Yjs draws client ids at random, and they decide between writes made at once: of two that
    // replace the same entry of a map, that of the higher id counts. With fixed ids a test takes
    // the same course each time, and swapping them lets the other side win.
    const ydoc = Object.assign(new Y.Doc(), { clientID })
    Y.applyUpdate(ydoc, state)
    const person = { ydoc, book: new Workbook(ydoc) }
    watchMetRecords(person.book, TYPED_VALUES)
    return person
  })
  const line = new Line(people, () => 1)
  const [one, other] = people.map(person => person.book)
  // The acts run one straight after the other with no tick of the line between them, so the second
  // is made in ignorance of the first even where nobody is disconnected. With `away`, cutting off
  // the first person is enough, as there are just two.
  const meet = (first: Act, second: Act) => {
    if (away) line.disconnect(people[0])
    first(one, one.sheet(sheet.id)!)
    second(other, other.sheet(sheet.id)!)
    if (away) line.reconnect(people[0])
    line.settle()
  }
  // Requires that both devices show the same before it gives back the view of the first. Each
  // expectation built on it thus also checks that the two have come to agree. Sheets are looked up
  // by id at each call, as an undo or a change from the other may have come between.
  const seen = <T>(look: (book: Workbook, goods: Sheet) => T): T => {
    const [here, there] = [one, other].map(each => look(each, each.sheet(sheet.id)!))
    expect(here).toEqual(there)
    return here
  }
  return { one, other, line, meet, seen }
}

/**
 * The number is the row where the record from row 2 ends up: 0 after the sort, 3 after the
 * insertion, 1 after the deletion.
 */
const MOVES: [string, Act, number][] = [
  ['sorts the list', sort, 0],
  ['inserts a row', insert, 3],
  ['deletes a row', remove, 1],
]

test.each(MOVES.flatMap(move => [false, true].map(away => [...move, away] as const)))(
  'what is tied to a record stays with it when somebody else %s meanwhile',
  (_how, move, row, away) => {
    const { one, line, meet, seen } = open(away)
    // Both ties belong to the record in row 2: a comment at the key `2,0`, which is row and
    // column, and a merge of A3:B3.
    const tie: Act = (book, goods) => {
      addMessage(goods, '2,0', { author: '', text: 'too dear?', at: 1 }, 'first')
      book.merge(goods, inRow(2))
    }
    meet(tie, move)
    const tied = (_: Workbook, goods: Sheet) => [[...goods.comments.keys()], goods.mergeList().map(rangeName)]
    expect(seen(tied)).toEqual([[`${row},0`], [rangeName(inRow(row))]])
    // One undo has to take back the comment and the merge together, and to find them in the row to
    // which the other person has moved them.
    one.undo.undo()
    line.settle()
    expect(seen(tied)).toEqual([[], []])
  },
)

test.each([false, true])(
  'a cell that one empties and another colours is empty and coloured (away: %s)',
  away => {
    const empty: Act = (book, goods) => book.setCell(goods, 1, 2, null)
    const colour: Act = (book, goods) => book.styleCells(goods, inRow(1, 2, 2), { fill: '#ff0000' })
    // Whoever acts first has client id 1 and is the one cut off when `away` is set. Running both
    // orders therefore lets each kind of change be the one that Yjs would prefer and the one that
    // it would drop.
    for (const [first, second] of [
      [empty, colour],
      [colour, empty],
    ]) {
      const { one, line, meet, seen } = open(away)
      const cell = (_: Workbook, goods: Sheet) => goods.cell(1, 2)
      meet(first, second)
      expect(seen(cell)).toEqual({ s: { fill: '#ff0000' } })
      one.undo.undo()
      line.settle()
      // Taking back the emptying returns the price 3 but keeps the colour, which is the other's.
      // Taking back the colour leaves neither value nor style, and such a cell is gone altogether
      // rather than an empty record.
      expect(seen(cell)).toEqual(first === empty ? { v: 3, s: { fill: '#ff0000' } } : undefined)
    }
  },
)

test.each([
  [1, 2],
  [2, 1],
])(
  'a word that one types below the list while another colours free cells there stands once (%i, %i)',
  (...ids) => {
    const type: Act = (book, goods) => book.setCell(goods, 3, 0, { v: 'rice' })
    const colour: Act = (book, goods) => book.styleCells(goods, inRow(3, 0, 0), { fill: '#ff0000' })
    for (const [first, second] of [
      [type, colour],
      [colour, type],
    ]) {
      const { meet, seen } = open(true, GOODS, ids)
      meet(first, second)
      // Row 3 is the first free row under the three records. That the used cells end there shows
      // that the colouring has not been taken for a second record, which would have pushed the
      // word or a copy of it into row 4.
      const below = (_: Workbook, goods: Sheet) => [goods.cell(3, 0), goods.usedEnd().row]
      expect(seen(below)).toEqual([{ v: 'rice', s: { fill: '#ff0000' } }, 3])
    }
  },
)

test('a cell that one empties stays empty when another has made it bold meanwhile and taken that back', () => {
  const empty: Act = (book, goods) => book.setCell(goods, 1, 2, null)
  // Two writes that leave the cell looking as it did before, with its price. They must not count
  // as a wish to keep that price against the one who has emptied it.
  const embolden: Act = (book, goods) => {
    for (const b of [true, undefined]) book.styleCells(goods, inRow(1, 2, 2), { b })
  }
  for (const [first, second] of [
    [empty, embolden],
    [embolden, empty],
  ]) {
    const { meet, seen } = open(true)
    meet(first, second)
    expect(seen((_, goods) => goods.cell(1, 2))).toBeUndefined()
  }
})

test.each([false, true])('formulas find a sheet that is renamed while they change (away: %s)', away => {
  // The undo further down must be that of whoever renamed, who is `one` in the first round and
  // `other` in the second. It gives back the old name alone: the rows stay shifted, so C1:C3 still
  // reads C2:C4.
  const rename: Act = (book, goods) => renameSheet(book, goods, 'Goods')
  for (const [first, second] of [
    [rename, insert],
    [insert, rename],
  ]) {
    const { one, other, line, meet, seen } = open(away)
    const sums = (book: Workbook) => typedIn(book.sheetByName('Sums')!)
    meet(first, second)
    expect(seen(sums)).toEqual([['=SUM(Goods!C2:C4)', '=Goods!C4']])
    const renaming = first === rename ? one : other
    renaming.undo.undo()
    line.settle()
    expect(seen(sums)).toEqual([['=SUM(Sheet1!C2:C4)', '=Sheet1!C4']])
  }
})

test('a deleted sheet that comes back names the cells where they are by then', () => {
  const { one, line, meet, seen } = open(false)
  // The formulas are deleted while they still say C1:C3, and the row is put in while the first
  // person has no such sheet any more. The undo must therefore bring them back shifted to C2:C4
  // instead of as they were deleted.
  meet(book => book.removeSheet(book.sheetByName('Sums')!.id), insert)
  one.undo.undo()
  line.settle()
  expect(seen(book => typedIn(book.sheetByName('Sums')!))).toEqual([['=SUM(Sheet1!C2:C4)', '=Sheet1!C4']])
})

test.each([false, true])(
  'what is written in cells that somebody else merges can be seen (away: %s)',
  away => {
    const { meet, seen } = open(away)
    // In a merged A3:B3 the text in B3 would be covered. The merge gives way to it, which is why
    // the list of merges is empty in the end.
    meet(
      (book, goods) => book.setCell(goods, 2, 1, { v: 'spice' }),
      (book, goods) => book.merge(goods, inRow(2)),
    )
    expect(seen((_, goods) => [goods.cell(2, 1)?.v, goods.mergeList()])).toEqual(['spice', []])
  },
)

test.each([false, true])('two who add rules, names and heights at once keep both (away: %s)', away => {
  const { one, line, meet, seen } = open(away)
  // Each act writes a whole value from what its own device knows: a list with one rule, one object
  // for row 1, and the names with one more. If the later write simply replaced the earlier, one
  // person's part would be lost, so they have to be joined piece by piece.
  const add =
    (name: string, height: object): Act =>
    (book, goods) => {
      const rule = { id: name, kind: 'cell', op: 'gt', a: '1', range: inRow(1), style: {} } as const
      book.setSheet(goods.id, { cond: [rule] })
      goods.rows.set('1', height)
      setPropStep(book, 'names', { ...book.prop('names'), [name]: { ref: 'Sheet1!$A$1' } })
    }
  meet(add('mine', { h: 40 }), add('yours', { hidden: true }))
  const added = (book: Workbook, goods: Sheet) => [
    goods
      .field('cond')
      ?.map(({ id }) => id)
      .sort(),
    Object.keys(book.prop('names') ?? {}).sort(),
    goods.rows.get('1'),
  ]
  expect(seen(added)).toEqual([['mine', 'yours'], ['mine', 'yours'], { h: 40, hidden: true }])
  // The act may have left more than one undo step, so all are taken back. What remains must be
  // exactly the other's part, down to the single property `hidden` of the row that both have
  // changed.
  while (one.undo.canUndo()) one.undo.undo()
  line.settle()
  expect(seen(added)).toEqual([['yours'], ['yours'], { hidden: true }])
})

/**
 * For sheets that have a row of headings above the goods: rows 0 to 3 are A1:C4, and the next
 * record belongs in row 4.
 */
const LIST = { top: 0, left: 0, bottom: 3, right: 2 }
const filter: Act = (book, goods) => book.setSheet(goods.id, { filter: { range: LIST, criteria: {} } })
const tabulate: Act = (book, goods) => createTable(book, goods, LIST, true)
/**
 * Goes to E1, beside the list and outside its columns, so that it neither joins the list nor
 * stands in the way of a new record.
 */
const total =
  (formula: string): Act =>
  (book, goods) =>
    put(book, goods, [[formula]], 0, 4)
/**
 * Takes row 4, the very row in which `addRecord` puts its record. Both have to survive: the record
 * is expected in row 4, and the sum, now under it, reaches to C5.
 */
const totalUnder: Act = (book, goods) => put(book, goods, [['all', null, '=SUM(C2:C4)']], 4)
/**
 * Record and joining travel as one change. On this device `joinLists` can extend just the lists
 * known here, so one that the other makes at the same moment has to be extended when the two
 * changes meet.
 */
const addRecord: Act = (book, goods) =>
  book.transact(() => {
    put(book, goods, [['milk', 'drink', 7]], 4)
    joinLists(book, goods, TYPED_VALUES, { ...inRow(4), right: 2 })
  })

// The last column lists what `reach` finds, in its order: ranges of tables, range of the filter,
// then formulas. A table gives A1:C5 twice because it brings a filter with it. The sum of C2:C3
// leaves out the third record from the start, so it is no total of the list and must not grow.
test.each<[string, Act | null, Act, unknown[]]>([
  ['table', null, tabulate, ['A1:C5', 'A1:C5']],
  ['filter', null, filter, ['A1:C5']],
  ['total under the list', null, totalUnder, ['=SUM(C2:C5)']],
  ['sum by kind', null, total('=SUMIF(B2:B4,"drink",C2:C4)'), ['=SUMIF(B2:B5,"drink",C2:C5)']],
  ['total of a filtered list', filter, total('=SUM(C2:C4)'), ['A1:C5', '=SUM(C2:C5)']],
  ['total of a table', tabulate, total('=SUM(C2:C4)'), ['A1:C5', 'A1:C5', '=SUM(C2:C5)']],
  ['sum of some records', null, total('=SUM(C2:C3)'), ['=SUM(C2:C3)']],
])(
  'a record that one adds while another makes a %s is in it, until he takes that back',
  (_what, before, make, made) => {
    for (const away of [false, true])
      for (const isMakerFirst of [true, false]) {
        const { one, other, line, meet, seen } = open(away, [['what', 'kind', 'price'], ...GOODS])
        // The list that is there beforehand is known to both, and its undo step is dropped, so the
        // undo at the end takes back what `make` did and nothing earlier.
        if (before) {
          before(one, one.sheets()[0])
          one.undo.clear()
          line.settle()
        }
        const reach = (_: Workbook, goods: Sheet) => [
          ...[...goods.tables.values()].map(({ range }) => rangeName(range)),
          ...[goods.field('filter')?.range].flatMap(range => (range ? [rangeName(range)] : [])),
          ...[...goods.cells.values()].flatMap(({ f }) => f ?? []),
        ]
        meet(...((isMakerFirst ? [make, addRecord] : [addRecord, make]) as [Act, Act]))
        // Stands on both sides of each comparison, so that a failure shows in which round of the
        // loops it happened.
        const how = [away, isMakerFirst]
        expect([how, seen(reach)]).toEqual([how, made])
        expect([how, seen((_, goods) => typedIn(goods)[4].slice(0, 3))]).toEqual([how, ['milk', 'drink', 7]])
        const maker = isMakerFirst ? one : other
        maker.undo.undo()
        line.settle()
        // Without an earlier list nothing is left after the undo. With one, just the formula at
        // the end of `made` goes, and the list keeps the range A1:C5 with the other's record in
        // it.
        expect([how, seen(reach)]).toEqual([how, before ? made.slice(0, -1) : []])
      }
  },
)

test.each([false, true])(
  'of two who add a record to a table at once, one takes his back: the other’s is still in it and in its totals (away: %s)',
  away => {
    for (const undoer of [0, 1]) {
      const { one, other, line, meet, seen } = open(away, [['what', 'kind', 'price'], ...GOODS])
      tabulate(one, one.sheets()[0])
      total('=SUM(C2:C4)')(one, one.sheets()[0])
      one.undo.clear()
      line.settle()
      const add =
        (name: string): Act =>
        (book, goods) =>
          book.transact(() => {
            put(book, goods, [[name, 'drink', 7]], 4)
            joinLists(book, goods, TYPED_VALUES, { ...inRow(4), right: 2 })
          })
      meet(add('milk'), add('water'))
      const reach = (_: Workbook, goods: Sheet) => {
        const names = typedIn(goods).map(([name]) => name)
        const [{ range }] = [...goods.tables.values()]
        // The formula counts rows from 1 and `findLastIndex` from 0. With the last name at index
        // 5, the sum must reach row 6 or further, and the table, whose `bottom` counts from 0,
        // must reach 5 or further. A range that is longer than needed passes too.
        const sum = /C2:C(\d+)/.exec(goods.cell(0, 4)!.f!)![1]
        return [
          names.filter(name => name === 'milk' || name === 'water').join(),
          range.bottom > names.findLastIndex(name => name) - 1,
          Number(sum) > names.findLastIndex(name => name),
        ]
      }
      const how = [away, undoer]
      // A comma between the names means that both records are there; which of them comes first is
      // left open.
      expect([how, seen(reach)]).toEqual([how, [expect.stringMatching(/,/), true, true]])
      const mine = [one, other][undoer]
      mine.undo.undo()
      line.settle()
      expect([how, seen(reach)]).toEqual([how, [undoer ? 'milk' : 'water', true, true]])
    }
  },
)

test('a sum of the first records stays one while somebody else puts a record in under them', () => {
  const { one, line, meet, seen } = open(false, [['what', 'kind', 'price'], ...GOODS])
  tabulate(one, one.sheets()[0])
  line.settle()
  // The new row goes in at index 3, directly below C3 where the sum ends and above the third
  // record. A record there touches the summed cells but is not one of the first two.
  const putIn: Act = (book, goods) => {
    shiftCells(book, goods, 'rows', 3, 1)
    put(book, goods, [['milk', 'drink', 7]], 3)
  }
  meet(total('=SUM(C2:C3)'), putIn)
  expect(seen((_, goods) => goods.cell(0, 4)?.f)).toBe('=SUM(C2:C3)')
})

test('a word that one has taken back stands when the other types it there again', () => {
  const { one, other, line, seen } = open(false)
  const type: Act = (book, goods) => book.setCell(goods, 3, 0, { v: 'rice' })
  // Lets the line run for some ticks after each step. Unlike in `meet`, the second person types
  // after the word has come and gone, so his is a new word and not one to be taken back with the
  // first.
  const hear = () => {
    for (let ticks = 0; ticks < 6; ticks++) line.tick()
  }
  type(one, one.sheets()[0])
  hear()
  one.undo.undo()
  hear()
  type(other, other.sheets()[0])
  line.settle()
  expect(seen((_, goods) => goods.cell(3, 0)?.v)).toBe('rice')
})

test('sheets and tables that two make at once have names of their own', () => {
  const { meet, seen } = open(false)
  // Both ask for the same sheet name and make tables on the same cells of Sheet1. One of the two
  // new sheets must become Sheet4. Four tables are made but three remain, as the two on Sheet1
  // cover the same range.
  const make: Act = (book, goods) => {
    createTable(book, goods, { top: 0, left: 0, bottom: 2, right: 2 }, false, 'green')
    const sheet = book.sheet(book.addSheet('Sheet3'))!
    createTable(book, sheet, inRow(1), false, 'green')
  }
  meet(make, make)
  const names = (book: Workbook) => [
    book
      .sheets()
      .map(({ name }) => name)
      .sort(),
    book
      .sheets()
      .flatMap(sheet => [...(sheet.peek('tables')?.values() ?? [])].map(({ name }) => name))
      .sort(),
  ]
  expect(seen(names)).toEqual([
    ['Sheet1', 'Sheet3', 'Sheet4', 'Sums'],
    ['Table1', 'Table2', 'Table3'],
  ])
})

test.each([false, true])(
  'a name typed as a reference stays in its own record when somebody begins another in that row; the rate of all rows is in both',
  away => {
    // Columns A and C both hold fixed references, but only C has the same one in all rows, the
    // free rows 3 and 4 included. So `=$H$3` belongs to each record that is begun there, while
    // `=$H$1` in column A is something that one person entered for his own record.
    const rota = [
      ['=$H$1', 'day', '=$H$3', null, null, null, null, 'Ali'],
      ['=$H$2', 'day', '=$H$3', null, null, null, null, 'Omar'],
      ['=$H$1', 'night', '=$H$3', null, null, null, null, 12],
      [null, null, '=$H$3'],
      [null, null, '=$H$3'],
    ]
    const { meet, seen } = open(away, rota)
    meet(
      (book, goods) => book.setCell(goods, 3, 0, { f: '=$H$1' }),
      (book, goods) => book.setCell(goods, 3, 1, { v: 'evening' }),
    )
    const records = seen((_book, goods) =>
      typedIn(goods)
        .slice(3, 5)
        .map(row => row.slice(0, 3)),
    )
    // Sorted, because either record may have got the upper row.
    expect(records.map(row => row.join()).sort()).toEqual([',evening,=$H$3', '=$H$1,,=$H$3'])
  },
)

test.each([
  [false, '=[@price]*2'],
  [true, '=[@price]*2'],
  [false, '=C2*2'],
  [true, '=C2*2'],
])(
  'two who begin a record in one row both have the formula that one of them has just given to all rows (away: %s, %s)',
  (away, formula) => {
    for (const isGiverFirst of [true, false]) {
      const rows = [['what', 'kind', 'price'], ...GOODS, [], []]
      const { one, line, meet, seen } = open(away, rows)
      createTable(one, one.sheets()[0], { top: 0, left: 0, bottom: 5, right: 3 }, true)
      line.settle()
      const give: Act = (book, goods) => {
        const column = [1, 2, 3, 4, 5].map(r => [formula.replace('C2', `C${r + 1}`)])
        put(book, goods, column, 1, 3)
        put(book, goods, [['milk', 'drink', 7]], 4)
      }
      const begin: Act = (book, goods) => put(book, goods, [['rice', 'food', 2]], 4)
      meet(...((isGiverFirst ? [give, begin] : [begin, give]) as [Act, Act]))
      // Turns each row's own reference back into C2, so that all rows can be compared with one
      // formula: the fourth, milk or rice, has C5 and reads as C2. Six rows are expected where the
      // table had five, since the two records begun in one row need two and a free one remains.
      const records = seen((_, goods) =>
        typedIn(goods)
          .slice(1, 7)
          .map((row, i) => [row[0], String(row[3]).replace(`C${i + 2}`, 'C2')].join(' ')),
      )
      const names = ['tea', 'soap', 'salt', 'milk', 'rice', '']
      expect([isGiverFirst, ...records.sort()]).toEqual([
        isGiverFirst,
        ...names.map(name => `${name} ${formula}`).sort(),
      ])
    }
  },
)

test.each([
  [false, false],
  [false, true],
  [true, false],
  [true, true],
])(
  'a word stands with the formula of its column though somebody has deleted its free row meanwhile (away: %s, after moving rows: %s)',
  (away, isMoved) => {
    const rows = [
      ...GOODS.map((row, r) => [...row, `=C${r + 1}*2`]),
      [null, null, null, '=C4*2'],
      [null, null, null, '=C5*2'],
      ['end'],
    ]
    for (const isDeleterFirst of [true, false]) {
      const { meet, seen } = open(away, rows)
      const drop: Act = (book, goods) => shiftCells(book, goods, 'rows', 3, -1)
      // Types in the same free row either way: index 3, or index 4 once a row has been put in at
      // the top.
      const begin: Act = (book, goods) => {
        if (isMoved) shiftCells(book, goods, 'rows', 0, 1)
        put(book, goods, [['milk']], isMoved ? 4 : 3)
      }
      meet(...((isDeleterFirst ? [drop, begin] : [begin, drop]) as [Act, Act]))
      const records = seen((_, goods) => typedIn(goods).slice(isMoved ? 1 : 0))
      const r = isMoved ? 5 : 4
      // The word gets a row of its own again where the deleted one was, with `=C4*2`, or `=C5*2`
      // after the insertion. The second free row follows with the next number, so the deletion
      // costs no formula.
      expect([isDeleterFirst, ...records.slice(3).map(row => row.join())]).toEqual([
        isDeleterFirst,
        `milk,,,=C${r}*2`,
        `,,,=C${r + 1}*2`,
        expect.stringMatching(/^end/),
      ])
    }
  },
)

test.each(
  [
    {
      way: 'inserts',
      count: 1,
      rows: [
        ['rice', null, 'food', 9],
        ['figs', null, 'food', 7],
      ],
    },
    {
      way: 'deletes',
      count: -1,
      rows: [
        ['rice', 'food', 9],
        ['figs', null, 7],
      ],
    },
  ].flatMap(column => [false, true].map(away => ({ ...column, away }))),
)(
  'two who begin a record in the same free row have each figure under its heading when one of them $way a column (away: $away)',
  ({ count, rows, away }) => {
    const { meet, seen } = open(away)
    // With a deleted column, the `food` that goes with figs was there when its author deleted the
    // column, and is gone. The `food` of rice was typed without knowledge of that and keeps its
    // place, so 9 and 7 still share column 2.
    meet(
      (book, goods) => put(book, goods, [['rice', 'food', 9]], 3),
      (book, goods) => {
        put(book, goods, [['figs', 'food', 7]], 3)
        // Ends the undo step here, so that the typing and the shift of columns are not captured as
        // one.
        book.undo.stopCapturing()
        shiftCells(book, goods, 'cols', 1, count)
      },
    )
    const records = seen((_, goods) => typedIn(goods).slice(3))
    expect(records.toSorted(([one], [other]) => String(other).localeCompare(String(one)))).toEqual(rows)
  },
)

test('a formula that one clears and types anew stands when the other has changed the old one, whoever moves it then', () => {
  for (const ids of [
    [1, 2],
    [2, 1],
  ])
    for (let ticks = 0; ticks < 6; ticks++) {
      // Moves the cell after 0 to 5 ticks, that is, at different stages of the exchange, and with
      // either client id on top. The comparison stops after seven characters: `=SUM(A2` shows that
      // a formula stands and was shifted once, whichever of the two it is.
      const { one, other, line, seen } = open(false, [[1], [2], ['=SUM(A1:A2)']], ids)
      const [here, there] = [one, other].map(book => book.sheets()[0])
      one.setCell(here, 2, 0, null)
      one.setCell(here, 2, 0, { f: '=SUM(A1:A2)' })
      other.setCell(there, 2, 0, { f: '=SUM(A1:B2)' })
      for (let i = 0; i < ticks; i++) line.tick()
      insert(one, here)
      line.settle()
      expect([ids, ticks, seen((_, sheet) => sheet.cell(3, 0)?.f)?.slice(0, 7)]).toEqual([
        ids,
        ticks,
        '=SUM(A2',
      ])
    }
})

test.each([false, true])(
  'a formula that one corrects while another sorts its list means the same record, or goes on from the row above (away: %s)',
  away => {
    const start = (days: number) => ({ f: `=C1+${days}`, s: { fmt: 'dd.mm.yyyy' } })
    // The start of roof refers to walls, another record. In column D each row from the second on
    // adds to the row above. A sort has to treat these differently: the first follows walls, the
    // second keeps to its neighbour.
    const { one, line, meet, seen } = open(away, [
      ['walls', 11, 21, '=C1'],
      ['roof', start(1), 4, '=D1+C2'],
      ['drains', 1, 3, '=D2+C3'],
      ['paint', 8, 2, '=D3+C4'],
    ])
    const all = { top: 0, left: 0, bottom: 3, right: 3 }
    const correct: Act = (book, goods) => {
      book.setCell(goods, 1, 1, start(2))
      book.setCell(goods, 3, 3, { f: '=D3+C4*2' })
    }
    const sortAll: Act = (book, goods) => sortRange(book, goods, TYPED_VALUES, all, [{ col: 0 }], false)
    meet(correct, sortAll)
    const typed = (_: Workbook, goods: Sheet) => typedIn(goods)
    // By name the order is drains, paint, roof, walls. Walls is now in row 4, so the corrected
    // start of roof reads `=C4+2`; paint in row 2 carries on from D1 with its own C2 and keeps the
    // corrected `*2`.
    expect(seen(typed).slice(1, 3)).toEqual([
      ['paint', 8, 2, '=D1+C2*2'],
      ['roof', '=C4+2', 4, '=D2+C3'],
    ])
    one.undo.undo()
    line.settle()
    expect(seen(typed)[2][1]).toBe('=C4+1')
  },
)

test.each([false, true])(
  'a long list keeps all its formulas when one sorts it to and fro while another deletes a record (away: %s)',
  away => {
    const ROWS = 70
    // The second column has just ten different values, 0 to 63 in steps of 7, each seven times, so
    // sorting by it has many ties. Each formula refers to its own row, which makes a lost or
    // misplaced one easy to tell.
    const rows = Array.from({ length: ROWS }, (_, r) => [`tea ${r}`, (r * 7) % ROWS, `=B${r + 1}*2`])
    const { one, line, meet, seen } = open(away, rows)
    const all = { top: 0, left: 0, bottom: ROWS - 1, right: 2 }
    const sortBy = (col: number) =>
      sortRange(one, one.sheets()[0], TYPED_VALUES, all, [{ col, desc: true }], false)
    sortBy(0)
    line.settle()
    // The first undo takes back the sort by name that both have already seen, which is why the
    // undo steps are not cleared before. The other meanwhile deletes the top row of the list as
    // sorted by name.
    const toAndFro: Act = ({ undo }) => {
      undo.undo()
      sortBy(1)
      undo.undo()
    }
    meet(toAndFro, remove)
    const formulas = seen((_, goods) => typedIn(goods).map(row => row[2]))
    expect(formulas).toEqual(Array.from({ length: ROWS - 1 }, (_, r) => `=B${r + 1}*2`))
  },
)
