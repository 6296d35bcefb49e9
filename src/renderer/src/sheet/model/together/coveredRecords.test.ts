// One cuts a record and pastes another one over it, while somebody else types in the first: his word never stands alone in a row
// that the record has left, and undo brings back all records.

import { expect, test } from 'vitest'
import { Line } from '../../../lib/testing/line'
import { bookOf, TYPED_VALUES as calc, typedIn } from '../../testing/books'
import { copiesOf } from '../../testing/twoWindows'
import { parseRange } from '../address'
import { copyRange, pasteClip } from '../clipboard'
import { shiftCells } from '../positions'
import type { Workbook } from '../workbook'

/**
 * An act gets only the book, so the same value can be played on either device and put in a table
 * of cases. What it returns is ignored.
 */
type Act = (book: Workbook) => unknown

/**
 * Row r counts from 0 while formulas count from 1: row 4 is 'name 4', 14, '=B5*2'. The tests share
 * this array, so they must derive new rows from it and never write into it.
 */
const NAMES = Array.from({ length: 6 }, (_, r) => [`name ${r}`, r + 10, `=B${r + 1}*2`])
const row = (r: number) => ({ top: r, bottom: r, left: 0, right: 2 })
/**
 * Moves columns A to C of one row onto another, replacing what stands there. The clip is taken at
 * the moment of the act, from what this device shows then, so a second cut from the same row takes
 * whatever has come to stand there since.
 */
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
/**
 * Writes into column B, the number that the record's formula doubles: type(4, 99) sets B5, so 14
 * gives way to 99.
 */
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

/** Which of the two has the higher client id must not matter. */
const ORDERS = [
  [1, 9],
  [9, 1],
]

/**
 * Both devices start from copies of one book. Each keeps in `told` what it hears of its own lost
 * words, as pairs of the value and whether its place is gone as well; cells marked as theirs are
 * left out. [99, true] is a number whose record went, [99, false] one that something else
 * replaced.
 */
function open(clients: readonly number[], rows: Parameters<typeof bookOf>[0] = NAMES, delay = 0) {
  const devices = copiesOf(bookOf(rows).book, clients).map(copy => {
    const told: unknown[] = []
    copy.book.onOverruled = cells => {
      for (const { record, isTheirs, gone } of cells) if (!isTheirs) told.push([record.v, !!gone])
    }
    return { ...copy, told }
  })
  const line = new Line(devices, () => delay)
  const wait = (ticks: number) => {
    for (let i = 0; i < ticks; i++) line.tick()
  }
  const [mover, writer] = devices
  return { devices, mover, writer, line, wait }
}

/**
 * Closing the capture first makes each act an undo step of its own. Without that, Yjs could join
 * acts that follow quickly, and one undo would take back several cuts.
 */
const step = ({ book }: { book: Workbook }, act: Act) => {
  book.undo.stopCapturing()
  act(book)
}

/**
 * Rows without any content drop out, so an index here is no row number once a record has left.
 * With row 0 emptied, the record in row 4 is at index 3.
 */
const recordsOf = ({ book }: { book: Workbook }) =>
  typedIn(book.sheets()[0]).filter(cells => cells.some(cell => cell !== null))

type Acts = (['cuts' | 'types', Act] | number)[]

/** One cuts records; the other types where he sees one of them. A number stands for so many ticks. */
function play(acts: Acts, clients: readonly number[], delay = 0) {
  const { mover, writer, line, wait } = open(clients, NAMES, delay)
  for (const act of acts)
    if (typeof act === 'number') wait(act)
    else step(act[0] === 'cuts' ? mover : writer, act[1])
  line.settle()
  expect(recordsOf(mover)).toEqual(recordsOf(writer))
  return { records: recordsOf(mover), told: [mover.told, writer.told] }
}

