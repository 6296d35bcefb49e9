// What is kept up to date from changed cells must equal what reading the whole sheet gives.

import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Calc } from '../calc'
import { keptStats } from '../conditional/stats'
import { bookOf } from '../testing/books'
import { columnValues } from '../testing/lists'
import { randomFrom } from '../testing/random'
import { inRange, key, parseRange, unkey } from './address'
import { copyRange } from './clipboard'
import { findAll } from './find'
import { layoutOf } from './layout'
import { filteredRows, filteredRowsSoon, reapplyFilters } from './lists/filteredRows'
import { columnKind, filterSteps } from './lists/filtering'
import { shiftCells } from './positions'
import type { CellRecord, SheetFilter } from './records'
import { finish, sortNumberSteps, sortSteps } from './slices'
import { autoFormatOf } from './text/cellText'
import { SHORT_DATE } from './text/formats'
import type { Sheet } from './workbook'

const range = (text: string) => parseRange(text)!

/**
 * Compares what the sheet keeps at hand (its used end, cell lookup, merges and row heights) with
 * answers worked out here from its stored records. It can be called in the middle of a transaction
 * too, where those answers must already be right.
 */
function expectIndexed(sheet: Sheet): void {
  const places = [...sheet.cells.keys()].map(unkey)
  // The -1 is the answer for a sheet without cells: its used end is then row -1, column -1.
  const last = (part: 0 | 1) => Math.max(-1, ...places.map(place => place[part]))
  expect(sheet.usedEnd()).toEqual({ row: last(0), col: last(1) })
  const areas = sheet.mergeList()
  for (let r = 0; r < 45; r++) {
    const row = [0, 1, 2, 3, 4].map(c => sheet.cells.get(key(r, c)))
    expect(row.map((_, c) => sheet.cell(r, c))).toEqual(row)
    // Column 3 is the one to ask, as the merges made below have their left edge there.
    expect(sheet.mergeAt(r, 3)).toEqual(areas.find(area => inRange(area, r, 3)) ?? null)
    // A height set by hand wins; otherwise one cell with a font size makes the row 40 high. The
    // one size in use here is 20.
    const isTall = row.some(cell => cell?.s?.size)
    expect(layoutOf(sheet).rowH(r)).toBe(sheet.rows.get(String(r))?.h ?? (isTall ? 40 : 22))
  }
}

/**
 * '3.0' is how a 3 looks in the format 0.0, while in General it looks like '3'. So a change of
 * format alone can change the text that a ticked list is held against.
 */
const FILTERS: Omit<SheetFilter, 'range'>[] = [
  { criteria: { 0: ['1', '2', '3.0', ''] } },
  { criteria: { 1: ['a', '4'] }, rules: { 0: { kind: 'custom', a: { op: 'gt', v: '1' } } } },
  { criteria: {}, rules: { 0: { kind: 'top', n: 5 } } },
  { criteria: {}, rules: { 1: { kind: 'color', color: null } } },
]

