// What a workbook is made of beside its cells: tables, geometry, pages, views and its plain record.

import { describe, expect, test } from 'vitest'
import * as Y from 'yjs'
import { bookOf, CALC, put, typedIn } from '../testing/books'
import { parseRange, rangeName } from './address'
import { bookToData, type CellPieces, loadBookData, readyCells } from './bookData'
import { Axis, Layout } from './layout'
import { joinLists } from './lists/newRecords'
import { createTable, setTotals } from './lists/tableEdits'
import { findTable, nextTableName, structuredRange, tableLook } from './lists/tables'
import { stepText } from './macros'
import type { BookData, TableDef } from './records'
import { finish } from './slices'
import { setTheme, themeOf } from './theme'
import { applyLook, lookOf, sheetLook } from './views'
import { Workbook } from './workbook'

const range = (text: string) => parseRange(text)!

describe('tables', () => {
  test('data without titles moves down; what stands below is never written over', () => {
    const { book, sheet } = bookOf([
      [1, '=A1'],
      [2, 3],
    ])
    // `false` says that the range has no titles, so a row of them goes in at the top. The formula
    // `=A1` moves down with its row and becomes `=A2`, and table and filter both end one row
    // lower, at B3.
    const id = createTable(book, sheet, range('A1:B2'), false)!
    expect(typedIn(sheet)).toEqual([
      ['العمود1', 'العمود2'],
      [1, '=A2'],
      [2, 3],
    ])
    expect([sheet.tables.get(id)?.range, sheet.field('filter')?.range]).toEqual([
      range('A1:B3'),
      range('A1:B3'),
    ])
    // Here a filled cell touches the range from below. The title row has to push it from A2 to A3
    // rather than let the moved 1 overwrite it.
    const tight = bookOf([[1], ['below']])
    createTable(tight.book, tight.sheet, range('A1'), false)
    expect(typedIn(tight.sheet).flat()).toEqual(['العمود1', 1, 'below'])
  })

  test('totals sum numbers that are no dates, keep the cells below and go again', () => {
    // The value is a plain number and only its format makes it a date, so the choice of columns to
    // sum has to look at the format too.
    const date = { v: 5, s: { fmt: 'd/m/yyyy' } }
    // Column d holds a formula that gives text, so it gets no sum. Row 3 is filled both under the
    // table and beside it in column E, and both cells must still share a row after the totals push
    // in.
    const { book, sheet } = bookOf([
      ['a', 'b', 'c', 'd'],
      ['x', date, 2, '=IF(C2=0,"open","done")'],
      ['below', null, null, null, 'beside'],
    ])
    const id = createTable(book, sheet, range('A1:D2'), true)!
    setTotals(book, sheet, CALC, id, true)
    expect(typedIn(sheet).slice(2)).toEqual([
      ['الإجمالي', null, '=SUBTOTAL(109,C2)', null, null],
      ['below', null, null, null, 'beside'],
    ])
    setTotals(book, sheet, CALC, id, false)
    // The totals row is emptied but not taken out: were it removed, `below` would stand at index 2
    // again.
    expect(typedIn(sheet)[2]).toEqual([null, null, null, null, null])
    // Fills A3, the row that the totals left empty. Joining then stretches table and filter from
    // bottom 1 to bottom 2, counted from zero.
    put(book, sheet, [['y']], 2)
    joinLists(book, sheet, CALC, range('A3'))
    expect([sheet.tables.get(id)?.range.bottom, sheet.field('filter')?.range.bottom]).toEqual([2, 2])
  })

  test('structured references', () => {
    const { book, sheet } = bookOf([['Region', 'Units', 'Price']])
    const def: TableDef = {
      name: 'Sales',
      range: range('A1:C11'),
      style: 'green',
      header: true,
      totals: true,
      banded: true,
    }
    sheet.tables.set('t', def)
    const at = { sheet, r: 4, c: 2 }
    for (const [text, expected] of [
      ['Sales', 'A2:C10'],
      ['sales[#All]', 'A1:C11'],
      ['Sales[#Headers]', 'A1:C1'],
      ['Sales[#Totals]', 'A11:C11'],
      ['Sales[Units]', 'B2:B10'],
      ['Sales[[#Data],[Price]]', 'C2:C10'],
      ['Sales[[Units]:[Price]]', 'B2:C10'],
      ['Sales[@Units]', 'B5'],
      ['[@Units]', 'B5'],
      ['Sales[[#This Row],[Units]]', 'B5'],
      ['Sales[Cost]', null],
      ['Other', null],
    ] as const) {
      const found = structuredRange(book, text, at)
      // A null result passes through as null, and the text goes along as the message, so a failure
      // tells which reference broke.
      expect(found && rangeName(found.range), text).toBe(expected)
    }
    expect(structuredRange(book, '[@Units]', { sheet, r: 20, c: 2 })).toBeNull()
    expect(findTable(book, 'SALES')?.id).toBe('t')
    expect(tableLook(def, 1, 0)).toMatchObject({ fill: '#e2f0e7' })
    expect(tableLook(def, 2, 0)).not.toHaveProperty('fill')
    expect(tableLook(def, 0, 0)).toHaveProperty('color')
    // A cell's own fill replaces that of the header, and the text colour that goes with the
    // header's fill is then left out as well.
    expect(tableLook(def, 0, 0, { fill: '#dde6f0' })).not.toHaveProperty('color')
    const unstyled = { ...def, style: 'lightBlue', fileStyle: '' }
    expect(tableLook(unstyled, 0, 0)).toEqual({})
    expect(tableLook({ ...unstyled, style: 'blue' }, 0, 0)).toMatchObject({ fill: '#2e75b6' })
    // Names are compared without regard to case: `TABLE1` already takes up Table1, so the next
    // free one is Table2.
    sheet.tables.set('u', { ...def, name: 'TABLE1' })
    expect(nextTableName(book)).toBe('Table2')
  })
})

