/*
 * Makes small workbooks, changes their rows, columns or names through `shiftCells`, `renameSheet`
 * and `renameTable`, and reads back what the stored records say afterwards. Places count from 0
 * and a negative count deletes, so (4, -2) takes out rows 5 and 6 as they read on screen. The
 * records are written straight into the sheet's maps and fields, so their positions must be right
 * before the shift. Where undo is checked on charts, the chart is first stored under the origin
 * 'seed' and `stopCapturing` is called, so that undo goes back to the seeded chart and no further.
 */
import { describe, expect, test } from 'vitest'
import { bookOf, typedIn } from '../testing/books'
import { parseRange, rangeName } from './address'
import { renameSheet, renameTable, shiftCells } from './positions'
import type { CellRange, SheetObject } from './records'

/**
 * For texts that are known to parse: the `!` hides a null from `parseRange`, which would only show
 * up later.
 */
const range = (text: string) => parseRange(text)!
/**
 * Lets a missing range through as it is, so a record that went compares as undefined with the
 * table's expected value.
 */
const named = (at?: CellRange | null) => at && rangeName(at)

describe('rows and columns take everything along', () => {
  // Place 4 is row 5. An insertion there moves A5:B10 whole, stretches A3:B10, which it falls
  // inside, and leaves A1:B4, which ends just above. Deleting rows 5 and 6 leaves nothing of
  // A5:B6, takes two rows out of the middle of A4:B8, and cuts the first row off A6:B9: rows 7 to
  // 9 become 5 to 7. Whole columns don't change with rows.
  test.each([
    ['A5:B10', 4, 2, 'A7:B12'],
    ['A3:B10', 4, 2, 'A3:B12'],
    ['A1:B4', 4, 2, 'A1:B4'],
    ['A5:B6', 4, -2, undefined],
    ['A4:B8', 4, -2, 'A4:B6'],
    ['A6:B9', 4, -2, 'A5:B7'],
    ['A:B', 4, 2, 'A:B'],
  ])('a range %s, at %i by %i, becomes %s', (text, at, count, expected) => {
    const { book, sheet } = bookOf([[1]])
    const at0 = range(text)
    // The same range goes into five fields and a table, as each of the six has its own entry in
    // the registry that moves it.
    book.setSheet(sheet.id, {
      cond: [{ id: 'c', range: at0, kind: 'blank' }],
      validations: [{ range: at0, type: 'any' }],
      editRanges: [{ title: 't', range: at0 }],
      filter: { range: at0, criteria: {} },
      page: { area: at0 },
    })
    sheet.tables.set('t', {
      name: 'T',
      range: at0,
      style: 'green',
      header: true,
      totals: false,
      banded: true,
    })
    shiftCells(book, sheet, 'rows', at, count)
    const { cond, validations, editRanges, filter, page } = sheet.info()
    const ranges = [cond?.[0].range, validations?.[0].range, editRanges?.[0].range, filter?.range, page?.area]
    // Five ranges from the fields and one from the table. The optional chaining above turns a
    // removed field into undefined.
    expect([...ranges, sheet.tables.get('t')?.range].map(named)).toEqual(Array(6).fill(expected))
  })

  test('what hangs on cells moves with them or goes', () => {
    const { book, sheet } = bookOf([['x']])
    const picture = (r: number): SheetObject => ({
      kind: 'picture',
      anchor: { r, c: 0, dx: 3, dy: 4 },
      w: 9,
      h: 9,
    })
    const thread = { id: 'i', items: [], resolved: false }
    sheet.objects.set('in', picture(5))
    sheet.objects.set('below', picture(8))
    sheet.comments.set('5,2', thread)
    sheet.comments.set('8,2', thread)
    sheet.sparks.set('3,2', { type: 'line', range: 'A9:A10' })
    book.setSheet(sheet.id, { page: { rowBreaks: [3, 5, 9], titleRows: [0, 1] } })
    // Rows 4, 5 and 6 go. The picture on row 5 is kept and takes the place of the next row left,
    // 4, while the one on row 8 moves to 5.
    shiftCells(book, sheet, 'rows', 4, -3)
    expect([sheet.objects.get('in')?.anchor.r, sheet.objects.get('below')?.anchor.r]).toEqual([4, 5])
    // This is the thread from row 8, which moved to row 5; the one that stood there went with its
    // row.
    expect([...sheet.comments.keys()]).toEqual(['5,2'])
    expect(sheet.sparks.get('3,2')?.range).toBe('A6:A7')
    // Break 5 is dropped with its row and 9 becomes 6; 3 and the title rows lie above the
    // deletion.
    expect(sheet.field('page')).toEqual({ rowBreaks: [3, 6], titleRows: [0, 1] })
  })

  test('choices and fields that go by column are counted anew', () => {
    const { book, sheet } = bookOf([['a', 'b', 'c']])
    book.setSheet(sheet.id, {
      filter: {
        range: range('A1:C9'),
        criteria: { 1: ['x'] },
        rules: { 2: { kind: 'average' } },
      },
    })
    sheet.pivots.set('p', {
      source: "'Sheet1'!A1:C9",
      name: 'P',
      rows: [0],
      cols: [1],
      values: [
        { col: 2, fn: 'sum' },
        { col: -1, fn: 'sum', calc: 'x' },
      ],
      filters: { 2: ['y'] },
      at: { r: 0, c: 5 },
    })
    // A new column B pushes old columns 1 and 2 to 2 and 3. Pivot fields are counted from the left
    // of the source, here column A, so they change by the same amount.
    shiftCells(book, sheet, 'cols', 1, 1)
    expect(sheet.field('filter')).toEqual({
      range: range('A1:D9'),
      criteria: { 2: ['x'] },
      rules: { 3: { kind: 'average' } },
    })
    // Column -1 marks a value that no source column feeds, so it must stay -1. The source also
    // loses its needless quotes, because a reference that moves is written anew.
    expect(sheet.pivots.get('p')).toMatchObject({
      source: 'Sheet1!A1:D9',
      rows: [0],
      cols: [2],
      values: [{ col: 3 }, { col: -1 }],
      filters: { 3: ['y'] },
      at: { r: 0, c: 6 },
    })
  })

  test('texts that name cells follow, on every sheet', () => {
    const { book, sheet } = bookOf([[1, '=A3'], [], [3]])
    const other = book.sheet(book.addSheet('Other'))!
    book.setCell(other, 0, 0, { f: '=Sheet1!A3+A3' })
    const chart = { type: 'column', title: '', range: 'Sheet1!A1:A3' }
    other.objects.set('c', { kind: 'chart', anchor: { r: 5, c: 0, dx: 0, dy: 0 }, w: 9, h: 9, chart })
    book.setSheet(sheet.id, {
      validations: [{ range: range('B1'), type: 'list', a: '=$A$1:$A$3' }],
      scenarios: [{ name: 's', cells: 'A1:A3', values: ['1', '2', '=A3'] }],
      dataTables: [{ range: range('D1:E3'), rowInput: 'A3' }],
    })
    // Deletes the empty second row, so what pointed at A3 of this sheet must point at A2.
    shiftCells(book, sheet, 'rows', 1, -1)
    expect(typedIn(sheet)).toEqual([
      [1, '=A2'],
      [3, null],
    ])
    // Only the reference that names Sheet1 follows; the plain A3 means a cell of the other sheet,
    // whose rows stay.
    expect(typedIn(other)).toEqual([['=Sheet1!A2+A3']])
    expect(other.objects.get('c')).toMatchObject({ anchor: { r: 5 }, chart: { range: 'Sheet1!A1:A2' } })
    const { validations, scenarios, dataTables } = sheet.info()
    expect(validations?.[0].a).toBe('=$A$1:$A$2')
    // The values pair with cells by order, so '2' goes with A2, and the cells left are listed one
    // by one.
    expect(scenarios).toEqual([{ name: 's', cells: 'A1,A2', values: ['1', '=A2'] }])
    expect(dataTables).toEqual([{ range: range('D1:E2'), rowInput: 'A2' }])
  })

  test("a chart's headings, labels and series follow, and go with their cells", () => {
    const { book, sheet } = bookOf([['City', 2023, 2024]])
    const other = book.sheet(book.addSheet("It's"))!
    const parts = { headings: 'Sheet1!A1:C1', labels: 'Sheet1!A1:A3', leftOut: '' }
    const series = [
      { values: 'Sheet1!B2:B3,Sheet1!B7', name: 'Sheet1!B1', text: 'typed' },
      { values: 'Sheet1!A2:A3' },
    ]
    const chart = { type: 'column', title: '', range: 'Sheet1!A1:A3,Sheet1!C1:C3', parts, series }
    const object = { kind: 'chart', anchor: { r: 5, c: 0, dx: 0, dy: 0 }, w: 9, h: 9, chart } as const
    book.ydoc.transact(() => other.objects.set('c', object), 'seed')
    const moved = () => other.objects.get('c')!.chart
    book.undo.stopCapturing()
    // The new row lies inside A1:A3, which grows to A1:A4, but above B2:B3 and B7, which move down
    // to B3:B4 and B8.
    shiftCells(book, sheet, 'rows', 1, 1)
    expect(moved()).toMatchObject({ range: 'Sheet1!A1:A4,Sheet1!C1:C4', parts: { labels: 'Sheet1!A1:A4' } })
    // Deleting row 1 takes the headings and the first series' name, and brings its values back to
    // B2:B3 and B7. Deleting column A then takes the labels, the first area of the range and the
    // whole second series, whose values all stood there.
    shiftCells(book, sheet, 'rows', 0, -1)
    shiftCells(book, sheet, 'cols', 0, -1)
    expect(moved()).toEqual({
      ...chart,
      range: 'Sheet1!B1:B3',
      parts: { headings: '', labels: '', leftOut: '' },
      series: [{ values: 'Sheet1!A2:A3,Sheet1!A7', text: 'typed' }],
    })
    renameSheet(book, sheet, "It's all")
    // An apostrophe inside a quoted sheet name is doubled, in every area of the list.
    expect(moved()?.series?.[0].values).toBe("'It''s all'!A2:A3,'It''s all'!A7")
    book.undo.undo()
    // One undo takes back the three shifts and the rename together.
    expect(moved()).toEqual(chart)
  })

  // `fitted` and `colors` go by the place of a series, and '' holds the place of one without a
  // colour of its own. A column before the first series therefore turns `fitted` [1, 2] into [2,
  // 3] and puts '' in front of the colours. In the pie, the colours go by row instead: a row
  // between x and y puts '' between their two.
  const COMBO = { type: 'combo', columns: 2, fitted: [1, 2], colors: ['#aa0000', '', '#00cc00'] }
  test.each([
    [
      'a column before the series',
      COMBO,
      'cols',
      1,
      1,
      { columns: 3, fitted: [2, 3], colors: ['', '#aa0000', '', '#00cc00'] },
    ],
    ['a column at the end', COMBO, 'cols', 4, 1, COMBO],
    [
      'without the first series',
      COMBO,
      'cols',
      1,
      -1,
      { columns: 1, fitted: [0, 1], colors: ['', '#00cc00'] },
    ],
    ['without the headings', COMBO, 'rows', 0, -1, COMBO],
    [
      'a slice more',
      { type: 'pie', colors: ['#aa0000', '#00cc00'] },
      'rows',
      2,
      1,
      { colors: ['#aa0000', '', '#00cc00'] },
    ],
  ] as const)(
    'colours and kinds stay with their series and slices: %s',
    (_name, look, axis, at, count, then) => {
      const { book, sheet } = bookOf([
        ['City', 'a', 'b', 'c'],
        ['x', 1, 2, 3],
        ['y', 4, 5, 6],
      ])
      const parts = { headings: 'A1:D1', labels: 'A1:A3', leftOut: '' }
      // The JSON round trip makes a plain, mutable copy of the `as const` case.
      const chart = JSON.parse(JSON.stringify({ title: '', range: 'A1:D3', parts, ...look }))
      const anchor = { r: 5, c: 0, dx: 0, dy: 0 }
      book.ydoc.transact(() => sheet.objects.set('c', { kind: 'chart', anchor, w: 9, h: 9, chart }), 'seed')
      book.undo.stopCapturing()
      shiftCells(book, sheet, axis, at, count)
      expect(sheet.objects.get('c')?.chart).toMatchObject(then)
      book.undo.undo()
      expect(sheet.objects.get('c')?.chart).toEqual(chart)
    },
  )

  test('cells are never pushed off the sheet', () => {
    const { book, sheet } = bookOf()
    // Row 1,048,575 is the last one, so any inserted row would push this value off. The shift must
    // refuse before it changes anything.
    book.setCell(sheet, 1_048_575, 0, { v: 'last' })
    expect(shiftCells(book, sheet, 'rows', 0, 1)).toBe(false)
    expect(sheet.cell(1_048_575, 0)?.v).toBe('last')
  })
})

