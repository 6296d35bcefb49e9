/*
 * Checks both directions of an entry: what typed or pasted text becomes in a cell, and what the
 * edit box shows of it, which must read back as the same value. The first tables call the
 * functions on single cells; later tests build a small book or rows of fields, because neighbours
 * decide how a text is read. Others cover shown values, narrow columns and the steps of decimals.
 * Expected dates are serial numbers, with 46,193 for 20 June 2026, and the short date depends on
 * the computer's region.
 */
import { describe, expect, test } from 'vitest'
import { bookOf } from '../../testing/books'
import { serialOf } from '../dates'
import type { CellRecord } from '../records'
import { pasteText } from '../textToCells'
import { cellToEntry, commitEntry, entryToCell } from './entry'
import { display, fitNumber, SHORT_DATE, stepDecimals } from './formats'
import { fieldReader, mannersOf } from './typedFields'

// The tests run on US English computers, and on others: a day past the 12th reads alike on both.
const JUNE_20 = SHORT_DATE.startsWith('d') ? '20/6/2026' : '6/20/2026'
/**
 * The same day in the order that this computer does not use. As 20 is no month, it can be read in
 * one way only, and the cell takes the format of that order.
 */
const OTHER_ORDER = SHORT_DATE.startsWith('d') ? '6/20/2026' : '20/6/2026'
const OTHER_DATE = SHORT_DATE.startsWith('d') ? 'm/d/yyyy' : 'd/m/yyyy'

