/*
 * Runs number codes, form changes and theme colours through the dialog's functions without
 * rendering anything. Codes pass through `settingsOf` and back through `codeOf`; a style becomes a
 * form with `formOf`, and `changedKeys` then tells what OK would write. The theme is state shared
 * by the tests, so the one that changes it also puts it back.
 */
import { expect, test } from 'vitest'
import { FONT_SCHEMES } from '../../../themes'
import type { CellStyle } from '../../model/records'
import { applyTheme, DEFAULT_THEME } from '../../model/theme'
import { changedKeys, type FormatForm, formOf } from './form'
import { categoryOf, codeOf, type NumberSettings, settingsOf, withChoice } from './numberFormats'
import { themeGrid } from './Palette'

// The two custom rows come back letter for letter because `custom` still equals `stored`.
test.each([
  ['dddd, d mmmm yyyy', 'تاريخ'],
  ['d/m/yyyy h:mm', 'وقت'],
  ['m/d/yyyy h:mm', 'مخصص'],
  ['# ?/8', 'كسر'],
  ['0E+00', 'علمي'],
  ['0.000%', 'نسبة مئوية'],
  ['#,##0.00;[Red](#,##0.00)', 'رقم'],
  ['#,##0.00;[Red]-#,##0.00', 'رقم'],
  ['00000', 'خاص'],
  ['_(* #,##0_);_(* (#,##0);_(* "-"??_);_(@_)', 'محاسبة'],
  ['"ر.س"#,##0.0;("ر.س"#,##0.0)', 'عملة'],
  ['$#,##0', 'مخصص'],
])('%s is read as %s, and built again as it was', (code, category) => {
  expect([categoryOf(code), codeOf(settingsOf(code))]).toEqual([category, code])
})

// In the third row 0 decimals come with the category itself, so they count as chosen and the next
// symbol leaves them. In the last, 2 is not the 3 usual for that symbol, so it stays as well.
test.each<[string, Partial<NumberSettings>[], string]>([
  ['General', [{ cat: 'عملة' }, { symbol: 'ر.ع ' }], '"ر.ع "#,##0.000'],
  ['General', [{ symbol: 'د.ك ' }, { cat: 'محاسبة' }, { symbol: '$' }, { cat: 'عملة' }], '"$"#,##0.00'],
  ['General', [{ cat: 'عملة', decimals: 0 }, { symbol: 'د.أ ' }], '"د.أ "#,##0'],
  ['"ر.ع "#,##0.00', [{ negative: 'red' }], '"ر.ع "#,##0.00;[Red]"ر.ع "#,##0.00'],
])('%s with %j: a currency brings its decimals, unless others were chosen', (code, choices, built) => {
  expect(codeOf(choices.reduce(withChoice, settingsOf(code)))).toBe(built)
})

const ODD_FORMAT = '#,##0;[Red]-#,##0'
const GRADIENT = { from: '#ffffff', to: '#000000', angle: 0 }

// In the last row 9999 is cut to 409. The indent of -2 and the blank font come out without a
// value, just as in the untouched form, so the size alone is written.
test.each<[string, CellStyle, Partial<FormatForm>, CellStyle]>([
  ['nothing when nothing was touched', { fmt: ODD_FORMAT, size: 11, va: 'bottom', b: true }, {}, {}],
  ['the colour alone', { fmt: ODD_FORMAT, b: true }, { color: '#ff0000' }, { color: '#ff0000' }],
  ['a changed number format', { fmt: ODD_FORMAT }, { number: settingsOf('0%') }, { fmt: '0%' }],
  [
    'no format for an emptied code',
    { fmt: '0' },
    { number: { ...settingsOf('x'), custom: '' } },
    { fmt: undefined },
  ],
  [
    'a gradient in place of the fill',
    { fill: '#ff0000' },
    { grad: GRADIENT },
    { fill: undefined, grad: GRADIENT },
  ],
  ['wrapping in place of shrinking', { shrink: true }, { wrap: true }, { wrap: true, shrink: undefined }],
  ['a size within bounds', {}, { size: '9999', indent: '-2', font: ' ' }, { size: 409 }],
])('OK writes %s', (_name, style, changes, written) => {
  // Strict equality matters below: a key with the value undefined removes something, while an
  // absent key leaves the cell as it is.
  const first = formOf(style, false)
  expect(changedKeys(first, { ...first, ...changes })).toStrictEqual(written)
})

// `plainFont` asks for the theme at each call, so the theme must be set before the form is made
// and read.
test("the font that is written as absent is the theme's", () => {
  const scheme = FONT_SCHEMES.find(({ body }) => body !== 'Calibri')!
  applyTheme({ ...DEFAULT_THEME, fonts: scheme.id })
  const first = formOf({ font: 'Some Font' }, false)
  const written = ['Calibri', scheme.body].map(font => changedKeys(first, { ...first, font }))
  // Put back before the expectation, so that a failure cannot leave the other theme to later
  // tests.
  applyTheme(DEFAULT_THEME)
  expect(written).toStrictEqual([{ font: 'Calibri' }, { font: undefined }])
})

// One column read downwards: the colour itself, three lighter shades, then two darker ones.
test('the shades of a theme colour', () => {
  expect(themeGrid().map(row => row[4])).toEqual([
    '#4472c4',
    '#dae3f3',
    '#b4c7e7',
    '#8faadc',
    '#335693',
    '#223962',
  ])
})