test('names move with the step and come back with its undo, unless they changed since', () => {
  const { book, sheet } = bookOf([[1], [2]])
  const names = () => Object.fromEntries(Object.entries(book.prop('names')!).map(([k, { ref }]) => [k, ref]))
  book.setProp('names', { one: { ref: '=Sheet1!$A$2' }, two: { ref: '=Sheet1!$A$2' } })
  shiftCells(book, sheet, 'rows', 0, 1)
  expect(names()).toEqual({ one: '=Sheet1!$A$3', two: '=Sheet1!$A$3' })
  // Changes `two` after the shift. Undo and redo may then move only `one`, since putting back the
  // whole property would lose '=7'.
  book.setProp('names', { ...book.prop('names'), two: { ref: '=7' } })
  book.undo.undo()
  expect(names()).toEqual({ one: '=Sheet1!$A$2', two: '=7' })
  book.undo.redo()
  expect(names()).toEqual({ one: '=Sheet1!$A$3', two: '=7' })
  book.undo.undo()
  expect(names()).toEqual({ one: '=Sheet1!$A$2', two: '=7' })
})

test('a new name of a sheet or a table reaches everything that names it', () => {
  const { book, sheet } = bookOf([['x'], ['=SUM(T[x])+Sheet1!A1']])
  sheet.tables.set('t', {
    name: 'T',
    range: range('A1:A2'),
    style: 'green',
    header: true,
    totals: false,
    banded: true,
  })
  sheet.sparks.set('0,3', { type: 'line', range: 'Sheet1!A1:A2' })
  book.setProp('names', { n: { ref: '=Sheet1!$A$1' } })
  // The new name has a space, so quotes must appear wherever it is named: in the cell, the
  // sparkline and the defined name. The table's rename then rewrites the same formula and must
  // keep them.
  renameSheet(book, sheet, 'ورقة 1')
  renameTable(book, sheet, 't', 'Sales')
  expect(sheet.cell(1, 0)?.f).toBe("=SUM(Sales[x])+'ورقة 1'!A1")
  expect(sheet.sparks.get('0,3')?.range).toBe("'ورقة 1'!A1:A2")
  expect(book.prop('names')?.n.ref).toBe("='ورقة 1'!$A$1")
})