// The third entry is the format that the text brings along; without one, the cell must have no
// style at all.
describe('typed text', () => {
  test.each<[string, CellRecord['v'], string?]>([
    ['12%', 0.12, '0%'],
    ['١٢٫٥٪', 0.125, '0.00%'],
    ['١٬٢٣٤', 1234, '#,##0'],
    ['١٢٣', 123],
    ['1e3', 1000],
    ['.5', 0.5],
    ['+5', 5],
    [' true ', true],
    ['=', '='],
    ["'123", '123'],
    ['$5', 5, '"$"#,##0'],
    ['5.50 ر.س', 5.5, '#,##0.00 "ر.س"'],
    ['12.525 د.أ', 12.525, '#,##0.000 "د.أ"'],
    ['1.5 ر.ع', 1.5, '#,##0.000 "ر.ع"'],
    ['1,234.567', 1234.567, '#,##0.000'],
    [JUNE_20, 46_193, SHORT_DATE],
    ['20 يونيو 2026', 46_193, '[$-C01]d mmmm yyyy'],
    ['٢٠ حزيران ٢٠٢٦', 46_193, '[$-2C01]d mmmm yyyy'],
    ['السبت، 20 يونيو 2026', 46_193, '[$-C01]d mmmm yyyy'],
    ['5 ابريل 2024', 45_387, '[$-C01]d mmmm yyyy'],
    ['June 2006', 38_869, 'mmm-yy'],
    ['MAR2', 'MAR2'],
    ['June 20, 2026', 46_193, 'd-mmm-yy'],
    ['5:30 م', 0.7291666666666666, '[$-C01]h:mm AM/PM'],
    ['5 م', '5 م'],
    ['5:30 مساءً', 0.7291666666666666, '[$-C01]h:mm AM/PM'],
    ['٥:٣٠ص', 0.22916666666666666, '[$-C01]h:mm AM/PM'],
    ['12.5م', '12.5م'],
    ['ر.س 1,250.50', 1250.5, '"ر.س "#,##0.00'],
    ['12:70', '12:70'],
    ['120:30', 120.5 / 24, '[h]:mm:ss'],
    ['120:70', '120:70'],
    [OTHER_ORDER, 46_193, OTHER_DATE],
    ['32/13/2026', '32/13/2026'],
    ['5123456789012346', '5123456789012346'],
    ['4111111111111110', '4111111111111110'],
    ['123456789012345000', '123456789012345000'],
    ['1000000000000000000', 1e18],
    ['5 a.m', '5 a.m'],
    [' text ', ' text '],
  ])('%s becomes %s', (text, v, fmt) => {
    // Long figures differ by their zeros: 123456789012345000 has 15 of 18 digits before them and
    // stays a text, while 1000000000000000000 has one of 19 and becomes an amount.
    expect(entryToCell(text)).toEqual(fmt ? { v, s: { fmt } } : { v })
  })

  test('keeps the look, and the Text format keeps the text', () => {
    // The picture goes, as the new value takes its place; the note stays. The cell's own 0.0 wins
    // over the 0% that was typed.
    expect(entryToCell('12%', { s: { fmt: '0.0' }, note: 'n', pic: 'p' })).toEqual({
      v: 0.12,
      s: { fmt: '0.0' },
      note: 'n',
    })
    expect(entryToCell('TRUE', { s: { fmt: '@' } }).v).toBe('TRUE')
    // Under a percent format, a bare 15 is divided by 100, but 0.15 is below 1 and stays.
    expect(['15', '0.15', '15%'].map(text => entryToCell(text, { s: { fmt: '0%' } }).v)).toEqual([
      0.15, 0.15, 0.15,
    ])
    // A formula is recognised before the Text format is looked at.
    expect(entryToCell('=1+1', { s: { fmt: '@' } }).f).toBe('=1+1')
  })

  // The last entry is the format afterwards, and its absence means that the old one was dropped.
  // Under d-mmm, 46193 has the five digits of a day number and keeps the format; 0 and 4E4 lose
  // it. 26:15 is more than one day, so h:mm would show 2:15 and gives way to a format for lengths.
  test.each<[string, string, CellRecord['v'], string?]>([
    ['d-mmm', '1,200.50', 1200.5, '#,##0.00'],
    ['d-mmm', '$4', 4, '"$"#,##0'],
    ['d-mmm', '12%', 0.12, '0%'],
    ['d-mmm', '4E4', 40_000],
    ['d-mmm', '0012', '0012', 'd-mmm'],
    ['d-mmm', '46193', 46_193, 'd-mmm'],
    ['d-mmm', '0', 0],
    ['h:mm', '0', 0, 'h:mm'],
    ['#,##0.00', JUNE_20, 46_193, SHORT_DATE],
    ['#,##0.00', '12%', 0.12, '#,##0.00'],
    ['#,##0.0000', '10,8450', 10.845, '#,##0.0000'],
    ['h:mm', '26:15', 26.25 / 24, '[h]:mm:ss'],
    ['h:mm', '19:15', 19.25 / 24, 'h:mm'],
    ['[h]:mm', '26:15', 26.25 / 24, '[h]:mm'],
  ])('in a cell for %s, %s is no value of the other kind', (fmt, text, v, expected) => {
    const { s, ...cell } = entryToCell(text, { s: { fmt } })
    expect([cell.v, s?.fmt]).toEqual([v, expected])
  })
})

