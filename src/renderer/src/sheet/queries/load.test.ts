/*
 * Runs whole loads of a query against a book in memory and compares what they leave: cells, table,
 * filter, stored query and undo steps. A host with one changeable text takes the place of the
 * disk, so that a test loads once, changes the sheet as a user would, and then refreshes with
 * another text. The load has to come first, since a refresh only knows the query that the load
 * stored under the id `q`. Refreshes that must fail are followed by a look at the sheet, which has
 * to be as it was.
 */
import { expect, test } from 'vitest'
import { parseRange, rangeName } from '../model/address'
import { serialOf } from '../model/dates'
import { joinLists } from '../model/lists/newRecords'
import { reorderRows } from '../model/lists/sorting'
import { setTotals } from '../model/lists/tableEdits'
import { shiftCells } from '../model/positions'
import { storedIn } from '../model/regions'
import { addMessage } from '../model/threads'
import { bookOf, CALC, put, type Typed, typedIn } from '../testing/books'
import { hasOwnChanges } from './contents'
import { loadQuery, type QueryContext, runQuery } from './load'
import { followHeadings } from './steps'
import { changeQuery, type QueryDraft, queryOf } from './store'

/**
 * The path only fills the field: the host below gives the same text for whatever path it is asked.
 * There is no target, because the place comes from the function that is handed to the load.
 */
const DRAFT: QueryDraft = { name: 'q', kind: 'csv', source: { path: 'a.csv' }, header: true, steps: {} }

/**
 * `csv(3)` has the records i0,1 and i1,2 and i2,3, so that the second column adds up to count *
 * (count + 1) / 2. `csv(0)` is the titles alone.
 */
const csv = (count: number) =>
  ['item,sum', ...Array.from({ length: count }, (_, i) => `i${i},${i + 1}`)].join('\n')

/**
 * The text sits in an object that the host and `refresh` share: the host looks into it at the time
 * of reading, so a new text counts from the next refresh on and stays until another one is set.
 */
function screen(rows: Typed[][] = []) {
  const { book, sheet } = bookOf(rows)
  const file = { text: csv(3) as string | null }
  const step = <T>(change: () => T) => {
    // Without this, changes that follow each other quickly would merge into one undo step, and an
    // `undo` in a test would take back more than the last one.
    book.undo.stopCapturing()
    return change()
  }
  const context: QueryContext = {
    book,
    calc: CALC,
    host: {
      fetchText: async () => null,
      // A null text plays a file that can no longer be read.
      readDataFile: async () => (file.text === null ? null : new TextEncoder().encode(file.text)),
      readWorkbook: () => Promise.reject(new Error('invalid')),
    },
    // The size is of no interest here. What a load writes becomes an undo step of its own, apart
    // from the change before it.
    step: (_size, change) => step(change),
  }
  return {
    book,
    sheet,
    step,
    // The place is given as a function, and is A1 unless a test says otherwise.
    load: (draft = DRAFT, r = 0, c = 0) =>
      loadQuery(context, 'q', draft, () => ({ sheetId: sheet.id, r, c })),
    refresh(text: string | null) {
      file.text = text
      return runQuery(context, 'q')
    },
    // Expects a table on the sheet, and looks at the first one only.
    table: () => rangeName([...sheet.tables.values()][0].range),
    // Gives cells as they were typed, so a formula shows as its text and not as its result. Empty
    // ones come out as null.
    column: (c: number) => typedIn(sheet).map(row => row[c] ?? null),
  }
}

test('a first load covers its place; a refresh writes only what differs and keeps the look', async () => {
  const { book, sheet, load, refresh, table } = screen([['old'], [null, { v: 7, s: { b: true }, note: 'n' }]])
  expect(await load()).toEqual({ rows: 3 })
  // B2 held a bold 7 with a note. The load replaces the value by 1, while the look and the note
  // stay.
  expect([sheet.cell(0, 0), sheet.cell(1, 1)]).toEqual([{ v: 'item' }, { v: 1, s: { b: true }, note: 'n' }])
  expect(table()).toBe('A1:B4')
  const written: string[] = []
  // Observed only after the first load, so that the list holds the writes of the refresh alone.
  // The keys are row and column from zero: of eight cells just the sum of i2, at `3,1`, may be
  // written again.
  sheet.cells.observe(({ keysChanged }) => written.push(...keysChanged))
  await refresh(csv(3).replace('i2,3', 'i2,30'))
  expect(written).toEqual(['3,1'])
  expect(queryOf(book, 'q')!.target).toMatchObject({ rows: 4, cols: 2 })
})

