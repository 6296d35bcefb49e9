// Of two who change one workbook apart, one takes back all that he did: it is as if he had done nothing.
// DEVICE_RUNS tries more of them, from DEVICE_SEED on.

import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../../lib/testing/line'
import { TYPED_VALUES as calc, put } from '../../testing/books'
import { sortRange } from '../../testing/lists'
import { type Random, randomFrom } from '../../testing/random'
import { copiesOf } from '../../testing/twoWindows'
import { keepRows } from '../lists/sorting'
import { shiftCells, shiftLines } from '../positions'
import { scattered } from '../shift'
import { Workbook } from '../workbook'

const ITEMS = 7

function openAll(clients: readonly number[]): { ydoc: Y.Doc; book: Workbook }[] {
  const first = new Workbook(new Y.Doc())
  first.ensureSheet('Prices')
  first.addSheet('Notes')
  // The index counts from 0 and formulas count rows from 1, so i = 3 gives "item 3", 3 and
  // "=B4*2": each formula reads its own row.
  const rows = Array.from({ length: ITEMS }, (_, i) => [`item ${i}`, i, `=B${i + 1}*2`])
  first.ydoc.transact(() => put(first, first.sheets()[0], rows), 'seed')
  return copiesOf(first, clients)
}

/**
 * Draws the first sheet as text, so that two copies can be compared with ===. A formula goes
 * before its value, so cached results don't count, and a star marks a cell that has a style. The
 * second sheet is left out.
 */
const shown = (book: Workbook) => {
  const [sheet] = book.sheets()
  const { row, col } = sheet.usedEnd()
  const rows = Array.from({ length: row + 1 }, (_, r) =>
    Array.from({ length: col + 1 }, (_, c) => {
      const cell = sheet.cell(r, c)
      return `${cell?.f ?? cell?.v ?? ''}${cell?.s ? '*' : ''}`
    }).join('|'),
  )
  return rows.join('\n')
}

type Act = (book: Workbook, random: Random) => unknown
/**
 * Math.max keeps the range from running backwards, should there be no used row left after
 * deletions.
 */
const usedRow = (book: Workbook, { int }: Random) => int(0, Math.max(0, book.sheets()[0].usedEnd().row))
const WRITE: Record<string, Act> = {
  write: (book, random) => {
    const [sheet] = book.sheets()
    const r = usedRow(book, random)
    // The style is handed over along with the new number, so that this act changes the contents
    // alone. Numbers from 100 up can't be mistaken for the seeded 0 to 6.
    book.setCell(sheet, r, 1, { s: sheet.cell(r, 1)?.s, v: random.int(100, 999) })
  },
}
const EMPTY: Record<string, Act> = {
  empty: (book, random) => book.setCell(book.sheets()[0], usedRow(book, random), random.int(0, 2), null),
}
const LOOK: Record<string, Act> = {
  look: (book, random) => {
    const r = usedRow(book, random)
    const c = random.int(0, 2)
    return book.styleCells(book.sheets()[0], { top: r, left: c, bottom: r, right: c }, { b: true })
  },
}
const DELETE: Record<string, Act> = {
  delete: (book, random) => {
    // The same row may be drawn twice, so the Set below drops repeats and the sort compares as
    // numbers: 4, 1, 4 becomes 1, 4.
    const rows = Array.from({ length: random.int(1, 3) }, () => usedRow(book, random))
    return shiftLines(
      book,
      book.sheets()[0],
      scattered(
        'rows',
        [...new Set(rows)].sort((a, b) => a - b),
        -1,
      ),
    )
  },
}
/** As Remove Duplicates does it: what is left of the list moves together. */
const DROP: Record<string, Act> = {
  drop: (book, random) => {
    const [sheet] = book.sheets()
    const { row, col } = sheet.usedEnd()
    const gone = new Set([usedRow(book, random), usedRow(book, random)])
    // The rows that stay, by their old numbers: of rows 0 to 6 without 2 and 5 that is 0, 1, 3, 4,
    // 6. It is empty when the draws hit every row, and then nothing is done.
    const order = Array.from({ length: row + 1 }, (_, i) => i).filter(i => !gone.has(i))
    if (order.length) keepRows(book, sheet, { top: 0, left: 0, bottom: row, right: col }, order)
  },
}
const INSERT: Record<string, Act> = {
  insert: (book, random) => {
    const r = usedRow(book, random)
    const [sheet] = book.sheets()
    shiftCells(book, sheet, 'rows', r, 1)
    book.transact(() => {
      book.setCell(sheet, r, 0, { v: `new ${random.int(100, 999)}` })
      book.setCell(sheet, r, 1, { v: random.int(100, 999) })
      // The row was inserted at r, so its formula must name r + 1 to read the number written just
      // above.
      book.setCell(sheet, r, 2, { v: 0, f: `=B${r + 1}*2` })
    })
  },
}
const SORT: Record<string, Act> = {
  sort: (book, { int }) => {
    const [sheet] = book.sheets()
    const { row, col } = sheet.usedEnd()
    const range = { top: 0, left: 0, bottom: row, right: col }
    return sortRange(book, sheet, calc, range, [{ col: 0, desc: int(0, 1) === 1 }], false)
  },
}
const COLUMNS: Record<string, Act> = {
  'delete column': (book, { int }) => shiftCells(book, book.sheets()[0], 'cols', int(0, 2), -1),
}