// The seed picks the filter by its remainder of 4 and the kind of list by its half: seeds 1 and 5
// share a filter, but 1 has the list A1:B40 and 5 the whole columns A:B.
test.each([0, 1, 2, 3, 4, 5, 6, 7])(
  'indexes, filtered rows and statistics follow random changes (%i)',
  seed => {
    const { int, pick } = randomFrom(seed)
    const { book, sheet } = bookOf([['n', 'm', 2]])
    const calc = new Calc(book)
    const list = range(seed < 4 ? 'A1:B40' : 'A:B')
    book.ydoc.transact(
      () => book.setSheet(sheet.id, { filter: { range: list, ...FILTERS[seed % 4] } }),
      'seed',
    )
    // Records of the list that ends by itself are known again by their numbers.
    const ids = () => Array.from({ length: 45 }, (_, r) => sheet.cell(r, 5)?.v)
    if (seed < 4) {
      const number = () => {
        for (let r = 0; r < 45; r++) book.setCell(sheet, r, 5, { v: r })
      }
      book.ydoc.transact(number, 'seed')
    }
    // Built anew for every pick, so the numbers differ between calls. The formulas read C1, which
    // lets an edit there change values in the list without touching its cells.
    const records = (): (CellRecord | null)[] => [
      null,
      { v: int(1, 5) },
      { v: 'a' },
      { v: 3, s: { fmt: '0.0' } },
      { v: 2, s: { size: 20, fill: '#ff0000' } },
      { f: `=$C$1*${int(1, 2)}` },
    ]
    const type = () => book.setCell(sheet, int(1, 38), int(0, 1), pick(records()))
    // Typing stands here three times to be picked more often, in 3 of 11 cases on average.
    const changes = [
      type,
      type,
      type,
      () => book.setCell(sheet, 0, 2, { v: int(1, 3) }),
      () => book.styleCells(sheet, range(`A${int(2, 30)}`), { fmt: pick(['0.0', undefined]) }),
      () => book.merge(sheet, { top: int(20, 31), left: 3, bottom: int(32, 3000), right: 4 }),
      () => book.setRowHeight(sheet, [int(0, 30)], pick([50, null])),
      () => shiftCells(book, sheet, 'rows', int(2, 20), pick([1, -1])),
      () => book.undo.undo(),
      () =>
        book.transact(() => {
          type()
          // Checked between two edits of one transaction: an index brought up to date only at its
          // end would fail here.
          expectIndexed(sheet)
          type()
        }),
      () => {
        // A second document takes over the whole state, writes a cell and sends everything back.
        // The edit thus reaches the book as a Yjs update and not through the book's own methods.
        const other = new Y.Doc()
        Y.applyUpdate(other, Y.encodeStateAsUpdate(book.ydoc))
        other
          .getMap<Y.Map<any>>('sheets')
          .get(sheet.id)!
          .get('cells')
          .set(key(int(1, 42), 0), { v: 9 })
        Y.applyUpdate(book.ydoc, Y.encodeStateAsUpdate(other), 'remote')
      },
    ]
    // Steps 0, 12, 24 and so on reapply the filter and change nothing; the others make one random
    // change and leave the filter as it was applied.
    for (let step = 0; step < 120; step++) {
      if (step % 12 === 0) reapplyFilters(sheet, calc)
      const before = ids()
      // Row numbers shift when rows are inserted or deleted, so hidden records are remembered by
      // their number in column F.
      const hiddenBefore = new Set([...filteredRows(sheet, calc)].map(r => before[r]))
      if (step % 12) pick(changes)()
      // Ends the undo step, or Yjs could merge quick changes into one and a later undo would take
      // back several.
      book.undo.stopCapturing()
      expectIndexed(sheet)
      // A new Calc has nothing kept from earlier steps, so its answers come from reading the whole
      // sheet.
      const fresh = new Calc(book)
      // The default sort compares as text, 10 before 9. That does no harm, as the list it is
      // compared with is sorted in the same way.
      const unfit = [...finish(filterSteps(sheet, fresh)).hidden].sort()
      const hidden = [...filteredRows(sheet, calc)].sort()
      const after = ids()
      // Right after reapplying, the hidden rows are exactly those that do not fit. Later they are
      // a part of them: a row edited so that it no longer fits stays in view until the next
      // reapplying.
      if (step % 12 === 0) expect(hidden, `step ${step}`).toEqual(unfit)
      else expect(unfit, `step ${step}`).toEqual(expect.arrayContaining(hidden))
      const isKnown = (r: number) => after[r] !== undefined
      if (step % 12)
        expect(hidden.filter(isKnown), `step ${step}`).toEqual(
          unfit.filter(r => isKnown(r) && hiddenBefore.has(after[r])),
        )
      const [kept, anew] = [calc, fresh].map(each => keptStats(sheet, each, range('A2:B45')))
      // A text that is gone may be missing from the counts or stand there with 0; both are read as
      // 0.
      expect([kept.sorted, kept.sum, kept.counts.get('a') ?? 0]).toEqual([
        anew.sorted,
        anew.sum,
        anew.counts.get('a') ?? 0,
      ])
      fresh.close()
    }
  },
)

