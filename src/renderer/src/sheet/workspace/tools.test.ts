// Filters, Find, borders, styles and rules, through the commands that ribbon, keys and menus call.

import { describe, expect, test, vi } from 'vitest'
import { listRange, type SheetCommands } from '../commands'
import { parseRange, rangeName } from '../model/address'
import { bookToData } from '../model/bookData'
import { copyRange } from '../model/clipboard'
import { serialOf } from '../model/dates'
import { columnValueSteps, filteredList } from '../model/lists/filtering'
import { asOffered } from '../model/lists/otherForms'
import { shiftCells } from '../model/positions'
import type { CondRule } from '../model/records'
import { finish } from '../model/slices'
import { cellToEntry, dateOrderIn } from '../model/text/entry'
import { addSubtotals, removeSubtotals } from '../outline'
import { bookOf, put, type Typed, typedIn } from '../testing/books'
import { columnValues } from '../testing/lists'
import { screenOf } from '../testing/screen'
import { formOf, ruleOf, typedOperand } from '../tools/conditional/ruleForm'
import { Search } from '../tools/find/search'
import { watchPainter } from '../tools/formatting'
import { watchSteps } from '../tools/workbook'
import { storedRule, typedRule } from '../validation'

/**
 * The prices 3, 1 and 2 differ from both sort orders, and `pen pen` contains `pen` without being
 * equal to it, which tells a search within texts from a match of the whole.
 */
const LIST: Typed[][] = [
  ['item', 'price'],
  ['pen', 3],
  ['ink', 1],
  ['pen pen', 2],
]
const range = (text: string) => parseRange(text)!

/**
 * Hands out the workbook together with the screen, so a test can check the stored cells next to
 * what the commands show.
 */
function open(rows = LIST) {
  const { book, sheet } = bookOf(rows)
  return { book, sheet, ...screenOf(book) }
}

test.each<[string, (cmd: SheetCommands) => unknown]>([
  ['toggleFilter', cmd => cmd.toggleFilter()],
  ['filterByValue', cmd => cmd.filterByValue()],
  ['setFilterValues', cmd => cmd.setFilterValues(0, ['ink'])],
  ['clearAll', cmd => cmd.data.clearAll()],
  ['borders', cmd => cmd.borders('all')],
  ['applyLook', cmd => cmd.styles.applyLook({ b: true })],
  ['addRule', cmd => cmd.styles.addRule({ kind: 'bars' })],
])('a protected sheet refuses %s, with one notice', async (_name, act) => {
  const { book, sheet, cmd, told, select } = open()
  const filter = { range: range('A1:B4'), criteria: { 0: ['pen'] } }
  // An empty `allow` permits none of the actions that protection can leave open. The filter is set
  // beforehand, so that clearing it would have something to do.
  book.setSheet(sheet.id, { filter, protect: { hash: '', salt: '', allow: [] } })
  const before = bookToData(book)
  select('A2:B4')
  act(cmd)
  // Comparing the whole list of notices also catches a command that tells once for each selected
  // cell. Polling covers commands that answer later than the call.
  await expect.poll(() => told).toEqual(['ورقة محمية'])
  expect(bookToData(book)).toEqual(before)
})

test('a column has ticks or a rule, never both', async () => {
  const { ctl, sheet, cmd, select, answers, told } = open()
  const hidden = () => [...ctl.filteredOf()].sort()
  select('B3')
  cmd.toggleFilter()
  // A count of -4 makes no sense, but must not hide the whole list: one record stays, the pen with
  // the highest price.
  answers.push({ where: 'first', n: '-4', unit: 'first' })
  await cmd.askTopFilter(1)
  expect(hidden()).toEqual([2, 3])
  // B3 holds the ink's price 1. Its tick replaces the top rule in the same column, which shows in
  // the criteria holding one entry.
  cmd.filterByValue()
  expect([hidden(), sheet.field('filter')]).toEqual([
    [1, 3],
    { range: range('A1:B4'), criteria: { 1: ['1'] } },
  ])
  // F3 lies beside the list, A1 is a title and B5 lies below the records. None of them has a value
  // to filter by, so there are three notices and the filter stays.
  select('F3')
  cmd.filterByValue()
  for (const at of ['A1', 'B5']) {
    select(at)
    cmd.filterByValue()
  }
  expect([hidden(), told]).toEqual([[1, 3], Array(3).fill('تصفية')])
  cmd.setFilterRule(1, { kind: 'custom', a: { op: 'ge', v: '2' } })
  expect(hidden()).toEqual([2])
  // The Arabic question mark is a wildcard for one character, as `?` is. It matches `pen` but not
  // `pen pen`, since the text has to match as a whole. The rule on the other column goes on hiding
  // the ink.
  cmd.setFilterRule(0, { kind: 'custom', a: { op: 'eq', v: 'p؟n' } })
  expect(hidden()).toEqual([2, 3])
})

// The title row or a single cell stands for the whole list, without the total below it. Two rows
// of records are taken as a deliberate choice and kept.
test.each([
  ['A1:B1', 'A1:B5'],
  ['B1', 'A1:B5'],
  ['A2:B3', 'A2:B3'],
])('with %s selected, the filter is that of %s', (selected, filtered) => {
  const { sheet, cmd, select } = open([...LIST, ['pad', 4], ['Total', '=SUM(B2:B5)']])
  select(selected)
  cmd.toggleFilter()
  expect(rangeName(sheet.field('filter')!.range)).toBe(filtered)
})

/**
 * Rows 1 to 4 are the list, row 5 is empty, and two more records follow in rows 6 and 7.
 */
const GAPPED: Typed[][] = [...LIST, [], ['pad', 0], ['pen', 5]]

// The selection says whether the rows under the gap belong to the list. Whole columns end with the
// last record, an empty last row is dropped, and a total, a lone signature or a second list with
// its own titles is left out even if it was selected.
test.each<[string, Typed[][], string, string]>([
  ['all records', GAPPED, 'A1:B7', 'A1:B7'],
  ['whole columns', GAPPED, 'A1:B1048576', 'A1:B7'],
  ['some of those below', GAPPED, 'A1:B6', 'A1:B6'],
  ['those above and the empty row', GAPPED, 'A1:B5', 'A1:B4'],
  ['names alone', GAPPED.map(row => row.slice(0, 1)), 'A1:A7', 'A1:A7'],
  ['a total below', [...GAPPED, [], ['Total', '=SUM(B2:B7)']], 'A1:B9', 'A1:B7'],
  ['a signature below', [...LIST, [], ['Checked by Huda']], 'A1:B6', 'A1:B4'],
  ['another list below', [...LIST, [], ...LIST], 'A1:B9', 'A1:B4'],
])('an empty row among %s that are selected does not end a filter', (_name, rows, selected, filtered) => {
  const { ctl, sheet, cmd, select } = open(rows)
  select(selected)
  cmd.toggleFilter()
  expect(rangeName(sheet.field('filter')!.range)).toBe(filtered)
  // A sort moves records: those below an empty row stay.
  cmd.toggleFilter()
  // Row index 5 is the first record under the gap. The first toggle set the filter and the second
  // removed it, so what is measured here is the range of the list alone.
  expect(listRange(ctl).bottom).toBeLessThan(5)
})

test.each<[string, (screen: ReturnType<typeof open>) => void]>([
  [
    'filled',
    ({ ctl, select }) => {
      for (const [cell, text] of [
        ['A5', 'cap'],
        ['B5', '9'],
      ]) {
        select(cell)
        ctl.editing.start(text, 'enter')
        ctl.editing.commit('none')
      }
    },
  ],
  [
    'deleted',
    ({ cmd, select }) => {
      select('A5')
      cmd.remove('rows')
    },
  ],
])('once the empty row below a filter is %s, the records under it are filtered, too', (_how, close) => {
  const screen = open(GAPPED)
  const { ctl, sheet, cmd, select } = screen
  // Reads the names in sight for row indices 1 to 6. After the row was deleted the last of them
  // lies below the list and is empty, hence the `filter(Boolean)` further down.
  const shown = () => [1, 2, 3, 4, 5, 6].filter(r => !ctl.filteredOf().has(r)).map(r => sheet.cell(r, 0)?.v)
  cmd.toggleFilter()
  cmd.setFilterValues(0, ['pen'])
  close(screen)
  select('B2')
  cmd.sort(true)
  // The sort moves records into other rows, so the ticks must be applied to where they are now;
  // the ink must not come into view.
  expect(shown()).not.toContain('ink')
  // `pad` was below the empty row. That it can be ticked and is the one name left proves that the
  // filter now reaches it.
  cmd.setFilterValues(0, ['pad'])
  expect(shown().filter(Boolean)).toEqual(['pad'])
})

test('Clear Filter takes ticks and conditions', () => {
  const { ctl, cmd, told } = open()
  cmd.toggleFilter()
  cmd.setFilterValues(0, ['ink'])
  cmd.setFilterRule(1, { kind: 'custom', a: { op: 'lt', v: '3' } })
  cmd.data.clearAll()
  // One call clears the ticks of the first column and the condition of the second, without a
  // notice. The next one finds nothing to clear and says so.
  expect([[...ctl.filteredOf()], told]).toEqual([[], []])
  cmd.clearFilters()
  expect(told).toEqual(['لا توجد تصفية لمسحها'])
})

