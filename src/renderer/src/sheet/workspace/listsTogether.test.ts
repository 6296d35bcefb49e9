// A list that two people use at once: while one begins a record in it, the other filters and sorts all of it.

import { expect, onTestFinished, test } from 'vitest'
import * as Y from 'yjs'
import { orphansOf } from '../../lib/orphans'
import { Line } from '../../lib/testing/line'
import { moveActive } from '../commands'
import { Workbook } from '../model/workbook'
import { bookOf, typedIn } from '../testing/books'
import { screenOf } from '../testing/screen'
import { twoWindows } from '../testing/twoWindows'

const KINDS = ['Pens', 'Paper', 'Glue']
const LIST = [
  ['Code', 'Kind', 'Stock'],
  ...Array.from({ length: 12 }, (_, i) => [`a${i}`, KINDS[i % 3], (i * 5) % 12]),
]

const open = () => {
  const { here, there } = twoWindows(LIST)
  return { sami: screenOf(here.book), rima: screenOf(there.book), sheet: here.sheet }
}

const stocks = (sheet: Parameters<typeof typedIn>[0]) => typedIn(sheet).map(row => row[2])
const sorted = Array.from({ length: 12 }, (_, i) => i)

test.each(['B10', 'B3'])('a filter by the value of %s begins at the headings', cell => {
  const { sami, rima, sheet } = open()
  rima.select('A6')
  rima.cmd.insert('rows')
  sami.select(cell)
  sami.cmd.filterByValue()
  expect(sheet.field('filter')?.range).toEqual({ top: 0, left: 0, bottom: 13, right: 2 })
  rima.ctl.book.setCell(rima.ctl.sheet, 5, 0, { v: 'new' })
  sami.select('C3')
  sami.cmd.sort(false)
  expect(stocks(sheet)).toEqual(['Stock', ...sorted, null])
})

test('a filter that began at a record becomes that of the whole list with the next sort or condition', () => {
  for (const way of ['sort', 'filter']) {
    const { sami, sheet } = open()
    sami.ctl.book.setSheet(sheet.id, {
      filter: { range: { top: 6, left: 0, bottom: 12, right: 2 }, criteria: {} },
    })
    sami.select('C3')
    if (way === 'sort') sami.cmd.sort(false)
    else sami.cmd.filterByValue()
    expect(sheet.field('filter')?.range).toEqual({ top: 0, left: 0, bottom: 12, right: 2 })
    if (way === 'sort') expect(stocks(sheet)).toEqual(['Stock', ...sorted])
  }
})

test('undo after a sort that moved nothing takes back the sort, and not what was typed before', () => {
  const { sami, rima, sheet } = open()
  sami.select('C3')
  sami.cmd.sort(false)
  rima.ctl.book.setCell(rima.ctl.sheet, 2, 1, { v: 'Ink' })
  rima.select('C3')
  rima.cmd.sort(false)
  const kind = () => sheet.cell(2, 1)?.v
  rima.cmd.undo()
  expect([kind(), stocks(sheet), rima.told]).toEqual(['Ink', ['Stock', ...sorted], []])
  rima.cmd.undo()
  expect(kind()).not.toBe('Ink')
})

const PRICES = { pen: 10, ink: 80, glue: 30, tape: 70, ruler: 20, clip: 60, book: 40, bag: 50 }

test.each<[string, (other: ReturnType<typeof screenOf>) => void, string[]]>([
  ['sorts it', ({ select, cmd }) => (select('B2'), cmd.sort(false)), []],
  ['leaves a part of it in sight', ({ select, cmd }) => (select('C2'), cmd.filterByValue()), ['clip', 'bag']],
  ['inserts a row', ({ select, cmd }) => (select('A5'), cmd.insert('rows')), []],
  ['deletes a record further down', ({ select, cmd }) => (select('A7'), cmd.remove('rows')), ['clip']],
  ['deletes the next record', ({ select, cmd }) => (select('A5'), cmd.remove('rows')), []],
])('prices that are typed down a list stay with their articles when another %s', (_what, act, left) => {
  const rows = Object.entries(PRICES).map(([name, price], i) => [name, price, i % 2 ? 'small' : 'large'])
  const state = Y.encodeStateAsUpdate(bookOf([['Item', 'Price', 'Kind'], ...rows]).book.ydoc)
  const people = [1, 2].map(clientID => {
    const ydoc = Object.assign(new Y.Doc(), { clientID })
    Y.applyUpdate(ydoc, state)
    return { ydoc, ...screenOf(new Workbook(ydoc)) }
  })
  const [writer, other] = people
  const line = new Line(people, () => 0)
  const orphans = orphansOf(writer.ydoc)
  onTestFinished(orphans.subscribe(() => undefined))
  const { ctl } = writer
  writer.select('B2')
  for (const [name, price] of Object.entries(PRICES)) {
    if (name === 'tape') {
      act(other)
      line.settle()
    }
    const [card] = orphans.get()
    card?.putBack?.(String(price + 1))
    if (card && !card.putBack) orphans.remove(card.id)
    else if (card || ctl.editing.start(String(price + 1), 'enter')) ctl.editing.commit('enter')
    else moveActive(ctl, 'enter')
    if (card) orphans.remove(card.id)
  }
  line.settle()
  const prices = Object.fromEntries(typedIn(other.ctl.sheet).filter(([name]) => String(name) in PRICES))
  for (const [name, price] of Object.entries(PRICES))
    expect([name, prices[name] ?? price]).toEqual([name, left.includes(name) ? price : price + 1])
})
