// One cuts a cell and pastes it elsewhere on the sheet, while another types in either place: the cell moves with what comes to be
// in it, what was typed where it goes gives way, and its writer is told.

import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../../lib/testing/line'
import { bookOf, TYPED_VALUES as calc, ownLost, typedIn } from '../../testing/books'
import { copyRange, pasteClip } from '../clipboard'
import { shiftCells } from '../positions'
import type { CellRange } from '../records'
import { Workbook } from '../workbook'

/**
 * An act is made first and given a workbook later, so that a table row can list acts by name and
 * the test decides on whose device each one runs.
 */
type Act = (book: Workbook) => unknown
/**
 * Both numbers count from 0 and the row comes first: [1, 0] is A2, and [8, 0] is A9.
 */
type Place = readonly [r: number, c: number]

const cell = ([r, c]: Place): CellRange => ({ top: r, bottom: r, left: c, right: c })
const cut =
  (from: Place, to: Place): Act =>
  book =>
    pasteClip(book, calc, copyRange(book.sheets()[0], calc, cell(from), true), book.sheets()[0], cell(to))
const type =
  ([r, c]: Place, v: string): Act =>
  book =>
    book.setCell(book.sheets()[0], r, c, { v })
const colour =
  (at: Place): Act =>
  book =>
    book.styleCells(book.sheets()[0], cell(at), { fill: '#ff0000' })
const empty =
  ([r, c]: Place): Act =>
  book =>
    book.setCell(book.sheets()[0], r, c, null)
/**
 * `r` counts from 0 like a `Place`: `insert(6)` puts a row in before row 7, and `remove(6)`
 * deletes row 7.
 */
const insert =
  (r: number): Act =>
  book =>
    shiftCells(book, book.sheets()[0], 'rows', r, 1)
const remove =
  (r: number): Act =>
  book =>
    shiftCells(book, book.sheets()[0], 'rows', r, -1)
const undo: Act = book => book.undo.undo()

const [A2, B2, A3, C4, B5]: Place[] = [
  [1, 0],
  [1, 1],
  [2, 0],
  [3, 2],
  [4, 1],
]

/** Each cell says its own name; null stands for an empty column. */
function open(clients: readonly number[], columns: readonly (string | null)[] = ['A', 'B', 'C']) {
  // Index 4 of column 'B' gives 'B5', so a word found elsewhere later tells which cell it came
  // from. With eight rows filled, [8, 0] is the first free cell below the list.
  const names = Array.from({ length: 8 }, (_, r) => columns.map(c => c && `${c}${r + 1}`))
  // Encoded once and applied to every device, so that all share the very same Yjs items. Had each
  // filled a book of its own, the starting cells would already compete as writes of different
  // clients.
  const state = Y.encodeStateAsUpdate(bookOf(names).book.ydoc)
  const devices = clients.map(clientID => {
    // Yjs draws a random client id, and settles concurrent writes to one map key by these ids.
    // Setting them by hand makes each outcome repeatable and lets a test try both orders.
    const ydoc = Object.assign(new Y.Doc(), { clientID })
    Y.applyUpdate(ydoc, state)
    const lost: unknown[] = []
    const book = new Workbook(ydoc)
    // Words are added in the order of telling and never cleared, so a writer who is told twice of
    // one word fails a comparison with ['new'].
    book.onOverruled = cells => lost.push(...ownLost(cells).map(({ record }) => record.v))
    return { ydoc, book, lost }
  })
  return { devices, line: new Line(devices, () => 0) }
}

