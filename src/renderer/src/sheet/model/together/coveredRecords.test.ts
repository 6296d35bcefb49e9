// One cuts a record and pastes another one over it, while somebody else types in the first: his word never stands alone in a row
// that the record has left, and undo brings back all records.

import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../../lib/testing/line'
import { bookOf, TYPED_VALUES as calc, typedIn } from '../../testing/books'
import { parseRange } from '../address'
import { copyRange, pasteClip } from '../clipboard'
import { shiftCells } from '../positions'
import { Workbook } from '../workbook'

type Act = (book: Workbook) => unknown

const NAMES = Array.from({ length: 6 }, (_, r) => [`name ${r}`, r + 10, `=B${r + 1}*2`])
const row = (r: number) => ({ top: r, bottom: r, left: 0, right: 2 })
const cut =
  (from: number, to: number): Act =>
  book => {
    const [sheet] = book.sheets()
    pasteClip(book, calc, copyRange(sheet, calc, row(from), true), sheet, row(to))
  }
const cutCell =
  (from: string, to: string): Act =>
  book => {
    const [sheet] = book.sheets()
    pasteClip(book, calc, copyRange(sheet, calc, parseRange(from)!, true), sheet, parseRange(to)!)
  }
const type =
  (r: number, v: number): Act =>
  book =>
    book.setCell(book.sheets()[0], r, 1, { v })
const remove =
  (r: number): Act =>
  book =>
    shiftCells(book, book.sheets()[0], 'rows', r, -1)
const undo: Act = book => book.undo.undo()
const redo: Act = book => book.undo.redo()

function open(clients: readonly number[], rows: Parameters<typeof bookOf>[0] = NAMES, delay = 0) {
  const state = Y.encodeStateAsUpdate(bookOf(rows).book.ydoc)
  const devices = clients.map(clientID => {
    const ydoc = Object.assign(new Y.Doc(), { clientID })
    Y.applyUpdate(ydoc, state)
    const told: unknown[] = []
    const book = new Workbook(ydoc)
    book.onOverruled = cells => {
      for (const { record, isTheirs, gone } of cells) if (!isTheirs) told.push([record.v, !!gone])
    }
    return { ydoc, book, told }
  })
  const line = new Line(devices, () => delay)
  const wait = (ticks: number) => {
    for (let i = 0; i < ticks; i++) line.tick()
  }
  return { devices, line, wait }
}

const step = ({ book }: { book: Workbook }, act: Act) => {
  book.undo.stopCapturing()
  act(book)
}

const recordsOf = ({ book }: { book: Workbook }) =>
  typedIn(book.sheets()[0]).filter(cells => cells.some(cell => cell !== null))

/** Whose word it was hears that his record is gone, or that the pasted one stands in its place. */
test.each<[string, Act[], [number, boolean][]]>([
  ['cut and covered', [cut(4, 8), cut(1, 8)], [[99, true]]],
  ['cut and covered, and its former row deleted', [cut(4, 8), cut(1, 8), remove(4)], [[99, true]]],
  ['cut into a row that is deleted', [cut(4, 8), remove(8)], [[99, true]]],
  ['covered by one that is cut on', [cut(1, 4), cut(4, 8)], [[99, true]]],
  ['covered', [cut(1, 4)], [[99, false]]],
])('a record in which somebody types is %s', (_how, acts, told) => {
  for (const clients of [
    [1, 9],
    [9, 1],
  ]) {
    const { devices, line } = open(clients)
    const [mover, writer] = devices
    step(writer, type(4, 99))
    for (const act of acts) step(mover, act)
    line.settle()
    for (const device of devices) {
      expect(recordsOf(device).map(([name]) => name)).not.toContain(null)
      expect(recordsOf(device).map(([name]) => name)).not.toContain('name 4')
    }
    expect([mover.told, writer.told]).toEqual([[], told])
    for (const _ of acts) step(mover, undo)
    line.settle()
    for (const { book } of devices) expect(typedIn(book.sheets()[0])).toEqual(NAMES)
  }
})

test.each([
  ['pasted over', cutCell('A2', 'F9')],
  ['deleted with its new row', remove(8)],
])('what was typed in a cell stays in its record when that cell alone was cut and then %s', (_how, act) => {
  for (const clients of [
    [1, 9],
    [9, 1],
  ]) {
    const { devices, line } = open(clients)
    const [mover, writer] = devices
    step(writer, book => book.setCell(book.sheets()[0], 4, 0, { v: 'new name' }))
    for (const each of [cutCell('A5', 'F9'), act]) step(mover, each)
    line.settle()
    for (const { book } of devices)
      expect(typedIn(book.sheets()[0])[4].slice(0, 3)).toEqual(['new name', 14, '=B5*2'])
    expect([mover.told, writer.told]).toEqual([[], []])
  }
})

test('a word stays in its record also beside an empty cell', () => {
  const rows = NAMES.map(([name, number], r) => [name, r === 4 ? null : number, `mail ${r}`])
  const { devices, line } = open([1, 9], rows)
  const [mover, writer] = devices
  step(writer, book => book.setCell(book.sheets()[0], 4, 2, { v: 'new mail' }))
  for (const act of [cutCell('C5', 'F9'), cutCell('A2', 'F9')]) step(mover, act)
  line.settle()
  for (const device of devices) expect(recordsOf(device)[4].slice(0, 3)).toEqual(['name 4', null, 'new mail'])
  expect([mover.told, writer.told]).toEqual([[], []])
})

