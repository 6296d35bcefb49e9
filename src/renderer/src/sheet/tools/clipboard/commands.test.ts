/*
 * Drives copying, cutting and pasting on a sheet through onCopyEvent and cmd.pasteData, and
 * compares what then stands in the cells. A test builds a small book, opens it on a screen,
 * selects and copies, may change the book meanwhile, then selects a target and pastes. The link
 * between the two halves is ctl.state.clip: its text goes back into pasteData, which has to
 * recognize it as this window's own copy. With other text, or after the clip was cleared, the same
 * call is a paste from elsewhere. Results are read as typed input through typedIn or as computed
 * values through ctl.calc.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { rangesOf, type SheetController } from '../../commands'
import { parseRange, rangeName } from '../../model/address'
import { createTable } from '../../model/lists/tableEdits'
import { nameKey, renameName, setNames } from '../../model/names'
import { bookOf, put, typedIn } from '../../testing/books'
import { screenOf } from '../../testing/screen'
import { followCutBlocks, followMoves } from '../entry'
import { onCopyEvent } from './commands'

/** Also on a busy computer, what is copied here is short enough to be in the clipboard at once. */
beforeEach(() => void vi.spyOn(performance, 'now').mockReturnValue(0))
// Gives performance.now its real clock back, so the fixed one lasts for a single test.
afterEach(() => void vi.restoreAllMocks())

/** As the keys do it: by the system's clipboard. */
function pressCopy(ctl: SheetController, type: string): Record<string, string> {
  // Filled by the fake setData while the handler runs. It stays empty when the handler puts
  // nothing into the event, so {} stands for a copy that was turned down.
  const data: Record<string, string> = {}
  const clipboardData = { setData: (kind: string, text: string) => void (data[kind] = text) }
  // The handler reads just these members of the event, hence the cast by way of unknown.
  onCopyEvent(ctl, { type, preventDefault: () => undefined, clipboardData } as unknown as ClipboardEvent)
  return data
}

/** Rows 1 to 5 with what each adds up to. */
function open() {
  // Row 3, for example, is 'name 3', 3 and =B3*10, which computes to 30.
  const { book, sheet } = bookOf(
    Array.from({ length: 5 }, (_, r) => [`name ${r + 1}`, r + 1, `=B${r + 1}*10`]),
  )
  const screen = screenOf(book)
  const { ctl, cmd, select } = screen
  // The first area in the text becomes the active range and the rest its further areas.
  // 'A5:C5,A1:C1' therefore has its active cell in A5, below the other area.
  const copy = (areas: string, type = 'copy') => {
    const [range, ...others] = areas.split(',').map(area => parseRange(area)!)
    const first = { r: range.top, c: range.left }
    ctl.select({ active: first, anchor: first, range, areas: others })
    return pressCopy(ctl, type)
  }
  /** What stands from column E on. */
  const pasted = () => typedIn(sheet).flatMap(row => (row[4] ? [row.slice(4)] : []))
  // Returns the selection after the paste, the active range first.
  const paste = (at: string, mode?: 'values') => {
    select(at)
    cmd.pasteData(ctl.state.clip!.text, ctl.state.clip!.html, mode)
    return rangesOf(ctl.sel).map(rangeName).join()
  }
  return { ...screen, copy, paste, pasted }
}

test('blocks of the same columns are copied as one, in the order of the sheet and with results in place of formulas', () => {
  const { copy, paste, pasted } = open()
  // The areas are selected out of order, so the text shows that they were sorted. Column C gives
  // 10, 30 and 50 rather than =B1*10 and so on.
  expect(copy('A5:C5,A1:C1,A3:C3')['text/plain']).toBe('name 1\t1\t10\nname 3\t3\t30\nname 5\t5\t50')
  // Three separate rows close up: the gaps of rows 2 and 4 are not kept in the target.
  expect(paste('E1')).toBe('E1:G3')
  expect(pasted()).toEqual([
    ['name 1', 1, 10],
    ['name 3', 3, 30],
    ['name 5', 5, 50],
  ])
})

test.each([
  ['B:B', [null, null, null, null, null], [1, 2, 3, 4, 5]],
  ['B1:B5', [null, 2, null, 4, null], [1, 3, 5]],
  ['B3:B5', [1, 2, null, 4, null], [3, 5]],
])('%s that is cut under a filter takes what that hides only as a whole column', (area, left, taken) => {
  const { ctl, copy, cmd, select } = open()
  const { book, sheet } = ctl
  // Row 1 is the header of the filter and stays in view. Of the others, rows 3 and 5 are shown, so
  // 2 and 4 are what the cut may leave behind.
  const criteria = { 0: ['name 3', 'name 5'] }
  book.setSheet(sheet.id, { filter: { range: parseRange('A1:A5')!, criteria } })
  copy(area, 'cut')
  const { text, html } = ctl.state.clip!
  const other = book.addSheet('Other')
  ctl.showSheet(other)
  select('A1')
  cmd.pasteData(text, html)
  // B3:B5 leaves 1, 2 and the hidden 4 on the first sheet, and 3 and 5 arrive on the other one
  // without a gap.
  expect(typedIn(sheet).map(row => row[1])).toEqual(left)
  expect(typedIn(book.sheet(other)!).map(row => row[0])).toEqual(taken)
})