// Texts get an apostrophe where typing them could give something else. Seconds appear when there
// are some: 120.5 hours and 9 seconds read 120:30:09 although the format stops at minutes. A
// negative time cannot be shown as a date and stays a number.
test.each<[CellRecord, string]>([
  [{ v: '123' }, "'123"],
  [{ v: '-5' }, "'-5"],
  [{ v: '=5' }, "'=5"],
  [{ v: '=x', s: { fmt: '@' } }, "'=x"],
  [{ v: "'tis" }, "''tis"],
  [{ v: '$5' }, "'$5"],
  [{ v: 0.375, s: { fmt: '[h]:mm' } }, '9:00'],
  [{ v: 26.25 / 24, s: { fmt: '[h]:mm:ss' } }, '26:15'],
  [{ v: 120.5 / 24 + 9 / 86_400, s: { fmt: '[h]:mm' } }, '120:30:09'],
  [{ v: 0.5 + 1 / 86_400, s: { fmt: 'h:mm AM/PM' } }, '12:00:01'],
  [{ v: 'abc' }, 'abc'],
  [{ v: 0.1 + 0.2 }, '0.3'],
  [{ v: 0.125, s: { fmt: '0%' } }, '12.5%'],
  [{ v: 46_193, s: { fmt: 'yyyy-mm-dd' } }, JUNE_20],
  [{ v: 46_193.5, s: { fmt: 'yyyy-mm-dd' } }, `${JUNE_20} 12:00`],
  [{ v: 46_193.5 + 7 / 86_400, s: { fmt: 'yyyy-mm-dd' } }, `${JUNE_20} 12:00:07`],
  [{ v: -0.5, s: { fmt: '[h]:mm' } }, '-0.5'],
  [{ f: '=A1', v: 3 }, '=A1'],
])('the edit box shows %o as %s', (cell, text) => {
  expect(cellToEntry(cell)).toBe(text)
})

test('an edit that changes no text writes nothing', () => {
  // The fraction holds parts of a second that the edit box does not show, so writing the same text
  // back would lose them.
  const time = { v: 46_193.123456, s: { fmt: 'h:mm:ss' } }
  const { book, sheet } = bookOf([[time, { pic: 'data:x' }]])
  expect(commitEntry(book, sheet, 0, 0, cellToEntry(time))).toBe(false)
  // A picture has an empty entry, too. Without `emptied`, an empty text counts as unchanged and
  // the picture stays.
  expect(commitEntry(book, sheet, 0, 1, '')).toBe(false)
  expect([sheet.cell(0, 0), sheet.cell(0, 1)]).toEqual([time, { pic: 'data:x' }])
  // Another text is a real edit, and the number replaces the picture.
  expect(commitEntry(book, sheet, 0, 1, '5')).toBe(true)
  expect(sheet.cell(0, 1)).toEqual({ v: 5 })
})

test('24E15 is a code among codes, and a number under a heading such as CO2', () => {
  const { book, sheet } = bookOf([['K55012', 'CO2'], ['0045']])
  // K55012 and 0045 stand right above, and two codes in a row make 24E15 a third one.
  commitEntry(book, sheet, 2, 0, '24E15')
  // CO2 is a single code above, which may be a heading, so 1E3 is read as 1000.
  commitEntry(book, sheet, 1, 1, '1E3')
  expect([sheet.cell(2, 0), sheet.cell(1, 1)]).toEqual([{ v: '24E15' }, { v: 1000 }])
})

// -7384 seconds are 2 hours, 3 minutes and 4 seconds below zero. With one section the text has a
// minus; with a second section for negative numbers, the brackets stand for it. A format that
// cannot be read leaves the plain number.
describe('shown values', () => {
  test.each([
    [null, undefined, { text: '', align: 'left', number: false }],
    [{ message: '#N/A' }, undefined, { text: '#N/A', align: 'center', number: false }],
    [-5, '0.00;[Red]-0.00', { text: '-5.00', align: 'right', number: true, color: '#c00000' }],
    ['x', '0;0;0;"<"@">"', { text: '<x>', align: 'left', number: false }],
    [
      5,
      '_("$"* 0.00_)',
      { text: ' $5.00 ', align: 'right', number: true, filled: { parts: [' $', '5.00 '], by: ' ' } },
    ],
    [5, 'bogus[', { text: '5', align: 'right', number: true }],
    [-7384 / 86_400, '[h]:m:s', { text: '-2:3:4', align: 'right', number: true }],
    [-7384 / 86_400, '[h]:mm;([h]:mm)', { text: '(2:03)', align: 'right', number: true }],
  ])('%o under %s', (value, fmt, shown) => {
    expect(display(value, fmt ? { fmt } : undefined)).toEqual(shown)
  })

  test('General numbers shrink to their column', () => {
    // The measure is the length of the text, so widths here count characters.
    const shrink = (value: number, width: number, fmt?: string) =>
      fitNumber(value, fmt, width, text => text.length)
    expect(shrink(1_234_567.891, 7)).toBe('1234568')
    // Twelve digits do not fit into 7, but 1.2E+11 has exactly 7 characters.
    expect(shrink(123_456_789_012, 7)).toBe('1.2E+11')
    expect(shrink(0.000015, 6)).toBe('1.5E-5')
    // A chosen format is not shortened: null says that there is no shorter text.
    expect(shrink(5, 9, '0.00')).toBeNull()
  })
})

