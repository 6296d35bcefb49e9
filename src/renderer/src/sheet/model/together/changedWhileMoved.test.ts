// What names cells, such as a filter, and one changes while the other moves these: both hold, whoever is heard first.
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../../lib/testing/line'
import { key, rangeName } from '../address'
import { shiftCells } from '../positions'
import type { CellRange, SheetFilter } from '../records'
import { setPropStep } from '../undo/propSteps'
import { Workbook } from '../workbook'

/**
 * Rows 0 to 5 are the six that openBoth fills, so deleting one of them has to bring the bottom
 * from 5 to 4, which is what the expected filters below say.
 */
const FILTER: SheetFilter = { range: { top: 0, left: 0, bottom: 5, right: 1 }, criteria: {} }

/**
 * Gives two workbooks that share one past. A third document with client 3 is filled and prepared,
 * and both load its state, so what was there before belongs to neither of them. Yjs settles
 * concurrent writes to one map key by client ID: callers pass 1 and 9, on either side of the fixed
 * 5, so that each book gets to be the one with the higher ID.
 */
function openBoth(client: number, isFiltered: boolean, prepare?: (book: Workbook) => void) {
  const first = new Workbook(Object.assign(new Y.Doc(), { clientID: 3 }))
  first.ensureSheet('S')
  for (let r = 0; r < 6; r++) first.setCell(first.sheets()[0], r, 0, { v: `row ${r}` })
  if (isFiltered) first.setSheet(first.sheets()[0].id, { filter: FILTER })
  prepare?.(first)
  const state = Y.encodeStateAsUpdate(first.ydoc)
  // The ID has to be set before anything is written, as Yjs stamps every new item with the client
  // ID of its document. The first book returned has the client passed in, the second has 5.
  return [client, 5].map(clientID => {
    const ydoc = Object.assign(new Y.Doc(), { clientID })
    Y.applyUpdate(ydoc, state)
    return new Workbook(ydoc)
  })
}

/** What is done, whether the list was filtered before, the filter that the one wants, and where it has to stand. */
const changes: [string, boolean, SheetFilter | null, SheetFilter | undefined][] = [
  ['takes the filter away', true, null, undefined],
  ['filters the list', false, FILTER, { range: { ...FILTER.range, bottom: 4 }, criteria: {} }],
  [
    'filters by another value',
    true,
    { ...FILTER, criteria: { 0: ['row 4'] } },
    { range: { ...FILTER.range, bottom: 4 }, criteria: { 0: ['row 4'] } },
  ],
]
/**
 * Each change is run with both client orders, three ways of being heard and one or two sheets: 3 ×
 * 2 × 3 × 2 = 36 cases.
 */
const cases = changes.flatMap(change =>
  [1, 9].flatMap(client =>
    [0, 1, 'both online'].flatMap(first => [1, 2].map(sheets => [...change, client, first, sheets] as const)),
  ),
)

test.each(cases)(
  'one deletes a row, maybe on each of two sheets, and the other %s (%#)',
  (_name, isFiltered, filter, expected, client, first, sheets) => {
    const books = openBoth(client, isFiltered, book => {
      // The second sheet needs a cell below row 2, so that deleting that row moves something there
      // too.
      if (sheets > 1) book.setCell(book.sheet(book.addSheet('T'))!, 5, 0, { v: 'last' })
    })
    const [one, other] = books
    const line = new Line(books, () => 0)
    const isOnline = first === 'both online'
    // With both cut off, each edits without having heard of the other. In the online case nothing
    // is disconnected, but the line is settled only after both edits.
    if (!isOnline) for (const book of books) line.disconnect(book)
    // Row 2 goes, so 'row 3' moves up from row 3 to row 2, and a filter that ended at row 5 ends
    // at row 4.
    for (const sheet of one.sheets()) shiftCells(one, sheet, 'rows', 2, -1)
    // The filter is still written with bottom 5, as this book has not heard of the deletion. Null
    // stands for taking it away, which the cast lets past the type.
    other.setSheet(other.sheets()[0].id, { filter: filter as never })
    // For 0 the one that deleted is back first, for 1 the other. 'both online' also counts as true
    // here, but then nobody has to reconnect and the loop just settles.
    for (const book of first ? [other, one] : books) {
      if (!isOnline) line.reconnect(book)
      line.settle()
    }
    for (const book of books) {
      // A filter taken away may be stored as null or be absent altogether; both count as undefined
      // here.
      expect(book.sheets()[0].map.get('filter') ?? undefined).toEqual(expected)
      expect(book.sheets()[0].cell(2, 0)?.v).toBe('row 3')
    }
  },
)

