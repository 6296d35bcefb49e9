/*
 * Builds small workbooks, drives them through the commands, dialogs and key handling of a test
 * screen, and checks cells, table ranges, filters, results and notices afterwards. `sales`, `shop`
 * and `noted` prepare a workbook with one table and return it with the screen's helpers; a test
 * then acts and reads the state anew. Dialogs are answered from the screen's `answers`, so an
 * answer has to be in place before its command asks. Rows and columns passed to `cell` and `value`
 * count from 0, while addresses such as `A1:D5` count from 1. Many tests end with undo, which
 * shows how much one user action takes back.
 */
import { expect, test, vi } from 'vitest'
import { moveActive } from '../commands'
import { parseRange, rangeName } from '../model/address'
import { bookToData } from '../model/bookData'
import { copyRange } from '../model/clipboard'
import { createTable, setTotals } from '../model/lists/tableEdits'
import { namesOf } from '../model/names'
import { addSheetCopy } from '../model/sheetCopy'
import { finish, nextTurn } from '../model/slices'
import { shownText } from '../model/text/cellText'
import { bookOf, CALC, put, type Typed } from '../testing/books'
import { screenOf } from '../testing/screen'
import { typist } from '../testing/typist'
import { RecordCursor } from '../tools/dataForm/records'
import { defineName } from '../tools/names/defineName'
import {
  afterClick,
  chosenTexts,
  distinctTexts,
  monthStrip,
  setCriteria,
  slicedCells,
  textsBetween,
  textsByMonth,
} from '../tools/tables/slicing'

// The functions used last are remembered there.
vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => undefined })

/**
 * The sums 10, 20, 30 and 40 add up to the 100 that many tests expect. Two records have a formula
 * under `Twice`, one with the table's name and one without it, and one record has no city, which
 * gives the filter tests an empty text to offer.
 */
const SALES: Typed[][] = [
  ['City', 'Day', 'Sum', 'Twice'],
  ['x10', '=DATE(2025,11,3)', 10, '=[@Sum]*2'],
  ['x2', '=DATE(2026,1,5)', 20, '=Table1[@Sum]*2'],
  [null, '=DATE(2026,1,9)', 30],
  ['x2', '=DATE(2026,3,1)', 40],
]

/**
 * The table is made through its dialog, over A1:D5, so what the command itself sets up, such as
 * the table's filter, is there when a test begins.
 */
async function sales() {
  const { book, sheet } = bookOf(SALES)
  const screen = screenOf(book)
  const answering = async (answer: Record<string, string>, command: () => void) => {
    // Replaces whatever answer still stands first, so one that a refused command did not use
    // cannot reach the next dialog. The turn awaited after the command lets it go on once it has
    // its answer.
    screen.answers.splice(0, 1, answer)
    command()
    await nextTurn()
  }
  await answering({ range: 'A1:D5', header: 'yes', style: 'blue' }, screen.cmd.ins.table)
  // A function and not a value: edits put a new record into the map, so a table that was kept from
  // before would show an old range or name.
  const table = () => [...sheet.tables.values()][0]
  const { calc } = screen.ctl
  return { ...screen, book, sheet, calc, answering, table, hidden: () => [...screen.ctl.filteredOf()] }
}

test('no table is made in or over another, and table commands need one', async () => {
  const { cmd, sheet, told, select, answering } = await sales()
  // The first try is made while the selection is still in the table, though G1:H3 itself is free.
  // The second is made from F1, outside, but D4:F9 shares D4:D5 with the table. Both get the same
  // notice, and at F1 the totals command finds no table to work on.
  await answering({ range: 'G1:H3', header: 'yes', style: 'blue' }, cmd.ins.table)
  select('F1')
  await answering({ range: 'D4:F9', header: 'yes', style: 'blue' }, cmd.ins.table)
  cmd.ins.tableTotals()
  expect(told).toEqual(['جدول موجود', 'جدول موجود', 'لا يوجد جدول'])
  expect(sheet.tables.size).toBe(1)
})

test.each([
  ['an Arabic name', ' مبيعات ', 'مبيعات', false],
  ['its own name in other letters', 'TABLE1', 'TABLE1', false],
  ['no name with a blank', 'my sales', 'Table1', false],
  ['not the name of another table', 'table2', 'Table1', true],
  ['not a defined name', 'RATE', 'Table1', true],
  ['not an address', 'Q1', 'Table1', true],
])('a table takes %s', async (_case, typed, name, isTold) => {
  const { cmd, book, sheet, calc, told, table, answering } = await sales()
  // The name is stored in lower case with the sheet's id, as one that belongs to this sheet alone.
  // `RATE` has to be refused all the same, whatever its letters look like.
  book.setProp('names', { [`rate@${sheet.id}`]: { ref: '=1', scope: sheet.id } })
  sheet.tables.set('other', { ...table(), name: 'Table2', range: parseRange('H1:H2')! })
  await answering({ name: typed }, cmd.ins.tableRename)
  expect([table().name, calc.value(sheet, 2, 3), told.length > 0]).toEqual([name, 40, isTold])
})

test("a table's name leads to its rows, and no defined name takes it", async () => {
  const { cmd, ctl, book, told, select, answering } = await sales()
  select('F1')
  await answering({ name: 'TABLE1', scope: '', comment: '', ref: '' }, () => void defineName(ctl))
  expect([told, namesOf(book)]).toEqual([['اسم مستخدم'], {}])
  // Going to the table's name selects its records without the titles, hence A2 and not A1 as the
  // first cell.
  expect([cmd.goToText('table1'), rangeName(ctl.sel.range)]).toEqual([true, 'A2:D5'])
})

