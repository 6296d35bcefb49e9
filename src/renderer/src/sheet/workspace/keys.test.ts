import { expect, onTestFinished, test, vi } from 'vitest'
import * as Y from 'yjs'
import { orphansOf } from '../../lib/orphans'
import { fitResults, fitSheets, keepResultWidths } from '../commands'
import { snapshotOf } from '../files/snapshot'
import { parseRange, rangeName } from '../model/address'
import { layoutOf } from '../model/layout'
import { shiftCells, shiftLines } from '../model/positions'
import type { CellRecord } from '../model/records'
import { typeFields } from '../model/text/typedFields'
import { setPropStep } from '../model/undo/propSteps'
import { Workbook } from '../model/workbook'
import { bookOf, put, type Typed, typedIn } from '../testing/books'
import { screenOf } from '../testing/screen'
import { onKey, onTyped } from '../tools/entry/keyboard'
import { setDropdown } from '../tools/validation/dropdown'

/** A screen with a keyboard: words are typed, names in brackets are keys, such as "[Shift+F2]". */
function desk(rows: Typed[][] = []) {
  const { book, sheet } = bookOf(rows)
  const screen = screenOf(book)
  const { ctl } = screen
  // Has just the parts of a text field that entry by keys needs here. Setting the selection writes
  // to the same object, so the next letter goes in at the new caret.
  const field = {
    value: '',
    selectionStart: 0,
    selectionEnd: 0,
    focus: () => undefined,
    setSelectionRange(start: number, end: number) {
      Object.assign(field, { selectionStart: start, selectionEnd: end })
    },
  } as unknown as HTMLTextAreaElement
  // The controller writes the text of an edit into this field, and `type` reads it from there.
  // With no page there is no focus to move, so the functions below do nothing, or hand the work
  // back as it came.
  ctl.focus.cell = field
  ctl.focus.take = () => undefined
  ctl.focus.takeBack = () => undefined
  ctl.focus.takeBackAfter = work => work
  const press = (chord: string) => {
    // The last part is the key and the others are modifiers: "Ctrl+ " means Ctrl with the space
    // bar. The plus sign itself cannot be written as a chord, so tests type it as a letter.
    const parts = chord.split('+')
    const event = {
      key: parts.at(-1)!,
      code: '',
      ctrlKey: parts.includes('Ctrl'),
      altKey: parts.includes('Alt'),
      shiftKey: parts.includes('Shift'),
      preventDefault: () => undefined,
    }
    onKey(ctl, field, event as KeyboardEvent)
  }
  const type = (text: string) => {
    const { value, selectionStart: at, selectionEnd } = field
    // Like a browser, this changes the field first and reports the input afterwards. Selected text
    // is replaced; the rest after it is kept.
    field.value = value.slice(0, at) + text + value.slice(selectionEnd)
    field.setSelectionRange(at + text.length, at + text.length)
    onTyped(ctl, field, { inputType: 'insertText' } as InputEvent)
  }
  const keys = (text: string) => {
    // A part in brackets is one chord, and anything else goes in letter by letter, so an opening
    // bracket cannot be typed. The `u` flag keeps a character outside the basic range in one
    // piece.
    for (const [, chord, letter] of text.matchAll(/\[([^\]]+)\]|([^[])/gu))
      chord ? press(chord) : type(letter)
  }
  return { ...screen, book, sheet, keys, selected: () => rangeName(ctl.sel.range) }
}

// Arrows move the reference just put in, and after an operator pointing begins again at the edited
// cell. From D2, left, left and up give B1, and after the plus one step left gives C2. A page is
// 20 rows: from A44, Shift+PageUp gives A24:A44 and PageDown gives A64.
test.each<[string, string, string, string]>([
  ['arrows put references in', 'D2', '=[ArrowLeft]*2[Enter]', '=C2*2'],
  ['and move them', 'D2', '=[ArrowLeft][ArrowLeft][ArrowUp]+[ArrowLeft][Enter]', '=B1+C2'],
  ['with Shift they grow', 'D4', '=SUM([ArrowUp][Shift+ArrowUp][Shift+ArrowUp][Enter]', '=SUM(D1:D3)'],
  ['with Ctrl they jump', 'D2', '=[ArrowLeft][Ctrl+ArrowLeft][Enter]', '=A2'],
  ['Ctrl+Home and Ctrl+End too', 'D4', '=SUM([Ctrl+Home][Ctrl+Shift+End][Enter]', '=SUM(A1:C2)'],
  ['Home and pages too', 'D44', '=SUM([Home][Shift+PageUp])+[Home][PageDown][Enter]', '=SUM(A24:A44)+A64'],
  [
    'Ctrl+Space takes whole columns',
    'D2',
    '=SUM([ArrowLeft][Shift+ArrowLeft][Ctrl+ ][F4][Enter]',
    '=SUM($B:$C)',
  ],
  ['not inside a text', 'D2', '="a [ArrowUp]', '="a '],
  [
    'F4 turns the signs',
    'D2',
    '=B7[F4]+B7[F4][F4]+B7[F4][F4][F4]+B7[F4][F4][F4][F4][Enter]',
    '=$B$7+B$7+$B7+B7',
  ],
  ['also those of a reference just pointed at', 'D2', '=[ArrowLeft][F4][ArrowLeft][F4]*2[Enter]', '=$B$2*2'],
  ['a plus begins a formula', 'D2', '+B5*2[Enter]', '=B5*2'],
  ['a minus begins a formula', 'D2', '-B5[Enter]', '=-B5'],
  ['a plus points too', 'D2', '+[ArrowLeft]+[ArrowUp][Enter]', '=C2+D1'],
  ['a remark stays', 'D2', '-A4 paper[Enter]', '-A4 paper'],
  ['a dash stays, and an arrow leaves it', 'D2', '-[ArrowDown]', '-'],
])('a formula from the keyboard: %s', (_name, at, typed, stored) => {
  const { ctl, sheet, select, keys } = desk([
    [1, 2, 3],
    [4, 5, 6],
  ])
  select(at)
  keys(typed)
  const { top, left } = parseRange(at)!
  const cell = sheet.cell(top, left)
  // The case that stops inside a quoted text does not press Enter. Nothing is stored then, so the
  // text of the open edit is compared instead.
  expect(cell?.f ?? cell?.v ?? ctl.editing.edit?.text).toBe(stored)
})

// Arabic data: goods and a number as people type them.
test.each<[string, string, string, string]>([
  ['3 كيلو برتقال', '3 كيلو برتقال', 'حوالي ', 'حوالي 3 كيلو برتقال'],
  ['01012345678', '01012345678', 'هاتف ', 'هاتف 01012345678'],
  ['12-27', '12-27', '', '12-27'],
  ["'123", "'123", 'no. ', 'no. 123'],
  ["'123", "'123", '4', '4123'],
  ["'=A1", "'=A1", 'from ', 'from =A1'],
  ["'-B5", "'-B5", '', '-B5'],
  ["''tis", "''tis", "'", "''tis"],
  ["it's", "it's", "'s ", "s it's"],
])('%s is edited as %s, and with "%s" in front is a text', (typed, entry, words, stored) => {
  const { ctl, sheet, select, keys } = desk()
  select('A2')
  keys(`${typed}[Enter]`)
  select('A2')
  keys('[F2]')
  expect(ctl.editing.edit?.text).toBe(entry)
  const field = ctl.focus.cell as HTMLTextAreaElement
  // The words go in before a leading apostrophe, which marks the entry as a text. That mark must
  // not be left in the middle: "no. " before '123 gives no. 123.
  field.setSelectionRange(0, 0)
  keys(`${words}[Enter]`)
  expect(sheet.cell(1, 0)?.v).toBe(stored)
})