test('columns apart are copied side by side, with results in place of formulas', () => {
  const { copy, pasted, cmd, select } = open()
  // C is selected before A, yet A comes first in the text. Two col elements mean that column B
  // between them is not in the table.
  const { 'text/plain': text, 'text/html': html } = copy('C2:C3,A2:A3')
  expect([text, html.match(/<col /g)?.length]).toEqual(['name 2\t20\nname 3\t30', 2])
  select('E1')
  // Blocks from columns apart leave no clip in the state, so this text is taken in like text from
  // elsewhere and 20 arrives as a number.
  cmd.pasteData(text, '')
  expect(pasted()).toEqual([
    ['name 2', 20],
    ['name 3', 30],
  ])
})

test('what cannot be copied or cut together says so, and the clipboard keeps what it has', () => {
  const { ctl, copy, told } = open()
  copy('A1')
  const { clip } = ctl.state
  // The first pair shares neither its columns nor its rows. The second would be fine as a copy,
  // but a cut takes a single area. Each attempt gives one message.
  expect([copy('A1:A5,C2:C5'), copy('A1:C1,A3:C3', 'cut')]).toEqual([{}, {}])
  expect([told.length, ctl.state.clip]).toEqual([2, clip])
})

test('values of copied rows are those that were copied, also once these rows are deleted', () => {
  const { cmd, copy, paste, pasted, select } = open()
  copy('B2:C3')
  select('A2')
  // Removes row 2, the first of the two copied rows. Its 2 and 20 are then nowhere on the sheet
  // and can come from the clip alone.
  cmd.remove('rows')
  paste('E1', 'values')
  expect(pasted()).toEqual([
    [2, 20],
    [3, 30],
  ])
})

test('values of copied cells are those that were copied, also once something else was typed or pasted over them', () => {
  const { copy, paste, pasted, ctl, select } = open()
  copy('B1:B3')
  // Writes 1, 2, 3 over B2:B4, inside the copied block. With the 7 typed into B1 next, B1:B3 reads
  // 7, 1, 2, while the clip must still give 1, 2, 3.
  paste('B2')
  select('B1')
  ctl.editing.start('7', 'enter')
  ctl.editing.commit('none')
  paste('E1', 'values')
  expect(pasted()).toEqual([[1], [2], [3]])
})

/**
 * Number, balance and change of the record in sheet row r, with the oldest record on top. Row 4
 * has =A3+1, =E3+C4 and =C4-C3.
 */
const DOWN = (r: number) => [`=A${r - 1}+1`, `=E${r - 1}+C${r}`, `=C${r}-C${r - 1}`]
/**
 * The balance is a sum from a fixed first row, =SUM(C$2:C4) in row 4, so a moved record may change
 * the range's first or last row as well as what lies inside.
 */
const SO_FAR = (r: number) => [`=A${r - 1}+1`, `=SUM(C$2:C${r})`, `=C${r}-C${r - 1}`]
/**
 * The newest record is on top, so the formulas look at the row below: row 4 has =A5+1, =E5+C4 and
 * =C4-C5.
 */
const UP = (r: number) => [`=A${r + 1}+1`, `=E${r + 1}+C${r}`, `=C${r}-C${r + 1}`]