test('a day that stands in two forms is offered once, and filtered whole', () => {
  const day = (v: number, fmt: string) => ({ v, s: { fmt } })
  // Rows 1 and 3 hold the same day, but the first is shown as 4/1/2026 and the other as
  // 04/01/2026. The form that most cells have is the one offered.
  const jan = [4, 5, 4, 6, 5].map(n => serialOf(2026, 0, n))
  const formats = ['d/m/yyyy', 'dd/mm/yyyy', 'dd/mm/yyyy', 'dd/mm/yyyy', 'dd/mm/yyyy']
  const { ctl, sheet, cmd, select } = open([['day'], ...jan.map((v, i) => [day(v, formats[i])])])
  const shown = () => [1, 2, 3, 4, 5].filter(r => !ctl.filteredOf().has(r))
  cmd.toggleFilter()
  const offered = columnValues(sheet, ctl.calc, sheet.field('filter')!.range, 0)
  expect(offered).toEqual(['04/01/2026', '05/01/2026', '06/01/2026'])
  cmd.setFilterValues(0, [offered[0]])
  expect(shown()).toEqual([1, 3])
  cmd.clearFilters()
  // This cell has the rare form, yet filtering by its value must find the same two rows as the
  // tick of the offered text.
  select('A2')
  cmd.filterByValue()
  expect(shown()).toEqual([1, 3])
})

test('a ticked day has all its records among words, also those that come later in another form', () => {
  const day = (fmt: string) => ({ v: serialOf(2026, 0, 4), s: { fmt } })
  // More words than dates, so the column cannot be taken for one of dates as a whole.
  const words = ['pending', 'pending', 'pending', 'late']
  const { ctl, sheet, cmd } = open([
    ['paid on'],
    [day('dd/mm/yyyy')],
    [day('dd/mm/yyyy')],
    ...words.map(w => [w]),
  ])
  const shown = () => [1, 2, 3, 4, 5, 6].filter(r => !ctl.filteredOf().has(r))
  cmd.toggleFilter()
  cmd.setFilterValues(0, ['04/01/2026', 'late'])
  expect(shown()).toEqual([1, 2, 6])
  // Turns a hidden word into the ticked day, in a form that was not there when the tick was set.
  // Reapplying has to compare days and not texts to bring row 3 into view.
  ctl.book.setCell(sheet, 3, 0, day('d/m/yyyy'))
  cmd.data.reapply()
  expect(shown()).toEqual([1, 2, 3, 6])
  // As an earlier filter may have kept it.
  cmd.setFilterValues(0, ['4/1/2026'])
  expect(shown()).toEqual([1, 2, 3])
  // `others` links forms that are not offered to the one that is, so a stored `4/1/2026` shows up
  // as the tick of `04/01/2026`.
  const values = finish(columnValueSteps(sheet, ctl.calc, sheet.field('filter')!.range, 0))
  expect([values.texts, asOffered(['4/1/2026'], values.others)]).toEqual([
    ['04/01/2026', 'late', 'pending'],
    ['04/01/2026'],
  ])
})

test('a filter lists a word once, however its letters are written, and means all of it', () => {
  // `No` and `Yes` are each the commoner spelling, with two cells against one, and are the ones
  // listed. A tick means the word in any spelling, so rows 1, 3 and 4 show.
  const words = ['Yes', 'no', 'yes', 'Yes', 'No', 'No']
  const { ctl, sheet, cmd } = open([['gift aid'], ...words.map(word => [word])])
  cmd.toggleFilter()
  expect(columnValues(sheet, ctl.calc, sheet.field('filter')!.range, 0)).toEqual(['No', 'Yes'])
  cmd.setFilterValues(0, ['Yes'])
  const shown = () => [1, 2, 3, 4, 5, 6].filter(r => !ctl.filteredOf().has(r))
  expect(shown()).toEqual([1, 3, 4])
  // Adds many different texts, then sets the filter anew so that its range covers them. The tick
  // must mean the same words in a long column as in a short one.
  for (let i = 0; i < 1100; i++) ctl.book.setCell(sheet, 7 + i, 0, { v: `remark ${i}` })
  cmd.toggleFilter()
  cmd.toggleFilter()
  cmd.setFilterValues(0, ['Yes'])
  expect(shown()).toEqual([1, 3, 4])
})

test('Replace shows a hit before it replaces it, and Replace All is one step', async () => {
  const { ctl, sheet, cmd, active } = open([['pen'], ['=LEN("pen")'], ['Pen pen'], ['ink']])
  const search = new Search(ctl)
  const query = { text: 'pen', matchCase: false, whole: false, allSheets: false, inFormulas: true }
  // The first call merely goes to the hit and counts 3, leaving the cell as it is. The second
  // replaces that hit and moves on to the next, of which 2 are left.
  expect([await search.replace(query, 'x'), active(), sheet.cell(0, 0)]).toEqual([
    '1 من 3',
    'A1',
    { v: 'pen' },
  ])
  expect([await search.replace(query, 'x'), active()]).toEqual(['1 من 2', 'A2'])
  // `$&` would stand for the matched text in a JavaScript replacement string, but has to be taken
  // literally here. The count is of cells: `Pen pen` has two matches and counts once.
  expect(await search.replaceAll(query, '$&')).toBe('تم استبدال 2.')
  expect(typedIn(sheet).flat()).toEqual(['x', '=LEN("$&")', '$& $&', 'ink'])
  expect(await search.findNext(query)).toBe('لم يُعثر على شيء.')
  // Takes back both cells of Replace All together, while the `x` from the single replacement
  // before it stays.
  cmd.undo()
  expect(typedIn(sheet).flat()).toEqual(['x', '=LEN("pen")', 'Pen pen', 'ink'])
})

test('formulas that would not work with the new text stay, and the note says so', async () => {
  const { ctl, sheet, select, cmd } = open([
    ['Net', 'Bank'],
    [1, 'Sheet1'],
    ['=SUM(Sales[Net])', '=Sheet1!A2'],
  ])
  const range = parseRange('A1:B2')!
  sheet.tables.set('t', { name: 'Sales', range, style: 'green', header: true, totals: false, banded: true })
  select('A1')
  const search = new Search(ctl)
  const query = { text: 'Sheet1', matchCase: false, whole: false, allSheets: false, inFormulas: true }
  const left = 'بقيت صيغة واحدة دون تغيير، إذ لا تصحّ الصيغة بالنص الجديد.'
  // The text in B2 is replaced, but `=Sheet1!A2` would name a sheet that does not exist. It stays
  // as it was, and is counted in the note instead of in the number replaced.
  expect(await search.replaceAll(query, 'Ahli')).toBe(`تم استبدال 1. ${left}`)
  // The formula is still a hit, so it is shown first. The next call tries to replace it, fails and
  // puts the reason before the position.
  expect(await search.replace(query, 'Ahli')).toBe('1 من 1')
  expect(await search.replace(query, 'Ahli')).toBe(`${left} 1 من 1`)
  expect(typedIn(sheet).slice(1)).toEqual([
    [1, 'Ahli'],
    ['=SUM(Sales[Net])', '=Sheet1!A2'],
  ])
  // The formula follows the title of its column.
  expect(await search.replaceAll({ ...query, text: 'Net' }, 'Gross')).toBe('تم استبدال 1.')
  // The count was 1, for the title alone. The formula was changed because the column's title did,
  // and not by a second replacement, so both come back with one undo.
  expect(typedIn(sheet).map(([a]) => a)).toEqual(['Gross', 1, '=SUM(Sales[Gross])'])
  cmd.undo()
  expect(typedIn(sheet).map(([a]) => a)).toEqual(['Net', 1, '=SUM(Sales[Net])'])
})

test('Replace All keeps to the selected cells, and takes along what is hidden by hand but not by a filter', async () => {
  // The first column also holds an `a` twice, which a search in the whole sheet would find.
  const { ctl, sheet, cmd, select } = open([['k', 'n'], ...['a', 'b', 'a'].map(k => [k, 'n/a'])])
  const search = new Search(ctl)
  const query = { text: 'a', matchCase: false, whole: false, allSheets: false, inFormulas: true }
  select('B:B')
  // The hit becomes the active cell, but column B stays selected. If it did not, the next Replace
  // All would lose its bounds.
  expect([await search.findNext(query), rangeName(ctl.sel.range), ctl.sel.active]).toEqual([
    '1 من 3',
    'B:B',
    { r: 1, c: 1 },
  ])
  expect(await search.replaceAll(query, 'o')).toBe('تم استبدال 3 في التحديد.')
  expect(typedIn(sheet).slice(1).flat()).toEqual(['a', 'n/o', 'b', 'n/o', 'a', 'n/o'])
  // One selected cell stands for the whole sheet, so the following searches are not limited to it.
  select('A1')
  cmd.toggleFilter()
  cmd.setFilterValues(0, ['b'])
  sheet.cols.set('1', { hidden: true })
  // Column B is hidden by hand and two of its rows by the filter, so there is no visible cell to
  // go to. Replace All still changes the one row that passes the filter and reports the two
  // others.
  expect(await search.findNext({ ...query, text: 'n/' })).toBe('لم يُعثر على شيء.')
  const left = 'بقيت خليتان دون تغيير، إذ تخفي التصفية صفوفها.'
  expect(await search.replaceAll({ ...query, text: 'n/' }, '')).toBe(`تم استبدال 1. ${left}`)
  expect(typedIn(sheet).map(row => row[1])).toEqual(['n', 'n/o', 'o', 'n/o'])
})