describe('geometry', () => {
  test('an axis measures from its few own sizes', () => {
    const plain = new Axis(72, 16_384, new Map())
    // A position on a border belongs to the later column: 215 is still in column 2, 216 = 3 × 72
    // begins column 3. Positions outside are held to the first and last column.
    expect([plain.start(3), plain.at(215), plain.at(216), plain.at(-5), plain.at(1e9)]).toEqual([
      216, 2, 3, 0, 16_383,
    ])
    // The sizes are given out of order on purpose of the check: column 2 starts at 72 + 100 = 172
    // whatever their order. Having no width, it shares that start with column 3, and position 172
    // falls to column 3.
    const own = new Axis(
      72,
      16_384,
      new Map([
        [2, 0],
        [1, 100],
      ]),
    )
    expect([own.start(2), own.start(3), own.sizeOf(2), own.at(172)]).toEqual([172, 172, 0, 3])
  })

  test('large text grows a row, unless it has a height or is hidden', () => {
    const size = (points: number) => ({ v: 1, s: { size: points } })
    const { book, sheet } = bookOf([[size(14), size(18)], [size(18)], [size(18)], [size(12)]])
    book.setRowHeight(sheet, [1], 25)
    const layout = new Layout(sheet, new Set([2]))
    // Row 0 follows its largest text, 18 points. Row 1 holds the same size but keeps its set
    // height, row 2 is hidden by the set given to the layout, and 12 points is the limit that does
    // not yet grow a row.
    expect([0, 1, 2, 3].map(r => layout.rowH(r))).toEqual([37, 25, 0, 22])
  })
})

test('views put back what they keep and leave the rest', () => {
  const { book, sheet } = bookOf([[1]])
  book.setHidden(sheet, 'rows', [3], true)
  sheet.rows.set('7', { hidden: true, lvl: 1 })
  const view = sheetLook(sheet)
  // Both looks are taken before anything is frozen or filtered. This narrower one clears the
  // frozen rows when applied but leaves the filter alone; the full one also removes the filter and
  // hides row 3 again.
  const panes = lookOf(sheet, 1, false, false)
  book.setSheet(sheet.id, { freezeRows: 2, filter: { range: range('A1'), criteria: {} } })
  book.setHidden(sheet, 'rows', [3], false)
  applyLook(book, sheet, panes)
  expect([sheet.field('freezeRows'), sheet.field('filter')]).toEqual([
    undefined,
    { range: range('A1'), criteria: {} },
  ])
  applyLook(book, sheet, view)
  expect([sheet.field('filter'), sheet.rowHeight(3), sheet.rowHeight(7)]).toEqual([undefined, 0, 0])
})

