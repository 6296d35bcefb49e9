// Commands with several selected areas: they work on each of them, or say that they take one.

import { expect, test } from 'vitest'
import { rangesOf, type SheetCommands } from '../commands'
import { parseRange, rangeName } from '../model/address'
import { bookOf, put, typedIn } from '../testing/books'
import { screenOf } from '../testing/screen'
import { insertTranslation, selectedTexts } from '../tools/proofing/cellTexts'

/** The last area has the active cell. */
function open(rows: Parameters<typeof bookOf>[0], text: string) {
  // Splits a list such as `A1:A3,B2` into areas. The last becomes the main range with the active
  // cell at its upper left, and the others go into `areas`. `rangesOf` gives the main range first,
  // so expected lists may begin with the area that is written last.
  const { book, sheet } = bookOf(rows)
  const screen = screenOf(book)
  const areas = text.split(',').map(area => parseRange(area)!)
  const range = areas.pop()!
  const first = { r: range.top, c: range.left }
  screen.ctl.select({ active: first, anchor: first, range, areas })
  return { ...screen, sheet }
}

test('each area is filled down from its own first row, and single cells from the one above, in one step', () => {
  // B2 and B3 are areas of one cell and copy from above: B2 takes 1 from B1, and B3 takes the 1
  // that B2 has just got. `B4:B6` starts from its own 4. A5 and A6 are not selected and stay
  // empty.
  const { cmd, sheet } = open([['a', 1], [], [], ['b', 4], [], []], 'A1:A3,B2,B3,B4:B6')
  const before = typedIn(sheet)
  cmd.fill('down')
  expect(typedIn(sheet).map(row => row[1])).toEqual([1, 1, 1, 4, 4, 4])
  expect(typedIn(sheet).map(row => row[0])).toEqual(['a', 'a', 'a', 'b', null, null])
  cmd.undo()
  expect(typedIn(sheet)).toEqual(before)
})

test('each area is merged and taken apart, and what is lost is told once', () => {
  const { ctl, cmd, sheet, told } = open([['a', 1, 'b', 2], [], ['c', 3, 'd', 4]], 'A1:B1,C3:D3')
  const merged = () => sheet.mergeList().map(rangeName).sort()
  cmd.merge('center')
  // Both merges drop a value, 1 and 4, yet one message covers them. The selection keeps both
  // areas, so the next command can take them apart again.
  expect([merged(), told.length]).toEqual([['A1:B1', 'C3:D3'], 1])
  expect(rangesOf(ctl.sel).map(rangeName)).toEqual(['C3:D3', 'A1:B1'])
  cmd.merge('unmerge')
  expect(merged()).toEqual([])
  // Merging and unmerging are one step each, however many areas they touch, so two undos bring
  // back the lost 1 and 2 as well.
  cmd.undo()
  cmd.undo()
  expect([merged(), typedIn(sheet)[0]]).toEqual([[], ['a', 1, 'b', 2]])
})

test('what takes one block of cells says so and changes nothing', () => {
  const { cmd, sheet, told } = open(
    [
      ['b', 2],
      ['a', 1],
      ['b', 2],
    ],
    'A1:A3,B1:B3',
  )
  const before = typedIn(sheet)
  cmd.insert('cellsDown')
  cmd.remove('cellsUp')
  cmd.sort(false)
  cmd.removeDuplicates()
  // Four commands give four messages with one and the same text. Removing rows is different: it
  // accepts the two areas, and clears the list below.
  expect([typedIn(sheet), new Set(told).size, told.length]).toEqual([before, 1, 4])
  cmd.remove('rows')
  expect(typedIn(sheet).flat().filter(Boolean)).toEqual([])
})

test('rows and columns come before each selected area, as many as it has, in one step', () => {
  // Rows 2 to 3 and row 4 touch and count as one block of three, to which B2 adds nothing. So
  // three rows come before 'b' and none before 'd'.
  const { ctl, cmd, sheet } = open([['a'], ['b'], ['c'], ['d']], 'A4,A2:A3,B2')
  const column = () => typedIn(sheet).map(([name]) => name)
  cmd.insert('rows')
  expect(column()).toEqual(['a', null, null, null, 'b', 'c', 'd'])
  cmd.undo()
  // Now the rows are apart: two come before row 1 and one before the old row 4. The selection
  // moves to the new rows, 1 to 2 and 6, allowing for the two rows added above.
  ctl.select({ ...ctl.sel, range: parseRange('A4')!, areas: [parseRange('A1:B2')!] })
  cmd.insert('rows')
  expect(column()).toEqual([null, null, 'a', 'b', 'c', null, 'd'])
  expect(rangesOf(ctl.sel).map(({ top, bottom }) => [top, bottom])).toEqual([
    [0, 1],
    [5, 5],
  ])
  cmd.undo()
  expect(column()).toEqual(['a', 'b', 'c', 'd'])
})