test('new records take the formats of their columns, though the reader writes dates otherwise now', async () => {
  const { sheet, load, refresh } = screen()
  const rows = ['day,sum', '2026-10-25,1', '2026-10-26,2']
  await load()
  await refresh(rows.join('\n'))
  // The user gives both loaded days another format. The record in row 3 is new and has no cell to
  // keep a format from, so it has to take that of its column.
  for (const r of [1, 2]) sheet.cells.set(`${r},0`, { ...sheet.cell(r, 0), s: { fmt: 'd/m/yyyy' } })
  await refresh([...rows, '2026-11-04,3'].join('\n'))
  expect([1, 2, 3].map(r => sheet.cell(r, 0)?.s?.fmt)).toEqual(['d/m/yyyy', 'd/m/yyyy', 'd/m/yyyy'])
})

test('days look as their source writes them', async () => {
  const { sheet, load, refresh } = screen()
  await load()
  await refresh('day,sum\n08/10/2026,1\n25/10/2026,2')
  // 25/10 can only have the day in front, so 08/10 beside it is 8 October. The months of
  // `serialOf` count from zero, hence the 9.
  expect(sheet.cell(1, 0)).toEqual({ v: serialOf(2026, 9, 8), s: { fmt: 'dd/mm/yyyy' } })
})

test('days of the first half of July are loaded as such beside decimal commas', async () => {
  const { sheet, load, refresh } = screen()
  // The filter has to meet the text of the source: a day that was already turned into a number
  // would not contain `/07/2026`.
  await load({ ...DRAFT, steps: { filters: [{ col: 0, op: 'contains', value: '/07/2026' }] } })
  await refresh('item;sum\n05/07/2026;1.250,5\n12/07/2026;7,5\n01/08/2026;9,5')
  const july = serialOf(2026, 6, 1)
  // No day here is over 12, so the dates alone do not tell day from month; 05/07 has to become 5
  // July, which is `july + 4`, and not 7 May. The record of August is filtered out and leaves row
  // 3 empty.
  expect([1, 2, 3].map(r => [0, 1].map(c => sheet.cell(r, c)?.v))).toEqual([
    [july + 4, 1250.5],
    [july + 11, 7.5],
    [undefined, undefined],
  ])
})

test('a number with a decimal comma is loaded as one also where most have a point', async () => {
  const { load, refresh, column } = screen()
  await load()
  await refresh('item;sum\na;6.90\nb;5,06\nc;1,234.5\nd;<0,05')
  // `5,06` is no grouping of thousands, so its comma is a decimal one, though `1,234.5` groups
  // with a comma in the same column. `<0,05` is no number and stays a text.
  expect(column(1)).toEqual(['sum', 6.9, 5.06, 1234.5, '<0,05'])
})

test('an apostrophe in front of a name is a letter of it, among texts too', async () => {
  const { sheet, load, refresh, column } = screen()
  await load()
  await refresh("item,sum\n'Abbas,1")
  expect(column(0)).toEqual(['item', "'Abbas"])
  // The second round goes through a cell that is formatted as text, where the apostrophe must not
  // get lost either.
  sheet.cells.set('1,0', { ...sheet.cell(1, 0), s: { fmt: '@' } })
  await refresh("item,sum\n'Ali,1")
  expect(column(0)).toEqual(['item', "'Ali"])
})

test('the remembered block follows inserted rows and undo', async () => {
  const { book, sheet, step, load, refresh, column } = screen()
  await load()
  put(book, sheet, [['mine']], 4)
  // Two rows inserted inside the block make it grow from four rows to six, and push `mine` from
  // row 4 to row 6.
  step(() => shiftCells(book, sheet, 'rows', 2, 2))
  await refresh(csv(1))
  // The shorter list empties the rest of the six remembered rows but moves nothing up, so `mine`
  // stays in row 6.
  expect(column(0)).toEqual(['item', 'i0', null, null, null, null, 'mine'])
  book.undo.undo()
  // The size of the block is undone along with the cells: six rows after the first undo, and four
  // again after the second, which takes back the insertion.
  expect(queryOf(book, 'q')!.target.rows).toBe(6)
  book.undo.undo()
  await refresh(csv(2))
  expect(column(0)).toEqual(['item', 'i0', 'i1', null, 'mine'])
})