test('a formula takes cells of another sheet, and ends where it began', () => {
  const { book, sheet, ctl, select, keys, active } = desk([['a']])
  const list = book.addSheet('الأصناف')
  select('C2')
  // Changing the sheet in the middle of a formula must keep the edit open and remember where it
  // belongs. From here references carry the name of the other sheet.
  keys('=XLOOKUP(B2,[Ctrl+PageDown]')
  expect(ctl.sheet.id).toBe(list)
  ctl.editing.point(parseRange('A:A')!, 'click')
  // The comma ends the reference to A:A. The arrow then starts from A1, the active cell of the
  // sheet being visited, and gives B1; Enter goes back to the first sheet and on to C3.
  keys(',[ArrowRight][Enter]')
  expect([sheet.cell(1, 2)?.f, ctl.sheet, active()]).toEqual([
    '=XLOOKUP(B2,الأصناف!A:A,الأصناف!B1)',
    sheet,
    'C3',
  ])
  expect(book.sheet(list)!.cells.size).toBe(0)
})

test('each sheet has its own active cell, which follows its rows', () => {
  const { book, sheet, ctl, select, keys, selected } = desk([['a']])
  const other = book.addSheet('list')
  select('B53')
  ctl.showSheet(other)
  expect(selected()).toBe('A1')
  select('A77')
  // Nothing is selected after coming back, so the code lands in B53 only if the sheet kept its own
  // active cell. Enter then moves to B54.
  ctl.showSheet(sheet.id)
  keys('00078[Enter]')
  expect([sheet.cell(52, 1)?.v, selected()]).toEqual(['00078', 'B54'])
})

test('undo and redo go to what they change', () => {
  const { book, sheet, ctl, cmd, select, keys, selected } = desk([['a']])
  const other = book.addSheet('list')
  // Adding the sheet would otherwise be a step of its own, and the undos below are counted.
  book.undo.clear()
  select('D20')
  keys('99[Enter]')
  ctl.showSheet(other)
  select('C5:D6')
  cmd.setStyle({ b: true })
  // The selection is moved away first, so that finding C5:D6 again can only come from the undo.
  select('A1')
  cmd.undo()
  expect([ctl.sheet.id, selected()]).toEqual([other, 'C5:D6'])
  cmd.undo()
  expect([ctl.sheet, selected(), sheet.cell(19, 3)]).toEqual([sheet, 'D20', undefined])
  select('A1')
  cmd.redo()
  expect(selected()).toBe('D20')
  // Whole rows come back as whole rows, not as the cells in them, and from another sheet.
  select('3:4')
  cmd.insert('rows')
  ctl.showSheet(other)
  cmd.undo()
  expect([ctl.sheet, selected()]).toEqual([sheet, '3:4'])
})

test('taking back a step that changes no sheet leaves the shown one', () => {
  const { book, ctl, cmd, select, active } = desk([['a']])
  ctl.showSheet(book.addSheet('list'))
  select('C5')
  book.undo.clear()
  // A defined name belongs to the book and not to a sheet, so this step has no place to go to.
  setPropStep(book, 'names', { rate: { ref: '=1' } })
  for (const step of [cmd.undo, cmd.redo]) {
    step()
    expect([ctl.sheet.name, active()]).toEqual(['list', 'C5'])
  }
})

test('Enter after a row typed with Tab begins the next row', () => {
  const { sheet, select, keys } = desk()
  select('B2')
  // The run of Tabs starts in column B, so Enter after "e" goes to B3. Shift+Tab goes back to D2
  // for "d", and "e" then replaces "c" in E2. The arrow after "g" ends the run: Enter after "h"
  // goes straight down to C5.
  keys('a[Tab]b[Tab][Tab]c[Shift+Tab]d[Tab]e[Enter]f[Enter]g[ArrowRight]h[Enter]i[Enter]')
  expect(typedIn(sheet).slice(1)).toEqual([
    [null, 'a', 'b', 'd', 'e'],
    [null, 'f', null, null, null],
    [null, 'g', 'h', null, null],
    [null, null, 'i', null, null],
  ])
})

test.each(['Shift+F2', 'Ctrl+Backspace', 'Alt+Home', 'Ctrl+Enter', 'Alt+ArrowUp'])(
  '%s has no meaning here, and does nothing',
  chord => {
    const { ctl, select, keys, active } = desk([
      [1, 2],
      [3, 0.65],
    ])
    // B2 has cells above and to its left, so a chord mistaken for a plain key would move the
    // active cell or open an edit.
    select('B2')
    keys(`[${chord}]`)
    expect([ctl.editing.edit, active()]).toEqual([null, 'B2'])
  },
)

test('Escape brings back what Backspace cleared, and Enter does not', () => {
  const full: CellRecord = { v: 'x', pic: 'data:,' }
  const { sheet, select, keys } = desk([[full], [full]])
  select('A1')
  keys('[Backspace][Escape]')
  expect(sheet.cell(0, 0)).toEqual(full)
  // Backspace alone opens an emptied entry, and Enter makes it final. Both records must go
  // entirely, picture included, which is why the number of cells is checked.
  keys('[Backspace][Enter][Backspace][Enter]')
  expect(sheet.cells.size).toBe(0)
})

// Five values in row 5 make E5 the last used cell, which is where Ctrl+Shift+End stops. PageDown
// takes 20 rows, from 3 to 23, past the end of the data.
test.each([
  ['Shift+Home', 'A3:C3'],
  ['Ctrl+Shift+Home', 'A1:C3'],
  ['Ctrl+Shift+End', 'C3:E5'],
  ['Shift+PageDown', 'C3:C23'],
])('%s extends the selection', (chord, range) => {
  const { select, keys, selected } = desk([[], [], [], [], [1, 2, 3, 4, 5]])
  select('C3')
  keys(`[${chord}]`)
  expect(selected()).toBe(range)
})

