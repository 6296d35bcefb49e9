// What formulas of a list say once its rows have changed places: some belong to the records, others to their order.

import { expect, test } from 'vitest'
import { Calc } from '../../calc'
import { bookOf, type Typed, typedIn } from '../../testing/books'
import { sortRange } from '../../testing/lists'
import { parseRange } from '../address'
import type { CellValue } from '../records'

const NAMES = ['d', 'a', 'f', 'c', 'b', 'e']
const AMOUNTS = [40, 10, 60, 20, 50, 30]
const DAY = { s: { fmt: 'dd.mm.yyyy' } }
const DAYS = NAMES.map((_, i) => ({ v: 46_001 + i, ...DAY }))

/** One after the other, each in the order that the one before has left. */
const SORTS = [
  ['name', false],
  ['amount', true],
  ['day', true],
  ['name', true],
  ['amount', false],
  ['day', false],
] as const

/** A formula filled down from the second record on: `#` is its own row, `^` the one above. */
const filled = (first: Typed, f: string): Typed[] => [
  first,
  ...[3, 4, 5, 6, 7].map(row => f.replaceAll('#', String(row)).replaceAll('^', String(row - 1))),
]

function listWith(more: readonly Typed[], days: readonly Typed[] = DAYS) {
  const titles = ['name', 'day', 'amount', 'more']
  const { book, sheet } = bookOf([titles, ...NAMES.map((name, i) => [name, days[i], AMOUNTS[i], more[i]])])
  const calc = new Calc(book)
  const read = (): CellValue[][] =>
    NAMES.map((_, i) => titles.map((_title, c) => calc.value(sheet, i + 1, c)))
  const sort = (title: string, desc: boolean, rows = 'A1:D7') => {
    book.undo.stopCapturing()
    const isWhole = rows === 'A1:D7'
    return sortRange(book, sheet, calc, parseRange(rows)!, [{ col: titles.indexOf(title), desc }], isWhole)
  }
  return { book, sheet, read, sort }
}

test.each<[string, Typed[], Typed[]?]>([
  ['days that count on', [], filled(DAYS[0], '=B^+1')],
  ['days that count on from a formula', [], filled({ f: '=DATE(2026,1,1)', ...DAY }, '=B^+1')],
  ['years that count on', filled(2015, '=D^+1')],
  ['starts after other trades', [5, '=D2+C2', 7, '=D3+1', '=D2+2', 9]],
  ['prices that follow from others', [5, 6, '=D2*2', 8, '=D5*2', '=D6*2']],
  ['ranks', filled('=RANK(C2,C$2:C$7)', '=RANK(C#,C$2:C$7)')],
  ['shares', filled('=C2/SUM(C$2:C$7)', '=C#/SUM(C$2:C$7)')],
])('%s stay with their records', (_, more, days) => {
  const { book, sheet, read, sort } = listWith(more, days)
  const [before, typed] = [read(), typedIn(sheet)]
  const byName = (rows: CellValue[][]) => new Map(rows.map(row => [row[0], row]))
  for (const [by, desc] of SORTS) {
    sort(by, desc)
    expect([by, desc, byName(read())]).toEqual([by, desc, byName(before)])
  }
  expect(read()).toEqual(before)
  sort('amount', true, 'A4:D7')
  expect(byName(read())).toEqual(byName(before))
  while (book.undo.canUndo()) book.undo.undo()
  expect(typedIn(sheet)).toEqual(typed)
})

type Running = (amounts: number[], names: CellValue[]) => CellValue[]
const sums: Running = amounts => amounts.map((_, i) => amounts.slice(0, i + 1).reduce((a, b) => a + b))
const counted: Running = (amounts, names) => {
  let balance = 0
  return amounts.map((amount, i) => (balance = names[i] === 'c' ? 500 : balance + amount))
}

test.each<[string, Typed[], Running]>([
  ['a balance', filled('=C2', '=D^+C#'), sums],
  ['a sum so far', filled('=SUM(C$2:C2)', '=SUM(C$2:C#)'), sums],
  ['a balance that was counted once', filled('=C2', '=D^+C#').with(3, 500), counted],
  ['growth', filled(null, '=C#/C^-1'), all => all.map((each, i) => (i ? each / all[i - 1] - 1 : null))],
])('%s goes on from row to row, from where the oldest record stood last', (_, more, running) => {
  const { read, sort } = listWith(more)
  let isNewestFirst = false
  for (const [by, desc] of SORTS) {
    sort(by, desc)
    if (by === 'day') isNewestFirst = desc
    const rows = isNewestFirst ? read().toReversed() : read()
    const [names, amounts, shown] = [0, 2, 3].map(c => rows.map(row => row[c]))
    expect([by, desc, shown]).toEqual([by, desc, running(amounts as number[], names)])
  }
})

test('a late receipt is in the balance, also where one further down was counted, and the last one, too', () => {
  const { read, sort } = listWith(filled('=C2', '=D^+C#').with(3, 500).with(5, 700), [
    ...DAYS.slice(0, 5),
    { v: 46_002, ...DAY },
  ])
  sort('day', false)
  expect(read().map(row => [row[0], row[3]])).toEqual([
    ['d', 40],
    ['a', 50],
    ['e', 700],
    ['f', 760],
    ['c', 500],
    ['b', 550],
  ])
})

test('1, 2, 3 number the rows, whatever stands there', () => {
  const { read, sort } = listWith(filled(1, '=D^+1'))
  for (const [by, desc, rows] of [...SORTS, ['amount', true, 'A4:D6'] as const]) {
    sort(by, desc, rows)
    expect([by, desc, read().map(row => row[3])]).toEqual([by, desc, [1, 2, 3, 4, 5, 6]])
  }
})