test.each<[string, (r: number) => string[], string, string, shown?: string[]]>([
  ['up', DOWN, '8:8', '4:4'],
  ['down', DOWN, '4:4', '8:8'],
  ['two together', DOWN, '4:5', '8:9'],
  ['the last one', DOWN, '10:10', '4:4'],
  ['to the end', DOWN, 'A4:G4', 'A10:G10'],
  ['a sum so far, up', SO_FAR, '8:8', '4:4'],
  ['a sum so far, the last one', SO_FAR, '10:10', '4:4'],
  ['a sum so far, to the end', SO_FAR, '4:4', '10:10'],
  ['up, the newest first', UP, '8:8', '4:4'],
  ['down, the newest first', UP, '4:4', '8:8'],
  ['those in view, up', DOWN, 'A9:G12', 'A4:G6', ['r6', 'r7', 'r9']],
  ['those in view, down', DOWN, 'A3:G6', 'A8:G10', ['r3', 'r5', 'r6']],
  ['those in view, between them', DOWN, 'A4:G10', 'A6:G8', ['r4', 'r6', 'r7']],
  ['those in view, the last one too', DOWN, 'A9:G12', 'A4:G6', ['r6', 'r8', 'r9']],
  ['those in view, the newest first', UP, 'A8:G11', 'A4:G6', ['r5', 'r7', 'r8']],
  ['a sum so far of those in view', SO_FAR, 'A9:G12', 'A4:G6', ['r6', 'r7', 'r9']],
])('a record that is cut and put in elsewhere is counted there: %s', (_name, formulas, cut, at, shown) => {
  // Sheet rows of the oldest and the newest record. The oldest has no neighbour to build on, and
  // the balance of the newest is what H1 shows.
  const [first, last] = formulas === UP ? [9, 2] : [2, 9]
  const record = (r: number) => {
    const [no, balance, change] = r === first ? [1, `=C${r}`, `=C${r}`] : formulas(r)
    // Amounts are the squares 4 to 81, so sums and differences change when a wrong row is counted.
    // The text in column B, such as r4, is what the filter goes by.
    return [no, `r${r}`, r ** 2, null, balance, change, `=E${r}*2`]
  }
  const { book, sheet } = bookOf([
    ['No', 'Text', 'In', '', 'Balance', 'Change', 'Twice', `=E${last}`],
    ...Array.from({ length: 8 }, (_, i) => record(i + 2)),
  ])
  const { ctl, cmd, select } = screenOf(book)
  const before = typedIn(sheet)
  const [from, to] = [cut, at].map(text => parseRange(text)!)
  // Rows are counted from 0 here and the records fill 1 to 8. A target of 8:8 has top 7 and lies
  // inside; 10:10 has top 9 and is the free row behind the last record.
  const isInside = to.top < 9
  if (isInside) {
    select(at)
    // Makes room before the cut, so the cut address is one after this shift: with 8:8 put in at
    // 4:4, row 8 holds record r7 by then.
    cmd.insert('rows')
  }
  const filterBy = (texts: string[]) =>
    book.setSheet(sheet.id, { filter: { range: parseRange('A1:G13')!, criteria: { 1: texts } } })
  if (shown) filterBy(shown)
  select(cut)
  pressCopy(ctl, 'cut')
  // The filter is needed for the cut alone, where it picks the rows in view. Without it the paste
  // fills neighbouring rows: r6, r7 and r9 land in rows 4 to 6.
  if (shown) book.setSheet(sheet.id, { filter: null })
  select(at)
  cmd.pasteData(ctl.state.clip!.text, '')
  const values = () => {
    const filled = typedIn(sheet).flatMap((row, r) => (r && row[1] ? [r] : []))
    // Brings the records into order from the oldest to the newest, so that one calculation of the
    // expected values serves both directions.
    const order = formulas === UP ? filled.toReversed() : filled
    return order.map(r => [0, 2, 4, 5, 6].map(c => Number(ctl.calc.value(sheet, r, c))))
  }
  const expectCounted = () => {
    const found = values()
    const amounts = found.map(([, amount]) => amount)
    const sum = (i: number) => amounts.slice(0, i + 1).reduce((a, b) => a + b, 0)
    // What the columns must show when counted afresh from the amounts in their present order:
    // number, amount, sum so far, difference from the one before, and twice the sum.
    const expected = amounts.map((amount, i) => [
      i + 1,
      amount,
      sum(i),
      amount - (amounts[i - 1] ?? 0),
      2 * sum(i),
    ])
    expect(found).toEqual(expected)
    // H1 was set to the balance of the newest record and has to show the total of all eight, 284,
    // whichever record is last now.
    expect(ctl.calc.value(sheet, 0, 7)).toBe(sum(7))
  }
  expectCounted()
  // From the bottom up, so that removing a row does not shift those still to be removed.
  const rows = Array.from({ length: from.bottom - from.top + 1 }, (_, i) => from.bottom - i)
  // Rows that the filter hid during the cut still have their text and are kept; the emptied ones
  // go.
  const left = rows.filter(r => !sheet.cell(r, 1)?.v)
  for (const r of left) {
    select(`${r + 1}:${r + 1}`)
    cmd.remove('rows')
  }
  expectCounted()
  // One undo for each removed row, one for the paste, one for inserted rows and two for setting
  // and clearing the filter. Three records cut in view and put inside make 3 + 2 + 2 = 7.
  for (let i = 0; i < left.length + (isInside ? 2 : 1) + (shown ? 2 : 0); i++) cmd.undo()
  expect(typedIn(sheet)).toEqual(before)
})