/** What is left of the words that the rounds are about, and of which the writer is told. */
test.each<[string, Act[], Act[], string[], string[]]>([
  ['where it goes', [cut(B5, A2)], [type(A2, 'new')], ['B5'], ['new']],
  ['in both places', [cut(B5, A2)], [type(A2, 'there'), type(B5, 'new')], ['new'], ['there']],
  ['in it, and a colour where it goes', [cut(B5, A2)], [colour(A2), type(B5, 'new')], ['new'], []],
  ['in it, once it was coloured', [colour(B5), cut(B5, C4)], [type(B5, 'new')], ['A2', 'new'], []],
  ['in it, before a row comes in', [cut(B5, C4), insert(6)], [type(B5, 'new')], ['A2', 'new'], []],
  [
    'in a row into which it goes, before another one is deleted',
    [remove(6)],
    [cut(B5, A3), type([2, 2], 'new')],
    ['A2', 'B5', 'new'],
    [],
  ],
  ['where he has cut it himself', [cut(B5, C4)], [cut(B5, B2), type(B5, 'new')], ['A2', 'B5', 'new'], []],
  [
    'a colour in it, when it was free',
    [type([8, 0], 'new'), cut([8, 0], [8, 1])],
    [colour([8, 0])],
    ['A2', 'B5', 'new'],
    [],
  ],
  ['a colour in both places', [cut(B5, [8, 0])], [colour([8, 0]), colour(B5)], ['A2', 'B5'], []],
  ['a colour in it, and cuts it too', [cut(B5, C4)], [colour(B5), cut(B5, B2)], ['A2', 'B5'], []],
  ['a colour in it, before that is taken back', [cut(B5, A2), undo], [colour(B5)], ['A2', 'B5'], []],
  ['in it, before that is taken back', [cut(B5, A2), undo], [type(B5, 'new')], ['A2', 'new'], []],
  ['a colour in it, and empties it', [cut(B5, C4)], [colour(B5), empty(B5)], ['A2'], []],
  [
    'where he had pasted another one, and taken that back',
    [cut(B5, C4)],
    [cut(A2, B5), undo, colour(B5)],
    ['A2', 'B5'],
    [],
  ],
])('a cell that one cuts while another writes %s', (_where, mover, writer, words, told) => {
  // The mover has the lower id in one round and the higher in the other. A result that only came
  // about because one side's write wins by its id would fail in one of them.
  for (const clients of [
    [1, 9],
    [9, 1],
  ]) {
    const { devices, line } = open(clients)
    // Index 0 is the mover and 1 the writer. All acts of both are done before the line settles, so
    // neither knows of the other's while acting.
    for (const [i, acts] of [mover, writer].entries())
      for (const act of acts) {
        // Each act begins an undo step of its own, so that an `undo` in the list takes back the
        // act just before it and no more.
        devices[i].book.undo.stopCapturing()
        act(devices[i].book)
      }
    line.settle()
    // Only these words are compared; the other cells keep their names and would swamp the list. A2
    // is among them because some cuts cover it: with B5 pasted there, 'A2' has to be missing from
    // what is left.
    const isMeant = (v: unknown) => ['A2', 'B5', 'new', 'there'].includes(String(v))
    for (const { book } of devices)
      expect([clients, typedIn(book.sheets()[0]).flat().filter(isMeant).sort()]).toEqual([clients, words])
    const [toMover, toWriter] = devices.map(({ lost }) => lost)
    expect([clients, toWriter]).toEqual([clients, told])
    // Whoever cuts is told of nothing in any of these rounds, even where the cell that he moved
    // now holds the other's word.
    expect([clients, toMover]).toEqual([clients, []])
  }
})

test('of a word that gives way to a cut cell its writer alone hears, though another had pasted something under that', () => {
  // Turning the ids round gives each of the three the highest one once.
  for (const clients of [
    [1, 2, 3],
    [2, 3, 1],
    [3, 1, 2],
  ]) {
    const { devices, line } = open(clients)
    const [writer, below, mover] = devices
    type(C4, 'new')(writer.book)
    cut(B5, A2)(below.book)
    // The three acts form a chain, none knowing of the others: B5 is laid on A2 while A2 is taken
    // to C4, where 'new' has just been typed. What arrives in C4 may thus have more than one
    // origin, yet the word under it has one writer.
    cut(A2, C4)(mover.book)
    line.settle()
    for (const { book } of devices) expect(typedIn(book.sheets()[0]).flat()).not.toContain('new')
    expect([clients, writer.lost]).toEqual([clients, ['new']])
    // Only 'new' is ruled out here; these two may well be told of other words, since their cuts
    // meet in A2.
    for (const { lost } of [below, mover]) expect([clients, ...lost]).not.toContain('new')
  }
})

test.each<[string, Act]>([
  ['cut', cut(B5, A2)],
  ['emptied', empty(B5)],
])('of a word that was %s and comes back where another writes meanwhile, both are told', (_how, take) => {
  for (const clients of [
    [1, 9],
    [9, 1],
  ])
    for (const away of [null, 0, 1]) {
      // `away` is null when both stay connected, otherwise the index of the device that is cut off
      // while the word comes back and the other types.
      const { devices, line } = open(clients)
      const [mover, writer] = devices
      take(mover.book)
      // Both must know that B5 is empty before they go on, so that the word typed there meets the
      // return of the old one and not its removal.
      line.settle()
      if (away !== null) line.disconnect(devices[away])
      undo(mover.book)
      type(B5, 'new')(writer.book)
      line.settle()
      if (away !== null) line.reconnect(devices[away])
      // Nothing settles after `reconnect`, so that call has to bring both copies together by
      // itself. The same holds for the tests below that disconnect a device.
      const words = typedIn(mover.book.sheets()[0]).flat()
      const [left] = ['new', 'B5'].filter(v => words.includes(v))
      // Either word may win, but the loser's owner must hear of it: if 'new' stays, the mover is
      // told of 'B5', otherwise the writer is told of 'new'.
      const lost = left === 'new' ? [['B5'], []] : [[], ['new']]
      expect([clients, away, devices.map(({ lost }) => lost)]).toEqual([clients, away, lost])
    }
})