const LIST = { top: 0, left: 0, bottom: 5, right: 3 }
const chart = { kind: 'chart', anchor: { r: 0, c: 0, dx: 0, dy: 0 }, w: 9, h: 9 } as const

/** What stands over a list, or names its cells, and what it says where the one, the other or both have changed it. */
const naming: [string, (book: Workbook, range: CellRange, one: boolean, other: boolean) => unknown][] = [
  [
    'print area',
    (book, area, one, other) =>
      book.setSheet(book.sheets()[0].id, {
        page: { area, ...(one && { gridlines: true }), ...(other && { headings: true }) } as never,
      }),
  ],
  [
    'conditional format',
    (book, range, one, other) => {
      // Both write the whole list anew, each with the shared rule 'x' and one of its own. If one
      // list simply replaced the other, 'one' or 'other' would be missing after the merge.
      const rule = { kind: 'cell', op: 'gt', a: '1', range, style: {} } as const
      const ids = ['x', ...(one ? ['one'] : []), ...(other ? ['other'] : [])]
      book.setSheet(book.sheets()[0].id, { cond: ids.map(id => ({ id, ...rule })) })
    },
  ],
  [
    'validation',
    (book, range, one, other) => {
      // These records have no ID, so the three are told apart by the field `a` alone.
      const lists = ['x', ...(one ? ['one'] : []), ...(other ? ['other'] : [])]
      book.setSheet(book.sheets()[0].id, { validations: lists.map(a => ({ range, type: 'list', a })) })
    },
  ],
  [
    'table',
    (book, range, banded, other) =>
      book.transact(() => {
        // Here both change the same record under the key 'x', but different fields: the one sets
        // `banded`, the other `style`. Neither may bring back the old value of the field it left
        // alone.
        const style = other ? 'other' : 'x'
        book.sheets()[0].tables.set('x', { name: 'T', range, style, header: true, totals: false, banded })
      }),
  ],
  [
    'chart',
    (book, range, one, other) =>
      book.transact(() => {
        const said = { ...(one && { name: 'one' }), ...(other && { alt: 'other' }) }
        const cells = { type: 'column', range: rangeName(range) } as never
        book.sheets()[0].objects.set('x', { ...chart, ...said, chart: cells })
      }),
  ],
  [
    'name',
    (book, range, one, other) => {
      // Turns a range into an absolute reference. For LIST the part after the colon is D6; in the
      // replacement `$$` is a dollar sign and `$&` the digit found, so it becomes D$6 and the
      // whole S!$A$1:$D$6. The start is fixed at A1, so this suits only ranges that begin at the
      // top left.
      const ref = `S!$A$1:$${rangeName(range).split(':')[1].replace(/\d/, '$$$&')}`
      const names = ['x', ...(one ? ['one'] : []), ...(other ? ['other'] : [])]
      setPropStep(book, 'names', Object.fromEntries(names.map(name => [name, { ref }])))
    },
  ],
  [
    'filter',
    (book, range, one, other) =>
      book.setSheet(book.sheets()[0].id, {
        filter: { range, criteria: { ...(one && { 0: ['one'] }), ...(other && { 1: ['other'] }) } },
      }),
  ],
]

/**
 * Reads every kind of record that the writers above can touch, not just the one under test, so a
 * merge that spoils or invents another kind is noticed as well.
 */