// Without a format, the decimals are counted from the value: 2.71459 has five, and one less gives
// 0.0000. With one, the value does not matter: both sections change together, quoted zeros and
// dates stay, and 0 has no decimal to lose.
test.each<[string | undefined, number, 1 | -1, string]>([
  ['#,##0', 5, 1, '#,##0.0'],
  ['0.00%;[Red]-0.00%', 5, 1, '0.000%;[Red]-0.000%'],
  ['0', 5, -1, '0'],
  ['General', 5, 1, '0.0'],
  [undefined, 2.71459, -1, '0.0000'],
  [undefined, 1e6 * Math.PI, 1, '0.0000'],
  [undefined, 1.5e-9, 1, '0.00E+00'],
  [undefined, 6.022e23, -1, '0.00E+00'],
  ['m/d/yyyy', 5, 1, 'm/d/yyyy'],
  ['000', 5, 1, '000.0'],
  ['[$-2000401]"0" 0.0', 5, 1, '[$-2000401]"0" 0.00'],
])('one decimal: %s of %d by %d is %s', (fmt, value, delta, expected) => {
  expect(stepDecimals(fmt, value, delta)).toBe(expected)
})

// 13 can only be a day, so 3/4/2026 in the row above it is 3 April, ten days before 13 April.
test('a date that fits only one order tells that of all its column', () => {
  const rows = [['3/4/2026'], ['13/4/2026'], ['x']]
  const cellOf = fieldReader(mannersOf(rows))
  expect(rows.map(([field]) => cellOf(field, 0).v)).toEqual([46_115, 46_125, 'x'])
})

// Each case has rows of fields and the values expected of them, with undefined for an empty field.
// Evidence may come from the next column: 5.608,00 has a decimal comma, so 12/07/2026 beside it is
// 12 July. In 2.1.27 8:00, the time adds 8/24, a third of a day.
test.each<[string, string[][], CellRecord['v'][][]]>([
  [
    'card numbers, whatever they end in',
    [['4111111111111111'], ['4111111111111110'], ['4000000000000000']],
    [['4111111111111111'], ['4111111111111110'], ['4000000000000000']],
  ],
  [
    'order numbers beside dates with a year',
    [
      ['12-27', '20.11.2026'],
      ['1-27', '21.11.2026'],
      ['11-2', ''],
    ],
    [
      ['12-27', 46_346],
      ['1-27', 46_347],
      ['11-2', undefined],
    ],
  ],
  [
    'a due date beside a day past the 12th, and one with dots',
    [['20/06/2026', '01/07/2026', '01.07.2026']],
    [[46_193, 46_204, 46_204]],
  ],
  [
    'days up to the 12th beside decimal commas',
    [
      ['01/07/2026', '5.608,00'],
      ['12/07/2026', '7,5'],
    ],
    [
      [46_204, 5608],
      [46_215, 7.5],
    ],
  ],
  [
    'days with as few digits as they need, beside versions and headings',
    [
      ['1.12.26', '2.4.12', '1.2.10', '1.12.26'],
      ['10.12.26', '2.4.13', '1.2.9', '2.12.26'],
      ['2.1.27 8:00', '', '10.11.12', ''],
    ],
    [
      [46_357, '2.4.12', '1.2.10', 46_357],
      [46_366, '2.4.13', '1.2.9', 46_358],
      [46_389 + 1 / 3, undefined, '10.11.12', undefined],
    ],
  ],
  [
    'pairs of which one is no day',
    [['12-27'], ['3/4'], ['40-2'], ['12-2027']],
    [['12-27'], ['3/4'], ['40-2'], ['12-2027']],
  ],
  [
    'days without a year',
    [['Day'], ['27/12'], ['3/4']],
    [['Day'], [serialOf(new Date().getFullYear(), 11, 27)], [serialOf(new Date().getFullYear(), 3, 3)]],
  ],
])('a column tells what its texts are: %s', (_, rows, values) => {
  // The manners are gathered from all rows before any field is read, so a later row can settle an
  // earlier one.
  const cellOf = fieldReader(mannersOf(rows))
  expect(rows.map(row => row.map((field, c) => cellOf(field, c).v))).toEqual(values)
})