/** Whose word it was hears that his record is gone, or that the pasted one stands in its place. */
test.each<[string, Act[], [number, boolean][]]>([
  ['cut and covered', [cut(4, 8), cut(1, 8)], [[99, true]]],
  ['cut and covered, and its former row deleted', [cut(4, 8), cut(1, 8), remove(4)], [[99, true]]],
  ['cut into a row that is deleted', [cut(4, 8), remove(8)], [[99, true]]],
  ['covered by one that is cut on', [cut(1, 4), cut(4, 8)], [[99, true]]],
  ['covered', [cut(1, 4)], [[99, false]]],
])('a record in which somebody types is %s', (_how, acts, told) => {
  for (const clients of ORDERS) {
    // The typing and the cuts follow with no tick between them, so neither side can take the
    // other's act into account when it acts.
    const { devices, mover, writer, line } = open(clients)
    step(writer, type(4, 99))
    for (const act of acts) step(mover, act)
    line.settle()
    for (const device of devices) {
      // A null name would be a row where 99 stands without its record. 'name 4' must be missing
      // too: in each case its record was pasted over or deleted, and the word may not bring it
      // back.
      expect(recordsOf(device).map(([name]) => name)).not.toContain(null)
      expect(recordsOf(device).map(([name]) => name)).not.toContain('name 4')
    }
    expect([mover.told, writer.told]).toEqual([[], told])
    // One undo for each act, last one first. The result is exactly NAMES, so B5 holds 14 again and
    // not the 99 that was typed meanwhile.
    for (const _ of acts) step(mover, undo)
    line.settle()
    for (const { book } of devices) expect(typedIn(book.sheets()[0])).toEqual(NAMES)
  }
})

test.each([
  ['pasted over', cutCell('A2', 'F9')],
  ['deleted with its new row', remove(8)],
])('what was typed in a cell stays in its record when that cell alone was cut and then %s', (_how, act) => {
  // Here only A5 leaves row 4, while B5 and C5 stay. The new name still has a record to belong to,
  // so it remains in A5 although the cell that was cut is overwritten or deleted in F9, and nobody
  // is told of a loss.
  for (const clients of ORDERS) {
    const { devices, mover, writer, line } = open(clients)
    step(writer, book => book.setCell(book.sheets()[0], 4, 0, { v: 'new name' }))
    for (const each of [cutCell('A5', 'F9'), act]) step(mover, each)
    line.settle()
    for (const { book } of devices)
      expect(typedIn(book.sheets()[0])[4].slice(0, 3)).toEqual(['new name', 14, '=B5*2'])
    expect([mover.told, writer.told]).toEqual([[], []])
  }
})

test('a word stays in its record also beside an empty cell', () => {
  // Row 4 has no number, so once C5 is cut only its name is left. That one filled cell must be
  // enough to count as the record. Cutting A2 leaves B2 and C2 filled, so no row drops out and
  // index 4 is still row 4.
  const rows = NAMES.map(([name, number], r) => [name, r === 4 ? null : number, `mail ${r}`])
  const { devices, mover, writer, line } = open([1, 9], rows)
  step(writer, book => book.setCell(book.sheets()[0], 4, 2, { v: 'new mail' }))
  for (const act of [cutCell('C5', 'F9'), cutCell('A2', 'F9')]) step(mover, act)
  line.settle()
  for (const device of devices) expect(recordsOf(device)[4].slice(0, 3)).toEqual(['name 4', null, 'new mail'])
  expect([mover.told, writer.told]).toEqual([[], []])
})

test('a word goes with its record when another list stands beside that', () => {
  const { devices, mover, writer, line } = open(
    [1, 9],
    NAMES.map(record => [...record, null, 'other']),
  )
  step(writer, type(4, 99))
  for (const act of [cut(4, 8), cut(1, 8)]) step(mover, act)
  line.settle()
  for (const device of devices) expect(recordsOf(device)[4]).toEqual([null, null, null, null, 'other'])
  expect(writer.told).toEqual([[99, true]])
})

