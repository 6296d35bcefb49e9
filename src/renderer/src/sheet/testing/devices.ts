// Several devices that write, delete, sort, insert, restyle and undo in one workbook by chance, over slow and broken lines,
// through the server's own code.

import * as Y from 'yjs'
import { Line } from '../../lib/testing/line'
import { unconfirmedOf } from '../../lib/unconfirmed'
import { copyRange, pasteClip } from '../model/clipboard'
import { sameValue } from '../model/plain'
import { shiftCells } from '../model/positions'
import type { CellRange } from '../model/records'
import { watchMetRecords } from '../model/together/metRecords'
import { type Sheet, Workbook } from '../model/workbook'
import { TYPED_VALUES as calc } from './books'
import { sortRange, usedRows } from './lists'
import { type Random, randomFrom } from './random'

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
  const book = new Workbook(ydoc)
  watchMetRecords(book, calc)
  return { name, ydoc, book }
}

type Act = (device: Device, word: string, random: Random) => unknown
export type Acts = Record<string, Act>
const typingIn = (rows: number, cols: number) => {
  const place = ({ int }: Random) => [int(0, rows), int(0, cols - 1)] as const
  return {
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
    empty: ({ book }, _word, random) => book.setCell(book.sheets()[0], ...place(random), null),
  } satisfies Acts
}
const { empty: _, ...typing } = typingIn(ROWS, COLS)
export const TYPING: Acts = typing
/** Few cells, in which the devices meet all the time. */
export const SMALL = { rows: 1, cols: 2 }
export const TYPING_CLOSE: Acts = typingIn(SMALL.rows, SMALL.cols)
const cutIn =
  (rows: number, cols: number): Act =>
  ({ book }, _word, { int }) => {
    const [sheet] = book.sheets()
    const [from, to] = [1, 2].map((): CellRange => {
      const [r, c] = [int(0, rows), int(0, cols - 1)]
      return { top: r, bottom: r, left: c, right: c }
    })
    if (sheet.cell(from.top, from.left) && !sameValue(from, to))
      pasteClip(book, calc, copyRange(sheet, calc, from, true), sheet, to)
  }
/** A few more, of which words are cut and pasted over each other. */
export const NARROW = { rows: 3, cols: 2 }
const { write, restyle, undo } = typingIn(NARROW.rows, NARROW.cols)
export const CUTTING: Acts = {
  write,
  restyle,
  undo,
  cut: cutIn(NARROW.rows, NARROW.cols),
}
export const MOVING: Acts = {
  'write below': ({ book }, v, { int }) => {
    const [sheet] = book.sheets()
    book.setCell(sheet, sheet.usedEnd().row + 1, int(0, COLS - 1), { v })
  },
  insert: ({ book }, _word, { int }) => shiftCells(book, book.sheets()[0], 'rows', int(0, ROWS), int(1, 2)),
  delete: ({ book }, _word, { int }) => shiftCells(book, book.sheets()[0], 'rows', int(0, ROWS), -1),
  sort: ({ book }, _word, { int }) => {
    const [sheet] = book.sheets()
    const range = usedRows(sheet, COLS - 1)
    sortRange(book, sheet, calc, range, [{ col: int(0, COLS - 1), desc: int(0, 1) === 1 }], false)
  },
}
/** Words are cut, too, while their rows are moved. */
export const CUTTING_MOVED: Acts = { ...TYPING, ...MOVING, cut: cutIn(ROWS, COLS) }

const wordsOf = (device: Device) =>
  [...sheetOf(device).cells.values()].flatMap(({ v }) => (v ? [String(v)] : []))

const cellsOf = ({ book }: Device) =>
  JSON.stringify([...book.sheets()[0].cells.entries()].sort(([a], [b]) => (a < b ? -1 : 1)))

export interface Conditions {
  devices?: number
  steps?: number
  /** A word counts as deleted no more once that was taken back; else it may be gone for good. */
  isExact?: boolean
  /** How many rows and columns have words from the start. */
  rows?: number
  cols?: number
  /** Undo steps are dropped now and then. */
  forgets?: boolean
  /** Who has no connection is started again now and then. */
  restarts?: boolean
}