test.each<[string, string]>([
  ['=A1+30', 'd/m/yyyy'],
  ['=A1', 'd/m/yyyy'],
  ['=MAX(A1:A1)', 'd/m/yyyy'],
  ['=IF(TRUE,A1,0)', 'd/m/yyyy'],
  ['=XLOOKUP(1,B1:B1,A1:A1)', 'd/m/yyyy'],
  ['=VLOOKUP(1,B1:C1,2)', 'h:mm'],
  ['=EDATE(A2,1)', 'mmm yyyy'],
  ['=TODAY()-A1', ''],
  ['=A1*2', ''],
  ['=SUM(D1:D2)', '#,##0.00'],
  ['=SUM(B1:D1)', ''],
])('%s is shown in %s', (formula, fmt) => {
  const amount = { v: 1613.19, s: { fmt: '#,##0.00' } }
  // B1 has no format, and both amounts in column D share one. So SUM(D1:D2) can take over a
  // format, while SUM(B1:D1) meets different ones and gets none. The difference of two dates is a
  // number of days and must not look like a date.
  const { sheet, select, keys } = desk([
    [{ v: 45_413, s: { fmt: 'd/m/yyyy' } }, 1, { v: 0.5, s: { fmt: 'h:mm' } }, amount],
    [{ v: 45_413, s: { fmt: 'mmm yyyy' } }, null, null, amount],
  ])
  select('E1')
  keys(`${formula}[Enter]`)
  expect(sheet.cell(0, 4)?.s?.fmt ?? '').toBe(fmt)
  select('E1')
  keys('=B1*2[Enter]')
  // The format came from the formula before and not from the user, so it must go when a formula
  // without one replaces it. The exact record shows that no empty style stays behind.
  expect(sheet.cell(0, 4)).toEqual({ f: '=B1*2' })
})

test('typed codes keep their zeros, and those under them are texts too', () => {
  const { sheet, select, keys } = desk([['00180', 'year', '2024']])
  select('A2')
  // 90210 has no leading zero and becomes a text because of the codes above it. The Arabic digits
  // are stored as 00182, with both zeros kept.
  keys('00181[Enter]90210[Enter]٠٠١٨٢[Enter]')
  select('B2')
  keys('007[Enter]')
  select('C2')
  // The text 2024 above is not enough to make a code of 1500, which is stored as a number.
  keys('1500[Enter]')
  expect(typedIn(sheet).slice(1)).toEqual([
    ['00181', '007', 1500],
    ['90210', null, null],
    ['00182', null, null],
  ])
})

test.each<[string, (string | number)[], string, string]>([
  ['under others of that kind', ['Code', '02134', '90210', '10001', ''], 'A5', '60601'],
  ['under barcodes alone', ['Code', '6277584075661', ''], 'A3', '6235084914309'],
  ['between a title and codes', ['Code', '', '6277584075661', '0058187019919'], 'A2', '6235084914309'],
  ['over the only one', ['6277584075661'], 'A1', '6235084914309'],
  ['over a short one', ['02134'], 'A1', '90210'],
  ['under records without one', ['Code', '6277584075661', '', 'none', ''], 'A5', '6235084914309'],
  ['under a shorter one that begins with a zero', ['Code', '027235175497', ''], 'A3', '6235084914309'],
  ['under a year and a title', [2026, 'Code', '', '6277584075661'], 'A3', '6235084914309'],
])('a code is a text %s, typed or pasted', (_where, column, at, code) => {
  const r = Number(at.slice(1)) - 1
  // Typing goes through the keyboard and pasting through `typeFields`, and both must judge a code
  // alike. Each way gets a desk of its own, so the first result cannot influence the second.
  const enter = {
    typed: ({ select, keys }: ReturnType<typeof desk>) => {
      select(at)
      keys(`${code}[Enter]`)
    },
    pasted: ({ book, sheet }: ReturnType<typeof desk>) => typeFields(book, sheet, [{ r, fields: [code] }], 0),
  }
  // Within this loop `put` is one of the two ways above and hides the imported function of the
  // same name.
  for (const [how, put] of Object.entries(enter)) {
    const screen = desk(column.map(text => [text || null]))
    put(screen)
    expect([how, screen.sheet.cell(r, 0)?.v]).toEqual([how, code])
  }
})

test('barcodes that are pasted over numbers are texts like those below', () => {
  const { book, sheet } = desk([['Code'], [6277584075661], [6235084914309], ['6277584075678']])
  const codes = ['6277584075661', '6235084914309']
  // Both numbers are replaced in one call. The text below them decides, and the numbers that are
  // being overwritten must not speak against it.
  typeFields(
    book,
    sheet,
    codes.map((code, i) => ({ r: i + 1, fields: [code] })),
    0,
  )
  expect(codes.map((_, i) => sheet.cell(i + 1, 0)?.v)).toEqual(codes)
})

test('numbers stay numbers where codes stand further away, and days above codes stay days', () => {
  const { sheet, select, keys } = desk([
    ['00123', '0096170123456'],
    ['Salary'],
    [null],
    [null],
    ['0791234567'],
  ])
  select('B2')
  // B2 stands right below a code of thirteen digits, but an amount of eight digits is still a
  // number.
  keys('12500000[Enter]')
  expect(sheet.cell(1, 1)?.v).toBe(12_500_000)
  select('A3')
  // The salary has a title above it and an empty cell between it and the code in A5. The day goes
  // into A4, directly above that code, and must still become a date, which is stored as a number.
  keys('12500[Enter]12/5[Enter]')
  const column = typedIn(sheet).map(([value]) => value)
  expect(column.slice(2, 4)).toEqual([12_500, expect.any(Number)])
})

test('a number typed again in a cell that is formatted as text becomes one', () => {
  const { sheet, cmd, select, keys } = desk([[12_345_678_901]])
  select('A1')
  // The format "@" asks for text, so the same digits typed once more are stored as a string and no
  // longer as a number.
  cmd.setStyle({ fmt: '@' })
  keys('12345678901[Enter]')
  expect(sheet.cell(0, 0)?.v).toBe('12345678901')
})

// Where the empty cells lie decides the direction. A3:B3 sums the columns above it and C1:C2 the
// rows beside it. A1:C3 has room for both, and its corner C3 adds up the totals in C1:C2.
test.each<[string, string, (Typed | null)[][]]>([
  [
    'an empty row under numbers',
    'A3:B3',
    [
      [1, 2],
      [3, 4],
      ['=SUM(A1:A2)', '=SUM(B1:B2)'],
    ],
  ],
  [
    'an empty column beside them',
    'C1:C2',
    [
      [1, 2, '=SUM(A1:B1)'],
      [3, 4, '=SUM(A2:B2)'],
    ],
  ],
  [
    'a block with room for its totals',
    'A1:C3',
    [
      [1, 2, '=SUM(A1:B1)'],
      [3, 4, '=SUM(A2:B2)'],
      ['=SUM(A1:A2)', '=SUM(B1:B2)', '=SUM(C1:C2)'],
    ],
  ],
])('AutoSum fills %s', (_name, selected, expected) => {
  const { sheet, cmd, select } = desk([
    [1, 2],
    [3, 4],
  ])
  select(selected)
  cmd.autoSum()
  expect(typedIn(sheet)).toEqual(expected)
})