const RUNS = Number(process.env.DEVICE_RUNS ?? 20)
/**
 * A failure lists its seed first; with that as DEVICE_SEED and DEVICE_RUNS at 1 the same run is
 * repeated alone.
 */
const FIRST = Number(process.env.DEVICE_SEED ?? 1)
const ALL = { ...WRITE, ...EMPTY, ...LOOK, ...DELETE, ...INSERT, ...SORT, ...COLUMNS }

// The first set of acts is for the one who takes everything back, the second for the other, whose
// work must survive untouched.
test.each<[string, string, Record<string, Act>, Record<string, Act>]>([
  ['deletes', 'writes', DELETE, WRITE],
  ['deletes', 'empties', DELETE, EMPTY],
  ['deletes', 'styles', DELETE, LOOK],
  ['deletes', 'deletes', DELETE, DELETE],
  ['deletes', 'inserts', DELETE, INSERT],
  ['deletes', 'sorts', DELETE, SORT],
  ['deletes', 'deletes columns', DELETE, COLUMNS],
  ['deletes', 'does all', DELETE, ALL],
  ['drops repeated records', 'writes', DROP, WRITE],
  ['drops repeated records', 'empties', DROP, EMPTY],
  ['drops repeated records', 'does all', DROP, ALL],
  ['writes', 'does all', WRITE, ALL],
  ['empties', 'does all', EMPTY, ALL],
  ['styles', 'does all', LOOK, ALL],
  ['inserts', 'does all', INSERT, ALL],
  ['sorts', 'does all', SORT, ALL],
  ['deletes columns', 'does all', COLUMNS, ALL],
  ['does all', 'does all', ALL, ALL],
])(
  'one %s and undoes that, while the other %s',
  (_one, _other, acts, others) => {
    const failed: unknown[] = []
    for (let seed = FIRST; seed < FIRST + RUNS; seed++) {
      const random = randomFrom(seed)
      // Yjs settles concurrent writes to one map key by client id, so each side gets the higher id
      // in turn.
      const devices = openAll(seed % 2 ? [1, 5] : [5, 1])
      const [{ book: one }, { book: other }] = devices
      // When a step that moves cells puts them all into a new map.
      if (seed % 3 === 0) for (const { book } of devices) book.mostReplaced = () => -1
      const line = new Line(devices, () => 0)
      const isConnected = random.int(0, 1) === 1
      for (const device of isConnected ? devices.slice(1) : devices) line.disconnect(device)
      // Stands on the other sheet, where shown doesn't look, and is the step that the undoing
      // below leaves in place.
      one.setCell(one.sheets()[1], 0, 0, { v: 'stays' })
      const log: string[] = []
      const act = (who: string, book: Workbook, all: Record<string, Act>) => {
        const name = random.pick(Object.keys(all))
        const chosen: number[] = []
        // Notes each number drawn for the log and passes it on: push answers the new length, so
        // length - 1 is the place of the number just added.
        const int: Random['int'] = (...range) => chosen[chosen.push(random.int(...range)) - 1]
        // Without this, edits made in quick succession could share one undo step, also with the
        // word on the second sheet, and the loop that undoes down to one step would stop too
        // early.
        book.undo.stopCapturing()
        all[name](book, { int, pick: random.pick })
        line.settle()
        log.push(`${who} ${name} ${chosen}`)
      }
      const before = shown(one)
      for (let i = random.int(1, 2); i > 0; i--) act('one', one, acts)
      while (one.undo.undoStack.length > 1) {
        one.undo.undo()
        line.settle()
      }
      if (shown(one) !== before) log.push('NOT UNDONE')
      for (let i = random.int(1, 2); i > 0; i--) act('other', other, others)
      // Taken before the two meet again: as the first side's acts are all undone, this is what
      // both must show afterwards.
      const expected = shown(other)
      const order = random.int(0, 1) ? devices : devices.toReversed()
      for (const device of isConnected ? devices.slice(1) : order) line.reconnect(device)
      log.push(isConnected ? 'one was there' : order === devices ? 'one comes first' : 'other comes first')
      const [now, there] = devices.map(({ book }) => shown(book))
      // Agreeing is not enough: both copies could have lost the same work, so they are also held
      // against what the other side had.
      if (now !== there || now !== expected) failed.push([seed, now === there, log.join('; '), expected, now])
    }
    // Failures are gathered over all seeds, and the message gives their number and the first two
    // in full; without any, the array is just [0].
    expect([failed.length, ...failed.slice(0, 2)]).toEqual([0])
  },
  3_600_000,
)