test('a refresh knows what the user changed in its records, and leaves those that were added in the table', async () => {
  const { book, sheet, step, load, refresh, column, table } = screen()
  await load()
  const isChanged = () => hasOwnChanges(book, queryOf(book, 'q')!)
  put(book, sheet, [['mine', 9]], 4)
  joinLists(book, sheet, CALC, parseRange('A5:B5')!)
  step(() => shiftCells(book, sheet, 'cols', 1, 1))
  // The new record lies under the block and the inserted column is none of the loaded ones, so the
  // sums of the loaded columns are still those that were noted.
  expect([isChanged(), table()]).toEqual([false, 'A1:C5'])
  // Column 2 holds the sums by now, because a column was inserted before it; this overwrites that
  // of i1.
  step(() => put(book, sheet, [[7]], 2, 2))
  expect(isChanged()).toBe(true)
  book.undo.undo()
  expect(isChanged()).toBe(false)
  // Deletes the row of i1. What is missing from a column changes its sum as much as another value
  // would.
  step(() => shiftCells(book, sheet, 'rows', 2, -1))
  expect(isChanged()).toBe(true)
  book.undo.undo()
  await refresh(csv(3).replace('i2,3', 'i2,30'))
  expect([isChanged(), table(), column(2)]).toEqual([false, 'A1:C5', ['sum', 1, 2, 30, 9]])
})

test.each([false, true])(
  'own records under the loaded ones make room, and stay in the table (totals %s)',
  async totals => {
    // D1 adds up the loaded records and E1 reads the cell under them, where the first own record
    // will stand. Both have to follow as the list grows and shrinks.
    const { book, sheet, step, load, refresh, column, table } = screen([
      [null, null, null, '=SUM(B2:B4)', '=B5'],
    ])
    await load()
    put(
      book,
      sheet,
      [
        ['mine', 9],
        [null, null],
        ['also', { v: 8, note: 'n' }],
      ],
      4,
    )
    joinLists(book, sheet, CALC, parseRange('A5:B7')!)
    if (totals) step(() => setTotals(book, sheet, CALC, [...sheet.tables.keys()][0], true))
    // The table has the titles, `count` loaded records and three own rows, the empty one included,
    // so its last row is `count + 4`. The own values 9 and 8 make the 17: with three records the
    // sum is 6 + 17 = 23. A totals row comes below that, inside the table but outside the filter.
    const after = (count: number) => {
      const end = count + 4
      const names = ['item', ...Array.from({ length: count }, (_, i) => `i${i}`), 'mine', null, 'also']
      expect(column(0)).toEqual(totals ? [...names, 'الإجمالي'] : names)
      expect(table()).toBe(`A1:B${totals ? end + 1 : end}`)
      expect(rangeName(sheet.field('filter')!.range)).toBe(`A1:B${end}`)
      const sum = (count * (count + 1)) / 2 + 17
      const results = [CALC.value(sheet, 0, 3), CALC.value(sheet, 0, 4), sheet.cell(end - 1, 1)?.note]
      expect(results).toEqual([sum, 9, 'n'])
      if (totals) expect(CALC.value(sheet, end, 1)).toBe(sum)
    }
    after(3)
    // Grows from three to six and then shrinks twice, so that the own rows are moved both ways.
    for (const count of [6, 4, 1]) {
      await refresh(csv(count))
      after(count)
    }
    book.undo.undo()
    // The last refresh went from four records to one, and a single undo has to bring back all that
    // moved with it.
    after(4)
  },
)

test('own records that a sort has put among the loaded ones stand under them after a refresh, and are no change of these', async () => {
  const { book, sheet, step, load, refresh, column, table } = screen()
  await load()
  put(book, sheet, [['i0a', { v: 9, note: 'n' }]], 4)
  joinLists(book, sheet, CALC, parseRange('A5:B5')!)
  // The list names the old rows in their new order: the fourth, i0a, comes second. i2 is thereby
  // pushed to row 4, below the remembered block, and only a search down to the end of the table
  // still finds it.
  const sort = () => step(() => reorderRows(book, sheet, parseRange('A2:B5')!, [0, 3, 1, 2]))
  sort()
  const sorted = ['item', 'i0', 'i0a', 'i1', 'i2']
  expect([column(0), hasOwnChanges(book, queryOf(book, 'q')!)]).toEqual([sorted, false])
  // A refresh that fails must not have moved the own records down already.
  await expect(refresh(null)).rejects.toThrow()
  expect(column(0)).toEqual(sorted)
  await refresh(csv(2).replace('i1,2', 'i1,20'))
  expect([column(0), column(1), table()]).toEqual([['item', 'i0', 'i1', 'i0a'], ['sum', 1, 20, 9], 'A1:B4'])
  expect(sheet.cell(3, 1)?.note).toBe('n')
  book.undo.undo()
  expect([column(0), sheet.cell(2, 1)?.note]).toEqual([sorted, 'n'])
  await refresh(csv(5))
  expect(column(0)).toEqual(['item', 'i0', 'i1', 'i2', 'i3', 'i4', 'i0a'])
  // The changed i1 matches no noted record any more, so two rows look added where there is room
  // for one. Which is the user's cannot be told, and that counts as a change.
  step(() => put(book, sheet, [[70]], 2, 1))
  expect(hasOwnChanges(book, queryOf(book, 'q')!)).toBe(true)
})