test('a name that becomes another one takes its formulas along, where they mean it', async () => {
  const { ctl, book, sheet, calc, answering } = await sales()
  // Two names `rate` stand side by side: 2 for the whole workbook and 5 for the first sheet.
  // `more` reads the workbook's one, so it is 2 * 10 = 20.
  book.setProp('names', {
    rate: { ref: '=2' },
    more: { ref: '=rate*10' },
    [`rate@${sheet.id}`]: { ref: '=5', scope: sheet.id },
  })
  const other = book.sheet(book.addSheet('Other'))!
  put(book, sheet, [['=rate', '=Other!rate']], 8)
  // The first formula gives 2 + 20 = 22. In the second, `rate` is a variable of LET, and in the
  // third it is mere text, so a rename must pass both by.
  put(book, other, [['=RATE+more', '=LET(rate,1,rate)', '="rate"']])
  const edited = { ref: '=2', key: 'rate', name: 'rate' }
  await answering({ name: 'tax', scope: '', comment: '', ref: '=2' }, () => void defineName(ctl, edited))
  expect([0, 1, 2].map(c => other.cell(0, c)?.f)).toEqual(['=tax+more', '=LET(rate,1,rate)', '="rate"'])
  // On the first sheet `=rate` still means the sheet's own 5, while `=Other!rate` reaches the
  // renamed workbook name and stays 2. The sum is 22 as before.
  expect([calc.value(sheet, 8, 0), calc.value(sheet, 8, 1), calc.value(other, 0, 0)]).toEqual([5, 2, 22])
  // A single undo has to bring back the old name and the text of the formulas together; otherwise
  // `=RATE+more` would stand there without its name.
  ctl.cmd.undo()
  expect([other.cell(0, 0)?.f, calc.value(other, 0, 0), namesOf(book).tax]).toEqual([
    '=RATE+more',
    22,
    undefined,
  ])
})

test('formulas find a table again whose sheet was deleted and is back', async () => {
  const { cmd, book, sheet, calc } = await sales()
  const other = book.sheet(book.addSheet('Other'))!
  put(book, other, [['=SUM(Table1[Sum])']])
  expect(calc.value(other, 0, 0)).toBe(100)
  // Closes the undo step, so that the undo below takes back the removal of the sheet and not the
  // formula written just before it.
  book.undo.stopCapturing()
  book.removeSheet(sheet.id)
  // With its sheet the table is gone too, so its name is unknown. The cached 100 must not survive
  // that, and the later undo must make the formula count again.
  expect(calc.value(other, 0, 0)).toMatchObject({ message: '#NAME?' })
  cmd.undo()
  expect(calc.value(other, 0, 0)).toBe(100)
})

test('the copy of a sheet counts with its own cells and names', async () => {
  const { book, sheet, calc } = await sales()
  // Row 9 lies apart from the table, so the formula does not become part of it. With F1 = 2 it
  // gives 100 * 2 = 200.
  put(book, sheet, [['=SUM(Table1[Sum])*rate']], 8)
  book.setProp('names', { [`rate@${sheet.id}`]: { ref: '=Sheet1!$F$1', scope: sheet.id } })
  put(book, sheet, [[2]], 0, 5)
  const id = addSheetCopy(book, sheet, 'Copy', 1)
  const copy = book.sheet(id)!
  const results = () => [calc.value(copy, 8, 0), calc.value(copy, 1, 3), calc.value(copy, 2, 3)]
  expect(results()).toEqual([200, 20, 40])
  put(book, copy, [[110]], 1, 2)
  put(book, copy, [[3]], 0, 5)
  // The copy now sums 110 + 20 + 30 + 40 = 200 and multiplies by its own F1, 3, which makes 600.
  // Its first record doubles 110 to 220. The 200 and 20 of the original show that nothing on the
  // copy reads or changes the first sheet.
  expect(results()).toEqual([600, 220, 40])
  expect([calc.value(sheet, 8, 0), calc.value(sheet, 1, 3)]).toEqual([200, 20])
})

type Screen = Awaited<ReturnType<typeof sales>>

/**
 * Enters text as a user does, through the editor, so that what a commit sets off happens too;
 * `put` writes the cells directly. The direction `none` commits without moving on.
 */
const type = ({ ctl, select }: Screen, cell: string, text: string) => {
  select(cell)
  ctl.editing.start(text, 'enter')
  ctl.editing.commit('none')
}

/**
 * Sets the clip itself and then pastes the same text that the clip holds. `to` may name another
 * sheet, since `goToText` also shows it; the default is a cut, which takes references along,
 * unlike a copy.
 */
const move = (screen: Screen, from: string, to: string, cut = true) => {
  const { ctl, cmd, sheet, calc } = screen
  ctl.set({ clip: copyRange(sheet, calc, parseRange(from)!, cut) })
  cmd.goToText(to)
  cmd.pasteData(ctl.state.clip!.text, '')
}