test.each([
  ['the first one, further down', '2:2', '4:4', 'copy'],
  ['one right above itself', '4:4', '4:4', 'copy'],
  ['the second one, cut and put first', '3:3', '2:2', 'cut'],
  ['the third one, cut and put first', '4:4', '2:2', 'cut'],
  ['the third one of a table, cut and put first', '4:4', '2:2', 'cut'],
  ['the third one, cut and put first, after an opening balance', '4:4', '2:2', 'cut'],
  ['the third one of a table, cut and put first, after an opening balance', '4:4', '2:2', 'cut'],
  ['the first one of a table, cut and put last', '2:2', '6:6', 'cut'],
  ['the first one of a table, copied to its end', '2:2', '6:6', 'copy'],
  ['the last one of a table, cut and put further up', '5:5', '3:3', 'cut'],
] as const)('a balance counts a record that is put in: %s', (name, from, to, way) => {
  // The name of a case also sets it up: "opening" puts 50 into D1 and "table" makes a table of the
  // records. Rewording a name can change what is tested.
  const opening = name.includes('opening') ? 50 : 0
  const { book, sheet } = bookOf([
    ['In', 'Balance', null, opening],
    [100, opening ? '=$D$1+A2' : '=A2'],
    [20, '=B2+A3'],
    [3, '=B3+A4'],
    [7, '=B4+A5'],
  ])
  const { ctl, cmd, select } = screenOf(book)
  if (name.includes('table')) createTable(book, sheet, parseRange('A1:B5')!, true, 'blue')
  select(from)
  pressCopy(ctl, way)
  select(to)
  cmd.insert('rows')
  // The copy or cut was made before this insertion, so its source may have moved: row 4, cut and
  // put in at row 2, stands in row 5 when it is pasted.
  select(to)
  cmd.pasteData(ctl.state.clip!.text, '')
  const counted = [1, 2, 3, 4, 5].flatMap(r => {
    const amount = sheet.cell(r, 0)?.v
    // Skips the row that a cut has emptied.
    return amount === undefined ? [] : [[Number(amount), ctl.calc.value(sheet, r, 1)]]
  })
  // Runs along while the expected rows are mapped from top to bottom. With 3 put before 100, 20
  // and 7 and an opening of 50, the balances are 53, 153, 173 and 180.
  let sum = opening
  expect(counted).toEqual(counted.map(([amount]) => [amount, (sum += Number(amount))]))
})

test.each([
  ['a copy over a record', 'A3:B3', 'A6:B6', 'copy'],
  ['a copied formula over another', 'B3', 'B6', 'copy'],
  ['a copy over the last record', 'A3:B3', 'A9:B9', 'copy'],
  ['a copy as a new last record', 'A3:B3', 'A10:B10', 'copy'],
  ['a cut record over another', 'A7:B7', 'A6:B6', 'cut'],
  ['a cut record over the last one', 'A4:B4', 'A9:B9', 'cut'],
] as const)(
  'what names a balance elsewhere still names its record after pasting %s',
  (_name, from, to, way) => {
    // Eight records in rows 2 to 9: the first balance is =A2, the next =B2+A3, then =B3+A4.
    const record = (_: unknown, i: number) => [100, i ? `=B${i + 1}+A${i + 2}` : '=A2']
    const { book } = bookOf([['In', 'Balance'], ...Array.from({ length: 8 }, record)])
    const elsewhere = book.sheet(book.addSheet('Months'))!
    // These name the balances of rows 5, 8 and 9. The pastes go to rows 6, 9 and 10, right below
    // or onto a named one, where a reference could wrongly move along.
    put(book, elsewhere, [['=Sheet1!B5', '=Sheet1!B8', '=Sheet1!B9']])
    const before = typedIn(elsewhere)
    const { ctl, cmd, select } = screenOf(book)
    select(from)
    pressCopy(ctl, way)
    select(to)
    cmd.pasteData(ctl.state.clip!.text, '')
    expect(typedIn(elsewhere)).toEqual(before)
  },
)

test('a mended formula of a balance is pasted over others as it was copied', () => {
  const record = (_: unknown, i: number) => [100, i ? `=B${i + 1}+A${i + 2}` : '=A2']
  const { book, sheet } = bookOf([['In', 'Balance'], ...Array.from({ length: 8 }, record)])
  const { ctl, cmd, select } = screenOf(book)
  // B3 now differs from its neighbours, so a paste that merely continued the column's usual
  // formula would show.
  book.setCell(sheet, 2, 1, { f: '=ROUND(B2+A3,2)' })
  select('B3')
  pressCopy(ctl, 'copy')
  select('B7')
  cmd.pasteData(ctl.state.clip!.text, '')
  // Four rows further down, B2 and A3 become B6 and A7, and the rounding stays around them.
  expect(typedIn(sheet)[6][1]).toBe('=ROUND(B6+A7,2)')
})

