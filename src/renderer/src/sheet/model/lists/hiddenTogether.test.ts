// Several people sort, delete, undo and filter one list at once: no record that fits the filter is hidden from anybody.
// DEVICE_RUNS tries more of them, from DEVICE_SEED on.

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../../lib/testing/line'
import { bookOf } from '../../testing/books'
import { type Random, randomFrom } from '../../testing/random'
import { screenOf } from '../../testing/screen'
import { Workbook } from '../workbook'
import { filteredRows, storeFilteredRows } from './filteredRows'
import { asksToKeep } from './storedHiding'

// On a busy computer too, each step ends at once.
beforeEach(() => void vi.spyOn(performance, 'now').mockReturnValue(0))
afterEach(() => void vi.restoreAllMocks())

const KINDS = ['Garden', 'Paint', 'Tools', 'Lights']
const LIST = [
  ['Name', 'Group', 'Stock'],
  ...Array.from({ length: 12 }, (_, i) => [`item ${(i * 7) % 12}`, KINDS[(i * 5) % 4], (i * 5) % 12]),
]

type Screen = ReturnType<typeof screenOf>

function open(count: number, first = 0) {
  const state = Y.encodeStateAsUpdate(bookOf(LIST).book.ydoc)
  return Array.from({ length: count }, (_, i) => {
    const ydoc = Object.assign(new Y.Doc(), { clientID: 1000 + ((i + first) % count) })
    Y.applyUpdate(ydoc, state)
    return { ydoc, ...screenOf(new Workbook(ydoc)) }
  })
}

const hiddenFrom = ({ ctl: { sheet, calc } }: Screen) => [...filteredRows(sheet, calc)].sort((a, b) => a - b)

/** As when a column grows with what is typed in it: that asks which rows are in sight. */
function type({ ctl: { book, sheet, calc } }: Screen, r: number, v: number): void {
  book.transact(() => {
    book.setCell(sheet, r, 2, { v })
    filteredRows(sheet, calc)
  })
}

function sort({ select, cmd }: Screen, cell: string, isDescending = false): void {
  select(cell)
  cmd.sort(isDescending)
}

test('whoever sorted a list while another did sees the rows of a later filter also once he types', () => {
  const [ann, ben, cem] = open(3)
  const line = new Line([ann, ben, cem], () => 1)
  sort(ann, 'C3')
  sort(cem, 'A3')
  line.settle()
  ben.select('B3')
  ben.cmd.filterByValue()
  line.settle()
  ann.select('A1')
  const hidden = hiddenFrom(ben)
  expect(hidden).toHaveLength(9)
  expect([ann, cem].map(hiddenFrom)).toEqual([hidden, hidden])
  type(cem, 3, 50)
  expect(hiddenFrom(cem)).toEqual(hidden)
  sort(cem, 'C3')
  line.settle()
  cem.select('A1')
  expect([ann, cem].map(hiddenFrom)).toEqual([hiddenFrom(ben), hiddenFrom(ben)])
})

test('a record that is brought back is out of sight where the filter hides it, and in sight where it was', () => {
  const [ann, ben] = open(2)
  const line = new Line([ann, ben], () => 1)
  const all = () => [ann, ben].map(hiddenFrom)
  ben.select('A6')
  ben.cmd.remove('rows')
  line.settle()
  ann.select('B3')
  ann.cmd.filterByValue()
  line.settle()
  ann.select('A1')
  ben.cmd.undo()
  line.settle()
  ben.select('A1')
  const hidden = [1, 3, 4, 5, 7, 8, 9, 11, 12]
  expect(all()).toEqual([hidden, hidden])
  // What is written in a record hides it from nobody, nor does its way there and back.
  ann.ctl.book.setCell(ann.ctl.sheet, 2, 1, { v: 'Glue' })
  line.settle()
  ben.select('A3')
  ben.cmd.remove('rows')
  line.settle()
  ben.cmd.undo()
  line.settle()
  ben.select('A1')
  expect(all()).toEqual([hidden, hidden])
})