// `select` returns nothing, so `??` goes on to the command and hands its result to the `await`
// below. A formula by title stays one as long as the table lives: a cleared title gets a default
// one, and a title typed twice leaves the first column its name. Once the title row is deleted
// there is no table, and the formula turns into the plain cells C1:C4, which still add up to 100.
test.each<[string, string, (screen: Screen) => unknown]>([
  ['the titles go', '=SUM(Sheet1!$C$1:$C$4)', ({ cmd, select }) => select('A1') ?? cmd.remove('rows')],
  ['the totals go', '=SUM(Table1[Sum])', ({ cmd, select }) => select('A6') ?? cmd.remove('rows')],
  ['a title changes', '=SUM(Table1[Amount])', screen => type(screen, 'C1', 'Amount')],
  ['a title is cleared', '=SUM(Table1[العمود3])', ({ cmd, select }) => select('C1') ?? cmd.clear('contents')],
  ['another column gets its title', '=SUM(Table1[Sum])', screen => type(screen, 'D1', 'Sum')],
  ['a new column gets its title', '=SUM(Table1[Sum])', screen => type(screen, 'E1', 'Sum')],
  ['another column goes', '=SUM(Table1[Sum])', ({ cmd, select }) => select('B1') ?? cmd.remove('cols')],
  ['it is cut and pasted', '=SUM(Table1[Sum])', screen => move(screen, 'A1:D6', 'H3')],
  ['whole columns of it are', '=SUM(Table1[Sum])', screen => move(screen, 'A1:D9', 'H1')],
  [
    'cells come above it',
    '=SUM(Table1[Sum])',
    ({ cmd, select }) => select('A1:D1') ?? cmd.insert('cellsDown'),
  ],
  [
    'half of it would be moved',
    '=SUM(Table1[Sum])',
    ({ cmd, select }) => select('A3') ?? cmd.remove('cellsUp'),
  ],
  [
    'cells of it would be merged',
    '=SUM(Table1[Sum])',
    ({ cmd, select }) => select('B1:C1') ?? cmd.merge('merge'),
  ],
])('formulas mean the same cells of a table when %s', async (_case, formula, act) => {
  const screen = await sales()
  const { cmd, book, sheet, calc } = screen
  cmd.ins.tableTotals()
  cmd.addSheet()
  const other = cmd.sheet
  put(book, other, [['=SUM(Table1[Sum])']])
  // Adding a sheet has shown it, so the first one is brought back before the case acts on its
  // selection.
  cmd.goToText('Sheet1!A1')
  const before = bookToData(book)
  const steps = book.undo.undoStack.length
  await act(screen)
  expect([other.cell(0, 0)?.f, calc.value(other, 0, 0)]).toEqual([formula, 100])
  // A command that was refused, such as merging cells of the table, adds no undo step. An undo
  // here would then take back the preparation instead.
  if (book.undo.undoStack.length === steps) return
  cmd.undo()
  // Cells and tables alone are compared, for those are what the formulas depend on.
  expect(bookToData(book).sheets.map(({ cells, tables }) => [cells, tables])).toEqual(
    before.sheets.map(({ cells, tables }) => [cells, tables]),
  )
  expect(sheet.tables.size).toBe(1)
})

// A formula by title has a meaning only in a row of its table. Pasted elsewhere it must name
// cells: the copied ones where the row came along (`$D5`), the old ones where it did not
// (`Sheet1!$C2`). `[Sum]` without a table name gets one, `Table1[Sum]`. Pasted right under the
// last record, the row joins the table and keeps its titles.
test.each<[string, string, string, boolean, string, string[]]>([
  [
    'whole rows go to another sheet',
    'A1:E3',
    'Other!B4',
    false,
    'E5:F6',
    ['=$D5*2', '=$D5/SUM(Table1[Sum])', '=$D6*2', '=$D6/SUM(Table1[Sum])'],
  ],
  ['the results go alone', 'D2:D3', 'Other!A1', false, 'A1:A2', ['=Sheet1!$C2*2', '=Sheet1!$C3*2']],
  ['they are cut', 'D2:D3', 'Other!A1', true, 'A1:A2', ['=Sheet1!$C2*2', '=Sheet1!$C3*2']],
  ['they go below, apart from it', 'C2:D3', 'Sheet1!C9', false, 'D9:D10', ['=$C9*2', '=$C10*2']],
  ['they join the table', 'A2:D2', 'Sheet1!A6', false, 'D6', ['=[@Sum]*2']],
])('formulas by titles go on calculating when %s', async (_case, from, to, cut, written, formulas) => {
  const screen = await sales()
  const { cmd, book, sheet, calc } = screen
  put(book, sheet, [['Part'], ['=[@Sum]/SUM([Sum])'], ['=[@Sum]/SUM([Sum])']], 0, 4)
  sheet.tables.forEach((table, id) => void sheet.tables.set(id, { ...table, range: parseRange('A1:E5')! }))
  const before = calc.value(sheet, 1, 3)
  book.addSheet('Other', 1)
  cmd.goToText('Sheet1!A1')
  move(screen, from, to, cut)
  const on = to.startsWith('Other') ? book.sheetByName('Other')! : sheet
  const { top, left, bottom, right } = parseRange(written)!
  const found: unknown[] = []
  for (let r = top; r <= bottom; r++) for (let c = left; c <= right; c++) found.push(on.cell(r, c)?.f)
  // `before` is the first record's 10 * 2 = 20. The first written cell has to give the same in
  // each case, whichever way its formula is now spelled.
  expect([found, calc.value(on, top, left)]).toEqual([formulas, before])
  cmd.undo()
  expect([on.cell(top, left), sheet.cell(1, 3)?.f]).toEqual([undefined, '=[@Sum]*2'])
})

test('formulas by titles that are filled down past their table go on with the cells of each row', async () => {
  const { cmd, book, sheet, calc, select } = await sales()
  // Puts numbers in C7 and C8 but leaves C6 empty, so the filled formulas have rows to read below
  // the table.
  put(book, sheet, [[50], [60]], 6, 2)
  select('D2:D8')
  cmd.fill('down')
  // D6 follows the last record directly and keeps the form by title. D7 and D8 lie beyond and name
  // column C with their own row, so D8 gives 60 * 2 = 120.
  expect([5, 6, 7].map(r => sheet.cell(r, 3)?.f)).toEqual(['=[@Sum]*2', '=$C7*2', '=$C8*2'])
  expect(calc.value(sheet, 7, 3)).toBe(120)
  cmd.undo()
  expect(sheet.cell(7, 3)).toBeUndefined()
})

