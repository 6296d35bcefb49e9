// Formulas that once gave a plausible wrong answer: each is right now, or an error.

import { describe, expect, test } from 'vitest'
import { bookOf, put } from '../../testing/books'
import { Calc } from '../calc'
import { toText } from '../values'

const _ = null
/**
 * The cells A1:F6. Column C mixes texts that look like numbers or dates with 45366, the serial
 * number of 2024-03-15. D2 comes out a hair above 0.3, E2 is the one 0 among blanks, and 20 stands
 * twice in column A, so that searches from either end differ.
 */
const CELLS = [
  [10, 'apple', '0501234567', 0.3, _, 1],
  [20, 'banana', '0501234567', '=0.1+0.2', 0, 2],
  [20, 'Cherry', '501234567', _, _, 3],
  [30, 'date', '2024-03-15', 0.4, _, 4],
  [40, 'APPLE', 45_366, _, _, 5],
  [50, 'a*b', '20', _, _, 6],
]
/**
 * Where the formula goes: clear of the six rows and columns of CELLS, so that its results have
 * room to spill and whole columns such as A:A do not take in the formula itself.
 */
const [ROW, COL] = [10, 10]

/** What a formula shows in a sheet, rows after ";". The last cell is read first, as a grid may. */
function shown(formula: string): string {
  // A new book and Calc for each formula, so no case sees values computed for another.
  const { book, sheet } = bookOf(CELLS)
  put(book, sheet, [[`=${formula}`]], ROW, COL)
  const calc = new Calc(book)
  const rows: string[] = []
  // Reads a window of eight rows and four columns from its bottom right corner, so spilled cells
  // are asked for before the one that holds the formula. A larger result would be cut to this
  // window.
  for (let r = ROW + 7; r >= ROW; r--) {
    // Blank cells are dropped and leave no gap in the text, so a wanted answer cannot show where
    // one stood.
    const values = [3, 2, 1, 0].map(c => calc.value(sheet, r, COL + c)).filter(value => value !== null)
    // Six decimals hide the noise of floating point and of searches. Number() then removes the
    // trailing zeros: 0.5 becomes "0.500000" and 0.5 again.
    const texts = values.map(value => toText(typeof value === 'number' ? Number(value.toFixed(6)) : value))
    // Undoes the backward reading: reverse puts the columns in order, unshift the rows.
    if (texts.length) rows.unshift(texts.reverse().join(','))
  }
  return rows.join(';')
}

/**
 * The title of each group, then pairs of a formula and the text that `shown` must give, with ","
 * between columns and ";" between rows. SUBTOTAL(9,OFFSET(A1,0,0,{1;2;3})) wants 10;30;50, the
 * sums of the first one, two and three cells of column A: 10, 10+20 and 10+20+20.
 */
