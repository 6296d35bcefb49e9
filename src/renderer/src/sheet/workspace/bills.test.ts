// Bills of quantities: groups with a title, items and a subtotal, and a total that names the subtotals.

import { expect, test } from 'vitest'
import { parseRange } from '../model/address'
import { copyRange } from '../model/clipboard'
import { bookOf, put, type Typed, typedIn } from '../testing/books'
import { screenOf } from '../testing/screen'

/** Groups of so many items each, from row 2 on, with their total right below. */
function bill(...groups: number[]): Typed[][] {
  const rows: Typed[][] = [['No', 'Item', 'Amount']]
  const subtotals: string[] = []
  for (const [g, count] of groups.entries()) {
    rows.push([null, `Group ${g}`])
    const first = rows.length + 1
    for (let i = 0; i < count; i++) rows.push([`${g}-${i}`, 'Work', 10 * (g + 1) + i])
    rows.push([null, 'Subtotal', `=SUM(C${first}:C${first + count - 1})`])
    subtotals.push(`C${rows.length}`)
  }
  return [...rows, [null, 'Total', `=${subtotals.join('+')}`]]
}

function open(...groups: number[]) {
  const { book, sheet } = bookOf(bill(...groups))
  const other = book.sheet(book.addSheet('Other'))!
  put(book, other, bill(3, 3))
  const desk = screenOf(book)
  const insert = (rows: string) => {
    desk.select(rows)
    desk.cmd.insert('rows')
  }
  const paste = (rows: string, to: string, isCut: boolean, from = sheet) => {
    desk.ctl.showSheet(from.id)
    desk.select(rows)
    desk.ctl.set({ clip: copyRange(from, desk.ctl.calc, parseRange(rows)!, isCut) })
    desk.ctl.showSheet(sheet.id)
    desk.select(to)
    desk.cmd.pasteData(desk.ctl.state.clip!.text, '')
  }
  const sums = (of = sheet) => typedIn(of).flatMap(row => (String(row[2]).startsWith('=') ? [row[2]] : []))
  return { ...desk, book, sheet, other, insert, paste, sums }
}

test('a group that is cut to another sheet is counted there alone, until that is taken back', () => {
  const { insert, paste, sums, other, cmd } = open(3, 3)
  const before = sums(other)
  insert('A12:C16')
  paste('A7:C11', 'A12', true, other)
  expect([sums(), sums(other)]).toEqual([
    ['=SUM(C3:C5)', '=SUM(C8:C10)', '=SUM(C13:C15)', '=C6+C11+C16'],
    ['=SUM(C3:C5)', '=C6'],
  ])
  cmd.undo()
  expect([sums().at(-1), sums(other)]).toEqual(['=C6+C11', before])
})

test.each([
  ['=C6+C11+C16', '=C6+C11+C16+C21+C26'],
  ['=C6+C16+C11', '=C6+C16+C11+C21+C26'],
  ['=SUM(C6,C11,C16)', '=SUM(C6,C11,C16,C21,C26)'],
])('several groups pasted at once are in the total %s', (total, grown) => {
  const { book, sheet, insert, paste, sums } = open(3, 3, 3)
  put(book, sheet, [[total]], 16, 2)
  insert('A17:C26')
  paste('A7:C16', 'A17', false)
  expect(sums().at(-1)).toBe(grown)
})

test('the last item of a group, pushed down a row to make room for another one, stays in its subtotal', () => {
  const { insert, paste, sums } = open(3, 3)
  insert('A6:C6')
  paste('A5:C5', 'A6', true)
  expect(sums()[0]).toBe('=SUM(C3:C6)')
})

test('an item pasted under the only one of a group is in its subtotal', () => {
  const { insert, paste, sums } = open(1, 3)
  insert('A4:C4')
  paste('A7:C7', 'A4', false)
  expect(sums()[0]).toBe('=SUM(C3:C4)')
})
