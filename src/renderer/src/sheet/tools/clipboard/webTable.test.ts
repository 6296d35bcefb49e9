// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { cellsIn } from '../../../lib/clipboard'
import { copyRange } from '../../model/clipboard'
import type { CellRecord } from '../../model/records'
import { pasteText } from '../../model/textToCells'
import { bookOf, CALC } from '../../testing/books'
import { htmlTableToText, withLooks } from './webTable'

// Each case gives the HTML and the text expected of it, with tabs between fields and breaks
// between rows. Where a cell reaches over several columns or rows, the places it covers become
// empty fields, so a over two columns with b beside it gives a, an empty field and b. A field that
// begins with a quote is wrapped and its quotes doubled: "a becomes """a". Null stands for HTML
// without a table.
test.each([
  ['no table', '<p>a</p>', null],
  ['blanks and breaks', '<table><tr><th> a\n b <td>c<br>d</table>', 'a b\tc d'],
  [
    'paragraphs',
    '<table><tr><td><p>12</p><p>34</p><td>a<div>b</div>c<td><b>5</b>6</table>',
    '12 34\ta b c\t56',
  ],
  [
    'a remark in its cell',
    '<table><tr><td sdval="24"><comment>paid 3</comment>24</td><td>x</table>',
    '24\tx',
  ],
  ['a cell over columns', '<table><tr><td colspan=2>a<td>b<tr><td>c<td>d<td>e</table>', 'a\t\tb\nc\td\te'],
  ['a cell over rows', '<table><tr><td rowspan=2>a<td>b<tr><td>c<tr><td>d</table>', 'a\tb\n\tc\nd'],
  [
    'cells that end over rows at the side',
    '<table><tr><td>a<td rowspan=3>b<td rowspan=2>c<tr><td>d<tr><td>e<td>f</table>',
    'a\tb\tc\nd\t\t\ne\t\tf',
  ],
  ['a quote that opens no field', '<table><tr><td>"a<td>b</table>', '"""a"\tb'],
  ['an apostrophe that is a letter', "<table><tr><td>'Abbas<td>'007</table>", "''Abbas\t'007"],
])('htmlTableToText: %s', (_name, html, text) => {
  expect(htmlTableToText(html)).toBe(text)
})

// The second value must equal what the first cell holds, although its shown text may say less:
// 11.4975 in 0.00 shows two decimals, and 46,023 in yyyy only a year. Texts that look like a
// number or a formula must stay texts.
test.each<[CellRecord, CellRecord['v']]>([
  [{ v: '0501234567' }, '0501234567'],
  [{ v: '=x' }, '=x'],
  [{ v: '"12" <b>' }, '"12" <b>'],
  [{ v: 'two\nlines 2' }, 'two\nlines 2'],
  [{ v: 'Nile Street\n  Cairo' }, 'Nile Street\n  Cairo'],
  [{ v: 6_221_031_490_123 }, 6_221_031_490_123],
  [{ v: 11.4975, s: { fmt: '0.00' } }, 11.4975],
  [{ v: 46_023, s: { fmt: 'yyyy' } }, 46_023],
  [{ v: 0.125, s: { fmt: '0.0%' } }, 0.125],
  [{ v: 0.1234, s: { fmt: '0%' } }, 0.1234],
  [{ v: 1690.152, s: { fmt: '#,##0.00' } }, 1690.152],
  [{ v: -1690.152, s: { fmt: '"$"#,##0.00' } }, -1690.152],
  [{ v: 1_690_152, s: { fmt: '#,##0,"K"' } }, 1_690_152],
  [{ v: 5, s: { fmt: '"Room "0' } }, 5],
])('%j copied to another workbook is %j there', (cell, value) => {
  const { sheet } = bookOf([[cell]])
  const at = { top: 0, left: 0, bottom: 0, right: 0 }
  const other = bookOf([])
  // Nothing but this text reaches the other book, as withLooks is not called, so the text itself
  // has to carry the full value.
  pasteText(other.book, other.sheet, htmlTableToText(copyRange(sheet, CALC, at, false).html)!, { r: 0, c: 0 })
  expect(other.sheet.cell(0, 0)?.v).toBe(value)
})

test('numbers stay the same in another workbook beside a text with a decimal comma', () => {
  // The comma in "<0,05" must not decide how its neighbours are read. Taken for a sign of decimal
  // commas, it could turn 14.233 into 14233 and 13,500 into 13.5.
  const column = [{ v: 13_500, s: { fmt: '#,##0' } }, { v: '<0,05' }, { v: 14.233 }]
  const { sheet } = bookOf(column.map(cell => [cell]))
  const { html } = copyRange(sheet, CALC, { top: 0, left: 0, bottom: 2, right: 0 }, false)
  const other = bookOf([])
  pasteText(other.book, other.sheet, htmlTableToText(html)!, { r: 0, c: 0 })
  expect(column.map((_, r) => other.sheet.cell(r, 0)?.v)).toEqual(column.map(({ v }) => v))
})

