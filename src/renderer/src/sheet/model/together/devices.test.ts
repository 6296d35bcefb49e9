// Two devices that change one workbook: they end with the same, and no cell is lost that nobody deleted.
// DEVICE_RUNS tries more of them, from DEVICE_SEED on.

import { isDeepStrictEqual } from 'node:util'
import { describe, expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../../lib/testing/line'
import { random } from '../../../lib/testing/random'
import { TYPED_VALUES as calc } from '../../testing/books'
import { sortRange, usedRows } from '../../testing/lists'
import { reorderRows } from '../lists/sorting'
import { createTable } from '../lists/tableEdits'
import { shiftCells, shiftLines } from '../positions'
import { type Sheet, Workbook } from '../workbook'

/**
 * Twelve rows by four columns are filled at the start. Edits rely on four columns: device 0 types
 * in columns 0 and 1, device 1 in columns 2 and 3.
 */
const ROWS = 12
const COLS = 4

/**
 * One person's copy of the workbook: a Yjs document of its own and the book on top of it.
 * Documents meet only through the updates that a Line or the constructor carries over.
 */
class Device {
  readonly book: Workbook
  /**
   * Values that edits on this device have written. An insert, a sort or an undo may take these
   * away without the run failing, but nobody else's.
   */
  readonly typed = new Set<string>()
  /** What its steps have typed, by their places among those that can be taken back. */
  readonly typedIn: (string | undefined)[] = []
  /**
   * The client id is set before anything is written, because Yjs stamps each change with it and
   * uses it to order changes that were made at once. The state goes in before the Workbook is
   * built, so the book opens on a document that already has its sheet. Without `mostReplaced` the
   * workbook keeps its own limit.
   */
  constructor(client: number, state?: Uint8Array, mostReplaced?: Workbook['mostReplaced']) {
    const doc = new Y.Doc()
    doc.clientID = client
    if (state) Y.applyUpdate(doc, state)
    this.book = new Workbook(doc)
    if (mostReplaced) this.book.mostReplaced = mostReplaced
  }
  /**
   * Looked up in the book at each call. It needs ensureSheet or a received state first, since an
   * empty book has no sheet at index 0.
   */
  get sheet(): Sheet {
    return this.book.sheets()[0]
  }
  get ydoc(): Y.Doc {
    return this.book.ydoc
  }
  /**
   * A set drops repeats, and that is used: when it is smaller than the number of cells, some value
   * stands in two places. Values are compared as text.
   */
  values(): Set<string> {
    return new Set([...this.sheet.cells.values()].map(cell => String(cell.v)))
  }
}

/** On lines that take no time: what both changed before they meet crosses on the way. */
class Meeting {
  private readonly line: Line
  constructor(private readonly devices: readonly Device[]) {
    this.line = new Line(devices, () => 0)
  }
  /** Each comes alone, sends what it has, and leaves again. */
  inTurn(devices = this.devices): void {
    // All are cut off first, also those not in the given order, so that whoever has the turn meets
    // nobody else on the line.
    for (const device of this.devices) this.line.disconnect(device)
    for (const device of devices) {
      this.line.reconnect(device)
      this.line.disconnect(device)
    }
    // The first in turn left before the next had sent anything, so only this last connection can
    // bring it the later changes.
    for (const device of this.devices) this.line.reconnect(device)
  }
  atOnce(): void {
    this.line.settle()
  }
}

/**
 * Copies a device as it stands now, so both share the history up to here and what either writes
 * afterwards is unknown to the other until they meet. Call it after the common cells are in place.
 * Its id 5 lies between the 1 and 9 that the tests give the first device, so each test runs with
 * the copy's id once higher and once lower.
 */
const besides = (one: Device) => {
  const other = new Device(5, Y.encodeStateAsUpdate(one.book.ydoc))
  return { other, meeting: new Meeting([one, other]) }
}

/**
 * These are the names of Meeting's methods, called as `meeting[exchange]()`, so both must be
 * renamed together.
 */
type Exchange = 'inTurn' | 'atOnce'

/**
 * 'undo' and 'redo' are also the names of the undo manager's methods, which `act` calls by this
 * name once the other acts are ruled out.
 */
type Act = 'edit' | 'insert' | 'delete' | 'sort' | 'undo' | 'redo'

/** Runs random changes; `apart` is how many each device makes before they meet, 0 that each is heard at once. */
function play(
  seed: number,
  acts: [Act[], Act[]],
  apart: number,
  exchange: Exchange = 'atOnce',
  mostReplaced?: Workbook['mostReplaced'],
): void {
  // All chance in a run comes from this one generator, so a seed repeats the same run. One more
  // call of `next`, or calls in another order, changes what every seed plays, including the fixed
  // seeds 5130 and 39 below.
  const next = random(seed)
  // Odd seeds give the first device id 1 and even ones id 9, against 5 for the second, so
  // consecutive seeds try both orders of ids.
  const first = new Device(seed % 2 ? 1 : 9, undefined, mostReplaced)
  first.book.ensureSheet('S')
  // Each value names its place, as in 'start 3,1', so no two are alike and each can be followed
  // wherever its row goes. About one cell in four stays empty.
  first.book.ydoc.transact(() => {
    for (let r = 0; r < ROWS; r++) {
      for (let c = 0; c < COLS; c++)
        if (next(4)) first.book.setCell(first.sheet, r, c, { v: `start ${r},${c}` })
    }
  }, 'seed')
  // The second device is made from the filled sheet, so both begin with the same cells and not
  // with two sets of equal ones.
  const devices = [first, new Device(5, Y.encodeStateAsUpdate(first.book.ydoc), mostReplaced)]
  const meeting = new Meeting(devices)
  /** Written in rows that the other had deleted: whoever wrote them can have them back. */
  const told = new Set<string>()
  /** Taken back while the other had deleted their rows: they go once these are back. */
  const takenBack = new Set<string>()
  for (const { book } of devices)
    book.onOverruled = cells => {
      // A cell that was overruled while its row still stands is not noted, so its value must still
      // be found at the next meeting unless somebody took it away.
      for (const { record, gone } of cells) if (gone) told.add(String(record.v))
    }
  /** Every value there ever was, with the devices on which someone took it away. */
  const takenBy = new Map([...first.values()].map(value => [value, new Set<number>()]))
  const log: string[] = []

  // Does one act and compares the values on this device before and after. What has vanished must
  // be something the act may take away, otherwise the run stops with its log. What it took or
  // brought back goes into `takenBy`, by which `meet` later judges whether a value is lost.
  const act = (device: Device, who: number, name: Act, n: number) => {
    const { book, sheet } = device
    const before = device.values()
    // The undo manager joins changes that follow each other quickly. Without this, two acts could
    // become one step, and `typedIn`, which counts by steps, would name the wrong value.
    book.undo.stopCapturing()
    const place = book.undo.undoStack.length
    let detail = ''
    if (name === 'edit') {
      // Each device types in columns of its own: the same cell typed twice keeps one of the two by design.
      const [r, c] = [next(ROWS), who * 2 + next(2)]
      // `n` is the round times 100 plus the act's number in it, so round 2, second act gives
      // 'typed 0 201' on device 0. Values stay unique as long as `apart` is at most 100.
      const v = `typed ${who} ${n}`
      detail = `${r},${c} ${v}`
      book.setCell(sheet, r, c, { v })
      device.typed.add(v)
      takenBy.set(v, new Set())
    } else if (name === 'insert') {
      const at = next(ROWS)
      detail = `${at}`
      // A positive count inserts rows at `at`, here one or two, and a negative one deletes from
      // there on, as in the delete below.
      shiftCells(book, sheet, 'rows', at, 1 + next(2))
    } else if (name === 'delete') {
      const at = next(ROWS)
      detail = `${at}`
      shiftCells(book, sheet, 'rows', at, -1)
    } else if (name === 'sort') {
      const key = { col: next(COLS), desc: next(2) === 1 }
      detail = `${key.col}`
      // `bottom` is included, so the sort covers rows 0 to 12. Rows that inserts have pushed
      // further down stay out of it.
      sortRange(book, sheet, calc, { top: 0, left: 0, bottom: ROWS, right: COLS - 1 }, [key], false)
    } else book.undo[name]()
    const after = device.values()
    const now = book.undo.undoStack.length
    // The higher of both stack heights is the place of the step in question. An edit from 4 to 5
    // steps fills place 5; undoing it goes from 5 to 4 and redoing it from 4 to 5, and both find
    // it at 5. Other new steps store undefined there, so that a text from an abandoned step does
    // not linger.
    const typed = device.typedIn[Math.max(place, now)]
    // If the typed value was already absent when its step was undone, the undo had nothing visible
    // to remove, yet the value must not be missed when its row returns. A redo ends that.
    if (name === 'redo') takenBack.delete(typed ?? '')
    else if (name === 'undo' && typed && !before.has(typed)) takenBack.add(typed)
    else if (name !== 'undo' && now > place)
      device.typedIn[now] = name === 'edit' ? `typed ${who} ${n}` : undefined
    log.push(`${who} ${name} ${detail}`)
    for (const value of before) {
      if (after.has(value)) continue
      // An edit may write over a value, a delete may remove it, and a redo may repeat either.
      // Inserts, sorts and undos may take away only what this device typed itself.
      const deliberate = name === 'edit' || name === 'delete' || name === 'redo' || device.typed.has(value)
      if (!deliberate) throw new Error(`seed ${seed}: ${name} lost ${value}\n${log.join('\n')}`)
      // Each value has an entry by now, from the start or from the edit that typed it, and so the
      // lookup is not checked.
      takenBy.get(value)!.add(who)
    }
    // A value that is back clears only this device's mark. If both had deleted it and one undoes
    // that, the other's mark remains and the value is not demanded.
    for (const value of after) if (!before.has(value)) takenBy.get(value)!.delete(who)
  }

  // Each device makes 30 acts either way: with `apart` 0 in 30 rounds of one, with 3 in 10 rounds
  // of three.
  for (let round = 0; round < 30 / (apart || 1); round++) {
    devices.forEach((device, who) => {
      for (let i = 0; i < (apart || 1); i++)
        act(device, who, acts[who][next(acts[who].length)], round * 100 + i)
      // With `apart` 0 the second device has heard of the first one's act before it makes its own.
      if (!apart) meet()
    })
    meet()
  }

  // Lets the devices exchange what they have, then checks three things in this order: both
  // documents hold the same sheets, no value stands twice, and none is missing without a reason.
  // The later checks look at the first device alone, which is enough once both are equal.
  function meet() {
    log.push('— meet')
    meeting[exchange]()
    const [one, other] = devices.map(({ book }) => book.ydoc.getMap('sheets').toJSON())
    if (!isDeepStrictEqual(one, other)) expect(one, `seed ${seed}`).toEqual(other) // slow, but says what differs
    const left = devices[0].values()
    if (left.size < devices[0].sheet.cells.size) {
      const all = [...devices[0].sheet.cells.values()].map(cell => String(cell.v)).sort()
      // The list is sorted, so equal values are neighbours and comparing each with the one before
      // finds the repeats.
      const twice = all.filter((value, i) => value === all[i - 1])
      throw new Error(`seed ${seed}: ${twice} is there twice\n${log.slice(-12).join('\n')}`)
    }
    for (const [value, { size }] of takenBy) {
      // A value that no device has taken away must be there, unless its writer was told that its
      // row is gone or has himself taken it back.
      if (!size && !left.has(value) && !told.has(value) && !takenBack.has(value))
        throw new Error(`seed ${seed}: ${value} is lost\n${log.slice(-12).join('\n')}`)
    }
  }
}

/**
 * An act is drawn evenly from the list, so naming 'edit' three times among eight makes three acts
 * in eight an edit.
 */
const ALL: Act[] = ['edit', 'edit', 'edit', 'insert', 'sort', 'undo', 'redo', 'delete']
/**
 * For a device that never moves rows itself, while those of the other shift under its typing.
 */
const EDITS: Act[] = ['edit', 'edit', 'undo', 'redo']
const FIRST = Number(process.env.DEVICE_SEED ?? 1)
/**
 * Without settings the seeds are 1 to 25. DEVICE_SEED=40 with DEVICE_RUNS=3 gives 40, 41 and 42,
 * and a failing run names its seed, so that it can be repeated alone.
 */
const SEEDS = Array.from({ length: Number(process.env.DEVICE_RUNS ?? 25) }, (_, i) => FIRST + i)

/** When a step that moves cells puts them all into a new map. */
const RENEWALS: [string, Workbook['mostReplaced']?][] = [
  ['in their places'],
  ['into a new map', () => -1],
  ['into a new map now and then', standing => standing],
]

// The first case has no function, so its devices keep the workbook's own limit.
describe.each(RENEWALS)('two devices that write moved cells %s', (_case, mostReplaced) => {
  const playAll = (acts: [Act[], Act[]], apart: number, exchange?: Exchange) => {
    for (const seed of SEEDS) play(seed, acts, apart, exchange, mostReplaced)
  }
  test('and hear of each other after every change', () => playAll([ALL, ALL], 0))
  test('while the other types', () => playAll([ALL, EDITS], 3))
  test('while they are apart', () => playAll([ALL, ALL], 3))
  test.each([
    ['are never connected at the same time', 'inTurn'],
    ['send moves that cross on the line', 'atOnce'],
  ] as const)('and %s', (_way, exchange) => {
    // Both orders are played, because the two devices are not alike: they differ in id, in the
    // columns they type in and in who comes first in turn.
    playAll([EDITS, ALL], 3, exchange)
    playAll([ALL, EDITS], 3, exchange)
    playAll([ALL, ALL], 3, exchange)
  })
})

describe('two devices', () => {
  // Plays one fixed seed whatever the environment says. It is even, so the first device has id 9.
  test('bring no cell back whose contents neither has any more', () =>
    play(5130, [ALL, ALL], 3, 'atOnce', standing => standing))

  test('write over a cell that the other has just typed and moved', () => play(39, [ALL, EDITS], 3))

  test('write twice in one place of a list in which the other moves rows', () => {
    const one = new Device(1)
    one.book.ensureSheet('S')
    for (const r of [0, 1, 2, 3]) one.book.setCell(one.sheet, r, 0, { v: `record ${r}` })
    const { other, meeting } = besides(one)
    // In the first pass a row goes in at 0 while 'typed' replaces 'record 2', which ends in row 3.
    // In the second, row 2 holds 'record 1' on both; 'typed again' replaces that while a row goes
    // in at 4. The same place is written twice, yet each text hits another record.
    for (const [at, v] of ['typed', 'typed again'].entries()) {
      shiftCells(one.book, one.sheet, 'rows', at * 4, 1)
      other.book.setCell(other.sheet, 2, 0, { v })
      meeting.atOnce()
    }
    const column = ({ sheet }: Device) => Array.from({ length: 6 }, (_, r) => sheet.cell(r, 0)?.v ?? '')
    for (const device of [one, other])
      expect(column(device)).toEqual(['', 'record 0', 'typed again', 'typed', '', 'record 3'])
  })

  test.each([1, 9])('type during a sort so long that the log forgets the one before (device %i)', client => {
    const LAST = 110_000
    const one = new Device(client)
    one.book.ensureSheet('S')
    const turnOver = () => {
      // Turns the whole list upside down: row 0 takes the old row 110000 and so on. Only two cells
      // are filled, but the order names all 110,001 rows.
      const order = Array.from({ length: LAST + 1 }, (_, r) => LAST - r)
      reorderRows(one.book, one.sheet, { top: 0, left: 0, bottom: LAST, right: 0 }, order)
    }
    one.book.setCell(one.sheet, 0, 0, { v: 'first' })
    one.book.setCell(one.sheet, LAST, 0, { v: 'last' })
    turnOver()
    // The copy is made after the first turn, so both know that one, and 'last' stands in row 0 for
    // both.
    const { other, meeting } = besides(one)

    turnOver()
    // Here row 0 still holds 'last', while the other turn has sent it back to the bottom. The
    // change must follow it there and leave 'first' alone at the top.
    other.book.setCell(other.sheet, 0, 0, { v: 'last, changed' })
    meeting.atOnce()
    for (const { sheet } of [one, other])
      expect([sheet.cell(0, 0)?.v, sheet.cell(LAST, 0)?.v]).toEqual(['first', 'last, changed'])
  })

  test.each([1, 9])('meet again after one has moved rows all morning (device %i)', client => {
    const one = new Device(client)
    one.book.ensureSheet('S')
    for (let r = 0; r < ROWS; r++) {
      one.book.setCell(one.sheet, r, 0, { v: String.fromCharCode(97 + r) })
      one.book.setCell(one.sheet, r, 1, { v: r })
      one.book.setCell(one.sheet, r, 2, { f: `=B${r + 1}*2` })
    }
    const { other, meeting } = besides(one)
    const sort = ({ book, sheet }: Device, desc: boolean) =>
      sortRange(book, sheet, calc, usedRows(sheet, 2), [{ col: 0, desc }], false)
    for (let i = 0; i < 60; i++) {
      sort(one, i % 2 === 0)
      // This runs at i = 0, 10, 20, 30, 40 and 50, each time right after a descending sort. Row 1
      // then holds the second highest name, so k, j, i, h, g and f go, and a to e and l remain.
      if (i % 10 === 0) shiftCells(one.book, one.sheet, 'rows', 1, -1)
    }
    sort(other, true)
    // After its own descending sort, 'l' stands in row 0 here, so the 100 belongs to that record.
    other.book.setCell(other.sheet, 0, 1, { v: 100 })
    meeting.atOnce()
    for (const { sheet } of [one, other]) {
      const rows = Array.from({ length: 6 }, (_, r) => {
        const [name, amount] = [0, 1].map(c => sheet.cell(r, c)?.v)
        return [name, amount, sheet.cell(r, 2)?.f === `=B${r + 1}*2`]
      })
      const expected = [...'abcdel'].map((name, i) => [name, name === 'l' ? 100 : i, true])
      // Rows are sorted by name before comparing: which of the crossing sorts decides the order is
      // left open, but name, amount and a formula naming its own row must stay together.
      expect(rows.sort(([a], [b]) => (a! < b! ? -1 : 1))).toEqual(expected)
    }
  })

  test.each([1, 9])('insert rows into a table, and one types on without a connection (device %i)', client => {
    const one = new Device(client)
    one.book.ensureSheet('S')
    const type = ({ book, sheet }: Device, r: number, v: string) => book.setCell(sheet, r, 0, { v })
    for (const [r, v] of [...'abcde'].entries()) type(one, r, v)
    createTable(one.book, one.sheet, { top: 0, left: 0, bottom: 4, right: 0 }, true)
    // The height belongs to the row of 'e', so it shows afterwards whether row settings move along
    // with their cells.
    one.book.setRowHeight(one.sheet, [4], 50)
    const { other, meeting } = besides(one)

    // This side gets a,b,c,one,D,e and the other a,two,,b,c,d,e. Together three rows are added
    // within the table, so its bottom goes from 4 to 7, and so does the row of 'e' with its
    // height.
    shiftCells(one.book, one.sheet, 'rows', 3, 1)
    type(one, 3, 'one')
    type(one, 4, 'D')
    shiftCells(other.book, other.sheet, 'rows', 1, 2)
    type(other, 1, 'two')
    meeting.inTurn()

    for (const { sheet } of [one, other]) {
      const column = Array.from({ length: 9 }, (_, r) => sheet.cell(r, 0)?.v)
      expect(column.join()).toBe('a,two,,b,c,one,D,e,')
      expect([...sheet.tables.values()][0].range.bottom).toBe(7)
      expect([...sheet.rows.keys()]).toEqual(['7'])
    }
  })

  test.each([1, 9])(
    'sort a list, and begin a column beside it: each note stays with its record (device %i)',
    client => {
      for (const way of ['inTurn', 'atOnce'] as const)
        for (const isFirst of [false, true]) {
          const one = new Device(client)
          one.book.ensureSheet('S')
          for (const [r, v] of ['fig', 'plum', 'kiwi', 'date'].entries())
            for (const c of [0, 1]) one.book.setCell(one.sheet, r, c, { v: c ? r : v })
          const { other, meeting } = besides(one)
          const [sorts, notes] = isFirst ? [one, other] : [other, one]
          const list = { top: 0, left: 0, bottom: 3, right: 1 }
          // The sort covers columns 0 and 1 only, and columns 2 and 3 are still empty on this
          // device. The notes written there at the same time must nevertheless go with 'plum' and
          // 'kiwi'.
          sortRange(sorts.book, sorts.sheet, calc, list, [{ col: 0, desc: false }], false)
          notes.book.setCell(notes.sheet, 1, 2, { v: 'sweet' })
          notes.book.setCell(notes.sheet, 2, 2, { v: 'ripe' })
          notes.book.setCell(notes.sheet, 2, 3, { v: 'green' })
          meeting[way]()
          for (const { sheet } of [one, other])
            expect(
              [0, 1, 2, 3].map(r =>
                [0, 2, 3]
                  .map(c => sheet.cell(r, c)?.v ?? '')
                  .join(' ')
                  .trim(),
              ),
            ).toEqual(['date', 'fig', 'kiwi ripe green', 'plum sweet'])
        }
    },
  )

  test.each([1, 9])(
    'sort a list and insert rows: a new one stays above its record, and empty ones come last (device %i)',
    client => {
      // Looks for the named record where it stands on this device now, and puts the rows above it.
      // An empty word inserts a row but writes nothing in it. The name must be within the first
      // five rows.
      const insert = ({ book, sheet }: Device, name: string, words: readonly string[]) => {
        const r = [0, 1, 2, 3, 4].find(row => sheet.cell(row, 0)?.v === name)!
        shiftCells(book, sheet, 'rows', r, words.length)
        for (const [i, v] of words.entries()) if (v) book.setCell(sheet, r + i, 0, { v })
      }
      const sort = ({ book, sheet }: Device, bottom: number) =>
        sortRange(book, sheet, calc, { top: 0, left: 0, bottom, right: 0 }, [{ col: 0, desc: false }], false)
      // Each key is the column expected in the end, with nothing between two commas for an empty
      // row. The first act belongs to the first of `devices`, the second to the other, and neither
      // has heard of the other's.
      const cases: Record<string, [one: (device: Device) => void, other: (device: Device) => void]> = {
        'date,fig,new,kiwi,plum,Total': [
          device => insert(device, 'kiwi', ['new']),
          device => sort(device, 3),
        ],
        'apple,date,fig,kiwi,plum,pear,,,Total': [
          device => insert(device, 'Total', ['pear', '', '']),
          device => {
            insert(device, 'Total', ['apple'])
            sort(device, 4)
          },
        ],
        'fig,plum,kiwi,date,apple,,,Total': [
          device => insert(device, 'Total', ['', '']),
          device => insert(device, 'Total', ['apple']),
        ],
      }
      for (const [left, acts] of Object.entries(cases))
        for (const isFirst of [false, true])
          for (const way of ['inTurn', 'atOnce'] as const) {
            const one = new Device(client)
            one.book.ensureSheet('S')
            for (const [r, v] of ['fig', 'plum', 'kiwi', 'date', 'Total'].entries())
              one.book.setCell(one.sheet, r, 0, { v })
            const { other, meeting } = besides(one)
            const devices = isFirst ? [one, other] : [other, one]
            for (const [i, device] of devices.entries()) acts[i](device)
            meeting[way]()
            for (const { sheet } of devices)
              expect([way, isFirst, ...left.split(',').map((_, r) => sheet.cell(r, 0)?.v ?? '')]).toEqual([
                way,
                isFirst,
                ...left.split(','),
              ])
          }
    },
  )

  test.each([1, 9])(
    'type and insert a row at once: whoever only moved a cell has lost nothing (device %i)',
    client => {
      const one = new Device(client)
      one.book.ensureSheet('S')
      for (const [r, v] of [...'abcdefgh'].entries()) one.book.setCell(one.sheet, r, 0, { v })
      const other = new Device(5, Y.encodeStateAsUpdate(one.ydoc))
      // Here changes take a tick to arrive, so that typing goes on while the inserted row is still
      // on its way.
      const line = new Line([one, other], () => 1)
      const told: unknown[] = []
      for (const { book } of [one, other]) book.onOverruled = cells => told.push(...cells)

      shiftCells(other.book, other.sheet, 'rows', 1, 1)
      for (const v of 'cdefgh') {
        // The row is looked up anew for each letter, since the insert may arrive between two of
        // them and move the rest down by one.
        const r = [...one.sheet.cells].find(([, cell]) => cell.v === v)![0].split(',')[0]
        one.book.setCell(one.sheet, Number(r), 0, { v: v.toUpperCase() })
        line.tick()
        line.tick()
      }
      line.settle()
      for (const { sheet } of [one, other])
        expect(Array.from({ length: 9 }, (_, r) => sheet.cell(r, 0)?.v).join()).toBe('a,,b,C,D,E,F,G,H')
      expect(told).toEqual([])
    },
  )

  test.each([1, 9])('move rows, and one that either of them deletes stays deleted (device %i)', client => {
    const one = new Device(client)
    one.book.ensureSheet('S')
    for (const [r, v] of [...'abcdef'].entries()) one.book.setCell(one.sheet, r, 0, { v })
    const { other, meeting } = besides(one)
    const told: unknown[] = []
    for (const { book } of [one, other])
      book.onOverruled = cells => told.push(...cells.map(({ record }) => record.v))

    // One deletes 'd' and adds a row on top, the other deletes 'b' and types beside 'd'. What is
    // left is an empty row, then a, c, e and f. Only 'new' is reported, as it was typed in a row
    // that the first had deleted.
    shiftCells(one.book, one.sheet, 'rows', 3, -1)
    shiftCells(one.book, one.sheet, 'rows', 0, 1)
    shiftCells(other.book, other.sheet, 'rows', 1, -1)
    // Alone it would say nothing: its writer is asked whether he wants the row back.
    other.book.setCell(other.sheet, 2, 1, { v: 'new' })
    meeting.inTurn()
    for (const { sheet } of [one, other]) {
      const rows = Array.from({ length: 7 }, (_, r) => [0, 1].map(c => sheet.cell(r, c)?.v ?? '').join(''))
      expect(rows.join()).toBe(',a,c,e,f,,')
    }
    expect(told).toEqual(['new'])
  })

  test.each([1, 9])('delete a row, and have it once however it comes back (device %i)', client => {
    // The keys are the first four rows expected in the end. In the first case both delete 'c' and
    // both undo that, and it must return once, not once for each undo.
    const cases: Record<string, (one: Device, other: Device) => void> = {
      'a,b,c,d': (one, other) => {
        for (const { book, sheet } of [one, other]) shiftCells(book, sheet, 'rows', 2, -1)
        for (const { book } of [one, other]) book.undo.undo()
      },
      // One has only coloured what the other deletes.
      'a,b,d,': (one, other) => {
        one.book.styleCells(one.sheet, { top: 2, left: 0, bottom: 2, right: 0 }, { b: true })
        shiftCells(other.book, other.sheet, 'rows', 2, -1)
      },
      'a,,b,d': (one, other) => {
        shiftCells(one.book, one.sheet, 'rows', 1, 1)
        shiftCells(other.book, other.sheet, 'rows', 2, -1)
      },
    }
    for (const [left, change] of Object.entries(cases))
      for (const isFirst of [false, true])
        for (const way of ['inTurn', 'atOnce'] as const) {
          const one = new Device(client)
          one.book.ensureSheet('S')
          for (const [r, v] of [...'abcd'].entries()) one.book.setCell(one.sheet, r, 0, { v })
          // Closes the step that typed the letters, so that an undo in `change` takes back the
          // deletion alone.
          one.book.undo.stopCapturing()
          const { other, meeting } = besides(one)
          if (isFirst) change(one, other)
          else change(other, one)
          meeting[way]()
          for (const { sheet } of [one, other])
            expect([0, 1, 2, 3].map(r => sheet.cell(r, 0)?.v ?? '').join()).toBe(left)
        }
  })

  test.each([1, 9])(
    'delete some of the same rows at once, and have each once when both undo that, whenever they do (device %i)',
    client => {
      // The whole list again, with the formula beside 'a' still naming A3. The empty last entry
      // makes an extra copy of a row show up.
      const WHOLE = ['a=A3', ...'bcdef', '']
      const shown = ({ sheet }: Device) =>
        WHOLE.map((_, r) => [0, 1].map(c => sheet.cell(r, c)?.f ?? sheet.cell(r, c)?.v ?? '').join(''))
      // Each line is row and count for one device, then for the other: the same row, one span
      // within the other both ways, and two that overlap. All take in row 2, where 'c' stands,
      // which the formula names.
      const deletions = [
        [2, 1, 2, 1],
        [1, 3, 2, 1],
        [2, 1, 1, 3],
        [1, 2, 2, 2],
      ]
      for (const [at, count, otherAt, otherCount] of deletions)
        for (const isFirst of [false, true])
          for (const ticks of [0, 1, 2, 3, 4, 5, 20]) {
            const one = new Device(client)
            one.book.ensureSheet('S')
            for (const [r, v] of [...'abcdef'].entries()) one.book.setCell(one.sheet, r, 0, { v })
            one.book.setCell(one.sheet, 0, 1, { v: 0, f: '=A3' })
            one.book.undo.stopCapturing()
            const other = new Device(5, Y.encodeStateAsUpdate(one.ydoc))
            const line = new Line([one, other], () => 1)
            const wait = () => {
              for (let tick = 0; tick < ticks; tick++) line.tick()
            }
            shiftCells(one.book, one.sheet, 'rows', at, -count)
            shiftCells(other.book, other.sheet, 'rows', otherAt, -otherCount)
            wait()
            for (const { book } of isFirst ? [one, other] : [other, one]) {
              book.undo.undo()
              wait()
            }
            line.settle()
            for (const device of [one, other])
              expect([at, count, otherAt, isFirst, ticks, ...shown(device)]).toEqual([
                ...[at, count, otherAt, isFirst, ticks],
                ...WHOLE,
              ])
          }
    },
  )

  test.each([1, 9])('write in one free cell, and one takes it back at once (device %i)', client => {
    const one = new Device(client)
    one.book.ensureSheet('S')
    const other = new Device(5, Y.encodeStateAsUpdate(one.ydoc))
    const line = new Line([one, other], () => 1)
    one.book.setCell(one.sheet, 0, 0, { v: 'stays' })
    other.book.setCell(other.sheet, 0, 0, { v: 'goes' })
    line.tick()
    // This takes back only the device's own 'goes'. The cell must not end empty, since the other's
    // 'stays' was written there too.
    other.book.undo.undo()
    line.settle()
    for (const { sheet } of [one, other]) expect([...sheet.cells.values()]).toEqual([{ v: 'stays' }])
  })

  test.each([1, 9])('move rows, and a cell that either of them empties stays empty (device %i)', client => {
    for (const way of ['inTurn', 'atOnce'] as const)
      for (const isUndone of [false, true])
        for (const isFirst of [false, true]) {
          const one = new Device(client)
          one.book.ensureSheet('S')
          for (const [r, v] of [...'abcdef'].entries()) one.book.setCell(one.sheet, r, 0, { v })
          // Without this, the word could join the step of the letters, and the undo below would
          // empty the whole list.
          one.book.undo.stopCapturing()
          one.book.setCell(one.sheet, 3, 1, { v: 'word' })
          const { other, meeting } = besides(one)
          // Emptying by undo works only on the device that typed the word, as the copy has no such
          // step, so `one` empties in that case whatever `isFirst` says.
          const [empties, moves] = isFirst || isUndone ? [one, other] : [other, one]
          if (isUndone) one.book.undo.undo()
          else empties.book.setCell(empties.sheet, 3, 1, null)
          shiftCells(moves.book, moves.sheet, 'rows', 1, 1)
          meeting[way]()
          for (const { sheet } of [one, other])
            expect([way, isUndone, isFirst, sheet.cell(4, 0)?.v, sheet.cell(4, 1)?.v]).toEqual([
              way,
              isUndone,
              isFirst,
              'd',
              undefined,
            ])
        }
  })

  describe.each([1, 9])('begin records in the same free rows (device %i)', client => {
    const begin = () => {
      const one = new Device(client)
      one.book.ensureSheet('S')
      const type = ({ book, sheet }: Device, r: number, name: string, price: number) => {
        // Makes each record of three cells one step, so that a single undo removes a whole record
        // and not the one typed before it.
        book.undo.stopCapturing()
        book.setCell(sheet, r, 0, { v: name })
        book.setCell(sheet, r, 1, { v: price })
        book.setCell(sheet, r, 2, { v: 2 * price, f: `=B${r + 1}*2` })
      }
      type(one, 0, 'a', 1)
      type(one, 1, 'b', 2)
      // The sum reaches over rows 2 and 3, which are still free. When both fill them, two more
      // rows are needed, so it moves from row 9 to row 11 and must grow to B1:B6.
      one.book.setCell(one.sheet, 9, 1, { v: 0, f: '=SUM(B1:B4)' })
      return { one, ...besides(one), type }
    }
    const rowsOf = ({ sheet }: Device) =>
      Array.from({ length: 7 }, (_, r) =>
        [0, 1, 2].map(c => sheet.cell(r, c)?.f ?? sheet.cell(r, c)?.v).join(' '),
      )
    // Whoever comes second puts his records above the others.
    const NEW = ['mine 5', 'my 6', 'one 3', 'two 4']
    const BOTH = [...['a 1', 'b 2', ...NEW].map((record, i) => `${record} =B${i + 1}*2`), '  ']

    test.each([
      ['while apart', 'inTurn'],
      ['at once', 'atOnce'],
    ] as const)('%s: all of them stand, and undo takes back the last of one’s own', (_way, exchange) => {
      const { one, other, meeting, type } = begin()
      type(one, 2, 'one', 3)
      type(one, 3, 'two', 4)
      type(other, 2, 'mine', 5)
      type(other, 3, 'my', 6)
      meeting[exchange]()
      for (const device of [one, other]) {
        expect(rowsOf(device)).toEqual(BOTH)
        expect(device.sheet.cell(11, 1)?.f).toBe('=SUM(B1:B6)')
      }
      other.book.undo.undo()
      meeting[exchange]()
      // The undo empties the row of 'my 6' but leaves it in place, so the records below keep their
      // rows and formulas. `with` returns a changed copy, so BOTH stays as it is for the next
      // case.
      for (const device of [one, other])
        expect(rowsOf(device)).toEqual(BOTH.with(2 + NEW.indexOf('my 6'), '  '))
    })

    test.each([
      ['emptied', 'inTurn'],
      ['emptied', 'atOnce'],
      ['deleted', 'inTurn'],
      ['deleted', 'atOnce'],
    ] as const)('in rows that were %s before (%s), also with the same word in both', (before, exchange) => {
      const { one, other, meeting, type } = begin()
      type(one, 2, 'gone', 5)
      type(one, 3, 'gone too', 5)
      // Both must know of these records before they go, so that the new ones are begun in rows
      // with a shared past.
      meeting[exchange]()
      if (before === 'emptied')
        for (const r of [2, 3]) for (const c of [0, 1, 2]) one.book.setCell(one.sheet, r, c, null)
      else shiftLines(one.book, one.sheet, { axis: 'rows', at: 2, count: -2 })
      meeting[exchange]()
      type(one, 2, 'one', 5)
      type(other, 2, 'mine', 5)
      meeting[exchange]()
      for (const device of [one, other])
        expect(rowsOf(device).slice(2, 4).toSorted()).toEqual([
          expect.stringMatching('^mine 5 =B.\\*2$'),
          expect.stringMatching('^one 5 =B.\\*2$'),
        ])
    })
  })
})
