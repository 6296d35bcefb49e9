// The workbook's model under load: sorting a long list, and what one keystroke in it sends to other devices.

import * as Y from 'yjs'
import { loadBookData } from '../../src/renderer/src/sheet/model/bookData'
import type { CellRecord } from '../../src/renderer/src/sheet/model/records'
import { commitEntry } from '../../src/renderer/src/sheet/model/text/entry'
import { Workbook } from '../../src/renderer/src/sheet/model/workbook'
import { TYPED_VALUES } from '../../src/renderer/src/sheet/testing/books'
import { sortRange } from '../../src/renderer/src/sheet/testing/lists'

const ROWS = 100_000
const WORDS = ['قلم', 'دفتر', 'كتاب', 'ورق', 'pen', 'book']

/** A list of words, small numbers and numbers that are all different, in no order. */
function list(): Record<string, CellRecord> {
  const cells: Record<string, CellRecord> = {}
  for (let r = 0; r < ROWS; r++) {
    // 7919 leaves 5 when divided by 6, so the words come in the order 0, 5, 4, 3, 2, 1 and then
    // repeat.
    cells[`${r},0`] = { v: WORDS[(r * 7919) % WORDS.length] }
    // 7919 shares no factor with 1000, so each thousand rows hold every number from 0 to 999 once,
    // and each number stands in 100 rows. Those ties are what the later sort keys have to settle.
    cells[`${r},1`] = { v: (r * 7919) % 1000 }
    // 100,003 is prime and larger than ROWS, so no number comes twice: row 1 gets 4726, row 2 gets
    // 9452.
    cells[`${r},2`] = { v: (r * 104_729) % 100_003 }
  }
  return cells
}

export async function run(): Promise<{ name: string; value: number; unit: string; wanted: string }[]> {
  const book = new Workbook(new Y.Doc())
  loadBookData(book, { sheets: [{ name: 'Sheet1', cells: list() }] }, 'seed')
  const [sheet] = book.sheets()

  const range = { top: 0, left: 0, bottom: ROWS - 1, right: 2 }
  // Each column leads once, and the second key runs downwards: with first at 2 the keys are
  // columns 2, 0 descending and 1. All three sorts work on the same book, one after another.
  const times = [0, 1, 2].map(first => {
    const keys = [{ col: first }, { col: (first + 1) % 3, desc: true }, { col: (first + 2) % 3 }]
    const started = performance.now()
    sortRange(book, sheet, TYPED_VALUES, range, keys, false)
    return (performance.now() - started) / 1000
  })
  // The middle of the three sorted times is their median.
  const [, sorted] = times.sort((a, b) => a - b)

  let sent = 0
  // Listening starts only after loading and sorting, so the count holds just the updates that the
  // single entry below causes.
  book.ydoc.on('update', (update: Uint8Array) => {
    sent += update.length
  })
  commitEntry(book, sheet, 50_000, 1, '12345.67')

  return [
    {
      name: 'sort 100,000 rows of three columns by three keys',
      value: sorted,
      unit: 's',
      wanted: 'under 3 s',
    },
    { name: 'one entry in a sheet of 300,000 cells sends', value: sent, unit: 'bytes', wanted: 'under 200' },
  ]
}