test('numbers that LibreOffice shows with decimal commas stay the same, and look so', () => {
  // Without a value the cell gets neither sdval nor sdnum, which is how LibreOffice marks a text.
  // The format code is the third part of sdnum, where decimalsShown looks for it.
  const cell = (text: string, value = '', code = '') =>
    `<tr><td${value && ` sdval="${value}" sdnum="1031;0;${code}"`}>${text}</td></tr>`
  const html = `<table border="0">${[
    cell('13,601', '13,6012', '0,000'),
    cell('1.075', '1075', '#.##0'),
    cell('12,5 %', '0,125', '0,0 %'),
    cell('05.01.2026', '46027', 'TT.MM.JJJJ'),
    cell('&lt;0,05'),
    cell('1/2'),
    cell('00123', '123', '00000'),
    cell('12,5', '12,5'),
    cell('1,075', '1,075'),
    cell('12,50 EUR', '12,5', '0,00 [$EUR]'),
  ].join('')}</table>`
  const { book, sheet } = bookOf([])
  const range = pasteText(book, sheet, htmlTableToText(html)!, { r: 0, c: 0 })!
  const looks = withLooks(html, sheet, range)!
  // withLooks only works out the writes. They have to be applied before the rows are read, or the
  // format of the first cell would be missing.
  book.setAllowedCells(looks)
  const rows = Array.from({ length: 10 }, (_, r) => sheet.cell(r, 0))
  // 13,601 is first read as 13601, too far from 13.6012; with a decimal point it comes within one
  // percent, and the full value is typed. 00123 keeps its zeros as a text, and "12,50 EUR" stays
  // one because it is no plain number.
  expect(rows.map(record => record?.v)).toEqual([
    ...[13.6012, 1075, 0.125, 46_027, '<0,05', '1/2'],
    ...['00123', 12.5, 1.075, '12,50 EUR'],
  ])
  // Only 0.000 comes from withLooks, which finds three decimals in the code 0,000. The codes #.##0
  // and "0,0 %" do not match there, so these formats come from the text as it was typed. The last
  // cell has no code, hence no format.
  expect([0, 1, 2, 7].map(r => rows[r]?.s?.fmt)).toEqual(['0.000', '#,##0', '0.00%', undefined])
  // With onlyFormats the decimals of LibreOffice are left out, even for a number that has no
  // format yet.
  const onlyNumbers = withLooks(html, bookOf([[{ v: 13.6012 }]]).sheet, range, new Set(), true)
  expect(onlyNumbers).toBeNull()
})

test('a number from LibreOffice goes on in the format of its new cell', () => {
  const html = '<table border="0"><tr><td sdval="12,5" sdnum="1031;0;0,00">12,50</td></tr></table>'
  const { book, sheet } = bookOf([[{ s: { fmt: '0%' } }]])
  // The text 12.50 goes into a cell formatted as a percentage and counts as 12.5%, which is 0.125.
  // Since the cell has a format already, withLooks adds none.
  const range = pasteText(book, sheet, htmlTableToText(html)!, { r: 0, c: 0 })!
  expect(sheet.cell(0, 0)).toEqual({ v: 0.125, s: { fmt: '0%' } })
  expect(withLooks(html, sheet, range)).toBeNull()
})

test('amounts in a table of a LibreOffice document are numbers beside a calculated one', () => {
  const html =
    '<table><tr><td><p>1,500</p></td></tr><tr><td sdval="1500" sdnum="1033;"><p>\n1500</p></td></tr></table>'
  // Paragraphs in the cells mean a document, where a missing sdval does not make 1,500 a text. So
  // it gets no apostrophe, although the cell below has an sdval.
  expect(htmlTableToText(html)).toBe('1,500\n1500')
})

test('the borders of a table come along, those of a cell over two columns around both', () => {
  const line = 'border: 1px solid #c00000'
  // In a table from right to left the sides are swapped, so the left border of b is expected as
  // br. Its 1.5pt are 2px, enough for medium, and black is left out as a colour.
  const html = `<table dir="rtl"><tr><td colspan=2 style="${line}">a<tr><td style="border-left: 1.5pt solid rgb(0, 0, 0)">b<td>c</table>`
  const { sheet } = bookOf([['a'], ['b', 'c']])
  const range = { top: 0, left: 0, bottom: 1, right: 1 }
  const red = { style: 'thin', color: '#c00000' }
  // The cell over two columns is written as two records. The first has no br and the second no bl,
  // as no line runs through the middle of the cell.
  expect(withLooks(html, sheet, range)?.records.map(record => [record?.v, record?.s])).toEqual([
    ['a', { bt: red, bb: red, bl: red }],
    [undefined, { bt: red, bb: red, br: red }],
    ['b', { br: { style: 'medium' } }],
  ])
  expect(withLooks('<table><tr><td>a</table>', sheet, range)).toBeNull()
})