const TABLES: Readonly<Record<string, readonly (readonly [formula: string, wanted: string])[]>> = {
  'conditions find texts that look like numbers or dates': [
    ['COUNTIF(C1:C2,C1)', '2'],
    ['SUMIF(C1:C6,"0501234567",F1:F6)', '3'],
    ['COUNTIF(C1:C6,"<>0501234567")', '4'],
    ['COUNTIFS(F1:F6,">1",C1:C6,C1)', '1'],
    ['SUMIFS(F1:F6,F1:F6,2,C1:C6,C1)', '2'],
    ['COUNTIF(C1:C6,"2024-03-15")', '2'],
    ['COUNTIF(A1:C6,20)', '3'],
    ['COUNTIF(#REF!,1)', '#REF!'],
  ],
  'numbers are compared as "=" does': [
    ['COUNTIF(D1:D4,0.3)', '2'],
    ['COUNTIF(D1:D4,"<>0.3")', '2'],
    ['COUNTIF(D1:D4,">0.3")', '1'],
    ['COUNTIF(D1:D4,"<=0.3")', '2'],
    ['MATCH(0.3,D2:D4,0)', '1'],
    ['RANK(0.3,D1:D4)', '2'],
    ['RANK.AVG(0.3,D1:D4)', '2.5'],
    ['MATCH(0.3,D2:D4)', '1'],
    ['XLOOKUP(0.1+0.2,D1:D4,F1:F4)', '1'],
    ['MATCH(1E15+1,{1E15,1000000000000001},0)', '2'],
  ],
  'a search checks its answer': [
    ['RATE(60,-126,1029)', '0.122329'],
    [`IRR({-10000${',125'.repeat(30)}})`, '-0.054364'],
    ['XIRR({-10000,100},{45000,45365})', '-0.99'],
    ['RATE(10,-100,1000)', '0'],
    ['RATE(10,100,1000)', '#NUM!'],
    ['RATE(10,0,1000)', '#NUM!'],
    ['IRR({-100,300,-300})', '#NUM!'],
    ['XIRR({-100,50},{45000,45000})', '#NUM!'],
    ['YIELD(45000,45365,0.05,1E9,100,1)', '#NUM!'],
    ['GAMMA.DIST(1E14,1E14,1,TRUE)', '#NUM!'],
  ],
  'sizes that differ and modes that there are not': [
    ['XLOOKUP(20,A1:A6,F2:F6)', '#VALUE!'],
    ['XLOOKUP(20,A1:B3,F1:F6)', '#VALUE!'],
    ['XLOOKUP(20,A1:A6,F1:F6,,3)', '#VALUE!'],
    ['XLOOKUP("30date",A:A&B:B,F:F)', '4'],
    ['XLOOKUP(2,{1,2},A1:B2)', 'apple;banana'],
    ['FILTER(A1:A6,A1:A5>0)', '#VALUE!'],
    ['FILTER(A1:A6,1/(F1:F6-2)>0)', '#DIV/0!'],
    ['FILTER(A1:A6,B1:B6,"none")', '#VALUE!'],
    ['FILTER(A1:B2,{1,0})', '10;20'],
    ['FILTER(A1:B2,{0;1})', '20,banana'],
    ['FILTER(A1:B2,A1:B2>0)', '#VALUE!'],
    ['XMATCH(20,A1:B6)', '#VALUE!'],
    ['XMATCH(20,A1:A6,5)', '#VALUE!'],
    ['XMATCH(20,A1:A6,0,0)', '#VALUE!'],
    ['LOOKUP(50,A1:A6,{1,2})', '#N/A'],
    ['SORTBY(A1:A2,A1:B2)', '#VALUE!'],
  ],
  'an empty cell is not 0': [
    ['XLOOKUP(0,E1:E6,F1:F6)', '2'],
    ['XLOOKUP(0,E3:E6,F3:F6)', '#N/A'],
    ['XLOOKUP(E1,E2:E6,F2:F6)', '3'],
    ['XLOOKUP(E1,{0,1},{1,2})', '#N/A'],
    ['VLOOKUP(E1,E2:F6,2,FALSE)', '#N/A'],
    ['MATCH(E1,E1:E6,0)', '#N/A'],
  ],
  'arrays are not cut to their first value': [
    ['VLOOKUP("date",CHOOSE({1,2},B1:B6,A1:A6),2,0)', '30'],
    ['SUM(VLOOKUP(30,A1:F6,{1,6},0))', '34'],
    ['VLOOKUP({10;30},A1:F6,{2,6},0)', 'apple,1;date,4'],
    ['SWITCH(F1:F3,1,"a",2,"b","c")', 'a;b;c'],
    ['IFS(FALSE,"a",F1:F2=1,"b",TRUE,"c")', 'b;c'],
    ['IF({1,0},"a",F1:F2)', 'a,1;a,2'],
    ['SORT({2,1;1,9;2,0;1,3},{1,2})', '1,3;1,9;2,0;2,1'],
    ['SORT({"أمل";"إبراهيم";"Omar";"ابتسام";"أحمد"})', 'Omar;ابتسام;إبراهيم;أحمد;أمل'],
    ['"ابتسام"<"أحمد"', 'TRUE'],
    ['SORT({2,1;1,9;2,0;1,3},{1,2},{1,-1})', '1,9;1,3;2,1;2,0'],
    ['SORTBY({"c","a","b"},{3,1,2})', 'a,b,c'],
    ['SUMPRODUCT(SUBTOTAL(9,OFFSET(A1,ROW(A1:A3)-1,0)))', '50'],
    ['SUBTOTAL(9,OFFSET(A1,0,0,{1;2;3}))', '10;30;50'],
    ['SUBTOTAL({4,5},A1:A6)', '50,10'],
    ['AGGREGATE({4,5},6,A1:A6)', '50,10'],
    ['SUMPRODUCT(SUMIF(INDIRECT({"A1:A2","F1:F2"}),">0"))', '33'],
    ['COUNTIFS(INDIRECT({"A1:A6";"F1:F6"}),">2")', '6;4'],
    ['COUNTBLANK(OFFSET(D1:D6,0,{0,1}))', '3,5'],
    ['N(OFFSET(A1,{0,3},0))', '10,30'],
    ['SUM(OFFSET(A1,{0,3},0,2))', '#VALUE!'],
    ['MATCH(20,A1:A6,{0,1})', '2,3'],
    ['XMATCH(20,A1:A6,0,{1,-1})', '2,3'],
    ['XLOOKUP({1;10},A1:A6,F1:F6,{"x";"y"})', 'x;1'],
    ['ISFORMULA(D1:D2)', 'FALSE;TRUE'],
    ['FORMULATEXT(D1:D2)', '#N/A;=0.1+0.2'],
    ['CELL({"row","col"},F2)', '2,6'],
    ['NETWORKDAYS.INTL(45000,45013,{1,11})', '10,12'],
    ['BYROW(A1:B2,LAMBDA(r,r))', '#CALC!;#CALC!'],
    ['TEXTSPLIT({"a b";"c"}," ")', '#CALC!;c'],
  ],
  'whole rows and columns are as many as they say': [
    ['SUM(ROW(1:30))', '465'],
    ['SUM(COLUMN(A:Z))', '351'],
  ],
  'a day that the month before lacks': [
    ['DATEDIF(DATE(2026,1,31),DATE(2026,3,1),"md")', '0'],
    ['DATEDIF(DATE(2026,1,31),DATE(2026,3,5),"md")', '2'],
  ],
  'empty branches and powers': [
    ['IF(A1>5,,"x")+0', '0'],
    ['IF(A1<5,"x",)', '0'],
    ['IF(A1<5,"x")', 'FALSE'],
    ['0^0', '#NUM!'],
    ['POWER(0,0)', '#NUM!'],
  ],
}