test('Text to Columns says when its separator occurs nowhere', async () => {
  const { cmd, sheet, told, answers } = open([['a b'], ['c']], 'A1:A2')
  // The semicolon occurs nowhere, so there is a message and B1 stays unset. The space then splits
  // 'a b' without a further message, which keeps the count at 1.
  for (const [separator, b] of [
    [';', undefined],
    [' ', 'b'],
  ]) {
    answers.push({ separator: separator! })
    cmd.textToColumns()
    await expect.poll(() => [told.length, sheet.cell(0, 1)?.v]).toEqual([1, b])
  }
})

test('Text to Columns says when only formulas show its separator', async () => {
  // The space is in the value that the formula shows, and splitting that would overwrite the
  // formula. The command says so and writes nothing.
  const { cmd, sheet, told, answers } = open([['=TRIM(" a b ")']], 'A1')
  answers.push({ separator: ' ' })
  cmd.textToColumns()
  await expect.poll(() => told).toEqual([expect.stringContaining('الصيغ')])
  expect(sheet.cell(0, 1)).toBeUndefined()
})

test('lines that are pasted under a list and split into its columns are records of it', async () => {
  // Rows 2 to 5 are the list, and its last column is a formula. The two rows below hold one text
  // each, and the second has no number for 'Nitrate', which must not keep it from becoming a
  // record.
  const rows = [
    ['Day', 'Well', 'Nitrate', 'Twice'],
    ...[1, 2, 3, 4].map(i => [45_000 + i, `MQ-${i}`, i * 10, `=C${i + 1}*2`]),
    ['45005;MQ-5;50'],
    ['45006;MQ-6;n/a'],
  ]
  const { ctl, cmd, sheet, answers } = open(rows, 'A6:A7')
  const { book } = ctl
  const other = book.sheet(book.addSheet('Other'))!
  put(book, other, [['=COUNTIFS(Sheet1!$C$2:$C$5,">20")']])
  const read = () => [other.cell(0, 0), sheet.cell(5, 3), sheet.cell(6, 3)].map(cell => cell?.f)
  answers.push({ separator: ';' })
  cmd.textToColumns()
  // Once split, the rows belong to the list: the range on the other sheet grows from row 5 to row
  // 7, and the column formula is filled into D6 and D7.
  await expect.poll(read).toEqual(['=COUNTIFS(Sheet1!$C$2:$C$7,">20")', '=C6*2', '=C7*2'])
  // One undo takes back the split, the filled formulas and the change on the other sheet together.
  cmd.undo()
  expect([...read(), sheet.cell(5, 0)?.v]).toEqual([
    '=COUNTIFS(Sheet1!$C$2:$C$5,">20")',
    undefined,
    undefined,
    '45005;MQ-5;50',
  ])
})

// The selected names are already part of the list, unlike lines pasted below it, so splitting them
// adds no records. In the last case the rows above were split before, and their second column must
// not make the selected rows look new.
test.each<[string, string, string[][]]>([
  ['in their own list', 'A2:A5', [['Leila Haddad'], ['Samir Khoury'], ['Rana Odeh'], ['Omar Saad']]],
  ['in the rest of their list', 'A4:A5', [['Leila Haddad'], ['Samir Khoury'], ['Rana Odeh'], ['Omar Saad']]],
  [
    'in the rest of their list alone',
    'A4:A5',
    [['Leila', 'Haddad'], ['Samir', 'Khoury'], ['Rana Odeh'], ['Omar Saad']],
  ],
])('names that are split %s change nothing that reads it', async (_name, selected, names) => {
  const { ctl, cmd, sheet, answers } = open([['Name'], ...names], selected)
  const { book } = ctl
  const other = book.sheet(book.addSheet('Other'))!
  // These read the whole column, its first cell and either half, so a range that was stretched or
  // moved would show in the formulas compared below.
  put(book, other, [
    ['=COUNTA(Sheet1!A2:A5)', '=Sheet1!A2', '=COUNTIF(Sheet1!A2:A3,"*")', '=COUNTA(Sheet1!A4:A5)'],
  ])
  const before = typedIn(other)
  answers.push({ separator: ' ' })
  cmd.textToColumns()
  await expect.poll(() => sheet.cell(4, 1)?.v).toBe('Saad')
  expect(typedIn(other)).toEqual(before)
})

/**
 * The second argument of `commit` sends the entry to all selected cells and not just the active
 * one.
 */
function enterEverywhere({ ctl }: ReturnType<typeof open>, text: string) {
  ctl.editing.start(text, 'enter')
  ctl.editing.commit('down', true)
}

test('an entry for all selected cells fills every area, in one step, and formulas move with their cells', () => {
  const screen = open([[10], [20], [], [30], [40], [], [], [60]], 'A3,A6:A7')
  const { ctl, cmd, sheet } = screen
  const column = () => typedIn(sheet).map(([v]) => v)
  const before = column()
  // The active cell is A6, so `=A5` means the cell above. A3 therefore gets `=A2` and A7 gets
  // `=A6`.
  enterEverywhere(screen, '=A5')
  const filled = [10, 20, '=A2', 30, 40, '=A5', '=A6', 60]
  expect([column(), rangesOf(ctl.sel).map(rangeName)]).toEqual([filled, ['A6:A7', 'A3']])
  cmd.undo()
  expect(column()).toEqual(before)
  cmd.redo()
  expect(column()).toEqual(filled)
})