test('formulas that name a deleted column or table say so, and undo brings them back', async () => {
  const { cmd, book, sheet, select } = await sales()
  cmd.addSheet()
  const other = cmd.sheet
  put(book, other, [['=SUM(Table1[[Sum]:[Twice]])', '=ROWS(Table1)']])
  cmd.goToText('Sheet1!A1')
  const formulas = () => [other.cell(0, 0)?.f, other.cell(0, 1)?.f]
  select('C:C')
  cmd.remove('cols')
  // With column C gone, the old column D is now the third one, so its formula is read at column
  // index 2. The range from `Sum` to `Twice` has lost one end and is an error as a whole, while
  // the table itself is still there to be counted.
  expect([...formulas(), sheet.cell(1, 2)?.f]).toEqual(['=SUM(#REF!)', '=ROWS(Table1)', '=#REF!*2'])
  // These are the three columns that are left, so the table goes with them and `ROWS` has nothing
  // to name. Two removals make two steps, hence two undos.
  select('A:C')
  cmd.remove('cols')
  expect(formulas()).toEqual(['=SUM(#REF!)', '=ROWS(#REF!)'])
  cmd.undo()
  cmd.undo()
  expect([...formulas(), sheet.cell(1, 3)?.f]).toEqual([
    '=SUM(Table1[[Sum]:[Twice]])',
    '=ROWS(Table1)',
    '=[@Sum]*2',
  ])
})

test('Convert to Range leaves every result as it was, and is one step', async () => {
  const { cmd, book, sheet, calc } = await sales()
  const formulas = [
    '=SUM(Table1[Sum])',
    '=ROWS(table1)',
    '=LET(Table1,5,Table1)',
    '="Table1[Sum]"',
    '=SUM(all)',
  ]
  put(book, sheet, [formulas], 8)
  book.setProp('names', { all: { ref: '=Table1[Sum]' } })
  book.setSheet(sheet.id, {
    cond: [{ id: 'a', kind: 'formula', range: parseRange('A2:A5')!, a: '=[@Sum]>15' }],
  })
  cmd.addSheet()
  const other = cmd.sheet
  put(book, other, [['=Table1[[#Headers],[Sum]]']])
  cmd.goToText('Sheet1!A1')
  const results = () => [
    ...formulas.map((_, c) => calc.value(sheet, 8, c)),
    calc.value(sheet, 2, 3),
    calc.value(other, 0, 0),
  ]
  // In order: the sum, the four records, the LET variable 5, the quoted text, the sum through the
  // name `all`, 20 * 2, and the title read from another sheet. The third and fourth only look like
  // the table's name and must stay untouched.
  const expected = [100, 4, 5, 'Table1[Sum]', 100, 40, 'Sum']
  expect(results()).toEqual(expected)

  cmd.ins.tableRemove()
  expect(results()).toEqual(expected)
  expect([sheet.cell(1, 3)?.f, sheet.field('cond')?.[0].a]).toEqual(['=$C2*2', '=$C2>15'])
  expect([sheet.tables.size, sheet.field('filter')]).toEqual([0, undefined])
  // Formulas, the name's reference, the rule, the table and its filter were changed in different
  // places, yet a single undo has to bring them back.
  cmd.undo()
  expect([sheet.tables.size, sheet.cell(1, 3)?.f, book.prop('names')?.all.ref]).toEqual([
    1,
    '=[@Sum]*2',
    '=Table1[Sum]',
  ])
})

test('picks combine, follow the shown dates and never hide the totals', async () => {
  const { cmd, book, sheet, calc, table, hidden } = await sales()
  cmd.ins.tableTotals()
  expect(sheet.cell(5, 1)).toBeUndefined() // dates have no sum
  cmd.toggleFilter()
  cmd.toggleFilter() // now over the totals row too
  // Texts are in natural order, with 2 before 10 and the empty one first. The label of the totals
  // row is not offered.
  expect(finish(distinctTexts(sheet, calc, slicedCells(table(), 0))).texts).toEqual(['', 'x2', 'x10'])
  const months = finish(textsByMonth(sheet, calc, slicedCells(table(), 1)))
  const strip = monthStrip(months)
  // The records are from November, January and March. The strip also has December and February in
  // between, so months without a record can still be crossed by a range.
  expect(strip.map(month => month % 12)).toEqual([10, 11, 0, 1, 2])
  // The ends are given backwards, from January to November. They mean the same span, which leaves
  // out the March record alone.
  setCriteria(book, sheet, table(), 1, textsBetween(months, strip[2], strip[0]))
  expect(hidden()).toEqual([4])
  // The second pick hides `x10` and keeps the March record hidden. What is left in sight is 20 +
  // 30, which is why the totals row, itself in view, shows 50.
  setCriteria(book, sheet, table(), 0, ['x2', ''])
  expect([hidden(), calc.value(sheet, 5, 2)]).toEqual([[1, 4], 50])
})

test('a pick takes the place of a rule, and of a filter on another range', async () => {
  const { cmd, book, sheet, table } = await sales()
  cmd.setFilterRule(2, { kind: 'average' })
  setCriteria(book, sheet, table(), 2, ['10'])
  expect(sheet.field('filter')).toEqual({ range: table().range, criteria: { 2: ['10'] } })
  // Those criteria are for the same column number but another range, so `chosenTexts` must not
  // take them for picks of this table.
  cmd.setSheet({ filter: { range: parseRange('A20:C30')!, criteria: { 2: ['7'] } } })
  expect(chosenTexts(sheet, table(), 2)).toEqual([])
  setCriteria(book, sheet, table(), 0, [])
  expect(rangeName(sheet.field('filter')!.range)).toBe('A1:D5')
})