test('of two words typed in one free cell, one of which is cut at once, none is gone unsaid', () => {
  for (const clients of [
    [1, 9],
    [9, 1],
  ]) {
    const { devices, line } = open(clients)
    const [mover, writer] = devices
    type([8, 0], 'his')(mover.book)
    type([8, 0], 'new')(writer.book)
    // The mover's word leaves A9 before anybody has heard that it was there, so the other side
    // learns of the typing and the cut together.
    cut([8, 0], A2)(mover.book)
    line.settle()
    const words = typedIn(writer.book.sheets()[0]).flat()
    expect(words).toContain('his')
    // 'new' may stay or give way; what is ruled out is that it vanishes without its writer being
    // told, or that he is told although it still stands.
    expect([clients, writer.lost]).toEqual([clients, words.includes('new') ? [] : ['new']])
  }
})

test.each<[string, Act, string]>([
  ['colours', colour(B5), 'B5'],
  ['writes in', type(B5, 'new'), 'new'],
])(
  'what one moves to where a cell had stood stays there, though another %s that cell',
  (_how, write, word) => {
    for (const clients of [
      [1, 9],
      [9, 1],
    ])
      for (const ticks of [0, 1]) {
        const { devices, line } = open(clients)
        const [mover, writer] = devices
        write(writer.book)
        // The server may have it before it hears of the cuts.
        for (let i = 0; i < ticks; i++) line.tick()
        cut(B5, A2)(mover.book)
        // B5 is filled again as soon as it is free. A write meant for the old cell has to follow
        // that to A2 and must not land on C4, which now stands at the same address.
        cut(C4, B5)(mover.book)
        line.settle()
        for (const { book } of devices) {
          const rows = typedIn(book.sheets()[0])
          expect([clients, ticks, rows[A2[0]][A2[1]], rows[B5[0]][B5[1]]]).toEqual([
            clients,
            ticks,
            word,
            'C4',
          ])
        }
      }
  },
)

test('a cell that one moves below a list is not lost under the word that another begins there after colouring it', () => {
  const { devices, line } = open([1, 9])
  const [mover, writer] = devices
  colour(B5)(writer.book)
  // The colour sets out ahead of the word, so the writer's two changes do not travel as one.
  line.tick()
  type([8, 0], 'new')(writer.book)
  cut(B5, [8, 0])(mover.book)
  line.settle()
  const words = typedIn(mover.book.sheets()[0]).flat()
  expect(words).toContain('B5')
  expect(writer.lost).toEqual(words.includes('new') ? [] : ['new'])
})

/** Of the records in rows 1 to 8, one cuts the cells from column `left` to `right` of row 5, while another types beside them. */
test.each<[string, (string | null)[], [left: number, right: number], Place, number]>([
  ['the list beside it', ['A', 'B', 'C', 'D', null, 'F', 'G'], [0, 3], [4, 7], 0],
  ['the rest of its record', ['A', 'B', 'C', 'D', 'E'], [0, 2], [4, 5], 0],
  [
    'a free column to the left, for which the other sheet has no room',
    [null, 'B', 'C', 'D'],
    [1, 3],
    [4, 0],
    1,
  ],
])('a word typed in %s stays when a record is cut', (_where, columns, [left, right], at, sheet) => {
  for (const clients of [
    [1, 9],
    [9, 1],
  ])
    for (const away of [0, 1]) {
      const { devices, line } = open(clients, columns)
      const [{ book }, writer] = devices
      line.disconnect(devices[away])
      const [list] = book.sheets()
      // In the last case the block starts in column 1 and is pasted at column 0, one to the left.
      // The word typed in column 0 would have to go to column -1, so it cannot go along.
      const to = sheet ? book.sheet(book.addSheet('Archive'))! : list
      const clip = copyRange(list, calc, { top: 4, bottom: 4, left, right }, true)
      pasteClip(book, calc, clip, to, cell([19, 0]))
      type(at, 'new')(writer.book)
      line.settle()
      line.reconnect(devices[away])
      for (const { book } of devices)
        expect([clients, away, book.sheets()[0].cell(...at)?.v]).toEqual([clients, away, 'new'])
    }
})