test('a formula with Arabic texts has marks on screen alone', () => {
  const { ctl, sheet, select, keys } = desk()
  select('A1')
  keys('=IF(C2>6,"ناجح","راسب")')
  // The field shows a left-to-right mark after each Arabic text, while the edit itself holds the
  // formula without them. The two texts therefore differ in length.
  expect(ctl.focus.cell!.value).toBe('=IF(C2>6,"ناجح"\u200e,"راسب"\u200e)')
  // The browser takes the mark before the comma in place of the comma.
  const field = ctl.focus.cell!
  const comma = field.value.indexOf('\u200e')
  field.value = field.value.replace('\u200e', '')
  field.setSelectionRange(comma, comma)
  // The deletion has to be carried over to the comma that the user meant. Otherwise the mark would
  // be put back and the key would seem to do nothing.
  onTyped(ctl, field, { inputType: 'deleteContentForward' } as InputEvent)
  expect(ctl.editing.edit?.text).toBe('=IF(C2>6,"ناجح""راسب")')
  keys(',')
  // This caret counts in the text without marks, so the length of that text is its end, although
  // the field is longer.
  ctl.editing.change({ caret: ctl.editing.edit!.text.length })
  keys('&"ا"[Enter]')
  expect(sheet.cell(0, 0)?.f).toBe('=IF(C2>6,"ناجح","راسب")&"ا"')
})

// The marks must go even if the entry stops being a formula, as in the first case, where the
// equals sign is deleted. A mark that the user typed inside quotes is part of the text and stays.
test.each<[string, string, string, string]>([
  ['that becomes a text', '="أ"&"ب"&C1', '=', '"أ"&"ب"&C1'],
  ['whose texts become one', '="أ"&"ب"&C1', '"\u200e&"', '="أب"&C1'],
  ['with marks of the user', '="أ"&"\u200e"&C1', '&C1', '="أ"&"\u200e"'],
])('marks of the screen are not stored with a formula %s', (_name, typed, deleted, stored) => {
  const { ctl, sheet, select, keys } = desk()
  select('A1')
  keys(typed)
  const field = ctl.focus.cell!
  // The place is looked up before the text is removed, since afterwards it could not be found. The
  // caret then stands where the deleted part began.
  const at = field.value.indexOf(deleted)
  field.value = field.value.replace(deleted, '')
  field.setSelectionRange(at, at)
  onTyped(ctl, field, { inputType: 'deleteContentBackward' } as InputEvent)
  keys('[Enter]')
  expect(sheet.cell(0, 0)?.f ?? sheet.cell(0, 0)?.v).toBe(stored)
})

test('of an entry whose row another deletes, its card holds what was typed, not the rest that the column offers', () => {
  const { ctl, book, select, keys } = desk([['Goods'], ['coffee green'], ['tea'], [null, 5]])
  const orphans = orphansOf(book.ydoc)
  onTestFinished(orphans.subscribe(() => undefined))
  select('A4')
  keys('cof')
  // The edit already shows the whole word that the column offers, although three letters were
  // typed.
  expect(ctl.editing.edit?.text).toBe('coffee green')
  // A second workbook with the same content plays the other user. It deletes row 4, and its update
  // comes in while the entry in A4 is still open, so the entry loses its cell.
  const there = new Workbook(new Y.Doc())
  Y.applyUpdate(there.ydoc, Y.encodeStateAsUpdate(book.ydoc))
  shiftCells(there, there.sheets()[0], 'rows', 3, -1)
  Y.applyUpdate(book.ydoc, Y.encodeStateAsUpdate(there.ydoc), 'line')
  expect(orphans.get().map(({ text, caret }) => [text, caret])).toEqual([['cof', 3]])
})

test('rows and columns are hidden and shown by keys', () => {
  const { keys, sheet } = desk([[1, 2], [3]])
  // Lists the lines that have a record. A hidden line has one, and showing it again must remove
  // the record altogether, so the list is empty at the end. The same keys work although the active
  // cell is itself hidden.
  const hidden = () => [sheet.rows, sheet.cols].map(lines => [...lines.keys()].join())
  keys('[Ctrl+9][Ctrl+0]')
  expect(hidden()).toEqual(['0', '0'])
  keys('[Ctrl+Shift+9][Ctrl+Shift+0]')
  expect(hidden()).toEqual(['', ''])
})

test('Ctrl+S while a cell is edited saves what was typed in it', () => {
  const { ctl, sheet, keys } = desk()
  const save = vi.fn(async () => 'written')
  // Replaces the screen's title and file so that saving is merely counted. The key has to finish
  // the open entry as well as save; otherwise "late" would be missing from the cell.
  Object.assign(ctl.screen, { title: () => '', file: { save } })
  keys('late[Ctrl+S]')
  expect([save.mock.calls.length, sheet.cell(0, 0)?.v]).toEqual([1, 'late'])
})

/**
 * Of the two rows that the filter below hides, row 3 has a sum and row 5 has none. So a test
 * notices both a hidden value that was overwritten and a hidden gap that was filled.
 */
const FILTERED: Typed[][] = [
  ['who', 'sum'],
  ['a', 1],
  ['b', 2],
  ['a', 3],
  ['b', null],
  ['a', 5],
  ['a', 6],
]

/** Rows 3 and 5 are filtered out, column C is hidden. */
function filteredDesk() {
  const screen = desk(FILTERED)
  const { book, sheet } = screen
  book.setSheet(sheet.id, { filter: { range: parseRange('A1:B7')!, criteria: { 0: ['a'] } } })
  book.setHidden(sheet, 'cols', [2], true)
  return screen
}

// The empty B5 does not stop the jump from B2 to B7, since its row is hidden. In the last case
// Enter goes from B2 to B4 for "x" and round to B2 for "y", passing B3 by.
test.each<[string, string, string]>([
  ['B2', '[Ctrl+ArrowDown]', 'B7'],
  ['B2', '[Ctrl+Shift+ArrowDown]', 'B2:B7'],
  ['2:2', '[Ctrl+Shift+ArrowDown]', '2:7'],
  ['B7', '[Ctrl+ArrowUp]', 'B1'],
  ['B2', '[ArrowRight]', 'D2'],
  ['B2:B4', '[Enter]x[Enter]y[Enter]', 'B2:B4'],
])('no key leads from %s by %s into what is hidden', (at, typed, expected) => {
  const { sheet, select, keys, selected } = filteredDesk()
  select(at)
  keys(typed)
  expect(selected()).toBe(expected)
  expect([2, 4].map(r => sheet.cell(r, 1)?.v)).toEqual([2, undefined])
})

test('Ctrl+A takes a merged title whole', () => {
  const { book, sheet, select, keys, selected } = desk([['title'], ['below'], [], ['list']])
  book.merge(sheet, parseRange('A1:C1')!)
  select('A2')
  // The block around A2 is A1:A2, but the title reaches to column C, so the selection grows to
  // hold the merge whole. The empty row 3 keeps "list" out.
  keys('[Ctrl+a]')
  expect(selected()).toBe('A1:C2')
})

test('nothing is typed into a hidden cell', () => {
  const { sheet, cmd, told, select, keys } = filteredDesk()
  select('B3')
  keys('9[Enter]')
  select('B3')
  cmd.pasteData('9', '')
  // The hidden 2 survives both attempts, and each of them tells the user once.
  expect([sheet.cell(2, 1)?.v, told.length]).toEqual([2, 2])
})