// A plain click chooses one text alone, or nothing if it was the only one chosen. With Ctrl the
// text is added or taken out, and the others stay.
test.each([
  [['a', 'b'], 'a', false, ['a']],
  [['a'], 'a', false, []],
  [[], 'a', true, ['a']],
  [['a', 'b'], 'a', true, ['b']],
])('with %j chosen, a click on %s (Ctrl: %s) chooses %j', (chosen, text, adds, expected) => {
  expect(afterClick(chosen, text, adds)).toEqual(expected)
})

test('the totals row is no record: it stays below a sort, and out of filters and charts', async () => {
  const { cmd, sheet, calc, select } = await sales()
  cmd.ins.tableTotals()
  const sums = () => [1, 2, 3, 4, 5].map(r => calc.value(sheet, r, 2))
  select('C2')
  await cmd.sort(true)
  // Four records in descending order, then the total of 100, which would have come first had it
  // been sorted with them.
  expect(sums()).toEqual([40, 30, 20, 10, 100])
  cmd.toggleFilter()
  cmd.toggleFilter()
  expect(rangeName(sheet.field('filter')!.range)).toBe('A1:D5')
  cmd.ins.chart('pie')
  select('C1:C6')
  cmd.ins.chart('pie')
  // From a single cell the chart takes the table without its totals. A range that the user has
  // selected is taken as it is, totals included.
  expect([...sheet.objects.values()].map(({ chart }) => chart?.range)).toEqual(['A1:D5', 'C1:C6'])
})

test.each(['table', 'filter'])('the titles of a %s of texts stay above a sort', async kind => {
  const { book, sheet } = bookOf([
    ['Name', 'City'],
    ['Zaid', 'Amman'],
    ['Huda', 'Giza'],
  ])
  const { cmd } = screenOf(book)
  // All cells are texts, so nothing in the cells tells titles from records. For a table the toggle
  // removes the filter and the table itself must vouch for its titles; in the other case the
  // toggle sets a filter, which does.
  if (kind === 'table') createTable(book, sheet, parseRange('A1:B3')!, true)
  // This takes a table's own filter away.
  cmd.toggleFilter()
  await cmd.sort(false)
  expect([0, 1, 2].map(r => sheet.cell(r, 0)?.v)).toEqual(['Name', 'Huda', 'Zaid'])
})

const SHOP: Typed[][] = [
  ['Item', 'Price', 'With tax', 'Stock'],
  ['pen', { v: 2, s: { fmt: '0.00' } }, '=B2*1.15', 9],
  ['ink', { v: 4, s: { fmt: '0.00' } }, '=B3*1.15', 3],
]

/**
 * Makes the table in the model, without a dialog, and gives its last column a rule and a
 * validation. Clearing the undo stack afterwards means that the first undo in a test meets the
 * test's own change.
 */
function shop() {
  const { book, sheet } = bookOf(SHOP)
  createTable(book, sheet, parseRange('A1:D3')!, true)
  book.setColWidth(sheet, [1], 80)
  const low = { id: 'low', kind: 'cell' as const, op: 'lt', a: '6', style: { fill: '#ff0000' } }
  book.setSheet(sheet.id, {
    cond: [{ ...low, range: parseRange('D2:D3')! }],
    validations: [{ range: parseRange('D2:D3')!, type: 'whole', op: 'ge', a: '0' }],
  })
  book.undo.clear()
  const screen = screenOf(book)
  const type = (at: string, text: string) => {
    screen.select(at)
    screen.ctl.editing.start(text, 'enter')
    screen.ctl.editing.commit('none')
  }
  const reach = () => rangeName([...sheet.tables.values()][0].range)
  return { ...screen, book, sheet, type, reach }
}

test('a row typed under a table has the formulas, formats and rules of its columns', () => {
  const { cmd, sheet, type, reach, ctl } = shop()
  type('B4', '10')
  // One number in B4 makes the table a row longer, gives the cell its `0.00` and fills the next
  // column: 10 * 1.15 = 11.5.
  expect([reach(), sheet.cell(3, 1)?.s?.fmt, ctl.calc.value(sheet, 3, 2)]).toEqual(['A1:D4', '0.00', 11.5])
  const ranges = () =>
    [...sheet.field('cond')!, ...sheet.field('validations')!].map(({ range }) => rangeName(range))
  expect(ranges()).toEqual(['D2:D4', 'D2:D4'])
  cmd.undo()
  expect([reach(), sheet.cell(3, 2), ranges()]).toEqual(['A1:D3', undefined, ['D2:D3', 'D2:D3']])
})

test('a row typed under a filtered table stays in sight until the filter is applied again', () => {
  const { sheet, book, type, ctl, told, select } = shop()
  const filter = sheet.field('filter')!
  // Keeps the filter's range and ticks the first item, so row index 2, the ink, is hidden.
  book.setSheet(sheet.id, { filter: { ...filter, criteria: { 0: [String(sheet.cell(1, 0)!.v)] } } })
  expect([[...ctl.filteredOf()], [...ctl.filtered]]).toEqual([[2], [2]])
  type('A4', 'new')
  // Row index 3 does not match the tick, yet it must not vanish under the user's hands, nor when
  // the selection moves on. Reapplying decides anew and hides it.
  expect([[...ctl.filtered], [...ctl.filteredOf()]]).toEqual([[2], [2]])
  select('B4')
  expect([...ctl.filtered]).toEqual([2])
  select('A5')
  expect([[...ctl.filtered], told]).toEqual([[2], []])
  ctl.cmd.data.reapply()
  expect([...ctl.filteredOf()]).toEqual([2, 3])
})

