// What the measurements of large sheets do inside the page.

import * as Y from 'yjs'
import { Calc } from '../../src/renderer/src/sheet/calc/calc'
import { key } from '../../src/renderer/src/sheet/model/address'
import { findAll } from '../../src/renderer/src/sheet/model/find'
import { filteredRows } from '../../src/renderer/src/sheet/model/lists/filteredRows'
import { shiftCells } from '../../src/renderer/src/sheet/model/positions'
import type { CellRecord } from '../../src/renderer/src/sheet/model/records'
import { OutOfMemory } from '../../src/renderer/src/sheet/model/undo/memory'
import { Workbook } from '../../src/renderer/src/sheet/model/workbook'
import { sortRange } from '../../src/renderer/src/sheet/testing/lists'

const WORDS = ['قلم', 'دفتر', 'كتاب', 'ورق', 'pen', 'book', 'ink']

/**
 * Builds a workbook with one sheet from the records of each row. Filling it in a single
 * transaction makes Yjs report one change instead of one for each cell. The first value is asked
 * for here, so that whatever a first calculation costs stays out of the later timings.
 */
function bookOf(rows: number, rowAt: (r: number) => CellRecord[]) {
  const book = new Workbook(new Y.Doc())
  book.ensureSheet('Sheet1')
  const [sheet] = book.sheets()
  book.ydoc.transact(() => {
    for (let r = 0; r < rows; r++)
      for (const [c, cell] of rowAt(r).entries()) sheet.cells.set(key(r, c), cell)
  }, 'seed')
  const calc = new Calc(book)
  calc.value(sheet, 0, 0)
  return { book, sheet, calc }
}

function seconds(run: () => unknown): number {
  const started = performance.now()
  run()
  return (performance.now() - started) / 1000
}

/**
 * Count should be odd, so that the middle is a real measurement: 3 takes index 1, 21 takes index
 * 10. The index passed to run lets each repetition do different work.
 */
const medianOf = (count: number, run: (i: number) => unknown) =>
  Array.from({ length: count }, (_, i) => seconds(() => run(i))).sort((a, b) => a - b)[count >> 1]

export interface Searches {
  /** Seconds, by what was looked for. */
  finds: Record<string, number>
  filter: number
  /** Milliseconds, by function. */
  edits: Record<string, number>
}

export function searches(): Searches {
  const ROWS = 100_000
  const [money, date, percent] = ['#,##0.00', 'd/m/yyyy', '0.0%'].map(fmt => ({ fmt }))
  // 7919 shares no factor with 100,000, so the first column holds each key from k0 to k99999 once,
  // in scattered order: row 0 has k0, row 1 has k7919.
  const { book, sheet, calc } = bookOf(ROWS, r => [
    { v: `k${(r * 7919) % ROWS}` },
    { v: WORDS[r % WORDS.length] },
    { v: 44_000 + (r % 1500), s: date },
    { v: ((r * 104_729) % 1_000_003) / 100, s: money },
    { v: ((r * 31) % 977) / 977, s: percent },
    ...[3, 5, 7, 11].map(n => ({ v: ((r * n * 7919) % 999_983) / 4 })),
    { v: r / 7 },
  ])
  const options = { matchCase: false, whole: false, inFormulas: false, allSheets: false, sheet }
  const find = (text: string) => medianOf(3, () => findAll(book, calc, text, options))
  const finds = { 'a word': find('Pen'), digits: find('1234') }

  const range = { top: 0, left: 0, bottom: ROWS - 1, right: 9 }
  // The limit moves from 5000 to 5002, so no run can reuse the result for an earlier rule. Values
  // in column 3 reach about 10,000, so roughly half of the rows pass.
  const filter = medianOf(3, i => {
    const rule = { kind: 'custom', a: { op: 'gt', v: `${5000 + i}` }, join: 'and' } as const
    book.setSheet(sheet.id, { filter: { range, criteria: {}, rules: { 3: rule } } })
    filteredRows(sheet, calc)
  })
  book.setSheet(sheet.id, { filter: null })

  // Times a change in column c together with the new result of a formula that searches it. The
  // formula stands in column 11, outside the data, and is calculated once beforehand. The edits
  // fall on rows 1, 4001 and so on up to 80,001, all within the data.
  const edit = (f: string, c: number, typed: (i: number) => CellRecord['v']) => {
    book.setCell(sheet, 0, 11, { f })
    calc.value(sheet, 0, 11)
    const time = medianOf(21, i => {
      book.setCell(sheet, 4000 * i + 1, c, { v: typed(i) })
      calc.value(sheet, 0, 11)
    })
    return time * 1000
  }
  // The keys that the VLOOKUP edits overwrite all end in 919, so k77 stays where it is and the
  // formula keeps finding it.
  const edits = {
    COUNTIF: edit('=COUNTIF(B:B,"pen")', 1, i => WORDS[(i + 3) % 5]),
    'COUNTIF by size': edit('=COUNTIF(D:D,">5000")', 3, i => i),
    VLOOKUP: edit(`=VLOOKUP("k77",A1:J${ROWS},4,FALSE)`, 0, i => `new${i}`),
  }
  return { finds, filter, edits }
}