test('a column keeps the order of day and month of its first date', () => {
  const { book, sheet } = bookOf([['date'], [], [], [], ['date'], [{ v: 46_000, s: { fmt: 'dd/mm/yyyy' } }]])
  // Gives the stored value and the text of the edit box, since a right day could still be shown in
  // the wrong order.
  const type = (r: number, text: string) => {
    commitEntry(book, sheet, r, 0, text)
    return [sheet.cell(r, 0)?.v, cellToEntry(sheet.cell(r, 0))]
  }
  // The calls run in this order and build on each other: 18/12 sets the day in front, 1/12 follows
  // it, and 12/20, which fits the other order alone, is still shown as 20/12.
  expect([type(1, '18/12/2026'), type(2, '1/12/2026'), type(3, '12/20/2026')]).toEqual([
    [46_374, '18/12/2026'],
    [46_357, '1/12/2026'],
    [46_376, '20/12/2026'],
  ])
  // Row 6 goes by the date above it, and row 5 by the format that it has itself.
  expect([type(6, '5/6/2026'), type(5, '7/6/2026')]).toEqual([
    [46_178, '5/6/2026'],
    [46_180, '7/6/2026'],
  ])
  // A plain number under dates is no date; this cell is then the target of the paste below.
  expect(type(7, '12')).toEqual([12, '12'])
  pasteText(book, sheet, '3/4/2026', { r: 7, c: 0 })
  expect([sheet.cell(7, 0)?.v, cellToEntry(sheet.cell(7, 0))]).toEqual([46_115, '3/4/2026'])
})

test.each([
  ['yyyy\\-mm\\-dd', '2026-12-01', 'yyyy\\-mm\\-dd'],
  ['dd.mm.yyyy', '1.12.26', 'dd.mm.yyyy'],
  ['d-mmm-yy', '3/4', 'd-mmm-yy'],
  ['d-mmm', '3/4', 'd-mmm'],
  ['d-mmm', '3/4/2026', SHORT_DATE],
  ['mmm yyyy', '3/4/2026', SHORT_DATE],
  ['dddd', '3/4/2026', SHORT_DATE],
])('under dates as %s, %s is shown as %s', (above, text, fmt) => {
  const { book, sheet } = bookOf([[{ v: 46_000, s: { fmt: above } }]])
  // Typing fills row 1 and pasting row 2, and both must end in the same format. A date with its
  // year does not go on in d-mmm or mmm yyyy, which would hide a part of it.
  commitEntry(book, sheet, 1, 0, text)
  pasteText(book, sheet, text, { r: 2, c: 0 })
  expect([1, 2].map(r => sheet.cell(r, 0)?.s?.fmt)).toEqual([fmt, fmt])
})

test('"June 6" is a day of this year in either order', () => {
  const year = new Date().getFullYear()
  // Months count from 0 here, so 5 is June.
  const june6 = serialOf(year, 5, 6)
  expect(['June 6', '6 June', 'يونيو 6'].map(text => entryToCell(text).v)).toEqual([june6, june6, june6])
})