// Sides are stored along the order of the columns. From right to left, column B is leftmost on the
// screen, and its outer edge is the one towards column C, which is `br`.
test.each([
  [false, 'A1', 'bl'],
  [true, 'B1', 'br'],
])('Left Border is on the left of the screen (right to left %s)', (rtl, cell, side) => {
  const { sheet, cmd, select } = open([])
  cmd.setSheet({ rtl })
  select('A1:B1')
  cmd.borders('left')
  expect(sheet.cells.toJSON()).toEqual({ [`0,${range(cell).left}`]: { s: { [side]: { style: 'thin' } } } })
})

test('borders of a whole column end below the used rows, and No Border leaves nothing behind', () => {
  const { sheet, cmd, select } = open()
  select('C:C')
  cmd.borders('outside')
  // Row index 4 is the first below the four used rows, and the frame is closed there instead of at
  // the end of the sheet. The top edge is on row index 0, and the rows between have the two sides.
  expect([0, 2, 4].map(r => Object.keys(sheet.cell(r, 2)!.s!).sort().join())).toEqual([
    'bl,br,bt',
    'bl,br',
    'bb,bl,br',
  ])
  cmd.borders('none')
  // Cells that held borders alone have to go away entirely, or the used area would still reach
  // column C and row 5.
  expect(sheet.usedEnd()).toEqual({ row: 3, col: 1 })
})

test('a cell style replaces the look and keeps the rest; Normal takes all away', () => {
  const { sheet, cmd } = open([[{ v: 1, s: { b: true, pat: { type: 'darkUp' }, fmt: '0%', ha: 'center' } }]])
  // A look that brings a number format alone changes the format alone, so the bold stays.
  cmd.styles.applyLook({ fmt: '0.0' })
  expect(cmd.style.b).toBe(true)
  // A look with a fill takes the bold and the pattern away, but not the number format or the
  // alignment. The empty look clears those, too, and leaves the bare value.
  cmd.styles.applyLook({ fill: '#ffc7ce' })
  expect(cmd.style).toEqual({ fill: '#ffc7ce', fmt: '0.0', ha: 'center' })
  cmd.styles.applyLook({})
  expect(sheet.cell(0, 0)).toEqual({ v: 1 })
})

// Turns what a user types into the operand a rule stores: a date becomes a DATE formula, a
// percentage its fraction, and Arabic digits plain ones. Formulas and words pass unchanged.
test.each([
  ['20 Jun 2026', '=DATE(2026,6,20)'],
  ['50%', '0.5'],
  ['١٢٫٥', '12.5'],
  ['true', 'TRUE'],
  ['=A1%', '=A1%'],
  ['pen', 'pen'],
])('a rule compares with %s as %s', (typed, operand) => {
  expect(typedOperand(typed)).toBe(operand)
})

// 1/3/2026 is the 1st of March where the day comes first and the 3rd of January where the month
// does. The order is read from the formats of the cells that the rule is for.
test.each([
  ['dd/mm/yyyy', 3, 1],
  ['m/d/yyyy', 1, 3],
])('a day that is typed for dates such as %s has their order', async (fmt, month, day) => {
  const { cmd, sheet, answers, select } = open([
    ['When'],
    [{ v: 46082, s: { fmt } }],
    [{ v: 46083, s: { fmt } }],
  ])
  select('A1:A3')
  answers.push({ a: '1/3/2026', look: '' })
  await cmd.styles.compare('gt', '')
  expect(sheet.field('cond')?.[0].a).toBe(`=DATE(2026,${month},${day})`)
  const order = dateOrderIn(sheet, range('A1:A3'))
  const rule = storedRule({ type: 'date', op: 'ge', a: '1/3/2026' }, { order })
  // A validation stores the date in one fixed form, independent of the cells. Showing it again
  // needs the same order, or the user would see 3/1/2026 in place of what was typed.
  expect(rule.a).toBe(`2026-0${month}-0${day}`)
  expect(typedRule(rule, undefined, { order }).a).toBe('1/3/2026')
})

test('in a list with sums of its groups, rows change places within a group alone', async () => {
  const { book, sheet } = bookOf([
    ['group', 'sum'],
    ['food', 1],
    ['food', 2],
    ['all food', '=SUBTOTAL(9,B2:B3)'],
    ['paper', 3],
    ['paper', 4],
    ['all paper', '=SUBTOTAL(9,B5:B6)'],
  ])
  const { cmd, told, select } = screenOf(book)
  const before = typedIn(sheet)
  select('B3')
  await cmd.sort(true)
  await cmd.removeDuplicates()
  // Both commands leave the cells alone and tell why. Moving a record across a subtotal row would
  // put it into another group's sum.
  expect([typedIn(sheet), told]).toEqual([before, Array(2).fill('مجاميع بين السجلات')])
  // The range lies inside one group, so its two rows may change places, and the subtotal formulas
  // keep their ranges.
  await cmd.sortRows(range('A5:B6'), [{ col: 1, desc: true }], false)
  expect(typedIn(sheet).map(row => row[1])).toEqual([
    'sum',
    1,
    2,
    '=SUBTOTAL(9,B2:B3)',
    4,
    3,
    '=SUBTOTAL(9,B5:B6)',
  ])
})

test('subtotals of a list around one cell go all together, and a total of its own stays', () => {
  const { book, sheet } = bookOf([
    ['group', 'sum'],
    ['food', 1],
    ['food', 2],
    ['paper', 3],
    ['all', '=SUM(B2:B4)'],
  ])
  const { cmd, ctl, select } = screenOf(book)
  const before = typedIn(sheet)
  select('B3')
  addSubtotals(book, sheet, ctl.calc, listRange(ctl), { at: 0, fn: 9, cols: [1], replace: true })
  // Two groups and a grand total add three rows to the five.
  expect(typedIn(sheet)).toHaveLength(8)
  // Separates adding from removing, so that the undo at the end leads back to the eight rows and
  // not to the list without subtotals.
  book.undo.stopCapturing()
  removeSubtotals(book, sheet, listRange(ctl))
  expect(typedIn(sheet).map(([name]) => name)).toEqual(before.map(([name]) => name))
  // The list's own `=SUM(B2:B4)` is back in row 5 and counts 1 + 2 + 3 = 6. It is not taken for
  // one of the added sums.
  expect(ctl.calc.value(sheet, 4, 1)).toBe(6)
  cmd.undo()
  expect(typedIn(sheet)).toHaveLength(8)
})

test('undo and redo select what was selected for a step that changed other cells too', () => {
  const { book, sheet, ctl, cmd, select } = open()
  // Starts to keep the selection with the undo steps, so it has to run before the change. It
  // returns what ends it.
  const end = watchSteps(ctl)
  select('A1:A3')
  // Writes to A2:B2 although A1:A3 is selected, so the selection cannot be guessed from the
  // changed cells.
  ctl.apply('cells', () => put(book, sheet, [['new', 'new']], 1, 0))
  for (const step of [cmd.undo, cmd.redo, cmd.undo]) {
    step()
    expect(rangeName(ctl.sel.range)).toBe('A1:A3')
  }
  select('F9')
  cmd.redo()
  expect(rangeName(ctl.sel.range)).toBe('A1:A3')
  end?.()
})

test('undo and redo of a record select it, and not the total above the list', () => {
  // Typing a record under the list also makes the sum in B1 longer. The step thus changes two
  // places, and the one at the top must not win.
  const { ctl, cmd, select, active } = open([['Total', '=SUM(B3:B5)'], ...LIST])
  const end = watchSteps(ctl)
  select('A6')
  ctl.editing.start('cap', 'enter')
  ctl.editing.commit('right')
  ctl.editing.start('4', 'enter')
  ctl.editing.commit('down')
  for (const step of [cmd.undo, cmd.redo]) {
    step()
    expect(active()).toBe('B6')
  }
  end?.()
})

test('undo of what a filter hides selects no hidden row', () => {
  const { book, sheet, ctl, cmd, select } = open()
  select('A4')
  cmd.toggleFilter()
  // `pen pen` in row 4 is the one record in view. The subtotals also change rows that are hidden,
  // and neither undo nor redo may put the active cell in one of those.
  cmd.setFilterValues(0, ['pen pen'])
  book.undo.stopCapturing()
  ctl.apply('never', () =>
    addSubtotals(book, sheet, ctl.calc, range('A1:B4'), { at: 0, fn: 9, cols: [1], replace: true }),
  )
  for (const step of [cmd.undo, cmd.redo]) {
    step()
    expect(ctl.filteredOf().has(ctl.sel.active.r)).toBe(false)
  }
})

