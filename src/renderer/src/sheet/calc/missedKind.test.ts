import { expect, test } from 'vitest'
import { bookOf, CALC } from '../testing/books'
import { Calc } from './calc'

test.each([
  ['=VLOOKUP(1001,A1:B3,2,0)', 'text'],
  ['=IFERROR(1/0,VLOOKUP(1001,A1:B3,2))', 'text'],
  ['=HLOOKUP("1002",A1:B3,2,0)', null],
  ['=INDEX(B1:B3,MATCH(D1,A:A,0))', 'text'],
  ['=XLOOKUP("1002",A1:A3,B1:B3)', 'number'],
  ['=XMATCH("1002",A1:A3)', 'number'],
  ['=XMATCH(50,A1:A3)', null],
  ['=MATCH("0050",A1:A3,0)+NA()', null],
  ['=MATCH(7,A1:A3,0)', null],
  ['=MATCH(D3,A1:A3,0)', 'code'],
])('%s misses a value that stands there as a %s', (formula, kind) => {
  const { book, sheet } = bookOf([
    ['1001', 5.5, null, 1001],
    [1002, 6.5, null, formula],
    ['0050', 7.5, null, { v: 50, s: { fmt: '0000' } }],
  ])
  const calc = new Calc(book)
  expect(CALC.value(sheet, 1, 3)).toHaveProperty('message', '#N/A')
  expect(calc.missedKind(sheet, 1, 3)).toBe(kind)
  calc.close()
})

test.each([
  ['=XLOOKUP(1001,A1:A2,B1:B2,"new")', 'text'],
  ['=IFERROR(VLOOKUP(1001,A1:B2,2,0),0)', 'text'],
  ['=XLOOKUP(1002,A1:A2,B1:B2,"new")', null],
  ['=XLOOKUP(7,A1:A2,B1:B2,"new")', null],
])('%s has its own answer for a value that stands there as a %s', (formula, kind) => {
  const { book, sheet } = bookOf([['1001', 5.5], [1002, 6.5], [formula]])
  const calc = new Calc(book)
  expect(calc.missedKind(sheet, 2, 0)).toBe(kind)
  calc.close()
})