test('what is in sight of a filtered list stays there until the filter is applied again', () => {
  const { sheet, ctl, cmd, told, select, keys } = filteredDesk()
  select('A4')
  cmd.insert('rows')
  // The new row is empty and does not match the filter, yet it must stay in sight, or it would
  // vanish before anything could be typed in it. Both ways of asking must agree.
  expect([ctl.filtered.has(3), ctl.filteredOf().has(3)]).toEqual([false, false])
  keys('c[Tab]')
  cmd.pasteData('9', '')
  expect(typedIn(sheet).slice(3, 5)).toEqual([
    ['c', 9],
    ['a', 3],
  ])
  select('A5')
  cmd.clear('contents')
  select('A7')
  // Rows 4 and 5 no longer match but stay, one having been typed and the other cleared. Row 6 is
  // the record that was hidden before; the insertion has moved it down by one.
  expect([3, 4, 5].map(r => ctl.filtered.has(r))).toEqual([false, false, true])
  cmd.undo()
  cmd.redo()
  expect([3, 4, 5].map(r => ctl.filteredOf().has(r))).toEqual([false, false, true])
  expect(told).toEqual([])
  // Choosing values applies the filter afresh, also when they are the same as before. Now the rows
  // that were kept in sight are hidden.
  cmd.setFilterValues(0, ['a'])
  expect([3, 4, 5].map(r => ctl.filteredOf().has(r))).toEqual([true, true, true])
})

test('amounts typed down a list filtered by what they settle each come to their own record', () => {
  const amounts = [10, 20, 30, 40, 50, 60]
  const { book, sheet, ctl, cmd, select, keys } = desk([
    ['due', 'paid', 'difference'],
    ...amounts.map((due, i) => [due, i === 1 ? due : 1, `=A${i + 2}-B${i + 2}`]),
    [null, '=SUBTOTAL(9,B2:B7)'],
  ])
  // Shows records whose difference is not 0. At first that hides row 3 alone, which is paid in
  // full.
  const rules = { 2: { kind: 'custom', a: { op: 'ne', v: '0' } } } as const
  book.setSheet(sheet.id, { filter: { range: parseRange('A1:C7')!, criteria: {}, rules } })
  expect([...ctl.filtered]).toEqual([2])
  select('B2')
  // Typing 10 settles row 2, but the row must stay, or the next amounts would land in the wrong
  // records. Enter passes hidden row 3, so 30 and 40 go to rows 4 and 5; the arrow skips row 6,
  // and 60 goes to row 7.
  keys('10[Enter]30[Enter]40[Enter][ArrowDown]60[Enter]')
  expect(amounts.map((_, i) => sheet.cell(i + 1, 1)?.v)).toEqual([10, 20, 30, 40, 1, 60])
  // The subtotal leaves out the hidden 20: 10 + 30 + 40 + 1 + 60 = 141. Applying the filter again
  // leaves just the unpaid 1.
  expect([[...ctl.filtered], ctl.calc.value(sheet, 7, 1)]).toEqual([[2], 141])
  cmd.data.reapply()
  expect([[...ctl.filteredOf()], ctl.calc.value(sheet, 7, 1)]).toEqual([[1, 2, 3, 4, 6], 1])
})

test.each([
  ['A2:A1501', 0],
  ['A2:A1501', 1], // begins at a hidden row
  ['A701:A1501,A2:A700', 1],
])('what is deleted in all rows of a long filtered list leaves them in sight: %s, %d', (at, first) => {
  // Every 300th record has "n.d.", five in all, and the filter shows those alone. With `first` at
  // 1, the first row of the selection is a hidden one.
  const rows = Array.from({ length: 1500 }, (_, i) => [i % 300 === first ? 'n.d.' : 7, i])
  const { book, sheet, ctl, cmd } = desk([['pH', 'n'], ...rows])
  book.setSheet(sheet.id, { filter: { range: parseRange('A1:B1501')!, criteria: { 0: ['n.d.'] } } })
  // The third case splits the column into two areas with the lower one first, so the result must
  // not depend on the order of the parts.
  const [range, ...areas] = at.split(',').map(each => parseRange(each)!)
  const active = { r: range.top, c: range.left }
  ctl.select({ active, anchor: active, range, areas })
  cmd.clear('contents')
  // The five emptied rows stay in sight although they no longer match. The sixth is a hidden
  // record, which must remain filtered and keep its 7.
  expect([1, 301, 601, 901, 1201, 3].map(r => ctl.filtered.has(r + first))).toEqual([
    ...[false, false, false, false, false],
    true,
  ])
  expect([sheet.cell(301 + first, 0)?.v, sheet.cell(3 + first, 0)?.v]).toEqual([undefined, 7])
  cmd.data.reapply()
  expect(ctl.filteredOf().has(301 + first)).toBe(true)
})

// The cells above help to decide. 8-12 in Arabic digits follows other shifts and stays as typed,
// while 4-12 follows a date and becomes one. A plain 9 below times does not take their format.
test.each([
  ['7:30[Enter]8:15[Enter]7:45[Enter]9[Enter]', 'h:mm h:mm h:mm -'],
  ['1.3.2027[Enter]2.3.2027[Enter]3.3.2027[Enter]7.5[Enter]', 'dd.mm.yyyy dd.mm.yyyy dd.mm.yyyy -'],
  ['7-15[Enter]22-6[Enter]6 - 14[Enter]٨-١٢[Enter]', '- - - -'],
  ['3/12[Enter]4-12[Enter]', 'd-mmm d-mmm'],
])('%s: a number or a shift among others stays as it was typed', (typed, formats) => {
  const { sheet, select, keys } = desk([['h', 'n']])
  select('A2')
  keys(typed)
  const cells = formats.split(' ').map((_, i) => sheet.cell(i + 1, 0)?.s?.fmt ?? '-')
  expect(cells.join(' ')).toBe(formats)
})

test.each([
  ['A4:A5', '=B2 =C2+B3 =C3+B4 =C4+B5 =C5'],
  ['A2', '=B2 =C2+B3 =C3+B4 =C4+B5 =C5+B6 =C6'],
])('a running balance goes on where %s is deleted', (rows, expected) => {
  const { sheet, cmd, select } = desk([
    ['what', 'sum', 'left'],
    ['a', 1, '=B2'],
    ['b', 2, '=C2+B3'],
    ['c', 3, '=C3+B4'],
    ['d', 4, '=C4+B5'],
    ['e', 5, '=C5+B6'],
    ['f', 6, '=C6+B7'],
    [null, null, '=C7'],
  ])
  select(rows)
  // Deleting rows 4 and 5 takes away the cell that the next balance built on, so that formula must
  // be tied to row 3 and becomes =C3+B4. If the first record goes, the next one starts the balance
  // with =B2.
  cmd.remove('rows')
  const balance = typedIn(sheet).map(row => row[2])
  expect(balance.slice(1).join(' ')).toBe(expected)
})