// Repeats are looked for across the empty rows, but each group closes up by itself, so the gaps
// stay where they are. Records without a name are no repeats of each other or of anything else,
// and a signature keeps its row.
test.each<[string, Typed[][], string, Typed[][]]>([
  [
    'a column with gaps',
    [['club'], ['a'], ['b'], [], ['a'], ['c'], [], ['b']],
    'A1:A8',
    [['club'], ['a'], ['b'], [], ['c']],
  ],
  ['the whole column', [['club'], ['a'], ['b'], [], ['a']], 'A1:A1048576', [['club'], ['a'], ['b']]],
  [
    'groups without any',
    [['club'], ['a'], [], ['b'], [], ['c']],
    'A1:A1048576',
    [['club'], ['a'], [], ['b'], [], ['c']],
  ],
  [
    'records without a name',
    [['club', 'fee'], ['a', 1], ['b', 2], [], ['a', 2], [null, 3], ['c', 4]],
    'A1:A1048576',
    [['club', 'fee'], ['a', 1], ['b', 2], [], [null, 3], ['c', 4]],
  ],
  [
    'a wider group below',
    [['club', 'fee'], ['a', 1], ['b', 2], [], ['a', 1], ['c', 3, 'late']],
    'A1:A1048576',
    [['club', 'fee'], ['a', 1], ['b', 2], [], ['c', 3, 'late']],
  ],
  [
    'a signature below',
    [...LIST, ['ink', 1], [], ['Checked by Huda']],
    'A1:B7',
    [...LIST, [], [], ['Checked by Huda']],
  ],
])('repeats are removed from all that is selected: %s', async (_name, rows, selected, left) => {
  const { sheet, cmd, told, select, answers } = open(rows)
  // The selection may be narrower than the records beside it. This answer is there for the case
  // that the command asks which of them is meant.
  answers.push({ what: 'selected' })
  select(selected)
  cmd.removeDuplicates()
  await expect.poll(() => told).toEqual(['إزالة التكرارات'])
  // The expected rows go through a workbook as well, so both sides treat empty cells and rows
  // alike.
  expect(typedIn(sheet)).toEqual(typedIn(bookOf(left).sheet))
})

test('a list whose rows are merged differently is not sorted', async () => {
  const { book, sheet, cmd, told, select } = open()
  // One merged row among unmerged ones: moving it, or moving another into its place, would not
  // keep the merge with its record. Both commands refuse with a notice and the data stays equal.
  book.merge(sheet, range('A3:B3'))
  const before = bookToData(book)
  select('A2')
  cmd.sort(true)
  cmd.removeDuplicates()
  await expect.poll(() => told).toEqual(['خلايا مدمجة', 'خلايا مدمجة'])
  expect(bookToData(book)).toEqual(before)
})

// Column B is empty, so the list around C2 is column C alone. The user is told of this when column
// A is filled along the same rows, but not when it has a single entry and is a list of its own.
test.each<[string, Typed[][], string[]]>([
  [
    'of the same records',
    [
      ['n', null, 'q'],
      ['a', null, 2],
      ['b', null, 1],
      ['c', null, 1],
    ],
    ['B'],
  ],
  [
    'of the same records, over sums of their own',
    [
      ['n', null, 'q'],
      [5, null, 2],
      [6, null, 1],
      [7, null, 1],
      ['=SUM(A2:A4)', null, '=SUM(C2:C4)'],
    ],
    ['B'],
  ],
  [
    'of a list beside it',
    [
      ['n', null, 'q'],
      ['a', null, 2],
      [null, null, 1],
      [null, null, 1],
    ],
    [],
  ],
])(
  'what an empty column keeps out of a sort and of removing repeats is told %s',
  async (_name, rows, gaps) => {
    const { sheet, cmd, told, select } = open(rows)
    select('C2')
    cmd.sort(false)
    await expect.poll(() => sheet.cell(1, 2)?.v).toBe(1)
    cmd.removeDuplicates()
    // The sort and the removal tell of the gap separately, which is why the notices are expected
    // twice before the result.
    const notices = gaps.map(name => `بقي ما بعد العمود الفارغ ${name} كما هو`)
    await expect.poll(() => told).toEqual([...notices, ...notices, 'إزالة التكرارات'])
  },
)

test('a sort from the buttons of a filter takes along what was written beside its records since', async () => {
  const { book, sheet, cmd } = open([
    ['item', 'price', null, 'done', null, 'rates'],
    ['pen', 3, null, 'paid', null, 7],
    ['ink', 1, null, null, null, 19],
    [],
    [null, null, null, null, 'a note below'],
  ])
  // The stored range ends at C, whose column is empty, while `done` in D was filled in beside the
  // records. The widened range takes D in. Column E is empty next to the records, so the rates in
  // F are not part of it and stay in their rows.
  const sorted = filteredList(book, sheet, range('A1:C3'))
  expect(rangeName(sorted)).toBe('A1:D3')
  await cmd.sortRows(sorted, [{ col: 1 }], true)
  await expect
    .poll(() => typedIn(sheet).slice(1, 3))
    .toEqual([
      ['ink', 1, null, null, null, 7],
      ['pen', 3, null, 'paid', null, 19],
    ])
})

// Codes and titles are both texts here, so the cells cannot decide. The same kind of first row is
// kept on top with `yes` and sorted to the end with `no`.
test.each<[string, string, Typed[]]>([
  ['Code', 'yes', ['Code', '1.1.01', '1.2.04']],
  ['KG', 'no', ['1.1.01', '1.2.04', 'KG']],
])('whether %s over codes is sorted with them, the user is asked', async (first, header, expected) => {
  const { sheet, cmd, select, answers } = open([
    [first, 'a'],
    ['1.2.04', 'b'],
    ['1.1.01', 'c'],
  ])
  select('A2')
  answers.push({ by: '0', order: 'asc', thenBy: '', header })
  await cmd.sort(false)
  await expect.poll(() => typedIn(sheet).map(([code]) => code)).toEqual(expected)
  // The answer must have been used up. If it were still there, the sort would have decided by
  // itself.
  expect(answers).toEqual([])
})

test('sums right beside a list stay where they are, whichever way it is sorted', async () => {
  // The prices run down from 6 to 1, so sorting by price turns the list round. Sorting by name
  // gives yet another order.
  const records = ['tea', 'ink', 'pen', 'cap', 'bag', 'mug'].map((item, i) => [item, 6 - i, null])
  const rows = [['item', 'price', 'note', '=SUBTOTAL(109,B:B)'], ...records]
  // Places sums and their labels in columns D and E, some beside a record and some on the title
  // row. They sum the list from outside and belong to no single record.
  rows[2].push('all', '=SUM(B2:B7)')
  rows[4].push('mean')
  rows[5].push('=AVERAGE(B2:B7)')
  const { book, sheet, cmd, select } = open(rows)
  const sums = () => typedIn(sheet).map(row => row.slice(3))
  const before = sums()
  // First the way through the filter's own range, then the one from a selected cell. Each has to
  // see for itself that these columns do not move.
  await cmd.sortRows(filteredList(book, sheet, range('A1:B7')), [{ col: 1 }], true)
  await expect.poll(() => typedIn(sheet)[1][0]).toBe('mug')
  expect(sums()).toEqual(before)
  select('A2')
  await cmd.sort(false)
  await expect.poll(() => typedIn(sheet)[1][0]).toBe('bag')
  expect(sums()).toEqual(before)
})

test('quick rules go first, and clearing takes only those that lie inside the selection', async () => {
  const { sheet, cmd, select, answers } = open()
  select('B1:B9')
  cmd.styles.addRule({ kind: 'bars' })
  select('B2:B4')
  answers.push({ a: ' ٢ ', look: 'bold' })
  await cmd.styles.compare('gt', '')
  // The newer rule stands first, and rules are tried in that order. The typed Arabic digit, with
  // blanks round it, is stored as a plain 2.
  expect(sheet.field('cond')).toMatchObject([{ op: 'gt', a: '2', style: { b: true } }, { kind: 'bars' }])
  cmd.styles.clearRules('selection')
  // The bars reach from B1 to B9, beyond the selected B2:B4, so they are left. Clearing the sheet
  // then removes the entry itself instead of leaving an empty list.
  expect(sheet.field('cond')).toMatchObject([{ kind: 'bars' }])
  cmd.styles.clearRules('sheet')
  expect(sheet.map.has('cond')).toBe(false)
})

test('what a quick rule compares with counts from the active cell, wherever that stands in the selection', async () => {
  const { ctl, sheet, cmd, answers } = open()
  // The active cell is the last of the range, not its first. `=C4` typed there means the cell to
  // the right in the same row, which is `=C2` as seen from the top of the range.
  ctl.select({ active: { r: 3, c: 1 }, anchor: { r: 3, c: 1 }, range: range('B2:B4') })
  answers.push({ a: '=C4', look: 'bold' })
  await cmd.styles.compare('lt', '')
  expect(sheet.field('cond')).toMatchObject([{ a: '=C2', range: range('B2:B4') }])
})

// References without a sheet get the current one, and both column and row are fixed; a name with
// loose references would shift with the cell that uses it. A reference that names its sheet keeps
// it, and a number becomes a formula.
test.each([
  ['A1:A3', '=Sheet1!$A$1:$A$3'],
  ['=SUM(B2,Other!C1)*2', '=SUM(Sheet1!$B$2,Other!$C$1)*2'],
  ['0.15', '=0.15'],
])('a name typed as %s means the same on every sheet', async (ref, stored) => {
  const { book, cmd, answers } = open()
  answers.push({ name: 'part', scope: '', comment: '', ref })
  cmd.formulas.defineName()
  await expect.poll(() => book.prop('names')).toEqual({ part: { ref: stored } })
})

test('rules and locks are for all areas that are selected', async () => {
  const { sheet, ctl, cmd, answers } = open()
  cmd.goToText('B2:B4,D2:D4')
  answers.push({ a: '=C2', look: 'bold' })
  await cmd.styles.compare('gt', '')
  const rules = () => sheet.field('cond')?.map(({ range, a }) => `${rangeName(range)} ${a}`)
  // The formula counts from D2, where C2 is the cell to the left. For the area that begins in B2
  // the same neighbour is A2, so the two areas need a rule each.
  expect(rules()).toEqual(['D2:D4 =C2', 'B2:B4 =A2'])
  cmd.review.lockCell()
  expect([sheet.cell(1, 1)?.s, sheet.cell(3, 3)?.s]).toEqual([{ unlocked: true }, { unlocked: true }])
  // Lists the areas besides the main range, so one entry means that both are still selected after
  // the commands.
  expect(ctl.sel.areas).toHaveLength(1)
  cmd.styles.clearRules('selection')
  expect(rules()).toBeUndefined()
})