test('the last record of a month that is cut and put at the end of the next one is in its closing balance alone', () => {
  // The opening goes in front of the first amount: none for the first month, and =Sheet1!B4+A2 for
  // the next one, which starts from the first month's closing balance.
  const month = (opening: string) => [
    ['In', 'Balance'],
    [100, `=${opening}A2`],
    [20, '=B2+A3'],
    [3, '=B3+A4'],
  ]
  const { book } = bookOf(month(''))
  const next = book.sheet(book.addSheet('Next'))!
  put(book, next, month('Sheet1!B4+'))
  const year = book.sheet(book.addSheet('Year'))!
  put(book, year, [['=Sheet1!B4', '=Next!B4']])
  const { ctl, cmd, select } = screenOf(book)
  const before = typedIn(next)
  const closing = () => [0, 1].map(c => ctl.calc.value(year, 0, c))
  // 100 + 20 + 3 is 123, and the next month adds the same amounts to it: 246.
  expect(closing()).toEqual([123, 246])
  select('4:4')
  pressCopy(ctl, 'cut')
  ctl.showSheet(next.id)
  select('5:5')
  cmd.pasteData(ctl.state.clip!.text, '')
  // The 3 leaves the first month, which closes at 120, and is added in the next: 120 + 100 + 20 +
  // 3 + 3 is 246 again. Counted in both or in neither, it would change the second figure.
  expect(closing()).toEqual([120, 246])
  expect([1, 2, 3, 4].map(r => ctl.calc.value(next, r, 1))).toEqual([220, 240, 243, 246])
  // A single undo has to restore both months and the sheet that reads them.
  cmd.undo()
  expect([closing(), typedIn(next)]).toEqual([[123, 246], before])
})

test('cut cells go whole, with a formula that counts what was added elsewhere meanwhile', () => {
  const { book, sheet } = bookOf([[5, '=A1*2', '=COUNTIF(Marks!B2:B3,">2")']])
  const marks = book.sheet(book.addSheet('Marks'))!
  put(book, marks, [
    ['Name', 'Mark'],
    ['Ann', 1],
    ['Bob', 3],
  ])
  const { ctl, cmd, select } = screenOf(book)
  select('A1:C1')
  pressCopy(ctl, 'cut')
  ctl.showSheet(marks.id)
  select('A4')
  // Text that differs from the clip, so it is pasted as coming from elsewhere and the cut stays
  // pending. It adds a third record, and the waiting COUNTIF must grow from B2:B3 to B2:B4.
  cmd.pasteData('Cid\t4', '')
  ctl.showSheet(sheet.id)
  select('A5')
  cmd.pasteData(ctl.state.clip!.text, '')
  // Nothing but the three pasted cells is left, so row 1 was emptied. =A1*2 reads its own block
  // and becomes =A5*2.
  expect(typedIn(sheet).flat().filter(Boolean)).toEqual([5, '=A5*2', '=COUNTIF(Marks!B2:B4,">2")'])
})

test('what was cut reads its own cells in its new place, also where something else was typed over one meanwhile', () => {
  const { book, sheet } = bookOf([[5, '=A1*2', '=E1'], [], [], [null, '=A1']])
  const { ctl, cmd, select } = screenOf(book)
  select('A1:C1')
  pressCopy(ctl, 'cut')
  // Set in the book directly, after the cut. The 7 is not part of what was cut, so it has to stay
  // in A1.
  book.setCell(sheet, 0, 0, { v: 7 })
  select('A3')
  cmd.pasteData(ctl.state.clip!.text, '')
  const [first, , third, last] = typedIn(sheet)
  // The block brings its 5 along and =A1*2 follows it to A3. =E1 reads outside the block and
  // stays, as does =A1 in B4, because A1 still has a value of its own.
  expect([first[0], third, last[1]]).toEqual([7, [5, '=A3*2', '=E1'], '=A1'])
})

test.each(['=B1*3', '=B1*2'])(
  'a cut formula goes to its new place, and another one that was typed over it stays: %s',
  typed => {
    const { book, sheet } = bookOf([[5, 7, '=A1*2']])
    // Both followers are there from the opening, and so before the cut and the typing that comes
    // after it.
    const { ctl, cmd, select } = screenOf(book, { onOpen: [followMoves, followCutBlocks] })
    select('C1')
    pressCopy(ctl, 'cut')
    ctl.editing.start(typed, 'enter')
    ctl.editing.commit('enter')
    select('A3')
    cmd.pasteData(ctl.state.clip!.text, '')
    // A1 is outside the cut, so the formula arrives in A3 still as =A1*2, and what was typed stays
    // in C1.
    expect(typedIn(sheet).flat().filter(Boolean)).toEqual([5, 7, typed, '=A1*2'])
  },
)