test('a running balance that counts up the list goes on where records are deleted', () => {
  // Here each balance builds on the one below, and the last record starts it with =B6. When rows 5
  // and 6 go, row 4 becomes the new start and must read =B4.
  const rows = ['=C3+B2', '=C4+B3', '=C5+B4', '=C6+B5', '=B6'].map((f, i) => [`r${i}`, i, f])
  const without = (range: string) => {
    const { sheet, cmd, select } = desk([['what', 'sum', 'left'], ...rows])
    select(range)
    cmd.remove('rows')
    return typedIn(sheet)
      .slice(1)
      .map(row => row[2])
      .join(' ')
  }
  expect([without('A3:A4'), without('A5:A6'), without('A2')]).toEqual([
    '=C3+B2 =C4+B3 =B4',
    '=C3+B2 =C4+B3 =B4',
    '=C3+B2 =C4+B3 =C5+B4 =B5',
  ])
})

test('a run of Tabs ends when another cell is selected', () => {
  const { select, keys, selected } = desk()
  select('K1')
  keys('x[Tab]1[Enter]y[Tab]2[Tab]')
  // Selecting L2 breaks the run that began in K2. Enter therefore goes down to L3 and not back to
  // K3.
  select('L2')
  keys('22[Enter]')
  expect(selected()).toBe('L3')
  // A sum selects the cell that it stands in already.
  select('A9')
  // Inserting the sum must not count as selecting another cell. The run from A9 lasts through both
  // sums, and Enter goes to A10.
  keys('all[Tab][Alt+=][Tab][Alt+=][Enter]')
  expect(selected()).toBe('A10')
})

test('a run of Tabs goes on behind a formula that took a cell of another sheet', () => {
  const { book, ctl, select, keys, selected } = desk()
  book.addSheet('Roads')
  select('A9')
  keys('5[Tab]=[Ctrl+PageDown]')
  ctl.editing.point(parseRange('F13')!, 'click')
  // Tab ends the formula, returns to the first sheet and goes on to C9. The run still remembers
  // that it began in column A, hence A10 at the end.
  keys('[Tab]100[Enter]')
  expect(selected()).toBe('A10')
})

test.each<[string, string, string, unknown]>([
  ['a date as it is', 'A3', '[Ctrl+D]', 46_000],
  ['a formula for its own row', 'B3', '[Ctrl+D]', '=A3*2'],
  ['the cell beside', 'C2', '[Ctrl+R]', '=B2*2'],
  ['nothing in the first row', 'D1', '[Ctrl+D]', undefined],
])('one cell alone is filled with %s', (_what, at, key, expected) => {
  // A single cell takes what stands above it or to its left. The date is copied and not counted up
  // to 46001, a formula moves its references along, and D1 has no row above to take from.
  const { sheet, select, keys } = desk([
    ['day', 'twice'],
    [{ v: 46_000, s: { fmt: 'd/m/yyyy' } }, '=A2*2'],
  ])
  select(at)
  keys(key)
  const { top, left } = parseRange(at)!
  const cell = sheet.cell(top, left)
  expect(cell?.f ?? cell?.v).toBe(expected)
})

test.each<[string, string, unknown[]]>([
  ['as it is', 'A2:A5', ['C3', 'C8', 'C3', 'C3']],
  ['as a row that counts on', 'A2:C2', ['C3', 'C4', 'C5']],
  ['counting on below it', 'A7:A8', ['Q1', 'Q2']],
])('what one record of a filtered list has fills others %s', (_what, at, expected) => {
  // The filter hides row 3, whose C8 must survive when A2:A5 is filled down. Rows 7 and 8 lie
  // outside the filtered range, where Q1 counts on to Q2.
  const { book, sheet, select, keys } = desk([
    ['code', 'kind'],
    ['C3', 'x'],
    ['C8', 'y'],
    ['C12', 'x'],
    ['C12', 'x'],
    [null],
    ['Q1'],
  ])
  book.setSheet(sheet.id, { filter: { range: parseRange('A1:B5')!, criteria: { 1: ['x'] } } })
  select(at)
  // The only range with a C in its name is the one that runs along a row, so this picks filling to
  // the right for it and filling down for the others.
  keys(at.includes('C') ? '[Ctrl+R]' : '[Ctrl+D]')
  const { top, left, bottom, right } = parseRange(at)!
  const found: unknown[] = []
  for (let r = top; r <= bottom; r++) for (let c = left; c <= right; c++) found.push(sheet.cell(r, c)?.v)
  expect(found).toEqual(expected)
})

test('long selections are done whole', async () => {
  const { ctl, cmd, sheet, select } = desk([[1], [{ v: 2, s: { b: true } }]])
  select('C2:C12001')
  ctl.editing.start('=A2+1', 'enter')
  ctl.editing.commit('none', true)
  // Both ends matter: the last of the 12,000 cells has its references moved along, and the cell
  // after it has no record.
  expect([sheet.cell(12_000, 2)?.f, sheet.cell(12_001, 2)]).toEqual(['=A12001+1', undefined])
  select('A2')
  cmd.togglePainter()
  select('C1:C12001')
  cmd.applyPainter()
  expect(sheet.cell(12_000, 2)?.s?.b).toBe(true)
  select('E1:E6000')
  cmd.setStyle({ i: true })
  // The last row is waited for, as formatting a long selection may not be finished when the
  // command returns.
  await vi.waitFor(() => expect(sheet.cell(5999, 4)?.s?.i).toBe(true))
})

test('a column that nobody has given a width grows for what a step writes or formats', () => {
  const { book, sheet, cmd, select, keys } = desk([[], ['x', 1, 1, 1, 1, '=B2']])
  const widths = () => ['A', 'B', 'C', 'D', 'F'].map(name => sheet.colWidth(parseRange(`${name}1`)!.left))
  const before = widths()
  const grown = () => widths().map((width, i) => width > before[i])
  select('A1')
  keys('0749654541234[Enter]')
  expect(grown()).toEqual([true, false, false, false, false])
  select('C2:D2')
  // The width stays the same number, but from now on somebody has given it. That is why column C
  // grows for the long date below and column D does not.
  book.setColWidth(sheet, [3], before[3])
  cmd.setStyle({ fmt: 'dddd, d mmmm yyyy' })
  expect(grown()).toEqual([true, false, true, false, false])
  select('B2')
  keys('12345678901[Enter]')
  // Column F shows the same long number through its formula, but the step wrote to B2 and not to
  // F2, so just B grows.
  expect(grown()).toEqual([true, true, true, false, false])
  const [first] = widths()
  select('A1')
  cmd.setStyle({ size: 30 })
  expect(widths()[0]).toBeGreaterThanOrEqual(first)
  cmd.undo()
  expect(widths()[0]).toBe(first)
})

test('larger letters cut no words that had room, and a title goes on beside its column', () => {
  const { sheet, cmd, select } = desk([['a title over all of the columns'], [null, 'Hana 10'], [null, 'Rim']])
  const widths = () => [0, 1].map(c => sheet.colWidth(c))
  const [first, second] = widths()
  select('A1:B3')
  cmd.setStyle({ color: '#ff0000' })
  expect(widths()).toEqual([first, second])
  cmd.setStyle({ size: 24 })
  // The title in A1 runs on into the empty cells beside it and asks for no width. The words in
  // column B had room before, and B has to grow to keep it.
  expect(widths()).toEqual([first, expect.toSatisfy(width => width > second)])
  cmd.undo()
  expect(widths()).toEqual([first, second])
})

