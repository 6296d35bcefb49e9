// Three devices write, delete, sort, insert, restyle and undo in one workbook by chance, over slow and broken lines, through
// the server's own code: all end with the same cells, and no word is gone that nobody deleted.
// DEVICE_RUNS tries more of them, from DEVICE_SEED on.

import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../../lib/testing/line'
import { TYPED_VALUES as calc } from '../../testing/books'
import { sortRange } from '../../testing/lists'
import { type Random, randomFrom } from '../../testing/random'
import { shiftCells } from '../positions'
import { type Sheet, Workbook } from '../workbook'

const RUNS = Number(process.env.DEVICE_RUNS ?? 12)
const FIRST = Number(process.env.DEVICE_SEED ?? 1)
const ROWS = 8
const COLS = 3

interface Device {
  name: string
  ydoc: Y.Doc
  book: Workbook
}

const sheetOf = ({ book }: Device): Sheet => book.sheets()[0]

function openDevice(name: string, client: number, state?: Uint8Array): Device {
  const ydoc = Object.assign(new Y.Doc(), { clientID: client })
  if (state) Y.applyUpdate(ydoc, state)
  return { name, ydoc, book: new Workbook(ydoc) }
}

type Act = (device: Device, word: string, random: Random) => unknown
const place = ({ int }: Random) => [int(0, ROWS), int(0, COLS - 1)] as const
const TYPING: Record<string, Act> = {
  write: ({ book }, v, random) => {
    const [sheet] = book.sheets()
    const [r, c] = place(random)
    book.setCell(sheet, r, c, { ...sheet.cell(r, c), v })
  },
  restyle: ({ book }, _word, random) => {
    const [r, c] = place(random)
    const range = { top: r, left: c, bottom: r + random.int(0, 2), right: c }
    book.styleCells(book.sheets()[0], range, random.pick([{ b: true }, { fill: '#ff0000' }]))
  },
  undo: ({ book }) => book.undo.undo(),
  redo: ({ book }) => book.undo.redo(),
}
const MOVING: Record<string, Act> = {
  'write below': ({ book }, v, { int }) => {
    const [sheet] = book.sheets()
    book.setCell(sheet, sheet.usedEnd().row + 1, int(0, COLS - 1), { v })
  },
  insert: ({ book }, _word, { int }) => shiftCells(book, book.sheets()[0], 'rows', int(0, ROWS), int(1, 2)),
  delete: ({ book }, _word, { int }) => shiftCells(book, book.sheets()[0], 'rows', int(0, ROWS), -1),
  sort: ({ book }, _word, { int }) => {
    const [sheet] = book.sheets()
    const range = { top: 0, left: 0, bottom: sheet.usedEnd().row, right: COLS - 1 }
    sortRange(book, sheet, calc, range, [{ col: int(0, COLS - 1), desc: int(0, 1) === 1 }], false)
  },
}

const wordsOf = (device: Device) =>
  [...sheetOf(device).cells.values()].flatMap(({ v }) => (v ? [String(v)] : []))

const cellsOf = ({ book }: Device) =>
  JSON.stringify([...book.sheets()[0].cells.entries()].sort(([a], [b]) => (a < b ? -1 : 1)))

function play(seed: number, acts: Record<string, Act>, count = 3, steps = 30) {
  const random = randomFrom(seed)
  const first = openDevice('first', 1)
  first.book.ensureSheet('S')
  first.ydoc.transact(() => {
    for (let r = 0; r < ROWS; r++)
      for (let c = 0; c < COLS; c++) first.book.setCell(sheetOf(first), r, c, { v: `start ${r} ${c}` })
  }, 'seed')
  const state = Y.encodeStateAsUpdate(first.ydoc)
  const devices = [...'XYZ']
    .slice(0, count)
    .map((name, i) => openDevice(name, 1000 + ((i + seed) % 3), state))
  const told = new Set<string>()
  for (const { book } of devices)
    book.onOverruled = cells => {
      for (const { record } of cells) told.add(String(record.v))
    }
  const line = new Line(devices, () => random.int(0, 4))
  const written = new Set(wordsOf(devices[0]))
  const deleted = new Set<string>()
  const log: string[] = []
  let absent: Device | null = null
  for (let step = 0; step < steps; step++) {
    const device = random.pick(devices)
    const name = random.pick(Object.keys(acts))
    if (random.int(0, 1)) device.book.undo.stopCapturing()
    const before = wordsOf(device)
    acts[name](device, `${device.name} ${step}`, random)
    const after = new Set(wordsOf(device))
    for (const word of after) written.add(word)
    for (const word of before) if (!after.has(word)) deleted.add(word)
    log.push(`${device.name} ${name}`)
    if (!random.int(0, 11)) {
      if (absent) line.reconnect(absent)
      else line.disconnect(device)
      absent = absent ? null : device
      log.push(absent ? `${device.name} leaves` : 'all there')
    }
    line.tick()
  }
  if (absent) line.reconnect(absent)
  line.settle()
  const late = openDevice('late', 9, line.state())
  const [cells, ...others] = [late, ...devices].map(cellsOf)
  const left = new Set(wordsOf(late))
  const lost = [...written].filter(word => !left.has(word) && !deleted.has(word) && !told.has(word))
  return { isEqual: others.every(other => other === cells), lost, log: `${seed}: ${log.join('; ')}` }
}

const runs = (acts: Record<string, Act>, count?: number, steps?: number) =>
  Array.from({ length: RUNS }, (_, i) => play(FIRST + i, acts, count, steps))

test('three devices that write, restyle and undo end with the same cells, and no word is gone without its writer being told', () => {
  expect(runs(TYPING).filter(({ isEqual, lost }) => !isEqual || lost.length)).toEqual([])
}, 3_600_000)

test.each([
  [2, 4],
  [3, 10],
  [3, 30],
])(
  'so do %i devices that also insert, delete and sort rows in %i steps',
  (count, steps) => {
    const played = runs({ ...TYPING, ...MOVING }, count, steps)
    expect(played.filter(({ isEqual, lost }) => !isEqual || lost.length)).toEqual([])
  },
  3_600_000,
)
