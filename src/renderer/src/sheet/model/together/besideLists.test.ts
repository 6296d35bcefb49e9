// A row that one deletes or inserts in a list while another sorts that: a summary beside the list, or above it, stays whole.

import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../../lib/testing/line'
import { put, TYPED_VALUES, typedIn } from '../../testing/books'
import { sortRange } from '../../testing/lists'
import { shiftCells, shiftLines } from '../positions'
import { scattered } from '../shift'
import { Workbook } from '../workbook'

const RECORDS = 8

/** Where the list and the summary begin: their rows and columns. */
interface Layout {
  list: readonly [row: number, col: number]
  summary: readonly [row: number, col: number]
}

const LAYOUTS: [string, Layout][] = [
  ['at the right', { list: [0, 0], summary: [0, 4] }],
  ['at the left', { list: [0, 4], summary: [2, 0] }],
  ['above', { list: [6, 0], summary: [0, 0] }],
]

/** Sums and single records of the list, and what the summary makes of itself, with all that may be tied to cells. */
function fill(book: Workbook, { list: [first, left], summary: [top, start] }: Layout): void {
  const [sheet] = book.sheets()
  const records = Array.from({ length: RECORDS }, (_, i) => [`name ${i}`, i, (i * 5 + 3) % RECORDS])
  put(book, sheet, [['name', 'number', 'code'], ...records], first, left)
  const [numbers, own] = [left, start].map(c => 'ABCDEFGH'[c + 1])
  const rows = [
    ['all', `=SUM(${numbers}${first + 2}:${numbers}${first + RECORDS + 1})`],
    ['third', `=${numbers}${first + 4}`],
    ['rate', 0.5],
    ['part', `=${own}${top + 1}*${own}${top + 3}`],
    ['parts', `=SUM(${own}${top + 2}:${own}${top + 4})`],
    ['mixed', `=${numbers}${first + 3}*${own}${top + 5}`],
  ]
  put(book, sheet, rows, top, start)
  const range = { top: top + 2, left: start, bottom: top + 3, right: start + 1 }
  book.setSheet(sheet.id, {
    cond: [{ id: 'rule', kind: 'cell', op: '>', a: '1', range, style: { b: true } }] as any,
  })
  sheet.merges.set(`${top + 3},${start + 2}`, { bottom: top + 4, right: start + 2 })
  sheet.comments.set(`${top + 4},${start}`, { id: 'thread' } as any)
  sheet.rows.set(String(top + 4), { h: 40 })
}

type Act = (book: Workbook, layout: Layout) => unknown
type Step = readonly ['ann' | 'lee', Act]

const sort =
  (column: number, desc = false): Act =>
  (book, { list: [, left] }) => {
    const [sheet] = book.sheets()
    const names = typedIn(sheet).map(row => row[left])
    const range = {
      top: names.indexOf('name') + 1,
      left,
      bottom: names.findLastIndex(name => name),
      right: left + 2,
    }
    return sortRange(book, sheet, TYPED_VALUES, range, [{ col: left + column, desc }], false)
  }
const undo: Act = book => book.undo.undo()
const redo: Act = book => book.undo.redo()

const CASES: [string, (change: Act) => Step[]][] = [
  [
    'sorted',
    change => [
      ['ann', change],
      ['lee', sort(2)],
      ['ann', undo],
    ],
  ],
  [
    'sorted before',
    change => [
      ['lee', sort(2)],
      ['ann', change],
      ['lee', undo],
      ['ann', undo],
    ],
  ],
  [
    'sorted, and back',
    change => [
      ['ann', change],
      ['lee', sort(2)],
      ['lee', undo],
      ['ann', undo],
    ],
  ],
  [
    'sorted, and back at last',
    change => [
      ['ann', change],
      ['lee', sort(2)],
      ['ann', undo],
      ['lee', undo],
    ],
  ],
  [
    'sorted twice, and redone',
    change => [
      ['ann', change],
      ['lee', sort(2)],
      ['lee', sort(1, true)],
      ['ann', undo],
      ['ann', redo],
      ['ann', undo],
    ],
  ],
]

const insert: Act = (book, { list: [first] }) => shiftCells(book, book.sheets()[0], 'rows', first + 4, 1)

const CHANGES: Act[] = [
  book => shiftLines(book, book.sheets()[0], scattered('rows', [4], -1)),
  (book, { list: [first] }) => shiftLines(book, book.sheets()[0], scattered('rows', [first + 2], -1)),
  (book, { list: [first] }) =>
    shiftLines(book, book.sheets()[0], scattered('rows', [first + 3, first + 6], -1)),
  insert,
]

/** `isAway`: the first step of Ann is made without a connection, which she has again for the next. */
function play(layout: Layout, steps: readonly Step[], isAway: boolean) {
  const first = new Workbook(new Y.Doc())
  first.ensureSheet('Shop')
  first.ydoc.transact(() => fill(first, layout), 'seed')
  const [ann, lee] = [1, 2].map(client => {
    const ydoc = Object.assign(new Y.Doc(), { clientID: client })
    Y.applyUpdate(ydoc, Y.encodeStateAsUpdate(first.ydoc))
    return { ydoc, book: new Workbook(ydoc) }
  })
  const line = new Line([ann, lee], () => 1)
  if (isAway) line.disconnect(ann)
  let hasBegun = false
  for (const [who, act] of steps) {
    if (isAway && hasBegun && who === 'ann') line.reconnect(ann)
    hasBegun ||= who === 'ann'
    const { book } = { ann, lee }[who]
    book.undo.stopCapturing()
    act(book, layout)
    line.settle()
  }
  const [here, there] = [ann, lee].map(({ book }) => stateOf(book, layout))
  expect(there).toEqual(here)
  return here
}

function stateOf(book: Workbook, { list: [first, left], summary: [top] }: Layout) {
  const [sheet] = book.sheets()
  const rows = typedIn(sheet)
  const isOfList = (r: number, c: number) => c >= left && c <= left + 2 && (first <= top || r >= first)
  return {
    summary: rows
      .map((row, r) => row.filter((cell, c) => cell !== null && !isOfList(r, c)))
      .filter(row => row.length),
    names: rows
      .flatMap(row => row[left] ?? [])
      .filter(name => String(name).startsWith('name '))
      .toSorted(),
    tied: [sheet.merges, sheet.comments, sheet.rows].map(map => Object.fromEntries(map.entries())),
    looks: sheet.field('cond')?.map(({ range }) => range),
  }
}

test.each(LAYOUTS)(
  'a row comes back to a list with a summary %s as if it had never been away',
  (_where, layout) => {
    for (const [name, stepsOf] of CASES)
      for (const [i, change] of CHANGES.entries())
        for (const isAway of [false, true]) {
          // A place that a new row has taken when two copies become one is gone with it for what names that alone.
          if (isAway && change === insert) continue
          const steps = stepsOf(change)
          const all = play(
            layout,
            steps.filter(([who]) => who === 'lee'),
            false,
          )
          const what = `${name}, change ${i}, away: ${isAway}`
          expect([what, play(layout, steps, isAway)]).toEqual([what, all])
        }
  },
)