// Sends a rule through the dialog's form and back. The cases hold settings that are easily dropped
// on the way: `stop`, a `bottom` that is false, a `reverse`, and a style that is empty.
test.each<Omit<CondRule, 'id' | 'range'>>([
  { kind: 'cell', op: 'between', a: '1', b: '=$C$1', stop: true, style: { b: true, strike: true } },
  { kind: 'top', n: 3, percent: true, bottom: false, style: { fill: '#000001' } },
  { kind: 'scale', colors: ['#000001', '#000002'] },
  { kind: 'icons', icons: 'flags3', reverse: true },
  { kind: 'noError', style: {} },
])('OK in the rule dialog leaves an untouched $kind rule as it was', settings => {
  const rule = { ...settings, id: 'a', range: range('B2:C9') }
  expect({ ...ruleOf(formOf(rule.range, rule), rule), id: 'a' }).toEqual(rule)
})

test('a column selected whole means its list, and whole records unless the user says otherwise', async () => {
  const { ctl, sheet, cmd, answers } = open([
    ['Shop'],
    [],
    ['item', 'price'],
    ['pen', 3],
    ['ink', 1],
    [],
    ['total', 4],
  ])
  // Pushes the answer anew for each round and selects column B, which also holds the unrelated
  // total further down.
  const sorted = async (what: string, rows: string[]) => {
    answers.push({ what })
    ctl.selectRange(parseRange('B:B')!)
    cmd.sort(false)
    await expect.poll(() => typedIn(sheet).map(row => row.join(' '))).toEqual(rows)
  }
  // With `whole`, the names move with the prices. With `selected`, the prices alone change places,
  // so the pen has the 1. The title on top and the total below the gap stay put in both.
  await sorted('whole', ['Shop ', ' ', 'item price', 'ink 1', 'pen 3', ' ', 'total 4'])
  cmd.undo()
  await sorted('selected', ['Shop ', ' ', 'item price', 'pen 1', 'ink 3', ' ', 'total 4'])
})

// The numbers are 0-based last rows, so 3 means the list as it was. A formula over the column of
// records is a total, and so are those that build on it. `=B4*2` reads a single record and is one
// itself. Once a plain record follows the total, the list goes on past both.
test.each<[string, Typed[][], number]>([
  ['a total', [['Total', '=SUM(B2:B4)']], 3],
  ['a total of all rows to the list’s title', [['Total', '=SUM(B1:B4)']], 3],
  [
    'a total, its tax and both together',
    [
      ['Total', '=SUM(B2:B4)'],
      ['Tax', '=B5*15%'],
      ['', '=B5+B6'],
    ],
    3,
  ],
  ['a record that doubles another', [['pad', '=B4*2']], 4],
  [
    'a record after a total',
    [
      ['Total', '=SUM(B2:B4)'],
      ['pad', 9],
    ],
    5,
  ],
])('under a list, %s', (_name, rows, bottom) => {
  const { sheet, cmd, select } = open([...LIST, ...rows])
  select('B2')
  cmd.toggleFilter()
  expect(sheet.field('filter')?.range.bottom).toBe(bottom)
})

test('sorting leaves the total under the list, and knows running sums for records', async () => {
  const { sheet, cmd, select } = open([...LIST, ['Total', '=SUM(B2:B4)']])
  select('B2')
  cmd.sort(true)
  const prices = () => typedIn(sheet).map(([, price]) => price)
  await expect.poll(prices).toEqual(['price', 3, 2, 1, '=SUM(B2:B4)'])

  // The last row sums up the column like a total would, but so does each row above it for its own
  // part. Such a column belongs to the records, and the range has to reach row index 5. The second
  // list sums up to the row before.
  const running = open([['n', 'so far'], ...[2, 3, 4, 5, 6].map(r => [r, `=SUM(A$2:A${r})`])])
  const before = open([['n', 'before'], [1, 0], ...[3, 4, 5, 6].map(r => [r, `=SUM(A$2:A${r - 1})`])])
  for (const { sheet, cmd, select } of [running, before]) {
    select('A2')
    cmd.toggleFilter()
    expect(sheet.field('filter')?.range.bottom).toBe(5)
  }
})

test('a record typed above the total counts, and belongs to the filter', () => {
  const { ctl, sheet, cmd, select } = open([
    ...LIST,
    ['Total', '=SUM($B$2:B4)'],
    ['Mean', '=AVERAGE(B2:B4)/2'],
  ])
  const type = (cell: string, text: string) => {
    select(cell)
    ctl.editing.start(text, 'enter')
    ctl.editing.commit('none')
  }
  const state = () => [
    sheet.field('filter')?.range.bottom,
    ...typedIn(sheet)
      .map(([, price]) => price)
      .slice(4),
  ]
  select('B2')
  cmd.toggleFilter()
  // Opens an empty row above the totals without using the insert command, so the ranges still end
  // at B4 when the record is typed.
  shiftCells(ctl.book, sheet, 'rows', 4, 1)
  type('A5', 'pad')
  type('B5', '7')
  // The new price is taken into both formulas, also where the range has fixed and loose parts or
  // is divided afterwards.
  expect(state()).toEqual([4, 7, '=SUM($B$2:B5)', '=AVERAGE(B2:B5)/2'])
  // Changing the price again must not lengthen the ranges a second time.
  type('B5', '8')
  expect(state()).toEqual([4, 8, '=SUM($B$2:B5)', '=AVERAGE(B2:B5)/2'])
  // A formula below the totals that reads one of them is no record, so the filter does not reach
  // down to it.
  type('B8', '=B6*2')
  expect(state()[0]).toBe(4)
})

test('a column inserted beside dates looks like them, but shows its own numbers as such', () => {
  const { book, sheet, cmd, select } = open(LIST)
  book.styleCells(sheet, range('A2:A3'), { fmt: 'd/m/yyyy', b: true })
  book.styleCells(sheet, range('A4'), { fmt: 'd/m/yyyy' })
  select('B1')
  cmd.insert('cols')
  // The new column takes the bold of its neighbour but not the date format, in which a typed
  // number would show as a day. Where the format was the only style, no cell is made at all.
  expect([sheet.cell(1, 1), sheet.cell(3, 1)]).toEqual([{ s: { b: true } }, undefined])
  select('A3')
  cmd.insert('rows')
  // A row inserted among the dates goes on in the same column, so there the format is wanted and
  // comes along.
  expect(sheet.cell(2, 0)).toEqual({ s: { fmt: 'd/m/yyyy', b: true } })
})

test('the total of a column of formulas counts a record that is typed under the filtered list', () => {
  // Each record doubles its price in column C. The subtotal stands two empty rows below the list,
  // so it does not move when a record is typed.
  const { ctl, sheet, cmd, select } = open([
    ...LIST.map((row, r) => [...row, r ? `=B${r + 1}*2` : 'twice']),
    [],
    [],
    [null, null, '=SUBTOTAL(9,C2:C4)'],
  ])
  select('B2')
  cmd.toggleFilter()
  for (const [cell, text] of [
    ['A5', 'bag'],
    ['B5', '4'],
  ]) {
    select(cell)
    ctl.editing.start(text, 'enter')
    ctl.editing.commit('none')
  }
  expect(typedIn(sheet).map(row => row[2])).toEqual([
    'twice',
    '=B2*2',
    '=B3*2',
    '=B4*2',
    '=B5*2',
    null,
    '=SUBTOTAL(9,C2:C5)',
  ])
  // The price, the filled formula, the filter's new end and the longer subtotal are one step. The
  // name was typed before it and stays.
  ctl.book.undo.undo()
  expect([sheet.field('filter')?.range.bottom, typedIn(sheet)[4], typedIn(sheet)[6][2]]).toEqual([
    3,
    ['bag', null, null],
    '=SUBTOTAL(9,C2:C4)',
  ])
})

// An entry becomes a record when it fits the columns: a number where the prices are. Texts or a
// date in that place, a lone remark, or a formula that reads the list do not count, while `=3*4`
// does as it reads no cell. In the last case the name waiting without a price is taken in together
// with the record under it.
test.each<[string, Record<string, string>, number]>([
  ['a note', { A5: 'Prices without tax' }, 3],
  ['a signature', { A5: 'Approved by', B5: 'Sami' }, 3],
  ['a date beside its name', { A5: 'Printed on', B5: '25/12/2026' }, 3],
  ['the titles of another list', { A5: 'shop', B5: 'town', A6: 'North', B6: '7' }, 3],
  ['a remark beside the list', { D5: '12' }, 3],
  ['a formula that reads the list', { B5: '=B2/B3' }, 3],
  ['a record', { A5: 'bag', B5: '7' }, 4],
  ['a record that begins with its price', { B5: '=3*4', A5: 'bag' }, 4],
  ['a record under a name without its price yet', { A5: 'bag', A6: 'cap', B6: '7' }, 5],
])('%s typed under a filtered list', (_what, typed, bottom) => {
  const { ctl, sheet, cmd, select } = open([
    ...LIST.map((row, r) => [...row, r ? `=B${r + 1}*2` : 'twice']),
    ...[[], [], []],
    [null, '=SUM(B2:B4)', null, null, '=MAX(B2:B4)'],
  ])
  ctl.book.setColWidth(sheet, [1], 90)
  select('B2')
  cmd.toggleFilter()
  for (const [cell, text] of Object.entries(typed)) {
    select(cell)
    ctl.editing.start(text, 'enter')
    ctl.editing.commit('none')
  }
  const rows = typedIn(sheet)
  expect([sheet.field('filter')?.range.bottom, rows[4][2], rows[7]]).toEqual([
    bottom,
    bottom > 3 ? '=B5*2' : null,
    [null, `=SUM(B2:B${bottom + 1})`, null, null, `=MAX(B2:B${bottom + 1})`],
  ])
})