test.each(['', 'Lights'])(
  'a row with "%s" that one inserts at the moment at which another filters is in sight for both',
  group => {
    const [ann, ben] = open(2)
    const line = new Line([ann, ben], () => 1)
    ann.select('A5')
    ann.cmd.insert('rows')
    if (group) ann.ctl.book.setCell(ann.ctl.sheet, 4, 1, { v: group })
    ben.select('B3')
    ben.cmd.filterByValue()
    for (let i = 0; i < 2; i++) {
      hiddenFrom(ben)
      line.settle()
      for (const { ctl } of [ann, ben]) storeFilteredRows(ctl.book, ctl.calc)
    }
    line.settle()
    for (const { select } of [ann, ben]) select('A1')
    const hidden = [1, 3, 5, 6, 8, 9, 10, 12, 13]
    expect([ann, ben].map(hiddenFrom)).toEqual([hidden, hidden])
  },
)

const anyRow = ({ ctl }: Screen, { int }: Random) => int(1, ctl.sheet.usedEnd().row)

const ACTS: Record<string, (screen: Screen, random: Random) => unknown> = {
  sort: (screen, { int, pick }) => sort(screen, pick(['A3', 'B3', 'C3']), int(0, 1) === 1),
  delete: (screen, random) => {
    screen.select(`A${anyRow(screen, random) + 1}`)
    screen.cmd.remove('rows')
  },
  undo: ({ cmd }) => cmd.undo(),
  redo: ({ cmd }) => cmd.redo(),
  filter: (screen, random) => {
    screen.select(`B${anyRow(screen, random) + 1}`)
    screen.cmd.filterByValue()
  },
  clear: ({ cmd }) => cmd.clearFilters(),
  reapply: ({ cmd }) => cmd.data.reapply(),
  type: (screen, random) => type(screen, anyRow(screen, random), random.int(0, 99)),
}

/** The rows that are hidden from each, also from one who opens the workbook afterwards, and those that should be in sight. */
function play(seed: number) {
  const random = randomFrom(seed)
  const screens = open(3, seed)
  const line = new Line(screens, () => random.int(0, 4))
  // Whoever changes something, or puts two copies into one order, soon keeps what he sees.
  const keeping = new Set<Screen>()
  for (const screen of screens)
    screen.ydoc.on('afterTransaction', (change: Y.Transaction) => {
      if (asksToKeep(screen.ctl.book, change)) keeping.add(screen)
    })
  for (let step = 0; step < 14; step++) {
    const screen = random.pick(screens)
    screen.ctl.book.undo.stopCapturing()
    ACTS[random.pick(Object.keys(ACTS))](screen, random)
    screens.forEach(hiddenFrom)
    for (let ticks = random.int(0, 3); ticks; ticks--) line.tick()
    screens.forEach(hiddenFrom)
    if (!random.int(0, 3)) storeFilteredRows(screen.ctl.book, screen.ctl.calc)
  }
  line.settle()
  for (const { ctl } of keeping) storeFilteredRows(ctl.book, ctl.calc)
  line.settle()
  const late = new Workbook(new Y.Doc())
  Y.applyUpdate(late.ydoc, line.state())
  const all = [...screens, { ydoc: late.ydoc, ...screenOf(late) }]
  // Of what others hide, everybody sees the row in which he stands.
  for (const { select } of all) select('A1')
  const { sheet } = screens[0].ctl
  const groupOf = (r: number) => sheet.cell(r, 1)?.v
  const shown = sheet.field('filter')?.criteria[1] ?? []
  const hidden = all.map(screen => hiddenFrom(screen).filter(groupOf))
  return { hidden, fitting: hidden.flat().filter(r => shown.includes(String(groupOf(r)))) }
}

const RUNS = Number(process.env.DEVICE_RUNS ?? 0)
const FIRST = Number(process.env.DEVICE_SEED ?? 1)

test.each([
  ...Array.from({ length: RUNS }, (_, i) => FIRST + i),
  // Filters are set while others insert, sort or bring back rows.
  ...[1495, 2635, 2761, 100016, 100156, 200082],
  ...[32, 37, 43, 56, 62, 80, 82, 92, 102, 103, 115, 130],
  // Deleted records come back.
  ...[46, 184, 225, 282, 306, 309, 329, 374, 470, 497, 811],
])('all see the same records of a list that they sort and filter at once: %i', seed => {
  const { hidden, fitting } = play(seed)
  expect(fitting).toEqual([])
  expect(hidden).toEqual(hidden.map(() => hidden[0]))
})