test('an edit in a long list reads its own row only, and a long reading ends with the latest filter', async () => {
  const { book, sheet } = bookOf([['n'], ...Array.from({ length: 20_000 }, (_, i) => [i % 4])])
  const calc = new Calc(book)
  const tick = (text: string) =>
    book.setSheet(sheet.id, { filter: { range: range('A:A'), criteria: { 0: [text] } } })
  // The original is bound first, so that the counting replacement can still call it.
  const value = calc.value.bind(calc)
  let reads = 0
  calc.value = (...place) => {
    // As slow as a list that no single slice gets through.
    if (++reads % 5000 === 0) for (const end = performance.now() + 20; performance.now() < end; );
    return value(...place)
  }
  // The second filter is set while the first is still being read. Both calls give an empty set, so
  // no row is hidden before a reading is complete.
  await new Promise<void>(onReady => {
    for (const text of ['1', '2']) {
      tick(text)
      expect(filteredRowsSoon(sheet, calc, onReady).size).toBe(0)
    }
  })
  const hidden = filteredRows(sheet, calc)
  // Row r holds (r - 1) % 4, so row 2 holds 1 and row 3 holds 2. Row 3 in view and row 2 hidden
  // shows that '2' was applied and not '1'.
  expect([hidden.size, hidden.has(2), hidden.has(3)]).toEqual([15_000, true, false])

  // Statistics and layout are built before the counter is reset, so what is counted below is the
  // cost of the edit alone.
  keptStats(sheet, calc, range('A:A'))
  const layout = layoutOf(sheet, hidden)
  reads = 0
  book.setCell(sheet, 2, 0, { v: 77 })
  // Row 2 was hidden with 1 and stays hidden with 77. The hidden rows are the same, so the very
  // same layout object must come back.
  expect(layoutOf(sheet, filteredRows(sheet, calc))).toBe(layout)
  expect(keptStats(sheet, calc, range('A:A')).sorted.at(-1)).toBe(77)
  // Two reads serve the filter and the statistics together; going through the column again would
  // take over 20,000.
  expect(reads).toBe(2)
})

test('hidden rows are known in the midst of a change that moves them, and after it', () => {
  const { book, sheet } = bookOf([['n'], ['a'], ['b'], ['a'], ['b'], ['b']])
  const calc = new Calc(book)
  const tick = (text: string, list: string) =>
    book.setSheet(sheet.id, { filter: { range: range(list), criteria: { 0: [text] } } })
  const hidden = () => [...filteredRows(sheet, calc)]
  tick('a', 'A1:A6')
  expect(hidden()).toEqual([2, 4, 5])
  // 'c' does not fit the filter, but its row was in view and stays so: row 3 is missing from the
  // hidden rows until a new filter is set.
  book.setCell(sheet, 3, 0, { v: 'c' })
  calc.transact(checkpoint => {
    for (const expected of [
      [3, 5, 6],
      [4, 6, 7],
    ]) {
      shiftCells(book, sheet, 'rows', 1, 1)
      // Asked before the checkpoint, so the hidden rows must have moved with the shift itself.
      expect(hidden()).toEqual(expected)
      checkpoint()
    }
    // No checkpoint follows this shift; the rows are asked for after the transaction, where 4, 6,
    // 7 must have become 3, 5, 6.
    shiftCells(book, sheet, 'rows', 1, -1)
  })
  expect(hidden()).toEqual([3, 5, 6])
  calc.transact(checkpoint => {
    shiftCells(book, sheet, 'rows', 1, -1)
    // A new filter judges every row afresh: 'a' in row 1 and the 'c' of row 3, in view until now,
    // are both hidden.
    tick('b', 'A1:A6')
    checkpoint()
    expect(hidden()).toEqual([1, 3])
  })
  expect(hidden()).toEqual([1, 3])
})