test('an entry for several areas spares hidden rows and locked cells, as in one', () => {
  const rows = [['k', 'v'], ['a'], ['b'], ['a', { s: { unlocked: true } }], ['a']]
  const screen = open(rows, 'B2,B3,B4,B5')
  const { ctl, sheet } = screen
  // The filter keeps the rows with 'a', so row 3 is hidden and B3 must stay empty although it is
  // selected as an area of its own.
  ctl.book.setSheet(sheet.id, { filter: { range: parseRange('A1:B5')!, criteria: { 0: ['a'] } } })
  enterEverywhere(screen, '1')
  expect(typedIn(sheet).map(row => row[1] ?? null)).toEqual(['v', 1, null, 1, 1])
  // Only B4 is unlocked. With B5 selected too, the entry goes into B4, and the locked cell keeps
  // its 1 without stopping the rest.
  ctl.book.setSheet(sheet.id, { protect: { hash: '', salt: '', allow: [] } })
  ctl.selectRange(parseRange('B4')!, [parseRange('B5')!])
  enterEverywhere(screen, '2')
  expect(typedIn(sheet).map(row => row[1] ?? null)).toEqual(['v', 1, null, 2, 1])
})

// Rows 3, 5 and 7 can be seen, with 2, 4 and nothing. Down copies the 2 and up copies the empty
// cell. Filling on continues 2, 4 with 6, so the hidden 3 is no part of the series. The hidden
// rows keep their values in all three cases.
test.each<[string, (cmd: SheetCommands) => void, unknown[]]>([
  ['down', cmd => cmd.fill('down'), [1, 2, 3, 2, 5, 2, 7]],
  ['up', cmd => cmd.fill('up'), [1, null, 3, null, 5, null, 7]],
  ['on', cmd => cmd.fillRange(parseRange('B3:B5')!, parseRange('B3:B7')!), [1, 2, 3, 4, 5, 6, 7]],
])('a filtered list is filled %s from the rows that can be seen', (_way, fill, filled) => {
  const rows = [['k'], ['b', 1], ['a', 2], ['b', 3], ['a', 4], ['b', 5], ['a'], ['b', 7]]
  const { ctl, cmd, sheet } = open(rows, 'B2:B8')
  ctl.book.setSheet(sheet.id, { filter: { range: parseRange('A1:B8')!, criteria: { 0: ['a'] } } })
  fill(cmd)
  expect(
    typedIn(sheet)
      .slice(1)
      .map(row => row[1] ?? null),
  ).toEqual(filled)
})

test('the format painter takes the looks of one area and paints every selected one', () => {
  const [bold, italic] = [{ b: true }, { i: true }]
  const { ctl, cmd, sheet, told } = open([[{ v: 1, s: bold }], [{ v: 2, s: italic }]], 'A1,A2')
  // Picking up looks from two areas is refused with a message. The same two cells as one range are
  // accepted.
  cmd.togglePainter()
  expect([cmd.painter, told.length]).toEqual([false, 1])
  ctl.selectRange(parseRange('A1:A2')!)
  cmd.togglePainter()
  // Two rows of looks are painted on three cells, so the pattern starts again: bold, italic, bold.
  // E1 is an area of its own and begins with bold. One undo clears both.
  ctl.selectRange(parseRange('C2:C4')!, [parseRange('E1')!])
  cmd.applyPainter()
  const looks = () => [sheet.cell(0, 4), ...[1, 2, 3].map(r => sheet.cell(r, 2))].map(cell => cell?.s)
  expect(looks()).toEqual([bold, bold, italic, bold])
  cmd.undo()
  expect(looks()).toEqual([undefined, undefined, undefined, undefined])
})

test('the texts of all selected areas are translated, each once and in its place', () => {
  // A4 is selected twice but counts once. The texts come in the order of the sheet, not of the
  // selection, and the lines of the translation are matched to them in that order.
  const { ctl, sheet } = open([['pen'], ['ink'], ['nib'], ['cap']], 'A4,A3:A4,A1')
  expect(selectedTexts(ctl).map(({ text }) => text)).toEqual(['pen', 'nib', 'cap'])
  insertTranslation(ctl, 'stylo\nplume\ncapuchon')
  expect(typedIn(sheet)).toEqual([['stylo'], ['ink'], ['plume'], ['capuchon']])
  // The number 5 is not a text to translate, so the single line belongs to A1 and B1 stays as it
  // is.
  const one = open([['pen', 5]], 'A1,B1')
  insertTranslation(one.ctl, 'stylo')
  expect(typedIn(one.sheet)).toEqual([['stylo', 5]])
})