function allNaming(book: Workbook): unknown[] {
  const [sheet] = book.sheets()
  // The copies matter, since the lists are sorted in place below and Yjs hands out the stored
  // value itself.
  const fields = ['filter', 'page', 'validations', 'cond'].map(name => structuredClone(sheet.map.get(name)))
  // Whose rule comes first is up to the merge.
  for (const list of fields)
    if (Array.isArray(list)) list.sort((a, b) => (JSON.stringify(a) < JSON.stringify(b) ? -1 : 1))
  const records = [sheet.tables, sheet.objects].map(map => [...map.values()])
  return [...fields, ...records, book.prop('names')]
}

test.each(naming)(
  'a %s that both change while columns and rows move is over the same cells, as both want it',
  (_, write) => {
    // Every scenario runs within one test: two client orders, three times for the row deletion and
    // four mixes of order and connection, 24 for each kind of record.
    for (const client of [1, 9])
      for (const deletes of ['never', 'first', 'last'])
        for (const [isInsertedFirst, away] of [
          [true, true],
          [false, true],
          [true, false],
          [false, false],
        ]) {
          const books = openBoth(client, false, book => write(book, LIST, false, false))
          const [one, other] = books
          const line = new Line(books, () => 1)
          if (away) line.disconnect(one)
          const remove = () => shiftCells(one, one.sheets()[0], 'rows', 2, -1)
          if (deletes === 'first') remove()
          // Each writes the range as its own book shows it at that moment: bottom 4 if its row is
          // already gone, otherwise 5. The same goes for the right edge of the other, 4 after its
          // column came in and 3 before.
          write(one, { ...LIST, bottom: deletes === 'first' ? 4 : 5 }, true, false)
          if (deletes === 'last') remove()
          const insert = () => shiftCells(other, other.sheets()[0], 'cols', 2, 1)
          if (isInsertedFirst) insert()
          write(other, { ...LIST, right: isInsertedFirst ? 4 : 3 }, false, true)
          if (!isInsertedFirst) insert()
          if (away) line.reconnect(one)
          line.settle()
          // The column is inserted in every scenario, so the right edge ends at 4; the bottom
          // depends on whether a row was deleted.
          const today = { ...LIST, right: 4, bottom: deletes === 'never' ? 5 : 4 }
          // The yardstick is a book in which one hand wrote both changes over the final range, so
          // no merge takes part in it.
          const [expected] = openBoth(client, false, book => write(book, today, true, true))
          const how = [client, deletes, isInsertedFirst, away]
          // The scenario stands on both sides of the comparison, so a failure shows which one it
          // was.
          for (const book of books) expect([how, allNaming(book)]).toEqual([how, allNaming(expected)])
        }
  },
)

test('names that both add name the same cells when each has moved those of another sheet, or both of each', () => {
  for (const client of [1, 9])
    for (const isEach of [false, true]) {
      // The new name copies the reference that S has in this book right now, so its text depends
      // on which moves the book has made or heard of.
      const add = (book: Workbook, name: string) => {
        const ref = book.prop('names')!.S.ref
        setPropStep(book, 'names', { ...book.prop('names'), [name]: { ref } })
      }
      const books = openBoth(client, false, book => {
        book.addSheet('T')
        setPropStep(book, 'names', { S: { ref: 'S!$A$1:$D$6' }, T: { ref: 'T!$A$1:$D$6' } })
      })
      const [one, other] = books
      const line = new Line(books, () => 1)
      line.disconnect(one)
      for (const i of isEach ? [0, 1] : [0]) shiftCells(one, one.sheets()[i], 'rows', 2, -1)
      add(one, 'one')
      // The one adds its name after its deletion, with S!$A$1:$D$5, while the other adds before
      // its own insertion, with S!$A$1:$D$6. Both have to end as the same reference.
      add(other, 'other')
      for (const i of isEach ? [0, 1] : [1]) shiftCells(other, other.sheets()[i], 'cols', 2, 1)
      line.reconnect(one)
      line.settle()
      // If each moves both sheets, D6 becomes E5 on both. Otherwise S just loses a row, D5, and T
      // just gains a column, E6.
      const [S, T] = isEach ? ['S!$A$1:$E$5', 'T!$A$1:$E$5'] : ['S!$A$1:$D$5', 'T!$A$1:$E$6']
      const expected = { S: { ref: S }, T: { ref: T }, one: { ref: S }, other: { ref: S } }
      for (const book of books) expect([client, book.prop('names')]).toEqual([client, expected])
    }
})