const LONG = 500_000
/**
 * A row follows wholly from its id, so the expected list needs only ids: 1 gives 1, the second
 * word and 7919. The third value differs for each id, so sorting by it meets no ties.
 */
const rowOf = (id: number) => [id, WORDS[id % WORDS.length], (id * 7919) % LONG]

let list: ReturnType<typeof bookOf>
/** The id that each row should hold, -1 for an inserted row: now, and before each step. */
const orders: number[][] = []

export function makeList(): void {
  list = bookOf(LONG, r => rowOf(r).map(v => ({ v })))
  orders.push(Array.from({ length: LONG }, (_, r) => r))
  // As on the screen: every change is encoded, and kept for leaving without saving.
  list.book.ydoc.on('update', () => undefined)
  // Yjs encodes updates only while something listens for them, which is why the empty listener
  // above matters. This manager registers itself with the document and needs no reference here.
  new Y.UndoManager(list.book.ydoc, { trackedOrigins: new Set([null, list.book.undo]) })
}

export interface StepResult {
  isRefused: boolean
  isRight: boolean
  seconds: number
  /** The share of its memory that the page uses, garbage included. */
  heap: number
}

function sort(turn: number): void {
  const { book, sheet, calc } = list
  const order = orders.at(-1)!
  // Even turns scatter the rows by the third column, odd turns bring them back to the order of
  // their ids, so successive sorts have real work to do.
  const col = turn % 2 ? 0 : 2
  sortRange(book, sheet, calc, { top: 0, left: 0, bottom: order.length - 1, right: 2 }, [{ col }], false)
  // Inserted rows are empty and belong last; LONG is above any real value, the highest being
  // 499,999.
  const rank = (id: number) => (id < 0 ? LONG : Number(rowOf(id)[col]))
  // Reached only if sortRange did not throw, so a refused sort leaves the expected order as it
  // was.
  orders.push(order.toSorted((a, b) => rank(a) - rank(b)))
}

function insert(): void {
  shiftCells(list.book, list.sheet, 'rows', 1, 1)
  orders.push(orders.at(-1)!.toSpliced(1, 0, -1))
}

function undo(): void {
  // The expected order goes back only if something was really undone; otherwise the two would
  // drift apart.
  if (list.book.undo.undo()) orders.pop()
}

export function step(i: number): StepResult {
  const { book, sheet, calc } = list
  // Ends the current undo entry, so that one undo takes back exactly one step, as one pop of
  // orders does.
  book.undo.stopCapturing()
  let isRefused = false
  const time = seconds(() => {
    try {
      ;[sort, insert, undo][i % 3](i / 3)
      // Asked within the timing, so that the calculation after the change counts as well.
      calc.value(sheet, 0, 0)
    } catch (error) {
      if (!(error instanceof OutOfMemory)) throw error
      isRefused = true
    }
  })
  // Checked outside the timing, against every cell of every expected row; an inserted row must
  // give null in all three columns.
  const isRight = orders
    .at(-1)!
    .every((id, r) => rowOf(id).every((v, c) => calc.value(sheet, r, c) === (id < 0 ? null : v)))
  const { memory } = performance as unknown as { memory: { usedJSHeapSize: number; jsHeapSizeLimit: number } }
  return { isRefused, isRight, seconds: time, heap: memory.usedJSHeapSize / memory.jsHeapSizeLimit }
}
