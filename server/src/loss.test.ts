/*
 * Fills a workbook, copies its state into a second Yjs document that plays the server, and lets
 * one act change the workbook. The updates that the act causes are merged and put to `losesMuch`,
 * while the copy still stands as it was before. The copy and the listener come after the filling,
 * so only the act is judged.
 */
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { watchChanges } from '../../src/renderer/src/sheet/changeLog/watching'
import { shiftCells } from '../../src/renderer/src/sheet/model/positions'
import type { CellRecord } from '../../src/renderer/src/sheet/model/records'
import type { Sheet, Workbook } from '../../src/renderer/src/sheet/model/workbook'
import { bookOf, CALC, put } from '../../src/renderer/src/sheet/testing/books'
import { sortRange } from '../../src/renderer/src/sheet/testing/lists'
import { losesMuch } from './loss'

/**
 * Four filled cells a row, so 25 rows make 100. The first column counts down, so that sorting it
 * upwards turns the list round.
 */
const list = (rows: number) => Array.from({ length: rows }, (_, r) => [rows - r, `name ${r}`, r * 10, 'paid'])

const rewrite = (book: Workbook, sheet: Sheet, change: (cell: CellRecord) => CellRecord | null) => {
  const keys = [...sheet.cells.keys()]
  book.setCells({ sheet, keys, records: keys.map(k => sheet.cells.get(k)!).map(change) })
}
const empty = (book: Workbook, sheet: Sheet) => rewrite(book, sheet, () => null)
const format = (book: Workbook, sheet: Sheet, s: CellRecord['s']) =>
  rewrite(book, sheet, cell => ({ ...cell, s }))
/**
 * The records stay and only their values go, which still counts as loss because a format alone is
 * no filled cell.
 */
const clearFormatted = (book: Workbook, sheet: Sheet) => rewrite(book, sheet, ({ s }) => ({ s }))

// Five rows are 20 cells: too few for the limit of 100, but more than half of all. Two rows are 8,
// under the least of 10. Eight rows of 25 take 32 of 100 cells, which is neither; thirty rows take
// 120 and pass the limit.
test.each<[string, number, (book: Workbook, sheet: Sheet) => unknown, boolean]>([
  ['a list that is deleted', 25, empty, true],
  ['a short list that is deleted', 5, empty, true],
  ['a few cells that are deleted', 2, empty, false],
  ['formatted cells that are emptied', 25, clearFormatted, true],
  ['cells that are formatted', 25, (b, s) => format(b, s, { i: true }), false],
  ['cells that are typed over', 25, (b, s) => put(b, s, list(25).reverse()), false],
  ['rows that move down', 25, (b, s) => shiftCells(b, s, 'rows', 0, 1), false],
  ['some deleted rows', 25, (b, s) => shiftCells(b, s, 'rows', 3, -8), false],
  ['many deleted rows', 100, (b, s) => shiftCells(b, s, 'rows', 3, -30), true],
  [
    'rows that are sorted',
    25,
    (b, s) =>
      sortRange(b, s, CALC, { top: 0, left: 0, bottom: 24, right: 3 }, [{ col: 0, desc: false }], false),
    false,
  ],
])('of a workbook, %s', (_name, rows, act, expected) => {
  const { book, sheet } = bookOf()
  watchChanges(book, () => 'Huda')
  for (const [r, cells] of list(rows).entries()) put(book, sheet, [cells], r)
  format(book, sheet, { b: true })
  const server = new Y.Doc()
  Y.applyUpdate(server, Y.encodeStateAsUpdate(book.ydoc))
  const updates: Uint8Array[] = []
  book.ydoc.on('update', update => updates.push(update))
  act(book, sheet)
  // Without this, an act that did nothing could pass where false is expected.
  expect(updates.length).toBeGreaterThan(0)
  // Merged, so that what is written anew offsets what it replaces. The empty map means that no
  // version has any of it.
  expect(losesMuch(server, Y.decodeUpdate(Y.mergeUpdates(updates)), new Map())).toBe(expected)
})