/** The sheets on which one deletes a row, and those on which the other inserts a column. */
test.each([
  [[0], [1]],
  [[0], [0, 1]],
  [[0, 1], [0]],
  [
    [0, 1],
    [0, 1],
  ],
])(
  'names and a chart over cells of two sheets follow the moves of both, though nobody changes them (%j, %j)',
  (rows, columns) => {
    const removeRows = (book: Workbook) => {
      for (const i of rows) shiftCells(book, book.sheets()[i], 'rows', 2, -1)
    }
    const insertColumns = (book: Workbook) => {
      for (const i of columns) shiftCells(book, book.sheets()[i], 'cols', 2, 1)
    }
    // The chart stands on T but draws cells of S, so its record depends on the moves of both
    // sheets: its place on those of T, its range on those of S.
    const named = (book: Workbook) => [book.prop('names'), [...book.sheets()[1].objects.values()]]
    for (const client of [1, 9])
      for (const away of [0, 1, 'both online']) {
        const open = () =>
          openBoth(client, false, book => {
            const T = book.sheet(book.addSheet('T'))!
            setPropStep(book, 'names', { S: { ref: 'S!$A$1:$D$6' }, T: { ref: 'T!$A$1:$D$6' } })
            const cells = { type: 'column', range: 'S!A1:D6' } as never
            // Row 4 and column 4 lie beyond the deleted row 2 and the inserted column 2, so both
            // moves concern the place of the chart.
            const anchor = { ...chart.anchor, r: 4, c: 4 }
            book.transact(() => T.objects.set('x', { ...chart, anchor, chart: cells }))
          })
        const books = open()
        const line = new Line(books, () => 1)
        if (typeof away === 'number') line.disconnect(books[away])
        removeRows(books[0])
        insertColumns(books[1])
        if (typeof away === 'number') line.reconnect(books[away])
        line.settle()
        // A fresh book with the same start makes both moves in turn, with nothing concurrent, and
        // the merged books have to match it.
        const [expected] = open()
        removeRows(expected)
        insertColumns(expected)
        for (const book of books) expect([client, away, named(book)]).toEqual([client, away, named(expected)])
      }
  },
)

test.each(naming)(
  'a %s takes in both records that two begin in one row, also when rows come in on two sheets',
  (_, write) => {
    for (const client of [1, 9])
      for (const sheets of [1, 2])
        for (const away of [0, 1]) {
          const books = openBoth(client, false, book => {
            const T = book.sheet(book.addSheet('T'))!
            for (let r = 0; r < 6; r++) book.setCell(T, r, 0, { v: r })
            write(book, LIST, false, false)
          })
          const line = new Line(books, () => 1)
          line.disconnect(books[away])
          for (const [i, book] of books.entries()) {
            // Both fill row 6, the first free one below the list, without knowing of each other,
            // and each then stretches its range to take it in.
            for (const c of [0, 1]) book.setCell(book.sheets()[0], 6, c, { v: `new ${i} ${c}` })
            write(book, { ...LIST, bottom: 6 }, !i, !!i)
          }
          // Only the second book inserts, after its own record is written, so its record is at row
          // 7 when they meet, while the first book still has its own at row 6.
          for (const sheet of books[1].sheets().slice(0, sheets)) shiftCells(books[1], sheet, 'rows', 2, 1)
          line.reconnect(books[away])
          line.settle()
          // The bottom was 6 for both; the inserted row makes it 7, and the second new record,
          // which needs a row of its own, makes it 8.
          const [expected] = openBoth(client, false, book => write(book, { ...LIST, bottom: 8 }, true, true))
          const how = [client, sheets, away]
          for (const book of books) {
            // Either record may come last, so just the start of the text is checked. Without this,
            // a range of the right size over a lost record would pass.
            expect([how, book.sheets()[0].cell(8, 0)?.v]).toEqual([how, expect.stringMatching('new')])
            expect([how, allNaming(book)]).toEqual([how, allNaming(expected)])
          }
        }
  },
)