/**
 * No item occurs twice, so records can be recognised by it when their price or order changes.
 */
const PRICES = 'item,price\npen,2\nink,6\ncap,4'

test('columns that the user added stay, and go with their records', async () => {
  const { book, sheet, step, load, refresh, table } = screen()
  await load()
  await refresh(PRICES)
  step(() => shiftCells(book, sheet, 'cols', 1, 1))
  put(book, sheet, [['shelf'], ['A'], ['B'], ['C']], 0, 1)
  step(() => put(book, sheet, [['mine', null], ['=C2*2'], ['=C3*2'], ['=C4*2']], 0, 3))
  joinLists(book, sheet, CALC, parseRange('D1')!)
  expect(table()).toBe('A1:D4')
  // Columns and records both come in another order, and bag is new. The loaded columns keep their
  // places in the sheet, the shelves go with their items, and bag gets the formula of its column
  // but no shelf.
  await refresh('price,item\n5,cap\n9,bag\n2,pen\n6,ink')
  const after = [
    ['item', 'shelf', 'price', 'mine'],
    ['cap', 'C', 5, '=C2*2'],
    ['bag', null, 9, '=C3*2'],
    ['pen', 'A', 2, '=C4*2'],
    ['ink', 'B', 6, '=C5*2'],
  ]
  expect([typedIn(sheet), table()]).toEqual([after, 'A1:D5'])
  // Ink and bag are gone from the source. Only ink, in row 5, has a shelf that would be lost, so
  // only that row is named; bag has none.
  await expect(refresh('item,price\ncap,5\npen,2')).rejects.toThrow(/: 5\./)
  expect(typedIn(sheet)).toEqual(after)
  book.undo.undo()
  expect(typedIn(sheet).map(row => row[1])).toEqual(['shelf', 'A', 'B', 'C'])
  // A column that is new in the source goes behind those of the user, and not between them.
  await refresh('item,price,tax\npen,2,1\nink,6,1\ncap,4,1')
  expect(typedIn(sheet)[3]).toEqual(['cap', 'C', 4, '=C4*2', 1])
})

test('values beside records that nothing tells apart stay only while the order is the same', async () => {
  const { book, sheet, step, load, refresh, column } = screen()
  await load()
  await refresh('item,price\nhat,2\nhat,2.5')
  step(() => put(book, sheet, [['stock'], [10], [20]], 0, 2))
  joinLists(book, sheet, CALC, parseRange('C1')!)
  // The first two records come in the same order as before, so their stock can stay; the third is
  // new and has none.
  await refresh('item,price\nhat,2\nhat,2.5\nhat,3')
  expect(column(2)).toEqual(['stock', 10, 20, null])
  // Now the order is turned round. A changed price and a changed order look the same for equal
  // names, so the refresh gives up rather than swap 10 and 20.
  await expect(refresh('item,price\nhat,2.5\nhat,2')).rejects.toThrow('أضفتها')
  expect(column(1)).toEqual(['price', 2, 2.5, 3])
})

test('values go with payments that are still there as they were, also where two are equal', async () => {
  const { book, sheet, step, load, refresh, column } = screen()
  await load()
  const payments = ['sales,5', 'sales,5', 'flour,7', 'sales,8', 'flour,9', 'rent,40']
  await refresh(['text,sum', ...payments].join('\n'))
  step(() => put(book, sheet, [['note'], ['a'], ['b'], [null], ['d']], 0, 2))
  joinLists(book, sheet, CALC, parseRange('C1')!)
  // Flour has no note beside it, so this change puts nothing at risk and does not stop the next
  // refresh.
  step(() => put(book, sheet, [[7.5]], 3, 1))
  await refresh(['text,sum', 'fee,1', ...payments].join('\n'))
  expect(column(2)).toEqual(['note', null, 'a', 'b', null, 'd', null, null])
  // Row 2 is the first `sales,5` since fee came in front, and it carries the note `a`. As 6 it
  // matches no payment of the source, so the note would have nowhere to go.
  step(() => put(book, sheet, [[6]], 2, 1))
  await expect(refresh(['text,sum', ...payments].join('\n'))).rejects.toThrow('أضفتها')
})

