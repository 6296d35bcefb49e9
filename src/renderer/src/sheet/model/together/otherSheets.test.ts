// Formulas on other sheets name the same cells after several devices have moved rows at the same time.
// DEVICE_RUNS tries more of them, from DEVICE_SEED on.

import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../../lib/testing/line'
import { TYPED_VALUES as calc, typedIn } from '../../testing/books'
import { sortRange } from '../../testing/lists'
import { type Random, randomFrom } from '../../testing/random'
import { parseRange, unkey } from '../address'
import { copyRange, pasteClip } from '../clipboard'
import { shiftCells } from '../positions'
import { type Sheet, Workbook } from '../workbook'

/**
 * Both settings are turned into numbers here. With DEVICE_RUNS at 0 only seed 117 is left to run.
 */
const RUNS = Number(process.env.DEVICE_RUNS ?? 12)
const FIRST = Number(process.env.DEVICE_SEED ?? 1)
/** In the last one, rows of one sheet are merged with formulas that had followed others of the first one. */
const SEEDS = [...Array.from({ length: RUNS }, (_, i) => FIRST + i), 117]
const ROWS = 8

interface Device {
  ydoc: Y.Doc
  book: Workbook
  told: unknown[]
}

/**
 * The client number is set before the document holds anything, as Yjs settles simultaneous writes
 * to one key by it. That is why the tests open devices as 5 and 7 and also as 7 and 5.
 */
function open(client: number, state?: Uint8Array): Device {
  const ydoc = Object.assign(new Y.Doc(), { clientID: client })
  if (state) Y.applyUpdate(ydoc, state)
  const device: Device = { ydoc, book: new Workbook(ydoc), told: [] }
  device.book.onOverruled = cells => device.told.push(...cells)
  return device
}

/** A list, and a sheet that names each of its cells. */
function openAll(clients: readonly number[]): Device[] {
  const first = open(1)
  const { book } = first
  book.ensureSheet('List')
  book.addSheet('Order')
  first.ydoc.transact(() => {
    const [list, order] = book.sheets()
    for (let r = 0; r < ROWS; r++) {
      book.setCell(list, r, 0, { v: `item ${r}` })
      book.setCell(order, r, 0, { v: `for item ${r}` })
      book.setCell(order, r, 1, { v: 0, f: `=List!A${r + 1}` })
    }
  }, 'seed')
  // All devices start from the same update, so their cells have one common history. If each wrote
  // the content itself, Yjs would take these for separate, competing writes.
  const state = Y.encodeStateAsUpdate(first.ydoc)
  return clients.map(client => open(client, state))
}

/**
 * Keys read "row,column", so the ending picks column A alone: "3,10" does not match. If two rows
 * have the same text, the one that comes later in the cells counts.
 */
const rowsOf = (sheet: Sheet) =>
  new Map([...sheet.cells].flatMap(([k, { v }]) => (k.endsWith(',0') ? [[String(v), unkey(k)[0]]] : [])))

/** What the formulas say that do not name their item, and what they should. */
function wrongIn({ book }: Device): string[] {
  const [list, order] = book.sheets()
  const rows = rowsOf(list)
  return [...rowsOf(order)].flatMap(([name, r]) => {
    // "for item 3" without its first four characters is "item 3". If that stands at row index 4
    // now, the formula must say =List!A5. An item that has left the list calls for =#REF!.
    const row = rows.get(name.slice(4))
    const meant = row === undefined ? '=#REF!' : `=List!A${row + 1}`
    const said = order.cell(r, 1)?.f
    return said === meant ? [] : [`${name}: ${said}, not ${meant}`]
  })
}

type Act = (device: Device, random: Random, step: number) => unknown
const shift =
  (sheet: 0 | 1, count: 1 | -1): Act =>
  ({ book }, { int }) =>
    shiftCells(book, book.sheets()[sheet], 'rows', int(0, ROWS - 1), count)
const undo: Act = ({ book }) => book.undo.undo()
/** A new line of the order. */
const type: Act = ({ book }, { pick }, step) => {
  const [list, order] = book.sheets()
  const [item, row] = pick([...rowsOf(list)])
  // Rows from index 20 on lie clear of the eight seeded ones, and the step counts across all
  // devices, so no two typed lines meet in one cell.
  book.setCell(order, 20 + step, 0, { v: `for ${item}` })
  book.setCell(order, 20 + step, 1, { v: 0, f: `=List!A${row + 1}` })
}

