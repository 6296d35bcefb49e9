// Bills of quantities: groups with a title, items and a subtotal, and a total that names the subtotals.

import { expect, test } from 'vitest'
import { parseRange } from '../model/address'
import { copyRange } from '../model/clipboard'
import { bookOf, put, type Typed, typedIn } from '../testing/books'
import { screenOf } from '../testing/screen'

/** Groups of so many items each, from row 2 on, with their total right below. */
function bill(...groups: number[]): Typed[][] {
  // Rows count from 1 with the heading first: bill(3, 3) has titles in rows 2 and 7, items in 3 to
  // 5 and 8 to 10, subtotals in C6 and C11, and the total =C6+C11 in row 12.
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
  // The clip is taken while the source sheet is shown and pasted once the target is, so the same
  // helper serves rows from either sheet.
  const paste = (rows: string, to: string, isCut: boolean, from = sheet) => {
    desk.ctl.showSheet(from.id)
    desk.select(rows)
    desk.ctl.set({ clip: copyRange(from, desk.ctl.calc, parseRange(rows)!, isCut) })
    desk.ctl.showSheet(sheet.id)
    desk.select(to)
    desk.cmd.pasteData(desk.ctl.state.clip!.text, '')
  }
  // Formulas of column C from top to bottom, so the total of a bill comes last and at(-1) finds
  // it.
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
  // One undo takes back the cut and paste on both sheets, but not the insertion before it, which
  // was a step of its own.
  cmd.undo()
  expect([sums().at(-1), sums(other)]).toEqual(['=C6+C11', before])
})

test.each([
  ['=C6+C11+C16', '=C6+C11+C16+C21+C26'],
  ['=C6+C16+C11', '=C6+C16+C11+C21+C26'],
  ['=SUM(C6,C11,C16)', '=SUM(C6,C11,C16,C21,C26)'],
])('several groups pasted at once are in the total %s', (total, grown) => {
  // Groups in rows 7 to 16 are copied into ten new rows, so their subtotals land in C21 and C26.
  // These go after the references already there, whatever order those stand in.
  const { book, sheet, insert, paste, sums } = open(3, 3, 3)
  put(book, sheet, [[total]], 16, 2)
  insert('A17:C26')
  paste('A7:C16', 'A17', false)
  expect(sums().at(-1)).toBe(grown)
})

test.each(['=C6-C11', '=C6*2+C11', '=C6/C11'])(
  'what reckons otherwise with sums of groups, %s, has no new one',
  total => {
    // A difference, a weighted sum or a quotient does not say how one more subtotal would count,
    // so the formula must stay as typed.
    const { book, sheet, insert, paste, sums } = open(3, 3)
    put(book, sheet, [[total]], 11, 2)
    insert('A12:C16')
    paste('A7:C11', 'A12', false)
    expect(sums().at(-1)).toBe(total)
  },
)

test('totals of some groups each, copied with these, are of the same ones', () => {
  // The copy lies 30 rows lower, so C6 becomes C36. Neither total may take in the subtotals of the
  // other, though all of them arrive in one paste.
  const { book, sheet, paste, sums } = open(3, 3, 3, 3)
  put(book, sheet, [['=C6+C11'], ['=C16+C21']], 21, 2)
  paste('A1:C23', 'A31', false)
  expect(sums().slice(-2)).toEqual(['=C36+C41', '=C46+C51'])
})

test.each([
  ['=SUBTOTAL(9,C3:C11)', '=SUBTOTAL(9,C7:C9)'],
  ['=SUBTOTAL(9,C3:C11)', '=SUBTOTAL(9,C7:C11)'],
  ['=SUM(C3:C1000)', '=SUM(C7:C11)'],
])('the total %s on top of its column keeps all rows when some of them get the sum %s', (total, sum) => {
  const { ctl, book, sheet, select, sums } = open()
  const item = (no: number): Typed[] => [no, 'Work', no * 10]
  // Items fill rows 3 to 5 and 7 to 11, and the new sum goes into C6 between them, inside the
  // range of the total above.
  put(book, sheet, [[null, 'Total', total], ...[1, 2, 3].map(item), [null, 'Pipes']], 1)
  put(book, sheet, [4, 5, 6, 7, 8].map(item), 6)
  select('C6')
  ctl.editing.start(sum, 'enter')
  ctl.editing.commit('none')
  expect(sums()).toEqual([total, sum])
})

test.each([
  ['a lump sum, after its name', [['pump', null, null, '500']], 560],
  ['a lump sum in the last of several rows', [[], [], ['pump', null, null, '500']], 560],
  [
    'an item after one that is included',
    [
      ['pump', null, null, 'included'],
      ['tank', '1', '500'],
    ],
    560,
  ],
])('in a bill that works out its amounts, the subtotal has %s', (_, lines, expected) => {
  // The first subtotal is 10 + 20 + 30 = 60, and 500 more make 560. No amount is typed for the
  // tank, so its 1 * 500 has to come from a formula continued into its row.
  const { book, sheet } = bookOf([
    ['Item', 'Count', 'Price', 'Amount'],
    ['Earthworks'],
    ...[3, 4, 5].map((r): Typed[] => [`Work ${r}`, r - 2, 10, `=B${r}*C${r}`]),
    ['Subtotal', null, null, '=SUM(D3:D5)'],
    ['Pipes'],
    ['Work', 4, 10, '=B8*C8'],
    ['Subtotal', null, null, '=SUM(D8:D8)'],
    ['Total', null, null, '=D6+D9'],
  ])
  const { ctl, cmd, select } = screenOf(book)
  select(`6:${5 + lines.length}`)
  cmd.insert('rows')
  for (const [i, line] of lines.entries())
    for (const [c, text] of line.entries()) {
      // Null stands for a cell that nobody types into, so no edit is started there.
      if (!text) continue
      select(`${'ABCD'[c]}${6 + i}`)
      ctl.editing.start(text, 'enter')
      ctl.editing.commit('none')
    }
  // The subtotal was in row 6, index 5, and has moved down by as many rows as were inserted.
  expect(ctl.calc.value(sheet, 5 + lines.length, 3)).toBe(expected)
})

test('sums that stand elsewhere have an item that comes first in its group', () => {
  const { book, other, insert, paste } = open(3, 3)
  put(book, other, [['=SUM(Sheet1!C3:C5)'], ['=SUMIF(Sheet1!A3:A10,"x",Sheet1!C3:C10)']], 0, 5)
  // The new row pushes the three items to rows 4 to 6, so the ranges must grow upwards to take in
  // row 3. Both ranges of SUMIF have to grow alike to stay paired.
  insert('A3:C3')
  paste('A10:C10', 'A3', false)
  expect([0, 1].map(r => other.cell(r, 5)?.f)).toEqual([
    '=SUM(Sheet1!C3:C6)',
    '=SUMIF(Sheet1!A3:A11,"x",Sheet1!C3:C11)',
  ])
})

test('the last item of a group, pushed down a row to make room for another one, stays in its subtotal', () => {
  const { insert, paste, sums } = open(3, 3)
  insert('A6:C6')
  // Row 5 is empty afterwards but still inside the range, so whatever is entered there counts too.
  paste('A5:C5', 'A6', true)
  expect(sums()[0]).toBe('=SUM(C3:C6)')
})

test('an item pasted under the only one of a group is in its subtotal', () => {
  const { insert, paste, sums } = open(1, 3)
  // The subtotal starts as =SUM(C3:C3), a range of one cell, and the new row lies just below it.
  insert('A4:C4')
  paste('A7:C7', 'A4', false)
  expect(sums()[0]).toBe('=SUM(C3:C4)')
})