test.each([['A2'], ['A3']])('so has one inserted at %s', at => {
  const { cmd, sheet, select, reach } = shop()
  select(at)
  cmd.insert('rows')
  // The digit of the address is the row's number, so `A2` gives index 1. In that case the row
  // above holds the titles, and the format and formula have to come from the records instead.
  const r = Number(at[1]) - 1
  expect([reach(), sheet.cell(r, 1)?.s?.fmt, sheet.cell(r, 2)?.f]).toEqual([
    'A1:D4',
    '0.00',
    `=B${r + 1}*1.15`,
  ])
  expect(rangeName(sheet.field('cond')![0].range)).toBe('D2:D4')
})

// Plain shifting would miss the new record at both ends: an insert at row 2 would push `B2:B5` to
// `B3:B6`, and one at row 6 would leave it as it is. In both cases the range has to become
// `B2:B6`.
test.each([
  ['A2:B2', 'rows'],
  ['A2:B2', 'cellsDown'],
  ['A6:B6', 'cellsDown'],
] as const)('sums read the record for which %s was inserted as %s', (at, kind) => {
  const { book, sheet } = bookOf([['what', 'sum'], ...[1, 2, 3, 4].map(n => [`m${n}`, n])])
  createTable(book, sheet, parseRange('A1:B5')!, true)
  setTotals(book, sheet, CALC, [...sheet.tables.keys()][0], true)
  put(book, sheet, [['=SUM(B2:B5)']], 0, 3)
  const { cmd, select } = screenOf(book)
  select(at)
  cmd.insert(kind)
  expect(sheet.cell(0, 3)?.f).toBe('=SUM(B2:B6)')
})

test('a total typed under a table is no record of it, also where its label came first', () => {
  const { sheet, type, reach } = shop()
  type('B4', '=SUM(B2:B3)')
  type('A4', 'Total')
  expect([reach(), sheet.cell(3, 2)]).toEqual(['A1:D3', undefined])
  // Here the label comes first and the sum second. Whatever the label alone did to the row, once
  // the sum is in, the table must end at row 3 and C4 must hold no copied formula.
  const second = shop()
  second.type('A4', 'Total')
  second.select('B4')
  second.cmd.autoSum()
  second.ctl.editing.commit('none')
  expect([second.reach(), second.sheet.cell(3, 1)?.f, second.sheet.cell(3, 2)?.f]).toEqual([
    'A1:D3',
    '=SUM(B2:B3)',
    undefined,
  ])
})

test('under a filtered list a total is that of the rows in view', () => {
  const { cmd, ctl, select } = shop()
  // Reads the formula that AutoSum puts into the editor and cancels, so no cell changes between
  // two proposals.
  const proposed = (at: string) => {
    select(at)
    cmd.autoSum()
    const text = ctl.editing.edit?.text
    ctl.editing.cancel()
    return text
  }
  expect([proposed('D4'), proposed('D6')]).toEqual(['=SUM(D2:D3)', '=SUM(D2:D3)'])
  cmd.setFilterValues(0, ['ink'])
  // Function 9 of SUBTOTAL is a sum that leaves out filtered rows. It is proposed right under the
  // list and also one empty row further down.
  expect([proposed('D4'), proposed('D5')]).toEqual(['=SUBTOTAL(9,D2:D3)', '=SUBTOTAL(9,D2:D3)'])
})

test('the copy of a sheet has its own table, which grows', () => {
  const { book, sheet, cmd, ctl, type, select } = shop()
  put(book, sheet, [['=SUM(Table1[Stock])']], 0, 6)
  cmd.duplicateSheet(sheet.id)
  const copy = book.sheets()[1]
  cmd.goToText(`'${copy.name}'!A4`)
  type('D4', '100')
  expect([...copy.tables.values()].map(({ name, range }) => [name, rangeName(range)])).toEqual([
    ['Table2', 'A1:D4'],
  ])
  // The copy's formula names the copy's table, and its sum has the new record: 9 + 3 + 100 = 112.
  // The original still has 12.
  expect([copy.cell(0, 6)?.f, ctl.calc.value(copy, 0, 6), ctl.calc.value(sheet, 0, 6)]).toEqual([
    '=SUM(Table2[Stock])',
    112,
    12,
  ])
  select('A1')
})

test('Tab in the last cell of a table begins a record, which the totals count', async () => {
  const { ctl, cmd, sheet, calc, select, active, table } = await sales()
  const last = () => `D${table().range.bottom + 1}`
  select(last())
  moveActive(ctl, 'tab')
  // Tab moves to the row below, but the table does not grow yet: without totals a record begins
  // when something is typed.
  expect([active(), rangeName(table().range)]).toEqual(['A6', 'A1:D5'])
  select('A2')
  cmd.ins.tableTotals()
  const object = { kind: 'chart', anchor: { r: 0, c: 8 }, w: 9, h: 9 }
  sheet.objects.set('c', { ...object, chart: { type: 'column', range: 'C1:C5' } } as never)
  ctl.book.setCell(sheet, 0, 6, { f: '=MAX(C2:C5)' })
  select('D5')
  moveActive(ctl, 'tab')
  // With totals there is no free row under the last record, so one is inserted at once. A1:D6
  // becomes A1:D7, and the chart's range and the formula over C2:C5 take the new row in.
  expect([active(), rangeName(table().range)]).toEqual(['A6', 'A1:D7'])
  expect([sheet.objects.get('c')?.chart?.range, sheet.cell(0, 6)?.f]).toEqual(['C1:C6', '=MAX(C2:C6)'])
  for (const text of ['x3', '', '50']) {
    ctl.editing.start(text, 'enter')
    ctl.editing.commit('tab')
  }
  expect([sheet.cell(5, 2)?.v, calc.value(sheet, 6, 2)]).toEqual([50, 10 + 20 + 30 + 40 + 50])
  // Three undos reach back past the typed texts to the row that Tab inserted.
  cmd.undo()
  cmd.undo()
  cmd.undo()
  expect(rangeName(table().range)).toBe('A1:D6')
})