test('cells copied to another workbook look as they did; without looks, only their numbers do', () => {
  const look = { b: true, fill: '#ffee00', fmt: '0.0%', bb: { style: 'thin' }, size: 14 }
  const cells = [
    { v: 'Rate', s: { font: 'Amiri "x"' } },
    { v: 0.0598249, s: { ...look, unlocked: true } },
    { v: 5 },
  ]
  const { sheet } = bookOf([cells])
  const range = { top: 0, left: 0, bottom: 0, right: 2 }
  const { html } = copyRange(sheet, CALC, range, false)
  const pasted = (onlyFormats: boolean) => {
    const other = bookOf([])
    pasteText(other.book, other.sheet, htmlTableToText(html)!, { r: 0, c: 0 })
    // The text goes in first, because withLooks builds its records on what the cells hold by then
    // and gives a format only to numbers and formulas.
    other.book.setAllowedCells(withLooks(html, other.sheet, range, new Set(), onlyFormats)!)
    return [0, 1, 2].map(c => other.sheet.cell(0, c))
  }
  expect(pasted(false)).toEqual([cells[0], { v: 0.0598249, s: look }, cells[2]])
  expect(pasted(true)).toEqual([{ v: 'Rate' }, { v: 0.0598249, s: { fmt: '0.0%' } }, cells[2]])
  // The list of looks now breaks off before its closing bracket, so parsing throws and looksOf
  // gives an empty list. Without data-format too, there is nothing left to write.
  const forged = html
    .replace(/ data-format="[^"]*"/, '')
    .replace(/looks="[^"]*"/, 'looks="[{&quot;fill&quot;:&quot;url(x)&quot;}, 5"')
  expect(withLooks(forged, sheet, range)).toBeNull()
})

test.each([
  ...['d/m/yyyy', 'm/d/yyyy', 'dd.mm.yyyy', 'd/m/yyyy h:mm', 'd/m/yyyy h:mm:ss.000'],
  ...['d mmm', 'mmm yyyy', 'yyyy', 'ddd d/m', 'h:mm', '[h]:mm', '0000000', ';;;'],
])('days copied to another workbook as %s are the same there, and look so', fmt => {
  // A quarter of a day is 6:00. Only the format with milliseconds gets 0.125 seconds on top, since
  // the others could not show them.
  const time = fmt.includes('ss.0') ? 46_054.25 + 0.125 / 86_400 : 46_054.25
  const { sheet } = bookOf([[{ v: 46_024, s: { fmt } }], [{ v: time, s: { fmt } }]])
  const range = { top: 0, left: 0, bottom: 1, right: 0 }
  const { html } = copyRange(sheet, CALC, range, false)
  const other = bookOf([])
  pasteText(other.book, other.sheet, htmlTableToText(html)!, { r: 0, c: 0 })
  other.book.setAllowedCells(withLooks(html, other.sheet, range)!)
  // Nine digits allow a difference of 5e-10 days, about 43 microseconds, so a lost millisecond
  // would still fail.
  expect([0, 1].map(r => other.sheet.cell(r, 0))).toEqual([
    { v: 46_024, s: { fmt } },
    { v: expect.closeTo(time, 9), s: { fmt } },
  ])
})

test('hidden columns and rows come along into workbooks, and texts and slides do not show them', () => {
  const { sheet } = bookOf([
    ['Anna', 4101, 'E'],
    ['Omar', 4102, 'L'],
    ['Lina', 4103, 'N'],
  ])
  // Keys count from zero: this hides the column of numbers and, below, the row of Omar. cellsIn
  // must drop both, while the text made from the HTML must equal the clip's own.
  sheet.cols.set('1', { hidden: true })
  sheet.rows.set('1', { hidden: true })
  const clip = copyRange(sheet, CALC, { top: 0, left: 0, bottom: 2, right: 2 }, false)
  expect(htmlTableToText(clip.html)).toBe(clip.text)
  expect(cellsIn(clip)?.map(row => row.map(({ text }) => text))).toEqual([
    ['Anna', 'E'],
    ['Lina', 'N'],
  ])
})