test('a cut total goes to its new place after all totals were typed anew, of which one has grown since', () => {
  const { book, sheet } = bookOf([[1, 2e12], ['=COUNTIF(B1:B1,">2")']])
  const marks = book.sheet(book.addSheet('Marks'))!
  put(book, marks, [
    ['A', 'B'],
    [1, 2],
    [3, 4],
  ])
  const { ctl, cmd, select } = screenOf(book, { onOpen: [followMoves, followCutBlocks] })
  select('A2')
  pressCopy(ctl, 'cut')
  // Covers the cut A2 and also B2. From here on A2 has two formulas to keep apart: the one typed
  // on the sheet and the one waiting in the clip.
  cmd.pasteData('=COUNTIF(Marks!B2:B3,">2")\t=SUM(B1:B1)', '')
  ctl.showSheet(marks.id)
  select('A4')
  // A third record below the list extends the typed total to B2:B4. The cut total counts B1:B1 on
  // its own sheet and must not take over that growth.
  cmd.pasteData('5\t6', '')
  ctl.showSheet(sheet.id)
  select('A5')
  cmd.pasteData(ctl.state.clip!.text, '')
  expect([1, 4].map(r => typedIn(sheet)[r][0])).toEqual([
    '=COUNTIF(Marks!B2:B4,">2")',
    '=COUNTIF(B1:B1,">2")',
  ])
})

test.each([
  ['2:2', '=A1*2', '=SUM(A1:A4)', 0],
  ['2:2', '=A1*2', '=SUM(A1:A3)', 1],
  ['1:1', '=A2*2', '=SUM(A2:A4)', 0],
])(
  'a cut formula is pasted as it was after rows came in at %s, with another one typed over it',
  (at, cut, typed, undone) => {
    const { book, sheet } = bookOf([[5, null, '=A1*2'], [6], [7]])
    const { ctl, cmd, select } = screenOf(book, { onOpen: [followMoves, followCutBlocks] })
    select('C1')
    pressCopy(ctl, 'cut')
    cmd.pasteData('=SUM(A1:A3)', '')
    select(at)
    cmd.insert('rows')
    // Takes back the insertion alone, so the typed sum is =SUM(A1:A3) again.
    if (undone) cmd.undo()
    select('E9')
    cmd.pasteData(ctl.state.clip!.text, '')
    // Rows put in at 1:1 push the typed formula from C1 to C2, and the waiting one has to shift as
    // well, from =A1*2 to =A2*2. Rows put in at 2:2 widen just the typed sum.
    expect([sheet.cell(at === '1:1' ? 1 : 0, 2)?.f, sheet.cell(8, 4)?.f]).toEqual([typed, cut])
  },
)

test("a table's total that was cut goes to its new place with the record that came in above it since", () => {
  const { book, sheet } = bookOf([
    ['Name', 'Price'],
    ['a', 1],
    ['b', 2],
    ['Total', '=SUBTOTAL(109,B2:B3)'],
  ])
  const range = parseRange('A1:B4')!
  sheet.tables.set('t', { name: 'T', range, style: 'green', header: true, totals: true, banded: true })
  const { ctl, cmd, select } = screenOf(book, { onOpen: [followMoves, followCutBlocks] })
  select('B4')
  pressCopy(ctl, 'cut')
  select('4:4')
  // The new row comes between the last record and the total, just behind B2:B3. The range must
  // take it in although it was not inserted within it.
  cmd.insert('rows')
  select('E1')
  cmd.pasteData(ctl.state.clip!.text, '')
  expect([sheet.cell(4, 1)?.f, sheet.cell(0, 4)?.f]).toEqual([undefined, '=SUBTOTAL(109,B2:B4)'])
})

test.each([
  [5, 7],
  ['=B1*2', '=B1*3'],
])('%s that was cut is pasted after %s was typed over it, and made bold, and that undone', (cut, typed) => {
  const { book, sheet } = bookOf([[cut, 1]])
  const { ctl, cmd, select } = screenOf(book, { onOpen: [followMoves, followCutBlocks] })
  select('A1')
  pressCopy(ctl, 'cut')
  cmd.pasteData(String(typed), '')
  // Ends the undo step of the paste, so that the undo below takes back the bold alone and the
  // typed value stays.
  book.undo.stopCapturing()
  book.styleCells(sheet, ctl.sel.range, { b: true })
  cmd.undo()
  select('A3')
  cmd.pasteData(ctl.state.clip!.text, '')
  expect([sheet.cell(0, 0)?.s?.b, typedIn(sheet)[0][0], typedIn(sheet)[2]?.[0]]).toEqual([
    undefined,
    typed,
    cut,
  ])
})