test('a shape that only its file draws outlives the rows that it lies on', () => {
  const { book, sheet } = bookOf([[1], [2], [3], [4], [5]])
  const shape = { part: 'xl/drawings/drawing1.xml', index: 0, above: 0 }
  book.setSheet(sheet.id, { fileShapes: [{ ...shape, range: range('B2:C3') }] })
  const cells = () => sheet.field('fileShapes')!.map(each => rangeName(each.range))
  // Two rows inserted at the top move B2:C3 to B4:C5. Deleting rows 3 to 5 then leaves nothing of
  // it, so it shrinks to a single cell at the first row left, B3, instead of being dropped.
  shiftCells(book, sheet, 'rows', 0, 2)
  expect(cells()).toEqual(['B4:C5'])
  shiftCells(book, sheet, 'rows', 2, -3)
  expect(cells()).toEqual(['B3'])
})

test('a link to a place in the workbook leads to the sheet under its new name', () => {
  const { book, sheet } = bookOf([
    [{ v: 'go', link: '#Data!B2' }, { f: '=Data!A1', link: "#'Data'!A1" }, { link: 'https://a.b/#Data!A1' }],
  ])
  const data = book.sheet(book.addSheet('Data'))!
  renameSheet(book, data, 'May 1')
  const links = () => [0, 1, 2].map(c => sheet.cell(0, c)?.link)
  expect(links()).toEqual(["#'May 1'!B2", "#'May 1'!A1", 'https://a.b/#Data!A1'])
  expect(sheet.cell(0, 1)?.f).toBe("='May 1'!A1")
  book.undo.undo()
  // Undo restores the texts as typed, including the quotes that 'Data' did not need.
  expect(links()).toEqual(['#Data!B2', "#'Data'!A1", 'https://a.b/#Data!A1'])
})