export function play(
  seed: number,
  acts: Acts,
  { devices: count = 3, steps = 30, rows = ROWS, cols = COLS, isExact, forgets, restarts }: Conditions,
) {
  const random = randomFrom(seed)
  const chance = randomFrom(seed + 1_000_000)
  const first = openDevice('first', 1)
  first.book.ensureSheet('S')
  first.ydoc.transact(() => {
    for (let r = 0; r < rows; r++)
      for (let c = 0; c < cols; c++) first.book.setCell(sheetOf(first), r, c, { v: `start ${r} ${c}` })
  }, 'seed')
  const state = Y.encodeStateAsUpdate(first.ydoc)
  const devices = [...'XYZ']
    .slice(0, count)
    .map((name, i) => openDevice(name, 1000 + ((i + seed) % 3), state))
  const told = new Set<string>()
  /** Of words that somebody else wrote; undo may write those again. */
  const untrue = new Set<string>()
  /** What each has had before him, and had when he wrote each word. */
  const seen = new Map(devices.map(({ name }) => [name, new Set<string>()]))
  const knownTo = new Map<string, ReadonlySet<string>>()
  const notices: { name: string; word: string; over?: string; isTheirs?: boolean }[] = []
  const listen = ({ name, book }: Device) => {
    book.onOverruled = cells => {
      for (const { record, stands, isTheirs } of cells) {
        const [word, over] = [String(record.v), stands && String(stands.v)]
        if (notices.some(each => each.name === name && each.word === word))
          untrue.add(`${name} is told twice of ${word}`)
        notices.push({ name, word, over, isTheirs })
        const [isHis, isOver] = [word, over].map(each => !!each?.startsWith(`${name} `))
        const isMet = !!over && !knownTo.get(over)?.has(word)
        const isTrue = isTheirs ? !isHis && isOver && isMet : isHis && (!over || isMet)
        if (!acts.undo && !isTrue) untrue.add(`${name} is told of ${word} under ${over}`)
        else if (!isTheirs) told.add(word)
      }
    }
  }
  devices.forEach(listen)
  const line = new Line(devices, () => random.int(0, 4))
  const written = new Set(wordsOf(devices[0]))
  const deleted = new Set<string>()
  /** Who has deleted a word, or written over it or what stood in its place, and not taken that back. */
  const deletedBy = new Map<string, Set<string>>()
  const under = new Map<string, string[]>()
  const log: string[] = []
  let absent: Device | null = null
  let started = 2000
  for (let step = 0; step < steps; step++) {
    const device = random.pick(devices)
    const name = random.pick(Object.keys(acts))
    if (random.int(0, 1)) device.book.undo.stopCapturing()
    const before = wordsOf(device)
    // A word that nobody has deleted may be covered for a moment, until its writer's device puts that right.
    const known = new Set([...before, ...[...seen.get(device.name)!].filter(word => deleted.has(word))])
    seen.set(device.name, known)
    knownTo.set(`${device.name} ${step}`, known)
    const chosen: number[] = []
    const int: Random['int'] = (...range) => chosen[chosen.push(random.int(...range)) - 1]
    acts[name](device, `${device.name} ${step}`, { int, pick: random.pick })
    const after = new Set(wordsOf(device))
    for (const word of after) written.add(word)
    const gone = before.filter(word => !after.has(word))
    for (const word of gone) deleted.add(word)
    const all = gone.flatMap(word => [word, ...(under.get(word) ?? [])])
    for (const word of all) deletedBy.set(word, new Set(deletedBy.get(word)).add(device.name))
    for (const word of after) if (!before.includes(word)) deletedBy.get(word)?.delete(device.name)
    under.set(`${device.name} ${step}`, all)
    log.push(`${step} ${device.name} ${name} ${chosen}`)
    if (forgets && !chance.int(0, 3)) {
      device.book.undo.clear()
      log.push(`${device.name} forgets`)
    }
    if (restarts && absent && !chance.int(0, 3)) {
      const client = chance.int(0, 1) ? started++ : 900 - (started++ % 900)
      const { notes } = unconfirmedOf(absent.ydoc)
      Object.assign(absent, openDevice(absent.name, client, Y.encodeStateAsUpdate(absent.ydoc)))
      unconfirmedOf(absent.ydoc).add(structuredClone(notes))
      listen(absent)
      line.listen(absent)
      log.push(`${absent.name} starts again`)
    }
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
  const isDeleted = (word: string) => (isExact ? !!deletedBy.get(word)?.size : deleted.has(word))
  const lost = [...written].filter(word => !left.has(word) && !isDeleted(word) && !told.has(word))
  /** Whoever wrote what stands in the end hears of what gave way to it. */
  const unsaid = notices.flatMap(({ word, over, isTheirs }) => {
    const writer = over?.split(' ')[0]
    const isOver =
      !acts.undo && !isTheirs && !left.has(word) && left.has(over!) && !word.startsWith(`${writer} `)
    return isOver && !notices.some(each => each.name === writer && each.word === word)
      ? [`${word} under ${over}`]
      : []
  })
  const twice = wordsOf(late).filter((word, i, all) => all.indexOf(word) < i)
  return {
    isEqual: others.every(other => other === cells),
    lost,
    twice,
    untrue: [...untrue],
    unsaid,
    log: `${seed}: ${log.join('; ')}`,
  }
}
