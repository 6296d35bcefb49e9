// A list that two people use at once: while one begins a record in it, the other filters and sorts all of it.

import { expect, test } from 'vitest'
import { typedIn } from '../testing/books'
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
