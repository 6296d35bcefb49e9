// Formats through formulas.

import { expect, test } from 'vitest'
import { shownText } from '../model/text/cellText'
import { bookOf } from '../testing/books'
import { Calc, resultFormatOf } from '.'

// SUM is missing from PASSED, so times in a sum get past dateFormatOf to sumFormatOf, which picks
// an elapsed code, one with seconds if there is any. AVERAGE is listed there and keeps the first
// cell's h:mm.
test.each([
  ['=SUM(A1:A3)', '[h]:mm:ss'], // 11:15, 26:15 and 19:15 are 56:45 hours
  ['=SUM(A1,A3)', '[h]:mm'],
  ['=SUBTOTAL(9,A1:A3)', '[h]:mm:ss'],
  ['=AVERAGE(A1:A3)', 'h:mm'],
  ['=SUM(B1:B3)', undefined],
  ['=SUM(C1:C2)', '0.00'],
  ['=SUM(Sheet1:Sheet1!C1:C2)', '0.00'],
  ['=SUM(A3:C3)', '[h]:mm'],
  ['=C1-C2', '0.00'],
  ['=SUM(C1:C2)+SUMIFS(C1:C2,C1:C2,2)', '0.00'],
  ['=C1*2', undefined],
  ['=ROUND(C1-C2,1)', '0.00'],
  ['=IF(B1>0,-C1,0)', '0.00'],
  ['=C1%', undefined],
  ['=B2-B1', undefined],
  ['=EDATE(D1,1)', 'dd.mm.yyyy'],
  ['=ROUND(D2*D3,2)', '#,##0.00'],
  ['=D2/1.07', '#,##0.00'],
  ['=C1*D2', '#,##0.00'],
  ['=D2/D2', undefined],
  ['=C1*D3', undefined],
  ['=SUM(E1:E3)', '#,##0.000'], // euros and dinars
  ['=E1*E3', '#,##0.00'],
  ['=SLN(D2,0,8)', '#,##0.00'],
  ['=PMT(0.01,12,-D2)', '#,##0.00'],
  ['=SUMPRODUCT((C1:C2=2)*D1:D2,C1:C2)', undefined], // its first cell is a day
  ['=SUMPRODUCT((C2:C3=2)*D2:D3)', '#,##0.00'],
  ['=INDIRECT("D"&2)', '#,##0.00'],
  ['=INDIRECT("D"&1)', 'dd.mm.yyyy'],
  ['=INDIRECT("?")', undefined],
])('%s brings %s', (formula, format) => {
  const of = (v: number, fmt: string) => ({ v, s: { fmt } })
  // D2 is money and D3 a percentage, so D2*D3 stays money, while D2/D2 is a rate and has no
  // format.
  const { book, sheet } = bookOf([
    [of(0.46875, 'h:mm'), of(46_000, 'd/m/yyyy'), of(2, '0.00'), of(46_000, 'dd.mm.yyyy'), of(5, '#,##0.00')],
    [
      of(1.09375, '[h]:mm:ss'),
      of(46_001, 'd/m/yyyy'),
      of(3, '0.00'),
      of(1200, '#,##0.00'),
      of(5, '#,##0.000'),
    ],
    [of(0.80208, 'h:mm'), null, null, of(0.07, '0%'), of(1, '#,##0')],
  ])
  // Row 5, column 0 is A6, below the data, so no formula reads its own cell.
  expect(resultFormatOf(new Calc(book), sheet, 5, 0, formula)).toBe(format)
})

test('cells that a formula fills show days and amounts as their columns do, also to further formulas', () => {
  const day = (v: number) => ({ v, s: { fmt: 'd/m/yyyy' } })
  const sum = (v: number) => ({ v, s: { fmt: '#,##0.00' } })
  // The formula in E1 fills E1:G3 with columns B, A and C, as every amount in C is above 0.
  const { book, sheet } = bookOf([
    ['a', day(46_000), sum(1), null, '=FILTER(CHOOSECOLS(A1:C3,2,1,3),C1:C3>0)'],
    ['b', day(46_001), sum(1200)],
    ['c', day(46_002), sum(3)],
  ])
  // Only the formula's own cell gets a format, and E2 below takes it over column B's d/m/yyyy.
  sheet.cells.set('0,4', { ...sheet.cell(0, 4), s: { fmt: 'dd.mm.yyyy' } })
  const calc = new Calc(book)
  expect([5, 6].map(c => shownText(sheet, calc, 1, c))).toEqual(['b', '1,200.00'])
  expect([4, 5, 6].map(c => calc.spilledFormat(sheet, 1, c))).toEqual(['dd.mm.yyyy', undefined, '#,##0.00'])
  // CHOOSECOLS counts from 1 and is not in PASSED, so columnFormatOf settles these.
  const columns = [2, 1, 3].map(i => `=FILTER(CHOOSECOLS(A1:C3,${i}),C1:C3>0)`)
  expect(columns.map(formula => resultFormatOf(calc, sheet, 5, 0, formula))).toEqual([
    'd/m/yyyy',
    undefined,
    '#,##0.00',
  ])
  // Both are dates, 46000 and 46001, so their difference is a plain count of days.
  expect(resultFormatOf(calc, sheet, 5, 0, '=B1-E2')).toBeUndefined()
  // G1:G3 store no format; formatAt falls back to spilledFormat.
  expect(resultFormatOf(calc, sheet, 5, 0, '=SUM(G1:G3)')).toBe('#,##0.00')
})