test('a word goes with its record when another list stands beside that', () => {
  const { devices, line } = open(
    [1, 9],
    NAMES.map(record => [...record, null, 'other']),
  )
  const [mover, writer] = devices
  step(writer, type(4, 99))
  for (const act of [cut(4, 8), cut(1, 8)]) step(mover, act)
  line.settle()
  for (const device of devices) expect(recordsOf(device)[4]).toEqual([null, null, null, null, 'other'])
  expect(writer.told).toEqual([[99, true]])
})

test('a word in a covered record is there again when that comes back before its writer has heard of it', () => {
  for (const clients of [
    [1, 9],
    [9, 1],
  ]) {
    const { devices, line } = open(clients)
    const [mover, writer] = devices
    step(writer, type(4, 99))
    line.tick()
    step(mover, cut(4, 8))
    line.tick()
    line.tick()
    step(writer, type(0, 77))
    step(mover, cut(1, 8))
    line.tick()
    line.tick()
    step(mover, undo)
    line.settle()
    for (const device of devices) expect(recordsOf(device).at(-1)).toEqual(['name 4', 99, '=B9*2'])
    expect([mover.told, writer.told]).toEqual([[], []])
  }
})

test('what was typed where a record with a new word was pasted gives way', () => {
  const { devices, line } = open([1, 9])
  const [mover, writer] = devices
  step(writer, type(4, 99))
  line.tick()
  step(mover, cut(4, 3))
  line.tick()
  line.tick()
  step(writer, type(3, 77))
  line.settle()
  for (const device of devices) {
    expect(recordsOf(device)).toHaveLength(5)
    expect(recordsOf(device)[3]).toEqual(['name 4', 99, '=B4*2'])
  }
  expect(writer.told).toEqual([[77, false]])
})

test('a cut that was taken back and repeated goes back with what somebody had typed in it meanwhile', () => {
  const { devices, line } = open([1, 9])
  const [mover, writer] = devices
  step(mover, cut(4, 8))
  step(mover, undo)
  step(writer, type(4, 99))
  step(mover, redo)
  line.settle()
  step(mover, undo)
  line.settle()
  for (const { book } of devices)
    expect(typedIn(book.sheets()[0])).toEqual(NAMES.with(4, ['name 4', 99, '=B5*2']))
})

test('a record that comes back with the word of somebody who types on has its own formula', () => {
  const { devices, line } = open([1, 9])
  const [mover, writer] = devices
  step(writer, type(4, 99))
  step(mover, cut(4, 2))
  line.settle()
  step(writer, type(5, 77))
  line.tick()
  step(mover, undo)
  line.settle()
  const expected = NAMES.with(4, ['name 4', 99, '=B5*2']).with(5, ['name 5', 77, '=B6*2'])
  for (const { book } of devices) expect(typedIn(book.sheets()[0])).toEqual(expected)
})

test('a record is not taken for the one that had been pasted over it, once that is taken back', () => {
  const { devices, line } = open([9, 1])
  const [mover, writer] = devices
  step(mover, cut(5, 3))
  step(mover, undo)
  line.settle()
  step(writer, type(5, 99))
  step(writer, type(3, 77))
  for (const act of [cut(3, 8), cut(0, 8)]) step(mover, act)
  line.settle()
  for (const device of devices)
    expect(recordsOf(device).map(cells => cells.slice(0, 2))).toEqual([
      ...[1, 2, 4].map(r => [`name ${r}`, r + 10]),
      ...[
        ['name 5', 99],
        ['name 0', 10],
      ],
    ])
  expect(writer.told).toEqual([[77, true]])
})

test('nobody is told of a formula that somebody has pasted over on purpose while another typed elsewhere', () => {
  for (const clients of [
    [1, 9],
    [9, 1],
  ]) {
    const { devices, line } = open(clients)
    const [mover, writer] = devices
    step(mover, cut(4, 8))
    line.tick()
    line.tick()
    step(writer, type(2, 99))
    line.tick()
    step(mover, cut(5, 8))
    line.settle()
    expect([mover.told, writer.told]).toEqual([[], []])
  }
})

test('a word is not left behind by the record that was pasted over it by chance and is cut on', () => {
  const { devices, line, wait } = open([9, 1], NAMES, 1)
  const [mover, writer] = devices
  step(writer, type(5, 99))
  wait(4)
  step(mover, cut(0, 5))
  wait(1)
  step(writer, type(0, 77))
  step(mover, cut(5, 8))
  line.settle()
  for (const device of devices)
    expect(recordsOf(device).map(([name]) => name)).toEqual([
      'name 1',
      'name 2',
      'name 3',
      'name 4',
      'name 0',
    ])
})

test('whoever types on in a record whose cut was taken back keeps it while another one is cut', () => {
  const { devices, line, wait } = open([9, 1], NAMES, 1)
  const [mover, writer] = devices
  step(mover, cut(2, 8))
  wait(2)
  step(writer, type(5, 99))
  wait(1)
  step(mover, cut(5, 8))
  wait(2)
  step(mover, undo)
  line.settle()
  step(mover, cut(4, 8))
  step(writer, type(5, 77))
  line.settle()
  for (const device of devices)
    expect(recordsOf(device).slice(-2)).toEqual([
      ['name 5', 77, '=B6*2'],
      ['name 4', 14, '=B9*2'],
    ])
})

test('nobody is told of the number that a cut record had, when that is taken back and somebody has written over it', () => {
  const { devices, line, wait } = open([1, 9])
  const [mover, writer] = devices
  step(writer, type(4, 99))
  step(mover, cut(4, 8))
  wait(3)
  step(mover, undo)
  step(mover, cut(0, 8))
  line.settle()
  for (const device of devices) expect(recordsOf(device)[3]).toEqual(['name 4', 99, '=B5*2'])
  expect([mover.told, writer.told]).toEqual([[], []])
})