test('a list under a filtered one has its own records', () => {
  const { ctl, sheet, select } = open([
    ...LIST,
    ['shop', 'rent'],
    ['North', 5],
    ['South', 6],
    [],
    [null, '=SUM(B6:B7)'],
  ])
  // Sets the filter by hand over the first list. The second one follows directly, with its own
  // titles in row 5.
  ctl.book.setSheet(sheet.id, { filter: { range: range('A1:B4'), criteria: {} } })
  select('B8')
  ctl.editing.start('4', 'enter')
  ctl.editing.commit('none')
  // The number continues the rents, so their sum takes in B8. The filter above must keep its end
  // at row index 3.
  expect([sheet.cell(8, 1)?.f, sheet.field('filter')?.range.bottom]).toEqual(['=SUM(B6:B8)', 3])
})

test('a total above a filtered list counts the records that are typed under it', () => {
  // The sum is in row 1 and the list starts in row 2. The selection names the list's rows, so that
  // the total is not taken for its titles.
  const { ctl, sheet, cmd, select } = open([['Total', '=SUM(B3:B5)'], ...LIST])
  select('A2:B5')
  cmd.toggleFilter()
  for (const [cell, text] of [
    ['A6', 'z'],
    ['B6', '4'],
  ] as const) {
    select(cell)
    ctl.editing.start(text, 'enter')
    ctl.editing.commit('none')
  }
  expect([sheet.cell(0, 1)?.f, sheet.field('filter')?.range.bottom]).toEqual(['=SUM(B3:B6)', 5])
})

test.each(['d/m/yyyy', 'm/d/yyyy'])('a date for several cells is read as those above them: %s', async fmt => {
  const { ctl, sheet, select } = open([['date'], [{ v: 46_000, s: { fmt } }]])
  ctl.book.setColWidth(sheet, [0], 200)
  select('A3:A4')
  ctl.editing.start('5/6/2026', 'enter')
  // The last argument writes the entry to both selected cells. It is read once in the order of the
  // dates above, as the 5th of June or the 6th of May, and shows as typed in either format.
  ctl.editing.commit('none', true)
  await expect.poll(() => [2, 3].map(r => cellToEntry(sheet.cell(r, 0)))).toEqual(['5/6/2026', '5/6/2026'])
  expect(sheet.cell(3, 0)?.s?.fmt).toBe(fmt)
})

test('a total typed under a filtered list is none of its records', () => {
  const { ctl, sheet, cmd, select } = open(LIST.map((row, r) => [...row, r ? `=B${r + 1}*2` : 'twice']))
  select('B2')
  cmd.toggleFilter()
  // Steps through one row: a name alone changes nothing, a number makes it a record with the
  // formula of its column, and a sum over the list turns it into a total again. The copied formula
  // has to go with that.
  for (const [cell, text, bottom, copied] of [
    ['A5', 'Total', 3, null],
    ['B5', '7', 4, '=B5*2'],
    ['B5', '=SUM(B2:B4)', 3, null],
  ] as const) {
    select(cell)
    ctl.editing.start(text, 'enter')
    ctl.editing.commit('none')
    expect([sheet.field('filter')?.range.bottom, typedIn(sheet)[4][2]]).toEqual([bottom, copied])
  }
})

test('a total typed under a plain list takes away what the row got from the records, and undo brings it back', () => {
  const { ctl, sheet, select, book } = open([
    ['mix', 'cubes', 'share'],
    ['a', '=LEN(A2)', '=B2/9'],
    ['b', '=LEN(A3)', '=B3/9'],
    ['c', '=LEN(A4)', '=B4/9'],
  ])
  const type = (cell: string, text: string) => {
    select(cell)
    ctl.editing.start(text, 'enter')
    ctl.editing.commit('none')
    return typedIn(sheet)[4]
  }
  // A name under the list is enough here for the row to get the formulas of the records, shifted
  // to row 5.
  const joined = ['All', '=LEN(A5)', '=B5/9']
  expect(type('A5', 'All')).toEqual(joined)
  // The sum makes the row a total, so the share copied into C5 is taken away. The undo brings back
  // that formula and the earlier `=LEN(A5)` together.
  expect(type('B5', '=SUM(B2:B4)')).toEqual(['All', '=SUM(B2:B4)', null])
  book.undo.undo()
  expect(typedIn(sheet)[4]).toEqual(joined)
  // One that was a total before loses nothing.
  type('B5', '=SUM(B2:B4)')
  type('C5', '=B5/9')
  // This time C5 was typed by the user while the row was a total already. Exchanging one sum for
  // another must not remove it.
  expect(type('B5', '=SUM(B$2:B$4)')).toEqual(['All', '=SUM(B$2:B$4)', '=B5/9'])
})

// An edited record stays in sight although it no longer matches. That exception is not part of the
// ticks, so it has to be remembered with the filter and return with it. The last case also moves
// rows in between and takes that back itself.
test.each<[string, (cmd: SheetCommands) => unknown]>([
  ['turned off', cmd => cmd.toggleFilter()],
  ['cleared', cmd => cmd.clearFilters()],
  ['set to another value', cmd => cmd.setFilterValues(0, ['ink'])],
  ['joined by another', cmd => cmd.setFilterValues(1, ['2'])],
  [
    'turned off before rows moved',
    cmd => {
      cmd.toggleFilter()
      cmd.remove('rows')
      cmd.insert('rows')
      cmd.undo()
      cmd.undo()
    },
  ],
])('what a filter left in sight is there again when an undo brings it back: %s', (_name, change) => {
  const { ctl, sheet, cmd, select } = open([...LIST, [], [null, '=SUBTOTAL(9,B2:B4)']])
  const state = () => [[...ctl.filteredOf()].sort(), ctl.calc.value(sheet, 5, 1)]
  select('A2')
  cmd.filterByValue()
  ctl.editing.start('pencil', 'enter')
  ctl.editing.commit('none')
  const before = state()
  // `pencil` is still in view, so the subtotal counts its 3, while the other two records are
  // hidden.
  expect(before).toEqual([[2, 3], 3])
  select('A3')
  // Runs twice, since an exception that is used up by the first undo would be missing in the
  // second round.
  for (let i = 0; i < 2; i++) {
    change(cmd)
    const after = state()
    expect(after).not.toEqual(before)
    cmd.undo()
    expect(state()).toEqual(before)
    cmd.redo()
    expect(state()).toEqual(after)
    cmd.undo()
    expect(state()).toEqual(before)
  }
  // Set anew, it decides anew.
  select('A3')
  cmd.toggleFilter()
  cmd.toggleFilter()
  cmd.setFilterValues(0, ['pen'])
  // No name is exactly `pen` any more. Without the old exception the three records are hidden and
  // the subtotal is 0.
  expect(state()).toEqual([[1, 2, 3], 0])
})

test.each([0, 1, 2])(
  'rows that come and go on one of several sheets change no sum over all: sheet %d',
  at => {
    const amounts = [['n'], [1], [10], [100], [1000]]
    const { ctl, book, sheet, cmd, select } = open(amounts)
    const sheets = [sheet, ...['Feb', 'Mar'].map(name => book.sheet(book.addSheet(name))!)]
    for (const other of sheets.slice(1)) put(book, other, amounts)
    const year = book.sheet(book.addSheet('Year'))!
    // Three kinds of reading over the same sheets: a sum of ranges, 3 * 1111 = 3333, a sum of one
    // cell on each, and the third largest value. The last is 1000 as long as the 1000 of each
    // sheet is in reach.
    put(book, year, [['=SUM(Sheet1:Mar!A2:A5)'], ['=SUM(Sheet1:Mar!C2)'], ['=LARGE(Sheet1:Mar!A2:A5,3)']])
    for (const each of sheets) book.setCell(each, 1, 2, { v: 7 })
    const state = () => [year.cell(0, 0)?.f, ctl.calc.value(year, 0, 0)]
    const before = state()
    ctl.showSheet(sheets[at].id)
    select('A3')
    cmd.insert('rows')
    // On one sheet the list now reaches a row further. If the formula kept `A2:A5` for it, that
    // sheet's 1000 would fall out and both results would drop.
    expect([state()[1], ctl.calc.value(year, 2, 0)]).toEqual([3333, 1000])
    cmd.remove('rows')
    expect(ctl.calc.value(year, 0, 0)).toBe(3333)
    select('A5')
    cmd.remove('rows')
    // Row 5 held a 1000, so this removal does change the sum, to 2333.
    expect(ctl.calc.value(year, 0, 0)).toBe(2333)
    for (let i = 0; i < 3; i++) cmd.undo()
    expect(state()).toEqual(before)
    for (let i = 0; i < 3; i++) cmd.redo()
    expect(ctl.calc.value(year, 0, 0)).toBe(2333)
    select('A1')
    cmd.insert('rows')
    // The 7 has moved down on one sheet and not on the others. 3 * 7 = 21 needs a different cell
    // for that sheet.
    expect(ctl.calc.value(year, 1, 0)).toBe(21)
  },
)