test.each([1, 9])(
  'a filter and a chart that one deletes below a new row are gone, though the other moves rows too, unless the rows are back (%i)',
  client => {
    const range = { ...LIST, top: 3 }
    for (const away of [0, 1])
      for (const at of [1, 8])
        for (const isByRows of away ? [true, false] : [false]) {
          const books = openBoth(client, false, book => {
            book.setSheet(book.sheets()[0].id, { filter: { range, criteria: {} } })
            book.transact(() => book.sheets()[0].objects.set('x', chart as never))
            // Something has to stand below row 8, so that the insertion there still moves cells.
            book.setCell(book.sheets()[0], 12, 0, { v: 'last' })
          })
          const line = new Line(books, () => 0)
          line.disconnect(books[away])
          const [one, other] = books
          const [sheet] = one.sheets()
          shiftCells(one, sheet, 'rows', 1, 1)
          // The new row at 1 has pushed the filter from rows 3 to 5 down to 4 to 6, and these
          // three are exactly the rows deleted here. The other branch takes the filter away by
          // itself and leaves the rows.
          if (isByRows) shiftCells(one, sheet, 'rows', 4, -3)
          else one.setSheet(sheet.id, { filter: null as never })
          one.transact(() => sheet.objects.delete('x'))
          // In this book row 4 is still in the middle of the list. Typing there while the one
          // deletes these rows is what brings them back, and the filter with them.
          if (isByRows) for (const c of [0, 1]) other.setCell(other.sheets()[0], 4, c, { v: 'typed' })
          // Row 1 is above the list and row 8 below it, so the other's move either shifts the
          // filter or leaves it in place.
          shiftCells(other, other.sheets()[0], 'rows', at, 1)
          line.reconnect(books[away])
          line.settle()
          const how = [away, at, isByRows]
          for (const book of books) {
            const [{ map, objects }] = book.sheets()
            // The filter is back just where its rows are. The chart was deleted as an object in
            // both branches, so returning rows do not revive it.
            expect([how, !!map.get('filter'), objects.size]).toEqual([how, isByRows, 0])
          }
        }
  },
)

test.each([1, 9])(
  'when both insert rows, a height and a comment stay in a row that takes the place of one which once had some',
  client => {
    const mark = (book: Workbook, h: number) => {
      const [sheet] = book.sheets()
      book.setRowHeight(sheet, [1], h)
      const thread = { id: `${h}`, items: [{ author: '', text: `${h}`, at: h }], resolved: false }
      book.transact(() => sheet.comments.set(key(1, 0), thread))
    }
    const insert = (book: Workbook, at: number) => shiftCells(book, book.sheets()[0], 'rows', at, 1)
    const books = openBoth(client, false, book => {
      mark(book, 40)
      // The mark of 40 moves down to row 2 and leaves row 1 blank, though that place once had a
      // height and a comment. The mark of 50 is later set right there.
      insert(book, 1)
    })
    const [one, other] = books
    const line = new Line(books, () => 0)
    line.disconnect(other)
    mark(one, 50)
    // In this book 50 is now at row 2 and 40 at row 3; in the other, the insertion at 1 brings 40
    // to row 3 as well.
    insert(one, 0)
    insert(other, 1)
    // Only moved by the one, and deleted by the other: that stays so.
    other.transact(() => other.sheets()[0].comments.delete(key(3, 0)))
    line.settle()
    line.reconnect(other)
    line.settle()
    for (const book of books) {
      const [{ rows, comments }] = book.sheets()
      // Merged, the rows are the new one of the one, the old row 0, the new one of the other, then
      // 50 at row 3 and 40 at row 4. Sorting makes the check independent of the order in the map.
      expect([...rows.entries()].map(([k, { h }]) => [k, h]).sort()).toEqual([
        ['3', 50],
        ['4', 40],
      ])
      // The key is the same as the one the other deleted, but the thread is not: there it held the
      // comment of 40, while the one left here belongs to 50.
      expect([...comments.keys()]).toEqual([key(3, 0)])
    }
  },
)