test('a reading that ends while it is awaited counts at once', () => {
  const { book, sheet } = bookOf([['n'], ...Array.from({ length: 2000 }, (_, i) => [i % 4])])
  const calc = new Calc(book)
  book.setSheet(sheet.id, { filter: { range: range('A:A'), criteria: { 0: ['1'] } } })
  const value = calc.value.bind(calc)
  let reads = 0
  calc.value = (...place) => {
    if (!reads++) for (const end = performance.now() + 20; performance.now() < end; ); // the first slice ends here
    return value(...place)
  }
  filteredRowsSoon(sheet, calc, () => undefined)
  // Asking directly completes the reading that was begun, without waiting for the callback. Three
  // of four values are not 1, hence 1500 of 2000.
  expect(filteredRows(sheet, calc).size).toBe(1500)
})

test('the values of a column: each text once, numbers in their order whatever their format', () => {
  const column = [
    10,
    'b',
    { v: 46070, s: { fmt: 'd/m/yyyy' } },
    { v: 46000, s: { fmt: 'd/m/yyyy' } },
    { v: 2.5, s: { fmt: '0.00' } },
    2,
    null,
    '10',
    2,
    'a',
    { v: 0.5, s: { fmt: '0%' } },
    3,
  ]
  const { book, sheet } = bookOf(['title', ...column].map(typed => [typed]))
  // The number 10 and the text '10' look alike and give one entry. The dates go by their serials,
  // 46000 before 46070, where the order of texts would put 17/2/2026 first. The empty cell comes
  // last.
  expect(columnValues(sheet, new Calc(book), range('A1:A13'), 0)).toEqual([
    '2',
    '2.50',
    '3',
    '10',
    '50%',
    '9/12/2025',
    '17/2/2026',
    'a',
    'b',
    '',
  ])
})

test('sorting in steps is stable', () => {
  const { int } = randomFrom(1)
  // With 3000 items on about 50 values there are many ties, and `place` tells tied items apart.
  // The built-in toSorted is stable, so it can serve as the measure.
  const list = Array.from({ length: 3000 }, (_, place) => ({ place, n: int(0, 50) }))
  expect(finish(sortSteps(list, (a, b) => a.n - b.n))).toEqual(list.toSorted((a, b) => a.n - b.n))
  const numbers = Array.from({ length: 30_000 }, () => int(-9000, 9000) / 10)
  expect([...finish(sortNumberSteps(numbers))]).toEqual(numbers.toSorted((a, b) => a - b))
})

// The date function must be the whole formula: a bracket in quotes does not end the call, and a
// sum or difference after it gives no date format.
test.each([
  ['=today()', true],
  ['=DATE(YEAR(A1),1,LEN(")"))', true],
  ['=TODAY()+1', false],
  ['=TODAY()-DATE(2020,1,1)', false],
  ['=YEAR(TODAY())', false],
])('%s shows as a date: %s', (f, isDate) => {
  expect(autoFormatOf({ f })).toBe(isDate ? SHORT_DATE : undefined)
})

test.each([
  ['en-US', '8/11/2026'],
  ['en-GB', '11/8/2026'],
] as const)(
  'a date that a formula gives is listed, found and copied as its workbook has dates: %s',
  (order, text) => {
    const { book, sheet } = bookOf([['day'], ['=DATE(2026,8,11)']])
    book.setProp('dateOrder', order)
    const calc = new Calc(book)
    // With `whole` the search text must be the full text of the cell, so one hit proves how the
    // date is shown. The cell has no format of its own.
    const options = { matchCase: false, whole: true, inFormulas: false, allSheets: false, sheet }
    expect(columnValues(sheet, calc, range('A1:A2'), 0)).toEqual([text])
    expect(columnKind(sheet, calc, range('A1:A2'), 0)).toBe('date')
    expect(findAll(book, calc, text, options)).toHaveLength(1)
    expect(copyRange(sheet, calc, range('A2'), false).text).toBe(text)
  },
)