test('cut cells go with the looks that they were given meanwhile, and none of them stays', () => {
  const { book, sheet } = bookOf([[5, '=A1*2', 'Ann']])
  const { ctl, cmd, select } = screenOf(book, { onOpen: [followMoves, followCutBlocks] })
  select('A1:C1')
  pressCopy(ctl, 'cut')
  book.styleCells(sheet, ctl.sel.range, { b: true })
  select('A3')
  cmd.pasteData(ctl.state.clip!.text, '')
  expect(typedIn(sheet).flat().filter(Boolean)).toEqual([5, '=A3*2', 'Ann'])
  // The bold was set after the cut and still arrives with all three cells, as the looks are those
  // at the time of pasting.
  expect([0, 1, 2].map(c => sheet.cell(2, c)?.s?.b)).toEqual([true, true, true])
})

test.each([
  ['given', {}, { b: true }],
  ['taken from', { b: true }, { b: undefined }],
])('totals follow a cut block when a look is %s an empty cell in it meanwhile', (_, before, after) => {
  const { book, sheet } = bookOf([[5, null, 7, null, null, '=SUM(A1:C1)']])
  const { ctl, cmd, select } = screenOf(book, { onOpen: [followMoves, followCutBlocks] })
  select('A1:C1')
  book.styleCells(sheet, ctl.sel.range, before)
  pressCopy(ctl, 'cut')
  // Reaches the empty B1 too, whose look is all it has. Such a change must not make the block
  // count as overwritten, or the total would stay at A1:C1.
  book.styleCells(sheet, ctl.sel.range, after)
  select('A3')
  cmd.pasteData(ctl.state.clip!.text, '')
  expect(sheet.cell(0, 5)?.f).toBe('=SUM(A3:C3)')
  // B1 is gone altogether rather than left as an empty cell with a look, and B3 has the look as it
  // was last.
  expect([sheet.cell(0, 1), sheet.cell(2, 1)?.s?.b]).toEqual([undefined, after.b])
})

test.each([undefined, 'data:image/png;base64,Mg=='])(
  'a cut picture is pasted after its cell was emptied or got another one',
  later => {
    const { book, sheet } = bookOf([[null]])
    const { ctl, cmd, select } = screenOf(book, { onOpen: [followMoves, followCutBlocks] })
    const pic = 'data:image/png;base64,MQ=='
    book.setCell(sheet, 0, 0, { s: { ha: 'center' }, pic })
    select('A1')
    pressCopy(ctl, 'cut')
    // Changes the picture alone and keeps the alignment. Without a later picture, the cell still
    // exists with its look.
    book.setCell(sheet, 0, 0, { s: { ha: 'center' }, pic: later })
    select('A3')
    cmd.pasteData(ctl.state.clip!.text, '')
    // A1 keeps what it was given after the cut, and A3 gets the picture that was cut.
    expect([sheet.cell(0, 0)?.pic, sheet.cell(2, 0)?.pic]).toEqual([later, pic])
  },
)

test.each([
  ['the last one before the first', 'D:D', 'B:B', '=SUM(B2:E2)', 321],
  ['the first one behind the last', 'B:B', 'E:E', '=SUM(B2:E2)', 321],
  ['one between them before the first', 'C:C', 'B:B', '=SUM(B2:E2)', 321],
  ['one that goes elsewhere', 'C:C', 'I:I', '=SUM(B2:D2)', 301],
])('a sum goes on with its columns when they change places: %s', (_name, cut, at, formula, sum) => {
  const { book, sheet } = bookOf([
    ['Name', 'Test 1', 'Test 2', 'Test 3', 'Sum'],
    ['Ann', 1, 20, 300, '=SUM(B2:D2)'],
  ])
  const { ctl, cmd, select } = screenOf(book)
  select(cut)
  pressCopy(ctl, 'cut')
  select(at)
  cmd.insert('cols')
  cmd.pasteData(ctl.state.clip!.text, '')
  // A column put in before the sum pushes it from E to F, so its formula is looked for in both.
  const [c] = [4, 5].filter(each => sheet.cell(1, each)?.f)
  expect([sheet.cell(1, c)?.f, ctl.calc.value(sheet, 1, c)]).toEqual([formula, sum])
  cmd.undo()
  // The paste and the insertion are two steps.
  cmd.undo()
  expect(sheet.cell(1, 4)?.f).toBe('=SUM(B2:D2)')
})

test('a cut formula goes with a name that is called otherwise by then', () => {
  const { book, sheet } = bookOf([[5, 7, '=A1*Rate']])
  const names = (name: string) => ({ [nameKey(name)]: { name, ref: 'Sheet1!$B$1' } })
  setNames(book, names('Rate'))
  const { ctl, cmd, select } = screenOf(book, { onOpen: [followMoves, followCutBlocks] })
  select('C1')
  pressCopy(ctl, 'cut')
  // The rename comes while the formula waits in the clip, and it must reach that one too: a
  // leftover Rate would name nothing.
  renameName(book, nameKey('Rate'), 'Tax', names('Tax'))
  select('A3')
  cmd.pasteData(ctl.state.clip!.text, '')
  expect(typedIn(sheet).flat().filter(Boolean)).toEqual([5, 7, '=A1*Tax'])
})