test('a word in a covered record is there again when that comes back before its writer has heard of it', () => {
  for (const clients of ORDERS) {
    const { devices, mover, writer, line } = open(clients)
    step(writer, type(4, 99))
    line.tick()
    step(mover, cut(4, 8))
    line.tick()
    line.tick()
    step(writer, type(0, 77))
    step(mover, cut(1, 8))
    line.tick()
    line.tick()
    // This takes back only the second cut. The record therefore reappears in row 8, where the
    // first cut had put it, with 99 and a formula that names B9.
    step(mover, undo)
    line.settle()
    for (const device of devices) expect(recordsOf(device).at(-1)).toEqual(['name 4', 99, '=B9*2'])
    expect([mover.told, writer.told]).toEqual([[], []])
  }
})

test('a second word in a record that is cut and covered goes with it as the first one does', () => {
  for (const clients of ORDERS) {
    const { devices, mover, writer, line, wait } = open(clients, NAMES, 2)
    step(writer, type(5, 98))
    wait(5)
    step(mover, cut(0, 8))
    wait(7)
    step(writer, type(5, 99))
    wait(7)
    // The first of these covers name 0, which has stood in row 8 since the earlier cut, and the
    // second covers name 5. That leaves names 2, 3 and 4 in their rows and name 1 in row 8; three
    // undos, one for each cut, bring all six back.
    for (const act of [cut(5, 8), cut(1, 8)]) step(mover, act)
    line.settle()
    for (const device of devices)
      expect(recordsOf(device).map(([name]) => name)).toEqual(['name 2', 'name 3', 'name 4', 'name 1'])
    for (let i = 0; i < 3; i++) step(mover, undo)
    line.settle()
    const names = NAMES.map(([name]) => name)
    for (const device of devices) expect(recordsOf(device).map(([name]) => name)).toEqual(names)
  }
})

test('what was typed where a record with a new word was pasted gives way', () => {
  const { devices, mover, writer, line } = open([1, 9])
  step(writer, type(4, 99))
  line.tick()
  step(mover, cut(4, 3))
  line.tick()
  line.tick()
  step(writer, type(3, 77))
  line.settle()
  for (const device of devices) {
    // Name 3 was covered and row 4 emptied, so five of six records are left. Index 3 is row 3,
    // where the pasted record keeps its 99 and its formula has become '=B4*2', while 77 is
    // reported as replaced.
    expect(recordsOf(device)).toHaveLength(5)
    expect(recordsOf(device)[3]).toEqual(['name 4', 99, '=B4*2'])
  }
  expect(writer.told).toEqual([[77, false]])
})

test('a cut that was taken back and repeated goes back with what somebody had typed in it meanwhile', () => {
  const { devices, mover, writer, line } = open([1, 9])
  step(mover, cut(4, 8))
  step(mover, undo)
  step(writer, type(4, 99))
  step(mover, redo)
  line.settle()
  step(mover, undo)
  line.settle()
  // Unlike a cut that is simply undone, this one was redone while 99 was on its way, and the undo
  // has to return 99 rather than 14. `with` makes a new array, so NAMES stays as it is for the
  // other tests.
  for (const { book } of devices)
    expect(typedIn(book.sheets()[0])).toEqual(NAMES.with(4, ['name 4', 99, '=B5*2']))
})

test('a record that comes back with the word of somebody who types on has its own formula', () => {
  const { devices, mover, writer, line } = open([1, 9])
  step(writer, type(4, 99))
  step(mover, cut(4, 2))
  line.settle()
  step(writer, type(5, 77))
  line.tick()
  step(mover, undo)
  line.settle()
  // Back in row 4 the formula must name B5 again, not B3 as it did in row 2. Row 2 has its own
  // record back as well, and 77 stays in row 5.
  const expected = NAMES.with(4, ['name 4', 99, '=B5*2']).with(5, ['name 5', 77, '=B6*2'])
  for (const { book } of devices) expect(typedIn(book.sheets()[0])).toEqual(expected)
})