test('a record that Tab begins above the totals leaves the table beside it as it is', async () => {
  const { ctl, cmd, sheet, calc, select, active, table } = await sales()
  select('A2')
  cmd.ins.tableTotals()
  // The second table has a title, five records and a totals row, where `=ROWS(Other)` gives 5. It
  // shares sheet rows with the first table, so inserting a whole row would tear it apart.
  put(ctl.book, sheet, [...Array.from({ length: 6 }, (_, i) => [`r${i}`, i]), [null, '=ROWS(Other)']], 0, 5)
  sheet.tables.set('other', { ...table(), name: 'Other', range: parseRange('F1:G7')! })
  put(ctl.book, sheet, [['=C6*2']], 0, 8)
  select('D5')
  moveActive(ctl, 'tab')
  expect(active()).toBe('A6')
  for (const text of ['x3', '', '50']) {
    ctl.editing.start(text, 'enter')
    ctl.editing.commit('tab')
  }
  const seen = () => [
    ...[...sheet.tables.values()].map(({ range }) => rangeName(range)).sort(),
    calc.value(sheet, 0, 8),
    calc.value(sheet, 6, 6),
  ]
  // I1 reads the first table's total, which moved from C6 to C7. It follows and shows 150 * 2 =
  // 300, while the other table keeps both its range and its count.
  expect(seen()).toEqual(['A1:D7', 'F1:G7', 300, 5])
  for (let i = 0; i < 3; i++) cmd.undo()
  expect(seen()).toEqual(['A1:D6', 'F1:G7', 200, 5])
})

test.each([false, true])(
  'a table ends with its last record after repeats were removed (totals %s)',
  async totals => {
    const { book, sheet, cmd, ctl, select, type, reach } = shop()
    type('A4', 'pen')
    // Makes the third record equal to the first in all columns, its formula's result included, so
    // that it counts as a repeat.
    put(book, sheet, [['pen', 2, '=B4*1.15', 9]], 3)
    put(book, sheet, [['=COUNTBLANK(Table1[Item])'], ['=SUM(B2:B4)']], 0, 6)
    if (totals) setTotals(book, sheet, CALC, [...sheet.tables.keys()][0], true)
    book.undo.stopCapturing()
    select('A2')
    await cmd.removeDuplicates()
    const results = () => [reach(), ctl.calc.value(sheet, 0, 6), ctl.calc.value(sheet, 1, 6)]
    // No blank item means that the table did not keep an emptied row. The outside sum is 2 + 4 = 6
    // also with totals, although B4 then holds the total: its range must have ended before that.
    await expect.poll(results).toEqual([totals ? 'A1:D4' : 'A1:D3', 0, 6])
    expect(ctl.calc.value(sheet, 3, 1)).toBe(totals ? 6 : null)
    expect(sheet.cell(3, 1)?.f).toBe(totals ? '=SUBTOTAL(109,B2:B3)' : undefined)
    if (!totals) {
      type('B4', '10')
      expect([reach(), ctl.calc.value(sheet, 3, 2), ctl.calc.value(sheet, 1, 6)]).toEqual(['A1:D4', 11.5, 16])
      cmd.undo()
    }
    cmd.undo()
    // Back with the repeat, the sum is 2 + 4 + 2 = 8.
    expect(results()).toEqual([totals ? 'A1:D5' : 'A1:D4', 0, 8])
  },
)

test('repeats taken from the middle of a filtered list leave its last records in it', async () => {
  const { book, sheet, cmd, select } = shop()
  // Takes the table away and leaves the filter to be set over a plain list.
  sheet.tables.clear()
  put(book, sheet, [['new'], ['new'], ['last']], 3)
  book.setSheet(sheet.id, { filter: { range: parseRange('A1:D6')!, criteria: {} } })
  select('A4:D5')
  await cmd.removeDuplicates()
  await expect.poll(() => sheet.cell(4, 0)?.v).not.toBe('new')
  const { bottom } = sheet.field('filter')!.range
  // The filter's last row must hold `last`, with nothing below it, wherever the removal has put
  // that record.
  expect([sheet.cell(bottom, 0)?.v, sheet.cell(bottom + 1, 0)?.v]).toEqual(['last', undefined])
})

const NOTES: Typed[][] = [
  ['Item', 'Price', 'Note'],
  ['pen', 3, 'late'],
  ['ink', 1, null],
  ['cap', 2, 'gift'],
  ['ink', 1, 'again'],
]

/**
 * The table covers A1:B5 alone, so column C stands beside it without being part of it.
 */
function noted(rows = NOTES) {
  const { book, sheet } = bookOf(rows)
  createTable(book, sheet, parseRange('A1:B5')!, true)
  book.undo.clear()
  return { book, sheet, ...screenOf(book) }
}