test('columns are fitted to what a formula shows in them, too', async () => {
  const { sheet, cmd, select } = desk([
    ['=D1:E2', null, null, 'a', 'b'],
    [null, null, null, 'Club of Sousse', 'Hammam Sousse'],
  ])
  const widths = () => [0, 1, 3, 4].map(c => sheet.colWidth(c))
  select('A1:E1')
  cmd.autoFit('cols')
  // The formula in A1 fills A1:B2 with the texts of D1:E2, so the fitted pairs must be equal. The
  // comparison after it makes sure that they were fitted to their texts and not simply left alike.
  await vi.waitFor(() => expect(widths().slice(0, 2)).toEqual(widths().slice(2)))
  expect(widths()[0]).toBeGreaterThan(widths()[1])
})

test('a row that nobody has given a height shows all lines of what a step writes in it', () => {
  const { book, sheet, cmd, select, keys } = desk([['x'], ['a title that goes on for some lines']])
  const usual = sheet.usualHeight
  const heights = () => [0, 1, 2, 3].map(r => sheet.rowHeight(r))
  const tall = () => heights().map(height => height > usual)
  select('B1')
  keys('one[Alt+Enter]two[Enter]')
  // A line break in an entry turns on wrapping by itself. Without it the cell would show one line
  // and the row would not grow.
  expect([sheet.cell(0, 1), tall()]).toEqual([
    { v: 'one\ntwo', s: { wrap: true } },
    [true, false, false, false],
  ])
  select('A2')
  cmd.setStyle({ wrap: true })
  // The height is recorded as set automatically, which lets it change again later. Undo takes it
  // back together with the wrapping that caused it.
  expect([tall(), sheet.rows.get('1')?.auto]).toEqual([[true, true, false, false], true])
  cmd.undo()
  expect(tall()).toEqual([true, false, false, false])
  cmd.redo()
  select('B1')
  keys('one[Enter]')
  expect(tall()).toEqual([false, true, false, false])
  book.setRowHeight(sheet, [2], 25)
  select('A3')
  cmd.pasteData('"one\ntwo\nthree"\n"one\ntwo"', '')
  // Row 3 has been given 25 and keeps it, though three lines were pasted into it. Row 4 was left
  // alone and grows to 43 for its two lines.
  expect(heights().slice(2)).toEqual([25, 43])
})

test('a row follows its lines and letters from the height of its file, but not from one that somebody gave it', () => {
  const { sheet, cmd, select } = desk([['a title that goes on'], ['a title that goes on'], ['x'], ['x']])
  // All four rows start at the same height, and `auto` makes the difference: rows 1 and 3 may
  // follow their content, while rows 2 and 4 must keep 20.
  for (const r of [0, 2]) sheet.rows.set(String(r), { h: 20, auto: true })
  for (const r of [1, 3]) sheet.rows.set(String(r), { h: 20 })
  select('A1:A2')
  cmd.setStyle({ wrap: true })
  select('A3:A4')
  cmd.setStyle({ size: 24 })
  const tall = () => [0, 1, 2, 3].map(r => layoutOf(sheet).rowH(r) > 30)
  expect(tall()).toEqual([true, false, true, false])
  // At this width the wrapped title fits on one line, so row 1 shrinks. Row 3 is tall because of
  // its letters and stays so.
  cmd.resize('cols', [0], 300)
  expect(tall()).toEqual([false, false, true, false])
  cmd.undo()
  expect(tall()).toEqual([true, false, true, false])
  sheet.rows.set('2', { h: 47, auto: true }) // as it was saved with these letters
  select('A3')
  cmd.setStyle({ size: 11 })
  select('A1')
  cmd.setStyle({ wrap: undefined })
  expect(tall()).toEqual([false, false, false, false])
})

test('rows stay as they are when a column is hidden, and what stands in it asks for no lines until it is shown', () => {
  const { sheet, cmd, select, keys } = desk([['x', 'a title that goes on for some lines']])
  select('A1:B1')
  cmd.setStyle({ wrap: true })
  const tall = sheet.rowHeight(0)
  select('B1')
  cmd.hide('cols', true)
  // Hiding the column is no reason to measure the row again, so it keeps the height that the
  // hidden title needed.
  expect([tall > sheet.usualHeight, sheet.rowHeight(0)]).toEqual([true, tall])
  select('A1')
  keys('y[Enter]')
  // Typing in A1 does measure the row again. The title in hidden column B is then left out, until
  // showing the column brings its height back.
  expect(sheet.rowHeight(0)).toBe(sheet.usualHeight)
  select('A1:C1')
  cmd.hide('cols', false)
  expect(sheet.rowHeight(0)).toBe(tall)
})

test('a row shows all lines of a result that another cell changes, on screen and beside it', () => {
  const failed = '=IF(A$1<50,"physics, chemistry and biology","")'
  const { ctl, sheet, cmd, select, keys } = desk([[80], [failed], [null], [null], [null], [failed], ['x']])
  // Stands in for a grid scrolled to the top with one row to a page. The second formula, in row 6,
  // therefore lies well outside what is shown and must be measured as well.
  ctl.grid = { scrollPos: () => ({ x: 0, y: 0 }), pageRows: () => 1 } as typeof ctl.grid
  const tall = () => [0, 1, 5, 6].map(r => sheet.rowHeight(r) > sheet.usualHeight)
  select('A2:A7')
  cmd.setStyle({ wrap: true })
  const type = (mark: string) => {
    select('A1')
    keys(`${mark}[Enter]`)
    return tall()
  }
  // With 80 in A1 both formulas give an empty text. With 20 they give a long one, and both rows
  // must grow although the step wrote to A1 alone.
  expect([tall(), type('20')]).toEqual([
    [false, false, false, false],
    [false, true, true, false],
  ])
  cmd.undo()
  expect(tall()).toEqual([false, false, false, false])
  cmd.redo()
  expect(type('90')[1]).toBe(false)
})

test('a column that came with a file at the usual width grows only for a number that has no room', () => {
  const { book, sheet, select, keys } = desk([['x', 1]])
  // Marks the sheet as read from a file, whose usual widths are to be respected. The long code in
  // A1 therefore leaves no column record at all, while a number that does not fit still widens its
  // column.
  book.setSheet(sheet.id, { fromFile: { sheet: 0 } })
  const usual = sheet.colWidth(0)
  select('A1')
  keys('0749654541234[Enter]')
  expect(sheet.cols.size).toBe(0)
  select('B1')
  keys('12345678901[Enter]')
  expect([sheet.colWidth(0), sheet.colWidth(1) > usual]).toEqual([usual, true])
  // Without their cents, totals would look like others.
  select('C1')
  keys('=4614065.859999999/3*3[Enter]')
  select('D1')
  // The quotient has endless decimals, and showing fewer of them misleads nobody, so this column
  // keeps its width.
  keys('=100000/7[Enter]')
  expect([sheet.colWidth(2) > usual, sheet.colWidth(3)]).toEqual([true, usual])
})