test('notes, comments and colours go with their payments, and those of one that is gone come to no other', async () => {
  const { book, sheet, step, load, refresh } = screen()
  await load()
  const payments = ['sales,5', 'sales,5', 'flour,7', 'sales,8', 'flour,9', 'rent,40']
  const csvOf = (...rows: string[]) => ['text,sum', ...rows].join('\n')
  await refresh(csvOf(...payments))
  step(() => {
    // The note and the fill belong to `flour,7`, the comment to `sales,8`. The two payments after
    // them and the equal ones before them have nothing.
    book.setCell(sheet, 3, 1, { ...sheet.cell(3, 1), note: 'ok', s: { fill: '#ffff00' } })
    addMessage(sheet, '4,0', { id: 'm', author: 'a', text: 'why?', at: 1 } as never, 'last')
  })
  // Lists the cells that have a note or a fill, and then the places of the comments, which are
  // stored apart from the cells.
  const found = () => [
    storedIn(sheet, parseRange('A1:B20')!).flatMap(([r, c, { note, s }]) =>
      note || s?.fill ? [[r, c, note]] : [],
    ),
    [...sheet.comments.keys()],
  ]
  await refresh(csvOf('fee,1', ...payments, 'fee,2'))
  expect(found()).toEqual([[[4, 1, 'ok']], ['5,0']])
  book.undo.undo()
  expect(found()).toEqual([[[3, 1, 'ok']], ['4,0']])
  const unique = (...names: string[]) => csvOf(...names.map((name, i) => `${name},${i}`))
  await refresh(unique('flour', 'bread', 'milk', 'rent', 'tea', 'salt'))
  // Milk and rent stand in the marked rows 3 and 4. The turned order puts them into rows 4 and 3,
  // and their sums change as well, so the marks can only follow the names.
  await refresh(unique('salt', 'tea', 'rent', 'milk', 'bread', 'flour'))
  expect(found()).toEqual([[[4, 1, 'ok']], ['3,0']])
  // Oil stands where milk was. The marks of milk, in row 5 as the sheet counts, would come to
  // another record.
  await expect(refresh(unique('salt', 'tea', 'rent', 'oil', 'bread', 'flour'))).rejects.toThrow(/: 5\./)
  await refresh(unique('salt', 'tea', 'rent'))
  // With the shorter list row 4 is emptied and no other record takes its place, so the note may
  // stay there. The value and the fill are gone.
  expect([found(), sheet.cell(4, 1)]).toEqual([[[[4, 1, 'ok']], ['3,0']], { note: 'ok' }])
})

test('in a short list, values go with no record that has only its kind in common', async () => {
  const { book, sheet, step, load, refresh, column } = screen()
  await load()
  await refresh('kind,item,price\nfood,milk,1\noffice,pen,2')
  step(() => put(book, sheet, [['stock'], [10], [20]], 0, 3))
  joinLists(book, sheet, CALC, parseRange('D1')!)
  // Pen is found again, but bread shares only `food` with milk, which is too little to take over
  // its stock of 10.
  await expect(refresh('kind,item,price\noffice,pen,2\nfood,bread,3')).rejects.toThrow('أضفتها')
  await refresh('kind,item,price\noffice,pen,3\nfood,milk,3')
  expect([column(1), column(3)]).toEqual([
    ['item', 'pen', 'milk'],
    ['stock', 20, 10],
  ])
})

test('totals, formulas that read them, and the filter move with the end of the block', async () => {
  // B5 will be the cell of the totals, right under the four rows of the load. The small letters
  // show whether a formula was rewritten: `=b2` reads a cell that does not move and has to keep
  // its spelling.
  const { book, sheet, load, refresh, table, column } = screen([[null, null, null, '=b5*2', '=b2']])
  await load()
  setTotals(book, sheet, CALC, [...sheet.tables.keys()][0], true)
  await refresh(csv(5))
  expect(column(1)).toEqual(['sum', 1, 2, 3, 4, 5, '=SUBTOTAL(109,B2:B6)'])
  expect([sheet.cell(0, 3)?.f, sheet.cell(0, 4)?.f, table()]).toEqual(['=B7*2', '=b2', 'A1:B7'])
  expect(sheet.field('filter')!.range).toEqual(parseRange('A1:B6'))
  await refresh(csv(0))
  expect(CALC.value(sheet, 0, 3)).toBe(0)
  await refresh(csv(2))
  expect(column(0)).toEqual(['item', 'i0', 'i1', 'الإجمالي'])
  // The records 1 and 2 give a total of 3, which D1 doubles. After the list without records the
  // reference must still lead to the totals.
  expect(CALC.value(sheet, 0, 3)).toBe(6)
})

test.each([
  ['filled cells in the way', csv(4), 'خلايا فيها بيانات'],
  ['a moved file', null, 'تعذّر قراءة الملف'],
])('a refresh changes nothing after %s', async (_name, text, message) => {
  // `mine` stands in B5, right under the block. A fourth record would need that cell, while the
  // three of before fit above it.
  const { book, sheet, load, refresh } = screen([[], [], [], [], [null, 'mine']])
  await load()
  const before = [typedIn(sheet), queryOf(book, 'q')]
  await expect(refresh(text)).rejects.toThrow(message)
  expect([typedIn(sheet), queryOf(book, 'q')]).toEqual(before)
})