const SORTS: [string, (screen: ReturnType<typeof noted>) => void][] = [
  ['by the ribbon', ({ cmd }) => cmd.sort(false)],
  ['by its filter', ({ cmd }) => cmd.sortFiltered({ col: 1 })],
]

test.each(SORTS)(
  'notes beside a table follow its records or stay, as the user says: sorted %s',
  async (_how, sort) => {
    const screen = noted()
    const { sheet, cmd, answers, select } = screen
    const column = (c: number) => [1, 2, 3, 4].map(r => sheet.cell(r, c)?.v)
    for (const [what, notes] of [
      ['whole', [undefined, 'again', 'gift', 'late']],
      ['selected', ['late', undefined, 'gift', 'again']],
    ] as const) {
      select('B2')
      answers.push({ what })
      sort(screen)
      await expect.poll(() => column(1)).toEqual([1, 1, 2, 3])
      expect(column(2)).toEqual(notes)
      cmd.undo()
      expect([column(0), column(2)]).toEqual([
        ['pen', 'ink', 'cap', 'ink'],
        ['late', undefined, 'gift', 'again'],
      ])
    }
  },
)

test('a note beside a table goes with its record', async () => {
  const { ctl, sheet, cmd, answers, select, table } = { ...noted(), table: 'A1:B4' }
  const notes = () => [1, 2, 3, 4].map(r => sheet.cell(r, 2)?.v)
  const reach = () => [...sheet.tables.values()].map(({ range }) => rangeName(range))
  select('A2')
  answers.push({ what: 'selected' })
  cmd.removeDuplicates()
  await expect.poll(reach).toEqual([table])
  // The second ink was the repeat, and its note is gone with it, although the answer was to keep
  // to the selection. The cursor then stands on the first record, so removing takes the pen and
  // `late`, and the remaining notes move up with their records.
  expect(notes()).toEqual(['late', undefined, 'gift', undefined])
  new RecordCursor(ctl, sheet, parseRange(table)!).remove()
  expect([reach(), notes()]).toEqual([['A1:B3'], [undefined, 'gift', undefined, undefined]])
})

test.each<[string, Typed[]]>([
  ['figures that count in their own row', ['Tax', '=B2*H$1', '=B3*H$1', '=B4*H$1', '=B5*H$1']],
  ['a list that goes on below', ['City', 'Giza', 'Cairo', 'Aswan', 'Luxor', 'Tanta']],
  ['a sum of the table', [null, 'all', '=SUM(B2:B5)']],
  ['a heading alone', ['Note']],
])('beside a table, %s are asked nothing about', async (_what, column) => {
  // One row more than the table has, so that a column can go on below it. The notes of `NOTES`
  // itself are cut off and replaced by the case's column.
  const rows = Array.from({ length: 6 }, (_, r): Typed[] => [
    ...(NOTES[r] ?? [null, null]).slice(0, 2),
    column[r],
  ])
  const { sheet, cmd, select } = noted(rows)
  // No answer is prepared here, and the sort has to go through without one and leave column C as
  // it was.
  select('B2')
  cmd.sort(false)
  await expect.poll(() => sheet.cell(1, 1)?.v).toBe(1)
  expect(column.map((_, r) => sheet.cell(r, 2)?.f ?? sheet.cell(r, 2)?.v ?? null)).toEqual(column)
})

// The column's look is taken over, but not at the cost of what was typed: 4.5% gets two decimals
// instead of being rounded to 5%, a bare 5.25 gets the currency sign, and a time with seconds
// shows them.
test.each([
  ['1% 2% 3% 4.5% 5%', '1% 2% 3% 4.50% 5%'],
  ['$5 $7 $8 5.25 $6.50', '$5 $7 $8 $5.25 $6.50'],
  ['1,000 2,000 3,000 1,250.5', '1,000 2,000 3,000 1,250.50'],
  ['10:00 11:00 12:00 12:30:15', '10:00 11:00 12:00 12:30:15'],
])('the next record of a list shows what was typed: %s', (typed, shown) => {
  const { book, sheet } = bookOf([['item', 'size']])
  const { ctl, select } = screenOf(book)
  const press = typist(ctl)
  select('A2')
  const texts = typed.split(' ')
  texts.forEach((text, i) => {
    for (const key of [`item ${i}`, 'Tab', text, 'Enter']) press(key)
  })
  expect(texts.map((_, i) => shownText(sheet, CALC, i + 1, 1)).join(' ')).toBe(shown)
})

// The counterpart to the case above: a format without decimals that was set on purpose wins, so
// 7.5 shows as 8. The format may lie on the cell already, or come from the records above, and the
// name may be typed after the number.
test.each<[string, number[], string, string, string[]]>([
  ['below the last record', [5, 6], 'B2:B9', 'A4', ['ink', 'Tab', '7.5', 'Enter']],
  ['over the last number', [5, 6, 7], 'B2:B4', 'B4', ['7.5', 'Enter']],
  ['where it hides decimals above', [5.4, 6], 'B2:B3', 'A4', ['ink', 'Tab', '7.5', 'Enter']],
  [
    'where it hides decimals above, before its name',
    [5.4, 6],
    'B2:B3',
    'B4',
    ['7.5', 'Shift+Tab', 'ink', 'Enter'],
  ],
])('a format that was chosen for a column rounds what is typed %s', (_where, sizes, range, at, keys) => {
  const { book, sheet } = bookOf([['item', 'size'], ...sizes.map(size => ['pen', size])])
  const { ctl, select } = screenOf(book)
  book.styleCells(sheet, parseRange(range)!, { fmt: '#,##0' })
  select(at)
  for (const key of keys) typist(ctl)(key)
  expect(shownText(sheet, CALC, 3, 1)).toBe('8')
})