test('a sum of several records goes on adding them up when another cuts these with others', () => {
  for (const clients of [
    [1, 9],
    [9, 1],
  ])
    for (const away of [0, 1]) {
      const { devices, line } = open(clients)
      const [{ book }, writer] = devices
      line.disconnect(devices[away])
      const [list] = book.sheets()
      const clip = copyRange(list, calc, { top: 2, bottom: 5, left: 0, right: 2 }, true)
      pasteClip(book, calc, clip, list, cell([19, 0]))
      insert(0)(writer.book)
      // The new row on top has pushed the records down by one, so B5:B6 are the cells that began
      // as B4 and B5. Both lie within the rows 3 to 6 that the other cuts.
      writer.book.setCell(writer.book.sheets()[0], 4, 3, { v: 0, f: '=SUM(B5:B6)' })
      line.settle()
      line.reconnect(devices[away])
      for (const { book } of devices) {
        const rows = typedIn(book.sheets()[0])
        // The cut and the new row both move the record, so it is found by its name. With 'A4' at
        // index 21, the sum beside it has to read =SUM(B22:B23).
        const r = rows.findIndex(([name]) => name === 'A4')
        expect([clients, away, rows[r][3]]).toEqual([clients, away, `=SUM(B${r + 1}:B${r + 2})`])
      }
    }
})

test('formulas that a cut record has covered come back as they were, whatever another has written meanwhile', () => {
  for (const rows of [1, 2]) {
    const { devices, line } = open([1, 9])
    const [{ book }, writer] = devices
    const [list] = book.sheets()
    for (let r = 1; r < 8; r++) book.setCell(list, r, 3, { v: 0, f: `=B${r + 1}*C${r + 1}` })
    line.settle()
    const before = typedIn(list)
    // Parts the paste from the formulas written above, which the single undo below must leave in
    // place.
    book.undo.stopCapturing()
    // With `rows` 1, row 3 goes over row 4. With 2, rows 3 and 4 go over rows 4 and 5, so the
    // block covers a part of its own former place.
    const clip = copyRange(list, calc, { top: 2, bottom: 1 + rows, left: 0, right: 3 }, true)
    pasteClip(book, calc, clip, list, cell([3, 0]))
    line.settle()
    type([7, 0], 'new')(writer.book)
    line.settle()
    undo(book)
    line.settle()
    const meant = before.with(7, before[7].with(0, 'new'))
    for (const { book } of devices) expect([rows, typedIn(book.sheets()[0])]).toEqual([rows, meant])
  }
})

test('records with some contents in common stay whole when one is cut over the other and that is taken back', () => {
  for (const look of [{}, { b: true }])
    for (const areHeard of [false, true]) {
      const { devices, line } = open([1, 9])
      const [{ book }, writer] = devices
      const [list] = book.sheets()
      for (let r = 1; r < 8; r++) {
        // Column D holds 1 in every record, so the two that are cut differ there by no more than
        // the style that row 4 gets.
        book.setCell(list, r, 3, { v: 1, ...(r === 3 && { s: look }) })
        book.setCell(list, r, 4, { v: 0, f: `=D${r + 1}*2` })
      }
      line.settle()
      const before = typedIn(list)
      const write = () => {
        type([7, 0], 'new')(writer.book)
        line.tick()
      }
      // Unheard, the word sets out before the cuts, and these follow without a pause. Heard, each
      // cut settles first and the word is typed afterwards.
      if (!areHeard) write()
      // Row 5 goes to row 10 first, then row 4 on top of it, so the second cut covers a record
      // that had itself just moved.
      for (const r of [4, 3]) {
        book.undo.stopCapturing()
        const clip = copyRange(list, calc, { top: r, bottom: r, left: 0, right: 4 }, true)
        pasteClip(book, calc, clip, list, cell([9, 0]))
        if (areHeard) line.settle()
      }
      if (areHeard) write()
      // One undo for each cut, the later first: row 4 goes home and uncovers the record in row 10,
      // which then returns to row 5.
      for (let steps = 0; steps < 2; steps++) {
        undo(book)
        line.settle()
      }
      const meant = before.with(7, before[7].with(0, 'new'))
      for (const { book } of devices)
        expect([look, areHeard, typedIn(book.sheets()[0])]).toEqual([look, areHeard, meant])
    }
})
