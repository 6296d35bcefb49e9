// A workbook that lasts: what hundreds of sorts, insertions and deletions leave in a list of 50,000 rows.

import * as Y from 'yjs'
import { loadBookData } from '../../src/renderer/src/sheet/model/bookData'
import { shiftCells } from '../../src/renderer/src/sheet/model/positions'
import type { CellRecord } from '../../src/renderer/src/sheet/model/records'
import { Workbook } from '../../src/renderer/src/sheet/model/workbook'
import { TYPED_VALUES } from '../../src/renderer/src/sheet/testing/books'
import { sortRange } from '../../src/renderer/src/sheet/testing/lists'

const ROWS = 50_000
const COLS = 12
const SORTS = 500
/** After every so many sorts the workbook is closed and opened again, and the bench says how far it is. */
const SESSION = 25

/** After every so many sorts a row is inserted and deleted. */
const EVERY = 5

function list(): Record<string, CellRecord> {
  const cells: Record<string, CellRecord> = {}
  for (let r = 0; r < ROWS; r++)
    for (let c = 0; c < COLS; c++) cells[`${r},${c}`] = { v: (r * 7919 + c * 104_729) % 100_003 }
  return cells
}

function heap(): number {
  globalThis.gc!()
  return process.memoryUsage().heapUsed / 2 ** 20
}

/** As the document is stored: without what undo keeps. */
function stateOf(book: Workbook): Uint8Array {
  const stored = new Y.Doc()
  Y.applyUpdate(stored, Y.encodeStateAsUpdate(book.ydoc))
  return Y.encodeStateAsUpdate(stored)
}

function open(state?: Uint8Array): Workbook {
  const book = new Workbook(new Y.Doc())
  book.undo.mostWrites = 1 // what undo keeps goes with the window
  if (state) Y.applyUpdate(book.ydoc, state)
  return book
}

/** The size of the stored document, and what opening it costs. */
function measure(book: Workbook) {
  const state = stateOf(book)
  const before = heap()
  const times = [0, 1, 2].map(() => {
    const started = process.cpuUsage()
    Y.applyUpdate(new Y.Doc(), state)
    const { user, system } = process.cpuUsage(started)
    return (user + system) / 1e6
  })
  const opened = new Y.Doc()
  Y.applyUpdate(opened, state)
  const memory = heap() - before
  opened.destroy()
  return { size: state.length / 2 ** 20, memory, time: Math.min(...times) }
}

export async function run(): Promise<{ name: string; value: number; unit: string; wanted: string }[]> {
  let book = open()
  loadBookData(book, { sheets: [{ name: 'Sheet1', cells: list() }] }, 'seed')
  const range = { top: 0, left: 0, bottom: ROWS - 1, right: COLS - 1 }
  const step = (change: () => unknown) => {
    book.undo.stopCapturing()
    change()
  }
  const before = measure(book)
  for (let i = 0; i < SORTS; i++) {
    if (i % SESSION === SESSION - 1) {
      const state = stateOf(book)
      book = open(state)
      const size = state.length / 2 ** 20 / before.size
      console.log(`  ${i + 1} of ${SORTS} sorts: ${size.toFixed(2)} times the size of before`)
    }
    const [sheet] = book.sheets()
    step(() => sortRange(book, sheet, TYPED_VALUES, range, [{ col: i % COLS, desc: i % 2 === 0 }], false))
    if (i % EVERY) continue
    for (const count of [1, -1]) step(() => shiftCells(book, sheet, 'rows', 3 + (i % 100), count))
  }
  const after = measure(book)
  const grown = (what: keyof typeof before) => ({
    value: after[what] / before[what],
    unit: `times that of before (${before[what].toFixed(2)})`,
    wanted: 'under 1.2',
  })
  return [
    { name: `size on disk after ${SORTS} sorts`, ...grown('size') },
    { name: 'memory once opened', ...grown('memory') },
    { name: 'time to open', ...grown('time') },
  ]
}