test('results that others than the sheet shown change have room on screen and in files, which is no change', () => {
  const { book, select, keys, ctl, cmd } = desk([[5]])
  onTestFinished(keepResultWidths(ctl)!)
  book.addSheet('Totals')
  const totals = book.sheetByName('Totals')!
  put(book, totals, [['=Sheet1!A1', '=Sheet1!A1', '=Sheet1!A1']])
  book.setColWidth(totals, [1], 40)
  select('A1')
  keys('1,234,567,890.50[Enter]')
  // The state of the document is noted before any fitting. Widths made for results must leave it
  // as it is, or merely looking at a sheet would count as a change.
  const [usual, state] = [totals.colWidth(0), Y.encodeStateVector(book.ydoc)]
  const widens = (c: number) => fitResults(ctl, totals, [{ r: 0, c }])
  // The first call widens the column, the second finds it wide enough, and the third meets a width
  // of 40 that somebody has set.
  expect([widens(0), widens(0), widens(1)]).toEqual([true, false, false])
  const wide = totals.colWidth(0)
  expect([wide > usual, totals.colWidth(1), totals.colWidth(2)]).toEqual([true, 40, usual])
  fitSheets(ctl)
  expect(totals.colWidth(2)).toBe(wide)
  expect(Y.encodeStateVector(book.ydoc)).toEqual(state)
  ctl.showSheet(totals.id)
  select('C2')
  keys('123,456.50[Enter]')
  // This width comes from a typed entry, so it is stored with the step, marked as automatic, and
  // undo takes it back.
  expect(totals.cols.get('2')).toMatchObject({ auto: true })
  cmd.undo()
  const { cols, narrow } = snapshotOf(book, ctl.calc).sheets[1]
  expect(cols).toEqual({ 0: { w: wide, auto: true }, 1: { w: 40 }, 2: { w: wide, auto: true } })
  expect(narrow).toEqual({ 0: {}, 2: {} })
  shiftLines(book, totals, { axis: 'rows', at: 0, count: 1 })
  expect(totals.colWidth(0)).toBe(wide)
  shiftLines(book, totals, { axis: 'cols', at: 0, count: 1 })
  // Widths made for results move along with their columns. The inserted first column has the usual
  // width, and the others follow one place further on.
  expect([0, 1, 2, 3].map(c => totals.colWidth(c))).toEqual([usual, wide, 40, wide])
})

test('a typed number has room beside the icon that a rule gives it', () => {
  const { sheet, select, keys, ctl } = desk([])
  select('A1')
  keys('1,234,567,890.50[Enter]')
  const width = sheet.colWidth(0)
  // Without an icon the number already fits after typing, so there is nothing to do. The icon
  // takes room from the same cell, and the column has to grow.
  expect([false, true].map(hasIcon => fitResults(ctl, sheet, [{ r: 0, c: 0, hasIcon }]))).toEqual([
    false,
    true,
  ])
  expect(sheet.colWidth(0)).toBeGreaterThan(width)
})

test('arrows move a new chart, which stands beside its whole table, and after Escape the cells again', () => {
  const { cmd, book, sheet, select, keys, active } = desk([
    ['item', 'price', 'sold', 'left'],
    ['pen', 3, 4, 5],
  ])
  const anchor = () => [...sheet.objects.values()][0].anchor
  select('A1:B2')
  cmd.ins.chart('column')
  // The selection ends at column B, but the table goes on to D. With one free column between, the
  // chart starts at index 5.
  expect(anchor()).toEqual({ r: 0, c: 5, dx: 0, dy: 0 })
  keys('[ArrowRight][ArrowUp][Shift+ArrowDown]')
  // An arrow moves the chart by 1 and with Shift by 10. ArrowUp has no effect at the top edge, and
  // the active cell stays in A1 throughout.
  expect([anchor(), active()]).toEqual([{ r: 0, c: 5, dx: 1, dy: 10 }, 'A1'])
  cmd.undo()
  expect(anchor()).toEqual({ r: 0, c: 5, dx: 1, dy: 0 })
  book.setSheet(sheet.id, { rtl: true })
  keys('[Shift+ArrowRight]')
  // In a sheet that runs from right to left, moving right means moving towards the first column.
  // From an offset of 1 in column 5, ten steps lead into column 4.
  expect(anchor()).toMatchObject({ c: 4 })
  keys('[Escape][ArrowDown]')
  expect([anchor().dy, active()]).toEqual([0, 'A2'])
})

// No entry is marked at first, so the first ArrowDown marks Amman and the second Irbid. Left and
// right do not move the mark. Enter and Tab pick the entry and leave the selection on C2.
test.each([
  ['[End][Enter]', 'Zarqa'],
  ['[End][Home][ArrowRight][Tab]', 'Amman'],
  ['[ArrowDown][ArrowDown][ArrowUp][Enter]', 'Amman'],
  ['[PageDown][PageUp][ArrowDown][Enter]', 'Irbid'],
])('%s belongs to the open list of a cell', (pressed, picked) => {
  const { ctl, book, sheet, keys, selected } = desk([['a'], ['b', 'c', null]])
  const rule = { range: parseRange('C2')!, type: 'list', a: 'Amman,Irbid,Salt,Zarqa' } as const
  book.setSheet(sheet.id, { validations: [rule] })
  ctl.selectCell(1, 2)
  setDropdown(ctl, true)
  keys(pressed)
  expect([selected(), sheet.cell(1, 2)?.v]).toEqual(['C2', picked])
})

test('an open list stays as it is while others insert and rename its entries, and picks none that is gone', () => {
  const { ctl, book, sheet, keys } = desk([['Hall 1'], ['Hall 2'], ['Hall 3']])
  const rule = { range: parseRange('C1')!, type: 'list', a: '=$A$1:$A$3' } as const
  book.setSheet(sheet.id, { validations: [rule] })
  ctl.selectCell(0, 2)
  setDropdown(ctl, true)
  keys('[ArrowDown][ArrowDown]')
  // The new entry comes in above the marked one, in second place. Enter must pick Hall 2, which
  // was marked, and not whatever now stands at its old position.
  shiftCells(book, sheet, 'rows', 1, 1)
  book.setCell(sheet, 1, 0, { v: 'Hall 1b' })
  keys('[Enter]')
  expect(sheet.cell(0, 2)?.v).toBe('Hall 2')
  setDropdown(ctl, true)
  keys('[End]')
  // The marked entry, Hall 3, is renamed before Enter. Nothing is picked then, and the cell keeps
  // Hall 2.
  book.setCell(sheet, 3, 0, { v: 'Library' })
  keys('[Enter]')
  expect(sheet.cell(0, 2)?.v).toBe('Hall 2')
  // The list has stayed open after the refused pick and now offers the new name, so it need not be
  // opened again.
  keys('[End][Enter]')
  expect(sheet.cell(0, 2)?.v).toBe('Library')
})