test('a range is read as the grid shows it, and never written over', async () => {
  const { book, sheet, load } = screen([['day'], ['=DATE(2026,8,11)']])
  const draft: QueryDraft = { ...DRAFT, kind: 'range', source: { range: "'Sheet1'!A1:A2" } }
  // The table would start at A2, which belongs to the range that it reads.
  await expect(load(draft, 1, 0)).rejects.toThrow('مصدره')
  await expect(load({ ...draft, source: { range: 'Gone!A1' } })).rejects.toThrow('النطاق غير موجود')
  expect(queryOf(book, 'q')).toBeUndefined()
  await load(draft, 0, 2)
  // The day arrives as the value 46245, with a format but without the formula behind it.
  expect(sheet.cell(1, 2)).toEqual({ v: 46245, s: { fmt: expect.stringContaining('yy') } })
})

test.each([
  ['deleted', null],
  ['changed', { dedupe: true }],
])('a query that is %s while it reads writes nothing', async (_name, steps) => {
  const { book, load, refresh, column } = screen()
  await load()
  // Not awaited, so that the query changes while the reading is under way. The result would belong
  // to a query that is no longer the same, and is dropped; `csv(1)` would have left two rows and
  // not four.
  const reading = refresh(csv(1))
  changeQuery(book, 'q', steps && { ...queryOf(book, 'q')!, steps })
  expect(await reading).toBeNull()
  expect(column(0)).toHaveLength(4)
})

test('a deleted query comes back with undo, and its cells stay', async () => {
  const { book, load, column } = screen()
  await load()
  const query = queryOf(book, 'q')
  book.undo.stopCapturing()
  changeQuery(book, 'q', null)
  expect(queryOf(book, 'q')).toBeUndefined()
  book.undo.undo()
  expect([queryOf(book, 'q'), column(0).length]).toEqual([query, 4])
})

test('a load into locked cells fails, and leaves neither a table nor a query', async () => {
  const { book, sheet, load } = screen()
  book.guard = () => false
  await expect(load()).rejects.toThrow('ورقة محمية')
  // The query is not to be stored before the cells are written: not even an empty list of queries
  // may remain.
  expect([sheet.tables.size, sheet.field('filter'), book.prop('queries')]).toEqual([0, undefined, undefined])
})

test('a PivotTable over all rows of the table follows them; one over some of them does not', async () => {
  const { book, sheet, load, refresh } = screen()
  await load()
  const pivot = { name: 'p', rows: [0], cols: [], values: [], at: { r: 0, c: 5 } }
  // One source ends with the table, in row 4, and the other a row earlier. Only the first follows
  // when the table changes its length, whether by a refresh, an undo or a record that the user
  // adds.
  book.transact(() => {
    sheet.pivots.set('all', { ...pivot, source: "'Sheet1'!A1:B4" })
    sheet.pivots.set('some', { ...pivot, source: "'Sheet1'!A1:B3" })
  })
  const ends = () => [...sheet.pivots.values()].map(({ source }) => source.split(':')[1])
  await refresh(csv(6))
  expect(ends()).toEqual(['B7', 'B3'])
  book.undo.undo()
  expect(ends()).toEqual(['B4', 'B3'])
  put(book, sheet, [['i4']], 4)
  joinLists(book, sheet, CALC, { top: 4, left: 0, bottom: 4, right: 0 })
  expect(ends()).toEqual(['B5', 'B3'])
})

test('a range gives its values, whatever their formats show', async () => {
  const { sheet, load } = screen([
    ['day', 'share', 'sum'],
    [
      { v: 45_779, s: { fmt: 'dd/mm/yyyy' } },
      { v: 0.3333, s: { fmt: '0%' } },
      { v: 1234.5678, s: { fmt: '#,##0' } },
    ],
    [{ v: 45_790.5, s: { fmt: 'dd/mm' } }, '=1/8', null],
  ])
  // The table goes under its source, with its titles in row 5, so the records start at row 6.
  // 0.3333 must not become the 33% that its cell shows, and the formula gives its result.
  await load({ ...DRAFT, kind: 'range', source: { range: 'Sheet1!A1:C3' } }, 5)
  expect(typedIn(sheet).slice(6)).toEqual([
    [45_779, 0.3333, 1234.5678],
    [45_790.5, 0.125, null],
  ])
})