test.each<[string, Act[]]>([
  ['rows of one sheet', [shift(0, 1), shift(0, -1), undo]],
  ['rows of one sheet, and name them in new formulas', [shift(0, 1), shift(0, -1), type]],
  ['rows of both sheets', [shift(0, 1), shift(0, -1), shift(1, 1), shift(1, -1)]],
])('formulas name the same cells when several move %s at once', (_what, acts) => {
  const failed: unknown[] = []
  for (const seed of SEEDS) {
    // Devices, acts and the line all draw from this one source, so a seed repeats its whole run.
    // One more draw anywhere changes all that follow, and seed 117 would no longer lead to its
    // case.
    const random = randomFrom(seed)
    const devices = openAll(
      random.pick([
        [5, 7],
        [7, 5],
        [5, 7, 6],
      ]),
    )
    const line = new Line(devices, () => random.int(0, 3))
    const log: string[] = []
    for (let step = 0; step < 4; step++) {
      const device = random.pick(devices)
      const act = random.pick(acts)
      device.book.undo.stopCapturing()
      const chosen: unknown[] = []
      // push returns the new length, so the element before that index is the number just drawn. It
      // is noted for the log and passed on without a second draw.
      const int: Random['int'] = (...range) => chosen[chosen.push(random.int(...range)) - 1] as number
      act(device, { int, pick: random.pick }, step)
      log.push(`${device.ydoc.clientID} ${acts.indexOf(act)} ${chosen}`)
      // About half of the steps pass without a tick, so devices also act before the news of others
      // has gone round.
      if (random.int(0, 1)) line.tick()
    }
    line.settle()
    const wrong = devices.map(wrongIn)
    if (wrong.some(all => all.length) || devices.some(({ told }) => told.length))
      failed.push([seed, log.join('; '), wrong[0], devices.map(({ told }) => told.length).join()])
  }
  expect([failed.length, ...failed.slice(0, 4)]).toEqual([0])
})

test.each([0, 1])(
  'a count has all records when one adds one and sorts, and another adds and deletes some meanwhile (away: %i)',
  away => {
    for (const clients of [
      [5, 7],
      [7, 5],
    ]) {
      const devices = openAll(clients)
      const [{ book: sorting }, { book: other }] = devices
      const add = (book: Workbook, r: number, v: string) => {
        const [list] = book.sheets()
        shiftCells(book, list, 'rows', r, 1)
        book.setCell(list, r, 0, { v })
      }
      const line = new Line(devices, () => 0)
      sorting.setCell(sorting.sheets()[1], 0, 3, { f: `=COUNTA(List!A2:A${ROWS})` })
      line.settle()
      line.disconnect(devices[away])
      add(sorting, 3, 'last')
      const [list] = sorting.sheets()
      // Bottom is an index: 0 to 8 are nine rows, the eight seeded ones and the one just added.
      const range = { top: 0, left: 0, bottom: ROWS, right: 0 }
      sortRange(sorting, list, calc, range, [{ col: 0, desc: false }], true)
      add(other, 5, 'new')
      shiftCells(other, other.sheets()[0], 'rows', 2, -1)
      line.reconnect(devices[away])
      line.settle()
      // Eight rows, one added by each device and one deleted make nine, so the range must end at
      // A9. An end at A8 or A10 would mean that one side's change was lost or counted twice.
      for (const { book } of devices)
        expect(book.sheets()[1].cell(0, 3)?.f).toBe(`=COUNTA(List!A2:A${ROWS + 1})`)
    }
  },
)

const insertOn =
  (sheet: 0 | 1) =>
  ({ book }: Device): unknown =>
    shiftCells(book, book.sheets()[sheet], 'rows', 2, 1)
const cut = ({ book }: Device) => {
  const [list] = book.sheets()
  pasteClip(book, calc, copyRange(list, calc, parseRange('A3')!, true), list, parseRange('C12')!)
}

test.each([
  ['put rows into both sheets', [insertOn(1), insertOn(0)]],
  ['cut a cell', [cut]],
])('whoever comes back after others have %s leaves the formulas as they are', (_what, acts) => {
  const devices = openAll([5, 7, 6])
  const [other, , away] = devices
  const line = new Line(devices, () => 0)
  const formulas = () => devices.map(({ book }) => typedIn(book.sheets()[1]).map(row => row[1]))
  line.disconnect(away)
  for (const act of acts) {
    act(other)
    line.settle()
  }
  // Taken while the third device is still away. It has changed nothing itself, so its return must
  // bring it up to this state and alter nothing for the other two.
  const [known] = formulas()
  line.reconnect(away)
  line.settle()
  expect(formulas()).toEqual([known, known, known])
})