// Each formula multiplies costly work by 100,000 or more, and has to end in an error instead of
// running on. The last calls a pattern with nested repeats a million times on a text without the
// "b" it needs. Its IFERROR must not turn the error into 0.
test.each([
  'SUMPRODUCT(DB(1000,1,1E6,SEQUENCE(100000)+800000))',
  'SUMPRODUCT(CUMIPMT(0.1,1E6,1000,1,SEQUENCE(100000)+800000,0))',
  'SUMPRODUCT(WORKDAY.INTL(SEQUENCE(100000),400000,"1111110"))',
  'SUMPRODUCT(PERCENTRANK(SEQUENCE(100000),SEQUENCE(100000)))',
  'MAP(SEQUENCE(1000,1000),LAMBDA(a,IFERROR(REGEXTEST(REPT("a",3000),"(a+)+b"),0)))',
])('what an array or a LAMBDA multiplies ends too: %s', { timeout: 120_000 }, formula => {
  // Looks at the start alone, since a formula that spills may show more cells after the first.
  expect(shown(formula)).toMatch(/^#NUM!/)
})

// The key of a table becomes the title of its group, and each formula the name of its test, so a
// failure names the formula.
describe.each(Object.entries(TABLES))('%s', (_name, cases) => {
  test.each(cases)('%s', (formula, wanted) => {
    expect(shown(formula)).toBe(wanted)
  })
})