test('a column keeps its place and its formulas by its heading, and none counts from another', async () => {
  const { book, sheet, step, load, refresh, table } = screen()
  await load()
  await refresh('no,item,price\n1,pen,400\n2,ink,12')
  step(() => put(book, sheet, [['mine'], ['=C2*2'], ['=C3*2']], 0, 3))
  joinLists(book, sheet, CALC, parseRange('D1')!)
  const before = typedIn(sheet)
  // The formulas of `mine` read the price, and stock must not slip into its place just because it
  // is also the third column.
  await expect(refresh('no,item,stock\n1,pen,7\n2,ink,8')).rejects.toThrow(': price.')
  expect(typedIn(sheet)).toEqual(before)
  await refresh('no,item,cost,price\n1,pen,300,400\n2,ink,9,12')
  const after = [
    ['no', 'item', 'price', 'mine', 'cost'],
    [1, 'pen', 400, '=C2*2', 300],
    [2, 'ink', 12, '=C3*2', 9],
  ]
  expect([typedIn(sheet), table()]).toEqual([after, 'A1:E3'])
  step(() => put(book, sheet, [['Our price']], 0, 2))
  // The source still says price, so the title that the user wrote over it is taken back, and the
  // column is recognised all the same.
  await refresh('price,cost,item,no\n400,300,pen,1\n12,9,ink,2')
  expect(typedIn(sheet)).toEqual(after)
  // It has another name there, which the user writes over the old one.
  step(() => put(book, sheet, [['UVP']], 0, 2))
  // The title in the sheet now agrees with the new name in the source, which makes UVP the
  // successor of price. Cost may go, since no formula reads it.
  await refresh('no,item,UVP\n1,pen,500\n2,ink,12')
  expect(typedIn(sheet)[1]).toEqual([1, 'pen', 500, '=C2*2'])
  book.undo.undo()
  book.undo.undo()
  expect(typedIn(sheet)).toEqual(after)
})

test.each([
  ['a formula elsewhere', '=SUM(C:C)'],
  ['a lookup', '=VLOOKUP("pen",B1:C3,2,0)'],
])('%s goes on reading its column, also after that was deleted beside it', async (_name, formula) => {
  const { book, sheet, step, load, refresh } = screen()
  await load()
  await refresh('no,item,price\n1,pen,400\n2,ink,12')
  step(() => put(book, sheet, [[formula]], 9, 9))
  await refresh('price,no,item\n500,1,pen\n12,2,ink')
  expect(typedIn(sheet)[1].slice(0, 3)).toEqual([1, 'pen', 500])
  // The formula stands far outside the table, yet it reads the price, so that column cannot be
  // missing.
  await expect(refresh('no,item\n1,pen')).rejects.toThrow(': price.')
  step(() => shiftCells(book, sheet, 'cols', 0, -1))
  // The column `no` was deleted in the sheet and has no place any more. It comes back behind the
  // others, and those that the formula reads stay where the deletion moved them.
  await refresh('no,item,price\n1,pen,600\n2,ink,12')
  expect(typedIn(sheet)[1].slice(0, 3)).toEqual(['pen', 600, 1])
})

test('codes that are numbers here by now stay numbers; texts, and those with zeros in front, stay texts', async () => {
  const { book, sheet, step, load, refresh, column } = screen()
  await load()
  const codes = ['4006381333931', '0012345678905']
  const csvOf = (...list: string[]) => ['code,price', ...list.map((code, i) => `${code},${i}`)].join('\n')
  await refresh(csvOf(...codes))
  await refresh(csvOf(...codes, '4006381333948'))
  // All of them are texts, also the new one without zeros in front: no cell of the column is a
  // number yet.
  expect(column(0).slice(1)).toEqual([...codes, '4006381333948'])
  const asNumber = (v: number) => [{ v, s: { fmt: '#,##0.00' } }]
  // Turns the codes of rows 1 and 3 into numbers. The one between them starts with zeros and could
  // not be a number without losing them, so it does not speak against a column of numbers.
  step(() => put(book, sheet, [asNumber(4006381333931)], 1))
  step(() => put(book, sheet, [asNumber(4006381333948)], 3))
  // The second round reads what the first one wrote, which must lead to the same decision.
  for (const _again of [1, 2]) {
    await refresh(csvOf('4006381333955', ...codes))
    expect(column(0).slice(1)).toEqual([4006381333955, 4006381333931, codes[1]])
  }
})