test('cut cells go as an undo has left them', () => {
  const { book, sheet } = bookOf([['Ann', 44]])
  const { ctl, cmd, select } = screenOf(book, { onOpen: [followMoves, followCutBlocks] })
  select('B1')
  cmd.pasteData('99', '')
  select('A1:B1')
  pressCopy(ctl, 'cut')
  // Takes back the 99 that was pasted before the cut, so B1 has 44 again. The clip's text was made
  // with 99 in it, yet the paste has to bring 44.
  cmd.undo()
  select('A3')
  cmd.pasteData(ctl.state.clip!.text, '')
  expect(typedIn(sheet).flat().filter(Boolean)).toEqual(['Ann', 44])
})

/** Selects the areas, the last one with the active cell. */
function selectAreas({ ctl }: { ctl: SheetController }, text: string) {
  const areas = text.split(',').map(area => parseRange(area)!)
  // Unlike copy in open, which makes the first area the active one, this takes the last.
  const range = areas.pop()!
  const first = { r: range.top, c: range.left }
  ctl.select({ active: first, anchor: first, range, areas })
}

test('what was copied goes into every selected area, in one step', () => {
  const screen = open()
  const { ctl, cmd, copy, pasted, told } = screen
  const pasteInto = (areas: string) => {
    selectAreas(screen, areas)
    cmd.pasteData(ctl.state.clip!.text, ctl.state.clip!.html)
    return rangesOf(ctl.sel).map(rangeName).join()
  }
  copy('B5')
  // One copied cell fills an area of any size, here both cells of E1:E2. The active area E5 is
  // named first.
  expect(pasteInto('E1:E2,E4,E5')).toBe('E5,E1:E2,E4')
  expect(pasted()).toEqual([[5], [5], [5], [5]])
  // One undo empties all three areas, and one redo fills them again.
  cmd.undo()
  expect(pasted()).toEqual([])
  cmd.redo()
  expect(pasted()).toEqual([[5], [5], [5], [5]])
  cmd.undo()
  copy('A1:B2')
  // The two-by-two block fits E4:F5 as it is, and a single selected cell grows to the size of the
  // block, E1 to E1:F2.
  expect(pasteInto('E1,E4:F5')).toBe('E4:F5,E1:F2')
  expect(pasted()).toEqual([
    ['name 1', 1],
    ['name 2', 2],
    ['name 1', 1],
    ['name 2', 2],
  ])
  cmd.undo()
  expect(told).toEqual([])
})

test('rows that a filter hides between and in the areas keep what they have', () => {
  const { book, sheet } = bookOf([
    ['kind', 'amount'],
    ...['a', 'b', 'a', 'b', 'a'].map((kind, i) => [kind, i]),
  ])
  const screen = screenOf(book)
  const { ctl, cmd } = screen
  book.setSheet(sheet.id, { filter: { range: parseRange('A1:B6')!, criteria: { 0: ['a'] } } })
  screen.select('A1')
  pressCopy(ctl, 'copy')
  // The filter shows rows 2, 4 and 6. B3 is a hidden area by itself, and B5 is the hidden part of
  // B5:B6.
  selectAreas(screen, 'B3,B5:B6,B2')
  cmd.pasteData(ctl.state.clip!.text, ctl.state.clip!.html)
  // B2 and B6 are written. B3 and B5 keep 1 and 3 as they are hidden, and B4 keeps 2 as it was not
  // selected.
  expect(typedIn(sheet).map(row => row[1])).toEqual(['amount', 'kind', 1, 2, 3, 'kind'])
})

test.each([
  ['does not fit one of them', 'A1:A2', 'copy', 'E1:E3,E5'],
  ['would be written over itself', 'A1:A2', 'copy', 'E1,E2'],
  ['was cut', 'A1', 'cut', 'E1,E3'],
])('several areas stay as they are when the block %s', (_why, block, type, areas) => {
  const screen = open()
  const { ctl, cmd, copy, pasted, told } = screen
  copy(block, type)
  selectAreas(screen, areas)
  cmd.pasteData(ctl.state.clip!.text, ctl.state.clip!.html)
  // Two rows do not go evenly into the three of E1:E3, blocks at E1 and E2 would share row 2, and
  // a cut has one destination. Each time one message comes and not even the fitting area is
  // written.
  expect([pasted(), told.length]).toEqual([[], 1])
})
