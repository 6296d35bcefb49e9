/*
 * Pins down the text that `display` gives a number under a format code. A table holds cases where
 * the result departs from the plain renderer, such as Hijri dates, Arabic digits and fractions,
 * and a random run then holds the other codes to numfmt's own `format`.
 */
import { format } from 'numfmt'
import { expect, test } from 'vitest'
import { randomFrom } from '../../testing/random'
import { display, NUMBER_FORMATS } from './formats'

// For 2.999 in "# ?/?" the nearest fraction is 1/1, which is carried into the whole: 3, with no
// fraction left.
test.each([
  ['0.0e+0', 12_345, '1.2e+4'],
  ['0.00E+00', 12_345, '1.23E+04'],
  ['0.0" e+0"', 2, '2.0 e+0'],
  ['[$-1170401]dd/mm/yyyy', 45_000, '23/08/1444'],
  ['[$-1170401]d mmmm yyyy h:mm;@', 45_000.52, '23 شعبان 1444 12:28'],
  ['[$-1170409]dddd, d.m.yy', 45_000, 'Wednesday, 23.8.44'],
  ['[$-ar-SA,117]yy/m/d', 45_008, '44/9/1'],
  ['[$-1060401]dd mmmm yyyy', 45_000, '23 شعبان 1444'],
  ['[$-401]dd/mm/yyyy', 45_000, '15/03/2023'],
  ['[$-2000401]#,##0.00', -1234.5, '-١,٢٣٤.٥٠'],
  ['[$-2000000]0%', 0.5, '٥٠%'],
  ['[$-2000401]0 "m2"\\3', 12, '١٢ m23'],
  ['[$-2170401]dd/mm/yyyy', 45_000, '٢٣/٠٨/١٤٤٤'],
  ['[$-3000429]0', 45, '۴۵'],
  ['[$-407]d mmmm', 45_000, '15 März'],
  ['[$-2C01]dddd d mmmm, h:mm AM/PM', 45_000.75, 'الأربعاء 15 آذار, 6:00 م'],
  ['[$ر.س.\u200f-401] #,##0.00', 1234.5, 'ر.س.\u200f 1,234.50'],
  ['#,##0.00 [$€-407];-#,##0.00 [$€-407]', -1234.555, '-1,234.56 €'],
  ['[$-407]#,##0.0', 1234.5, '1,234.5'],
  ['# ?/?', 0.1, ' 1/9'],
  ['# ?/?', -5.1, '-5 1/9'],
  ['# ??/??', 0.7, ' 7/10'],
  ['# ?/?', 2.999, '3'],
  ['@', 4_039_825_979_198, '4039825979198'],
])('%s shows %d', (fmt, value, text) => {
  expect(display(value, { fmt }).text).toBe(text)
})

test('what is written without the renderer is what the renderer writes', () => {
  const { int, pick } = randomFrom(1)
  // Fractions and "@" are left out because `display` writes them by its own rules. The repeats
  // make General 9 of the 35 codes, so about a quarter of the draws.
  const codes = [
    ...NUMBER_FORMATS.map(({ code }) => code).filter(code => !code.includes('/?') && code !== '@'),
    ...Array(8).fill('General'),
    ...[
      '0',
      '0.000',
      '#,##0',
      '0%',
      '#,##0.00 "ر.س"',
      '[Red]0.0;[Blue](0)',
      '0;;',
      '0.0;"a;b"0',
      '"1"0',
      '0;General',
    ],
    ...['[>5]0.0;0', '#,##0,', '00.0', '"%"0', '-0.00', '0.0%;0.0', '0.00;@', '\\$0_)'],
  ]
  for (let i = 0; i < 20_000; i++) {
    const size = int(0, 10 ** int(0, 9)) * pick([1, 1, 1 / 3, 1.005])
    // Adding 0 turns the -0 of a negative sign and a zero size into 0.
    const value = (pick([1, -1]) * size) / 10 ** int(-4, 8) + 0
    const fmt = pick(codes)
    expect(display(value, { fmt }).text, `${value} in ${fmt}`).toBe(
      format(fmt, value, { nbsp: false, throws: false }),
    )
  }
})