test('a record is not taken for the one that had been pasted over it, once that is taken back', () => {
  const { devices, mover, writer, line } = open([9, 1])
  step(mover, cut(5, 3))
  step(mover, undo)
  line.settle()
  step(writer, type(5, 99))
  step(writer, type(3, 77))
  // The record of row 3 goes to row 8 and is covered there by name 0, so 77 goes with it. Row 5
  // had once been pasted over row 3, but that was undone: its 99 has to stay where it is.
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
  for (const clients of ORDERS) {
    const { told } = play([['cuts', cut(4, 8)], 2, ['types', type(2, 99)], 1, ['cuts', cut(5, 8)]], clients)
    expect(told).toEqual([[], []])
  }
})

test('a word is not left behind by the record that was pasted over it by chance and is cut on', () => {
  // 77 is typed in row 0, whose record has just been cut to row 5 and moves on to row 8. A list
  // without a null name shows that no number was left alone in row 0.
  const { records } = play(
    [['types', type(5, 99)], 4, ['cuts', cut(0, 5)], 1, ['types', type(0, 77)], ['cuts', cut(5, 8)]],
    [9, 1],
    1,
  )
  expect(records.map(([name]) => name)).toEqual(['name 1', 'name 2', 'name 3', 'name 4', 'name 0'])
})

test('whoever types on in a record whose cut was taken back keeps it while another one is cut', () => {
  const { devices, mover, writer, line, wait } = open([9, 1], NAMES, 1)
  step(mover, cut(2, 8))
  wait(2)
  step(writer, type(5, 99))
  wait(1)
  step(mover, cut(5, 8))
  wait(2)
  // Takes back the cut of row 5 only; name 2 remains in row 8 until the next cut covers it with
  // name 4.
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
  const { records, told } = play(
    [['types', type(4, 99)], ['cuts', cut(4, 8)], 3, ['cuts', undo], ['cuts', cut(0, 8)]],
    [1, 9],
  )
  // Row 0 was cut to row 8, so index 3 is row 4. The undo restores the record there with 99, and
  // the mover hears nothing of the 14 that 99 had replaced.
  expect(records[3]).toEqual(['name 4', 99, '=B5*2'])
  expect(told).toEqual([[], []])
})

test.each<[string, Acts]>([
  [
    'the record was cut, that is taken back, and it is cut again',
    [['cuts', cut(2, 8)], 9, ['types', type(8, 99)], 1, ['cuts', undo], ['cuts', cut(2, 8)]],
  ],
  [
    'a cut was taken back, and is done again',
    [['cuts', cut(2, 8)], ['cuts', undo], 9, ['types', type(2, 99)], 1, ['cuts', redo], ['cuts', cut(4, 5)]],
  ],
  [
    'he had typed another one before he heard of the cut',
    [
      ['cuts', cut(2, 8)],
      3,
      ['types', type(2, 98)],
      4,
      ['cuts', undo],
      ['cuts', cut(5, 8)],
      6,
      ['types', type(8, 99)],
    ],
  ],
])('nobody has lost a number that somebody has written over: %s', (_what, acts) => {
  // Six runs for each case. Where 99 ends up may differ, so the test asks only that it stands
  // somewhere and that neither side hears of a loss, such as the 12 that row 2 had at first.
  for (const clients of ORDERS)
    for (const delay of [0, 1, 2]) {
      const { records, told } = play(acts, clients, delay)
      expect(records.flat()).toContain(99)
      expect(told).toEqual([[], []])
    }
})

test('whoever takes back that he had emptied a cell has lost its number to one that was typed there meanwhile', () => {
  const empty: Act = book => book.setCell(book.sheets()[0], 2, 1, null)
  // The undo puts 12 back into B3 just as 99 is being typed there. The number that gives way is
  // the mover's, so he is the one told, with false because 99 stands in its place.
  const { told } = play([['cuts', empty], 3, ['types', type(2, 99)], ['cuts', undo]], [1, 9])
  expect(told).toEqual([[[12, false]], []])
})