test('steps follow the headings of their columns, and say which are gone', async () => {
  const { book, load, refresh, column } = screen()
  const prices = (headings: string) =>
    [headings, 'pen,2,7,office', 'ink,6,3,office', 'cap,4,9,kitchen'].join('\n')
  const filters = [{ col: 3, op: 'eq' as const, value: 'office' }]
  const steps = { filters, sort: { col: 1, desc: true }, cols: [0, 1] }
  // A query of before knows no headings yet: it goes by the numbers once more.
  await load({ ...DRAFT, steps: {} })
  changeQuery(book, 'q', { ...queryOf(book, 'q')!, steps, headings: undefined })
  // `sum`, the only title that differs, does not occur in the source, so nothing seems to have
  // moved and the numbers hold. The headings are noted from here on.
  await refresh(prices('item,price,stock,kind'))
  const after = [
    ['item', 'ink', 'pen'],
    ['price', 6, 2],
  ]
  expect([column(0), column(1)]).toEqual(after)
  // Filter, sort and chosen columns all have other numbers now, and `Kind` is found whatever its
  // capitals.
  await refresh('No,Kind,stock,price,item\n1,office,7,2,pen\n2,office,3,6,ink\n3,kitchen,9,4,cap')
  expect([column(0), column(1)]).toEqual(after)
  const query = queryOf(book, 'q')!
  await expect(refresh(prices('item,net price,stock,Group'))).rejects.toThrow(': price, kind.')
  expect([column(0), column(1), queryOf(book, 'q')]).toEqual([...after, query])
  // The filter on kind is left out and reported, while the sort and the chosen columns go over to
  // their new numbers.
  expect(followHeadings(query, ['price', 'item', 'Group'])).toEqual({
    steps: { filters: [], sort: { col: 0, desc: true }, cols: [1, 0] },
    gone: ['kind'],
  })
})

test('a query of an earlier version knows the columns of its steps by the table that it loaded', async () => {
  const { book, load, refresh, column } = screen()
  const filters = [{ col: 3, op: 'eq' as const, value: 'yes' }]
  await load()
  const steps = { filters, cols: [0, 2, 3] }
  changeQuery(book, 'q', { ...queryOf(book, 'q')!, steps, headings: undefined })
  await refresh('item,shelf,price,there\npen,A,2,yes\nink,B,6,no')
  const query = queryOf(book, 'q')!
  const { sheetId, r, c, rows, cols } = query.target
  // Leaves a target as earlier versions stored it, without columns and titles. The names then come
  // from the cells of the title row: item, price and there stand for the columns 0, 2 and 3.
  changeQuery(book, 'q', { ...query, headings: undefined, target: { sheetId, r, c, rows, cols } })
  // Item has moved from 0 to 1, which shows that the numbers no longer hold. By them, the filter
  // on column 3 would look for `yes` among the shelves.
  await refresh('code,item,price,shelf,there\n1,pen,3,A,yes\n2,ink,7,B,no')
  expect([0, 1, 2].map(column)).toEqual([
    ['item', 'pen'],
    ['price', 3],
    ['there', 'yes'],
  ])
  // The filter now uses column 1, which was not loaded, so its title was never shown. It can only
  // be named by its letter, and the refresh asks instead of taking the item, which has that number
  // now.
  const hidden = { ...steps, filters: [{ ...filters[0], col: 1 }] }
  changeQuery(book, 'q', { ...query, steps: hidden, headings: undefined })
  await expect(refresh('code,item,price,shelf,there\n1,pen,3,A,yes')).rejects.toThrow(': B.')
})

test('a refresh takes no column from a PivotTable or a chart, and none that only their ranges hold is asked for', async () => {
  const { book, sheet, load, refresh, column } = screen()
  await load()
  await refresh('item,shelf,price\npen,A,2\nink,B,6')
  const pivot = { source: "'Sheet1'!A1:C3", name: 'p', cols: [], at: { r: 0, c: 9 } }
  // Takes the place of the imported `put` within this test.
  const put = (rows: number[], price: number) =>
    sheet.pivots.set('p', { ...pivot, rows, values: [{ col: price, fn: 'sum' }] })
  put([0], 2)
  // Shelf lies in the range of the PivotTable but is none of its fields, so it may go. Price keeps
  // column 2, because the fields are noted by number.
  await refresh('price,item\n3,pen\n6,ink')
  expect([column(0), column(2)]).toEqual([
    ['item', 'pen', 'ink'],
    ['price', 3, 6],
  ])
  await expect(refresh('item,shelf\npen,A')).rejects.toThrow(': price.')
  sheet.pivots.delete('p')
  const chart = {
    type: 'column',
    range: 'A1:C3',
    parts: { headings: 'A1:C1', labels: 'A1:A3', leftOut: 'B1:B3' },
  }
  // The range covers all three columns here too, but the shelf is left out of what is drawn. Again
  // only the loss of price is refused.
  const anchor = { r: 0, c: 9, dx: 0, dy: 0 }
  book.transact(() => sheet.objects.set('c', { kind: 'chart', anchor, w: 9, h: 9, chart } as never))
  await expect(refresh('item,shelf\npen,A')).rejects.toThrow(': price.')
  await refresh('price,item\n4,pen\n6,ink')
  expect(column(2)).toEqual(['price', 4, 6])
})