test('macro steps in words, and a theme over the default', () => {
  const step = { kind: 'select', top: 0, left: 0, bottom: 2, right: 1 } as const
  expect([stepText(step, true), stepText(step, false)]).toEqual(['تحديد [+0, +0]:[+2, +1]', 'تحديد A1:B3'])
  const { book } = bookOf()
  setTheme(book, { fonts: 'arial' })
  expect(themeOf(book)).toEqual({ colors: 'office', fonts: 'arial', effect: 'none' })
})

describe('the plain record', () => {
  const load = (data: BookData, origin?: string) => {
    const book = new Workbook(new Y.Doc())
    loadBookData(book, data, origin)
    return book
  }

  test('a copy of a loaded copy is the same text', () => {
    const { book, sheet } = bookOf([[1, '=A1'], [{ v: 'x', s: { b: true } }]])
    const other = book.addSheet('Other')
    sheet.comments.set('0,0', { id: 'i', items: [], resolved: false })
    book.merge(sheet, range('A4:B5'))
    // A scope is stored as a sheet's id, which differs in each loaded copy, so the record holds
    // its place, `#1`, instead. A scope that matches no sheet stays as it is.
    book.setProp('names', {
      [`n@${other}`]: { ref: '=1', scope: other },
      gone: { ref: '=1', scope: 'deleted1' },
    })
    const data = bookToData(book)
    expect(data.props?.names).toEqual({
      [`n@${other}`]: { ref: '=1', scope: '#1' },
      gone: { ref: '=1', scope: 'deleted1' },
    })
    expect(data.sheets[1]).not.toHaveProperty('comments')
    const again = load(data, 'seed')
    // Comparing text also checks the order of keys, which a comparison of objects would let pass.
    expect(JSON.stringify(bookToData(again))).toBe(JSON.stringify(data))
    expect(again.undo.canUndo()).toBe(false)
    expect(again.prop('names')?.[`n@${other}`].scope).toBe(again.sheets()[1].id)
  })

  test('cells that come in pieces stand where the others do, here and on other devices', () => {
    const others = { name: 'b', cells: { '0,0': { v: 1 } }, rows: { '1': { h: 40 } } }
    const cellsFrom = (from: number) =>
      Object.fromEntries(Array.from({ length: 9 }, (_, i) => [`${from + i},1`, { v: from + i }]))
    const data: BookData = { sheets: [{ name: 'a' }, others, { name: 'c' }], props: { calc: 'manual' } }
    // Pieces of one sheet have to follow each other: `readyCells` fills the map it made last and
    // counts its entries once the next piece names another sheet.
    const pieces: CellPieces = [
      [0, JSON.stringify(cellsFrom(0))],
      [0, JSON.stringify(cellsFrom(9))],
      [2, JSON.stringify(cellsFrom(0))],
    ]
    const book = new Workbook(new Y.Doc())
    const device = new Y.Doc()
    const updates: Uint8Array[] = []
    // Listening starts before the cells are made ready, so the empty list below proves that this
    // step sends nothing to other devices.
    book.ydoc.on('update', update => updates.push(update))
    const ready = finish(readyCells(book, data, pieces))
    expect(updates).toEqual([])
    // Needs the same `data` as `readyCells`, which counted the record's entries to know where the
    // prepared cells will follow.
    loadBookData(book, data, undefined, ready)
    for (const update of updates) Y.applyUpdate(device, update)
    const expected = load({
      ...data,
      sheets: [
        { name: 'a', cells: { ...cellsFrom(0), ...cellsFrom(9) } },
        others,
        { name: 'c', cells: cellsFrom(0) },
      ],
    })
    const [own, theirs] = [book, new Workbook(device)].map(bookToData)
    expect([own, theirs]).toEqual(Array(2).fill(bookToData(expected)))
    expect(book.sheets().map(sheet => sheet.cell(8, 1)?.v)).toEqual([8, undefined, 8])
  })

  test('gaps are filled, and properties stay where the record has none', () => {
    const book = load({ sheets: [{ name: 'a' }, {}], props: { calc: 'manual' } })
    expect(book.sheets().map(sheet => sheet.name)).toEqual(['a', 'Sheet2'])
    loadBookData(book, { sheets: [] })
    expect([book.sheets().map(sheet => sheet.name), book.prop('calc')]).toEqual([['Sheet1'], 'manual'])
    // Empty properties differ from none: with `{}` each property that the record lacks is deleted,
    // except `dateOrder`, while the load before had no `props` and left `calc` alone.
    loadBookData(book, { sheets: [], props: {} })
    expect(book.prop('calc')).toBeUndefined()
  })
})