describe('months with a total below their records, and a year that sums these up', () => {
  // Builds four equal months with a total of 111 in B5. The year reads the totals, 4 * 111 = 444,
  // the largest of them, 111, and the records plus one total, 444 + 111 = 555. The blank before a
  // bracket shows that spacing does not keep a reference from being found.
  const months = () => {
    const amounts = [
      ['n', 'amount'],
      ['a', 1],
      ['b', 10],
      ['c', 100],
      ['total', '=SUM(B2:B4)'],
    ]
    const opened = open(amounts)
    const { ctl, book, sheet } = opened
    book.setSheet(sheet.id, { name: 'Jan' })
    const sheets = [sheet, ...['Feb', 'Mar', 'Apr'].map(name => book.sheet(book.addSheet(name))!)]
    for (const other of sheets.slice(1)) put(book, other, amounts)
    const year = book.sheet(book.addSheet('Year'))!
    const formulas = ['=SUM(Jan:Apr!B5)', '=MAX(1,Jan:Apr!B5 )', '=SUM(Jan:Apr!B2:B4)+Jan!B5']
    put(
      book,
      year,
      formulas.map(formula => [formula]),
    )
    const state = () => formulas.map((_, r) => [year.cell(r, 0)?.f, ctl.calc.value(year, r, 0)])
    return { ...opened, sheets, year, state, total: () => year.cell(0, 0)?.f }
  }

  // Once the total stands in another cell on one month, one reference cannot cover the four. It is
  // split into runs of sheets that agree. A run of one sheet is written as `Jan:Jan`, which keeps
  // it apart from a sheet that the user has named alone.
  test.each<[string, number, string, (cmd: SheetCommands) => unknown, string]>([
    ['a row in the list', 0, 'A3', cmd => cmd.insert('rows'), 'Jan:Jan!B6,Feb:Apr!B5'],
    ['a row above the total', 1, 'A5', cmd => cmd.insert('rows'), 'Jan:Jan!B5,Feb:Feb!B6,Mar:Apr!B5'],
    ['a column', 3, 'A1', cmd => cmd.insert('cols'), 'Jan:Mar!B5,Apr:Apr!C5'],
    ['cells', 2, 'A2:B2', cmd => cmd.insert('cellsDown'), 'Jan:Feb!B5,Mar:Mar!B6,Apr:Apr!B5'],
  ])('%s on one month', (_, at, cells, change, expected) => {
    const { ctl, cmd, select, sheets, state, total } = months()
    const before = state()
    expect(before.map(([, value]) => value)).toEqual([444, 111, 555])
    ctl.showSheet(sheets[at].id)
    select(cells)
    change(cmd)
    const after = state()
    expect(total()).toBe(`=SUM(${expected})`)
    expect(after.map(([, value]) => value)).toEqual([444, 111, 555])
    cmd.undo()
    expect(state()).toEqual(before)
    cmd.redo()
    expect(state()).toEqual(after)
  })

  // Moved on its own sheet, the total stays a part of the run of months. On the year's sheet it
  // lies outside them and becomes a plain reference.
  test.each([
    [1, 'Feb:Feb!D9'],
    [4, 'Year!D9'],
  ])('a total that is cut and pasted on sheet %d', (to, expected) => {
    const { ctl, cmd, select, sheets, year, state, total } = months()
    const before = state()
    ctl.set({ clip: copyRange(sheets[1], ctl.calc, parseRange('B5')!, true) })
    ctl.showSheet([...sheets, year][to].id)
    select('D9')
    // The text is the result of the cut cell, as the clipboard would hold it.
    cmd.pasteData('111', '')
    expect([total(), state()[0][1]]).toEqual([`=SUM(Jan:Jan!B5,${expected},Mar:Apr!B5)`, 444])
    cmd.undo()
    expect(state()).toEqual(before)
  })

  test('the same row on each month, and gone from each', () => {
    const { ctl, cmd, select, sheets, total, state } = months()
    // Collects the formula after each month, so the steps in between can be checked and not just
    // the end.
    const onAll = (change: () => void) =>
      sheets.map(({ id }) => {
        ctl.showSheet(id)
        select('A3')
        change()
        return total()
      })
    // The parts change from month to month and join again when the four agree: the last formula is
    // as short as the first was.
    expect(onAll(() => cmd.insert('rows'))).toEqual([
      '=SUM(Jan:Jan!B6,Feb:Apr!B5)',
      '=SUM(Jan:Feb!B6,Mar:Apr!B5)',
      '=SUM(Jan:Mar!B6,Apr:Apr!B5)',
      '=SUM(Jan:Apr!B6)',
    ])
    expect(onAll(() => cmd.remove('rows')).at(-1)).toBe('=SUM(Jan:Apr!B5)')
    expect(state().map(([, value]) => value)).toEqual([444, 111, 555])
    select('A5')
    cmd.remove('rows')
    // The last month, still shown, has lost the row of its total. Its part is left out instead of
    // becoming an error.
    expect(total()).toBe('=SUM(Jan:Mar!B5)')
  })

  test('a name for the totals has them after rows have come, sheets have gone, and some have other names', async () => {
    const { ctl, cmd, book, select, sheets, year } = months()
    // Deleting a sheet asks first. The mocked answer comes as a promise, which is why the test
    // waits for the sheet to be gone.
    vi.spyOn(ctl.dialogs, 'confirm').mockResolvedValue(true)
    book.setProp('names', { Totals: { ref: '=Jan:Apr!$B$5' } })
    put(book, year, [['=SUM(Totals)'], ['=COUNT(Totals)']])
    const insert = (at: number) => {
      ctl.showSheet(sheets[at].id)
      select('A3')
      cmd.insert('rows')
    }
    const state = () => [book.prop('names')!.Totals.ref, ...[0, 1].map(r => ctl.calc.value(year, r, 0))]
    insert(1)
    expect(state()).toEqual(['=Jan:Jan!$B$5,Feb:Feb!$B$6,Mar:Apr!$B$5', 444, 4])
    cmd.renameSheet(sheets[0].id, 'Q 1')
    cmd.deleteSheet(sheets[3].id)
    await vi.waitFor(() => expect(book.sheets()).toHaveLength(4))
    // The new name has a blank, so both ends stand in quotes. The deleted month shortens the last
    // part, and the count falls to 3.
    expect(state()).toEqual(["='Q 1:Q 1'!$B$5,Feb:Feb!$B$6,Mar:Mar!$B$5", 333, 3])
    insert(0)
    insert(2)
    // With the rows added to the other two months as well, the three totals are again in the same
    // cell and the name needs one reference. Five undos match the three inserts, the rename and
    // the deletion.
    expect(state()).toEqual(["='Q 1:Mar'!$B$6", 333, 3])
    for (let i = 0; i < 5; i++) cmd.undo()
    expect(state()).toEqual(['=Jan:Apr!$B$5', 444, 4])
  })

  test('a month that is dragged elsewhere', () => {
    const { cmd, book, sheets, state, total } = months()
    const before = state()
    cmd.moveSheet(sheets[0].id, 4)
    expect(book.sheets().map(({ name }) => name)).toEqual(['Feb', 'Mar', 'Apr', 'Year', 'Jan'])
    // January now stands behind the year. The range would turn round if it kept January as an end,
    // so it begins with the next month.
    expect(total()).toBe('=SUM(Feb:Apr!B5)')
    cmd.undo()
    expect(state()).toEqual(before)
    cmd.moveSheet(sheets[3].id, 4)
    expect(total()).toBe('=SUM(Jan:Mar!B5)')
    cmd.undo()
    cmd.moveSheet(sheets[0].id, 1)
    // January has moved by one tab and lies between February and April. The range begins with
    // February and still covers four months.
    expect(total()).toBe('=SUM(Feb:Apr!B5)')
  })

  describe('when rows have moved on some of them, and tabs change', () => {
    // These take the ids in tab order, so the number 4 means the year's sheet.
    const duplicate = (at: number) => (cmd: SheetCommands, ids: string[]) => cmd.duplicateSheet(ids[at])
    const remove = (at: number) => (cmd: SheetCommands, ids: string[]) => cmd.deleteSheet(ids[at])
    const move = (at: number, to: number) => (cmd: SheetCommands, ids: string[]) => cmd.moveSheet(ids[at], to)

    // The list of numbers says on which months a row is inserted above the total first; a 1 that
    // is there twice moves February's total to B7. When the part that differed goes, its
    // neighbours join again. A copy counts if it lands between the first and last month, 555, but
    // not behind the last, 444.
    test.each<[string, number[], (cmd: SheetCommands, ids: string[]) => void, string, number]>([
      ['the first goes', [0], remove(0), 'Feb:Apr!B5', 333],
      ['one in the middle goes', [2], remove(2), 'Jan:Apr!B5', 333],
      ['one of four parts goes', [0, 1, 1, 3], remove(1), 'Jan:Jan!B6,Mar:Mar!B5,Apr:Apr!B6', 333],
      ['a part at the end goes', [0, 1, 1, 3], remove(3), 'Jan:Jan!B6,Feb:Feb!B7,Mar:Mar!B5', 333],
      ['one is copied', [2], duplicate(2), "Jan:Feb!B5,'Mar:Mar (2)'!B6,Apr:Apr!B5", 555],
      ['one before it is copied', [2], duplicate(1), "'Jan:Feb (2)'!B5,Mar:Mar!B6,Apr:Apr!B5", 555],
      ['the last is copied', [2], duplicate(3), 'Jan:Feb!B5,Mar:Mar!B6,Apr:Apr!B5', 444],
      ['one is dragged out', [2], move(2, 4), 'Jan:Apr!B5', 333],
      ['one is dragged within', [2], move(2, 1), 'Jan:Jan!B5,Mar:Mar!B6,Feb:Apr!B5', 444],
      ['the first is dragged out', [0], move(0, 4), 'Feb:Apr!B5', 333],
      ['the reader is dragged in', [2], move(4, 2), 'Jan:Feb!B5,Mar:Mar!B6,Apr:Apr!B5', 444],
    ])('%s', async (_, rows, change, expected, value) => {
      const { ctl, book, cmd, select, sheets, state, total } = months()
      vi.spyOn(ctl.dialogs, 'confirm').mockResolvedValue(true)
      for (const at of rows) {
        ctl.showSheet(sheets[at].id)
        select('A5')
        cmd.insert('rows')
      }
      const before = state()
      const order = () => book.sheets().map(({ name }) => name)
      const tabs = order()
      change(
        cmd,
        book.sheets().map(({ id }) => id),
      )
      // Waits for the tabs to differ, since a deletion happens after its confirmation while copies
      // and moves may be done at once.
      await vi.waitFor(() => expect(order()).not.toEqual(tabs), 200)
      expect([total(), state()[0][1]]).toEqual([`=SUM(${expected})`, value])
      cmd.undo()
      expect(state()).toEqual(before)
    })

    test('a new sheet between two parts is read as the one before it', () => {
      const { ctl, cmd, select, sheets, total } = months()
      ctl.showSheet(sheets[2].id)
      select('A5')
      cmd.insert('rows')
      cmd.addSheet()
      // The new sheet comes after March and lies inside the range. March's part is stretched over
      // it, so it is read in B6. The pattern leaves its name open.
      expect(total()).toMatch(/^=SUM\(Jan:Feb!B5,'?Mar:[^!]+!B6,Apr:Apr!B5\)$/)
    })

    test('what somebody has named by itself stays, and is missing once its sheet is', async () => {
      const { ctl, book, cmd, select, sheets, year } = months()
      vi.spyOn(ctl.dialogs, 'confirm').mockResolvedValue(true)
      put(book, year, [['=PRODUCT(Jan:Mar!B5,Apr!B5)'], ['=SUM(Jan!B5,Feb!B5,Apr!B5)']])
      const formulas = () => [year.cell(0, 0)?.f, year.cell(1, 0)?.f]
      ctl.showSheet(sheets[1].id)
      select('A5')
      cmd.insert('rows')
      const before = ['=PRODUCT(Jan:Jan!B5,Feb:Feb!B6,Mar:Mar!B5,Apr!B5)', '=SUM(Jan!B5,Feb!B6,Apr!B5)']
      // The insert moves February's total in both formulas, but single sheets keep their plain
      // form and are not joined into runs.
      expect(formulas()).toEqual(before)
      cmd.deleteSheet(sheets[3].id)
      await vi.waitFor(() => expect(book.sheets()).toHaveLength(4))
      expect(formulas()).toEqual(before)
      // April was named by itself, so leaving it out quietly would give a wrong product. The text
      // stays and the result is an error until the sheet is back.
      expect([0, 1].map(r => ctl.calc.value(year, r, 0))).toMatchObject(Array(2).fill({ message: '#REF!' }))
      cmd.undo()
      ctl.showSheet(sheets[1].id)
      select('A6')
      cmd.remove('rows')
      // February's part has gone with its total. January and March cannot join, because a run from
      // one to the other would read February again.
      expect(formulas()[0]).toBe('=PRODUCT(Jan:Jan!B5,Mar:Mar!B5,Apr!B5)')
      cmd.deleteSheet(sheets[0].id)
      await vi.waitFor(() => expect(book.sheets()).toHaveLength(4))
      // The last part of the split is now one sheet, and it is written like a sheet named alone.
      expect(formulas()[0]).toBe('=PRODUCT(Mar!B5,Apr!B5)')
    })
  })
})

test('a sum over several sheets goes on with the others when the first or the last of them is deleted', async () => {
  const { ctl, book, sheet, cmd } = open([[1]])
  const [feb, mar] = ['Feb 27', 'Mar'].map(name => book.sheet(book.addSheet(name))!)
  const year = book.sheet(book.addSheet('Year'))!
  put(book, feb, [[10]])
  put(book, mar, [[100]])
  // The second formula names one sheet and not a run, so it has no neighbour to fall back on and
  // must keep its text when that sheet goes.
  put(book, year, [['=SUM(Sheet1:Mar!A1)'], ["=SUM('Sheet1'!A1:A2)"]])
  const state = () => [year.cell(0, 0)?.f, ctl.calc.value(year, 0, 0), year.cell(1, 0)?.f]
  const remove = async (id: string) => {
    vi.spyOn(ctl.dialogs, 'confirm').mockResolvedValue(true)
    cmd.deleteSheet(id)
    await vi.waitFor(() => expect(book.sheet(id)).toBeFalsy())
  }
  await remove(sheet.id)
  // 10 + 100 = 110, with the next sheet as the new first end and quotes for the blank in its name.
  expect(state()).toEqual(["=SUM('Feb 27:Mar'!A1)", 110, "=SUM('Sheet1'!A1:A2)"])
  await remove(mar.id)
  expect(state().slice(0, 2)).toEqual(["=SUM('Feb 27'!A1)", 10])
  for (let i = 0; i < 2; i++) cmd.undo()
  // Two undos bring back the sheets and the formula in its first form, 1 + 10 + 100 = 111.
  expect(state()).toEqual(['=SUM(Sheet1:Mar!A1)', 111, "=SUM('Sheet1'!A1:A2)"])
})

test.each<[string[], string | undefined]>([
  [['insertRows'], '=B3*2'],
  [[], undefined],
])('on a protected sheet that allows %j a new record has the locked formula %s', (allow, formula) => {
  const unlocked = (v: string | number) => ({ v, s: { unlocked: true } })
  // Names and quantities may be edited and totals may not. The row is inserted before the sheet is
  // protected, so typing is all that happens under protection.
  const { ctl, book, sheet, cmd, select } = open([
    ['Item', 'Qty', 'Total'],
    ...[1, 2, 3, 4].map((qty, i) => [unlocked(`i${i}`), unlocked(qty), `=B${i + 2}*2`]),
  ])
  select('A3')
  cmd.insert('rows')
  book.setSheet(sheet.id, { protect: { hash: '', salt: '', allow } })
  for (const [at, text] of [
    ['A3', 'new'],
    ['B3', '7'],
  ]) {
    select(at)
    ctl.editing.start(text, 'enter')
    ctl.editing.commit('none')
  }
  // The quantity is accepted in both cases. The locked total is filled in just where inserting
  // rows is allowed, since a new record is as good as an inserted one.
  expect([sheet.cell(2, 1)?.v, sheet.cell(2, 2)?.f]).toEqual([7, formula])
})

test('a filter that comes back by undo hides the row that was worked in without it', () => {
  const { ctl, cmd, select } = open(LIST)
  select('A1')
  cmd.toggleFilter()
  cmd.setFilterValues(0, [String(LIST[1][0])])
  // Remembers what the filter hides, row index 2 among it, which is the row typed into next.
  const hidden = [...ctl.filteredOf()]
  expect(hidden).toContain(2)
  cmd.clearFilters()
  select('B3')
  ctl.editing.start('77', 'enter')
  ctl.editing.commit('none')
  // The first undo takes back the number, with the filter still off. The second brings the filter
  // back, and the row must not be spared as one edited under it would be.
  cmd.undo()
  expect([...ctl.filteredOf()]).toEqual([])
  cmd.undo()
  expect([...ctl.filteredOf()]).toEqual(hidden)
})

test('the format painter waits for cells to be selected, on whichever sheet', () => {
  const page = new EventTarget()
  // Pointer events go to this target, so the test can press and release without a page.
  vi.stubGlobal('window', page)
  const { book, sheet, ctl, cmd, select } = open()
  const other = book.sheet(book.addSheet('Summary'))!
  const end = watchPainter(ctl)
  // The order matters: the selection changes between pressing and releasing, as in a real drag.
  // The painter can thus tell on release whether cells were chosen.
  const press = (act: () => void) => {
    page.dispatchEvent(new Event('pointerdown'))
    act()
    page.dispatchEvent(new Event('pointerup'))
  }
  book.styleCells(sheet, range('A1'), { b: true })
  select('A1')
  cmd.togglePainter()
  press(() => undefined) // a tab, which shows its sheet on the click that follows
  ctl.showSheet(other.id)
  press(() => undefined) // a scroll bar
  // Neither press selected cells, and the change of sheet came after the release. The painter is
  // still waiting and has written nothing to the other sheet.
  expect([cmd.painter, other.cells.size]).toEqual([true, 0])
  press(() => select('B4:C4'))
  // One use ends the painter. The style of the single copied cell is repeated over both selected
  // ones, on a sheet other than the one it came from.
  expect([cmd.painter, other.cell(3, 1)?.s, other.cell(3, 2)?.s]).toEqual([false, { b: true }, { b: true }])
  end?.()
  vi.unstubAllGlobals()
})
